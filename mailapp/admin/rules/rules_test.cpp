/*
 * Drives the real routeing sheet and rule dialogs with scripted input, then checks the stored
 * rules, the delivery decisions and the alerts. Input is lined up first and played once a command
 * or DoModal opens a dialog, so the keystrokes stand above the call that uses them. Steps given to
 * Then take their turn in that same line, which lets a test look at an open dialog or change the
 * store behind it.
 */
#include "mailapp/admin/admin_commands.h"
#include "mailapp/admin/controls/button_list.h"
#include "mailapp/admin/rules/rule_dialog.h"
#include "mailapp/admin/testing/admin_fixture.h"
#include "mailapp/admin/users/accounts.h"
#include "store/admin/site_settings.h"
#include "store/news/news_base.h"

namespace mailapp {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

// These repeat ids that the sheet keeps to itself, and must change along with them.
constexpr unsigned kRules = 3010, kContentRules = 3030, kDeadLetterSeats = 3050;
// Positions in the sheet for a user with all rights. With the right to subscribe alone, the list
// page is the first and only one.
constexpr int kListsPage = 1, kRejectionPage = 2, kDeadLetterPage = 3;

class RulesTest : public AdminFixture {
 protected:
  // The button comes first because the field of a kind is disabled until that kind is chosen.
  static void Enter(Rule::Kind kind, const std::string& text) {
    Press(RuleDialog::kKindButtons + unsigned{kind});
    Type(RuleDialog::kKindFields + unsigned{kind}, text);
  }
  void AddList() {
    ShowPage(kListsPage), Press(kRules + ButtonList::kAdd);
    Type(RuleDialog::kListName, "traders"), Type(RuleDialog::kListDomain, "example.org");
    // The first OK closes the list's dialog and the second the sheet, which stores the list. No
    // kind is chosen, so the list has no rule.
    Type(RuleDialog::kListRequest, "traders-request@example.org"), Press(IDOK), Press(IDOK);
    RunCommand(command::kConfigureRouteing);
  }
  bool IsSubscribed(std::string_view name) {
    store::NewsGroup group;
    // A group that exists without the subscribed flag counts as not subscribed.
    return files().news->FindGroup(name, group) == store::Found::kFound && group.flags & store::NewsGroup::kSubscribed;
  }
};

TEST_F(RulesTest, WhatIsEnteredIsWhatDeliveryDoes) {
  Press(kRules + ButtonList::kAdd), Enter(Rule::kSender, "Cleo <cleo@example.org>");
  Tick(RuleDialog::kSeats, 0), Press(IDOK);
  Press(kRules + ButtonList::kAdd), Enter(Rule::kSubject, "*private*");
  // New rules go to the end, so this one is moved above the first. The first match decides, and
  // below the sender rule it would never get to exclude Cleo's private mail.
  Tick(RuleDialog::kSeats, 0), Press(RuleDialog::kRefuse), Press(IDOK), Press(kRules + ButtonList::kMoveUp);
  ShowPage(kRejectionPage), Press(kRules + ButtonList::kAdd), Enter(Rule::kEnvelopeSender, "@spam.example"),
      Press(IDOK);
  Press(kContentRules + ButtonList::kAdd), Enter(Rule::kSize, "5000"), Press(IDOK), Press(IDOK);
  RunCommand(command::kConfigureRouteing);

  const store::RuleTables& rules = *files().rules;
  store::MailTraits mail{};
  mail.from = "cleo@example.org";
  // Seat 1 is the first row of the ticked list, the one shown as "ann" further down.
  EXPECT_THAT(rules.RouteBySeatRules(mail), ElementsAre(1));
  mail.subject = "A private word";
  EXPECT_THAT(rules.RouteBySeatRules(mail), ElementsAre());
  EXPECT_TRUE(rules.RefusesRecipient("ann", "ann@example.com", "<a@spam.example>"));
  // The limit itself is still accepted: a rule of 5000 refuses from 5001 bytes on.
  EXPECT_FALSE(rules.RefusesMail(mail, nullptr, 5000));
  EXPECT_TRUE(rules.RefusesMail(mail, nullptr, 5001));

  Then([] {
    // The sender was typed with a name beside it; the row shows the bare address that the dialog
    // kept.
    EXPECT_THAT(Rows(kRules), ElementsAre("Exclude\tSubject\t*private*\tann", "Route\tSender\tcleo@example.org\tann"));
  });
  Press(IDCANCEL);
  RunCommand(command::kConfigureRouteing);
  EXPECT_THAT(alerts, ElementsAre());
}

TEST_F(RulesTest, AnotherAdministratorsChangesStay) {
  const RulePlace lists{RuleTable::kMailingLists}, routeing{RuleTable::kRouteing};
  const auto list = [](const char* name) { return Rule{.list = {.name = name, .domain = "example.org"}}; };
  const auto route = [](const char* text) { return Rule{.text = text, .seats = {1}}; };
  ASSERT_TRUE(WriteRules(files(), lists, {list("birds")}));
  ASSERT_TRUE(WriteRules(files(), routeing, {route("/a/s"), route("/b/s")}));
  // The first route is removed and a list added while the sheet still holds the rules as loaded.
  Press(kRules + ButtonList::kRemove), ShowPage(kListsPage), Press(kRules + ButtonList::kAdd);
  Type(RuleDialog::kListName, "dogs"), Type(RuleDialog::kListDomain, "example.org"), Press(IDOK);
  // Plays the other administrator, who stores new rules after the sheet has loaded its own and
  // before OK.
  Then([&] {
    EXPECT_TRUE(WriteRules(files(), lists, {list("cats"), list("birds")}));
    EXPECT_TRUE(WriteRules(files(), routeing, {route("/a/s"), route("/new/s"), route("/b/s")}));
  });
  Press(IDOK);
  RunCommand(command::kConfigureRouteing);

  const Rules stored_lists = ReadRules(files(), lists).value(), stored_routes = ReadRules(files(), routeing).value();
  std::vector<std::string> names, texts;
  for (const Rule& rule : stored_lists) names.push_back(rule.list.name);
  for (const Rule& rule : stored_routes) texts.push_back(rule.text);
  // The other's "cats" keeps its place in front, and this user's "dogs" is added at the end.
  EXPECT_THAT(names, ElementsAre("cats", "birds", "dogs"));
  // "/a/s" stays removed although the other administrator's write still had it, and "/new/s" isn't
  // lost.
  EXPECT_THAT(texts, ElementsAre("/new/s", "/b/s"));
}

TEST_F(RulesTest, RefusesRulesThatWouldBeDroppedLater) {
  const struct {
    RuleTable table;
    Rule::Kind kind;
    std::string text;
  } cases[] = {
      {RuleTable::kBox, Rule::kCustom, "/unclosed"},
      {RuleTable::kEnvelope, Rule::kCustom, "/offer/s"},  // An envelope has no subject.
      {RuleTable::kContents, Rule::kSize, "0"},
      {RuleTable::kContents, Rule::kBody, " "},
      {RuleTable::kRouteing, Rule::kSubject, "*for nobody*"},
  };
  for (const auto& [table, kind, text] : cases) {
    alerts.clear();
    // OK has to be refused for Cancel to find the dialog still open. The IDCANCEL result and the
    // single alert together show that each rule is turned down once, with one message.
    Enter(kind, text), Press(IDOK), Press(IDCANCEL);
    const Rules none;
    EXPECT_EQ(RuleDialog(GetApp().main_window(), table, {}, none).DoModal(), IDCANCEL) << text;
    EXPECT_EQ(alerts.size(), 1u) << text;
  }
  // 8000 characters are as many as the field takes, yet with 99 seats the rule no longer fits.
  EXPECT_FALSE(FitsRulePage(RuleTable::kRouteing, {.text = std::string(8000, 'x'), .seats = store::Seats(99, 1)}));
}

TEST_F(RulesTest, MailingListGetsAGroupAndItsRequestsAreWritten) {
  AddList();
  EXPECT_THAT(alerts, ElementsAre(HasSubstr("Subscription email will be generated")));
  EXPECT_TRUE(IsSubscribed("!traders"));
  EXPECT_THAT(ActiveDocument()->GetTitle(), testing::ContainsRegex("[Ss]ubscribe"));
  // The list has no rule of its own, so being addressed to it must be enough for a match.
  const std::vector<std::string> header{"To: traders@example.org"};
  store::RuleHeader fields(header);
  store::MailTraits mail{};
  mail.header = &fields;
  EXPECT_THAT(files().rules->FindMailingLists(mail), ElementsAre("!traders"));

  // The capital T shows that group names are matched without regard to case.
  SendListUnsubscriptions({"!Traders"});
  // Lets the queued work finish before the group and the active window are looked at.
  Settle();
  EXPECT_FALSE(files().rules->HasMailingLists());
  EXPECT_FALSE(IsSubscribed("!traders"));
  EXPECT_THAT(ActiveDocument()->GetTitle(), testing::ContainsRegex("[Uu]nsubscribe"));
}

TEST_F(RulesTest, AListCannotHaveOneOfOurOwnAddresses) {
  store::SiteSettings online;  // those of the online program
  // Gives two mailboxes their logins, one a plain name and one a whole address, as the two are
  // checked in different ways.
  ASSERT_TRUE(files().admin->ChangeSettings(online, [](core::ProfileStore& settings) {
    settings.SetString("MAILSERVER", "1", "User", "family");
    settings.SetString("MAILSERVER", "2", "User", "dora.b@example.net");
  }));
  RefreshSeatTables();
  const Rules none;
  for (const auto& [name, domain, result] : {
           std::tuple{"Ann", "mail.example.com", IDCANCEL},
           {"family", "example.com", IDCANCEL},
           {"dora.b", "example.net", IDCANCEL},
           {"Ann", "example.org", IDOK},
           {"traders", "example.com", IDOK},
       }) {
    Type(RuleDialog::kListName, name), Type(RuleDialog::kListDomain, domain), Press(IDOK);
    // Cancel is lined up only where OK should be refused. After an accepted list it would be left
    // over for the next dialog.
    if (result == IDCANCEL) Press(IDCANCEL);
    EXPECT_EQ(RuleDialog(GetApp().main_window(), RuleTable::kMailingLists, {}, none).DoModal(), result) << domain;
  }
  // Three alerts for five lists: Ann at a foreign domain and an unknown name at a local one are
  // both allowed.
  EXPECT_THAT(alerts, ElementsAre(HasSubstr("'Ann@mail.example.com' is one of our own addresses"), HasSubstr("family@"),
                                  HasSubstr("dora.b@")));
}

TEST_F(RulesTest, WhoMayOnlySubscribeToListsChoosesNoOtherMail) {
  const RulePlace lists{RuleTable::kMailingLists};
  // An administrator's list that also takes mail by its subject, which this user must not be able
  // to change.
  const Rule admins{.kind = Rule::kSubject, .text = "[birds]*", .list = {.name = "birds", .domain = "example.org"}};
  ASSERT_TRUE(WriteRules(files(), lists, {admins}));
  RefreshSeatTables();  // or else the dialog does, and the user has all rights again
  core::GetUserRights().SignOn(GetApp().seat(), core::kSubscribeToLists);
  const auto expect_only = [](unsigned chosen) {
    Then([=] {
      for (const unsigned kind : {0u, unsigned{Rule::kEmailName}, unsigned{Rule::kSubject}, unsigned{Rule::kCustom}})
        EXPECT_EQ(IsWindowEnabled(Control(RuleDialog::kKindButtons + kind)) != 0, kind == chosen) << kind;
      EXPECT_FALSE(IsWindowEnabled(Control(RuleDialog::kKindFields + unsigned{Rule::kSubject})));
    });
  };
  // The stored kind is the one button left enabled, and even its pattern can't be edited.
  Select(kRules, 0), Press(kRules + ButtonList::kAlter), expect_only(Rule::kSubject);
  Type(RuleDialog::kListDomain, "example.net"), Press(IDOK);
  // A new list offers this user no rule at all, which is choice 0.
  Press(kRules + ButtonList::kAdd), expect_only(0);
  Type(RuleDialog::kListName, "traders"), Type(RuleDialog::kListDomain, "example.org"), Press(IDOK), Press(IDOK);
  RunCommand(command::kConfigureRouteing);

  const Rules stored = ReadRules(files(), lists).value();
  ASSERT_EQ(stored.size(), 2u);
  EXPECT_EQ(stored[0].kind, Rule::kSubject);
  // The domain is the user's new one, while the pattern came through unchanged.
  EXPECT_EQ(stored[0].text + " " + stored[0].list.domain, "[birds]* example.net");
  EXPECT_EQ(stored[1].text, "");
}

TEST_F(RulesTest, DeadLettersNeedARecipient) {
  // Tick clears the one recipient that was set, so OK is refused and the sheet has to be
  // cancelled.
  ShowPage(kDeadLetterPage), Tick(kDeadLetterSeats, 0), Press(IDOK), Press(IDCANCEL);
  RunCommand(command::kConfigureRouteing);
  EXPECT_THAT(alerts, ElementsAre(HasSubstr("At least one user")));
  // The stored recipient is still there after the refusal.
  EXPECT_THAT(files().seats->lists()->dead_letter_recipients, ElementsAre(1));
}

}  // namespace
}  // namespace mailapp
