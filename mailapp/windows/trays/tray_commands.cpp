/*
 * Carries out a tray's commands on the messages of its active view. The message map sends each
 * command to a handler, and most have an update handler that enables the command by the Can...
 * tests or the current item. The handlers gather the selected or current messages and pass them to
 * the functions that move, reject or write, while the free functions at the end do the same for a
 * reader. What is selected is looked up anew each time, so nothing is remembered between an update
 * and its command.
 */
#include "mailapp/windows/trays/tray_commands.h"

#include "core/base/busy_cursor.h"
#include "items/offline_mail_base.h"
#include "mailapp/commands.h"
#include "mailapp/shell/app/app_off.h"
#include "mailapp/shell/frame/frame_kid.h"
#include "mailapp/shell/lists/item_search.h"
#include "mailapp/windows/boxes/doc_tray.h"
#include "mailapp/windows/readers/open_reader.h"
#include "mailapp/windows/trays/mail_tray_view.h"
#include "mailapp/windows/trays/rejections.h"
#include "mailapp/windows/trays/strings.h"
#include "mailapp/windows/trays/tray_row.h"
#include "mailapp/windows/trays/tray_status_bar.h"
#include "mailapp/windows/trays/tray_walk.h"
#include "mailapp/windows/writers/open_writer.h"
#include "uikit/dialogs/alerts.h"

namespace mailapp {
namespace {

using items::MessageItem;

// Whatever isn't named here means the waste basket, kDeleteMessage included, so pass only the ids
// of the move commands.
TrayClass TargetOf(UINT id) {
  switch (id) {
    case command::kMoveToInTray:
      return TrayClass::kInTray;
    case command::kMoveToPending:
      return TrayClass::kPending;
    case command::kFileMessage:
      return TrayClass::kFiled;
    default:
      return TrayClass::kWasteBasket;
  }
}

TrayPlace PlaceOf(const DocTray& tray) { return {tray.KindOfActiveView(), tray.box_id()}; }

// Walks the stored tray from the given key, not just the loaded rows, under a read lock. The
// result is a copy, as the walk and its items end with the function. `skipped` is compared by its
// display key, so another object for the same row is passed over too.
std::optional<MessageItem> FirstUnreadFrom(MailTrayView& view, const ItemDisplay& from, const MessageItem* skipped) {
  const TrayListing listing = ListingOf(view.tray(), view.kind());
  const core::FileReadLock lock(GetApp().mail().base());
  for (TrayWalk walk(GetApp().mail(), listing, from); const MessageItem* item = walk.Next();)
    if (!item->IsRead() && item->IsVisibleToUser() && !(skipped && DisplayOf(*skipped) == DisplayOf(*item)))
      return *item;
  return std::nullopt;
}

}  // namespace

const MessageMap& TrayCommands::Messages() {
  using namespace command;
  // Built at the first call and shared by all trays. The two move ranges rely on the order of the
  // command ids: an id placed between kFileMessage and kDeleteMessage would reach OnMove too and
  // count as a deletion. Both forward commands share one handler, which tells them apart by the
  // id.
  static const MessageMap map{CCmdTarget::Messages(),
                              {
                                  OnCommandRange(kMoveToInTray, kMoveToPending, &TrayCommands::OnMove),
                                  OnUpdateRange(kMoveToInTray, kMoveToPending, &TrayCommands::OnUpdateMove),
                                  OnCommandRange(kFileMessage, kDeleteMessage, &TrayCommands::OnMove),
                                  OnUpdateRange(kFileMessage, kDeleteMessage, &TrayCommands::OnUpdateMove),
                                  OnCommand(kReplyByEmail, &TrayCommands::OnReply),
                                  OnUpdate(kReplyByEmail, &TrayCommands::OnUpdateReply),
                                  OnCommand(kForwardMessage, &TrayCommands::OnForward),
                                  OnUpdate(kForwardMessage, &TrayCommands::OnUpdateForward),
                                  OnCommand(kForwardAsIs, &TrayCommands::OnForward),
                                  OnUpdate(kForwardAsIs, &TrayCommands::OnUpdateForward),
                                  OnCommand(kRejectMessage, &TrayCommands::OnReject),
                                  OnUpdate(kRejectMessage, &TrayCommands::OnUpdateReject),
                                  OnCommand(kCancelArticle, &TrayCommands::OnCancelArticle),
                                  OnUpdate(kCancelArticle, &TrayCommands::OnUpdateCancelArticle),
                                  OnCommand(kNextUnread, &TrayCommands::OnNextUnread),
                                  OnUpdate(kNextUnread, &TrayCommands::OnUpdateNextUnread),
                                  OnCommand(kSearchItems, &TrayCommands::OnSearch),
                                  OnCommand(kDropOrderList, &TrayCommands::OnDropOrder),
                                  OnCommand(kDropShownList, &TrayCommands::OnDropShown),
                              }};
  return map;
}

std::optional<MessageItem> TrayCommands::CurrentItem() const {
  const MailTrayView* view = MailTrayView::ActiveOf(tray_);
  return view ? view->CurrentItem() : std::nullopt;
}

// ---- Moves

bool TrayCommands::CanMoveSelection() const {
  // The checks below look at the current item alone; the other selected messages aren't examined
  // here.
  const MailTrayView* view = MailTrayView::ActiveOf(tray_);
  if (!view || !view->HasSelection() || tray_.IsFrameMinimized()) return false;
  const std::optional<MessageItem> item = view->CurrentItem();
  // A row with a number in out_row stands for one delivery of a message and can't be moved by
  // itself.
  if (item && (item->out_row.number || !item->IsVisibleToUser())) return false;
  // A message in several boxes can be moved only from the in tray. Without a current item, the
  // selection alone decides.
  return !item || !item->Is(MessageItem::kSeveralBoxes) || view->tray_class() == TrayClass::kInTray;
}

bool TrayCommands::CanMoveTo(TrayClass target) const {
  const TrayClass source = tray_.GetTrayClass();
  // A box pane takes messages only from another box pane, and no tray takes its own. Any other
  // target is open to every source.
  return CanMoveSelection() && target != source && (!IsBoxPane(target) || IsBoxPane(source));
}

bool TrayCommands::CanForward() const {
  return CanMoveSelection() && tray_.GetTrayClass() != TrayClass::kOutTray && CurrentItem();
}

void TrayCommands::OnUpdateMove(CCmdUI& ui) { ui.Enable(CanMoveTo(TargetOf(ui.m_nID))); }

void TrayCommands::OnMove(UINT id) {
  // The same test as for the menu, since the selection may have changed in between. It also proves
  // that there is an active view, which the next line dereferences.
  if (!CanMoveTo(TargetOf(id))) return;
  const MailTrayView& view = *MailTrayView::ActiveOf(tray_);
  MoveItems(view.SelectedItems(),
            {.from = PlaceOf(tray_), .to = {KindOf(TargetOf(id)), tray_.box_id()}, .owner = view});
}

void TrayCommands::OnUpdateReject(CCmdUI& ui) {
  // Rejecting may end in a deletion, so it is offered only where the messages could go to the
  // waste basket.
  ui.Enable(IsBoxPane(tray_.GetTrayClass()) && CanMoveTo(TrayClass::kWasteBasket));
}

void TrayCommands::OnReject() {
  if (const MailTrayView* view = MailTrayView::ActiveOf(tray_))
    RejectItems(view->SelectedItems(), PlaceOf(tray_), *view);
}

// ---- Writers

void TrayCommands::OnUpdateReply(CCmdUI& ui) {
  const std::optional<MessageItem> item = CurrentItem();
  // An item comes only from an active view, so once there is one, ActiveOf can be dereferenced.
  tray_.EnableIfShown(ui,
                      item && !item->Is(MessageItem::kOutgoing) && !MailTrayView::ActiveOf(tray_)->OpenBlocked(*item));
}

void TrayCommands::OnReply() {
  if (const std::optional<MessageItem> item = CurrentItem()) Reply(tray_, *item);
  FocusActiveView();
}

void TrayCommands::OnUpdateForward(CCmdUI& ui) {
  // An outgoing message can be forwarded only in the ordinary way, which opens it for editing
  // again. CanForward stands first because it makes sure that there is a current item to
  // dereference.
  ui.Enable(CanForward() && (ui.m_nID == command::kForwardMessage || !CurrentItem()->Is(MessageItem::kOutgoing)));
}

void TrayCommands::OnForward(UINT id) {
  const std::optional<MessageItem> item = CurrentItem();
  if (!item) return;
  // The user's own mail is edited again whichever of the two commands was given. An outgoing
  // article is forwarded like a received message.
  if (item->Is(MessageItem::kOutgoing) && !IsArticle(*item))
    tray_.ReEdit(*item);
  else
    Forward(tray_, *item, id == command::kForwardAsIs ? Forwarding::kUnaltered : Forwarding::kQuoted);
}

void TrayCommands::OnUpdateCancelArticle(CCmdUI& ui) {
  const std::optional<MessageItem> item = CurrentItem();
  ui.Enable(item && IsArticle(*item) && item->IsVisibleToUser());
}

void TrayCommands::OnCancelArticle() {
  if (const std::optional<MessageItem> item = CurrentItem()) CancelOrWithdraw(tray_, *item);
  FocusActiveView();
}

void CancelOrWithdraw(DocTray& tray, const MessageItem& item) {
  // The copy loses its out_row, so that it stands for the whole article and no longer for one
  // delivery of it.
  MessageItem article = item;
  article.out_row = {};
  if (item.tray() == TrayKind::kOutTray)
    MoveItems({article}, {.from = PlaceOf(tray), .to = {TrayKind::kWasteBasket}, .owner = GetApp().main_window()});
  else
    CancelArticle(tray, {article});
}

// ---- Finding messages

void TrayCommands::OnUpdateNextUnread(CCmdUI& ui) { ui.Enable(IsBoxPane(tray_.GetTrayClass()) && CurrentItem()); }
void TrayCommands::OnNextUnread() { NextUnread(tray_); }
void TrayCommands::OnSearch() { SearchTray(tray_); }

// Looks from the current row on first, and then over the list without a starting key. With ten
// rows, the current one being row 6 and only row 2 unread, the first try finds nothing and the
// second finds row 2.
void NextUnread(DocTray& tray, const MessageItem* current) {
  MailTrayView* view = MailTrayView::ActiveOf(tray);
  if (!view) return;
  ReleaseSearch(tray);
  std::optional<MessageItem> next;
  {
    // The block ends the busy cursor before a reader or an alert opens.
    const core::BusyCursor busy;
    next = FirstUnreadFrom(*view, view->current_key(), current);
    // `current` is skipped here too, or the message just being read could come up as the next one.
    if (!next) next = FirstUnreadFrom(*view, {}, current);
  }
  if (next) {
    view->SelectItem(*next);
    OpenInReader(tray, *next);
    return;
  }
  // SendMessage returns after the reader has handled the close, so it comes before the alert.
  if (const DocOff* reader = tray.kept_reader(); reader && reader->frame()) reader->frame()->SendMessage(WM_CLOSE);
  uikit::AlertInfoId(GetApp().main_window(), text::kNextUnreadMessage, uikit::AlertRequest(text::kAllMessagesRead));
}

bool SearchTray(DocTray& tray) {
  MailTrayView* view = MailTrayView::ActiveOf(tray);
  // Without an active view there is nothing to search, which gives false just as a cancel does.
  return view && SearchItems(*view);
}

void ReaderClosed(DocTray& tray, const MessageItem& shown) {
  // Closing the application closes its readers too, and no search should be offered then.
  if (!IsSearchOwner(&tray) || !GetApp().IsRunning()) return;
  // The callback takes a copy of the message, because it may run after the reader and its item are
  // gone.
  if (MailTrayView* view = MailTrayView::ActiveOf(tray))
    view->OfferSearchAgain([view, shown] { view->SelectItem(shown); });
}

// ---- The status bar

void TrayCommands::OnDropOrder() {
  // A minimized frame has no room for a list to drop, and a tray may have no status bar.
  if (TrayStatusBar* bar = TrayStatusBar::Of(tray_); bar && !tray_.IsFrameMinimized()) bar->DropOrderCombo();
}

void TrayCommands::OnDropShown() {
  if (TrayStatusBar* bar = TrayStatusBar::Of(tray_); bar && !tray_.IsFrameMinimized()) bar->DropShownCombo();
}

}  // namespace mailapp
