// A household with its users, rules, mail and news, for tests of what is delivered to it.
#pragma once

#include <gtest/gtest.h>

#include "core/base/scripted_prompts.h"
#include "store/admin/site_settings.h"
#include "store/delivery/mail_intake.h"
#include "store/news/group_files.h"
#include "store/rules/rule_tables.h"
#include "store/spool/news_spool.h"
#include "store/spool/test_mail.h"

namespace store {

// One program's view of it.
struct Household {
  // The members are built in the order of their declaration, which must keep `news` before
  // `groups`, `groups` before `news_spool`, and `seats` before `rules`. `installation` points to
  // members of this object, so a copy of a Household would still point into the first one.
  explicit Household(const TestFolder& folder, RecordEngine& engine = SharedEngine())
      : mail(engine), news(engine), groups(news, folder.path(), engine), news_spool(groups, engine) {
    site.Load(
        "[ACCESS]\rDomain=example.com\rLocal=home.local\rModerateMail=moderators.example.com\r"
        "[MAILDOMAIN]\rAccept=example.com\rAccept=home.local\r");
    // Mail for "both" goes to seats 1 and 2. Cleo, on seat 3, gets the dead letters.
    seats.Replace({.users = {{1, "ann", "", 0}, {2, "ben", "", 0}, {3, "cleo", "", 0}},
                   .email_names = {{"ann", 1, {1}}, {"ben", 2, {2}}, {"both", 0, {1, 2}}},
                   .dead_letter_recipients = {3}});
    installation.site = &site;
    installation.seats = &seats;
    installation.rules = &rules;
    installation.mail = &mail.base;
    installation.mail_spool = &mail.spool;
    installation.news = &news;
    installation.groups = &groups;
    installation.news_spool = &news_spool;
  }

  // Each step runs only if those before it succeeded. The mail base comes first because the boxes
  // of the three seats and the rules are kept in it.
  bool Create(const TestFolder& folder) {
    return mail.Create(folder) && mail.base.EnsureSeatBoxes(3) && news.Create(folder.Path("NEWSBASE"), 0, news_spool) &&
           news_spool.Create(folder.Path("NSPOOL"), news) && mail.base.RefreshRules(rules);
  }
  // Unlike Create it makes no boxes, as they are already in the stored base.
  bool Open(const TestFolder& folder) {
    return mail.Open(folder) && news.Open(folder.Path("NEWSBASE"), 0, news_spool) &&
           news_spool.Open(folder.Path("NSPOOL"), 0, news) && mail.base.RefreshRules(rules);
  }
  // Idle group files are closed first, then the stores in the reverse of the order in which they
  // were opened. The first failure leaves the rest open.
  bool Close() {
    groups.CloseIdle();
    return news_spool.Close() && news.Close() && mail.Close();
  }

  std::vector<std::string> Check() {
    std::vector<std::string> faults = mail.base.Check();
    for (const std::vector<std::string>& more : {mail.spool.Check(), news_spool.Check()})
      faults.insert(faults.end(), more.begin(), more.end());
    NewsGroup group;
    // `group` is both the place to go on from and the result, so each pass continues after the
    // group found last.
    while (news.FindNextListedGroup(group.number, group) == Found::kFound)
      if (GroupFiles::Handle file = groups.Acquire(group.number).value_or(nullptr))
        for (const std::string& fault : file->Check()) faults.push_back(fault);
    return faults;
  }

  MailStore mail;
  NewsBase news;
  GroupFiles groups;
  NewsSpool news_spool;
  SiteSettings site;
  SeatTables seats;
  RuleTables rules{seats};
  Installation installation;
};

class HouseholdFixture : public testing::Test {
 protected:
  using Texts = std::vector<std::string>;

  void SetUp() override {
    KitNewInstallation();
    ASSERT_TRUE(home.Create(folder));
  }
  // Every test ends with a check of all stores. One that causes prompts must take them out of
  // `shown` itself.
  void TearDown() override {
    EXPECT_EQ(home.Check(), Texts());
    EXPECT_TRUE(prompts.shown.empty());
  }

  // Returns 0 if the seat has no box.
  std::uint32_t BoxOf(std::uint16_t seat) {
    std::vector<MailBox> boxes = home.mail.base.GetSeatBoxes(seat).value();
    return boxes.empty() ? 0 : boxes.front().id;
  }
  // Each copy as "state seat box flags", with the seat whose default box it is.
  Texts Copies(std::uint32_t message) {
    Texts copies;
    EXPECT_TRUE(home.mail.base.VisitItems(message, [&](StoredRecord& record) {
      ItemRecord item(record.bytes);
      static constexpr const char* kStates[] = {"in", "pending", "", "", "filed", "out", "waste"};
      // The table starts at state 13: 13 is "in", 14 "pending", 17 "filed", 18 "out" and 19
      // "waste". A new copy in Ann's default box reads "in 1 box1".
      std::string text = kStates[static_cast<int>(item.state().value()) - 13] + (" " + std::to_string(item.seat()));
      // A box that is nobody's default isn't mentioned. Box 0 is ruled out first, since BoxOf
      // returns 0 for a seat without boxes and would seem to match.
      for (std::uint16_t seat : {1, 2, 3})
        if (item.box() != 0 && item.box() == BoxOf(seat)) text += " box" + std::to_string(seat);
      if (item.flags()) text += " " + std::to_string(item.flags());
      copies.push_back(text);
      return true;
    }));
    return copies;
  }

  ScriptedPrompts prompts;
  // The folder must be declared before `home`, which is built from it and destroyed before it.
  TestFolder folder;
  Household home{folder};
};

}  // namespace store
