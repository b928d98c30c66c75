/*
 * Runs a property page on a private copy of the spelling options. Ticks and the choice of a
 * dictionary for new words go into working_, and reach the caller's options only through Apply.
 * The buttons work on the shared collection of dictionaries instead, then call Fill, which
 * rebuilds the list, the combo box and the state of the buttons. Since the combo box depends on
 * the language chosen on the spelling page, it is filled again when this page is activated.
 */
#include "mailapp/editor/spelling/windows/dictionaries_page.h"

#include <map>

#include "core/base/format.h"
#include "mailapp/editor/spelling/spell_checker.h"
#include "mailapp/editor/spelling/windows/choice_lists.h"
#include "mailapp/editor/spelling/windows/custom_dictionary_dialog.h"
#include "mailapp/editor/spelling/windows/strings.h"
#include "platform/base/resources.h"
#include "uikit/views/xfile_dialog.h"

namespace mailapp {
namespace {

using namespace layout;
using Page = DictionariesPage;

constexpr int kMostEnabled = 31;  // For checking any one language.
constexpr int kLanguageColumn[] = {60};

const DialogTable kTable{
    Page::kDialog,
    "Dictionaries",
    {.page = true},
    Label{"&Custom dictionaries"},
    Row{List{Page::kDictionaries}.Width(44).Grow().Lines(10).Style(LBS_OWNERDRAWFIXED),
        Buttons{Button{Page::kNew, "&New..."}, Button{Page::kEdit, "&Edit..."}, Button{Page::kAdd, "&Add..."},
                Button{Page::kRemove, "&Remove"}}
            .Stacked()},
    Row{Label{"Add &words to:"}, Combo{Page::kAddTo}},
};

}  // namespace

// The options are copied, but the spelling page is kept by reference and must outlive this page.
DictionariesPage::DictionariesPage(CPropertySheet& sheet, const SpellOptions& options, const SpellingPage& spelling)
    : XPropertyPage(sheet, kDialog), working_(options), spelling_(spelling) {}

const MessageMap& Page::Messages() {
  static const MessageMap map{XPropertyPage::Messages(),
                              {
                                  OnCommand(kDictionaries, &Page::OnTicked),
                                  OnControl(kDictionaries, LBN_SELCHANGE, &Page::UpdateButtons),
                                  OnControl(kDictionaries, LBN_DBLCLK, &Page::OnEdit),
                                  OnControl(kAddTo, CBN_SELCHANGE, &Page::OnAddToChosen),
                                  OnCommand(kEdit, &Page::OnEdit),
                                  OnCommand(kNew, &Page::OnNew),
                                  OnCommand(kAdd, &Page::OnAdd),
                                  OnCommand(kRemove, &Page::OnRemove),
                              }};
  return map;
}

bool Page::OnInitDialog() {
  const bool result = XPropertyPage::OnInitDialog();
  dictionaries_.tab_stops().Set(kLanguageColumn, true);
  Fill(kNoDictionary);
  return result;
}

bool Page::OnSetActive() {
  FillAddTo();
  return XPropertyPage::OnSetActive();
}

DictionaryId Page::IdAt(int index) const {
  // GetCurSel gives -1 when nothing is selected, which becomes kNoDictionary, so Selected needs no
  // test of its own. The id is the high word of the item data: 0x00050001 gives 5.
  return index < 0 ? kNoDictionary : HIWORD(dictionaries_.GetItemData(index));
}

void Page::Fill(DictionaryId selected) {
  dictionaries_.ResetContent();
  for (const auto& [id, dictionary] : GetCustomDictionaries().all()) {
    const std::string language = LanguageName(dictionary.language, LanguageOf::kDictionary);
    dictionaries_.AddItem(dictionary.name() + '\t' + language, id, working_.IsDictionaryEnabled(id));
    // The list isn't sorted, so the row just added is the last: after the third, the count is 3
    // and the index 2.
    if (id == selected) dictionaries_.SetCurSel(dictionaries_.GetCount() - 1);
  }
  FillAddTo();
  UpdateButtons();
}

void Page::FillAddTo() {
  FillDictionaryCombo(add_to_, working_, spelling_.language());
  add_to_.EnableWindow(add_to_.GetCount() > 0);
}

void Page::UpdateButtons() {
  const CustomDictionary* const dictionary = GetCustomDictionaries().Find(Selected());
  ::EnableWindow(GetDlgItem(kEdit), dictionary && dictionary->IsEditable());
  ::EnableWindow(GetDlgItem(kRemove), dictionary);
}

void Page::OnTicked() {
  // The notice doesn't say which row was ticked, so all are read again. The combo box takes its
  // entries from working_ and has to follow.
  for (int index = 0; index < dictionaries_.GetCount(); ++index)
    working_.dictionaries[IdAt(index)] = dictionaries_.IsChecked(index);
  FillAddTo();
}

// The choice is stored under the current language; those for other languages stay as they are.
void Page::OnAddToChosen() { working_.add_to[spelling_.language()] = SelectedId(add_to_, kNoDictionary); }

void Page::OnEdit() {
  const DictionaryId id = Selected();
  const CustomDictionary* const dictionary = GetCustomDictionaries().Find(id);
  // Repeats the test behind the Edit button, because a double click and OnNew get here without
  // that button.
  if (!dictionary || !dictionary->IsEditable()) return;
  CustomDictionaryDialog::EditDictionary(GetParent(), id);
  // Even a cancelled dialog may have moved the file over another dictionary.
  SpellChecker::MarkCheckersForDictionary({});
  Fill(id);
}

void Page::OnNew() {
  CustomDictionaries& known = GetCustomDictionaries();
  uikit::XFileDialog chooser(GetParent(), LoadString(text::kNewDictionary),
                             {.types = {uikit::kDictionaryFiles}, .save = true, .flags = kDictionarySaveFlags});
  const std::string stem = uikit::DefaultFileStem(uikit::FileStem::kDictionary);
  if (chooser.Run({.name = stem, .folder = known.folder(), .digits = 2}) == uikit::FileChoice::kCancelled) return;
  known.SetDictionaryFolder(chooser.GetFolder());
  // A new dictionary can't belong to "no proofing", so it is made for any language then.
  const LanguageId language = spelling_.language() == kNoProofing ? kAnyLanguage : spelling_.language();
  const std::optional<DictionaryId> id = known.NewDictionary(chooser.GetPathName(), language);
  if (!id) return;
  // Must come before Fill, which reads the ticks from working_. Fill in turn selects the new row,
  // and OnEdit works on the selected one.
  working_.dictionaries[*id] = true;
  Fill(*id);
  OnEdit();
}

void Page::OnAdd() {
  CustomDictionaries& known = GetCustomDictionaries();
  uikit::XFileDialog chooser(GetParent(), LoadString(text::kAddDictionary),
                             {.types = {uikit::kDictionaryFiles}, .flags = OFN_HIDEREADONLY | OFN_FILEMUSTEXIST});
  if (chooser.Run({.folder = known.folder()}) == uikit::FileChoice::kCancelled) return;
  known.SetDictionaryFolder(chooser.GetFolder());
  const std::optional<DictionaryId> id = known.AddDictionary(chooser.GetPathName());
  if (!id) return;
  working_.dictionaries[*id] = true;
  SpellChecker::MarkCheckersForDictionary(id);
  Fill(*id);
}

void Page::OnRemove() {
  const DictionaryId id = Selected();
  GetCustomDictionaries().RemoveDictionary(id);
  SpellChecker::MarkCheckersForDictionary(id);
  working_.dictionaries.erase(id);
  // Leaves the Remove button before Fill disables it, since nothing is selected afterwards.
  SendMessage(WM_NEXTDLGCTL, dictionaries_.m_hWnd, true);
  Fill(kNoDictionary);
}

void Page::GetInvalidControl(uikit::InvalidField& invalid) {
  std::map<LanguageId, int> counts{{kAnyLanguage, 0}};
  for (const auto& [id, dictionary] : GetCustomDictionaries().all())
    counts[dictionary.language] += working_.IsDictionaryEnabled(id);
  // Dictionaries for any language count towards the limit of each language. With 20 of them, 11
  // French and 11 German ones pass, as each language comes to 31; a twelfth French one makes 32
  // and is refused.
  const int for_all = counts[kAnyLanguage];
  // Above the limit here, every single language would exceed it too, so one message stands for
  // them all.
  if (for_all > kMostEnabled)
    return dictionaries_.SetError(invalid, text::kEnablingDictionaries, text::kTooManyForAnyLanguage);
  for (const auto& [language, count] : counts)
    if (language != kAnyLanguage && for_all + count > kMostEnabled)
      dictionaries_.SetError(invalid, text::kEnablingDictionaries, 0,
                             core::FormatRes(text::kTooManyForLanguage, LanguageName(language)));
}

void Page::Apply(SpellOptions& options) const {
  // Has to be compared before the assignment, which makes both sides equal. A change of add_to
  // alone marks no checkers.
  if (options.dictionaries != working_.dictionaries) SpellChecker::MarkCheckersForDictionary({});
  options.dictionaries = working_.dictionaries;
  options.add_to = working_.add_to;
}

}  // namespace mailapp
