/*
 * Measures real dialog windows and walks menus, and turns what it finds into lines of text. For a
 * dialog, the visible controls are first gathered into a flat list in Tab order, all in the
 * dialog's client coordinates; then each is checked alone, against those before it, and against
 * the last Tab stop. The check of all dialogs opens every table but the one left out under a
 * hidden owner and puts the table's number before each line. Menus are walked recursively, and
 * their commands can be compared with the control numbers in the dialog tables, for which no
 * window is opened.
 */
#include "testkit/looks.h"

#include <algorithm>
#include <map>

#include "platform/dialogs/dialog_table.h"
#include "platform/window/mnemonic.h"

namespace testkit {
namespace {

// What a screen of 1280 x 720 leaves beside a desktop's panel and a window's caption.
constexpr SIZE kRoom{1270, 650};
constexpr int kAroundPage = 75;  // A sheet adds tabs above a page and buttons below it.
constexpr int kRounding = 2;     // Dialog units are coarser than pixels.

// A snapshot of one window, taken once so that the checks can compare controls without asking the
// system again.
struct Control {
  HWND window;
  std::string kind, text;
  DWORD style;
  RECT place;

  // The button type is a number in the low bits, not a set of flags. BS_PUSHBUTTON is 0, so only
  // masking and comparing can recognise it.
  bool IsButton(DWORD type) const { return kind == "Button" && (style & BS_TYPEMASK) == type; }
  // Left, centred and right text have the types 0 to 2; icons and other kinds of static control
  // come after them.
  bool IsLabel() const { return kind == "Static" && (style & SS_TYPEMASK) <= SS_RIGHT; }
  // Frames surround other controls, so they are exempt from the overlap and Tab order checks.
  bool IsFrame() const { return IsButton(BS_GROUPBOX) || kind == "SysTabControl32"; }
  bool IsPushButton() const { return IsButton(BS_PUSHBUTTON) || IsButton(BS_DEFPUSHBUTTON); }
  bool IsMark() const { return IsButton(BS_AUTOCHECKBOX) || IsButton(BS_AUTORADIOBUTTON) || IsButton(BS_AUTO3STATE); }
  char Mnemonic() const { return kind == "Button" || (IsLabel() && !(style & SS_NOPREFIX)) ? MnemonicOf(text) : 0; }
  std::string Name() const {
    // A control without text is named by its class and number, such as Edit 301.
    return text.empty() ? kind + " " + std::to_string(GetDlgCtrlID(window)) : '"' + text + '"';
  }
};

// In Tab order, with the controls of pages.
void CollectControls(HWND dialog, HWND parent, std::vector<Control>& controls) {
  for (HWND child = GetTopWindow(parent); child; child = GetWindow(child, GW_HWNDNEXT)) {
    const DWORD style = GetWindowStyle(child);
    // Tests the control's own flag. IsWindowVisible would also ask the parents, and dialogs may be
    // checked while hidden.
    if (!(style & WS_VISIBLE)) continue;
    // A child of the dialog's own class is a page. Its controls take its place in the list, and
    // the page itself is left out, or it would overlap everything on it.
    if (GetClassName(child) == GetClassName(dialog))
      CollectControls(dialog, child, controls);
    else
      controls.push_back(
          {child, GetClassName(child), GetWindowText(child), style, MapWindowRect(0, dialog, GetWindowRect(child))});
  }
}

bool CaptionFits(const Control& control) {
  constexpr int kMark = 16, kBevel = 6;
  if (control.text.empty() || !(control.IsLabel() || control.IsMark() || control.IsPushButton())) return true;
  // A check box 100 pixels wide leaves 84 for its text, a push button 94, and a label all 100.
  const int width = Width(control.place) - (control.IsMark() ? kMark : control.IsPushButton() ? kBevel : 0);
  unsigned format = DT_CALCRECT;
  // With word breaks the rectangle grows downwards, so a label usually fails by height, or by
  // width if a single word is too long. Buttons are measured without word breaks, so a long
  // caption fails by width.
  if (control.IsLabel()) format |= DT_WORDBREAK | (control.style & SS_NOPREFIX ? unsigned{DT_NOPREFIX} : 0);
  const HDC dc = CreateCompatibleDC(nullptr);
  const HFONT former = SelectObject(dc, HFONT(SendMessage(control.window, WM_GETFONT)));
  RECT needed{0, 0, width, 0};
  DrawText(dc, control.text, &needed, format);
  // The font belongs to the control, so it is only taken out of the DC before that is deleted.
  SelectObject(dc, former);
  DeleteDC(dc);
  return Width(needed) <= width && Height(needed) <= Height(control.place) + kRounding;
}

// Both ways must share more than the rounding: a right edge at 102 and a left edge at 100 pass,
// 103 and 100 don't. Rectangles that lie apart give negative numbers.
bool Overlap(const RECT& a, const RECT& b) {
  return std::min(a.right, b.right) - std::max(a.left, b.left) > kRounding &&
         std::min(a.bottom, b.bottom) - std::max(a.top, b.top) > kRounding;
}

// The eye goes on to the right or downwards.
bool Follows(const RECT& before, const RECT& next) {
  // Going from the foot of one column to the head of the next passes, as the left edge has moved
  // on.
  return next.left >= before.right - kRounding || next.top >= before.bottom - kRounding;
}

}  // namespace

Faults FaultsOfDialog(HWND dialog) {
  Faults faults;
  const auto report = [&](const std::string& fault) { faults.push_back(GetWindowText(dialog) + ": " + fault); };
  const RECT client = GetClientRect(dialog);
  // A page 600 high counts as 675 and is too large, while a dialog of its own with that height
  // fits.
  if (Width(client) > kRoom.cx || Height(client) + (GetWindowStyle(dialog) & WS_CHILD ? kAroundPage : 0) > kRoom.cy)
    report("too large, " + std::to_string(Width(client)) + " x " + std::to_string(Height(client)));

  std::vector<Control> controls;
  CollectControls(dialog, dialog, controls);
  const Control* last_stop = nullptr;
  for (const Control& control : controls) {
    if (control.place.right > client.right + kRounding || control.place.bottom > client.bottom + kRounding)
      report(control.Name() + " reaches over the edge");
    if (!CaptionFits(control)) report(control.Name() + " is cut off");
    // Looking only at earlier controls reports each pair once.
    for (const Control* earlier = controls.data(); earlier != &control; earlier++) {
      // Controls without a mnemonic all give 0, which must not count as shared.
      if (control.Mnemonic() && control.Mnemonic() == earlier->Mnemonic())
        report(earlier->Name() + " and " + control.Name() + " share a mnemonic");
      if (!control.IsFrame() && !earlier->IsFrame() && Overlap(control.place, earlier->place))
        report(earlier->Name() + " and " + control.Name() + " overlap");
    }
    if (!(control.style & WS_TABSTOP) || control.IsFrame()) continue;
    if (last_stop && !Follows(last_stop->place, control.place))
      report("Tab goes back from " + last_stop->Name() + " to " + control.Name());
    last_stop = &control;
  }
  return faults;
}

Faults FaultsOfAllDialogs(unsigned left_out) {
  Faults faults;
  RegisterClass({.name = "AroundDialogs"});
  const HWND around = CreateWindowEx({.class_name = "AroundDialogs", .style = WS_POPUP});
  for (const DialogTable* table : DialogTable::All()) {
    if (table->Number() == left_out) continue;
    const HWND dialog = CreateDialog(*table, around, nullptr);
    // A table that can't be opened still yields one line, so it can't pass unnoticed.
    for (const std::string& fault : dialog ? FaultsOfDialog(dialog) : Faults{"doesn't open"})
      faults.push_back(std::to_string(table->Number()) + " " + fault);
    DestroyWindow(dialog);
  }
  DestroyWindow(around);
  return faults;
}

Faults FaultsOfMenu(HMENU menu) {
  Faults faults;
  // Each popup gets a map of its own through the recursion, so a letter may return in another
  // popup.
  std::map<char, std::string> taken;
  for (int i = 0; i < GetMenuItemCount(menu); i++) {
    const std::string caption = GetMenuString(menu, unsigned(i), MF_BYPOSITION);
    // The map keeps the first caption for a letter, and each later one is reported against it.
    if (const char letter = MnemonicOf(caption); letter && !taken.try_emplace(letter, caption).second)
      faults.push_back('"' + taken[letter] + "\" and \"" + caption + "\" share a mnemonic");
    if (const HMENU popup = GetSubMenu(menu, i))
      for (const std::string& fault : FaultsOfMenu(popup)) faults.push_back(caption + ": " + fault);
  }
  return faults;
}

std::vector<MenuCommand> CommandsOf(HMENU menu) {
  std::vector<MenuCommand> commands;
  for (int i = 0; i < GetMenuItemCount(menu); i++) {
    // A popup's commands stand where the popup stood, and its own caption is not listed.
    // Separators have the number 0 and drop out.
    if (const HMENU popup = GetSubMenu(menu, i))
      std::ranges::copy(CommandsOf(popup), std::back_inserter(commands));
    else if (const unsigned command = GetMenuItemID(menu, i))
      commands.push_back({command, GetMenuString(menu, unsigned(i), MF_BYPOSITION)});
  }
  return commands;
}

Faults DialogControlsThatCommand(const std::vector<MenuCommand>& commands, std::span<const unsigned> button_rows) {
  Faults faults;
  for (const DialogTable* table : DialogTable::All()) {
    if (std::ranges::find(button_rows, table->Number()) != button_rows.end()) continue;
    const DialogTemplate dialog = table->Template();
    for (const DialogTemplate::Item& control : dialog.items) {
      const auto command = std::ranges::find(commands, control.id, &MenuCommand::command);
      if (command != commands.end())
        faults.push_back(std::to_string(table->Number()) + ": \"" + control.title.text + "\" has the number of \"" +
                         command->caption + '"');
    }
  }
  return faults;
}

}  // namespace testkit
