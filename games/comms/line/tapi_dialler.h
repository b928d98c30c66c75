// The head of a modem line with TAPI. TAPI makes the call; then the serial bridge connects the call's port to the
// virtual device, so that the modules below work as on any other line.
#pragma once

#include <memory>
#include <optional>

#include "games/comms/stack/line_settings.h"
#include "games/comms/stack/pass_through_module.h"
#include "games/dialup/bridge/comm_helper.h"
#include "platform/lines/tapi/tapi.h"

namespace games {

class CTapiDialler : public PassThroughModule {
 public:
  explicit CTapiDialler(LineSettings& settings) : settings_(settings) {}
  ~CTapiDialler() override;

  int Attach() override;
  int Detach() override;
  int Config(ConfigCode code, std::string_view text) override;
  int Connect() override;
  int Disconnect() override;

 private:
  // The steps of dialling return 0, a DialResult or a TAPI error.
  LONG Call(std::string_view line_name, std::string_view address);
  LONG OpenLine(std::string_view name);
  LONG Dial(std::string_view address);
  LONG TakePort();
  LONG ConnectBridge();

  std::optional<DWORD> FindDevice(std::string_view name) const;
  void OnLineMessage(DWORD message, DWORD first, DWORD second);
  bool AwaitPrompt(std::string_view prompt);
  bool SendReply(std::string_view reply);
  int DialResultOf(LONG error) const;
  int Refuse(std::string_view text) const;
  void ReleaseTapi();

  LineSettings& settings_;
  HANDLE bridge_library_ = nullptr;
  std::unique_ptr<COMM_Helper> bridge_;

  HLINEAPP application_ = nullptr;
  DWORD device_count_ = 0;
  HLINE line_ = nullptr;
  HCALL call_ = nullptr;
  LONG request_ = 0;
  std::optional<LONG> call_result_;  // set by the line's callback
  HANDLE port_ = nullptr;
};

}  // namespace games
