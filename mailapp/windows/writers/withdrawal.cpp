#include "mailapp/windows/writers/withdrawal.h"

#include <algorithm>

#include "core/base/noted_alerts.h"
#include "items/store_transaction.h"
#include "mailapp/shell/app/app_off.h"
#include "mailapp/windows/boxes/tray_notices.h"
#include "mailapp/windows/trays/tray_moves.h"
#include "mailapp/windows/writers/doc_w_text.h"

namespace mailapp {

using items::MessageItem;
using items::OfflineMailBase;

namespace {

OfflineMailBase::Place PlaceOf(const MessageItem& section) {
  return {section.message, section.recipient, TrayKind::kOutTray, GetApp().seat()};
}

bool IsReached(const OfflineMailBase::Recipient& recipient) { return recipient.status & store::Envelope::kDone; }

}  // namespace

Withdrawal::Withdrawal(std::vector<MessageItem> sections)
    : sections_(std::move(sections)), recipients_(ReadRecipients()) {}

std::optional<OfflineMailBase::Recipients> Withdrawal::ReadRecipients() const {
  std::vector<std::uint32_t> messages;
  for (const MessageItem& section : sections_) messages.push_back(section.message);
  return GetApp().mail().GetRecipientsOfAll(messages, sections_.front().recipient);
}

bool Withdrawal::CanBegin() const {
  for (const MessageItem& section : sections_) {
    const MoveResult place = GetApp().mail().CheckItemPlace(PlaceOf(section));
    if (place != MoveResult::kMoved) return Report(place), false;
  }
  return recipients_.has_value();
}

bool Withdrawal::Finish(DocWText& writer) {
  MoveResult moved;
  std::vector<core::Alert> alerts;
  {
    // While a box is open, or when the session ends under it, texts are saved. This one would then come back although
    // the letter is still sent. So its window closes first.
    const core::NotedAlerts noted;
    moved = Move(writer);
    if (moved != MoveResult::kMoved) writer.CloseKeepingEdit();
    alerts = noted.alerts();
  }
  for (const core::Alert& alert : alerts) core::GetPrompts().Show(alert);
  if (moved != MoveResult::kMoved && !is_outdated_) Report(moved);
  NotifyItemsChanged({}, kOutTrayChanged | kWasteChanged | kFiledChanged);
  return moved == MoveResult::kMoved;
}

Withdrawal::MoveResult Withdrawal::Move(DocWText& writer) {
  core::FileTransaction change = items::BeginStoring(GetApp().installation());
  const auto recipients = change ? ReadRecipients() : std::nullopt;
  if (!recipients) return MoveResult::kFailed;
  is_outdated_ = !std::ranges::equal(*recipients, *recipients_, {}, IsReached, IsReached);
  if (is_outdated_) return MoveResult::kElsewhere;
  // What has reached somebody already is filed; the rest goes to the waste basket.
  const TrayKind place = std::ranges::any_of(*recipients, IsReached) ? TrayKind::kFiled : TrayKind::kWasteBasket;
  for (const MessageItem& section : sections_) {
    const MoveResult moved = GetApp().mail().MoveItem(PlaceOf(section), {.tray = place});
    if (moved != MoveResult::kMoved) return moved;
  }
  return writer.SaveEdit() && change.Commit() ? MoveResult::kMoved : MoveResult::kFailed;
}

// The store has told the user of a failure.
void Withdrawal::Report(MoveResult why) const {
  if (why != MoveResult::kFailed)
    ReportMoveFailure(OutcomeOf(why), sections_.front(), TrayKind::kOutTray, GetApp().main_window());
}

}  // namespace mailapp
