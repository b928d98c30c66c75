/*
 * Takes plain addresses apart, puts them together and compares them, and reduces a name to what a
 * reader sees of it.
 */
#include "core/text/address.h"

#include <algorithm>

#include "core/base/text.h"

namespace core {

AddressParts SplitAddress(std::string_view address) {
  std::size_t at = address.rfind('@');
  // Without an "@" the text isn't taken for a local part either.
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

std::string VisibleName(std::string_view name) {
  constexpr std::string_view kBlanks = "\xA0\xAD", kUnseen = "\x81\x8D\x8F\x90\x9D";
  std::string visible(name);
  // Unseen characters go first, so that the blanks on both sides of one meet and are collapsed:
  // "Ann \x81 Lee" becomes "Ann Lee".
  std::erase_if(visible, [&](char c) { return kUnseen.find(c) != kUnseen.npos; });
  std::ranges::replace_if(
      visible, [&](char c) { return static_cast<unsigned char>(c) < ' ' || kBlanks.find(c) != kBlanks.npos; }, ' ');
  CollapseBlanks(visible, Blanks::kSingle);
  return visible;
}

}  // namespace core
