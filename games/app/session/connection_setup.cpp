/*
 * Turns the chosen channel, connection and modem into calls on the communications API, and stops
 * at the first thing that is missing or refused. ChooseConnection and SelectConnection settle the
 * protocol in the application and the connection's name in the settings. ConfigureLine then takes
 * a connection's description and runs the private steps on it. These share one signature and
 * return a text number, so that they fit into one list and a single place turns a failure into the
 * user's message.
 */
#include "games/app/session/connection_setup.h"

#include <algorithm>

#include "core/base/text.h"
#include "games/client/base/product_key.h"
#include "games/client/texts.h"
#include "games/comms/tscapi.h"
#include "outside/languages/english/app.h"
#include "outside/line/dial_up.h"

namespace games {
namespace {

// Logs a call as it would be written, such as tsService(a,b). The opening bracket comes with the
// first argument, so the list must not be empty.
void LogCall(CTSEventLog& log, std::string call, const std::vector<std::string>& arguments) {
  for (std::size_t i = 0; i < arguments.size(); i++) call += (i ? "," : "(") + arguments[i];
  log.LogEvent(nullptr, "", call + ")");
}

void ReplaceFirst(std::string& text, std::string_view wanted, std::string_view replacement) {
  if (const std::size_t place = text.find(wanted); place != text.npos) text.replace(place, wanted.size(), replacement);
}

// These return the number of the text about their failure, or 0.

unsigned SetService(const CTSRegistry& settings, const CTSProtocol& connection, CTSEventLog& log) {
  // When the settings have no channels at all, the connection's own noticeboard serves. Once there
  // are channels, one of them must be selected.
  const CTSChannel* channel = settings.GetChannel();
  if (!settings.channels.empty() && !channel) return text::kNoChannelNoticeboard;
  std::string host, port;
  if (!settings.GetNoticeboard(channel ? channel->noticeboard : connection.noticeboard, host, port))
    return text::kNoNoticeboard;
  LogCall(log, "tsService", {connection.host, connection.port, connection.proxy_version, host, port});
  return tsService(connection.host, connection.port, connection.proxy_version, host, port) ? text::kServiceNotSet : 0;
}

// The connection needs at least one prompt, and no fewer prompts than commands. With prompts A, B,
// C and commands x, y the log shows A,x,B,y,C: the last prompt is awaited without an answer. The
// unused settings parameter keeps the signature that ConfigureLine's list needs.
unsigned SetLoginScript(const CTSRegistry&, const CTSProtocol& connection, CTSEventLog& log) {
  // A copy, so that the connection's description keeps its $H and $P for the next call.
  auto commands = connection.commands;
  std::vector<std::string> script;
  for (std::size_t i = 0; i < commands.size(); i++) {
    ReplaceFirst(commands[i], "$H", connection.host);
    ReplaceFirst(commands[i], "$P", connection.port);
    script.insert(script.end(), {connection.prompts[i], commands[i]});
  }
  script.push_back(connection.prompts.back());
  LogCall(log, "tsLoginScript", script);
  return tsLoginScript(connection.prompts, commands) ? text::kLoginScriptNotSet : 0;
}

unsigned BindSerial(const CTSRegistry& settings, const CTSProtocol& connection, CTSEventLog& log) {
  constexpr std::uint16_t kLineOption = 10;
  const CTSLineDevice& modem = settings.modem;
  // Ports count from 0 here: the last character of "COM3" gives 2. A modem without a port name
  // gets port 0.
  const char digit = modem.port_name.empty() ? '1' : modem.port_name.back();
  const tsSerialLine line{.device = modem.hardware_id,
                          .port = std::uint16_t(digit - '1'),
                          .speed = modem.speed,
                          .option = kLineOption,
                          .spare = modem.reset_string,
                          .initString = modem.init_string + modem.compression,
                          .hangUpString = modem.hangup_string,
                          .dialPrefix = "atdt" + modem.dial_prefix,
                          .phoneNumber = connection.dialer};
  // The number is logged as it is dialled: prefix "9," and dialer "555" give "atdt9,555".
  LogCall(log, "tsBindSerial", {line.initString, line.dialPrefix + line.phoneNumber});
  return tsBindSerial(line) ? text::kSerialNotBound : 0;
}

unsigned BindSocket(const CTSRegistry& settings, const CTSProtocol& connection, CTSEventLog& log) {
  const tsSocketLine line{
      .dialUpEntry = settings.dialer,
      .host = connection.host,
      .port = connection.port,
      .phoneNumber = outside::NumberBehindPrefix(settings.modem.dial_prefix, connection.dialer, settings.dialer),
      .closePolicy = close_policy::kClose};
  LogCall(log, "tsBindSocket", {line.dialUpEntry, line.host, line.port, line.phoneNumber});
  return tsBindSocket(line) ? text::kSocketNotBound : 0;
}

unsigned SetChap(const CTSRegistry& settings, const CTSProtocol& connection, CTSEventLog& log) {
  // Billing other than by card clears the identity, so that one set for an earlier connection
  // doesn't stay in force.
  if (settings.billing != kBillingCard) return tsSetChapParameters("", "") ? text::kChapNotReset : 0;
  const std::string name = settings.GetChapID(connection.dialer);
  // The log gets a fixed mask in place of the password, whose length doesn't show either.
  LogCall(log, "tsSetChapParameters", {name, "********"});
  return tsSetChapParameters(name, settings.GetChapPassword()) ? text::kChapNotSet : 0;
}

}  // namespace

// The protocol of the connection found is written back, so an empty selection, which stands for
// any protocol, becomes a definite one.
bool SelectConnection(CTSApp& app) {
  const CTSProtocol* connection = app.settings.GetConnection(app.selected_protocol);
  if (!connection) return false;
  app.settings.SetConnection(connection->name);
  app.selected_protocol = connection->protocol;
  return true;
}

std::string ChooseConnection(CTSApp& app) {
  const CTSChannel* channel = app.settings.GetChannel();
  if (!channel) return ClientText(text::kNoConnectionForChannel);
  // A supported selection stays. Otherwise the channel's protocol takes over: PPP selected on a
  // channel that offers PFS becomes PFS. A channel that takes any protocol leaves the selection
  // empty, and GetConnection picks.
  if (!channel->ProtocolSupported(app.selected_protocol))
    app.selected_protocol = channel->GetProtocol() == kAny ? "" : channel->GetProtocol();
  return SelectConnection(app) ? "" : ClientText(text::kNoConnectionForBilling);
}

// Loads the modem afresh by its stored index and compares it with the settings. The settings
// change in the last case only, when a usable modem is found that differs from the stored one.
std::string CheckModem(CTSRegistry& settings) {
  if (!settings.modem.speed) return ClientText(text::kNoModemSpeed);
  // With TAPI in use the stored description isn't compared with a fresh one.
  if (ReadTessarilNumber("\\Modem", "UseTAPI")) return {};
  CTSLineDevice fresh;
  if (!fresh.Load(settings.modem.index, settings.config_path, CTSLineDevice::Lookup::kByIndex))
    return ClientText(text::kModemInvalid);
  if (fresh.detection != Detection::kCompatible) return ClientText(text::kModemUnsuitable, fresh.GetDetectString());
  if (fresh.Same(settings.modem) == ModemDifference::kNone) return {};
  // An empty model and an index of all ones mark the modem as forgotten, so the user has to choose
  // again.
  settings.modem.model.clear();
  settings.modem.index = ~DWORD{0};
  return ClientText(text::kModemChanged);
}

std::string ConfigureLine(const CTSRegistry& settings, const CTSProtocol& connection, CTSEventLog& log) {
  // The order is service, script, line, CHAP. A step that fails ends the loop, and what earlier
  // steps have set stays set.
  for (const auto step : {SetService, SetLoginScript, connection.IsSerial() ? BindSerial : BindSocket, SetChap})
    if (const unsigned failure = step(settings, connection, log)) return ClientText(failure);
  return {};
}

// Reads the number behind the first blank: "CONNECT 33600/ARQ" gives 33600, and a bare "CONNECT"
// gives 0.
unsigned ConnectSpeedOf(std::string_view answer) {
  const std::size_t blank = answer.find(' ');
  return blank == std::string_view::npos ? 0 : core::ParseNumber(answer.substr(blank + 1));
}

std::string CheckParentalAccess(CTSRegistry& settings, std::int64_t now) {
  // Read before the update, so that the message names the hour that applied on entry. It counts
  // minutes from midnight: 1110 is shown as 18 and 30.
  const unsigned from = settings.parental.allowed_from;
  switch (settings.UpdateParentalAccess(now)) {
    case ParentalAccess::kAllowed:
      break;
    case ParentalAccess::kWeeklyQuotaUsed:
      return ClientText(text::kWeeklyQuotaReached);
    case ParentalAccess::kDailyQuotaUsed:
      return ClientText(text::kDailyQuotaReached);
    case ParentalAccess::kWrongTime:
      return ClientText(text::kWaitUntil, from / 60, from % 60);
    case ParentalAccess::kNotWeekend:
      return ClientText(text::kWeekendOnly);
  }
  return {};
}

}  // namespace games
