// What a rule is tried on: the fields of one message, each named by a letter, its header lines and its body.
//
// A table of rules says which letters it has. In those for mail:
//
//   u  the recipient's local part    a  the sender's address    h  the header lines
//   t  the recipient's address       n  the sender's name       b  the body
//   f  the envelope's sender         s  the subject
#pragma once

#include <deque>
#include <functional>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "message/body/chunk_reader.h"
#include "store/namespace.h"

namespace store {

// A message's header, each field on one line, however its sender has folded it. Several RuleFields may share it, one
// for each recipient of the message, since what a pattern finds in its header and body is the same for all.
class RuleHeader {
 public:
  explicit RuleHeader(const std::vector<std::string>& lines) : lines_(lines) {}

  const std::vector<std::string>& Fields(bool fold);  // with `fold` in lower case
  bool was_read() const { return fields_.has_value(); }
  // Searches only the first time. Each pattern has a number of its own.
  bool Remember(std::uint64_t pattern, const std::function<bool()>& search);

 private:
  const std::vector<std::string>& lines_;
  std::optional<std::vector<std::string>> fields_, folded_fields_;
  std::map<std::uint64_t, bool> results_;
};

class RuleFields {
 public:
  explicit RuleFields(RuleHeader* header = nullptr, ChunkReader* body = nullptr) : header_(header), body_(body) {}
  virtual ~RuleFields() = default;

  void Add(char letter, std::string_view value);

  // Returns "" for a missing field. With `fold` the value is in lower case.
  std::string_view Value(char letter, bool fold);
  RuleHeader* header() { return header_; }  // null for a message without one
  // Null when only the header has come.
  ChunkReader* body() {
    lacked_field_ = lacked_field_ || !body_;
    return body_;
  }
  // Whether a rule has asked for something that isn't known since the last call. What it answered means nothing then.
  bool TakeLackedField() { return std::exchange(lacked_field_, false); }

 protected:
  // Called for a letter that has no value yet, so that costly ones are added only when a rule asks for them.
  virtual void Supply(char /*letter*/) {}

 private:
  struct Field {
    char letter;
    std::string value, folded;
  };
  const Field* Find(char letter) const;

  RuleHeader* header_;
  ChunkReader* body_;
  bool lacked_field_ = false;
  std::deque<Field> fields_;
};

}  // namespace store
