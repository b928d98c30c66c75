/*
 * Stores the product's modem settings and detects modems from the system's registry. The Load that
 * takes a number opens the modem's class key; for a lookup by index, Detect then reads its
 * properties, ReadCommands its command strings, and FindPort searches the Enum tree for its port
 * and hardware id. Detect and FindPort stop at the first failed check and return its verdict, so
 * members read before that point stay filled.
 */
#include "games/client/settings/line_device.h"

#include "core/base/format.h"
#include "core/base/little_endian.h"
#include "core/base/text.h"
#include "games/client/texts.h"
#include "games/comms/line/modem_settings.h"
#include "outside/languages/english/client.h"

namespace games {
namespace {

constexpr std::string_view kModemClassKey = "System\\CurrentControlSet\\Services\\Class\\Modem";
constexpr DWORD kFirstDeviceType = 1, kLastDeviceType = 3;
constexpr std::size_t kPortSettingsSize = 28, kBaudRateOffset = 4;
constexpr DWORD kLowestSpeed = 9600;

// Names each shared value once, so that loading and saving can't drift apart. Device is deduced as
// const when saving, which lets one template serve both directions.
template <class Device, class Text, class Number>
void ForEachValue(Device& device, Text text, Number number) {
  number("Enum", device.index);
  number("DeviceType", device.device_type);
  text("PortName", device.port_name);
  text("LineDevice", device.model);
  text("HardwareID", device.hardware_id);
  text("DialPrefix", device.dial_prefix);
  text("InitString", device.init_string);
  text("ResetString", device.reset_string);
  text("Compression", device.compression);
  number("Speed", device.speed);
  text("Hangup", device.hangup_string);
  number("Timeout", device.timeout);
  number("MaxSpeed", device.max_speed);
}

std::string KeyNameOf(DWORD index) { return core::FormatStr("%1!04lu!", index); }

// The system ends a modem's commands with "<cr>".
std::string Command(CIFRegKey& key, std::string_view name, const std::string& otherwise) {
  std::string command;
  // Without a "<cr>", find returns npos and substr keeps the whole command.
  return key.GetString(name, command) ? command.substr(0, command.find("<cr>")) : otherwise;
}

}  // namespace

void CTSLineDevice::Load(CIFRegKey& product) {
  CIFRegKey& key = product.CreateKey("Modem");
  ForEachValue(
      *this, [&](const char* name, std::string& text) { key.GetString(name, text); },
      [&](const char* name, DWORD& number) { key.GetDword(name, number); });
  key.GetDword(kUseTapiValue, use_tapi, Need::kQuiet);
}

void CTSLineDevice::Save(CIFRegKey& product) const {
  CIFRegKey& key = product.CreateKey("Modem");
  ForEachValue(
      *this, [&](const char* name, const std::string& text) { key.SetString(name, text); },
      [&](const char* name, DWORD number) { key.SetDword(name, number); });
  key.SetDword(kUseTapiValue, use_tapi);
}

bool CTSLineDevice::Load(DWORD number, std::string_view fallback_file, Lookup lookup) {
  CIFRegKeySvrFactory factory;
  CIFRegKey& modems = factory.CreateObject(HKEY_LOCAL_MACHINE, fallback_file).OpenKey(kModemClassKey);
  std::string name = KeyNameOf(number);
  CIFRegKey* modem = lookup == Lookup::kByPosition ? modems.SubKeyAt(number, &name) : &modems.OpenKey(name);
  if (!modem || modem->GetError()) return false;
  // In a lookup by position, SubKeyAt supplies the name, so index and position can differ: the
  // first modem may be key "0003", which gives index 3.
  index = core::ParseNumber(name);
  if (!modem->GetString("Model", model))
    detection = Detection::kModelUnknown;
  else if (lookup == Lookup::kByIndex)
    detection = Detect(*modem);
  return true;
}

Detection CTSLineDevice::Detect(CIFRegKey& modem) {
  std::string bytes;
  if (!modem.GetBinary("DeviceType", bytes, sizeof(DWORD))) return Detection::kDeviceTypeUnknown;
  device_type = BYTE(bytes[0]);
  // Cleared first, so that a failed read of the port settings leaves no speed from an earlier
  // detection.
  max_speed = 0;
  if (!modem.GetBinary("DCB", bytes, kPortSettingsSize)) return Detection::kPropertiesUnavailable;
  // The bytes are a Win32 DCB, whose second DWORD, at bytes 4 to 7, is the baud rate.
  max_speed = core::LoadLittle<DWORD>(bytes.data() + kBaudRateOffset);
  reset_string = Command(modem, "Reset", "AT");
  if (device_type < kFirstDeviceType || device_type > kLastDeviceType) return Detection::kDeviceTypeUnsupported;
  modem.GetString("AttachedTo", port_name);
  ReadCommands(modem);
  return FindPort();
}

void CTSLineDevice::ReadCommands(CIFRegKey& modem) {
  CIFRegKey& init = modem.OpenKey("Init");
  // Command "2" is preferred, then command "1", then a plain "AT".
  init_string = Command(init, "2", Command(init, "1", "AT"));
  hangup_string = Command(modem.OpenKey("Hangup"), "1", "ATH");
  modem.OpenKey("Settings").GetString("Compression_On", compression);
}

Detection CTSLineDevice::FindPort() {
  CIFRegKeySvrFactory factory;
  CIFRegKey& tree = factory.CreateObject(HKEY_LOCAL_MACHINE).OpenKey("Enum");
  hardware_id.clear();
  // With no port known, the entry is found by its driver, "Modem\0002" for index 2, and Search
  // reads the port from it. Otherwise the port itself leads to the entry.
  if (port_name.empty()) {
    if (!Search(tree, "Driver", "Modem\\" + KeyNameOf(index))) return Detection::kPortNameNotFound;
  } else if (!Search(tree, "PortName", port_name)) {
    return Detection::kHardwareIdNotFound;
  }
  if (!port_name.starts_with("COM")) return Detection::kPortNotSupported;
  if (port_name.back() < '1' || port_name.back() > '4') return Detection::kComPortNotSupported;
  return max_speed < kLowestSpeed ? Detection::kSpeedTooSlow : Detection::kCompatible;
}

// Depth first. The hardware id becomes the path of the key that has the wanted value.
bool CTSLineDevice::Search(CIFRegKey& key, std::string_view value_name, const std::string& wanted) {
  std::string text;
  // A match counts only if the port is known already or can be read from the same key. If it
  // can't, this branch returns false and the caller goes on with the next key.
  if (key.GetString(value_name, text) && text == wanted)
    return !port_name.empty() || key.GetString("PORTNAME", port_name);
  CTSStringArray names;
  key.EnumKeys(names, Order::kAsStored);
  for (const std::string& name : names) {
    if (!Search(key.OpenKey(name), value_name, wanted)) continue;
    // Each level puts its name in front while the recursion returns: "0000" becomes "MODEM\0000",
    // then "ROOT\MODEM\0000". The key where the search began is not part of it.
    hardware_id = hardware_id.empty() ? name : name + "\\" + hardware_id;
    return true;
  }
  return false;
}

// The texts must follow the order of Detection: kCompatible is 1, so its text is the one after
// kModemNotDetected.
std::string CTSLineDevice::GetDetectString() const { return ClientText(text::kModemNotDetected + unsigned(detection)); }

// Reports the first difference only, so the order of the checks matters: if both index and port
// differ, the result is kIndex. Device type, top speed and the user's choices aren't compared.
ModemDifference CTSLineDevice::Same(const CTSLineDevice& other, bool model_only) const {
  if (index != other.index) return ModemDifference::kIndex;
  if (model != other.model) return ModemDifference::kModel;
  if (model_only) return ModemDifference::kNone;
  if (port_name != other.port_name) return ModemDifference::kPortName;
  if (hardware_id != other.hardware_id) return ModemDifference::kHardwareId;
  if (reset_string != other.reset_string) return ModemDifference::kReset;
  return hangup_string != other.hangup_string ? ModemDifference::kHangup : ModemDifference::kNone;
}

void CTSLineDevice::AssignDetected(const CTSLineDevice& other) {
  index = other.index;
  device_type = other.device_type;
  port_name = other.port_name;
  hardware_id = other.hardware_id;
  model = other.model;
  reset_string = other.reset_string;
  hangup_string = other.hangup_string;
  max_speed = other.max_speed;
  detection = other.detection;
}

}  // namespace games
