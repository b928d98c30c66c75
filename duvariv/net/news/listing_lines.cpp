/*
 * Turns single lines of a server's listings into the values the store keeps. The parsers cut one
 * piece after another off the front of a string_view, so the order of the calls is the order of
 * the columns. A column that is absent reads as empty, and a line that can't be used gives an
 * empty result rather than an error.
 */
#include "duvariv/net/news/listing_lines.h"

#include <algorithm>

#include "core/base/text.h"
#include "duvariv/net/session/dialogue.h"
#include "store/news/news_group.h"
#include "store/records/name_hash.h"

namespace duvariv {

using core::ParseWholeNumber;
using store::NewsGroup;

namespace {

// Without a tab, find() gives npos and the field is the whole rest; the min() then keeps the step
// over the tab from passing the end.
std::string_view TakeField(std::string_view& line) {
  const std::string_view field = line.substr(0, line.find('\t'));
  line.remove_prefix(std::min(line.size(), field.size() + 1));
  return field;
}

// "Xref: host alt.a:7 alt.b:9" gives "alt.a,alt.b".
std::string GroupsOfXref(std::string_view value) {
  std::string groups;
  TakeWord(value);
  while (!value.empty()) {
    const std::string_view place = TakeWord(value);
    if (const std::size_t colon = place.rfind(':'); colon != place.npos && colon > 0)
      groups += (groups.empty() ? "" : ",") + std::string(place.substr(0, colon));
  }
  return groups;
}

//   0  u8  used length    1  u8  number of entries    then each: u16 service, u8 0, u8 n, n bytes
std::string ReadRatings(std::string_view words, const std::vector<std::uint32_t>& services) {
  constexpr std::size_t kHead = 2, kEntryHead = 4, kLongest = 252;
  std::string block(kHead, '\0');
  while (!words.empty()) {
    const std::string_view word = TakeWord(words);
    const std::size_t equals = word.find('=');
    if (!word.starts_with('r') || equals == word.npos) continue;
    const std::uint32_t place = ParseWholeNumber(word.substr(1, equals - 1)).value_or(0);
    const std::string_view value = word.substr(equals + 1);
    // Place 0 also stands for a number that didn't parse. A value that is empty or nothing but "u"
    // gets no entry.
    if (place == 0 || place > services.size() || value.find_first_not_of('u') == value.npos) continue;
    // An entry that would go past the limit is left out, but a shorter one behind it may still
    // fit. The limit also keeps both lengths within a byte.
    if (block.size() + kEntryHead + value.size() > kLongest) continue;
    const std::uint32_t service = services[place - 1];
    block += {static_cast<char>(service), static_cast<char>(service >> 8), '\0', static_cast<char>(value.size())};
    block += value;
    ++block[1];
  }
  // With the services 11 and 12, "r1=uu r2=3u" gives the bytes 8, 1, 12, 0, 0, 2, '3', 'u'.
  block[0] = static_cast<char>(block.size());
  return block.size() > kHead ? block : "";
}

}  // namespace

std::string_view AngleAddress(std::string_view text) {
  const std::size_t begin = text.find('<'), end = text.find('>', begin);
  if (end == text.npos) return {};
  const std::string_view id = text.substr(begin, end + 1 - begin);
  const bool is_one_word = std::ranges::none_of(id, [](unsigned char c) { return c <= ' '; });
  return is_one_word && id.size() > 2 && id.size() <= store::kLongestText ? id : std::string_view();
}

Overview OverviewToHeaders(std::string_view line, std::string_view current_group) {
  Overview overview{.number = core::ParseNumber(TakeField(line))};
  auto add = [&](std::string_view name, std::string_view value) {
    overview.header.push_back(std::string(name) + ": " + std::string(value));
  };
  for (std::string_view name : {"Subject", "From", "Date"}) add(name, TakeField(line));
  overview.message_id = AngleAddress(TakeField(line));
  add("Message-ID", overview.message_id);
  if (const std::string_view references = TakeField(line); !references.empty()) add("References", references);
  TakeField(line);  // the number of bytes
  if (const std::string_view lines = TakeField(line); !lines.empty()) add("Lines", lines);

  constexpr std::string_view kXref = "Xref:";
  std::string groups;
  bool names_groups = false;
  while (!line.empty()) {
    const std::string_view field = TakeField(line);
    if (field.empty()) continue;
    overview.header.emplace_back(field);
    if (core::StartsWithNoCase(field, kXref)) groups = GroupsOfXref(field.substr(kXref.size()));
    names_groups = names_groups || core::StartsWithNoCase(field, "Newsgroups:");
  }
  // A Newsgroups field in the line wins over Xref, and Xref over the group being read.
  if (!names_groups) add("Newsgroups", groups.empty() ? current_group : groups);
  return overview;
}

ListedGroup ParseGroupLine(std::string_view line, const std::vector<std::uint32_t>& rating_services) {
  ListedGroup group{.name = std::string(TakeWord(line))};
  // A name with "!" would be taken for one of our mailing lists.
  if (group.name.size() > store::kLongestText || store::IsMailingListName(group.name)) return {};
  // For "a.b 9 1 y r1=uu" this leaves "y r1=uu"; ReadRatings() passes over the flag.
  line.remove_prefix(std::min(line.size(), line.find_first_not_of("0123456789 \t")));
  const char flag = line.empty() ? '\0' : core::ToLower(line.front());
  // A letter settles both flags, so "y" clears them: mask set, flags 0. Without a letter the mask
  // stays 0 and the line says nothing about them.
  if (flag >= 'a' && flag <= 'z') group.mask = NewsGroup::kModerated | NewsGroup::kNoPosting;
  if (flag == 'm') group.flags = NewsGroup::kModerated;
  if (flag == 'n') group.flags = NewsGroup::kNoPosting;
  group.ratings = ReadRatings(line, rating_services);
  return group;
}

}  // namespace duvariv
