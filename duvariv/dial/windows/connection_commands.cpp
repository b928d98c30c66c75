#include "duvariv/dial/windows/connection_commands.h"

#include "core/app/user_rights.h"
#include "duvariv/dial/connections/provider_setup.h"
#include "duvariv/dial/windows/connection_editor.h"
#include "duvariv/dial/windows/online_state.h"
#include "duvariv/dial/windows/provider_chooser.h"
#include "duvariv/dial/windows/script_dialogs.h"
#include "duvariv/dial/windows/strings.h"
#include "duvariv/shell/app/program.h"
#include "platform/dialogs/dialog_table.h"
#include "uikit/dialogs/alerts.h"
#include "uikit/dialogs/xdialog.h"
#include "uikit/lists/xlist_box.h"

namespace duvariv {
namespace {

using namespace layout;

bool MayChangeConnections() { return GetUserRights().Check(kAlterDialling, text::kConnectionsTitle); }

bool MayChange(HWND owner, const std::string& name) {
  if (!MayChangeConnections()) return false;
  if (!GetOnlineState().IsOnline() || !EqualsNoCase(name, CurrentConnectionName(GetConfiguration()))) return true;
  AlertWarnId(owner, text::kConnectionsTitle, AlertRequest(text::kConnectionInUse));
  return false;
}

bool TakeIntoUse(const std::optional<std::string>& name) {
  if (name && !GetOnlineState().IsOnline()) SetCurrentConnectionName(GetConfiguration(), *name);
  return name && GetConfiguration().settings().Save();
}

// Setting a connection up makes its provider the current one, even if another connection stays in use.
bool RunEditor(HWND owner, unsigned title, const ConnectionEntry& connection, const std::string& stored_name,
               const std::optional<ProviderSetUp>& set_up = {}) {
  const bool is_saved = TakeIntoUse(RunConnectionEditor(owner, title, connection, stored_name, set_up));
  UseProviderOfCurrentConnection(GetConfiguration());
  return is_saved;
}

// With a number if a connection has that name already.
std::string ProposeName(const std::string& title) {
  std::string name = title;
  for (int number = 2; !AccessScriptOf(GetConfiguration(), name).empty(); ++number)
    name = title + " " + std::to_string(number);
  return name;
}

enum : unsigned { kConnectionsDialog = 2720, kList, kNew, kEdit, kRemove, kListLabel };

const DialogTable kConnections{
    kConnectionsDialog,
    "Connections",
    Label{kListLabel, "&Connections; the selected one is used for going online:"},
    Row{List{kList}.Lines(8).Width(44),
        Buttons{Button{kNew, "&New..."}, Button{kEdit, "&Edit..."}, Button{kRemove, "Remo&ve..."}}.Stacked()},
    Buttons{Button{IDOK, "Close"}, ID_HELP},
};

class ConnectionsDialog : public XModalDialog {
 public:
  explicit ConnectionsDialog(HWND owner) : XModalDialog(kConnectionsDialog, owner) {}

  const MessageMap& Messages() override {
    static const MessageMap map{XModalDialog::Messages(),
                                {
                                    OnCommandRange(kNew, kRemove, &ConnectionsDialog::OnButton),
                                    OnControl(kList, LBN_DBLCLK, &ConnectionsDialog::OnDoubleClick),
                                    OnControl(kList, LBN_SELCHANGE, &ConnectionsDialog::OnSelect),
                                }};
    return map;
  }

 private:
  bool OnInitDialog() override {
    const bool result = XModalDialog::OnInitDialog();
    if (GetOnlineState().IsOnline()) SetDlgItemText(m_hWnd, kListLabel, LoadString(text::kConnectionsOnline));
    Fill();
    return result;
  }
  void Fill() {
    list_.ResetContent();
    for (const std::string& name : ListConnections(GetConfiguration())) list_.AddString(name);
    list_.SetCurSel(std::max(list_.FindStringExact(-1, CurrentConnectionName(GetConfiguration())), 0));
    ::EnableWindow(GetDlgItem(kEdit), list_.GetCount() > 0);
    ::EnableWindow(GetDlgItem(kRemove), list_.GetCount() > 1);
    OnSelect();
  }
  std::string Selected() const { return list_.GetText(list_.GetCurSel()); }
  void OnSelect() { TakeIntoUse(Selected()); }
  void OnDoubleClick() { OnButton(kEdit); }
  void OnButton(UINT button) {
    const bool has_changed = button == kNew    ? NewConnection(m_hWnd)
                             : button == kEdit ? EditConnection(m_hWnd, Selected())
                                               : AskToRemoveConnection(m_hWnd, Selected());
    if (has_changed) Fill();
  }

  XListBox list_{*this, kList};
};

}  // namespace

std::optional<ProviderSetUp> ChooseAndAskForProvider(HWND owner, const std::string& selected) {
  ScriptDialogs questions(owner);
  std::optional<std::string> script = selected;
  while ((script = ChooseProvider(owner, Providers::kAll, *script))) {
    auto set_up = *script == selected
                      ? AskForProvider(GetConfiguration(), questions, *script, Questions::kUnlessCompleted)
                      : AskForNewProvider(GetConfiguration(), questions, *script);
    if (set_up) return set_up;
  }
  return std::nullopt;
}

bool NewConnection(HWND owner) {
  const auto set_up = MayChangeConnections() ? ChooseAndAskForProvider(owner, "") : std::nullopt;
  if (!set_up) return false;
  ConnectionEntry connection;
  connection.Load(GetConfiguration(), ProposeName(set_up->title));
  connection.access_script = set_up->script;
  if (!set_up->can_dial) connection.SetDirect(GetConfiguration(), true);
  const bool is_first = ListConnections(GetConfiguration()).empty();
  if (is_first) AlertInfoId(owner, text::kDialupAccessTitle, AlertRequest(text::kPleaseConfigure));
  return RunEditor(owner, is_first ? text::kConnectionsTitle : text::kNewConnectionTitle, connection, "", set_up);
}

bool EditConnection(HWND owner, const std::string& name) {
  if (name.empty() || !MayChange(owner, name)) return false;
  ConnectionEntry connection;
  connection.Load(GetConfiguration(), name);
  return RunEditor(owner, text::kEditConnectionTitle, connection, name);
}

bool AskToRemoveConnection(HWND owner, const std::string& name) {
  if (!MayChange(owner, name) ||
      AlertAskId(owner, text::kConnectionsTitle, FormatRes(text::kRemoveConnectionQuestion, name)) != IDYES)
    return false;
  RemoveConnection(GetConfiguration(), name);
  return true;
}

bool RunConnectionsDialog(HWND owner) {
  ConnectionsDialog(owner).DoModal();
  UseProviderOfCurrentConnection(GetConfiguration());
  return true;
}

bool ConfigureProvider(HWND owner) {
  Configuration& configuration = GetConfiguration();
  ScriptDialogs questions(owner);
  std::string script = AccessScriptOf(configuration, CurrentConnectionName(configuration));
  if (script.empty()) script = ChooseProvider(owner, Providers::kAll, "").value_or("");
  if (script.empty() || !RunAccessScriptSetup(configuration, questions, script, Questions::kAlways)) return false;
  LogLocalNames(configuration);
  return true;
}

}  // namespace duvariv
