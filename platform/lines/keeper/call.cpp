/*
 * Carries one call from the request to the hang-up. Run answers the program with the outcome of
 * Begin; then Connect opens, dials, logs in if needed and passes bytes until an error code says
 * why the call is over. Report puts each state into the shared record and sends it to the program.
 * A second thread watches the program's socket and may raise stop_, which the waits of the main
 * thread also watch.
 */
#include "platform/lines/keeper/call.h"

#include <poll.h>
#include <sys/socket.h>

#include <cerrno>
#include <thread>

#include "platform/base/module.h"
#include "platform/base/registry_key.h"
#include "platform/lines/location.h"
#include "platform/lines/stored_entry.h"

namespace {

constexpr std::size_t kBlock = 4096;
constexpr std::chrono::seconds kLinkPatience{60};

template <class Message>
void Send(int socket, const Message& message) {
  // A program that is gone or slow to read must neither kill nor block the call, so a message may
  // be lost; the state still stands in the shared record.
  send(socket, &message, sizeof message, MSG_NOSIGNAL | MSG_DONTWAIT);
}

// The field is zeroed already.
template <std::size_t size>
void Store(const std::string& text, char (&field)[size]) {
  text.copy(field, size - 1);
}

short Wanted(bool read, bool write) { return short((read ? POLLIN : 0) | (write ? POLLOUT : 0)); }

}  // namespace

void Call::Run() {
  const DWORD refusal = Begin();
  Send(program_, CallStart{refusal, refusal == ERROR_SUCCESS ? record_.handle() : 0});
  if (refusal != ERROR_SUCCESS) return;
  // The watcher reads record_, so it can start only after Begin has obtained a slot.
  std::thread watcher([this] { WatchProgram(); });

  const DWORD error = Connect();
  // HangUp also closes the port, so a program that dials again on hearing of the end finds it
  // released.
  modem_->HangUp();
  Report(RASCS_Disconnected, error);
  // The program is still to read why the call has ended.
  pollfd watched[] = {{stop_.fd(), POLLIN, 0}, {program_, 0, 0}};
  // Without requested events poll still reports a hang-up, so this waits until the program closes
  // its socket or stop_ is raised.
  PollUntil(watched, kNoDeadline);
  record_->keeper = 0;
  // Wakes the watcher if it still waits for the program; otherwise join could block for good.
  ended_.Raise();
  watcher.join();
}

DWORD Call::Begin() {
  StoredEntry stored;
  if (const DWORD error = stored.Read(parameters_.szEntryName)) return error;
  if (const DWORD error = RasGetEntryPropertiesA(parameters_.szEntryName, &entry_)) return error;
  server_type_ = stored.server_type;
  const std::optional<ModemInfo> modem = FindModem(entry_.szDeviceName);
  if (!modem) return ERROR_DEVICE_DOES_NOT_EXIST;
  link_command_ = modem->link_command;
  port_error_ = modem_.emplace(*modem, stop_).Open({.BaudRate = modem->speed});
  // Only a port in use refuses the call outright. Other port errors are kept for Connect, which
  // reports them as the end of a call that has begun.
  if (port_error_ == ERROR_PORT_ALREADY_OPEN) return port_error_;

  record_ = SharedCall::InFreeSlot();
  if (!record_) return ERROR_CANNOT_START_CALL;
  Store(parameters_.szEntryName, record_->entry_name);
  record_->keeper = getpid();
  return ERROR_SUCCESS;
}

// Returns why the call has ended.
DWORD Call::Connect() {
  Report(RASCS_OpenPort);
  if (port_error_ != ERROR_SUCCESS) return port_error_;
  Report(RASCS_PortOpened);

  Report(RASCS_ConnectDevice);
  const std::string& number = parameters_.szPhoneNumber;
  // A number given with the request goes before the one in the entry, and is dialled without the
  // rules of the location.
  if (const DWORD error = modem_->Dial(number.empty() ? NumberToDial(entry_) : number)) return error;
  Report(RASCS_DeviceConnected);
  Report(RASCS_AllDevicesConnected);

  Report(RASCS_Authenticate);
  if (server_type_ != kPppServerType)
    if (const DWORD error = LogIn()) return error;
  return link_command_.empty() ? KeepBareLine() : KeepLink();
}

DWORD Call::LogIn() {
  const RegistryKey key(HKEY_LOCAL_MACHINE, std::string(kDialModulesKey) + "\\" + server_type_);
  const HANDLE module = LoadLibrary(key.Text("Path"));
  // A library that does not load and one without the entry point both give null here, and so end
  // as a failed module.
  const auto log_in = reinterpret_cast<DialModuleEntry>(module ? GetProcAddress(module, kDialModuleEntry) : nullptr);
  if (log_in && log_in(this)) return ERROR_SUCCESS;
  // If the line was lost or the user hung up during the login, that is the reason to report, not
  // the module.
  return HasEnded() ? EndOfCall() : DWORD{ERROR_DIAL_MODULE_FAILED};
}

DWORD Call::KeepLink() {
  LinkCommand link;
  if (!link.Start(link_command_, entry_, parameters_)) return ERROR_LINK_COMMAND_FAILED;
  // Also tells whether the link is up: kNoDeadline means that it was reported, a real deadline
  // that it is still awaited.
  Deadline up_by = After(kLinkPatience);
  std::string incoming, outgoing;
  for (;;) {
    // Each direction has one buffer. Its source is polled only while the buffer is empty and its
    // destination only while it is not, so a slow side holds back the other, and a writable but
    // idle descriptor does not make the loop spin.
    pollfd watched[] = {{stop_.fd(), POLLIN, 0},
                        {link.output(), POLLIN, 0},
                        {modem_->terminal()->fd(), Wanted(incoming.empty(), !outgoing.empty()), 0},
                        {link.line(), Wanted(outgoing.empty(), !incoming.empty()), 0}};
    const auto& [stop, output, modem, link_line] = watched;
    PollUntil(watched, std::min(up_by, modem_->NextCarrierCheck()));
    if (stop.revents || modem_->CarrierLost() || modem.revents & (POLLHUP | POLLERR)) return EndOfCall();
    // Printed output goes before a hang-up of the terminal, so that the command's last lines are
    // still read. Before the link is up, the exit code tells the reason; afterwards the end of the
    // command counts as a disconnection by the other side.
    if (output.revents ? !link.ReadOutput() : link_line.revents & POLLHUP)
      return up_by == kNoDeadline ? DWORD{ERROR_REMOTE_DISCONNECTION} : link.Stop();
    if (up_by != kNoDeadline && link.IsUp()) {
      up_by = kNoDeadline;
      ReportLinkUp(link);
    }
    if (HasPassed(up_by)) return ERROR_PPP_TIMEOUT;

    if (incoming.empty() && !ReadLine(&incoming)) return EndOfCall();
    // A failed write counts as 0 bytes, so the data waits for the next round. If 1000 of 4096
    // bytes are taken, 3096 stay, and nothing new is read from the modem until they are gone.
    incoming.erase(0, std::size_t(std::max<ssize_t>(write(link.line(), incoming.data(), incoming.size()), 0)));
    if (outgoing.empty()) {
      outgoing.resize(kBlock);
      outgoing.resize(std::size_t(std::max<ssize_t>(read(link.line(), outgoing.data(), kBlock), 0)));
    }
    std::string_view rest = outgoing;
    if (!WriteLine(&rest)) return EndOfCall();
    // WriteLine has cut the sent bytes off the front of rest, so the difference in length is what
    // was sent.
    outgoing.erase(0, outgoing.size() - rest.size());
  }
}

// Without a link command nobody wants the line's bytes.
DWORD Call::KeepBareLine() {
  // A dial module may have left the flag raised through StopReading. Read would then return an
  // empty text at once, again and again, and this loop would spin.
  reading_stopped_.Lower();
  ReportLinkUp({});
  while (Read()) {
  }
  return EndOfCall();
}

void Call::WatchProgram() {
  pollfd watched[] = {{program_, 0, 0}, {ended_.fd(), POLLIN, 0}};
  PollUntil(watched, kNoDeadline);
  // A connected call outlives its program unless the request says otherwise; one that is still
  // being set up is hung up. After a wake-up by ended_ the flag is raised too, but by then the
  // call is over.
  if (parameters_.ends_with_program || record_->status.load().rasconnstate != RASCS_Connected) stop_.Raise();
}

void Call::Report(RASCONNSTATE state, DWORD error) {
  // The record comes first, so that a program woken by the message finds the new state there.
  record_->status = {state, error};
  Send(program_, CallReport{state, error});
}

void Call::ReportLinkUp(const LinkCommand& link) {
  // The addresses must be in place before RASCS_Connected is reported.
  Store(link.local_address(), record_->local_address);
  Store(link.server_address(), record_->server_address);
  Report(RASCS_Authenticated);
  Report(RASCS_Connected);
}

DWORD Call::EndOfCall() const { return stop_.raised() ? ERROR_USER_DISCONNECTION : ERROR_REMOTE_DISCONNECTION; }

bool Call::ReadLine(std::string* bytes) {
  bytes->resize(kBlock);
  const std::optional<std::size_t> got = modem_->terminal()->Read(bytes->data(), kBlock);
  bytes->resize(got.value_or(0));
  record_->bytes_received += DWORD(bytes->size());
  return got.has_value();
}

bool Call::WriteLine(std::string_view* bytes) {
  const std::optional<std::size_t> sent = modem_->terminal()->Write(*bytes);
  bytes->remove_prefix(sent.value_or(0));
  record_->bytes_sent += DWORD(sent.value_or(0));
  return sent.has_value();
}

// Gives at least one byte, an empty text when reading was stopped, or nothing when the call has
// ended.
std::optional<std::string> Call::Read() {
  for (std::string bytes;;) {
    pollfd watched[] = {
        {stop_.fd(), POLLIN, 0}, {reading_stopped_.fd(), POLLIN, 0}, {modem_->terminal()->fd(), POLLIN, 0}};
    const auto& [stop, reading_stopped, line] = watched;
    PollUntil(watched, modem_->NextCarrierCheck());
    if (stop.revents) return std::nullopt;
    if (reading_stopped.revents) return bytes;
    if (!ReadLine(&bytes)) return std::nullopt;
    if (!bytes.empty()) return bytes;
    // Asked only after an empty read, so that bytes which came before the carrier dropped are
    // still handed over.
    if (modem_->CarrierLost()) return std::nullopt;
  }
}

bool Call::Write(std::string_view bytes) {
  while (!bytes.empty()) {
    pollfd watched[] = {{stop_.fd(), POLLIN, 0}, {modem_->terminal()->fd(), POLLOUT, 0}};
    PollUntil(watched, modem_->NextCarrierCheck());
    if (HasEnded() || !WriteLine(&bytes)) return false;
  }
  return true;
}
