// How a newsgroup is rated by the services that rate contents, or what a user may see.
//
// For each category of a service there is one byte: the index of a label, higher ones being stronger; 255 is none.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "store/namespace.h"

namespace store {

struct Rating {
  static constexpr std::uint8_t kNone = 255;

  std::uint32_t service = 0;
  std::uint32_t owner_value = 0;  // free for the list's owner to use
  std::string values;
  std::string limits;
  bool has_limits = false;  // somebody has set them

  bool operator==(const Rating&) const = default;
};

class RatingList {
 public:
  const std::vector<Rating>& ratings() const { return ratings_; }
  std::vector<Rating>& ratings() { return ratings_; }

  const Rating* Find(std::uint32_t service) const;
  Rating* Find(std::uint32_t service);
  void Add(Rating rating) { ratings_.push_back(std::move(rating)); }

  // Whether content with these ratings may be seen by a user with those limits. Content without any rating is refused
  // by every service whose limits are not set.
  bool Passes(const RatingList& limits) const;

 private:
  std::vector<Rating> ratings_;
};

}  // namespace store
