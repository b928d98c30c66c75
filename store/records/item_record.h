// One copy of a mail message: for a recipient, or the copy that is sent.
//
// The first 43 bytes are the same for all copies of the message. Each block of its text in the spool repeats them (from
// its byte 18 on), and then the rest of every copy, so that the base can be rebuilt from the spool.
//
//    0  u32  message number
//    4  u32  message record of its Message-ID field, 0 without one
//    8  u32  message record of its In-Reply-To, 0 without one
//   12  u32  sender: a name and address
//   16  u32  subject
//   20  u32  arrival
//   24  u32  date sent
//   28  i8   its zone in half hours
//   29  u16  second flags
//   31  u16  for the reader: lines of the signature
//   33  i8   zone of the arrival
//   34  u8   kind of its text
//   35  u8   half the seconds from the date sent to the last attempt to send it
//   36  u32  the message that has its text now, which it was joined into or stored anew as; 0 for none. This field
//            alone may differ between the copies.
//   40  3    free, 0
//   43  u16  number of this copy, from 1
//   45  u16  flags
//   47  u16  seat: that sends it, or whose waste basket holds it
//   49  u32  mail box, 0 for none
//   53  u8   state: the tray it is in
//   54  u32  name and address that it was delivered to
//   58  u16  value carried over from the mail box
//   60  u16  owner: a seat or workgroup
//   62  u8   access: 1 private, 2 restricted
//   63  u32  message record of the set that it is a fragment of, 0 for none
//   67  u16  number of the fragment, and whether it is the last
//   69  u16  free, 0
//   71  u16  n: length of the envelope
//   73  u16  a: number of tags
//   75  u16  b: number of mailing lists
//   77  u16  c: number of mail boxes
//   79  n    the envelope (Envelope)
//       4 a  tags
//       4 b  mailing lists
//       4 c  mail boxes, when it is in several of one seat
//
// A new field takes free bytes, which are 0 in all older files, and goes through these places:
//   - of one copy: MailCopy (mail_filing.h), ToMailCopy (item_copy.h), MailSpool::MakeItems
//   - of the whole message: MailFiling (mail_filing.h), MailSpool::IndexMail
//   - of the whole message, where it is filed again: store/setup/mail_salvage.cpp,
//     store/delivery/fragment_joiner.cpp, OfflineMailBase::RedeliverItem
// LocalDelivery gives new copies their values. Those of the whole message come from its callers, through filing(), as
// in MailIntake::Receive and StoreOutgoing. MailBase::SetItemDelivery and SetMirrored show how to change one later.
// Windows see it once OfflineMailBase::Fill copies it into MessageItem.
#pragma once

#include <string>
#include <vector>

#include "core/base/little_endian.h"
#include "core/base/time_value.h"
#include "store/records/id_list.h"
#include "store/records/text_key.h"

namespace store {

enum class ItemState : std::uint8_t { kInTray = 13, kPending = 14, kFiled = 17, kOutTray = 18, kWasteBasket = 19 };

class ItemRecord : public RecordView {
 public:
  static constexpr std::size_t kHeadLength = 43;  // what all copies share
  static constexpr std::size_t kFixedLength = 79;

  enum Flags : std::uint16_t {
    kOutgoing = 0x0001,
    kRead = 0x0002,
    kSeveralBoxes = 0x0004,
    kHeld = 0x0008,            // being sent: stays in the out tray
    kSeatFromClaim = 0x0010,   // without a claim it has no seat
    kMarkedNew = 0x0020,       // by its reader, who wants the whole text if it is still on the server
    kAwaitsDelivery = 0x0040,  // in the out tray until it is delivered here
    kNoReceipt = 0x0100,       // its sender asked for a notification and won't get one
  };
  enum SecondFlags : std::uint16_t {
    kStored = 0x0001,   // not set for a message that was only mentioned
    kHasText = 0x0002,  // all of it, not only the beginning
    kSendLater = 0x0800,
    kMirrored = 0x2000,       // also on the server, whose mailbox decides when it goes
    kLeavingServer = 0x8000,  // its server hasn't confirmed the deletion yet
  };
  static constexpr std::uint16_t kFragmentNumber = 0x3FFF, kLastFragment = 0x8000;

  using RecordView::RecordView;
  auto message() const { return At<std::uint32_t>(0); }
  auto id_reference() const { return At<std::uint32_t>(4); }
  auto reply_reference() const { return At<std::uint32_t>(8); }
  auto sender() const { return At<std::uint32_t>(12); }
  auto subject() const { return At<std::uint32_t>(16); }
  auto arrival() const { return At<TimeValue>(20); }
  auto sent() const { return At<TimeValue>(24); }
  auto sent_zone() const { return At<std::int8_t>(28); }
  auto second_flags() const { return At<std::uint16_t>(29); }
  auto signature_lines() const { return At<std::uint16_t>(31); }
  auto arrival_zone() const { return At<std::int8_t>(33); }
  auto text_kind() const { return At<TextKind>(34); }
  auto back_off() const { return At<std::uint8_t>(35); }
  auto whole() const { return At<std::uint32_t>(36); }

  auto recipient() const { return At<std::uint16_t>(43); }
  auto flags() const { return At<std::uint16_t>(45); }
  auto seat() const { return At<std::uint16_t>(47); }
  auto box() const { return At<std::uint32_t>(49); }
  auto state() const { return At<ItemState>(53); }
  auto address() const { return At<std::uint32_t>(54); }
  auto box_value() const { return At<std::uint16_t>(58); }
  auto owner() const { return At<std::uint16_t>(60); }
  auto access() const { return At<std::uint8_t>(62); }
  auto set() const { return At<std::uint32_t>(63); }
  auto fragment() const { return At<std::uint16_t>(67); }

  bool Is(Flags flag) const { return flags() & flag; }
  bool Is(SecondFlags flag) const { return second_flags() & flag; }
  bool MayBeOnServer() const { return Is(kMirrored) || Is(kLeavingServer); }

  auto envelope_length() const { return At<std::uint16_t>(71); }
  auto tag_count() const { return At<std::uint16_t>(73); }
  auto mail_list_count() const { return At<std::uint16_t>(75); }
  auto box_count() const { return At<std::uint16_t>(77); }

  std::string_view envelope() const { return Bytes(kFixedLength, envelope_length()); }
  std::vector<std::uint32_t> tags() const { return List(0, tag_count()); }
  std::vector<std::uint32_t> mail_lists() const { return List(tag_count(), mail_list_count()); }
  std::vector<std::uint32_t> boxes() const { return List(tag_count() + mail_list_count(), box_count()); }

 private:
  std::vector<std::uint32_t> List(std::size_t start, std::size_t count) const {
    return ReadIds<std::uint32_t>(Bytes(kFixedLength + envelope_length() + 4 * start, 4 * count));
  }
};

// The parts of a copy that have no fixed length.
struct ItemLists {
  std::string envelope;
  std::vector<std::uint32_t> tags, mail_lists, boxes;

  ItemLists() = default;
  explicit ItemLists(const ItemRecord& item);
  // Bytes that they take behind the fixed ones.
  std::size_t length() const { return envelope.size() + 4 * (tags.size() + mail_lists.size() + boxes.size()); }
  // Replaces those of the record.
  void PutInto(std::string& item) const;
};

// Who gets the copy that is sent.
//
//   0  u16  number of recipients
//   2  u16  s: length of the sender
//   4  s    the sender's address; "<>" for a report, which must not be replied to
//           then for each recipient:
//   0  u32    name and address
//   4  u8     attempts to send it
//   5  u32    time of the last one, 0 for none
//   9  u16    status
//  11  u16    m, and m further bytes
struct Envelope {
  enum Status : std::uint16_t {
    kTo = 0x0000,
    kCc = 0x0001,
    kBcc = 0x0002,
    kKind = kCc | kBcc,
    kReportDue = 0x0004,  // the result is known, but the sender hasn't been told
    kDone = 0x0008,
    kFailed = 0x0010,
    kDeliveredHere = 0x0020,
    kTakenByLists = 0x0040,
  };
  struct Recipient {
    std::uint32_t address = 0;
    std::uint16_t status = 0;
    std::uint8_t attempts = 0;
    std::uint32_t last_attempt = 0;
    std::string rest;

    bool IsUnsent() const { return !(status & (kReportDue | kDone | kFailed | kDeliveredHere | kTakenByLists)); }
  };

  std::string sender;
  std::vector<Recipient> recipients;

  Envelope() = default;
  explicit Envelope(std::string_view bytes);
  std::string ToBytes() const;
};

}  // namespace store
