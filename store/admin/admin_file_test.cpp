/*
 * Exercises the admin file on real files in a test folder: entries are written, read back by
 * number or name, and compared, and the lists that users and workgroups keep of each other have to
 * agree. The fixture creates the file, and the helpers change it. Several tests open the same path
 * with a second AdminFile, so that they see what was stored. Refusals are judged by the return
 * value and by the messages that the scripted prompts recorded.
 */
#include "store/admin/admin_file.h"

#include <gtest/gtest.h>

#include "core/base/testing/scripted_prompts.h"
#include "core/records/file_transaction.h"
#include "core/records/program_kind.h"
#include "platform/base/file.h"
#include "testkit/test_folder.h"

namespace store {
namespace {

// The order of the members matters: path is built from folder, so folder has to come first, and
// file is destroyed before the folder it lies in.
class AdminFileTest : public testing::Test {
 protected:
  void SetUp() override {
    SetProgramKind(ProgramKind::kMail);
    ASSERT_TRUE(file.Create(path));
  }
  void TearDown() override {
    SetProgramKind(ProgramKind::kDuvariv);
    SetSignedOnSeat(1);
  }

  // Uses EXPECT because gtest's ASSERT macros need a function that returns void. A missing entry
  // therefore fails the test but still yields an entry to go on with.
  AdminEntry Read(std::uint16_t number) {
    AdminEntry entry;
    EXPECT_EQ(file.ReadEntry(number, entry), Found::kFound) << number;
    return entry;
  }
  // A failed ASSERT in here leaves only the helper; the calling test is marked as failed and runs
  // on.
  void AddUser(std::uint16_t number, const std::string& name) {
    AdminEntry user;
    user.number = number;
    user.name = name;
    ASSERT_TRUE(file.WriteUser(user));
  }
  void AddWorkgroup(std::uint16_t number, const std::string& name, const Seats& members, std::uint32_t rights = 0) {
    AdminEntry workgroup;
    workgroup.number = number;
    workgroup.name = name;
    workgroup.ids = members;
    workgroup.rights = rights;
    ASSERT_TRUE(file.WriteWorkgroup(workgroup));
  }
  std::string LastMessage() { return prompts.shown.empty() ? "" : prompts.shown.back().lines.front(); }

  ScriptedPrompts prompts;
  TestFolder folder;
  std::string path = folder.Path("LARKMOOR.USR");
  AdminFile file;
  SeatTables tables;
  SiteSettings settings;
};

TEST_F(AdminFileTest, BeginsWithOneUser) {
  AdminEntry user = Read(1);
  EXPECT_EQ(user.name, "larkmoor");
  EXPECT_TRUE(user.is_email_name && user.signs_on_alone);
  EXPECT_EQ(user.rights, DefaultRights(1));
  EXPECT_FALSE(user.last_use.IsSet());
  EXPECT_EQ(Read(kEveryone).name, " all");
  EXPECT_EQ(Read(0).ids, Seats{1});
  ASSERT_TRUE(file.LoadTables(tables));
  EXPECT_EQ(tables.FindEmailName("LARKMOOR")->seats, Seats{1});
  EXPECT_EQ(tables.lists()->workgroups.size(), 0u);
}

TEST_F(AdminFileTest, KeepsAllOfAnEntry) {
  AdminEntry user = Read(1);
  user.name = "Ann";
  user.full_name = "Ann Example";
  user.notes = "Room 4\r\nwindow seat";
  user.last_use = TimeValue(900000000);
  user.ratings.Add({.service = 7, .owner_value = 1, .values = "\x01\xFF\x03", .limits = {}});
  ASSERT_TRUE(file.WriteUser(user));
  AdminEntry stored;
  ASSERT_EQ(file.FindEntry("ANN", AdminEntry::kUser, stored), Found::kFound);
  EXPECT_EQ(stored.full_name, "Ann Example");
  EXPECT_EQ(stored.notes, user.notes);
  EXPECT_EQ(stored.last_use, user.last_use);
  // The test sets no second_time; storing the user carried last_use over into it.
  EXPECT_EQ(stored.second_time, user.last_use);
  EXPECT_TRUE(stored.ratings.ratings() == user.ratings.ratings());
  EXPECT_EQ(stored.secret.verifier, user.secret.verifier);
  EXPECT_EQ(file.FindEntry("larkmoor", AdminEntry::kUser, stored), Found::kNone);
}

TEST_F(AdminFileTest, ChecksPasswords) {
  AddUser(3, "fred");
  ASSERT_TRUE(file.WriteUser(Read(3), "secret"));
  AdminEntry alone = Read(3);
  alone.number = 4;
  alone.name = "guest";
  alone.signs_on_alone = true;
  ASSERT_TRUE(file.WriteUser(alone, ""));
  ASSERT_TRUE(file.WriteEmailName("Fred", {1}));  // doesn't hide the user
  ASSERT_TRUE(file.Close());
  // An unknown name, a wrong password and the entry for everyone get the same message. With the
  // third field set, a refusal stays silent. With the fourth set too, even fred's right password
  // isn't enough, while guest, who has signs_on_alone set, gets seat 4.
  struct {
    SignOn who;
    std::optional<std::uint16_t> seat;
    std::string message;
  } cases[] = {
      {{"FRED", "secret"}, 3, ""},
      {{"fred", "wrong"}, {}, "Incorrect username or password"},
      {{"nobody", ""}, {}, "Incorrect username or password"},
      {{" all", ""}, {}, "Incorrect username or password"},
      {{"fred", "wrong", true}, {}, ""},
      {{"fred", "secret", true, true}, {}, ""},
      {{"guest", "", true, true}, 4, ""},
  };
  for (const auto& c : cases) {
    prompts.shown.clear();
    EXPECT_EQ(file.Open(path, 0, c.who), c.seat) << c.who.name;
    EXPECT_EQ(LastMessage(), c.message) << c.who.name;
    EXPECT_EQ(file.IsOpen(), c.seat.has_value());
    ASSERT_TRUE(file.Close());
  }
}

TEST_F(AdminFileTest, KeepsUsersAndWorkgroupsInStep) {
  AddUser(2, "ann");
  AddUser(3, "bob");
  AddWorkgroup(0xC000, "sales", {2, 3, 9});
  AddWorkgroup(0xC001, "staff", {2});
  // Writing the same workgroup again must not list it twice with its members. Number 9 has no
  // entry, and the write succeeds all the same.
  AddWorkgroup(0xC000, "sales", {2, 3, 9});
  EXPECT_EQ(Read(2).ids, (Seats{0xC001, 0xC000}));
  EXPECT_EQ(Read(3).ids, Seats{0xC000});

  AddWorkgroup(0xC000, "sales", {2});
  EXPECT_EQ(Read(3).ids, Seats{});
  AdminEntry ann = Read(2);
  // The list of one that is written here doesn't replace the two memberships; those change when
  // the workgroup is written or deleted.
  ann.ids = {0xC009};
  ASSERT_TRUE(file.WriteUser(ann));
  EXPECT_EQ(Read(2).ids.size(), 2u);

  ASSERT_TRUE(file.DeleteEntry(0xC001));
  EXPECT_EQ(Read(2).ids, Seats{0xC000});
  ASSERT_TRUE(file.DeleteEntry(2));
  EXPECT_EQ(Read(0xC000).ids, Seats{});
  AdminEntry gone;
  EXPECT_EQ(file.ReadEntry(2, gone), Found::kNone);
  EXPECT_EQ(file.FindEntry("ann", AdminEntry::kUser, gone), Found::kNone);
}

TEST_F(AdminFileTest, FindsFreeNumbersAndTakenNames) {
  EXPECT_EQ(file.FindFreeWorkgroup(), 0xC000);
  AddWorkgroup(0xC000, "sales", {});
  EXPECT_EQ(file.FindFreeWorkgroup(), 0xC001);
  AddUser(2, "ann");
  AddUser(4, "bob");
  EXPECT_EQ(file.FindFreeUser(), 3);
  ASSERT_TRUE(file.WriteEmailName("info", {2, 0xC000}));
  // An entry doesn't conflict with its own name, so ANN is free for 2 but taken for 4. The e-mail
  // name info is taken for user 2 yet not for number 0, while the workgroup name sales is taken
  // even for 0.
  struct {
    std::string_view name;
    std::uint16_t number;
    bool taken;
  } cases[] = {{"ANN", 2, false}, {"ann", 4, true}, {"info", 2, true}, {"info", 0, false}, {"sales", 0, true}};
  for (const auto& c : cases)
    EXPECT_EQ(file.FindNameConflict(c.name, c.number), c.taken ? Found::kFound : Found::kNone) << c.name << c.number;
  FileTransaction transaction({&file});  // so that the disk is waited for once
  // Fills the remaining user numbers; 4 is bob's already. With none left, FindFreeUser answers 0.
  for (std::uint16_t number = 3; number <= kLastUser; ++number)
    if (number != 4) AddUser(number, "user" + std::to_string(number));
  ASSERT_TRUE(transaction.Commit());
  EXPECT_EQ(file.FindFreeUser(), 0);
}

TEST_F(AdminFileTest, AWorkgroupNeverGetsTheNumberOfAFormerOne) {
  AddWorkgroup(0xC000, "secret", {1});
  ASSERT_TRUE(file.DeleteEntry(0xC000));
  EXPECT_EQ(file.FindFreeWorkgroup(), 0xC001);
  // Once 0xFFFD has been used, the search gives 0, though nearly all lower numbers were never
  // taken: it goes on from the highest number and doesn't return to gaps.
  AddWorkgroup(0xFFFD, "last", {});
  ASSERT_TRUE(file.DeleteEntry(0xFFFD));
  EXPECT_EQ(file.FindFreeWorkgroup(), 0);
}

TEST_F(AdminFileTest, AnOlderFileGoesOnAboveAllFormerWorkgroups) {
  struct OlderFile : AdminFile {
    using AdminFile::own_fields;
  } older;
  ASSERT_TRUE(file.Close());
  ASSERT_TRUE(older.Open(path, IndexedFile::kCommit, SignOn{"larkmoor", ""}));
  constexpr std::size_t kNextWorkgroupAt = 72;
  FileWriteLock lock(older);
  // Zero in this field stands for a file that never recorded a next number; numbering then starts
  // at 0xD000 instead of 0xC000.
  StoreLittle<std::uint16_t>(&older.own_fields()[kNextWorkgroupAt], 0);
  ASSERT_TRUE(lock.End());
  AdminEntry group;
  group.name = "kids";
  group.number = older.FindFreeWorkgroup().value();
  EXPECT_EQ(group.number, 0xD000);
  // Uses the number up, so that the next search shows that counting goes on from it: 0xD001, not
  // 0xD000 again.
  ASSERT_TRUE(older.WriteWorkgroup(group) && older.DeleteEntry(group.number));
  EXPECT_EQ(older.FindFreeWorkgroup(), 0xD001);
}

TEST_F(AdminFileTest, RefusesEntriesThatAreTooLong) {
  AddUser(2, "ann");
  AdminEntry ann = Read(2);
  // Each x adds one byte to the encoded entry, so notes of this length fill it exactly to
  // kLongest, and one more character is refused.
  std::size_t room = AdminEntry::kLongest - EncodeEntry(ann).size();
  ann.notes = std::string(room, 'x');
  EXPECT_TRUE(file.WriteUser(ann));
  ann.notes += 'y';
  EXPECT_FALSE(file.WriteUser(ann));
  EXPECT_EQ(LastMessage(), "User record too long");
  EXPECT_EQ(Read(2).notes.size(), room);
  // Its members' entries are full, so nothing of the workgroup is stored.
  AdminEntry sales;
  sales.number = 0xC000;
  sales.name = "sales";
  sales.ids = {1, 2};
  EXPECT_FALSE(file.WriteWorkgroup(sales));
  // User 1 comes before ann in the list and has room, but gets no number either.
  EXPECT_EQ(Read(1).ids, Seats{});
  EXPECT_FALSE(file.SetFullName(9, "Nobody"));
  EXPECT_EQ(LastMessage(), "User record missing");
}

TEST_F(AdminFileTest, GivesDefaultRightsUntilABuildHasStampedIt) {
  AddUser(2, "ann");
  AddWorkgroup(0xC000, "sales", {2}, kAdministrator | kAlterRatings);
  EXPECT_EQ(file.BeginSession(2), DefaultRights(2));
  EXPECT_EQ(Read(0xC000).rights, 0u);
  EXPECT_TRUE(Read(2).last_use.IsSet());
  ASSERT_TRUE(file.StampBuild("Mar  4 1999", "11:36:56"));
  // The stored rights read back as 0 above, so the workgroup is written again after the stamp.
  // This time kAlterRatings counts, while kAdministrator is dropped: a workgroup can't pass that
  // on.
  AddWorkgroup(0xC000, "sales", {2}, kAdministrator | kAlterRatings);
  EXPECT_EQ(file.BeginSession(2), DefaultRights(2) | kAlterRatings);
  ASSERT_TRUE(file.LoadTables(tables));
  EXPECT_EQ(Read(0xC000).rights, kAlterRatings);
}

TEST_F(AdminFileTest, TheOtherProgramSeesChanges) {
  ASSERT_TRUE(file.WriteSettings("[INFO]\rProvider=isp\r[ACCESS isp]\rLocal=home.local\r"));
  AdminFile other;
  ASSERT_EQ(other.Open(path, 0, SignOn{"larkmoor", ""}), 1);
  EXPECT_EQ(other.Refresh(tables, settings), Refreshed::kReloaded);
  EXPECT_EQ(settings.values().local_domain, "home.local");
  EXPECT_EQ(other.Refresh(tables, settings), Refreshed::kUnchanged);
  AddUser(2, "ann");
  ASSERT_TRUE(file.SetFullName(2, "Ann Example"));
  EXPECT_EQ(other.Refresh(tables, settings), Refreshed::kReloaded);
  EXPECT_EQ(tables.FindUser(2).value().display_name, "Ann Example");
}

TEST_F(AdminFileTest, AChangedSettingLeavesAllOthersAsTheyAre) {
  ASSERT_TRUE(
      file.WriteSettings("[MAILDOMAIN]\rAccept=a.example\rAccept=b.example\r[GROUPS picked]\rGroup=comp.misc\r"));
  ASSERT_EQ(file.Refresh(tables, settings), Refreshed::kReloaded);
  const auto set_password = [](ProfileStore& profile) { profile.SetString("MAILSERVER", "1", "Password", "secret"); };
  ASSERT_TRUE(file.ChangeSettings(settings, set_password));
  AdminFile other;
  // The check goes through a second file and a second settings object, so it sees what was stored.
  // Both Accept lines have to survive, though they share one key.
  SiteSettings read;
  ASSERT_EQ(other.Open(path, 0, SignOn{"larkmoor", ""}), 1);
  ASSERT_EQ(other.Refresh(tables, read), Refreshed::kReloaded);
  EXPECT_EQ(read.profile().GetValues("MAILDOMAIN", "", "Accept").size(), 2u);
  EXPECT_EQ(read.profile().GetString("GROUPS", "picked", "Group"), "comp.misc");
  EXPECT_EQ(read.profile().GetString("MAILSERVER", "1", "Password"), "secret");
}

TEST_F(AdminFileTest, KeepsACopyOfEachChange) {
  AddUser(2, "ann");
  ASSERT_TRUE(file.WriteUser(Read(2), "secret"));
  ASSERT_TRUE(file.WriteEmailName("info", {2}));
  std::string copy_path = folder.Path("LARKMOOR.BAK");
  AdminFile copy;
  ASSERT_EQ(copy.Open(copy_path, 0, SignOn{"ann", "secret"}), 2);
  AdminEntry info;
  EXPECT_EQ(copy.FindEntry("info", AdminEntry::kEmailName, info), Found::kFound);
  ASSERT_TRUE(copy.Close());
  EXPECT_EQ(prompts.shown.size(), 0u);
}

// All other programs wait until the copy is made.
TEST_F(AdminFileTest, AsksNobodyForSpaceForTheCopy) {
  AddUser(2, "ann");
  // On Linux every write to /dev/full fails as if the disk were full, so the copy can't be
  // completed. The user is stored nevertheless, and the one prompt offers nothing but OK.
  std::filesystem::create_symlink("/dev/full", folder.Path("LARKMOOR.BAK.new"));
  ASSERT_TRUE(file.WriteUser(Read(2), "secret"));
  ASSERT_EQ(prompts.shown.size(), 1u);
  EXPECT_EQ(prompts.shown[0].buttons, Alert::Buttons::kOk);
}

TEST_F(AdminFileTest, LeavesOutDamagedEntries) {
  AddUser(2, "ann");
  std::string record = EncodeEntry(Read(2));
  record[20] = char(record[20] ^ 1);
  EXPECT_FALSE(DecodeEntry(record));
  // Each prefix is copied into a string of its own, so that a read past its end can't quietly land
  // in the rest of the record.
  for (std::size_t length = 0; length < record.size(); ++length)
    DecodeEntry(std::string(record.data(), length));  // reads nothing beyond
}

}  // namespace
}  // namespace store
