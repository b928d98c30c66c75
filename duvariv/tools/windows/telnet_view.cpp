/*
 * Draws a telnet session, either as an emulated screen or as the running text of IdView, and turns
 * key presses into input for the session. ShownScreen() makes that choice for drawing, copying,
 * printing and the cursor. The document calls OnSessionChanged() when something may have changed,
 * and a timer limits how often that repaints. Keys go the other way, through PreTranslateMessage()
 * or OnChar() to the document's Type(), which in turn brings the view up to date.
 */
#include "duvariv/tools/windows/telnet_view.h"

#include <algorithm>

#include "duvariv/shell/app/program.h"
#include "duvariv/shell/frame/menus.h"
#include "duvariv/shell/settings/configuration.h"
#include "duvariv/tools/windows/id_telnet.h"
#include "duvariv/tools/windows/terminal_keys.h"
#include "platform/frame/frame_wnd.h"
#include "platform/frame/standard_commands.h"
#include "platform/window/clipboard.h"
#include "platform/window/key_flags.h"

namespace duvariv {
namespace {

constexpr unsigned kBlinkTimer = 10, kRestTimer = 11, kBlinkPeriod = 500;

KeyPress KeyPressOf(const MSG& message) {
  // The high word of lParam holds the key flags. One modifier is reported, Alt before Control
  // before Shift, so Control+Shift+F1 counts as Control. A negative key state means that the key
  // is down; the lowest bit is the Num Lock toggle.
  const unsigned flags = HIWORD(message.lParam);
  const KeyModifier modifier = flags & KF_ALTDOWN            ? KeyModifier::kAlt
                               : GetKeyState(VK_CONTROL) < 0 ? KeyModifier::kControl
                               : GetKeyState(VK_SHIFT) < 0   ? KeyModifier::kShift
                                                             : KeyModifier::kNormal;
  return {static_cast<int>(message.wParam), modifier, bool(flags & KF_EXTENDED), bool(flags & KF_REPEAT),
          bool(GetKeyState(VK_NUMLOCK) & 1)};
}

bool Blinks(const ScreenLine& line) {
  return std::ranges::any_of(line.cells, [](const ScreenCell& cell) { return cell.attributes & attribute::kBlink; });
}

}  // namespace

const MessageMap& TelnetView::Messages() {
  static const MessageMap map{IdView::Messages(),
                              {
                                  On(WM_TIMER, &TelnetView::OnTimer),
                                  On(WM_SETFOCUS, &TelnetView::OnFocusChange),
                                  On(WM_KILLFOCUS, &TelnetView::OnFocusChange),
                                  On(WM_CHAR, &TelnetView::OnChar),
                                  OnCommand(ID_EDIT_PASTE, &TelnetView::OnPaste),
                                  OnUpdate(ID_EDIT_SELECT_ALL, &TelnetView::OnUpdateSelectAll),
                              }};
  return map;
}

IdTelnet& TelnetView::document() const { return *static_cast<IdTelnet*>(GetDocument()); }
TelnetProtocol& TelnetView::protocol() const { return document().protocol(); }

const TerminalScreen* TelnetView::ShownScreen() const {
  // Null during a review, without an emulated screen, or when the view has no document; callers
  // then fall back to the running text.
  return GetDocument() && !protocol().IsReviewing() ? protocol().screen() : nullptr;
}

// ---- Following the session

void TelnetView::OnSessionChanged() {
  // The first change repaints at once and starts the rest. Later ones only set this flag, and the
  // timer repaints once for all of them: three quick calls make two repaints.
  has_unpainted_change_ = is_resting_;
  if (std::exchange(is_resting_, true)) return;
  SetTimer(kRestTimer, kRefreshDelay);
  is_cursor_on_ = true;
  const bool shows_screen = ShownScreen();
  if (std::exchange(showed_screen_, shows_screen) != shows_screen) FollowEnd();
  // Zero columns stands for no screen. The frame is refitted only when the number changes, say
  // from 80 to 132, so a size chosen by the user survives other updates.
  const int columns = protocol().screen() ? protocol().screen()->columns() : 0;
  if (std::exchange(fitted_columns_, columns) != columns) FitFrame();
  Refresh();
}

void TelnetView::FitFrame() {
  if (GetParentFrame()->IsZoomed() || GetParentFrame()->IsIconic()) return;
  SetScrollSizes({});  // The bars would take room from the text.
  SetTerminalSize(fitted_columns_ ? fitted_columns_ : TelnetProtocol::kViewColumns, TerminalScreen::kRows);
}

void TelnetView::OnViewFontChanged() {
  LOGFONT font;
  if (GetObject(GetViewFont(), &font)) layout_.emplace(GetDrawContext().dc(), font);
  IdView::OnViewFontChanged();
  if (fitted_columns_) FitFrame();
}

void TelnetView::OnViewSized(UINT kind, SIZE size) {
  IdView::OnViewSized(kind, size);
  if (!layout_ || kind == SIZE_MINIMIZED) return;
  // Only whole cells count: with a margin of 5 and cells 8 wide, a width of 650 gives (650 - 10) /
  // 8 = 80 columns. Update() then sends whatever the engine has queued for the host.
  protocol().SetViewSize((size.cx - 2 * kMargin) / cell().cx, size.cy / cell().cy);
  document().Update();
}

SIZE TelnetView::ContentSize() const {
  const TerminalScreen* screen = ShownScreen();
  if (!screen) return IdView::ContentSize();
  return {screen->columns() * cell().cx + 2 * kMargin, TerminalScreen::kRows * cell().cy};
}

void TelnetView::OnTimer(UINT timer) {
  if (timer == kBlinkTimer) return Blink();
  if (timer != kRestTimer) return IdView::OnTimer(timer);
  // A Windows timer repeats until it is killed. is_resting_ must be cleared before the call below,
  // or OnSessionChanged() would only set the flag again.
  KillTimer(kRestTimer);
  is_resting_ = false;
  if (has_unpainted_change_) OnSessionChanged();
}

// Only the window with the focus blinks.
void TelnetView::OnFocusChange() {
  Default();
  is_blink_on_ = is_cursor_on_ = true;
  KillTimer(kBlinkTimer);
  if (GetFocus() == m_hWnd) SetTimer(kBlinkTimer, kBlinkPeriod);
  Invalidate(false);
}

void TelnetView::Blink() {
  is_blink_on_ = !is_blink_on_;
  // Without the flash option the cursor stays on. Only its box and the lines with blinking cells
  // are repainted.
  is_cursor_on_ = !is_cursor_on_ || !protocol().options().flash;
  const auto repaint = [&](const RECT& box) {
    const RECT area = DocToClient(box);
    InvalidateRect(&area, false);
  };
  if (const std::optional<RECT> cursor = CursorBox()) repaint(*cursor);
  const TerminalScreen* screen = ShownScreen();
  for (int row = 1; screen && row <= TerminalScreen::kRows; ++row)
    if (Blinks(screen->Line(row))) repaint({0, (row - 1) * cell().cy, ContentSize().cx, row * cell().cy});
}

// ---- Drawing

std::optional<RECT> TelnetView::CursorBox() const {
  constexpr int kUnderlineHeight = 2;
  const TerminalScreen* screen = ShownScreen();
  if (GetFocus() != m_hWnd || protocol().IsReviewing() || (screen && !screen->modes.cursor_visible))
    return std::nullopt;
  // The screen counts from 1, the box from 0. In the running text the cursor is on the last line
  // shown, counted from the first one shown.
  const int row = screen ? screen->row() - 1 : static_cast<int>(shown().last - shown().first);
  const int column = screen ? screen->column() - 1 : static_cast<int>(protocol().history().column());
  // Cells of a line that is not of normal size are twice as wide: column 10 with cells 8 wide
  // starts at 9 * 16 = 144 past the margin.
  const int width = screen && screen->Line(screen->row()).size != LineSize::kNormal ? 2 * cell().cx : cell().cx;
  const int bottom = (row + 1) * cell().cy;
  return RECT{kMargin + column * width, bottom - (protocol().options().solid ? cell().cy : kUnderlineHeight),
              kMargin + (column + 1) * width, bottom};
}

void TelnetView::DrawContent(PaintContext& context) {
  const TerminalScreen* screen = ShownScreen();
  if (context.IsPrinting()) return screen ? PrintScreen(context, *screen) : IdView::DrawContent(context);
  if (screen && layout_) {
    const TerminalLayout::Style style{GetSysColor(COLOR_WINDOWTEXT), GetSysColor(COLOR_WINDOW), is_blink_on_};
    context.SetFillColor(screen->modes.reverse ? style.ink : style.paper);
    context.Fill(context.bounds);
    layout_->Paint(context.dc(), context.ToWindow(POINT{kMargin, 0}), *screen, style);
  } else {
    IdView::DrawContent(context);
  }
  // Inverting needs the content drawn first; a second inversion of the same pixels would wipe the
  // cursor out.
  if (const std::optional<RECT> cursor = CursorBox(); cursor && is_cursor_on_) context.PatBlt(*cursor, DSTINVERT);
}

int TelnetView::GetPageCount() { return ShownScreen() ? 1 : IdView::GetPageCount(); }

// A screen that is too wide for the paper gets a smaller font.
void TelnetView::PrintScreen(PaintContext& context, const TerminalScreen& screen) {
  constexpr COLORREF kBlack = RGB(0, 0, 0), kWhite = RGB(255, 255, 255);
  LOGFONT font;
  if (!GetObject(page().body_font, &font)) return;
  const int needed = screen.columns() * (page().body.tmAveCharWidth + 1);
  // Multiplying before dividing keeps the precision: a height of -12 with 900 units of paper and
  // 1200 needed gives -9.
  if (needed > page().printable.cx) font.lfHeight = font.lfHeight * page().printable.cx / needed;
  TerminalLayout(context.dc(), font)
      .Paint(context.dc(), context.ToWindow(POINT{}), screen, {.ink = kBlack, .paper = kWhite, .shows_hidden = true});
}

// ---- Keys and commands

bool TelnetView::PreTranslateMessage(const MSG& message) {
  if (message.hwnd != m_hWnd || (message.message != WM_KEYDOWN && message.message != WM_SYSKEYDOWN))
    return IdView::PreTranslateMessage(message);
  const std::optional<KeyAction> action =
      TranslateTerminalKey(KeyPressOf(message), TelnetKeyboard::Read(GetConfiguration().settings()), protocol());
  if (!action) {
    // The main window's shortcuts must not see the key: Control+C belongs to the remote machine.
    if (GetParentFrame()->PreTranslateMessage(message)) return true;
    // This makes the WM_CHAR that OnChar() types. Returning true tells the caller that the message
    // has been dealt with.
    TranslateMessage(message);
    DispatchMessage(message);
    return true;
  }
  // Alt has been used with another key, and must not open the menu when it comes up.
  if (message.message == WM_SYSKEYDOWN) ::DefWindowProc(m_hWnd, WM_SYSKEYDOWN, 0, 0);
  if (action->command)
    GetParentFrame()->SendMessage(WM_COMMAND, action->command);
  else
    document().Type(action->typed);
  return true;
}

void TelnetView::OnChar(UINT character, UINT, UINT) {
  // Typing brings the end into view again, but a review stays where it is.
  if (!protocol().IsReviewing()) FollowEnd();
  document().Type(std::string{static_cast<char>(character)});
}

// A line end is typed as Return, which the protocol makes CR LF again.
void TelnetView::OnPaste() {
  if (!OpenClipboard(m_hWnd)) return;
  std::string pasted = GetClipboardData(CF_TEXT).value_or("");
  CloseClipboard();
  // Clipboard lines end in CR LF, so "a\r\nb" is typed as "a\rb".
  std::erase(pasted, '\n');
  document().Type(pasted);
}

void TelnetView::OnDocLButtonDown(UINT flags, POINT point) {
  // An emulated screen ignores the press, so nothing is selected there; copying takes the text of
  // the whole screen.
  if (!ShownScreen()) IdView::OnDocLButtonDown(flags, point);
}

std::string TelnetView::TextToCopy() const { return ShownScreen() ? ShownScreen()->Text() : IdView::TextToCopy(); }
std::string TelnetView::TextToSave() const { return ShownScreen() ? ShownScreen()->Text() : IdView::TextToSave(); }

HMENU TelnetView::MakeContextMenu() const { return MakeTelnetPopup(); }

}  // namespace duvariv
