// How names, subjects and addresses are compared and hashed. The hashes are stored in the indexes, so the letters'
// case is folded by one table that never changes, whatever the locale.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "store/namespace.h"

namespace store {

constexpr std::size_t kLongestText = 255;  // of names and texts in records: one byte keeps their length

std::string FoldCase(std::string_view text);
std::uint32_t NameHash(std::string_view name);  // of the folded name
bool SameName(std::string_view a, std::string_view b);

// The domain of an address folded, the local part as it is; a text without "@" is folded whole.
std::string NormaliseAddress(std::string_view address);

std::uint32_t AddressHash(std::string_view address);
bool SameAddressText(std::string_view a, std::string_view b);

// A Message-ID as records keep it: without its angle brackets, and never too long. It is hashed and compared like an
// address.
std::string_view BareMessageId(std::string_view message_id);

}  // namespace store
