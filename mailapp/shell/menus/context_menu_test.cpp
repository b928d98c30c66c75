/*
 * Fills a new popup for each of several contexts and compares the captions, joined into one
 * string, with the expected entries.
 */
#include "mailapp/shell/menus/context_menu.h"

#include <gtest/gtest.h>

#include "core/base/text.h"

namespace mailapp {
namespace {

TEST(ContextMenu, HasTheEntriesOfWhatWasClickedWithSeparatorsBetweenGroups) {
  for (const auto& [context, expected] : {
           std::pair{MenuContext::kNone, ""},
           {MenuContext::kWasteList, "Empty;;Date format...;"},
           {MenuContext::kOutTrayRow, "Inspect;Re-edit;;Delete message;;Properties;"},
           {MenuContext::kTrayReaderBars, "Delete message;;Change Tags...;;Decode...;Export...;"},
           {MenuContext::kStandRows, "Search articles...;Print...;;Decode...;Export...;"},
       }) {
    const HMENU menu = CreatePopupMenu();
    AppendMenuTable(menu, context);
    std::string entries;
    for (int i = 0; i < GetMenuItemCount(menu); i++) {
      // Ampersands and the part behind the tab are dropped, so mnemonics and keys play no part
      // here. A separator has no text and adds a bare ";", which makes the ";;" between two
      // groups.
      std::string caption = core::StripAmpersands(GetMenuString(menu, unsigned(i), MF_BYPOSITION));
      entries += core::CutToken(caption, '\t') + ";";
    }
    EXPECT_EQ(entries, expected);
    DestroyMenu(menu);
  }
}

}  // namespace
}  // namespace mailapp
