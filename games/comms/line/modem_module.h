// The head of a modem line without TAPI. It dials and hangs up with the modem's own commands, for which it switches the
// modules below to raw bytes.
#pragma once

#include <initializer_list>
#include <optional>

#include "games/comms/stack/line_settings.h"
#include "games/comms/stack/pass_through_module.h"

namespace games {

class CModemModule : public PassThroughModule {
 public:
  explicit CModemModule(LineSettings& settings) : settings_(settings) {}

  int Connect() override;
  int Disconnect() override;
  int Config(ConfigCode code, std::string_view text) override;

 private:
  int Call();
  int Initialise();
  int Dial();
  std::string RestOfLine();

  bool SendSlowly(std::string_view text);
  bool Send(std::string_view text) { return next().Write(text) == int(text.size()); }
  // The text that came first. None after the time, an abort or the end of the line.
  std::optional<std::string_view> Await(std::initializer_list<std::string_view> texts, Seconds time);
  // Lets the time pass and drops what the modem says meanwhile.
  void Rest(Seconds time) { Await({}, time); }
  std::optional<char> NextByte(LineClock::time_point deadline);

  LineSettings& settings_;
  bool hanging_up_ = false;
};

}  // namespace games
