/*
 * Edits that put right or refuse what is typed, and the group of fields that makes up a person. A
 * change notification reaches a field's OnChildNotify, which rewrites the control's text through
 * Rewrite before the base class handles the notification. Faults that typing can't prevent are
 * gathered later by the Check methods, which attach the number of a text to the field.
 * PersonFields moves a whole SignUpPerson in and out, with the title going by way of a stored
 * value.
 */
#include "duvariv/signup/windows/sign_up_fields.h"

#include <algorithm>

#include "core/base/text.h"
#include "duvariv/signup/field_checks.h"
#include "duvariv/signup/strings.h"
#include "platform/base/resources.h"

namespace duvariv {
namespace {

constexpr int kLongestForenames = 15, kLongestSurname = 30, kLongestExtension = 8;
constexpr std::size_t kLongestAddressLine = 30;

bool IsChange(UINT message, WPARAM wparam) { return message == WM_COMMAND && HIWORD(wparam) == EN_CHANGE; }

// The caret keeps its distance from the end.
void Rewrite(XEdit& field, const std::string& text) {
  // Equal text returns at once, which leaves the selection alone and ends the recursion where
  // SetText raises another change notification.
  const std::string shown = field.GetText();
  if (text == shown) return;
  int start = 0, end = 0;
  field.SendMessage(EM_GETSEL, WPARAM(&start), LPARAM(&end));
  // With 12 characters shown, 11 to put back and the caret at 5, it goes to 5 + (11 - 12) = 4.
  // After a long paste the sum can fall below 0, hence the max.
  const int caret = std::max(0, end + static_cast<int>(std::ssize(text) - std::ssize(shown)));
  field.SetText(text);
  field.SetSel(caret, caret);
}

}  // namespace

void ReportFault(const ControlBinding& field, InvalidField& invalid, unsigned title, unsigned fault) {
  if (fault) field.SetError(invalid, title, fault);
}

bool SmallHostNameEdit::OnChildNotify(UINT message, WPARAM wparam, LPARAM lparam, LRESULT* result) {
  if (IsChange(message, wparam)) Rewrite(*this, core::ToLower(GetText()));
  return HostNameEdit::OnChildNotify(message, wparam, lparam, result);
}

PostcodeEdit::PostcodeEdit(FieldOwner& owner, unsigned id)
    : XEdit(owner, id,
            {.limit = kLongestPostcode,
             .grey_read_only = true,
             .filter = kFilterUpper | kFilterLower | kFilterDigits | kFilterSpace}) {}

bool PostcodeEdit::OnChildNotify(UINT message, WPARAM wparam, LPARAM lparam, LRESULT* result) {
  if (IsChange(message, wparam)) Rewrite(*this, core::ToUpper(GetText()));
  return XEdit::OnChildNotify(message, wparam, lparam, result);
}

ExtensionEdit::ExtensionEdit(FieldOwner& owner, unsigned id)
    : XEdit(owner, id,
            {.limit = kLongestExtension, .filter = kFilterDigits | kFilterPlus | kFilterMinus | kFilterSpace}) {}

// ---- The address

std::vector<std::string> AddressEdit::Lines() {
  std::vector<std::string> lines = GetLinesFromText();
  // Trim serves the test alone: a line that is kept keeps its outer blanks.
  std::erase_if(lines, [](const std::string& line) { return Trim(line).empty(); });
  return lines;
}

void AddressEdit::Check(InvalidField& invalid, unsigned title, unsigned missing) {
  const std::size_t count = Lines().size();
  // No line gives the caller's `missing` text and a single line gives kAddressTooShort; two lines
  // pass.
  if (count < 2) SetError(invalid, title, count == 0 ? missing : text::kAddressTooShort);
}

void AddressEdit::Attach() {
  XEdit::Attach();
  accepted_ = GetText();
}

bool AddressEdit::OnChildNotify(UINT message, WPARAM wparam, LPARAM lparam, LRESULT* result) {
  if (IsChange(message, wparam)) {
    const auto is_too_long = [](const std::string& line) { return line.size() > kLongestAddressLine; };
    // Text with n line breaks has n + 1 lines, so fewer breaks than kMostAddressLines means at
    // most that many lines, blank ones included.
    if (std::cmp_less(std::ranges::count(GetText(), '\n'), kMostAddressLines) &&
        std::ranges::none_of(GetLinesFromText(), is_too_long)) {
      accepted_ = GetText();
    } else {
      MessageBeep();
      // A copy goes in, since SetText can bring a nested change that assigns accepted_ while
      // Rewrite is still using its argument.
      Rewrite(*this, std::string(accepted_));
    }
  }
  return XEdit::OnChildNotify(message, wparam, lparam, result);
}

// ---- The title

TitleComboBox::TitleComboBox(FieldOwner& owner, unsigned id) : XComboBox(owner, id, {.text_limit = kLongestTitle}) {}

void TitleComboBox::SetValue(const std::string& value) {
  value_ = value;
  // Without a window the value just waits in value_ until Exchange puts it into the control.
  if (m_hWnd) SetWindowText(value_);
}

void TitleComboBox::Attach() {
  XComboBox::Attach();
  for (unsigned title = text::kFirstTitle; title <= text::kOtherTitle; ++title) AddString(LoadString(title));
}

void TitleComboBox::Exchange(CDataExchange* exchange) {
  XComboBox::Exchange(exchange);
  if (exchange->m_bSaveAndValidate)
    value_ = GetWindowText();
  else
    SetWindowText(value_);
}

// ---- A person

PersonFields::PersonFields(FieldOwner& owner, const Controls& controls)
    : title(owner, controls.title),
      forenames(owner, controls.forenames, {.limit = kLongestForenames, .grey_read_only = true}),
      surname(owner, controls.surname, {.limit = kLongestSurname, .grey_read_only = true}),
      address(owner, controls.address),
      postcode(owner, controls.postcode) {}

SignUpPerson PersonFields::Get() {
  // The title is as old as the last exchange, whereas the other fields are asked now, so a title
  // just chosen needs an exchange first.
  return {title.value(), forenames.GetText(), surname.GetText(), address.Lines(), postcode.GetText()};
}

void PersonFields::Set(const SignUpPerson& person) {
  title.SetValue(person.title);
  forenames.SetText(person.forenames);
  surname.SetText(person.surname);
  address.SetLines(person.address, false);
  postcode.SetText(person.postcode);
}

// The names may be too long, since they are filled in from the user's full name.
void PersonFields::Check(InvalidField& invalid, unsigned message_title, unsigned no_surname, unsigned no_address) {
  ReportFault(title, invalid, message_title, FindTitleFault(title.value()));
  // An edit's limit holds back typing but not text set by the program, so 16 characters of
  // forenames can get here and are reported.
  if (std::ssize(forenames.GetText()) > kLongestForenames)
    forenames.SetError(invalid, message_title, text::kTooManyCharacters);
  if (std::ssize(surname.GetText()) > kLongestSurname)
    surname.SetError(invalid, message_title, text::kTooManyCharacters);
  surname.RequireText(invalid, message_title, no_surname, surname.GetText());
  address.Check(invalid, message_title, no_address);
  ReportFault(postcode, invalid, message_title, FindPostcodeFault(postcode.GetText()));
}

}  // namespace duvariv
