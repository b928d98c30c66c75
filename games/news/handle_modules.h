// Checks the versions of the client's modules after the login. This client is updated with the rest of the system and
// downloads nothing, so the answer is always kModulesReady. Its owner holds it.
#pragma once

#include "games/client/dialogs/ts_dialog.h"

namespace games {

// wParam of ModuleVersionsMessage, which is posted to the main window.
enum ModuleVersions : WPARAM { kModulesFailed = 1, kModulesReady = 2, kModulesToCheck = 3 };
inline UINT ModuleVersionsMessage() { return RegisterWindowMessage("AU1"); }

class CHandleModules : public CTSDialog {
 public:
  explicit CHandleModules(CWnd* parent) : CTSDialog(parent, kDragStyle | kPanelStyle) {}
  void Answer(ModuleVersions answer) const { PostToMainWnd(ModuleVersionsMessage(), answer); }

 private:
  skin::Form Layout() override;
};

inline void CheckVersions(CHandleModules& handler) { handler.Answer(kModulesReady); }
inline void LoadVersionModule(CHandleModules& handler) { CheckVersions(handler); }

}  // namespace games
