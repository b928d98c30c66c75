// The form with the less common fields of a header. It takes the place of the writer's text until OK or Cancel, which
// are commands of the document.
#pragma once

#include "items/reply_builder.h"
#include "uikit/views/xform_view.h"

namespace mailapp {

class DocWText;
class FrameKid;

class HeaderForm : public uikit::XMDIFormView {
 public:
  // Like every view it is made with new and deletes itself, also when this fails. It begins hidden.
  [[nodiscard]] bool Open(DocWText& document);
  // Leaves the document at once, and goes when the button that asked for it has finished.
  void Dismiss();

  virtual void Save(items::ReplyBuilder& header) = 0;  // The sender is never written.
  void FocusFirstField();
  void BeginAtSender();  // Nothing can be typed there, and Enter leads on to the text.

  const MessageMap& Messages() override;
  bool OnWmCommand(WPARAM wparam, LPARAM lparam) override;
  void OnDocumentChanged(CView*, LPARAM, void*) override {}
  void OnActivateView(bool activate, CView* activated, CView* deactivated) override;
  void OnActivateFrame(UINT state, CFrameWnd* frame) override;

 protected:
  using XMDIFormView::XMDIFormView;
  bool is_filled() const { return is_filled_; }  // Changes before that aren't the user's.
  virtual bool Fill(const items::ReplyBuilder& header) = 0;
  virtual HWND SenderField() = 0;
  void OnSize(UINT kind, int cx, int cy);
  void OnSetFocus(HWND before);

 private:
  void EnlargeFrame(CFrameWnd& frame, SIZE room) const;
  FrameKid& frame() const;
  void NoteFocus();
  void OnCancel();
  void OnClose() { DestroyWindow(); }

  bool is_filled_ = false;
  HWND focus_ = 0;        // The control that had the focus when the window was left.
  HWND first_field_ = 0;  // 0: the first that Tab reaches.
};

}  // namespace mailapp
