// Whom a letter names that was collected from a mailbox on a server. The mailbox may hold the mail of one user, or of
// all, and the letter may name others than those whose copy this is.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "message/header/message_header.h"
#include "store/records/installation.h"

namespace store {

std::string InBrackets(const std::string& address);

// The e-mail name that a mailbox on a server belongs to, by its login; "" for nobody's.
std::string OwnerOfMailbox(const SeatTables& seats, std::string_view login);

// A mailbox on a server.
struct ServerMailbox {
  std::string login;
  std::vector<std::string> collected;  // the logins of all that are collected; most are addresses
};

struct Addressee {
  NamedAddress mailbox;  // Its address is in brackets.
  bool is_here;          // in one of the household's domains, whether or not anybody has that name
  bool is_own;           // the address of the mailbox, which needn't be one of the household's
  bool is_list;
};
using Addressees = std::vector<Addressee>;

struct CollectedLetter {
  CollectedLetter() = default;
  CollectedLetter(const Installation& home, const ServerMailbox& mailbox, const MessageHeader& header,
                  const std::vector<std::string>& fields);

  ServerMailbox from;
  std::string owner;  // see OwnerOfMailbox

  // Who names whom, in the order in which they are asked whose copy this is.
  Addressees by_server;             // in a note on top of the relays' lines
  Addressees by_last_relay;         // "Received: from a by b for <ann@example.com>"
  std::vector<Addressees> earlier;  // the relays before it name only who is here: there was another Ann elsewhere
  Addressees by_header;             // To, Cc and Bcc, without those who have a mailbox of their own
  Addressees before_resending;      // They get no copy.
  bool names_others = false;        // besides, who have their copies elsewhere; this may be the owner's blind copy
};

}  // namespace store
