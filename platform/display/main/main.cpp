#include "platform/display/app_main.h"
#include "platform/display/display.h"

int main(int argc, char** argv) { return RunWithDisplay(argc, argv, AppMain); }
