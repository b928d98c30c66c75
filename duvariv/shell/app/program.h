// The objects that the running program has one of. They are used on the windows' thread.
#pragma once

#include "platform/base/types.h"

namespace duvariv {

class CallLog;
class Configuration;
class MainFrame;
class OnlineState;
class OnlineWork;
class SignUp;
class TariffCache;

Configuration& GetConfiguration();
CallLog& GetCallLog();
TariffCache& GetTariffs();
OnlineState& GetOnlineState();
OnlineWork& GetOnlineWork();
SignUp& GetSignUp();
MainFrame* GetMainFrame();  // null before it is made, and once it has closed
HWND GetMainWindow();

// The user has signed on, and the first-time wizard is over.
bool HasStarted();
// The last step of the start-up, once the message loop runs: a pending sign-up, or the command line and going online.
void FinishStart();
void GoOnlineAtStart();  // if the program is set to do so

}  // namespace duvariv
