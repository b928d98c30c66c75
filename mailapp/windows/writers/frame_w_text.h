// The frames of the writers: a header bar above the text, and owner, access and tags below it.
#pragma once

#include "mailapp/windows/readers/frame_text.h"
#include "mailapp/windows/readers/owner_tags_bar.h"
#include "mailapp/windows/writers/header/mail_header_bar.h"
#include "mailapp/windows/writers/header/news_header_bar.h"

namespace mailapp {

// Gives both kinds of writer one common frame: the owner bar is a member here, while each derived
// frame owns the header bar that fits its messages and hands it out as a WriterBar. NoteBarFocus
// and ForgetBarFocus end in the same NoteFocus, with true and false, and GiveFocusToBar relies on
// RestoreBarFocus.
class FrameWText : public FrameText {
 public:
  // The bar is a member of the derived class, so this must not be called while this class is being
  // constructed or destroyed.
  virtual WriterBar& header_bar() = 0;
  OwnerTagsBar& owner_bar() { return owner_bar_; }

  const MessageMap& Messages() override;
  bool OnCmdMsg(const Command& command) override;
  bool PreTranslateMessage(const MSG& message) override;
  HeaderBar* GetDialogBar() override { return &header_bar(); }
  void OnSetPreviewMode(bool preview, CPrintPreviewState* state) override;

  void NoteBarFocus() override { NoteFocus(true); }
  void ForgetBarFocus() override { NoteFocus(false); }
  bool GiveFocusToBar() override { return RestoreBarFocus(); }
  bool IsInBar(HWND window) const override;
  void TextViewFocused() override;

 private:
  DocWText& writer() const;
  bool CreateBars() override;
  void FillBars() override;
  void OnWindowPosChanged(WINDOWPOS& place);
  LRESULT OnPostOrAbandon(WPARAM posts, LPARAM);
  LRESULT OnWorkgroupsChanged(WPARAM, LPARAM);

  OwnerTagsBar owner_bar_;
};

class FrameWMail : public FrameWText {
 public:
  // The narrower return type spares callers that hold a FrameWMail a cast.
  MailHeaderBar& header_bar() override { return bar_; }

 private:
  MailHeaderBar bar_;
};

class FrameWNews : public FrameWText {
 public:
  NewsHeaderBar& header_bar() override { return bar_; }

 private:
  NewsHeaderBar bar_;
};

}  // namespace mailapp
