/*
 * Recognizes the lines that frame encoded data in a post and takes names, part numbers, sums and
 * sizes out of them. DecodeScanner holds a view of what is left of one line, and a successful
 * match or read cuts its front off, so the Parse functions ask for the pieces in the order in
 * which a format has them. Parts are written from 1 and handed on from 0. The scanner returns
 * views into the caller's text, which must outlive them.
 */
#include "message/decode/decode_scanner.h"

#include <algorithm>

#include "core/base/text.h"

namespace message {
namespace {

constexpr std::uint32_t kMaxPart = 99'999;

bool IsBlankByte(char c) { return std::uint8_t(c) <= ' '; }

std::string_view TrimBlanks(std::string_view text) {
  while (!text.empty() && IsBlankByte(text.front())) text.remove_prefix(1);
  while (!text.empty() && IsBlankByte(text.back())) text.remove_suffix(1);
  return text;
}

std::string_view FirstWord(std::string_view text) { return DecodeScanner(text).ReadWord(); }

int ReadEncoding(DecodeScanner& line) {
  if (line.MatchKeyword("uuencode")) return DecodeTable::kUuencode;
  if (line.MatchKeyword("xxencode")) return DecodeTable::kXxencode;
  return 0;
}

// The line's number of the section goes to `part`, counted from 1.
bool ParseAs(PieceHeader::Kind kind, DecodeScanner line, std::string_view& name, std::optional<std::uint32_t>& part,
             int& encoding) {
  // Both numbers and the slash must be there, but the second number is dropped: 2/5 leaves 2 in
  // `part`.
  const auto counter = [&] {  // 2/5
    part = line.ReadNumber();
    return part && line.MatchKeyword("/") && line.ReadNumber();
  };
  const auto take = [&](std::optional<std::string_view> text) {
    if (text) name = *text;
    return text.has_value();
  };
  switch (kind) {
    case PieceHeader::kSectionFile:
      if (!line.MatchKeywords({"[", "Section", ":"}) || !counter() || !line.MatchKeywords({"File", ":"})) return false;
      name = line.ReadWord();
      return !name.empty();
    case PieceHeader::kSectionOfEncoder:
      if (!line.MatchKeyword("section") || !(part = line.ReadNumber()) || !line.MatchKeyword("of")) return false;
      encoding = ReadEncoding(line);
      // One word may stand before the second "of": in "section 2 of uuencode 4.13 of file cat.jpg"
      // it is 4.13, and in "section 2 of 5 of file cat.jpg" it is the 5, as no encoder matched.
      if (!line.MatchKeyword("of") && (line.ReadWord().empty() || !line.MatchKeyword("of"))) return false;
      if (!line.MatchKeyword("file")) return false;
      name = line.ReadWord();
      if (encoding == 0 && line.MatchKeyword("<")) encoding = ReadEncoding(line);
      return !name.empty();
    case PieceHeader::kArchiveName:
      return line.MatchKeyword("Archive-name:") && take(line.FindLiteral("/")) && line.MatchKeyword("part") &&
             (part = line.ReadNumber());
    case PieceHeader::kNamePart:
      return take(line.FindLiteral("part")) && counter();
    case PieceHeader::kUuLite:
      return line.MatchKeyword("[Section:") && counter() && take(line.FindLiteral("UULite"));
    case PieceHeader::kSectionNumber:
      if (!line.MatchKeyword("section") || !counter() || !line.MatchKeyword("file")) return false;
      name = line.ReadWord();
      return !name.empty();
    case PieceHeader::kBinHex:
      // The line has no number, but ParsePieceHeader needs one, so it counts as part 1. The name
      // stays empty.
      part = 1;
      return EqualsNoCase(line.rest(), "(This file must be converted with BinHex 4.0)");
    default:
      return false;
  }
}

}  // namespace

bool DecodeScanner::SkipBlanks() {
  while (!rest_.empty() && IsBlankByte(rest_.front())) rest_.remove_prefix(1);
  return !rest_.empty();
}

// A miss consumes nothing. No word end is required, so "section" also matches the start of
// "sections".
bool DecodeScanner::MatchKeyword(std::string_view keyword) {
  if (!StartsWithNoCase(rest_, keyword)) return false;
  rest_.remove_prefix(keyword.size());
  SkipBlanks();
  return true;
}

// Stops at the first miss, and the keywords before it stay consumed. ParseAs takes its scanner by
// value, so each kind starts at the front of the line again.
bool DecodeScanner::MatchKeywords(std::initializer_list<std::string_view> keywords) {
  return std::ranges::all_of(keywords, [this](std::string_view keyword) { return MatchKeyword(keyword); });
}

std::string_view DecodeScanner::ReadWord() {
  SkipBlanks();
  const auto size = std::size_t(std::ranges::find_if(rest_, IsBlankByte) - rest_.begin());
  const std::string_view word = rest_.substr(0, size);
  rest_.remove_prefix(size);
  SkipBlanks();
  return word;
}

std::optional<std::uint32_t> DecodeScanner::ReadNumber() {
  SkipBlanks();
  const auto size = std::min(rest_.find_first_not_of("0123456789"), rest_.size());
  const auto number = ParseWholeNumber(rest_.substr(0, size));
  if (!number) return {};
  rest_.remove_prefix(size);
  SkipBlanks();
  return number;
}

// Tries the first occurrence only, with regard to case: "/" in "cat/part02" gives "cat" and leaves
// "part02". A failure consumes nothing.
std::optional<std::string_view> DecodeScanner::FindLiteral(std::string_view literal) {
  const auto found = rest_.find(literal);
  if (found == rest_.npos || found + literal.size() == rest_.size()) return {};
  const std::string_view before = rest_.substr(0, found);
  rest_.remove_prefix(found + literal.size());
  SkipBlanks();
  return before;
}

// Cuts the counter out of a subject, so that all parts get the same key. "Cat.jpg (2/5)" becomes
// "cat.jpg(2/5)" and then "cat.jpg()", with part 1, total 5 and position 8. Without a counter, the
// part stays -1.
SubjectKey NormalizeSubject(std::string_view subject) {
  SubjectKey result;
  std::string& key = result.key;
  for (std::size_t i = 0; i < subject.size(); ++i) {
    // A blank between two digits stays, or "cat 12 3/5" would run together and give the number
    // 123.
    const bool between_digits = i > 0 && i + 1 < subject.size() && IsDigit(subject[i - 1]) && IsDigit(subject[i + 1]);
    if (!IsBlankByte(subject[i]) || between_digits) key += ToLower(subject[i]);
  }
  // Goes from the back, so the last counter wins. `i` is on the last character of the separator:
  // in "2of5" that is the f, and the digit before is two places away.
  for (std::size_t i = key.size(); i-- > 1;) {
    const std::size_t width = key[i] == '/' ? 1 : key[i] == 'f' && key[i - 1] == 'o' ? 2 : 0;
    if (width == 0 || i < width || i + 1 == key.size() || !IsDigit(key[i + 1]) || !IsDigit(key[i - width])) continue;
    std::size_t begin = i - width + 1;
    const std::size_t number_end = begin;
    while (begin > 0 && IsDigit(key[begin - 1])) --begin;
    std::size_t end = i + 1;
    while (end < key.size() && IsDigit(key[end])) ++end;
    // With more than five digits the part stays -1, though the counter is still cut from the key.
    if (number_end - begin <= 5) result.part = int(ParseNumber(std::string_view(key).substr(begin))) - 1;
    result.total = int(ParseNumber(std::string_view(key).substr(i + 1)) & 0x7FFFFFFF);
    key.erase(begin, end - begin);
    result.position = begin;
    break;
  }
  return result;
}

std::optional<PieceHeader> ParsePieceHeader(std::string_view line, PieceHeader::Kind kind) {
  const int first = kind == PieceHeader::kNone ? PieceHeader::kSectionFile : kind;
  const int last = kind == PieceHeader::kNone ? PieceHeader::kBinHex : kind;
  // Relies on the order of the enum: kSectionFile to kBinHex are tried in turn, and the first that
  // fits wins.
  for (int i = first; i <= last; ++i) {
    std::string_view name;
    std::optional<std::uint32_t> part;
    PieceHeader header{.kind = PieceHeader::Kind(i)};
    if (!ParseAs(header.kind, DecodeScanner(line), name, part, header.encoding)) continue;
    // A number out of range ends the search; later kinds are not tried.
    if (*part == 0 || *part > kMaxPart) return {};
    header.part = int(*part) - 1;
    header.name = TrimBlanks(name);
    return header;
  }
  return {};
}

bool SameFileName(PieceHeader::Kind kind, std::string_view known, std::string_view found) {
  switch (kind) {
    case PieceHeader::kArchiveName:
      // Either name may be a shortened form of the other: "cat" agrees with "cat.jpg".
      return known.starts_with(found) || found.starts_with(known);
    case PieceHeader::kSectionFile:
    case PieceHeader::kSectionOfEncoder:
    case PieceHeader::kSectionNumber:
      return FirstWord(known) == FirstWord(found);  // the line has no more of it
    default:
      return known == found;
  }
}

std::optional<CheckLine> ParseCheckLine(std::string_view text) {
  DecodeScanner line(text);
  if (line.MatchKeywords({"[", "Original", "File", "Size", ":"})) {
    const auto size = line.ReadNumber();
    if (!size) return {};
    return CheckLine{.whole_file = true, .sum = {}, .size = *size};
  }
  if (!line.MatchKeywords({"sum", "-r/size"})) return {};
  const auto sum = line.ReadNumber();
  if (!sum || !line.MatchKeyword("/")) return {};
  const auto size = line.ReadNumber();
  if (!size) return {};
  // The ending tells what was summed: "sum -r/size 16/4 section" gives sum 16 and size 4 for one
  // section.
  const bool whole_file = line.MatchKeyword("entire input file");
  if (!whole_file && !line.MatchKeyword("section")) return {};
  return CheckLine{whole_file, *sum, *size};
}

std::optional<std::string_view> ParseBeginLine(std::string_view text) {
  DecodeScanner line(text);
  if (!line.MatchKeyword("begin")) return {};
  const std::string_view mode = line.ReadWord();
  // One to four octal digits tell a begin line from prose such as "begin the day". If no name
  // follows them, the result is an empty view, not nullopt.
  if (mode.empty() || mode.size() > 4 || mode.find_first_not_of("01234567") != mode.npos) return {};
  return TrimBlanks(line.rest());
}

bool IsEndLine(std::string_view line) {
  return (line.size() == 3 || line.size() == 4) && StartsWithNoCase(line, "end");
}

bool IsTableLine(std::string_view line) {
  return (line.size() == 5 || line.size() == 6) && StartsWithNoCase(line, "table");
}

}  // namespace message
