// The program itself.
//
//   int AppMain(std::span<const std::string> arguments) { return ReaderApp().Main(arguments); }
#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "platform/base/resources.h"
#include "platform/dialogs/dialog.h"
#include "platform/frame/win_thread.h"

class CWinApp : public CWinThread {
 public:
  CWinApp();
  ~CWinApp() override;

  int Main(std::span<const std::string> arguments);  // the exit code

  virtual int DoMessageBox(std::string_view text, UINT type);
  virtual void DoWaitCursor(int change);  // 1: the hourglass; -1: as before; 0: set it again
  bool IsWaiting() const { return waiting_; }

  std::vector<std::string> m_arguments;
  std::string m_pszAppName;  // the title of message boxes

 private:
  int waiting_ = 0;
  HCURSOR before_waiting_ = nullptr;
};

CWinApp* AfxGetApp();
CWnd* AfxGetMainWnd();
int AfxMessageBox(std::string_view text, UINT type = MB_OK);
