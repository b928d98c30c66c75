/*
 * Holds the menus, keys and buttons of the main, text and telnet windows as tables, and builds the
 * real objects from them. The menu functions make a new menu on each call, while the key and
 * button tables are static and made once. A key named after the tab in a caption is only a label;
 * the key itself is bound separately, as in MainKeys. The window menu is the exception to the
 * fixed tables: it's filled from the list of open windows each time it opens.
 */
#include "duvariv/shell/frame/menus.h"

#include <map>

#include "duvariv/commands.h"
#include "duvariv/shell/documents/window_menu_entry.h"
#include "duvariv/shell/frame/menu_items.h"
#include "duvariv/shell/frame/pictures.h"
#include "duvariv/shell/frame/strings.h"
#include "platform/base/resources.h"
#include "platform/dialogs/dialog_table.h"
#include "platform/frame/standard_commands.h"
#include "uikit/draw/pictures.h"

namespace duvariv {
namespace {

// kSeparator keeps the default null caption, which MakePopupMenu turns into a separator. The
// others stand here because several menus share them, so a changed caption or command shows in all
// of those.
constexpr MenuItem kSeparator, kCopy{"&Copy\tCtrl+C", ID_EDIT_COPY},
    kSelectAll{"Select &all\tCtrl+A", ID_EDIT_SELECT_ALL}, kSave{"&Save log...\tCtrl+S", command::kSaveLog},
    kPrint{"&Print...\tCtrl+P", ID_FILE_PRINT}, kFont{"&Font...", command::kFont};

// WindowMenuOf counts from the end, so the window popup must stay last but one. Its lone separator
// is a placeholder, which FillWindowMenu removes along with the old entries.
const MenuPopup kMainMenus[] = {
    {"&File",
     {{"&Read Email or Usenet news\tCtrl+R", command::kReadMail},
      kSeparator,
      kSave,
      kPrint,
      kSeparator,
      {"&Check files", command::kCheckFiles},
      {"Rebuild &mail...", command::kRebuildMail},
      {"Rebuild &news...", command::kRebuildNews},
      {"Rebuild &address book...", command::kRebuildAddresses},
      {"Create m&issing files", command::kCreateFiles},
      kSeparator,
      {"E&xit", ID_APP_EXIT}}},
    {"&Online",
     {{"Go &online", command::kToggleOnline},
      kSeparator,
      {"&Collect mail now\tF5", command::kCollectMail},
      {"&Send mail now\tF6", command::kSendMail},
      {"Fetch &news now\tF7", command::kFetchNews},
      {"Check &time now", command::kCheckTime},
      kSeparator,
      {"Sto&p transfers", command::kStopTransfers}}},
    {"&Tools",
     {{"&Finger...", command::kFinger},
      {"&Telnet...", command::kTelnet},
      {"&Ping...", command::kPing},
      {"T&raceroute...", command::kTraceroute},
      kSeparator,
      {"Display &call costs log", command::kCallCosts}}},
    {"&Settings",
     {{"&Connections...", command::kConnections},
      {"&Provider...", command::kProvider},
      kSeparator,
      {"&Mail accounts...", command::kMailAccounts},
      {"&Sending...", command::kSending},
      {"&Local servers...", command::kLocalServers},
      {"&News servers...", command::kNewsServers},
      {"&Time...", command::kTimeSettings},
      {"&Household...", command::kHousehold},
      kSeparator,
      {"&Options...", command::kOptions},
      kFont}},
    {"&Window", {kSeparator}},
    {"&Help", {{"&Guide\tF1", command::kGuide}, kSeparator, {"&About Duvariv...", ID_APP_ABOUT}}},
};

const MenuPopup kTextMenus[] = {
    {"&File", {kSave, kPrint, {"Print pre&view", ID_FILE_PRINT_PREVIEW}, kSeparator, {"&Close", ID_FILE_CLOSE}}},
    {"&Edit", {kCopy, kSelectAll, kSeparator, kFont}},
};

constexpr MenuItem kTelnetCopy{"&Copy\tCtrl+Ins", ID_EDIT_COPY}, kTelnetPaste{"&Paste\tShift+Ins", ID_EDIT_PASTE},
    kViewScreen{"&Screen\tF9", command::kViewScreen}, kViewHistory{"&History\tF9", command::kViewHistory};

// The log's save command appears here under its own caption and without a key, since TelnetKeys
// doesn't bind Ctrl+S.
const MenuPopup kTelnetMenus[] = {
    {"&File",
     {{"&Save as text...", command::kSaveLog},
      {"&Print...", ID_FILE_PRINT},
      {"Print pre&view", ID_FILE_PRINT_PREVIEW},
      kSeparator,
      {"&Close\tCtrl+F4", ID_FILE_CLOSE}}},
    {"&Edit", {kTelnetCopy, kTelnetPaste, {"Select &all", ID_EDIT_SELECT_ALL}}},
    {"&View", {kViewScreen, kViewHistory}},
    {"&Send",
     {{"&Are you there\tF2", command::kAreYouThere},
      {"&Interrupt process\tF3", command::kInterruptProcess},
      {"Abort &output\tF4", command::kAbortOutput},
      {"Erase &line\tCtrl+Backspace", command::kEraseLine}}},
    {"&Options",
     {{"&Session options...", command::kTelnetOptions},
      {"Session &defaults...", command::kTelnetDefaults},
      {"&Keyboard...", command::kTelnetKeyboard},
      kFont}},
};

}  // namespace

HMENU MakeMainMenuBar() { return MakeMenuBar(kMainMenus); }

// Positions count from zero: with six popups, 6 - 2 = 4 is the window menu, after file, online,
// tools and settings.
HMENU WindowMenuOf(HMENU main_bar) { return GetSubMenu(main_bar, std::size(kMainMenus) - 2); }

// Called before the popup is shown. It's emptied first, because the same menu is filled again each
// time and would otherwise collect old entries.
void FillWindowMenu(HMENU menu) {
  while (GetMenuItemCount(menu) > 0) RemoveMenu(menu, 0, MF_BYPOSITION);
  for (const WindowMenuEntry* entry : WindowMenuEntry::All()) {
    std::string caption;
    // A single & in a menu underlines the next character instead of showing itself. Doubling it
    // makes "R&D" into "R&&D", which appears as "R&D".
    for (const char c : entry->Text()) caption.append(c == '&' ? 2 : 1, c);
    // The entry's own command comes back to the main window when the item is chosen, and finds the
    // entry again there.
    AppendMenu(menu, MF_STRING, entry->command(), caption);
  }
  // The grey line borrows kFirstWindow, which lies in the range that OnUpdateWindowEntry serves.
  // As the list is empty, no entry matches, and the line stays grey.
  if (WindowMenuEntry::All().empty()) AppendMenu(menu, MF_GRAYED, command::kFirstWindow, LoadString(text::kNoWindows));
}

const Accelerators& MainKeys() {
  constexpr unsigned kNumber = 2800;
  // MainFrame stores the address of this table in its constructor, so it has to outlive the call.
  static const Accelerators keys{kNumber,
                                 {{"Ctrl+R", command::kReadMail},
                                  {"Ctrl+S", command::kSaveLog},
                                  {"Ctrl+P", ID_FILE_PRINT},
                                  {"Ctrl+C", ID_EDIT_COPY},
                                  {"Ctrl+A", ID_EDIT_SELECT_ALL},
                                  {"F1", command::kGuide},
                                  {"F4", command::kToggleOnline},
                                  {"F5", command::kCollectMail},
                                  {"F6", command::kSendMail},
                                  {"F7", command::kFetchNews}}};
  return keys;
}

unsigned MainButtons() {
  constexpr unsigned kNumber = 2800;
  constexpr int kGap = 3, kWidth = 56, kHeight = 34;
  const auto button = [](int place, unsigned command, unsigned icon, std::string_view caption, int span = 1) {
    // A map leaves its elements in place when others are added, so the references that the table
    // holds stay good. A vector could move the strings.
    static std::map<unsigned, std::string> class_names;  // a table only refers to them
    const std::string& class_name = class_names[icon] = std::to_string(icon);
    // Places are 56 + 3 = 59 pixels apart. Place 4 begins at 3 + 4 * 59 = 239, and with a span of
    // 2 it is 112 wide and ends at 351. It covers place 5, so a further button would need place 6,
    // which begins at 357.
    return layout::Custom{command, class_name, caption}.At(kGap + place * (kWidth + kGap), kGap, span * kWidth,
                                                           kHeight);
  };
  // The caller gets only the number, so the table must live on after the return. Its height is 34
  // + 2 * 3 = 40.
  static const DialogTable buttons{
      kNumber,
      "",
      {.height = kHeight + 2 * kGap},
      button(0, command::kToggleOnline, picture::kDuvariv, "Go online"),
      button(1, command::kCollectMail, picture::kCollect, "Collect mail"),
      button(2, command::kSendMail, picture::kSend, "Send mail"),
      button(3, command::kFetchNews, picture::kNews, "Fetch news"),
      button(4, command::kReadMail, picture::kLark, "Read Email or Usenet news", 2),
  };
  return buttons.Number();
}

HMENU MakeTextMenuBar() { return MakeMenuBar(kTextMenus); }

HMENU MakeTextPopup() {
  // The function only borrows the items through a span, and the temporary vector lasts until it
  // returns.
  return MakePopupMenu(std::vector{kCopy, kSelectAll, kSeparator, kSave, kPrint, kSeparator, kFont});
}

const Accelerators& TextKeys() {
  constexpr unsigned kNumber = 2801;
  // Ctrl+R and F4 to F7, which the main window binds for mail, news and the line, are left out
  // here.
  static const Accelerators keys{kNumber,
                                 {{"Ctrl+S", command::kSaveLog},
                                  {"Ctrl+P", ID_FILE_PRINT},
                                  {"Ctrl+C", ID_EDIT_COPY},
                                  {"Ctrl+A", ID_EDIT_SELECT_ALL},
                                  {"F1", command::kGuide}}};
  return keys;
}

HMENU MakeTelnetMenuBar() { return MakeMenuBar(kTelnetMenus); }

HMENU MakeTelnetPopup() {
  return MakePopupMenu(std::vector{kTelnetCopy, kTelnetPaste, kSeparator, kViewScreen, kViewHistory});
}

const Accelerators& TelnetKeys() {
  constexpr unsigned kNumber = 1004;
  // No letter is bound with Ctrl, so this table leaves Ctrl+C and the like to the session. Copying
  // and pasting use the Ins key instead.
  static const Accelerators keys{kNumber,
                                 {{"Ctrl+Ins", ID_EDIT_COPY},
                                  {"Shift+Ins", ID_EDIT_PASTE},
                                  {"Ctrl+F4", ID_FILE_CLOSE},
                                  {"Ctrl+F6", ID_NEXT_PANE},
                                  {"Alt+F6", ID_NEXT_PANE},
                                  {"F1", command::kGuide},
                                  {"Shift+F1", command::kGuide}}};
  return keys;
}

}  // namespace duvariv
