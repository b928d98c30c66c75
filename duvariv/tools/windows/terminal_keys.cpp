#include "duvariv/tools/windows/terminal_keys.h"

#include <algorithm>

#include "duvariv/commands.h"
#include "duvariv/tools/windows/strings.h"
#include "platform/window/key_flags.h"
#include "platform/window/messages.h"

namespace duvariv {
namespace {

using enum KeyModifier;

struct Reserved {
  KeyModifier modifier;
  int key;
  unsigned text, command = 0;
};
constexpr Reserved kReserved[] = {
    {kNormal, VK_F1, text::kKeyHelp},
    {kNormal, VK_F2, text::kKeyAreYouThere, command::kAreYouThere},
    {kNormal, VK_F3, text::kKeyInterrupt, command::kInterruptProcess},
    {kNormal, VK_F4, text::kKeyAbortOutput, command::kAbortOutput},
    {kNormal, VK_F9, text::kKeySwitchView},
    {kNormal, VK_F10, text::kKeyMenuBar},
    {kShift, VK_F1, text::kKeyHelp},
    {kShift, VK_F10, text::kKeyMenuBar},
    {kAlt, VK_F4, text::kKeyCloseProgram},
    {kAlt, VK_F6, text::kKeyChangeWindow},
    {kControl, VK_F4, text::kKeyCloseSession},
    {kControl, VK_F6, text::kKeyChangeWindow},
    {kControl, VK_F10, text::kKeyMenuBar},
};

const Reserved* FindReserved(KeyModifier modifier, int key) {
  for (const Reserved& reserved : kReserved)
    if (reserved.modifier == modifier && reserved.key == key) return &reserved;
  return nullptr;
}

bool IsPfKey(const TelnetKeyboard& keyboard, KeyModifier modifier, int key) {
  return keyboard.is_pc && modifier == kNormal && key >= VK_F5 && key <= VK_F8;
}

std::string ExpandPhrase(std::string_view phrase) {
  constexpr std::string_view kEscaped = "LRT\\", kMeant = "\n\r\t\\";
  std::string typed;
  for (std::size_t i = 0; i < phrase.size(); ++i) {
    const std::size_t escape = phrase[i] == '\\' && i + 1 < phrase.size() ? kEscaped.find(phrase[i + 1]) : phrase.npos;
    typed += escape == phrase.npos ? phrase[i] : kMeant[escape];
    i += escape != phrase.npos;
  }
  return typed;
}

// The sequences of one terminal in its present modes.
class Sequences {
 public:
  explicit Sequences(const TelnetProtocol& session)
      : modes_(session.screen()->modes), is_vt52_(session.emulation() == Emulation::kVt52) {}

  std::string Cursor(char final) const { return Make(is_vt52_ ? "" : modes_.application_cursor ? "O" : "[", final); }
  std::string Pf(int index) const { return Make(is_vt52_ ? "" : "O", static_cast<char>('P' + index)); }
  // In application mode a key sends the letter that lies 64 above its character.
  std::string Keypad(char character) const {
    constexpr char kToLetter = 'p' - '0';
    return modes_.application_keypad ? Make(is_vt52_ ? "?" : "O", character + kToLetter) : std::string{character};
  }

 private:
  static std::string Make(std::string_view middle, char final) { return kEscape + std::string(middle) + final; }

  const TerminalModes modes_;
  const bool is_vt52_;
};

std::optional<std::string> ArrowKey(int key, const Sequences& sequences) {
  constexpr int kArrows[] = {VK_UP, VK_DOWN, VK_RIGHT, VK_LEFT};
  const int* arrow = std::ranges::find(kArrows, key);
  if (arrow == std::end(kArrows)) return std::nullopt;
  return sequences.Cursor(static_cast<char>('A' + (arrow - kArrows)));
}

std::optional<std::string> KeypadKey(const KeyPress& press, bool is_pc, const Sequences& sequences) {
  constexpr int kUnlockedDigits[] = {VK_INSERT, VK_END,   VK_DOWN, VK_NEXT, VK_LEFT,
                                     VK_CLEAR,  VK_RIGHT, VK_HOME, VK_UP,   VK_PRIOR};
  constexpr int kDecPfKeys[] = {VK_NUMLOCK, VK_DIVIDE, VK_MULTIPLY, VK_SUBTRACT};
  if (is_pc && !press.has_num_lock) return std::nullopt;
  if (const int* pf = std::ranges::find(kDecPfKeys, press.key); !is_pc && pf != std::end(kDecPfKeys))
    return sequences.Pf(static_cast<int>(pf - kDecPfKeys));
  if (press.is_extended) return press.key == VK_RETURN ? std::optional(sequences.Keypad('\r')) : std::nullopt;
  for (int digit = 0; digit < std::ssize(kUnlockedDigits); ++digit)
    if (press.key == VK_NUMPAD0 + digit || press.key == kUnlockedDigits[digit])
      return sequences.Keypad(static_cast<char>('0' + digit));
  if (press.key == VK_DECIMAL || press.key == VK_DELETE) return sequences.Keypad('.');
  if (press.key == VK_SUBTRACT) return sequences.Keypad('-');
  if (press.key == VK_ADD) return sequences.Keypad(!is_pc && press.modifier == kControl ? '-' : ',');
  return std::nullopt;
}

std::optional<KeyAction> FunctionKey(const KeyPress& press, const TelnetKeyboard& keyboard,
                                     const TelnetProtocol& session) {
  if (const Reserved* reserved = FindReserved(press.modifier, press.key))
    return reserved->command ? std::optional(KeyAction{reserved->command}) : std::nullopt;
  if (IsPfKey(keyboard, press.modifier, press.key))
    return KeyAction{.typed = session.screen() ? Sequences(session).Pf(press.key - VK_F5) : ""};
  if (press.is_repeated) return KeyAction{};
  return KeyAction{.typed = ExpandPhrase(keyboard.Phrase(press.modifier, press.key - VK_F1 + 1))};
}

}  // namespace

unsigned ReservedKeyText(const TelnetKeyboard& keyboard, KeyModifier modifier, int number) {
  const int key = VK_F1 + number - 1;
  if (IsPfKey(keyboard, modifier, key)) return text::kKeyPf1 + (key - VK_F5);
  const Reserved* reserved = FindReserved(modifier, key);
  return reserved ? reserved->text : 0;
}

std::optional<KeyAction> TranslateTerminalKey(const KeyPress& press, const TelnetKeyboard& keyboard,
                                              const TelnetProtocol& session) {
  if (press.key == VK_F9 && press.modifier == kNormal) {
    if (press.is_repeated) return KeyAction{};
    return KeyAction{session.IsReviewing() ? command::kViewScreen : command::kViewHistory};
  }
  if (session.IsReviewing()) return std::nullopt;
  if (press.key >= VK_F1 && press.key <= VK_F12) return FunctionKey(press, keyboard, session);
  if (press.modifier == kControl && press.key == VK_BACK) return KeyAction{command::kEraseLine};
  if (press.modifier == kControl && press.key == VK_RETURN) return KeyAction{.typed = "\n"};
  if (!session.screen() || press.modifier == kAlt) return std::nullopt;

  const Sequences sequences(session);
  std::optional<std::string> typed = press.is_extended ? ArrowKey(press.key, sequences) : std::nullopt;
  if (!typed) typed = KeypadKey(press, keyboard.is_pc, sequences);
  return typed ? std::optional(KeyAction{.typed = *typed}) : std::nullopt;
}

}  // namespace duvariv
