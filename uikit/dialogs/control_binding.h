// The fields of a dialog, page or form, as members that know their control:
//
//   class SignOn : public XModalDialog {
//     XEdit name_{*this, 301, {.limit = 40}};
//     XCheckBox remember_{*this, 303};
//     void GetInvalidControl(InvalidField& invalid) override {
//       name_.RequireText(invalid, kSignOn, kNameMissing, name_.GetText());
//     }
//   };
//
// UpdateData carries their values. Validate names one wrong field to the user and puts the focus there.
#pragma once

#include <climits>
#include <string>
#include <string_view>
#include <vector>

#include "platform/frame/data_exchange.h"
#include "uikit/namespace.h"

namespace uikit {

class FieldOwner;

// The first invalid field. Once it is set, further checks show no message.
struct InvalidField {
  HWND owner = 0;
  unsigned id = 0;  // The control's id. Set it yourself after showing your own message.
};

class ControlBinding {
 public:
  ControlBinding() = default;  // of a control that is made by hand
  ControlBinding(FieldOwner& owner, unsigned id);
  virtual ~ControlBinding() = default;
  ControlBinding(const ControlBinding&) = delete;
  ControlBinding& operator=(const ControlBinding&) = delete;

  unsigned id() const { return id_; }
  virtual void Attach() {}  // once, after the first exchange
  virtual void Exchange(CDataExchange*) {}

  // These show a warning for an invalid text. `title` and `message` are numbers of texts.
  void SetError(InvalidField& invalid, unsigned title, unsigned message, std::string_view text = {}) const;
  void RequireText(InvalidField& invalid, unsigned title, unsigned message, std::string_view text) const;
  struct NumberRule {
    unsigned title, range_message, number_message;
    long minimum = 0, maximum = LONG_MAX;
    bool may_be_empty = false;
  };
  void RequireNumber(InvalidField& invalid, const NumberRule& rule, std::string_view text) const;

 private:
  unsigned id_ = 0;
};

// Shows the text, or that of the number; returns the pressed button.
int ReportValidationError(HWND owner, unsigned title, unsigned message, std::string_view text = {});

// What dialogs, property pages, wizard pages and forms have in common. They derive from it and from their window class,
// call ExchangeFields in DoDataExchange, and AttachFields once their controls exist.
class FieldOwner {
 public:
  virtual ~FieldOwner() = default;

  // Reads the values from the controls. Returns false if one is invalid.
  bool Validate(CWnd& window);

 protected:
  virtual void GetInvalidControl(InvalidField&) {}
  void ExchangeFields(CDataExchange* exchange);
  void AttachFields(HWND window);

 private:
  friend ControlBinding;
  std::vector<ControlBinding*> fields_;
};

}  // namespace uikit
