/*
 * Dials an entry, reports the outcome as a DialUp::Result and hangs up when the DialUp is
 * destroyed. Dial first looks for the entry among the calls that are up, and only then starts a
 * call and polls for its final report. connection_ decides about hanging up: it is 0 for another
 * program's call and after LeaveOpen, which hands the call to open_calls. A later Dial in this
 * process can take it back from there.
 */
#include "outside/line/dial_up.h"

#include <algorithm>
#include <future>
#include <memory>
#include <mutex>
#include <set>
#include <utility>

#include "platform/base/clock.h"
#include "platform/lines/location.h"

namespace outside {
namespace {

constexpr DWORD kPollMs = 50, kHangUpTimeOutMs = 10'000;

DialUp::Result ResultOf(DWORD error) {
  switch (error) {
    case ERROR_SUCCESS:
      return DialUp::kConnected;
    case ERROR_DEVICE_DOES_NOT_EXIST:
      return DialUp::kNoDevice;
    case ERROR_PORT_ALREADY_OPEN:
    case ERROR_PORT_NOT_AVAILABLE:
      return DialUp::kPortInUse;
    case ERROR_HARDWARE_FAILURE:
    case ERROR_FROM_DEVICE:
      return DialUp::kDeviceError;
    case ERROR_NO_DIALTONE:
      return DialUp::kNoDialTone;
    case ERROR_LINE_BUSY:
      return DialUp::kBusy;
    case ERROR_AUTHENTICATION_FAILURE:
      return DialUp::kLoginRefused;
    case ERROR_NO_ANSWER:
      return DialUp::kNoAnswer;
    case ERROR_NO_CARRIER:
      return DialUp::kNoCarrier;
    default:
      return DialUp::kOtherFailure;
  }
}

// The calls that this program has made and left open.
class OpenCalls {
 public:
  void Add(HRASCONN call) {
    const std::lock_guard lock(mutex_);
    calls_.insert(call);
  }
  // True once for each call that was added, so no two DialUp objects come to own the same one.
  bool Take(HRASCONN call) {
    const std::lock_guard lock(mutex_);
    return calls_.erase(call);
  }

 private:
  std::mutex mutex_;
  std::set<HRASCONN> calls_;
};
OpenCalls open_calls;

}  // namespace

std::vector<RASCONN> CallsThatAreUp() {
  std::vector<RASCONN> calls;
  if (RasEnumConnectionsA(&calls) != ERROR_SUCCESS) return {};
  std::erase_if(calls, [](const RASCONN& call) {
    RASCONNSTATUS status;
    return RasGetConnectStatusA(call.hrasconn, &status) != ERROR_SUCCESS || status.rasconnstate != RASCS_Connected;
  });
  return calls;
}

std::string NumberBehindPrefix(const std::string& prefix, const std::string& number, std::string_view entry) {
  // A given number just gets the prefix in front: "0," and "123" make "0,123". With neither, the
  // result is empty.
  if (prefix.empty() || !number.empty()) return prefix + number;
  RASENTRY record;
  if (RasGetEntryPropertiesA(entry, &record) != ERROR_SUCCESS) return "";
  const std::optional<DiallingLocation> here = GetDiallingLocation();
  // The location's own access code counts only for entries that use country and area codes. Adding
  // the prefix to those would ask for the outside line twice.
  const bool has_prefix = here && !here->outside_access.empty() && record.dwfOptions & RASEO_UseCountryAndAreaCodes;
  return has_prefix ? "" : prefix + NumberToDial(record);
}

void DialUp::LeaveOpen() {
  if (connection_) open_calls.Add(std::exchange(connection_, 0));
}

// It waits until the port is free, or an attempt to connect again would find it in use.
DialUp::~DialUp() {
  if (!connection_) return;
  RasHangUpA(connection_);
  RASCONNSTATUS status;
  const DWORD start = GetTickCount();
  // Hanging up goes on after RasHangUpA has returned; the status call fails once the connection is
  // gone. The unsigned difference stays right when the tick count wraps to 0.
  while (RasGetConnectStatusA(connection_, &status) == ERROR_SUCCESS && GetTickCount() - start < kHangUpTimeOutMs)
    Sleep(kPollMs);
}

DialUp::Result DialUp::Dial(std::string_view entry, std::string_view user, std::string_view password,
                            std::string_view number, const std::function<bool()>& aborted) {
  const std::vector<RASCONN> calls = CallsThatAreUp();
  if (const auto call = std::ranges::find(calls, entry, &RASCONN::szEntryName); call != calls.end()) {
    // Only a call that LeaveOpen has recorded is owned again and hung up later. For any other,
    // connection_ stays 0.
    if (open_calls.Take(call->hrasconn)) connection_ = call->hrasconn;
    return kConnected;
  }

  // The last report may come after this call has returned.
  const auto outcome = std::make_shared<std::promise<DWORD>>();
  std::future<DWORD> done = outcome->get_future();
  const auto notifier = [outcome](RASCONNSTATE state, DWORD error) {
    // Only a final state carries RASCS_DONE. A disconnection can come with error 0, which would
    // read as success, so it is turned into ERROR_REMOTE_DISCONNECTION, and Dial returns
    // kOtherFailure.
    if (state & RASCS_DONE) outcome->set_value(state == RASCS_Connected || error ? error : ERROR_REMOTE_DISCONNECTION);
  };
  error_ = RasDialA({.szEntryName = std::string(entry),
                     .szPhoneNumber = std::string(number),
                     .szUserName = std::string(user),
                     .szPassword = std::string(password),
                     .ends_with_program = ends_with_program_},
                    notifier, &connection_);
  // None of these calls is for this entry, or Dial would have returned above. With no call up, the
  // same error gives kPortInUse.
  if (error_ == ERROR_PORT_ALREADY_OPEN && !calls.empty()) return kOtherEntryActive;
  if (error_ != ERROR_SUCCESS) return ResultOf(error_);
  while (done.wait_for(std::chrono::milliseconds(kPollMs)) != std::future_status::ready) {
    // connection_ keeps the unfinished call, so the destructor hangs it up.
    if (aborted()) return kAborted;
  }
  error_ = done.get();
  return ResultOf(error_);
}

}  // namespace outside
