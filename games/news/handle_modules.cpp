/*
 * Lays out the pop-up, without buttons, that asks the player to wait during the module check.
 */
#include "games/news/handle_modules.h"

#include "outside/languages/english/news.h"

namespace games {

skin::Form CHandleModules::Layout() {
  using namespace skin;
  return Popup(Title(text::kPleaseWaitTitle), {Note(text::kModulesBeingChecked)}, {});
}

}  // namespace games
