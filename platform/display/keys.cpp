#include "platform/display/keys.h"

#include <algorithm>

#include "platform/display/screen_text.h"
#include "platform/display/x_server.h"
#include "platform/window/key_flags.h"

namespace {

constexpr int kOnlyText = 0xE7;  // a key without a code that types something
constexpr int kLastLatin1 = 0xFF;

struct Pair {
  int key, code;
};
constexpr Pair kKeys[] = {
    {Qt::Key_Backspace, VK_BACK},    {Qt::Key_Tab, VK_TAB},
    {Qt::Key_Backtab, VK_TAB},       {Qt::Key_Return, VK_RETURN},
    {Qt::Key_Enter, VK_RETURN},      {Qt::Key_Shift, VK_SHIFT},
    {Qt::Key_Control, VK_CONTROL},   {Qt::Key_Alt, VK_MENU},
    {Qt::Key_Pause, VK_PAUSE},       {Qt::Key_CapsLock, VK_CAPITAL},
    {Qt::Key_Escape, VK_ESCAPE},     {Qt::Key_Space, VK_SPACE},
    {Qt::Key_PageUp, VK_PRIOR},      {Qt::Key_PageDown, VK_NEXT},
    {Qt::Key_End, VK_END},           {Qt::Key_Home, VK_HOME},
    {Qt::Key_Left, VK_LEFT},         {Qt::Key_Up, VK_UP},
    {Qt::Key_Right, VK_RIGHT},       {Qt::Key_Down, VK_DOWN},
    {Qt::Key_Insert, VK_INSERT},     {Qt::Key_Delete, VK_DELETE},
    {Qt::Key_Menu, VK_APPS},         {Qt::Key_NumLock, VK_NUMLOCK},
    {Qt::Key_ScrollLock, VK_SCROLL}, {Qt::Key_Cancel, VK_CANCEL},
    {Qt::Key_Equal, 0xBB},           {Qt::Key_Plus, 0xBB},
    {Qt::Key_Comma, 0xBC},           {Qt::Key_Minus, 0xBD},
    {Qt::Key_Underscore, 0xBD},      {Qt::Key_Period, 0xBE},
    {Qt::Key_Slash, 0xBF},           {Qt::Key_Clear, VK_CLEAR},
};

int KeypadCode(int key) {
  if (key >= Qt::Key_0 && key <= Qt::Key_9) return VK_NUMPAD0 + key - Qt::Key_0;
  switch (key) {
    case Qt::Key_Asterisk:
      return VK_MULTIPLY;
    case Qt::Key_Plus:
      return VK_ADD;
    case Qt::Key_Minus:
      return VK_SUBTRACT;
    case Qt::Key_Comma:
    case Qt::Key_Period:
      return VK_DECIMAL;
    case Qt::Key_Slash:
      return VK_DIVIDE;
  }
  return 0;
}

int CodeOf(const QKeyEvent& event) {
  const int key = event.key();
  if (event.modifiers() & Qt::KeypadModifier)
    if (int code = KeypadCode(key)) return code;
  if (key >= Qt::Key_A && key <= Qt::Key_Z) return key;
  if (key >= Qt::Key_0 && key <= Qt::Key_9) return key;
  if (key >= Qt::Key_F1 && key <= Qt::Key_F12) return VK_F1 + key - Qt::Key_F1;
  // Commands go by Latin letters, also while the keyboard types Russian or Greek.
  if (key > kLastLatin1 && key < Qt::Key_Escape)
    if (int letter = LatinLetterOf(event.nativeScanCode())) return letter;
  // The row of digits keeps its codes under Shift and on other keyboards; the X server numbers its keys 10 to 19.
  if (const auto scan = event.nativeScanCode(); scan >= 10 && scan <= 19)
    return scan == 19 ? '0' : int('1' + scan - 10);
  const auto* found = std::ranges::find(kKeys, key, &Pair::key);
  return found == std::end(kKeys) ? 0 : found->code;
}

// On a busy machine Qt takes some repeats of a held key for a release and a new press. Both come at the same moment.
bool IsRepeated(const QKeyEvent& event) {
  struct Release {
    quint32 key = 0;
    quint64 time = 0;
  };
  static Release last;
  const Release now{event.nativeScanCode(), event.timestamp()};
  if (event.type() == QEvent::KeyRelease) last = now;
  return event.isAutoRepeat() ||
         (now.time && now.time == last.time && now.key == last.key && event.type() == QEvent::KeyPress);
}

// Ctrl with a digit or a sign, such as Ctrl+Minus, is a command or nothing. Qt gives the sign all the same.
bool IsControlWithSign(const QKeyEvent& event) {
  const Qt::KeyboardModifiers held = event.modifiers() & (Qt::ControlModifier | Qt::AltModifier);
  const QString text = event.text();
  return held == Qt::ControlModifier && !text.isEmpty() && text[0].isPrint() && !text[0].isSpace();
}

}  // namespace

input::Key TranslateKey(const QKeyEvent& event) {
  input::Key key;
  key.code = CodeOf(event);
  key.down = event.type() == QEvent::KeyPress;
  key.repeated = IsRepeated(event);
  key.time = TimeOfInput(event.timestamp());
  const bool is_on_keypad = event.modifiers() & Qt::KeypadModifier;
  key.extended = key.code == VK_RETURN ? is_on_keypad : !is_on_keypad && key.code >= VK_PRIOR && key.code <= VK_DELETE;
  if (key.code != VK_DELETE && !IsControlWithSign(event)) key.text = ToScreenText(event.text());
  if (key.code == VK_RETURN && !key.text.empty()) key.text[0] = event.modifiers() & Qt::ControlModifier ? '\n' : '\r';
  const bool only_alt = (event.modifiers() & (Qt::ControlModifier | Qt::AltModifier)) == Qt::AltModifier;
  if (only_alt && key.code >= 'A' && key.code <= 'Z') key.text.assign(1, char(key.code - 'A' + 'a'));
  // The X server has a key of its own for Shift+Tab, which types nothing. Programs expect a tab character.
  if (event.key() == Qt::Key_Backtab && !(event.modifiers() & Qt::ControlModifier)) key.text.assign(1, '\t');
  if (!key.code && !key.text.empty()) key.code = kOnlyText;
  return key;
}

int QtKeyOf(int code) {
  if (code >= VK_F1 && code <= VK_F12) return Qt::Key_F1 + code - VK_F1;
  const auto* found = std::ranges::find(kKeys, code, &Pair::code);
  return found == std::end(kKeys) ? code : found->key;
}
