/*
 * Finds the Hunspell dictionary for a language id, loads it at the first Get and answers questions
 * in Windows-1252. A path that was set is tried before the installed folders, and a failed search
 * is remembered like a successful one. The two maps are shared by all callers without a lock.
 * SetDictionaryPath and UnloadAll destroy spellers, so a pointer from Get must not be used after
 * them.
 */
#include "outside/speller/speller.h"

#include <hunspell/hunspell.hxx>
#include <map>
#include <optional>

#include "platform/base/file.h"
#include "platform/base/host_text.h"

namespace outside {
namespace {

using Language = Speller::Language;

constexpr Language kPrimaryEnglish = 9;
constexpr std::size_t kLongestWord = 80;
// Bounds the memory for remembered answers: at this count they are all dropped and collected anew.
constexpr std::size_t kMostAnswers = 50000;
constexpr std::string_view kFolders[] = {"/usr/share/hunspell/", "/usr/share/myspell/"};

// The languages that Windows-1252 can write. Of those with several countries, the first one serves for all that have no
// dictionary of their own.
constexpr std::pair<Language, std::string_view> kDictionaryNames[] = {
    {1027, "ca_ES"},  {1030, "da_DK"},  {1031, "de_DE"},  {2057, "en_GB"},  {1033, "en_US"},  {1034, "es_ES"},
    {1035, "fi_FI"},  {1036, "fr_FR"},  {1039, "is_IS"},  {1040, "it_IT"},  {1043, "nl_NL"},  {1044, "nb_NO"},
    {2070, "pt_PT"},  {1046, "pt_BR"},  {1053, "sv_SE"},  {1057, "id_ID"},  {1069, "eu_ES"},  {1078, "af_ZA"},
    {1086, "ms_MY"},  {2055, "de_CH"},  {2058, "es_MX"},  {2060, "fr_BE"},  {2064, "it_CH"},  {2067, "nl_BE"},
    {2068, "nn_NO"},  {3079, "de_AT"},  {3081, "en_AU"},  {3082, "es_ES"},  {3084, "fr_CA"},  {4103, "de_LU"},
    {4105, "en_CA"},  {4106, "es_GT"},  {4108, "fr_CH"},  {5127, "de_LI"},  {5129, "en_NZ"},  {5130, "es_CR"},
    {5132, "fr_LU"},  {6153, "en_IE"},  {6154, "es_PA"},  {7177, "en_ZA"},  {7178, "es_DO"},  {8201, "en_JM"},
    {8202, "es_VE"},  {9226, "es_CO"},  {10250, "es_PE"}, {11274, "es_AR"}, {12298, "es_EC"}, {13322, "es_CL"},
    {14346, "es_UY"}, {15370, "es_PY"},
};

std::map<Language, std::string> chosen_paths;           // Without the extension.
std::map<Language, std::unique_ptr<Speller>> spellers;  // Null for a language that was looked for in vain.

// Hunspell also "loads" files that are missing, and then refuses every word.
bool HasBothFiles(const std::string& base) {
  return GetFileAttributes(base + ".aff") != INVALID_FILE_ATTRIBUTES &&
         GetFileAttributes(base + ".dic") != INVALID_FILE_ATTRIBUTES;
}

// Returns the path without its extension. A chosen path that lacks one of its two files doesn't
// count, and the search goes on among the installed ones.
std::optional<std::string> FindDictionary(Language language) {
  if (const auto chosen = chosen_paths.find(language); chosen != chosen_paths.end() && HasBothFiles(chosen->second))
    return chosen->second;
  for (const auto& [id, name] : kDictionaryNames) {
    if (id != language) continue;
    for (const std::string_view folder : kFolders)
      if (const std::string base = std::string(folder).append(name); HasBothFiles(base)) return base;
  }
  return {};
}

}  // namespace

std::vector<Language> Speller::AvailableLanguages() {
  std::map<Language, std::string> candidates = chosen_paths;
  // Only adds the key if it is missing, so a language that is both listed and chosen is tried
  // once. The map also puts the result in ascending order.
  for (const auto& entry : kDictionaryNames) candidates[entry.first];
  std::vector<Language> languages;
  for (const auto& entry : candidates)
    if (FindDictionary(entry.first)) languages.push_back(entry.first);
  return languages;
}

std::optional<Language> Speller::LanguageOfLocale(std::string_view locale) {
  // "de_AT.UTF-8" is first compared by "de_AT", then by "de_", which takes the first German entry
  // with a dictionary. Keeping the underscore stops "fil_PH" from passing for Finnish, "fi_FI".
  constexpr std::size_t kWithCountry = 5, kWithoutCountry = 3;
  for (const std::size_t length : {kWithCountry, kWithoutCountry})
    for (const auto& [language, name] : kDictionaryNames)
      if (locale.starts_with(name.substr(0, length)) && FindDictionary(language)) return language;
  return std::nullopt;
}

Speller* Speller::Get(Language language) {
  // The new entry starts as null and stays so if nothing is found, which spares later calls the
  // search on disk.
  const auto [entry, is_new] = spellers.try_emplace(language);
  if (is_new)
    if (const std::optional<std::string> base = FindDictionary(language))
      entry->second.reset(new Speller(language, *base));
  return entry->second.get();
}

void Speller::SetDictionaryPath(Language language, std::string_view path) {
  // "/x/own.dic" and "/x/own.aff" both become "/x/own"; other paths are kept whole.
  if (path.ends_with(".dic") || path.ends_with(".aff")) path = path.substr(0, path.rfind('.'));
  chosen_paths[language] = path;
  // Drops the loaded speller or the remembered failure, so that the next Get looks at the new
  // path.
  spellers.erase(language);
}

void Speller::UnloadAll() {
  spellers.clear();
  chosen_paths.clear();
}

// The encoding is asked of hunspell_, which therefore has to stay declared before is_utf8_ in the
// class.
Speller::Speller(Language language, const std::string& base_path)
    : language_(language),
      hunspell_(
          std::make_unique<Hunspell>(ToHostPath(base_path + ".aff").c_str(), ToHostPath(base_path + ".dic").c_str())),
      // The other dictionaries of these languages are in ISO 8859-1 or -15, whose letters are those of Windows-1252.
      is_utf8_(hunspell_->get_dict_encoding() == "UTF-8") {}

// Defined here because the header only declares Hunspell, and unique_ptr needs the whole class to
// delete it.
Speller::~Speller() = default;

// The low byte is the language and the rest the country: 2057 is 0x809 and 1033 is 0x409, both
// ending in 9.
bool Speller::IsEnglish() const { return (language_ & 0xFF) == kPrimaryEnglish; }

bool Speller::Check(std::string_view word) {
  if (word.size() > kLongestWord) return false;
  // Emptied before the insertion, since clearing afterwards would leave `answer` pointing at
  // nothing.
  if (answers_.size() >= kMostAnswers) answers_.clear();
  const auto [answer, is_new] = answers_.try_emplace(std::string(word));
  if (is_new) answer->second = hunspell_->spell(is_utf8_ ? Utf8FromWindows1252(word) : answer->first);
  return answer->second;
}

std::vector<std::string> Speller::Suggest(std::string_view word) {
  if (word.empty() || word.size() > kLongestWord) return {};
  if (!is_utf8_) return hunspell_->suggest(std::string(word));
  std::vector<std::string> suggestions;
  // Suggestions with letters that Windows-1252 lacks are left out.
  for (const std::string& suggestion : hunspell_->suggest(Utf8FromWindows1252(word)))
    if (std::string converted; Windows1252FromUtf8(suggestion, &converted)) suggestions.push_back(std::move(converted));
  return suggestions;
}

}  // namespace outside
