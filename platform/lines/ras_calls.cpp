/*
 * Starts calls and answers questions about them. RasDialA spawns a keeper process, sends it the
 * request over a socket pair and waits for one CallStart. A detached thread then hands the
 * keeper's reports to the notifier and reaps the process. The other functions find a call through
 * its shared record, so they work for calls of other programs as well. Listeners decides whether a
 * report still reaches its notifier.
 */
#include <dlfcn.h>
#include <signal.h>
#include <sys/socket.h>
#include <sys/wait.h>

#include <cerrno>
#include <filesystem>
#include <mutex>
#include <set>
#include <thread>

#include "platform/lines/call_record.h"
#include "platform/lines/child_process.h"
#include "platform/lines/descriptor.h"

namespace {

// The calls of this program whose notifiers still want reports.
class Listeners {
 public:
  // Never destroyed: a call's thread may run until the very end.
  static Listeners& Get() {
    static auto* listeners = new Listeners;
    return *listeners;
  }
  void Add(HRASCONN connection) {
    std::lock_guard lock(mutex_);
    connections_.insert(connection);
  }
  void Remove(HRASCONN connection) {
    std::lock_guard lock(mutex_);
    connections_.erase(connection);
  }
  // The lock is released before the caller runs the notifier, so a notifier may call RasHangUpA,
  // which takes the same lock in Remove.
  bool Has(HRASCONN connection) {
    std::lock_guard lock(mutex_);
    return connections_.contains(connection);
  }

 private:
  std::mutex mutex_;
  std::set<HRASCONN> connections_;
};

// Found from this library and not from the program, which may be a copy in another folder.
const std::string kKeeper = [] {
  Dl_info library{};
  std::error_code ignored;
  // The address serves only to find the file that holds this code. For a library in /x/lib the
  // result is /x/lib/../bin/linekeeper.
  if (!dladdr(reinterpret_cast<void*>(&Listeners::Get), &library)) return std::string();
  return (std::filesystem::canonical(library.dli_fname, ignored).parent_path() / "../bin/linekeeper").string();
}();

template <class Message>
bool Receive(const Descriptor& socket, Message* message) {
  // The socket keeps message boundaries, so one recv takes one whole message. A closed socket
  // gives 0 bytes, which counts as failure, as does a message of another size.
  ssize_t got;
  while ((got = recv(socket.get(), message, sizeof *message, 0)) < 0 && errno == EINTR) {
  }
  return got == ssize_t(sizeof *message);
}

bool SendRequest(const Descriptor& socket, const RASDIALPARAMS& parameters) {
  // The request is one packet: the flag, then four texts with a NUL after each. For {"Provider"}
  // that is "0Provider" and four NULs. Going through c_str() cuts a text at a NUL of its own,
  // which would otherwise shift the fields after it.
  std::string request = parameters.ends_with_program ? "1" : "0";
  for (const std::string* field :
       {&parameters.szEntryName, &parameters.szPhoneNumber, &parameters.szUserName, &parameters.szPassword})
    request.append(field->c_str()).push_back('\0');
  // MSG_NOSIGNAL turns a keeper that has already died into an error here. Without it SIGPIPE could
  // end the program.
  return send(socket.get(), request.data(), request.size(), MSG_NOSIGNAL) == ssize_t(request.size());
}

void AwaitEnd(pid_t keeper) {
  while (waitpid(keeper, nullptr, 0) < 0 && errno == EINTR) {
  }
}

// The socket stays open as long as the keeper lives: its closing tells the keeper that this program has ended.
void PassReports(Descriptor socket, pid_t keeper, HRASCONN connection, RASDIALFUNC notifier) {
  // Both final states carry RASCS_DONE, so the first of them removes the connection and the
  // notifier hears nothing later, not even the end of a call that was up.
  auto pass = [&](const CallReport& report) {
    if (notifier && Listeners::Get().Has(connection)) notifier(report.rasconnstate, report.dwError);
    if (report.rasconnstate & RASCS_DONE) Listeners::Get().Remove(connection);
  };
  for (CallReport report; Receive(socket, &report);) pass(report);
  AwaitEnd(keeper);
  // Reaches the notifier only if the keeper ended without a final report and nobody hung up.
  pass({RASCS_Disconnected, ERROR_USER_DISCONNECTION});
}

}  // namespace

DWORD RasDialA(const RASDIALPARAMS& parameters, RASDIALFUNC notifier, HRASCONN* connection) {
  *connection = 0;
  int ends[2];
  if (socketpair(AF_UNIX, SOCK_SEQPACKET | SOCK_CLOEXEC, 0, ends) != 0) return ERROR_CANNOT_START_CALL;
  Descriptor socket(ends[0]);
  // The temporary Descriptor closes this program's copy of the keeper's end after Spawn. If it
  // stayed open, Receive would not notice the keeper's death.
  const pid_t keeper = Spawn({&kKeeper, 1}, std::vector{Descriptor(ends[1]).get(), -1, -1});
  if (keeper == 0) return ERROR_CANNOT_START_CALL;

  CallStart start;
  if (!SendRequest(socket, parameters) || !Receive(socket, &start)) start.error = ERROR_CANNOT_START_CALL;
  if (start.error != ERROR_SUCCESS) {
    // Closed before the wait, so that a keeper still listening sees the end and does not leave
    // AwaitEnd waiting.
    socket = Descriptor();
    AwaitEnd(keeper);
    return start.error;
  }
  *connection = start.connection;
  // Must come before the thread starts, or the first reports would find no listener and be
  // dropped.
  Listeners::Get().Add(start.connection);
  std::thread(PassReports, std::move(socket), keeper, start.connection, std::move(notifier)).detach();
  return ERROR_SUCCESS;
}

DWORD RasHangUpA(HRASCONN connection) {
  // Removed before the signal is sent, so that the hang-up itself causes no report.
  Listeners::Get().Remove(connection);
  const SharedCall call = SharedCall::Of(connection);
  // Loaded once, so the value tested is the value signalled. Zero must not reach kill, where it
  // means the whole process group.
  const int keeper = call ? call->keeper.load() : 0;
  return keeper > 0 && kill(keeper, SIGTERM) == 0 ? ERROR_SUCCESS : ERROR_INVALID_HANDLE;
}

DWORD RasGetConnectStatusA(HRASCONN connection, RASCONNSTATUS* status) {
  const SharedCall call = SharedCall::Of(connection);
  if (!call) return ERROR_INVALID_HANDLE;
  *status = call->status;
  return ERROR_SUCCESS;
}

DWORD RasEnumConnectionsA(std::vector<RASCONN>* connections) {
  connections->clear();
  for (unsigned slot = 0; slot < CallRecord::kSlots; ++slot)
    if (const SharedCall call = SharedCall::InSlot(slot)) connections->push_back({call.handle(), call->entry_name});
  return ERROR_SUCCESS;
}

DWORD RasGetProjectionInfoA(HRASCONN connection, RASPPPIP* projection) {
  const SharedCall call = SharedCall::Of(connection);
  if (!call) return ERROR_INVALID_HANDLE;
  // The addresses count only while the link is up. Before and after that the projection is left
  // unwritten.
  if (call->status.load().rasconnstate != RASCS_Connected) return ERROR_PROTOCOL_NOT_CONFIGURED;
  *projection = {ERROR_SUCCESS, call->local_address, call->server_address};
  return ERROR_SUCCESS;
}
