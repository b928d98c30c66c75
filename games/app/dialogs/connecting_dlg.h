// The progress window. It makes the connection, and shows the other steps that take a while.
#pragma once

#include "games/client/client_messages.h"
#include "games/client/dialogs/ts_dialog.h"

namespace games {

class CConnectingDlg : public CTSDialog {
 public:
  enum Result : LPARAM { kNotConnected = 0, kFailedOnline = 1, kConnected = 3 };
  enum : unsigned { kCancelButton = 1043 };
  enum class Cancel { kOffered, kNotOffered };
  static constexpr UINT kConnectRequest = kFirstRequestMessage;

  explicit CConnectingDlg(CWnd* main_window) : CTSDialog(main_window, kPanelStyle) {}
  const MessageMap& Messages() override;

  void ShowProgress(unsigned step_text, Cancel cancel = Cancel::kNotOffered);
  void SetStep(std::string_view text);

 private:
  skin::Form Layout() override;
  void OnCancelButton();
  void OnConnectRequest();
  Result Connect();
  void ShowSpeed(const CTSProtocol& connection, std::string_view answer);
  std::string Destination() const;

  bool cancelled_ = false;
  CTSText step_{CTSText::kHeading, CTSText::kCentre};
  CTSText destination_{CTSText::kValue, CTSText::kCentre}, status_{CTSText::kValue, CTSText::kCentre};
  CTSButton cancel_;
};

// A small window with a picture and centred lines under it, for a step that the user has to wait for.
skin::Form WaitingForm(unsigned picture, skin::Items lines);

}  // namespace games
