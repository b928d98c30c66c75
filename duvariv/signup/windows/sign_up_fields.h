// The fields of the sign-up wizard that check what is typed. `title` is the number of the title of their messages.
#pragma once

#include <string>
#include <vector>

#include "duvariv/shell/first_start/checked_fields.h"
#include "duvariv/signup/sign_up_details.h"
#include "uikit/dialogs/xcombo_box.h"

namespace duvariv {

// Shows the text of that number for the field, unless it is 0.
void ReportFault(const ControlBinding& field, InvalidField& invalid, unsigned title, unsigned fault);

// A host name that is shown in small letters.
class SmallHostNameEdit : public HostNameEdit {
 public:
  using HostNameEdit::HostNameEdit;
  bool OnChildNotify(UINT message, WPARAM wparam, LPARAM lparam, LRESULT* result) override;
};

class PostcodeEdit : public XEdit {
 public:
  PostcodeEdit(FieldOwner& owner, unsigned id);
  bool OnChildNotify(UINT message, WPARAM wparam, LPARAM lparam, LRESULT* result) override;
};

class ExtensionEdit : public XEdit {
 public:
  ExtensionEdit(FieldOwner& owner, unsigned id);
};

// It refuses a change that would make a line too long, or the lines too many.
class AddressEdit : public XEdit {
 public:
  AddressEdit(FieldOwner& owner, unsigned id) : XEdit(owner, id, {.grey_read_only = true}) {}
  std::vector<std::string> Lines();  // those that aren't blank
  void Check(InvalidField& invalid, unsigned title, unsigned missing);
  void Attach() override;
  bool OnChildNotify(UINT message, WPARAM wparam, LPARAM lparam, LRESULT* result) override;

 private:
  std::string accepted_;
};

class TitleComboBox : public XComboBox {
 public:
  TitleComboBox(FieldOwner& owner, unsigned id);
  const std::string& value() const { return value_; }  // as of the last exchange
  void SetValue(const std::string& value);
  void Attach() override;
  void Exchange(CDataExchange* exchange) override;

 private:
  std::string value_;
};

// A name and an address, as the subscriber's page and the card holder's have them.
struct PersonFields {
  struct Controls {
    unsigned title, forenames, surname, address, postcode;
  };
  PersonFields(FieldOwner& owner, const Controls& controls);

  SignUpPerson Get();
  void Set(const SignUpPerson& person);
  // `no_surname` and `no_address` are numbers of texts.
  void Check(InvalidField& invalid, unsigned message_title, unsigned no_surname, unsigned no_address);

  TitleComboBox title;
  XEdit forenames, surname;
  AddressEdit address;
  PostcodeEdit postcode;
};

}  // namespace duvariv
