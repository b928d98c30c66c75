// Opening, marking and collecting the messages of a tray's list.
#include <algorithm>
#include <set>
#include <span>

#include "core/base/format.h"
#include "core/records/file_transaction.h"
#include "items/offline_mail_base.h"
#include "mailapp/commands.h"
#include "mailapp/shell/app/app_off.h"
#include "mailapp/shell/frame/frame_kid.h"
#include "mailapp/shell/lists/list_progress.h"
#include "mailapp/windows/boxes/doc_tray.h"
#include "mailapp/windows/boxes/tray_notices.h"
#include "mailapp/windows/readers/open_reader.h"
#include "mailapp/windows/trays/box_col_header.h"
#include "mailapp/windows/trays/mail_tray_view.h"
#include "mailapp/windows/trays/strings.h"
#include "mailapp/windows/trays/tray_moves.h"
#include "mailapp/windows/trays/tray_row.h"
#include "mailapp/windows/trays/tray_walk.h"
#include "uikit/dialogs/alerts.h"

namespace mailapp {

using items::MessageItem;

// ---- Opening

bool MailTrayView::OpenBlocked(const MessageItem& item) const {
  // An item that stands in several boxes is blocked only where BoxId() is zero, because such a
  // view cannot tell which of the boxes is meant.
  return !item.IsVisibleToUser() || (item.Is(MessageItem::kSeveralBoxes) && !BoxId());
}

// Call it only for an item that OpenBlocked() refuses. A visible item is taken to be blocked for
// standing in several boxes, without a second test.
std::string MailTrayView::BlockedReason(const MessageItem& item) const {
  if (item.IsVisibleToUser())
    return core::FormatRes(text::kUnassignedMail, LoadString(item.seat ? text::kPersonalMail : text::kWorkgroupMail));
  const bool is_outgoing = item.Is(MessageItem::kOutgoing);
  // The owner is named in the kAll list alone; elsewhere the name stays empty and the plain text
  // is used. For outgoing mail the owner is the sender, for incoming mail the recipient.
  const std::string owner =
      kind() == TrayKind::kAll ? NameOrAddress(is_outgoing ? item.GetSender() : item.GetRecipient()) : "";
  if (owner.empty()) return LoadString(text::kPrivateCopy);
  return core::FormatRes(is_outgoing ? text::kPrivateCopyFrom : text::kPrivateCopyTo, owner);
}

void MailTrayView::ShowDetails(int row) {
  // The pointer belongs to the model, so the details get a copy of their own that outlasts a
  // reload of the rows.
  if (const MessageItem* item = model_->RowItem(row))
    ShowMessageDetails(m_hWnd, MessageItem(*item), MapWindowRect(m_hWnd, 0, RowRect(row)),
                       kind() == TrayKind::kAll ? ListedIn::kMailList : ListedIn::kTray);
}

void MailTrayView::OpenCurrent() {
  if (SelectionIsSingle()) OpenRow(current_row(), false);
}

void MailTrayView::ClickAt(int row, int x) {
  // A click left of the first text column falls on the glyphs and asks for the details instead of
  // the message.
  if (SelectionIsSingle()) OpenRow(row, x < BoxColHeader::kFirstColumnLeft);
}

void MailTrayView::OpenRow(int row, bool in_glyphs) {
  if (!model_->RowItem(row)) return;
  // A copy, since the rows may be loaded anew while one of the alerts below is open.
  const MessageItem item = *model_->RowItem(row);
  // Outside the kAll list a private copy gets only a warning. In the kAll list it passes this test
  // and ends in the details, because OpenBlocked() holds for it as well.
  if (!item.IsVisibleToUser() && kind() != TrayKind::kAll) {
    uikit::AlertWarnId(m_hWnd, text::kOpenMessageTitle, BlockedReason(item));
    return;
  }
  if (in_glyphs || OpenBlocked(item)) return ShowDetails(row);

  const bool is_editable = !item.Is(MessageItem::kNullSender) && !(item.flags & MessageItem::kHeld);
  // Only mail in the out tray that has a sender and is not held offers the choice between editing
  // and inspecting. All other mail goes straight to the reader.
  if (tray_class() == TrayClass::kOutTray && is_editable) {
    const int answer = uikit::AlertChoiceId(m_hWnd, MB_ICONQUESTION, true, text::kOpenMessageTitle,
                                            uikit::AlertRequest(text::kEditOrInspect), text::kEditMessageButton,
                                            text::kInspectMessageButton);
    // After the first answer the next line returns too, so the message is not opened twice. A
    // cancelled question also returns there, and only the second answer reaches the reader.
    if (answer == uikit::kAlertFirst) tray().ReEdit(item);
    if (answer != uikit::kAlertSecond) return;
  }
  OpenInReader(tray(), item, {.new_window = true});
}

// Returns the current item, or shows its details in place of what the user may not do.
std::optional<MessageItem> MailTrayView::ItemToOpen() {
  // The result is empty both when the selection is not a single row and when the details were
  // shown instead, so callers simply do nothing then.
  std::optional<MessageItem> item = CurrentItem();
  if (!item || !OpenBlocked(*item)) return item;
  ShowDetails(current_row());
  return std::nullopt;
}

void MailTrayView::OnInspect() {
  if (const std::optional<MessageItem> item = ItemToOpen()) OpenInReader(tray(), *item, {.new_window = true});
}

void MailTrayView::OnReEdit() {
  if (const std::optional<MessageItem> item = ItemToOpen()) tray().ReEdit(*item);
}

// ---- Read and unread

bool MailTrayView::CanMark(const MessageItem& item, bool read) const {
  if (item.IsRead() == read) return false;
  const TrayClass shown_in = ClassOf(model_->listing().kind);
  // In a tray's own list the class of the list decides for every row. A filed list mixes mail of
  // many origins, so there the item's own tray counts, and the item must belong to one box and to
  // the user's seat.
  if (shown_in != TrayClass::kFiled) return IsBoxPane(shown_in);
  return IsBoxPane(ClassOf(item.tray())) && !item.Is(MessageItem::kSeveralBoxes) && item.seat == GetApp().seat();
}

void MailTrayView::OnUpdateMark(CCmdUI& ui) {
  // One suitable item is enough to enable the command, as OnMark() drops the unsuitable ones by
  // the same test.
  ui.Enable(AnySelected([&](const MessageItem& item) { return CanMark(item, ui.m_nID == command::kMarkRead); }));
}

void MailTrayView::OnMark(UINT id) {
  const bool read = id == command::kMarkRead;
  std::vector<MessageItem> items = SelectedItems();
  // Dropping them before the count is taken keeps the progress text to the items that really
  // change.
  std::erase_if(items, [&](const MessageItem& item) { return !CanMark(item, read); });
  if (items.empty()) return;
  if (items.size() == 1) {
    items.front().SetRead(read, true, BoxId());
    return;
  }
  {
    const std::uint32_t box = BoxId();  // The window may close while the progress box is up.
    ListProgress progress(GetApp().main_window(), LoadString(text::kMarkingMessages));
    const auto mark_together = [&](std::span<MessageItem> some) {
      // all_of stops at the first item that fails, and Commit() is then not reached. A group is
      // thus marked as a whole or not at all.
      core::FileTransaction transaction({&GetApp().mail().base()});
      const auto mark = [&](MessageItem& item) { return item.SetRead(read, false, box); };
      return transaction && std::ranges::all_of(some, mark) && transaction.Commit();
    };
    // If kItemsPerTransaction were 100, 250 items would go in groups of 100, 100 and 50. When a
    // group fails, the loop ends, but the groups before it stay committed.
    for (std::size_t done = 0; done < items.size();) {
      const auto together = std::span(items).subspan(done, std::min(kItemsPerTransaction, items.size() - done));
      if (!mark_together(together)) break;
      done += together.size();
      progress.SetText(core::FormatRes(text::kProcessingMessages, done, items.size()));
      // Cancelling takes effect between groups only. After the last group it is not asked for,
      // since nothing is left to stop.
      if (done < items.size() && progress.IsCancelled()) break;
    }
  }
  // This is also reached after a failure or a cancel, because earlier groups may have changed. The
  // block above has closed the progress box by now.
  NotifyAllTrays();
}

// ---- Collecting

// The oldest comes first. Each reason why a message is left out is told once.
std::optional<ItemPtrs> MailTrayView::CollectForOperation(ListCommand command) {
  std::vector<MessageItem> selected = SelectedItems();
  // The message number settles equal dates, and rows that agree in both keep the order of the
  // selection.
  std::ranges::stable_sort(selected, {}, [this](const MessageItem& item) {
    return std::pair(model_->listing().SortDate(DisplayOf(item)), item.message);
  });
  ItemPtrs items;
  std::set<std::pair<std::uint32_t, std::uint16_t>> taken;  // A message in the out tray may have several rows.
  std::set<std::string> told;
  for (const MessageItem& item : selected) {
    if (!OpenBlocked(item)) {
      // The key is the message with its recipient: two rows of message 12 for recipient 1 give one
      // item, while recipients 1 and 2 give two.
      if (taken.emplace(item.message, item.recipient).second) items.push_back(std::make_shared<MessageItem>(item));
      continue;
    }
    const std::string reason = BlockedReason(item);
    // With a single message there is nothing to continue with, so the user gets a plain warning
    // and no choice.
    if (selected.size() == 1) {
      uikit::AlertWarnId(m_hWnd, CaptionOf(command), reason);
      return std::nullopt;
    }
    // The insertion comes first, so a known reason skips the question. Three messages blocked for
    // the same reason lead to one alert, and if the user continues, the other two are left out
    // silently.
    if (told.insert(reason).second &&
        uikit::AlertChoiceId(m_hWnd, MB_ICONWARNING, false, CaptionOf(command), reason, text::kContinueCollecting,
                             text::kAbandonCollecting) != uikit::kAlertFirst)
      return std::nullopt;
  }
  // The list may be empty, if the user continued past every blocked message. That differs from
  // nullopt, which means that the operation was abandoned.
  return items;
}

// A null result means that the user gave up; a list without items is still returned as a list.
std::unique_ptr<OperationList> MailTrayView::CollectSelection(ListCommand command) {
  std::optional<ItemPtrs> items = CollectForOperation(command);
  return items ? std::make_unique<OperationList>(std::move(*items)) : nullptr;
}

// The item must be a MessageItem, as the cast does not check it. A part that has no copy, cannot
// be read or is blocked is left out, so the result may hold fewer parts than the message has.
ItemPtrs MailTrayView::CollectParts(const ItemPtr& stored) {
  const auto& item = static_cast<const MessageItem&>(*stored);
  items::OfflineMailBase& mail = item.mail();
  const bool is_incoming = !item.Is(MessageItem::kOutgoing);
  ItemPtrs parts;
  for (const std::uint32_t message :
       mail.base().GetFragments(item.message, is_incoming).value_or(std::vector<std::uint32_t>())) {
    const std::optional<store::FragmentCopy> copy = mail.base().FindFragmentCopy(message, is_incoming);
    const auto part = std::make_shared<MessageItem>(mail);
    // The message we started from is added as the very same object, at its place among the parts,
    // without being read again.
    if (message == item.message)
      parts.push_back(stored);
    else if (copy && mail.ReadItem(message, copy->recipient, *part) == store::Found::kFound && !OpenBlocked(*part))
      parts.push_back(part);
  }
  return parts;
}

// ---- Searching

ItemWalk MailTrayView::StartSearch(SearchScope scope) {
  if (scope == SearchScope::kSelected) {
    std::optional<ItemPtrs> items = CollectForOperation(ListCommand::kSearch);
    return items ? WalkOver(std::move(*items)) : ItemWalk();
  }
  // The walk is shared, so copies of the returned function continue from one common position. The
  // function also holds `this` and must not outlive the view.
  const auto walk = std::make_shared<TrayWalk>(GetApp().mail(), ListingOf(tray(), kind()),
                                               scope == SearchScope::kFromHere ? current_key() : ItemDisplay());
  return [this, walk]() -> ItemPtr {
    // Rows with a nonzero out_row.number are passed over, as are blocked items, so the search goes
    // on to the next suitable one instead of ending early.
    while (const MessageItem* item = walk->Next())
      if (!item->out_row.number && !OpenBlocked(*item)) return std::make_shared<MessageItem>(*item);
    return nullptr;
  };
}

CView* MailTrayView::OpenFound(const ItemPtr& item, bool with_header) {
  // No view is returned if the reader did not open or has no frame.
  const DocOff* reader = OpenInReader(tray(), static_cast<const MessageItem&>(*item), {.headers_shown = with_header});
  return reader && reader->frame() ? reader->frame()->GetActiveView() : nullptr;
}

}  // namespace mailapp
