// Waste baskets.
#include "core/records/file_transaction.h"
#include "core/text/address.h"
#include "store/mail/mail_base.h"

namespace store {

namespace {

constexpr unsigned kAtOnce = 10;  // then other programs get their turn

}  // namespace

std::optional<MailBase::Emptied> MailBase::EmptyWasteBasket(std::uint16_t seat, const EmptyOptions& options) {
  Emptied result;
  if (!IsOpen()) return result;
  auto is_wanted = [&](std::uint32_t message) {
    return !options.only || std::ranges::find(*options.only, message) != options.only->end();
  };

  TrayKey key(Tray::kWasteBasket, seat);
  for (bool more = true; more && !result.cancelled;) {
    FileTransaction transaction({this, &spool()->file()});
    if (!transaction) return std::nullopt;
    for (unsigned seen = 0; seen < kAtOnce && more; ++seen) {
      Found found = key.Next(*this, TrayOrder::kArrival);
      if (found == Found::kFailed) return std::nullopt;
      more = found == Found::kFound && key.owner() == seat;
      if (!more || !is_wanted(key.message())) continue;
      std::optional<bool> kept = DeleteItem(key.message(), key.recipient(), options.only.has_value());
      if (!kept) return std::nullopt;
      if (!*kept) {
        ++result.deleted;
        continue;
      }
      std::optional<MessageIdText> id = GetMessageIdText(key.message());
      if (!id) return std::nullopt;
      result.mirrored[FoldCase(SplitAddress(BareMessageId(id->text)).domain)].push_back(key.message());
    }
    if (!transaction.Commit()) return std::nullopt;
    result.cancelled = options.progress && options.progress(result.deleted);
  }
  return result;
}

}  // namespace store
