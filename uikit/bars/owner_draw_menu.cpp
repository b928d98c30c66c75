#include "uikit/bars/owner_draw_menu.h"

#include <algorithm>

namespace uikit {

OwnerDrawMenu::OwnerDrawMenu() : menu_(CreatePopupMenu()) {
  HDC dc = CreateDC(nullptr);
  font_ = CreateFontIndirect(
      {.lfHeight = -GetDeviceCaps(dc, LOGPIXELSY) * 8 / 72, .lfWeight = FW_BOLD, .lfFaceName = "MS Sans Serif"});
  DeleteDC(dc);
}

OwnerDrawMenu::~OwnerDrawMenu() {
  DeleteObject(font_);
  DestroyMenu(menu_);
}

void OwnerDrawMenu::AppendItem(unsigned id, std::string_view text, UINT flags) {
  texts_[id] = text;
  AppendMenu(menu_, MF_OWNERDRAW | flags, id);
}

void OwnerDrawMenu::MeasureItem(MEASUREITEMSTRUCT& item) const {
  HDC dc = CreateDC(nullptr);
  SelectObject(dc, font_);
  TEXTMETRIC metrics;
  GetTextMetrics(dc, &metrics);
  item.itemHeight = std::max(GetSystemMetrics(SM_CYMENUCHECK), metrics.tmHeight + 2);
  item.itemWidth = 0;
  for (const auto& [id, text] : texts_) item.itemWidth = std::max(item.itemWidth, GetTextExtent(dc, text).cx);
  DeleteDC(dc);
}

void OwnerDrawMenu::DrawItem(const DRAWITEMSTRUCT& item) const {
  const auto text = texts_.find(unsigned(item.itemID));
  if (text == texts_.end() || !RectVisible(item.hDC, item.rcItem)) return;
  const bool selected = item.itemState & ODS_SELECTED;
  FillRect(item.hDC, item.rcItem, GetSysColorBrush(selected ? COLOR_HIGHLIGHT : COLOR_MENU));

  const int saved = SaveDC(item.hDC);
  SelectObject(item.hDC, font_);
  SetBkMode(item.hDC, TRANSPARENT);
  SetTextColor(item.hDC, GetSysColor(selected                      ? COLOR_HIGHLIGHTTEXT
                                     : item.itemState & ODS_GRAYED ? COLOR_GRAYTEXT
                                                                   : COLOR_MENUTEXT));
  TEXTMETRIC metrics;
  GetTextMetrics(item.hDC, &metrics);
  TextOut(item.hDC, item.rcItem.left + GetSystemMetrics(SM_CXMENUCHECK) * 3 / 2,
          item.rcItem.top + (Height(item.rcItem) - metrics.tmHeight) / 2, text->second);
  RestoreDC(item.hDC, saved);
}

}  // namespace uikit
