// The languages that a text or a custom dictionary can have, by their ids.
#pragma once

#include <string>
#include <vector>

#include "mailapp/editor/model/text_record.h"

namespace mailapp {

inline constexpr LanguageId kBritishEnglish = 2057;

// The id without the country.
constexpr LanguageId PrimaryLanguage(LanguageId language) { return language & 0xFF; }

// That of the desktop if there is a dictionary for it, else British English.
LanguageId UsualLanguage();

enum class LanguageOf { kText, kDictionary };
std::string LanguageName(LanguageId language, LanguageOf use = LanguageOf::kText);
// What the user can choose: the languages that can be checked, kNoProofing, and for a dictionary kAnyLanguage.
std::vector<LanguageId> OfferedLanguages(LanguageOf use);

// The primary language that a code in a dictionary of a foreign format stands for; kAnyLanguage for an unknown code.
LanguageId LanguageForIprCode(unsigned code);

}  // namespace mailapp
