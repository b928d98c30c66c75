/*
 * These tests run the setup code on real files in a test folder: making an installation, signing
 * on to it, and coping with files that were moved, damaged, deleted or left behind by a crash.
 * Most of them call CreateInstallation with Wanted(), change something on disk, and then sign on
 * through UserFiles, whose files must be closed before the test rewrites them. ScriptedPrompts
 * answers in place of the user and keeps the alerts, which Shown() takes out as text. The last
 * test is independent of all this and checks how the zone of the system is put into words.
 */
#include <gtest/gtest.h>

#include <filesystem>

#include "core/base/testing/scripted_prompts.h"
#include "core/file/path_names.h"
#include "core/file/profile_file.h"
#include "core/file/testing/dying_disk.h"
#include "core/records/file_transaction.h"
#include "core/records/program_kind.h"
#include "platform/base/user_folders.h"
#include "store/setup/create_installation.h"
#include "store/setup/store_check.h"
#include "store/setup/system_zone.h"
#include "store/setup/user_files.h"
#include "testkit/processes.h"
#include "testkit/test_folder.h"

namespace store {
namespace {

class Setup : public testing::Test {
 protected:
  void SetUp() override { SetProgramKind(ProgramKind::kMail); }

  NewInstallation Wanted() { return {folder.Path("home"), "Ann Example", "ann", "example.com", "Example & Sons"}; }
  // Gives each alert as "title: line line" and empties the list, so a check sees only what was
  // shown since the previous call. Some tests call it just to drop alerts that don't matter.
  std::string Shown() {
    std::string text;
    for (const Alert& alert : prompts.shown) {
      text += alert.title + ":";
      for (const std::string& line : alert.lines) text += " " + line;
      text += "\n";
    }
    prompts.shown.clear();
    return text;
  }

  ScriptedPrompts prompts;
  TestFolder folder;
  ProfileStore settings;
};

TEST_F(Setup, ANewUserStartsFromNothing) {
  ASSERT_TRUE(CreateInstallation(Wanted(), settings));
  // The name of the folder with ".new" belongs to an attempt that is still under way, so nothing
  // may be left there after success.
  EXPECT_FALSE(PathExists(folder.Path("home.new"), true));

  UserFiles files;
  // Open() needs a user who has signed on, so the order of these two calls matters.
  ASSERT_TRUE(files.SignOnAlone(settings));
  ASSERT_TRUE(files.Open());
  const Installation& home = files.installation();
  EXPECT_EQ(home.seat, 1u);
  EXPECT_EQ(files.folder(), folder.Path("home/user001/"));
  EXPECT_TRUE(files.rights() & kAdministrator);
  AdminEntry ann;
  ASSERT_EQ(home.admin->ReadEntry(1, ann), Found::kFound);
  EXPECT_EQ(ann.name + ", " + ann.full_name, "ann, Ann Example");
  SiteValues site = home.site->values();
  EXPECT_EQ(site.domain, "example.com");
  EXPECT_EQ(site.organization, "Example & Sons");
  EXPECT_EQ(site.local_domain, kPrivateDomain);
  EXPECT_EQ(site.accepted_domains, (std::vector<std::string>{"example.com", std::string(kPrivateDomain)}));
  // Only checks that the text can be parsed. Which zone it names is left open, and is printed on
  // failure.
  EXPECT_TRUE(ParseSiteZone(site.zone, 0)) << site.zone;
  EXPECT_EQ(home.mail->GetSeatBoxes(1)->size(), 1u);
  EXPECT_EQ(CheckStore(home), std::vector<std::string>());
  // Covers the whole course since the start of the test: neither creation, sign-on nor the check
  // may have raised an alert.
  EXPECT_EQ(Shown(), "");
}

TEST_F(Setup, OldMailIsNeverReplaced) {
  ASSERT_TRUE(CreateInstallation(Wanted(), settings));
  // The second attempt must fail with some alert, whatever its words, and must neither touch the
  // settings nor hinder a sign-on to the first installation.
  const std::string old = settings.Format();
  EXPECT_FALSE(CreateInstallation(Wanted(), settings));
  EXPECT_NE(Shown(), "");
  EXPECT_EQ(settings.Format(), old);
  UserFiles files;
  EXPECT_TRUE(files.SignOnAlone(settings));
}

TEST_F(Setup, AnUnfinishedAttemptIsNoObstacle) {
  NewInstallation wanted = Wanted();
  wanted.folder = folder.Path("home.new");
  ASSERT_TRUE(CreateInstallation(wanted, settings));  // as if the first attempt had stopped before the end
  EXPECT_TRUE(CreateInstallation(Wanted(), settings));
}

TEST_F(Setup, AnInstallationMovesWithTheHomeFolder) {
  const auto live_in = [&](const std::string& home) {
    // Without XDG_DATA_HOME the data folder is looked for below HOME, so changing HOME alone is
    // enough to play another user.
    setenv("HOME", folder.Path(home).c_str(), 1);
    unsetenv("XDG_DATA_HOME");
  };
  live_in("anna");
  NewInstallation wanted = Wanted();
  wanted.folder = GetDataFolder();
  ASSERT_TRUE(CreateInstallation(wanted, settings));
  std::filesystem::rename(folder.Path("anna"), folder.Path("zoe"));
  // HOME still names "anna", so the stored paths come back as they are, although the folder has
  // gone.
  EXPECT_EQ(DataPaths::Read(settings), DataPaths::Below(folder.Path("anna/.local/share/larkmoor")));
  live_in("zoe");
  // Now the stored folder is missing and HOME has changed, so the usual paths below "zoe" take the
  // place of the stored ones.
  EXPECT_EQ(DataPaths::Read(settings), DataPaths::Usual());
  UserFiles files;
  EXPECT_TRUE(files.SignOnAlone(settings));

  // An old backup is unpacked.
  const std::string other_settings = folder.Path("other.INI");
  // The temporary ProfileFile is destroyed at the end of this statement, before StoreMoved gets
  // the same path.
  DataPaths::Below(folder.Path("anna/.local/share/larkmoor")).Write(*std::make_unique<ProfileFile>(other_settings));
  DataPaths::StoreMoved(settings, other_settings);
  std::filesystem::create_directories(folder.Path("anna/.local/share/larkmoor"));
  // The old folder exists again, so its absence can no longer be what leads to the new paths. They
  // must have been stored by StoreMoved, in both settings.
  EXPECT_EQ(DataPaths::Read(settings), DataPaths::Usual());
  EXPECT_EQ(DataPaths::Read(ProfileFile(other_settings)), DataPaths::Usual());
}

TEST_F(Setup, SigningOn) {
  ASSERT_TRUE(CreateInstallation(Wanted(), settings));
  const DataPaths paths = DataPaths::Read(settings);
  UserFiles files;
  // No such user exists yet. The alert doesn't tell whether the name or the password was wrong.
  EXPECT_EQ(files.SignOn(paths, "ben", ""), UserFiles::SignedOn::kRefused);
  EXPECT_EQ(Shown(), "Login Failed: Incorrect username or password\n");
  EXPECT_EQ(files.SignOn({}, "ann", ""), UserFiles::SignedOn::kRefused);
  EXPECT_EQ(Shown(), "Cannot sign on: Missing path to configuration files\n");
  // Refused sign-ons leave nobody signed on, and so nothing to open.
  EXPECT_FALSE(files.Open());

  // An administrator may repair what another user can only report.
  ASSERT_EQ(files.SignOn(paths, "ann", ""), UserFiles::SignedOn::kDone);
  AdminEntry ben;
  // The rights are left at their default, which makes him the ordinary user in the comparison
  // below.
  ben.number = 2;
  ben.name = "ben";
  ASSERT_TRUE(files.installation().admin->WriteUser(ben, "secret"));
  ASSERT_TRUE(files.installation().admin->StampBuild("Dec 15 1998", "10:00:00"));
  files.Close();
  ASSERT_TRUE(DeleteFile(paths.NewsSpool()));
  // The result is kFailed, not kRefused: the name and password are right, but the files aren't.
  // The same missing file gives an administrator advice, and "ben" a report with the path.
  EXPECT_EQ(files.SignOn(paths, "ann", ""), UserFiles::SignedOn::kFailed);
  EXPECT_EQ(Shown(), "News database missing: Use the Duvariv program to create new files.\n");
  EXPECT_EQ(files.SignOn(paths, "ben", "secret"), UserFiles::SignedOn::kFailed);
  EXPECT_EQ(Shown(), "Cannot sign on: Using path " + paths.news + " Larkmoor news texts missing\n");
  // A failed sign-on must not leave the seat of "ben", or of "ann" before him, in place.
  EXPECT_EQ(files.installation().seat, 0u);
}

TEST_F(Setup, DamagedFilesAreReported) {
  ASSERT_TRUE(CreateInstallation(Wanted(), settings));
  const DataPaths paths = DataPaths::Read(settings);
  {
    XFile base;
    ASSERT_TRUE(base.Open(paths.MailBase(), GENERIC_WRITE, 0, OPEN_EXISTING));
    // The bytes at 140 to 239 become 'x'. Close() is checked too, so that the damage is on disk
    // before anyone signs on.
    base.SetPosition(140);
    ASSERT_TRUE(base.WriteString(std::string(100, 'x')) && base.Close());
  }
  UserFiles files;
  EXPECT_EQ(files.SignOn(paths, "ann", ""), UserFiles::SignedOn::kFailed);
  // Other alerts may come first; only the last one is fixed.
  EXPECT_TRUE(Shown().ends_with("Email files are corrupt: Use the 'Duvariv' program to rebuild them\n"));
}

// Whatever part of it is damaged, a sound copy lies beside it.
TEST_F(Setup, ADamagedAdminFileLocksNobodyOut) {
  constexpr std::size_t kBlock = 1024;
  constexpr std::uint16_t kUsers = 12;
  ASSERT_TRUE(CreateInstallation(Wanted(), settings));
  const DataPaths paths = DataPaths::Read(settings);
  // The files use the engine, the engine the cache, and the cache the disk, so they are declared
  // in the order that destroys the disk last.
  QuickDisk disk;
  BlockCache cache(BlockCache::kBlocks, disk);
  RecordEngine engine(cache);
  UserFiles files(engine);
  // Returns the number of users that are known then.
  const auto sign_on = [&](const std::string& name, Answer answer) {
    // Gives the same answer to up to nine questions, so the test needn't know how many are asked.
    // A failed sign-on counts as 0 users.
    prompts.answers.assign(9, answer);
    const auto result = files.SignOnUnchecked(paths, {name, ""});
    const std::size_t users =
        result == UserFiles::SignedOn::kDone ? files.installation().seats->lists()->users.size() : 0;
    files.Close();
    return users;
  };
  ASSERT_EQ(files.SignOn(paths, "ann", ""), UserFiles::SignedOn::kDone);
  for (std::uint16_t number = 2; number <= kUsers; ++number) {
    AdminEntry user;
    user.number = number;
    user.name = "user" + std::to_string(number);
    ASSERT_TRUE(files.installation().admin->WriteUser(user, ""));
  }
  files.Close();

  // Both are read after Close(), when the 12 users, "ann" and "user2" to "user12", have been
  // written.
  const std::string sound = folder.Read("home/LARKMOOR.USR"), copy = folder.Read("home/LARKMOOR.BAK");
  for (std::size_t at = 0; at < sound.size(); at += kBlock) {
    SCOPED_TRACE(at);
    std::string damaged = sound;
    // The last block may be shorter: of 2500 bytes, the blocks at 0 and 1024 are whole and the one
    // at 2048 has 452.
    const std::size_t length = std::min(kBlock, sound.size() - at);
    damaged.replace(at, length, length, '\0');
    folder.Write("home/LARKMOOR.USR", damaged);
    folder.Write("home/LARKMOOR.BAK", copy);
    // With the copy declined, this is what the damaged file yields by itself, perhaps 0. If
    // anything was reported, the sound copy must not have been overwritten meanwhile.
    const std::size_t without_copy = sign_on("ann", kNo);
    EXPECT_TRUE(Shown() == "" || folder.Read("home/LARKMOOR.BAK") == copy);
    folder.Write("home/LARKMOOR.USR", damaged);
    folder.Write("home/LARKMOOR.BAK", "damaged, too");
    // Agreeing to use a copy that is damaged as well must be no better and no worse than declining
    // a sound one.
    EXPECT_EQ(sign_on("ann", kYes), without_copy);

    // The sign-ons above may have changed either file, so both are put back.
    folder.Write("home/LARKMOOR.USR", damaged);
    folder.Write("home/LARKMOOR.BAK", copy);
    // An ordinary user can bring the copy into use, and gets all 12 users back.
    EXPECT_EQ(sign_on("user7", kYes), kUsers);
    Shown();
    // The repair has lasted: even with "no" to everything, all users are there and no alert is
    // shown.
    EXPECT_EQ(sign_on("ann", kNo), kUsers);
    EXPECT_EQ(Shown(), "");
    // The copy is still sound.
    std::filesystem::remove(paths.AdminFile());
    EXPECT_EQ(sign_on("user" + std::to_string(kUsers), kYes), kUsers);
    Shown();
  }
}

// It would go on with the damaged file.
TEST_F(Setup, TheAdminFileIsNotReplacedWhileAnotherProgramUsesIt) {
  ASSERT_TRUE(CreateInstallation(Wanted(), settings));
  const DataPaths paths = DataPaths::Read(settings);
  UserFiles first, second;
  ASSERT_EQ(first.SignOn(paths, "ann", ""), UserFiles::SignedOn::kDone);
  const std::string damaged(folder.Read("home/LARKMOOR.USR").size(), 'x');
  folder.Write("home/LARKMOOR.USR", damaged);
  // Even full consent must not lead to a replacement while `first` has the file open.
  prompts.answers.assign(9, kYes);
  EXPECT_EQ(second.SignOn(paths, "ann", ""), UserFiles::SignedOn::kRefused);
  EXPECT_NE(Shown().find("Please close Larkmoor and Duvariv for all users"), std::string::npos);
  EXPECT_TRUE(folder.Read("home/LARKMOOR.USR") == damaged);
}

// The mail files were deleted after a crash, in the midst of a change that concerned the news files, too.
TEST_F(Setup, DeletedFilesAreMadeAnewAfterACrash) {
  ASSERT_TRUE(CreateInstallation(Wanted(), settings));
  const DataPaths paths = DataPaths::Read(settings);
  // The child returns 1, 2 or 3 if it gets stuck or survives; -1 stands for its death by the
  // signal.
  EXPECT_EQ(InChild([&] {
              UserFiles files;
              if (!files.SignOnAlone(settings) || !files.Open()) return 1;
              const Installation& home = files.installation();
              const std::vector<std::string> lines{"From: dora@example.org"};
              MessageHeader header;
              header.ParseHeaders(lines);
              MailFiling letter;
              letter.header = &header;
              letter.text = {.header = lines, .has_empty_line = true};
              letter.copies = {{.seat = 1, .state = ItemState::kFiled}};
              FileTransaction change({home.mail, home.mail_spool, home.news, home.news_spool});
              // The flushes bring the unfinished change to disk in three of the files before the
              // kill. Without them there might be nothing to undo.
              if (!change || !home.news->StoreGroup({.name = "comp.misc"}) || !home.mail_spool->AddMessage(letter) ||
                  !home.news->Flush() || !home.mail->Flush() || !home.mail_spool->Flush())
                return 2;
              // SIGKILL can't be caught, so no destructor runs and the transaction is neither
              // ended nor taken back.
              raise(SIGKILL);
              return 3;
            }),
            -1);
  for (const std::string& path : {paths.MailBase(), paths.MailSpool()}) {
    // The journals stay behind while their files go, so the new files are made next to journals
    // that belong to the deleted ones.
    ASSERT_TRUE(PathExists(path + ".undo"));
    std::filesystem::remove(path);
  }

  UserFiles files;
  ASSERT_EQ(files.SignOnUnchecked(paths, {"ann", ""}), UserFiles::SignedOn::kDone);
  EXPECT_EQ(CreateMissingFiles(paths).made, (std::vector{paths.MailBase(), paths.MailSpool()}));
  ASSERT_TRUE(files.Open());
  NewsGroup group;
  // The group was stored in the same change as the letter, so it must have been undone in the news
  // files, which were not deleted.
  EXPECT_EQ(files.installation().news->FindGroup("comp.misc", group), Found::kNone);
  EXPECT_EQ(CheckStore(files.installation()), std::vector<std::string>());
  EXPECT_EQ(Shown(), "");
}

TEST(SystemZone, NamesTheRule) {
  const TimeValue summer = TimeValue::FromFields(2024, 7, 1, 0, 0, 0);
  const TimeValue winter = TimeValue::FromFields(2024, 12, 1, 0, 0, 0);
  // A zone whose clocks change by the given rule, or on days of its own.
  auto rule = [](int standard, ZoneRule rule) {
    // A negative next adjustment means that summer time is in force. For the UK rule in July it is
    // -3600, which gives 0 + 3600; in December it is positive, and the standard offset remains.
    return [=](TimeValue time) { return standard - std::min(NextZoneChange(time, rule, standard).adjustment, 0); };
  };
  auto own = [](TimeValue time) {
    return time >= TimeValue::FromFields(2024, 4, 7, 16, 0, 0) && time < TimeValue::FromFields(2024, 10, 5, 16, 0, 0)
               ? 36000
               : 39600;
  };
  EXPECT_EQ(SystemZoneText(summer, [](TimeValue) { return 19800; }), "+0530, none");
  // The text gives the standard offset, so it says +0000 though the clocks are at +0100 in July.
  EXPECT_EQ(SystemZoneText(summer, rule(0, ZoneRule::kUk)), "+0000, uk");
  EXPECT_EQ(SystemZoneText(winter, rule(3600, ZoneRule::kEu)), "+0100, eu");
  EXPECT_EQ(SystemZoneText(winter, rule(-18000, ZoneRule::kUsa)), "-0500, usa");

  const std::string text = SystemZoneText(summer, own);
  std::optional<SiteZone> read = ParseSiteZone(text, own(summer));
  ASSERT_TRUE(read) << text;
  EXPECT_EQ(read->rule, ZoneRule::kOther);
  EXPECT_EQ(read->standard_offset, 36000);
  // The dates fit none of the known rules, so the text carries the next change itself: from 36000
  // to 39600 in October, hence 3600.
  EXPECT_EQ(read->change, (ZoneChange{TimeValue::FromFields(2024, 10, 5, 16, 0, 0), 3600})) << text;
}

}  // namespace
}  // namespace store
