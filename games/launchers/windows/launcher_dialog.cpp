#include "games/launchers/windows/launcher_dialog.h"

#include "games/launchers/settings/service_call.h"
#include "games/launchers/strings.h"
#include "outside/line/dial_up.h"
#include "outside/skin/pictures.h"
#include "platform/frame/win_app.h"

namespace games {
namespace {

constexpr SIZE kWindowSize{632, 452};

unsigned TextOfCallState(WPARAM state) {
  constexpr WPARAM kFirstPaused = 0x1000;
  if (state <= text::kCallWaitingForCallback - text::kCallOpeningPort) return text::kCallOpeningPort + unsigned(state);
  if (state >= kFirstPaused && state - kFirstPaused <= text::kCallPasswordExpired - text::kCallInteractive)
    return text::kCallInteractive + unsigned(state - kFirstPaused);
  if (state == RASCS_Connected) return text::kLauncherConnected;
  return state == RASCS_Disconnected ? text::kCallDisconnected : text::kCallUnknown;
}

}  // namespace

LauncherDialog::LauncherDialog(std::span<const std::string> arguments)
    : settings_(arguments), line_(settings_.takes_line ? outside::GameLine::Take() : nullptr) {}

LauncherDialog::~LauncherDialog() {
  HangUp();
  if (!helpers_.empty()) browser_.KeepFiles();
}

const MessageMap& LauncherDialog::Messages() {
  static const MessageMap map{Dialog::Messages(),
                              {
                                  On(WM_NCHITTEST, &LauncherDialog::OnHitTest),
                                  On(WM_TIMER, &LauncherDialog::OnRefreshTimer),
                                  On(kStartMessage, &LauncherDialog::OnStart),
                                  On(kStartPageMessage, &LauncherDialog::OnStartPage),
                                  On(kCallProgressMessage, &LauncherDialog::OnCallProgress),
                                  On(kCallResultMessage, &LauncherDialog::OnCallResult),
                                  On(kHelperEndedMessage, &LauncherDialog::OnHelperEnded),
                                  On(kUnrealEndedMessage, &LauncherDialog::OnUnrealEnded),
                                  OnCommand(kBackButton, &LauncherDialog::OnBack),
                                  OnCommand(kForwardButton, &LauncherDialog::OnForward),
                                  OnCommand(kPrintButton, &LauncherDialog::OnPrint),
                                  OnCommand(kReloadButton, &LauncherDialog::OnReload),
                                  OnCommand(kLaunchButton, &LauncherDialog::OnLaunch),
                                  OnCommand(kEndButton, &LauncherDialog::OnEnd),
                              }};
  return map;
}

skin::Form LauncherDialog::Layout() {
  using namespace skin;
  Items tools{Put(back_, kBackButton).Tip(text::kPageBack), Put(forward_, kForwardButton).Tip(text::kPageForward),
              Put(print_, kPrintButton).Tip(text::kPagePrint)};
  if (settings_.debug_controls || settings_.reload_button)
    tools.push_back(Put(reload_, kReloadButton).Tip(text::kPageReload));
  Item buttons =
      Buttons({Put(launch_, kLaunchButton, text::kLaunchGame).Disabled(),
               Put(end_, kEndButton, settings_.dial ? text::kQuitLauncher : text::kToNoticeboard).Disabled()});

  Items parts;
  if (settings_.debug_controls) parts.push_back(Put(address_box_, kAddressBox));
  parts.push_back(Put(browser_, kBrowser).Focused());
  parts.push_back(Row({Row(std::move(tools)).Gap(kGrid), Put(status_, kStatusLine, text::kLauncherIdle), buttons}));
  return Popup(Put(title_, kTitleLine), std::move(parts), {}, kWindowSize);
}

bool LauncherDialog::OnInitDialog() {
  SetClassIcon(m_hWnd, LoadIcon(picture::kSkinLogo));
  SetWindowText(LoadString(text::kLauncherTitle));
  browser_.ShowInterimPage("file:///blank.htm");
  SetRefreshTimer();
  PostMessage(kStartMessage);
  return true;
}

// The window has no caption, so it is dragged by any part that is no control.
int LauncherDialog::OnHitTest(POINT point) {
  const int part = OnNcHitTest(point);
  return part == HTCLIENT ? HTCAPTION : part;
}

void LauncherDialog::OnOK() {
  const std::string address = address_box_.GetText();
  if (!address.empty() && std::exchange(typed_address_, address) != address) browser_.Navigate(address);
}

void LauncherDialog::OnPrint() {
  if (!browser_.Print()) AfxMessageBox(LoadString(text::kPageNotPrinted));
}

void LauncherDialog::SetRefreshTimer() {
  if (settings_.refresh_milliseconds && helpers_.empty() && !unreal_)
    SetTimer(kRefreshTimer, settings_.refresh_milliseconds);
  else
    KillTimer(kRefreshTimer);
}

// A refresh must not cancel what is loading: a slow page, or a helper's file, would never arrive.
void LauncherDialog::OnRefreshTimer() {
  if (!game_running_ && !browser_.IsLoading()) browser_.Reload();
}

void LauncherDialog::OnEnd() {
  HangUp();
  EndDialog(IDOK);
}

void LauncherDialog::OnStart() {
  if (!settings_.dial || !outside::CallsThatAreUp().empty()) {
    PostMessage(kStartPageMessage);
    return;
  }
  browser_.ShowInterimPage(UsesCardBilling() ? "file:///conncc.htm" : "file:///connpayg.htm");
  if (!Dial()) PostMessage(kCallResultMessage, false);
}

void LauncherDialog::OnStartPage() {
  end_.SetEnabled(true);
  launch_.SetEnabled(settings_.launch_allowed);
  browser_.Navigate(settings_.StartPage(UsesCardBilling()));
}

bool LauncherDialog::Dial() {
  const auto report = [window = m_hWnd](RASCONNSTATE state, DWORD error) {
    ::PostMessage(window, kCallProgressMessage, state, LPARAM(error));
  };
  return RasDialA(ServiceCall(), report, &call_) == ERROR_SUCCESS;
}

LRESULT LauncherDialog::OnCallProgress(WPARAM state, LPARAM error) {
  ShowStatus(TextOfCallState(state));
  if (error || state == RASCS_Connected || state == RASCS_Disconnected)
    PostMessage(kCallResultMessage, !error && state == RASCS_Connected);
  return 0;
}

LRESULT LauncherDialog::OnCallResult(WPARAM is_up, LPARAM) {
  ShowStatus(is_up ? text::kLauncherConnected : text::kCallFailed);
  if (is_up) {
    PostMessage(kStartPageMessage);
  } else {
    HangUp();
    end_.SetEnabled(true);
  }
  return 0;
}

void LauncherDialog::HangUp() {
  if (call_) RasHangUpA(std::exchange(call_, 0));
}

}  // namespace games
