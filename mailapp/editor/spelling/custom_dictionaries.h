// The user's custom dictionaries: word lists in files, each with an id by which spelling options refer to it.
//
// The table is kept in the section "Spelling" of the user's settings. Every change is on disk when the call returns.
#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "mailapp/editor/spelling/dictionary_file.h"

namespace core {
class ProfileFile;
}

namespace mailapp {

using DictionaryId = std::uint16_t;
inline constexpr DictionaryId kNoDictionary = 0xFFFE;
inline constexpr std::string_view kSpellingSection = "Spelling";

struct CustomDictionary {
  std::string path;
  LanguageId language = kAnyLanguage;
  DictionaryFormat format = DictionaryFormat::kText;
  bool is_shipped = false;  // It lies beside the program, where nothing is written.

  std::string name() const { return path.substr(path.rfind('/') + 1); }
  std::string folder() const { return path.substr(0, path.rfind('/') + 1); }
  bool IsEditable() const { return format == DictionaryFormat::kText && !is_shipped; }
  bool Serves(LanguageId text_language) const;
};

class CustomDictionaries {
 public:
  // Reads the table, looks for new dictionaries, and makes a first one when there is none. The folders end with '/'.
  // The settings must stay until FreeDictionaryTables.
  void LoadDictionaryConfiguration(core::ProfileFile& settings, const std::string& user_folder,
                                   const std::string& program_folder);
  void FreeDictionaryTables() { *this = {}; }

  const std::map<DictionaryId, CustomDictionary>& all() const { return table_; }
  const CustomDictionary* Find(DictionaryId id) const;
  // Those that were found or made at this start, and the shipped one: all spelling options enable them.
  const std::vector<DictionaryId>& defaults() const { return defaults_; }
  const std::string& folder() const { return folder_; }  // For new dictionaries.
  void SetDictionaryFolder(std::string folder);

  // None when the table has it already, or the file can't be read.
  std::optional<DictionaryId> AddDictionary(const std::string& path);
  std::optional<DictionaryId> NewDictionary(const std::string& path, LanguageId language);  // Replaces a file there.
  void RemoveDictionary(DictionaryId id);  // The file stays, and isn't discovered again.
  [[nodiscard]] bool MoveDictionary(DictionaryId id, const std::string& path);  // Replaces a file there.

  bool Contains(DictionaryId id, std::string_view word);
  [[nodiscard]] bool AddWord(std::string_view word, DictionaryId id);
  [[nodiscard]] bool DeleteWord(std::string_view word, DictionaryId id);
  [[nodiscard]] bool Rewrite(DictionaryId id, DictionaryFile content);

 private:
  using Table = std::map<DictionaryId, CustomDictionary>;

  void ReadTable(std::string_view sub_key, Table& table);
  void Discover(const std::string& path);
  DictionaryId NewId();
  bool IsFree(std::uint32_t id) const;
  void Forget(const std::string& path);
  bool ChangeWord(std::string_view word, DictionaryId id, bool add);
  void SaveDictionaryConfiguration();

  core::ProfileFile* settings_ = nullptr;
  Table table_, removed_;
  std::multimap<std::string, std::string> of_others_;  // lines that count for other accounts only, by their sub-keys
  std::map<DictionaryId, WordList> words_;             // Of those that were needed so far.
  std::vector<DictionaryId> defaults_;
  std::string folder_, user_folder_, shipped_path_;
  std::uint32_t next_id_ = 1;
};

CustomDictionaries& GetCustomDictionaries();

}  // namespace mailapp
