/*
 * Collects the stored sections of a message that was sent in pieces, in the order in which the
 * base names them. An empty result means there is nothing to join, while no result means that the
 * lookup failed. Sections without a readable copy are left out.
 */
#include "mailapp/windows/readers/mail_sections.h"

#include "items/offline_mail_base.h"

namespace mailapp {

using items::MessageItem;

namespace {

// The copy of another section that goes with the item: the same user's, or else any that the user may read.
std::optional<MessageItem> FindCopy(const MessageItem& item, std::uint32_t message) {
  std::vector<std::uint16_t> numbers;
  const bool is_read = item.mail().base().VisitItems(message, [&](store::StoredRecord& record) {
    numbers.push_back(store::ItemRecord(record.bytes).recipient());
    return true;
  });
  if (!is_read) return {};
  std::optional<MessageItem> best;
  for (std::uint16_t number : numbers) {
    MessageItem copy(item.mail());
    if (item.mail().ReadItem(message, number, copy) != store::Found::kFound || !copy.IsVisibleToUser()) continue;
    if (copy.Is(MessageItem::kOutgoing) != item.Is(MessageItem::kOutgoing)) continue;
    // The first usable copy is kept until one with the item's own seat turns up, which then stays.
    if (!best || (copy.seat == item.seat && best->seat != item.seat)) best = copy;
  }
  return best;
}

}  // namespace

std::optional<std::vector<MessageItem>> FindMailSections(const MessageItem& item) {
  std::vector<MessageItem> sections;
  if (!item.Is(MessageItem::kIsFragment)) return sections;
  const auto messages = item.mail().base().GetFragments(item.message, !item.Is(MessageItem::kOutgoing));
  if (!messages) return std::nullopt;
  for (std::uint32_t message : *messages)
    if (std::optional<MessageItem> copy = message == item.message ? item : FindCopy(item, message))
      sections.push_back(std::move(*copy));
  // One section alone can't be joined, so it is reported like none.
  if (sections.size() < 2) sections.clear();
  return sections;
}

}  // namespace mailapp
