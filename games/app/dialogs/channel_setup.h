// The channel selector. Up to five channels are shown as pictures, more of them as a list.
#pragma once

#include <array>

#include "games/client/dialogs/ts_dialog.h"

namespace games {

class CChannelSetup : public CTSDialog {
 public:
  enum Result : LPARAM { kLeave = 0, kLeaveForCard = 1, kConnect = 2 };
  enum : unsigned { kChannelList = 17002, kConnectButton = 17003, kFirstPicture = 17005, kLastPicture = 17010 };

  explicit CChannelSetup(CWnd* main_window) : CTSDialog(main_window, kChildStyle, kIdChannelSetup) {}
  const MessageMap& Messages() override;

 private:
  static constexpr std::size_t kPictures = kLastPicture - kFirstPicture + 1;

  skin::Form Layout() override;
  bool OnInitDialog() override;
  void Fill();
  int RowOfPicture(std::size_t picture) const;  // -1 for one that is not used
  void ApplySelection();
  void OnPicture(UINT id);
  void OnConnect();
  void ChooseConnection();
  LRESULT OnQuit(WPARAM id, LPARAM code);
  LRESULT UpdateAccess(WPARAM on, LPARAM);

  std::vector<CTSChannel> shown_;
  CTSListBox list_;
  CTSButton connect_;
  std::array<CTSBitmapButton, kPictures> pictures_;
};

}  // namespace games
