/*
 * Implements the telephony calls over the installed modems. An application's handle leads to its
 * lines, a line to its current LineCall, and a connected call to a port. Calls run on their own
 * threads; their reports are posted to the thread that made the call and reach the callback there.
 * One mutex guards the shared state and is not recursive, so functions that take it must not be
 * called with it held.
 */
#include "platform/lines/tapi/tapi.h"

#include <algorithm>
#include <cstring>
#include <map>

#include "platform/lines/location.h"
#include "platform/lines/tapi/line_call.h"
#include "platform/window/thread_call.h"
#include "platform/window/window.h"

namespace {

// The major version is in the high word, the minor one in the low word: 1.3 and 2.0.
constexpr DWORD kOldestVersion = 0x00010003, kNewestVersion = 0x00020000;

// What lineGetDevConfig hands out.
struct Configuration {
  DWORD size = sizeof(Configuration);
  DWORD version = 1;
  DWORD unused[3] = {};
  DCB state;
};
// Five DWORDs are 20 bytes and EvtChar is at 25 in the DCB, which makes 45.
static_assert(offsetof(Configuration, state) + offsetof(DCB, EvtChar) == kConfigEventChar);

struct Application : SystemObject {
  LINECALLBACK callback;
  std::vector<HLINE> lines;
};

// Holds its own copy of the modem's data, so a later change of the installed modems doesn't reach
// an open line.
struct Line : SystemObject {
  HLINEAPP application = nullptr;
  ModemInfo modem;
  HCALL call = nullptr;
};

std::mutex g_mutex;                       // guards the lists of lines, each line's call, and the two below
std::map<std::string, DCB> g_configured;  // by the port's name
LONG g_last_request = 0;

// A device id is an index into the list as it is at this moment, so it is checked anew at each
// call.
std::optional<ModemInfo> ModemOf(DWORD device) {
  std::vector<ModemInfo> modems = InstalledModems();
  if (device >= modems.size()) return std::nullopt;
  return std::move(modems[device]);
}

// The caller holds g_mutex. Without a stored configuration the port gets the defaults at the
// modem's speed.
DCB StateOf(const ModemInfo& modem) {
  const auto found = g_configured.find(modem.port);
  return found != g_configured.end() ? found->second : DCB{.BaudRate = modem.speed};
}

// Nothing is reported once the call's handle is closed.
LineCall::Report ReportsTo(HLINEAPP application, HCALL call) {
  // The thread's id is taken here, in the caller of lineMakeCall, while the outer function runs on
  // the call's thread. Handles are captured instead of objects, so a queued report keeps neither
  // the application nor the call alive.
  return [=, thread = GetCurrentThreadId()](DWORD message, DWORD first, DWORD second) {
    PostThreadCall(thread, [=] {
      const auto owner = HandleTo<Application>(application);
      if (owner && owner->callback && FindHandle(call)) owner->callback(call, message, first, second);
    });
  };
}

void EndCall(HCALL handle) {
  const auto call = HandleTo<LineCall>(handle);
  if (!call) return;
  // Closed before the wait, so that reports still in the queue find no handle. The local pointer
  // keeps the object until Finish has joined its thread.
  CloseHandle(handle);
  call->Finish();
}

}  // namespace

LONG lineInitialize(HLINEAPP* application, LINECALLBACK callback, std::string_view, DWORD* devices) {
  auto object = std::make_shared<Application>();
  object->callback = std::move(callback);
  *application = AddHandle(std::move(object));
  *devices = DWORD(InstalledModems().size());
  return 0;
}

LONG lineShutdown(HLINEAPP handle) {
  const auto application = HandleTo<Application>(handle);
  if (!application || !CloseHandle(handle)) return LINEERR_INVALAPPHANDLE;
  std::unique_lock lock(g_mutex);
  // Copied, because lineClose takes the mutex itself.
  const std::vector<HLINE> lines = application->lines;
  lock.unlock();
  for (HLINE line : lines) lineClose(line);
  return 0;
}

LONG lineNegotiateAPIVersion(HLINEAPP application, DWORD device, DWORD lowest, DWORD highest, DWORD* version) {
  if (!HandleTo<Application>(application)) return LINEERR_INVALAPPHANDLE;
  if (!ModemOf(device)) return LINEERR_BADDEVICEID;
  *version = std::min(highest, kNewestVersion);
  return *version < std::max(lowest, kOldestVersion) ? LINEERR_INCOMPATIBLEAPIVERSION : 0;
}

LONG lineGetDevCaps(HLINEAPP application, DWORD device, LINEDEVCAPS* capabilities) {
  if (!HandleTo<Application>(application)) return LINEERR_INVALAPPHANDLE;
  const std::optional<ModemInfo> modem = ModemOf(device);
  if (!modem) return LINEERR_BADDEVICEID;
  *capabilities = {modem->name, LINEMEDIAMODE_INTERACTIVEVOICE | LINEMEDIAMODE_DATAMODEM, modem->speed,
                   LINEFEATURE_MAKECALL};
  return 0;
}

LONG lineGetDevConfig(DWORD device, std::string* configuration, std::string_view device_class) {
  const std::optional<ModemInfo> modem = ModemOf(device);
  if (!modem) return LINEERR_BADDEVICEID;
  if (device_class != kDataModemClass) return LINEERR_INVALDEVICECLASS;
  std::lock_guard lock(g_mutex);
  const Configuration record{.state = StateOf(*modem)};
  // The 48 bytes of the record as they lie in memory; lineSetDevConfig takes them back in the same
  // form.
  configuration->assign(reinterpret_cast<const char*>(&record), sizeof record);
  return 0;
}

LONG lineSetDevConfig(DWORD device, std::string_view configuration, std::string_view device_class) {
  const std::optional<ModemInfo> modem = ModemOf(device);
  if (!modem) return LINEERR_BADDEVICEID;
  if (device_class != kDataModemClass) return LINEERR_INVALDEVICECLASS;
  Configuration record;
  if (configuration.size() != sizeof record) return LINEERR_INVALPARAM;
  // The cast tells the compiler that overwriting a type with member initialisers is meant.
  std::memcpy(static_cast<void*>(&record), configuration.data(), sizeof record);
  std::lock_guard lock(g_mutex);
  // Used from the next lineMakeCall on; a call that is already open keeps its state.
  g_configured[modem->port] = record.state;
  return 0;
}

LONG lineOpen(HLINEAPP handle, DWORD device, HLINE* opened) {
  const auto application = HandleTo<Application>(handle);
  if (!application) return LINEERR_INVALAPPHANDLE;
  std::optional<ModemInfo> modem = ModemOf(device);
  if (!modem) return LINEERR_BADDEVICEID;
  auto line = std::make_shared<Line>();
  line->application = handle;
  line->modem = std::move(*modem);
  *opened = AddHandle(std::move(line));
  std::lock_guard lock(g_mutex);
  application->lines.push_back(*opened);
  return 0;
}

LONG lineClose(HLINE handle) {
  const auto line = HandleTo<Line>(handle);
  if (!line || !CloseHandle(handle)) return LINEERR_INVALLINEHANDLE;
  std::unique_lock lock(g_mutex);
  // Taken out under the lock, so that only one caller gets to end it. EndCall waits for the modem
  // to hang up, and other lines shouldn't be held up by that.
  const HCALL call = std::exchange(line->call, nullptr);
  lock.unlock();
  EndCall(call);
  return 0;
}

LONG lineMakeCall(HLINE handle, HCALL* made, std::string_view address) {
  const auto line = HandleTo<Line>(handle);
  if (!line) return LINEERR_INVALLINEHANDLE;
  if (!IsDialable(address)) return LINEERR_INVALADDRESS;
  std::lock_guard lock(g_mutex);
  // A call that is not yet idle still has the modem. A former one that is idle is ended below, and
  // its handle is closed with it.
  if (const auto former = HandleTo<LineCall>(line->call); former && !former->idle()) return LINEERR_CALLUNAVAIL;
  // Joins the former call's thread with g_mutex held. This works because that thread never takes
  // the mutex: its reports are merely posted.
  EndCall(line->call);
  const auto call = std::make_shared<LineCall>(line->modem);
  if (!call->Open(StateOf(line->modem))) return LINEERR_RESOURCEUNAVAIL;
  *made = line->call = AddHandle(call);
  call->Start(std::string(address), ++g_last_request, ReportsTo(line->application, line->call));
  // Still the id given to Start, as the lock is held.
  return g_last_request;
}

LONG lineDrop(HCALL handle) {
  const auto call = HandleTo<LineCall>(handle);
  if (!call) return LINEERR_INVALCALLHANDLE;
  // Raises the flag and returns at once; the idle state is reported when the modem has hung up.
  // The handle stays open until lineClose or the line's next call.
  call->Drop();
  std::lock_guard lock(g_mutex);
  return ++g_last_request;
}

LONG lineGetID(HCALL handle, HANDLE* port, std::string_view device_class) {
  const auto call = HandleTo<LineCall>(handle);
  if (!call) return LINEERR_INVALCALLHANDLE;
  if (device_class != kDataModemClass) return LINEERR_INVALDEVICECLASS;
  *port = call->NewPort();
  return *port ? 0 : LINEERR_INVALCALLSTATE;
}

LONG lineTranslateAddress(std::string_view address, std::string* dialable) {
  if (!GetDiallingLocation()) return LINEERR_INIFILECORRUPT;
  *dialable = address;
  if (!address.starts_with('+')) return 0;
  // In "+44 (171) 4960000" these are 4 and 8, so the area code is the 3 characters from 5. A
  // missing "(" gives npos, which is greater than any close and is refused by the same comparison.
  const std::size_t open = address.find('('), close = address.find(')');
  if (close == std::string_view::npos || open > close) return LINEERR_INVALADDRESS;
  // Skips the blanks after ")". When nothing follows, the min turns npos into the size and the
  // number is empty, where substr would throw.
  const std::string_view number = address.substr(std::min(address.find_first_not_of(' ', close + 1), address.size()));
  *dialable = NumberToDial(DWORD(std::strtoul(dialable->c_str(), nullptr, 10)),
                           address.substr(open + 1, close - open - 1), number);
  return 0;
}

LONG tapiGetLocationInfo(std::string* country_code, std::string* city_code) {
  // Without a location both strings stay as they were. The country comes as plain decimal digits,
  // with no "+".
  const std::optional<DiallingLocation> here = GetDiallingLocation();
  if (!here) return TAPIERR_REQUESTFAILED;
  *country_code = std::to_string(here->country);
  *city_code = here->area_code;
  return 0;
}
