/*
 * Turns messages away so that a cancel still leaves nothing sent or deleted. RejectItems first has
 * BuildRejections make the reports and then asks what to delete; a failure or cancel up to there
 * discards the reports. Otherwise QueueOutgoing moves them to the out tray before any message is
 * deleted. Queued reports also start the one shared timer, whose callback processes the out tray
 * and then either sets the next wait or removes the timer.
 */
#include "mailapp/windows/trays/rejections.h"

#include <algorithm>
#include <set>

#include "core/app/tick_timer.h"
#include "core/base/format.h"
#include "items/offline_mail_base.h"
#include "mailapp/shell/frame/frame_off.h"
#include "mailapp/shell/lists/list_progress.h"
#include "mailapp/windows/boxes/tray_notices.h"
#include "mailapp/windows/trays/strings.h"
#include "store/delivery/mail_intake.h"
#include "uikit/dialogs/alerts.h"

namespace mailapp {
namespace {

using core::FormatRes;
using items::MessageItem;

constexpr std::uint16_t kFirstLookSeconds = 60;

std::optional<core::TickTimer> timer;

// Runs as the timer's callback, so `timer` is set on entry. A wait of 100000 is cut to 65535, the
// most that 16 bits hold, and the next call asks again. A wait of 0 removes the timer but still
// queues the mail notice; no value, as when the application isn't running, removes it without a
// notice.
void LookAfterOutTray() {
  const store::Installation& files = GetApp().installation();
  const auto join = [&](std::uint32_t set) {
    // Fragments that can't be joined stay as they are.
    (void)store::MailIntake(files).JoinFragments(set);
  };
  const std::optional<std::uint32_t> wait =
      GetApp().IsRunning() ? files.mail->ProcessOutTray(false, join) : std::nullopt;
  if (wait.value_or(0))
    timer->Restart(std::uint16_t(std::min<std::uint32_t>(*wait, UINT16_MAX)));
  else
    timer.reset();
  if (wait) GetApp().frame().QueueMailNotice();
}

bool MoveReports(const std::vector<std::uint32_t>& reports, TrayKind target) {
  std::vector<items::OfflineMailBase::Place> places;
  for (const std::uint32_t report : reports) places.push_back({report, 1, TrayKind::kFiled, GetApp().seat()});
  return GetApp().mail().MoveItems(places, {target}) == store::MailBase::MoveResult::kMoved;
}

// The reports go through the waste basket, which is then emptied of just these numbers. If the
// emptying fails, they still lie there, so the trays are told to show them.
void Discard(const std::vector<std::uint32_t>& reports) {
  if (reports.empty() || !MoveReports(reports, TrayKind::kWasteBasket)) return;
  if (!GetApp().mail().EmptyWasteBasket(GetApp().seat(), std::set(reports.begin(), reports.end()))) NotifyAllTrays();
}

struct Rejections {
  std::vector<MessageItem> rejected, others;  // The others have nobody who could be told.
  std::vector<std::uint32_t> reports;
};

// Sorts each item by its report number: 0 means that nobody could be told, which also holds for
// items the user can't see. On false, `built` keeps the reports made so far, and the caller must
// discard them.
bool BuildRejections(std::vector<MessageItem>& items, HWND owner, Rejections& built) {
  ListProgress progress(owner, LoadString(text::kRejectingMessages));
  std::size_t done = 0;
  for (MessageItem& item : items) {
    const std::optional<std::uint32_t> report = item.IsVisibleToUser() ? item.SendRejection() : 0;
    if (!report) return false;
    (*report ? built.rejected : built.others).push_back(item);
    if (*report) built.reports.push_back(*report);
    progress.SetText(FormatRes(text::kProcessingMessages, ++done, items.size()));
    // Asked after the item is recorded, so that the report just made is among those discarded.
    if (progress.IsCancelled()) return false;
  }
  return true;
}

enum class Choice { kCancel, kDeleteAll, kDeleteRejected, kDeleteNone };

Choice AskWhatToDelete(const Rejections& built, HWND owner) {
  const std::size_t rejected = built.rejected.size(), others = built.others.size();
  // With one group empty, "all" and "rejected" need no telling apart, so yes, no and cancel are
  // enough. Yes must give kDeleteAll, since the rejected group may be the empty one.
  if (!rejected || !others) {
    const unsigned question = rejected ? (rejected == 1 ? text::kRejectOne : text::kRejectSeveral)
                                       : (others == 1 ? text::kCannotRejectOne : text::kCannotRejectSeveral);
    const int answer =
        uikit::AlertBoxId(owner, MB_YESNOCANCEL | MB_ICONQUESTION, text::kRejectTitle, uikit::AlertRequest(question));
    return answer == IDYES ? Choice::kDeleteAll : answer == IDNO ? Choice::kDeleteNone : Choice::kCancel;
  }
  const std::string question = FormatRes(rejected == 1 ? text::kOneRejection : text::kSeveralRejections, rejected) +
                               FormatRes(others == 1 ? text::kOneNotRejected : text::kSeveralNotRejected, others) +
                               LoadString(text::kDeleteWhich);
  switch (uikit::AlertChoiceId(owner, MB_ICONQUESTION, true, text::kRejectTitle, question, text::kDeleteAllButton,
                               text::kDeleteRejectedButton, text::kDeleteNoneButton)) {
    case uikit::kAlertFirst:
      return Choice::kDeleteAll;
    case uikit::kAlertSecond:
      return Choice::kDeleteRejected;
    case uikit::kAlertThird:
      return Choice::kDeleteNone;
    default:
      return Choice::kCancel;
  }
}

}  // namespace

bool QueueOutgoing(const std::vector<std::uint32_t>& reports) {
  if (reports.empty()) return true;
  const bool queued = MoveReports(reports, TrayKind::kOutTray);
  AnnounceOutgoing();
  return queued;
}

void AnnounceOutgoing() {
  NotifyItemsChanged({}, kMessageLeft | TrayChangeBits(TrayKind::kOutTray));
  // A timer that already runs is left alone; otherwise each new message would put off the next
  // look at the out tray.
  if (!timer) timer.emplace().Start(kFirstLookSeconds, LookAfterOutTray);
}

void StopRejectionTimer() { timer.reset(); }

void RejectItems(std::vector<MessageItem> items, const TrayPlace& shown_in, HWND owner) {
  if (items.empty()) return;
  Rejections built;
  const Choice choice = BuildRejections(items, owner, built) ? AskWhatToDelete(built, owner) : Choice::kCancel;
  if (choice == Choice::kCancel) return Discard(built.reports);
  // If the reports can't be queued, the messages stay where they are, as their senders weren't
  // told.
  if (!QueueOutgoing(built.reports)) return;
  // Whoever gets a rejection gets no receipt as well.
  if (!std::ranges::all_of(built.rejected, &MessageItem::DeclineReadReceipt) || choice == Choice::kDeleteNone) return;

  std::vector<MessageItem>& deleted = choice == Choice::kDeleteAll ? items : built.rejected;
  // The move needs every receipt declined first; all_of stops at the first failure, and then
  // nothing is deleted.
  if (std::ranges::all_of(deleted, &MessageItem::DeclineReadReceipt))
    MoveItems(deleted, {.from = shown_in, .to = {TrayKind::kWasteBasket}, .owner = owner});
}

}  // namespace mailapp
