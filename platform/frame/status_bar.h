// The bar at a frame's lower edge. Its first pane usually takes the free width and shows prompts; panes whose id is a
// command ask for its state, so that "CAP" shows when the key is on.
#pragma once

#include <span>
#include <string>
#include <vector>

#include "platform/frame/control_bar.h"

enum : UINT {  // of a pane
  SBPS_NORMAL = 0,
  SBPS_NOBORDERS = 0x0100,
  SBPS_POPOUT = 0x0200,
  SBPS_CENTER = 0x1000,
  SBPS_RIGHT = 0x2000,
  SBPS_DISABLED = 0x04000000,  // its text doesn't show
  SBPS_STRETCH = 0x08000000,
};
enum : unsigned {  // panes for keys, with the texts of these numbers
  ID_INDICATOR_CAPS = 59137,
  ID_INDICATOR_NUM = 59138,
  ID_INDICATOR_SCRL = 59139,
  ID_INDICATOR_OVR = 59140,
};

class CStatusBar : public CControlBar {
 public:
  struct Pane {
    unsigned id = 0;
    UINT style = 0;
    int width = 0;
    std::string text;
  };

  using CControlBar::Create;
  bool Create(HWND parent, DWORD style = WS_CHILD | WS_VISIBLE | CBRS_BOTTOM, unsigned id = AFX_IDW_STATUS_BAR);
  // One pane for each: 0 for one without a command, the first of which takes the free width.
  void SetIndicators(std::span<const unsigned> ids);

  int GetCount() const { return int(panes_.size()); }
  const Pane& GetPaneInfo(int index) const { return panes_.at(size_t(index)); }
  void SetPaneInfo(int index, unsigned id, UINT style, int width);
  const std::string& GetPaneText(int index) const { return panes_.at(size_t(index)).text; }
  bool SetPaneText(int index, std::string_view text);
  RECT GetItemRect(int index) const;  // of the pane, in the bar
  int CommandToIndex(unsigned id) const;
  void SetMinHeight(int height) { min_height_ = height; }

  const MessageMap& Messages() override;
  SIZE CalcFixedLayout(bool stretch, bool horizontal) override;
  void OnUpdateCmdUI(CFrameWnd* target, bool disable) override;
  void DoPaint(HDC dc) override;

 protected:
  virtual void DrawPane(HDC dc, const Pane& pane, const RECT& place);
  void OnSize(UINT kind, int cx, int cy);
  int OnNcHitTest(POINT screen);
  void OnNcLButtonDown(UINT hit, POINT screen);
  LRESULT OnSetFont(WPARAM font, LPARAM redraw);
  LRESULT OnGetFont(WPARAM, LPARAM);

  std::vector<Pane> panes_;
  int min_height_ = 0;

 private:
  bool HasGrip() const;
  HFONT font_ = nullptr;
};
