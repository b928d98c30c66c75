#include "core/text/address.h"

#include "core/base/text.h"

namespace core {

AddressParts SplitAddress(std::string_view address) {
  std::size_t at = address.rfind('@');
  if (at == address.npos) return {};
  return {address.substr(0, at), address.substr(at + 1)};
}

std::string JoinAddress(std::string_view local_part, std::string_view domain) {
  std::string address(local_part);
  address += '@';
  address += domain;
  return address;
}

bool SameAddress(std::string_view a, std::string_view b) {
  AddressParts first = SplitAddress(a);
  AddressParts second = SplitAddress(b);
  return first.local_part == second.local_part && EqualsNoCase(first.domain, second.domain);
}

}  // namespace core
