// Lists of numbers as records hold them.
#pragma once

#include <algorithm>
#include <string>
#include <string_view>
#include <vector>

#include "core/base/little_endian.h"
#include "store/namespace.h"

namespace store {

template <RecordValue T>
std::vector<T> ReadIds(std::string_view bytes) {
  // The division drops an incomplete last number: 10 bytes give two 32-bit ids.
  std::vector<T> ids(bytes.size() / sizeof(T));
  for (std::size_t i = 0; i < ids.size(); ++i) ids[i] = LoadLittle<T>(bytes.data() + i * sizeof(T));
  return ids;
}

template <RecordValue T>
void AppendIds(std::string& bytes, const std::vector<T>& ids) {
  // The old size is kept because resize moves the end; the new ids start there, behind whatever
  // the string already held.
  std::size_t at = bytes.size();
  bytes.resize(at + ids.size() * sizeof(T));
  for (std::size_t i = 0; i < ids.size(); ++i) StoreLittle(&bytes[at + i * sizeof(T)], ids[i]);
}

template <typename T>
bool ContainsId(const std::vector<T>& ids, T id) {
  return std::ranges::find(ids, id) != ids.end();
}

// Appends those ids of `more` that aren't in `ids` yet.
template <typename T>
void AddIds(std::vector<T>& ids, const std::vector<T>& more) {
  // Each id is checked against the growing list, so one that occurs twice in `more` is added once.
  for (const T& id : more)
    if (!ContainsId(ids, id)) ids.push_back(id);
}

}  // namespace store
