// File, Configure, Email routeing: whose mail is whose, the mailing lists, and what is refused.
#include "core/app/user_rights.h"
#include "mailapp/admin/admin_commands.h"
#include "mailapp/admin/controls/tick_list.h"
#include "mailapp/admin/merge_changes.h"
#include "mailapp/admin/rules/mailing_lists.h"
#include "mailapp/admin/rules/rule_list.h"
#include "mailapp/admin/rules/strings.h"
#include "mailapp/admin/users/accounts.h"
#include "mailapp/shell/app/app_off.h"
#include "mailapp/shell/settings/settings_page.h"
#include "store/admin/admin_file.h"

namespace mailapp {
namespace {

using namespace layout;

// The routeing and list pages both use kRules, which works because each is a dialog of its own.
// The rejection page holds two lists, so its second one needs the separate range from kMoreRules.
enum : unsigned { kRouteingPage = 3000, kListsPage, kRejectionPage, kDeadLetterPage };
enum : unsigned { kRules = 3010, kMoreRules = 3030, kRecipients = 3050 };
constexpr DialogOptions kPage{.page = true, .width = 340};
constexpr int kRejectionLines = 6;

const DialogTable kRouteingTable{
    kRouteingPage,
    "Routeing",
    kPage,
    Label{"The first rule that matches decides who gets a message. Without one, it goes to the users of the email name "
          "that it was sent to, or else to the dead letter recipients."},
    RuleListFields(kRules, RuleTable::kRouteing),
};

const DialogTable kListsTable{
    kListsPage,
    "Mailing lists",
    kPage,
    Label{"Messages from these lists are kept like the articles of a newsgroup, and never stay on the mail server. "
          "They are deleted here after the time under 'Expire after' (File, Configure, Newsgroups). "
          "To read a list, add its group, which is named with a '!' in front, to a newsstand."},
    RuleListFields(kRules, RuleTable::kMailingLists),
};

// For the second of two lists, whose buttons would repeat the letters of the first.
Part WithoutMnemonics(Part part) {
  // Works through the nested parts too, since the buttons lie below the part that RuleListFields
  // returns.
  std::erase(part.text, '&');
  for (Part& inner : part.parts) inner = WithoutMnemonics(std::move(inner));
  return part;
}

const DialogTable kRejectionTable{
    kRejectionPage,
    "Rejection",
    kPage,
    Label{"In each list, the first rule that matches decides. Without one, the message is accepted."},
    Group{"By addr&esses", RuleListFields(kRules, RuleTable::kEnvelope, kRejectionLines)},
    Group{"By &contents", WithoutMnemonics(RuleListFields(kMoreRules, RuleTable::kContents, kRejectionLines))},
};

const DialogTable kDeadLetterTable{
    kDeadLetterPage,
    "Dead letter recipients",
    kPage,
    Label{"Messages that no rule routes, and that are not for one of our email names, go to the ticked &users:"},
    TickListField(kRecipients),
};

// A list of the installation's rules on a page.
struct SiteRules {
  // The members are built in the order of their declaration, and the list is given a reference to
  // the rules, so `rules` must stay declared before `list`. The rules are loaded before the page
  // is shown.
  SiteRules(uikit::FieldOwner& page, unsigned id, RuleTable table) : place{table}, rules(table), list(page, id, rules) {
    rules.Load(place);
  }
  bool Save() { return rules.Save(place); }  // The base reports a failure.

  const RulePlace place;
  RuleList rules;
  ButtonList list;
};

class RulesPage : public SettingsPage {
 public:
  RulesPage(CPropertySheet& sheet, unsigned number, RuleTable table)
      : SettingsPage(sheet, number), rules_(*this, kRules, table) {}

  // The list's buttons get each command first; what they don't take goes on to the page.
  bool OnCmdMsg(const Command& command) override {
    return rules_.list.OnCmdMsg(command) || SettingsPage::OnCmdMsg(command);
  }
  void Apply() override { rules_.Save(); }

 protected:
  SiteRules rules_;
};

class ListsPage : public RulesPage {
 public:
  explicit ListsPage(CPropertySheet& sheet) : RulesPage(sheet, kListsPage, RuleTable::kMailingLists) {}

  void Apply() override {
    // Compares what this user loaded with what this user left, not with the merged rules in the
    // store. Lists that someone else added meanwhile therefore open no second round of mail here.
    // An untouched list also saves with success, but then both sides are equal and nothing
    // follows.
    if (rules_.Save()) FollowListChanges(rules_.rules.loaded_rules(), rules_.rules.rules());
  }
};

class RejectionPage : public RulesPage {
 public:
  explicit RejectionPage(CPropertySheet& sheet) : RulesPage(sheet, kRejectionPage, RuleTable::kEnvelope) {}

  bool OnCmdMsg(const Command& command) override {
    return by_contents_.list.OnCmdMsg(command) || RulesPage::OnCmdMsg(command);
  }
  void Apply() override {
    // The two lists are separate tables with separate writes, so a failure of the first doesn't
    // keep the second from being stored.
    RulesPage::Apply();
    by_contents_.Save();
  }

 private:
  SiteRules by_contents_{*this, kMoreRules, RuleTable::kContents};
};

class DeadLetterPage : public SettingsPage {
 public:
  explicit DeadLetterPage(CPropertySheet& sheet) : SettingsPage(sheet, kDeadLetterPage) {}

  void Apply() override {
    const store::Installation& files = GetApp().installation();
    store::Seats seats = recipients_.GetSeats();
    // Unchanged ticks end here, before the tables are read again, so a page that was merely looked
    // at can't overwrite another administrator's choice.
    if (seats == before_) return;
    RefreshSeatTables();
    // The fresh tables hold what others stored while the sheet was open, and the user's changes
    // since before_ are merged into that. If the merge leaves nobody, nothing is written, which
    // keeps the rule that the page itself enforces: dead letters have at least one recipient.
    seats = MergeChanges(std::move(seats), before_, files.seats->lists()->dead_letter_recipients);
    if (!seats.empty() && files.admin->WriteDeadLetterRecipients(seats)) RefreshSeatTables();
  }

 private:
  void GetInvalidControl(uikit::InvalidField& invalid) override {
    if (recipients_.GetSeats().empty()) recipients_.SetError(invalid, text::kRouteingTitle, text::kTickDeadLetterSeats);
  }

  // Must stay declared ahead of recipients_, which is built from it.
  const store::Seats before_ = GetApp().installation().seats->lists()->dead_letter_recipients;
  SeatList recipients_{*this, kRecipients, SeatList::Shows::kUsers, before_};
};

}  // namespace

void ConfigureRouteing(HWND owner) {
  // Comes first because the dead letter page copies its starting ticks from these tables when it
  // is built.
  RefreshSeatTables();
  const bool has_all_pages = core::GetUserRights().Has(core::kAdministrateRouteing);
  uikit::XPropertySheet sheet(text::kRouteingTitle, owner);
  std::vector<std::unique_ptr<SettingsPage>> pages;
  if (has_all_pages) pages.push_back(std::make_unique<RulesPage>(sheet, kRouteingPage, RuleTable::kRouteing));
  // The one page that doesn't need the right to administrate routeing. Without that right it is
  // the whole sheet.
  pages.push_back(std::make_unique<ListsPage>(sheet));
  if (has_all_pages) {
    pages.push_back(std::make_unique<RejectionPage>(sheet));
    pages.push_back(std::make_unique<DeadLetterPage>(sheet));
  }
  // The sheet is given bare pointers, so `pages` has to keep its elements until DoModal is over
  // and Apply has run.
  for (const auto& page : pages) sheet.AddPage(page.get());
  if (sheet.DoModal() != IDOK) return;
  for (const auto& page : pages) page->Apply();
}

}  // namespace mailapp
