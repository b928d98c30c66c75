/*
 * Looks up client texts through the application object, and passes a null library while there is
 * none.
 */
#include "games/client/texts.h"

#include "games/client/ts_app.h"
#include "outside/languages/language.h"

namespace games {

std::string ClientText(unsigned id) {
  const CTSApp* app = GetTSApp();
  return LoadLanguageString(app ? app->state.language_library : nullptr, id);
}

}  // namespace games
