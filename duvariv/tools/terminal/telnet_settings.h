// The section TELNETOPTIONS of the settings.
#pragma once

#include <array>
#include <cstdint>
#include <string>

#include "core/file/profile_store.h"

namespace duvariv {

// In the order of the options dialog.
enum class EmulationSetting { kAutomatic, kVt100, kVt52, kAnsi, kNvt, kAscii };

// Each session has a copy of its own.
struct TelnetOptions {
  static constexpr std::uint32_t kUsualWrap = 80, kWidestWrap = 200;

  EmulationSetting emulation = EmulationSetting::kAutomatic;
  bool flash = true, solid = true;  // of the cursor
  bool buffering = false;
  std::uint32_t wrap = kUsualWrap;  // 0 switches wrapping off

  static TelnetOptions Read(const core::ProfileStore& settings);
  void Write(core::ProfileStore& settings) const;
};

enum class KeyModifier { kNormal, kShift, kAlt, kControl };

struct TelnetKeyboard {
  static constexpr int kFunctionKeys = 12, kModifiers = 4;

  bool is_pc = false;  // If false, the DEC layout.
  std::array<std::array<std::string, kFunctionKeys>, kModifiers> phrases;

  // The keys are counted from 1.
  std::string& Phrase(KeyModifier modifier, int key) { return phrases[static_cast<int>(modifier)][key - 1]; }
  const std::string& Phrase(KeyModifier modifier, int key) const {
    return phrases[static_cast<int>(modifier)][key - 1];
  }

  static TelnetKeyboard Read(const core::ProfileStore& settings);
  void Write(core::ProfileStore& settings) const;
};

}  // namespace duvariv
