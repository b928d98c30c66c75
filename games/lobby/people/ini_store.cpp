/*
 * Reads sections of key=value lines into nested sorted maps and writes them out again, in order of
 * name and not of the original text.
 */
#include "games/lobby/people/ini_store.h"

#include "core/base/text.h"
#include "games/client/base/string_array.h"

namespace games {

// Keys are trimmed, but a value is everything after the first "=", blanks included. A line that is
// neither header nor pair, even an empty one, ends the section, and pairs are ignored until the
// next header. A repeated header empties the earlier section.
void CIniStore::Parse(std::string_view text) {
  Section* section = nullptr;
  for (std::string& line : SplitFields(text, '\n')) {
    std::erase(line, '\r');
    if (const std::size_t end = line.find(']'); line.starts_with('[') && end != line.npos)
      section = &(sections_[line.substr(1, end - 1)] = {});
    else if (const std::size_t equals = line.find('='); section && equals != line.npos)
      (*section)[std::string(core::Trim(line.substr(0, equals)))] = line.substr(equals + 1);
    else
      section = nullptr;
  }
}

std::string CIniStore::Format() const {
  std::string text;
  for (const auto& [name, section] : sections_) {
    // Sections without keys, such as `RemoveKey` can leave behind, are not written.
    if (section.empty()) continue;
    text += "[" + name + "]\n";
    for (const auto& [key, value] : section) text += "  " + key + "=" + value + "\n";
    text += "\n";
  }
  return text;
}

CIniStore::Section CIniStore::GetKeys(const std::string& section) const {
  const auto found = sections_.find(section);
  return found == sections_.end() ? Section() : found->second;
}

// A key with nothing after "=" gives an empty string, which differs from no value at all.
std::optional<std::string> CIniStore::GetValue(const std::string& section, const std::string& key) const {
  const Section keys = GetKeys(section);
  const auto found = keys.find(key);
  return found == keys.end() ? std::nullopt : std::optional(found->second);
}

void CIniStore::SetValue(const std::string& section, const std::string& key, std::string value) {
  sections_[section][key] = std::move(value);
}

void CIniStore::RemoveKey(const std::string& section, const std::string& key) { sections_[section].erase(key); }

}  // namespace games
