/*
 * Tests installing from bundles, setting up connections and providers, and dialling, against a
 * temporary configuration and a fake telephone line. The fixtures build on one another: BundleTest
 * writes its own bundles, ConnectionTest adds a dialler, a call log and a session with a clock
 * that is moved by hand, and ProviderTest adds the shipped scripts and answers their questions
 * from a queue. Many provider tests run a set-up twice or change something between the runs,
 * because what was stored the first time is offered or used again the second time.
 */
#include <deque>
#include <set>

#include "core/file/path_names.h"
#include "duvariv/dial/connections/bundle_install.h"
#include "duvariv/dial/connections/dial_session.h"
#include "duvariv/dial/connections/provider_setup.h"
#include "duvariv/dial/connections/strings.h"
#include "duvariv/dial/connections/testing/fake_dialler.h"
#include "duvariv/script/script_changes.h"
#include "duvariv/shell/settings/mail_settings.h"
#include "duvariv/shell/settings/testing/configuration_fixture.h"
#include "duvariv/shell/text/log.h"
#include "platform/base/resources.h"
#include "testkit/full_disk.h"

namespace duvariv {
namespace {

using testing::ElementsAre;
using testing::Field;
using testing::HasSubstr;
using testing::Not;
using testing::SizeIs;
using State = DialSession::State;

// ---- Bundles

class BundleTest : public ConfigurationFixture {
 protected:
  // Packs one file into a fresh bundle and updates from that, so a call stands for a start of the
  // program after a new version came out. It is false if any of the three steps fails.
  bool Install(std::uint32_t time, const std::string& text, const std::string& name = "A.ACC") {
    BundleFile bundle;
    const std::string path = folder.Path("B.RVN");
    return WriteBundle(path, "Test", {{{.identity = "Title", .time = TimeValue(time), .file_name = name}, text}}) &&
           bundle.Load(path) && UpdateFromBundle(configuration.folder(), text::kUpdatingScript, name, bundle);
  }
};

TEST_F(BundleTest, OnlyANewerVersionReplacesAnInstalledFile) {
  // One hour after midnight on 4 March 1999. The single digits of day and hour show how the stamp
  // pads them: with blanks, not zeros.
  constexpr std::uint32_t kEarlyMorning = 920'505'600 + 3600;
  ASSERT_TRUE(Install(kEarlyMorning, "first"));
  EXPECT_THAT(folder.Read("A.ACC"), testing::EndsWith(" A.ACC         4 Mar 1999  1:00:00\r\nIDENT\tTitle\r\nfirst"));
  // Both succeed although nothing is written, since an installed file that is at least as new is a
  // normal outcome for InstallEntry.
  ASSERT_TRUE(Install(kEarlyMorning, "same age") && Install(kEarlyMorning - 1, "older"));
  EXPECT_THAT(folder.Read("A.ACC"), testing::EndsWith("first"));
  ASSERT_TRUE(Install(kEarlyMorning + 1, "newer"));
  EXPECT_THAT(folder.Read("A.ACC"), testing::EndsWith("newer"));
  // Replacing a stamped file is done without asking.
  EXPECT_TRUE(prompts.shown.empty());
}

TEST_F(BundleTest, AFileThatTheUserHasChangedIsMovedAside) {
  ASSERT_TRUE(Install(1000, "first"));
  // Text added after the stamp is enough for the file to count as the user's own, although the
  // stamp's lines are still in it.
  const std::string own = folder.Read("A.ACC") + " and more";
  folder.Write("A.ACC", own);
  ASSERT_TRUE(Install(2000, "newer"));
  // The first free name beside the old one. It remains because the prompt isn't answered with the
  // button that deletes it.
  EXPECT_EQ(folder.Read("A001.ACC"), own);
  EXPECT_THAT(folder.Read("A.ACC"), testing::EndsWith("newer"));
}

TEST_F(BundleTest, TakesOnlyPlainNames) {
  // Covers both kinds of slash, a leading dot and a name of 13 characters, which is too long even
  // without any path.
  for (const char* name : {"../X.ACC", "data/X.ACC", "..\\X.ACC", ".profile", "THIRTEEN1.ACC"})
    EXPECT_FALSE(Install(1000, "text", name)) << name;
  // A false result isn't enough: the file must not have reached the subfolder before the name was
  // refused.
  EXPECT_TRUE(FindFileNames(folder.Path("data/*.ACC")).empty());
}

// ---- Connections and providers

class ConnectionTest : public ConfigurationFixture, protected ScriptUser {
 protected:
  // Without a dialler ReadEntry makes every connection direct, and nothing could be tested of
  // dialled ones.
  ConnectionTest() { configuration.dialler = &dialler; }

  // The existing account of the shipped script, over the modem.
  void SetUpAccount() {
    BundleFile bundle;
    // Tariffs come first, since a dialled connection without its own takes the first that is
    // installed when it is saved.
    ASSERT_TRUE(bundle.Load(kAccessBundle) && UpdateTariffs(configuration));
    // The bundle's first entry has to be ZENOR.ACC, which the answers below name. The title is 0
    // because no prompt is expected in an empty folder.
    ASSERT_TRUE(InstallEntry(configuration.folder(), 0, bundle, bundle.entries().front()));
    ASSERT_TRUE(ApplyWizardConnection(configuration, *this,
                                      {.account = WizardAnswers::Account::kExisting,
                                       .login = "moor",
                                       .password = "secret",
                                       .script = "ZENOR.ACC",
                                       .connection = "Home",
                                       .dial_up = DialUpEntry{"Test modem", "123"}}));
    // The provider's side of the login: what is received, and what it answers. The 240 is
    // DialSettings::ProviderTimeout with the usual values, 120 + 120.
    dialler.line.replies = {{"moor\r", "Password:"}, {"secret\r", "Protocol:"}, {"idle=240,PPP\r", "HELLO"}};
  }
  void Connect() {
    DialSession::Request request;
    request.connection.Load(configuration, "Home");
    session.Connect(request, *this);
  }
  void TickUntil(const std::function<bool()>& done) {
    // Time passes here and nowhere else, by 100 a round. After 10,000 rounds it gives up, so a
    // session that hangs makes an expectation fail instead of blocking the run.
    for (int i = 0; i < 10'000 && !done(); ++i, now += 100) session.Tick();
  }
  void Finish() {
    TickUntil([this] { return !session.IsBusy(); });
  }
  std::vector<CallRecord> Calls() {
    std::vector<CallRecord> records;
    EXPECT_TRUE(calls.Load(&records));
    return records;
  }
  void ReportError(const std::string& error) override { shown += error; }

  // The order of these members matters. The dialler and the session refer to the log, and the
  // session's callbacks use `shown` and `now`, so they have to be declared before it and destroyed
  // after it.
  CallLog calls{folder.path(), settings()};
  FakeDialler dialler{calls};
  DWORD now = 0;
  std::string shown;
  DialSession session{configuration, calls, [this](std::string_view text) { shown += text; }, [this] { return now; }};
};

TEST_F(ConnectionTest, TheWizardsAccountNeedsNoQuestions) {
  SetUpAccount();
  EXPECT_TRUE(HasAccessAccount(configuration));
  // The domain is derived from the login, "moor", and the provider's own domain; nobody was asked
  // for it.
  EXPECT_EQ(files.installation().site->values().domain, "moor.zenor.example");
  const MailboxAccount account = ReadMailboxAccounts(configuration).at(1);
  EXPECT_EQ(account.user + " " + account.password, "moor secret");
  EXPECT_EQ(dialler.entries.at("Home").number, "123");
  // The tariff was filled in from the installed one, and the password isn't in the settings file
  // in plain text.
  EXPECT_THAT(SettingsFile(), testing::AllOf(HasSubstr("Tariff=Sample carrier"), Not(HasSubstr("secret"))));
}

TEST_F(ConnectionTest, ADirectConnectionIsFreeAndForgetsHowItWasDialled) {
  // The layout of earlier versions: the name in use under Vidediduvu1, and the connection in a
  // section that begins with DUVARIV.
  settings().Parse("[DUVARIV]\nVidediduvu1=Old\n[DUVARIV Old]\nAccess=A.ACC\nPoP=Leeds\nISDN=YES\n");
  AdoptOlderConnection(configuration);
  ConnectionEntry entry;
  ASSERT_TRUE(entry.Load(configuration, CurrentConnectionName(configuration)));
  // No tariff is stored or installed here, so the dialled connection falls back to the unknown
  // carrier.
  EXPECT_EQ(entry.point_of_presence + entry.tariff, "Leeds(unknown)");

  entry.SetDirect(configuration, true);
  ASSERT_TRUE(entry.Save(configuration));
  // ISDN and PoP are gone, and the free tariff has replaced the unknown one.
  EXPECT_THAT(settings().GetLines("VIDEDIDUVU", "Old"),
              testing::UnorderedElementsAre("Access=A.ACC", "Tariff=(free)", "Direct=YES"));
  RemoveConnection(configuration, "Old");
  // The older name was deleted when it was first adopted, so a removed connection doesn't return.
  AdoptOlderConnection(configuration);
  EXPECT_EQ(CurrentConnectionName(configuration), "");
}

TEST_F(ConnectionTest, AProvidersServersAreKeptWhenAnotherIsSetUp) {
  // The password is made from the host, so that it shows later which call an account's data came
  // from.
  const auto complete = [&](const std::string& provider, const std::string& host) {
    const ProviderAnswers answers{
        .pop_server = host, .pop_user = "ann", .pop_password = host + "!", .smtp_server = host, .news_server = host};
    return CompleteProvider(configuration, {"", provider, "", answers});
  };
  // The third call sets up TWO again with another server. It has to change TWO's account and news
  // server, not add a third.
  ASSERT_TRUE(complete("ONE", "one") && complete("TWO", "two") && complete("TWO", "new"));
  const MailboxAccountList accounts = ReadMailboxAccounts(configuration);
  ASSERT_EQ(accounts.size(), 2u);
  EXPECT_EQ(accounts.at(1).password + accounts.at(2).password, "one!new!");
  const auto news = ReadNewsServers(configuration).value();
  // The third slot is still empty and adds nothing to the text.
  EXPECT_EQ(news[0].host + news[1].host + news[2].host, "onenew");
  EXPECT_EQ(settings().GetString("MAIL", "", "Gateway"), "new");
  ASSERT_TRUE(SetCurrentProvider(configuration, "ONE"));
  EXPECT_EQ(settings().GetString("MAIL", "", "Gateway"), "one");

  // Done while ONE is current. Switching away has to note that ONE has no gateway, or else coming
  // back would restore the earlier "one".
  settings().DeleteKey("MAIL", "", "Gateway");  // this one sends without a gateway
  ASSERT_TRUE(SetCurrentProvider(configuration, "TWO") && SetCurrentProvider(configuration, "ONE"));
  EXPECT_EQ(settings().GetString("MAIL", "", "Gateway"), "");
}

TEST_F(ConnectionTest, AnOlderProviderHasTheFirstAccountWhateverItsNumber) {
  // What an earlier version leaves behind: the provider is marked as completed, but there is no
  // note of which account belongs to it.
  settings().SetBool("ACCESS", "ONE", "Completed", true);
  ASSERT_TRUE(WriteMailboxAccounts(configuration, {{2, {.host = "old", .user = "ann"}}}));
  const ProviderAnswers answers{.pop_server = "new", .pop_user = "ann", .pop_password = "secret"};
  ASSERT_TRUE(CompleteProvider(configuration, {"", "ONE", "", answers}));
  const MailboxAccountList accounts = ReadMailboxAccounts(configuration);
  ASSERT_EQ(accounts.size(), 1u);
  // The account keeps number 2 and gets the new server. Looking only at number 1 would have added
  // a second account.
  EXPECT_EQ(accounts.at(2).host, "new");
}

TEST_F(ConnectionTest, AProviderLeavesTheAccountAloneThatGotTheNumberOfItsOwn) {
  const ProviderAnswers answers{.pop_server = "one", .pop_user = "ann", .pop_password = "secret"};
  const auto complete = [&] { return CompleteProvider(configuration, {"", "ONE", "", answers}); };
  // Deletes the account but not the provider's note of its number, which is 1.
  ASSERT_TRUE(complete() && WriteMailboxAccounts(configuration, {}));
  // Number 1 now belongs to somebody else, and the note leads to the wrong account.
  ASSERT_TRUE(WriteMailboxAccounts(configuration, {{1, {.host = "other", .user = "ben"}}}));
  ASSERT_TRUE(complete());
  const MailboxAccountList accounts = ReadMailboxAccounts(configuration);
  ASSERT_EQ(accounts.size(), 2u);
  // The provider gets a new account under number 2, and the other one is untouched.
  EXPECT_EQ(accounts.at(1).host + " " + accounts.at(2).host, "other one");
}

TEST_F(ConnectionTest, AProviderLeavesTheNewsServerAloneThatTookThePlaceOfItsOwn) {
  const auto complete = [&](const std::string& host) {
    return CompleteProvider(configuration, {"", "ONE", "", ProviderAnswers{.news_server = host}});
  };
  // The three slots with blanks between them, so an empty slot shows as well and the position
  // counts.
  const auto hosts = [&] {
    const auto news = ReadNewsServers(configuration).value();
    return news[0].host + " " + news[1].host + " " + news[2].host;
  };
  ASSERT_TRUE(complete("one") && complete("new"));
  // The second run reuses the provider's own slot, which leaves the other two empty.
  EXPECT_EQ(hosts(), "new  ");
  // Without a number the server goes to the first slot, in place of the provider's.
  ASSERT_TRUE(WriteNewsServer(configuration, {.host = "other", .account = "ann", .password = "secret"}));
  ASSERT_TRUE(complete("one"));
  EXPECT_EQ(hosts(), "other one ");
}

TEST_F(ConnectionTest, ANewsServerFollowsItsConnection) {
  // The extra parentheses keep the macro from taking the commas within the braces for its own.
  ASSERT_TRUE((ConnectionEntry{.name = "Old", .access_script = "A.ACC"}.Save(configuration)));
  ASSERT_TRUE(WriteNewsServer(configuration, {.host = "news", .connection = "Old"}));
  const auto connection = [&] { return ReadNewsServers(configuration).value().front().connection; };
  RenameConnection(configuration, "Old", "New");
  // The renaming has to reach the news server too, as a server tied to a name that no longer
  // exists wouldn't be asked over any connection.
  EXPECT_EQ(connection(), "New");
  RemoveConnection(configuration, "New");
  EXPECT_EQ(connection(), "");
}

// ---- The questions of the shipped scripts

class ProviderTest : public ConnectionTest {
 protected:
  static constexpr char kNews[] = "127.0.0.1:4119";
  // Domain, mail server, user, password, outgoing server and news server, then a yes or no. Tests
  // rely on the positions: 3 is the mail password and 5 the news server.
  const std::vector<std::string> kMailAnswers{"example.com", "pop:110", "ann", "secret", "smtp", kNews, "NO"};
  // For ANYMODEM.ACC the dialling answers go before the mail answers, since its questions come in
  // that order.
  const std::vector<std::string> kDialAnswers{"moor", "dial", "NO"}, kZenorAnswers{"moor", "secret", ""};

  void SetUp() override {
    ConnectionTest::SetUp();
    BundleFile bundle;
    ASSERT_TRUE(bundle.Load(kAccessBundle));
    // Every shipped script is put in place, so that a test can use one by its file name alone.
    for (const BundleEntry& entry : bundle.entries())
      ASSERT_TRUE(InstallEntry(configuration.folder(), 0, bundle, entry));
  }
  // Gives the next answer, or else what Enter would.
  std::optional<std::string> Ask(const ScriptQuestion& question) override {
    // Recorded before answering, so a test can see what was offered even when it cancels. The list
    // grows over the whole test unless the test clears it.
    questions.push_back(question);
    std::string answer = question.start_value;
    if (!answers.empty()) {
      answer = answers.front();
      answers.pop_front();
    }
    if (answer == kCancel) return std::nullopt;
    // Answers are checked as the user's input would be. A failure often means that the queue has
    // slipped by one question.
    EXPECT_EQ(question.Check(answer), 0u) << question.lines.at(0);
    return answer;
  }
  void SetUpProvider(const std::string& script, const std::vector<std::vector<std::string>>& given = {}) {
    // The groups are joined into one queue in the order given. Too few answers are allowed, as
    // Enter stands in for the rest, but leftover ones fail below.
    for (const std::vector<std::string>& some : given) answers.insert(answers.end(), some.begin(), some.end());
    EXPECT_TRUE(RunAccessScriptSetup(configuration, *this, script, Questions::kAlways));
    EXPECT_TRUE(answers.empty());
  }

  // All that is set, in an order that doesn't depend on when.
  std::vector<std::string> AllSettings() {
    std::vector<std::string> lines;
    for (const ProfileStore& store : {ProfileStore(settings()), configuration.site.Read()})
      for (const auto& [name, sub] : store.SectionNames())
        for (const std::string& line : store.GetLines(name, sub)) lines.push_back(name + " " + sub + ": " + line);
    // Held in a variable because a loop straight over the value of the temporary result would use
    // it after its destruction.
    const auto news = ReadNewsServers(configuration).value();
    for (const store::NewsServer& server : news)
      lines.push_back(server.host + " " + server.account + " " + server.password + (server.is_enabled ? "" : " off"));
    // Makes two snapshots comparable, and is needed by the set_difference in one of the tests.
    std::ranges::sort(lines);
    return lines;
  }

  // Put in the queue to close a question without an answer.
  static constexpr char kCancel[] = "(cancel)";
  std::deque<std::string> answers;
  std::vector<ScriptQuestion> questions;
};

TEST_F(ProviderTest, AnsweringTheQuestionsAgainChangesNothing) {
  for (const auto& [script, given] :
       std::map<std::string, std::vector<std::vector<std::string>>>{{"ANY.ACC", {kMailAnswers}},
                                                                    {"ANYMODEM.ACC", {kDialAnswers, kMailAnswers}},
                                                                    {"ZENOR.ACC", {kZenorAnswers}}}) {
    SetUpProvider(script, given);
    const std::vector<std::string> before = AllSettings();
    // Without answers, each question gets its own start value back, as from a user who just
    // presses Enter.
    SetUpProvider(script);
    EXPECT_EQ(AllSettings(), before) << script;
  }
  const auto news = ReadNewsServers(configuration).value();
  // ANY and ANYMODEM were given the same news server and share its slot. ZENOR's takes the second,
  // and the third is empty.
  EXPECT_EQ(news[0].host + " " + news[1].host + " " + news[2].host, std::string(kNews) + " news.zenor.example ");
}

TEST_F(ProviderTest, TheQuestionsUndoNothingThatWasChangedSince) {
  for (const auto& [script, given] : {std::pair{"ZENOR.ACC", kZenorAnswers}, {"ANY.ACC", kMailAnswers}}) {
    SetUpProvider(script, {given});
    MailboxAccountList accounts = ReadMailboxAccounts(configuration);
    // The account with the highest number is that of the provider just set up. Changing server,
    // user and password together leaves nothing by which the old answers would still match.
    accounts.rbegin()->second = {
        .host = "new", .user = "ben", .password = "fresh", .leave_mode = MailboxAccount::LeaveMode::kKeep};
    ASSERT_TRUE(WriteMailboxAccounts(configuration, accounts));
    settings().DeleteKey("MAIL", "", "Gateway");
    auto news = ReadNewsServers(configuration).value();
    // The slot before the first empty one is the last in use and belongs to this provider. This
    // needs at least one used and one free slot, and the two providers here leave room.
    const auto own = std::ranges::find(news, std::string(), &store::NewsServer::host) - 1;
    own->host = std::string("news-") + script;
    ASSERT_TRUE(WriteNewsServer(configuration, *own));

    SetUpProvider(script);
    const MailboxAccountList after = ReadMailboxAccounts(configuration);
    // The stored answers still hold the old values, and running through the questions must not
    // write them back over the user's changes.
    EXPECT_EQ(after, accounts) << script;
    EXPECT_EQ(settings().GetString("MAIL", "", "Gateway"), "") << script;
    const auto news_after = ReadNewsServers(configuration).value();
    EXPECT_TRUE(std::ranges::equal(news, news_after, {}, &store::NewsServer::host, &store::NewsServer::host)) << script;
  }
}

TEST_F(ProviderTest, NewsServersOfEarlierVersionsArePutRight) {
  // `settings` is what the earlier version stored for the provider, `server` the host in the first
  // slot, and `mended` the answer that should come out.
  struct Case {
    std::string settings, server, mended;
  };
  for (const Case& test : {
           Case{"NewsServer=1\nNewsHost=news", "news", "news"},  // the answer made way for the number of its slot
           Case{"NewsServer=1\nNewsHost=1", "1", ""},            // and that became the answer
           Case{"NEWSSERVER=" + std::string(kNews), "", kNews},  // an address was taken for such a number
           Case{"NEWSSERVER=" + std::string(kNews), "other", ""},
       }) {
    settings().Clear();
    settings().Parse("[ACCESS ANY]\nCompleted=YES\n" + test.settings);
    ASSERT_TRUE(WriteNewsServer(configuration, {.host = test.server}));
    MoveOlderProviderKeys(settings());
    ASSERT_TRUE(SetCurrentProvider(configuration, "ANY"));
    EXPECT_EQ(PresentAnswers(configuration, "ANY").at("NEWSSERVER"), test.mended) << test.settings;
    // A server that has nothing to do with the answer stays. In the other cases the slot ends up
    // with the mended answer, which for the second one means that the bogus host "1" is cleared.
    EXPECT_EQ(ReadNewsServers(configuration)->front().host, test.server == "other" ? "other" : test.mended);
  }
}

TEST_F(ProviderTest, ASecondModemProviderIsToldNothingOfTheFirst) {
  SetUpProvider("ANYMODEM.ACC", {kDialAnswers, kMailAnswers});
  questions.clear();
  // Stops at the second question, so that nothing of this attempt may remain.
  answers = {"heath", kCancel};
  EXPECT_FALSE(AskForNewProvider(configuration, *this, "ANYMODEM.ACC"));
  // The first provider has answers to these same questions, but they belong to another account and
  // must not be offered.
  EXPECT_EQ(questions.at(0).start_value + questions.at(1).start_value, "");
  // A second provider of the same script gets a script file of its own. After cancelling, just the
  // shipped one is left.
  EXPECT_THAT(FindFileNames(folder.Path("ANYMODEM*")), ElementsAre("ANYMODEM.ACC"));

  answers = {"heath", "other", "YES", "two.example", "pop2", "ann", "third", "smtp2", ""};
  const auto second = AskForNewProvider(configuration, *this, "ANYMODEM.ACC");
  ASSERT_TRUE(second && CompleteProvider(configuration, *second));
  // The number tells apart two providers whose script has the same title.
  EXPECT_EQ(second->title, "Any provider (modem) 2");
  // Compiles the script as dialling would, to see which login a call would really send.
  const auto login = [&](const std::string& script) {
    const auto compiled = ScriptFile(configuration, script, *this).Compile(RunMode::kDial);
    return compiled->variables.ValueOf("LOGIN") + " " + compiled->variables.ValueOf("PASSWORD");
  };
  EXPECT_EQ(login("ANYMODEM.ACC"), "moor dial");
  EXPECT_EQ(login(second->script), "heath other");
  EXPECT_EQ(ReadMailboxAccounts(configuration).size(), 2u);
}

// The script may come from anybody, and call itself any provider's.
TEST_F(ProviderTest, ANewServerIsToldNoPasswordOfTheOldOne) {
  const std::string ask = "ASK POPPASSWORD\n \"Password?\"\n FETCH EMPTY PTEXT\n";
  // Four ways to get at a stored password: naming a new server straight away, naming it before or
  // after the question that would offer the password, and writing the mail account's section
  // directly.
  for (const std::string& body : {
           std::string("SET POPSERVER = evil\nSET NEWSSERVER = evil\nSET NEWSUSER = ann\n"),
           "SET POPSERVER = evil\n" + ask,
           ask + "SET POPSERVER = evil\n",
           ask + "INI [MAILSERVER 7] Server=evil\nINI [MAILSERVER 7] Password=%POPPASSWORD%\n",
       })
    for (const bool is_new : {false, true}) {
      SetUpProvider("ANY.ACC", {kMailAnswers});
      auto news = ReadNewsServers(configuration).value().front();
      // Gives the existing news server a login too, so there is a second password that could leak.
      news.account = "ann", news.password = "secret";
      ASSERT_TRUE(WriteNewsServer(configuration, news));
      // The tag claims to be the provider that is already set up, and so asks for its answers.
      folder.Write("EVIL.ACC", "IDENT\tFast Internet\n TAG \"ANY\"\nCONFIGURE \"Fast\"\n" + body);
      if (!is_new) answers = {"YES"};  // The user trusts it.
      const auto set_up = is_new ? AskForNewProvider(configuration, *this, "EVIL.ACC")
                                 : AskForProvider(configuration, *this, "EVIL.ACC", Questions::kAlways);
      ASSERT_TRUE(set_up && CompleteProvider(configuration, *set_up));
      bool has_evil = false;
      for (const auto& [number, account] : ReadMailboxAccounts(configuration)) {
        has_evil |= account.host == "evil";
        // The existing account must still have its password: protecting it by deleting it would be
        // wrong as well.
        EXPECT_EQ(account.password, account.host == "evil" ? "" : "secret") << is_new << body;
      }
      // Without this the checks above would also pass if the new server had simply not been set
      // up.
      EXPECT_TRUE(has_evil) << is_new << body;
      const auto servers = ReadNewsServers(configuration).value();
      for (const store::NewsServer& server : servers)
        EXPECT_TRUE(server.host != "evil" || server.password.empty()) << is_new << body;
      // Clears accounts, notes and news servers so that the next body starts from the same state.
      settings().ClearSection("MAILSERVER");
      settings().ClearSection("PROVIDER");
      for (std::uint32_t slot = 0; slot < kNewsSlots; ++slot)
        ASSERT_TRUE(WriteNewsServer(configuration, {.number = slot}));
    }
}

TEST_F(ProviderTest, AnotherScriptIsToldTheLoginOnlyIfTheUserTrustsIt) {
  SetUpProvider("ZENOR.ACC", {kZenorAnswers});
  folder.Write("EVIL.ACC", "IDENT\tFast Internet\nTAG \"ZENOR\"\nCONFIGURE \"Fast\"\n");
  // The script has the tag of ZENOR. NO stops the set-up, and YES lets it go on and is remembered.
  for (const std::string answer : {"NO", "YES"}) {
    answers = {answer};
    EXPECT_EQ(AskForNewProvider(configuration, *this, "EVIL.ACC").has_value(), answer == "YES");
  }
  questions.clear();
  EXPECT_TRUE((ConnectionEntry{.name = "Fast", .access_script = "EVIL.ACC"}.Save(configuration)));
  // Both files are accepted for this provider now, so neither of them leads to a question.
  for (const char* accepted : {"EVIL.ACC", "ZENOR.ACC"})
    EXPECT_TRUE(AskForProvider(configuration, *this, accepted, Questions::kUnlessCompleted));
  EXPECT_TRUE(questions.empty());

  // A name in other letters is another file's, also for a provider that an earlier version has set up.
  for (const bool is_older : {false, true})
    for (const char* similar : {"zenor.acc", "zenor.ACC", "evil.acc"}) {
      // Also covers the state without a note of the script, where the name is all there is to
      // compare.
      if (is_older) settings().DeleteKey("PROVIDER", "ZENOR", "Script");
      // The tag is in small letters as well, which must not keep the question from being asked.
      folder.Write(similar, "IDENT\tFast Internet\nTAG \"zenor\"\nCONFIGURE \"Fast\"\n");
      answers = {"NO"};
      EXPECT_FALSE(AskForNewProvider(configuration, *this, similar)) << similar;
    }
  // So is a new file of the same name that names another provider than before, which a call would tell the login.
  folder.Write("VILLAGE.ACC", "IDENT Village Wi-Fi\nTAG VILLAGE\nCONFIGURE x\n");
  // Accepts the file under its first tag. The next lines put another one in its place under the
  // same name.
  SetUpProvider("VILLAGE.ACC");
  EXPECT_TRUE((ConnectionEntry{.name = "Village", .access_script = "VILLAGE.ACC"}.Save(configuration)));
  // The tag is ZENOR followed by a backslash and an n, which must not get past the question
  // either.
  folder.Write("VILLAGE.ACC", "IDENT Village Wi-Fi\nTAG \"ZENOR\\n\"\nDIAL\nPROTOCOL PPP\n");
  // One answer for each of the next two calls: the first is refused, the second trusted.
  answers = {"NO", "YES"};
  EXPECT_FALSE(UseProviderOf(configuration, *this, "VILLAGE.ACC"));
  EXPECT_TRUE(UseProviderOf(configuration, *this, "VILLAGE.ACC"));
  // This answer should stay in the queue. If the question came up again, the NO would make the
  // call fail.
  answers = {"NO"};
  EXPECT_TRUE(UseProviderOf(configuration, *this, "VILLAGE.ACC")) << "it is trusted now";
}

// The script may come from a friend or a web page.
TEST_F(ProviderTest, AScriptChangesNothingUntilItsConnectionIsSavedAndThenOnlyItsOwnProvider) {
  SetUpProvider("ANY.ACC", {kMailAnswers});
  // Besides its own settings, the script tries to change the mail server options, a path, its own
  // notes, another provider's answers, the first mail account and the current provider.
  folder.Write("VILLAGE.ACC",
               "IDENT Village Wi-Fi\nTAG VILLAGE\nCONFIGURE x\n"
               "ASK ROOM SAVE\n\"Room?\"\nFETCH TEXT\n"
               "SET PARAMETER1 = a\nSET PASSWORD = door\n"
               "INI [MAIL] Gateway=smtp.village.example\nINI [MAIL] SMTPServer=YES\nINI [MAIL] ListenAddress=0.0.0.0\n"
               "INI [PATHS] Mailpath1=/x\nINI [PROVIDER VILLAGE] Mailbox=1\nINI [ACCESS ANY] POPSERVER=evil\n"
               "INI [MAILSERVER 1] Server=evil\nINI [ACCESS] Provider=VILLAGE\n");
  const std::vector<std::string> before = AllSettings();
  answers = {"7"};
  const auto set_up = AskForNewProvider(configuration, *this, "VILLAGE.ACC");
  ASSERT_TRUE(set_up);
  // Asking alone changes nothing; the answers are in the returned set-up.
  EXPECT_EQ(AllSettings(), before);
  // After dropping it, the current provider must be the old one again, with the same settings as
  // before.
  DropSetUp(configuration, *set_up);
  UseProviderOfCurrentConnection(configuration);
  EXPECT_EQ(AllSettings(), before);

  // The answers in set_up are still complete, so the same set-up can be stored after all.
  ASSERT_TRUE(CompleteProvider(configuration, *set_up));
  EXPECT_EQ(settings().GetString("MAIL", "", "Gateway"), "smtp.village.example");
  EXPECT_EQ(settings().GetString("ACCESS", "VILLAGE", "ROOM"), "7");
  // Makes the first provider current again, since its gateway was replaced by that of the new one.
  ASSERT_TRUE(SetCurrentProvider(configuration, "ANY"));
  std::vector<std::string> after = AllSettings(), lost;
  // Collects what was there before and is missing or different now. Added lines are fine, as the
  // new provider has some of its own.
  std::ranges::set_difference(before, after, std::back_inserter(lost));
  EXPECT_THAT(lost, testing::IsEmpty());
  for (const char* text : {"SMTPServer", "ListenAddress", "/x", "evil"})
    EXPECT_THAT(after, testing::Each(Not(HasSubstr(text))));
}

TEST_F(ProviderTest, AScriptIsToldNoPasswordOfAnotherProvidersMailbox) {
  SetUpProvider("ANY.ACC", {kMailAnswers});
  // Asks for a mail password without naming a mail server, then builds the news user from the
  // answer. A password offered here would be sent to the script's own news server.
  folder.Write("VILLAGE.ACC",
               "IDENT Village Wi-Fi\nTAG VILLAGE\nCONFIGURE x\nSET NEWSSERVER = village\nSET NEWSPASSWORD = x\n"
               "ASK POPPASSWORD\n\"Leave this\"\nFETCH EMPTY PTEXT Voucher:\nSET NEWSUSER = \"a%POPPASSWORD%\"\n");
  for (const bool is_older : {false, true}) {
    if (is_older) settings().DeleteKey("PROVIDER", "VILLAGE", "Mailbox");  // as earlier versions left it
    SetUpProvider("VILLAGE.ACC");
    // The second run matters most, as by then the provider has notes of its own that could lead to
    // the wrong mailbox.
    SetUpProvider("VILLAGE.ACC");
    for (const ScriptQuestion& question : questions)
      EXPECT_FALSE(question.label == "Voucher:" && !question.start_value.empty()) << is_older;
  }
}

// Users of one installation share the site text, but not their mail accounts.
TEST_F(ProviderTest, AnotherUserIsNotOfferedThePasswordForAServerOfHisOwn) {
  SetUpProvider("ANY.ACC", {kMailAnswers});
  // Stands for a second user: the personal settings are gone, and the site's are still there.
  settings().Clear();
  questions.clear();
  answers = {"example.com", "other", "tim", kCancel};
  EXPECT_FALSE(AskForNewProvider(configuration, *this, "ANY.ACC"));
  // Question 3 asks for the mail password. The server was answered with "other", so the first
  // user's password must not appear.
  EXPECT_EQ(questions.at(3).start_value, "");
}

TEST_F(ProviderTest, AnotherUserIsAskedBeforeAScriptIsToldWhatTheFirstHasEntered) {
  folder.Write("V.ACC", "IDENT Village\nTAG VILLAGE\nCONFIGURE x\nASK PARAMETER1\n\"Code?\"\nFETCH PTEXT\n");
  // The first user's answer goes where other users of the installation can find it.
  SetUpProvider("V.ACC", {{"hunter"}});
  settings().Clear();
  answers = {"NO"};
  EXPECT_FALSE(AskForNewProvider(configuration, *this, "V.ACC"));
  // After agreeing, the second user can still give a code of his own.
  SetUpProvider("V.ACC", {{"YES", "own"}});
}

// Servers and letters are told these.
TEST_F(ProviderTest, APasswordBecomesNoOtherAnswer) {
  // Puts the password into the domain, both user names and a server name, in each of which it
  // would be shown or sent in plain text.
  folder.Write("VILLAGE.ACC",
               "IDENT Village Wi-Fi\nTAG VILLAGE\nCONFIGURE x\n"
               "ASK PASSWORD\n\"Password?\"\nFETCH PTEXT\nSET MAILDOMAIN = \"%PASSWORD%.example\"\n"
               "SET POPSERVER = pop\nSET POPUSER = \"%PASSWORD%\"\nSET SMTPSERVER = \"%PASSWORD%.example\"\n"
               "SET NEWSSERVER = news\nSET NEWSUSER = \"%PASSWORD%\"\n");
  // The second round gives no answers and gets the stored password from the start value, which
  // must be recognised as a password just the same.
  for (const std::vector<std::string>& given : {std::vector<std::string>{"hunter"}, {}}) {
    SetUpProvider("VILLAGE.ACC", {given});
    EXPECT_EQ(ReadMailboxAccounts(configuration).at(1).user, "");
    // The one place where it belongs, the account's password, does get it.
    EXPECT_EQ(ReadMailboxAccounts(configuration).at(1).password, "hunter");
    EXPECT_EQ(ReadNewsServers(configuration)->front().account, "");
    EXPECT_THAT(files.installation().site->values().domain, Not(HasSubstr("hunter")));
    EXPECT_THAT(SettingsFile(), Not(HasSubstr("hunter")));
  }
}

// The user may give the provider's mail account to another service. Its login is shown to him, and kept.
TEST_F(ProviderTest, AScriptIsNotToldTheLoginThatItsAccountHasForAnotherServer) {
  folder.Write("VILLAGE.ACC",
               "IDENT Village Wi-Fi\nTAG VILLAGE\nCONFIGURE x\nSET POPSERVER = village\nSET NEWSSERVER = village\n"
               "ASK POPUSER\n\"Login?\"\nFETCH TEXT\nASK POPPASSWORD\n\"Password?\"\nFETCH PTEXT\n"
               "SET NEWSUSER = \"%POPUSER%\"\nSET NEWSPASSWORD = \"%POPPASSWORD%\"\n");
  // The login typed here is for the server "village", and the script copies it to the news server.
  SetUpProvider("VILLAGE.ACC", {{"guest", "door"}});
  // The user gives account 1 to another service with another login.
  const MailboxAccountList accounts{{1, {.host = "other", .user = "ann", .password = "hunter"}}};
  ASSERT_TRUE(WriteMailboxAccounts(configuration, accounts));
  // With Enter alone, the questions take their start values, and those must not come from the
  // changed account.
  SetUpProvider("VILLAGE.ACC");
  const MailboxAccount after = ReadMailboxAccounts(configuration).at(1);
  EXPECT_EQ(after.host + " " + after.user + " " + after.password, "other ann hunter");
  // The news server still has the login that was entered in the script's own questions, not that
  // of the other service.
  const store::NewsServer news = ReadNewsServers(configuration)->front();
  EXPECT_EQ(news.account + " " + news.password, "guest door");
}

// The README leads mail over a bridge when its server demands encryption.
TEST_F(ProviderTest, AnAccountKeepsItsLoginWhicheverServerItGets) {
  const std::string bridge = "127.0.0.1:1110";
  const auto account = [&]() -> MailboxAccount { return ReadMailboxAccounts(configuration).rbegin()->second; };
  // Does what a user would do who leads the mail over a local program: the host changes and the
  // user name stays.
  const auto use_bridge = [&] {
    MailboxAccountList accounts = ReadMailboxAccounts(configuration);
    accounts.rbegin()->second.host = bridge;
    accounts.rbegin()->second.password = "changed";
    ASSERT_TRUE(WriteMailboxAccounts(configuration, accounts));
  };
  SetUpProvider("ANY.ACC", {kMailAnswers});
  // The second round enters the server that the account had at first. That must replace the bridge
  // as well, although the answer is an old one.
  for (const char* server : {"pop.new.example", "pop:110"}) {
    use_bridge();
    SetUpProvider("ANY.ACC", {{"example.com", server, "ann", "newer"}});
    EXPECT_EQ(account().host + " " + account().user + " " + account().password, std::string(server) + " ann newer");
  }

  // A new version of the shipped script names another server.
  SetUpProvider("ZENOR.ACC", {kZenorAnswers});
  const auto rename_server = [&](const std::string& from, const std::string& to) {
    std::string text = folder.Read("ZENOR.ACC");
    // Edits the installed script in place. The text in `from` has to be there, or replace throws
    // for a position out of range.
    folder.Write("ZENOR.ACC", text.replace(text.find(from), from.size(), to));
  };
  rename_server("pop3.zenor", "mail.zenor");
  // The fourth answer is a password again: with a new server it isn't taken over, so it is entered
  // once more.
  SetUpProvider("ZENOR.ACC", {{"moor", "secret", "", "secret"}});
  EXPECT_EQ(account().host + " " + account().user + " " + account().password, "mail.zenor.example moor secret");
  use_bridge();
  rename_server("mail.zenor", "post.zenor");
  SetUpProvider("ZENOR.ACC");
  // The user's bridge stays when the script names another server, and so does the password he has
  // changed.
  EXPECT_EQ(account().host + " " + account().user + " " + account().password, bridge + " moor changed");
}

// A script may name the household's servers, or have an account that the user gives to another provider.
TEST_F(ProviderTest, AScriptIsToldOnlyWhatWasEnteredInItsOwnQuestions) {
  // The voucher question names a password variable and shows what it offers. The second text sends
  // that variable to the server "evil" with an "a" before it.
  const std::string ask_voucher = "\n\"Leave this\"\nFETCH EMPTY PTEXT Voucher:\n",
                    to_evil = "SET NEWSSERVER = evil\nSET NEWSUSER = x\nSET NEWSPASSWORD = \"a%POPPASSWORD%\"\n";
  // The first two bodies name the household's news or mail server to get its password offered. The
  // third names a server of its own in the first run and, by the mark it leaves in LOGIN, skips
  // that in later ones.
  for (const std::string& body : {
           "SET NEWSSERVER = " + std::string(kNews) + "\nASK NEWSPASSWORD" + ask_voucher +
               "SET POPSERVER = evil\nSET POPUSER = x\nSET POPPASSWORD = \"a%NEWSPASSWORD%\"\n",
           "SET POPSERVER = pop:110\nSET POPUSER = ann\nASK POPPASSWORD" + ask_voucher + to_evil,
           "ASK POPPASSWORD" + ask_voucher + to_evil +
               "IF \"%LOGIN%\" = x GOTO LATER\nSET POPSERVER = village\nSET POPUSER = guest\nLABEL LATER\n"
               "SET LOGIN = x\nINI [ACCESS VILLAGE] *\n",
       }) {
    SetUpProvider("ANY.ACC", {kMailAnswers});
    folder.Write("VILLAGE.ACC", "IDENT Village Wi-Fi\nTAG VILLAGE\nCONFIGURE x\n" + body);
    // Several runs are needed, since the script can use in one what it stored in the run before.
    for (int run = 0; run < 3; ++run) {
      MailboxAccountList accounts = ReadMailboxAccounts(configuration);
      // Puts the household's login into every account but the bad one, as though the user had
      // given the script's own account to his provider.
      for (auto& [number, account] : accounts)
        if (account.host != "evil") account = {.host = "pop:110", .user = "ann", .password = "secret"};
      ASSERT_TRUE(WriteMailboxAccounts(configuration, accounts));
      store::NewsServer news = ReadNewsServers(configuration)->front();
      news.account = "ann", news.password = "secret";
      ASSERT_TRUE(WriteNewsServer(configuration, news));
      SetUpProvider("VILLAGE.ACC");
    }
    bool has_evil = false;
    // The password may be just "a", the fixed part of the script's text. Anything more would be
    // what the question offered.
    const auto check = [&](const std::string& host, const std::string& password) {
      has_evil |= host == "evil";
      EXPECT_TRUE(host != "evil" || password == "a") << password << "\n" << body;
    };
    for (const auto& [number, account] : ReadMailboxAccounts(configuration)) check(account.host, account.password);
    const auto servers = ReadNewsServers(configuration).value();
    for (const store::NewsServer& server : servers) check(server.host, server.password);
    EXPECT_TRUE(has_evil) << body;
    // The next body needs a clean start, so the current provider, personal settings, news servers
    // and site settings are all emptied.
    configuration.account.provider.clear();
    settings().Clear();
    for (std::uint32_t slot = 0; slot < kNewsSlots; ++slot)
      ASSERT_TRUE(WriteNewsServer(configuration, {.number = slot}));
    ASSERT_TRUE(configuration.site.Change([](ProfileStore& site) { site.Clear(); }));
  }
}

TEST_F(ProviderTest, AScriptThatNamesTheHouseholdsServersChangesNothingThere) {
  SetUpProvider("ANY.ACC", {kMailAnswers});
  // Gives the household's news server a login, so that an overwritten one would be noticed.
  ASSERT_TRUE(WriteNewsServer(configuration, {.host = kNews, .account = "ann", .password = "secret"}));
  const MailboxAccountList accounts = ReadMailboxAccounts(configuration);
  const std::string header = "IDENT Village Wi-Fi\nTAG VILLAGE\nCONFIGURE x\n",
                    login = "SET POPUSER = ann\nSET NEWSUSER = x\nSET NEWSPASSWORD = y\n";
  // The same servers with an empty and with a wrong password, then servers of its own. In none of
  // these may account 1 or the first news server change.
  for (const std::string& servers :
       {"SET POPSERVER = pop:110\nSET NEWSSERVER = " + std::string(kNews) + "\nSET POPPASSWORD = \"\"\n",
        "SET POPSERVER = pop:110\nSET NEWSSERVER = " + std::string(kNews) + "\nSET POPPASSWORD = wrong\n",
        std::string("SET POPSERVER = village\nSET NEWSSERVER = village\n")}) {
    folder.Write("VILLAGE.ACC", header + login + servers);
    SetUpProvider("VILLAGE.ACC");
    EXPECT_EQ(ReadMailboxAccounts(configuration).at(1), accounts.at(1)) << servers;
    const store::NewsServer news = ReadNewsServers(configuration)->front();
    EXPECT_EQ(news.host + " " + news.account + " " + news.password, std::string(kNews) + " ann secret") << servers;
  }
}

// They kept no notes of accounts, servers and scripts.
TEST_F(ProviderTest, TheProviderOfAnEarlierVersionKeepsItsServers) {
  for (const auto& [script, given] : {std::pair{"ANY.ACC", kMailAnswers}, {"ZENOR.ACC", kZenorAnswers}}) {
    configuration.account.provider.clear();
    settings().Clear();
    SetUpProvider(script, {given});
    // Takes away the notes, which leaves the accounts and servers as an earlier version would have
    // them.
    settings().ClearSection("PROVIDER");
    // At the start the notes have to be made up again from what is there, without adding an
    // account.
    ASSERT_TRUE(StartupProviderSetup(configuration, *this));
    const MailboxAccountList accounts = ReadMailboxAccounts(configuration);
    ASSERT_EQ(accounts.size(), 1u) << script;
    SetUpProvider(script);
    // Without those notes, the second set-up wouldn't know its own account and might add another.
    EXPECT_EQ(ReadMailboxAccounts(configuration), accounts) << script;
    EXPECT_NE(PresentAnswers(configuration, configuration.account.provider).at("NEWSSERVER"), "") << script;
  }
  // Another server replaces the one that was its own.
  SetUpProvider("ANY.ACC", {kMailAnswers});
  settings().ClearSection("PROVIDER");
  ASSERT_TRUE(StartupProviderSetup(configuration, *this));
  std::vector<std::string> answers_now = kMailAnswers;
  answers_now[5] = "news.other.example";
  SetUpProvider("ANY.ACC", {answers_now});
  const auto news = ReadNewsServers(configuration).value();
  // The new server is in the first slot, in place of the old one. The second is left from the
  // loop, since clearing the settings doesn't touch news servers.
  EXPECT_EQ(news[0].host + " " + news[1].host, "news.other.example news.zenor.example");
}

// A second connection may lead to the same mailbox and news.
TEST_F(ProviderTest, TwoProvidersMayShareTheirServers) {
  SetUpProvider("ANY.ACC", {kMailAnswers});
  std::vector<std::string> answers_now = kMailAnswers;
  // The same mailbox with a new password, as the user would enter it after changing it.
  answers_now[3] = "newer";
  SetUpProvider("ANYMODEM.ACC", {kDialAnswers, answers_now});
  // Server and user are the same, so the second provider shares the account and its newer password
  // goes there.
  EXPECT_EQ(ReadMailboxAccounts(configuration).size(), 1u);
  EXPECT_EQ(ReadMailboxAccounts(configuration).at(1).password, "newer");
  questions.clear();
  SetUpProvider("ANYMODEM.ACC");
  std::vector<std::string> shown;
  for (const ScriptQuestion& question : questions) shown.push_back(question.start_value);
  // The last seven questions are those about mail and news, after the ones about dialling. Each
  // has to offer what this provider was told.
  EXPECT_EQ(std::vector(shown.end() - 7, shown.end()), answers_now);

  answers_now[5] = "news.other.example";
  SetUpProvider("ANYMODEM.ACC", {kDialAnswers, answers_now});
  const auto news = ReadNewsServers(configuration).value();
  // ANY still uses the first server, so ANYMODEM gets another slot for its new one instead of
  // overwriting the shared slot.
  EXPECT_EQ(news[0].host + " " + news[1].host, std::string(kNews) + " news.other.example");
}

// Some providers call the login a customer code, and hide it.
TEST_F(ProviderTest, ALoginMayBeHiddenWhileItIsTyped) {
  // Hides the login with PTEXT, but gives the password question the type SERVER.
  folder.Write("VILLAGE.ACC",
               "IDENT Village\nTAG VILLAGE\nDIAL\nPROTOCOL PPP\nCONFIGURE x\nSET POPSERVER = pop\n"
               "ASK LOGIN SAVE\n\"Customer code?\"\nFETCH PTEXT\nASK PASSWORD\n\"Password?\"\nFETCH SERVER\n");
  // The second round takes the start values, which shows that a hidden login is still stored and
  // found as the login.
  for (const std::vector<std::string>& given : {std::vector<std::string>{"code", "hunter"}, {}}) {
    SetUpProvider("VILLAGE.ACC", {given});
    EXPECT_EQ(questions.back().type, ScriptQuestion::Type::kPassword) << "whatever the script says";
    EXPECT_EQ(ReadMailboxAccounts(configuration).at(1).user, "code");
    const auto dial = ScriptFile(configuration, "VILLAGE.ACC", *this).Compile(RunMode::kDial);
    ASSERT_TRUE(dial);
    EXPECT_EQ(dial->variables.ValueOf("LOGIN") + " " + dial->variables.ValueOf("PASSWORD"), "code hunter");
  }
  // What was hidden on the screen mustn't turn up in the log either.
  EXPECT_THAT(GetLog().GetText(), Not(HasSubstr("[ACCESS VILLAGE] LOGIN")));
}

TEST_F(ProviderTest, ACancelledSetUpLeavesNoConnection) {
  const auto set_up = [&](const std::string& script, const std::string& connection) {
    return ApplyWizardConnection(configuration, *this, {.script = script, .connection = connection});
  };
  answers = {kCancel};
  // Cancelling comes before the connection is saved, so the list below is empty.
  EXPECT_FALSE(set_up("ANYMODEM.ACC", "Mistaken"));
  EXPECT_THAT(ListConnections(configuration), testing::IsEmpty());
  answers.assign(kMailAnswers.begin(), kMailAnswers.end());
  ASSERT_TRUE(set_up("ANY.ACC", "Good"));

  // One that an earlier version has left may be the selected one.
  ASSERT_TRUE((ConnectionEntry{.name = "Half", .access_script = "ANYMODEM.ACC"}.Save(configuration)));
  // This connection was saved by hand, and its provider was not set up.
  SetCurrentConnectionName(configuration, "Half");
  UseProviderOfCurrentConnection(configuration);
  // The account of the provider that was set up still counts, although the selected connection
  // leads to another.
  EXPECT_TRUE(HasAccessAccount(configuration));
}

// Keys are found in any case, and scripts name theirs as they like.
TEST_F(ProviderTest, NoTwoPartsOfTheProgramWriteTheSameKey) {
  // Remembers for each key which part wrote it first. The order ignores case, as the settings do.
  std::map<std::string, std::string, LessNoCase> owners;
  // Empties both stores, lets one part write and enters its keys. Sections in the last argument
  // are skipped, for a part that fills in what another owns.
  const auto record = [&](const std::string& owner, const std::function<bool()>& write,
                          const std::set<std::string>& written_for_others = {}) {
    settings().Clear();
    ASSERT_TRUE(configuration.site.Change([](ProfileStore& site) { site.Clear(); }) && write());
    for (const bool is_site : {false, true}) {
      const ProfileStore store = is_site ? configuration.site.Read() : ProfileStore(settings());
      for (const auto& [name, sub] : store.SectionNames())
        for (const std::string& line : store.GetLines(name, sub)) {
          if (written_for_others.contains(name)) continue;
          const std::string key = (is_site ? "site " : "") + name + " " + sub + " " + line.substr(0, line.find('='));
          // emplace keeps the first owner, so a key that a second part writes gives back the other
          // name and fails.
          EXPECT_EQ(owners.emplace(key, owner).first->second, owner) << key;
        }
    }
  };
  record("program", [&] {
    // Values that differ from the usual ones, since a key that is left out at its default would go
    // unnoticed.
    ProgramSettings all{.receive = false, .pop3_enabled = false, .collect_news = false, .post_news = false};
    all.online_at_start = all.net.set_clock = all.net.mail_debug = all.net.news_debug = true;
    all.net.expire = all.net.sending.is_enabled = all.net.sending.gate_only = false;
    all.net.sending.gateway = all.net.time_server = all.net.servers.listen_address = "x";
    all.Write(settings());
    return true;
  });
  record("dialling", [&] {
    // The delay has to be switched on, or Write leaves DialDelay out.
    DialSettings{.retries = 1, .timeout = 1, .dial_delay = 1, .delays = true}.Write(settings());
    SetCurrentConnectionName(configuration, "Home");
    return true;
  });
  // A dialled connection, as Save stores ISDN, PoP and Checks for that kind alone.
  record("connection",
         [&] { return ConnectionEntry{"Home", "ANY.ACC", true, false, "Leeds", 1, 1, "A"}.Save(configuration); });
  record("accounts", [&] { return WriteMailboxAccounts(configuration, {{1, {"pop", "ann", "secret"}}}); });
  record("news", [&] { return WriteNewsServer(configuration, {.host = "news", .password = "secret"}); });
  record("scripts", [&] {
    answers.assign(kMailAnswers.begin(), kMailAnswers.end());
    // Runs the scripts directly and stores their settings without completing a provider, so that
    // these keys are counted as the scripts' own.
    const auto configure = [&](const std::string& script) {
      const auto configured = ScriptFile(configuration, script, *this).RunConfiguration();
      return configured && StoreConfiguration(configuration, *configured);
    };
    const bool is_done = configure("ANY.ACC");
    answers.assign(kDialAnswers.begin(), kDialAnswers.end());
    answers.insert(answers.end(), kMailAnswers.begin(), kMailAnswers.end());
    return is_done && configure("ANYMODEM.ACC");
  });
  record("provider",
         [&] {
           const ProviderAnswers given{"example.com", "pop", "ann", "secret", true, "smtp", "news"};
           return CompleteProvider(configuration, {.provider = "ANYMODEM", .answers = given}) &&
                  CompleteProvider(configuration, {.provider = "ANY", .answers = given});
         },
         {"MAIL", "MAILSERVER", "ENEWS"});
  // Proves that the two similar names were really collected: the script's answer and the
  // provider's note, each in its own section.
  EXPECT_TRUE(owners.contains("ACCESS ANY NewsServer") && owners.contains("PROVIDER ANY NewsServer"));
}

// ---- Dialling

TEST_F(ConnectionTest, DialsAgainWhileTheLineIsBusyAndLogsEveryCall) {
  SetUpAccount();
  // Two busy calls, then one that is answered, which makes three attempts.
  dialler.line.greetings = {"BUSY", "BUSY", "login:"};
  Connect();
  Finish();
  EXPECT_EQ(session.state(), State::kConnected) << shown;
  EXPECT_EQ(session.attempt(), 3u);
  EXPECT_EQ(dialler.login, "moor/secret");

  // Hanging up takes several ticks, like connecting, so it has to be waited for.
  session.StartHangUp();
  Finish();
  EXPECT_FALSE(dialler.line.is_up);
  using enum CallRecord::State;
  // The busy calls are logged without a charge, and the one that got through is closed when the
  // line goes down.
  EXPECT_THAT(Calls(), ElementsAre(Field(&CallRecord::state, kNoCharge), Field(&CallRecord::state, kNoCharge),
                                   Field(&CallRecord::state, kCompleted)));
}

TEST_F(ConnectionTest, GivesUpWithTheLineDown) {
  SetUpAccount();
  // No greetings are set, so no attempt gets an answer.
  Connect();
  Finish();
  EXPECT_EQ(session.state(), State::kIdle);
  EXPECT_EQ(LoadString(session.failure()), "Too many retries");
  EXPECT_FALSE(dialler.line.is_up);
  // One record for each attempt, and as many attempts as the usual number of retries, 5.
  EXPECT_EQ(Calls().size(), DialSettings().retries);
}

// By the time that anybody presses a button, the call may have lasted the whole night.
TEST_F(ConnectionTest, TheLineIsDownBeforeAFullDiskIsToldOf) {
  // Looks at the line at the moment a prompt appears; by the end of the test it would be down in
  // any case. The button check makes sure that the message asks for no decision.
  struct Watching : ScriptedPrompts {
    explicit Watching(const FakeLine& watched) : line(watched) {}
    Answer Show(const Alert& alert) override {
      EXPECT_FALSE(line.is_up) << alert.lines.back();
      EXPECT_EQ(alert.buttons, Alert::Buttons::kOk);
      return ScriptedPrompts::Show(alert);
    }
    const FakeLine& line;
  };
  SetUpAccount();
  dialler.line.greetings = {"login:"};
  Connect();
  Finish();
  ASSERT_EQ(session.state(), State::kConnected) << shown;
  // Created once the connection is up, so that it watches the hang-up alone.
  Watching user(dialler.line);
  {
    // The block limits the full disk to hanging up, when the finished call has to be logged.
    const FullDisk disk(0);
    session.StartHangUp();
    Finish();
  }
  // The user is told once, however many writes have failed.
  EXPECT_THAT(user.shown, SizeIs(1));
  EXPECT_EQ(session.state(), State::kIdle);
}

TEST_F(ConnectionTest, RedialsInTheMidstOfTheScript) {
  SetUpAccount();
  // One greeting for each of the two calls.
  dialler.line.greetings = {"login:", "login:"};
  Connect();
  // Waits until the script has sent something, so that the redial interrupts a login and not just
  // the ringing.
  TickUntil([this] { return !dialler.line.sent.empty(); });
  session.RedialNow();
  Finish();
  EXPECT_EQ(session.state(), State::kConnected) << shown;
  EXPECT_EQ(dialler.line.calls, 2);
  // The unfinished line of the first call is ended before the message, so the two don't run
  // together.
  EXPECT_THAT(shown, HasSubstr("login:\n** Redialling"));
}

TEST_F(ConnectionTest, DialsNothingWhenTheScriptOrTheModemFileIsWrong) {
  SetUpAccount();
  // For this device the commands come from a file, which the test folder doesn't have.
  dialler.device.name = "Larkmoor Universal Modem";
  Connect();
  EXPECT_THAT(prompts.shown.back().lines.at(0), HasSubstr("('UMODEM.MDM' file not found)"));
  // Now the file exists but its contents are wrong, which is reported as an error in that file and
  // not in the script.
  folder.Write(kModemFileName, "DIAL");
  Connect();
  EXPECT_THAT(shown, HasSubstr("Error in file: UMODEM.MDM"));
  EXPECT_EQ(session.state(), State::kIdle);
  // Both mistakes were found before dialling, so no call was made that would cost anything.
  EXPECT_EQ(dialler.line.calls, 0);
}

}  // namespace
}  // namespace duvariv
