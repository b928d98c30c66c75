// A newsgroup, or a mailing list whose messages are kept like a newsgroup's; its name then begins with "!".
//
//    0  u32  number
//    4  u16  flags (NewsGroup::Flags)
//    6  u32  keep period in seconds
//   10  u32  articles before this time aren't wanted; beside a last article, its number on the server
//   14  u8   servers that carry the group, one bit each
//   15  u32  message record of the last article that the server had, 0 for none
//   20  u8   n
//   21  u8   m
//   22  i16  number of articles to fetch, with kLimited
//   24  n    name, in the spelling with the most small letters
//  24+n m    ratings
#pragma once

#include <string>

#include "store/records/rating_list.h"
#include "store/records/stored_key.h"

namespace store {

constexpr unsigned kNewsServers = 8;

struct NewsGroup {
  enum Flags : std::uint16_t {
    kSubscribed = 0x0001,  // articles are filed
    kHeadersOnly = 0x0002,
    kModerated = 0x0004,
    kNoPosting = 0x0008,
    kListed = 0x0010,  // was subscribed, and still has articles here
    kLocal = 0x0040,
    kAutoKeep = 0x0100,  // its articles stay, whatever their age
    kMailingList = 0x0200,
    kLimited = 0x0400,
    kServerBits = 0x3800,
    kSuspended = 0x4000,

    kOnList = kSubscribed | kListed,
    kLocalKinds = kLocal | kMailingList,
  };

  std::uint32_t number = 0;
  std::uint16_t flags = 0;
  std::uint32_t keep_period = 0;
  TimeValue since;
  std::uint8_t servers = 0;
  std::uint32_t last_article = 0;
  std::int16_t fetch_limit = 0;
  std::string name;
  std::string ratings;

  bool IsLocal() const { return flags & kLocalKinds; }
  // The server's number for the last article. `since` holds it when there is a last article.
  std::uint32_t last_article_number() const { return last_article ? since.Seconds() : 0; }
};

class NewsGroupRecord : public RecordView {
 public:
  static constexpr std::size_t kFixedLength = 24;

  using RecordView::RecordView;
  auto number() const { return At<std::uint32_t>(0); }
  auto flags() const { return At<std::uint16_t>(4); }
  auto keep_period() const { return At<std::uint32_t>(6); }
  auto since() const { return At<TimeValue>(10); }
  auto servers() const { return At<std::uint8_t>(14); }
  auto last_article() const { return At<std::uint32_t>(15); }
  auto name_length() const { return At<std::uint8_t>(20); }
  auto ratings_length() const { return At<std::uint8_t>(21); }
  auto fetch_limit() const { return At<std::int16_t>(22); }
  std::string_view name() const { return Bytes(kFixedLength, name_length()); }
  std::string_view ratings() const { return Bytes(kFixedLength + name_length(), ratings_length()); }

  NewsGroup ToGroup() const;
  static std::string From(const NewsGroup& group);
};

// A key of the indexes that list groups by name: a record number, then the first ten letters of the name.
class GroupNameKey : public StoredKey<14> {
 public:
  using StoredKey::StoredKey;
  static std::string OrderOf(std::string_view name);  // what the key has behind the record
  std::uint32_t record() const { return Get<std::uint32_t>(0); }
};

// "comp.a (limited)"; the text alone when there is nothing to add.
inline std::string AppendInParentheses(std::string_view text, std::string_view extra) {
  return std::string(text) + (extra.empty() ? "" : " (" + std::string(extra) + ")");
}

RatingList ReadGroupRatings(std::string_view ratings);

inline bool IsMailingListName(std::string_view name) { return name.starts_with('!'); }
inline std::string MailingListGroupName(std::string_view name) {
  return (IsMailingListName(name) ? "" : "!") + std::string(name);
}
inline std::string_view MailingListName(std::string_view group) { return group.substr(IsMailingListName(group)); }

}  // namespace store
