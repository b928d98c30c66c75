// The program around a ModemChooser. It ends when the dialog does.
#pragma once

#include <string_view>

#include "games/dialup/common/dial_up_system.h"
#include "platform/frame/win_app.h"

namespace games::dialup {

template <class Dialog>
class ChooserApp : public CWinApp {
 public:
  explicit ChooserApp(std::string_view name) { m_pszAppName = name; }

  bool InitInstance() override {
    StartDialUpSystem();
    Dialog().DoModal();
    return false;
  }
};

}  // namespace games::dialup
