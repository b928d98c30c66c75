// tstool [/u NICKNAME [/c CHANNEL]] [/nn] [/nowarning]: the Tessaril games client.
#include "games/app/client_app.h"
#include "platform/base/module.h"
#include "platform/display/app_main.h"

FILE_VERSION("2.0.105.0");

int AppMain(std::span<const std::string> arguments) { return games::CClientApp().Main(arguments); }
