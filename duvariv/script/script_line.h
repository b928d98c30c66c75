// What a running script needs of the telephone line, and of whoever runs it.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

namespace duvariv {

struct ScriptFlags {
  bool failed = false;
  bool fatal = false;  // no REPEAT tries again
};

// The serial port of the universal modem, which a script uses itself before it dials. It closes with this object.
class ModemPort {
 public:
  virtual ~ModemPort() = default;
  virtual std::string Read() = 0;  // what is there; never waits
  [[nodiscard]] virtual bool Write(std::string_view bytes) = 0;
  virtual void SetDtr(bool on) = 0;
};

// What MODEMINIT statements have gathered for the modem's driver.
struct ModemSetup {
  std::string init;
  std::vector<std::string> settings;  // each "name=value"
};

class ScriptLine {
 public:
  virtual ~ScriptLine() = default;

  // Null when the connection doesn't use the universal modem, or its port can't be opened.
  virtual std::unique_ptr<ModemPort> OpenModemPort() = 0;
  virtual void StoreModemSetup(const ModemSetup& setup) = 0;

  virtual void EnterCallPhase() = 0;
  virtual void Dial(ScriptFlags& flags) = 0;
  virtual void StartHangUp(ScriptFlags& flags) = 0;
  virtual bool CheckProgress(ScriptFlags& flags) = 0;  // true once the attempt has an outcome

  // Whether the script logs in itself. If not, the dialler does, and the four below aren't used.
  virtual bool HasBuiltInScript() const = 0;
  virtual bool IsLineOpen() const = 0;  // the modem has connected, and the line's bytes come here
  virtual std::string ReadLine() = 0;   // what has arrived; never waits
  // Takes what fits off the front of the bytes.
  virtual void SendToLine(std::string_view& bytes) = 0;
  [[nodiscard]] virtual bool EndLineScript() = 0;  // the line goes to the network protocol
};

class ScriptListener {
 public:
  virtual ~ScriptListener() = default;

  // For the dial dialog's list of lines. Passwords are masked already.
  virtual void ShowLine(std::string_view text) = 0;  // begins a new line
  virtual void ShowEcho(std::string_view text) = 0;  // goes on where the last one ended
  virtual void OnNoCharge() = 0;
  virtual void OnNewAttempt() = 0;
  virtual void OnTooManyRetries() = 0;
};

}  // namespace duvariv
