// Knows the words of one language, from the Hunspell dictionaries that the system has installed.
//
// All text is Windows-1252. There is one speller for each language, shared by all texts and never changed by them: a
// text's own words are handed in with each question. For one thread only.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

class Hunspell;

namespace outside {

class Speller {
 public:
  using Language = std::uint16_t;  // A language id, such as 2057 for British English.

  static std::vector<Language> AvailableLanguages();
  // For one such as "de_AT.UTF-8": its language, if need be as another country writes it. Nothing without a dictionary.
  static std::optional<Language> LanguageOfLocale(std::string_view locale);
  // Loaded at first use, and kept until UnloadAll. Null when the language has no dictionary.
  static Speller* Get(Language language);
  // Takes the place of the installed dictionary. The path is that of the ".dic" file; the ".aff" file lies beside it.
  static void SetDictionaryPath(Language language, std::string_view path);
  static void UnloadAll();  // Also forgets the paths that were set.

  ~Speller();

  bool IsEnglish() const;
  bool Check(std::string_view word);
  // The likeliest first. This takes up to a tenth of a second.
  std::vector<std::string> Suggest(std::string_view word);

 private:
  Speller(Language language, const std::string& base_path);

  Language language_;
  std::unique_ptr<Hunspell> hunspell_;
  bool is_utf8_;
  std::unordered_map<std::string, bool> answers_;
};

}  // namespace outside
