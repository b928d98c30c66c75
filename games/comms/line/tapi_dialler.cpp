/*
 * Dials through TAPI and then hands the open serial port to a helper library, the bridge. Attach
 * loads the bridge; Connect opens the line, makes the call, takes the port from it, runs the login
 * script and only then connects the bridge and the modules below. The steps share the TAPI handles
 * and port_, which ReleaseTapi gives back after a failure, a disconnect or at destruction. Call
 * results arrive through OnLineMessage while Dial pumps the thread's messages.
 */
#include "games/comms/line/tapi_dialler.h"

#include <sstream>
#include <utility>

#include "games/comms/line/login_script.h"
#include "games/comms/line/modem_settings.h"
#include "games/comms/line/text_watch.h"
#include "platform/base/clock.h"
#include "platform/base/module.h"
#include "platform/lines/serial_port.h"
#include "platform/window/window.h"

namespace games {
namespace {

constexpr std::string_view kTitle = "Tessaril Dialler";
constexpr DWORD kApiVersion = 0x00010004;
constexpr std::size_t kLongestAddress = 63;
constexpr char kPacketEnd = 0x7E;
constexpr DWORD kPortQueueSize = 4096;
constexpr DWORD kAbortInterval = 50, kReplyTimeout = 10000;  // milliseconds

}  // namespace

CTapiDialler::~CTapiDialler() {
  // The bridge was made by the library and its code lives there, so it must be gone before the
  // library is freed.
  bridge_.reset();
  if (bridge_library_) FreeLibrary(bridge_library_);
  ReleaseTapi();
}

// Returns kDialFailed so that a caller can warn and fail in one statement.
int CTapiDialler::Refuse(std::string_view text) const {
  settings_.warn(kTitle, text);
  return kDialFailed;
}

int CTapiDialler::Attach() {
  bridge_library_ = LoadLibrary(kCommHelperModule);
  if (!bridge_library_) return Refuse("Cannot load tscommhelp.so\nPlease re-install Tessaril");
  const auto init = reinterpret_cast<CommHelperInit>(GetProcAddress(bridge_library_, kCommHelperInit));
  if (!init) return Refuse("Incompatible version of tscommhelp.so\nPlease re-install Tessaril");
  std::unique_ptr<COMM_Helper> bridge(init());
  if (!bridge) return kDialFailed;
  // The bridge is kept only if it reports no error. Otherwise it is destroyed on return, while the
  // library stays loaded until the destructor.
  if (bridge->error_text()) return Refuse(bridge->error_text());
  bridge_ = std::move(bridge);
  return 0;
}

int CTapiDialler::Detach() {
  bridge_.reset();
  return 0;
}

int CTapiDialler::Config(ConfigCode code, std::string_view text) {
  // The serial settings are accepted but not used, since the port comes from the TAPI call.
  return code == ConfigCode::kSerialLine ? 0 : next().Config(code, text);
}

int CTapiDialler::Connect() {
  const std::optional<std::string> line_name = ReadModemSetting(kLineDeviceValue);
  const std::optional<std::string> prefix = ReadModemSetting(kDialPrefixValue);
  // Both values must exist, though the prefix may be empty. A prefix of 3 characters leaves room
  // for a number of 60.
  if (!line_name || !prefix || prefix->size() + settings_.phone_number.size() > kLongestAddress) return kDialFailed;
  const LONG error = Call(*line_name, *prefix + settings_.phone_number);
  if (error == 0) return kDialConnected;
  // Call can stop after any step, and this gives back whatever it had opened by then.
  ReleaseTapi();
  return DialResultOf(error);
}

// Each step returns 0 on success, which lets the next one run. The port exists only once the call
// stands, and the script has to finish reading before the bridge takes the port over.
LONG CTapiDialler::Call(std::string_view line_name, std::string_view address) {
  if (const LONG error = OpenLine(line_name)) return error;
  if (const LONG error = Dial(address)) return error;
  if (const LONG error = TakePort()) return error;
  const auto await = [this](std::string_view prompt) { return AwaitPrompt(prompt); };
  if (!RunLoginScript(settings_, await, [this](std::string_view reply) { return SendReply(reply); }))
    return kDialFailed;
  settings_.connect_text = "CONNECT " + std::to_string(GetNegotiatedRate(port_)) + " (via TAPI)";
  return ConnectBridge();
}

int CTapiDialler::DialResultOf(LONG error) const {
  // The dialler's own results pass through unchanged. What is left after the next two tests is a
  // TAPI error, shown to the user in hexadecimal.
  if (error >= kDialLoginRefused && error <= kDialFailed) return error;
  if (error == LINEERR_CALLUNAVAIL || error == LINEERR_RESOURCEUNAVAIL) return kDialPortUnavailable;
  if (error == LINEERR_OPERATIONFAILED || error > 0) return kDialFailed;
  std::ostringstream text;
  text << "The modem has failed with error " << std::hex << DWORD(error);
  return Refuse(text.str());
}

LONG CTapiDialler::OpenLine(std::string_view name) {
  // The callback holds this pointer, so the object must stay in place until lineShutdown.
  const auto callback = [this](HCALL, DWORD message, DWORD first, DWORD second) {
    OnLineMessage(message, first, second);
  };
  if (const LONG error = lineInitialize(&application_, callback, kTitle, &device_count_)) return error;
  const std::optional<DWORD> device = FindDevice(name);
  if (!device) return Refuse("Device '" + std::string(name) + "'\nis not available");
  if (const LONG error = lineOpen(application_, *device, &line_)) return error;

  // The end of each packet is to wake the bridge.
  std::string configuration;
  // The event character is set by its offset in the configuration's bytes, so a block too short to
  // hold it is refused.
  if (lineGetDevConfig(*device, &configuration, kDataModemClass) != 0 || configuration.size() <= kConfigEventChar)
    return kDialFailed;
  configuration[kConfigEventChar] = kPacketEnd;
  return lineSetDevConfig(*device, configuration, kDataModemClass) == 0 ? kDialConnected : kDialFailed;
}

std::optional<DWORD> CTapiDialler::FindDevice(std::string_view name) const {
  for (DWORD device = 0, version = 0; device < device_count_; ++device) {
    if (lineNegotiateAPIVersion(application_, device, kApiVersion, kApiVersion, &version) != 0) break;
    LINEDEVCAPS capabilities;
    // An empty name matches no device, and a device that can't make calls is passed over even if
    // its name fits.
    if (lineGetDevCaps(application_, device, &capabilities) == 0 && !name.empty() && capabilities.line_name == name &&
        capabilities.dwLineFeatures & LINEFEATURE_MAKECALL)
      return device;
  }
  return std::nullopt;
}

// TAPI reports through this thread's messages.
LONG CTapiDialler::Dial(std::string_view address) {
  if (settings_.aborted()) return kDialFailed;
  call_result_.reset();
  request_ = lineMakeCall(line_, &call_, address);
  // A negative value is an error. Otherwise it is the number by which OnLineMessage recognises the
  // reply to this request.
  if (request_ < 0) return request_;
  while (!call_result_ && !settings_.aborted()) {
    MSG message;
    // PeekMessage doesn't block, so the loop can look for an abort between short sleeps.
    if (!PeekMessage(&message, 0, 0, 0, PM_REMOVE)) {
      Sleep(kAbortInterval);
    } else if (message.message == WM_QUIT) {
      break;
    } else {
      TranslateMessage(message);
      DispatchMessage(message);
    }
  }
  // An abort or WM_QUIT before any result counts as a failed dial.
  return call_result_.value_or(kDialFailed);
}

void CTapiDialler::OnLineMessage(DWORD message, DWORD first, DWORD second) {
  // A reply of 0 only says that the request went through; the call itself is still being set up.
  // So only an error ends the wait here.
  if (message == LINE_REPLY && LONG(first) == request_ && second != 0) call_result_ = LONG(second);
  if (message != LINE_CALLSTATE) return;
  switch (first) {
    case LINECALLSTATE_CONNECTED:
      call_result_ = kDialConnected;
      break;
    case LINECALLSTATE_BUSY:
      call_result_ = kDialBusy;
      break;
    case LINECALLSTATE_DISCONNECTED:
      // Call states that aren't listed leave the result empty, and Dial goes on waiting.
      call_result_ = second == LINEDISCONNECTMODE_BUSY ? kDialBusy : kDialFailed;
      break;
  }
}

LONG CTapiDialler::TakePort() {
  if (const LONG error = lineGetID(call_, &port_, kDataModemClass)) return error;
  // While the script runs, a read sleeps until a byte comes or it is time to look for an abort.
  const COMMTIMEOUTS timeouts{.ReadIntervalTimeout = MAXDWORD,
                              .ReadTotalTimeoutConstant = kAbortInterval,
                              .WriteTotalTimeoutConstant = kReplyTimeout};
  const bool taken =
      IsCommPort(port_) && SetupComm(port_, kPortQueueSize, kPortQueueSize) && SetCommTimeouts(port_, timeouts);
  return taken ? kDialConnected : kDialFailed;
}

bool CTapiDialler::AwaitPrompt(std::string_view prompt) {
  const LineClock::time_point deadline = LineClock::now() + kPromptTimeout;
  TextWatch watch({prompt});
  while (!settings_.aborted() && LineClock::now() < deadline) {
    // A pending line error can make further reads fail until it is cleared.
    ClearCommError(port_, nullptr, nullptr);
    char byte = 0;
    DWORD count = 0;
    if (!ReadFile(port_, &byte, 1, &count, nullptr)) break;
    // A read that times out succeeds with a count of 0, and the loop then looks at the abort and
    // the deadline again.
    if (count > 0 && watch.Feed(byte)) return true;
  }
  return false;
}

bool CTapiDialler::SendReply(std::string_view reply) {
  DWORD written = 0;
  // A write that times out may have sent only part of the reply, so the count is compared as well.
  return WriteFile(port_, reply.data(), DWORD(reply.size()), &written, nullptr) && written == reply.size();
}

LONG CTapiDialler::ConnectBridge() {
  // With only the interval set to MAXDWORD, reads return at once with whatever has arrived, in
  // place of the script's short sleeps.
  if (settings_.aborted() || !SetCommTimeouts(port_, {.ReadIntervalTimeout = MAXDWORD}) || !bridge_->Connect(port_))
    return kDialFailed;
  if (next().Connect() == 0) return kDialConnected;
  // The bridge must let go of the port, because Connect closes it after this failure.
  bridge_->Disconnect();
  return kDialFailed;
}

int CTapiDialler::Disconnect() {
  if (!started_) return -1;
  next().Disconnect();
  // The bridge still uses port_, so it is disconnected before ReleaseTapi closes the handle.
  bridge_->Disconnect();
  ReleaseTapi();
  return 0;
}

// Gives the handles back in the reverse order of their opening. Each is set to null as it goes, so
// a second run, as from the destructor after Disconnect, does nothing.
void CTapiDialler::ReleaseTapi() {
  if (port_) CloseHandle(std::exchange(port_, nullptr));
  if (call_) lineDrop(std::exchange(call_, nullptr));
  if (line_) lineClose(std::exchange(line_, nullptr));
  if (application_) lineShutdown(std::exchange(application_, nullptr));
}

}  // namespace games
