// What a transaction costs, and what others learn of it.
#include "core/records/file_transaction.h"

#include <gtest/gtest.h>

#include <map>

#include "core/base/testing/scripted_prompts.h"
#include "testkit/test_folder.h"

namespace core {
namespace {

// Counts per handle the calls that can alter a file and passes them on to Disk. A call counts as
// soon as it is tried, so a write that fails leaves its trace, too.
class CountingDisk : public Disk {
 public:
  DWORD Open(const std::string& path, bool create, HANDLE* file) override {
    const DWORD error = Disk::Open(path, create, file);
    // A failed open yields no handle to count for, and opening an existing file changes nothing.
    // Creating one does, so a journal shows up here even before its first write.
    if (!error && create) ++changes[*file];
    return error;
  }
  DWORD Write(HANDLE file, std::uint64_t position, const void* buffer, DWORD count) override {
    ++changes[file];
    return Disk::Write(file, position, buffer, count);
  }
  DWORD SetLength(HANDLE file, std::uint64_t length) override {
    ++changes[file];
    return Disk::SetLength(file, length);
  }
  DWORD Sync(HANDLE file) override {
    ++changes[file];
    return Disk::Sync(file);
  }

  // An entry comes into being with the first change, so contains() and empty() are enough to tell
  // whether something was touched.
  std::map<HANDLE, int> changes;
};

// Keeps numbers as keys of four bytes in index 2, the first one that is not used for the free
// space.
class Numbers : public IndexedFile {
 public:
  using IndexedFile::IndexedFile;
  using IndexedFile::own_fields;
  HANDLE Handle() { return block().handle(); }
  bool Add(std::uint32_t number) {
    char key[4];
    StoreLittle(key, number);
    return AddKey(2, key);
  }
  bool Has(std::uint32_t number) {
    std::string key(4, '\0');
    StoreLittle(key.data(), number);
    // The key that comes back is compared as well: a key that was found need not be the one that
    // was sought.
    return SeekKey(2, key) == KeyResult::kFound && LoadLittle<std::uint32_t>(key.data()) == number;
  }
  IndexedFile* partner = nullptr;  // Its counter is noted with each change.

 private:
  void DeclareIndexes() override {
    // Runs over the descriptors in the header and those in the record. A file created with 3
    // indexes and opened with 4 has counts of 3 and 1, so indexes 2 and 3 are declared.
    for (unsigned i = 2; i < unsigned{header().index_count()} + header().further_count(); ++i) DeclareIndex(i, 4);
  }
  void CompleteHeader() override {
    // Without a partner, or when its counter can't be told, the field keeps its old value. A file
    // with a partner needs at least 4 own bytes before the check byte.
    if (const auto counter = partner ? CounterBeside(*partner) : std::nullopt)
      StoreLittle(own_fields().data(), *counter);
  }
};

class FileTransactionTest : public testing::Test {
 protected:
  // Create returns with the writer lock held and Open with a reader lock, hence the EndWrite and
  // EndRead. Closing in between makes each test start from files that are stored, with the number
  // 1 in them.
  void SetUp() override {
    std::uint16_t order = 0;
    for (Numbers* file : files) {
      const std::string path = folder.Path(std::to_string(++order));
      ASSERT_TRUE(file->Create(path, "Numbers", 3, 16, 0, order) && file->Add(1) && file->EndWrite() && file->Close());
      ASSERT_TRUE(file->Open(path, 3, IndexedFile::kCommit, order) && file->EndRead());
      file->ReleaseKeptLocks();
    }
  }

  ScriptedPrompts prompts;
  TestFolder folder;
  CountingDisk disk;
  // The order of these members matters: the files are destroyed first, and closing them still
  // needs the engine, the cache, the disk and the folder.
  BlockCache cache{16, disk};
  RecordEngine engine{cache};
  Numbers base{engine}, other{engine}, spool{engine};
  const std::array<Numbers*, 3> files{&base, &other, &spool};
};

// Changing the base or the other file writes that file alone. Changing the spool writes the base
// as well, since the spool notes the base's counter and the base must have reached it.
TEST_F(FileTransactionTest, WritesNoFileThatIsAsItWas) {
  spool.partner = &base;
  struct Case {
    std::vector<Numbers*> changed, written;
  };
  // Counted up before use, so the rounds add 2 to 5; 1 is in the files already.
  std::uint32_t number = 1;
  for (const auto& [changed, written] :
       {Case{}, Case{{&base}, {&base}}, Case{{&other}, {&other}}, Case{{&spool}, {&base, &spool}}}) {
    ++number;
    // Cleared before the transaction begins, so that what taking the locks might write counts,
    // too.
    disk.changes.clear();
    FileTransaction transaction({&base, &other, &spool});
    for (Numbers* file : files) ASSERT_TRUE(file->Has(1));
    for (Numbers* file : changed) ASSERT_TRUE(file->Add(number));
    ASSERT_TRUE(transaction.Commit());
    for (Numbers* file : files)
      EXPECT_EQ(disk.changes.contains(file->Handle()), std::ranges::find(written, file) != written.end())
          << "number " << number << ", file " << file->GetFilePath();
    // This also catches handles that belong to none of the three files, such as that of a journal.
    EXPECT_EQ(disk.changes.empty(), changed.empty()) << "number " << number;
  }
}

TEST_F(FileTransactionTest, AFileNeverNamesACounterThatItsPartnerHasNotReached) {
  spool.partner = &base;
  const auto noted = [&] { return LoadLittle<std::uint32_t>(spool.own_fields().data()); };
  {
    // The spool comes first here although it depends on the base, so the order of joining must not
    // decide which counter is noted.
    FileTransaction outer({&spool});
    FileTransaction inner({&base});  // joins behind the spool
    ASSERT_TRUE(spool.Add(2) && inner.Commit() && outer.Commit());
  }
  EXPECT_EQ(noted(), base.GetChangeCounter());
  {
    // The base stays under this lock, so its change is not final yet, while the spool's own change
    // is complete as soon as Add returns.
    FileWriteLock changing(base);
    ASSERT_TRUE(base.Add(2) && spool.Add(3));
    EXPECT_LT(noted(), base.GetChangeCounter()) << "the base could still be undone";
  }
}

TEST_F(FileTransactionTest, CostsNothingToGiveUpBeforeAChange) {
  disk.changes.clear();
  { FileTransaction transaction({&base, &spool}); }
  EXPECT_TRUE(disk.changes.empty());
  // PutBack marks a file as failed until its lock is free. This change succeeds only if the mark
  // has not outlived the transaction.
  EXPECT_TRUE(base.Add(2));
}

// Who looks during a transaction has seen a counter that must not come again with something else behind it.
TEST_F(FileTransactionTest, NoChangeIsMissedAfterALookDuringAnother) {
  std::uint32_t known = base.GetChangeCounter();
  {
    FileTransaction transaction({&base});
    // Nothing but this look happens in the transaction. HasChanged counts a known counter as a
    // change, so Commit has something to store all the same.
    const auto update = base.CheckForUpdate(0, 0, known);
    // A look that reports a change leaves a reader lock behind, which has to be ended.
    ASSERT_TRUE(update && (!update->changed || base.EndRead()));
    ASSERT_TRUE(transaction.Commit());
  }
  // A second object on the same path plays the other program.
  Numbers elsewhere;
  ASSERT_TRUE(elsewhere.Open(base.GetFilePath(), 3, IndexedFile::kCommit, 1) && elsewhere.EndRead());
  ASSERT_TRUE(elsewhere.Add(2) && elsewhere.Close());
  const auto update = base.CheckForUpdate(0, 0, known);
  ASSERT_TRUE(update && update->changed);
  EXPECT_TRUE(base.EndRead());
}

// Fails on demand. Writing fails as long as its switch is set, while syncing and setting the
// length go on working.
struct FailingDisk : Disk {
  DWORD Read(HANDLE file, std::uint64_t position, void* buffer, DWORD count, DWORD* done) override {
    // With reads_left at 2, the first read lowers it to 1 and works, the second lowers it to 0 and
    // fails, and from then on reading works again.
    if (fails_reading || (reads_left > 0 && --reads_left == 0)) return *done = 0, DWORD{ERROR_GEN_FAILURE};
    return Disk::Read(file, position, buffer, count, done);
  }
  DWORD Write(HANDLE file, std::uint64_t position, const void* buffer, DWORD count) override {
    return fails ? DWORD{ERROR_GEN_FAILURE} : Disk::Write(file, position, buffer, count);
  }
  bool fails = false, fails_reading = false;
  int reads_left = 0;  // The last of them fails.
};

// A file of its own cache, on a disk that a test can disturb.
template <class TestDisk>
struct FileOn {
  explicit FileOn(unsigned blocks) : cache(blocks, disk) {}

  // The disk stands before the cache and the folder before the path, as members are built in this
  // order; the file goes first when all are destroyed.
  TestDisk disk;
  ScriptedPrompts prompts;
  TestFolder folder;
  const std::string path = folder.Path("file");
  BlockCache cache;
  RecordEngine engine{cache};
  Numbers file{engine};
};

// The disk works again while somebody still reads what could not be undone.
TEST(FailingDisk, NothingIsBuiltOnAHalfUndoneChange) {
  // The cache has so few blocks that changed ones are written early, which gives the undoing
  // something to put back.
  FileOn<FailingDisk> place(4);
  FailingDisk& disk = place.disk;
  Numbers& file = place.file;
  ASSERT_TRUE(file.Create(place.path, "Test", 3, 0, 0, 1));
  std::string text(5000, 'x');
  const auto record = file.AddRecordData(text);
  ASSERT_TRUE(record && file.Add(1) && file.EndWrite());
  {
    // This outer lock keeps read_count_ above 0, so EndFailure has to leave the file marked as
    // failed.
    FileReadLock reading(file);
    {
      FileTransaction transaction({&file});
      ASSERT_TRUE(file.DeleteRecord(*record));
      for (int i = 0; i < 20; ++i) ASSERT_TRUE(file.AddRecordData(std::string(5000, 'y')));
      // Set before the transaction's destructor runs, so that putting the old content back fails.
      disk.fails = true;
    }
    disk.fails = false;
    // The disk works again, but the file is still half undone and must refuse both changes and
    // reads.
    EXPECT_FALSE(file.Add(2));
    EXPECT_FALSE(file.ReadRecordAt(*record, text));
  }
  // With the reader gone, the next lock finds the journal, finishes the undoing and lets the
  // change through.
  ASSERT_TRUE(file.Add(2));
  std::vector<std::string> faults;
  // The deleted record is back, and none of the twenty new ones is left.
  EXPECT_EQ(file.ListRecords(faults), std::vector{*record});
  EXPECT_TRUE(file.Has(1) && file.Has(2) && faults.empty());
}

// What the file says of such an index lies in a record, not in the header.
TEST(FailingDisk, AnIndexThatWasAddedLaterKeepsItsKeys) {
  constexpr unsigned kAdded = 3;
  FileOn<FailingDisk> place(16);
  FailingDisk& disk = place.disk;
  Numbers& file = place.file;
  ASSERT_TRUE(file.Create(place.path, "Test", kAdded, 0, 0, 1) && file.EndWrite());
  ASSERT_TRUE(file.Open(place.path, kAdded + 1, 0, 1) && file.EndRead());
  // As a std::string the key has the four bytes that the index expects; the bare literal would
  // make a span of five, with its closing zero.
  ASSERT_TRUE(file.AddKey(kAdded, std::string("kept")));
  {
    FileTransaction transaction({&file});
    ASSERT_TRUE(file.DeleteKey(kAdded, std::string("kept")));
    disk.fails = true;
  }
  disk.fails = false;
  ASSERT_TRUE(file.AddKey(kAdded, std::string("more")) && file.Close());
  ASSERT_TRUE(file.Open(place.path, kAdded + 1, 0, 1) && file.EndRead());
  std::string key(4, '\0');
  // Two keys must follow each other: the one whose deletion was undone and the one added
  // afterwards.
  EXPECT_EQ(file.FirstKey(kAdded, key), IndexedFile::KeyResult::kFound);
  EXPECT_EQ(file.NextKey(kAdded, key), IndexedFile::KeyResult::kFound);
}

// Another program has changed the file, and what describes the added index can't be read at once.
TEST(FailingDisk, AFailedReadEmptiesNoAddedIndex) {
  constexpr unsigned kAdded = 3;
  constexpr int kMostReads = 4;
  // Lets the first, second, third and fourth read fail in turn, on a new file each time, so that
  // reading the header and reading the record are both hit.
  for (int reads = 1; reads <= kMostReads; ++reads) {
    FileOn<FailingDisk> place(16);
    FailingDisk& disk = place.disk;
    Numbers& file = place.file;
    Numbers elsewhere;
    const auto open = [&](Numbers& numbers) {
      return numbers.Open(place.path, kAdded + 1, IndexedFile::kCommit, 1) && numbers.EndRead();
    };
    ASSERT_TRUE(file.Create(place.path, "Test", kAdded, 0, IndexedFile::kCommit, 1) && file.EndWrite());
    ASSERT_TRUE(file.Close() && open(file) && open(elsewhere));
    // From here on the descriptor that the first object holds is out of date: it still shows the
    // added index as empty.
    ASSERT_TRUE(elsewhere.AddKey(kAdded, std::string("kept")) && elsewhere.Close());
    // The next change may fail or not, depending on whether it gets as far as this read, so its
    // result is ignored.
    disk.reads_left = reads;
    (void)file.Add(1);
    // If fewer reads were made than set, the rest must not fail a later step.
    disk.reads_left = 0;
    // This lock has to read the descriptors again; storing the emptied ones would lose the key for
    // good.
    EXPECT_TRUE(file.Add(2) && file.Close());
    ASSERT_TRUE(open(file));
    std::string key(4, '\0');
    EXPECT_EQ(file.FirstKey(kAdded, key), IndexedFile::KeyResult::kFound) << reads;
  }
}

TEST(FailingDisk, AnExclusiveFileForgetsWhatCouldNotBeSaved) {
  FileOn<FailingDisk> place(64);
  FailingDisk& disk = place.disk;
  Numbers& file = place.file;
  ASSERT_TRUE(file.Create(place.path, "Test", 3, 0, IndexedFile::kExclusive, 1) && file.EndWrite());
  // Adds one key and one record of 500 bytes for each number from first up to, but not including,
  // last. A failure is remembered without ending the loop.
  const auto add = [&](std::uint32_t first, std::uint32_t last) {
    bool done = true;
    for (std::uint32_t i = first; i < last; ++i)
      done = file.Add(i) && file.AddRecordData(std::string(500, 'x')) && done;
    return done;
  };
  // These 500 are saved and form the state to which the file must return.
  ASSERT_TRUE(add(0, 500) && file.Flush());
  disk.fails = true;
  (void)add(1000, 1900);
  disk.fails_reading = true;
  (void)file.Flush();
  // Looks while nothing can be read; what they return doesn't matter, but they must not revive the
  // lost changes.
  for (int look = 0; look < 2; ++look) (void)file.Has(1);
  disk.fails = disk.fails_reading = false;
  EXPECT_TRUE(add(5000, 5010) && file.Flush() && file.Close());
  ASSERT_TRUE(file.Open(place.path, 3, 0, 1) && file.EndRead());
  std::vector<std::string> faults;
  // 500 saved before the failure and 10 added after it; of the numbers from 1000 on, no record may
  // be left.
  EXPECT_EQ(file.ListRecords(faults).value_or(std::vector<std::uint32_t>()).size(), 510u);
  // The message is built only if the check fails, and then the list has a first entry.
  EXPECT_TRUE(faults.empty()) << faults.front();
}

// A power cut would leave neither the old content nor the new one.
TEST(JournalTest, IsOnDiskBeforeAnythingIsOverwritten) {
  // Takes the file created last for the journal and counts writes into the old part of the other
  // file while the journal holds something not yet synced.
  struct SyncingDisk : Disk {
    DWORD Open(const std::string& path, bool create, HANDLE* file) override {
      const DWORD error = Disk::Open(path, create, file);
      if (!error && create) journal = *file;
      return error;
    }
    DWORD Write(HANDLE file, std::uint64_t position, const void* buffer, DWORD count) override {
      if (file == journal)
        is_synced = false;
      else if (!is_synced && position < old_length)
        ++early_writes;
      return Disk::Write(file, position, buffer, count);
    }
    DWORD Sync(HANDLE file) override {
      if (file != journal) return Disk::Sync(file);
      // The failed sync leaves is_synced as it is, so an overwrite that follows it nevertheless is
      // counted.
      if (syncs_left > 0 && --syncs_left == 0) return ERROR_GEN_FAILURE;
      is_synced = true;
      return Disk::Sync(file);
    }
    HANDLE journal = INVALID_HANDLE_VALUE;
    std::uint64_t old_length = 0;
    bool is_synced = true;
    int syncs_left = 0, early_writes = 0;
  };
  constexpr int kRecords = 200, kMostSyncs = 4;
  for (int syncs = 1; syncs <= kMostSyncs; ++syncs) {
    FileOn<SyncingDisk> place(64);
    SyncingDisk& disk = place.disk;
    Numbers& file = place.file;
    ASSERT_TRUE(file.Create(place.path, "Test", 3, 0, IndexedFile::kCommit, 1) && file.EndWrite());
    std::vector<std::uint32_t> records;
    std::string text(4000, 'a');
    for (int i = 0; i < kRecords; ++i) records.push_back(file.AddRecordData(text).value_or(0));
    // Up to here old_length is 0, so the writes of the preparation can't count as early.
    ASSERT_EQ(disk.GetLength(file.Handle(), &disk.old_length), 0u);
    disk.syncs_left = syncs;
    // One lock around the whole loop makes its changes one unit with one journal.
    ASSERT_TRUE(file.BeginWrite());
    // Results are ignored, since calls may be refused once the sync has failed; what counts is the
    // order of the writes. At i = 3, 7, 11 and 15, records 20 to 199 are read.
    for (int i = 0; i < 16; ++i) {
      (void)file.DeleteRecord(records[std::size_t(i)]);
      (void)file.AddRecordData(std::string(4000, 'b'));
      // What is read drives the changed blocks out of the cache.
      for (int other = 20; other < kRecords && i % 4 == 3; ++other)
        (void)file.ReadRecordAt(records[std::size_t(other)], text);
    }
    (void)file.EndWrite();
    EXPECT_EQ(disk.early_writes, 0) << "sync " << syncs;
  }
}

}  // namespace
}  // namespace core
