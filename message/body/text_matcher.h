// A search pattern for lists. It may contain "*" and "?", matches the start of a text, and ignores case.
#pragma once

#include <string>
#include <string_view>

#include "message/body/wildcards.h"
#include "platform/base/letters.h"

namespace message {

class TextMatcher {
 public:
  explicit TextMatcher(std::string_view pattern)
      : pattern_(pattern), expression_(WildcardToRegExp(pattern, {.end = false}), true) {}

  const std::string& pattern() const { return pattern_; }
  std::string Prefix() const { return pattern_.substr(0, pattern_.find_first_of("*?")); }
  bool Matches(std::string text) const {
    std::ranges::transform(text, text.begin(), ToLower);
    return expression_.error() || expression_.Match(text);
  }

 private:
  std::string pattern_;
  RegExp expression_;
};

}  // namespace message
