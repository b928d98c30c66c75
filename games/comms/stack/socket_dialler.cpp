/*
 * Brings up a TCP line, optionally over a dial-up connection, and takes it down again. Config
 * stores the entry and the address; Connect then runs DialEntry if there is an entry,
 * ConnectTransport, and last the modules below. Attach has to come before Connect, because it
 * creates the transport that Connect uses. Failures are turned into kDial codes, and the caller's
 * settings_ supply the abort check, the warning and the question about hanging up.
 */
#include "games/comms/stack/socket_dialler.h"

#include <utility>

#include "outside/line/dial_up.h"
#include "outside/line/socket_transport.h"

namespace games {
namespace {

using outside::DialUp;
using outside::SocketTransport;

constexpr std::string_view kTitle = "Tessaril Dialler";

}  // namespace

CSocketDialler::CSocketDialler(LineSettings& settings) : settings_(settings) {}

// Defined here because the header only forward-declares DialUp and SocketTransport, and unique_ptr
// needs the complete types to delete them.
CSocketDialler::~CSocketDialler() = default;

int CSocketDialler::Attach() {
  transport_ = std::make_unique<SocketTransport>();
  return 0;
}

int CSocketDialler::Detach() {
  transport_.reset();
  return 0;
}

int CSocketDialler::Config(ConfigCode code, std::string_view text) {
  switch (code) {
    case ConfigCode::kDialUpEntry:
      entry_ = text;
      return 0;
    case ConfigCode::kTcpAddress:
      tcp_configuration_ = text;
      return 0;
    default:
      return next().Config(code, text);
  }
}

int CSocketDialler::Connect() {
  // Without an entry there is nothing to dial, so the dialling step counts as done.
  int result = entry_.empty() ? kDialConnected : DialEntry();
  if (result == kDialConnected) {
    settings_.connect_text = "CONNECT " + (entry_.empty() ? "Direct link" : entry_);
    result = ConnectTransport();
  }
  // Reached after a failure of either step, so a dial-up connection that was made is given up when
  // the transport then fails.
  if (result != kDialConnected) {
    transport_->Disconnect();
    dial_up_.reset();
  }
  return result;
}

int CSocketDialler::DialEntry() {
  const char policy = settings_.close_policy;
  // True for policies other than leaving open or asking. Those two are settled in Disconnect.
  dial_up_ = std::make_unique<DialUp>(policy != LineSettings::kLeaveOpen && policy != LineSettings::kAskToClose);
  // The CHAP name and secret are the dial-up login here, so no CHAP exchange follows.
  const DialUp::Result result =
      dial_up_->Dial(entry_, std::exchange(settings_.chap_name, {}), std::exchange(settings_.chap_secret, {}),
                     settings_.phone_number, settings_.aborted);
  switch (result) {
    case DialUp::kConnected:
      return kDialConnected;
    case DialUp::kAborted:
      return kDialFailed;
    case DialUp::kNoDevice:
    case DialUp::kDeviceError:
      return kDialBadSetup;
    case DialUp::kOtherEntryActive:
      return kDialOtherEntryActive;
    case DialUp::kPortInUse:
      return kDialPortUnavailable;
    case DialUp::kNoDialTone:
      return kDialNoDialTone;
    case DialUp::kBusy:
      return kDialBusy;
    case DialUp::kLoginRefused:
      return kDialLoginRefused;
    case DialUp::kNoAnswer:
    case DialUp::kNoCarrier:
      return kDialNoCarrier;
    case DialUp::kOtherFailure:
      break;
  }
  // Only failures without a kDial code of their own get here, so the warning carries the error
  // number that kDialFailed would lose.
  settings_.warn(kTitle, "Dialling has failed with error " + std::to_string(dial_up_->error()));
  return kDialFailed;
}

int CSocketDialler::ConnectTransport() {
  // Polls until the attempt is finished or the user aborts. If Connect returns false, the loop is
  // skipped and error() is examined at once.
  if (transport_->Connect(tcp_configuration_))
    while (!settings_.aborted() && !transport_->Poll()) {
    }
  switch (transport_->error()) {
    case SocketTransport::kBadAddress:
      return kDialBadSetup;
    case SocketTransport::kHostUnreachable:
      return kDialHostUnreachable;
    case SocketTransport::kNoError:
      break;
  }
  // An abort during the polling can leave no transport error, so it is checked again before the
  // modules below are connected.
  return !settings_.aborted() && next().Connect() == 0 ? kDialConnected : kDialFailed;
}

int CSocketDialler::Disconnect() {
  if (!started_) return -1;
  // The modules below are disconnected while the transport still exists and is connected.
  next().Disconnect();
  transport_->Disconnect();
  // The question is asked only if an entry was dialled and the policy is to ask; answering no
  // leaves the connection open. LeaveOpen has to come before the reset, which destroys the object.
  if (dial_up_ &&
      (settings_.close_policy == LineSettings::kLeaveOpen ||
       (settings_.close_policy == LineSettings::kAskToClose && !settings_.ask(kTitle, "Do you want to hang up now?"))))
    dial_up_->LeaveOpen();
  dial_up_.reset();
  return 0;
}

}  // namespace games
