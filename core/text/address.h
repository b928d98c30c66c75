// An address as plain text: local part, "@", domain. Quotes and brackets stay as they were written.
#pragma once

#include <string>
#include <string_view>

namespace core {

struct AddressParts {
  std::string_view local_part;
  std::string_view domain;
};

// At the last "@"; both are empty when there is none.
AddressParts SplitAddress(std::string_view address);
std::string JoinAddress(std::string_view local_part, std::string_view domain);
// Domains are compared without regard to case, local parts exactly.
bool SameAddress(std::string_view a, std::string_view b);
// What a name looks like on the screen, where some characters are blanks and others take no room. Two that look alike
// are the same name, and no row of blanks can push the address behind the name out of sight.
std::string VisibleName(std::string_view name);

}  // namespace core
