// The commands of the mail reader.
#include <algorithm>

#include "items/offline_mail_base.h"
#include "mailapp/admin/admin_commands.h"
#include "mailapp/admin/users/accounts.h"
#include "mailapp/commands.h"
#include "mailapp/editor/view/eview.h"
#include "mailapp/shell/app/app_off.h"
#include "mailapp/shell/lists/item_files.h"
#include "mailapp/shell/lists/item_search.h"
#include "mailapp/windows/boxes/doc_tray.h"
#include "mailapp/windows/boxes/open_trays.h"
#include "mailapp/windows/readers/doc_r_mail.h"
#include "mailapp/windows/readers/frame_r_mail.h"
#include "mailapp/windows/trays/rejections.h"
#include "mailapp/windows/trays/tray_commands.h"
#include "mailapp/windows/trays/tray_row.h"

namespace mailapp {

using items::MessageItem;

// Built on the first call and shared by all mail readers. The ranges rely on the order of the
// command ids: the last update range, for instance, has to span the moves, both ways of forwarding
// and the rejection.
const MessageMap& DocRMail::Messages() {
  using namespace command;
  static const MessageMap map{DocReader::Messages(),
                              {
                                  OnCommandRange(kDecode, kExport, &DocRMail::OnWriteFile),
                                  OnUpdateRange(kDecode, kExport, &DocRMail::OnUpdateCommand),
                                  OnCommandRange(kMarkRead, kMarkUnread, &DocRMail::OnMark),
                                  OnUpdateRange(kMarkRead, kMarkUnread, &DocRMail::OnUpdateCommand),
                                  OnCommand(kNextUnread, &DocRMail::GoToNextUnread),
                                  OnCommand(kSearchItems, &DocRMail::OnSearch),
                                  OnUpdateRange(kNextUnread, kSearchItems, &DocRMail::OnUpdateCommand),
                                  OnCommand(kReplyByEmail, &DocRMail::OnReply),
                                  OnUpdate(kReplyByEmail, &DocRMail::OnUpdateCommand),
                                  OnCommand(kStartNewEmail, &DocRMail::OnNewMail),
                                  OnCommand(kCancelArticle, &DocRMail::OnCancelArticle),
                                  OnUpdate(kCancelArticle, &DocRMail::OnUpdateCommand),
                                  OnCommandRange(kMoveToInTray, kMoveToPending, &DocRMail::OnMove),
                                  OnCommandRange(kFileMessage, kDeleteMessage, &DocRMail::OnMove),
                                  OnCommand(kForwardMessage, &DocRMail::OnForward),
                                  OnCommand(kForwardAsIs, &DocRMail::OnForward),
                                  OnCommand(kRejectMessage, &DocRMail::OnReject),
                                  OnUpdateRange(kMoveToInTray, kRejectMessage, &DocRMail::OnUpdateCommand),
                                  OnControlRange(OwnerTagsBar::kOwnerCombo, OwnerTagsBar::kAccessCombo, CBN_SELENDOK,
                                                 &DocRMail::OnOwnershipChosen),
                                  OnControlRange(OwnerTagsBar::kOwnerCombo, OwnerTagsBar::kAccessCombo,
                                                 CBN_SELENDCANCEL, &DocRMail::OnOwnershipChosen),
                                  OnCommand(kChangeTags, &DocRMail::OnChangeTags),
                                  OnUpdate(kChangeTags, &DocRMail::OnUpdateCommand),
                              }};
  return map;
}

// Whether there still is a message has been checked by OnUpdateCommand(). Commands without a case
// of their own need nothing more.
bool DocRMail::IsCommandEnabled(UINT id) const {
  const bool is_incoming = !item_.Is(MessageItem::kOutgoing);
  switch (id) {
    case command::kMarkRead:
      return CanMark() && !item_.IsRead();
    case command::kMarkUnread:
      // Offered for a message that is still unread too, if leaving would mark it as read. The
      // command then prevents just that.
      return CanMark() && (marks_read_on_leave_ || item_.IsRead());
    case command::kNextUnread:
    case command::kRejectMessage:
      return IsBoxPane(tray_class());
    case command::kSearchItems:
      return HoldsItemSearch();
    case command::kReplyByEmail:
      return is_incoming;
    case command::kCancelArticle:
      return IsArticle(item_);
    case command::kMoveToInTray:
      return tray_class() == TrayClass::kPending;
    case command::kMoveToPending:
      return tray_class() == TrayClass::kInTray;
    case command::kForwardMessage:
      return tray_class() != TrayClass::kOutTray;
    case command::kForwardAsIs:
      // A message joined from sections consists of several stored ones, so there is no single
      // original to pass on unaltered.
      return is_incoming && tray_class() != TrayClass::kOutTray && sections().empty();
    case command::kFileMessage:
      return tray_class() != TrayClass::kFiled;
    case command::kDeleteMessage:
      return tray_class() != TrayClass::kWasteBasket;
    case command::kChangeTags:
      return item_.MayChange();
    default:
      return true;
  }
}

void DocRMail::OnWriteFile(UINT id) {
  ItemPtrs items;
  // Every section is written, in order. AllItems() returns copies, so they can be moved from
  // without touching the reader's own items.
  for (MessageItem& item : AllItems()) items.push_back(std::make_shared<MessageItem>(std::move(item)));
  (id == command::kDecode ? DecodeItemList : ExportItemList)(origin(), *view(), std::move(items));
}

void DocRMail::OnMark(UINT id) {
  MarkRead(id == command::kMarkRead);
  // MarkRead() has switched off the marking on leaving, so the message stays unread when the
  // reader closes.
  if (id == command::kMarkUnread) PostClose();
}

void DocRMail::GoToNextUnread() {
  // Checked again, as this can also be called without going through the menu state.
  if (!IsBoxPane(tray_class()) || !item_.message) return;
  const Hold hold(*this);
  // The tray may show the next message in this same reader, which overwrites item_ while
  // NextUnread() still holds the pointer.
  const MessageItem current = item_;
  tray().SelectItem(current, false);
  NextUnread(tray(), &current);
}

void DocRMail::OnSearch() { SearchTray(tray()); }

// Does not close the reader itself. That follows from the notice of the change, when Reexamine()
// finds the message gone from its tray.
void DocRMail::OnMove(UINT id) {
  const TrayKind target = id == command::kMoveToInTray    ? TrayKind::kInTray
                          : id == command::kMoveToPending ? TrayKind::kPending
                          : id == command::kFileMessage   ? TrayKind::kFiled
                                                          : TrayKind::kWasteBasket;
  ReleaseSearch(origin());
  // Filing counts as having read the message and answers its receipt request; the other moves only
  // remove the marked attachments. It has to come before AllItems() is called: if sections 7 and 5
  // are replaced by a new message 20, 20 is what must be moved.
  FinishWithMessage(target == TrayKind::kFiled ? Marking::kRead : Marking::kNone);
  MoveItems(AllItems(), {.from = place_, .to = {target, place_.box}, .owner = *frame()});
}

void DocRMail::OnReject() {
  ReleaseSearch(origin());
  RejectItems(AllItems(), place_, *frame());
}

// ---- Writing

void DocRMail::OnReply() {
  ReleaseSearch(origin());
  // The reader stays open if no reply was begun or if attachments are still marked for removal.
  if (Reply(tray(), MessageItem(item_), this) && removals_.empty()) PostClose();
}

// Received mail and articles are forwarded by mail, either quoted or unaltered. The user's own
// letters are opened for editing instead, in their out tray if one is found and in a writer
// otherwise.
void DocRMail::OnForward(UINT id) {
  ReleaseSearch(origin());
  MessageItem item = item_;
  const Original original{.item = item, .tray = KindOf(tray_class())};
  if (!item.Is(MessageItem::kOutgoing) || IsArticle(item))
    ForwardByMail(origin(), original, id == command::kForwardAsIs ? Forwarding::kUnaltered : Forwarding::kQuoted);
  else if (DocTray* out_tray = OutTrayOf(item))
    out_tray->ReEdit(item);
  else
    OpenInWriter(origin(), original);
}

void DocRMail::OnNewMail() {
  ReleaseSearch(origin());
  mailapp::OpenNewMail(origin());
}

void DocRMail::OnCancelArticle() {
  ReleaseSearch(origin());
  // Gets a copy, because a notice may change item_ during the call. The reader closes whatever the
  // outcome.
  CancelOrWithdraw(tray(), MessageItem(item_));
  PostClose();
}

// ---- Owner, access and tags

void DocRMail::OnOwnershipChosen() {
  // Read first, since a notice that refreshes the message would fill the bar with the stored
  // values again.
  const Ownership chosen = window()->owner_bar().Chosen();
  RefreshSeatTables();  // Somebody else may have taken the user out of the workgroup that owns it.
  if (!item_.message || !item_.MayChange()) return;
  static_cast<void>(item_.SetAccess(chosen.owner, chosen.access));
  // Shows what item_ holds after the attempt, whether or not the change was accepted.
  FillTagsBar();
  view()->SetFocus();
}

void DocRMail::OnChangeTags() {
  const std::vector<std::uint32_t> before = item_.tags;
  // The dialog starts with the present tags and edits this list. Only afterwards is it cut down to
  // those that are new.
  std::vector<std::uint32_t> added = before;
  // The message may have left the tray while the dialog was up, so its number is tested after the
  // dialog, not before.
  if (!item_.MayChange() || !ChooseTags(*frame(), item_.access_seat, added) || !item_.message) return;
  std::vector<std::uint32_t> removed = before;
  // Has to come before `added` is cut down. From tags 1, 2 and the choice 2, 3 this leaves 1 to
  // remove, and the next step leaves 3 to add. In the reverse order `added` would hold only 3, and
  // tag 2 would be removed although the user kept it.
  std::erase_if(removed, [&](std::uint32_t tag) { return store::ContainsId(added, tag); });
  std::erase_if(added, [&](std::uint32_t tag) { return store::ContainsId(before, tag); });
  // Others may have changed the tags while the dialog was up.
  if (item_.mail().RefreshItem(item_) == store::Found::kFound && item_.MayChange() &&
      item_.SetTags(added, removed, true))
    NotifyItemsChanged({{0}}, kTagListsChanged);
  // Runs after a failure as well, so that the bar agrees with item_ again.
  FillTagsBar();
}

}  // namespace mailapp
