// The setup page for the channels, the billing method and the dial prefix. The modem dialog opens from it.
#pragma once

#include "games/setup/hub_page.h"

namespace games {

// Whether the installation lists that protocol.
bool HasProtocol(const CTSRegistry& settings, std::string_view protocol);

class CConnectionSetup : public HubPage {
 public:
  enum : unsigned {
    kPrefixBox = 4016,
    kChannelList = 16003,
    kGamesList = 16005,
    kBillingList = 16007,
    kModemButton = 16010,
    kRegisterButton = 16013,
  };

  explicit CConnectionSetup(CWnd* hub) : HubPage(hub, kIdConnectionSetup) {}
  const MessageMap& Messages() override;

 private:
  skin::Form Layout() override;
  skin::Item ChannelLists();
  bool OnInitDialog() override;
  bool EditsDialPrefix() const;
  bool IsAustralian() const { return settings().language == "ENAU"; }

  void ListBillings();
  void AddBilling(const std::string& name, const std::string& code);
  void SelectBilling(std::string_view code);
  void ListChannels();
  const CTSChannel* SelectedChannel() const;
  void UpdateChannelInfo();

  void OnChannelClick();
  void OnGameClick() { games_.SetListIndex(CTSListBox::kNone); }
  void OnBillingClick();
  void OnModemButton();
  void OnRegisterButton();
  void ShowModemSetup();
  LRESULT OnQuit(WPARAM child, LPARAM);
  void Finish();

  CTSListBox channels_, games_, billings_;
  CTSEditBox prefix_;
  CTSStringArray billing_codes_;              // by row
  std::vector<std::size_t> listed_channels_;  // by row, the index among the settings' channels
};

}  // namespace games
