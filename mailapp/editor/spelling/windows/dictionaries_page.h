// The page "Dictionaries" of the spelling options: which custom dictionaries are used, and which takes new words.
// Making, adding, editing and removing a dictionary take effect at once, even if the sheet is then cancelled.
#pragma once

#include "mailapp/editor/spelling/windows/spelling_page.h"
#include "uikit/lists/track_list_box.h"

namespace mailapp {

class DictionariesPage : public uikit::XPropertyPage {
 public:
  enum : unsigned { kAddTo = 3512, kDialog = 3520, kDictionaries, kEdit, kNew, kAdd, kRemove };

  // The other page says which language the words are added for.
  DictionariesPage(CPropertySheet& sheet, const SpellOptions& options, const SpellingPage& spelling);
  void Apply(SpellOptions& options) const;  // After the sheet was closed with OK.

  bool OnSetActive() override;
  const MessageMap& Messages() override;

 private:
  bool OnInitDialog() override;
  void GetInvalidControl(uikit::InvalidField& invalid) override;
  void Fill(DictionaryId selected);
  void FillAddTo();
  void UpdateButtons();
  DictionaryId IdAt(int index) const;
  DictionaryId Selected() const { return IdAt(dictionaries_.GetCurSel()); }
  void OnTicked();
  void OnAddToChosen();
  void OnEdit();
  void OnNew();
  void OnAdd();
  void OnRemove();

  SpellOptions working_;
  const SpellingPage& spelling_;
  uikit::TrackListBox dictionaries_{*this, kDictionaries};
  uikit::XComboBox add_to_{*this, kAddTo};
};

}  // namespace mailapp
