// The page "Spelling" of the spelling options: what is checked, ignored and corrected.
#pragma once

#include <deque>

#include "mailapp/editor/spelling/spell_options.h"
#include "uikit/dialogs/xbuttons.h"
#include "uikit/dialogs/xcombo_box.h"
#include "uikit/mdi/xproperty_sheet.h"

namespace mailapp {

class SpellingPage : public uikit::XPropertyPage {
 public:
  enum : unsigned {
    kDialog = 3540,
    kAutoSpell = 3541,
    kShowIgnored = 3543,
    kIgnoreUpper = 3544,
    kIgnoreNumbers = 3545,
    kIgnoreRoman = 3546,
    kEditIgnoreList = 3547,
    kCorrectDouble = 3548,
    kCorrectInitial = 3550,
    kCorrectLock = 3551,
    kSigCheck = 3552,
    kSubjectCheck = 3553,
    kPostCheck = 3554,
    kIgnoreUrls = 3555,
    kLanguage = 3581,
  };

  // Only the options of a text come with an 'Ignore All' list, which the page changes at once.
  SpellingPage(CPropertySheet& sheet, const SpellOptions& options, WordList* ignore_list = nullptr);
  void Apply(SpellOptions& options);  // After the sheet was closed with OK.
  LanguageId language() const { return language_; }

  const MessageMap& Messages() override;

 private:
  bool OnInitDialog() override;
  void OnLanguage();
  void OnEditIgnoreList();

  std::deque<uikit::XCheckBox> boxes_;
  uikit::XComboBox languages_{*this, kLanguage};
  LanguageId language_;
  WordList* const ignore_list_;
};

}  // namespace mailapp
