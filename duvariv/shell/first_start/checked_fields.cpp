/*
 * Checks a host name, a password and a phone number typed by the user. The Find functions work on
 * plain text and return the number of the message for the first fault they meet, or 0, so they
 * need no window. A field's Check passes its text to its Find function, and Report marks the field
 * only when a fault comes back. Which characters a field takes is settled apart from this, by the
 * filter given to XEdit.
 */
#include "duvariv/shell/first_start/checked_fields.h"

#include "core/base/text.h"
#include "duvariv/shell/first_start/strings.h"
#include "duvariv/signup/strings.h"

namespace duvariv {
namespace {

constexpr std::size_t kLongestName = 16;  // Of a name or a password.

void Report(const XEdit& field, InvalidField& invalid, unsigned title, unsigned fault) {
  if (fault) field.SetError(invalid, title, fault);
}

}  // namespace

unsigned FindHostNameFault(std::string_view name, std::size_t shortest) {
  if (name.size() > kLongestName) return text::kTooManyCharacters;
  // An empty name isn't called too short: it goes on to the last line, where the missing first
  // letter makes it invalid.
  if (!name.empty() && name.size() < shortest) return text::kHostNameTooShort;
  // Only a letter differs between its two cases, so "1abc" fails here.
  const bool begins_with_letter = !name.empty() && ToLower(name.front()) != ToUpper(name.front());
  return begins_with_letter && !name.ends_with('-') && name.find("--") == name.npos ? 0 : text::kHostNameInvalid;
}

unsigned FindPasswordFault(std::string_view password, std::size_t shortest) {
  if (password.size() > kLongestName) return text::kTooManyCharacters;
  if (password.empty()) return text::kPasswordMissing;
  return password.size() < shortest ? text::kPasswordTooShort : 0;
}

unsigned FindPhoneNumberFault(std::string_view number, const PhoneNumberRule& rule) {
  constexpr int kMostDigits = 14, kFewestDigits = 9, kFewestInternationalDigits = 6;
  if (rule.limit && std::ssize(number) > rule.limit) return text::kTooManyCharacters;
  int digits = 0, open_brackets = 0;
  bool is_international = false, follows_digit = false;
  for (const char c : number) {
    open_brackets += (c == '(') - (c == ')');
    // A plus may come once and only before the first digit.
    if (open_brackets < 0 || (c == '+' && (is_international || digits > 0)) || (c == '-' && !follows_digit))
      return text::kPhoneNumberInvalid;
    is_international = is_international || c == '+';
    digits += IsDigit(c);
    // Spaces and hyphens leave this as it is, so "01234 -5" passes, while the bracket in
    // "(0123)-4" clears it and makes the hyphen a fault.
    if (c != ' ' && c != '-') follows_digit = IsDigit(c);
  }
  if (open_brackets > 0) return text::kPhoneNumberInvalid;
  // A plus allows one digit more, 15 instead of 14.
  if (rule.limit && digits > kMostDigits + is_international) return text::kPhoneNumberTooLong;
  // Digits count here, not characters: "+44 123" has 5, one below the least for an international
  // number.
  const bool is_short = digits < (is_international ? kFewestInternationalDigits : kFewestDigits);
  return rule.must_be_complete && is_short && !Trim(number).empty() ? text::kPhoneNumberTooShort : 0;
}

HostNameEdit::HostNameEdit(FieldOwner& owner, unsigned id)
    : XEdit(owner, id, {.limit = kLongestName, .filter = kFilterUpper | kFilterLower | kFilterDigits | kFilterMinus}) {}

void HostNameEdit::Check(InvalidField& invalid, unsigned title, std::size_t shortest) {
  Report(*this, invalid, title, FindHostNameFault(GetText(), shortest));
}

PasswordEdit::PasswordEdit(FieldOwner& owner, unsigned id) : XEdit(owner, id, {.filter = kFilterVisibleAscii}) {}

void PasswordEdit::Check(InvalidField& invalid, unsigned title, std::size_t shortest) {
  Report(*this, invalid, title, FindPasswordFault(GetText(), shortest));
}

PhoneNumberEdit::PhoneNumberEdit(FieldOwner& owner, unsigned id, const PhoneNumberRule& rule)
    : XEdit(owner, id, {.limit = rule.limit, .filter = kFilterDigits | kFilterExtra, .extra = "+- ()"}), rule_(rule) {}

void PhoneNumberEdit::Check(InvalidField& invalid, unsigned title) {
  Report(*this, invalid, title, FindPhoneNumberFault(GetText(), rule_));
}

}  // namespace duvariv
