/*
 * Runs IndexedFile against files in a test folder: storing records and keys, refusing unsound
 * files, adding indexes, cutting, sharing and reporting damage. Typically one handle writes and is
 * closed or goes out of scope, then another handle or the raw bytes show what was stored. Some
 * tests alter those bytes in between, and make the header sum sound again where a different check
 * is meant to notice. Alerts go to scripted prompts that record them, so a test can compare their
 * number and text.
 */
#include "core/records/indexed_file.h"

#include <gtest/gtest.h>

#include "core/base/testing/scripted_prompts.h"
#include "core/records/program_kind.h"
#include "core/records/testing/header_sum.h"
#include "testkit/processes.h"
#include "testkit/test_folder.h"

namespace core {
namespace {

class Notes : public IndexedFile {
 public:
  using IndexedFile::header;
  using IndexedFile::IndexedFile;
  using IndexedFile::own_fields;

 private:
  // The key lengths bind the tests: keys for index 2 must have the 8 bytes that Key() builds.
  void DeclareIndexes() override {
    DeclareIndex(2, 8);
    DeclareIndexWithRecord(3, 4, true);
    // The two counts are added up, so a file opened with 4 indexes never declares index 4, while
    // one opened with 5 does, with keys of 6 bytes.
    if (header().index_count() + header().further_count() > 4) DeclareIndex(4, 6);
  }
};

// The low half comes first in the bytes. The tests put a record's position there and the value to
// search for in the high half.
std::string Key(std::uint32_t low, std::uint32_t high) {
  std::string key(8, '\0');
  StoreLittle(key.data(), low);
  StoreLittle(key.data() + 4, high);
  return key;
}

class IndexedFileTest : public testing::Test {
 protected:
  ScriptedPrompts prompts;
  TestFolder folder;
  // Members are initialised in the order of their declaration, so folder has to stay above path.
  std::string path = folder.Path("notes");

  // A failed ASSERT only leaves this helper, not the test that called it; the test then runs on
  // with whatever file there is.
  void Create(std::uint16_t flags = 0) {
    Notes file;
    ASSERT_TRUE(file.Create(path, "Notes", 4, 64, flags, 1));
    file.own_fields()[0] = 'N';
    ASSERT_TRUE(file.EndWrite());
    ASSERT_TRUE(file.Close());
  }
  // EndRead follows the opening, so that a test starts with no read under way that could hold up
  // another handle.
  void Open(Notes& file, std::uint16_t flags = 0, unsigned indexes = 4) {
    ASSERT_TRUE(file.Open(path, indexes, flags, 1));
    ASSERT_TRUE(file.EndRead());
  }
  std::string LastMessage() { return prompts.shown.empty() ? "" : prompts.shown.back().lines.back(); }
};

TEST_F(IndexedFileTest, KeepsWhatWasStored) {
  Notes file;
  ASSERT_TRUE(file.Create(path, "Notes", 4, 64, 0, 1));
  EXPECT_EQ(file.header().header_end(), 128u + 86 + 36 + 64);
  file.own_fields()[5] = 'x';
  ASSERT_TRUE(file.EndWrite());
  std::string text = "first";
  auto record = file.AddRecordData(text);
  ASSERT_TRUE(record);
  // The same 8 bytes a second time are refused with an alert, not silently accepted.
  ASSERT_TRUE(file.AddKey(2, Key(*record, 7)));
  EXPECT_FALSE(file.AddKey(2, Key(*record, 7)));
  EXPECT_TRUE(LastMessage().starts_with("Software error 265")) << LastMessage();
  ASSERT_TRUE(file.Close());

  Notes again;
  Open(again);
  EXPECT_EQ(again.own_fields()[5], 'x');
  // The low half is 0 because the record is not known yet. The seek still finds the key by its 7
  // and writes the complete key back, record included.
  std::string key = Key(0, 7);
  ASSERT_EQ(again.SeekKey(2, key), IndexedFile::KeyResult::kFound);
  EXPECT_EQ(key, Key(*record, 7));
  RecordBuffer buffer(1, *record);
  ASSERT_TRUE(again.ReadRecord(buffer));
  EXPECT_EQ(std::string(buffer.bytes().begin(), buffer.bytes().end()), "first");
  ASSERT_TRUE(again.DeleteRecord(buffer));
  EXPECT_FALSE(again.ReadRecord(buffer));
}

TEST_F(IndexedFileTest, RefusesWhatIsNoFileOfItsKind) {
  Notes file;
  bool not_found = false;
  EXPECT_FALSE(file.Open(path, 4, 0, 1, &not_found));
  EXPECT_TRUE(not_found);
  folder.Write("notes", "");  // a creation that never got further
  // An empty file counts as not found and raises no alert, just like a missing one.
  EXPECT_FALSE(file.Open(path, 4, 0, 1, &not_found));
  EXPECT_TRUE(not_found);
  EXPECT_TRUE(prompts.shown.empty());

  // not_found is still true from the call before, so this also checks that Open resets it. A file
  // with content is damaged, not absent.
  folder.Write("notes", std::string(2000, 'x'));
  EXPECT_FALSE(file.Open(path, 4, 0, 1, &not_found));
  EXPECT_FALSE(not_found);
  EXPECT_EQ(LastMessage(), "Bad or incompatible database file");
  EXPECT_TRUE(file.is_damaged());

  Create();
  std::string content = folder.Read("notes");
  // Each call starts from the intact content, so damages don't add up. With the sum made sound
  // again, the refusal has to come from the altered field itself.
  auto damage = [&](std::size_t at, std::string_view bytes) {
    std::string damaged = content;
    damaged.replace(at, bytes.size(), bytes);
    folder.Write("notes", WithSoundHeaderSum(damaged));
    return file.Open(path, 4, 0, 1);
  };
  EXPECT_FALSE(damage(128 + 16, "\xFF\xFF\xFF\x7F"));  // the end of the header page
  EXPECT_EQ(LastMessage(), "Bad or incompatible database file");
  EXPECT_FALSE(damage(128 + 4, "\1"));
  EXPECT_EQ(LastMessage(), "Invalid database file");
  // The file still has the byte that was refused just now; kQuiet lets the same content open.
  EXPECT_TRUE(file.Open(path, 4, IndexedFile::kQuiet, 1));
}

TEST_F(IndexedFileTest, AddsIndexesToAnOlderFile) {
  Create();
  {
    Notes file;
    // The file was created with 4 indexes; asking for 5 is what adds the new one.
    Open(file, 0, 5);
    ASSERT_TRUE(file.AddKey(4, std::string("abcdef")));
    ASSERT_TRUE(file.AddKey(2, Key(1, 1)));
  }
  Notes file;
  Open(file, 0, 5);
  std::string key(6, '\0');
  EXPECT_EQ(file.FirstKey(4, key), IndexedFile::KeyResult::kFound);
  EXPECT_EQ(key, "abcdef");
  std::vector<std::string> faults;
  EXPECT_TRUE(file.ListRecords(faults)->empty()) << "what describes the new index is no record of the caller's";
  EXPECT_TRUE(faults.empty() && prompts.shown.empty());
}

TEST_F(IndexedFileTest, MendsTheTableOfEmptyPages) {
  Create();
  {
    Notes file;
    Open(file);
    ASSERT_TRUE(file.AddKey(2, Key(1, 1)));
  }
  std::string content = folder.Read("notes");
  char* table = content.data() + 128 + 33;
  // The first two 4-byte entries change places and the count before them becomes 1. The sum is
  // sound, so only the table itself can give this away. Opening must bring back a count of 3 with
  // the larger entry first.
  std::swap_ranges(table, table + 4, table + 4);
  content[128 + 32] = 1;
  folder.Write("notes", WithSoundHeaderSum(content));
  Notes file;
  Open(file);
  EXPECT_EQ(file.header().reserve_count(), 3);
  EXPECT_GT(file.header().reserve(0), file.header().reserve(1));
}

TEST_F(IndexedFileTest, AFullSaveCutsTheFile) {
  Create();
  Notes file;
  Open(file);
  // The record alone takes 5000 bytes, so a file smaller than that proves that the space of the
  // deleted record was cut off.
  auto record = file.AddRecordData(std::string(5000, 'x'));
  ASSERT_TRUE(record && file.DeleteRecord(*record));
  ASSERT_TRUE(file.SaveChanges());
  ASSERT_TRUE(file.Close());
  EXPECT_LT(folder.Read("notes").size(), 5000u);
  Open(file);
  EXPECT_EQ(folder.Read("notes").size(), file.header().used_end());
}

TEST_F(IndexedFileTest, SeesWhatOtherProgramsChange) {
  Create();
  Notes file;
  Open(file);
  std::uint32_t counter = file.GetChangeCounter();
  auto update = file.CheckForUpdate(0, 0, counter);
  ASSERT_TRUE(update);
  EXPECT_FALSE(update->changed);
  // A lock kept from the check would stand in the way of the other handle's write.
  file.ReleaseKeptLocks();
  Notes other;  // a handle of its own, as in another program
  Open(other);
  ASSERT_TRUE(other.AddKey(2, Key(3, 4)));
  ASSERT_TRUE(other.Close());
  update = file.CheckForUpdate(100, 100, counter);
  EXPECT_FALSE(update->changed) << "too early for a look at the disk";
  update = file.CheckForUpdate(0, 0, counter);
  ASSERT_TRUE(update->changed);
  // A check that finds a change returns with the lock held, so what is read next belongs to that
  // change. The caller has to end the read.
  EXPECT_TRUE(file.HoldsLock());
  EXPECT_TRUE(file.EndRead());
  std::string key = Key(0, 0);
  EXPECT_EQ(file.FirstKey(2, key), IndexedFile::KeyResult::kFound);
  EXPECT_EQ(key, Key(3, 4));
}

TEST_F(IndexedFileTest, TellsItsUsersApart) {
  Create();
  SetProgramKind(ProgramKind::kMail);
  auto user = [&](unsigned seat) {
    return [this, seat] {
      SetSignedOnSeat(seat);
      // The object is deliberately not deleted: its destructor would close the file, and the slot
      // must stay claimed after the function returns.
      auto file = new Notes;
      return file->Open(path, 4, 0, 1) && file->EndRead() && file->ClaimSlot();
    };
  };
  Holder second(user(2)), third(user(2));
  Holder duvariv([&] {
    SetProgramKind(ProgramKind::kDuvariv);
    auto file = new Notes;
    return file->Open(path, 4, 0, 1) && file->EndRead() && file->ClaimSlot();
  });
  Notes file;
  Open(file);
  ASSERT_TRUE(file.ClaimSlot());
  // The count includes the asking handle: two holders and this one make 3. The message below names
  // only the others, hence 2.
  EXPECT_EQ(file.CountUsers().mail, 3u);
  EXPECT_EQ(file.CountUsers().duvariv, 1u);
  EXPECT_FALSE(file.CheckSoleUser());
  EXPECT_EQ(LastMessage(), "This file is being used by Duvariv, and by other copies of Larkmoor: 2");
  ASSERT_TRUE(file.Close());
  Open(file, IndexedFile::kSoleUse);
  // Opening for sole use succeeds while others have the file; it is claiming the slot that fails,
  // and that also closes the file.
  EXPECT_FALSE(file.ClaimSlot());
  EXPECT_FALSE(file.IsOpen());
  SetProgramKind(ProgramKind::kDuvariv);
  Open(file);
  EXPECT_FALSE(file.ClaimSlot());
  EXPECT_EQ(LastMessage(), "Another copy of Duvariv is using this file");
}

TEST(RotXorHash, RotatesBySevenBits) {
  EXPECT_EQ(RotXorHash("A"), 0x41u);
  // 0x41 rotated left by 7 bits is 0x2080, and XOR with 0x42 gives 0x20C2.
  EXPECT_EQ(RotXorHash("AB"), 0x20C2u);
}

// Deleting can empty more key pages at once than the reserve has room for. With much free space, that is nearly full.
TEST_F(IndexedFileTest, DoesNotTakeKeysInLostPagesForRecords) {
  constexpr std::uint8_t kKeyLength = 50;
  Notes file;
  ASSERT_TRUE(file.Create(path, "Notes", 4, 64, 0, 1));
  file.DeclareIndex(2, kKeyLength);
  std::vector<std::uint32_t> records;
  for (std::uint32_t i = 0; i < 20'000; ++i) {
    // Lengths run from 1 to 100 bytes. Deleting the records with odd i leaves 10,000 gaps between
    // 10,000 records that stay.
    const auto record = file.AddRecordData(std::string(1 + i % 100, 'x'));
    ASSERT_TRUE(record);
    if (i % 2) records.push_back(*record);
  }
  for (std::uint32_t record : records) ASSERT_TRUE(file.DeleteRecord(record));
  std::string key(kKeyLength, '\0');
  for (std::size_t i = 0; i + 4 < key.size(); i += 4) key[i] = '\xFF';  // as a record of no bytes begins
  // The last four bytes hold the number, which makes the keys distinct; the pattern before it ends
  // at byte 44 and is left alone.
  const auto number = [&](std::uint32_t value) { StoreLittle(&key[kKeyLength - 4], value); };
  for (std::uint32_t i = 0; i < 20'000; ++i) {
    number(i);
    ASSERT_TRUE(file.AddKey(2, key));
  }
  for (std::uint32_t i = 0; i < 20'000; ++i) {
    number(i);
    ASSERT_TRUE(file.DeleteKey(2, key));
  }
  ASSERT_TRUE(file.EndWrite());

  std::vector<std::string> faults;
  const auto left = file.ListRecords(faults);
  ASSERT_TRUE(left);
  EXPECT_EQ(left->size(), 10'000u);
  // The streamed part is evaluated only on failure, so front() is not called on an empty list.
  EXPECT_TRUE(faults.empty()) << faults.front();
}

// Until somebody presses OK, the other programs would wait.
TEST_F(IndexedFileTest, ReportsDamageWhenItsLocksAreFree) {
  // Counts the alerts that appear while the file holds a lock. The file is a member so that Show
  // can ask it.
  struct Looking : ScriptedPrompts {
    Answer Show(const Alert& alert) override {
      held += file.HoldsLock();
      return ScriptedPrompts::Show(alert);
    }
    Notes file;
    int held = 0;
  } looking;
  Notes& file = looking.file;
  Create();
  Open(file);
  const auto record = file.AddRecordData(std::string("text"));
  ASSERT_TRUE(record && file.Close());
  std::string bytes = folder.Read("notes");
  constexpr std::size_t kInsideTheText = 5;
  // One flipped bit in the record leaves the header sound, so the file opens and only reading the
  // record fails.
  bytes[*record + kInsideTheText] ^= 1;
  folder.Write("notes", bytes);

  Open(file);
  std::string text(4, ' ');
  {
    // The outer lock spans both failed reads, so the alert has to wait for the end of this block,
    // and the two failures give one alert.
    FileReadLock lock(file);
    EXPECT_FALSE(file.ReadRecordAt(*record, text));
    EXPECT_FALSE(file.ReadRecordAt(*record, text));
  }
  EXPECT_EQ(looking.shown.size(), 1u);
  // One byte past the start of a record is no record, which brings the second alert.
  EXPECT_FALSE(file.DeleteRecord(*record + 1));
  EXPECT_EQ(looking.shown.size(), 2u);
  EXPECT_EQ(looking.held, 0);
}

}  // namespace
}  // namespace core
