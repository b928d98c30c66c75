// Whom a letter names that was collected from a mailbox on a server. The mailbox may hold the mail of one user, or of
// all, and the letter may name others than those whose copy this is.
#pragma once

#include <algorithm>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "message/header/message_header.h"
#include "store/records/installation.h"

namespace store {

std::string InBrackets(const std::string& address);

// The e-mail name that a mailbox on a server belongs to, by its login; "" for nobody's.
std::string OwnerOfMailbox(const SeatTables& seats, std::string_view login);

struct Addressee {
  // Who names him, in the order in which they are asked whose copy it is.
  enum Source : int {
    kServer,            // the mailbox's, in a note on top of the relays' lines
    kLastRelay,         // "Received: from a by b for <ann@example.com>". The relays before it count up from here.
    kHeader = 1 << 30,  // To, Cc and Bcc
    kEarlier,           // all these, as they were before the letter was sent on. They bring nobody a copy.
  };

  NamedAddress mailbox;  // Its address is in brackets.
  int source;
  bool is_here;  // in one of the household's domains, whether or not anybody has that name
  bool is_own;   // the address of the mailbox, which needn't be one of the household's
  bool is_list;
};

struct CollectedLetter {
  CollectedLetter() = default;
  CollectedLetter(const Installation& home, std::string_view mailbox, const MessageHeader& header,
                  const std::vector<std::string>& fields);

  auto NamedBy(int source) const { return std::ranges::equal_range(addressees, source, {}, &Addressee::source); }

  std::string login;
  std::string owner;                  // see OwnerOfMailbox
  std::vector<Addressee> addressees;  // in the order of their sources

 private:
  void Add(const Installation& home, int source, const NamedAddress& named);

  std::set<std::string> noted_;  // folded. The server may know the mailbox by another name than its login.
};

}  // namespace store
