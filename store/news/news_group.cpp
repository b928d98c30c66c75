/*
 * Turns groups into stored records and back, and prepares two things read beside them: the sort
 * key for names and the list of ratings. From and ToGroup mirror each other over a fixed head
 * followed by name and ratings, so a new field has to be added to both. ReadGroupRatings takes the
 * ratings bytes apart and tolerates a cut-off end.
 */
#include "store/news/news_group.h"

#include "store/records/name_hash.h"

namespace store {

NewsGroup NewsGroupRecord::ToGroup() const {
  return {.number = number(),
          .flags = flags(),
          .keep_period = keep_period(),
          .since = since(),
          .servers = servers(),
          .last_article = last_article(),
          .fetch_limit = fetch_limit(),
          .name = std::string(name()),
          .ratings = std::string(ratings())};
}

std::string NewsGroupRecord::From(const NewsGroup& group) {
  // Each length has one byte in the record, so the ratings are cut to 255.
  std::string name = group.name.substr(0, kLongestText), ratings = group.ratings.substr(0, 255);
  std::string bytes = std::string(kFixedLength, '\0') + name + ratings;
  // The record writes into `bytes`, which must not change its size from here on.
  NewsGroupRecord record(bytes);
  record.number() = group.number;
  record.flags() = group.flags;
  record.keep_period() = group.keep_period;
  record.since() = group.since;
  record.servers() = group.servers;
  record.last_article() = group.last_article;
  record.name_length() = static_cast<std::uint8_t>(name.size());
  record.ratings_length() = static_cast<std::uint8_t>(ratings.size());
  record.fetch_limit() = group.fetch_limit;
  return bytes;
}

// Keys are compared from their last byte, so the name stands there backwards.
std::string GroupNameKey::OrderOf(std::string_view name) {
  constexpr std::size_t kLetters = 10;
  std::string order = FoldCase(name.substr(0, kLetters));
  // Zero padding puts "comp" before "comp.a".
  order.resize(kLetters, '\0');
  return {order.rbegin(), order.rend()};
}

RatingList ReadGroupRatings(std::string_view ratings) {
  constexpr std::size_t kHead = 4;
  RatingList list;
  if (ratings.size() < 2) return list;
  int count = static_cast<std::uint8_t>(ratings[1]);
  // Stops at the count or where the bytes run out, whichever comes first.
  for (ratings.remove_prefix(2); count > 0 && ratings.size() >= kHead; --count) {
    const std::size_t length = static_cast<std::uint8_t>(ratings[3]);
    // The head's 4 bytes are known to be there, so the subtraction can't wrap.
    if (length > ratings.size() - kHead) break;
    Rating rating{.service = LoadLittle<std::uint16_t>(ratings.data())};
    for (char digit : ratings.substr(kHead, length))
      rating.values += static_cast<char>(digit >= '0' && digit <= '9' ? digit - '0' : Rating::kNone);
    list.Add(std::move(rating));
    ratings.remove_prefix(kHead + length);
  }
  return list;
}

}  // namespace store
