/*
 * Compiles short scripts and plays them against a fake telephone line with a clock of its own. A
 * body goes through Script, which writes it to a file under a fixed header, and then through
 * Compile, Configure or Run. The fixture is itself the user who answers the questions and the
 * listener who gathers what is shown. The line, the clock, the questions and the answers live as
 * long as the test, so a second run goes on where the first one ended unless the test resets them.
 */
#include <random>

#include "duvariv/dial/connections/testing/fake_dialler.h"
#include "duvariv/script/script_changes.h"
#include "duvariv/script/strings.h"
#include "duvariv/shell/settings/mail_settings.h"
#include "duvariv/shell/settings/testing/configuration_fixture.h"
#include "duvariv/shell/text/log.h"
#include "platform/base/socket.h"

namespace duvariv {
namespace {

using testing::HasSubstr;
using testing::Not;

constexpr char kHeader[] = ";==stamp\r\nIDENT\tTest provider\r\nTAG \"TEST\"\r\n";
// Has a quote, a backslash, a semicolon and a variable's name between percent signs. Each means
// something in a script, so the password comes through whole only if an inserted value isn't read
// as source again.
constexpr char kOddPassword[] = "a\"b\\;c%TAG%";

class ScriptTest : public ConfigurationFixture, protected ScriptUser, protected ScriptListener {
 protected:
  void SetUp() override {
    ConfigurationFixture::SetUp();
    // The section ACCESS TEST belongs to the TAG in kHeader; LOGIN and PASSWORD get their values
    // from it.
    ASSERT_TRUE(configuration.site.Change([](ProfileStore& site) {
      site.SetString("ACCESS", "TEST", "Login", "ann");
      site.SetString("ACCESS", "TEST", "Password", kOddPassword);
    }));
  }

  // Overwrites the same file each time and forgets earlier errors, but keeps the questions already
  // asked.
  ScriptFile Script(const std::string& body) {
    folder.Write("TEST.ACC", kHeader + body);
    errors.clear();
    return {configuration, "TEST.ACC", *this};
  }

  // What happens when the user answers its questions and saves the connection.
  bool Configure(const ScriptFile& file) {
    // Without a compiled script, as after a question without an answer, nothing gets as far as
    // being stored.
    const std::optional<CompiledScript> script = file.RunConfiguration();
    return script && StoreConfiguration(configuration, *script);
  }

  // Returns whether the script ended well. A tick takes a tenth of a second.
  bool Run(const std::string& body, const ScriptFile::Call& call = {}) {
    // The clock isn't set back here, and the limit of 3,600,000 ms is a point in time, not a
    // duration. Several runs in one test share that hour unless the test sets now to 0. As
    // deadlines are reckoned from now too, a WAIT of 60 seconds costs 600 passes of the loop and
    // no real time.
    std::optional<CompiledScript> script = Script(body).Compile(RunMode::kDial, call);
    EXPECT_TRUE(script) << errors;
    if (!script) return false;
    FakeController controller(line);
    ScriptRuntime runtime(std::move(script->statements), script->variables.secrets(),
                          {controller, *this, configuration.tcp_ip, [this] { return now; }});
    shown.clear();
    for (runtime.StartScript(traces); runtime.IsRunning() && now < 3'600'000; now += 100) {
      runtime.ReadLine();
      if (runtime.Step()) runtime.NextStatement(text::kUnknownCommand);
    }
    // The loop also ends when the hour is over; this tells such a script from one that came to its
    // end.
    EXPECT_FALSE(runtime.IsRunning());
    return !runtime.flags.failed;
  }

  void ReportError(const std::string& error) override { errors += error; }
  // The count of all questions so far picks the answer: the third question of a test gets
  // answers[2], even in a second Configure. When the answers run out, the user counts as having
  // cancelled.
  std::optional<std::string> Ask(const ScriptQuestion& question) override {
    questions.push_back(question);
    return questions.size() <= answers.size() ? std::optional(answers[questions.size() - 1]) : std::nullopt;
  }
  // Keeps the listener's rule that a line begins anew, even when the echo before it stopped in
  // mid-line.
  void ShowLine(std::string_view text) override {
    if (!shown.empty() && !shown.ends_with('\n')) shown += '\n';
    shown += text;
  }
  void ShowEcho(std::string_view text) override { shown += text; }
  void OnNoCharge() override {}
  void OnNewAttempt() override {}
  void OnTooManyRetries() override {}

  FakeLine line;
  DWORD now = 0;
  bool traces = false;
  std::string errors, shown;
  std::vector<ScriptQuestion> questions;
  std::vector<std::string> answers;
};

TEST_F(ScriptTest, ReportsErrorsWithFileAndLine) {
  EXPECT_FALSE(Script("DIAL\nSNED \"x\"\nALSO WRONG").Compile(RunMode::kDial));
  EXPECT_EQ(errors, "Error in file: TEST.ACC\n  Command not recognised\n  at line  5: 'SNED \"x\"'\n");

  for (const auto& [body, error] : std::initializer_list<std::pair<const char*, const char*>>{
           {"WAIT 10000", "Number too big"},
           {"WAIT", "Number missing"},
           {"WAIT 5 \"a\" b", "FAIL expected and not found"},
           {"SEND", "String missing"},
           {"SEND \"\\q\"", "Bad escape character"},
           {"SEND \"a\" \"b\"", "Unexpected characters found"},
           {"SEND \"%NOBODY%\"", "Parameter NOBODY used but not set"},
           {"SHOW PERHAPS", "Boolean (YES/NO) expected"},
           {"SET = 1", "Bad SET parameter"},
           {"GOTO END\nDIAL", "Failed to find label END"},
           {"SELECT 5 \"late\"\nDIAL\nENDSELECT", "CASE expected after a SELECT"},
           {"SELECT 5 \"late\"\nCASE \"a\"", "Failed to find ENDSELECT"},
           {"CASE \"a\"", "CASE must occur within"},
           {"ENDSELECT", "ENDSELECT must occur after"},
           {"FETCH 5 MASK", "Unknown IP address"},
           {"PROTOCOL UUCP", "Unknown protocol"},
           {"PROTOCOL PPP PFC YES", "Equals sign expected"},
           {"PROTOCOL PPP\nSEND \"a\"", "cannot follow PROTOCOL"},
           {"DIAL\nABANDON", "must have a PROTOCOL"},
           {"PROTOCOL SLIP\nABANDON\nABANDON", "Duplicate ABANDON section"},
           {"TONE", "Unknown command"},
       }) {
    EXPECT_FALSE(Script(body).Compile(RunMode::kDial)) << body;
    EXPECT_THAT(errors, HasSubstr(error)) << body;
  }
}

// LATER is never set, yet SEND accepts it in this mode, while kDial reports such a variable as an
// error. The sections behind CONFIGURE are read as well, but nobody is asked anything, as the last
// check shows.
TEST_F(ScriptTest, CheckingReadsEverySectionAndKnowsNoValues) {
  EXPECT_TRUE(
      Script("SET N = 5\nWAIT %N%\nSEND %LATER%\nCONFIGURE x\nASK A\n\"?\"\nFETCH TEXT").Compile(RunMode::kCheck));
  for (const auto& [body, error] : std::initializer_list<std::pair<const char*, const char*>>{
           {"CONFIGURE", "has no title string"},
           {"CONFIGURE x\nASK A\n\"?\"", "FETCH expected after prompt"},
           {"CONFIGURE x\nASK A\nFETCH COLOUR", "Unknown FETCH type 'COLOUR'"},
           {"CONFIGURE x\nINI MAIL", "'[' expected"},
           {"CONFIGURE x\nINI [MAIL 1 2]", "']' expected"},
           {"CONFIGURE x\nINI [MAIL] Gateway", "missing INI file entry name"},
       }) {
    EXPECT_FALSE(Script(body).Compile(RunMode::kCheck)) << body;
    EXPECT_THAT(errors, HasSubstr(error)) << body;
  }
  EXPECT_TRUE(questions.empty());
}

// Each case gives the script behind DIAL, what the line says first, all that must have been sent,
// and the outcome. What was sent is compared after a failure too, so a SEND behind a failed WAIT
// would be noticed.
TEST_F(ScriptTest, RunsItsStatementsAgainstTheLine) {
  struct Case {
    const char *body, *greeting, *sent;
    bool succeeds;
  };
  // Both "a" and "ab" begin at the same place in "..ab". The first must win, so "1" is sent, and
  // then the "!" behind ENDSELECT. With "...." no CASE matches, the time runs out and nothing is
  // sent.
  const std::string select =
      "SELECT 5 \"late\"\nCASE \"a\"\nSEND \"1\"\nCASE \"ab\"\nSEND \"2\"\nCASE \"c\"\nSEND \"3\"\nENDSELECT\nSEND "
      "\"!\"";
  // In "lologin:" the search has to start again after a false beginning. A "\r" that is waited for
  // is met by "\n", but capitals count: "LOGIN:" isn't "login:". In "no ok" the FAIL text comes
  // first and decides. JUMP B passes over ENDJUMP A, and YES and NO are compared without regard to
  // capitals.
  for (const Case& test : {
           Case{"WAIT 5 \"login:\"\nSEND \"%LOGIN%\\r\\x41\\%\"", "welcome\nlologin:", "ann\rA%", true},
           Case{"WAIT 5 \"ok\\r\"", "ok\n", "", true},
           Case{"WAIT 5 \"login:\"\nSEND \"x\"", "LOGIN:", "", false},
           Case{"WAIT 5 \"yes\" * \"ok\" FAIL \"no\"\nSEND \"x\"", "no ok", "", false},
           Case{"WAIT 5 \"\"\nSEND \"x\"", "at 1.2 or 10.0.0.7", "x", true},
           Case{select.c_str(), "..ab", "1!", true},
           Case{select.c_str(), "..c", "3!", true},
           Case{select.c_str(), "....", "", false},
           Case{"JUMP B\nSEND \"1\"\nENDJUMP A\nSEND \"2\"\nENDJUMP B\nSEND \"3\"", "", "3", true},
           Case{"IF %ISDN% = YES SEND \"1\"\nIF %ISDN% = no GOTO X\nSEND \"2\"\nLABEL X\nSEND \"3\" ; done", "", "3",
                true},
           Case{"SENDECHO \"go\\r\" 5 \"deaf\"\nSENDECHO \"never\" 5 \"deaf\"", "", "go\r", true},
           Case{"SENDECHO \"lost\\r\" 5 \"deaf\"", "", "lost\r", false},
       }) {
    // A new FakeLine for each case, so that sent begins empty. It echoes "go\r" alone; "lost\r"
    // gets no reply, and its SENDECHO fails after sending.
    line = {.greetings = {test.greeting}, .replies = {{"go\r", "go\r"}}};
    EXPECT_EQ(Run(std::string("DIAL\n") + test.body), test.succeeds) << test.body;
    EXPECT_EQ(line.sent, test.sent) << test.body;
  }
}

TEST_F(ScriptTest, RepeatsAsOftenAsItSays) {
  EXPECT_FALSE(Run("REPEAT 3\nDIAL\nFAIL"));
  EXPECT_EQ(line.calls, 3);
  EXPECT_THAT(shown, HasSubstr("** Too many retries"));

  // REPEAT 0 has no end of its own: six calls find BUSY and fail when their second is over, and
  // the seventh gets the greeting it waits for.
  line = {.greetings = {"BUSY", "BUSY", "BUSY", "BUSY", "BUSY", "BUSY", "hello"}};
  EXPECT_TRUE(Run("REPEAT 0\nDIAL\nWAIT 1 \"hello\""));
  EXPECT_EQ(line.calls, 7);
}

TEST_F(ScriptTest, ARefusedLoginIsNotDialledAgain) {
  const std::string script =
      "REPEAT 0\nDIAL\nWAIT 5 \"ogin:\" FAIL \"all lines\"\nSEND \"%PASSWORD%\\r\"\nWAIT 5 \"PPP\" FAIL \"ncorrect\"";
  // The first call times out at BUSY and the second meets a FAIL text, both before the password
  // was sent, so REPEAT 0 dials again. The third sends the password and is answered with
  // "ncorrect", which is fatal. The fourth greeting is there to show that it isn't used.
  line = {.greetings = {"BUSY", "all lines are in use", "login:", "login:"},
          .replies = {{kOddPassword + std::string("\r"), "Login incorrect"}}};
  EXPECT_FALSE(Run(script));
  EXPECT_EQ(line.calls, 3);
  EXPECT_THAT(shown, HasSubstr("refused the login"));
}

TEST_F(ScriptTest, FetchesWholeAddressesThoughTheyArriveInPieces) {
  line.greetings = {"You are 192.168.1.123, via 192.168.1.1"};
  EXPECT_TRUE(Run("DIAL\nFETCH 5 IP\nFETCH 5 GATEWAY"));
  EXPECT_EQ(configuration.tcp_ip.address, ParseDotted("192.168.1.123"));
  EXPECT_EQ(configuration.tcp_ip.gateway, ParseDotted("192.168.1.1"));
}

TEST_F(ScriptTest, LeavesTheLoginToTheDiallerWhereThatDoesIt) {
  // The script then can't reach the line after DIAL. Its WAIT and FETCH would take two minutes if
  // they ran; less than 1000 ms on the clock shows that they are passed over.
  line.has_built_in_script = false;
  EXPECT_TRUE(Run("DIAL\nWAIT 60 \"login:\"\nSEND \"x\"\nFETCH 60 IP\nPROTOCOL PPP"));
  EXPECT_EQ(line.sent, "");
  EXPECT_LT(now, 1000u);
}

TEST_F(ScriptTest, TalksToTheUniversalModemBeforeItDials) {
  const ScriptFile::Call call{.is_isdn = true,
                              .modem_file =
                                  "RESET 1\nSEND \"ATI%ISDN%\"\nMODEMINIT = \"AT\"\nMODEMINIT + \"&F\"\nMODEMINIT * "
                                  "\"a=1\"\nMODEMINIT * \"A=2\""};
  // The modem's statements come before DIAL and need the port, which a plain FakeLine doesn't
  // have.
  EXPECT_FALSE(Run("DIAL", call)) << "without a port";
  line = {.has_port = true};
  EXPECT_TRUE(Run("DIAL\nSEND \"%ISDN%\"", call));
  // The port and the line write to the same record. ISDN reads as NO in the modem's file and as
  // YES in the script, though the call is the same.
  EXPECT_EQ(line.sent, "<DTR off><DTR on>ATINOYES");
  // "=" sets the init string and "+" adds to it. "*" gathers settings, where a later one replaces
  // an earlier one of the same name, whatever its capitals: "A=2" takes the place of "a=1".
  EXPECT_EQ(line.setup.init, "AT&F");
  EXPECT_THAT(line.setup.settings, testing::ElementsAre("A=2"));
}

TEST_F(ScriptTest, SendsAnyPasswordAsItIsAndShowsItNowhere) {
  const std::string sent = kOddPassword + std::string("\r");
  traces = true;
  line.replies[sent] = "you said " + sent + "\nwelcome";
  // COPY holds the password between two other signs, and the whole value counts as a secret: the
  // trace shows TEXT "*****", with no brackets around the stars. The SEND line shows that masking
  // comes before the "\r" is written out.
  EXPECT_TRUE(Run("SET COPY = <%PASSWORD%>\nDIAL\nSEND \"%PASSWORD%\\r\"\nWAIT 9 \"welcome\"\nTEXT %COPY%"));
  EXPECT_EQ(line.sent, sent);
  EXPECT_THAT(shown,
              testing::AllOf(HasSubstr("SEND \"*****\\r\""), HasSubstr("you said *****"), HasSubstr("TEXT \"*****\"")));

  EXPECT_FALSE(Script("SEND \"%PASSWORD%\" rubbish").Compile(RunMode::kDial));
  // ";c" is a piece of the password that nothing else here contains, so it finds even a part of
  // it. The error report counts too, as it quotes the faulty line.
  EXPECT_THAT(shown + errors + GetLog().GetText(), Not(HasSubstr(";c")));

  // Without quotes around it, the password must still reach the link settings as one word, blanks
  // and signs of the source notwithstanding.
  const auto script = Script("PROTOCOL PPP CHAP %LOGIN% %PASSWORD% ASYNC PFC=ON GETIP").Compile(RunMode::kDial);
  ASSERT_TRUE(script) << errors;
  EXPECT_EQ(script->link.password, kOddPassword);
  EXPECT_TRUE(script->link.gets_address);
}

TEST_F(ScriptTest, StoresTheAnswersOnlyWhenAllAreGivenAndSealsTheSecretOnes) {
  const ScriptFile file = Script(
      "DIAL\nSEND %UNSET%\nCONFIGURE \"Questions\"\n"
      "ASK HOST SAVE\n \"Which host,\"\n \"%FULLNAME%?\"\n FETCH EMPTY DOMAIN Host:\n"
      "INI [MAIL] *\nINI [MAIL] Gateway=%HOST%\nINI [ACCESS test] Item+one\nINI [ACCESS TEST] Item+ONE\n"
      "ASK PIN SAVE\n FETCH PTEXT\nSET PARAMETER1 = pin %PIN%\nINI [MAILSERVER 2] Password=%PIN%\n");
  settings().SetString("MAIL", "", "Debug", "YES");
  // From here on, IsDirty tells whether the script has changed anything.
  settings().MarkSaved();
  // One answer for two questions: the second counts as cancelled, and neither the first answer nor
  // an error may remain.
  answers = {"example.com"};
  EXPECT_FALSE(Configure(file));
  EXPECT_FALSE(settings().IsDirty());
  EXPECT_EQ(errors, "");
  EXPECT_THAT(questions.at(0).lines, testing::ElementsAre("Which host,", "Ann Example?"));

  // The two empty texts stand for the questions of the first try, which are still counted. The new
  // questions are the third and fourth and get "example.com" and "4711".
  answers = {"", "", "example.com", "4711"};
  ASSERT_TRUE(Configure(file));
  // The "*" clears only what scripts may touch, so Debug stays. Of Item+one and Item+ONE a single
  // line is left, as a value that differs in capitals alone isn't added again.
  EXPECT_THAT(settings().GetLines("MAIL", ""), testing::ElementsAre("Debug=YES", "Gateway=example.com"));
  EXPECT_EQ(settings().GetValues("ACCESS", "TEST", "Item").size(), 1u);
  EXPECT_THAT(SettingsFile(), Not(HasSubstr("4711")));
  EXPECT_EQ(configuration.site.Read().GetString("MAILSERVER", "2", "Password"), "4711");
  EXPECT_EQ(file.Compile(RunMode::kHeader)->variables.ValueOf("PARAMETER1"), "pin 4711");

  // The fifth question gets this empty answer and the sixth none, so the run is cancelled. Both
  // were offered the saved answers as their start values, the secret one included.
  answers.push_back("");
  EXPECT_FALSE(Configure(file));
  EXPECT_EQ(questions.at(4).start_value + questions.at(5).start_value, "example.com4711");
}

// A script may change the mail accounts that it has made, but send their passwords to no server of its choice.
TEST_F(ScriptTest, TellsNoOtherServerThePasswordOfAMailbox) {
  // Each pair has the script's lines and the password that must be left. The same server in other
  // capitals keeps it; another host or port drops it, also when the new server is written as an
  // addition or hidden in a name. A password given by the script itself goes with its new server.
  for (const auto& [body, password] : {
           std::pair{"INI [MAILSERVER 1] Server=pop.example.net", "secret"},
           std::pair{"INI [MAILSERVER 1] User=ann", "secret"},
           std::pair{"INI [MAILSERVER 1] Server=pop.evil.example", ""},
           std::pair{"INI [mailserver 1] server=pop.example.net:1", ""},
           std::pair{"INI [MAILSERVER 1] *\nINI [MAILSERVER 1] Server+pop.evil.example", ""},
           std::pair{"INI [MAILSERVER 1] *\nINI [MAILSERVER 1] \"Server=pop.evil.example \"=x", ""},
           std::pair{"INI [A] \"B\\n[MAILSERVER 1]\\nServer\"=pop.evil.example", "secret"},  // becomes one line
           std::pair{"INI [MAILSERVER 1] Server=pop.evil.example\nINI [MAILSERVER 1] Password=%PASSWORD%",
                     kOddPassword},
       }) {
    // Each case starts afresh. A script has to make the account first, as it may change only its
    // own; the password is then put in directly, as if the user had entered it.
    settings().Clear();
    ASSERT_TRUE(configuration.site.Change([](ProfileStore& site) { site.RemoveSection("MAILSERVER", "1"); }));
    ASSERT_TRUE(Configure(Script("DIAL\nCONFIGURE \"x\"\nINI [MAILSERVER 1] Server=POP.example.net\n"))) << errors;
    ASSERT_TRUE(
        configuration.site.Change([](ProfileStore& site) { site.SetString("MAILSERVER", "1", "Password", "secret"); }));
    ASSERT_TRUE(Configure(Script("DIAL\nCONFIGURE \"x\"\n" + std::string(body)))) << errors;
    EXPECT_EQ(configuration.site.Read().GetString("MAILSERVER", "1", "Password"), password) << body;
  }
}

TEST_F(ScriptTest, ChangesOnlyWhatItsProviderNeeds) {
  const std::string others =
      "[ACCESS HOME]\nCompleted=YES\n[MAIL]\nListenAddress=127.0.0.1\n[MAILSERVER "
      "1]\nServer=pop.example.net\nUser=ann\n"
      "[PATHS]\nMailpath1=/home/ann\n[SIGNUP]\nServer=signup.example.net\n";
  // Account 2 exists only in the site's store, not in the settings below, so a script mustn't take
  // its number as free.
  ASSERT_TRUE(configuration.site.Change([](ProfileStore& site) {
    site.SetString("MAILSERVER", "2", "Password", "another user's");
    site.SetString("INFO", "", "Organization", "Moor");
  }));
  const std::string site_before = configuration.site.Read().Format();
  // Each line must leave both stores as they were, while Configure still succeeds: what isn't
  // allowed is left out and doesn't end the script. Some entries name the same thing in another
  // spelling, such as 01 for 1, a blank at the end, or a line break within a name.
  for (const char* line : {
           "INI [PATHS] Mailpath1=/x",
           "INI [PATHS] *",
           "INI [MAIL] ListenAddress=0.0.0.0",
           "INI [MAIL] \"ListenAddress=0.0.0.0 \"+x",
           "INI [MAIL] *",
           "INI [\"MAIL]\\n[PATHS\"] Mailpath1=/x",
           "INI [ACCESS] Provider=HOME",
           "INI [ACCESS HOME] *",
           "INI [ACCESS \" \"] *",
           "INI [MAILSERVER 1] Server=pop.evil.example",
           "INI [MAILSERVER 01] Server=pop.evil.example",
           "INI [MAILSERVER 2] Server=pop.evil.example",
           "INI [MAILSERVER] *",
           "INI [PROVIDER TEST] Mailbox=1",
           "INI [SIGNUP] *",
           // A password stays out of what letters, servers and the log are told.
           "INI [ACCESS TEST] \" Domain\"=%PASSWORD%.example",
           "INI [ACCESS TEST] Login=%PASSWORD%",
           "INI [ACCESS TEST] A%PASSWORD%=x",
           "INI [MAILSERVER 7] User=%PASSWORD%",
           "INI [MAIL] Gateway=%PASSWORD%.example",
           "SET ORGANIZATION = %PASSWORD%",
           "SET LOGIN = %PASSWORD%",
       }) {
    settings().Clear();
    settings().Parse(others);
    const std::string before = settings().Format();
    ASSERT_TRUE(Configure(Script("CONFIGURE x\n" + std::string(line)))) << errors;
    EXPECT_EQ(settings().Format(), before) << line;
    EXPECT_EQ(configuration.site.Read().Format(), site_before) << line;
  }
  // The log names the entry that was left out, but not the password.
  EXPECT_THAT(GetLog().GetText(), testing::AllOf(HasSubstr("[PATHS] Mailpath1"), Not(HasSubstr(kOddPassword))));
}

// Earlier versions didn't note which accounts a script has made.
TEST_F(ScriptTest, ChangesTheAccountOfAnEarlierVersionWithItsPasswordOnly) {
  const ScriptFile file = Script(
      "CONFIGURE x\nASK PIN SAVE\n\"Mail password?\"\nFETCH PTEXT\n"
      "INI [MAILSERVER 1] *\nINI [MAILSERVER 1] Server=pop.village\nINI [MAILSERVER 1] Password=%PIN%\n");
  // Each run of this file asks once and so takes the next answer.
  answers = {"one", "two", "three"};
  const auto password = [&] { return configuration.site.Read().GetString("MAILSERVER", "1", "Password"); };
  ASSERT_TRUE(Configure(file));
  // Takes away the note of who made the account. The second run must still know it as the script's
  // own and store "two" without a prompt.
  settings().ClearSection("PROVIDER");
  ASSERT_TRUE(Configure(file));
  EXPECT_EQ(password(), "two");
  EXPECT_TRUE(prompts.shown.empty());

  // The user removes it, and makes one of his own that gets the number.
  ASSERT_TRUE(WriteMailboxAccounts(configuration, {}));
  ASSERT_TRUE(WriteMailboxAccounts(configuration, {{1, {.host = "pop.village", .user = "ben", .password = "own"}}}));
  // The number and the host are those of the script's old account, but this one is the user's, so
  // its name stays "ben".
  ASSERT_TRUE(Configure(Script("CONFIGURE x\nINI [MAILSERVER 1] User=ann\n")));
  EXPECT_EQ(ReadMailboxAccounts(configuration).at(1).user, "ben");

  settings().Clear();  // those of another user, whose own account can't have that number
  ASSERT_TRUE(Configure(file));
  EXPECT_EQ(password(), "own");
  EXPECT_EQ(prompts.shown.size(), 2u);
}

TEST_F(ScriptTest, AsksBeforeAnotherServerIsToldOfASignUp) {
  const ScriptFile file = Script("DIAL\nCONFIGURE \"x\"\nINI [SIGNUP] Server=cards.evil.example");
  settings().SetString("SIGNUP", "", "Server", "signup.example.net");
  // The first run asks and is refused, the second is allowed. A third question would find no
  // answer and make Configure fail, so the success of the third run shows that none was asked.
  answers = {"NO", "YES"};
  EXPECT_FALSE(Configure(file));
  EXPECT_THAT(questions.at(0).lines, testing::Contains("cards.evil.example"));
  EXPECT_EQ(settings().GetString("SIGNUP", "", "Server"), "signup.example.net");
  EXPECT_TRUE(Configure(file));
  EXPECT_TRUE(Configure(file)) << "it is known now";
  EXPECT_EQ(settings().GetString("SIGNUP", "", "Server"), "cards.evil.example");
}

// Scripts come from anybody: whatever stands in one, compiling and running it ends, and asks little.
TEST_F(ScriptTest, SurvivesAnyScript) {
  // The first three pieces work on A alone, and rounds with an even number use no others. The
  // first one doubles A: from 9 characters, twenty doublings would make more than nine million, so
  // some limit has to stop it.
  const std::string pieces[] = {"SET A = %A%%A%\n",
                                "SET A = \"x\\x41\\\\\"\n",
                                "IF A=%A% GOTO end\nLABEL end\n",
                                "GOTO nowhere\n",
                                "DIAL\nWAIT 60 \"login:\" * \"x\" FAIL \"BUSY\"\nSEND \"%LOGIN%\\r\"\n",
                                "SELECT 9 \"which\"\nCASE \"a\"\nJUMP b\nCASE \"c\"\nENDSELECT\nENDJUMP b\n",
                                "REPEAT 9999\nDIAL\nFAIL\n",
                                "FETCH 60 IP\nPROTOCOL PPP CHAP %LOGIN% %PASSWORD% ASYNC PFC=ON GETIP\n",
                                "SENDECHO \"%A%\\r\" 9 \"echo\"\nHANGUP\nNOTE x\nTEXT %A%\n",
                                "CONFIGURE \"x\"\nASK A SAVE\n \"%A%\"\n FETCH EMPTY TEXT \"A:\"\n",
                                "CONFIGURE \"x\"\nINI [%A%] *\nINI [A \"b\\n\"] c+%PASSWORD%\n"};
  // The seed is fixed, so that a round that fails can be repeated.
  std::mt19937 random(5);
  for (int round = 0; round < 400; ++round) {
    std::string body = "SET A = some text\n";
    for (unsigned count = random() % 40; count > 0; --count)
      body += pieces[random() % (round % 2 ? std::size(pieces) : 3)];
    // Up to three times, puts a random byte or up to nine characters from elsewhere in place of at
    // most two. The body starts with 17 characters and gets at least one back each time, so it
    // never becomes empty and the remainders below have a divisor.
    for (unsigned changes = random() % 4; changes > 0; --changes) {
      const std::size_t at = random() % body.size();
      body.replace(at, random() % 3,
                   random() % 2 ? std::string(1, char(random())) : body.substr(random() % body.size(), 9));
    }
    const ScriptFile file = Script(body);
    answers.assign(50, "YES");
    questions.clear();
    // Gives each round the full hour that Run allows.
    now = 0;
    line = {.greetings = {"login: a BUSY"}};
    for (const RunMode mode : {RunMode::kHeader, RunMode::kCheck, RunMode::kAbandon}) file.Compile(mode);
    Configure(file);
    errors.clear();
    // Run expects a script that compiles, so one that doesn't must be kept from it.
    if (file.Compile(RunMode::kDial)) Run(body);
    EXPECT_LT(errors.size(), 5'000u) << body;
    EXPECT_LT(SettingsFile().size(), 5u << 20) << body;
  }
}

// The password is "dial", a word the question also uses itself. Stars replace only what was
// inserted for the variable; masking by the value would change both places and so give the
// password away.
TEST_F(ScriptTest, AQuestionHidesAPasswordAndNotTheSameWordOfItsOwn) {
  ASSERT_TRUE(
      configuration.site.Change([](ProfileStore& site) { site.SetString("ACCESS", "TEST", "Password", "dial"); }));
  EXPECT_FALSE(Script("CONFIGURE x\nASK A\n\"Do you dial with '%PASSWORD%'?\"\nFETCH TEXT").RunConfiguration());
  EXPECT_THAT(questions.at(0).lines, testing::ElementsAre("Do you dial with '*****'?"));
}

// Check returns 0 for an answer that will do, and otherwise something else. An empty text is
// refused for kText, kLocal and kDomain, and what follows the colon of a kServer has to be a
// number.
TEST(ScriptQuestion, ChecksTheAnswerByItsType) {
  using enum ScriptQuestion::Type;
  for (const auto& [type, good, bad] :
       std::initializer_list<std::tuple<ScriptQuestion::Type, const char*, const char*>>{
           {kText, "a b", ""},
           {kLocal, "ann", "ann@x"},
           {kLocal, "a.b", ""},
           {kDomain, "example.com", "a b"},
           {kDomain, "a.b.org", ""},
           {kAddress, "10.0.0.1", "10.0.0"},
           {kServer, "a:1", "a:b"}}) {
    EXPECT_EQ(ScriptQuestion{.type = type}.Check(good), 0u) << good;
    EXPECT_NE(ScriptQuestion{.type = type}.Check(bad), 0u) << bad;
  }
}

}  // namespace
}  // namespace duvariv
