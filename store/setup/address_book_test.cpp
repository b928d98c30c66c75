// The address book as a part of an installation: with the delivery, the check and the rebuilding.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <fstream>

#include "core/base/testing/scripted_prompts.h"
#include "core/records/file_transaction.h"
#include "core/records/program_kind.h"
#include "store/addresses/address_csv.h"
#include "store/setup/address_salvage.h"
#include "store/setup/create_installation.h"
#include "store/setup/store_check.h"
#include "store/setup/testing/test_delivery.h"
#include "store/setup/user_files.h"
#include "testkit/test_folder.h"

namespace store {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using Texts = std::vector<std::string>;
using Written = AddressBookFile::Written;

// Gives each test a new installation with Ann signed on and her files open. A test changes the
// book through `book`, or through Salvage() while it is closed, and compares what is left as text,
// by Persons().
class AddressBookTest : public testing::Test {
 protected:
  void SetUp() override {
    SetProgramKind(ProgramKind::kMail);
    ProfileStore settings;
    ASSERT_TRUE(CreateInstallation({folder.Path("home"), "Ann", "ann", "example.com", ""}, settings));
    paths = DataPaths::Read(settings);
    Open();
  }
  // The check covers the whole store and must find nothing, so a test that damages the book has to
  // have it rebuilt before it ends.
  void TearDown() override { EXPECT_EQ(CheckStore(files.installation()), Texts()); }
  void Open() {
    ASSERT_EQ(files.SignOn(paths, "ann", ""), UserFiles::SignedOn::kDone);
    ASSERT_TRUE(files.Open());
  }
  // Closes the files before the damage is done, since SalvageAddresses() gives up on a damaged
  // book that is open elsewhere. They are opened again even if the salvage has failed, so that the
  // test and TearDown() can go on.
  std::optional<SalvagedAddresses> Salvage(const std::function<void()>& damage) {
    files.CloseUserFiles();
    damage();
    const auto result = SalvageAddresses(paths);
    Open();
    return result;
  }

  // WritePerson() puts the new numbers into the person it is given, so the returned one can be
  // listed, removed or compared by its numbers.
  Person Add(const std::string& name, const Texts& addresses, const std::string& notes = {}) {
    Person person{.name = name, .notes = notes};
    for (const std::string& address : addresses) person.addresses.push_back({address});
    EXPECT_EQ(book.WritePerson(person).outcome, Written::kDone);
    return person;
  }
  Texts Persons() {
    Texts texts;
    EXPECT_TRUE(book.VisitPersons([&](const Person& person) {
      texts.push_back(person.name);
      for (const Person::Address& address : person.addresses) texts.back() += "|" + address.text;
      if (!person.notes.empty()) texts.back() += "#" + person.notes;
    }));
    return texts;
  }
  // Returns the first address of the entry that the beginning leads to. With namesakes in the
  // book, only the address tells which of them was meant.
  std::string AddressMeantBy(std::string_view beginning) {
    AddressEntry entry;
    Person person;
    EXPECT_EQ(book.FindByBeginning(beginning, entry), Found::kFound);
    EXPECT_EQ(book.ReadPerson(entry.number, person), Found::kFound);
    return person.addresses.at(0).text;
  }
  // Returns the numbers of addresses, not of persons. With kNobody only addresses that are in the
  // book already have one; with kRecipients the unknown recipients are added first.
  std::vector<std::uint32_t> Expand(const Texts& lines, AddressBook::Learn learn) {
    MessageHeader header;
    header.ParseHeaders(lines);
    return book.ExpandRecipients(header, learn).value();
  }

  ScriptedPrompts prompts;
  TestFolder folder;
  DataPaths paths;
  UserFiles files;
  // Has to be declared after `files`, because members are initialised in the order of their
  // declaration and this one is bound to a part of `files`.
  AddressBookFile& book = files.address_book();
};

TEST_F(AddressBookTest, AnAddressKeepsItsNumberAndItsOnePerson) {
  Person ben = Add("Ben", {"ben@example.org", "old@example.org"});
  const std::vector<std::uint32_t> before = ben.AddressNumbers();
  const std::uint32_t stamp = book.GetChangeStamp().value();

  // One address is free and the other is Ben's in capitals. The person is refused as a whole, and
  // the unchanged stamp shows that not even the free address was written.
  Person thief{.name = "Cleo", .addresses = {{"cleo@example.net"}, {"BEN@example.org"}}};
  const Written refused = book.WritePerson(thief);
  EXPECT_EQ(refused.outcome, Written::kAddressTaken);
  EXPECT_EQ(refused.holder, "Ben");
  EXPECT_EQ(book.GetChangeStamp(), stamp);

  ben.name = " Zed\r\nHarlow ";
  ben.addresses = {{"new@example.org"}, {"Ben@example.org"}, {"NEW@example.org"}};
  ASSERT_EQ(book.WritePerson(ben).outcome, Written::kDone);
  EXPECT_THAT(ben.AddressNumbers(), ElementsAre(before[1], before[0]));  // The new one has the mail of the old one.
  EXPECT_NE(book.GetChangeStamp(), stamp);
  EXPECT_GT(Add("", {"old@example.org"}).AddressNumbers().at(0), before[1]);
  EXPECT_THAT(Persons(), ElementsAre("old@example.org|old@example.org", "Zed Harlow|new@example.org|Ben@example.org"));
}

TEST_F(AddressBookTest, ARemovedPersonLeavesItsLists) {
  const Person ben = Add("Ben", {"ben@example.org"}), cleo = Add("Cleo", {"cleo@example.net"}), mute = Add("Mute", {});
  PersonList walkers{.name = "Walkers", .persons = {ben.number, cleo.number, mute.number}};
  ASSERT_TRUE(book.WriteList(walkers));
  // Cleo is asked for by herself and again through the list, but comes only once, where she was
  // first named. Mute has no address and adds no mailbox.
  EXPECT_EQ(book.ReadMailboxes({cleo.number, walkers.number}),
            Mailboxes({{"Cleo", "cleo@example.net"}, {"Ben", "ben@example.org"}}));
  ASSERT_TRUE(book.RemoveEntry(ben.number));
  ASSERT_EQ(book.ReadList(walkers.number, walkers), Found::kFound);
  EXPECT_THAT(walkers.persons, ElementsAre(cleo.number, mute.number));
  // The number of the removed Ben isn't given out again: his successor comes after the list, which
  // was the last entry made.
  EXPECT_GT(Add("Ben", {"ben@example.org"}).number, walkers.number);
}

TEST_F(AddressBookTest, AddsOnlyThoseWhoAreWrittenToAndOnlyWithTheMessage) {
  const Person ben = Add("Ben", {"ben@example.org"});
  const Texts header = {"From: BEN@example.org", "To: Dora <dora@example.net>", "Cc: ben@example.org"};
  // Ben is in two lines, once in capitals, but his number comes once. Dora is unknown and gets
  // none.
  EXPECT_EQ(Expand(header, AddressBook::Learn::kNobody), ben.AddressNumbers());
  {
    // The block ends without a commit. Inside it Dora was added and made up the second number;
    // afterwards she is gone from the book, as the message would be.
    FileTransaction never_committed({files.installation().mail});
    EXPECT_EQ(Expand(header, AddressBook::Learn::kRecipients).size(), 2u);
  }
  EXPECT_THAT(Persons(), ElementsAre("Ben|ben@example.org"));

  Expand({"From: ann@example.com", "To: first@example.net", "Resent-To: Eve <eve@example.net>"},
         AddressBook::Learn::kRecipients);
  EXPECT_THAT(Persons(), ElementsAre("Ben|ben@example.org", "Eve|eve@example.net"));
}

TEST_F(AddressBookTest, AStrangerTakesNobodysName) {
  Add("Dora Finch", {"dora@example.org"});
  // The first name is Dora Finch's in another case, so this stranger goes by the address. The
  // second only begins like hers, which is no reason to refuse it.
  Expand({"From: ann@example.com", "To: dora FINCH <eve@example.net>, Dora Finchley <d@example.net>"},
         AddressBook::Learn::kRecipients);
  EXPECT_THAT(Persons(), ElementsAre("Dora Finch|dora@example.org", "Dora Finchley|d@example.net",
                                     "eve@example.net|eve@example.net"));
}

TEST_F(AddressBookTest, AStrangersNameLooksLikeNobodyElses) {
  Add("Dora Finch", {"dora@example.org"});
  const Person cleo = Add("Cleo\xA0Marsh", {"cleo@example.org"});
  Texts expected{"Cleo\xA0Marsh|cleo@example.org", "Dora Finch|dora@example.org"};
  // In this encoding "_" is a space and "=" comes before a byte in hexadecimal. The names differ
  // from those in the book by control characters, a no-break space or a soft hyphen, which a
  // reader would hardly notice, or not at all.
  for (const char* name : {"Dora=1FFinch", "Dora=A0Finch", "Dora_=ADFinch", "Do=81ra_Finch=0B", "Cleo=A0Marsh"}) {
    const std::string address = "eve" + std::to_string(expected.size()) + "@example.net";
    Expand({"From: ann@example.com", std::string("To: =?iso-8859-1?Q?") + name + "?= <" + address + ">"},
           AddressBook::Learn::kRecipients);
    expected.push_back(address + "|" + address);
  }
  EXPECT_THAT(Persons(), testing::UnorderedElementsAreArray(expected));

  // Whom the program has added is found by either spelling.
  ASSERT_TRUE(book.RemoveEntry(cleo.number));
  // The program stores the name it learns with a plain space in place of the no-break one. The
  // second message therefore finds "Cleo Marsh" taken, and Eve goes by her address.
  for (const char* person : {"=?iso-8859-1?Q?Cleo=A0Marsh?= <cleo@example.org>", "Cleo Marsh <eve@example.net>"})
    Expand({"From: ann@example.com", std::string("To: ") + person}, AddressBook::Learn::kRecipients);
  EXPECT_THAT(Persons(), testing::IsSupersetOf({"Cleo Marsh|cleo@example.org", "eve@example.net|eve@example.net"}));
}

TEST_F(AddressBookTest, ABeginningMeansWhoWasThereBeforeAStranger) {
  const auto write_to = [&](const std::string& to) {
    Expand({"From: ann@example.com", "To: " + to}, AddressBook::Learn::kRecipients);
  };
  write_to("Dora Finch <dora@example.org>");
  write_to("Dora <eve@example.net>");
  write_to("Ben <ben@example.net>");
  Add("Ben Harlow", {"ben@example.org"}), Add("Ben Zeller", {"zeller@example.org"});
  AddressEntry entry;
  // "dora" leads to Dora Finch although a later stranger is called exactly that. "BEN" leads past
  // the Ben learned from mail to Ben Harlow, who was entered by hand, even though he came later.
  // The longer "ben z" fits Ben Zeller alone.
  for (const auto& [typed, meant] : {std::pair("dora", "Dora Finch"), {"BEN", "Ben Harlow"}, {"ben z", "Ben Zeller"}}) {
    EXPECT_EQ(book.FindByBeginning(typed, entry), Found::kFound);
    EXPECT_EQ(entry.name, meant);
  }
  EXPECT_EQ(book.FindByBeginning("dorothy", entry), Found::kNone);
}

// Such as an old export with her former address. Whom the program has added by itself may be a stranger.
TEST_F(AddressBookTest, AnImportedNamesakeTakesNoFriendsPlace) {
  Add("Dora Finch", {"dora@example.net"});
  Expand({"From: ann@example.com", "To: Zara Gale <zara@evil.example>"}, AddressBook::Learn::kRecipients);
  const std::string path = folder.Path("old.csv");
  std::ofstream(path) << "Dora Finch,dora@old.example,\nZara Gale,zara@example.org,\n";
  // A known name with an unknown address makes a person of its own, so neither row is merged into
  // the namesake.
  EXPECT_EQ(ImportAddresses(book, path), ImportedAddresses({.added = 2}));
  EXPECT_EQ(AddressMeantBy("dora f"), "dora@example.net");
  // Zara's first entry was only learned from mail, so the imported one goes before it. Dora's was
  // entered by hand and keeps its place.
  EXPECT_EQ(AddressMeantBy("zara"), "zara@example.org");
}

TEST_F(AddressBookTest, WhatIsExportedComesBack) {
  const Person zoe = Add("Zo\xEB, \"Z\"", {"zoe@example.org", "\"z,z\"@example.org"}, "Two\r\nlines");
  Add("Ben", {"ben@example.org"});
  // The two have no address and share a name, so only their notes keep them apart. Both have to
  // come back.
  const Person plumber = Add("Plumber", {}, "Phone 555-1234"), other_plumber = Add("Plumber", {}, "Phone 555-9876");
  Add("Vet", {});
  const Texts before = Persons();
  const std::string path = folder.Path("book.csv");
  EXPECT_EQ(ExportAddresses(book, path, false), 5u);
  // The second export is appended to the first, so the file has each person twice. On import the
  // first copy of a removed person is added, and the second is known by then.
  EXPECT_EQ(ExportAddresses(book, path, true), 5u);
  std::ofstream(path, std::ios::app) << "Name,Address\nNobody\n\nOdd,a@b c@d\n,,Nobody either\n";
  for (const Person& person : {zoe, plumber, other_plumber}) ASSERT_TRUE(book.RemoveEntry(person.number));
  EXPECT_EQ(ImportAddresses(book, path), ImportedAddresses({.added = 3, .known = 8, .invalid = 4}));
  EXPECT_EQ(Persons(), before);
}

TEST_F(AddressBookTest, ABeginningMeansTheSameAfterExportAndImport) {
  Add("Ben Harlow", {"ben@example.org"});
  for (const char* to : {"Cleo Marsh <cleo@example.org>", "Cleo <eve@example.net>", "Ben <stranger@example.net>"})
    Expand({"From: ann@example.com", std::string("To: ") + to}, AddressBook::Learn::kRecipients);
  const std::string path = folder.Path("book.csv");
  EXPECT_EQ(ExportAddresses(book, path, false), 4u);
  std::vector<std::uint32_t> persons;
  // The numbers are gathered first, so that no entry is removed in the middle of the visit.
  EXPECT_TRUE(book.VisitPersons([&](const Person& person) { persons.push_back(person.number); }));
  for (const std::uint32_t person : persons) ASSERT_TRUE(book.RemoveEntry(person));

  EXPECT_EQ(ImportAddresses(book, path), ImportedAddresses({.added = 4}));
  // The stranger Ben was learned from mail and Ben Harlow wasn't; Cleo Marsh was learned before
  // Cleo. Both distinctions have to survive the file, or the exact names "Ben" and "Cleo" could
  // win.
  EXPECT_EQ(AddressMeantBy("ben"), "ben@example.org");
  EXPECT_EQ(AddressMeantBy("cleo"), "cleo@example.org");
}

TEST_F(AddressBookTest, OfAFileThatWasAddedToTheLaterRowCounts) {
  const std::string path = folder.Path("book.csv");
  std::ofstream(path)
      << "Dora,eve@example.net,\nDora Finch,dora@example.org,Old notes\n"
         "Dora Finch,\"dora@example.org, finch@example.org\",New notes\nDora,eve@example.net,,automatic\n";
  // Two rows make the persons and the other two change them: Dora Finch gets a second address and
  // new notes, and Dora becomes one whom the program has added. That is why "dora" means Dora
  // Finch below.
  EXPECT_EQ(ImportAddresses(book, path), ImportedAddresses({.added = 2, .known = 2}));
  EXPECT_THAT(Persons(),
              ElementsAre("Dora|eve@example.net", "Dora Finch|dora@example.org|finch@example.org#New notes"));
  EXPECT_EQ(AddressMeantBy("dora"), "dora@example.org");
}

TEST_F(AddressBookTest, ImportsWhatASpreadsheetWrites) {
  const std::string path = folder.Path("book.csv");
  // The file begins with the UTF-8 byte order mark. Taken as text, it would stand before the first
  // quotation mark, and the comma in "Smith, Ann" would then end the name.
  std::ofstream(path) << "\xEF\xBB\xBF\"Smith, Ann\",ann@example.org\n\"Jones, Bob\",bob@example.org\n";
  EXPECT_EQ(ImportAddresses(book, path), ImportedAddresses({.added = 2}));
  EXPECT_THAT(Persons(), ElementsAre("Jones, Bob|bob@example.org", "Smith, Ann|ann@example.org"));
}

TEST_F(AddressBookTest, WhatOtherProgramsExportBecomesNobodyWithoutAnAddress) {
  const std::string path = folder.Path("contacts.csv");
  std::ofstream(path) << "First Name,Middle Name,Last Name,E-mail 1 - Label,E-mail 1 - Value,Phone 1 - Value\n"
                         "Dora,,Finch,Home,dora@example.org,\nPlumber,,,,,555-1234\nCleo,,,,,\n";
  // The address is expected in the second column, where this file has the middle name. The line of
  // headings and all three persons are therefore counted as invalid, even Dora, whose address is
  // further along.
  EXPECT_EQ(ImportAddresses(book, path), ImportedAddresses({.invalid = 4}));
  EXPECT_THAT(Persons(), IsEmpty());
}

TEST_F(AddressBookTest, IsRebuiltWithItsNumbers) {
  const Person ben = Add("Ben Harlow", {"ben@example.org"}), cleo = Add("Cleo Marsh", {"cleo@example.net"});
  ASSERT_TRUE(book.RemoveEntry(Add("Gone", {"gone@example.net"}).number));
  // Nothing is damaged yet, so the book is kept as it is.
  EXPECT_FALSE(Salvage([] {}).value().was_damaged);

  // Ben's own record is lost; his address is not.
  IndexKey key(ben.number);
  ASSERT_EQ(key.SeekEqual(book, address_index::kNumbers), Found::kFound);
  // Overwrites the record in its place and leaves the indexes alone, so they still lead to it.
  ASSERT_TRUE(book.WriteRecordAt(key.record(), std::string(4, '\0')));
  EXPECT_THAT(CheckStore(files.installation()), testing::Contains(testing::StartsWith("ADDRBOOK: ")));
  EXPECT_EQ(Salvage([] {}).value().entries, 2u);
  // The name was lost with the record, so the address that was found takes its place. The removed
  // entry "Gone" doesn't come back.
  const Texts mended = {"ben@example.org|ben@example.org", "Cleo Marsh|cleo@example.net"};
  EXPECT_EQ(Persons(), mended);

  const auto wipe_banner = [&] {
    // Opened for reading as well as writing, the file isn't cut to nothing: only its first 100
    // bytes change.
    std::fstream(paths.AddressBook(), std::ios::in | std::ios::out | std::ios::binary) << std::string(100, 'x');
  };
  EXPECT_TRUE(Salvage(wipe_banner).value().was_damaged);
  EXPECT_EQ(Persons(), mended);
  // The address still has its old number after two rebuildings, so the mail listed under it is
  // still found.
  EXPECT_EQ(Expand({"From: cleo@example.net"}, AddressBook::Learn::kNobody), cleo.AddressNumbers());
}

// Some of this damage passes the header's check byte, and puts the file's end gigabytes away.
TEST_F(AddressBookTest, IsRebuiltWhereverItsHeaderIsOverwritten) {
  // The header is damaged in 384 / 16 = 24 rounds, a different piece of 16 bytes in each.
  constexpr std::size_t kDamaged = 16, kHeaderEnd = 384;
  Add("Ben Harlow", {"ben@example.org"}), Add("Cleo Marsh", {"cleo@example.net"});
  files.CloseUserFiles();
  std::ifstream file(paths.AddressBook(), std::ios::binary);
  const std::string sound(std::istreambuf_iterator<char>(file), {});
  for (std::size_t at = 0; at < kHeaderEnd; at += kDamaged) {
    // Each round starts from the sound copy, so the damage of earlier rounds doesn't add up.
    const std::string damaged = std::string(sound).replace(at, kDamaged, kDamaged, 'x');
    ASSERT_TRUE(Salvage([&] { std::ofstream(paths.AddressBook(), std::ios::binary) << damaged; })) << at;
    EXPECT_EQ(Persons(), (Texts{"Ben Harlow|ben@example.org", "Cleo Marsh|cleo@example.net"})) << at;
  }
}

TEST_F(AddressBookTest, ANewBookSkipsTheNumbersThatMailIsListedUnder) {
  const Person cleo = Add("Cleo", {"cleo@example.org"});
  // The message is listed in the mail base under the number of Cleo's address, and stays there
  // when the book is lost.
  ASSERT_TRUE(ReceiveTestMail(files.installation(), {"From: cleo@example.org", "Message-ID: <1@example.org>"}, {}));
  ASSERT_TRUE(Salvage([&] { std::ofstream(paths.AddressBook()) << "rubbish"; }));
  EXPECT_THAT(Persons(), IsEmpty());
  // If the new book counted from the beginning again, Dora could get a number that Cleo's mail is
  // listed under, and the mail would appear as hers.
  EXPECT_GT(Add("Dora", {"dora@example.net"}).number, cleo.addresses[0].number);
}

}  // namespace
}  // namespace store
