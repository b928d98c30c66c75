// The top-level windows of documents.
#pragma once

#include <string>
#include <string_view>

#include "core/file/profile_store.h"
#include "duvariv/namespace.h"
#include "platform/frame/frame_wnd.h"

namespace duvariv {

// Unless a derived class sets m_hMenuDefault, it has the menus of a text. It destroys its menu bar.
class IdFrame : public CFrameWnd {
 public:
  IdFrame();
  ~IdFrame() override;
  const MessageMap& Messages() override;
  bool LoadFrame(unsigned id, DWORD style = 0, CCreateContext* context = nullptr) override;
  bool PreCreateWindow(CREATESTRUCT& window) override;

 private:
  void OnFileClose() { PostMessage(WM_CLOSE); }
};

// The frame of a document with a connection, which may ask from anywhere to be closed (msg::kCloseDocument).
class ConFrame : public IdFrame {
 public:
  const MessageMap& Messages() override;

 private:
  void OnCloseDocument();
};

// Says in its title that something has happened while the user was elsewhere.
class FlashFrame : public ConFrame {
 public:
  const MessageMap& Messages() override;
  void StartFlashing();  // Flashes until the window is activated.

 protected:
  std::string ComposeTitle(bool add_to_title) const override;

 private:
  void OnActivate(UINT state, HWND other, bool minimized);
  void OnTimer(UINT timer);

  bool is_marked_ = false;
};

// The key Position of a section: the window's edges, and whether it is maximised. A place that is off the screen is
// not used. Returns the command that shows the window as it was.
int RestorePosition(CWnd& window, const ProfileStore& settings, std::string_view section);
void SavePosition(const CWnd& window, ProfileStore& settings, std::string_view section);

}  // namespace duvariv
