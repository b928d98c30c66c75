#include "duvariv/dial/windows/connection_editor.h"

#include <algorithm>

#include "duvariv/costs/carrier_table.h"
#include "duvariv/costs/tariff_files.h"
#include "duvariv/dial/connections/provider_setup.h"
#include "duvariv/dial/windows/connection_commands.h"
#include "duvariv/dial/windows/line_fields.h"
#include "duvariv/dial/windows/provider_chooser.h"
#include "duvariv/dial/windows/strings.h"
#include "duvariv/shell/app/program.h"
#include "platform/dialogs/dialog_table.h"
#include "uikit/dialogs/alerts.h"
#include "uikit/dialogs/xdialog.h"

namespace duvariv {
namespace {

using namespace layout;

enum : unsigned {
  kEditorDialog = 1300,
  kInstallModem = 1301,
  kName = 1302,
  kOwnDialler = 1303,
  kModem = 1304,
  kIsdn = 1305,
  kProvider = 1306,
  kChangeProvider = 1307,
  kPop = 1308,
  kNumber = 1309,
  kTariff = 1310,
  kMoreTariffs = 1311,
};

const DialogTable kEditor{
    kEditorDialog,
    "",
    Row{Label{"&Name:"}, Edit{kName}},
    Row{Label{"Access provider:"}, Edit{kProvider}.ReadOnly().NoTab(), Button{kChangeProvider, "&Change..."}},
    Row{Label{"&Modem:"}, Combo{kModem}.Width(36), Button{kInstallModem, "Instal&l Modem..."}},
    Row{Label{""}, Check{kIsdn, "&ISDN modem"}, Check{kOwnDialler, "&Use Larkmoor dialler"}},
    Row{Label{"&Place to dial:"}, Combo{kPop}},
    Row{Label{"Phone num&ber:"}, Edit{kNumber}},
    Row{Label{"&Tariff:"}, Combo{kTariff}, Button{kMoreTariffs, "M&ore..."}},
    Buttons{Button{IDOK, "&Save"}, IDCANCEL, ID_HELP},
};

class ConnectionEditor : public XModalDialog {
 public:
  ConnectionEditor(HWND owner, unsigned title, ConnectionEntry connection, std::string stored_name,
                   std::optional<ProviderSetUp> set_up)
      : XModalDialog(kEditorDialog, owner),
        title_(title),
        connection_(std::move(connection)),
        stored_name_(std::move(stored_name)),
        set_up_(std::move(set_up)) {}

  const MessageMap& Messages() override {
    static const MessageMap map{XModalDialog::Messages(),
                                {
                                    OnCommand(kChangeProvider, &ConnectionEditor::OnChangeProvider),
                                    OnCommand(kInstallModem, &ConnectionEditor::OnInstallModem),
                                    OnCommand(kIsdn, &ConnectionEditor::OnIsdn),
                                    OnCommand(kMoreTariffs, &ConnectionEditor::OnMoreTariffs),
                                    OnControl(kModem, CBN_SELCHANGE, &ConnectionEditor::OnModem),
                                    OnControl(kPop, CBN_SELCHANGE, &ConnectionEditor::OnPop),
                                    OnControl(kTariff, CBN_SELCHANGE, &ConnectionEditor::OnTariff),
                                }};
    return map;
  }
  std::optional<std::string> Run() {
    if (DoModal() == IDOK) return connection_.name;
    if (set_up_) DropSetUp(configuration_, *set_up_);
    return std::nullopt;
  }

 private:
  bool OnInitDialog() override;
  void GetInvalidControl(InvalidField& invalid) override;
  void OnOK() override;
  void OnChangeProvider();
  void OnModem();
  void OnMoreTariffs();
  void OnInstallModem() {
    line_.InstallModem(m_hWnd);
    OnModem();
  }
  void OnIsdn() { line_.OnIsdnChanged(); }
  void OnPop() { line_.OnPopChosen(); }
  void OnTariff() { connection_.tariff = tariff_.GetLBText(tariff_.GetCurSel()); }
  void ShowProvider();
  void FillTariffs();
  bool MayTakeName(const std::string& name);

  Configuration& configuration_ = GetConfiguration();
  const unsigned title_;
  ConnectionEntry connection_;
  const std::string stored_name_;
  std::optional<ProviderSetUp> set_up_;  // of a provider that was chosen for this connection
  std::string provider_tag_, missing_modem_;
  XEdit name_{*this, kName, {.limit = 64}}, provider_{*this, kProvider, {.grey_read_only = true}};
  XEdit number_{*this, kNumber, {.limit = 128, .filter = kFilterDigits | kFilterExtra, .extra = " +-(),*#"}};
  XComboBox modem_{*this, kModem}, pop_{*this, kPop}, tariff_{*this, kTariff};
  XCheckBox isdn_{*this, kIsdn}, own_dialler_{*this, kOwnDialler};
  LineFields line_{configuration_, {modem_, isdn_, pop_, number_}};
};

bool ConnectionEditor::OnInitDialog() {
  const bool result = XModalDialog::OnInitDialog();
  Dialler* dialler = configuration_.dialler;
  SetWindowText(LoadString(title_));
  name_.SetText(connection_.name);
  ::EnableWindow(GetDlgItem(kInstallModem), dialler);
  const std::optional<DialUpEntry> entry = dialler ? dialler->FindEntry(connection_.name) : std::nullopt;
  if (entry && !connection_.is_direct && !std::ranges::count(dialler->ListModems(), entry->modem))
    missing_modem_ = entry->modem;
  own_dialler_.SetCheck(dialler && dialler->CanRunBuiltInScript() && (!entry || entry->uses_built_in_script));
  ShowProvider();
  line_.Show(connection_);
  if (!missing_modem_.empty()) modem_.SetCurSel(-1);  // the user has to choose
  if (pop_.GetCurSel() < 0 && number_.GetText().empty() && pop_.SetCurSel(0) == 0) OnPop();
  OnModem();
  return result;
}

void ConnectionEditor::ShowProvider() {
  ScriptUser nobody;
  const auto header = ScriptFile(configuration_, connection_.access_script, nobody).Compile(RunMode::kHeader);
  provider_.SetText(header ? header->title : "");
  provider_tag_ = header ? header->provider : "";
  if (header) connection_.country = header->country;
}

void ConnectionEditor::OnChangeProvider() {
  std::optional<ProviderSetUp> chosen = ChooseAndAskForProvider(m_hWnd, connection_.access_script);
  if (!chosen) return;
  if (set_up_ && set_up_->script == chosen->script)
    chosen->is_copy = set_up_->is_copy;
  else if (set_up_)
    DropSetUp(configuration_, *set_up_);
  set_up_ = std::move(chosen);
  if (set_up_->script == connection_.access_script) return;
  connection_.access_script = set_up_->script;
  ShowProvider();
  line_.ChangeScript(set_up_->script);
  if (!set_up_->can_dial) modem_.SetCurSel(modem_.GetCount() - 1);  // the direct connection
  OnModem();
}

void ConnectionEditor::OnModem() {
  line_.OnModemChosen();
  own_dialler_.EnableWindow(!line_.IsDirect() && configuration_.dialler->CanRunBuiltInScript());
  connection_.SetDirect(configuration_, line_.IsDirect());
  FillTariffs();
}

void ConnectionEditor::FillTariffs() {
  tariff_.ResetContent();
  for (const CarrierId usual : {kFreeCarrier, kUnknownCarrier}) tariff_.AddString(CarrierTable().NameOf(usual));
  for (const std::string& title : ListTariffTitles(configuration_.folder())) tariff_.AddString(title);
  tariff_.SelectString(connection_.tariff);
}

void ConnectionEditor::OnMoreTariffs() {
  if (const std::optional<std::string> file = AddFromBundle(m_hWnd, BundleKind::kTariffs))
    connection_.tariff = ReadTariffTitle(configuration_.folder() + *file);
  FillTariffs();
}

void ConnectionEditor::GetInvalidControl(InvalidField& invalid) {
  const std::string name = name_.GetCollapsedText();
  if (!IsConnectionName(name) || (!line_.IsDirect() && !configuration_.dialler->IsValidEntryName(name)))
    name_.SetError(invalid, title_, text::kInvalidConnectionName);
  if (!line_.IsDirect()) number_.RequireText(invalid, title_, text::kPhoneNumberBlank, number_.GetCollapsedText());
}

bool ConnectionEditor::MayTakeName(const std::string& name) {
  const bool is_taken = !EqualsNoCase(name, stored_name_) && !AccessScriptOf(configuration_, name).empty();
  return !is_taken || AlertAskId(m_hWnd, title_, FormatRes(text::kReplaceConnection, name)) == IDYES;
}

void ConnectionEditor::OnOK() {
  if (!Validate()) return;
  if (provider_tag_.empty()) return OnChangeProvider();
  if (modem_.GetCurSel() < 0) {
    line_.OfferToInstall(m_hWnd, missing_modem_);
    return OnModem();
  }
  if (!MayTakeName(name_.GetCollapsedText())) return;
  connection_.name = name_.GetCollapsedText();
  connection_.is_isdn = isdn_.GetCheck();
  connection_.point_of_presence = line_.Pop();
  const DialUpEntry entry{line_.Modem(), number_.GetCollapsedText(), own_dialler_.GetCheck() != 0};
  if (!connection_.is_direct && !configuration_.dialler->CreateOrUpdateEntry(m_hWnd, connection_, entry)) return;
  RenameConnection(configuration_, stored_name_, connection_.name);
  if (!connection_.Save(configuration_)) return;
  const bool has_provider =
      set_up_ ? CompleteProvider(configuration_, *set_up_) : SetCurrentProvider(configuration_, provider_tag_);
  if (has_provider) LogLocalNames(configuration_);
  configuration_.account.script = connection_.access_script;
  EndDialog(IDOK);
}

}  // namespace

std::optional<std::string> RunConnectionEditor(HWND owner, unsigned title, ConnectionEntry connection,
                                               const std::string& stored_name, std::optional<ProviderSetUp> set_up) {
  return ConnectionEditor(owner, title, std::move(connection), stored_name, std::move(set_up)).Run();
}

}  // namespace duvariv
