/*
 * Runs the dialogs of users, workgroups and email names against real store files and checks what
 * is stored, shown and refused. Presses, typed text and Then steps are lined up first and play
 * once RunCommand opens the dialog, so their order has to match the dialogs that open and close on
 * the way. The fixture's user is ann with number 1, and others are added as needed. Some tests
 * write to the files directly between steps, to act as another station or as the online program.
 */
#include <bit>
#include <fstream>

#include "mailapp/admin/controls/button_list.h"
#include "mailapp/admin/ratings/rating_fields.h"
#include "mailapp/admin/ratings/rating_services_dialog.h"
#include "mailapp/admin/rules/stored_rules.h"
#include "mailapp/admin/testing/admin_fixture.h"
#include "mailapp/admin/users/accounts.h"
#include "mailapp/admin/users/seat_fields.h"
#include "mailapp/admin/users/user_dialog.h"
#include "mailapp/shell/frame/frame_off.h"
#include "mailapp/windows/trays/mail_tray_view.h"
#include "store/admin/site_settings.h"
#include "store/setup/store_check.h"

namespace mailapp {
namespace {

using store::AdminEntry;
using testing::ElementsAre;
using testing::HasSubstr;

// Ids of the lists and fields that the dialogs keep to themselves. They must follow the enums
// there: kUsers is one above the dialog's 2780.
constexpr unsigned kUsers = 2781, kWorkgroups = 2870, kGroupName = 2861, kMembers = 2863, kRatings = 2864;
constexpr unsigned kNames = 2901, kEmailName = 2921, kNameSeats = 2922;

class UsersTest : public AdminFixture {
 protected:
  static void TypePassword(const std::string& password) {
    Type(UserDialog::kPassword, password), Type(UserDialog::kPasswordAgain, password);
  }
  // The first OK closes the details, the second the list. Returns the entry as stored, with the
  // number it was given.
  AdminEntry AddUser(const std::string& name, const std::string& password = "sesame") {
    Press(kUsers + ButtonList::kAdd), Type(UserDialog::kName, name), Type(UserDialog::kFullName, "A Guest");
    TypePassword(password), Press(IDOK), Press(IDOK);
    RunCommand(command::kConfigureUsers);
    return Entry(name);
  }
  AdminEntry AddFamily() {
    // Row 0 of the members is ann, so the workgroup starts with user 1.
    Press(kWorkgroups + ButtonList::kAdd), Type(kGroupName, "family"), Tick(kMembers, 0), Press(IDOK), Press(IDOK);
    RunCommand(command::kConfigureWorkgroups);
    return Entry("family", AdminEntry::kWorkgroup);
  }
  bool SignsOn(std::string_view name, std::string_view password) {
    std::uint16_t user = 0;
    return files().admin->CheckSignOn(name, password, user) == store::Found::kFound;
  }
  // A command line carries no password, so the guest must have none.
  bool RestartAsGuest() {
    // The folder is that of number 2, so the guest must be the first user added.
    core::ProfileFile(paths.UserFolder(2) + "LARKMOOR.INI").SetBool("TIPS", {}, "ShowTips", false);
    return Exit() && Start({"guest,," + paths.admin + "," + paths.mail + "," + paths.news + ","});
  }
};

TEST_F(UsersTest, PasswordChangesOnlyWhenItIsTypedAnew) {
  const AdminEntry guest = AddUser("guest");
  // Adding a user also made a mail box.
  EXPECT_EQ(files().mail->GetSeatBoxes(guest.number)->size(), 1u);
  const auto alter = [&](const std::function<void()>& steps) {
    // The list goes by number: row 0 is ann, row 1 the guest. `steps` must close the details
    // dialog itself; the last OK closes the list.
    Select(kUsers, 1), Press(kUsers + ButtonList::kAlter), steps(), Press(IDOK);
    RunCommand(command::kConfigureUsers);
  };

  // With the password fields untouched, the placeholder comes back and the stored password stays.
  alter([] { Type(UserDialog::kNotes, "Stays till May"), Press(IDOK); });
  // "other" differs from the placeholder in the second field, so the first OK is refused and both
  // fields are reset. The second OK then keeps "sesame".
  alter([] { Type(UserDialog::kPassword, "other"), Press(IDOK), Press(IDOK); });
  EXPECT_THAT(alerts, ElementsAre(HasSubstr("not the same")));
  EXPECT_TRUE(SignsOn("guest", "sesame"));

  alter([] { TypePassword("other"), Press(IDOK); });
  EXPECT_TRUE(SignsOn("guest", "other"));
  EXPECT_FALSE(SignsOn("guest", "sesame"));

  // Disabling the sign on dialog stores an empty password. The notes from the first step must
  // survive all these changes.
  alter([] { Press(UserDialog::kWithoutDialog), Press(IDOK); });
  EXPECT_TRUE(SignsOn("guest", "") && Entry("guest").signs_on_alone);
  EXPECT_EQ(Entry("guest").notes, "Stays till May");

  alter([] {
    Press(UserDialog::kWithPassword);
    // Choosing the password button must lead straight into the password field.
    Then([] { EXPECT_EQ(GetFocus(), Control(UserDialog::kPassword)); });
    Press(IDCANCEL);
  });
}

TEST_F(UsersTest, RenamedUserWritesUnderTheNewNameAndIsNotAskedAtTheNextStart) {
  const auto online_settings = [] {
    // Opened anew for each use, so that it shows what the program has written meanwhile.
    return core::ProfileFile(store::GetOnlineSettingsPath(), core::ProfileFile::Access::kOpenForEachUse);
  };
  // The online settings hold the user's name too, and it has to follow the renaming.
  online_settings().SetString("PATHS", "", "Name1", GetApp().user_name());
  Press(kUsers + ButtonList::kAlter), Type(UserDialog::kName, "annie"), Press(IDOK), Press(IDOK);
  RunCommand(command::kConfigureUsers);
  EXPECT_EQ(box().identity().sender, "annie");
  // Taking the alerts out leaves the list empty for the second renaming below.
  EXPECT_THAT(std::exchange(alerts, {}), ElementsAre(HasSubstr("carry the email name annie in place of ann")));
  EXPECT_EQ(online_settings().GetString("PATHS", "", "Name1"), "annie");
  ASSERT_TRUE(Restart());
  EXPECT_EQ(GetApp().user_name(), "annie");
  EXPECT_EQ(box().identity().sender, "annie");

  // Friends still write to the old address. She can have that name back.
  Receive("Hello");
  EXPECT_EQ(box().record().items, 1u);
  // "ann" is still an email name of user 1, so the check of names doesn't count it as taken by
  // somebody else.
  Press(kUsers + ButtonList::kAlter), Type(UserDialog::kName, "ann"), Press(IDOK), Press(IDOK);
  RunCommand(command::kConfigureUsers);
  EXPECT_THAT(alerts, ElementsAre(HasSubstr("carry the email name ann in place of annie")));
  EXPECT_EQ(Entry("ann").number, 1);
  // After the way back, the name in between goes on receiving her mail.
  EXPECT_EQ(files().seats->FindEmailName("annie")->seats, store::Seats{1});
}

TEST_F(UsersTest, ChangedRightsOfTheSignedOnUserHoldAtOnce) {
  Press(kUsers + ButtonList::kAlter);
  Then([] {
    // Sent to the box itself: 0 takes the tick away.
    SendMessage(Control(kFirstRight + std::countr_zero(unsigned{core::kAdministrateNewsgroups})), BM_SETCHECK, 0);
  });
  Press(IDOK), Press(IDOK);
  RunCommand(command::kConfigureUsers);
  // The menu follows without a new start, since storing a user renews the rights of the one signed
  // on.
  EXPECT_FALSE(IsEnabled(command::kConfigureNewsgroups));
}

TEST_F(UsersTest, AnotherDomainOfTheHouseholdHoldsAtOnce) {
  const std::string provider = files().site->values().provider;
  store::SiteSettings online;  // those of the online program
  // Changed through separate settings, so the running program still has its old values until the
  // notice below.
  ASSERT_TRUE(files().admin->ChangeSettings(
      online, [&](core::ProfileStore& settings) { settings.SetString("ACCESS", provider, "Domain", "example.net"); }));
  GetApp().frame().QueueMailNotice();
  // Lets the queued notice be handled before the identity is looked at.
  Settle();
  EXPECT_EQ(box().identity().reply_to, "Ann Example <ann@example.net>");
}

TEST_F(UsersTest, UserWithoutRightsChangesOnlyTheirOwnDetails) {
  AdminEntry guest = AddUser("guest", "");
  guest.rights |= core::kMakeEmailNames;
  // No password is given, so the stored one, here an empty one, stays.
  ASSERT_TRUE(StoreUser(guest, {}));
  // "sales" goes to ann, who is row 0 of the ticks.
  Press(kNames + ButtonList::kAdd), Type(kEmailName, "sales"), Tick(kNameSeats, 0), Press(IDOK), Press(IDOK);
  RunCommand(command::kConfigureEmailNames);
  ASSERT_TRUE(RestartAsGuest());
  EXPECT_FALSE(IsEnabled(command::kConfigureWorkgroups));

  // The short form opens without the list, so a single OK ends it.
  Type(UserDialog::kFullName, "Gus"), Press(IDOK);
  RunCommand(command::kConfigureUsers);
  EXPECT_EQ(Entry("guest").rights, guest.rights);
  EXPECT_EQ(box().identity().full_name, "Gus");

  // Neither another's email name nor a user's name can be taken over, nor mail that is for everybody.
  ASSERT_TRUE(WriteRules(files(), {RuleTable::kMailingLists}, {{.list = {.name = "cooks", .domain = "example.com"}}}));
  store::SiteSettings online;  // those of the online program
  ASSERT_TRUE(files().admin->ChangeSettings(online, [](core::ProfileStore& settings) {
    // Makes "family" the login of a mailbox, which the guest must not claim as an email name.
    settings.SetString("MAILSERVER", "1", "User", "family@example.com");
  }));
  Then([] { EXPECT_FALSE(IsWindowEnabled(Control(kNames + ButtonList::kAlter))); });
  Press(kNames + ButtonList::kAdd);
  // The dialog stays open after each refusal, so the next name is typed over the last. "Sales" and
  // "ann" are taken, "Cooks" is a list and "Family" a login; "gus" passes and closes it. The OK
  // after the loop closes the list.
  for (const char* name : {"Sales", "ann", "Cooks", "Family", "gus"}) Type(kEmailName, name), Press(IDOK);
  Press(IDOK);
  RunCommand(command::kConfigureEmailNames);
  EXPECT_THAT(alerts, ElementsAre(HasSubstr("already"), HasSubstr("already"), HasSubstr("mailing list"),
                                  HasSubstr("login of a mailbox")));
  EXPECT_THAT(files().seats->FindEmailName("sales")->seats, ElementsAre(1));
  // The guest couldn't tick anybody, so the new name is theirs alone.
  EXPECT_THAT(files().seats->FindEmailName("gus")->seats, ElementsAre(guest.number));
}

TEST_F(UsersTest, OnlyAnAdministratorGivesOrTakesThatRight) {
  AdminEntry guest = AddUser("guest", "");
  // With no other administrator, not even ann herself may give up the right.
  EXPECT_FALSE(MayChangeAdministrator(Entry("ann")));  // the last one
  EXPECT_TRUE(MayChangeAdministrator(guest));
  guest.rights |= core::kAlterUsers;
  ASSERT_TRUE(StoreUser(guest, {}));
  ASSERT_TRUE(RestartAsGuest());

  Select(kUsers, 1), Press(kUsers + ButtonList::kAlter);
  // The message ticks the box even though it is disabled, so this shows that storing ignores it
  // too.
  Then([] { SendMessage(Control(kFirstRight), BM_SETCHECK, 1); });
  Press(IDOK), Press(IDOK);
  RunCommand(command::kConfigureUsers);
  EXPECT_EQ(Entry("guest").rights, guest.rights);
  EXPECT_EQ(RemoveSeat(Entry("ann")), Obstacle::kIsAdministrator);
}

TEST_F(UsersTest, OnlyAnAdministratorSetsAnAdministratorsPassword) {
  AdminEntry guest = AddUser("guest", ""), other = AddUser("other");
  guest.rights |= core::kAlterUsers;
  ASSERT_TRUE(StoreUser(guest, {}));
  ASSERT_TRUE(RestartAsGuest());

  Select(kUsers, 0);
  // Row 0 is ann, an administrator, whom the guest may not alter.
  Then([] { EXPECT_FALSE(IsWindowEnabled(Control(kUsers + ButtonList::kAlter))); });
  // This one becomes an administrator while the dialog is open.
  Select(kUsers, 2), Press(kUsers + ButtonList::kAlter), TypePassword("mine");
  // Runs after the password is typed and before OK. It writes to the file behind the dialog's
  // back, as another station would.
  Then([&] {
    other.rights |= core::kAdministrator;
    EXPECT_TRUE(files().admin->WriteUser(other));
  });
  // The first OK is refused, Cancel leaves the details and the last OK closes the list.
  Press(IDOK), Press(IDCANCEL), Press(IDOK);
  RunCommand(command::kConfigureUsers);
  EXPECT_THAT(alerts, ElementsAre(HasSubstr("is an administrator")));
  // The refusal came before anything was stored, so the former password still works.
  EXPECT_TRUE(SignsOn("other", "sesame"));
}

TEST_F(UsersTest, UserStaysWhileSignedOn) {
  const AdminEntry guest = AddUser("guest");
  // A second handle on the same admin file stands for another station where the guest is signed
  // on.
  store::AdminFile session;
  ASSERT_TRUE(session.Open(paths.AdminFile(), store::IndexedFile::kCommit));
  ASSERT_TRUE(session.ClaimUserSlot(guest.number));
  EXPECT_EQ(RemoveSeat(guest), Obstacle::kIsSignedOn);
  // Closing the file gives up the claimed slot, and nothing else is in the way of the removal.
  ASSERT_TRUE(session.Close());
  EXPECT_EQ(RemoveSeat(guest), Obstacle::kNone);
}

TEST_F(UsersTest, UserStaysWhileThereIsMailAndTheNumberIsNotUsedAgain) {
  const AdminEntry guest = AddUser("guest");
  EXPECT_EQ(RemoveSeat(Entry("ann")), Obstacle::kIsSelf);
  // The guest is the sole recipient of dead letters, so the removal has to leave them to somebody
  // else.
  ASSERT_TRUE(files().admin->WriteDeadLetterRecipients({guest.number}));
  const items::MessageItem mail = Receive("Hello");
  store::MailBase& base = *files().mail;
  const auto move = [&](store::ItemState from, store::ItemState to, std::uint16_t seat) {
    return base.MoveItem(mail.message, mail.recipient, {from, to, seat, box().box_id()});
  };
  using enum store::ItemState;

  // Filed by ann but delivered to the guest, the item still counts as the guest's mail.
  ASSERT_EQ(move(kInTray, kFiled, 1), store::MailBase::MoveResult::kMoved);
  ASSERT_EQ(base.SetItemDelivery(mail.message, mail.recipient, guest.number, 1), store::Found::kFound);
  EXPECT_EQ(RemoveSeat(guest), Obstacle::kHasMail);
  ASSERT_EQ(base.SetItemDelivery(mail.message, mail.recipient, 1, 1), store::Found::kFound);
  // Now the delivery is ann's, but the item lies in the guest's waste basket, which is an obstacle
  // as well.
  ASSERT_EQ(move(kFiled, kWasteBasket, guest.number), store::MailBase::MoveResult::kMoved);
  EXPECT_EQ(RemoveSeat(guest), Obstacle::kHasMail);

  ASSERT_TRUE(base.EmptyWasteBasket(guest.number, {}));
  // In nobody's basket, mail waits until it has gone from its server, which may take for ever.
  const items::MessageItem kept = Receive("Kept");
  ASSERT_EQ(base.SetItemDelivery(kept.message, kept.recipient, guest.number, 1), store::Found::kFound);
  // Seat 0 is nobody. Although this item is delivered to the guest, it doesn't stand in the way.
  ASSERT_EQ(base.MoveItem(kept.message, kept.recipient, {kInTray, kWasteBasket, 0, box().box_id()}),
            store::MailBase::MoveResult::kMoved);
  RefreshSeatTables();
  EXPECT_EQ(RemoveSeat(guest), Obstacle::kNone);
  // Ann has taken the guest's place.
  EXPECT_THAT(files().seats->lists()->dead_letter_recipients, ElementsAre(1));
  // The guest had 2, so the next user gets 3 although 2 is free.
  EXPECT_EQ(AddUser("another").number, guest.number + 1);
  // The removal must leave no loose ends in the store.
  EXPECT_THAT(store::CheckStore(files()), ElementsAre());
}

TEST_F(UsersTest, UserStaysWhileALetterWaitsToBeFinished) {
  const AdminEntry guest = AddUser("guest", "");
  ASSERT_TRUE(RestartAsGuest());
  message::TextBlocks draft;
  draft.Append("Hello");
  // An unfinished letter, stored for the guest while signed on.
  ASSERT_TRUE(GetApp().mail().StoreSeatText(0, draft));
  // Answers the question that comes up on the way out.
  answers = {IDOK};
  ASSERT_TRUE(Restart());
  // The guest is no longer signed on, so what remains in the way is the letter.
  EXPECT_EQ(RemoveSeat(guest), Obstacle::kHasMail);
}

TEST_F(UsersTest, TwoAdministratorsAlterAWorkgroupAtOnce) {
  const AdminEntry guest = AddUser("guest");
  AdminEntry family = AddFamily();
  Select(kWorkgroups, 1), Press(kWorkgroups + ButtonList::kAlter), Type(kGroupName, "clan");
  // While the first administrator is typing the new name, the second adds a member and a right
  // under the old one.
  Then([&] {
    family.ids.push_back(guest.number);
    family.rights |= core::kKillArticles;
    EXPECT_TRUE(files().admin->WriteWorkgroup(family));
  });
  Press(IDOK), Press(IDOK);
  RunCommand(command::kConfigureWorkgroups);
  const AdminEntry clan = Entry("clan", AdminEntry::kWorkgroup);
  // The name comes from the dialog, the member and the right from the file: neither change undoes
  // the other.
  EXPECT_THAT(clan.ids, ElementsAre(1, guest.number));
  EXPECT_TRUE(clan.rights & core::kKillArticles);
}

TEST_F(UsersTest, WorkgroupStaysWhileAnythingNamesIt) {
  const AdminEntry family = AddFamily();
  EXPECT_THAT(family.ids, ElementsAre(1));
  // From here on a tag, an email name, a rule and a mail box all name the workgroup. They are
  // taken away one by one, so the test also fixes the order in which the obstacles are reported.
  const std::uint32_t tag = files().mail->WriteNamedEntry("holidays", 1, {family.number})->id;
  ASSERT_TRUE(files().admin->WriteEmailName("home", {family.number}));
  ASSERT_TRUE(WriteRules(files(), {RuleTable::kRouteing}, {{.text = "/a/s", .seats = {family.number}}}));
  ASSERT_TRUE(files().mail->UpdateBox(box().box_id(), {.item_owner = family.number, .tags = {}}));

  EXPECT_EQ(RemoveSeat(family), Obstacle::kHasTag);
  ASSERT_TRUE(files().mail->DeleteTag(tag));
  EXPECT_EQ(RemoveSeat(family), Obstacle::kHasEmailName);
  ASSERT_TRUE(files().admin->DeleteEmailName("home"));
  EXPECT_EQ(RemoveSeat(family), Obstacle::kHasRule);
  ASSERT_TRUE(WriteRules(files(), {RuleTable::kRouteing}, {}));
  EXPECT_EQ(RemoveSeat(family), Obstacle::kHasBox);
  // An update without an owner takes the box away from the workgroup.
  ASSERT_TRUE(files().mail->UpdateBox(box().box_id(), {}));
  EXPECT_EQ(RemoveSeat(family), Obstacle::kNone);
  // The tables in memory have forgotten it as well, not just the file.
  EXPECT_FALSE(files().seats->FindWorkgroup(family.number));
}

TEST_F(UsersTest, MailForSeveralUsersCanBeReadByEachOfThem) {
  const AdminEntry guest = AddUser("guest");
  // The rule sends one letter to both users, which makes it an item of several boxes.
  ASSERT_TRUE(WriteRules(files(), {RuleTable::kRouteing}, {{.text = "/Picnic/s", .seats = {1, guest.number}}}));
  const items::MessageItem mail = Receive("Picnic");
  ASSERT_TRUE(mail.Is(items::MessageItem::kSeveralBoxes));
  PressKey(VK_RETURN);
  EXPECT_THAT(ActiveDocument()->GetTitle(), HasSubstr("Picnic"));
  // Opening it must not bring up a message about the other reader.
  EXPECT_THAT(alerts, ElementsAre());
}

TEST_F(UsersTest, MailForSeveralUsersLeavesTheListOfWhoeverDeletesIt) {
  const std::uint16_t guest = AddUser("guest").number, cousin = AddUser("cousin").number;
  // With three readers, two are left after ann deletes it, so the item is still one of several
  // boxes.
  ASSERT_TRUE(WriteRules(files(), {RuleTable::kRouteing}, {{.text = "/Picnic/s", .seats = {1, guest, cousin}}}));
  const items::MessageItem mail = Receive("Picnic");
  // The cast relies on the first view of the box being its in tray.
  const auto& in_tray = static_cast<const MailTrayView&>(*box().GetViews().at(0));
  EXPECT_EQ(in_tray.row_count(), 1);
  PressKey('D', MK_CONTROL);
  // It leaves ann's list at once, while the read below finds the item still stored.
  EXPECT_EQ(in_tray.row_count(), 0);
  items::MessageItem left(GetApp().mail());
  ASSERT_EQ(GetApp().mail().ReadItem(mail.message, mail.recipient, left), store::Found::kFound);
  EXPECT_TRUE(left.Is(items::MessageItem::kSeveralBoxes));
}

TEST_F(UsersTest, RatingLimitIsStoredWithTheWorkgroup) {
  AddFamily();
  // A service with one category, "Language", whose levels have the values 0, 1 and 2.
  std::ofstream(paths.admin + "example.rat") << R"(((PICS-version 1.1) (rating-system "http://example.org/system")
      (rating-service "http://example.org/service") (name "Example") (category (transmit-as "l") (name "Language")
      (label (name "Polite") (value 0)) (label (name "Mild") (value 1)) (label (name "Strong") (value 2)))))";
  // Stands in for the choice of the file that kAddService asks for.
  dialogs.file = {[&](FileDialogState& state) {
    state.path = paths.admin + "example.rat";
    return DialogEvent::kAccepted;
  }};
  using namespace rating_control;
  Select(kWorkgroups, 1), Press(kWorkgroups + ButtonList::kAlter), Press(kRatings), Press(kAddService);
  // Row 0 is the service, row 1 its category. One above kFirstLevel is the second level, "Mild".
  Select(kServices, 1), Press(kFirstLevel + 1);
  Then([] { EXPECT_THAT(Rows(kServices), ElementsAre("Example", "\tLanguage\tMild")); });
  // Closes the ratings, the workgroup and the list, in that order.
  Press(IDOK), Press(IDOK), Press(IDOK);
  RunCommand(command::kConfigureWorkgroups);

  EXPECT_THAT(alerts, ElementsAre());
  const store::RatingList limits = Entry("family", AdminEntry::kWorkgroup).ratings;
  ASSERT_EQ(limits.ratings().size(), 1u);
  // One byte for the one category, with the value 1 of "Mild" and not the digit.
  EXPECT_EQ(limits.ratings().front().values, "\1");
}

}  // namespace
}  // namespace mailapp
