#include "mailapp/shell/testing/application_fixture.h"

namespace mailapp {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

class AppTest : public ApplicationFixture {};

TEST_F(AppTest, FirstDeskHasTheMailBoxOpenAndTheRestAsIcons) {
  EXPECT_THAT(WindowTitles(),
              ElementsAre("mailbox", "[Mailroom view]", "[Address book]", "[Waste basket]", "[Out tray]"));
  Receive("Hello");
  EXPECT_EQ(box().record().items, 1u);
  const auto before = WindowTitles();
  ASSERT_TRUE(Restart());
  EXPECT_EQ(WindowTitles(), before);
  EXPECT_THAT(alerts, IsEmpty());
}

}  // namespace
}  // namespace mailapp
