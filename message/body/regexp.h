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
// The time for a match grows with the text's length only, whatever the pattern: no text is tried twice. A match follows
// all paths through the pattern at once, and after each character knows at which of the pattern's steps they have
// arrived. A pattern with up to 64 characters and sets keeps these steps as the bits of a number (MatchShort), a longer
// one as a list (MatchLong).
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

  // What can follow a step, in a short pattern.
  struct Ways {
    std::uint64_t next = 0;                  // the steps that may take the next character: bit i is that of places_[i]
    bool done = false, done_at_end = false;  // The pattern may be complete, or it is if the text ends here.
  };

  void FindWays();
  Ways WaysFrom(std::size_t step, bool at_begin) const;
  bool MatchShort(std::string_view text) const;
  bool MatchLong(std::string_view text) const;

  std::vector<Step> steps_;
  std::vector<Set> sets_;
  std::vector<std::uint32_t> places_;  // the numbers of the steps that take a character
  // Of a short pattern: one for each of places_, then one for the text's start and one for any other position.
  std::vector<Ways> ways_;
  std::string required_;    // a substring that every matching text contains
  bool only_text_ = false;  // The pattern is just `required_`.
  unsigned error_ = 0;
};

}  // namespace message
