// A mail message on its way into the store, with all that its delivery has decided. Nothing in here is stored yet:
// names and addresses are texts, and MailSpool::AddMessage gives them their ids.
#pragma once

#include <string>
#include <vector>

#include "message/header/message_header.h"
#include "store/records/item_record.h"
#include "store/records/record_file.h"
#include "store/spool/message_text.h"

namespace store {

// One copy, which becomes an item of the mail base.
struct MailCopy {
  std::uint16_t number = 0;  // of a copy that is stored anew; 0: they are counted
  std::uint16_t flags = 0;   // ItemRecord::Flags
  std::uint16_t seat = 0;
  std::uint32_t box = 0;
  ItemState state = ItemState::kFiled;
  TextPair address;  // name and address that it was delivered to
  std::uint16_t box_value = 0;
  std::uint16_t owner = 0;
  std::uint8_t access = 0;
  std::vector<std::uint32_t> tags, mail_lists, boxes;
  std::uint32_t whole = 0;  // of a copy that is stored anew: the message that has its text now
};

struct MailFiling {
  struct Recipient {
    TextPair address;
    Envelope::Recipient entry;  // its id is filled in when it is stored
  };

  const MessageHeader* header = nullptr;  // its flags become the items' second flags
  MessageText text;
  bool is_whole = true;               // false when only its beginning was fetched from the server
  std::uint16_t signature_lines = 0;  // at its end, as its writer knows
  std::vector<MailCopy> copies;       // the sent one is kOutgoing; there is at most one

  // Who gets the copy that is sent.
  std::string envelope_sender;  // "<ann@example.com>", or "<>"
  std::vector<Recipient> recipients;

  // The numbers that a message from a salvaged base had: its own, and those of the messages that it names.
  struct OldNumbers {
    std::uint32_t message = 0, own_id = 0, answered = 0, set = 0;
  };
  OldNumbers old_numbers;

  // Messages whose subjects count them, "plan [2/5]", belong together.
  enum class Counting { kUnlessSent, kAlways, kNever };
  Counting counted_by_subject = Counting::kUnlessSent;
};

}  // namespace store
