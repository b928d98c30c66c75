#include "duvariv/tools/terminal/telnet_settings.h"

#include "core/base/text.h"

namespace duvariv {
namespace {

constexpr std::string_view kSection = "TELNETOPTIONS";
constexpr std::array<std::string_view, 6> kEmulationNames{"AUTO", "VT100", "VT52", "ANSI", "NVT", "ASCII"};
constexpr const char* kPhraseKeys[TelnetKeyboard::kModifiers] = {"NormalF", "ShiftF", "AltF", "ControlF"};

std::string PhraseKey(int modifier, int index) { return kPhraseKeys[modifier] + std::to_string(index + 1); }

}  // namespace

TelnetOptions TelnetOptions::Read(const core::ProfileStore& settings) {
  TelnetOptions options;
  const std::string name = settings.GetString(kSection, "", "Emulation");
  for (std::size_t i = 0; i < kEmulationNames.size(); ++i)
    if (core::EqualsNoCase(name, kEmulationNames[i])) options.emulation = static_cast<EmulationSetting>(i);
  options.flash = settings.GetBool(kSection, "", "Flash", options.flash);
  options.solid = settings.GetBool(kSection, "", "Solid", options.solid);
  options.buffering = settings.GetBool(kSection, "", "Buffering", options.buffering);
  options.wrap = settings.GetNumber(kSection, "", "Autowrap", kUsualWrap);
  if (options.wrap > kWidestWrap) options.wrap = kUsualWrap;
  return options;
}

void TelnetOptions::Write(core::ProfileStore& settings) const {
  settings.SetString(kSection, "", "Emulation", kEmulationNames[static_cast<std::size_t>(emulation)]);
  settings.SetBool(kSection, "", "Flash", flash);
  settings.SetBool(kSection, "", "Solid", solid);
  settings.SetBool(kSection, "", "Buffering", buffering);
  settings.SetNumber(kSection, "", "Autowrap", wrap);
}

TelnetKeyboard TelnetKeyboard::Read(const core::ProfileStore& settings) {
  TelnetKeyboard keyboard;
  keyboard.is_pc = core::EqualsNoCase(settings.GetString(kSection, "", "Keyboard"), "PC");
  for (int modifier = 0; modifier < kModifiers; ++modifier)
    for (int index = 0; index < kFunctionKeys; ++index)
      keyboard.phrases[modifier][index] = settings.GetString(kSection, "", PhraseKey(modifier, index));
  return keyboard;
}

void TelnetKeyboard::Write(core::ProfileStore& settings) const {
  settings.SetString(kSection, "", "Keyboard", is_pc ? "PC" : "DEC");
  for (int modifier = 0; modifier < kModifiers; ++modifier)
    for (int index = 0; index < kFunctionKeys; ++index)
      settings.SetString(kSection, "", PhraseKey(modifier, index), phrases[modifier][index]);
}

}  // namespace duvariv
