// Waste baskets.
#include "core/records/file_transaction.h"
#include "core/text/address.h"
#include "store/mail/mail_base.h"

namespace store {

namespace {

constexpr std::size_t kAtOnce = 1000;  // then other programs get their turn

}  // namespace

Found MailBase::LeaveToNobody(const TrayKey& wasted) {
  StoredRecord record;
  const Found found = FindItem(wasted.message(), wasted.recipient(), record);
  if (found != Found::kFound) return found;
  ItemRecord item(record.bytes);
  if (item.whole() == 0 || item.seat() == 0) return Found::kNone;
  if (!SetListKeys(false, Tray::kWasteBasket, item.seat(), item)) return Found::kFailed;
  item.seat() = 0;
  return SetListKeys(true, Tray::kWasteBasket, 0, item) && SaveItem(record) ? Found::kFound : Found::kFailed;
}

std::optional<MailBase::Emptied> MailBase::EmptyWasteBasket(std::uint16_t seat, const EmptyOptions& options) {
  Emptied result;
  if (!IsOpen()) return result;
  std::optional<std::vector<TrayKey>> keys = ListTray(Tray::kWasteBasket, seat);
  if (!keys) return std::nullopt;
  if (options.only) std::erase_if(*keys, [&](const TrayKey& key) { return !options.only->contains(key.message()); });

  for (std::size_t at = 0; at < keys->size() && !result.cancelled; at += kAtOnce) {
    FileTransaction change({this, &spool()->file()});
    if (!change) return std::nullopt;
    std::optional<Replaced> replaced;
    for (const TrayKey& key : std::span(*keys).subspan(at, std::min(kAtOnce, keys->size() - at))) {
      DeleteResult deleted = DeleteItem(key.message(), key.recipient(), options.only.has_value(), replaced);
      if (deleted == DeleteResult::kFailed) return std::nullopt;
      const Found left = deleted == DeleteResult::kMirrored ? LeaveToNobody(key) : Found::kNone;
      if (left == Found::kFailed) return std::nullopt;
      if (deleted == DeleteResult::kDeleted || left == Found::kFound) ++result.deleted;
      if (deleted != DeleteResult::kMirrored || left == Found::kFound) continue;
      std::optional<MessageIdText> id = GetMessageIdText(key.message());
      if (!id) return std::nullopt;
      result.mirrored[FoldCase(SplitAddress(BareMessageId(id->text)).domain)].push_back(key.message());
    }
    if (!change.Commit()) return std::nullopt;
    result.cancelled = options.progress && options.progress(result.deleted);
  }
  return result;
}

}  // namespace store
