/*
 * Turns one list of keys into a table for each kind of window and answers which command a key
 * gives there. Each row names the windows it holds for as a set of bits, and MakeKeyTable picks
 * the rows of one kind. The tables are built at start-up and from then on found by their window
 * kind through KeyTable. HideKeysOfOtherWindows uses the same tables to correct the captions of a
 * popup, asking the window's own table first and then the main window's.
 */
#include "mailapp/shell/menus/key_tables.h"

#include <utility>

#include "mailapp/commands.h"
#include "mailapp/shell/menus/places.h"
#include "platform/base/letters.h"
#include "platform/dialogs/dialog.h"
#include "platform/menus/accelerators.h"

namespace mailapp {
namespace {

using namespace command;

// The two news windows, the three filed lists, the mail box and the mail reader. The out-tray, the
// waste basket and the writers are not among them.
constexpr Places kIncoming = kNews | kFiledLists | In(kMailBoxWindow, kMailReaderWindow);

// A key may stand in several rows with different commands, as long as no window is in the places
// of two of them; otherwise one table would hold the key twice.
struct KeyRow {
  Accelerators::Key key;
  unsigned command;
  Places places;
};
// Ctrl+W, for example, has three rows: it forwards a message in kMail, forwards an article in
// kNews and alters an entry in the address book. Several keys may also give one command, as the
// variants of plus and equals do for kNextItem. Letters without Ctrl or Alt stand only in rows for
// lists, never for a window of kTexts, where they would be taken from typing.
constexpr KeyRow kKeys[] = {
    // Everywhere, unless the active window has another use for the key
    {"Ctrl+P", ID_FILE_PRINT, In(kMainWindow)},
    {"Ctrl+F", ID_EDIT_FIND, In(kMainWindow)},
    {"F6", ID_NEXT_PANE, In(kMainWindow)},
    {"Shift+F6", ID_PREV_PANE, In(kMainWindow)},
    {"Shift+F1", ID_CONTEXT_HELP, In(kMainWindow)},
    {"Ctrl+Z", ID_EDIT_UNDO, In(kMainWindow)},
    {"Alt+Backspace", ID_EDIT_UNDO, In(kMainWindow)},
    {"Ctrl+C", ID_EDIT_COPY, In(kMainWindow)},
    {"Ctrl+Ins", ID_EDIT_COPY, In(kMainWindow)},
    {"Ctrl+X", ID_EDIT_CUT, In(kMainWindow)},
    {"Shift+Del", ID_EDIT_CUT, In(kMainWindow)},
    {"Ctrl+V", ID_EDIT_PASTE, In(kMainWindow)},
    {"Shift+Ins", ID_EDIT_PASTE, In(kMainWindow)},
    {"Ctrl+E", kStartNewEmail, In(kMainWindow)},

    // Mail and news
    {"Ctrl+O", kOpenItem, kNews | kMail},
    {"F3", kSearchItems, kNews | kMail},
    {"Ctrl+U", kNextUnread, kIncoming},
    {"Ctrl+R", kMarkRead, kIncoming},
    {"Ctrl+K", kMarkUnread, kIncoming},
    {"Ctrl+Y", kReplyByEmail, kIncoming | In(kWasteBasketWindow)},

    // Mail
    {"Ctrl+B", kAddressBook, kMail | kWriters},
    {"Ctrl+S", kFileMessage, kMail},
    {"Ctrl+W", kForwardMessage, kMail},
    {"Ctrl+D", kDeleteMessage, kMail & ~In(kWasteBasketWindow)},
    {"Ctrl+I", kMoveToInTray, In(kMailBoxWindow, kMailReaderWindow)},
    {"Ctrl+L", kMoveToPending, In(kMailBoxWindow, kMailReaderWindow)},
    {"Ctrl+J", kRejectMessage, In(kMailBoxWindow, kMailReaderWindow)},
    {"R", kDropOrderList, kMailLists & ~In(kOutTrayWindow)},
    {"Alt+R", kDropOrderList, kMailLists & ~In(kOutTrayWindow)},
    {"N", kDropShownList, kFiledLists | In(kWasteBasketWindow)},
    {"Alt+N", kDropShownList, kFiledLists | In(kWasteBasketWindow)},
    {"U", kShut, kFiledLists | In(kMailBoxWindow)},
    {"Alt+U", kShut, kFiledLists | In(kMailBoxWindow)},
    // No bare letter: it destroys mail, and may have been meant for a text.
    {"Alt+Y", kEmptyWasteBasket, In(kWasteBasketWindow)},

    // News
    {"Ctrl+M", kFollowUp, kNews},
    {"Ctrl+W", kForwardArticle, kNews},
    {"Ctrl+T", kStartNewsThread, kNews},
    {"Ctrl+Num+", kNextItem, kNews},
    {"Num+", kNextItem, kNews},
    {"char +", kNextItem, kNews},
    {"char =", kNextItem, kNews},
    {"Ctrl+=", kNextItem, kNews},
    {"Ctrl+Shift+=", kNextItem, kNews},
    {"Ctrl+Num-", kPreviousItem, kNews},
    {"Num-", kPreviousItem, kNews},
    {"char -", kPreviousItem, kNews},
    {"Ctrl+-", kPreviousItem, kNews},
    {"Ctrl+I", kClassInteresting, kNews},
    {"Ctrl+D", kDeclassify, kNews},
    {"Ctrl+J", kClassUninteresting, kNews},
    {"Ctrl+Q", kRequestArticle, kNews},
    {"F8", kKeepArticle, kNews},
    {"Shift+F8", kCancelKeep, kNews},
    {"F9", kKill, kNews},
    {"Ctrl+N", kRedisplayNewsgroup, In(kNewsReaderWindow)},
    {"Ctrl+N", kOpenNewsgroup, In(kNewsStandWindow)},
    {"Ctrl+S", kCloseNewsgroup, In(kNewsStandWindow)},
    {"Ctrl+L", kMarkAllRead, In(kNewsStandWindow)},
    {"Ctrl+B", kCollapseThread, In(kNewsStandWindow)},
    {"V", kMoveGroupDown, In(kNewsStandWindow)},
    {"Alt+V", kMoveGroupDown, In(kNewsStandWindow)},
    {"U", kMoveGroupUp, In(kNewsStandWindow)},
    {"Alt+U", kMoveGroupUp, In(kNewsStandWindow)},
    {"D", kAddNewsgroups, In(kNewsStandWindow)},
    {"Alt+D", kAddNewsgroups, In(kNewsStandWindow)},
    {"M", kRemoveNewsgroup, In(kNewsStandWindow)},
    {"Alt+M", kRemoveNewsgroup, In(kNewsStandWindow)},
    {"L", kAlterNewsstand, In(kNewsStandWindow)},
    {"Alt+L", kAlterNewsstand, In(kNewsStandWindow)},
    {"R", kRefreshGroup, In(kNewsStandWindow)},
    {"Alt+R", kRefreshGroup, In(kNewsStandWindow)},
    {"F5", kRefreshGroup, In(kNewsStandWindow)},

    // Texts
    {"F7", kExtractUrl, kTexts},
    {"Ctrl+3", kRot13, kTexts},
    {"Ctrl+A", ID_EDIT_SELECT_ALL, kTexts},
    {"Ctrl+H", kDisplayHeader, kTexts & ~kWriters},
    {"Ctrl+H", ID_EDIT_REPLACE, kWriters},
    {"Ctrl+R", ID_EDIT_REDO, kWriters},
    {"Ctrl+T", kPost, kWriters},
    {"Ctrl+Q", kAbandon, kWriters},
    {"Ctrl+I", kInsertFile, kWriters},
    {"Ctrl+S", kChangeSignature, kWriters},
    {"Alt+R", kDropOwnerList, kWriters | In(kMailReaderWindow)},
    {"Alt+G", kChangeTags, kWriters | In(kMailReaderWindow)},
    {"Alt+A", kDropAccessList, In(kMailReaderWindow, kMailWriterWindow)},
    {"Alt+C", kDropAccessList, In(kNewsWriterWindow)},
    {"Alt+N", kDropMdnList, In(kMailReaderWindow)},

    // The address book
    {"Ctrl+T", kStartNewEmailTo, In(kAddressBookWindow)},
    {"Ctrl+M", kMessagesOfPerson, In(kAddressBookWindow)},
    {"Ctrl+W", kAlterEntry, In(kAddressBookWindow)},
    {"Ctrl+N", kNewPerson, In(kAddressBookWindow)},
    {"Ctrl+L", kNewList, In(kAddressBookWindow)},
    {"Ctrl+R", kRemoveEntry, In(kAddressBookWindow)},
};

// Keeps the rows that have the bit of this kind, in their order in kKeys. Of the three rows for
// Ctrl+I, the table of kNewsWriterWindow gets only the one with kInsertFile. The kind is also the
// number by which KeyTable finds the result.
Accelerators MakeKeyTable(WindowKind kind) {
  std::vector<Accelerators::Entry> entries;
  for (const KeyRow& row : kKeys)
    if (row.places & In(kind)) entries.push_back({row.key, row.command});
  return {kind, std::move(entries)};
}

// Nothing reads this array by name: its elements are there to be found by Accelerators::Find. A
// new kind of window needs an element here, because CommandOfControlKey uses the table it gets for
// a kind without testing for null.
const Accelerators kTables[] = {
    MakeKeyTable(kMainWindow),        MakeKeyTable(kNewsStandWindow),   MakeKeyTable(kNewsReaderWindow),
    MakeKeyTable(kNewsWriterWindow),  MakeKeyTable(kMailBoxWindow),     MakeKeyTable(kMailReaderWindow),
    MakeKeyTable(kMailWriterWindow),  MakeKeyTable(kAddressBookWindow), MakeKeyTable(kOutTrayWindow),
    MakeKeyTable(kWasteBasketWindow), MakeKeyTable(kMailListWindow),    MakeKeyTable(kMessageListWindow),
    MakeKeyTable(kTagListWindow),
};

// The command of Ctrl with this letter.
unsigned CommandOfControlKey(char letter, WindowKind kind) {
  // The code of a letter key is its capital in ASCII, so the last character of a caption such as
  // "Ctrl+I" serves as it is.
  Accelerators::Key key;
  key.code = WORD(letter);
  key.control = true;
  const unsigned command = KeyTable(kind)->CommandOf(key);
  // The main window's keys fill in where the window has none of its own: Ctrl+P in a news writer
  // comes out as ID_FILE_PRINT. If neither table has the key, the result is 0.
  return command ? command : KeyTable(kMainWindow)->CommandOf(key);
}

}  // namespace

const Accelerators* KeyTable(WindowKind kind) { return Accelerators::Find(kind); }

// Goes through the items by position, as separators and popups have no command to find them by.
// Only the caption is changed; no item is removed.
void HideKeysOfOtherWindows(HMENU popup, WindowKind kind) {
  constexpr std::string_view kControl = "\tCtrl+";
  for (unsigned i = 0; i < unsigned(GetMenuItemCount(popup)); i++) {
    const std::string caption = GetMenuString(popup, i, MF_BYPOSITION);
    const size_t keys = caption.find(kControl);
    // Only a Ctrl key that ends in a letter can be checked this way. "Next\tCtrl++" ends in a plus
    // sign and keeps its key in all windows.
    if (keys == std::string::npos || !IsLetter(caption.back())) continue;
    const unsigned command = GetMenuItemID(popup, int(i));
    // In a news writer "Move\tCtrl+I" has kMoveToInTray, but the key gives kInsertFile there, so
    // the caption is cut to "Move". "Insert\tCtrl+I" agrees with the table and stays.
    if (CommandOfControlKey(caption.back(), kind) == command) continue;
    // ModifyMenu sets flags, command and text all at once. The present state and command are
    // therefore handed back to it, or a checked or grey item would lose its mark.
    ModifyMenu(popup, i, MF_BYPOSITION | GetMenuState(popup, i, MF_BYPOSITION), command, caption.substr(0, keys));
  }
}

}  // namespace mailapp
