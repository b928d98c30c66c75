// dialkit: puts the games service's two connections into the phone book and gives them a modem.
#include "games/dialup/chooser/chooser_app.h"
#include "games/dialup/dialkit/dialkit_dialog.h"
#include "platform/base/module.h"
#include "platform/display/app_main.h"

FILE_VERSION("1.0.0.0");

int AppMain(std::span<const std::string> arguments) {
  return games::dialup::ChooserApp<games::dialup::DialkitDialog>("Dialkit").Main(arguments);
}
