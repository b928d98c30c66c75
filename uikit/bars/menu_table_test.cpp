#include "uikit/bars/menu_table.h"

#include <gtest/gtest.h>

#include "platform/base/resources.h"

namespace uikit {
namespace {

// Any texts of the kit will do.
constexpr unsigned kYes = 27777, kNo = 27778, kMore = 27779;

const PopupTable kNew{kMore, {{kYes, 120}, {kNo, 121}}};
const PopupTable kFile{kYes, {{.popup = &kNew}, {kYes, 122}, {}, {kNo, 123, true}, {kNo, 124}}};

// The items as the user finds them, a popup's own behind it.
std::string Describe(HMENU menu) {
  std::string text;
  for (int i = 0; i < GetMenuItemCount(menu); i++) {
    const unsigned id = GetMenuItemID(menu, i);
    const UINT state = GetMenuState(menu, unsigned(i), MF_BYPOSITION);
    if (!text.empty()) text += ' ';
    if (HMENU popup = GetSubMenu(menu, i)) {
      text += "(" + Describe(popup) + ")";
      continue;
    }
    text += state & MF_SEPARATOR ? "-" : std::to_string(id);
    if (state & MF_GRAYED) text += 'g';
    if (state & MF_DISABLED) text += 'd';
    if (state & MF_CHECKED) text += 'c';
  }
  return text;
}

TEST(MenuTable, TakesTheItemsThatTheCodesName) {
  for (const auto& [codes, items] : {
           std::pair{"*", "(120 121) 122 - 123c 124"},
           std::pair{"", "(120 121) 122 - 123c 124"},
           std::pair{"= =", "(121) 122 - 123c 124"},  // the inner popup's items are next
           std::pair{" = =", "122 123c 124"},         // and left out with it
           std::pair{"===|", "(120 121)"},
           std::pair{"|", ""},
           std::pair{"=== =0-", "(120 121) - 123 124g"},
           std::pair{"==== _/", "(120 121) 122 123dc 124c"},
           std::pair{"====  <", "(120 121) 122 124gc"},
       }) {
    const BarTable bars[] = {{50, {{&kFile, codes, true}}}};
    const auto menu = BuildMenuFromStrings(bars, 50);
    ASSERT_TRUE(menu);
    EXPECT_EQ(Describe(GetSubMenu(menu->bar, 0)), items) << codes;
    EXPECT_EQ(GetMenuString(menu->bar, 0, MF_BYPOSITION), LoadString(kYes));
    DestroyMenu(menu->bar);
  }
}

TEST(MenuTable, FillsMostPopupsWhenTheyFirstOpen) {
  const BarTable bars[] = {{50, {{&kNew, "*", true}}},
                           {1002, {{&kNew, "*"}, {&kFile, " |"}, {&kNew, "*", true}, {&kNew, "*", true}}}};
  EXPECT_FALSE(BuildMenuFromStrings(bars, 7));
  EXPECT_FALSE(BuildMenuFromStrings(bars, 50)->window_menu);
  const BuiltMenu menu = *BuildMenuFromStrings(bars, 1002);
  EXPECT_EQ(menu.window_menu, GetSubMenu(menu.bar, 2));

  HMENU popup = GetSubMenu(menu.bar, 0), empty = GetSubMenu(menu.bar, 1);
  EXPECT_EQ(Describe(popup), "2");
  RestorePopupItem(bars, popup, 9);  // no such popup in the bar
  EXPECT_EQ(Describe(popup), "2");
  for (int times = 0; times < 2; times++) {
    RestorePopupItem(bars, popup, 0);
    EXPECT_EQ(Describe(popup), "120 121");
    RestorePopupItem(bars, empty, 1);
    EXPECT_EQ(Describe(empty), "");
  }
  DestroyMenu(menu.bar);
}

}  // namespace
}  // namespace uikit
