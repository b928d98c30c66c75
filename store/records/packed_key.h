// Index keys that begin with no record number.
#pragma once

#include <string>

#include "core/base/little_endian.h"
#include "store/names.h"

namespace store {

// The fields one behind the other; the last one orders the keys first.
template <RecordValue... Fields>
std::string PackKey(Fields... fields) {
  std::string key((0 + ... + sizeof(Fields)), '\0');
  std::size_t at = 0;
  (..., (StoreLittle(&key[at], fields), at += sizeof(Fields)));
  return key;
}

}  // namespace store
