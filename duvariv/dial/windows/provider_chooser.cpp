/*
 * Two modal dialogs let the user pick one access script and install more from a bundle.
 * ChooseProvider first lists the scripts that are on offer; if there are none, the bundle dialog
 * runs before the chooser, and installing nothing there ends the choice. The chooser fills its
 * combo box and its vector of scripts together, so that a position in one is an index into the
 * other, and its More button runs the same bundle dialog and fills both again. Results leave
 * through public members, which are read after DoModal has returned.
 */
#include "duvariv/dial/windows/provider_chooser.h"

#include <algorithm>

#include "duvariv/dial/connections/bundle_install.h"
#include "duvariv/dial/connections/provider_setup.h"
#include "duvariv/dial/windows/strings.h"
#include "duvariv/shell/app/program.h"
#include "platform/dialogs/dialog_table.h"
#include "uikit/dialogs/alerts.h"
#include "uikit/dialogs/xcombo_box.h"
#include "uikit/dialogs/xdialog.h"
#include "uikit/lists/xlist_box.h"

namespace duvariv {
namespace {

using namespace layout;

enum : unsigned {
  kChooserDialog = 1610,
  kProviderCombo = 1611,
  kMoreButton = 1612,
  kScriptsDialog = 1960,
  kEntryList = 1962,
  kTariffsDialog = 1963,
};

const DialogTable kChooser{
    kChooserDialog,
    "Internet access provider",
    Label{"&Select access provider:"},
    Row{Combo{kProviderCombo}.Width(44), Button{kMoreButton, "&More..."}},
    Buttons{IDOK, IDCANCEL},
};
const DialogTable kScripts{
    kScriptsDialog,
    "Select access provider",
    Label{"Select at least one access provider:"},
    List{kEntryList}.Multiple().Lines(10).Width(48),
    Buttons{Button{IDOK, "Continue"}, IDCANCEL},
};
const DialogTable kTariffs{
    kTariffsDialog,
    "Select call cost tariff",
    Label{"Select at least one tariff:"},
    List{kEntryList}.Multiple().Lines(10).Width(48),
    Buttons{Button{IDOK, "Continue"}, IDCANCEL},
};

// The dialog refers to the caller's bundle, which must outlive it. An entry is found by its
// position in the list box.
class BundleDialog : public XModalDialog {
 public:
  BundleDialog(HWND owner, BundleKind kind, BundleFile& bundle)
      : XModalDialog(kind == BundleKind::kTariffs ? kTariffsDialog : kScriptsDialog, owner),
        title_(kind == BundleKind::kTariffs ? text::kAddingTariffs : text::kAddingProviders),
        bundle_(bundle) {}

  // Stays empty when the user cancels or the first entry tried fails. A later failure does not
  // clear it.
  std::optional<std::string> first_installed;

 private:
  bool OnInitDialog() override {
    const bool result = XModalDialog::OnInitDialog();
    // The order must stay that of the entries, because OnOK takes the selected positions as
    // indexes into them.
    for (const BundleEntry& entry : bundle_.entries()) list_.AddString(entry.identity);
    list_.SendMessage(LB_SETSEL, true, 0);
    return result;
  }

  void OnOK() override {
    constexpr std::size_t kMostAtOnce = 5;
    const std::vector<int> selection = list_.GetSelection();
    // One to five entries pass. With none or with six, the warning appears and the dialog stays
    // open for another try.
    if (selection.empty() || selection.size() > kMostAtOnce) {
      AlertWarnId(m_hWnd, title_, AlertRequest(selection.empty() ? text::kNoSelection : text::kTooManySelections));
      return;
    }
    for (const int index : selection) {
      const BundleEntry& entry = bundle_.entries().at(index);
      // A failure ends the loop, yet the dialog still closes with IDOK. If the second of three
      // fails, the third is not tried and the name of the first is the result.
      if (!InstallEntry(GetConfiguration().folder(), title_, bundle_, entry)) break;
      if (!first_installed) first_installed = entry.file_name;
    }
    EndDialog(IDOK);
  }

  const unsigned title_;
  BundleFile& bundle_;
  XListBox list_{*this, kEntryList, {.multiple = true}};
};

std::vector<InstalledScript> ListOffered(Providers offered) {
  std::vector<InstalledScript> scripts = ListAccessScripts(GetConfiguration());
  std::erase_if(scripts, [&](const InstalledScript& script) {
    return offered == Providers::kCompleted && !IsProviderCompleted(GetConfiguration(), script.provider);
  });
  return scripts;
}

class ChooserDialog : public XModalDialog {
 public:
  ChooserDialog(HWND owner, Providers offered, std::string selected)
      : XModalDialog(kChooserDialog, owner), file_name(std::move(selected)), offered_(offered) {}

  const MessageMap& Messages() override {
    static const MessageMap map{XModalDialog::Messages(), {OnCommand(kMoreButton, &ChooserDialog::OnMore)}};
    return map;
  }

  std::string file_name;

 private:
  bool OnInitDialog() override {
    const bool result = XModalDialog::OnInitDialog();
    Fill();
    return result;
  }

  void Fill() {
    scripts_ = ListOffered(offered_);
    combo_.ResetContent();
    for (const InstalledScript& script : scripts_)
      combo_.AddString(FormatRes(text::kProviderItem, script.title, script.file_name));
    // The file name decides first, then the account's provider, then the first item. After an
    // installation file_name is the new script, so this selects it.
    auto chosen = std::ranges::find(scripts_, file_name, &InstalledScript::file_name);
    if (chosen == scripts_.end())
      chosen = std::ranges::find(scripts_, GetConfiguration().account.provider, &InstalledScript::provider);
    combo_.SetCurSel(chosen == scripts_.end() ? 0 : static_cast<int>(chosen - scripts_.begin()));
  }

  void OnMore() {
    const std::optional<std::string> installed = AddFromBundle(m_hWnd, BundleKind::kAccessScripts);
    if (!installed) return;
    file_name = *installed;
    // A script just installed may not count as completed. Under kCompleted it would be missing
    // from the list that Fill builds next, and could not be selected.
    offered_ = Providers::kAll;
    Fill();
    combo_.SetFocus();  // Enter goes on now
  }

  void OnOK() override {
    // With an empty list nothing is selected and the index is negative, so OK leaves the dialog
    // open.
    if (combo_.GetCurSel() < 0) return;
    file_name = scripts_.at(combo_.GetCurSel()).file_name;
    EndDialog(IDOK);
  }

  Providers offered_;
  std::vector<InstalledScript> scripts_;
  XComboBox combo_{*this, kProviderCombo};
};

}  // namespace

std::optional<std::string> AddFromBundle(HWND owner, BundleKind kind) {
  BundleFile bundle;
  if (!bundle.Load(kind == BundleKind::kTariffs ? kTariffBundle : kAccessBundle)) return std::nullopt;
  BundleDialog dialog(owner, kind, bundle);
  // The result of DoModal is not needed: first_installed is set only if something was installed.
  dialog.DoModal();
  return dialog.first_installed;
}

std::optional<std::string> ChooseProvider(HWND owner, Providers offered, const std::string& selected) {
  // This loses its value only if the bundle dialog ran and installed nothing. An empty `selected`
  // is still a value, and lets the chooser fall back to the account's provider.
  std::optional<std::string> first = selected;
  if (ListOffered(offered).empty()) {
    first = AddFromBundle(owner, BundleKind::kAccessScripts);
    offered = Providers::kAll;
  }
  if (!first) return std::nullopt;
  ChooserDialog dialog(owner, offered, *first);
  return dialog.DoModal() == IDOK ? std::optional(dialog.file_name) : std::nullopt;
}

}  // namespace duvariv
