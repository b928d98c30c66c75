// Choosing a carrier, and saying which one each connection uses.
#include <algorithm>
#include <array>
#include <numeric>

#include "duvariv/costs/tariff_cache.h"
#include "duvariv/costs/tariff_files.h"
#include "duvariv/costs/windows/cost_dialogs.h"
#include "duvariv/costs/windows/strings.h"
#include "duvariv/dial/connections/connection_entry.h"
#include "duvariv/dial/windows/provider_chooser.h"
#include "duvariv/shell/app/program.h"
#include "platform/base/resources.h"
#include "platform/dialogs/dialog_table.h"
#include "uikit/dialogs/xdialog.h"
#include "uikit/lists/xlist_box.h"

namespace duvariv {
namespace {

using namespace layout;

// Returns the title of the first tariff that was installed.
std::optional<std::string> InstallTariffs(HWND owner) {
  const std::optional<std::string> file = AddFromBundle(owner, BundleKind::kTariffs);
  // Nothing was added, so the callers leave everything as it was.
  if (!file) return std::nullopt;
  GetTariffs().ForgetMissing();
  return ReadTariffTitle(GetConfiguration().folder() + *file);
}

// The controls are numbered upwards from the dialog, so the list is 2901 and the button 2902.
enum : unsigned { kCarrierDialog = 2900, kCarrierList, kMoreButton };

const DialogTable kCarrierTable{
    kCarrierDialog,
    "",
    Label{"New carrier"},
    Row{List{kCarrierList}.Lines(10).Width(44),
        Buttons{IDOK, IDCANCEL, ID_HELP, Button{kMoreButton, "&More..."}}.Stacked()},
};

// The member carrier goes both ways: it holds the title to select at the start, and OnOK replaces
// it with the chosen one. The caller should read it after DoModal has returned IDOK.
class CarrierDialog : public XModalDialog {
 public:
  CarrierDialog(HWND owner, unsigned title, std::string selected)
      : XModalDialog(kCarrierDialog, owner), carrier(std::move(selected)), title_(title) {}

  const MessageMap& Messages() override {
    static const MessageMap map{
        XModalDialog::Messages(),
        {OnCommand(kMoreButton, &CarrierDialog::OnMore), OnControl(kCarrierList, LBN_DBLCLK, &CarrierDialog::OnOK)}};
    return map;
  }

  std::string carrier;

 private:
  bool OnInitDialog() override {
    const bool result = XModalDialog::OnInitDialog();
    SetWindowText(LoadString(title_));
    Fill(carrier);
    return result;
  }

  void Fill(const std::string& selected) {
    list_.ResetContent();
    for (const std::string& title : ListTariffTitles(GetConfiguration().folder())) list_.AddString(title);
    // FindStringExact gives -1 for a title that is not in the list, and the first line is selected
    // instead. In an empty list nothing gets selected, which OnOK has to allow for.
    list_.SetCurSel(std::max(list_.FindStringExact(-1, selected), 0));
  }

  void OnMore() {
    const std::optional<std::string> installed = InstallTariffs(m_hWnd);
    if (!installed) return;
    // Reads the titles from the folder again, as more than one may have come in, and selects the
    // new one.
    Fill(*installed);
    list_.SetFocus();  // Enter goes on now
  }

  void OnOK() override {
    // Without a selection there is nothing to return, so the dialog stays open.
    if (list_.GetCurSel() < 0) return;
    carrier = list_.GetText(list_.GetCurSel());
    EndDialog(IDOK);
  }

  const unsigned title_;
  XListBox list_{*this, kCarrierList};
};

enum : unsigned { kAssociationDialog = 2840, kConnectionList, kAlterButton, kAlterAllButton, kCarriersLabel };

const DialogTable kAssociationTable{
    kAssociationDialog,
    "Associate carriers and connections",
    Row{Label{"Connection &names"}.Width(34), Label{kCarriersLabel, "and associated carriers"}},
    List{kConnectionList}.Multiple().Style(LBS_OWNERDRAWFIXED).Lines(8).Width(72),
    Row{Button{kAlterButton, "Alter &Carrier"}, Button{kAlterAllButton, "&Alter All"}, Space{}},
    Buttons{IDOK, IDCANCEL, ID_HELP},
};

// Changes are made to the entries in connections_ and reach the configuration when OK is pressed;
// cancelling drops them. A line's index in the list is also its index in connections_, so the list
// has to stay in the order in which Fill adds the lines.
class AssociationDialog : public XModalDialog {
 public:
  explicit AssociationDialog(HWND owner) : XModalDialog(kAssociationDialog, owner) {
    for (const std::string& name : ListConnections(GetConfiguration()))
      connections_.emplace_back().Load(GetConfiguration(), name);
  }

  const MessageMap& Messages() override {
    static const MessageMap map{XModalDialog::Messages(),
                                {
                                    OnCommand(kAlterButton, &AssociationDialog::OnAlter),
                                    OnCommand(kAlterAllButton, &AssociationDialog::OnAlterAll),
                                    OnControl(kConnectionList, LBN_DBLCLK, &AssociationDialog::OnAlter),
                                    OnControl(kConnectionList, LBN_SELCHANGE, &AssociationDialog::EnableButtons),
                                }};
    return map;
  }

 private:
  bool OnInitDialog() override {
    const bool result = XModalDialog::OnInitDialog();
    // The distance from the inside left edge of the list to the label above the carriers, used as
    // the tab stop so that the carriers stand under that label. With the label at 300 and the list
    // at 120 on the screen, the stop is 180.
    const int carriers_left = ::GetWindowRect(GetDlgItem(kCarriersLabel)).left - list_.ClientToScreen({}).x;
    list_.tab_stops().Set(std::array{carriers_left}, false);
    Fill({0});
    return result;
  }

  void Fill(const std::vector<int>& selection) {
    list_.ResetContent();
    // The tab moves the carrier to the stop set in OnInitDialog.
    for (const ConnectionEntry& connection : connections_) list_.AddString(connection.name + '\t' + connection.tariff);
    // A list with multiple selection takes its lines one at a time. Selecting them this way sends
    // no LBN_SELCHANGE, so the buttons have to be updated explicitly afterwards.
    for (const int index : selection) list_.SendMessage(LB_SETSEL, true, index);
    EnableButtons();
  }

  void EnableButtons() {
    ::EnableWindow(GetDlgItem(kAlterButton), !list_.GetSelection().empty());
    ::EnableWindow(GetDlgItem(kAlterAllButton), connections_.size() > 1);
  }

  void OnAlter() { Alter(text::kCarrierOfSelectedTitle, list_.GetSelection()); }

  void OnAlterAll() {
    std::vector<int> all(connections_.size());
    // Makes the indexes 0, 1, 2 and so on, the same form in which the list reports its selection,
    // so both buttons can share Alter.
    std::iota(all.begin(), all.end(), 0);
    Alter(text::kCarrierOfAllTitle, all);
  }

  void Alter(unsigned title, const std::vector<int>& indexes) {
    // The first index is used below to find the carrier to start from, so there must be one. A
    // double click can get here with nothing selected.
    if (indexes.empty()) return;
    const std::optional<std::string> carrier = ChooseCarrier(m_hWnd, title, connections_[indexes.front()].tariff);
    if (!carrier) return;
    // All the chosen connections get the same carrier, whatever each had before.
    for (const int index : indexes) connections_[index].tariff = *carrier;
    // The list is cleared and filled again to show the new carriers, and the lines that were
    // selected are selected once more. After Alter All this is still the user's own selection, not
    // every line.
    Fill(list_.GetSelection());
  }

  void OnOK() override {
    // The first entry that cannot be saved ends the loop and keeps the dialog open. The entries
    // before it are already stored by then.
    for (const ConnectionEntry& connection : connections_)
      if (!connection.Save(GetConfiguration())) return;
    EndDialog(IDOK);
  }

  std::vector<ConnectionEntry> connections_;
  XListBox list_{*this, kConnectionList, {.multiple = true}};
};

}  // namespace

std::optional<std::string> ChooseCarrier(HWND owner, unsigned title, const std::string& selected) {
  // Starting from the caller's title means that the loop below is skipped when tariffs are already
  // installed. If there are none, it asks for some until a title can be listed, and cancelling
  // that leaves no value and ends the whole choice. A newly installed tariff replaces the caller's
  // title as the one to select.
  std::optional<std::string> first = selected;
  while (first && ListTariffTitles(GetConfiguration().folder()).empty()) first = InstallTariffs(owner);
  if (!first) return std::nullopt;
  CarrierDialog dialog(owner, title, *first);
  return dialog.DoModal() == IDOK ? std::optional(dialog.carrier) : std::nullopt;
}

bool RunAssociationDialog(HWND owner) { return AssociationDialog(owner).DoModal() == IDOK; }

}  // namespace duvariv
