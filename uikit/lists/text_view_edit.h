// Shows a formatted text in the place of a dialog's edit field, to be read and scrolled line by line.
//
//   TextViewEdit tip_{*this, 301, "<b>Did you know?</b> ..."};
#pragma once

#include <string>

#include "uikit/dialogs/xedit.h"
#include "uikit/views/styled_layout.h"

namespace uikit {

class TextViewEdit : public XEdit {
 public:
  TextViewEdit(FieldOwner& owner, unsigned id, std::string text, const EditOptions& options = {})
      : XEdit(owner, id, options), html_(std::move(text)) {}
  ~TextViewEdit() override;

  void Attach() override {}
  void Exchange(CDataExchange* exchange) override;
  const MessageMap& Messages() override;  // WM_SETTEXT shows another text

 protected:
  virtual void OnScrollNeeded(bool) {}  // whether the new text is higher than the field
  virtual LOGFONT MakeLogFont(const LOGFONT& window_font);
  virtual bool AcceptFont(const LOGFONT& font) { return font.lfFaceName == "Arial"; }  // else the window's font is used

 private:
  HFONT ViewFont();
  RECT TextRect() const;
  void LayOut();
  void ScrollTo(int top);
  int LineAt(int y) const;  // the top of the first line that doesn't begin above it

  LRESULT OnSetText(WPARAM, LPARAM text);
  LRESULT OnGetDlgCode(WPARAM, LPARAM) { return DLGC_WANTARROWS; }
  void OnSize(UINT kind, int cx, int cy);
  void OnPaint();
  bool OnEraseBkgnd(HDC) { return true; }
  void OnSetFocus(HWND from);
  void OnKeyDown(UINT key, UINT repeat, UINT flags);
  void OnChar(UINT, UINT, UINT) {}
  void OnVScroll(UINT code, UINT position, HWND bar);
  void OnLButtonDown(UINT, POINT) { SetFocus(); }
  void OnMouse(UINT, POINT) {}

  std::string html_;
  StyledLayout layout_;
  HFONT font_ = nullptr;
  bool own_font_ = true;
  int top_ = 0, last_top_ = 0, height_ = 0;  // pixels of the text
};

}  // namespace uikit
