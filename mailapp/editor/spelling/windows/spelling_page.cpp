/*
 * Shows the check boxes and the default language of a SpellOptions, and writes them back when
 * asked. One table ties each box to its bool member: the constructor fills the boxes from it, and
 * Apply reads them back by the same index. The language lives in a member of its own, which
 * follows the combo box while the sheet is open. The options passed in stay untouched until Apply,
 * but the ignore list is edited directly.
 */
#include "mailapp/editor/spelling/windows/spelling_page.h"

#include "mailapp/editor/spelling/windows/choice_lists.h"
#include "mailapp/editor/spelling/windows/custom_dictionary_dialog.h"

namespace mailapp {
namespace {

using namespace layout;
using Page = SpellingPage;

const DialogTable kTable{
    Page::kDialog,
    "Spelling",
    {.page = true},
    Group{"Check",
          Row{Column{Check{Page::kAutoSpell, "C&heck spelling as you type"},
                     Check{Page::kPostCheck, "Check before &posting"}},
              Column{Check{Page::kSubjectCheck, "Check sub&ject line"}, Check{Page::kSigCheck, "Check &signature"}}},
          Row{Label{"&Default language:"}, Combo{Page::kLanguage}.Sorted()}},
    Group{"Ignore", Check{Page::kIgnoreUpper, "Ignore words in &UPPERCASE"},
          Check{Page::kIgnoreNumbers, "Ignore words with num&bers"},
          Check{Page::kIgnoreRoman, "Ignore &Roman numerals"},
          Check{Page::kIgnoreUrls, "Ignore Internet URLs and &file addresses"},
          Row{Check{Page::kShowIgnored, "Show &ignored words"}, Space{},
              Button{Page::kEditIgnoreList, "&Edit 'Ignore All' list..."}}},
    Group{"Correct", Check{Page::kCorrectInitial, "&Capitalise first letter of sentences"},
          Check{Page::kCorrectDouble, "Correct &TWo INitial CApitals"},
          Check{Page::kCorrectLock, "Correct accidental usage of cAPS &LOCK Key"}},
};

// The order here is also the order of boxes_, so the constructor and Apply must both go by this
// table. A new check box needs an entry here as well as a place in kTable, or its state is neither
// loaded nor stored.
constexpr std::pair<unsigned, bool SpellOptions::*> kBoxes[] = {
    {Page::kAutoSpell, &SpellOptions::auto_spell},         {Page::kPostCheck, &SpellOptions::post_check},
    {Page::kSubjectCheck, &SpellOptions::subject_check},   {Page::kSigCheck, &SpellOptions::sig_check},
    {Page::kIgnoreUpper, &SpellOptions::ignore_upper},     {Page::kIgnoreNumbers, &SpellOptions::ignore_numbers},
    {Page::kIgnoreRoman, &SpellOptions::ignore_roman},     {Page::kIgnoreUrls, &SpellOptions::ignore_urls},
    {Page::kShowIgnored, &SpellOptions::show_ignored},     {Page::kCorrectInitial, &SpellOptions::correct_initial},
    {Page::kCorrectDouble, &SpellOptions::correct_double}, {Page::kCorrectLock, &SpellOptions::correct_lock},
};

}  // namespace

SpellingPage::SpellingPage(CPropertySheet& sheet, const SpellOptions& options, WordList* ignore_list)
    : XPropertyPage(sheet, kDialog), language_(options.language), ignore_list_(ignore_list) {
  // A deque never moves its elements when it grows at the end, so each box stays where it was
  // built.
  for (const auto& [id, flag] : kBoxes) boxes_.emplace_back(*this, id, options.*flag);
}

const MessageMap& SpellingPage::Messages() {
  static const MessageMap map{XPropertyPage::Messages(),
                              {
                                  OnControl(kLanguage, CBN_SELCHANGE, &SpellingPage::OnLanguage),
                                  OnCommand(kEditIgnoreList, &SpellingPage::OnEditIgnoreList),
                              }};
  return map;
}

bool SpellingPage::OnInitDialog() {
  const bool result = XPropertyPage::OnInitDialog();
  // Without a list there is nothing that the button could edit.
  if (!ignore_list_) ::ShowWindow(GetDlgItem(kEditIgnoreList), SW_HIDE);
  FillLanguageList(languages_, language_, LanguageOf::kText);
  return result;
}

// Apply runs after the sheet has closed, so the choice is kept in a member and not read from the
// combo box then.
void SpellingPage::OnLanguage() { language_ = SelectedId(languages_, language_); }

void SpellingPage::OnEditIgnoreList() {
  if (ignore_list_) CustomDictionaryDialog::EditIgnoreList(GetParent(), *ignore_list_);
}

void SpellingPage::Apply(SpellOptions& options) {
  // Box number n was built from entry n of kBoxes. Members that have no box here, apart from the
  // language, keep their values.
  for (std::size_t index = 0; index < boxes_.size(); ++index) options.*kBoxes[index].second = boxes_[index].GetCheck();
  options.language = language_;
}

}  // namespace mailapp
