// The services that rate newsgroups by their contents (PICS-1.1): what they rate, and by which labels.
//
// An administrator loads the description that a service publishes. The news base keeps it as a record, without the
// blanks, so that every program has the same services. In place of one that he deletes, a record says so:
//
//   ((PICS-version 1.1)(rating-system "http://...")(rating-service "http://...")(name "Example")
//    (category(transmit-as "l")(name "Language")(label(name "Mild")(value 1))...)...)
//   -(rating-service "http://...")
#pragma once

#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "store/records/rating_list.h"

namespace store {

struct RatingLabel {
  std::string name, description;
  double value = 0;
};

struct RatingCategory {
  std::string transmit_name, name, description;
  std::vector<RatingLabel> labels;  // by value, at most 10
  std::optional<double> suggested_value, limit_value;
};

struct RatingService {
  std::uint32_t id = 0;  // of its record
  bool deleted = false;  // only the URL is left
  std::string url, system, name, description;
  std::vector<RatingCategory> categories;  // by transmit name
};

struct ParsedRatingService {
  RatingService service;
  std::string text;          // as it is kept
  unsigned error = 0;        // the id of the error message
  unsigned unsupported = 0;  // the id of the text that names an unsupported feature
};
ParsedRatingService ParseRatingService(std::string_view text);

// Where the services' texts are kept: the news base.
class RatingRecords {
 public:
  virtual ~RatingRecords() = default;
  // Returns the new record's id. The old one, if any, goes in the same transaction.
  [[nodiscard]] virtual std::optional<std::uint32_t> ReplaceRating(std::uint32_t old_id, std::string_view text) = 0;
};

// This class is thread-safe.
class RatingServices {
 public:
  using List = std::vector<RatingService>;

  struct Record {
    std::uint32_t id;
    std::string text;
  };
  void Load(const std::vector<Record>& records);
  void Clear() { Load({}); }
  std::shared_ptr<const List> services() const;  // with the deleted ones

  // A faulty file is shown to the user. A service with the same URL is replaced.
  [[nodiscard]] bool LoadFile(std::string_view path, RatingRecords& records);
  [[nodiscard]] bool Delete(std::uint32_t id, RatingRecords& records);

  std::optional<RatingService> Find(std::uint32_t id) const;  // not a deleted one

  // Drops ratings by services that are gone, and gives ratings without limits the limits that their service suggests.
  void Prune(RatingList& list) const;
  // A character for each category: the label's value, "_" where nothing is rated, "?" for anything else.
  std::string Describe(const RatingList& list, std::uint32_t id) const;

 private:
  void Install(RatingService service, std::uint32_t replaced);

  mutable std::mutex mutex_;
  std::shared_ptr<const List> services_ = std::make_shared<List>();
};

}  // namespace store
