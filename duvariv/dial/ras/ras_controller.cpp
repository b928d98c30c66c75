/*
 * Takes a call from the questions about its entry through dialling and login to the hang-up. Dial
 * only starts the call; the notifier raises has_outcome_ from another thread, and CheckProgress
 * then fetches the actual status through PollStatus. StartHangUp and PollHangUp likewise work by
 * polling, while HangUp waits for the end. A zero connection_ means that no call is held, and the
 * methods rely on this to do nothing or to report that they are done.
 */
#include "duvariv/dial/ras/ras_controller.h"

#include <algorithm>

#include "duvariv/dial/ras/modem_records.h"
#include "duvariv/dial/ras/phone_book.h"
#include "duvariv/dial/ras/strings.h"
#include "duvariv/dial/ras/universal_port.h"
#include "duvariv/shell/text/log.h"
#include "duvariv/shell/text/unattended.h"
#include "platform/base/resources.h"
#include "platform/base/socket.h"
#include "platform/lines/line_counters.h"
#include "uikit/dialogs/alerts.h"

namespace duvariv {
namespace {

// Nobody has answered the call, or none was made.
constexpr DWORD kFreeFailures[] = {ERROR_LINE_BUSY,        ERROR_NO_ANSWER,   ERROR_NO_DIALTONE,
                                   ERROR_HARDWARE_FAILURE, ERROR_FROM_DEVICE, ERROR_PORT_NOT_AVAILABLE,
                                   ERROR_BAD_PHONE_NUMBER};

// The call is up, so no box may keep the dial dialog from going on.
void TellOfLinkError(DWORD error, unsigned action) {
  TellUnattended({.title = LoadString(text::kDiallerProblem),
                  .lines = {RasErrorText(error), "", LoadString(action)},
                  .help = text::kDiallerProblem});
}

// A missing address is shown as 0.0.0.0.
std::string Dotted(const std::optional<std::uint32_t>& address) { return DottedText(address.value_or(0)); }

}  // namespace

// Orders the hang-up without waiting for it to finish, unlike HangUp.
RasController::~RasController() {
  if (connection_) RasHangUpA(connection_);
}

// After a dropped line, the dial dialog that ordered the first call is gone.
HWND RasController::Owner() const { return IsWindow(order_.owner) ? order_.owner : GetActiveWindow(); }

// ---- The universal modem

std::unique_ptr<ModemPort> RasController::OpenModemPort() {
  return order_.universal_modem ? UniversalPort::Open(order_.universal_modem) : nullptr;
}

void RasController::StoreModemSetup(const ModemSetup& setup) {
  RASENTRY record;
  // The setup belongs to the modem, not to the connection, so it goes to the record of the device
  // that the entry names at this moment. If the entry or the modem is gone, nothing is stored.
  if (RasGetEntryPropertiesA(order_.connection.name, &record) != ERROR_SUCCESS) return;
  if (const std::optional<ModemRecord> modem = FindModemRecord(record.szDeviceName)) WriteModemSetup(*modem, setup);
}

// ---- Dialling

// The questions are asked before the first attempt only.
bool RasController::Prepare() {
  if (prepared_) return true;
  const std::optional<PreparedEntry> entry = PrepareEntry(Owner(), configuration_, order_.connection);
  // SmmInstalled is consulted only for an entry that uses the built-in script. The entry is kept
  // only if each check passes, so after a refusal the next Dial asks again.
  if (entry && (!entry->uses_built_in_script || SmmInstalled(Owner())) && AdapterBoundToTcpIp(Owner()))
    prepared_ = entry;
  return prepared_.has_value();
}

void RasController::Dial(ScriptFlags& flags) {
  // An earlier call must be gone first, because its handle in connection_ is about to be replaced.
  if (!Prepare() || !HangUp()) {
    flags = {.failed = true, .fatal = true};
    return;
  }
  // The dialler owns this value. Left over from the last call, it would make IsLineOpen answer yes
  // too early.
  line_state_ = 0;
  // Created before RasDialA, so that the link already exists when the dial module comes to the
  // login.
  if (HasBuiltInScript()) link_.emplace(outside::SmmLink::Side::kCreator);
  // Each call gets its own flag, and the notifier holds a share in it. A late report from an
  // earlier call therefore can't settle this one, and the flag stays valid even if the controller
  // is gone.
  has_outcome_ = std::make_shared<std::atomic<bool>>(false);
  const auto notifier = [has_outcome = has_outcome_](RASCONNSTATE state, DWORD error) {
    if (state & RASCS_DONE || error != ERROR_SUCCESS) *has_outcome = true;
  };
  const RASDIALPARAMS parameters{.szEntryName = order_.connection.name,
                                 .szUserName = order_.login,
                                 .szPassword = order_.password,
                                 .ends_with_program = true};
  // If the link could not be set up, no call is placed and the failure is reported as one of the
  // dial module.
  const DWORD error = link_ && link_->error() != ERROR_SUCCESS ? DWORD{ERROR_DIAL_MODULE_FAILED}
                                                               : RasDialA(parameters, notifier, &connection_);
  if (error != ERROR_SUCCESS) {
    ForgetCall();
    ReportRasError(Owner(), error, LoadString(text::kFailedToDial));
    flags = {.failed = true, .fatal = true};  // each further attempt would only bring the same alert
    return;
  }
  // Begun only once RasDialA has accepted the order, so a refused one leaves no call in the log.
  calls_.BeginCall(order_.connection.name, prepared_->description, CallLog::Dialler::kOwn);
  LogPrintId(HasBuiltInScript() ? text::kDiallingBuiltIn : text::kDiallingExternal, prepared_->description);
}

// True means that there is nothing more to wait for. Until the notifier has reported an outcome,
// remote access isn't asked at all, except during a hang-up, whose end shows only in the status.
bool RasController::CheckProgress(ScriptFlags& flags) {
  return !connection_ || ((is_hanging_up_ || *has_outcome_) && PollStatus(flags));
}

bool RasController::PollStatus(ScriptFlags& flags) {
  RASCONNSTATUS status;
  // During a hang-up this error is the expected sign that the handle has gone; at other times the
  // call has failed. The test must come before ForgetCall, which clears is_hanging_up_.
  if (RasGetConnectStatusA(connection_, &status) != ERROR_SUCCESS) {
    if (!is_hanging_up_) flags.failed = true;
    ForgetCall();
    return true;
  }
  if (is_hanging_up_) return false;
  if (status.dwError != ERROR_SUCCESS) {
    const std::string failure = FormatRes(text::kDialFailure, RasErrorText(status.dwError));
    order_.listener.ShowLine(failure);
    LogPrint(failure);
    if (std::ranges::count(kFreeFailures, status.dwError)) calls_.AbortCall();
    // Nothing will have changed at the next call, which would be paid for in vain.
    if (status.dwError == ERROR_LINK_COMMAND_FAILED || status.dwError == ERROR_AUTHENTICATION_FAILURE)
      flags.fatal = true;
  }
  if (status.rasconnstate == RASCS_Disconnected) flags.failed = true;
  // RASCS_Connected and RASCS_Disconnected both carry the RASCS_DONE bit, so the answer is true
  // for either, and flags.failed tells them apart.
  return status.rasconnstate & RASCS_DONE;
}

// Without a DIAL there is no connection_, and only the monitoring starts. False means that PPP
// negotiation failed, and then monitoring isn't switched on.
bool RasController::OnConnected() {
  using Protocol = LinkOptions::Protocol;
  calls_.CallConnected();
  link_.reset();
  const Protocol protocol = order_.connection.link.protocol;
  const TcpIpSettings& tcp_ip = configuration_.tcp_ip;
  if (connection_ && protocol == Protocol::kPpp && !TakeProjection()) return false;
  if (connection_ && protocol != Protocol::kPpp)
    LogPrint(FormatRes(text::kSlipConnection, protocol == Protocol::kSlip ? "SLIP" : "CSLIP", Dotted(tcp_ip.address),
                       Dotted(tcp_ip.gateway)) +
             "\n");
  return is_monitoring_ = true;
}

// Without a link command there are no addresses, and those of the existing network stay.
bool RasController::TakeProjection() {
  RASPPPIP projection;
  if (const DWORD error = RasGetProjectionInfoA(connection_, &projection)) {
    TellOfLinkError(error, text::kFetchingPppInfo);
    return true;
  }
  // A projection that can't be fetched still counts as connected, but one that carries an error
  // does not.
  if (projection.dwError != ERROR_SUCCESS) {
    TellOfLinkError(projection.dwError, text::kNegotiatingPpp);
    return false;
  }
  TcpIpSettings& tcp_ip = configuration_.tcp_ip;
  // A connection with a fixed address keeps it, whatever the server reports. The gateway below has
  // no such condition.
  if (const auto own = ParseDotted(projection.szIpAddress); own && order_.connection.link.gets_address)
    tcp_ip.address = own;
  if (const auto server = ParseDotted(projection.szServerIpAddress)) tcp_ip.gateway = server;
  LogPrintId(text::kPppConnection, Dotted(tcp_ip.address), Dotted(tcp_ip.gateway));
  return true;
}

// ---- Hanging up

void RasController::StartHangUp(ScriptFlags& flags) {
  if (!connection_) return;
  line_state_ = 0;
  const DWORD error = RasHangUpA(connection_);
  // An invalid handle means that the call has already ended. It is treated as a hang-up in
  // progress, so that the next PollStatus gets the error and forgets the call without marking a
  // failure.
  is_hanging_up_ = error == ERROR_SUCCESS || error == ERROR_INVALID_HANDLE;
  if (is_hanging_up_) return calls_.EndCall();
  // With the call forgotten, PollHangUp reports that it is done, and HangUp learns of the failure
  // from the flag alone.
  ForgetCall();
  flags.failed = true;
  AlertWarnId(Owner(), text::kDiallerProblem, AlertRequest(text::kCannotAbort));
}

bool RasController::PollHangUp(ScriptFlags& flags) {
  if (!is_hanging_up_) StartHangUp(flags);
  return !connection_ || PollStatus(flags);
}

// Polls every 10 ms for up to 20 seconds, and succeeds at once when there is no call. The unsigned
// difference survives a wrap of the tick count: from 0xFFFFFFF0 to 0x10 is 0x20, or 32 ms. After a
// timeout is_hanging_up_ stays set, so a later call goes on polling instead of ordering a second
// hang-up.
bool RasController::HangUp() {
  constexpr DWORD kPause = 10, kPatience = 20'000;
  ScriptFlags flags;
  for (const DWORD start = GetTickCount(); !PollHangUp(flags); Sleep(kPause))
    if (GetTickCount() - start > kPatience) return false;
  return !flags.failed;
}

// Leaves prepared_ alone, so a redial asks nothing again, and has_outcome_, by which LineIsUp
// knows that a call was once made.
void RasController::ForgetCall() {
  connection_ = 0;
  is_hanging_up_ = false;
  link_.reset();
}

// ---- The line

std::string RasController::ReadLine() {
  std::string text;
  return link_ && link_->Read(text) ? text : "";
}

// What can't be sent is dropped; the script fails at its next WAIT or at PROTOCOL.
void RasController::SendToLine(std::string_view& bytes) {
  // The order of the tests matters: has_outcome_ is null until Dial, which creates it right after
  // the link.
  if (!link_ || *has_outcome_ || !link_->Write(bytes)) bytes = {};
}

// A script without DIAL has no line to lose.
bool RasController::LineIsUp() {
  RASCONNSTATUS status;
  return !is_monitoring_ || !has_outcome_ ||
         (RasGetConnectStatusA(connection_, &status) == ERROR_SUCCESS && status.rasconnstate != RASCS_Disconnected);
}

std::optional<LineCounters> RasController::Statistics() {
  if (!connection_ || (IsNtFamily() && !configuration_.settings().GetBool("ACCESS", "", "NT4Stats", false)))
    return std::nullopt;
  // The NT family is asked by counter number and ignores the name; elsewhere the name is used and
  // the number ignored.
  const auto read = [](const std::string& name, DWORD counter) {
    return IsNtFamily() ? QueryPerformanceValue(kRasTotalObject, counter)
                        : QueryDynamicValue("PerfStats\\StatData", "Dial-Up Adapter\\" + name);
  };
  const auto sent = read("BytesXmit", kBytesSentCounter), received = read("BytesRecvd", kBytesReceivedCounter),
             overruns = read("Overrun ", kOverrunsCounter);
  // One missing value discards the whole reading, so a caller never gets a partly filled set.
  if (!sent || !received || !overruns) return std::nullopt;
  return LineCounters{*sent, *received, *overruns, GetTickCount()};
}

}  // namespace duvariv
