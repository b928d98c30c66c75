// A popup of texts from a list, in bold, that its window draws:
//
//   OwnerDrawMenu menu;
//   menu.AppendItem(2101, "Ann Fletcher");
//   TrackPopupMenu(menu, TPM_LEFTALIGN, point, window);
//
// The window passes its WM_MEASUREITEM and WM_DRAWITEM on while the menu is up.
#pragma once

#include <map>
#include <string>
#include <string_view>

#include "platform/controls/controls.h"
#include "platform/menus/menu.h"
#include "uikit/names.h"

namespace uikit {

class OwnerDrawMenu {
 public:
  OwnerDrawMenu();
  ~OwnerDrawMenu();
  OwnerDrawMenu(const OwnerDrawMenu&) = delete;
  operator HMENU() const { return menu_; }

  void AppendItem(unsigned id, std::string_view text, UINT flags = 0);  // MF_GRAYED...
  void MeasureItem(MEASUREITEMSTRUCT& item) const;
  void DrawItem(const DRAWITEMSTRUCT& item) const;

 private:
  HMENU menu_;
  HFONT font_;
  std::map<unsigned, std::string> texts_;
};

}  // namespace uikit
