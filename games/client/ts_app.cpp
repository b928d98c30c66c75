/*
 * Titles the application object, in English since its language library is still null then, and
 * finds that object for other code.
 */
#include "games/client/ts_app.h"

#include "games/client/texts.h"
#include "outside/languages/english/client.h"

namespace games {

CTSApp::CTSApp() { m_pszAppName = ClientText(text::kClientTitle); }
CTSApp::~CTSApp() = default;

CTSApp* GetTSApp() { return dynamic_cast<CTSApp*>(AfxGetApp()); }

int ClientMessageBox(std::string_view text, UINT style) {
  return MessageBox(0, text, ClientText(text::kClientTitle), style);
}

}  // namespace games
