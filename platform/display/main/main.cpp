/*
 * Arranges for signals to end the session before the display runs AppMain.
 */
#include "platform/display/app_main.h"
#include "platform/display/display.h"
#include "platform/display/session_end.h"

int main(int argc, char** argv) {
  EndSessionOnSignals();
  return RunWithDisplay(argc, argv, AppMain);
}
