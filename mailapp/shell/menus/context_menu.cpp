/*
 * Builds and shows the menu for a right click or the menu key, depending on what was clicked. Each
 * entry of one table names a caption, a command and the set of contexts in which it appears, a set
 * being a bit mask with one bit for each MenuContext. ShowContextMenu makes an empty popup,
 * AppendMenuTable fills it with the entries for the context, and the chosen command goes to the
 * top-level window. To change a menu, change the sets in the table.
 */
#include "mailapp/shell/menus/context_menu.h"

#include "mailapp/commands.h"
#include "mailapp/shell/menus/strings.h"
#include "uikit/bars/menu_table.h"

namespace mailapp {
namespace {

using namespace command;
using namespace text;
using enum MenuContext;

using Contexts = uikit::Places;

template <class... Context>
constexpr Contexts In(Context... contexts) {
  // Context number 3 gives 1 << 3 = 8, and several are joined with |. Every MenuContext must be
  // smaller than the number of bits in Contexts. A call without arguments doesn't compile, as a
  // fold over | has no value for an empty pack.
  return ((Contexts{1} << int(contexts)) | ...);
}

// One selected message. The out tray isn't included, so entries meant for it have to name
// kOutTrayRow themselves.
constexpr Contexts kOneMessage = In(kBoxRow, kFiledRow, kWasteRow);
// Adds the contexts for several selected rows. Commands that need a single message, such as
// replying, use kOneMessage instead.
constexpr Contexts kMessages = kOneMessage | In(kBoxRows, kFiledRows, kWasteRows);
constexpr Contexts kOneArticle = In(kGroupThread, kGroupRow);
constexpr Contexts kArticles = kOneArticle | In(kGroupRows);
// Whatever can be printed, searched or exported from a list, selected newsgroups included. The
// table takes kMessages away from it to give the search its caption for articles, which leaves the
// articles and the newsgroups.
constexpr Contexts kListed = kMessages | kArticles | In(kStandRow, kStandRows);
constexpr Contexts kReaderText = In(kMailReaderText, kNewsReaderText);
constexpr Contexts kWriterText = In(kMailWriterText, kNewsWriterText);
constexpr Contexts kMailReaderBars = In(kBoxReaderBars, kTrayReaderBars);
constexpr Contexts kWriterBars = In(kMailWriterBars, kNewsWriterBars);

// The inner lists are the groups of the menu, in the order shown. For kOutTrayRow four entries
// match: inspect, re-edit, delete and properties. Some commands stand here twice under different
// captions, and kMenuProperties stands for two commands; the sets of such entries must not
// overlap, or one menu would show both. The context kAddressBook is written with its enum because
// there is a command of that name, too.
const uikit::MenuGroups kGroups{
    {{kMenuUndo, ID_EDIT_UNDO, kWriterText}},
    {{kMenuCut, ID_EDIT_CUT, kWriterText},
     {kMenuCopy, ID_EDIT_COPY, kReaderText | kWriterText},
     {kMenuPaste, ID_EDIT_PASTE, kWriterText},
     {kMenuSelectAll, ID_EDIT_SELECT_ALL, kReaderText | kWriterText}},
    {{kMenuFind, ID_EDIT_FIND, kReaderText | kWriterText},
     {kMenuRot13, kRot13, kReaderText | kWriterText},
     {kMenuExtractUrl, kExtractUrl, kReaderText}},
    {{kMenuPostMessage, kPost, In(kMailWriterBars)},
     {kMenuAbandonMessage, kAbandon, In(kMailWriterBars)},
     {kMenuPostArticle, kPost, In(kNewsWriterBars)},
     {kMenuAbandonArticle, kAbandon, In(kNewsWriterBars)}},
    {{kMenuNextUnread, kNextUnread, kOneArticle},
     {kMenuOpenNewsgroup, kOpenNewsgroup, In(kStandRow)},
     {kMenuOpenArticle, kOpenItem, kOneArticle},
     {kMenuOpenMessage, kOpenItem, kOneMessage},
     {kMenuInspect, kInspectMessage, In(kOutTrayRow)},
     {kMenuReEdit, kReEditMessage, In(kOutTrayRow)},
     {kMenuSearchArticles, kSearchItems, kListed & ~kMessages},
     {kMenuSearchMessages, kSearchItems, kMessages},
     {kMenuPrint, ID_FILE_PRINT, kListed}},
    {{kMenuReplyToMessage, kReplyByEmail, kOneMessage | In(kMailReaderText)},
     {kMenuForwardMessage, kForwardMessage, kOneMessage | In(kMailReaderText)},
     {kMenuRejectMessage, kRejectMessage, In(kBoxRow, kBoxRows, kBoxReaderBars)},
     {kMenuReplyByEmail, kReplyByEmail, In(kGroupRow, kNewsReaderText)},
     {kMenuFollowupArticle, kFollowUp, In(kGroupRow, kNewsReaderText)},
     {kMenuForwardArticle, kForwardArticle, In(kGroupRow, kNewsReaderText)},
     {kMenuStartNewsThread, kStartNewsThread, In(kStandRow, kGroupList)},
     {kMenuStartNewEmail, kStartNewEmail, In(kBoxList, kFiledList)},
     {kMenuStartNewEmailTo, kStartNewEmailTo, In(MenuContext::kAddressBook)}},
    {{kMenuExpandThread, kExpandThread, kArticles},
     {kMenuCollapseThread, kCollapseThread, kArticles},
     {kMenuBreakThread, kBreakThread, kOneArticle | In(kNewsReaderBars)},
     {kMenuExpandAllThreads, kExpandAllThreads, In(kGroupList)},
     {kMenuCollapseAllThreads, kCollapseAllThreads, In(kGroupList)}},
    {{kMenuKeepArticle, kKeepArticle, kArticles | In(kNewsReaderBars)},
     {kMenuCancelKeep, kCancelKeep, kArticles | In(kNewsReaderBars)},
     {kMenuKill, kKill, kArticles | In(kNewsReaderBars)},
     {kMenuMarkAsRead, kMarkRead, kArticles},
     {kMenuMarkAsUnread, kMarkUnread, kArticles},
     {kMenuMarkAllAsRead, kMarkAllRead, In(kGroupList)}},
    {{kMenuEmpty, kEmptyWasteBasket, In(kWasteList)},
     {kMenuFileMessage, kFileMessage, In(kBoxRow, kBoxRows, kWasteRow, kWasteRows, kBoxReaderBars)},
     {kMenuDeleteMessage, kDeleteMessage,
      In(kBoxRow, kBoxRows, kFiledRow, kFiledRows, kOutTrayRow, kOutTrayRows) | kMailReaderBars}},
    {{kMenuChangeTags, kChangeTags, kMailReaderBars | kWriterBars}},
    {{kMenuChangeSignature, kChangeSignature, kWriterBars}},
    {{kMenuCheckSpelling, kCheckSpelling, kWriterBars | kWriterText},
     {kMenuLanguage, kLanguage, kWriterBars | kWriterText}},
    {{kMenuNewPerson, kNewPerson, In(MenuContext::kAddressBook)},
     {kMenuNewList, kNewList, In(MenuContext::kAddressBook)},
     {kMenuAddNewsgroups, kAddNewsgroups, In(kStandList)},
     {kMenuDateFormat, kDateFormat, In(kBoxList, kFiledList, kFiledBars, kOutTrayList, kWasteList)}},
    {{kMenuDecode, kDecode, kListed | kMailReaderBars | In(kNewsReaderBars)},
     {kMenuExport, kExport, kListed | kMailReaderBars | In(kNewsReaderBars)}},
    {{kMenuShut, kShut, In(kFiledList, kFiledBars)},
     {kMenuProperties, kWindowProperties, In(kBoxList, kStandList)},
     {kMenuProperties, kItemProperties, kOneMessage | In(kOutTrayRow)}},
    {{kMenuNewNewsstand, kNewNewsstand, In(kDesk)},
     {kMenuNewMailbox, kNewMailbox, In(kDesk)},
     {kMenuNewMailList, kNewMailList, In(kDesk)}},
    {{kMenuImportMail, kImportMail, In(kDesk)},
     {kMenuImportNews, kImportNews, In(kDesk)},
     {kMenuImportAddresses, kImportAddresses, In(kDesk)}},
};

}  // namespace

// In() turns the single context into a mask of one bit, to be matched against the sets in the
// table.
void AppendMenuTable(HMENU menu, MenuContext context) { uikit::AppendMenuGroups(menu, kGroups, In(context)); }

POINT GetContextMenuPoint(HWND window, POINT screen) {
  // Windows passes -1, -1 when the menu was asked for with the keyboard; otherwise the point of
  // the click is used as it is.
  if (screen != POINT{-1, -1}) return screen;
  const RECT place = GetWindowRect(window);
  // For the keyboard, the menu opens at the pointer if that is over the window, else in the
  // window's middle. A window from 100 to 300 across and 50 to 150 down gives 200, 100.
  if (PtInRect(place, GetCursorPos())) return GetCursorPos();
  return {(place.left + place.right) / 2, (place.top + place.bottom) / 2};
}

void ShowContextMenu(MenuContext context, HWND clicked, POINT screen) {
  // While a window of this thread has captured the mouse, as during a drag, no menu comes up in
  // between.
  if (GetCapture()) return;
  const HMENU menu = CreatePopupMenu();
  AppendMenuTable(menu, context);
  // A context without entries leaves the menu empty, and then nothing is shown. The top-level
  // window is the owner, so it gets the WM_COMMAND of the chosen entry, whichever child was
  // clicked.
  if (GetMenuItemCount(menu) > 0)
    TrackPopupMenu(menu, TPM_RIGHTBUTTON, GetContextMenuPoint(clicked, screen), GetTopLevelWindow(clicked));
  // The popup belongs to no window that would free it. TrackPopupMenu returns only once the menu
  // is closed, so it can go now.
  DestroyMenu(menu);
}

}  // namespace mailapp
