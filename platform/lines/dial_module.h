// Dial modules: plug-ins that get the line between the modems' connection and the link command, to log in.
//
// An entry whose server type isn't "PPP" names one. The value "Path" of the type's key below kDialModulesKey gives the
// plug-in, which the keeper of the call loads.
#pragma once

#include <optional>
#include <string>
#include <string_view>

// Under HKEY_LOCAL_MACHINE.
constexpr std::string_view kDialModulesKey =
    "System\\CurrentControlSet\\Services\\RemoteAccess\\Authentication\\SMM_Files";

// One thread may read while another writes.
class ModuleLine {
 public:
  // Waits for bytes. Returns nothing when the call has ended, and an empty text after StopReading.
  virtual std::optional<std::string> Read() = 0;
  virtual void StopReading() = 0;
  virtual bool HasEnded() const = 0;
  // Returns false when the call has ended.
  virtual bool Write(std::string_view bytes) = 0;

 protected:
  ~ModuleLine() = default;
};

// The plug-in exports this function. It returns true when the login is done.
constexpr const char* kDialModuleEntry = "SmmLogIn";
using DialModuleEntry = bool (*)(ModuleLine* line);
