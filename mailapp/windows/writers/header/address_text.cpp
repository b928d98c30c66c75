/*
 * Turns the names in a line of addresses from header form to readable form and back, and strips
 * names that could mislead. ChangeNames walks the line and hands each name to DecodeName or
 * EncodeName, while all between the names is copied as it stands. DropMisleadingNames instead
 * parses the line into mailboxes and, if it finds it misleading, builds a new one from the bare
 * addresses.
 */
#include "mailapp/windows/writers/header/address_text.h"

#include <algorithm>

#include "core/base/text.h"
#include "core/text/header_tokenizer.h"
#include "message/body/charset_converter.h"
#include "message/header/address_parser.h"
#include "message/header/encoded_words.h"
#include "message/header/quoting.h"

namespace mailapp {
namespace {

// The first of these characters that stands outside quotes, or the end.
std::size_t FindUnquoted(std::string_view text, std::string_view characters) {
  bool is_quoted = false;
  for (std::size_t at = 0; at < text.size(); ++at) {
    // Within quotes a backslash takes the next character with it, so an escaped quote doesn't end
    // them. Quotes that are never closed hide the rest of the line.
    if (is_quoted && text[at] == '\\')
      ++at;
    else if (text[at] == '"')
      is_quoted = !is_quoted;
    else if (!is_quoted && characters.find(text[at]) != characters.npos)
      return at;
  }
  return text.size();
}

// A name is what stands before a "<", back to the last comma or the start of a group.
std::string ChangeNames(std::string_view line, std::string (*change)(std::string_view name)) {
  std::string changed;
  while (!line.empty()) {
    // In "!spain, Ann <a@b>" the first piece ends at the comma and is copied. The second ends at
    // "<", so "Ann" is changed and the blanks around it stay. The last, "a@b>", is copied.
    const std::size_t end = FindUnquoted(line, ",:<");
    const std::string_view before = line.substr(0, end), name = core::Trim(before);
    if (end < line.size() && line[end] == '<' && !name.empty()) {
      const std::size_t start = before.find(name);
      ((changed += before.substr(0, start)) += change(name)) += before.substr(start + name.size());
    } else {
      changed += before;
    }
    changed += line.substr(end, 1);
    // Without a further stop, end is the size of the line, and the line must not be cut by more
    // than that.
    line.remove_prefix(std::min(end + 1, line.size()));
  }
  return changed;
}

std::string WithoutQuotes(std::string_view name) {
  std::string plain;
  for (std::size_t at = 0; at < name.size(); ++at)
    if (name[at] != '"') plain += name[at] == '\\' && at + 1 < name.size() ? name[++at] : name[at];
  return plain;
}

// The quotes keep a name such as "Ann <x@y>, Ben" from turning into addresses.
std::string DecodeName(std::string_view name) {
  const std::string decoded = message::DecodeWords(name);
  // A name that can't be shown in full stays encoded, so that writing it back loses nothing.
  const bool is_shown = decoded != name && decoded.find(message::kMissingCharacter) == decoded.npos;
  return is_shown ? message::QuoteIfNeeded(decoded, core::kRfc822Specials, message::Quoting::kPhrase)
                  : std::string(name);
}

std::string EncodeName(std::string_view name) {
  // A plain name keeps the quotes it was typed with. Others lose theirs first, or the quotes would
  // be encoded as part of the name.
  return message::HasEightBit(name) ? message::QuotePhrase(WithoutQuotes(name)) : std::string(name);
}

}  // namespace

std::string DecodeNames(std::string_view line) { return ChangeNames(line, DecodeName); }
std::string EncodeNames(std::string_view line) { return ChangeNames(line, EncodeName); }

std::string DropMisleadingNames(std::string_view line) {
  constexpr std::size_t kLongestName = 60;
  message::AddressParser parser;
  parser.BeginValue(line, core::HeaderTokenizer::Mode::kNormal);
  message::Mailboxes mailboxes;
  parser.AddressList(mailboxes);
  std::size_t longest = 0;
  // More "@" than mailboxes means that one stands in a name or a comment.
  bool is_misleading = std::ranges::count(line, '@') > std::ssize(mailboxes);
  for (const message::NamedAddress& mailbox : mailboxes) {
    longest += mailbox.address.size() + kLongestName;
    is_misleading = is_misleading || mailbox.name.find('@') != mailbox.name.npos;
  }
  if (mailboxes.empty() || (!is_misleading && DecodeNames(line).size() <= longest)) return std::string(line);
  std::string addresses;
  for (const message::NamedAddress& mailbox : mailboxes)
    if (!mailbox.address.starts_with('"')) addresses += (addresses.empty() ? "" : ", ") + mailbox.address;
  return addresses;
}

std::vector<std::string> DecodeNames(std::vector<std::string> lines) {
  for (std::string& line : lines) line = DecodeNames(line);
  return lines;
}

std::vector<std::string> EncodeNames(std::vector<std::string> lines) {
  for (std::string& line : lines) line = EncodeNames(line);
  return lines;
}

}  // namespace mailapp
