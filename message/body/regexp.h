// Regular expressions, for rules and searches.
//
//   ^ $        start and end of the text
//   .          any character
//   [a-z_]     one of these; [^...] any other
//   \d \s \w   a digit; a space or tab; a letter, digit or "_"; \D \S \W any other
//   \f \n \r \t, and "\" before any other character takes that one as it is
//   (a|b)      a group, at most nine
//   * + ?      after a character, set or group: any number, at least one, at most one
//
// The time for a match grows with the text's length only, whatever the pattern.
#pragma once

#include <bitset>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "message/namespace.h"

namespace message {

class RegExp {
 public:
  RegExp() = default;  // matches nothing
  // With `fold_case` the pattern is converted to lower case, and the caller must pass lower-case texts.
  explicit RegExp(std::string_view pattern, bool fold_case = false) { Compile(pattern, fold_case); }

  bool Compile(std::string_view pattern, bool fold_case = false);
  unsigned error() const { return error_; }  // the id of the error message, or 0

  // Searches the whole text. Several threads may call this at once.
  bool Match(std::string_view text) const;

 private:
  friend class RegExpCompiler;
  using Set = std::bitset<256>;

  struct Step {
    enum Kind { kCharacter, kSet, kBegin, kEnd, kJump, kFork, kDone };
    Kind kind;
    char character = 0;
    std::uint32_t set = 0;
    int jump = 0;  // from this step; a fork also goes on with the next one
  };

  // The steps at which a match can continue from some place, one bit for each character or set.
  struct Ways {
    std::uint64_t next = 0;
    bool done = false, done_at_end = false;
  };

  void FindWays();
  Ways WaysFrom(std::size_t step, bool at_begin) const;
  bool RunWays(std::string_view text) const;
  bool Run(std::string_view text) const;  // for patterns that are too long for RunWays

  std::vector<Step> steps_;
  std::vector<Set> sets_;
  std::vector<std::uint32_t> places_;  // the steps that take a character, when they are few enough
  std::vector<Ways> ways_;  // one for each place, then one for the text's start and one for any other position
  std::string required_;    // a substring that every matching text contains
  bool only_text_ = false;  // The pattern is just `required_`.
  unsigned error_ = 0;
};

}  // namespace message
