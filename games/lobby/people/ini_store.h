// Sections of keys and values, as "Squelch.ini" has them. Names are matched exactly.
//
//   [RED]
//     BLUE=Busy, sorry
//     GREEN=
#pragma once

#include <map>
#include <optional>
#include <string>
#include <string_view>

namespace games {

class CIniStore {
 public:
  using Section = std::map<std::string, std::string>;

  void Parse(std::string_view text);
  std::string Format() const;

  Section GetKeys(const std::string& section) const;
  std::optional<std::string> GetValue(const std::string& section, const std::string& key) const;
  void SetValue(const std::string& section, const std::string& key, std::string value);
  void RemoveKey(const std::string& section, const std::string& key);
  void RemoveSection(const std::string& section) { sections_.erase(section); }

 private:
  std::map<std::string, Section> sections_;
};

}  // namespace games
