/*
 * Opens Dialkit's dialog and checks its finished layout.
 */
#include "games/dialup/dialkit/dialkit_dialog.h"

#include <gmock/gmock.h>

#include "games/dialup/common/dial_up_system.h"
#include "platform/lines/modem_list.h"
#include "testkit/looks.h"

namespace games::dialup {
namespace {

TEST(DialkitDialog, IsInOrderWithItsTexts) {
  StartDialUpSystem();
  // Two modems are needed: with one, the dialog would press OK by itself and end before it is
  // examined.
  ASSERT_TRUE(AddModem("One", "/dev/null", "") && AddModem("Two", "/dev/null", ""));
  DialkitDialog dialog;
  ASSERT_TRUE(dialog.Create(kChooserDialog));
  EXPECT_THAT(testkit::FaultsOfDialog(dialog), testing::IsEmpty());
}

}  // namespace
}  // namespace games::dialup
