/*
 * Holds the menus as constant tables: popups made of groups of items, and bars made of popups. An
 * item may carry a set of windows, and a popup shared by several bars shows it only in those; an
 * item without a set stands wherever its popup does. Separators are not written down, as they
 * follow from the borders between groups, and a group with no item left in a window leaves none
 * behind. The bars point to the popups, so a change to a shared popup reaches each bar that has
 * it. MenuBars hands the whole to uikit, which builds the real menus.
 */
#include "mailapp/shell/menus/menus.h"

#include "mailapp/commands.h"
#include "mailapp/shell/menus/places.h"
#include "mailapp/shell/menus/strings.h"
#include "uikit/mdi/xmdi_frame_wnd.h"

namespace mailapp {
namespace {

using uikit::BarTable;
using uikit::PopupTable;

// Stands inside the File popup and is therefore defined ahead of it. The main window lacks the
// item for a mail list; the other two are in all windows.
const PopupTable kNewMenu{text::kMenuNew,
                          {{{text::kMenuNewNewsstand, command::kNewNewsstand},
                            {text::kMenuNewMailbox, command::kNewMailbox},
                            {text::kMenuNewMailList, command::kNewMailList, ~In(kMainWindow)}}}};
// The second popup inside File. No item names its windows, so it is the same under each bar.
const PopupTable kConfigureMenu{text::kMenuConfigure,
                                {{{text::kMenuUsers, command::kConfigureUsers},
                                  {text::kMenuWorkgroups, command::kConfigureWorkgroups},
                                  {text::kMenuEmailNames, command::kConfigureEmailNames},
                                  {text::kMenuEmailRouteing, command::kConfigureRouteing},
                                  {text::kMenuNewsgroups, command::kConfigureNewsgroups},
                                  {text::kMenuEmailTags, command::kConfigureTags},
                                  {text::kMenuBrowsing, command::kConfigureBrowsing}}}};
// The command kAddressBook has two captions here: "Look up address" in the mail writer, "Address
// book" in the windows of kMail and the news writer. The two sets must not overlap, or a window
// would show the command twice. In the main window the group for printing shrinks to the print
// setup, and in the address book the group with kInsertFile vanishes along with its separator.
const PopupTable kFileMenu{text::kMenuFile,
                           {{{.popup = &kNewMenu},
                             {text::kMenuAlterNewsstand, command::kAlterNewsstand},
                             {text::kMenuAlterMailbox, command::kAlterMailbox}},
                            {{text::kMenuPrint, ID_FILE_PRINT, ~In(kMainWindow, kAddressBookWindow)},
                             {text::kMenuPrintPreview, ID_FILE_PRINT_PREVIEW, ~In(kMainWindow, kAddressBookWindow)},
                             {text::kMenuPrintSetup, ID_FILE_PRINT_SETUP}},
                            {{text::kMenuInsertFile, command::kInsertFile, ~In(kAddressBookWindow)}},
                            {{text::kMenuDecode, command::kDecode},
                             {text::kMenuExport, command::kExport},
                             {text::kMenuImport, command::kImport}},
                            {{text::kMenuAddressBook, command::kAddressBook, kMail | In(kNewsWriterWindow)},
                             {text::kMenuLookUpAddress, command::kAddressBook, In(kMailWriterWindow)},
                             {text::kMenuStartNewEmail, command::kStartNewEmail}},
                            {{.popup = &kConfigureMenu}, {text::kMenuExit, ID_APP_EXIT}}}};
// Lists of mail show all five groups. A mail reader has no date format and shows four. The main
// window also loses the three display items, which leaves font and colour, the mouse, and the last
// group with two separators between them.
const PopupTable kOptionsMenu{
    text::kMenuOptions,
    {{{text::kMenuFont, command::kChooseFont}, {text::kMenuColour, command::kChooseColour}},
     {{text::kMenuMouse, command::kMouseOptions}},
     {{text::kMenuDateFormat, command::kDateFormat, kMailLists}},
     {{text::kMenuDisplayHeader, command::kDisplayHeader, ~In(kMainWindow, kAddressBookWindow)},
      {text::kMenuDisplayRawText, command::kDisplayRawText, ~In(kMainWindow, kAddressBookWindow)},
      {text::kMenuDisplayRuler, command::kDisplayRuler, ~In(kMainWindow, kAddressBookWindow)}},
     {{text::kMenuNeverAutoInlineImages, command::kNeverInlineImages},
      {text::kMenuSpelling, command::kSpellingOptions}}}};
// Mixes the standard ID_WINDOW commands with two that uikit defines. It stands next to last in
// each bar.
const PopupTable kWindowMenu{text::kMenuWindow,
                             {{{text::kMenuCascade, ID_WINDOW_CASCADE},
                               {text::kMenuTileHorizontal, ID_WINDOW_TILE_HORZ},
                               {text::kMenuTileVertical, ID_WINDOW_TILE_VERT},
                               {text::kMenuArrangeIcons, ID_WINDOW_ARRANGE},
                               {text::kMenuLineUpIcons, uikit::ID_LINE_UP_ICONS}},
                              {{text::kMenuMinimizeAll, uikit::ID_MINIMIZE_ALL}}}};
// The last popup in each bar, and the same in all windows.
const PopupTable kHelpMenu{
    text::kMenuHelp,
    {{{text::kMenuIndex, ID_HELP_INDEX}, {text::kMenuUsingHelp, ID_HELP_USING}},
     {{text::kMenuTutorial, command::kTutorial}, {text::kMenuShowHintsAndTips, command::kShowTips}},
     {{text::kMenuAboutLarkmoor, ID_APP_ABOUT}}}};
// The writers show all of it. A mail reader loses undo, redo, replace and the group for spelling
// and language, and keeps find in a group of its own. In lists only the middle group from cut to
// delete is left. That delete is kDeleteSelection, a different command from the kDeleteMessage of
// the Message popup.
const PopupTable kEditMenu{
    text::kMenuEdit,
    {{{text::kMenuUndo, ID_EDIT_UNDO, kWriters}, {text::kMenuRedo, ID_EDIT_REDO, kWriters}},
     {{text::kMenuCut, ID_EDIT_CUT},
      {text::kMenuCopy, ID_EDIT_COPY},
      {text::kMenuPaste, ID_EDIT_PASTE},
      {text::kMenuSelectAll, ID_EDIT_SELECT_ALL},
      {text::kMenuDelete, command::kDeleteSelection}},
     {{text::kMenuFind, ID_EDIT_FIND, kTexts}, {text::kMenuReplace, ID_EDIT_REPLACE, kWriters}},
     {{text::kMenuRot13, command::kRot13, kTexts}, {text::kMenuExtractUrl, command::kExtractUrl, kTexts}},
     {{text::kMenuCheckSpelling, command::kCheckSpelling, kWriters},
      {text::kMenuLanguage, command::kLanguage, kWriters}}}};
// Searching is one command, kSearchItems, with a caption for articles and one for messages. The
// bars with this popup are exactly those of kNews and kMail, so each shows one of the two captions
// and none shows both.
const PopupTable kSearchMenu{text::kMenuSearch,
                             {{{text::kMenuNextUnread, command::kNextUnread},
                               {text::kMenuNextInGroup, command::kNextItem, kNews},
                               {text::kMenuPreviousInGroup, command::kPreviousItem, kNews},
                               {text::kMenuSearchArticles, command::kSearchItems, kNews},
                               {text::kMenuSearchMessages, command::kSearchItems, kMail}}}};
// Only the bars of the newsstand and the news reader have this popup, so an item without places
// means these two. The first group differs: the reader can redisplay its newsgroup, while the
// stand opens and closes one. The rows for Ctrl+N in key_tables.cpp are split in the same way.
const PopupTable kArticleMenu{text::kMenuArticle,
                              {{{text::kMenuRedisplayNewsgroup, command::kRedisplayNewsgroup, In(kNewsReaderWindow)},
                                {text::kMenuOpenNewsgroup, command::kOpenNewsgroup, In(kNewsStandWindow)},
                                {text::kMenuCloseNewsgroup, command::kCloseNewsgroup, In(kNewsStandWindow)}},
                               {{text::kMenuOpenArticle, command::kOpenItem},
                                {text::kMenuFollowupArticle, command::kFollowUp},
                                {text::kMenuReplyByEmail, command::kReplyByEmail},
                                {text::kMenuForwardArticle, command::kForwardArticle},
                                {text::kMenuCancelArticle, command::kCancelArticle},
                                {text::kMenuStartNewsThread, command::kStartNewsThread}},
                               {{text::kMenuBreakThread, command::kBreakThread},
                                {text::kMenuRejoinThread, command::kRejoinThread},
                                {text::kMenuExpandThread, command::kExpandThread},
                                {text::kMenuCollapseThread, command::kCollapseThread},
                                {text::kMenuExpandAllThreads, command::kExpandAllThreads},
                                {text::kMenuCollapseAllThreads, command::kCollapseAllThreads}}}};
// Shared by news and mail. Under a mail bar the items for kNews fall away, and with them the
// second and third group, so that just "Mark as Read" and "Mark as Unread" remain.
const PopupTable kClassifyMenu{text::kMenuClassify,
                               {{{text::kMenuMarkAsRead, command::kMarkRead},
                                 {text::kMenuMarkAsUnread, command::kMarkUnread},
                                 {text::kMenuMarkAllAsRead, command::kMarkAllRead, kNews}},
                                {{text::kMenuClassAsInteresting, command::kClassInteresting, kNews},
                                 {text::kMenuClassUninteresting, command::kClassUninteresting, kNews},
                                 {text::kMenuDeclassify, command::kDeclassify, kNews}},
                                {{text::kMenuKill, command::kKill, kNews},
                                 {text::kMenuKeepArticle, command::kKeepArticle, kNews},
                                 {text::kMenuCancelKeep, command::kCancelKeep, kNews},
                                 {text::kMenuRequestArticle, command::kRequestArticle, kNews},
                                 {text::kMenuCancelRequest, command::kCancelRequest, kNews}}}};
// Has the same title as kArticleMenu but belongs to the news writer's bar, so the two never meet
// in one window.
const PopupTable kWrittenArticleMenu{
    text::kMenuArticle, {{{text::kMenuPostArticle, command::kPost}, {text::kMenuAbandonArticle, command::kAbandon}}}};
// In the bars of both writers and in no others, which is why the items need no places.
const PopupTable kSignatureMenu{text::kMenuSignature,
                                {{{text::kMenuChangeSignature, command::kChangeSignature},
                                  {text::kMenuSaveSignatureAs, command::kSaveSignatureAs}}}};
// The group for moving appears in the mail box, the mail reader and the mail list. In the other
// windows with this popup it is left out, and one separator remains between opening and replying.
const PopupTable kMessageMenu{
    text::kMenuMessage,
    {{{text::kMenuOpenMessage, command::kOpenItem},
      {text::kMenuCancelArticle, command::kCancelArticle},
      {text::kMenuFileMessage, command::kFileMessage},
      {text::kMenuDeleteMessage, command::kDeleteMessage}},
     {{text::kMenuMoveToInTray, command::kMoveToInTray, In(kMailBoxWindow, kMailReaderWindow, kMailListWindow)},
      {text::kMenuMoveToPending, command::kMoveToPending, In(kMailBoxWindow, kMailReaderWindow, kMailListWindow)}},
     {{text::kMenuReplyToMessage, command::kReplyByEmail},
      {text::kMenuForwardMessage, command::kForwardMessage},
      {text::kMenuForwardAsIs, command::kForwardAsIs},
      {text::kMenuRejectMessage, command::kRejectMessage}}}};
// The counterpart of kWrittenArticleMenu for the mail writer. Both give kPost and kAbandon and
// differ only in their captions.
const PopupTable kWrittenMessageMenu{
    text::kMenuMessage, {{{text::kMenuPostMessage, command::kPost}, {text::kMenuAbandonMessage, command::kAbandon}}}};
// For the address book alone, whose bar has neither an Edit nor a Search popup.
const PopupTable kAddressMenu{text::kMenuAddress,
                              {{{text::kMenuStartNewEmailTo, command::kStartNewEmailTo}},
                               {{text::kMenuMessages, command::kMessagesOfPerson}},
                               {{text::kMenuNewPerson, command::kNewPerson},
                                {text::kMenuNewList, command::kNewList},
                                {text::kMenuViewAlter, command::kAlterEntry},
                                {text::kMenuRemoveEntry, command::kRemoveEntry}}}};

// For the newsstand and the news reader. This list and the next must stay above kBars, which is
// initialised from them: the globals of one file are set up from top to bottom.
const std::vector<uikit::BarPopup> kNewsPopups{{&kFileMenu},         {&kEditMenu},      {&kSearchMenu},
                                               {&kArticleMenu},      {&kClassifyMenu},  {&kOptionsMenu},
                                               {&kWindowMenu, true}, {&kHelpMenu, true}};
// The same order as in the news bars, with Message in the place of Article. Seven bars use it, so
// what must differ between them is said by the places of the items.
const std::vector<uikit::BarPopup> kMailPopups{{&kFileMenu},         {&kEditMenu},      {&kSearchMenu},
                                               {&kMessageMenu},      {&kClassifyMenu},  {&kOptionsMenu},
                                               {&kWindowMenu, true}, {&kHelpMenu, true}};

// Each entry gives the number under which the bar is looked up, the bit its items are matched
// against, and its popups from left to right. Number and bit must name the same kind: a mail
// reader's bar with the bit of the mail box would show the items of the mail box. An item whose
// places include a window still doesn't show there unless that window's bar has the popup.
const BarTable kBars[] = {
    {kMainWindow, In(kMainWindow), {{&kFileMenu}, {&kOptionsMenu}, {&kWindowMenu, true}, {&kHelpMenu, true}}},
    {kNewsStandWindow, In(kNewsStandWindow), kNewsPopups},
    {kNewsReaderWindow, In(kNewsReaderWindow), kNewsPopups},
    {kNewsWriterWindow,
     In(kNewsWriterWindow),
     {{&kFileMenu},
      {&kEditMenu},
      {&kWrittenArticleMenu},
      {&kSignatureMenu},
      {&kOptionsMenu},
      {&kWindowMenu, true},
      {&kHelpMenu, true}}},
    {kMailBoxWindow, In(kMailBoxWindow), kMailPopups},
    {kMailReaderWindow, In(kMailReaderWindow), kMailPopups},
    {kMailWriterWindow,
     In(kMailWriterWindow),
     {{&kFileMenu},
      {&kEditMenu},
      {&kWrittenMessageMenu},
      {&kSignatureMenu},
      {&kOptionsMenu},
      {&kWindowMenu, true},
      {&kHelpMenu, true}}},
    {kAddressBookWindow,
     In(kAddressBookWindow),
     {{&kFileMenu}, {&kAddressMenu}, {&kWindowMenu, true}, {&kHelpMenu, true}}},
    {kMailListWindow, In(kMailListWindow), kMailPopups},
    {kMessageListWindow, In(kMessageListWindow), kMailPopups},
    {kTagListWindow, In(kTagListWindow), kMailPopups},
    {kOutTrayWindow, In(kOutTrayWindow), kMailPopups},
    {kWasteBasketWindow, In(kWasteBasketWindow), kMailPopups},
};

}  // namespace

// A view of the table above, which lasts as long as the program, so there is nothing to free.
// Initialisers of globals in other files must not call this, as kBars may still be empty then.
std::span<const BarTable> MenuBars() { return kBars; }

}  // namespace mailapp
