// What the subjects of a posting in several parts have in common.
#pragma once

#include "message/header/part_counter.h"
#include "store/records/name_hash.h"

namespace store {

// 0 for a subject that doesn't count its parts.
inline std::uint32_t PartSubjectHash(std::string_view subject) {
  std::optional<PartCounter> counter = ParsePartCounter(subject);
  return counter ? NameHash(counter->key) : 0;
}

}  // namespace store
