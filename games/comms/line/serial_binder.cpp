/*
 * Completes a modem line with the modem module or the TAPI dialler as its head, then hands the
 * port settings to that head as one text.
 */
#include "games/comms/line/serial_binder.h"

#include "games/comms/line/modem_module.h"
#include "games/comms/line/modem_settings.h"
#include "games/comms/line/tapi_dialler.h"

namespace games {

// The choice is read once, so PushDialler and Configure agree even if the registry changes between
// them.
CSerialBinder::CSerialBinder(const tsSerialLine& line) : line_(line), use_tapi_(IsTapiChosen()) {}

Binder::Failure CSerialBinder::PushDialler(ModuleStack& stack, LineSettings& settings) const {
  if (!use_tapi_)
    stack.Push(std::make_unique<CModemModule>(settings));
  else if (stack.Push(std::make_unique<CTapiDialler>(settings)) < 0)
    return "TAPI Dialing mode not supported in VxD or TAPI unavailable";
  return std::nullopt;
}

Binder::Failure CSerialBinder::Configure(CModule& head) const {
  if (line_.device.empty() && use_tapi_) return "direct COMx configuration not supported by TAPI Dialer";
  const std::string speed = "|" + std::to_string(line_.speed);
  // Port 2 at speed 9600 with option 0 gives "2|9600|0". A named device gives its name and the
  // speed, without the option.
  const std::string text = line_.device.empty()
                               ? std::to_string(line_.port) + speed + "|" + std::to_string(line_.option)
                               : line_.device + speed;
  if (head.Config(ConfigCode::kSerialLine, text) < 0) return "Serial configuration failed";
  return std::nullopt;
}

}  // namespace games
