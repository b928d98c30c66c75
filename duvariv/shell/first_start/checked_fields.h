// Fields of an access account that take only their own characters, and check what was typed. `title` is the number of
// the title of their messages.
#pragma once

#include <string>
#include <string_view>

#include "duvariv/namespace.h"
#include "uikit/dialogs/xedit.h"

namespace duvariv {

class HostNameEdit : public XEdit {
 public:
  HostNameEdit(FieldOwner& owner, unsigned id);
  void Check(InvalidField& invalid, unsigned title, std::size_t shortest);  // it may not be empty
};

class PasswordEdit : public XEdit {
 public:
  PasswordEdit(FieldOwner& owner, unsigned id);
  void Check(InvalidField& invalid, unsigned title, std::size_t shortest);
};

struct PhoneNumberRule {
  int limit = 0;  // of characters; with one, the digits are limited, too
  bool must_be_complete = false;
};

class PhoneNumberEdit : public XEdit {
 public:
  PhoneNumberEdit(FieldOwner& owner, unsigned id, const PhoneNumberRule& rule = {});
  void Check(InvalidField& invalid, unsigned title);  // it may be empty

 private:
  const PhoneNumberRule rule_;
};

// Each returns the number of the text that says what is wrong, or 0.
unsigned FindHostNameFault(std::string_view name, std::size_t shortest);
unsigned FindPasswordFault(std::string_view password, std::size_t shortest);
unsigned FindPhoneNumberFault(std::string_view number, const PhoneNumberRule& rule);

}  // namespace duvariv
