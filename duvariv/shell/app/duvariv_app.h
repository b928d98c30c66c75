// The online program: its start-up, the objects that it has one of, and its end.
#pragma once

#include <memory>

#include "platform/frame/win_app.h"

namespace duvariv {

class DuvarivApp : public CWinApp {
 public:
  struct Parts;

  DuvarivApp();
  ~DuvarivApp() override;

  bool InitInstance() override;
  int ExitInstance() override;
  int DoMessageBox(std::string_view text, UINT type) override;
  const MessageMap& Messages() override;

 private:
  bool IsOnlyInstance();
  bool StartUp();
  void OnHelp();

  std::unique_ptr<Parts> parts_;
};

}  // namespace duvariv
