// The document of every writer: a text with the header that it will be sent under.
//
// Its window can be left only by posting or abandoning. Until then its state is saved in the mail base from time to
// time and at exit, so that the next session can open it again.
//
// The sources: doc_w_text_posting.cpp posts and closes, doc_w_text_saving.cpp saves and restores.
#pragma once

#include <memory>

#include "items/reply_builder.h"
#include "mailapp/editor/spelling/spelling_document.h"
#include "mailapp/windows/readers/doc_r_text.h"
#include "mailapp/windows/readers/owner_tags_bar.h"
#include "mailapp/windows/writers/original_message.h"
#include "mailapp/windows/writers/posting.h"

namespace mailapp {

class FrameWText;
class HeaderForm;

class DocWText : public DocRText, public SpellingDocument {
 public:
  ~DocWText() override;

  // ---- For whoever makes it, before its window opens
  items::SenderIdentity Sender() const;  // That of the origin.
  // Reads the original into the text, in the way of this type of writer. False after Cancel or a failure.
  [[nodiscard]] bool LoadOriginal(const Original& original);
  const message::Mailboxes& enclosed_people() const { return enclosed_people_; }
  void InsertTemplate(std::string_view pattern);
  void InsertBody(const std::vector<std::string>& lines);  // Such a text may be posted as it is.
  void InsertSignature();
  void InsertEmptySignature();
  void MarkLoadedSignature();
  void SetForMachine() { is_for_machine_ = true; }  // Its spelling isn't checked unless the user changes the text.
  void SetListName(std::string name) { list_name_ = std::move(name); }
  // Takes over a saved edit, with which it then goes on. Nothing is told of a failure.
  [[nodiscard]] bool Restore(PartListBuilder& builder, std::uint32_t record);

  // ---- The header. The bar and the form hold what the user has changed since its last check.
  items::ReplyBuilder& header() { return header_; }
  items::ReplyBuilder ReadHeader();  // With those changes.
  Ownership& ownership() { return ownership_; }
  bool HasFixedSubject() const { return Resends() || type() == Type::kCancelling; }
  virtual void CheckMime() {}  // The recipients may have changed.
  void OnEditHeader();         // Opens the form with all of it.
  void ShowRecipients();       // The same, where somebody else has chosen them.

  // ---- Leaving
  void PostOrAbandon(PostAction action);
  bool IsPosting() const { return is_posting_; }
  void NoteChange();  // Of anything but the text, which counts its own.
  std::size_t UnsavedChanges() const;
  [[nodiscard]] bool SaveEdit();
  void CloseKeepingEdit();

  const MessageMap& Messages() override;
  bool CanCloseFrame(CFrameWnd* frame) override;
  void OnFrameClosing() override;
  void OriginClosing(DocStand& closing) override;
  bool IsRulerLocked() const override { return form_ != nullptr; }

  int GetLineWidth() const override;
  Answer FillHeaderSummary(const message::MessageHeader& header) override;
  void TakeBuildLists(const message::Mailboxes& people) override;
  bool LoadComposeState(const PartListBuilder& builder) override;
  std::vector<std::string> AttributionLines(const message::MessageHeader& header) override;

  ViewSettings GetViewSettings() override;
  void OnViewReady(EView& view) override;
  bool SendsMime() const override { return text().settings().is_mime; }
  void LoadSpellOptions(SpellChecker& checker) override;
  bool HasSubjectLine() const override { return !HasFixedSubject(); }
  std::string GetSubjectText() const override;
  RECT SubjectRect() const override;
  void SelectSubjectRange(TextRange range) override;
  void ReplaceSubjectSelection(std::string_view replacement) override;
  void SetHeaderLabel(std::string_view language) override;
  void ShowText() override;
  void OnSendCheckFinished() override { ShowPane(Pane::kHeaderForm); }

 protected:
  DocWText(Kind kind, Type type, DocStand& origin);

  FrameWText& window() const;
  HeaderForm* form() const { return form_; }
  virtual HeaderForm* MakeHeaderForm() = 0;
  void FillPrintedHeader(items::ReplyBuilder& header) override;
  std::optional<Sections> CollectSections(items::StoredItem& item) override;

  std::vector<std::string> mime_addresses_;  // Of people who have sent MIME themselves.
  bool is_mime_chosen_ = false;              // By the user; it then no longer follows the recipients.

 private:
  enum class Pane { kText, kHeaderForm };
  enum class Closing { kRefused, kFinished, kKeepingEdit };

  enum class Quoting { kAll, kSelection, kCancelled };
  Quoting AskWhatToQuote(const Original& original) const;
  void ShowPane(Pane pane);
  void OnUpdateEditHeader(CCmdUI& ui);
  // Reached only while the form hides the text. The main window would start another message.
  void OnUpdateInsertFile(CCmdUI& ui) { ui.Enable(false); }
  void OnHeaderFormOk();
  void CloseHeaderForm();
  void OnOwnershipChosen();
  void OnChangeTags();
  void OnChangeSignature();
  void OnUpdateChangeSignature(CCmdUI& ui) { EnableIfShown(ui, !text().settings().read_only); }
  void OnSaveSignature();

  // doc_w_text_posting.cpp
  void OnPost() { PostOrAbandon(PostAction::kPost); }
  void OnAbandon();
  bool Post(PostAction action);
  Posting::Options PostingOptions(PostAction action, const items::ReplyBuilder& header);
  void FinishPosting();

  // doc_w_text_saving.cpp
  enum class StreamUse { kUnsentEdit, kPosting };
  std::optional<message::TextBlocks> WriteStream(StreamUse use);
  ComposeViewState CurrentViewState(StreamUse use);
  std::vector<std::string> ReadUsualFields() const;
  void FollowSettings();

  items::ReplyBuilder header_;
  Ownership ownership_;
  OriginalMessage original_;
  const DocRText* source_reader_ = nullptr;  // While the original is loaded.
  std::vector<std::string> template_values_;
  message::Mailboxes enclosed_people_;
  std::vector<std::string> usual_fields_;  // what the settings have put into the header; empty once the origin is gone
  std::string list_name_;
  bool checks_nothing_added_;
  bool is_for_machine_ = false;

  HeaderForm* form_ = nullptr;  // Deletes itself.
  bool is_posting_ = false;
  Closing closing_ = Closing::kRefused;

  std::uint32_t saved_record_ = 0;
  std::size_t other_changes_ = 0, saved_changes_ = 0;
};

}  // namespace mailapp
