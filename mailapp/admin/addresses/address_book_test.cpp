// The address book's window and its picker, in the whole application.
#include "core/app/window_messages.h"
#include "mailapp/admin/addresses/addr_book_view.h"
#include "mailapp/admin/addresses/address_picker.h"
#include "mailapp/admin/addresses/book_access.h"
#include "mailapp/admin/addresses/person_dialog.h"
#include "mailapp/admin/users/accounts.h"
#include "mailapp/windows/readers/testing/text_fixture.h"
#include "mailapp/windows/trays/tray_list_model.h"
#include "mailapp/windows/writers/open_writer.h"
#include "store/admin/admin_file.h"
#include "store/setup/user_files.h"

namespace mailapp {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

// Opens the address window before each test. Dialogs are modal, so Fill and Choose queue the
// user's steps first, and the command or call that opens the dialog comes after them and returns
// once they have closed it.
class AddressWindowTest : public TextFixture {
 protected:
  void SetUp() override {
    TextFixture::SetUp();
    RunCommand(command::kAddressBook);
  }
  // Writes straight to the book without a dialog, then announces the entry so that the open window
  // reloads. WritePerson puts the new number into `person`.
  static std::uint32_t Add(const std::string& name, const std::string& address) {
    store::Person person{.name = name, .addresses = {{address}}};
    EXPECT_EQ(GetAddressBook().WritePerson(person).outcome, store::AddressBookFile::Written::kDone);
    NotifyEntriesChanged({person.number});
    return person.number;
  }
  // The cast isn't checked, so the address window must be open with this view active.
  static AddressListBox& list() {
    return static_cast<AddrBookView*>(AddressBookDoc()->frame()->GetActiveView())->list();
  }
  // Walks the model block by block, loading as it goes, and gives each row as its name, a tab and
  // its address.
  static Lines RowsOf(uikit::ListModel& model) {
    Lines rows;
    for (uikit::RowArray* block = model.First(); block; block = model.Next(block))
      for (int row = 0; row < block->count(); ++row) rows.push_back(model.RowText(*block, row));
    return rows;
  }

  // The user of the dialog that opens next.
  static void Fill(unsigned field, const std::string& text) {
    // Captures by value because the step runs after Fill has returned. The active window is looked
    // up only then, when it is the dialog.
    testkit::WhenIdle([=] { SetWindowText(GetDlgItem(GetActiveWindow(), field), text); });
  }
  static void Choose(unsigned button) {
    // Posted and not sent, so the idle step ends before the button acts, and an alert or a closing
    // dialog doesn't run inside it.
    testkit::WhenIdle([=] { PostMessage(GetDlgItem(GetActiveWindow(), button), BM_CLICK, 0, 0); });
  }
};

TEST_F(AddressWindowTest, RefusesWrongAndTakenAddresses) {
  Add("Ben Harlow", "ben@example.org");
  Fill(PersonDialog::kName, "Cleo Marsh");
  // The first three are refused with one alert each: no address at all, two on one line, and one
  // that belongs to Ben though written in capitals. The dialog stays open after each. The fourth
  // is accepted, and only the address in the angle brackets is stored.
  for (const char* addresses : {"cleo", "cleo@example.net, dora@example.net", "cleo@example.net\r\nBEN@example.org",
                                "Cleo <cleo@example.net>"}) {
    Fill(PersonDialog::kAddresses, addresses);
    Choose(IDOK);
  }
  RunCommand(command::kNewPerson);
  EXPECT_THAT(alerts, ElementsAre(HasSubstr("cleo"), HasSubstr("dora"), HasSubstr("belongs to \"Ben Harlow\"")));
  EXPECT_THAT(RowsOf(*list().model()), ElementsAre("Ben Harlow\tben@example.org", "Cleo Marsh\tcleo@example.net"));
  EXPECT_EQ(list().GetSelectedText(), "Cleo Marsh");
}

TEST_F(AddressWindowTest, TellsNamesakesApartAndSurvivesAnEmptyBook) {
  Add("Ben", "ben@example.org");
  Add("Sam", "one@example.org");
  Add("Sam", "two@example.org");
  TypeText("sa");
  // Both entries are named "Sam", so only their addresses can show that the key moved from one to
  // the other.
  const Lines first = list().SelectedAddresses().value();
  PressKey(VK_DOWN);
  ASSERT_NE(list().SelectedAddresses(), first);
  // One answer for each of the three removals below.
  answers = {IDYES, IDYES, IDYES};
  RunCommand(command::kRemoveEntry);
  // After the second Sam is gone, the selection falls on the one that is left. The next two
  // removals depend on this too, as nothing is selected by hand between them.
  EXPECT_EQ(list().SelectedAddresses(), first);

  RunCommand(command::kRemoveEntry);
  RunCommand(command::kRemoveEntry);
  EXPECT_THAT(RowsOf(*list().model()), ElementsAre());
  for (unsigned needs_entry : {command::kRemoveEntry, command::kAlterEntry, command::kMessagesOfPerson})
    EXPECT_FALSE(IsEnabled(needs_entry));
}

TEST_F(AddressWindowTest, AlteringKeepsWhatIsKnownOfEachAddress) {
  using store::ReadsMime;
  store::Person ben{.name = "Ben",
                    .addresses = {{"a@example.org", ReadsMime::kYes}, {"b@example.org", ReadsMime::kNo}}};
  ASSERT_EQ(GetAddressBook().WritePerson(ben).outcome, store::AddressBookFile::Written::kDone);
  NotifyEntriesChanged({});
  // Only the name is changed in the dialog, so what is known of each address must come through
  // from the stored person.
  Fill(PersonDialog::kName, "Ben Harlow");
  Choose(IDOK);
  PressKey(VK_RETURN);
  EXPECT_EQ(list().GetSelectedText(), "Ben Harlow");
  // The capital A shows that the lookup ignores case.
  EXPECT_EQ(LookUpMimeKnowledge({"", "A@example.org"}), MimeKnowledge::kReadsMime);
  EXPECT_EQ(LookUpMimeKnowledge({"", "b@example.org"}), MimeKnowledge::kNoMime);
  EXPECT_EQ(LookUpMimeKnowledge({"", "c@example.org"}), MimeKnowledge::kNotListed);
}

TEST_F(AddressWindowTest, TwoUsersAlterAPersonAtOnce) {
  const std::uint32_t ben = Add("Ben", "ben@example.org");
  Fill(PersonDialog::kNotes, "Phone 555-1234");
  // The queued steps run in order: notes are typed, the other user's version is written while the
  // dialog is open, and then OK is pressed. The dialog thus saves over a record that is newer than
  // the one it read.
  testkit::WhenIdle([ben] {
    store::Person other{ben, "Ben Harlow", "", {{"ben@example.org"}, {"ben@example.net"}}};
    EXPECT_EQ(GetAddressBook().WritePerson(other).outcome, store::AddressBookFile::Written::kDone);
  });
  Choose(IDOK);
  PressKey(VK_RETURN);
  store::Person person;
  ASSERT_EQ(GetAddressBook().ReadPerson(ben, person), store::Found::kFound);
  // Both changes survive: the name and the second address from the other user, the notes from the
  // dialog.
  EXPECT_EQ(person.name + ", " + person.notes, "Ben Harlow, Phone 555-1234");
  EXPECT_EQ(person.addresses.size(), 2u);
}

TEST_F(AddressWindowTest, OneClickOpensWhenTheUserWantsItSo) {
  Add("Ben", "ben@example.org");
  Add("Cleo", "cleo@example.org");
  uikit::mouse_options.single_click = true;
  const int row = int(list().SendMessage(LB_GETITEMHEIGHT));
  // Two pixels below the top of the second row, so resting there must select Cleo and report an
  // area that starts at one row's height.
  uikit::KitQuery rests{.over = true, .select = true, .point = {5, row + 2}};
  EXPECT_EQ(list().SendMessage(wm::kHoverQuery, 0, LPARAM(&rests)), uikit::kTakesPart);
  EXPECT_EQ(rests.area.top, row);
  EXPECT_EQ(list().GetSelectedText(), "Cleo");

  Fill(PersonDialog::kName, "Ben Harlow");
  Choose(IDOK);
  // This point is in the first row. A single click opens Ben, and the queued steps rename him in
  // the dialog.
  testkit::Click(list(), {5, 2});
  Settle();
  EXPECT_EQ(list().GetSelectedText(), "Ben Harlow");
  // The options are shared by the whole program and would otherwise stay on for later tests.
  uikit::mouse_options = {};
}

// Both recipients get an entry, the blind one too, while the sender of a received message gets
// none. An address without a name serves as the name as well.
TEST_F(AddressWindowTest, PostingAddsItsRecipientsAndListsTheMessageUnderThem) {
  ASSERT_TRUE(OpenNewMail(
      box(),
      {.to = {"Eve Stone <eve@example.net>"}, .bcc = {"zed@example.net"}, .subject = "Hello", .body = {"Hello"}}));
  answers = {IDYES};
  RunCommand(command::kPost);
  ASSERT_THAT(LastPosted(), HasSubstr("Eve Stone"));
  Receive("From a stranger");
  RunCommand(command::kAddressBook);
  EXPECT_THAT(RowsOf(*list().model()), ElementsAre("Eve Stone\teve@example.net", "zed@example.net\tzed@example.net"));

  // Eve is the first row and selected when the window opens, so the tray lists the messages under
  // her entry.
  RunCommand(command::kMessagesOfPerson);
  const std::vector<std::uint32_t> listed = static_cast<DocTray*>(ActiveDocument())->Selector();
  ASSERT_EQ(listed.size(), 1u);
  store::TrayKey key(store::Tray::kMailList, listed.front());
  ASSERT_EQ(key.Next(GetApp().mail().base(), store::TrayOrder::kArrival), store::Found::kFound);
  EXPECT_EQ(key.message(), ItemsIn(store::Tray::kOutTray).back().message);
}

TEST_F(AddressWindowTest, OnlyTheSendersCopyIsListedUnderABlindRecipient) {
  // Writing to oneself makes two items of one message, an outgoing and a received one.
  const std::string self = "ann@" + GetApp().installation().site->values().local_domain;
  ASSERT_TRUE(OpenNewMail(box(), {.to = {self}, .bcc = {"zed@example.net"}, .subject = "Hello", .body = {"Hello"}}));
  answers = {IDYES};
  RunCommand(command::kPost);
  store::AddressEntry zed;
  ASSERT_EQ(GetAddressBook().FindAddress("zed@example.net", zed), store::Found::kFound);
  std::vector<std::pair<bool, bool>> copies;  // whether it is outgoing, and whether it is listed
  const std::uint32_t message = ItemsIn(store::Tray::kOutTray).at(0).message;
  ASSERT_TRUE(GetApp().mail().base().VisitItems(message, [&](store::StoredRecord& record) {
    const store::ItemRecord item(record.bytes);
    // The count becomes a bool: true if Zed's entry is among the item's lists.
    copies.emplace_back(item.flags() & store::ItemRecord::kOutgoing, std::ranges::count(item.mail_lists(), zed.number));
    return true;
  }));
  // The received copy must not reveal Zed, so only the outgoing one is listed under him.
  EXPECT_THAT(copies, ElementsAre(std::pair(true, true), std::pair(false, false)));
}

// Eve gets the letter, Zed a blind copy.
TEST_F(AddressWindowTest, NobodyElseSeesUnderAnEntryWhomAUserWritesTo) {
  ASSERT_TRUE(OpenNewMail(
      box(), {.to = {"eve@example.net"}, .bcc = {"zed@example.net"}, .subject = "Hello", .body = {"Hello"}}));
  answers = {IDYES};
  RunCommand(command::kPost);
  items::MessageItem letter = ItemsIn(store::Tray::kOutTray).at(0);
  letter.SetTray(store::Tray::kFiled);
  // Gives the names under whose entries the current user would see `letter`. The test changes the
  // letter's seat and access between the calls.
  const auto shown_under = [&] {
    Lines names;
    for (const char* name : {"eve", "zed"}) {
      store::AddressEntry entry;
      EXPECT_EQ(GetAddressBook().FindAddress(std::string(name) + "@example.net", entry), store::Found::kFound);
      if (TrayListing{.kind = TrayKind::kMailList, .owners = {entry.number}}.Shows(letter)) names.push_back(name);
    }
    return names;
  };
  // The user's own letter is shown under both, including the blind recipient.
  EXPECT_THAT(shown_under(), ElementsAre("eve", "zed"));

  store::AdminEntry ben;
  ben.number = 2;
  ben.name = "ben";
  ASSERT_TRUE(StoreUser(ben, {}));
  // Now the letter belongs to the other user: while it is private it is shown under nobody, and
  // once public only under Eve, as Zed's copy was blind.
  letter.access_seat = letter.seat = ben.number;
  EXPECT_THAT(shown_under(), ElementsAre());
  letter.access_kind = items::MessageItem::kPublic;
  EXPECT_THAT(shown_under(), ElementsAre("eve"));
}

TEST_F(AddressWindowTest, ThePickerFillsThreeLists) {
  // The list holds both persons, yet Cl\xE9o is later chosen for the blind copies as well. The
  // result has her only there, and Ben alone remains in the first list.
  store::PersonList walkers{.name = "Walkers",
                            .persons = {Add("Harlow, Ben", "ben@example.org"), Add("Cl\xE9o", "cleo@example.net")}};
  ASSERT_TRUE(GetAddressBook().WriteList(walkers));
  Fill(AddressListBox::kFind, "walk");
  Choose(AddressPicker::kAddTo);
  Fill(AddressListBox::kFind, "cl\xE9o");
  Choose(AddressPicker::kAddBcc);
  std::string shown;
  // Reads the row while the dialog is still open, so it must be queued before OK.
  testkit::WhenIdle([&] {
    shown = CWnd::FromHandle<uikit::XListBox>(GetDlgItem(GetActiveWindow(), AddressPicker::kBcc))->GetText(0);
  });
  Choose(IDOK);
  const PickedAddresses picked = PickAddresses(GetApp().main_window()).value();
  EXPECT_TRUE(picked.in_three_lists);
  // The comma in the name makes the quotes necessary, since it would otherwise separate two
  // addresses.
  EXPECT_THAT(picked.to, ElementsAre("\"Harlow, Ben\" <ben@example.org>"));
  // The result carries the encoded name for the header, while the dialog's list shows the plain
  // letters.
  EXPECT_THAT(picked.bcc, ElementsAre("=?iso-8859-1?q?Cl=E9o?= <cleo@example.net>"));
  EXPECT_EQ(shown, "Cl\xE9o <cleo@example.net>");
}

TEST_F(AddressWindowTest, ANameThatIsNotThereSelectsNobodyElse) {
  Add("Cleo Marsh", "cleo@example.org");
  Add("Dora Finch", "dora@example.org");
  // Only the beginning of a name counts, in either case: "finch" is a last name and finds nothing,
  // "CLEO M" finds Cleo Marsh. An empty field leaves one row selected.
  for (const auto& [typed, selected] : {std::pair("cleo marx", 0), {"finch", 0}, {"x", 0}, {"CLEO M", 1}, {"", 1}}) {
    TypeText(typed);
    EXPECT_EQ(list().CountSelected(), selected) << typed;
    EXPECT_EQ(IsEnabled(command::kRemoveEntry), selected > 0) << typed;
    // One backspace for each letter empties the field before the next round.
    for (const char* key = typed; *key; ++key) PressKey(VK_BACK);
  }
}

TEST_F(AddressWindowTest, AStrangerWhoWasAnsweredIsNotChosenInPlaceOfAFriend) {
  Add("Dora Finch", "dora@example.org");
  // "Dora" fits the typed text exactly, but the entry is marked automatic, so "Dora Finch" is
  // preferred. The stranger stands one row above and can still be reached by key.
  store::Person stranger{.name = "Dora", .addresses = {{"eve@example.net"}}, .is_automatic = true};
  ASSERT_EQ(GetAddressBook().WritePerson(stranger).outcome, store::AddressBookFile::Written::kDone);
  NotifyEntriesChanged({stranger.number});
  TypeText("dora");
  EXPECT_THAT(list().SelectedAddresses().value(), ElementsAre("Dora Finch <dora@example.org>"));
  PressKey(VK_UP);
  EXPECT_THAT(list().SelectedAddresses().value(), ElementsAre("Dora <eve@example.net>"));
}

TEST_F(AddressWindowTest, MailingListsStandAmongTheEntries) {
  using namespace std::string_literals;
  const store::Installation& home = GetApp().installation();
  constexpr std::uint8_t kCustomRule = 5;
  // The suffix s keeps the zero bytes that separate the fields; a plain literal would end at the
  // first one.
  ASSERT_TRUE(home.mail->ReplaceRules(
      store::RuleSink::kMailingLists, 0,
      {{kCustomRule, 0, 0, "\0walks\0example.org\0\0"s}, {kCustomRule, 0, 0, "\0cooks\0example.org\0\0"s}}));
  ASSERT_NE(home.mail->RefreshRules(*home.rules), store::Refreshed::kFailed);
  Fill(AddressListBox::kFind, "!w");
  Choose(IDOK);
  EXPECT_THAT(PickAddresses(GetApp().main_window()).value().to, ElementsAre("!walks"));

  // A person whose name begins with "!" must be sorted in between the mailing lists, not before or
  // after them all.
  Add("!odd", "odd@example.org");
  Add("Ben", "ben@example.org");
  AddressListModel forward(GetAddressBook(), home.rules->MailingListGroups());
  AddressListModel backward(GetAddressBook(), home.rules->MailingListGroups());
  // Loads the blocks from the end to the front, so that the comparison below shows that both
  // directions build the same rows.
  for (uikit::RowArray* block = backward.Last(); block;) block = backward.Prev(block);
  EXPECT_THAT(RowsOf(forward), ElementsAre("!cooks\tMailing list", "!odd\todd@example.org", "!walks\tMailing list",
                                           "Ben\tben@example.org"));
  EXPECT_EQ(RowsOf(backward), RowsOf(forward));
}

}  // namespace
}  // namespace mailapp
