/*
 * Carries the values of dialog fields and checks them. Each ControlBinding enters itself in its
 * owner's list, which the owner walks to exchange values and attach controls. Validate first reads
 * the controls, then lets GetInvalidControl run the checks; the first failure shows its message
 * and stores its id, which silences later ones and receives the focus.
 */
#include "uikit/dialogs/control_binding.h"

#include <algorithm>
#include <ranges>

#include "core/base/text.h"
#include "platform/base/resources.h"
#include "uikit/dialogs/alerts.h"

namespace uikit {

int ReportValidationError(HWND owner, unsigned title, unsigned message, std::string_view text) {
  const std::string body = text.empty() && message ? LoadString(message) : std::string(text);
  if (body.empty()) return IDOK;
  return AlertWarn(owner, title ? LoadString(title) : std::string(), body, message);
}

// The list keeps a plain pointer and has no way to remove it, so a field must last as long as its
// owner uses the list.
ControlBinding::ControlBinding(FieldOwner& owner, unsigned id) : id_(id) { owner.fields_.push_back(this); }

void ControlBinding::SetError(InvalidField& invalid, unsigned title, unsigned message, std::string_view text) const {
  if (invalid.id) return;
  ReportValidationError(invalid.owner, title, message, text);
  invalid.id = id_;
}

void ControlBinding::RequireText(InvalidField& invalid, unsigned title, unsigned message, std::string_view text) const {
  if (text.find_last_not_of(" \t") == text.npos) SetError(invalid, title, message);
}

void ControlBinding::RequireNumber(InvalidField& invalid, const NumberRule& rule, std::string_view text) const {
  if (text.empty() && rule.may_be_empty) return;
  // A sign or a blank fails here too: with a range of 1 to 99, "-5" gets number_message, while
  // "120" passes on and gets range_message.
  if (text.empty() || !std::ranges::all_of(text, core::IsDigit))
    return SetError(invalid, rule.title, rule.number_message);
  const auto number = ParseWholeNumber(text);  // nothing when it is too large for any field
  if (!number || long{*number} < rule.minimum || long{*number} > rule.maximum)
    SetError(invalid, rule.title, rule.range_message);
}

// The fields are visited in reverse order of declaration.
void FieldOwner::ExchangeFields(CDataExchange* exchange) {
  // A field whose control is not in this window is skipped.
  for (ControlBinding* field : fields_ | std::views::reverse)
    if (exchange->Control(field->id())) field->Exchange(exchange);
}

void FieldOwner::AttachFields(HWND window) {
  for (ControlBinding* field : fields_ | std::views::reverse)
    if (GetDlgItem(window, field->id())) field->Attach();
}

bool FieldOwner::Validate(CWnd& window) {
  window.UpdateData(true);
  InvalidField invalid{window};
  GetInvalidControl(invalid);
  if (!invalid.id) return true;
  SetFocus(window.GetDlgItem(invalid.id));
  return false;
}

}  // namespace uikit
