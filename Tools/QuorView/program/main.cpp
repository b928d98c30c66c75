#include "Tools/QuorView/quorview.h"
#include "platform/base/module.h"
#include "platform/base/process.h"
#include "platform/display/app_main.h"

FILE_VERSION("1.0.0.0");

// Queries may still run; they end with the process.
int AppMain(std::span<const std::string> arguments) { ExitProcess(DWORD(quorview::WinMain(arguments))); }
