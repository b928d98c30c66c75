// A household with its users, rules, mail and news, for tests and benchmarks: one program's view of it.
#pragma once

#include "store/admin/site_settings.h"
#include "store/delivery/mail_intake.h"
#include "store/news/group_files.h"
#include "store/rules/rule_tables.h"
#include "store/spool/news_spool.h"
#include "store/spool/testing/test_mail.h"

namespace store {

// The members are joined by pointers and references, and the owner rule captures `this`, so a
// Household has to stay where it was made. Two of them on the same folder act like two programs.
struct Household {
  explicit Household(const TestFolder& folder, RecordEngine& engine = SharedEngine())
      : mail(engine), news(engine), groups(news, folder.path(), engine), news_spool(groups, engine) {
    site.Load(
        "[ACCESS]\rDomain=example.com\rLocal=home.local\rModerateMail=moderators.example.com\r"
        "[MAILDOMAIN]\rAccept=example.com\rAccept=home.local\r");
    // Seats 1 to 3 belong to ann, ben and cleo. Mail to "both" goes to seats 1 and 2, and dead
    // letters go to cleo.
    seats.Replace({.users = {{1, "ann", "", 0}, {2, "ben", "", 0}, {3, "cleo", "", 0}},
                   .email_names = {{"ann", 1, {1}}, {"ben", 2, {2}}, {"both", 0, {1, 2}}},
                   .dead_letter_recipients = {3}});
    mail.base.SetOwnerRule([this](const MailBox& box) { return seats.OwnerFor(box.owner, box.item_owner()); });
    installation.site = &site;
    installation.seats = &seats;
    installation.rules = &rules;
    installation.mail = &mail.base;
    installation.mail_spool = &mail.spool;
    installation.news = &news;
    installation.groups = &groups;
    installation.news_spool = &news_spool;
  }

  // Expects the folder that the constructor got, since `groups` was made with its path. The boxes
  // are made for the three seats above, and the rules come last because they are read from the
  // open mail base.
  bool Create(const TestFolder& folder) {
    return mail.Create(folder) && mail.base.EnsureSeatBoxes(3) && news.Create(folder.Path("NEWSBASE"), 0, news_spool) &&
           news_spool.Create(folder.Path("NSPOOL"), news) && mail.base.RefreshRules(rules) != Refreshed::kFailed;
  }
  bool Open(const TestFolder& folder) {
    return mail.Open(folder) && news.Open(folder.Path("NEWSBASE"), 0, news_spool) &&
           news_spool.Open(folder.Path("NSPOOL"), 0, news) && mail.base.RefreshRules(rules) != Refreshed::kFailed;
  }
  // Goes from the group files to the bases, the reverse of the order in which Open takes them.
  bool Close() {
    groups.CloseIdle();
    return news_spool.Close() && news.Close() && mail.Close();
  }

  // Returns the faults of all files together; an empty list means that none was found.
  std::vector<std::string> Check() {
    std::vector<std::string> faults = mail.base.Check();
    for (const std::vector<std::string>& more : {mail.spool.Check(), news_spool.Check()})
      faults.insert(faults.end(), more.begin(), more.end());
    NewsGroup group;
    // Each round continues after the number of the group found last.
    while (news.FindNextListedGroup(group.number, group) == Found::kFound)
      if (GroupFiles::Handle file = groups.Acquire(group.number).value_or(nullptr))
        for (const std::string& fault : file->Check()) faults.push_back(fault);
    return faults;
  }

  // The order matters: `groups` is built with `news`, `news_spool` with `groups`, and `rules` with
  // `seats`.
  MailStore mail;
  NewsBase news;
  GroupFiles groups;
  NewsSpool news_spool;
  SiteSettings site;
  SeatTables seats;
  RuleTables rules{seats};
  Installation installation;
};

}  // namespace store
