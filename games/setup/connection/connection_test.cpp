/*
 * Drives the connection, modem and server pages through the hub with presses, typing and
 * selections. Each test prepares app.settings before OpenHub, because the pages fill their lists
 * when they open. Some checks read app.settings while the hub is still open, others read Stored()
 * to see what was kept. The fixture starts with one connection, PPP with billing PR, so
 * connections that a test adds come after it.
 */
#include "games/news/channel_info_dlg.h"
#include "games/setup/connection/connection_page.h"
#include "games/setup/connection/modem_setup_dlg.h"
#include "games/setup/connection/server_setup_dlg.h"
#include "games/setup/testing/hub_test.h"
#include "outside/skin/testing/pictures.h"
#include "platform/lines/modem_list.h"

namespace games::testing_support {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using Page = CConnectionSetup;
using Modem = CModemSetupDlg;
using Server = CServerSetupDlg;

// The name serves as the host too, so a test can tell from the host box which connection is shown.
// The port stays empty.
struct Connections : HubTest {
  void AddConnection(const std::string& name, const std::string& billing) {
    app.settings.connections.push_back({.name = name, .billing = billing, .protocol = "PPP", .host = name});
  }
};

TEST_F(Connections, ChannelsShowTheirOwnGamesAndOpenTheirDescription) {
  // One channel for each case: a protocol that isn't supported, a billing that doesn't match, and
  // one that fits. The first gets no row, the second no mark, the third the smile.
  app.settings.channels = {{.name = "Dialled", .protocols = "PFS", .billing = "ANY", .games = {"OTHER"}},
                           {.name = "Card", .protocols = "PPP", .billing = "CC", .games = {"CHESS", "SAMPLE"}},
                           {.name = "Open", .protocols = "ANY", .billing = "PR"}};
  OpenHub();
  EXPECT_THAT(Rows(page(), Page::kChannelList), ElementsAre("{c1}Card", "{c1}Open{c2}{I7}"));
  EXPECT_THAT(Rows(page(), Page::kGamesList), ElementsAre("{c1}CHESS", "{c1}SAMPLE{c2}{I7}"));

  // The rating changes while another page is in front, so the marks have to be worked out afresh
  // on the way back.
  Press(*hub, CSetupDlg::kParentalButton);
  app.settings.parental.password = "X";
  app.settings.games.GetGame("SAMPLE")->rating = 15;
  Press(*hub, CSetupDlg::kModemButton);
  EXPECT_EQ(Rows(page(), Page::kGamesList).back(), "{c1}SAMPLE{c2}{I8}");

  std::string described;
  // The name is copied here because the request exists only during the call.
  main_window.on_show = [&](CTSDIALOG_ID, LPARAM request) {
    described = reinterpret_cast<const ChannelInfoRequest*>(request)->channel->name;
  };
  Select(page(), Page::kChannelList, 1, skin::kClicked);
  EXPECT_EQ(described, "Open");
  EXPECT_FALSE(hub->IsWindowEnabled());
  // No real description opens in this test, so its end is reported by hand to get the hub enabled
  // again.
  page().PostMessage(kQuitMessage, kIdChannelInfo);
  AwaitHub();
}

TEST_F(Connections, ChoosingTheCardLeadsToItsRegistration) {
  // This second connection with PR must not add a second row for the same method.
  AddConnection("SECOND", "PR");
  AddConnection("CARD", "CC");
  OpenHub();
  EXPECT_THAT(Rows(page(), Page::kBillingList), ElementsAre("Pay as you go", "Credit card"));
  Select(page(), Page::kBillingList, 1);
  EXPECT_EQ(Report(), 1);
  EXPECT_THAT(boxes.Take(), ElementsAre(HasSubstr("about to register")));
  EXPECT_EQ(Stored().billing, "PR");
}

TEST_F(Connections, AnUnregisteredCardIsNotSaved) {
  app.settings.billing = "CC";
  OpenHub();
  // The prefix is typed before the refused save and must still be in its box for the later one.
  Type(page(), Page::kPrefixBox, "9");
  Press(*hub, CSetupDlg::kSaveButton);
  AwaitHub();
  EXPECT_THAT(boxes.Take(), ElementsAre(HasSubstr("not registered yet")));
  EXPECT_EQ(GetFocus(), page().GetDlgItem(Page::kBillingList));
  Select(page(), Page::kBillingList, 0);
  EXPECT_EQ(Close(), 0);
  EXPECT_EQ(Stored().modem.dial_prefix, "9");
}

TEST_F(Connections, TheFirstStartGoesFromTheModemToTheGames) {
  app.settings.protocol = "PFS";
  app.settings.modem.model = "Gone";
  app.settings.games.ResetSelection();
  app.state.setup_first = true;
  // With the key gone no modem is found, so OK has to ask whether to go on without one.
  RegDeleteKey(HKEY_LOCAL_MACHINE, "System\\CurrentControlSet\\Services\\Class\\Modem");
  OpenHub(0, kIdModemSetup);
  KeepPicture("modem");
  ASSERT_TRUE(Eventually([&] { return boxes.Any(); }));
  // The first answer is No, which keeps the dialog open and the model "Gone"; the second is Yes,
  // which clears it.
  boxes.answers = {{false}, {true}};
  Press(dialog(), Modem::kOkButton);
  EXPECT_EQ(app.settings.modem.model, "Gone");
  Press(dialog(), Modem::kOkButton);
  ASSERT_TRUE(Eventually([&] { return page().dialog_id() == kIdGamesSetup; }));
  EXPECT_EQ(app.settings.modem.model, "");
  EXPECT_THAT(boxes.Take().back(), HasSubstr("Please ADD games"));
}

TEST_F(Connections, AModemKeepsItsSettingsUntilAnotherIsChosen) {
  ASSERT_TRUE(AddModem("Zulu", "/dev/null", "") && AddModem("Alpha", "/dev/null", ""));
  app.settings.protocol = "PFS";
  OpenHub();
  const auto in_dialog = [&](const std::function<void()>& change) {
    Press(page(), Page::kModemButton);
    change();
    Press(dialog(), Modem::kOkButton);
    AwaitHub();
  };
  const CTSLineDevice& modem = app.settings.modem;
  in_dialog([&] {
    // The rows are sorted by model, though Zulu was added first.
    EXPECT_THAT(Rows(dialog(), Modem::kModemList), ElementsAre("Alpha", "Zulu"));
    Select(dialog(), Modem::kModemList, 1);
    EXPECT_EQ(Caption(dialog(), Modem::kPortText), "/dev/null");
    Type(dialog(), Modem::kInitBox, "ATM0");
    Press(dialog(), Modem::kSpeed19200);
  });
  // A click on the row that is already selected is no change, so ATM0 and 19200 must survive it.
  in_dialog([&] { Select(dialog(), Modem::kModemList, 1, skin::kClicked); });
  EXPECT_EQ(std::tuple(modem.model, modem.port_name, modem.init_string, modem.speed),
            std::tuple("Zulu", FindModem("Zulu")->port, "ATM0", 19200u));
  in_dialog([&] { Select(dialog(), Modem::kModemList, 0); });
  EXPECT_NE(modem.init_string, "ATM0");
  in_dialog([&] { Press(dialog(), Modem::kUseTapi); });
  EXPECT_EQ(std::tuple(modem.hardware_id, modem.init_string, modem.speed), std::tuple("TAPI device", "", 115200u));
  EXPECT_EQ(ReadTessarilNumber("\\Modem", "UseTAPI"), 0u) << "CANCEL would not take it back";
  Close();
  EXPECT_EQ(ReadTessarilNumber("\\Modem", "UseTAPI"), 1u);
}

TEST_F(Connections, TypingANameSelectsAndSaveTakesTheBoxes) {
  AddConnection("TEST", "CC");
  OpenHub(CSetupDlg::kServerButton);
  // TEST isn't selected yet, so this port belongs to PPP and turns up there in the summary. The
  // next line switches to TEST, whatever the case of the letters.
  Type(page(), Server::kPortBox, "1");
  Type(page(), Server::kNameBox, "test");
  EXPECT_EQ(Typed(page(), Server::kHostBox), "TEST");
  for (const char* unusable : {"", "A\\B"}) {
    Type(page(), Server::kNameBox, unusable);
    EXPECT_FALSE(page().Find<CTSBitmapButton>(Server::kAddButton)->GetEnabled()) << unusable;
  }
  Type(page(), Server::kNameBox, "THIRD");
  Type(page(), Server::kHostBox, "third");
  Press(page(), Server::kAddButton);
  EXPECT_THAT(Rows(page(), Server::kConnectionList), ElementsAre("PPP", "TEST", "THIRD"));
  // No connection has this name, so closing renames the selected THIRD. It keeps the host "third"
  // and the billing CC that it took over from TEST.
  Type(page(), Server::kNameBox, "WORK");
  Type(page(), Server::kPortBox, "3");
  Close();

  const CTSRegistry stored = Stored();
  std::vector<std::string> summary;
  for (const CTSProtocol& c : stored.connections)
    summary.push_back(c.name + " " + c.billing + " " + c.host + ":" + c.port);
  EXPECT_THAT(summary, ElementsAre("PPP PR 127.0.0.1:1", "TEST CC TEST:", "WORK CC third:3"));
  EXPECT_EQ(stored.GetConnectionName(), "WORK");
}

TEST_F(Connections, RemovingMovesOnToTheNeighbour) {
  AddConnection("TEST", "PR");
  OpenHub(CSetupDlg::kServerButton);
  Select(page(), Server::kConnectionList, 1);
  Press(page(), Server::kRemoveButton);
  EXPECT_EQ(app.settings.GetConnectionName(), "PPP");
  EXPECT_EQ(Typed(page(), Server::kHostBox), "127.0.0.1");
  Press(page(), Server::kRemoveButton);
  EXPECT_EQ(app.settings.GetConnectionName(), "");
  Close();
  EXPECT_TRUE(Stored().connections.empty());

  // Nothing is left to copy from at this point, yet the added connection must be found and usable.
  OpenHub(CSetupDlg::kServerButton);
  Type(page(), Server::kNameBox, "AGAIN");
  Press(page(), Server::kAddButton);
  Close();
  const CTSRegistry stored = Stored();
  const CTSProtocol* again = stored.GetConnection("");
  ASSERT_TRUE(again) << "a new connection can be used";
  EXPECT_EQ(again->name, "AGAIN");
}

TEST_F(Connections, OnlyAModemLineHasALoginScript) {
  AddConnection("MODEM", "PR");
  app.settings.connections.back().protocol = kSerialProtocol;
  OpenHub(CSetupDlg::kServerButton);
  // Row 0 is the fixture's PPP, row 1 the serial connection added above.
  for (const int row : {0, 1}) {
    Select(page(), Server::kConnectionList, row);
    for (const unsigned box : {Server::kPrompt1Box, Server::kCommand3Box})
      EXPECT_EQ(page().Find<CTSEditBox>(box)->GetEnabled(), row == 1);
  }
}

}  // namespace
}  // namespace games::testing_support
