/*
 * Checks the settings by writing them and reading them back, often after changing the text in
 * between as another user, a dialog or an earlier version would. The settings() belong to one user
 * and configuration.site to all of them, so clearing the first stands for a change of user. The
 * schedule runs without real sessions or a clock: its starters append to a string, and each tick
 * gets its time from the test.
 */
#include "duvariv/shell/settings/household_settings.h"
#include "duvariv/shell/settings/provider_settings.h"
#include "duvariv/shell/settings/schedule.h"
#include "duvariv/shell/settings/testing/configuration_fixture.h"
#include "duvariv/shell/text/log.h"

namespace duvariv {
namespace {

using testing::HasSubstr;
using testing::Not;
using LeaveMode = MailboxAccount::LeaveMode;

class SettingsTest : public ConfigurationFixture {};

TEST_F(SettingsTest, EachAccountKeepsItsOwnPasswordOutOfTheSettingsFile) {
  MailboxAccountList accounts{{1, {.host = "one", .user = "a", .password = "first-secret"}},
                              {2, {.host = "two:1110", .user = "b", .password = "second-secret"}}};
  ASSERT_TRUE(WriteMailboxAccounts(configuration, accounts));
  // An account left out of the written list is deleted, and its password must go from the site
  // text as well.
  accounts.erase(1);
  ASSERT_TRUE(WriteMailboxAccounts(configuration, accounts));

  accounts = ReadMailboxAccounts(configuration);
  ASSERT_EQ(accounts.size(), 1u);
  EXPECT_EQ(accounts.at(2).password, "second-secret");
  EXPECT_THAT(SettingsFile() + folder.Read("data/LARKMOOR.USR"), Not(HasSubstr("secret")));
  EXPECT_THAT(configuration.site.Read().Format(), Not(HasSubstr("first-secret")));
}

TEST_F(SettingsTest, AnAccountRemembersUnderWhichNameItsMailIsKnown) {
  MailboxAccountList accounts{{1, {.host = "one", .user = "ann"}}};
  // Each call starts from what the last one left, since the accounts are read back every time. The
  // order of the calls below is therefore part of the test.
  const auto known_after = [&](const std::string& host, const std::string& user) {
    accounts.at(1).host = host;
    accounts.at(1).user = user;
    EXPECT_TRUE(WriteMailboxAccounts(configuration, accounts));
    accounts = ReadMailboxAccounts(configuration);
    return accounts.at(1).known_user + " " + accounts.at(1).known_host;
  };
  EXPECT_EQ(known_after("one", "ann"), " ");
  EXPECT_EQ(known_after("127.0.0.1:1110", "ann"), " one");
  // The remembered host is still the first, "one", not the address in between. Going back to it,
  // as two lines further on, leaves no host to remember.
  EXPECT_EQ(known_after("two", "ann"), " one");
  EXPECT_EQ(known_after("two", "ann@example.com"), "ann one");
  EXPECT_EQ(known_after("one", "ann@example.com"), "ann ");
  EXPECT_EQ(known_after("one", "ann"), " ");
  EXPECT_EQ(known_after("one", "ann@example.com"), "ann ");
  // Another account may come to use that login.
  accounts[2] = {.host = "one", .user = "ann"};
  // Now that account 2 logs in as "ann" at "one", account 1 gives up that name, and it doesn't
  // come back when its own login changes again.
  EXPECT_EQ(known_after("one", "ann@example.com"), " ");
  EXPECT_EQ(known_after("one", "ann@example.net"), " ");
  EXPECT_EQ(known_after("two", "ben"), " ");
}

TEST_F(SettingsTest, NewsServersWithTheSameUserHaveTheirOwnPasswords) {
  ASSERT_TRUE(WriteNewsServer(configuration, {.number = 0, .host = "one", .account = "ann", .password = "1"}));
  ASSERT_TRUE(WriteNewsServer(configuration, {.number = 5, .host = "two", .account = "ann", .password = "2"}));
  const auto servers = ReadNewsServers(configuration).value();
  ASSERT_EQ(servers.size(), kNewsSlots);
  EXPECT_EQ(servers[0].password + servers[5].password, "12");
}

// Whoever has put another server into the place of the first.
TEST_F(SettingsTest, AServerIsToldNoPasswordButItsOwn) {
  // Changes the server in the user's settings alone, without WriteMailboxAccounts, so the site
  // text still names the server that the password was given for.
  const auto told = [&](const std::string& host) {
    settings().SetString("MAILSERVER", "1", "Server", host);
    return ReadMailboxAccounts(configuration).at(1).password;
  };
  ASSERT_TRUE(WriteMailboxAccounts(configuration, {{1, {.host = "one", .user = "ann", .password = "secret"}}}));
  EXPECT_EQ(told("two") + told("one:1110"), "");
  EXPECT_EQ(told("ONE"), "secret");

  // Somebody else with accounts of his own takes none away.
  told("two");
  // The account was read with an empty password, as "two" isn't told the secret. Writing that back
  // must not erase the one kept for "one".
  ASSERT_TRUE(WriteMailboxAccounts(configuration, ReadMailboxAccounts(configuration)));
  // Without its section, account 1 is no longer this user's, so a list that lacks it doesn't
  // delete its password. In the first test the settings still named the account, and there the
  // password went.
  settings().RemoveSection("MAILSERVER", "1");
  ASSERT_TRUE(WriteMailboxAccounts(configuration, {{2, {.host = "two", .user = "ben", .password = "other"}}}));
  EXPECT_EQ(told("one"), "secret");

  ASSERT_TRUE(configuration.site.Change([](ProfileStore& site) {
    site.RemoveSection("MAILSERVER", "1");
    site.SetString("MAILSERVER", "1", "Password", "older");  // by an earlier version
    site.SetString("ACCESS", "ann", "NewsPassword", "of a provider");
  }));
  // The password has no GivenTo yet. Refreshing ties it to the server set at this moment, "one"
  // from the last call of told, and from then on "two" gets nothing.
  ASSERT_TRUE(RefreshProviderSettings(configuration, nullptr));
  EXPECT_EQ(told("one") + told("two"), "older");

  ASSERT_TRUE(WriteNewsServer(configuration, {.host = "news", .account = "ann"}));
  EXPECT_EQ(ReadNewsServers(configuration)->front().password, "");
}

TEST_F(SettingsTest, ANewAccountTakesNoOtherUsersPassword) {
  const MailboxAccount ann{.host = "pop", .user = "ann", .password = "hers"};
  ASSERT_TRUE(WriteAccountChanges(configuration, {}, {{1, ann}}));
  // Ben has settings of his own, and the same provider.
  const std::string hers = settings().Format();
  settings().Clear();
  ASSERT_TRUE(WriteAccountChanges(configuration, {}, {{1, {.host = "pop", .user = "ben", .password = "his"}}}));
  const ProviderAnswers answers{"example.com", "pop", "ben2", "other", false, "smtp"};
  configuration.account.provider = "ANY";
  ASSERT_TRUE(RefreshProviderSettings(configuration, &answers));
  std::string passwords;
  for (const auto& [number, account] : ReadMailboxAccounts(configuration)) passwords += account.password + " ";
  EXPECT_EQ(passwords, "his other ");
  // Ben's account was passed as number 1 too. Ann's comes back whole only if his was stored under
  // a number that the site text didn't use yet.
  settings().Clear();
  settings().Parse(hers);
  EXPECT_EQ(ReadMailboxAccounts(configuration).at(1), ann);
}

TEST_F(SettingsTest, LarkmoorIsToldTheLoginsOfAllUsersMailboxes) {
  const auto logins = [&] {
    const ProfileStore site = configuration.site.Read();
    std::string all;
    for (const std::string& number : site.SubKeys("MAILSERVER"))
      all += site.GetString("MAILSERVER", number, "User") + " ";
    return all;
  };
  ASSERT_TRUE(WriteAccountChanges(configuration, {}, {{1, {.host = "pop", .user = "ann"}}}));
  settings().Clear();  // Ben has settings of his own.
  ASSERT_TRUE(WriteAccountChanges(configuration, {}, {{1, {.host = "pop", .user = "family"}}}));
  EXPECT_EQ(logins(), "ann family ");
  ASSERT_TRUE(configuration.site.Change([](ProfileStore& site) {
    for (const std::string& number : site.SubKeys("MAILSERVER")) site.DeleteKey("MAILSERVER", number, "User");
  }));
  ASSERT_TRUE(RefreshProviderSettings(configuration, nullptr));
  // Ann's section comes first and stays without a login, since Ben's settings don't list her
  // account; hence the blank before "family".
  EXPECT_EQ(logins(), " family ");
  ASSERT_TRUE(WriteMailboxAccounts(configuration, {}));
  EXPECT_EQ(logins(), " ");
}

TEST_F(SettingsTest, OddValuesDoNoHarm) {
  settings().Parse("[MAILSERVER 1]\nServer=one\nLeaveMode=7\n[MAIL]\nGateRetry=2, 9\nClientTiming=1,2,3\n");
  EXPECT_EQ(ReadMailboxAccounts(configuration).at(1).leave_mode, LeaveMode::kKeep);
  // Of "2, 9" the second number is the one in seconds. A ClientTiming of 3 numbers instead of 12
  // leaves connect_direct at its default and is noted in the log.
  const SendSettings sending = ProgramSettings::Read(settings()).net.sending;
  EXPECT_EQ(sending.gate_retry_seconds, 9);
  EXPECT_EQ(sending.timing.connect_direct, ClientTiming().connect_direct);
  EXPECT_THAT(GetLog().GetText(), HasSubstr("ClientTiming must be 12 numbers"));
}

TEST_F(SettingsTest, RefreshingTheProviderUndoesNothingThatTheUserHasSet) {
  configuration.account.provider = "ANY";
  const ProviderAnswers answers{"example.com", "pop:110", "ann", "secret", false, "smtp", "news"};
  ASSERT_TRUE(RefreshProviderSettings(configuration, &answers));
  MailboxAccountList accounts = ReadMailboxAccounts(configuration);
  EXPECT_EQ(accounts.at(1).leave_mode, LeaveMode::kDelete);
  EXPECT_EQ(ReadNewsServers(configuration)->front().host, "news");
  ProviderAnswers without_choice = answers;
  // No answer is not the same as the answer false: the account keeps kDelete from the first round,
  // where a new account would keep its mail.
  without_choice.keep_mail.reset();
  ASSERT_TRUE(RefreshProviderSettings(configuration, &without_choice));
  EXPECT_EQ(ReadMailboxAccounts(configuration).at(1).leave_mode, LeaveMode::kDelete);

  accounts.at(1).host = "other";
  ASSERT_TRUE(WriteMailboxAccounts(configuration, accounts) && WriteAcceptedDomains(configuration, {"example.org"}));
  settings().SetString("MAIL", "", "Gateway", "relay");
  ASSERT_TRUE(RefreshProviderSettings(configuration, nullptr));

  EXPECT_EQ(ReadMailboxAccounts(configuration).at(1).host, "other");
  EXPECT_EQ(ProgramSettings::Read(settings()).net.sending.gateway, "relay");
  const store::SiteValues site = files.installation().site->values();
  EXPECT_EQ(site.domain, "example.com");
  EXPECT_EQ(site.local_domain, store::kPrivateDomain);
  EXPECT_THAT(site.accepted_domains, testing::UnorderedElementsAre("example.com", "example.org", "home.local"));
}

TEST_F(SettingsTest, LarkmoorReadsWhatIsSetForTheHousehold) {
  configuration.account.provider = "ANY";
  ASSERT_TRUE(RefreshProviderSettings(configuration, nullptr));
  const HouseholdSettings settings{false, false, "moderators.example.com", {"comp.misc", "news.answers"}};
  ASSERT_TRUE(settings.Write(configuration));
  // Another provider becomes the current one, and the household's settings must outlast the
  // change.
  configuration.account.provider = "ANOTHER";
  ASSERT_TRUE(RefreshProviderSettings(configuration, nullptr));
  const store::SiteValues site = files.installation().site->values();
  EXPECT_TRUE(!site.may_alter_domain && !site.may_alter_organization);
  EXPECT_EQ(site.moderator_domain, "moderators.example.com");
  EXPECT_EQ(HouseholdSettings::Read(configuration).first_groups, settings.first_groups);
}

TEST_F(SettingsTest, ADialogKeepsWhatWasChangedElsewhereWhileItWasOpen) {
  settings().SetString("MAIL", "", "Gateway", "one");
  ASSERT_TRUE(WriteMailboxAccounts(configuration, {{1, {"a"}}, {2, {"b"}}, {3, {"c"}}}));
  // Copies, taken as a dialog would when it opens. WriteChanges and WriteAccountChanges compare
  // with them to tell the user's changes from those made elsewhere.
  const ProfileStore before = settings();
  const MailboxAccountList accounts_before = ReadMailboxAccounts(configuration);

  settings().SetString("MAIL", "", "Gateway", "two");
  ASSERT_TRUE(WriteMailboxAccounts(configuration, {{1, {"a"}}, {2, {"b"}}, {3, {"changed"}}, {4, {"added"}}}));

  ProgramSettings shown = ProgramSettings::Read(before);
  shown.net.sending.post_delay = 5;
  shown.WriteChanges(before, settings());
  EXPECT_EQ(ProgramSettings::Read(settings()).net.sending.gateway, "two");
  EXPECT_EQ(ProgramSettings::Read(settings()).net.sending.post_delay, 5u);

  MailboxAccountList accounts = accounts_before;
  accounts.erase(1);
  accounts.at(2).host = "mine";
  // Number 4 has been taken by "added" in the meantime. The new account must get another number
  // instead of replacing it, while account 3, untouched in the dialog, stays "changed".
  accounts[4] = {"new"};
  ASSERT_TRUE(WriteAccountChanges(configuration, accounts_before, accounts));
  std::string hosts;
  for (const auto& [number, account] : ReadMailboxAccounts(configuration)) hosts += account.host + " ";
  EXPECT_EQ(hosts, "mine changed added new ");
}

TEST(ServerNames, AreAHostAndPerhapsAPort) {
  // A port is optional, but after a colon it must lie between 1 and 65535.
  for (const char* good : {"mail", "mail.example.com:110", "127.0.0.1:65535"}) EXPECT_TRUE(IsServerName(good)) << good;
  for (const char* bad : {"", ":110", "mail:", "mail:0", "mail:65536", "mail:1:2", "my mail", "pop3://mail"})
    EXPECT_FALSE(IsServerName(bad)) << bad;
}

class ScheduleTest : public testing::Test {
 protected:
  // Ticks at that second and returns what was started since the last call, including what a
  // command started in between. The exchange empties the string, so nothing is reported twice.
  std::string At(DWORD seconds) {
    schedule.Tick(kNearWrap + seconds * 1000);
    return std::exchange(started, "");
  }

  // The count wraps after 65,536 ms, between seconds 65 and 66, so tests that run longer also
  // check the intervals across the wrap.
  static constexpr DWORD kNearWrap = 0xFFFF0000;
  std::string started;
  bool has_room = true;
  Schedule schedule{{[this](const MailboxAccount& account) { started += account.host + " "; },
                     [this](std::uint32_t slot, const NewsWork& work) {
                       if (has_room) started += (work.collect ? "news" : "post") + std::to_string(slot) + " ";
                       return has_room;
                     }}};
};

TEST_F(ScheduleTest, RunsAtOnceAndThenByInterval) {
  Schedule::Plan plan{.accounts = {{1, {.host = "often", .interval = 60}},
                                   {2, {.host = "once", .interval = 0}},
                                   {3, {.host = "asked", .is_scheduled = false}}},
                      .news_servers = {{.number = 0, .host = "a", .interval = 100},
                                       {.number = 1, .host = "b", .is_enabled = false},
                                       {.number = 2, .host = "c", .connection = "Office"}},
                      .connection = "Home"};
  schedule.SetPlan(plan);
  EXPECT_EQ(At(0), "");
  schedule.Start();
  EXPECT_EQ(At(0), "often once news0 ");
  // A new plan must not reset the times of the last runs, or everything would start again at
  // second 59.
  schedule.SetPlan(plan);
  EXPECT_EQ(At(59), "");
  EXPECT_EQ(At(60), "often ");
  EXPECT_EQ(At(100), "news0 ");
  EXPECT_TRUE(schedule.CollectMailNow(kNearWrap + 110'000));
  // All three were started by the command at second 110, which also counts as a run: "often" is
  // due again at 170, and news0, last run at 100, at 200.
  EXPECT_EQ(At(169), "often once asked ");
  schedule.Stop();
  EXPECT_EQ(At(1000), "");
}

TEST_F(ScheduleTest, ANewArticleIsPostedWhenItsDelayIsOver) {
  Schedule::Plan plan{.news_servers = {{.number = 0, .host = "a", .interval = 600}}};
  plan.settings.net.sending.post_delay = 60;
  schedule.SetPlan(plan);
  schedule.Start();
  EXPECT_EQ(At(0), "news0 ");
  schedule.NoteNewArticle(kNearWrap + 10'000);
  schedule.NoteNewArticle(kNearWrap + 40'000);
  // At 69 the first article has waited 59 seconds. At 70 it would be exactly 60, which isn't yet
  // more than the delay, so 71 is the first second to post it. The second, from 40, follows at
  // 101.
  EXPECT_EQ(At(69), "");
  EXPECT_EQ(At(71), "post0 ");
  EXPECT_EQ(At(72), "");
  EXPECT_EQ(At(101), "post0 ");
}

TEST_F(ScheduleTest, SaysWhyNoNewsServerIsAsked) {
  using enum Schedule::NewsStart;
  for (const auto& [server, reason] : std::vector<std::pair<store::NewsServer, Schedule::NewsStart>>{
           {{}, kNoServer},
           {{.host = "a", .is_enabled = false}, kSwitchedOff},
           {{.host = "a", .connection = "Office"}, kOtherConnection},
           {{.host = "a"}, kDone}}) {
    schedule.SetPlan({.news_servers = {server}, .connection = "Home"});
    EXPECT_EQ(schedule.ExchangeNewsNow({}, kNearWrap), reason);
    EXPECT_EQ(schedule.idle_news_servers().size(), reason == kSwitchedOff || reason == kOtherConnection);
  }
}

TEST_F(ScheduleTest, NewsThatFindsNoRoomWaitsItsTurn) {
  schedule.SetPlan({.news_servers = {{.number = 3, .host = "a"}}});
  schedule.Start();
  has_room = false;
  EXPECT_EQ(At(0), "");
  // The command joins the work that At(0) left waiting for slot 3. Merged, it still collects, so
  // one session reports "news3", not "post3", and nothing is left for the next tick.
  schedule.ExchangeNewsNow({.collect = false}, kNearWrap);
  has_room = true;
  EXPECT_EQ(At(1), "news3 ");
  EXPECT_EQ(At(2), "");
}

}  // namespace
}  // namespace duvariv
