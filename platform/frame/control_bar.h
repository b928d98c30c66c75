// Bars at the top and the bottom of a frame: child windows with ids from 0xE800 to 0xE8FF. The view or the MDI client
// takes what they leave.
#pragma once

#include "platform/frame/wnd.h"

class CFrameWnd;

enum : DWORD {
  CBRS_BORDER_3D = 0x80,
  CBRS_BORDER_LEFT = 0x100,
  CBRS_BORDER_TOP = 0x200,
  CBRS_BORDER_RIGHT = 0x400,
  CBRS_BORDER_BOTTOM = 0x800,
  CBRS_ALIGN_TOP = 0x2000,
  CBRS_ALIGN_BOTTOM = 0x8000,
  CBRS_TOP = CBRS_ALIGN_TOP | CBRS_BORDER_BOTTOM,
  CBRS_BOTTOM = CBRS_ALIGN_BOTTOM | CBRS_BORDER_TOP,
  CBRS_ALL = 0x0040FF7F | CBRS_BORDER_3D,
};
enum : unsigned {
  AFX_IDW_CONTROLBAR_FIRST = 0xE800,
  AFX_IDW_STATUS_BAR = 0xE801,
  AFX_IDW_PREVIEW_BAR = 0xE8FF,
  AFX_IDW_PANE_FIRST = 0xE900,
};

class CControlBar : public CWnd {
 public:
  const MessageMap& Messages() override;
  bool PreCreateWindow(CREATESTRUCT& window) override;

  void SetBarStyle(DWORD style) { m_dwStyle = style; }  // CBRS_...
  DWORD GetBarStyle() const { return m_dwStyle; }

  virtual SIZE CalcFixedLayout(bool stretch, bool horizontal);
  virtual void OnUpdateCmdUI(CFrameWnd* target, bool disable) = 0;  // its items ask for their commands' state
  virtual void DoPaint(HDC dc);                                     // the borders
  void CalcInsideRect(RECT& rect, bool horizontal) const;           // takes the borders off

  int m_cxLeftBorder = 6, m_cyTopBorder = 1, m_cxRightBorder = 0, m_cyBottomBorder = 1, m_cxDefaultGap = 2;

 protected:
  void OnPaint();
  bool OnEraseBkgnd(HDC dc);
  HBRUSH OnCtlColor(HDC dc, HWND control, UINT kind);
  void OnIdleUpdate(bool disable);

  DWORD m_dwStyle = 0;
};

// Lays out the bars among a window's children with ids from `first` to `last`, and gives `rest` (0: none) the place
// that is left, less `border` at each side. Returns that place.
RECT RepositionBars(HWND window, unsigned first, unsigned last, HWND rest, const RECT& border = {});
