/*
 * Reads addresses, message ids and newsgroup names by recursive descent over the tokens of
 * HeaderTokenizer. A method that misses something goes on, puts "?" for a missing word and leaves
 * the failure in errors(); the lists compare that count before and after an entry to decide
 * whether to keep it. While errors are reported the grammar is strict, otherwise stray dots,
 * routes and unquoted names get through. Phrase reads words both as a name and as a local part,
 * and the token behind them decides which reading is used.
 */
#include "message/header/address_parser.h"

#include <algorithm>

#include "message/header/encoded_words.h"
#include "message/header/quoting.h"
#include "message/header/strings.h"

namespace message {

// The text must be copied first, because Accept and Expect move on to the next token.
void AddressParser::Word(std::string& to) {
  to += IsWord() ? raw() : "?";
  if (!Accept(kQuotedString)) Expect(kWord);
}

// Called after a dot. Addresses such as "first..last@" are invalid but exist, and a corrected one would be somebody
// else's. Returns whether a word must follow.
bool AddressParser::TakeStrayDots(std::string& to) {
  if (IsReporting()) return true;
  while (Accept('.')) to += '.';
  return !Is('@') && !Is('<');
}

std::string AddressParser::LocalPart() {
  std::string local_part;
  Word(local_part);
  while (Accept('.'))
    if (TakeStrayDots(local_part += '.')) Word(local_part);
  return local_part;
}

void AddressParser::SubDomain(std::string& to) {
  to += Is(kWord) || Is(kDomainLiteral) ? raw() : "?";
  if (!Accept(kDomainLiteral)) Expect(kWord);
}

std::string AddressParser::Domain(Strictness strictness) {
  const bool needs_dot = strictness == Strictness::kStrict && !Is(kDomainLiteral);
  std::string domain;
  SubDomain(domain);
  for (bool more = needs_dot ? Expect('.') : Accept('.'); more; more = Accept('.')) SubDomain(domain += '.');
  return domain;
}

std::string AddressParser::AddrSpec() {
  std::string address = LocalPart();
  Expect('@');
  address += '@';
  return address += Domain(Strictness::kStrict);
}

std::string AddressParser::Route() {
  std::string route;
  if (!Is('@') || IsReporting()) return route;
  // "@one.example,@two.example:" takes two rounds: the comma leads to the second "@", and the
  // missing comma behind it ends the loop.
  while (Expect('@')) {
    route += '@' + Domain(Strictness::kLoose);
    if (!Accept(',')) break;
    route += ',';
  }
  Expect(':');
  return route + ':';
}

RouteAddress AddressParser::RouteAndAddrSpec() {
  RouteAddress address;
  address.route = Route();
  address.local_part = LocalPart();
  Expect('@');
  address.domain = Domain(Strictness::kStrict);
  return address;
}

RouteAddress AddressParser::RouteAddr() {
  Expect('<');
  RouteAddress address = RouteAndAddrSpec();
  Expect('>');
  return address;
}

RouteAddress AddressParser::AngleAddrOrEmpty() {
  Expect('<');
  RouteAddress address;
  if (!Is('>')) address = RouteAndAddrSpec();
  Expect('>');
  return address;
}

std::string AddressParser::AngleAddr() {
  const RouteAddress address = RouteAddr();
  // The route is read but dropped here; callers that need it use RouteAddr.
  return JoinAddress(address.local_part, address.domain);
}

AddressParser::Words AddressParser::Phrase() {
  Words words;
  std::string written;  // decoded together: a long name comes in several encoded words, cut anywhere
  bool is_encoded = false;
  auto decode = [&] {
    words.decoded += DecodeWords(written);
    written.clear();
  };
  for (;;) {
    Accept(kWhitespace);
    if (Is(kQuotedString)) {
      // What was collected so far goes first, or the quoted string would overtake it in the name.
      decode();
      words.decoded += DecodeWords(value());
    } else if (Is(kWord)) {
      // The tokenizer splits an encoded word at its dots. For "=?utf-8?q?J.Doe?=" this turns true
      // at "=?utf-8?q?J" and false again at "Doe?=", so the dot between them is kept without a
      // blank. In a plain "J.Doe" the name gets "J. Doe".
      is_encoded = (is_encoded || raw().starts_with("=?")) && !raw().ends_with("?=");
      written += raw();
    }
    Word(words.raw);
    Accept(kWhitespace);
    if (Accept('.')) {
      words.raw += '.';
      words.has_dot = true;
      written += is_encoded ? "." : ". ";
      if (!is_encoded && !TakeStrayDots(words.raw)) {
        decode();
        return words;
      }
    } else if (IsWord()) {
      words.has_several = true;
      // Set only at a blank, not at a dot: "Ann a.b" gives the raw text "Anna.b" with `last` at 3,
      // so that "a.b" stays whole.
      words.last = words.raw.size();
      written += ' ';
    } else {
      decode();
      return words;
    }
  }
}

// "ann@example.com (Ann Example)", from the "@" on.
NamedAddress AddressParser::AddrSpecWithComment(Words& words) {
  if (words.has_several) {
    // The current token is the "@", so this fails and records an error, and the lists will not
    // keep the mailbox.
    Expect('.');
    words.raw.erase(0, words.last);  // With the name before it, it would be somebody else's address.
  }
  Expect('@');
  const Mode mode = SetMode(Mode::kRaw);
  NamedAddress mailbox;
  mailbox.address = std::move(words.raw) + '@';
  mailbox.address += Domain(Strictness::kStrict);
  Accept(kWhitespace);
  // The mode goes back before the comment is accepted, so that the token behind it is read in the
  // caller's mode.
  SetMode(mode);
  if (Is(kComment)) {
    mailbox.name = StripQuotes(DecodeWords(value()));
    Accept(kComment);
  }
  return mailbox;
}

NamedAddress AddressParser::NameAndAngleAddr(Words& words) {
  if (IsReporting() && words.has_dot) Expect('@');  // such a name needs quotes
  Accept(kWhitespace);
  NamedAddress mailbox;
  mailbox.address = AngleAddr();
  mailbox.name = StripQuotes(words.decoded);
  return mailbox;
}

NamedAddress AddressParser::AfterPhrase(Words words) {
  return Is('@') ? AddrSpecWithComment(words) : NameAndAngleAddr(words);
}

namespace {

constexpr std::string_view kUnquotedSpecials = "\",;:()[]@<>";

// Returns the encoded word at the start of the text, which may have characters that should be encoded, too. Those that
// come in pairs must be whole.
std::string_view SloppyWord(std::string_view text) {
  constexpr std::size_t kLongest = 500, kEncodingLength = 1;
  if (!text.starts_with("=?")) return {};
  // This is tried at nearly every character of an entry, so the limit keeps a text full of "=?"
  // from being searched to its end each time.
  text = text.substr(0, kLongest);
  const std::size_t encoding = text.find_first_of("? ,;<>\t", 2);
  if (encoding == text.npos || text[encoding] != '?') return {};  // such as the "=?=" that ends another word
  const std::size_t begin = text.find('?', encoding + 1);
  // The search starts behind the "?" at `begin`. In "=?utf-8?q?=C3=A9?=" that one is followed by
  // "=" and would pass for the end of the word.
  const std::size_t end = begin == encoding + 1 + kEncodingLength ? text.find("?=", begin + 1) : text.npos;
  if (end == text.npos) return {};
  const std::string_view word = text.substr(0, end + 2);
  const auto has = [&](char c) { return std::ranges::count(word, c); };
  const bool is_whole = has('"') % 2 == 0 && has('(') == has(')') && has('[') == has(']') && has('\\') == 0;
  return is_whole ? word : std::string_view();
}

}  // namespace

// A name such as "Shop [Sales]" or "boss@example.org" should stand in quotes. Where it doesn't, the address in the
// angle brackets behind it still holds.
std::optional<NamedAddress> AddressParser::ReadUnquotedName(std::string_view entry_ends) {
  if (IsReporting() || Is(kEnd)) return std::nullopt;
  // This works only because the current token and the rest lie next to each other in the same
  // text.
  const std::string_view entry(raw().data(), raw().size() + rest().size());
  bool has_specials = false;
  char closing = 0;
  std::size_t at = 0;
  for (; at < entry.size() && (closing || entry[at] != '<'); ++at) {
    const char c = entry[at];
    if (const std::string_view word = closing ? "" : SloppyWord(entry.substr(at)); !word.empty()) {
      has_specials = has_specials || word.find_first_of(kUnquotedSpecials) != word.npos;
      at += word.size() - 1;
    } else if (closing) {
      // An escaped character is passed over, so that \" doesn't close a quoted string.
      if (c == '\\') ++at;
      if (c == closing) closing = 0;
    } else if (entry_ends.find(c) != entry_ends.npos) {
      return std::nullopt;
    } else {
      closing = c == '"' ? '"' : c == '(' ? ')' : c == '[' ? ']' : '\0';
      has_specials = has_specials || std::string_view("[]@:>)\\").find(c) != entry.npos;
    }
  }
  // Only the characters were scanned so far and no token was taken, so the caller can still read
  // the entry in another way.
  if (at >= entry.size() || !has_specials) return std::nullopt;
  while (!Is(kEnd) && raw().data() < entry.data() + at) Next();
  std::string name = StripQuotes(DecodeWords(entry.substr(0, at)));
  return NamedAddress{std::move(name), AngleAddr()};
}

NamedAddress AddressParser::ReadMailbox() {
  if (Is('<')) return {{}, AngleAddr()};
  if (std::optional<NamedAddress> mailbox = ReadUnquotedName(",;")) return *mailbox;
  return AfterPhrase(Phrase());
}

void AddressParser::AddressList(Mailboxes& list) {
  const bool in_list = SetInList(true);
  int before;
  do {
    before = errors();
    NamedAddress mailbox;
    if (Is('<')) {
      mailbox.address = AngleAddr();
    } else if (std::optional<NamedAddress> named = ReadUnquotedName(",;:")) {
      mailbox = std::move(*named);
    } else {
      Words words = Phrase();
      if (Accept(':')) {
        if (!Is(';')) MailboxList(list);
        Expect(';');
        // Goes to the loop condition, so NextEntry still looks for the comma behind the group.
        continue;
      }
      mailbox = AfterPhrase(std::move(words));
    }
    if (errors() == before) list.push_back(std::move(mailbox));
  } while (NextEntry(before) || SkipSemicolon());
  SetInList(in_list);
}

void AddressParser::MailboxList(Mailboxes& list) {
  const bool in_list = SetInList(true);
  int before;
  do {
    before = errors();
    NamedAddress mailbox = ReadMailbox();
    if (errors() == before) list.push_back(std::move(mailbox));
  } while (NextEntry(before));
  SetInList(in_list);
}

bool AddressParser::NextEntry(int errors_before) {
  // A semicolon stops the skipping too, since it may close the group that this list stands in.
  if (errors() != errors_before)
    while (!Is(',') && !Is(';') && !Is(kEnd)) Next();
  return SkipCommas();
}

// Some mailers separate addresses with semicolons.
bool AddressParser::SkipSemicolon() {
  if (!Is(';')) return false;
  // Records an error, for the semicolon is not valid here. The next entry isn't lost by it,
  // because `before` is taken anew in each round.
  Expect(kEnd);
  return Accept(';') && !Is(kEnd);
}

bool AddressParser::SkipCommas() {
  if (!Accept(',')) return false;
  while (Accept(',')) {
  }
  return true;
}

std::string AddressParser::MessageId() {
  const int before = errors();
  // The id is built with its brackets even if they are missing in the text, so only errors() tells
  // whether it was well formed.
  std::string id = "<";
  Expect('<');
  id += LocalPart();
  Expect('@');
  id += '@';
  id += Domain(Strictness::kLoose);
  Expect('>');
  id += '>';
  if (errors() != before && Is('<')) EndRecovery();  // the next id is good again
  return id;
}

std::string AddressParser::NewsgroupName() {
  std::string name;
  if (raw() != "!") {
    do {
      if (!name.empty()) name += '.';
      // Looked up before Expect moves on. A name with a star is reported but still returned.
      const bool wildcard = raw().find('*') != std::string_view::npos;
      name += raw();
      Expect(kWord);
      if (wildcard) Report(text::kStarInNewsgroup);
    } while (Accept('.'));
    return name;
  }
  // Such a name begins with "!" and runs to the next comma or the end. Its parts may be quoted
  // strings, and they are joined with nothing but the dots that were written.
  do {  // a local group
    name += raw();
    if (!Accept(kWord)) Expect(kQuotedString);
    if (Accept('.')) name += '.';
  } while (!Is(',') && !Is(kEnd));
  return name;
}

}  // namespace message
