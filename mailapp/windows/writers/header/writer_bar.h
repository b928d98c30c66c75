// What the header bars of the mail writer and the news writer have in common: the subject, which also gives the window
// its title, a line for the language of the text, and the keys that lead on into the text.
#pragma once

#include <string>
#include <vector>

#include "items/reply_builder.h"
#include "mailapp/shell/frame/header_bar.h"
#include "mailapp/windows/writers/header/subject_line.h"
#include "uikit/dialogs/xedit.h"

namespace mailapp {

class DocWText;

// Lets Alt and an underlined letter reach the fields of a bar or form from another part of the writer.
bool FollowAccessKey(CWnd& fields, const MSG& message);

class WriterBar : public HeaderBar {
 public:
  static constexpr unsigned kSubjectLabel = 1441, kSubject = 1442, kStatus = 1466;

  // Makes the bar and shows the document's header in it.
  [[nodiscard]] bool Create(HWND frame, DocWText& document);

  virtual void ReadInto(items::ReplyBuilder& header);
  virtual void SetHeaderFormOpen(bool /*open*/) {}

  // As an unsent edit keeps it: the base subject, the shown one, then the recipients or the newsgroups.
  std::vector<std::string> SubjectState();
  bool is_reply() const { return subject_line_.is_reply; }
  bool IsSubjectChanged() const { return subject_.GetWindowText() != subject_line_.base; }
  uikit::XEdit& subject() { return subject_; }
  void SetStatusText(std::string_view text);
  void FocusFirstEmptyField();

  const MessageMap& Messages() override;
  bool RestoreFocus() override;
  bool PreTranslateMessage(const MSG& message) override;

 protected:
  explicit WriterBar(unsigned table) : table_(table) {}
  DocWText& document() const { return *document_; }

  virtual bool SetUp(const items::ReplyBuilder& header) = 0;  // All but the subject.
  virtual std::vector<std::string> Addressees() = 0;
  virtual HWND FirstEmptyField();  // Where the user begins; 0 for the text.
  virtual HWND LastField() { return subject_; }

 private:
  void RefreshSubject();
  void OnSubjectChange();
  void OnSubjectFocus();

  const unsigned table_;
  DocWText* document_ = nullptr;
  uikit::XEdit subject_{*this, kSubject, {.grey_read_only = true}};
  SubjectLine subject_line_;
  bool has_had_focus_ = false;
};

}  // namespace mailapp
