// Whatever was damaged, and wherever a rebuild was killed: what any file still knows is there afterwards.
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <sys/syscall.h>

#include <cstdlib>
#include <limits>
#include <numeric>

#include "core/base/testing/scripted_prompts.h"
#include "core/file/path_names.h"
#include "core/file/testing/dying_disk.h"
#include "core/records/key_page.h"
#include "store/setup/file_checks.h"
#include "store/setup/mail_salvage.h"
#include "store/setup/news_salvage.h"
#include "store/setup/store_check.h"
#include "store/setup/testing/full_household.h"
#include "testkit/processes.h"

// Names change through these calls. Each can be made the last one of this process, or the first that the disk has no
// room for.
namespace {

int changes_left = 0;     // 0: all of them
int new_names_left = -1;  // Below 0, there is room for any number.

// What the disk can't read any more: a page of this file, or all of it after some reads. 0: nothing
ino_t damaged_file = 0;
std::optional<off_t> damaged_page;
int reads_left = 0;

// With 3, two changes are made and the process is killed before the third. At 0 nothing is
// counted.
void CountChange() {
  if (changes_left > 0 && --changes_left == 0) raise(SIGKILL);
}
template <typename... Arguments>
int Change(long call, Arguments... arguments) {
  CountChange();
  return static_cast<int>(syscall(call, arguments...));
}
template <typename... Arguments>
int AddName(long call, Arguments... arguments) {
  // A refused name isn't counted as a change. With new_names_left at 2, two names are made and the
  // next ones fail with ENOSPC until a test sets it anew.
  if (new_names_left == 0) return errno = ENOSPC, -1;
  if (new_names_left > 0) --new_names_left;
  return Change(call, arguments...);
}

}  // namespace

extern "C" {
// These definitions take the place of the C library's in this program, so the code under test
// calls them without knowing. Removing names needs no room and therefore goes straight to Change.
int renameat2(int from_folder, const char* from, int to_folder, const char* to, unsigned flags) noexcept {
  return AddName(SYS_renameat2, from_folder, from, to_folder, to, flags);
}
int mkdir(const char* path, mode_t mode) noexcept { return AddName(SYS_mkdir, path, mode); }
int rmdir(const char* path) noexcept { return Change(SYS_rmdir, path); }
int unlink(const char* path) noexcept { return Change(SYS_unlink, path); }

// Some compilers have a pread of their own, which can't be defined again by that name.
ssize_t ReadAt(int file, void* buffer, std::size_t count, off_t position) __asm__("pread");
ssize_t ReadAt(int file, void* buffer, std::size_t count, off_t position) {
  struct stat info {};
  // The inode tells the file, as a descriptor has no name and a renamed file must stay damaged.
  bool is_damaged = damaged_file && fstat(file, &info) == 0 && info.st_ino == damaged_file;
  if (is_damaged && damaged_page)
    is_damaged = position < *damaged_page + off_t{core::BlockCache::kBlockSize} &&
                 position + static_cast<off_t>(count) > *damaged_page;
  else if (is_damaged)
    is_damaged = reads_left-- <= 0;
  return is_damaged ? (errno = EIO, -1) : syscall(SYS_pread64, file, buffer, count, position);
}
}

namespace store {
namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::ElementsAreArray;
using testing::Not;

// Each test starts from a full household whose mail and news were written down as texts. It then
// damages files, rebuilds them and compares a new description with those texts, or with the part
// that can have survived.
class Rebuild : public testing::Test {
 protected:
  void SetUp() override {
    ASSERT_EQ(FullHousehold::Make(folder.Path("home")), Texts());
    paths = DataPaths::Below(folder.Path("home"));
    mail = Describe(DescribeMail);
    news = Describe(DescribeNews);
  }

  // Opens the files, puts what CheckStore complains of before the description and closes them on
  // return, as a rebuild needs them closed. An equal result therefore also means that the check
  // found nothing new. If the files don't open, one line says so, and tests look for it.
  Texts Describe(Texts (*describe)(const Installation&), const char* user = "ben") {
    UserFiles files;
    if (files.SignOn(paths, user, "") != UserFiles::SignedOn::kDone || !files.Open()) return {"can't be opened"};
    Texts texts = CheckStore(files.installation());
    for (std::string& text : describe(files.installation())) texts.push_back(std::move(text));
    return texts;
  }

  void KeepCopy() {
    std::filesystem::copy(folder.Path("home"), folder.Path("copy"), std::filesystem::copy_options::recursive);
  }
  void PutBackCopy() {
    // What a rebuild has added, such as the folder with the old files, must go too, and copy
    // doesn't overwrite existing files.
    std::filesystem::remove_all(folder.Path("home"));
    std::filesystem::copy(folder.Path("copy"), folder.Path("home"), std::filesystem::copy_options::recursive);
  }

  // As after a power cut.
  void LeaveChangeUnfinished() {
    ASSERT_EQ(InChild([this] {
                // Neither this nor the transaction is deleted, so no destructor can end the change
                // or close the files. The child simply ends, and the journals stay for whoever
                // opens the files next.
                UserFiles& files = *new UserFiles;  // never closed
                if (files.SignOn(paths, "ben", "") != UserFiles::SignedOn::kDone || !files.Open()) return 1;
                MailBase& base = *files.installation().mail;
                MailSpool& spool = *files.installation().mail_spool;
                FileTransaction& change = *new FileTransaction({&base, &spool});
                std::string item(base.KeyLength(mail_index::kItems), '\0');
                // All item keys are deleted and flushed, so the mail is whole again only after the
                // journal has undone it.
                while (base.FirstKey(mail_index::kItems, item) == Found::kFound)
                  if (!base.DeleteKey(mail_index::kItems, item)) return 1;
                return change && spool.AddRecordData(item) && base.Flush() && spool.Flush() ? 0 : 1;
              }),
              0);
  }

  // Returns how many messages or articles were kept. The disk is sound again afterwards.
  std::optional<unsigned> RebuildFromBadDisk(const std::string& path, std::optional<off_t> page, int reads = 0) {
    struct stat info {};
    EXPECT_EQ(stat(path.c_str(), &info), 0);
    damaged_page = page;
    reads_left = reads;
    damaged_file = info.st_ino;
    std::optional<unsigned> kept;
    if (!path.starts_with(paths.mail)) {
      if (const auto articles = SalvageNews(paths)) kept = articles->articles;
    } else if (const auto mails = SalvageMail(paths)) {
      kept = mails->messages;
    }
    damaged_file = 0;
    return kept;
  }

  // The records stay.
  void DamageIndexes(const std::string& path) {
    std::string bytes = ReadFile(path);
    for (std::size_t at = 0; at + kPageSize <= bytes.size(); at += kPageSize) {
      KeyPage page;
      std::copy_n(&bytes[at], kPageSize, page.at(0));
      // Pages that pass as key pages get one bit flipped in their last byte; all others, records
      // among them, stay as they are.
      if (page.IsSound()) bytes[at + kPageSize - 1] ^= 1;
    }
    WriteFile(path, bytes);
  }
  static std::string ReadFile(const std::string& path) {
    std::ifstream in(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(in), {}};
  }
  static void WriteFile(const std::string& path, const std::string& bytes) {
    std::ofstream(path, std::ios::binary | std::ios::trunc) << bytes;
  }
  static void DamageHeader(const std::string& path) {
    std::string bytes = ReadFile(path);
    bytes.replace(0, 300, 300, 'x');
    // Part of what is left looks like a record, and its sum is right by chance.
    constexpr std::size_t kRecord = 300, kText = kRecord + 4, kLongest = 0x1FFF;
    // The false record claims at most half of what follows: in a file of 10,000 bytes, (10,000 -
    // 304) / 2 = 4848, stored as F0 12, low byte first. The real records inside it must still be
    // found. The file needs more than 304 bytes, as the subtraction is unsigned.
    const std::size_t length = std::min(kLongest, (bytes.size() - kText) / 2);
    bytes.replace(kRecord, 3, {'\xFF', static_cast<char>(length), static_cast<char>(length >> 8)});
    const std::string_view text = std::string_view(bytes).substr(kText, length);
    // The byte before the text is the sum of the text's bytes, cut to 8 bits. The text must not
    // change after this.
    bytes[kText - 1] = static_cast<char>(std::accumulate(text.begin(), text.end(), 0));
    WriteFile(path, bytes);
  }

  // What one of them kills stays with the other.
  static auto HasReaders(const std::string& group) {
    return testing::AllOf(testing::HasSubstr(" " + group + " flags "), testing::HasSubstr(" reader 1"),
                          testing::HasSubstr(" reader 3"));
  }

  ScriptedPrompts prompts;
  TestFolder folder;
  DataPaths paths;
  Texts mail, news;
};

TEST_F(Rebuild, MailIsWhatItWas) {
  // Way 0 rebuilds sound files, way 1 loses the indexes and way 2 the beginning of the base. Each
  // works on what the one before has made.
  for (int way = 0; way < 3; ++way) {
    SCOPED_TRACE(way);
    if (way == 1) DamageIndexes(paths.MailBase());
    if (way == 2) DamageHeader(paths.MailBase());
    const std::optional<SalvagedMail> result = SalvageMail(paths);
    ASSERT_TRUE(result);
    EXPECT_EQ(result->lost, 0u);
    EXPECT_THAT(Describe(DescribeMail), ElementsAreArray(mail));
  }
}

// The texts say whose they were when they came.
TEST_F(Rebuild, WithoutTheIndexEachUserHasHisOwnMail) {
  ASSERT_TRUE(DeleteFile(paths.MailBase()));
  ASSERT_TRUE(SalvageMail(paths));
  UserFiles files;
  ASSERT_EQ(files.SignOn(paths, "ann", ""), UserFiles::SignedOn::kDone);
  ASSERT_TRUE(files.Open());
  MailBase& base = *files.installation().mail;
  const auto in_tray = [&](std::uint16_t seat) {
    Texts subjects;
    const std::vector<MailBase::UserMessage> messages = base.WalkUserMessages(seat).value();
    for (const MailBase::UserMessage& message : messages) {
      StoredRecord record;
      EXPECT_EQ(base.FindItem(message.message, message.recipient, record), Found::kFound);
      EXPECT_TRUE(base.GetSubject(ItemRecord(record.bytes).subject(), subjects.emplace_back()));
    }
    return subjects;
  };
  EXPECT_THAT(in_tray(1), ElementsAre("first family", "ann", "claimed", "pending", "beginning"));
  EXPECT_THAT(in_tray(2),
              ElementsAre("first family", "short-lived", "ben", "claimed", "answer", "filed", "tagged", "waiting"));
  EXPECT_THAT(in_tray(3), ElementsAre("first family", "cleo", "claimed", "waste"));
  EXPECT_EQ(CheckStore(files.installation()), Texts());

  // What is new gets no number that an old letter or an unsent text could still name.
  const std::uint32_t last = base.GetLastNumbers()->message;
  EXPECT_GT(last, 1'000'000u);
  EXPECT_GT(base.WriteNamedEntry("new", 1, {1})->id, 1000u);
}

// The first rebuild notes what lies in the waste baskets. It may have been taken out before the second one.
TEST_F(Rebuild, NothingIsWasteOnlyBecauseItOnceWas) {
  ASSERT_TRUE(SalvageMail(paths));
  ASSERT_TRUE(DeleteFile(paths.MailBase()));
  ASSERT_TRUE(SalvageMail(paths));
  // The letter was waste once, but the expected state is filed: the note of the first rebuild may
  // not put it back into the basket.
  const std::string filed = " state " + std::to_string(int(ItemState::kFiled)) + " ";
  EXPECT_THAT(Describe(DescribeMail),
              Contains(testing::AllOf(testing::HasSubstr(" waste from "), testing::HasSubstr(filed))));
}

TEST_F(Rebuild, NewsIsWhatItWas) {
  for (int way = 0; way < 3; ++way) {
    SCOPED_TRACE(way);
    if (way == 1) DamageIndexes(paths.NewsBase());
    if (way == 2) DamageHeader(paths.NewsBase());
    const std::optional<SalvagedNews> result = SalvageNews(paths);
    ASSERT_TRUE(result);
    EXPECT_EQ(result->lost, 0u);
    Texts after = Describe(DescribeNews), before = news;
    EXPECT_THAT(after, Contains(HasReaders("news.test")));
    if (way > 0) {
      // Groups and articles are recognised by their records; LARKMOOR notes the readers again when they sign on.
      for (Texts* texts : {&after, &before}) {
        // Cuts a line before its first reader. Where there is none, find gives npos and min keeps
        // the whole text.
        for (std::string& text : *texts) text.resize(std::min(text.size(), text.find(" reader ")));
        std::erase_if(*texts, [](const std::string& text) {
          return !text.starts_with("group ") && !text.starts_with("article ");
        });
      }
    }
    EXPECT_THAT(after, ElementsAreArray(before));
  }
}

TEST_F(Rebuild, NewsFilesThatAreDamagedAtTheirBeginningMakeRoom) {
  for (const std::string& name : {std::string("NEWSBASE"), GroupFileName("news.test", 2)}) {
    SCOPED_TRACE(name);
    WriteFile(paths.news + name, "");
    const std::optional<SalvagedNews> result = SalvageNews(paths);
    ASSERT_TRUE(result);
    EXPECT_EQ(result->articles, 28u);
    const Texts after = Describe(DescribeNews);
    EXPECT_THAT(after, Not(Contains("can't be opened")));
    // Both groups need their readers back, also in the round in which the base that listed them
    // was empty.
    for (const char* group : {"news.test", "!cooks"}) EXPECT_THAT(after, Contains(HasReaders(group)));
  }
}

// They are on no server, and the expiry starts as soon as the files are open again.
TEST_F(Rebuild, LettersOfAMailingListOutliveItsSettings) {
  constexpr int kDay = 86400;
  // Asks with the group's own keep period, as the expiry would. A file that can't be had gives
  // nothing, which differs from the expected 0.
  const auto find_expired = [](const Installation& home) {
    NewsGroup group;
    EXPECT_EQ(home.news->FindGroup("!cooks", group), Found::kFound);
    const auto file = home.groups->Acquire(group.number);
    return file && *file ? (*file)->FindExpired(group.keep_period) : std::nullopt;
  };
  UserFiles files;
  ASSERT_TRUE(files.SignOn(paths, "ben", "") == UserFiles::SignedOn::kDone && files.Open());
  const Installation& home = files.installation();
  NewsGroup group;
  ASSERT_EQ(home.news->FindGroup("!cooks", group), Found::kFound);
  // The letter is 1000 days old and may stay for 3650. A rebuild that chose a period under 1000
  // days for the group would make it due at once.
  ASSERT_TRUE(home.news->SetGroupInfo(group.number, {.keep_period = 3650u * kDay}));
  const std::string date = (CurrentTime() - 1000 * kDay).FormatRfc822();
  const Texts lines{"Received: from pop.example.org by home with POP3; " + date, "From: dora@example.org",
                    "Subject: bread", "Message-ID: <bread@example.org>"};
  MessageHeader header;
  header.ParseHeaders(lines);
  ASSERT_TRUE(home.news_spool->FileToMailingLists({"!cooks"}, {&header, {.header = lines, .has_empty_line = true}}));
  EXPECT_EQ(find_expired(home), 0u);
  files.Close();

  ASSERT_TRUE(DeleteFile(paths.NewsBase()));
  const std::optional<SalvagedNews> result = SalvageNews(paths);
  ASSERT_TRUE(result);
  EXPECT_TRUE(result->has_lost_settings);
  ASSERT_TRUE(files.SignOn(paths, "ben", "") == UserFiles::SignedOn::kDone && files.Open());
  EXPECT_EQ(find_expired(files.installation()), 0u);
}

// LARKMOOR says what mends them, and the online program offers to rebuild what isn't there after a failure.
TEST_F(Rebuild, DamagedFilesLeadToTheRightRebuild) {
  UserFiles files;
  ASSERT_EQ(files.SignOnUnchecked(paths, {"ben", ""}), UserFiles::SignedOn::kDone);
  for (const std::string& path : {paths.MailBase(), paths.NewsBase()}) {
    SCOPED_TRACE(path);
    const std::string sound = ReadFile(path);
    int failures = 0;
    for (std::size_t at = 0; at + kPageSize <= sound.size(); at += kPageSize) {
      WriteFile(path, std::string(sound).replace(at, kPageSize, kPageSize, '\0'));
      const bool opens = files.OpenShared();
      // If the files don't open, the news spool must be absent exactly when the news base is the
      // damaged one, so the two causes can be told apart.
      EXPECT_TRUE(opens || !files.installation().news_spool == (path == paths.NewsBase())) << at;
      files.CloseUserFiles();
      const bool is_sound = CheckMailFiles(paths, true) && CheckNewsFiles(paths, true);
      // The file checks must find fault with just those pages that keep the files from opening.
      EXPECT_EQ(is_sound, opens) << at;
      if (is_sound) continue;
      ++failures;
      EXPECT_EQ(prompts.shown.back().lines.back(), "Use the 'Duvariv' program to rebuild them") << at;
    }
    // Guards against a loop that passes because no damage was ever noticed.
    EXPECT_GT(failures, 0);
    WriteFile(path, sound);
  }
}

// They may lie on a disk that isn't connected.
TEST_F(Rebuild, MissingTextsKeepNobodyFromNewMail) {
  KeepCopy();
  for (const std::string& path : {paths.MailSpool(), paths.NewsSpool()}) {
    for (const bool is_empty : {false, true}) {
      SCOPED_TRACE(path + (is_empty ? " is empty" : " is missing"));
      PutBackCopy();
      ASSERT_TRUE(DeleteFile(path));
      if (is_empty) WriteFile(path, "");
      const bool is_mail = path == paths.MailSpool();
      // Without its texts a rebuild asks first. No must leave the base byte for byte as it was;
      // yes goes on and moves it into the folder ending in .old.
      const auto rebuild = [&](Answer answer) {
        prompts.answers = {answer};
        return is_mail ? SalvageMail(paths).has_value() : SalvageNews(paths).has_value();
      };
      const std::string base = is_mail ? paths.MailBase() : paths.NewsBase(), old = ReadFile(base);
      EXPECT_FALSE(rebuild(kNo));
      EXPECT_EQ(ReadFile(base), old);
      EXPECT_TRUE(rebuild(kYes));
      EXPECT_EQ(ReadFile(base + ".old/" + SplitPath(base).base), old);
      EXPECT_THAT(Describe(DescribeMail),
                  testing::AllOf(Contains("tag 2 plans of 2 for {1,2}"), Contains("rule of 4 1 s=travel")));
      EXPECT_THAT(Describe(DescribeNews), Contains(HasReaders("news.test")));
    }
  }
  // Without the base there is nothing to rebuild from.
  ASSERT_TRUE(DeleteFile(paths.MailBase()) && DeleteFile(paths.MailSpool()));
  prompts.answers = {kYes};
  EXPECT_FALSE(SalvageMail(paths));
}

// A power cut has interrupted a change, and left one page that the disk can't read.
TEST_F(Rebuild, APageThatTheDiskCannotReadCostsOnlyWhatIsOnIt) {
  LeaveChangeUnfinished();
  KeepCopy();
  for (const std::string& path :
       {paths.MailSpool(), paths.MailBase(), paths.AddressBook(), paths.NewsSpool(), paths.NewsBase()}) {
    const auto length = static_cast<off_t>(std::filesystem::file_size(path));
    PutBackCopy();
    // This run may read as often as it likes and loses nothing, so its count is the measure for
    // the others.
    const std::optional<unsigned> all = RebuildFromBadDisk(path, std::nullopt, std::numeric_limits<int>::max());
    for (off_t page = 0; page < length; page += BlockCache::kBlockSize) {
      SCOPED_TRACE(path + " " + std::to_string(page));
      PutBackCopy();
      prompts.answers = {kYes};
      const std::optional<unsigned> kept = RebuildFromBadDisk(path, page);
      EXPECT_GT(kept, 0u);
      // A page of a spool must cost some texts, while a page of a base or the address book may
      // cost none.
      EXPECT_EQ(kept < all, path == paths.MailSpool() || path == paths.NewsSpool());
      if (path != paths.MailSpool()) continue;
      Texts letters = Describe(DescribeMail);
      std::erase_if(letters, [](const std::string& text) { return !text.starts_with("mail "); });
      EXPECT_THAT(letters, testing::IsSubsetOf(mail));
    }
  }
  for (const Alert& alert : prompts.shown) EXPECT_EQ(alert.title, "Disk errors");
}

// A disk that is disconnected gives the same errors as a damaged one.
TEST_F(Rebuild, ADiskThatGoesAwayTakesNothingUnasked) {
  KeepCopy();
  for (const std::string& path :
       {paths.MailSpool(), paths.MailBase(), paths.AddressBook(), paths.NewsSpool(), paths.NewsBase()}) {
    const bool is_mail = path.starts_with(paths.mail);
    std::optional<unsigned> kept;
    // Each round lets one more read succeed, until a rebuild ends before the reads run out.
    for (int reads = 0; !kept; ++reads) {
      SCOPED_TRACE(path + " " + std::to_string(reads));
      PutBackCopy();
      prompts.answers = {kNo};
      prompts.shown.clear();
      kept = RebuildFromBadDisk(path, std::nullopt, reads);
      // A rebuild either ends without a question or is stopped by the answer no, and then all mail
      // or news must be as before.
      EXPECT_EQ(kept.has_value(), prompts.shown.empty());
      EXPECT_THAT(Describe(is_mail ? DescribeMail : DescribeNews), ElementsAreArray(is_mail ? mail : news));
    }
  }
}

TEST_F(Rebuild, AJournalThatCannotBeReadStaysForTheNextTry) {
  LeaveChangeUnfinished();
  KeepCopy();
  for (const std::string& path : {paths.MailBase(), paths.MailSpool()}) {
    SCOPED_TRACE(path);
    PutBackCopy();
    prompts.answers = {kNo};
    // It is the journal that can't be read. After no, it must still be there, since the opening in
    // Describe needs it to undo the change.
    EXPECT_FALSE(RebuildFromBadDisk(UndoJournal::PathFor(path), std::nullopt));
    EXPECT_THAT(Describe(DescribeMail), ElementsAreArray(mail));

    PutBackCopy();
    prompts.answers = {kYes};
    EXPECT_TRUE(RebuildFromBadDisk(UndoJournal::PathFor(path), std::nullopt));
    // After yes the change can't be undone, so the mail may differ, but the files must open.
    EXPECT_THAT(Describe(DescribeMail), Not(Contains("can't be opened")));
  }
}

// Users' files name messages by them.
TEST_F(Rebuild, NumbersAreNotGivenAgainWithoutTheTexts) {
  // Makes the base give a new number: for mail by receiving a letter, for news by a reference to
  // an article.
  const auto next_number = [this](bool is_mail) {
    UserFiles files;
    EXPECT_TRUE(files.SignOn(paths, "ann", "") == UserFiles::SignedOn::kDone && files.Open());
    const Installation& home = files.installation();
    const std::string id = "<new@example.org>";
    TextBlocks body;
    body.Append("Hello");
    EXPECT_TRUE(!is_mail || ReceiveTestMail(home, {"From: dora@example.org", "Message-ID: " + id}, body));
    return is_mail ? home.mail->GetLastNumbers()->message : home.news->AddReference(id)->number;
  };
  for (const bool is_mail : {true, false}) {
    SCOPED_TRACE(is_mail);
    const std::string base = is_mail ? paths.MailBase() : paths.NewsBase();
    const auto rebuild = [&] { return is_mail ? SalvageMail(paths).has_value() : SalvageNews(paths).has_value(); };
    // The first rebuild must go by the texts, the second by the records left in the base behind
    // its damaged beginning. The number given in between must not come again.
    ASSERT_TRUE(DeleteFile(base) && rebuild());
    const std::uint32_t last = next_number(is_mail);
    DamageHeader(base);
    ASSERT_TRUE(DeleteFile(is_mail ? paths.MailSpool() : paths.NewsSpool()));
    prompts.answers = {kYes};
    ASSERT_TRUE(rebuild());
    EXPECT_GT(next_number(is_mail), last);
  }
}

TEST_F(Rebuild, CanBeKilledAtAnyPoint) {
  // Counts writes as well as names, so that a kill can also fall between two writes to the same
  // file.
  struct CountingDisk : QuickDisk {
    DWORD Write(HANDLE file, std::uint64_t position, const void* buffer, DWORD count) override {
      CountChange();
      return Disk::Write(file, position, buffer, count);
    }
  };
  // The long run kills at each change, writes included; the short one at changes 1, 5, 9 and so
  // on, and counts names but no writes.
  const bool is_long = std::getenv("LARKMOOR_LONG_TESTS");
  const int step = is_long ? 1 : 4;
  const auto describe_all = [](const Installation& home) {
    Texts texts = DescribeMail(home);
    for (std::string& text : DescribeNews(home)) texts.push_back(std::move(text));
    return texts;
  };
  const Texts before = Describe(describe_all);
  KeepCopy();
  // InChild gives 0 once the rebuild ends before the count does, which ends the loop, and 1 if a
  // rebuild failed by itself. A kill gives another value.
  for (int changes = 1, ended = -1; ended != 0; changes += step) {
    SCOPED_TRACE(changes);
    PutBackCopy();
    ended = InChild([&] {
      CountingDisk disk;
      BlockCache cache(BlockCache::kBlocks, is_long ? disk : SystemDisk());
      RecordEngine engine(cache);
      changes_left = changes;
      return SalvageMail(paths, engine) && SalvageNews(paths, engine) ? 0 : 1;
    });
    ASSERT_NE(ended, 1);
    ASSERT_THAT(Describe(describe_all), ElementsAreArray(before));
    // Describe has opened the files by now, and that must have cleared away or put in place what
    // the killed rebuild left.
    ASSERT_THAT(FindFileNames(paths.mail + "*.made", true), testing::IsEmpty());
  }
  EXPECT_TRUE(prompts.shown.empty());
}

// The old files are used again after a rebuild that failed, and nothing may take their places later.
TEST_F(Rebuild, MailThatComesAfterAFailedRebuildStays) {
  const auto receive = [this] {
    UserFiles files;
    TextBlocks body;
    body.Append("Hello");
    return files.SignOn(paths, "ann", "") == UserFiles::SignedOn::kDone && files.Open() &&
           ReceiveTestMail(files.installation(), {"From: dora@example.org", "Message-ID: <new@example.org>"}, body);
  };
  KeepCopy();
  int received = 0, rebuilt = 0;
  // Room for one more name in each round, until the rebuild succeeds. The letter comes while the
  // room is still short, as after a real failure.
  for (int names = 0; rebuilt == 0; ++names) {
    SCOPED_TRACE(names);
    PutBackCopy();
    new_names_left = names;
    rebuilt = SalvageMail(paths).has_value();
    const bool is_received = receive();
    new_names_left = -1;
    received += is_received;
    if (!is_received) {
      ASSERT_TRUE(receive());
    }
    const Texts after = Describe(DescribeMail);
    EXPECT_THAT(after, Contains(testing::HasSubstr("<new@example.org>")));
    // One letter more, and none lost or doubled by files that the failed rebuild left.
    EXPECT_THAT(after, testing::SizeIs(mail.size() + 1));
  }
  // The last round, in which the rebuild succeeds, can give one. More than one proves that mail
  // also came right after a failed rebuild.
  EXPECT_GT(received, 1);
}

}  // namespace
}  // namespace store
