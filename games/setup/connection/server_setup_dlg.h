// The setup page that edits the connections: where the service is, and the script that logs in after dialling.
//
// The boxes show one connection, which is also the settings' current one. A new name in the name box renames it,
// unless the user adds a connection of that name instead.
#pragma once

#include <array>

#include "games/client/dialogs/ts_dialog.h"

namespace games {

class CServerSetupDlg : public CTSDialog {
 public:
  enum : unsigned {
    kConnectionList = 9002,
    kHostBox = 9020,
    kDiallerBox = 9021,
    kPortBox = 9022,
    kNoticeBoardBox = 9023,
    kProxyVersionBox = 9024,
    kPrompt1Box = 9025,
    kCommand1Box = 9026,
    kPrompt2Box = 9027,
    kCommand2Box = 9028,
    kPrompt3Box = 9029,
    kAddButton = 9033,
    kRemoveButton = 9034,
    kNameBox = 9037,
    kCommand3Box = 9038,
    kPrompt4Box = 9039,
  };

  explicit CServerSetupDlg(CWnd* hub) : CTSDialog(hub, kNotCentredStyle | kDragStyle, kIdServerSetup) {}
  const MessageMap& Messages() override;

  void SaveProtocol();  // stores the boxes into the connection that they show

 private:
  static constexpr int kNone = CTSListBox::kNone;

  skin::Form Layout() override;
  bool OnInitDialog() override;
  void OnOK() override {}

  std::vector<std::pair<CTSEditBox*, std::string*>> Fields(CTSProtocol& connection);
  CTSProtocol* Shown() const { return shown_ == kNone ? nullptr : &settings().connections[std::size_t(shown_)]; }
  int IndexOf(std::string_view name) const;
  bool HasNewName() const;
  void Complete(CTSProtocol& connection) const;
  void ListServers();
  void LoadProtocol(int index);
  void EnableButtons();

  void OnClickServerServerlist();
  void OnChangedServerName();
  void OnClickServerAdd();
  void OnClickServerRemove();

  int shown_ = kNone;  // its index among the settings' connections
  CTSListBox list_;
  CTSEditBox name_, dialler_, host_, port_, notice_board_, proxy_version_;
  std::array<CTSEditBox, 4> prompts_;
  std::array<CTSEditBox, 3> commands_;
  CTSBitmapButton add_{"Add"}, remove_{"Remove"};
};

}  // namespace games
