/*
 * Turns language ids into names for the user, lists the ids that can be chosen, and finds the
 * language of the desktop. Names come from a fixed table, while the speller is asked on each call
 * which languages it can check, so a language may be in one and not in the other. The table also
 * leads from the codes of a foreign dictionary format to primary languages. No state is kept
 * between calls, so their order doesn't matter.
 */
#include "mailapp/editor/spelling/languages.h"

#include <algorithm>
#include <cstdlib>

#include "core/base/format.h"
#include "mailapp/editor/spelling/strings.h"
#include "outside/speller/speller.h"
#include "platform/base/resources.h"

namespace mailapp {
namespace {

// The ipr_code stays 0 in a row that gives none, so 0 can't serve as a code of its own.
struct LanguageEntry {
  LanguageId id;
  unsigned name;
  unsigned ipr_code = 0;
};

// A search by code stops at the first row that has it, so rows that share a code must share the
// low byte of their ids. Code 16 stands at 3081, 2057 and 1033, which are 0xC09, 0x809 and 0x409,
// and each of them gives 9.
constexpr LanguageEntry kLanguages[] = {
    {0, text::kLanguageUniversal},
    {1024, text::kLanguageNoProofing},
    {1027, text::kLanguageCatalan, 3},
    {1029, text::kLanguageCzech, 1},
    {1030, text::kLanguageDanish, 10},
    {1043, text::kLanguageDutch, 11},
    {3081, text::kLanguageEnglishAustralian, 16},
    {2057, text::kLanguageEnglishBritish, 16},
    {1033, text::kLanguageEnglishUnitedStates, 16},
    {1035, text::kLanguageFinnish, 14},
    {1036, text::kLanguageFrench, 5},
    {1031, text::kLanguageGerman, 6},
    {1032, text::kLanguageGreek, 15},
    {1038, text::kLanguageHungarian, 4},
    {1040, text::kLanguageItalian, 9},
    {1044, text::kLanguageNorwegianBokmal, 13},
    {2068, text::kLanguageNorwegianNynorsk, 13},
    {1045, text::kLanguagePolish, 18},
    {1046, text::kLanguagePortugueseBrazilian, 12},
    {2070, text::kLanguagePortuguese, 12},
    {1049, text::kLanguageRussian, 2},
    {1034, text::kLanguageSpanish, 8},
    {1053, text::kLanguageSwedish, 7},
    {1078, text::kLanguageAfrikaans},
    {1026, text::kLanguageBulgarian},
    {2067, text::kLanguageDutchBelgian},
    {4105, text::kLanguageEnglishCanadian},
    {9225, text::kLanguageEnglishCaribbean},
    {6153, text::kLanguageEnglishIreland},
    {8201, text::kLanguageEnglishJamaica},
    {5129, text::kLanguageEnglishNewZealand},
    {7177, text::kLanguageEnglishSouthAfrica},
    {2060, text::kLanguageFrenchBelgian},
    {3084, text::kLanguageFrenchCanadian},
    {5132, text::kLanguageFrenchLuxembourg},
    {4108, text::kLanguageFrenchSwiss},
    {3079, text::kLanguageGermanAustrian},
    {5127, text::kLanguageGermanLiechtenstein},
    {4103, text::kLanguageGermanLuxembourg},
    {2055, text::kLanguageGermanSwiss},
    {1039, text::kLanguageIcelandic},
    {1057, text::kLanguageIndonesian},
    {2064, text::kLanguageItalianSwiss},
    {1041, text::kLanguageJapanese},
    {1042, text::kLanguageKorean},
    {1086, text::kLanguageMalaysian},
    {1048, text::kLanguageRomanian},
    {2074, text::kLanguageSerboCroatian},
    {1051, text::kLanguageSlovak},
    {1060, text::kLanguageSlovenian},
    {11274, text::kLanguageSpanishArgentina},
    {13322, text::kLanguageSpanishChile},
    {9226, text::kLanguageSpanishColombia},
    {5130, text::kLanguageSpanishCostaRica},
    {7178, text::kLanguageSpanishDominicanRepublic},
    {12298, text::kLanguageSpanishEcuador},
    {4106, text::kLanguageSpanishGuatemala},
    {2058, text::kLanguageSpanishMexican},
    {3082, text::kLanguageSpanishModern},
    {6154, text::kLanguageSpanishPanama},
    {15370, text::kLanguageSpanishParaguay},
    {10250, text::kLanguageSpanishPeru},
    {14346, text::kLanguageSpanishUruguay},
    {8202, text::kLanguageSpanishVenezuela},
    {1055, text::kLanguageTurkish},
    {1069, text::kLanguageBasque},
};

}  // namespace

LanguageId UsualLanguage() {
  std::string_view desktop;
  // The first variable that is set and not empty wins. An empty one leaves desktop empty, so the
  // next is still tried.
  for (const char* variable : {"LC_ALL", "LC_MESSAGES", "LANG"})
    if (const char* value = std::getenv(variable); value && desktop.empty()) desktop = value;
  return outside::Speller::LanguageOfLocale(desktop).value_or(kBritishEnglish);
}

std::string LanguageName(LanguageId language, LanguageOf use) {
  // This comes before the search of the table, so that a dictionary gets its own wording for
  // kNoProofing even if the table has a name for that id.
  if (language == kNoProofing && use == LanguageOf::kDictionary) return LoadString(text::kNotADictionary);
  const auto* const entry = std::ranges::find(kLanguages, language, &LanguageEntry::id);
  if (entry != std::end(kLanguages)) return LoadString(entry->name);
  // The settings may name a dictionary for a language that the table lacks.
  const std::vector<LanguageId> available = outside::Speller::AvailableLanguages();
  // A language that can be checked but has no name is shown by its number, with at least four
  // digits.
  if (std::ranges::find(available, language) != available.end()) return core::FormatStr("%1!.4u!", language);
  return LoadString(text::kUnknownLanguage);
}

std::vector<LanguageId> OfferedLanguages(LanguageOf use) {
  std::vector<LanguageId> languages = outside::Speller::AvailableLanguages();
  // The special choices go after the real languages, so a caller that shows the list in this order
  // has them at its end.
  languages.push_back(kNoProofing);
  if (use == LanguageOf::kDictionary) languages.push_back(kAnyLanguage);
  return languages;
}

// Code 13 finds 1044 first, which is 0x414, and gives 0x14, or 20. Code 0 finds the first row,
// whose id 0 stays 0.
LanguageId LanguageForIprCode(unsigned code) {
  const auto* const entry = std::ranges::find(kLanguages, code, &LanguageEntry::ipr_code);
  return entry == std::end(kLanguages) ? kAnyLanguage : PrimaryLanguage(entry->id);
}

}  // namespace mailapp
