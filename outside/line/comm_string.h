// The comm string, in which the games client and a game leave notes for each other: entries of a key letter, a text
// and the byte 01.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace outside::comm_string {

constexpr char kSeat = 'I', kPlayValue = 'C', kResult = 'R';
constexpr char kSeparator = '\x01';

// The whole entry with that key, or an empty view at the end.
inline std::string_view Locate(std::string_view entries, char key) {
  for (std::size_t end; (end = entries.find(kSeparator)) != entries.npos; entries.remove_prefix(end + 1))
    if (entries.front() == key) return entries.substr(0, end + 1);
  return entries.substr(entries.size());
}

inline std::optional<std::string> Find(std::string_view entries, char key) {
  const std::string_view entry = Locate(entries, key);
  if (entry.empty()) return std::nullopt;
  return std::string(entry.substr(1, entry.size() - 2));
}

// The entries with this one last, in place of an older one of its key.
inline std::string With(std::string entries, char key, std::string_view text) {
  const std::string_view old = Locate(entries, key);
  entries.erase(std::size_t(old.data() - entries.data()), old.size());
  return entries + key + std::string(text.substr(0, text.find(kSeparator))) + kSeparator;
}

}  // namespace outside::comm_string
