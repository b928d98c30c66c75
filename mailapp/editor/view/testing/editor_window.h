// For tests and benchmarks: a text in a real view, in a window of its own that has the keyboard.
#pragma once

#include "mailapp/editor/layout/text_print_job.h"
#include "mailapp/editor/view/eview.h"
#include "mailapp/editor/view/view_document.h"
#include "platform/frame/frame_wnd.h"
#include "testkit/windows.h"

namespace mailapp {

class EditorDocument : public CDocument, public ViewDocument {
 public:
  static LOGFONT Font() { return {.lfHeight = -13, .lfFaceName = "Courier New"}; }

  explicit EditorDocument(DocumentText& text) : text_(text) {}
  DocumentText& GetText() override { return text_; }
  ViewSettings GetViewSettings() override {
    return {.font = Font(), .html_font = {.lfHeight = -13, .lfFaceName = "Arial"}};
  }
  PrintSettings GetPrintSettings() override { return {.font = {.lfHeight = 10, .lfFaceName = "Courier New"}}; }
  void GoToNextUnread() override { ++ends_reached; }

  int ends_reached = 0;

 private:
  DocumentText& text_;
};

class EditorWindow {
 public:
  // The document and the frame go with the window; the text must outlive it.
  explicit EditorWindow(EditorDocument* document, SIZE size = {820, 400}, CFrameWnd* frame = new CFrameWnd)
      : document_(document), frame_(frame) {
    CCreateContext context{.m_pCurrentDoc = document, .m_NewView = [] { return new EView; }};
    frame_->Create({.style = WS_OVERLAPPEDWINDOW | WS_VISIBLE, .cx = size.cx, .cy = size.cy, .parameter = &context});
    frame_->InitialUpdateFrame(document, true);
    SetActiveWindow(*frame_);
    view().SetFocus();
    testkit::WaitUntilIdle();
  }
  ~EditorWindow() { frame_->DestroyWindow(); }
  EditorWindow(const EditorWindow&) = delete;

  CFrameWnd& frame() const { return *frame_; }
  EView& view() const { return *document_->GetText().view(); }

  // Each returns when the window has nothing left to do.
  void Type(std::string_view characters) const {
    inject::TypeText(characters);
    testkit::WaitUntilIdle();
  }
  void Press(int key, unsigned modifiers = 0) const {
    inject::PressKey(key, modifiers);
    testkit::WaitUntilIdle();
  }
  void Run(unsigned command) const {
    frame_->SendMessage(WM_COMMAND, command);
    testkit::WaitUntilIdle();
  }

 private:
  EditorDocument* document_;
  CFrameWnd* frame_;
};

}  // namespace mailapp
