/*
 * Draws 26 letters across a static control and turns a click into a jump in the list. Attach must
 * come first, as it binds the control and makes the font that OnPaint uses; the destructor deletes
 * the font.
 */
#include "uikit/lists/letter_bar.h"

#include <algorithm>

namespace uikit {
namespace {

constexpr int kLetterCount = 26;

}  // namespace

LetterBar::~LetterBar() {
  if (font_) DeleteObject(font_);
}

const MessageMap& LetterBar::Messages() {
  static const MessageMap map{CStatic::Messages(),
                              {
                                  On(WM_PAINT, &LetterBar::OnPaint),
                                  On(WM_ERASEBKGND, &LetterBar::OnEraseBkgnd),
                                  On(WM_NCHITTEST, &LetterBar::OnNcHitTest),
                                  On(WM_LBUTTONDOWN, &LetterBar::OnLButtonDown),
                                  On(WM_LBUTTONDBLCLK, &LetterBar::OnLButtonDown),
                              }};
  return map;
}

bool LetterBar::Attach(unsigned id, HWND parent) {
  if (!SubclassDlgItem(id, parent)) return false;
  LOGFONT font;
  if (!GetObject(GetFont(), &font)) return false;
  font.lfWeight = FW_NORMAL;
  font.lfFaceName = "MS Sans Serif";
  font_ = CreateFontIndirect(font);
  return true;
}

RECT LetterBar::GetCell(int letter) const {
  const RECT client = GetClientRect();
  // Multiplying before dividing leaves no gaps: at a width of 100 the cells begin at 0, 3, 7 and
  // so on, and the last one ends at 100.
  return {letter * client.right / kLetterCount, 0, (letter + 1) * client.right / kLetterCount, client.bottom};
}

void LetterBar::OnPaint() {
  const CPaintDC dc(m_hWnd);
  SelectObject(dc, font_);
  SetBkMode(dc, TRANSPARENT);
  SetTextColor(dc, GetSysColor(COLOR_BTNTEXT));
  for (int i = 0; i < kLetterCount; i++) {
    RECT cell = GetCell(i);
    if (!RectVisible(dc, cell)) continue;
    // OnEraseBkgnd leaves the background alone, so each cell paints its own.
    FillSolidRect(dc, cell, GetSysColor(COLOR_BTNFACE));
    DrawText(dc, std::string(1, char('A' + i)), &cell, DT_CENTER | DT_VCENTER | DT_SINGLELINE | DT_NOCLIP);
  }
}

void LetterBar::OnLButtonDown(UINT, POINT point) {
  // At a width of 100, x = 50 gives 13, the letter N. The lower limit of 1 keeps an empty window
  // from dividing by zero.
  const int width = std::max(GetClientRect().right, 1),
            letter = std::clamp(kLetterCount * point.x / width, 0, kLetterCount - 1);
  list_.SelectByText(std::string(1, char('A' + letter)), false);
}

}  // namespace uikit
