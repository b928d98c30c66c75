/*
 * Brings the spelling dictionaries up when the program starts and takes them down when it ends.
 * StartSpelling loads the custom dictionaries and then hands the main dictionary paths named in
 * the settings to the speller. StopSpelling unloads the speller and then frees the custom tables.
 */
#include "mailapp/editor/spelling/start_spelling.h"

#include "core/base/text.h"
#include "core/file/path_names.h"
#include "core/file/profile_file.h"
#include "mailapp/editor/spelling/custom_dictionaries.h"
#include "outside/speller/speller.h"

namespace mailapp {
namespace {

constexpr std::string_view kSpellerKey = "Speller ", kSpellingKey = "Spelling ";

// The user may name the main dictionary of a language, in either of two ways:
//
//   Speller 2057=/home/ann/words/en_GB.dic
//   Spelling 2057,0=engine,/home/ann/words/en_GB.dic
void ScanSpellers(const core::ProfileStore& settings) {
  for (std::string value : settings.GetLines(kSpellingSection, {})) {
    const std::string key = core::CutToken(value, '=');
    const bool names_engine = core::StartsWithNoCase(key, kSpellingKey);
    if (!names_engine && !core::StartsWithNoCase(key, kSpellerKey)) continue;
    const auto language = LanguageId(core::ParseNumber(key.substr(key.find(' '))));
    // The first form has the path in `first`. The second has `engine` there, and its path is what
    // CutToken leaves in `value`.
    const std::string first = core::CutToken(value, ',');
    const std::string_view path = core::Trim(names_engine ? value : first);
    // Neither of these two values stands for one language that could have a dictionary.
    if (!path.empty() && language != kAnyLanguage && language != kNoProofing)
      outside::Speller::SetDictionaryPath(language, path);
  }
}

}  // namespace

void StartSpelling(core::ProfileFile& settings, const std::string& user_folder) {
  GetCustomDictionaries().LoadDictionaryConfiguration(settings, core::AddTrailingSlash(user_folder),
                                                      core::SplitPath(GetModuleFileName()).folder);
  ScanSpellers(settings);
}

void StopSpelling() {
  outside::Speller::UnloadAll();
  GetCustomDictionaries().FreeDictionaryTables();
}

}  // namespace mailapp
