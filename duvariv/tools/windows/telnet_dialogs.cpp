/*
 * Builds and runs the dialogs for a telnet session's options and for its keyboard phrases. Both
 * work directly on the object the caller passes in: the options dialog through bound variables and
 * Save(), the keyboard dialog whenever a choice is made or OK is pressed. The object can thus be
 * changed before OK, so callers pass a copy and use it only when the result is true.
 */
#include "duvariv/tools/windows/telnet_dialogs.h"

#include "duvariv/shell/dialogs/settings_dialog.h"
#include "duvariv/tools/windows/terminal_keys.h"
#include "platform/base/resources.h"
#include "platform/dialogs/dialog_table.h"
#include "platform/frame/standard_commands.h"
#include "uikit/dialogs/xbuttons.h"

namespace duvariv {
namespace {

using namespace layout;

// ---- Options

enum : unsigned { kOptionsDialog = 1058 };
// Clicks that a dialog leaves alone reach the main window, so none of these may be one of its commands.
enum : unsigned { kAutomatic = 101, kVt100, kVt52, kAnsi, kNvt, kAscii };
enum : unsigned { kSolid = 111, kFlashing, kBuffering, kWraps, kWrapColumn };

const DialogTable kOptions{
    kOptionsDialog,
    "",
    Row{Group{"Emulation", Radio{kAutomatic, "A&utomatic"}, Radio{kVt100, "VT&100"}, Radio{kVt52, "VT&52"},
              Radio{kAnsi, "ANS&I"}, Radio{kNvt, "&Basic Telnet"}, Radio{kAscii, "&ASCII only"}},
        Group{"Cursor", Check{kSolid, "&Solid"}, Check{kFlashing, "&Flashing"}}},
    Check{kBuffering, "Buffe&r lines before sending"},
    Row{Check{kWraps, "Auto-&wrap at column:"}, Edit{kWrapColumn}.Width(5)},
    Buttons{IDOK, IDCANCEL, ID_HELP},
};

class OptionsDialog : public SettingsDialog {
 public:
  OptionsDialog(HWND owner, unsigned title, TelnetOptions& options)
      : SettingsDialog(kOptionsDialog, owner), title_(title), options_(options) {
    Bind(kSolid, options.solid);
    Bind(kFlashing, options.flash);
    Bind(kBuffering, options.buffering);
    Bind(kWraps, wraps_);
    // Zero stands for no wrapping, so a column must be at least 1.
    Bind(kWrapColumn, column_, 1, TelnetOptions::kWidestWrap);
  }

 private:
  bool OnInitDialog() override {
    SetWindowText(LoadString(title_));
    return SettingsDialog::OnInitDialog();
  }
  bool Save() override {
    // Brings the fields into the bound variables first, as wraps_ and column_ are read below.
    UpdateData(true);
    // The button's position becomes the setting, so the radio ids must follow the order of
    // EmulationSetting.
    options_.emulation = static_cast<EmulationSetting>(emulation_.GetValue());
    // Two fields share one number: a ticked box with 80 stores 80, a cleared one stores 0 whatever
    // the column says.
    options_.wrap = wraps_ ? column_ : 0;
    return true;
  }

  const unsigned title_;
  TelnetOptions& options_;
  XRadioButton emulation_{*this, kAutomatic, static_cast<int>(options_.emulation)};
  bool wraps_ = options_.wrap != 0;
  // With wrapping off there is no stored column, so the usual one is offered.
  std::uint32_t column_ = wraps_ ? options_.wrap : TelnetOptions::kUsualWrap;
};

// ---- Keyboard

// The boxes and the texts of reserved keys are numbered from F1.
enum : unsigned { kKeyboardDialog = 1450, kPhraseBase = 120, kReservedBase = 1470 };
// OnChoice() counts from kNormal and splits the range at kControl. The modifiers must stay first,
// in the order of KeyModifier, with the layouts after them.
enum : unsigned { kNormal = 1463, kShift, kAlt, kControl, kDecLayout, kPcLayout };

Part PhraseRows() {
  constexpr int kPhraseWidth = 44;
  Column rows{};
  // F1 has box 121 and label 1471. The label starts hidden and without a size; ShowPhrases() lays
  // it over the box when the key is reserved.
  for (int key = 1; key <= TelnetKeyboard::kFunctionKeys; ++key)
    rows.parts.push_back(Row{Label{"F" + std::to_string(key)}, Edit{kPhraseBase + key}.Width(kPhraseWidth),
                             Label{kReservedBase + key, ""}.Hidden().At(0, 0, 0, 0)});
  return rows;
}

const DialogTable kKeyboard{
    kKeyboardDialog,
    "Telnet keyboard",
    Row{PhraseRows(),
        Column{Group{"Modifier", Radio{kNormal, "&Normal"}, Radio{kShift, "&Shift"}, Radio{kAlt, "&Alt"},
                     Radio{kControl, "&Control"}},
               Group{"Keypad", Radio{kDecLayout, "VT100 layout"}, Radio{kPcLayout, "PC &layout"}},
               Label{"In a phrase, \\R sends Return, \\L a line feed, \\T a tab and \\\\ a backslash."}.Width(20)}},
    Buttons{IDOK, IDCANCEL, ID_HELP},
};

class KeyboardDialog : public XModalDialog {
 public:
  KeyboardDialog(HWND owner, TelnetKeyboard& keyboard) : XModalDialog(kKeyboardDialog, owner), keyboard_(keyboard) {}

  const MessageMap& Messages() override {
    static const MessageMap map{XModalDialog::Messages(),
                                {OnCommandRange(kNormal, kPcLayout, &KeyboardDialog::OnChoice)}};
    return map;
  }

 private:
  bool OnInitDialog() override {
    XModalDialog::OnInitDialog();
    CheckRadioButton(m_hWnd, kNormal, kControl, kNormal);
    CheckRadioButton(m_hWnd, kDecLayout, kPcLayout, keyboard_.is_pc ? kPcLayout : kDecLayout);
    ShowPhrases();
    // The focus goes to the first key that is free without a modifier. Returning false keeps
    // Windows from moving it to the default control.
    int key = 1;
    while (ReservedKeyText(keyboard_, modifier_, key)) ++key;
    ::SetFocus(GetDlgItem(kPhraseBase + key));
    return false;
  }

  void OnChoice(UINT button) {
    // The texts belong to the old modifier, so they are stored before modifier_ changes. The
    // button for Alt, for instance, gives 1465 - 1463 = 2.
    StorePhrases();
    if (button <= kControl)
      modifier_ = static_cast<KeyModifier>(button - kNormal);
    else
      keyboard_.is_pc = button == kPcLayout;
    ShowPhrases();
  }

  void OnOK() override {
    StorePhrases();
    EndDialog(IDOK);
  }

  void StorePhrases() {
    // Hidden boxes are read too. They still hold the phrase that ShowPhrases() put there, so a
    // reserved key keeps its phrase.
    for (int key = 1; key <= TelnetKeyboard::kFunctionKeys; ++key)
      keyboard_.Phrase(modifier_, key) = GetDlgItemText(m_hWnd, kPhraseBase + key);
  }

  void ShowPhrases() {
    constexpr int kTextIndent = 3, kTextDrop = 5;  // level with the names of the keys
    for (int key = 1; key <= TelnetKeyboard::kFunctionKeys; ++key) {
      const HWND box = GetDlgItem(kPhraseBase + key), label = GetDlgItem(kReservedBase + key);
      const unsigned action = ReservedKeyText(keyboard_, modifier_, key);
      ::SetWindowText(box, keyboard_.Phrase(modifier_, key));
      ::SetWindowText(label, action ? LoadString(action) : "");
      // The box's place comes in screen coordinates, but a child window is moved in those of the
      // dialog.
      const RECT place = MapWindowRect(0, m_hWnd, ::GetWindowRect(box));
      ::MoveWindow(label, {place.left + kTextIndent, place.top + kTextDrop, place.right, place.bottom});
      ::ShowWindow(box, action ? SW_HIDE : SW_SHOWNA);
      ::ShowWindow(label, action ? SW_SHOWNA : SW_HIDE);
    }
  }

  TelnetKeyboard& keyboard_;
  KeyModifier modifier_ = KeyModifier::kNormal;
};

}  // namespace

bool RunTelnetOptions(HWND owner, unsigned title, TelnetOptions& options) {
  return OptionsDialog(owner, title, options).Run();
}

bool RunTelnetKeyboard(HWND owner, TelnetKeyboard& keyboard) {
  return KeyboardDialog(owner, keyboard).DoModal() == IDOK;
}

}  // namespace duvariv
