// The area in the main frame that holds the document windows and, when they are minimized, their icons.
#pragma once

#include <optional>

#include "platform/frame/wnd.h"
#include "uikit/mdi/icon_grid.h"
#include "uikit/namespace.h"

namespace uikit {

class XMDIChildWnd;

SIZE GetIconSpacing();  // from one icon to the next, with room for the title
SIZE GetIconBoxSize();  // of a minimized window

class XMDIClientWnd : public CWnd {
 public:
  const MessageMap& Messages() override;
  bool OnWmCommand(WPARAM wparam, LPARAM lparam) override;

  virtual LRESULT DoContextMenu(HWND window, POINT screen);  // (-1, -1) means that the keyboard opened it.
  virtual void ArrangeIconTitles();  // to the nearest places of the grid, also for windows that are open now

  XMDIChildWnd* FirstKitChild() const;  // the front one
  IconGrid GetIconGrid() const;
  // For a child's icon that has no place yet; none when not a single one fits.
  std::optional<POINT> FindIconSlot(const XMDIChildWnd* child) const;
  // The active window closes or has become an icon. The front one of the open windows becomes active, or else an icon.
  void LeaveActiveChild();

 protected:
  void OnSize(UINT kind, int cx, int cy);
  void OnSetFocus(HWND before);
  bool OnSetCursor(HWND under, UINT hit, UINT message);
  LRESULT OnMDIDestroy(WPARAM child, LPARAM);
  LRESULT OnMDIRestore(WPARAM child, LPARAM);
  LRESULT OnMDIMaximize(WPARAM child, LPARAM);
  LRESULT OnMDINext(WPARAM, LPARAM backwards);
  LRESULT OnMDICascade(WPARAM flags, LPARAM);
  LRESULT OnMDITile(WPARAM flags, LPARAM);
  LRESULT OnMDIIconArrange(WPARAM, LPARAM);
  void OnInitMenuPopup(HMENU menu, UINT position, bool system);
  void OnMenuSelect(UINT item, UINT flags, HMENU menu);

 private:
  std::vector<XMDIChildWnd*> KitChildren() const;  // front first
  LRESULT OpenChild(HWND child, int command);
  LRESULT ArrangeWindows(UINT message, WPARAM flags);
};

}  // namespace uikit
