/*
 * Fills a list with the languages and writes the chosen row's code straight into the settings, so
 * that the hub's SAVE or CANCEL decides whether it lasts. The rows are added in the order of
 * kLanguages, and the row number is the only link between the two.
 */
#include "games/setup/regional_setup_dlg.h"

#include "outside/languages/english/setup.h"

namespace games {
namespace {

constexpr struct {
  unsigned name;
  std::string_view code;
} kLanguages[] = {{text::kRegionalDutch, "NL"},
                  {text::kRegionalAustralian, "ENAU"},
                  {text::kRegionalBritish, "EN"},
                  {text::kRegionalAmerican, "ENUS"}};

}  // namespace

const MessageMap& CRegionalSetupDlg::Messages() {
  static const MessageMap map{CTSDialog::Messages(),
                              {
                                  OnControl(kLanguageList, skin::kChanged, &CRegionalSetupDlg::OnLanguage),
                                  OnCommand(kLanguageList, &CRegionalSetupDlg::OnLanguage),
                              }};
  return map;
}

skin::Form CRegionalSetupDlg::Layout() {
  using namespace skin;
  return SetupPage(Title(text::kSetupRegional), {Above(text::kRegionalLanguage, Put(languages_, kLanguageList))});
}

bool CRegionalSetupDlg::OnInitDialog() {
  InitDialog();
  for (const auto& [name, code] : kLanguages) {
    const int row = languages_.AddItem(LoadLangString(name));
    // A stored code that matches no entry leaves the list as it is.
    if (code == settings().language) languages_.SetListIndex(row);
  }
  return true;
}

void CRegionalSetupDlg::OnLanguage() {
  const int row = languages_.GetListIndex();
  // Row 0 gives "NL" and row 3 "ENUS". kNone is tested first, because it is no index into the
  // table.
  settings().language = row == CTSListBox::kNone ? "" : kLanguages[row].code;
}

}  // namespace games
