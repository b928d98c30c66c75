// Fills the lists of languages and dictionaries that the spelling dialogs share. An entry's data is its id.
#pragma once

#include <vector>

#include "mailapp/editor/spelling/spell_options.h"
#include "platform/frame/control_objects.h"

namespace mailapp {

// Selects the entry with that id, or else the first.
template <class List>
void SelectId(List& list, LPARAM id) {
  int index = list.GetCount() - 1;
  while (index > 0 && list.GetItemData(index) != id) --index;
  list.SetCurSel(index);
}

template <class List>
std::uint16_t SelectedId(const List& list, std::uint16_t otherwise) {
  return list.GetCurSel() < 0 ? otherwise : std::uint16_t(list.GetItemData(list.GetCurSel()));
}

template <class List>
void FillLanguageList(List& list, LanguageId selected, LanguageOf use) {
  for (const LanguageId language : OfferedLanguages(use))
    list.SetItemData(list.AddString(LanguageName(language, use)), language);
  SelectId(list, selected);
}

// Those that can take words of the language; the one that does is selected.
inline void FillDictionaryCombo(CComboBox& combo, const SpellOptions& options, LanguageId language) {
  combo.ResetContent();
  for (const DictionaryId id : options.ListDictionaries(language))
    combo.SetItemData(combo.AddString(GetCustomDictionaries().Find(id)->name()), id);
  SelectId(combo, options.AddToDictionaryFor(language));
}

}  // namespace mailapp
