/*
 * Checks that DialogTemplate and its byte form agree in both directions. Example builds a template
 * with awkward values, which one test writes and reads back and another cuts short step by step;
 * the layout test pins the exact size and bytes.
 */
#include <gtest/gtest.h>

#include "platform/dialogs/dialog.h"

namespace {

DialogTemplate Example() {
  // The title is split in two because \xFC would otherwise take the following c as another hex
  // digit.
  DialogTemplate dialog{.style = WS_POPUP | DS_SETFONT,
                        .x = -3,
                        .cx = 150,
                        .cy = 60,
                        .title =
                            "Zur\xFC"
                            "ck"};
  dialog.menu.number = 7;
  dialog.points = 8;
  dialog.face = "MS Sans Serif";
  dialog.items.push_back({.style = WS_CHILD,
                          .x = 7,
                          .y = 9,
                          .cx = 50,
                          .cy = 14,
                          .id = IDOK,
                          .class_name = {{}, ITEM_BUTTON},
                          .title = {"OK"}});
  // A class name made of digits must stay text, and the id 0xFFFF is the same word that marks a
  // number in place of a name.
  dialog.items.push_back({.id = 0xFFFF, .class_name = {"1204"}, .title = {{}, 32513}});
  return dialog;
}

TEST(DialogTemplate, IsReadAsItWasWritten) {
  DialogTemplate dialog = Example();
  EXPECT_EQ(DialogTemplate::Read(dialog.Write()), dialog);
}

TEST(DialogTemplate, HasTheClassicLayout) {
  DialogTemplate dialog{.style = WS_POPUP | DS_SETFONT, .points = 10, .face = "MS Sans Serif"};
  // 18 bytes of fixed fields, 6 for the empty menu, class and title, 2 for the points and 28 for
  // the face make 54, filled up to 56.
  EXPECT_EQ(dialog.Write().size(), 56u);
  // Without DS_SETFONT the points and the face are left out of the block, though they are still
  // set.
  dialog.style = WS_POPUP;
  dialog.items.push_back({.x = 1, .id = 2, .class_name = {{}, ITEM_STATIC}, .title = {"A"}});
  EXPECT_EQ(dialog.Write(),
            (std::vector<BYTE>{
                0,    0,    0,    0x80, 0,   0, 0, 0, 1, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0,  // the dialog
                0,    0,    0,    0,    0,   0, 0, 0, 1, 0, 0, 0, 0, 0, 0, 0, 2, 0,                    // the item
                0xFF, 0xFF, 0x82, 0,    'A', 0, 0, 0, 0, 0,
            }));
}

TEST(DialogTemplate, RefusesEveryCutOffBlock) {
  std::vector<BYTE> block = Example().Write();
  while (!block.empty()) {
    block.resize(block.size() - 4);  // the last record ends in fewer than 4 bytes of filling
    EXPECT_FALSE(DialogTemplate::Read(block)) << block.size();
  }
}

}  // namespace
