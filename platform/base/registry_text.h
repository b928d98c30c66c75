// The text form of the registry (see registry.h). Internal to platform/base.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "platform/base/registry.h"

struct RegistryChange {
  enum class Kind { kCreateKey, kDeleteKey, kSetValue, kDeleteValue };
  Kind kind = Kind::kCreateKey;
  std::string key;  // from the root on, as "HKEY_CURRENT_USER\Software"
  RegValue value;   // only its name for kDeleteValue
};

struct RegistryText {
  std::vector<RegistryChange> changes;
  bool whole = false;  // every line was understood
};

inline constexpr std::string_view kRegistryHeader = "REGEDIT4";  // the first line

RegistryText ParseRegistryText(std::string_view text);
void AppendRegistryKey(std::string_view key, const std::vector<RegValue>& values, std::string* out);
