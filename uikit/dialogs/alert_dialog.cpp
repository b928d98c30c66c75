#include "uikit/dialogs/alert_dialog.h"

#include <algorithm>
#include <utility>

#include "platform/base/clock.h"
#include "platform/base/resources.h"
#include "platform/frame/win_thread.h"
#include "platform/window/input_clock.h"
#include "platform/window/mnemonic.h"
#include "uikit/dialogs/alert_text.h"
#include "uikit/dialogs/alerts.h"
#include "uikit/dialogs/strings.h"
#include "uikit/draw/button_drawing.h"

namespace uikit {
namespace {

// In dialog units.
constexpr int kWidth = 180, kHeight = 124, kMargin = 4, kIconRoom = 20;
constexpr int kTextTop = 24, kTextHeight = 56;
constexpr int kButtonTop = 84, kButtonHeight = 20, kButtonWidth = 40;
constexpr int kPoints = 10;
constexpr unsigned kTitleId = 400, kTextId = 401;

int TextLeft(bool icon) { return kMargin + (icon ? kIconRoom : 0); }
int TextWidth(bool icon) { return kWidth - 2 * TextLeft(icon); }

// The font of the box, and sizes in it.
class DialogFont {
 public:
  DialogFont() : dc_(CreateDC(nullptr)), font_(CreateDialogFont("MS Sans Serif", kPoints)) { SelectObject(dc_, font_); }
  ~DialogFont() {
    DeleteDC(dc_);
    DeleteObject(font_);
  }
  DialogFont(const DialogFont&) = delete;
  HDC dc() const { return dc_; }
  int Across(int units) const { return (units * GetFontBaseUnits(font_).cx + 2) / 4; }
  int Lines(int pixels) const { return pixels * 8 / GetFontBaseUnits(font_).cy; }  // in dialog units

 private:
  HDC dc_;
  HFONT font_;
};

// The place of the text. Long lines also take the room under the icon; a long text makes the box higher, as far as the
// screen goes.
RECT TextPlace(const std::string& text, bool icon, int screen_height) {
  const DialogFont font;
  const bool beside = icon && !HasWideLines(font.dc(), text, font.Across(TextWidth(true)));
  const int left = TextLeft(beside), width = TextWidth(beside);
  const int needed = font.Lines(AlertTextHeight(font.dc(), text, font.Across(width))) + 1;
  const int most = font.Lines(screen_height) - (kHeight - kTextHeight) - 2 * kMargin;
  const int height = needed <= kTextHeight ? kTextHeight : std::max(std::min(needed + kMargin, most), kTextHeight);
  return {left, kTextTop, left + width, kTextTop + height};
}

// Beside an icon the title uses the room at its right, if one line is enough then.
int TitleWidth(const std::string& title, bool icon) {
  const DialogFont font;
  const int width = TextWidth(icon), all = kWidth - TextLeft(icon) - kMargin;
  const int needed = GetTextExtent(font.dc(), title).cx;
  return needed > font.Across(width) && needed <= font.Across(all) ? all : width;
}

// Discards key presses that no window has got yet. Characters already addressed to a window stay.
void DropKeys(UINT first, UINT last) {
  for (MSG key; PeekMessage(&key, 0, first, last, PM_REMOVE);) {
    if (key.message != WM_QUIT) continue;  // WM_QUIT passes every filter.
    PostQuitMessage(int(key.wParam));
    return;
  }
}

}  // namespace

AlertDialog::AlertDialog(const Contents& contents, HWND owner) : contents_(contents) {
  InitModalIndirect(Template(MonitorFromWindow(owner ? owner : contents_.help_window).work), owner);
}

const MessageMap& AlertDialog::Messages() {
  static const MessageMap map{CDialog::Messages(),
                              {
                                  On(WM_DRAWITEM, &AlertDialog::OnDrawItem),
                                  OnCommandRange(1, 0xFFFF, &AlertDialog::OnButton),
                              }};
  return map;
}

std::vector<BYTE> AlertDialog::Template(const RECT& screen) const {
  const bool icon = contents_.icon != 0;
  const RECT text = TextPlace(contents_.text, icon, Height(screen));
  const int extra = Height(text) - kTextHeight;
  DialogTemplate box{.style = WS_POPUP | WS_DLGFRAME | DS_ABSALIGN | DS_MODALFRAME | DS_SETFONT | DS_CENTER,
                     .ex_style = contents_.topmost ? DWORD{WS_EX_TOPMOST} : 0,
                     .cx = kWidth,
                     .cy = kHeight + extra,
                     .title = contents_.title,
                     .points = kPoints,
                     .face = "MS Sans Serif"};
  auto add = [&](WORD kind, DWORD style, unsigned id, const RECT& place, DialogTemplate::Name title) {
    box.items.push_back({.style = WS_CHILD | WS_VISIBLE | style,
                         .x = place.left,
                         .y = place.top,
                         .cx = Width(place),
                         .cy = Height(place),
                         .id = WORD(id),
                         .class_name = {{}, kind},
                         .title = std::move(title)});
  };
  auto add_button = [&](unsigned id, const RECT& place, const std::string& caption) {
    add(ITEM_BUTTON, BS_OWNERDRAW | WS_TABSTOP, id, OffsetRect(place, 0, extra), {caption});
  };

  const int left = TextLeft(icon);
  add(ITEM_STATIC, SS_CENTER | SS_NOPREFIX, kTitleId, {left, 4, left + TitleWidth(contents_.title, icon), 20},
      {contents_.title});
  add(ITEM_STATIC, SS_CENTER | SS_NOPREFIX, kTextId, text, {contents_.text});
  if (icon) add(ITEM_STATIC, SS_ICON, contents_.icon, {4, 8, 4, 8}, {{}, WORD(contents_.icon)});

  const int count = int(contents_.buttons.size());
  const int gap = (kWidth - kButtonWidth * count) / (count + 1);
  int x = gap;
  for (const Button& button : contents_.buttons) {
    add_button(button.id, {x, kButtonTop, x + kButtonWidth, kButtonTop + kButtonHeight}, button.caption);
    x += gap + kButtonWidth;
  }
  if (contents_.add_cancel) add_button(IDCANCEL, {112, 108, 142, 120}, LoadString(text::kAlertExtraCancel));
  add_button(ID_HELP, {146, 108, 176, 120}, LoadString(AlertButtonCaptionId(ID_HELP)));
  return box.Write();
}

bool AlertDialog::OnInitDialog() {
  CDialog::OnInitDialog();
  title_.SubclassDlgItem(kTitleId, m_hWnd);
  text_.SubclassDlgItem(kTextId, m_hWnd);

  // An alert of another thread has no owner, but must not get lost behind the main window.
  if (!GetParent() && contents_.help_window) {
    KeepAbove(m_hWnd, contents_.help_window);
    CenterWindow(contents_.help_window);
  }

  typing_.Open(input::LastTextTime());
  // What was typed before the question can't be its answer.
  DropKeys(WM_KEYDOWN, WM_KEYUP);
  DropKeys(WM_SYSKEYDOWN, WM_SYSKEYUP);
  BringWindowToTop(m_hWnd);
  const auto index = size_t(contents_.default_button);
  if (index >= contents_.buttons.size()) return true;
  ::SetFocus(GetDlgItem(contents_.buttons[index].id));
  return false;
}

// ---- Keys

bool AlertDialog::HasButtonFor(char letter) {
  const auto is_of = [&](unsigned id) { return MnemonicOf(::GetWindowText(GetDlgItem(id))) == ToUpper(letter); };
  return is_of(ID_HELP) || is_of(IDCANCEL) ||
         std::ranges::any_of(contents_.buttons, [&](const Button& button) { return is_of(button.id); });
}

bool AlertDialog::PreTranslateMessage(const MSG& message) {
  using enum TypingGuard::Letter;
  if (typing_.Drops(message, HasButtonFor(char(message.wParam)) ? kAnswer : kUnused)) return true;
  if (message.message == WM_KEYDOWN && message.wParam == VK_F1) {
    OnHelp();
    return true;
  }
  if (message.message == WM_KEYDOWN && message.wParam == VK_RETURN) {
    if (const unsigned id = ::GetDlgCtrlID(GetFocus())) OnButton(id);
    return true;
  }
  return CDialog::PreTranslateMessage(message);
}

// ---- Answers

bool AlertDialog::IsAnswer(unsigned id) const {
  const auto is = [&](const Button& button) { return button.id == id; };
  return std::ranges::any_of(contents_.buttons, is) || (id == IDCANCEL && contents_.add_cancel);
}

void AlertDialog::OnButton(UINT id) {
  if (id == ID_HELP) return OnHelp();
  // Escape answers with Cancel, also where there is no such button.
  if (IsAnswer(id) || id == IDCANCEL) EndDialog(id);
}

void AlertDialog::OnHelp() {
  constexpr LPARAM kModalDialog = 0x30000;
  if (contents_.help && contents_.help_window)
    ::PostMessage(contents_.help_window, WM_COMMANDHELP, 0, kModalDialog + contents_.help);
  else if (CWinThread* thread = AfxGetThread())  // before the program has a main window
    thread->OnCmdMsg({.id = ID_HELP});
}

// ---- Drawing

void AlertDialog::OnDrawItem(UINT, DRAWITEMSTRUCT& item) {
  typing_.Show(GetTickCount());
  if (item.CtlType == ODT_BUTTON) DrawOwnerButton(item);
}

const MessageMap& AlertDialog::Title::Messages() {
  static const MessageMap map{CWnd::Messages(), {On(WM_PAINT, &Title::OnPaint)}};
  return map;
}

void AlertDialog::Title::OnPaint() {
  const CPaintDC dc(m_hWnd);
  SelectObject(dc, GetFont());
  SetTextColor(dc, GetSysColor(COLOR_BTNTEXT));
  SetBkMode(dc, TRANSPARENT);
  RECT place = GetClientRect();
  DrawText(dc, GetWindowText(), &place, DT_NOPREFIX | DT_WORDBREAK | DT_CENTER);
}

const MessageMap& AlertDialog::Text::Messages() {
  static const MessageMap map{CWnd::Messages(), {On(WM_PAINT, &Text::OnPaint)}};
  return map;
}

void AlertDialog::Text::OnPaint() {
  const CPaintDC dc(m_hWnd);
  SelectObject(dc, GetFont());
  SetTextColor(dc, GetSysColor(COLOR_BTNTEXT));
  SetBkMode(dc, TRANSPARENT);
  for (AlertPiece& piece : LayOutAlertText(dc, GetWindowText(), GetClientRect()))
    DrawText(dc, piece.text, &piece.place, piece.format);
}

}  // namespace uikit
