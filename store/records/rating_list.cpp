/*
 * Looks up ratings by service and decides whether a rated group stays within a user's limits,
 * category by category.
 */
#include "store/records/rating_list.h"

#include <algorithm>
#include <utility>

namespace store {

namespace {

// A category beyond the end has no value.
std::uint8_t At(const std::string& bytes, std::size_t category) {
  // The cast keeps bytes from 128 on positive where char is signed; otherwise 255 wouldn't equal
  // kNone.
  return category < bytes.size() ? static_cast<std::uint8_t>(bytes[category]) : Rating::kNone;
}

}  // namespace

const Rating* RatingList::Find(std::uint32_t service) const {
  auto found = std::ranges::find(ratings_, service, &Rating::service);
  return found == ratings_.end() ? nullptr : &*found;
}

// as_const picks the other overload; without it this one would call itself forever.
Rating* RatingList::Find(std::uint32_t service) { return const_cast<Rating*>(std::as_const(*this).Find(service)); }

bool RatingList::Passes(const RatingList& limits) const {
  for (const Rating& rating : ratings_) {
    const Rating* limit = limits.Find(rating.service);
    for (std::size_t i = 0; i < rating.values.size(); ++i) {
      std::uint8_t value = At(rating.values, i);
      // A label of 3 fails against a limit of 2. A category without a limit reads as 255, which no
      // value exceeds.
      if (value != Rating::kNone && limit && At(limit->values, i) < value) return false;
    }
  }
  return std::ranges::all_of(limits.ratings_,
                             [&](const Rating& limit) { return limit.has_limits || Find(limit.service); });
}

}  // namespace store
