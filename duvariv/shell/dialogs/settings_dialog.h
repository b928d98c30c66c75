// The base of the dialogs that edit settings. Each control is tied to a variable, which it shows, and which it changes
// only when OK was pressed and all controls hold something that will do:
//
//   Bind(kGateway, settings_.gateway, IsServerOrEmpty, text::kBadServerName);
//   Bind(kDelay, settings_.post_delay, 0, 3600);
#pragma once

#include <concepts>
#include <cstdint>
#include <functional>
#include <string>
#include <vector>

#include "duvariv/namespace.h"
#include "uikit/dialogs/xdialog.h"

namespace duvariv {

class SettingsDialog : public XModalDialog {
 public:
  using XModalDialog::XModalDialog;
  bool Run() { return DoModal() == IDOK; }

 protected:
  using TextCheck = std::function<bool(const std::string&)>;

  void Bind(unsigned check_box, bool& value);
  // Blanks at the ends are dropped, but not from a password. `message` says what is wrong when the check fails.
  void Bind(unsigned edit, std::string& value, TextCheck check = {}, unsigned message = 0);
  // The password for the server in another field, which is bound already. Whoever changes that gives its password, too.
  void BindPassword(unsigned edit, std::string& value, unsigned server_edit, const std::string& server);
  template <std::unsigned_integral Number>
  void Bind(unsigned edit, Number& value, std::uint32_t least, std::uint32_t most) {
    BindNumber(edit, value, least, most, [&value](std::uint32_t number) { value = static_cast<Number>(number); });
  }
  // Seconds that aren't whole minutes stay as they are unless the user changes the number.
  void BindMinutes(unsigned edit, std::uint16_t& seconds);

  // Called once the variables have their new values. The dialog stays when it returns false.
  virtual bool Save() { return true; }
  // Tells the user, and puts the focus there. Returns false.
  bool Refuse(unsigned control, const std::string& message);

  bool OnInitDialog() override;
  void OnOK() override;

 private:
  struct Field {
    unsigned control;
    std::function<void()> show;
    std::function<std::string()> fault;  // "" when the control's value will do
    std::function<void()> take;
  };

  void BindNumber(unsigned edit, std::uint32_t value, std::uint32_t least, std::uint32_t most,
                  std::function<void(std::uint32_t)> set);
  std::string TextOf(unsigned edit) const;

  std::vector<Field> fields_;
};

bool IsServerOrEmpty(const std::string& text);

}  // namespace duvariv
