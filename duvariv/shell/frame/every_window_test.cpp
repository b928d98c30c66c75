// What holds for all dialogs, and for the menus of every kind of window.
#include "duvariv/costs/windows/cost_commands.h"
#include "duvariv/shell/frame/menus.h"
#include "duvariv/shell/testing/program_fixture.h"
#include "duvariv/tools/windows/id_finger.h"
#include "duvariv/tools/windows/id_telnet.h"
#include "duvariv/tools/windows/tool_commands.h"
#include "platform/base/socket.h"
#include "testkit/looks.h"

namespace duvariv {
namespace {

using testing::IsEmpty;

// Both tests begin with a configured program that is running. The assertion ends the test at once
// if it doesn't start.
class EveryWindow : public ProgramFixture {
 protected:
  void SetUp() override {
    Configure();
    ASSERT_TRUE(Start());
  }
};

TEST_F(EveryWindow, DialogsAreInOrder) { EXPECT_THAT(testkit::FaultsOfAllDialogs(MainButtons()), IsEmpty()); }

TEST_F(EveryWindow, MenuItemsHaveAHandlerAPromptAndAMnemonicOfTheirOwn) {
  // A tool's commands come with its session, so these two call a machine that says nothing.
  const SOCKET listener = CreateSocket(SOCK_STREAM);
  // Port 0 lets the system pick a free one, and getsockname writes it back into the address for
  // the two clients below.
  SocketAddress address{INADDR_LOOPBACK, 0};
  // Nothing ever accepts the calls. The system completes them by itself, and the backlog of 2 has
  // room for both tools.
  ASSERT_TRUE(bind(listener, address) == 0 && listen(listener, 2) == 0 && getsockname(listener, &address) == 0);
  RunCommand(command::kCallCosts);
  RunCommand(command::kFinger);
  const IdFinger& finger = *IdDocument::All<IdFinger>().at(0);
  finger.form()->GoTo("ann@" + Server(address.port), "");
  OpenTelnet({"127.0.0.1", std::to_string(address.port)});
  // The sessions have begun once both forms are gone. Before that the menus would lack the tools'
  // commands.
  ASSERT_TRUE(Eventually([&] { return !finger.form() && !IdDocument::All<IdTelnet>().at(0)->form(); }));

  const unsigned button_rows[] = {MainButtons()};
  // Covers the main window and the windows opened above.
  for (CFrameWnd* frame : CFrameWnd::Frames()) {
    SCOPED_TRACE(frame->GetWindowText());
    EXPECT_THAT(testkit::DialogControlsThatCommand(testkit::CommandsOf(GetMenu(*frame)), button_rows), IsEmpty());
    EXPECT_THAT(testkit::FaultsOfMenu(GetMenu(*frame)), IsEmpty());
    for (const auto& [command, caption] : testkit::CommandsOf(GetMenu(*frame))) {
      // With only_find the command is looked up but not carried out.
      EXPECT_TRUE(frame->OnCmdMsg({.id = command, .only_find = true})) << caption;
      EXPECT_NE(frame->GetMessageString(command), "") << caption;
    }
  }
  // These menus belong to no window, so they are checked apart and destroyed here.
  for (const HMENU popup : {MakeTextPopup(), MakeTelnetPopup(), MakeCallCostPopup()}) {
    EXPECT_THAT(testkit::FaultsOfMenu(popup), IsEmpty());
    DestroyMenu(popup);
  }
  closesocket(listener);
}

}  // namespace
}  // namespace duvariv
