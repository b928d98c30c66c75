// The whole program signs up, over the test modem and with testing/server.py.
#include <fstream>

#include "core/app/tick_timer.h"
#include "duvariv/dial/connections/bundle_install.h"
#include "duvariv/dial/ras/ras_dialler.h"
#include "duvariv/shell/testing/program_fixture.h"
#include "duvariv/shell/text/log.h"
#include "duvariv/signup/windows/reg_dialogs.h"
#include "duvariv/signup/windows/trial_ac_setup_sheet.h"
#include "platform/lines/location.h"
#include "platform/lines/testing/test_modem.h"
#include "testkit/real_programs.h"

namespace duvariv {
namespace {

using namespace trial_ac;
using testing::HasSubstr;
using testing::Not;

// ExpectAccount looks for both in the settings and the log, where neither may appear.
constexpr char kCard[] = "4111111111111111", kNewPassword[] = "sesame1";

// Runs the program against a server process and a test modem, with a scripted user. A Step is a
// condition and an action: the action runs once the condition holds, and the steps are taken
// strictly in order.
class SignUpTest : public ProgramFixture {
 protected:
  using Step = std::pair<std::function<bool()>, std::function<void()>>;

  // As if "a new account" had been chosen at the first start.
  void Prepare(bool is_online = true) {
    // The line break at the end shows that the server has written its whole port number. It also
    // ends the Server line in the settings below.
    ASSERT_TRUE(testkit::Await([&] { return server_folder.Read("port").ends_with('\n'); }));
    ASSERT_TRUE(SetDiallingLocation({.country = 44, .area_code = "113"}));
    Configure([&](Configuration& configuration) {
      configuration.settings().Parse(
          configuration.settings().Format() +
          "\n[SIGNUP]\nLogin=olr\nPassword=door\nServer=127.0.0.1:" + server_folder.Read("port"));
      // The prices are copied line by line so that Olr can be switched to NO, which leads the
      // wizard through its telephone pages. The loop runs once more after the last line, so the
      // copy gets a blank line at its end.
      std::ofstream prices(configuration.folder() + "INIFILE.TXT");
      for (std::ifstream sample(SIGN_UP_TESTING "/INIFILE.TXT"); sample;) {
        std::string line;
        std::getline(sample, line);
        prices << (line == "Olr=YES" && !is_online ? "Olr=NO" : line) << "\n";
      }
      CallLog calls(configuration.folder(), configuration.settings());
      RasDialler dialler(configuration, calls);
      dialler.Start();
      BundleFile scripts;
      // The script has to be installed before the connection below can name it.
      ASSERT_TRUE(scripts.Load(kAccessBundle) && UpdateFromBundle(configuration.folder(), 0, "ZENOR.ACC", scripts));
      ScriptUser nobody;
      EXPECT_TRUE(ApplyWizardConnection(configuration, nobody,
                                        {.account = WizardAnswers::Account::kNew,
                                         .script = "ZENOR.ACC",
                                         .connection = "Zenor Internet",
                                         .dial_up = DialUpEntry{"Test Modem", "020 7946 0100"}}));
      // The dialler is local to this block, so the configuration must not go on pointing at it.
      configuration.dialler = nullptr;
    });
  }

  // Runs the program to its end, with a user who takes each step as soon as he can.
  void RunWithUser(std::deque<Step> steps) {
    TickTimer user;
    user.Start(0, [&] {
      // Each tick starts at most one step, and nothing happens while the front step's condition is
      // false.
      if (steps.empty() || !steps.front().first()) return;
      // The step is copied and taken off the queue before it runs. Its action may open a modal
      // dialog whose message loop lets the timer tick again, and that tick must find the next step
      // at the front.
      const Step step = steps.front();
      steps.pop_front();
      step.second();
    });
    if (Start()) {
      EXPECT_TRUE(Eventually([] { return !GetMainFrame(); })) << GetLog().GetText();
      End();
    }
    // Steps left over mean that the program ended, or stuck, before the user was done. Their
    // number, the alerts and the log help to see where.
    EXPECT_TRUE(steps.empty()) << steps.size() << alerts << GetLog().GetText();
  }

  // As a step's condition the pointer counts as true once such a dialog is in front; the steps
  // rely on null for a window of another type.
  template <class Dialog>
  static Dialog* Shown() {
    return CWnd::FromHandle<Dialog>(GetLastActivePopup(GetMainWindow()));
  }
  static TrialAcSetupSheet* Wizard() { return Shown<TrialAcSetupSheet>(); }
  // Looks on the active page only, so a control of another page gives null. The third test uses
  // that to find its page.
  static HWND Field(unsigned control) { return Wizard()->GetActivePage()->GetDlgItem(control); }
  static Step OnPage(unsigned page, std::function<void()> action) {
    return {[=] { return Wizard() && Wizard()->GetActivePage()->GetNumber() == page; }, std::move(action)};
  }
  // A text of "x" ticks a box or a radio button.
  static void Fill(const std::map<unsigned, std::string>& fields, unsigned button = ID_WIZNEXT) {
    // The map goes by control number, so the fields are filled in that order and not in the order
    // written in the call.
    for (const auto& [control, text] : fields) {
      if (text == "x") {
        // BM_SETCHECK changes the mark without a click, so handlers such as ShowCharges don't run
        // because of it.
        SendMessage(Field(control), BM_SETCHECK, true);
        continue;
      }
      SetWindowText(Field(control), text);
      // A multiline edit sends no EN_CHANGE when its text is set by the program, so the
      // notification is sent by hand. The code goes into the high word and the control into the
      // low one: control 1001 gives 0x030003E9.
      Wizard()->GetActivePage()->SendMessage(WM_COMMAND, EN_CHANGE << 16 | control, Field(control));
    }
    Wizard()->SendMessage(WM_COMMAND, button);
  }
  static void PassIntroduction() {
    Fill({});
    Fill({});
    Fill({{kProductCode, "LM1"}});
    Fill({{kAcceptTerms, "x"}});
  }
  static Step FillAllPages(const std::string& postcode, const std::string& host_name) {
    return OnPage(kWelcomePage, [=] {
      PassIntroduction();
      // The surname is left as the page took it from the user's full name, which is why the tests
      // expect "Example".
      Fill({{kTitle, "Ms"}, {kForenames, "Ann Marie"}, {kAddress, "1 High St\r\nLeeds"}, {kPostcode, postcode}});
      // Two digits for the year after next, so the card never runs out: 2031 gives 2033 % 100 =
      // 33.
      const std::string year = std::to_string((CurrentTime().Split()->year + 2) % 100);
      Fill({{kAnnually, "x"}, {kPersonalCard, "x"}, {kCardNumber, kCard}, {kExpiryMonth, "3"}, {kExpiryYear, year}});
      Fill({{kAuthorise, "x"}});
      Fill({{kDaytimeNumber, "0113 496 0000"}, {kSecurityPhrase, "blue moon"}});
      Fill({{kFirstSuggestion, host_name}, {kPassword, kNewPassword}});
      Fill({}, ID_WIZFINISH);
    });
  }
  static Step ReadMessage(const std::string& part) {
    return {Shown<RegMessageDialog>, [=] {
              EXPECT_THAT(GetWindowText(Shown<RegMessageDialog>()->GetDlgItem(RegMessageDialog::kText)),
                          HasSubstr(part));
              Shown<RegMessageDialog>()->SendMessage(WM_COMMAND, IDOK);
            }};
  }
  static Step ChooseName(int index) {
    return {Shown<HostnameChoiceDialog>, [=] {
              // The index counts from 0, so ChooseName(2) takes the third name in the list.
              SendMessage(Shown<HostnameChoiceDialog>()->GetDlgItem(HostnameChoiceDialog::kList), LB_SETCURSEL, index);
              Shown<HostnameChoiceDialog>()->SendMessage(WM_COMMAND, IDOK);
            }};
  }
  // The answers are still there, but the conditions have come meanwhile.
  static Step PassWizardAgain() {
    return OnPage(kWelcomePage, [] {
      EXPECT_FALSE(GetOnlineState().IsOnline());
      // From the first of n pages, n - 1 presses of Next lead to the last. The tick is offered to
      // every page on the way; where the box is missing, the message goes to a null window and
      // does nothing.
      for (int page = 1; page < Wizard()->GetPageCount(); ++page) Fill({{kAcceptTerms, "x"}});
      Fill({}, ID_WIZFINISH);
    });
  }

  void ExpectAccount(const std::string& host_name, const std::string& full_name) {
    // The program starts afresh, so what is compared has been through the saved files. It is left
    // running, which lets a test go online afterwards.
    ASSERT_TRUE(Start());
    const Configuration& configuration = GetConfiguration();
    EXPECT_EQ(configuration.FullName(), full_name);
    EXPECT_EQ(configuration.account.login, host_name);
    EXPECT_EQ(configuration.account.password, kNewPassword);
    EXPECT_EQ(configuration.files().installation().site->values().domain, host_name + ".zenor.example");
    const std::string readable = configuration.settings().Format() + GetLog().GetText();
    for (const char* secret : {kCard, kNewPassword, "blue moon"}) EXPECT_THAT(readable, Not(HasSubstr(secret)));
    EXPECT_THAT(configuration.site.Read().Format(), Not(HasSubstr(kCard)));
  }

  TestFolder server_folder;
  // Declared after server_folder because it takes that folder's path, and so also destroyed before
  // it.
  testkit::Program server{{"/usr/bin/python3", SIGN_UP_TESTING "/server.py", server_folder.path(), "--with-parent"}};
  // The login has to match the [SIGNUP] section that Prepare writes.
  testkit::TestModem modem{{.user = "olr", .password = "door", .asks_protocol = true}};
};

TEST_F(SignUpTest, ARefusedPostcodeAndATakenNameAreMendedAndTheAccountLogsIn) {
  Prepare();
  // The postcode passes the wizard's own check and is refused by the server, which brings the user
  // page back in the middle of the call.
  RunWithUser({FillAllPages("ze1 1zz", "Ann"), ReadMessage("Pay your bills"),
               OnPage(kUserPage,
                      [] {
                        EXPECT_THAT(GetWindowText(Field(kProblemText)), HasSubstr("That postcode is not in use."));
                        EXPECT_EQ(GetFocus(), Field(kPostcode));
                        Fill({{kPostcode, "LS1 4AP"}}, ID_WIZFINISH);
                      }),
               ChooseName(0) /* it is taken */, ChooseName(2), ReadMessage("Your account is ready")});
  EXPECT_EQ(alerts, "");
  EXPECT_EQ(server_folder.Read("accounts"), "ann-uk Example LS1 4AP ANNL sesame1\n");

  // From here on the modem must accept the new account instead of the sign-up login.
  modem.ChangeLogin("ann-uk", kNewPassword);
  ExpectAccount("ann-uk", "Ann Marie Example");
  GoOnline();
  EXPECT_TRUE(GetOnlineState().IsOnline()) << modem.Log();
  Exit();
}

TEST_F(SignUpTest, ABreakBeforeTheCommitBringsTheWizardBackAndOneAfterItLeavesOneAccount) {
  Prepare();
  server_folder.Write("close", "INFO ENGB CHEK");
  server_folder.Write("hang", "UPDT ENGB WLCM");
  // Three breaks come before the commit: the closed connection, the carrier lost on the user page
  // and the carrier lost at the choice of a name. Each brings back the welcome page. The fourth,
  // after WLCM, must not.
  RunWithUser({FillAllPages("ZE1 1ZZ", "daisy"),
               ReadMessage("Pay your bills"),
               OnPage(kWelcomePage, [&] { server_folder.Write("close", ""); }),
               PassWizardAgain(),
               OnPage(kUserPage,
                      [&] {
                        // Typed just before the carrier goes, yet the account's line below must
                        // show it, so the answers have to outlive the break.
                        SetWindowText(Field(kPostcode), "LS1 4AP");
                        modem.DropCarrier();
                      }),
               PassWizardAgain(),
               {Shown<HostnameChoiceDialog>, [&] { modem.DropCarrier(); }},
               PassWizardAgain(),
               ChooseName(0),
               {[&] { return server_folder.Read("log").ends_with("WLCM\n"); }, [&] { modem.DropCarrier(); }}});
  EXPECT_THAT(alerts, testing::StartsWith("Trial Account Setup: The registration was interrupted"));
  EXPECT_THAT(alerts, HasSubstr("Your account \"daisy\" has been set up."));
  // A single line shows that the repeated attempts opened one account.
  EXPECT_EQ(server_folder.Read("accounts"), "daisy Example LS1 4AP ANNL sesame1\n");
  ExpectAccount("daisy", "Ann Marie Example");
}

TEST_F(SignUpTest, NewPricesHaveToBeAgreedToAndASilentServerIsLeft) {
  // In milliseconds, a second over two minutes. The tick timers are run as if that time had
  // passed, so the test doesn't wait for it.
  constexpr DWORD kSilence = 121'000;
  Prepare();
  server_folder.Write("hang", "INFO ENGB REGC");
  std::string prices = folder.Read("config/larkmoor/INIFILE.TXT");
  // Only the currency changes and the amount stays, so a comparison of the bare numbers would miss
  // it.
  prices.replace(prices.find("GBP 155.10"), 3, "USD");
  server_folder.Write("prices", prices.substr(prices.find("[OLR]")));
  answers = {IDYES};
  RunWithUser({FillAllPages("LS1 4AP", "daisy"),
               ReadMessage("Pay your bills"),
               OnPage(kWelcomePage,
                      [] {
                        while (!Field(kAuthorise)) Fill({{kAcceptTerms, "x"}});
                        EXPECT_THAT(GetWindowText(Field(kAuthorisation)), HasSubstr("USD 155.10"));
                        // The charge reads differently now, so the earlier tick must be gone.
                        EXPECT_FALSE(SendMessage(Field(kAuthorise), BM_GETCHECK));
                        Fill({{kAuthorise, "x"}});
                        // Past the contact numbers and on to the finish page.
                        for (int page = 0; page < 2; ++page) Fill({});
                        Fill({}, ID_WIZFINISH);
                      }),
               ChooseName(0),
               {[&] { return server_folder.Read("log").ends_with("REGC\n"); },
                [] { testkit::WhenIdle([] { core::RunTickTimers(GetTickCount() + kSilence); }); }}});
  EXPECT_THAT(alerts, HasSubstr("prices have changed"));
  EXPECT_THAT(alerts, HasSubstr("may have opened the account \"daisy\""));
  ExpectAccount("daisy", "Ann Marie Example");
}

TEST_F(SignUpTest, ByTelephoneNothingIsDialledAndGivingUpIsAskedAbout) {
  Prepare(false);
  const Step cancel = OnPage(kWelcomePage, [] { Fill({}, IDCANCEL); });
  // The first cancel is answered with No, which keeps the wizard open for the second; Yes then
  // ends it.
  answers = {IDNO, IDYES};
  RunWithUser({cancel, cancel});
  EXPECT_TRUE(answers.empty());

  RunWithUser({OnPage(kWelcomePage, [this] {
    PassIntroduction();
    Fill({{kMonthly, "x"}});
    // The second and sixth suggestions are filled and the rest stay empty. The last page closes
    // the gaps, so "ann" is offered at 0 and "daisy" at 1, the button ticked below.
    Fill({{kFirstSuggestion + 1, "ann"}, {kFirstSuggestion + 5, "daisy"}});
    EXPECT_THAT(GetWindowText(Field(kLaterChargeText)), HasSubstr("GBP 11.75 incl. VAT per month"));
    Fill({});
    // No name has been chosen yet, so Finish is refused and the page stays for the next attempt.
    Fill({{kGivenPassword, kNewPassword}}, ID_WIZFINISH);
    EXPECT_THAT(alerts, HasSubstr("Please choose the hostname"));
    Fill({{kFirstAgreedName + 1, "x"}}, ID_WIZFINISH);
  })});
  // ATD is the modem's dial command.
  EXPECT_THAT(modem.Log(), Not(HasSubstr("ATD")));
  ExpectAccount("daisy", "Ann Example");
}

}  // namespace
}  // namespace duvariv
