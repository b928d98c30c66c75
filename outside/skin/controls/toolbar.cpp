/*
 * Lays out small picture buttons from one table and makes them act as one control. The constructor
 * gives each button its picture and Created makes its window, with the Tool value as its id, so
 * that WM_COMMAND can be reported as it comes. EnableButtons joins what SetToolEnabled asked for
 * with the toolbar's own state.
 */
#include "outside/skin/controls/toolbar.h"

#include "outside/languages/english/skin.h"
#include "platform/dialogs/dialog.h"

namespace {

// A step is 34 pixels: the outer rows start 17 further right, and the middle one ends at 2 + 68 +
// 30 = 100.
constexpr int kSide = 30, kStep = kSide + skin::kGrid;
constexpr POINT kInset{2, 2};  // It keeps the buttons off the window's border.

// In the order of reading: two, three and two, like a honeycomb.
constexpr struct {
  CTSToolbar::Tool tool;
  const char* graphics;
  unsigned tip;
  POINT place;
} kButtons[] = {
    {CTSToolbar::kClubs, "Clubs", text::kToolClubs, {kStep / 2, 0}},
    {CTSToolbar::kFriends, "Friends", text::kToolFriends, {3 * kStep / 2, 0}},
    {CTSToolbar::kMail, "Mail", text::kToolMail, {0, kStep}},
    {CTSToolbar::kPager, "Pager", text::kToolPager, {kStep, kStep}},
    {CTSToolbar::kWhatsOn, "What's On", text::kToolWhatsOn, {2 * kStep, kStep}},
    {CTSToolbar::kSetup, "Setup", text::kToolSetup, {kStep / 2, 2 * kStep}},
    {CTSToolbar::kAbout, "About", text::kToolAbout, {3 * kStep / 2, 2 * kStep}},
};

}  // namespace

CTSToolbar::CTSToolbar() {
  for (const auto& button : kButtons) {
    GetTool(button.tool).SetGraphics(button.graphics);
    GetTool(button.tool).LeaveKeyboard();
  }
}

void CTSToolbar::Created() {
  for (const auto& [tool, graphics, tip, place] : kButtons) {
    CTSBitmapButton& button = GetTool(tool);
    button.Create(m_hWnd, tool);
    button.MoveWindow(OffsetRect({0, 0, kSide, kSide}, kInset.x + place.x, kInset.y + place.y));
    button.SetToolTipText(LoadText(tip));
  }
  EnableButtons();
}

void CTSToolbar::SetToolEnabled(Tool tool, bool on) {
  // Kept even while the toolbar is disabled, and applied when WM_ENABLE comes.
  buttons_[tool - kSetup].wanted = on;
  EnableButtons();
}

void CTSToolbar::EnableButtons() {
  for (ToolButton& button : buttons_) button.SetEnabled(button.wanted && GetEnabled());
}

void CTSToolbar::FocusNext(HWND from, bool back) {
  if (const HWND next = GetNextDlgTabItem(m_hWnd, from, back)) ::SetFocus(next);
}

bool CTSToolbar::PreTranslateMessage(const MSG& message) {
  // The codes of the four arrows are consecutive: left, up, right, down.
  if (message.message != WM_KEYDOWN || message.wParam < VK_LEFT || message.wParam > VK_DOWN) return false;
  FocusNext(GetFocus(), message.wParam == VK_LEFT || message.wParam == VK_UP);
  return true;
}

LRESULT CTSToolbar::WindowProc(UINT message, WPARAM wparam, LPARAM lparam) {
  if (message == WM_COMMAND) {
    Report(LOWORD(wparam));
    return true;
  }
  const LRESULT result = Control::WindowProc(message, wparam, lparam);
  if (message == WM_ENABLE) EnableButtons();
  // Without a starting point the search begins at the first button.
  if (message == WM_SETFOCUS) FocusNext(0, false);
  return result;
}
