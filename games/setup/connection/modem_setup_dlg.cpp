/*
 * Shows either the system's modems or the TAPI lines and lets the user pick one for
 * settings().modem. RefreshModems fills modems_ and the list row by row and selects the stored
 * modem again; ShowModemInfo then shows the details and ShowSpeeds the rates. A selection changes
 * settings().modem at once, while the prefix, the init string and the chosen speed are read from
 * the controls on OK. With TAPI the details are hidden and fixed values are stored for them.
 */
#include "games/setup/connection/modem_setup_dlg.h"

#include "outside/languages/english/setup.h"
#include "platform/base/letters.h"
#include "platform/lines/dialogs/line_dialogs.h"
#include "platform/lines/modem_list.h"
#include "platform/lines/tapi/tapi.h"

namespace games {
namespace {

constexpr DWORD kFastestPort = 115200;
constexpr DWORD k56kLine = 56000, k56kPort = 57600;  // Such a modem names its line's rate, which no port has.

// In the order of their models. They are not probed yet.
std::vector<CTSLineDevice> SystemModems(const std::string& fallback_file) {
  std::vector<CTSLineDevice> modems;
  // The positions have no known end, so the first one that fails to load ends the search. An entry
  // without a model is skipped and doesn't end it.
  for (DWORD position = 0;; position++) {
    CTSLineDevice modem;
    if (!modem.Load(position, fallback_file, CTSLineDevice::Lookup::kByPosition)) break;
    if (!modem.model.empty()) modems.push_back(std::move(modem));
  }
  // From here on a row is no longer the system's position, so ShowModemInfo loads a modem by its
  // index. Equal models keep their order.
  std::ranges::stable_sort(modems, {}, &CTSLineDevice::model);
  return modems;
}

std::vector<CTSLineDevice> GetTapiModems() {
  constexpr DWORD kOldestVersion = 0x10000, kNewestVersion = 0x20000;
  std::vector<CTSLineDevice> modems;
  HLINEAPP tapi = nullptr;
  DWORD lines = 0;
  // If TAPI doesn't start, the list is empty and there is nothing to shut down.
  if (lineInitialize(&tapi, {}, "TAPI Test", &lines) != 0) return modems;
  for (DWORD line = 0; line < lines; line++) {
    DWORD version = 0;
    LINEDEVCAPS capabilities;
    // The order matters: the capabilities are asked for only once a version is agreed. A line that
    // fails any of the three tests is passed over, and the others are still listed.
    if (lineNegotiateAPIVersion(tapi, line, kOldestVersion, kNewestVersion, &version) != 0 ||
        lineGetDevCaps(tapi, line, &capabilities) != 0 || !(capabilities.dwMediaModes & LINEMEDIAMODE_INTERACTIVEVOICE))
      continue;
    modems.push_back({.model = capabilities.line_name, .max_speed = capabilities.dwMaxRate});
  }
  lineShutdown(tapi);
  return modems;
}

// "/dev/ttyUSB0" tells a user more than the number of the port.
std::string DeviceOf(const CTSLineDevice& modem) {
  // The device is shown only if the installed modem still has the same port; otherwise the port's
  // own name has to do.
  const std::optional<ModemInfo> installed = FindModem(modem.model);
  return installed && installed->port == modem.port_name ? installed->device : modem.port_name;
}

}  // namespace

const MessageMap& CModemSetupDlg::Messages() {
  using Self = CModemSetupDlg;
  static const MessageMap map{CTSDialog::Messages(),
                              {
                                  OnControl(kModemList, skin::kChanged, &Self::OnClickModemslist),
                                  OnCommand(kModemsButton, &Self::OnClickModemAdd),
                                  OnCommand(kRefreshButton, &Self::RefreshModems),
                                  OnCommand(kCompression, &Self::OnClickModemCompression),
                                  OnCommand(kUseTapi, &Self::OnClickUseTapi),
                                  OnCommand(kOkButton, &Self::OnClickModemClose),
                                  OnControl(kPrefixBox, skin::kGotFocus, &Self::OnGotFocusModemDialprefix),
                                  OnControl(kInitBox, skin::kGotFocus, &Self::OnGotFocusInitstring),
                              }};
  return map;
}

skin::Form CModemSetupDlg::Layout() {
  using namespace skin;
  constexpr int kWidth = 420, kListHeight = 4 * kRowHeight + kGrid;
  prefix_.SetFilter(kDialPrefixCharacters);
  Items speeds;
  for (Speed& speed : speeds_) speeds.push_back(Put(speed.radio, speed.id, std::to_string(speed.rate)).Grow());
  return Popup(
      Title(text::kBillingModemTitle),
      {Note(text::kModemSetupNote),
       Row({Put(list_, kModemList), Put(refresh_, kRefreshButton).Tip(text::kModemSetupRefreshTip)})
           .Height(kListHeight),
       Put(tapi_, kUseTapi, text::kModemSetupTapi),
       Field(text::kModemSetupPrefix, Put(prefix_, kPrefixBox).Tip(text::kModemSetupPrefixTip)),
       Field(Label(text::kModemSetupInit, kInitLabel), Put(init_, kInitBox).Tip(text::kModemSetupInitTip)),
       Field(Label(text::kModemSetupPort, kPortLabel), Put(port_, kPortText)),
       Field(Label(text::kModemSetupCompatibility, kCompatibilityLabel), Put(compatibility_, kCompatibilityText)),
       Field(Label(text::kModemSetupMaxSpeed, kMaxSpeedLabel), Put(max_speed_, kMaxSpeedText)),
       Label(text::kModemSetupSpeed, kSpeedLabel), Row(std::move(speeds)),
       Put(compression_, kCompression, text::kModemSetupCompression)},
      {Button(kModemsButton, text::kModemSetupModems).Tip(text::kModemSetupModemsTip),
       Button(kOkButton, text::kOk).Default()},
      {kWidth, 0});
}

bool CModemSetupDlg::OnInitDialog() {
  InitDialog();
  // The box must be set first, because OnClickUseTapi reads it to decide which list to fill.
  tapi_.SetValue(settings().modem.use_tapi != 0);
  OnClickUseTapi();
  prefix_.SetText(settings().modem.dial_prefix);
  return true;
}

void CModemSetupDlg::OnClickUseTapi() {
  RefreshModems();
  RefreshTapiOption();
}

void CModemSetupDlg::RefreshModems() {
  modems_ = tapi_.GetValue() ? GetTapiModems() : SystemModems(settings().config_path);
  list_.ResetContent();
  for (const CTSLineDevice& modem : modems_) list_.AddItem(skin::Escape(modem.model));
  const auto stored = std::ranges::find_if(modems_, [&](const CTSLineDevice& modem) {
    return settings().modem.Same(modem, true) == ModemDifference::kNone;
  });
  // A stored modem that isn't in the list gives way to row 0, which then counts as a new selection
  // and brings its own settings. One that is found keeps the stored settings.
  list_.SetListIndex(stored == modems_.end() ? 0 : int(stored - modems_.begin()));
  if (!tapi_.GetValue()) ShowModemInfo(stored == modems_.end());
}

// TAPI drives the modem itself.
void CModemSetupDlg::RefreshTapiOption() {
  const bool shown = !tapi_.GetValue();
  // The prefix isn't among these, since it is stored with TAPI as well.
  for (const unsigned id : {kInitLabel, kInitBox, kPortLabel, kPortText, kCompatibilityLabel, kCompatibilityText,
                            kMaxSpeedLabel, kMaxSpeedText, kSpeedLabel, kCompression})
    Find<skin::Control>(id)->SetVisible(shown);
  for (Speed& speed : speeds_) speed.radio.SetVisible(shown);
}

// The pointer leads into modems_, so it is void after the next RefreshModems. It is null when no
// row is selected.
CTSLineDevice* CModemSetupDlg::SelectedModem() {
  const int row = list_.GetListIndex();
  return row == CTSListBox::kNone ? nullptr : &modems_[std::size_t(row)];
}

void CModemSetupDlg::ShowModemInfo(bool new_selection) {
  CTSLineDevice& stored = settings().modem;
  CTSLineDevice* const modem = SelectedModem();
  if (modem && tapi_.GetValue()) return stored.AssignDetected(*modem);
  std::string verdict = LoadLangString(text::kModemSetupNone);
  if (modem) {
    // Probing waits until a modem is selected. The result goes into the entry in modems_, so a
    // modem that has been detected isn't loaded again.
    if (modem->detection == Detection::kNotDetected)
      (void)modem->Load(modem->index, settings().config_path, CTSLineDevice::Lookup::kByIndex);
    // This must come before the verdict below, which is read from the stored modem.
    stored.AssignDetected(*modem);
    if (new_selection) {
      stored.init_string = modem->init_string;
      stored.compression = modem->compression;
    }
    verdict = stored.GetDetectString();
    verdict[0] = ToUpper(verdict[0]);
  }
  compression_.SetEnabled(modem && !modem->compression.empty());
  compression_.SetValue(compression_.GetEnabled() && !stored.compression.empty());
  compatibility_.SetCaption(verdict);
  port_.SetCaption(modem ? DeviceOf(*modem) : LoadLangString(text::kModemSetupNoPort));
  max_speed_.SetCaption(std::to_string(modem ? modem->max_speed : 0));
  init_.SetText(stored.init_string);
  // A modem without a port counts as speed 0, which disables every rate.
  ShowSpeeds(modem && !modem->port_name.empty() ? modem->max_speed : 0, new_selection);
}

void CModemSetupDlg::ShowSpeeds(DWORD max_speed, bool new_selection) {
  // A maximum of 56000 becomes 57600, and 230400 is cut to 115200.
  const DWORD usable = max_speed == k56kLine ? k56kPort : std::min(max_speed, kFastestPort);
  DWORD& chosen = settings().modem.speed;
  // A stored rate survives if the modem can reach it. With 57600 usable, a stored 115200 drops to
  // 57600 and a stored 19200 stays, unless the modem is newly selected: then it becomes 57600 too.
  if (usable && (new_selection || usable < chosen)) chosen = usable;
  for (Speed& speed : speeds_) {
    speed.radio.SetEnabled(speed.rate <= usable);
    speed.radio.SetValue(usable && speed.rate == chosen);
  }
}

void CModemSetupDlg::OnClickModemCompression() {
  // Switching on stores the modem's own compression string, and an empty string means off.
  if (const CTSLineDevice* modem = SelectedModem())
    settings().modem.compression = compression_.GetValue() ? modem->compression : "";
}

void CModemSetupDlg::OnClickModemAdd() {
  if (InstallModem(m_hWnd)) RefreshModems();
}

void CModemSetupDlg::OnClickModemClose() {
  CTSLineDevice& stored = settings().modem;
  const bool tapi = tapi_.GetValue();
  // Without a modem the user must agree to go on, and anything but Yes leaves the dialog open with
  // the settings as they were.
  if (const CTSLineDevice* modem = SelectedModem())
    stored.AssignDetected(*modem);
  else if (ShowMessageBox(text::kModemSetupGoOnWithout, MessageStyle::kQuestion) == IDYES)
    stored.Clear();
  else
    return;

  const auto on = std::ranges::find_if(speeds_, [](const Speed& speed) { return speed.radio.GetValue(); });
  // These follow AssignDetected and Clear, so that neither can overwrite what the user set in the
  // dialog.
  stored.use_tapi = tapi;
  stored.speed = tapi || on == speeds_.end() ? kFastestPort : on->rate;
  stored.init_string = tapi ? "" : init_.GetText();
  stored.dial_prefix = prefix_.GetText();
  if (tapi) stored.hardware_id = "TAPI device";
  // This comes last because the page closes the dialog when it gets the message.
  SendQuit(0);
}

}  // namespace games
