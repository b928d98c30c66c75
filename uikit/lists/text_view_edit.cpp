/*
 * Lays out a formatted text in an edit control's window, and paints and scrolls it there in place
 * of the control's own drawing. WM_SETTEXT stores the text and calls LayOut, which measures the
 * lines and finds last_top_, the furthest scroll position; a resize lays out again. Keys and the
 * scroll bar both go through OnVScroll to ScrollTo, which changes top_ and asks for a repaint.
 * Scrolling picks the tops of lines, so that a page doesn't begin with half a line.
 */
#include "uikit/lists/text_view_edit.h"

#include <algorithm>

namespace uikit {

TextViewEdit::~TextViewEdit() {
  if (font_) DeleteObject(font_);
}

const MessageMap& TextViewEdit::Messages() {
  static const MessageMap map{XEdit::Messages(),
                              {
                                  On(WM_SETTEXT, &TextViewEdit::OnSetText),
                                  On(WM_GETDLGCODE, &TextViewEdit::OnGetDlgCode),
                                  On(WM_SIZE, &TextViewEdit::OnSize),
                                  On(WM_PAINT, &TextViewEdit::OnPaint),
                                  On(WM_ERASEBKGND, &TextViewEdit::OnEraseBkgnd),
                                  On(WM_SETFOCUS, &TextViewEdit::OnSetFocus),
                                  On(WM_KEYDOWN, &TextViewEdit::OnKeyDown),
                                  On(WM_CHAR, &TextViewEdit::OnChar),
                                  On(WM_VSCROLL, &TextViewEdit::OnVScroll),
                                  On(WM_LBUTTONDOWN, &TextViewEdit::OnLButtonDown),
                                  On(WM_LBUTTONDBLCLK, &TextViewEdit::OnMouse),
                                  On(WM_LBUTTONUP, &TextViewEdit::OnMouse),
                                  On(WM_MOUSEMOVE, &TextViewEdit::OnMouse),
                              }};
  return map;
}

void TextViewEdit::Exchange(CDataExchange* exchange) {
  const bool first = !m_hWnd;
  DDX_Control(exchange, id(), *this);
  // Setting the window's text sends WM_SETTEXT, which does the first layout, so it has to wait
  // until DDX_Control has attached the window. Later exchanges leave the text and its position
  // alone.
  if (first) SetWindowText(html_);
}

// ---- The text and its lines

LOGFONT TextViewEdit::MakeLogFont(const LOGFONT& window_font) {
  return {.lfHeight = window_font.lfHeight, .lfWeight = FW_NORMAL, .lfFaceName = "Arial"};
}

HFONT TextViewEdit::ViewFont() {
  if (LOGFONT window_font; own_font_ && !font_ && GetObject(GetFont(), &window_font)) {
    font_ = CreateFontIndirect(MakeLogFont(window_font));
    LOGFONT made;
    // If Windows chose a face that AcceptFont refuses, own_font_ goes off and the window's font
    // serves from then on. The refused font_ is kept until the destructor deletes it.
    own_font_ = font_ && GetObject(font_, &made) && AcceptFont(made);
  }
  return own_font_ && font_ ? font_ : GetFont();
}

RECT TextViewEdit::TextRect() const {
  const RECT client = GetClientRect();
  return {client.left + 2, client.top + 2, client.right - 4, client.bottom - 2};
}

LRESULT TextViewEdit::OnSetText(WPARAM, LPARAM text) {
  html_ = text ? reinterpret_cast<const char*>(text) : "";
  top_ = 0;
  LayOut();
  OnScrollNeeded(last_top_ > 0);
  return true;
}

void TextViewEdit::LayOut() {
  const RECT area = TextRect();
  const CClientDC dc(m_hWnd);
  layout_.SetText(html_);
  height_ = last_top_ = 0;
  if (layout_.LayoutText(dc, ViewFont(), Width(area)) && !layout_.lines().empty())
    height_ = layout_.lines().back().bottom;
  // With lines of 20 pixels, a text of 200 and an area of 90, the first line at or below 110
  // begins at 120. The last page then shows 80 pixels and ends with a whole line.
  if (height_ > Height(area)) last_top_ = LineAt(height_ - Height(area));
  top_ = std::min(top_, last_top_);
  Invalidate();
}

int TextViewEdit::LineAt(int y) const {
  for (const LayoutLine& line : layout_.lines())
    if (line.top >= y) return line.top;
  return layout_.lines().empty() ? 0 : layout_.lines().back().top;
}

void TextViewEdit::OnSize(UINT kind, int cx, int cy) {
  XEdit::OnSize(kind, cx, cy);
  LayOut();
}

void TextViewEdit::OnPaint() {
  const RECT area = TextRect();
  // A scroll bar stops at nMax - nPage + 1, which makes last_top_ the furthest position: 120 + 90
  // - 1 = 209, and 209 - 90 + 1 = 120.
  SetScrollInfo(m_hWnd, SB_VERT,
                {.nMax = std::max(last_top_ + Height(area) - 1, 0), .nPage = unsigned(Height(area)), .nPos = top_});
  const CPaintDC dc(m_hWnd);
  FillSolidRect(dc, GetClientRect(), GetSysColor(COLOR_WINDOW));
  IntersectClipRect(dc, area);
  SetBkMode(dc, TRANSPARENT);
  SetTextColor(dc, GetSysColor(COLOR_WINDOWTEXT));
  // A line at top_ is painted even if it is higher than the area; otherwise the field would stay
  // empty.
  for (const LayoutLine& line : layout_.lines()) {
    if (line.top < top_) continue;
    // A line that would be cut off waits for the next page.
    if (line.bottom - top_ > Height(area) && line.top > top_) break;
    SelectObject(dc, line.font->font);
    TextOut(dc, area.left + line.x, area.top + line.top - top_, line.text);
  }
}

// ---- Scrolling

void TextViewEdit::ScrollTo(int top) {
  top = std::clamp(top, 0, last_top_);
  if (top == top_) return;
  top_ = top;
  // OnPaint fills the whole client area itself, so nothing has to be erased before.
  Invalidate(false);
}

void TextViewEdit::OnVScroll(UINT code, UINT position, HWND) {
  const int page = Height(TextRect());
  int above = 0;
  for (const LayoutLine& line : layout_.lines())
    if (line.top < top_) above = line.top;
  switch (code) {
    case SB_LINEUP:
      return ScrollTo(above);
    case SB_LINEDOWN:
      return ScrollTo(LineAt(top_ + 1));
    case SB_PAGEUP:
      // From top_ 120 with a page of 90 and lines of 20 this is LineAt(31) = 40, and the new page
      // ends just before the old top line. The minimum with above moves up at least one line where
      // a line is higher than the page.
      return ScrollTo(std::min(LineAt(top_ - page + 1), above));
    case SB_PAGEDOWN:
      // The next page begins with the first line that didn't fit on this one. The maximum gets
      // past a line that is higher than the page.
      for (const LayoutLine& line : layout_.lines())
        if (line.bottom > top_ + page) return ScrollTo(std::max(line.top, LineAt(top_ + 1)));
      return ScrollTo(last_top_);
    case SB_THUMBTRACK:
    case SB_THUMBPOSITION:
      return ScrollTo(LineAt(int(position)));
    case SB_TOP:
      return ScrollTo(0);
    case SB_BOTTOM:
      return ScrollTo(last_top_);
  }
}

void TextViewEdit::OnKeyDown(UINT key, UINT, UINT) {
  const bool control = GetKeyState(VK_CONTROL) < 0;
  const int code = key == VK_PRIOR             ? SB_PAGEUP
                   : key == VK_NEXT            ? SB_PAGEDOWN
                   : key == VK_UP              ? SB_LINEUP
                   : key == VK_DOWN            ? SB_LINEDOWN
                   : control && key == VK_HOME ? SB_TOP
                   : control && key == VK_END  ? SB_BOTTOM
                                               : -1;
  if (code >= 0) OnVScroll(UINT(code), 0, 0);
}

void TextViewEdit::OnSetFocus(HWND from) {
  XEdit::OnSetFocus(from);
  // The edit control makes and shows its caret while it handles the focus, so hiding it has to
  // come afterwards.
  HideCaret(m_hWnd);
}

}  // namespace uikit
