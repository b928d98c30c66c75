/*
 * Builds header lines and appends them to a vector that the caller owns; the text passes through
 * OnOneLine first. Plain values stay unbroken, free text is folded at its blanks, and lists are
 * folded between pieces by FoldedHeader, whose last line is written only by its destructor.
 * Address entries are split at their commas, then joined again through that class.
 * EncodeEightBitLines walks a finished header, sends 8-bit text and addresses through these
 * writers, and copies what it can't encode.
 */
#include "message/header/header_writer.h"

#include <algorithm>
#include <iterator>

#include "core/base/text.h"
#include "message/body/charset_converter.h"
#include "message/header/address_parser.h"
#include "message/header/encoded_words.h"
#include "message/header/header_lines.h"
#include "message/header/quoting.h"

namespace message {
namespace {

constexpr std::size_t kShortLine = 15;  // never broken
constexpr std::size_t kLongestLine = 77;

bool IsOneOf(std::string_view name, std::initializer_list<std::string_view> names) {
  return std::ranges::any_of(names, [&](std::string_view other) { return EqualsNoCase(name, other); });
}

// The mailboxes of a value with 8-bit names, each encoded. Nothing when one of them can't be read.
std::vector<std::string> EncodeMailboxes(std::string_view value) {
  AddressParser parser;
  parser.BeginValue(value, HeaderTokenizer::Mode::kNormal);
  // Counted after BeginValue, so that only errors from reading the list matter. An empty result,
  // from an error or from a list without mailboxes, makes EncodeEightBitLines copy the original
  // lines.
  const int before = parser.errors();
  Mailboxes mailboxes;
  parser.AddressList(mailboxes);
  parser.Expect(parser.kEnd);
  return parser.errors() == before ? FormatMailboxes(mailboxes) : std::vector<std::string>();
}

}  // namespace

void AddHeaderLine(std::vector<std::string>& lines, std::string_view name, std::string_view value) {
  if (value.empty()) return;
  std::string line(name);
  line += ": ";
  line += value;
  lines.push_back(OnOneLine(std::move(line)));
}

void AddFoldedText(std::vector<std::string>& lines, std::string_view name, std::string_view value) {
  if (value.empty()) return;
  const std::string line = OnOneLine(std::string(name) + ": " + std::string(value));
  // Each break comes before a single blank, which unfolding puts back.
  const auto can_break = [&](std::size_t at) {
    return line[at] == ' ' && !IsBlank(line[at - 1]) && at + 1 < line.size() && !IsBlank(line[at + 1]);
  };
  // While last_break equals begin, there has been no blank to break at since the last break, so an
  // overlong word stays whole. With such blanks at 70 and 80, position 77 writes characters 0 to
  // 69, and the next line starts with the blank at 70, which marks it as a continuation.
  std::size_t begin = 0, last_break = 0;
  for (std::size_t at = name.size() + 2; at < line.size(); ++at) {
    if (can_break(at)) last_break = at;
    if (at - begin < kLongestLine || last_break == begin) continue;
    lines.push_back(line.substr(begin, last_break - begin));
    begin = last_break;
  }
  lines.push_back(line.substr(begin));
}

// Room is kept for the separator that may follow this piece as well. If line_ has 61 characters
// with its comma, a piece of 15 makes 61 + 1 + 15 + 1 = 78, so it moves to a new line, where the
// leading blank marks a continuation.
void FoldedHeader::Add(std::string_view piece, std::string_view separator) {
  line_ += separator;
  if (line_.size() > kShortLine && line_.size() + 1 + piece.size() + separator.size() > kLongestLine) {
    lines_.push_back(OnOneLine(std::move(line_)));
    line_.clear();
  }
  line_ += ' ';
  line_ += piece;
}

FoldedHeader::~FoldedHeader() { lines_.push_back(OnOneLine(std::move(line_))); }

std::vector<std::string> FormatMailboxes(const Mailboxes& mailboxes) {
  std::vector<std::string> entries;
  for (const NamedAddress& mailbox : mailboxes) entries.push_back(FormatMailbox(mailbox));
  return entries;
}

// One pass tracks quotes and the depth of nested comments: "Doe, Ann" <a@b>, c@d gives two
// addresses. The commas of a group split too, but WriteAddressLines puts commas back between the
// parts.
std::vector<std::string> SplitAddresses(std::string_view entry) {
  std::vector<std::string> addresses;
  std::size_t begin = 0;
  int comment_depth = 0;
  bool is_quoted = false;
  const auto add = [&](std::size_t end) {
    if (const std::string_view text = Trim(entry.substr(begin, end - begin)); !text.empty())
      addresses.emplace_back(text);
    begin = end + 1;
  };
  for (std::size_t at = 0; at < entry.size(); ++at) {
    const char c = entry[at];
    if (c == '\\')
      ++at;
    else if (c == '"' && comment_depth == 0)
      is_quoted = !is_quoted;
    else if (is_quoted)
      continue;
    else if (c == '(')
      ++comment_depth;
    else if (c == ')')
      comment_depth = std::max(comment_depth - 1, 0);
    else if (c == ',' && comment_depth == 0)
      add(at);
  }
  add(entry.size());
  return addresses;
}

void WriteAddressLines(std::vector<std::string>& lines, std::string_view name,
                       const std::vector<std::string>& entries) {
  std::vector<std::string> written;
  for (const std::string& entry : entries) {
    std::string text = ReplaceMissingCharacters(entry);
    // ".?" is what is left of a name that could not be read. The address behind the name is never changed.
    for (std::size_t at; (at = text.find(".?")) != text.npos && text.find('<', at) != text.npos;) text.erase(at, 2);
    CollapseBlanks(text, Blanks::kSingle);
    std::ranges::move(SplitAddresses(text), std::back_inserter(written));
  }
  // Must come before the FoldedHeader, whose destructor would otherwise write a bare name and
  // colon.
  if (written.empty()) return;
  FoldedHeader header(lines, std::string(name) + ":");
  for (const std::string& entry : written) header.Add(entry, &entry == &written.front() ? "" : ",");
}

std::vector<std::string> EncodeEightBitLines(std::span<const std::string> lines) {
  std::vector<std::string> encoded;
  for (HeaderLines header(lines); header.Next();) {
    const auto [name, written] = SplitHeaderLine(header.text());
    const std::string value = ConvertRawUtf8(written);
    const bool is_lossless =
        value.find(kMissingCharacter) == value.npos;  // Otherwise the line is passed on as it came.
    if (HasEightBit(written) && is_lossless) {
      if (StartsWithNoCase(name, "X-") ||
          IsOneOf(name, {"Comments", "Content-Description", "Organization", "Subject", "Summary"})) {
        AddFoldedText(encoded, name, EncodeWords(value));
        continue;
      }
      if (IsOneOf(name, {"Sender", "Resent-Sender", "Return-Receipt-To", "Read-Receipt-To", "Apparently-To", "Reply-To",
                         "Disposition-Notification-To", "To", "Cc", "Bcc", "From", "Resent-Reply-To", "Resent-To",
                         "Resent-Cc", "Resent-Bcc", "Resent-From"})) {
        if (const auto entries = EncodeMailboxes(value); !entries.empty()) {
          WriteAddressLines(encoded, name, entries);
          continue;
        }
      }
    }
    // Reached without 8-bit characters, after a lossy conversion, for a name in neither list, and
    // for addresses that couldn't be read.
    for (const std::string& line : header.lines()) encoded.push_back(OnOneLine(line));
  }
  return encoded;
}

}  // namespace message
