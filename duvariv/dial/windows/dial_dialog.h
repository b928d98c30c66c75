// The window in which a connection is chosen, dialled and hung up. The call itself belongs to a DialSession, which
// lives on while the program is online.
#pragma once

#include <optional>
#include <string>

#include "duvariv/dial/connections/dial_session.h"
#include "uikit/dialogs/xbuttons.h"
#include "uikit/dialogs/xcombo_box.h"
#include "uikit/dialogs/xdialog.h"
#include "uikit/dialogs/xedit.h"

namespace duvariv {

class DialDialog : public XModalDialog {
 public:
  enum class Mode {
    kAsk,        // waits for the user, or counts down
    kAutomatic,  // dials at once; after a dropped line, the same connection again
    kHangUp,
  };
  enum Control : unsigned {
    kDialog = 1220,
    kRedialNow = 1222,
    kRetries,
    kIdleTimeout,
    kDebugScript,
    kConnections,
    kNew,
    kEdit,
    kRemove,
    kStatusText,
    kStatusLine = 1232,
    kStartStop,
    kDelaySeconds,
    kDelay,
    kDetails,
    kModemLabel,
    kPopLabel,
    kCloseStop,
    kAutoExit,
    kRedialLine,
    kDetailsTop,
  };

  DialDialog(HWND owner, Configuration& configuration, DialSession& session, Mode mode);

  // True once the connection is up; in kHangUp mode, once it is down.
  bool RunModal() { return DoModal() == IDOK; }
  // Another program wants this connection ("" for any). False while a call is being made.
  bool TakeRequest(const std::string& connection);
  void ShowLine(std::string_view text);

  const MessageMap& Messages() override;

 private:
  bool OnInitDialog() override;
  void GetInvalidControl(InvalidField& invalid) override;
  void OnOK() override;
  void OnCancel() override;
  void OnCloseOrStop();
  void OnClose();
  void OnStartOrStop();
  void OnRedialNow();
  void OnDetails();
  void OnMaintain(UINT button);
  void OnConnectionChosen();
  void OnTimer(UINT timer);
  HBRUSH OnCtlColor(HDC dc, HWND control, UINT kind);

  void FillConnections();
  bool SaveSettings();
  void StartCountdown();
  int SecondsLeft() const;
  void ShowDetails();
  void ShowState();
  void ShowStatusLines();
  void FollowSession();

  Configuration& configuration_;
  DialSession& session_;
  const Mode mode_;
  DialSettings settings_;
  ConnectionEntry selected_;
  std::optional<DWORD> countdown_start_;
  std::optional<int> end_code_;  // once the call has been hung up
  bool is_in_session_ = false;   // a call of the session hasn't returned yet
  int full_height_ = 0;

  XComboBox connections_{*this, kConnections};
  XEdit retries_{*this, kRetries, {.limit = 4, .filter = kFilterDigits}};
  XEdit idle_timeout_{*this, kIdleTimeout, {.limit = 4, .filter = kFilterDigits}};
  XEdit delay_seconds_{*this, kDelaySeconds, {.limit = 4, .filter = kFilterDigits}};
  XEdit status_text_{*this, kStatusText, {.select_on_tab = false}};
  XCheckBox delay_{*this, kDelay}, debug_script_{*this, kDebugScript}, auto_exit_{*this, kAutoExit};
};

}  // namespace duvariv
