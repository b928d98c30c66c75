// Settings: sections with a name and, where there are several of a kind, a sub key, each with lines "key=value".
//
//   [USER 7]
//   Name=Fred Smith
//   Group=news.answers        a key may have several values, one line each
//   Group=alt.test
//
// Names, sub keys and keys are found in any case. Booleans are YES and NO, numbers decimal. Blanks around a key or
// value don't count, and characters that would end a line become blanks. Setting "" deletes the key.
//
//   store.SetBool("URLS", "", "UseAlways", true);
//   for (const std::string& number : store.SubKeys("USER")) Greet(store.GetString("USER", number, "Name"));
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace core {

class ProfileStore {
 public:
  bool FindSection(std::string_view section, std::string_view sub) const;
  // Returns the non-empty sub keys of all sections with that name, in the order of the file.
  std::vector<std::string> SubKeys(std::string_view section) const;
  struct SectionName {
    std::string name, sub;
  };
  std::vector<SectionName> SectionNames() const;  // of all sections, in the order of the file
  void RemoveSection(std::string_view section, std::string_view sub);
  void RenameSection(std::string_view section, std::string_view old_sub, std::string_view new_sub);  // or adds it
  void MoveSectionToEnd(std::string_view section, std::string_view sub);
  void ClearSection(std::string_view section, std::string_view sub = {});  // without a sub key, all of that name
  void Clear();

  std::string GetString(std::string_view section, std::string_view sub, std::string_view key) const;
  bool GetBool(std::string_view section, std::string_view sub, std::string_view key, bool default_value) const;
  // A leading 0x marks a hexadecimal number, a leading 0 an octal one.
  std::uint32_t GetNumber(std::string_view section, std::string_view sub, std::string_view key,
                          std::uint32_t default_value) const;
  std::vector<std::string> GetValues(std::string_view section, std::string_view sub, std::string_view key) const;
  std::vector<std::string> GetLines(std::string_view section, std::string_view sub) const;  // "key=value"

  // A rewritten key moves to the end of its section.
  void SetString(std::string_view section, std::string_view sub, std::string_view key, std::string_view value);
  void SetBool(std::string_view section, std::string_view sub, std::string_view key, bool value);
  void SetNumber(std::string_view section, std::string_view sub, std::string_view key, std::uint32_t value);
  // These store a value only if it differs from its default.
  void SetStringOrDefault(std::string_view section, std::string_view sub, std::string_view key, std::string_view value,
                          std::string_view default_value);
  void SetBoolOrDefault(std::string_view section, std::string_view sub, std::string_view key, bool value,
                        bool default_value);
  void SetNumberOrDefault(std::string_view section, std::string_view sub, std::string_view key, std::uint32_t value,
                          std::uint32_t default_value);
  void DeleteKey(std::string_view section, std::string_view sub, std::string_view key);
  // Adds one more value for the key, behind the others.
  void AddValue(std::string_view section, std::string_view sub, std::string_view key, std::string_view value);
  void AddNumber(std::string_view section, std::string_view sub, std::string_view key, std::uint32_t value);

  // The whole store as a settings file has it.
  void Parse(std::string_view text);
  std::string Format() const;
  // Whether it differs from what was last marked as saved.
  bool IsDirty() const { return Format() != saved_; }
  void MarkSaved() { saved_ = Format(); }

 private:
  struct Section {
    std::string name, sub;
    std::vector<std::string> lines;
  };

  const Section* Find(std::string_view section, std::string_view sub) const;
  Section* Find(std::string_view section, std::string_view sub) {
    return const_cast<Section*>(std::as_const(*this).Find(section, sub));
  }
  Section& FindOrAdd(std::string_view section, std::string_view sub);
  void ParseLine(std::string_view line);

  std::vector<Section> sections_;
  std::string saved_;
};

}  // namespace core
