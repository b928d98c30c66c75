/*
 * Tests the file calls against real files in a folder that is made before each test and removed
 * after it. The helpers Write and Read use the calls under test themselves, and Read turns a
 * failed opening into text, so that one comparison covers both contents and error. Rules between
 * programs are tested by running a lambda through InChild, or by a Holder that is killed while it
 * has the file. Tests that need root, a mount or a second file system skip themselves without it.
 * A last error is checked before the next file call, which may replace it.
 */
#include "platform/base/file.h"

#include <gtest/gtest.h>
#include <sys/mount.h>
#include <sys/stat.h>
#include <unistd.h>

#include <atomic>
#include <filesystem>
#include <fstream>
#include <thread>

#include "platform/base/file_trust.h"
#include "testkit/processes.h"

namespace {

constexpr DWORD kBoth = GENERIC_READ | GENERIC_WRITE;
constexpr DWORD kShareAll = FILE_SHARE_READ | FILE_SHARE_WRITE;

class FileTest : public testing::Test {
 protected:
  void SetUp() override {
    // mkdtemp writes the final name over the X's, so it needs a string of its own that may be
    // changed.
    std::string name = GetTempPath() + "fileXXXXXX";
    ASSERT_TRUE(mkdtemp(name.data()));
    folder_ = name;
  }
  void TearDown() override { std::filesystem::remove_all(folder_); }

  std::string Path(const std::string& name) { return folder_ + "/" + name; }
  void Write(const std::string& path, const std::string& text) {
    // Sharing nothing, this fails while another handle has the file open, so a test must close its
    // handles before it writes here. Old contents are replaced, not extended.
    HANDLE file = CreateFile(path, GENERIC_WRITE, 0, CREATE_ALWAYS);
    ASSERT_NE(file, INVALID_HANDLE_VALUE) << GetLastError();
    DWORD done = 0;
    EXPECT_TRUE(WriteFile(file, text.data(), DWORD(text.size()), &done));
    EXPECT_TRUE(CloseHandle(file));
  }
  // A failed opening gives "error 5" for denied access or "error 2" for a missing file. Since it
  // shares everything, it can read beside a writer that allows readers.
  std::string Read(const std::string& path) {
    HANDLE file = CreateFile(path, GENERIC_READ, kShareAll, OPEN_EXISTING);
    if (file == INVALID_HANDLE_VALUE) return "error " + std::to_string(GetLastError());
    std::string text(std::size_t(GetFileSize(file)), '\0');
    DWORD done = 0;
    EXPECT_TRUE(ReadFile(file, text.data(), DWORD(text.size()), &done));
    CloseHandle(file);
    return text;
  }

  std::string folder_;
};

TEST_F(FileTest, WhatIsNewIsPrivateUnlessTheFolderBelongsToAGroup) {
  const auto rights = [](const std::string& path) {
    struct stat info {};
    return stat(path.c_str(), &info) == 0 ? info.st_mode & 0777 : 0;
  };
  // The rights are those of the folder, of a new file and of a new folder in it. Write permission
  // for the group isn't enough: 0775 still gives 0600, and only 02770, with the set-group-ID bit,
  // gives 0660 and 0770.
  for (const auto& [folder, file, below] :
       {std::tuple{0755u, 0600u, 0700u}, {0775u, 0600u, 0700u}, {02770u, 0660u, 0770u}}) {
    const std::string home = Path("home" + std::to_string(folder));
    ASSERT_TRUE(CreateDirectory(home));
    // A separate chmod is needed, since CreateDirectory chooses the rights itself and gives 0700
    // here.
    ASSERT_EQ(chmod(home.c_str(), folder), 0);
    Write(home + "/new", "text");
    EXPECT_EQ(rights(home + "/new"), file);
    ASSERT_TRUE(CreateDirectory(home + "/below"));
    EXPECT_EQ(rights(home + "/below"), below);
    Write(home + "/below/new", "text");
    // The file one level further down shows that the new folder hands the rule on, which the 0777
    // mask on its own rights would hide.
    EXPECT_EQ(rights(home + "/below/new"), file);
    EXPECT_EQ(rights(GetTempFileName(home, "tmp")), file);
    EXPECT_TRUE(CopyFile(home + "/new", home + "/copy", true));
    EXPECT_EQ(rights(home + "/copy"), file);
  }
}

TEST_F(FileTest, FollowsOnlyTrustedLinksInASharedFolder) {
  if (geteuid() != 0) GTEST_SKIP() << "Only root can make links of other accounts.";
  constexpr uid_t kOwner = 1, kMember = 2;
  const std::string shared = Path("shared"), own = Path("own"), diary = own + "/diary";
  // The program runs as root, account 1 owns the shared folder and account 2 merely may write
  // there. The diary lies outside, in a folder of root's, and stands for what a link could lead
  // to.
  ASSERT_TRUE(CreateDirectory(shared) && CreateDirectory(own) && CreateDirectory(shared + "/user"));
  ASSERT_EQ(chown(shared.c_str(), kOwner, kOwner), 0);
  ASSERT_EQ(chmod(shared.c_str(), 02770), 0);
  // A member can also exchange a folder for one of their own, whose links are no better.
  ASSERT_EQ(chown((shared + "/user").c_str(), kMember, kMember), 0);

  // Root's links count as the user's own and account 1's as those of the folder's owner, so both
  // are followed. Account 2 is neither. Its folder "user" doesn't change that: below the shared
  // folder, account 1 still counts as the owner.
  for (const auto& [maker, is_followed] : {std::pair{uid_t{0}, true}, {kOwner, true}, {kMember, false}}) {
    SCOPED_TRACE(maker);
    // Each round needs both files anew, because a round with followed links deletes the diary and
    // moves the letter away.
    Write(diary, "private");
    Write(shared + "/letter", "letter");
    const auto link = [&, maker = maker](const std::string& target, const std::string& name) {
      unlink((shared + name).c_str());
      EXPECT_EQ(symlink(target.c_str(), (shared + name).c_str()), 0);
      // lchown changes the link itself; chown would follow it and give away the diary.
      EXPECT_EQ(lchown((shared + name).c_str(), maker, maker), 0);
      return shared + name;
    };
    const std::string file = link(diary, "/file"), folder = link(own, "/folder"), below = link(diary, "/user/file");

    EXPECT_EQ(Read(file), is_followed ? "private" : "error 5");
    EXPECT_EQ(Read(below), is_followed ? "private" : "error 5");
    EXPECT_EQ(Read(folder + "/diary"), is_followed ? "private" : "error 5");
    EXPECT_EQ(GetFinalPathName(file), is_followed ? diary : file);
    for (DWORD disposition : {OPEN_ALWAYS, CREATE_ALWAYS, TRUNCATE_EXISTING}) {
      const HANDLE opened = CreateFile(file, kBoth, 0, disposition);
      EXPECT_EQ(opened != INVALID_HANDLE_VALUE, is_followed) << disposition;
      if (is_followed) CloseHandle(opened);
    }
    // The last two dispositions empty the file, so a followed link leaves nothing. A refused one
    // must fail before anything is cut off.
    EXPECT_EQ(Read(diary), is_followed ? "" : "private");
    EXPECT_EQ(CopyFile(shared + "/letter", file, false), is_followed);
    EXPECT_EQ(Read(diary), is_followed ? "letter" : "private");
    EXPECT_EQ(CreateDirectory(folder + "/new"), is_followed);
    EXPECT_EQ(RemoveDirectory(folder + "/new"), is_followed);
    EXPECT_EQ(!GetTempFileName(folder, "tmp").empty(), is_followed);
    // From here on the calls build on each other: the letter replaces the diary, which is renamed
    // to "moved" and then deleted. That is why the diary is missing at the end if links are
    // followed, and still "private" if not.
    EXPECT_EQ(RenameOver(shared + "/letter", folder + "/diary"), is_followed);
    EXPECT_EQ(MoveFile(folder + "/diary", folder + "/moved"), is_followed);
    EXPECT_EQ(DeleteFile(folder + "/moved"), is_followed);
    EXPECT_EQ(Read(diary), is_followed ? "error 2" : "private");

    // What takes the place of a link doesn't need it.
    Write(shared + "/letter", "letter");
    EXPECT_TRUE(RenameOver(shared + "/letter", file));
    EXPECT_EQ(Read(file), "letter");
  }
}

TEST_F(FileTest, OpeningAnswersByWhatIsThere) {
  Write(Path("old"), "text");
  CreateDirectory(Path("folder"));
  // The host reports ENOENT for a missing file as well as for a missing folder, but callers must
  // be able to tell them apart: "none" is a file not found, "no/file" a path not found. A plain
  // file used as a folder, as in "old/file", counts as the latter.
  struct {
    const char* name;
    DWORD disposition, error;
  } cases[] = {
      {"none", OPEN_EXISTING, ERROR_FILE_NOT_FOUND},
      {"none", TRUNCATE_EXISTING, ERROR_FILE_NOT_FOUND},
      {"no/file", OPEN_ALWAYS, ERROR_PATH_NOT_FOUND},
      {"old/file", OPEN_ALWAYS, ERROR_PATH_NOT_FOUND},
      {"old", CREATE_NEW, ERROR_FILE_EXISTS},
      {"folder", OPEN_EXISTING, ERROR_ACCESS_DENIED},
      {"old", 9, ERROR_INVALID_PARAMETER},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(CreateFile(Path(c.name), kBoth, 0, c.disposition), INVALID_HANDLE_VALUE) << c.name << c.disposition;
    EXPECT_EQ(GetLastError(), c.error) << c.name << c.disposition;
  }
  // None of the refused openings may have emptied or changed the file, not even the one with the
  // unknown disposition.
  EXPECT_EQ(Read(Path("old")), "text");

  HANDLE file = CreateFile(Path("old"), kBoth, 0, OPEN_ALWAYS);
  // The last error says something after a success too: OPEN_ALWAYS reports in this way that the
  // file was there before.
  EXPECT_EQ(GetLastError(), ERROR_ALREADY_EXISTS);
  EXPECT_EQ(GetFileSize(file), 4);
  CloseHandle(file);
  CloseHandle(CreateFile(Path("old"), kBoth, 0, CREATE_ALWAYS));
  EXPECT_EQ(Read(Path("old")), "");

  CloseHandle(CreateFile(Path("new"), kBoth, 0, CREATE_NEW));
  struct stat info {};
  stat(Path("new").c_str(), &info);
  EXPECT_EQ(info.st_mode & 0777, 0600u);
  stat(Path("folder").c_str(), &info);
  EXPECT_EQ(info.st_mode & 0777, 0700u);
}

// Two openings go together only if each one's share mode allows the other's access. In the last
// case the first handle lets others write but not read, so a reader is refused although it shares
// everything itself.
TEST_F(FileTest, ShareModesHoldWithinAndBetweenPrograms) {
  struct {
    DWORD access, share, second_access, second_share;
    bool together;
  } cases[] = {
      {GENERIC_READ, FILE_SHARE_READ, GENERIC_READ, FILE_SHARE_READ, true},
      {GENERIC_READ, FILE_SHARE_READ, kBoth, kShareAll, false},  // the first lets nobody write
      {kBoth, kShareAll, GENERIC_READ, FILE_SHARE_READ, false},  // the second won't stand a writer
      {kBoth, kShareAll, kBoth, kShareAll, true},                //
      {kBoth, 0, GENERIC_READ, kShareAll, false},                // alone
      {GENERIC_READ, kShareAll, GENERIC_READ, 0, false},         // wants to be alone
      {kBoth, FILE_SHARE_READ, GENERIC_READ, kShareAll, true},   //
      {GENERIC_WRITE, FILE_SHARE_WRITE, GENERIC_READ, kShareAll, false},
  };
  Write(Path("shared"), "text");
  for (std::size_t i = 0; i < std::size(cases); ++i) {
    const auto& c = cases[i];
    HANDLE first = CreateFile(Path("shared"), c.access, c.share, OPEN_EXISTING);
    ASSERT_NE(first, INVALID_HANDLE_VALUE);
    // The result is 0 or the last error as an int, so that the same lambda serves for a direct
    // call and for InChild.
    auto second = [&] {
      HANDLE file = CreateFile(Path("shared"), c.second_access, c.second_share, OPEN_EXISTING);
      if (file == INVALID_HANDLE_VALUE) return int(GetLastError());
      CloseHandle(file);
      return 0;
    };
    const int expected = c.together ? 0 : int(ERROR_SHARING_VIOLATION);
    EXPECT_EQ(second(), expected) << i;
    EXPECT_EQ(InChild(second), expected) << i;
    CloseHandle(first);
    // Closing the first handle must free its share mode at once, also after the attempt from the
    // other program.
    EXPECT_EQ(second(), 0) << i;
  }
}

TEST_F(FileTest, RefusedCreationLeavesTheContents) {
  Write(Path("busy"), "precious");
  HANDLE reader = CreateFile(Path("busy"), GENERIC_READ, FILE_SHARE_READ, OPEN_EXISTING);
  // CREATE_ALWAYS would empty the file, so the share modes must be checked before the contents are
  // touched. The last line of the test would show a wrong order.
  EXPECT_EQ(CreateFile(Path("busy"), GENERIC_WRITE, kShareAll, CREATE_ALWAYS), INVALID_HANDLE_VALUE);
  EXPECT_EQ(GetLastError(), ERROR_SHARING_VIOLATION);
  EXPECT_FALSE(DeleteFile(Path("busy")));
  EXPECT_EQ(GetLastError(), ERROR_SHARING_VIOLATION);
  EXPECT_FALSE(MoveFile(Path("busy"), Path("gone")));
  CloseHandle(reader);
  EXPECT_EQ(Read(Path("busy")), "precious");
}

// In the first round the threads compete to create the file, in later ones to open it. Both ways
// must give exactly one winner.
TEST_F(FileTest, OneOfManyOpensAlone) {
  for (int round = 0; round < 50; ++round) {
    std::atomic<int> winners = 0;
    // The vector has its full size before the threads start, because each of them keeps a
    // reference to its element.
    std::vector<HANDLE> files(4, INVALID_HANDLE_VALUE);
    std::vector<std::thread> threads;
    for (HANDLE& file : files)
      threads.emplace_back([&] {
        file = CreateFile(Path("one"), kBoth, 0, OPEN_ALWAYS);
        winners += file != INVALID_HANDLE_VALUE;
      });
    // Handles are closed only after all threads have ended. If a winner closed its own at once, a
    // later thread could rightly win as well.
    for (auto& thread : threads) thread.join();
    EXPECT_EQ(winners, 1);
    for (HANDLE file : files)
      if (file != INVALID_HANDLE_VALUE) CloseHandle(file);
  }
}

TEST_F(FileTest, RangeLocksHoldAgainstEveryone) {
  Write(Path("data"), "0123456789");
  HANDLE first = CreateFile(Path("data"), kBoth, kShareAll, OPEN_EXISTING);
  HANDLE second = CreateFile(Path("data"), kBoth, kShareAll, OPEN_EXISTING);
  // This locks the bytes 10 to 19. The range 19 to 23 overlaps it by one byte and is refused,
  // while 0 to 9 and 20 to 24 just touch it and are granted.
  ASSERT_TRUE(LockFile(first, 10, 10));
  auto refused = [](HANDLE file, std::uint64_t offset, std::uint64_t length) {
    return !LockFile(file, offset, length) && GetLastError() == ERROR_LOCK_VIOLATION;
  };
  EXPECT_TRUE(refused(first, 15, 1));  // the handle's own
  EXPECT_TRUE(refused(second, 19, 5));
  EXPECT_TRUE(refused(second, 0, ~std::uint64_t{0}));
  EXPECT_TRUE(LockFile(second, 20, 5));
  EXPECT_TRUE(LockFile(second, 0, 10));
  // The question is about the locks of others: the second handle is told of 10 to 19, but the
  // first isn't told of its own lock there.
  EXPECT_TRUE(IsRangeLocked(second, 0, 100));
  EXPECT_FALSE(IsRangeLocked(first, 10, 10));

  EXPECT_FALSE(UnlockFile(first, 10, 5));  // only what was locked, as it was locked
  EXPECT_EQ(GetLastError(), ERROR_NOT_LOCKED);

  // Closing another handle of the file frees nothing of this one's.
  CloseHandle(CreateFile(Path("data"), GENERIC_READ, kShareAll, OPEN_EXISTING));
  // The other program sees the locks of both handles here: byte 10 belongs to the first, and byte
  // 30 lies beyond the last locked one, 24. The 1 means that all three conditions held.
  EXPECT_EQ(InChild([&] {
              HANDLE file = CreateFile(Path("data"), kBoth, kShareAll, OPEN_EXISTING);
              return refused(file, 12, 1) && IsRangeLocked(file, 10, 1) && !IsRangeLocked(file, 30, 1);
            }),
            1);
  EXPECT_TRUE(UnlockFile(first, 10, 10));
  EXPECT_TRUE(LockFile(second, 10, 10));
  // The second handle is closed with its locks still on 0 to 24. The first can lock 0 to 29
  // afterwards only if closing has freed them.
  CloseHandle(second);
  EXPECT_TRUE(LockFile(first, 0, 30));
  CloseHandle(first);
}

TEST_F(FileTest, KilledHolderLeavesNoLockBehind) {
  Write(Path("data"), "text");
  Holder holder([&] {
    HANDLE file = CreateFile(Path("data"), kBoth, FILE_SHARE_READ, OPEN_EXISTING);
    return LockFile(file, 0, 4);
  });
  HANDLE reader = CreateFile(Path("data"), GENERIC_READ, kShareAll, OPEN_EXISTING);
  EXPECT_TRUE(IsRangeLocked(reader, 0, 4));
  // The holder shares only reading, so the reader above gets in and a writer doesn't. After the
  // kill both the range lock and this share mode must be gone, though nobody has closed the
  // handle.
  EXPECT_EQ(CreateFile(Path("data"), kBoth, kShareAll, OPEN_EXISTING), INVALID_HANDLE_VALUE);
  holder.Kill();
  EXPECT_FALSE(IsRangeLocked(reader, 0, 4));
  HANDLE writer = CreateFile(Path("data"), kBoth, kShareAll, OPEN_EXISTING);
  EXPECT_NE(writer, INVALID_HANDLE_VALUE);
  CloseHandle(writer);
  CloseHandle(reader);
}

TEST_F(FileTest, PositionsAndEnds) {
  HANDLE file = CreateFile(Path("data"), kBoth, 0, CREATE_ALWAYS);
  DWORD done = 0;
  char text[8] = {};
  EXPECT_TRUE(WriteFile(file, "abcdef", 6, &done));
  // Writing at an offset makes "aXcdef" and leaves the position at 6, so the plain read that
  // follows is at the end. That is a success with 0 bytes, not an error.
  EXPECT_TRUE(WriteFileAt(file, 1, "X", 1, &done));
  EXPECT_EQ(SetFilePointer(file, 0, FILE_CURRENT), 6);
  EXPECT_TRUE(ReadFile(file, text, 8, &done));
  EXPECT_EQ(done, 0u);
  EXPECT_TRUE(ReadFileAt(file, 4, text, 8, &done));
  EXPECT_EQ(std::string(text, done), "ef");
  // Three back from the end of 6 is 3, and the file is cut there, which leaves "aXc". A position
  // before the beginning is refused with -1.
  EXPECT_EQ(SetFilePointer(file, -3, FILE_END), 3);
  EXPECT_TRUE(SetEndOfFile(file));
  EXPECT_EQ(GetFileSize(file), 3);
  EXPECT_EQ(SetFilePointer(file, -1, FILE_BEGIN), -1);
  EXPECT_TRUE(FlushFileBuffers(file));
  CloseHandle(file);
  // A closed handle must be recognized as invalid by a second closing as well as by a read.
  EXPECT_FALSE(CloseHandle(file));
  EXPECT_FALSE(ReadFile(file, text, 1, &done));
  EXPECT_EQ(GetLastError(), ERROR_INVALID_HANDLE);

  HANDLE reader = CreateFile(Path("data"), GENERIC_READ, kShareAll, OPEN_EXISTING);
  EXPECT_FALSE(WriteFile(reader, "x", 1, &done));
  EXPECT_EQ(GetLastError(), ERROR_ACCESS_DENIED);
  CloseHandle(reader);
  EXPECT_EQ(Read(Path("data")), "aXc");
}

TEST_F(FileTest, NamesMoveWithoutLosingAnything) {
  Write(Path("a"), "one");
  Write(Path("b"), "two");
  EXPECT_FALSE(MoveFile(Path("a"), Path("b")));
  EXPECT_EQ(GetLastError(), ERROR_ALREADY_EXISTS);
  EXPECT_FALSE(MoveFile(Path("none"), Path("c")));
  EXPECT_EQ(GetLastError(), ERROR_FILE_NOT_FOUND);
  EXPECT_FALSE(MoveFile(Path("a"), Path("no/c")));
  EXPECT_EQ(GetLastError(), ERROR_PATH_NOT_FOUND);
  // With true as its last argument CopyFile refuses an existing target, with false it overwrites
  // it.
  EXPECT_FALSE(CopyFile(Path("a"), Path("b"), true));
  EXPECT_EQ(GetLastError(), ERROR_FILE_EXISTS);
  EXPECT_EQ(Read(Path("b")), "two");

  EXPECT_TRUE(MoveFile(Path("a"), Path("c")));
  EXPECT_TRUE(CopyFile(Path("c"), Path("d"), true));
  EXPECT_TRUE(CopyFile(Path("c"), Path("b"), false));
  EXPECT_EQ(Read(Path("b")) + Read(Path("d")), "oneone");

  // A reader of the old file doesn't hinder its replacement, a writer does.
  Write(Path("new"), "three");
  HANDLE reader = CreateFile(Path("b"), GENERIC_READ, FILE_SHARE_READ, OPEN_EXISTING);
  EXPECT_TRUE(ReplaceFile(Path("new"), Path("b")));
  CloseHandle(reader);
  HANDLE writer = CreateFile(Path("b"), kBoth, kShareAll, OPEN_EXISTING);
  EXPECT_FALSE(ReplaceFile(Path("d"), Path("b")));
  EXPECT_EQ(GetLastError(), ERROR_SHARING_VIOLATION);
  CloseHandle(writer);
  // The refused replacement must leave both sides as they were: "three" from the first replacement
  // in b, and "one" still in d.
  EXPECT_EQ(Read(Path("b")) + Read(Path("d")), "threeone");

  // Nothing half-made stays behind.
  std::string names;
  for (const FoundFile& file : FindFiles(Path("*"))) names += file.name + " ";
  // This depends on FindFiles giving the names in order. Both a and new have been moved away, and
  // a temporary file left by a copy or a replacement would show up here.
  EXPECT_EQ(names, "b c d ");
}

TEST_F(FileTest, ReadersAlwaysFindAWholeFile) {
  // The texts differ in letter and length, so a mixture or a part of one equals neither. A moment
  // without the file would show too, as Read would return an error text.
  const std::string texts[] = {std::string(5000, 'a'), std::string(9000, 'b')};
  Write(Path("settings"), texts[0]);
  std::atomic<bool> done = false;
  std::thread writer([&] {
    for (int i = 0; i < 50; ++i) {
      Write(Path("new"), texts[i % 2]);
      EXPECT_TRUE(ReplaceFile(Path("new"), Path("settings"))) << GetLastError();
    }
    done = true;
  });
  while (!done) {
    std::string text = Read(Path("settings"));
    EXPECT_TRUE(text == texts[0] || text == texts[1]) << text.substr(0, 20);
  }
  writer.join();
}

TEST_F(FileTest, MovesToAnotherFileSystem) {
  std::string name = "/dev/shm/fileXXXXXX";
  if (!mkdtemp(name.data())) GTEST_SKIP() << "no second file system";
  Write(Path("a"), "text");
  // A plain rename can't cross file systems, so the contents have to be carried over and the
  // source removed afterwards.
  EXPECT_TRUE(MoveFile(Path("a"), name + "/a")) << GetLastError();
  EXPECT_EQ(GetFileAttributes(Path("a")), INVALID_FILE_ATTRIBUTES);
  EXPECT_EQ(Read(name + "/a"), "text");
  // This folder lies outside folder_, so TearDown doesn't reach it.
  std::filesystem::remove_all(name);
}

TEST_F(FileTest, ReadOnlyFilesStay) {
  Write(Path("fixed"), "text");
  ASSERT_EQ(chmod(Path("fixed").c_str(), 0444), 0);
  EXPECT_EQ(GetFileAttributes(Path("fixed")), FILE_ATTRIBUTE_READONLY);
  // The host itself would allow this, since deleting needs rights to the folder and not to the
  // file. The refusal must come from a look at the file's own mode.
  EXPECT_FALSE(DeleteFile(Path("fixed")));
  EXPECT_EQ(CreateFile(Path("fixed"), kBoth, 0, CREATE_ALWAYS), INVALID_HANDLE_VALUE);
  EXPECT_EQ(GetLastError(), ERROR_ACCESS_DENIED);
  EXPECT_EQ(Read(Path("fixed")), "text");
  ASSERT_EQ(chmod(Path("fixed").c_str(), 0644), 0);
  EXPECT_TRUE(DeleteFile(Path("fixed")));
}

TEST_F(FileTest, FindsByPattern) {
  for (const char* name : {"b.txt", "A.TXT", "note", "c.txt.old", ".hidden"}) Write(Path(name), "12345");
  CreateDirectory(Path("folder"));
  // Case is ignored, and the results come in order. "*.*" also finds names without a dot, such as
  // "note", and hidden ones. "?.t*" finds "c.txt.old", because the star runs over further dots.
  for (const auto& [pattern, expected] : {
           std::pair{"*.txt", "A.TXT b.txt "},
           std::pair{"*.*", ".hidden A.TXT b.txt c.txt.old folder note "},
           std::pair{"?.t*", "A.TXT b.txt c.txt.old "},
           std::pair{"a.txt", "A.TXT "},
           std::pair{"*o*e", "note "},
           std::pair{"x*", ""},
       }) {
    std::string names;
    for (const FoundFile& file : FindFiles(Path(pattern))) names += file.name + " ";
    EXPECT_EQ(names, expected) << pattern;
  }
  // Without a wildcard the pattern finds the folder itself, not what is in it.
  auto folder = FindFiles(Path("folder"));
  ASSERT_EQ(folder.size(), 1u);
  EXPECT_EQ(folder[0].attributes, FILE_ATTRIBUTE_DIRECTORY);
  EXPECT_FALSE(RemoveDirectory(folder_));
  EXPECT_EQ(GetLastError(), ERROR_DIR_NOT_EMPTY);
}

TEST_F(FileTest, TemporaryFiles) {
  // Only the first three characters of a prefix are used, so "mailer" becomes "mai", and "a/b"
  // ends before the slash, which would otherwise lead into another folder.
  std::string first = GetTempFileName(folder_, "mailer"), second = GetTempFileName(folder_ + "/", "a/b");
  EXPECT_TRUE(first.starts_with(Path("mai"))) << first;
  EXPECT_TRUE(second.starts_with(Path("a"))) << second;
  EXPECT_EQ(Read(first) + Read(second), "");
  EXPECT_EQ(GetTempFileName(Path("none"), "x"), "");

  const std::string before = GetCurrentDirectory();
  SetCurrentDirectory(folder_);
  HANDLE file = CreateFile("gone", kBoth, 0, CREATE_NEW, FILE_FLAG_DELETE_ON_CLOSE);
  // The current folder changes back before the file is closed. Deleting by the relative name would
  // then look in the wrong place, so the handle must hold on to where the file really is.
  SetCurrentDirectory(before);
  EXPECT_NE(file, INVALID_HANDLE_VALUE);
  CloseHandle(file);
  EXPECT_EQ(GetFileAttributes(Path("gone")), INVALID_FILE_ATTRIBUTES);
}

TEST_F(FileTest, NamesComeInBothCharacterSets) {
  // The literals are split because b and e are hexadecimal digits and would otherwise be read as
  // part of the escape before them.
  const std::string umlaut =
                        "\xDC"
                        "bersicht",
                    host =
                        "\xC3\x9C"
                        "bersicht";  // capital U with two dots
  CreateDirectory(Path(umlaut));
  Write(Path(host + "/" + umlaut), "text");  // mixed, as joined from a host's folder and a mail's file name
  // The standard library takes the bytes as they are, so this shows that the name on the disk has
  // the host's form in both parts.
  EXPECT_TRUE(std::filesystem::exists(Path(host + "/" + host)));
  EXPECT_EQ(Read(Path(umlaut + "/" + umlaut)), "text");
  auto found = FindFiles(Path("\xFC*"));  // the small letter
  ASSERT_EQ(found.size(), 1u);
  EXPECT_EQ(found[0].name, umlaut);

  // What would lead elsewhere, or has no place in the programs' character set, comes back as the host has it.
  for (const std::string name : {"\xC3\x83\xC2\xBC", "\xD0\x96", "\xE9t\xE9"}) {
    // The stream bypasses the calls under test, so that the name reaches the disk unconverted.
    // What counts then is the way back: the name that FindFiles returns must open the same file.
    std::ofstream(Path(name)) << "other";
    auto same = FindFiles(Path(name));
    ASSERT_EQ(same.size(), 1u);
    EXPECT_EQ(Read(Path(same[0].name)), "other");
  }

  // A folder whose name an older system has written.
  const std::string older = Path(
      "K\xFC"
      "che");
  std::filesystem::create_directory(older);
  // The name made here contains the old folder's bytes and goes straight into CopyFile and Read,
  // which must find that folder again.
  const std::string made = GetTempFileName(older, "a");
  EXPECT_TRUE(CopyFile(Path(umlaut + "/" + umlaut), made, false));
  EXPECT_EQ(Read(made), "text");
}

TEST_F(FileTest, FullPathsAreClean) {
  // Empty parts and "." vanish, and ".." takes "c" with it. None of these folders exists, so this
  // works on the text alone.
  EXPECT_EQ(GetFullPathName("/a//b/./c/../d.txt"), "/a/b/d.txt");
  EXPECT_EQ(GetFullPathName("x/../y"), GetCurrentDirectory() + "/y");
}

TEST_F(FileTest, FullDiskIsReported) {
  std::string small = Path("small");
  CreateDirectory(small);
  if (mount("none", small.c_str(), "tmpfs", 0, "size=64k") != 0) GTEST_SKIP() << "needs the right to mount";
  HANDLE file = CreateFile(small + "/data", kBoth, 0, CREATE_NEW);
  std::string block(100 * 1024, 'x');
  DWORD done = 0;
  EXPECT_FALSE(WriteFile(file, block.data(), DWORD(block.size()), &done));
  EXPECT_EQ(GetLastError(), ERROR_DISK_FULL);
  // The disk takes 64 of the 100 KiB. The call fails, yet it must report the bytes that were
  // written.
  EXPECT_EQ(done, 64u * 1024);
  CloseHandle(file);
  Write(Path("large"), block);
  // Deleting the file gives the copy an empty disk, so it fails halfway and not at the start. The
  // listing then shows that no partial copy is left.
  EXPECT_TRUE(DeleteFile(small + "/data"));
  EXPECT_FALSE(CopyFile(Path("large"), small + "/copy", false));
  EXPECT_EQ(GetLastError(), ERROR_DISK_FULL);
  EXPECT_TRUE(FindFiles(small + "/*").empty());
  // TearDown couldn't remove the folder while something is mounted on it.
  umount(small.c_str());
}

}  // namespace
