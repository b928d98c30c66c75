/*
 * Checks which items each bar gets and when they appear. Describe turns a menu into text, with "-"
 * for a separator and a popup's items in brackets, so that a whole menu is compared as one string.
 * The first test fills its popup at once; the second goes through placeholders and
 * RestorePopupItem.
 */
#include "uikit/bars/menu_table.h"

#include <gtest/gtest.h>

#include "platform/base/resources.h"

namespace uikit {
namespace {

// Any texts of the kit will do.
constexpr unsigned kYes = 27777, kNo = 27778, kMore = 27779;
constexpr Places kReader = 1, kWriter = 2, kList = 4;

const PopupTable kNew{kMore, {{{kYes, 120}, {kNo, 121, kWriter}}}};
// For kReader the second group is empty, and just one separator stands before 124. For kList
// nothing is left: the entries of kNew would match, but the entry that opens it doesn't.
const PopupTable kFile{kYes,
                       {{{.places = ~kList, .popup = &kNew}, {kYes, 122, kReader}},
                        {{kNo, 123, kWriter}},
                        {{kNo, 124, kReader}, {kNo, 125, ~kList}}}};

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
  }
  return text;
}

TEST(MenuTable, EachBarHasItsOwnItems) {
  for (const auto& [place, items] :
       {std::pair{kReader, "(120) 122 - 124 125"}, std::pair{kWriter, "(120 121) - 123 - 125"}, std::pair{kList, ""}}) {
    const BarTable bars[] = {{50, place, {{&kFile, true}}}};
    const auto menu = BuildMenuFromStrings(bars, 50);
    ASSERT_TRUE(menu);
    EXPECT_EQ(Describe(GetSubMenu(menu->bar, 0)), items);
    EXPECT_EQ(GetMenuString(menu->bar, 0, MF_BYPOSITION), LoadString(kYes));
    DestroyMenu(menu->bar);
  }
}

TEST(MenuTable, FillsMostPopupsWhenTheyFirstOpen) {
  const BarTable bars[] = {{50, kReader, {{&kNew, true}}},
                           {1002, kList, {{&kNew}, {&kFile}, {&kNew, true}, {&kNew, true}}}};
  EXPECT_FALSE(BuildMenuFromStrings(bars, 7));
  // A bar with a single popup has no last but one, so this stays null even though the popup is
  // filled at once.
  EXPECT_FALSE(BuildMenuFromStrings(bars, 50)->window_menu);
  const BuiltMenu menu = *BuildMenuFromStrings(bars, 1002);
  EXPECT_EQ(menu.window_menu, GetSubMenu(menu.bar, 2));

  HMENU popup = GetSubMenu(menu.bar, 0), empty = GetSubMenu(menu.bar, 1);
  // The placeholder is 2 because 1002 is the second table.
  EXPECT_EQ(Describe(popup), "2");
  RestorePopupItem(bars, popup, 9);  // no such popup in the bar
  EXPECT_EQ(Describe(popup), "2");
  // The second round finds 120, which is above kLastPlaceholder, or an empty popup, and must
  // change nothing.
  for (int times = 0; times < 2; times++) {
    RestorePopupItem(bars, popup, 0);
    EXPECT_EQ(Describe(popup), "120");
    RestorePopupItem(bars, empty, 1);
    EXPECT_EQ(Describe(empty), "");
  }
  DestroyMenu(menu.bar);
}

}  // namespace
}  // namespace uikit
