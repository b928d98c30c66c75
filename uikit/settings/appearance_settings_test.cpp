/*
 * Checks that colours and fonts survive storing and reading, and that damaged text falls back to a
 * default. The colour dialog is played by two scripted handlers, one for each time it opens, and
 * works on a settings file in a test folder. The font tests use a plain ProfileStore and expect a
 * screen of 96 dots per inch.
 */
#include "uikit/settings/appearance_settings.h"

#include <gtest/gtest.h>

#include "testkit/scripted_dialogs.h"
#include "testkit/test_folder.h"
#include "uikit/settings/color_dialog.h"

namespace uikit {
namespace {

TEST(ColorSettings, ReadWholeColorsOnly) {
  constexpr COLORREF kDefault = RGB(1, 2, 3);
  ProfileStore store;
  // Blanks around a number are allowed; missing, surplus, negative or too large numbers and
  // trailing letters give the default. 4294967296 is 2 to the 32nd and would pass as 0 if it were
  // cut to 32 bits.
  for (const auto& [text, color] : {
           std::pair{"255, 0 ,128", RGB(255, 0, 128)},
           std::pair{"255,0", kDefault},
           std::pair{"256,0,0", kDefault},
           std::pair{"-1,0,0", kDefault},
           std::pair{"1,2,3x", kDefault},
           std::pair{"1,2,3,4", kDefault},
           std::pair{"4294967296,0,0", kDefault},
           std::pair{"", kDefault},
       }) {
    store.SetString("A", "", "Color", text);
    EXPECT_EQ(ReadColorSetting(store, "A", "", "Color", kDefault), color) << text;
  }
}

TEST(ColorSettings, KeepTheUsersOwnColors) {
  const TestFolder folder;
  ProfileFile settings(folder.Path("settings.ini"));
  testkit::ScriptedDialogs user;
  // The first run accepts and the second cancels, so the second shows what the first stored.
  user.color = {[](ColorDialogState& state) {
                  EXPECT_EQ(state.entries[1].name, "Cancel : OK");
                  // chosen starts at 1, so the dialog opens with the colour of the second entry.
                  EXPECT_EQ(state.color, RGB(0, 0, 9));
                  state.entries[0].color = RGB(7, 7, 7);
                  state.custom_colors[2] = RGB(5, 6, 7);
                  state.entry = 0;
                  return DialogEvent::kAccepted;
                },
                [](ColorDialogState& state) {
                  EXPECT_EQ(state.custom_colors[2], RGB(5, 6, 7));
                  // This change must not reach read, because the run is cancelled.
                  state.entries[0].color = 0;
                  return DialogEvent::kCancelled;
                }};
  COLORREF read = 0, unread = RGB(0, 0, 9);
  const ColorEntry entries[] = {{27777, 0, &read}, {27778, 27777, &unread}};
  int chosen = 1;
  EXPECT_TRUE(ChooseColors(0, settings, "lists", entries, chosen));
  EXPECT_EQ(user.title, "Colour selection : lists");
  EXPECT_FALSE(ChooseColors(0, settings, "lists", entries, chosen));
  EXPECT_EQ(read, RGB(7, 7, 7));
  EXPECT_EQ(unread, RGB(0, 0, 9));
  EXPECT_EQ(chosen, 0);
  // Just the one colour that isn't white is written.
  EXPECT_EQ(settings.GetLines("CUSTOM", "COLORS"), std::vector<std::string>{"Color2=5,6,7"});
  SaveCustomColors(settings, LoadCustomColors(ProfileStore()));  // all white
  EXPECT_TRUE(settings.GetLines("CUSTOM", "COLORS").empty());
}

TEST(FontSettings, ComeBackInTheUnitsOfTheirUse) {
  ProfileStore store;
  const LOGFONT font{
      .lfHeight = -16, .lfWeight = FW_BOLD, .lfItalic = true, .lfPitchAndFamily = 34, .lfFaceName = "Arial"};
  WriteFontSetting(store, "A", "", "Font", font);
  // 16 pixels at 96 dots per inch are 16 * 72 / 96 = 12 points.
  EXPECT_EQ(store.GetString("A", "", "Font"), "Arial,12,0,0,0,700,1,0,0,0,0,0,0,34");
  EXPECT_TRUE(SameFont(LoadFontSetting(store, "A", "", "Font", FontKind::kDisplayed), font));
  EXPECT_EQ(LoadFontSetting(store, "A", "", "Font", FontKind::kPrinted).lfHeight, 12);
  EXPECT_EQ(DescribeFont(font), "Arial, 12 point, Bold Italic");
  EXPECT_EQ(DescribeFont({.lfHeight = 10, .lfFaceName = "Times"}, FontHeight::kPoints), "Times, 10 point");
}

TEST(FontSettings, FallBackToTheUsualFont) {
  ProfileStore store;
  // In turn: nothing, twelve numbers, fourteen numbers, no numbers, and a height above the limit
  // of 1000.
  for (const char* text : {"", "Times,12,0,0,0,700,1,0,0,0,0,0,0", "Times,12,0,0,0,700,1,0,0,0,0,0,0,34,5", "Times",
                           "Times,2000000000,0,0,0,700,1,0,0,0,0,0,0,34"}) {
    store.SetString("A", "", "Font", text);
    const LOGFONT font = LoadFontSetting(store, "A", "", "Font", FontKind::kPrinted);
    EXPECT_EQ(DescribeFont(font, FontHeight::kPoints), "Courier New, 10 point") << text;
  }
  // The store still holds the last bad text, so these too come from the usual fonts.
  EXPECT_LT(LoadFontSetting(store, "A", "", "Font", FontKind::kFixed).lfHeight, 0);
  EXPECT_EQ(LoadFontSetting(store, "A", "", "Font", FontKind::kSystem).lfFaceName, "MS Sans Serif");
}

}  // namespace
}  // namespace uikit
