// The spelling choices of a mail box, tray or news stand. Each writer that is opened from it gets a copy.
#pragma once

#include <cstdint>
#include <map>
#include <string_view>
#include <vector>

#include "mailapp/editor/spelling/custom_dictionaries.h"
#include "mailapp/editor/spelling/languages.h"

namespace core {
class ProfileStore;
}

namespace mailapp {

struct SpellOptions {
  bool auto_spell = true;  // Errors are marked while the user types.
  bool ignore_upper = false, ignore_numbers = true, ignore_roman = false, ignore_urls = true;
  bool show_ignored = false;
  bool post_check = true, sig_check = false, subject_check = false;
  bool correct_double = false, correct_initial = false, correct_lock = true;
  // The English supplements are kept with the settings, but no dictionary has them.
  bool financial = false, legal = false, medical = false, science = false;
  LanguageId language = kBritishEnglish;
  std::map<DictionaryId, bool> dictionaries;  // Whether each is enabled.
  std::map<LanguageId, DictionaryId> add_to;  // Where the new words of a language go.

  bool operator==(const SpellOptions&) const = default;

  // What the section doesn't say is taken from the parent, and only what differs from the parent is saved. The default
  // mail box has no parent. Spelling must have been started.
  void Load(const core::ProfileStore& settings, std::string_view section, std::string_view sub_key,
            const SpellOptions* parent);
  void Save(core::ProfileStore& settings, std::string_view section, std::string_view sub_key,
            const SpellOptions* parent) const;

  // The sixteen flags as they are stored with a message, from bit 0 in the order above.
  std::uint32_t GetFlags() const;
  void SetFlags(std::uint32_t flags);

  bool IsDictionaryEnabled(DictionaryId id) const;
  // The enabled dictionaries that can take words of the language.
  std::vector<DictionaryId> ListDictionaries(LanguageId text_language) const;
  DictionaryId AddToDictionaryFor(LanguageId text_language) const;  // kNoDictionary when there is none.
};

}  // namespace mailapp
