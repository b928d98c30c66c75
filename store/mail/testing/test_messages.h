// Messages for tests, put into a mail base the way deliveries do.
#pragma once

#include "core/records/file_transaction.h"
#include "store/mail/mail_base.h"
#include "store/records/testing/test_spool.h"

namespace store {

// Changes every byte by exclusive or with 0x55, which undoes itself: 0x41 becomes 0x14, then 0x41
// again. That is why Decipher can call Encipher.
class TestCipher : public RecordCipher {
 public:
  void Encipher(std::span<char> bytes) const override {
    for (char& c : bytes) c = static_cast<char>(c ^ 0x55);
  }
  void Decipher(std::span<char> bytes) const override { Encipher(bytes); }
};

// What a test wants to differ from a plain filed message with one text and one copy. StoreMessage
// takes the fields as they are, so state, box, boxes and flags must already fit together.
struct NewMessage {
  std::uint16_t second_flags = 0;
  ItemState state = ItemState::kFiled;
  std::uint16_t flags = 0;
  std::uint16_t seat = 0;
  std::uint32_t box = 0;
  std::vector<std::uint32_t> boxes, tags;
  std::uint8_t access = 0;
  TimeValue sent{1000};
  TimeValue arrival{2000};
  int set = 0;  // a number of the test's own; below 0 for one that goes by subject
  std::uint16_t fragment = 0;
  std::uint16_t recipient = 1;
  std::uint32_t sender = 0;  // likewise
  std::string envelope;
  int texts = 1;
  // Copies get consecutive recipients: recipient 1 with 3 copies gives 1, 2 and 3.
  std::uint16_t copies = 1;
};

// The message number and copy number by which the base finds an item.
struct TestItem {
  std::uint32_t message = 0;
  std::uint16_t recipient = 1;
};

inline std::string SetName(int set) {
  return set < 0 ? "<\"set[" + std::to_string(-set) + "]\">" : "<set-" + std::to_string(set) + "@example.com>";
}

// 0 when something failed.
inline std::uint32_t StoreMessage(MailBase& base, TestSpool& spool, const std::string& id, const NewMessage& with) {
  // Covers base and spool together. Every return of 0 before the end leaves without a commit.
  FileTransaction transaction({&base, &spool});
  // Each of these is counted once per copy, because every copy's item will refer to it.
  auto message = base.AddMessage(id, 0, with.copies, with.sent);
  auto reference = base.AddReference(id, with.copies);
  // Without a set, a default value stands in, so that the check below takes a missing set for
  // success and not for a failure.
  auto set = with.set ? base.AddReference(SetName(with.set), with.copies) : BaseFile::KnownMessage();
  auto sender = base.InternSender({"", std::to_string(with.sender) + "@example.com"}, with.copies);
  auto address = base.InternSender({"", "to@example.com"}, with.copies);
  auto subject = base.InternSubject("Subject " + id, with.copies);
  if (!transaction || !message || !reference || !set || !sender || !address || !subject) return 0;
  if (!base.AddRelationKey(reference->number, message->number)) return 0;
  if (with.set && !base.AddRelationKey(set->number, message->number)) return 0;
  // Each text gets a spool block and an entry of its own kind, counting from 2: two texts have
  // kinds 2 and 3.
  for (int i = 0; i < with.texts; ++i) {
    auto block = spool.AddRecordData(id);
    if (!block || !base.AddTextEntry(TextKey(message->number, TextKind(2 + i), 0, *block))) return 0;
  }
  for (std::uint16_t copy = 0; copy < with.copies; ++copy) {
    std::string bytes(ItemRecord::kFixedLength, '\0');
    ItemLists lists;
    lists.envelope = with.envelope;
    lists.tags = with.tags;
    lists.boxes = with.boxes;
    // The lists go in before the view is made, so that the view rests on the finished bytes.
    lists.PutInto(bytes);
    ItemRecord item(bytes);
    item.message() = message->number;
    item.id_reference() = reference->number;
    item.sender() = *sender;
    item.address() = *address;
    item.subject() = *subject;
    item.arrival() = with.arrival;
    item.sent() = with.sent;
    item.second_flags() = with.second_flags;
    item.text_kind() = TextKind::kWhole;
    item.recipient() = static_cast<std::uint16_t>(with.recipient + copy);
    item.flags() = with.flags;
    item.seat() = with.seat;
    item.box() = with.box;
    item.state() = with.state;
    item.access() = with.access;
    item.set() = set->number;
    item.fragment() = with.fragment;
    // Added only when all fields are set, since the base gets the bytes as they are at this
    // moment.
    if (!base.AddItem(bytes)) return 0;
  }
  return transaction.Commit() ? message->number : 0;
}

}  // namespace store
