/*
 * Loads hand-made rules the way a mail base does and checks seats, boxes, mailing lists and
 * refusals against small tables of cases. The fixture sets up three users, a workgroup and a
 * dead-letter recipient, and its helpers build the stored form of a rule. Rules are listed in an
 * order that matters, since many cases turn on which one comes first. The last test does the same
 * for KillRules, which needs no fixture.
 */
#include "store/rules/rule_tables.h"

#include <gtest/gtest.h>

#include "core/base/testing/scripted_prompts.h"
#include "core/base/text.h"
#include "store/records/id_list.h"
#include "store/rules/kill_rules.h"

namespace store {
namespace {

using namespace mail_rule;
using Boxes = std::vector<std::uint32_t>;

// Writes what AddSeatRule takes apart: a count in two bytes, the seats, then the pattern.
std::string ForSeats(const Seats& seats, std::string_view text) {
  std::string record(2, '\0');
  StoreLittle(record.data(), static_cast<std::uint16_t>(seats.size()));
  AppendIds(record, seats);
  return record.append(text);
}

class RuleTablesTest : public testing::Test {
 protected:
  struct Stored {
    std::uint32_t owner;
    std::uint16_t seat;
    RuleText rule;
  };

  void SetUp() override {
    // "info" names the workgroup 0xC000 and also its member 3, so expanding it must give 3 and 4
    // without a repeat. Seat 4 gets the dead letters.
    seats.Replace({.users = {{1, "ann", "", 0}, {3, "bob", "", 0}, {4, "cat", "", 0}},
                   .email_names = {{"ann", 1, {1}}, {"info", 0xC000, {0xC000, 3}}},
                   .workgroups = {{0xC000, "sales", 0, {3, 4}}},
                   .dead_letter_recipients = {4}});
  }
  void Load(const std::vector<Stored>& stored, const std::vector<std::pair<std::uint16_t, std::uint32_t>>& boxes = {}) {
    rules.BeginRules();
    for (const Stored& rule : stored) rules.AddRule(rule.owner, rule.seat, rule.rule);
    for (auto [seat, box] : boxes) rules.AddDefaultBox(seat, box);
    rules.EndRules();
  }
  // A flag of 1 makes the rule exclude its seats.
  static Stored Route(std::uint8_t flag, const Seats& to, std::string_view text, std::uint8_t kind = kEmailName) {
    return {RuleSink::kRouteing, 0, {kind, flag, 0, ForSeats(to, text)}};
  }
  // For seat 3 throughout. Here a flag of 1 files into the box and 0 keeps it out.
  static Stored Box(std::uint32_t box, std::uint8_t flag, std::string text, std::uint8_t kind = kSubject) {
    return {box, 3, {kind, flag, 0, std::move(text)}};
  }

  ScriptedPrompts prompts;
  // Must be declared before `rules`, which keeps a reference to it.
  SeatTables seats;
  RuleTables rules{seats};
};

TEST_F(RuleTablesTest, RouteToSeats) {
  // "/broken" lacks its closing slash and is left out. Seat 9 belongs to no user, so "SALES"
  // yields only 3 and 4. Seat 3 is given two default boxes, of which 31 wins, and seat 4 has none,
  // hence the 0.
  Load({Route(1, {3}, "info"), Route(0, {3, 4}, "info"), Route(0, {0xC000, 4, 9}, "sales*"), Route(0, {1}, "sales"),
        Route(0, {4}, "/broken", kCustom), Route(0, {1, 4}, "/trade/s", kCustom)},
       {{1, 10}, {3, 30}, {3, 31}});
  // Only the broken rule is reported, and EndRules has done so before it returns.
  EXPECT_EQ(prompts.shown.size(), 1u);
  struct {
    std::string_view user, subject;
    bool dead_letter_allowed;
    Seats seats;
    Boxes boxes;
  } cases[] = {
      {"SALES", "", true, {3, 4}, {31, 0}},
      {"info", "", true, {3, 4}, {31, 0}},  // the rule that names an excluded
                                            // seat is skipped: by the e-mail name
      {"Ann", "", true, {1}, {10}},
      {"ann", "trade", true, {1, 4}, {10, 0}},
      {"nobody", "", true, {4}, {0}},
      {"nobody", "", false, {}, {}},
  };
  for (const auto& c : cases) {
    MailTraits mail;
    mail.user = c.user;
    mail.subject = c.subject;
    MailRoute route = rules.Route(mail, c.dead_letter_allowed);
    EXPECT_EQ(route.seats, c.seats) << c.user;
    EXPECT_EQ(route.boxes, c.boxes) << c.user;
  }
}

TEST_F(RuleTablesTest, FileIntoBoxes) {
  // "plan: secret" meets the exclusion of box 7 first, so the last "*plan*" rule for that box
  // isn't tried and 5 and 6 remain. "lunch" matches nothing and goes to the default box 30, or as
  // a dead letter to both 6 and 8.
  Load({Box(5, 1, "plan*"), Box(6, 1, "*plan*"), Box(7, 0, "*secret*"), Box(7, 1, "*plan*"),
        Box(6, 1, "", kDeadLetters), Box(8, 1, "", kDeadLetters)},
       {{3, 30}});
  struct {
    std::string_view subject;
    bool dead_letter;
    Boxes boxes;
  } cases[] = {
      {"Plan B", false, {5, 6, 7}}, {"plan: secret", false, {5, 6}}, {"lunch", false, {30}},
      {"Plan B", true, {6}},        {"lunch", true, {6, 8}},
  };
  for (const auto& c : cases) {
    MailTraits mail;
    mail.subject = c.subject;
    EXPECT_EQ(rules.FileToBoxes(3, mail, c.dead_letter), c.boxes) << c.subject << c.dead_letter;
  }
}

TEST_F(RuleTablesTest, FindMailingLists) {
  using namespace std::string_literals;
  // The s suffix keeps the NULs inside the text, where a plain literal would end at the first. The
  // list "c++.talk" has no rule of its own and gets the built-in one; "by-subject" brings a
  // pattern for the subject.
  Load({{RuleSink::kMailingLists, 0, {kCustom, 0, 0, "\0c++.talk\0example.com\0\0"s}},
        {RuleSink::kMailingLists, 0, {kSubject, 0, 0, "\0by-subject\0example.org\0note\0*[traders]*"s}}});
  for (auto [header, from, subject, lists] : {
           // In "my-c++.talk" a hyphen stands before the name, where the rule wants a comma, white
           // space or "<". "cxx.talk" would match if the name weren't escaped.
           std::tuple{"Cc: C++ <C++.Talk@example.com>", "<>", "", "!c++.talk"},
           std::tuple{"To: ann@example.com,\n\tC++ <c++.talk@example.com>", "<>", "", "!c++.talk"},
           std::tuple{"Resent-To: a@example.org,c++.talk@example.com", "<>", "", "!c++.talk"},
           std::tuple{"To: my-c++.talk@example.com", "<>", "", ""},
           std::tuple{"To: cxx.talk@example.com", "<>", "", ""},
           std::tuple{"To: ann@example.com", "<owner-c++.talk@example.com>", "", "!c++.talk"},
           std::tuple{"To: ann@example.com", "<c++.talk-request@example.com>", "", "!c++.talk"},
           std::tuple{"To: ann@example.com", "<bob@example.com>", "Re: [Traders] news", "!by-subject"},
       }) {
    std::vector<std::string> lines{"Subject: x"};
    // Cuts the folded "To:" into two lines, so that case passes only if RuleHeader joins them
    // again.
    for (std::string text = header; !text.empty();) lines.push_back(core::CutToken(text, '\n'));
    MailTraits mail;
    mail.envelope_from = from;
    mail.subject = subject;
    RuleHeader fields(lines);
    mail.header = &fields;
    std::vector<std::string> found = rules.FindMailingLists(mail);
    EXPECT_EQ(found.empty() ? "" : found.front(), lists) << header << from;
  }
  EXPECT_EQ(rules.FindMailingList("BY-subject")->note, "note");
}

TEST_F(RuleTablesTest, RefuseAtTheDoor) {
  auto envelope = [](std::uint8_t kind, std::uint8_t flag, std::string text) {
    // Any page from kFirstEnvelopePage up holds envelope rules, not just the first.
    return Stored{RuleSink::kFirstEnvelopePage + 1, 0, {kind, flag, 0, std::move(text)}};
  };
  auto contents = [](std::uint8_t kind, std::uint8_t flag, std::string text) {
    return Stored{RuleSink::kFirstMailPage, 0, {kind, flag, 0, std::move(text)}};
  };
  Load({envelope(kEnvelopeSender, 1, "@example.com>"), envelope(kEnvelopeSender, 0, "spam"),
        envelope(kUnknownRecipient, 0, ""), contents(kSender, 1, "Ann <ann@example.com>"), contents(kSubject, 0, "win"),
        contents(kBody, 0, "viagra"), contents(kSize, 0, "0"), contents(kSize, 0, "5000")});
  // The first rule accepts example.com, so neither "spam" nor the unknown name is reached.
  EXPECT_FALSE(rules.RefusesRecipient("nobody", "nobody@example.com", "<spam@example.com>"));
  EXPECT_TRUE(rules.RefusesRecipient("ann", "ann@example.com", "<x@spam.example>"));
  EXPECT_TRUE(rules.RefusesRecipient("nobody", "nobody@example.com", "<>"));
  EXPECT_FALSE(rules.RefusesRecipient("ann", "ann@example.com", "<>"));
  EXPECT_FALSE(rules.RefusesRecipient("Postmaster", "postmaster@example.com", "<x@spam.example>"));
  MailTraits mail;
  mail.subject = "Win a car";
  // The sender is empty and doesn't match, so the subject decides. With Ann as the sender below,
  // her rule comes first and accepts the same mail.
  EXPECT_TRUE(rules.RefusesMail(mail, nullptr, 10));
  mail.from = "ann@example.com";
  EXPECT_FALSE(rules.RefusesMail(mail, nullptr, 10));
  mail.from = mail.subject = "";
  // The rule on the body refuses but has no body to look at, so it stays open. The size rule of
  // "0" was dropped; otherwise 5000 would be refused here.
  EXPECT_FALSE(rules.RefusesMail(mail, nullptr, 5000));
  EXPECT_TRUE(rules.RefusesMail(mail, nullptr, 5001));
}

TEST(KillRules, TheFirstOfTheGroupDecides) {
  KillRules rules;
  KillRules::List list;
  // The third value is the group that a rule belongs to. Group 7 has three rules, on sender,
  // subject and size, and group 8 has one on the name.
  for (const RuleText& text : {RuleText{1, 0, 7, "Ann <ann@example.com>"}, RuleText{2, 1, 7, "win"},
                               RuleText{3, 0, 7, "100"}, RuleText{4, 0, 8, "/bob/n"}}) {
    std::optional<KillRule> rule = KillRule::FromText(text);
    ASSERT_TRUE(rule);
    EXPECT_EQ(rule->ToText().kind, text.kind);
    list.push_back(*rule);
  }
  EXPECT_FALSE(KillRule::FromText({5, 0, 7, "x"}));
  EXPECT_FALSE(KillRule::FromText({3, 0, 7, "many"}));
  rules.Replace(list);
  RuleFields fields;
  fields.Add('a', "ANN@example.com");
  fields.Add('s', "Winter");
  fields.Add('n', "Bob");
  // Both the sender and "win" match, and the sender's rule comes first. Without a sender, as in
  // `other` below, the subject's rule decides and accepts.
  EXPECT_EQ(rules.Decide(7, fields, 1), KillRules::kKill);
  EXPECT_EQ(rules.Decide(8, fields, 1), KillRules::kKill);
  EXPECT_EQ(rules.Decide(9, fields, 1), KillRules::kKeep);
  RuleFields other;
  other.Add('s', "Winter");
  EXPECT_EQ(rules.Decide(7, other, 1), KillRules::kAccept);
  RuleFields plain;
  // The limit itself is still kept, and one more is killed.
  EXPECT_EQ(rules.Decide(7, plain, 100), KillRules::kKeep);
  EXPECT_EQ(rules.Decide(7, plain, 101), KillRules::kKill);
}

}  // namespace
}  // namespace store
