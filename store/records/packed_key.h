// Builds index keys that don't begin with a record number.
#pragma once

#include <string>

#include "core/base/little_endian.h"
#include "store/namespace.h"

namespace store {

// Concatenates the fields. The last field is the most significant for the order of keys.
template <RecordValue... Fields>
std::string PackKey(Fields... fields) {
  std::string key((0 + ... + sizeof(Fields)), '\0');
  std::size_t at = 0;
  (..., (StoreLittle(&key[at], fields), at += sizeof(Fields)));
  return key;
}

}  // namespace store
