/*
 * Translates the parts of an item record that vary in length. ItemLists copies them out of a
 * record or writes them back behind its fixed bytes; Envelope does the same for the sender and
 * recipients, which the record carries as one string. The two head classes are views laid over the
 * bytes, so they are used before the string below them grows.
 */
#include "store/records/item_record.h"

#include <algorithm>

namespace store {

namespace {

class EnvelopeHead : public RecordView {
 public:
  static constexpr std::size_t kLength = 4;
  using RecordView::RecordView;
  auto recipient_count() const { return At<std::uint16_t>(0); }
  auto sender_length() const { return At<std::uint16_t>(2); }
  std::string_view sender() const { return Bytes(kLength, sender_length()); }
};

class RecipientHead : public RecordView {
 public:
  static constexpr std::size_t kLength = 13;
  using RecordView::RecordView;
  auto address() const { return At<std::uint32_t>(0); }
  auto attempts() const { return At<std::uint8_t>(4); }
  auto last_attempt() const { return At<std::uint32_t>(5); }
  auto status() const { return At<std::uint16_t>(9); }
  auto rest_length() const { return At<std::uint16_t>(11); }
  std::string_view rest() const { return Bytes(kLength, rest_length()); }
};

}  // namespace

ItemLists::ItemLists(const ItemRecord& item)
    : envelope(item.envelope()), tags(item.tags()), mail_lists(item.mail_lists()), boxes(item.boxes()) {}

void ItemLists::PutInto(std::string& bytes) const {
  // Cuts off the old lists but keeps the fixed fields, whose lengths are then set anew.
  bytes.resize(ItemRecord::kFixedLength);
  ItemRecord item(bytes);
  item.envelope_length() = static_cast<std::uint16_t>(envelope.size());
  item.tag_count() = static_cast<std::uint16_t>(tags.size());
  item.mail_list_count() = static_cast<std::uint16_t>(mail_lists.size());
  item.box_count() = static_cast<std::uint16_t>(boxes.size());
  // From here on `item` must not be used, since growing the string may move its bytes. The order
  // has to match the offsets in ItemRecord: with an envelope of 51 bytes and 3 tags, the next list
  // starts at 79 + 51 + 12 = 142.
  bytes += envelope;
  for (const auto* list : {&tags, &mail_lists, &boxes}) AppendIds(bytes, *list);
}

Envelope::Envelope(std::string_view bytes) {
  EnvelopeHead head(bytes);
  sender = head.sender();
  // Bytes shorter than the head leave nothing, where removing all 4 would go past the end.
  bytes.remove_prefix(std::min(bytes.size(), EnvelopeHead::kLength + sender.size()));
  // The stored count is just an upper limit: if it says 65535 and 30 bytes are left, at most two
  // recipients are read.
  for (unsigned left = head.recipient_count(); left > 0 && bytes.size() >= RecipientHead::kLength; --left) {
    RecipientHead recipient(bytes);
    recipients.push_back({recipient.address(), recipient.status(), recipient.attempts(), recipient.last_attempt(),
                          std::string(recipient.rest())});
    // Advances by the length of the text that was read, not by the stored one, which may exceed
    // what is left.
    bytes.remove_prefix(RecipientHead::kLength + recipients.back().rest.size());
  }
}

std::string Envelope::ToBytes() const {
  std::string bytes(EnvelopeHead::kLength, '\0');
  EnvelopeHead head(bytes);
  head.recipient_count() = static_cast<std::uint16_t>(recipients.size());
  head.sender_length() = static_cast<std::uint16_t>(sender.size());
  bytes += sender;
  for (const Recipient& recipient : recipients) {
    // Each entry gets a string of its own, so the view stays valid while `bytes` grows.
    std::string entry(RecipientHead::kLength, '\0');
    RecipientHead view(entry);
    view.address() = recipient.address;
    view.attempts() = recipient.attempts;
    view.last_attempt() = recipient.last_attempt;
    view.status() = recipient.status;
    view.rest_length() = static_cast<std::uint16_t>(recipient.rest.size());
    bytes += entry + recipient.rest;
  }
  return bytes;
}

}  // namespace store
