// Patterns as users type them: "*" for any text, "?" for any character.
#pragma once

#include <string>
#include <string_view>

#include "message/body/regexp.h"

namespace message {

struct Anchors {
  bool start = true, end = true;
};

// A "*" at either end takes that anchor away.
std::string WildcardToRegExp(std::string_view pattern, Anchors anchors = {});
std::string EscapeRegExp(std::string_view text);
inline std::string ExactRegExp(std::string_view text) { return "^" + EscapeRegExp(text) + "$"; }

// An entry in a list of addresses. It matches whatever begins with its address, and everything when that can't be
// compiled.
class AddressPattern {
 public:
  AddressPattern(std::string_view address, std::string_view name);

  const std::string& address() const { return address_; }
  const std::string& name() const { return name_; }
  bool Matches(std::string_view text) const { return expression_.error() != 0 || expression_.Match(text); }
  std::string_view FixedPrefix() const { return std::string_view(address_).substr(0, address_.find_first_of("*?")); }

 private:
  std::string address_, name_;
  RegExp expression_;
};

}  // namespace message
