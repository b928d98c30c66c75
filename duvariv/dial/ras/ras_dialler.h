// The program's dialler: modems and connections by way of the platform's remote access.
//
//   [ACCESS]   System=NT: behave as on the NT family, where no login script runs inside a dial
//              NT4Stats: count the line's bytes there too, which the idle watch needs
#pragma once

#include "duvariv/costs/call_log.h"
#include "duvariv/dial/connections/dialler.h"

namespace duvariv {

class RasDialler : public Dialler {
 public:
  RasDialler(Configuration& configuration, CallLog& calls) : configuration_(configuration), calls_(calls) {}
  // Once the settings are loaded: prepares the system, and becomes the configuration's dialler.
  void Start();

  std::vector<std::string> ListModems() override;
  bool InstallModem(HWND owner) override;
  bool OfferToInstall(HWND owner, const std::string& missing, OtherWay other_way) override;
  bool CanRunBuiltInScript() override;

  bool IsValidEntryName(std::string_view name) override;
  std::optional<DialUpEntry> FindEntry(std::string_view name) override;
  std::string DialUpEntryName(HWND owner, unsigned index) override;
  bool CreateOrUpdateEntry(HWND owner, const ConnectionEntry& connection, const DialUpEntry& entry) override;
  void DeleteEntry(std::string_view name) override;
  std::optional<ModemDevice> EntryDevice(HWND owner, ConnectionEntry& connection) override;

  std::unique_ptr<DialController> MakeController(const CallOrder& order) override;
  void SetLineState(WPARAM state) override { line_state_ = state; }

 private:
  Configuration& configuration_;
  CallLog& calls_;
  WPARAM line_state_ = 0;
};

}  // namespace duvariv
