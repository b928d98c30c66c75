// What the program needs of modems and dial-up networking. Configuration::dialler is the one in use; without one,
// every connection is direct.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "duvariv/dial/connections/connection_entry.h"
#include "duvariv/script/script_line.h"
#include "platform/base/types.h"

namespace duvariv {

struct LineCounters {
  std::uint32_t sent = 0, received = 0, overruns = 0;
  DWORD tick = 0;  // when they were read
};

// One call. It begins and ends its record in the call log; the dial session prepares that.
class DialController : public ScriptLine {
 public:
  virtual void Reset() = 0;                         // before each run of the script
  virtual bool PollHangUp(ScriptFlags& flags) = 0;  // starts to hang up, and returns true once the call is gone
  virtual bool HangUp() = 0;                        // Waits for that, at most 20 seconds.
  // The script has ended well. False when the link is of no use all the same.
  [[nodiscard]] virtual bool OnConnected() = 0;

  // While the line isn't monitored, it counts as up.
  virtual bool LineIsUp() = 0;
  virtual bool IsMonitoring() const = 0;
  virtual void SetMonitoring(bool on) = 0;
  virtual std::optional<LineCounters> Statistics() = 0;  // none where the system has no counters
};

// What the phone book keeps of a connection.
struct DialUpEntry {
  std::string modem, number;
  bool uses_built_in_script = true;
};

struct ModemDevice {
  std::string name, port;  // "COM2"
};

struct CallOrder {
  HWND owner = 0;                // of its alerts
  ConnectionEntry& connection;   // these two outlive the controller
  ScriptListener& listener;      // hears how the call is getting on
  std::string login, password;   // of PAP or CHAP if the script names them, else the account's
  unsigned universal_modem = 0;  // the number of its COM port, or 0
};

// The calls that take a window tell the user of their failures.
class Dialler {
 public:
  virtual ~Dialler() = default;

  virtual std::vector<std::string> ListModems() = 0;
  virtual bool InstallModem(HWND owner) = 0;
  // For a connection whose modem isn't installed. Returns true if the user has installed one.
  enum class OtherWay { kEditConnection, kSelectModem };
  virtual bool OfferToInstall(HWND owner, const std::string& missing, OtherWay other_way) = 0;
  virtual bool CanRunBuiltInScript() = 0;

  virtual bool IsValidEntryName(std::string_view name) = 0;
  virtual std::optional<DialUpEntry> FindEntry(std::string_view name) = 0;
  // The name of the entry at that place in the phone book, for a program that asks for a connection; "" after an error.
  virtual std::string DialUpEntryName(HWND owner, unsigned index) = 0;
  [[nodiscard]] virtual bool CreateOrUpdateEntry(HWND owner, const ConnectionEntry& connection,
                                                 const DialUpEntry& entry) = 0;
  virtual void DeleteEntry(std::string_view name) = 0;
  // None when the entry's modem doesn't exist, and the user has installed none.
  virtual std::optional<ModemDevice> EntryDevice(HWND owner, ConnectionEntry& connection) = 0;

  virtual std::unique_ptr<DialController> MakeController(const CallOrder& order) = 0;
  // The dial module has told the main window how the line stands.
  virtual void SetLineState(WPARAM state) = 0;
};

}  // namespace duvariv
