/*
 * Carries out a move or a change of tags for a selection of messages. MoveItems drops the rows
 * that travel with another one, then MoveInBatches hands the rest to one ItemMover, batch by
 * batch, and turns refusals into alerts worded by the target tray and the outcome. The refusals
 * met so far decide which alerts appear and what is returned. Changes are announced after the
 * batches, even if the run was broken off.
 */
#include "mailapp/windows/trays/tray_moves.h"

#include <algorithm>
#include <set>

#include "core/base/format.h"
#include "mailapp/shell/lists/list_progress.h"
#include "mailapp/windows/boxes/tray_notices.h"
#include "mailapp/windows/trays/item_mover.h"
#include "mailapp/windows/trays/strings.h"
#include "mailapp/windows/trays/tray_row.h"
#include "uikit/dialogs/alerts.h"

namespace mailapp {
namespace {

using core::FormatRes;
using items::MessageItem;

struct Wording {
  unsigned verb, progress_title;
};

Wording WordingOf(TrayKind target) {
  switch (ClassOf(target)) {
    case TrayClass::kWasteBasket:
      return {text::kVerbDelete, text::kDeletingMessages};
    case TrayClass::kOutTray:
      return {text::kVerbRepost, text::kRepostingMessages};
    case TrayClass::kFiled:
      return {text::kVerbFile, text::kFilingMessages};
    default:
      return {text::kVerbMove, text::kMovingMessages};
  }
}

// The table is indexed by the number of the outcome, so it must keep the order of MoveOutcome:
// kNotFound is 1 and gets kCannotFindMessage, kFailed is 8 and gets kMoveNotStored. The 0 belongs
// to kMoved, which needs no reason.
unsigned ReasonOf(MoveOutcome why) {
  constexpr unsigned kReasons[] = {0,
                                   text::kCannotFindMessage,
                                   text::kInTrayOfAnother,
                                   text::kOutgoingNotIntoBox,
                                   text::kMessageInTransit,
                                   text::kMoveNotPermitted,
                                   text::kTagsNotPermitted,
                                   text::kCannotMovePart,
                                   text::kMoveNotStored};
  return kReasons[int(why)];
}

struct Refusal {
  std::string title, text;
};

Refusal Describe(MoveOutcome why, const MessageItem& item, TrayKind target) {
  const std::string verb = LoadString(WordingOf(target).verb);
  std::string about;
  // Sender and subject appear only if the user may see the message; otherwise the text is just the
  // reason. An outgoing message is described by its subject alone.
  if (item.IsVisibleToUser()) {
    if (!item.Is(MessageItem::kOutgoing)) about = FormatRes(text::kMovedFrom, NameOrAddress(item.GetSender()));
    about += FormatRes(text::kMovedSubject, item.GetSubject().value_or("")) + "\n";
  }
  return {FormatRes(text::kFailedToMove, verb), about + FormatRes(ReasonOf(why), verb)};
}

bool AskToContinue(MoveOutcome why, const MessageItem& item, const MoveRequest& request) {
  const Refusal refusal = Describe(why, item, request.to.kind);
  return uikit::AlertChoice(request.owner, MB_ICONWARNING, false, refusal.title, refusal.text, text::kContinueMoving,
                            text::kAbandonMoving) == uikit::kAlertFirst;
}

// The rows of its recipients go along with a message.
std::vector<MessageItem> WithoutCarriedRows(std::vector<MessageItem> items) {
  // Two passes, since a recipient's row may come before that of its message. If message 7 is
  // selected with its count of 3 and also with recipient rows 1 and 2, only the first row stays.
  // Recipient rows selected without their message are kept.
  std::set<std::uint32_t> whole;
  for (const MessageItem& item : items)
    if (item.out_row.count) whole.insert(item.message);
  std::erase_if(items, [&](const MessageItem& item) { return item.out_row.number && whole.contains(item.message); });
  return items;
}

// Returns whether all were moved.
bool MoveInBatches(ItemMover& mover, std::span<const MessageItem> items, const MoveRequest& request) {
  ListProgress progress(request.owner, LoadString(WordingOf(request.to.kind).progress_title));
  std::set<MoveOutcome> refusals;
  for (std::size_t done = 0; done < items.size();) {
    // 2500 items make batches of 1000, 1000 and 500. The inner loop advances done, one for each
    // outcome.
    const std::size_t batch = std::min(kItemsPerTransaction, items.size() - done);
    for (const MoveOutcome outcome : mover.Move(items.subspan(done, batch), refusals)) {
      const MessageItem& item = items[done++];
      // insert fails for an outcome already in the set, so the user is asked about each kind of
      // refusal only once, however many items meet it.
      if (outcome == MoveOutcome::kMoved || !refusals.insert(outcome).second) continue;
      // A failure, or the refusal of a single item, leaves nothing to ask: it gets a plain warning
      // and ends the run. With reports off, other refusals are passed over in silence and the run
      // goes on.
      const bool ends = outcome == MoveOutcome::kFailed || items.size() == 1;
      if (request.reports && ends) ReportMoveFailure(outcome, item, request.to.kind, request.owner);
      if (ends || (request.reports && !AskToContinue(outcome, item, request))) return false;
    }
    progress.SetText(
        FormatRes(done < items.size() ? text::kProcessingMessages : text::kProcessedMessages, done, items.size()));
    // Cancelling takes effect between batches. After the last one it's ignored, as nothing is left
    // to stop.
    if (done < items.size() && progress.IsCancelled()) return false;
  }
  return refusals.empty();
}

}  // namespace

void ReportMoveFailure(MoveOutcome why, const MessageItem& item, TrayKind target, HWND owner) {
  const Refusal refusal = Describe(why, item, target);
  uikit::AlertWarn(owner, refusal.title, refusal.text);
}

bool MoveItems(const std::vector<MessageItem>& selected, const MoveRequest& request) {
  const std::vector<MessageItem> items = WithoutCarriedRows(selected);
  ItemMover mover(GetApp().mail(), request);
  const bool all_moved = MoveInBatches(mover, items, request);
  // Without changed bits no window is told. A lone item goes along with the notice.
  if (mover.changed_bits())
    NotifyItemsChanged({mover.changed_boxes()}, mover.changed_bits(), items.size() == 1 ? &items.front() : nullptr);
  return all_moved;
}

}  // namespace mailapp
