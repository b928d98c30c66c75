// The modem that a serial connection uses: as the settings keep it, or as it is detected among the system's modems.
#pragma once

#include <string>
#include <string_view>

#include "games/client/base/reg_key.h"

namespace games {

enum class Detection {
  kNotDetected,
  kCompatible,
  kModelUnknown,
  kDeviceTypeUnknown,
  kDeviceTypeUnsupported,
  kHardwareIdNotFound,
  kPortNameNotFound,
  kPortNotSupported,
  kComPortNotSupported,
  kPropertiesUnavailable,
  kSpeedTooSlow,
};

enum class ModemDifference { kNone, kIndex, kPortName, kHardwareId, kModel, kHangup, kReset };

class CTSLineDevice {
 public:
  enum class Lookup {
    kByIndex,     // the modem that the system lists under that number, with the whole detection
    kByPosition,  // the n-th modem; only its index and model are read
  };

  void Clear() { *this = CTSLineDevice(); }

  // These use the sub-key "Modem". Failures show in the key's error flag.
  void Load(CIFRegKey& product);
  void Save(CIFRegKey& product) const;

  // Detects a modem of the system. Returns false when there is none; the verdict on one that exists is in `detection`.
  [[nodiscard]] bool Load(DWORD number, std::string_view fallback_file, Lookup lookup);
  std::string GetDetectString() const;

  ModemDifference Same(const CTSLineDevice& other, bool model_only = false) const;
  // Takes what identifies the other modem. The user's choices stay: init string, compression, prefix, speed, time-out.
  void AssignDetected(const CTSLineDevice& other);

  DWORD index = 0;
  DWORD device_type = 0;  // 1 external, 2 internal, 3 PC card
  std::string hardware_id;
  std::string port_name;
  std::string init_string;
  std::string reset_string;
  std::string model;
  std::string compression;
  std::string hangup_string;
  DWORD max_speed = 0;
  Detection detection = Detection::kNotDetected;
  std::string dial_prefix;
  DWORD speed = 0;
  DWORD timeout = 60;  // seconds
  DWORD use_tapi = 0;  // 1: the system dials, and the port and the speed don't count

 private:
  Detection Detect(CIFRegKey& modem);
  void ReadCommands(CIFRegKey& modem);
  Detection FindPort();
  bool Search(CIFRegKey& key, std::string_view value_name, const std::string& wanted);
};

}  // namespace games
