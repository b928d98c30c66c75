// The grammar of addresses, message ids and newsgroup names.
//
// Each operation begins at the current token and leaves the first one behind what it read. Missing words are "?".
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "core/text/header_tokenizer.h"
#include "message/header/mailbox.h"

namespace message {

class AddressParser : public HeaderTokenizer {
 public:
  struct Words {
    std::string decoded;  // as a display name
    std::string raw;      // as a local part: quotes stay, nothing between the words
    bool has_dot = false;
    bool has_several = false;
    std::size_t last = 0;  // where the last of several begins in `raw`
  };

  std::string LocalPart();
  // A strict domain has at least two parts or is a literal.
  enum class Strictness { kStrict, kLoose };
  std::string Domain(Strictness strictness);
  std::string AddrSpec();
  // Routes are obsolete, so none is accepted while errors are being reported.
  std::string Route();
  RouteAddress RouteAndAddrSpec();
  RouteAddress RouteAddr();
  RouteAddress AngleAddrOrEmpty();
  std::string AngleAddr();
  Words Phrase();
  NamedAddress ReadMailbox();
  // Both append the mailboxes that have no error; an address list may hold groups, of which the members count.
  void MailboxList(Mailboxes& list);
  void AddressList(Mailboxes& list);
  // Skips the unreadable rest of an entry and moves to the next one.
  bool NextEntry(int errors_before);
  bool SkipCommas();
  std::string MessageId();
  std::string NewsgroupName();
  bool IsWord() const { return Is(kWord) || Is(kQuotedString); }

 private:
  void Word(std::string& to);
  bool TakeStrayDots(std::string& to);
  std::optional<NamedAddress> ReadUnquotedName(std::string_view entry_ends);
  void SubDomain(std::string& to);
  bool SkipSemicolon();
  NamedAddress AfterPhrase(Words words);
  NamedAddress AddrSpecWithComment(Words& words);
  NamedAddress NameAndAngleAddr(Words& words);
};

}  // namespace message
