// The program's name, version and date, in large letters: the about box, and the head of the sign-on dialog. A dialog
// that derives from it has any of the texts 201 (title), 202 (version), 204 (what the program is) and 205 (date).
#pragma once

#include <string>
#include <string_view>

#include "uikit/dialogs/xdialog.h"
#include "uikit/dialogs/xstatic.h"

namespace uikit {

class AboutBox : public XModalDialog {
 public:
  // The icon, these texts, a large read-only field 1220 for what else is to be said, and OK.
  static constexpr unsigned kDialog = 200;

  AboutBox(unsigned dialog, HWND owner, std::string_view title);
  ~AboutBox() override;

 protected:
  bool OnInitDialog() override;

 private:
  const std::string title_;
  HFONT font_ = nullptr;
};

}  // namespace uikit
