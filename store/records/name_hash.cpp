/*
 * Folds names and addresses, hashes the folded form and compares by it. Both sides must fold
 * alike: texts that compare as equal need equal hashes, or a lookup by hash would miss them.
 */
#include "store/records/name_hash.h"

#include <algorithm>

#include "core/records/indexed_file.h"
#include "platform/base/letters.h"

namespace store {

std::string FoldCase(std::string_view text) {
  std::string folded(text);
  for (char& c : folded) c = ::ToLower(c);
  return folded;
}

std::uint32_t NameHash(std::string_view name) { return RotXorHash(FoldCase(name)); }

bool SameName(std::string_view a, std::string_view b) {
  return std::ranges::equal(
      a, b, {}, [](char c) { return ::ToLower(c); }, [](char c) { return ::ToLower(c); });
}

std::string NormaliseAddress(std::string_view address) {
  // The last "@" decides, since a quoted local part may contain others.
  std::size_t at = address.rfind('@');
  std::size_t domain = at == std::string_view::npos ? 0 : at + 1;
  return std::string(address.substr(0, domain)) + FoldCase(address.substr(domain));
}

std::uint32_t AddressHash(std::string_view address) { return RotXorHash(NormaliseAddress(address)); }

bool SameAddressText(std::string_view a, std::string_view b) {
  // Folding keeps the length, so different sizes settle it without building two strings.
  return a.size() == b.size() && NormaliseAddress(a) == NormaliseAddress(b);
}

std::string_view BareMessageId(std::string_view id) {
  if (id.starts_with('<')) id.remove_prefix(1);
  if (id.ends_with('>')) id.remove_suffix(1);
  // Cut after the brackets are gone, so they don't use up any of the 255 characters.
  return id.substr(0, kLongestText);
}

}  // namespace store
