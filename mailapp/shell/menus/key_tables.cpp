#include "mailapp/shell/menus/key_tables.h"

#include "mailapp/commands.h"
#include "platform/base/letters.h"
#include "platform/dialogs/dialog.h"
#include "platform/menus/accelerators.h"

namespace mailapp {
namespace {

using namespace command;

const Accelerators kMainKeys{kMainWindow,
                             {
                                 {"Ctrl+P", ID_FILE_PRINT},
                                 {"Ctrl+F", ID_EDIT_FIND},
                                 {"F6", ID_NEXT_PANE},
                                 {"Shift+F6", ID_PREV_PANE},
                                 {"Shift+F1", ID_CONTEXT_HELP},
                                 {"Ctrl+Z", ID_EDIT_UNDO},
                                 {"Alt+Backspace", ID_EDIT_UNDO},
                                 {"Ctrl+C", ID_EDIT_COPY},
                                 {"Ctrl+Ins", ID_EDIT_COPY},
                                 {"Ctrl+X", ID_EDIT_CUT},
                                 {"Shift+Del", ID_EDIT_CUT},
                                 {"Ctrl+V", ID_EDIT_PASTE},
                                 {"Shift+Ins", ID_EDIT_PASTE},
                                 {"Ctrl+E", kStartNewEmail},
                             }};

const Accelerators kNewsStandKeys{kNewsStandWindow,
                                  {
                                      {"Ctrl+O", kOpenItem},
                                      {"Ctrl+S", kCloseNewsgroup},
                                      {"Ctrl+N", kOpenNewsgroup},
                                      {"Ctrl+M", kFollowUp},
                                      {"Ctrl+Y", kReplyByEmail},
                                      {"Ctrl+W", kForwardArticle},
                                      {"Ctrl+T", kStartNewsThread},
                                      {"Ctrl+U", kNextUnread},
                                      {"Ctrl+Num+", kNextItem},
                                      {"Num+", kNextItem},
                                      {"char +", kNextItem},
                                      {"char =", kNextItem},
                                      {"Ctrl+=", kNextItem},
                                      {"Ctrl+Shift+=", kNextItem},
                                      {"Ctrl+Num-", kPreviousItem},
                                      {"Num-", kPreviousItem},
                                      {"char -", kPreviousItem},
                                      {"Ctrl+-", kPreviousItem},
                                      {"Ctrl+R", kMarkRead},
                                      {"Ctrl+K", kMarkUnread},
                                      {"Ctrl+I", kClassInteresting},
                                      {"Ctrl+D", kDeclassify},
                                      {"Ctrl+J", kClassUninteresting},
                                      {"Ctrl+Q", kRequestArticle},
                                      {"Ctrl+L", kMarkAllRead},
                                      {"F3", kSearchItems},
                                      {"F8", kKeepArticle},
                                      {"Shift+F8", kCancelKeep},
                                      {"F9", kKill},
                                      {"Ctrl+B", kCollapseThread},
                                      {"V", kMoveGroupDown},
                                      {"Alt+V", kMoveGroupDown},
                                      {"U", kMoveGroupUp},
                                      {"Alt+U", kMoveGroupUp},
                                      {"D", kAddNewsgroups},
                                      {"Alt+D", kAddNewsgroups},
                                      {"M", kRemoveNewsgroup},
                                      {"Alt+M", kRemoveNewsgroup},
                                      {"L", kAlterNewsstand},
                                      {"Alt+L", kAlterNewsstand},
                                      {"R", kRefreshGroup},
                                      {"Alt+R", kRefreshGroup},
                                      {"F5", kRefreshGroup},
                                  }};

const Accelerators kNewsReaderKeys{kNewsReaderWindow,
                                   {
                                       {"Ctrl+O", kOpenItem},
                                       {"Ctrl+N", kRedisplayNewsgroup},
                                       {"Ctrl+M", kFollowUp},
                                       {"Ctrl+Y", kReplyByEmail},
                                       {"Ctrl+W", kForwardArticle},
                                       {"Ctrl+T", kStartNewsThread},
                                       {"Ctrl+U", kNextUnread},
                                       {"Ctrl+Num+", kNextItem},
                                       {"Num+", kNextItem},
                                       {"char +", kNextItem},
                                       {"char =", kNextItem},
                                       {"Ctrl+=", kNextItem},
                                       {"Ctrl+Shift+=", kNextItem},
                                       {"Ctrl+Num-", kPreviousItem},
                                       {"Num-", kPreviousItem},
                                       {"char -", kPreviousItem},
                                       {"Ctrl+-", kPreviousItem},
                                       {"Ctrl+R", kMarkRead},
                                       {"Ctrl+K", kMarkUnread},
                                       {"Ctrl+I", kClassInteresting},
                                       {"Ctrl+D", kDeclassify},
                                       {"Ctrl+J", kClassUninteresting},
                                       {"Ctrl+Q", kRequestArticle},
                                       {"F3", kSearchItems},
                                       {"F8", kKeepArticle},
                                       {"Shift+F8", kCancelKeep},
                                       {"F9", kKill},
                                       {"F7", kExtractUrl},
                                       {"Ctrl+3", kRot13},
                                       {"Ctrl+H", kDisplayHeader},
                                       {"Ctrl+A", ID_EDIT_SELECT_ALL},
                                   }};

const Accelerators kNewsWriterKeys{kNewsWriterWindow,
                                   {
                                       {"Ctrl+B", kAddressBook},
                                       {"Ctrl+T", kPost},
                                       {"Ctrl+Q", kAbandon},
                                       {"Ctrl+I", kInsertFile},
                                       {"Ctrl+S", kChangeSignature},
                                       {"Ctrl+H", ID_EDIT_REPLACE},
                                       {"Ctrl+R", ID_EDIT_REDO},
                                       {"Ctrl+A", ID_EDIT_SELECT_ALL},
                                       {"Ctrl+3", kRot13},
                                       {"F7", kExtractUrl},
                                       {"Alt+R", kDropOwnerList},
                                       {"Alt+C", kDropAccessList},
                                       {"Alt+G", kChangeTags},
                                   }};

const Accelerators kMailBoxKeys{kMailBoxWindow,
                                {
                                    {"Ctrl+B", kAddressBook},
                                    {"Ctrl+O", kOpenItem},
                                    {"Ctrl+S", kFileMessage},
                                    {"Ctrl+D", kDeleteMessage},
                                    {"Ctrl+I", kMoveToInTray},
                                    {"Ctrl+L", kMoveToPending},
                                    {"Ctrl+Y", kReplyByEmail},
                                    {"Ctrl+W", kForwardMessage},
                                    {"Ctrl+U", kNextUnread},
                                    {"Ctrl+R", kMarkRead},
                                    {"Ctrl+K", kMarkUnread},
                                    {"F3", kSearchItems},
                                    {"Ctrl+J", kRejectMessage},
                                    {"R", kDropOrderList},
                                    {"Alt+R", kDropOrderList},
                                    {"U", kShut},
                                    {"Alt+U", kShut},
                                }};

const Accelerators kMailReaderKeys{kMailReaderWindow,
                                   {
                                       {"Ctrl+B", kAddressBook},
                                       {"Ctrl+O", kOpenItem},
                                       {"Ctrl+Y", kReplyByEmail},
                                       {"Ctrl+W", kForwardMessage},
                                       {"Ctrl+I", kMoveToInTray},
                                       {"Ctrl+L", kMoveToPending},
                                       {"Ctrl+U", kNextUnread},
                                       {"Ctrl+R", kMarkRead},
                                       {"Ctrl+K", kMarkUnread},
                                       {"Ctrl+S", kFileMessage},
                                       {"F3", kSearchItems},
                                       {"Ctrl+D", kDeleteMessage},
                                       {"Ctrl+J", kRejectMessage},
                                       {"F7", kExtractUrl},
                                       {"Ctrl+3", kRot13},
                                       {"Ctrl+H", kDisplayHeader},
                                       {"Ctrl+A", ID_EDIT_SELECT_ALL},
                                       {"Alt+R", kDropOwnerList},
                                       {"Alt+A", kDropAccessList},
                                       {"Alt+G", kChangeTags},
                                       {"Alt+N", kDropMdnList},
                                   }};

const Accelerators kMailWriterKeys{kMailWriterWindow,
                                   {
                                       {"Ctrl+B", kAddressBook},
                                       {"Ctrl+T", kPost},
                                       {"Ctrl+Q", kAbandon},
                                       {"Ctrl+I", kInsertFile},
                                       {"Ctrl+S", kChangeSignature},
                                       {"Ctrl+H", ID_EDIT_REPLACE},
                                       {"Ctrl+R", ID_EDIT_REDO},
                                       {"Ctrl+A", ID_EDIT_SELECT_ALL},
                                       {"Ctrl+3", kRot13},
                                       {"F7", kExtractUrl},
                                       {"Alt+R", kDropOwnerList},
                                       {"Alt+A", kDropAccessList},
                                       {"Alt+G", kChangeTags},
                                   }};

const Accelerators kAddressBookKeys{kAddressBookWindow,
                                    {
                                        {"Ctrl+T", kStartNewEmailTo},
                                        {"Ctrl+M", kMessagesOfPerson},
                                        {"Ctrl+W", kAlterEntry},
                                        {"Ctrl+N", kNewPerson},
                                        {"Ctrl+L", kNewList},
                                        {"Ctrl+R", kRemoveEntry},
                                    }};

const Accelerators kOutTrayKeys{kOutTrayWindow,
                                {
                                    {"Ctrl+B", kAddressBook},
                                    {"Ctrl+O", kOpenItem},
                                    {"Ctrl+S", kFileMessage},
                                    {"Ctrl+D", kDeleteMessage},
                                    {"Ctrl+W", kForwardMessage},
                                    {"F3", kSearchItems},
                                }};

const Accelerators kWasteBasketKeys{kWasteBasketWindow,
                                    {
                                        {"Ctrl+B", kAddressBook},
                                        {"Ctrl+O", kOpenItem},
                                        {"Ctrl+S", kFileMessage},
                                        {"Ctrl+Y", kReplyByEmail},
                                        {"Ctrl+W", kForwardMessage},
                                        {"F3", kSearchItems},
                                        {"R", kDropOrderList},
                                        {"Alt+R", kDropOrderList},
                                        {"N", kDropShownList},
                                        {"Alt+N", kDropShownList},
                                        // No bare letter: it destroys mail, and may have been meant for a text.
                                        {"Alt+Y", kEmptyWasteBasket},
                                    }};

const Accelerators kMailListKeys{kMailListWindow,
                                 {
                                     {"Ctrl+B", kAddressBook},
                                     {"Ctrl+O", kOpenItem},
                                     {"Ctrl+S", kFileMessage},
                                     {"Ctrl+D", kDeleteMessage},
                                     {"Ctrl+W", kForwardMessage},
                                     {"Ctrl+Y", kReplyByEmail},
                                     {"Ctrl+U", kNextUnread},
                                     {"Ctrl+R", kMarkRead},
                                     {"Ctrl+K", kMarkUnread},
                                     {"F3", kSearchItems},
                                     {"R", kDropOrderList},
                                     {"Alt+R", kDropOrderList},
                                     {"N", kDropShownList},
                                     {"Alt+N", kDropShownList},
                                     {"U", kShut},
                                     {"Alt+U", kShut},
                                 }};

// The command of Ctrl with this letter.
unsigned CommandOfControlKey(char letter, WindowKind kind) {
  Accelerators::Key key;
  key.code = WORD(letter);
  key.control = true;
  const unsigned command = KeyTable(kind)->CommandOf(key);
  return command ? command : KeyTable(kMainWindow)->CommandOf(key);
}

}  // namespace

// The three filed lists have the same keys.
const Accelerators* KeyTable(WindowKind kind) {
  return Accelerators::Find(kind == kMessageListWindow || kind == kTagListWindow ? kMailListWindow : kind);
}

void HideKeysOfOtherWindows(HMENU popup, WindowKind kind) {
  constexpr std::string_view kControl = "\tCtrl+";
  for (unsigned i = 0; i < unsigned(GetMenuItemCount(popup)); i++) {
    const std::string caption = GetMenuString(popup, i, MF_BYPOSITION);
    const size_t keys = caption.find(kControl);
    if (keys == std::string::npos || !IsLetter(caption.back())) continue;
    const unsigned command = GetMenuItemID(popup, int(i));
    if (CommandOfControlKey(caption.back(), kind) == command) continue;
    ModifyMenu(popup, i, MF_BYPOSITION | GetMenuState(popup, i, MF_BYPOSITION), command, caption.substr(0, keys));
  }
}

}  // namespace mailapp
