// The window in which a reader or writer shows its text. The text's settings say whether it can be edited.
//
// Its document is a ViewDocument, and its frame may be a ViewFrame. The view observes the text: whoever changes it,
// the caret and the selection follow and the window is redrawn, at the latest before the next input. All lengths are
// pixels of the document.
#pragma once

#include <memory>
#include <optional>

#include "mailapp/editor/model/text_record.h"
#include "uikit/views/lscroll_view.h"

namespace mailapp {

class DocumentText;
class RulerBar;
class TextEngine;
class TextPrintJob;
class TextSpelling;
class UndoLog;
class ViewDocument;
class ViewFrame;

class EView : public uikit::LScrollView {
 public:
  EView();
  ~EView() override;

  // What follows works from OnInitialUpdate until the window is destroyed.
  bool HasText() const { return engine_ != nullptr; }
  TextEngine& engine() const { return *engine_; }
  ViewDocument& document() const;
  DocumentText& text() const;
  UndoLog* GetUndoLog() const;
  TextSpelling* spelling() const;  // Null unless the text is a writer's.
  std::string FrameTitle() const;
  void TakeFocus();  // Also from the header bar.

  // Shows another text, with the caret at its start and an empty undo log. The former text must still exist.
  struct AttachOptions {
    bool keep_scroll_position;
    bool keep_ruler;  // The new text takes the margins and tab stops of the former one.
  };
  void AttachText(DocumentText& text, AttachOptions options = {});
  // Lays out everything anew, as is needed after the text's options were changed.
  void Reconfigure();

  bool HasSelection() const;
  TextRange GetSelection() const;  // An empty range at the caret when nothing is selected.
  TextOffset GetCaretOffset() const;
  void SelectRange(TextRange range);  // And scrolls to it. An empty range only places the caret.

  // For inline objects. To be measured again, an object calls TextModel::Invalidate.
  void RefreshAfterPartChange();                                    // Redraws now what has changed.
  void ActivatePart(const InlineObject& part, bool scroll_to_top);  // Puts the caret there.
  COLORREF GetTextColour() const;
  COLORREF GetBackgroundColour() const;
  int GetLeftMargin() const;  // Where an object on a line of its own begins.
  SIZE GetClientSize() const;
  LOGFONT GetFontInfo() const;
  HFONT GetTextFont() const;  // For formatted text.

  // For writers.
  void InsertFile(const std::string& path);  // At the caret.
  void ShowMimeNotice();                     // After the choice of MIME has changed.
  // Returns true when the message may be posted now. Otherwise the post command comes again after the check.
  [[nodiscard]] bool CheckSpellingBeforeSend();
  void PostAfterSpelling();
  void ResetSendCheck();
  void SetSubjectCheckPending(bool pending);

  const MessageMap& Messages() override;
  bool PreCreateWindow(CREATESTRUCT& window) override;
  bool OnWmCommand(WPARAM wparam, LPARAM lparam) override;
  bool OnCmdMsg(const Command& command) override;
  void OnInitialUpdate() override;
  void OnActivateView(bool activate, CView* activated, CView* deactivated) override;
  void OnActivateFrame(UINT state, CFrameWnd* frame) override;
  LRESULT DoContextMenu(HWND window, POINT screen) override;

  void OnBeginPrinting(HDC dc, CPrintInfo* info) override;
  void OnPrint(HDC dc, CPrintInfo* info) override;
  void OnEndPrinting(HDC dc, CPrintInfo* info) override;

 protected:
  void DrawContent(uikit::PaintContext& context) override;
  void OnViewFontChanged() override;
  void OnScrolled() override;
  void OnViewSized(UINT kind, SIZE size) override;
  void OnDocMouseMove(UINT keys, POINT at) override;
  void OnDocLButtonDblClk(UINT keys, POINT at) override;
  void OnDocLButtonDown(UINT keys, POINT at) override;
  void OnDocLButtonUp(UINT keys, POINT at) override;
  void OnDocRButtonDown(UINT keys, POINT at) override;
  bool PreparePage(HDC dc, CPrintInfo* info) override;

 private:
  friend class TextEngine;

  ViewFrame& frame() const;
  RulerBar* ruler() const;
  void ShowRulerFormat();
  void PostCommand(unsigned id);
  bool CanEdit() const;

  void OnDestroy();
  void OnChar(UINT character, UINT repeat, UINT flags);
  void OnKeyDown(UINT key, UINT repeat, UINT flags);
  void OnSpaceInReader();
  void OnTimer(UINT id);
  void OnSetFocus(HWND former);
  void OnTextFocused();
  void OnKillFocus(HWND next);
  int OnMouseActivate(HWND top, UINT hit, UINT message);
  bool OnSetCursor(HWND window, UINT hit, UINT message);
  bool OnEraseBkgnd() { return true; }
  void OnRefresh();
  void OnIdentityChanged();
  void OnRulerChanged();
  LRESULT OnLowMemory(WPARAM objects, LPARAM percent);
  LRESULT OnListNotice(WPARAM wparam, LPARAM lparam);
  LRESULT OnFindReplace(WPARAM, LPARAM request);
  LRESULT OnSpellCheck(WPARAM recheck, LPARAM);
  LRESULT OnDragDrop(WPARAM kind, LPARAM drag);

  std::unique_ptr<TextEngine> engine_;
  std::unique_ptr<TextPrintJob> print_job_;
  LOGFONT given_font_;  // The document's; the user may have chosen another for this window.
  HFONT html_font_ = nullptr;
  bool has_focus_ = false, is_active_ = false;
};

}  // namespace mailapp
