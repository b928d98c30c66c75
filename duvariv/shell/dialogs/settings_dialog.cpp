/*
 * Ties each control of a dialog to a variable by three closures: one shows the value, one names a
 * fault, one takes the value over. Derived constructors call Bind before the window exists, so the
 * controls are touched only later, from OnInitDialog and OnOK. Bound variables are held by
 * reference and must live as long as the dialog.
 */
#include "duvariv/shell/dialogs/settings_dialog.h"

#include "core/base/text.h"
#include "duvariv/shell/dialogs/strings.h"
#include "duvariv/shell/settings/mail_settings.h"
#include "platform/controls/controls.h"
#include "uikit/dialogs/alerts.h"

namespace duvariv {

bool IsServerOrEmpty(const std::string& text) { return text.empty() || IsServerName(text); }

std::string SettingsDialog::TextOf(unsigned edit) const {
  const std::string text = GetDlgItemText(m_hWnd, edit);
  // The window style tells a password field, whose blanks may belong to the password.
  return GetWindowStyle(GetDlgItem(edit)) & ES_PASSWORD ? text : std::string(Trim(text));
}

void SettingsDialog::Bind(unsigned check_box, bool& value) {
  fields_.push_back({check_box, [=, this, &value] { CheckDlgButton(m_hWnd, check_box, value); },
                     [] { return std::string(); },
                     [=, this, &value] { value = IsDlgButtonChecked(m_hWnd, check_box); }});
}

void SettingsDialog::Bind(unsigned edit, std::string& value, TextCheck check, unsigned message) {
  fields_.push_back({edit, [=, this, &value] { SetDlgItemText(m_hWnd, edit, value); },
                     [=, this] { return !check || check(TextOf(edit)) ? "" : LoadString(message); },
                     [=, this, &value] { value = TextOf(edit); }});
}

void SettingsDialog::BindPassword(unsigned edit, std::string& value, unsigned server_edit, const std::string& server) {
  Bind(edit, value);
  // Once the old one is gone from the field, any will do: the new server's may be the same.
  fields_.back().fault = [=, this, &server, old = value]() mutable {
    // `server` still has the old name here, since nothing is taken before all checks pass. If the
    // server changed and the password didn't, the first OK empties the field and refuses. As `old`
    // is then empty, the next one accepts anything.
    if (old.empty() || TextOf(edit) != old || EqualsNoCase(TextOf(server_edit), server)) return std::string();
    old.clear();
    SetDlgItemText(m_hWnd, edit, "");
    return LoadString(text::kPasswordOfOtherServer);
  };
}

void SettingsDialog::BindNumber(unsigned edit, std::uint32_t value, std::uint32_t least, std::uint32_t most,
                                std::function<void(std::uint32_t)> set) {
  const auto fault = [=, this] {
    const std::optional<std::uint32_t> number = ParseWholeNumber(TextOf(edit));
    return number && *number >= least && *number <= most ? "" : FormatRes(text::kNumberOutOfRange, least, most);
  };
  // Taking may dereference without a test, because `fault` has just accepted the same text.
  fields_.push_back({edit, [=, this] { SetDlgItemText(m_hWnd, edit, std::to_string(value)); }, fault,
                     [=, this] { set(*ParseWholeNumber(TextOf(edit))); }});
}

void SettingsDialog::BindMinutes(unsigned edit, std::uint16_t& seconds) {
  constexpr std::uint32_t kMinute = 60, kMost = UINT16_MAX / kMinute;
  // Rounded up: 90 seconds show as 2 and stay 90 if the field still says 2. The most is 1092
  // minutes, as their 65,520 seconds still fit into 16 bits.
  const std::uint32_t shown = std::min((seconds + kMinute - 1) / kMinute, kMost);
  BindNumber(edit, shown, 0, kMost, [shown, &seconds](std::uint32_t minutes) {
    if (minutes != shown) seconds = static_cast<std::uint16_t>(minutes * kMinute);
  });
}

bool SettingsDialog::OnInitDialog() {
  const bool result = XModalDialog::OnInitDialog();
  for (const Field& field : fields_) field.show();
  return result;
}

bool SettingsDialog::Refuse(unsigned control, const std::string& message) {
  AlertWarn(m_hWnd, GetWindowText(), message);
  // Unlike SetFocus, this message also keeps the dialog's default button right.
  SendMessage(WM_NEXTDLGCTL, GetDlgItem(control), true);
  return false;
}

void SettingsDialog::OnOK() {
  // Two passes, so that one bad field leaves all variables untouched. Refuse returns false, which
  // leads to the return.
  for (const Field& field : fields_)
    if (const std::string fault = field.fault(); !fault.empty() && !Refuse(field.control, fault)) return;
  for (const Field& field : fields_) field.take();
  if (Save()) EndDialog(IDOK);
}

}  // namespace duvariv
