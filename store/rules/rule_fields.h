// What a rule is tried on: the fields of one message, each named by a letter, its header lines and its body.
//
// A table of rules says which letters it has. In those for mail:
//
//   u  the recipient's local part    a  the sender's address    h  the header lines
//   t  the recipient's address       n  the sender's name       b  the body
//   f  the envelope's sender         s  the subject
#pragma once

#include <deque>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "message/body/chunk_reader.h"
#include "store/names.h"

namespace store {

class RuleFields {
 public:
  explicit RuleFields(const std::vector<std::string>* header_lines = nullptr, ChunkReader* body = nullptr)
      : header_lines_(header_lines), body_(body) {}
  virtual ~RuleFields() = default;

  void Add(char letter, std::string_view value);

  // Returns "" for a missing field. With `fold` the value is in lower case.
  std::string_view Value(char letter, bool fold);
  // With `fold` the lines are in lower case and stop at the end of the header.
  const std::vector<std::string>& HeaderLines(bool fold);
  // Null when only the header has come.
  ChunkReader* body() {
    lacked_body_ = lacked_body_ || !body_;
    return body_;
  }
  // Whether a rule asked for a body that isn't there since the last call. It may match once the body has come.
  bool TakeLackedBody() { return std::exchange(lacked_body_, false); }

 protected:
  // Called for a letter that has no value yet, so that costly ones are added only when a rule asks for them.
  virtual void Supply(char /*letter*/) {}

 private:
  struct Field {
    char letter;
    std::string value, folded;
  };
  const Field* Find(char letter) const;

  const std::vector<std::string>* header_lines_;
  ChunkReader* body_;
  bool lacked_body_ = false;
  std::deque<Field> fields_;
  std::optional<std::vector<std::string>> folded_lines_;
};

}  // namespace store
