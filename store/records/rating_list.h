// How a newsgroup is rated by the services that rate contents, or what a user may see.
//
// For each category of a service there is one byte: the index of a label, higher ones being stronger; 255 is none.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "store/names.h"

namespace store {

struct Rating {
  static constexpr std::uint8_t kNone = 255;

  std::uint32_t service = 0;
  std::uint32_t owner_value = 0;  // the list's owner keeps something of his own here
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

  // Equal in values and owner values, whatever the limits.
  bool SameAs(const RatingList& other) const;
  // Whether something rated like this may be seen by who has those limits. What isn't rated at all is refused by
  // every service whose limits are not set.
  bool Passes(const RatingList& limits) const;
  struct Block {
    std::uint32_t service;
    std::size_t category;
    std::uint8_t value;
  };
  std::optional<Block> FirstBlocked() const;  // by the list's own limits

 private:
  std::vector<Rating> ratings_;
};

}  // namespace store
