// For whom a letter is that was collected from a mailbox on a server, as far as its header tells.
#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "message/header/message_header.h"
#include "store/admin/seat_tables.h"

namespace store {

std::string InBrackets(const std::string& address);

// Whom the mailbox's server has noted on top of the relays' lines, which leave out recipients if there were several.
// Further down, the sender may have written it.
std::vector<std::string> RecipientsOnTop(const std::vector<std::string>& fields);

// Whom each relay's line names, the last relay first.
std::vector<std::vector<std::string>> RecipientsInRelays(std::span<const std::string> fields);

// The mailbox on a server from which a letter was collected.
struct Collection {
  Collection() = default;
  Collection(const SeatTables& seats, std::string_view mailbox, const MessageHeader& header,
             const std::vector<std::string>& fields);

  // Whether it is the mailbox's: its login, or whom the last relay names. It needn't be one of the household's.
  bool IsOwnAddress(const std::string& address) const;

  std::string login;
  std::string owner;               // the e-mail name that it belongs to; "" for nobody's
  std::vector<std::string> noted;  // by relays, in brackets
};

}  // namespace store
