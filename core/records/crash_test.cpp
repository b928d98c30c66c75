// Whatever the moment a program dies at, its files hold the old state or the new one.
#include <gtest/gtest.h>

#include <cstdlib>
#include <map>
#include <random>

#include "core/base/testing/scripted_prompts.h"
#include "core/file/path_names.h"
#include "core/file/testing/dying_disk.h"
#include "core/records/file_transaction.h"
#include "testkit/processes.h"
#include "testkit/test_folder.h"

namespace core {
namespace {

// The power fails at the n-th change: of what was not synced, any part may be lost, down to single sectors.
class PowerCutDisk : public Disk {
 public:
  // A count of 0 or less never reaches zero in Count, so such a disk never fails. That is how
  // run(0, 0) gets its new state.
  PowerCutDisk(int changes, unsigned seed) : left_(changes), random_(seed) {}

  // What the file holds now becomes its safe content with nothing pending, whatever was recorded
  // for the path before.
  void Watch(HANDLE file, const std::string& path) { files_[path] = {file, ReadAll(file), {}}; }

  DWORD Open(const std::string& path, bool create, HANDLE* file) override {
    // This must be asked before the file is opened, because opening may create it.
    bool exists = PathExists(path);
    DWORD error = Disk::Open(path, create, file);
    if (error) return error;
    auto known = files_.find(path);
    // Opening a known path again only swaps the handle. Its safe content and pending changes stay,
    // since closing a file does not sync it.
    if (known != files_.end())
      known->second.handle = *file;
    else
      files_[path] = {*file, exists ? std::optional(ReadAll(*file)) : std::nullopt, {}};
    return 0;
  }
  DWORD Delete(const std::string& path) override {
    // The entry stays in files_, so a later cut can bring the deleted file back: a deletion may be
    // lost like a write.
    Count();
    return Disk::Delete(path);
  }
  DWORD Write(HANDLE file, std::uint64_t position, const void* buffer, DWORD count) override {
    // Counting comes before the change is recorded, so the change at which the power fails never
    // reaches the disk. A cut at the third change picks from the first two.
    Count();
    Find(file).pending.push_back({position, std::string(static_cast<const char*>(buffer), count)});
    return Disk::Write(file, position, buffer, count);
  }
  DWORD SetLength(HANDLE file, std::uint64_t length) override {
    Count();
    Find(file).pending.push_back({length, std::nullopt});
    return Disk::SetLength(file, length);
  }
  DWORD Sync(HANDLE file) override {
    File& synced = Find(file);
    // A sync is no change and is not counted. It takes the whole present content as safe, so a
    // later cut can't lose anything written up to here.
    synced.safe = ReadAll(file);
    synced.pending.clear();
    return 0;
  }

 private:
  struct Change {
    std::uint64_t position;  // or the new length
    std::optional<std::string> bytes;
  };
  struct File {
    HANDLE handle;
    std::optional<std::string> safe;  // none: not even the name is on disk
    std::vector<Change> pending;
  };

  // A handle must have come through Open or Watch before it is written, resized or synced. An
  // unknown one aborts the child, which the tests don't take for a planned death.
  File& Find(HANDLE handle) {
    for (auto& [path, file] : files_)
      if (file.handle == handle) return file;
    std::abort();
  }
  static std::string ReadAll(HANDLE file) {
    std::string content(std::size_t(GetFileSize(file)), '\0');
    ReadFileAt(file, 0, content.data(), DWORD(content.size()), nullptr);
    return content;
  }
  // Builds what the disk would hold after the cut: for each file its safe content, then a random
  // choice of the pending changes in their old order. The same seed gives the same choice.
  void Count() {
    if (--left_ != 0) return;
    for (auto& [path, file] : files_) {
      if (!file.safe && random_() % 2) {
        std::filesystem::remove(path);
        continue;
      }
      std::string content = file.safe.value_or("");
      for (const Change& change : file.pending) {
        if (!change.bytes) {
          if (random_() % 2) content.resize(change.position);
          continue;
        }
        // Each piece of 512 bytes survives or is lost on its own. If of 1200 bytes written at the
        // end of a 4096-byte file only the third piece survives, the file grows to 4096 + 1024 +
        // 176 = 5296 bytes, with zeros where the first two should be.
        for (std::size_t at = 0; at < change.bytes->size(); at += 512) {
          if (random_() % 2) continue;
          std::string sector = change.bytes->substr(at, 512);
          content.resize(std::max(content.size(), change.position + at + sector.size()));
          content.replace(change.position + at, sector.size(), sector);
        }
      }
      // The temporary stream is closed at the end of this statement, so its bytes have left the
      // process before the kill.
      std::ofstream(path, std::ios::binary).write(content.data(), std::streamsize(content.size()));
    }
    // No destructor runs after this signal, so the cache and the files can't write or tidy up
    // anything more.
    raise(SIGKILL);
  }

  int left_;
  std::mt19937 random_;
  std::map<std::string, File> files_;
};

// Two files that belong together, through caches so small that blocks are written in the midst of everything.
struct Store {
  explicit Store(Disk& disk) : cache(4, disk) {}

  class File : public IndexedFile {
   public:
    using IndexedFile::IndexedFile;
    HANDLE Handle() { return block().handle(); }

   private:
    // The key length matches the 8 bytes that Add builds and DeleteFirst reads.
    void DeclareIndexes() override { DeclareIndex(2, 8); }
  };

  bool Open(const TestFolder& folder, std::uint16_t flags) { return Open(folder, flags, flags); }
  bool Open(const TestFolder& folder, std::uint16_t base_flags, std::uint16_t spool_flags) {
    return base.Open(folder.Path("base"), 3, base_flags, 1) && base.EndRead() &&
           spool.Open(folder.Path("spool"), 3, spool_flags, 4) && spool.EndRead();
  }
  bool Close() { return spool.Close() && base.Close(); }

  // The key holds the record number in its first four bytes, so DeleteFirst can find the record
  // from the key alone. The product in the other four wraps modulo 2^32. If no record was stored,
  // the 0 is never used, as AddKey is then skipped.
  static bool Add(File& file, std::uint32_t number, std::size_t length) {
    auto record = file.AddRecordData(std::string(length, char('a' + number % 26)));
    std::string key(8, '\0');
    StoreLittle(key.data(), record.value_or(0));
    StoreLittle(key.data() + 4, number * 2654435761u);
    return record && file.AddKey(2, key);
  }
  // Fails on an empty index, because there is no first key then. The key goes first and the record
  // it names after it.
  static bool DeleteFirst(File& file) {
    std::string key(8, '\0');
    return file.FirstKey(2, key) == IndexedFile::KeyResult::kFound && file.DeleteKey(2, key) &&
           file.DeleteRecord(LoadLittle<std::uint32_t>(key.data()));
  }
  // Of the 24 steps 16 add and 8 delete, and two additions come before each deletion, so this
  // works on an empty file, too. The lengths vary widely: 0 at i = 0, 1781 at i = 13, 55 at i =
  // 15. Different seeds give different letters and keys.
  static bool Change(File& file, std::uint32_t seed) {
    for (std::uint32_t i = 0; i < 24; ++i)
      if (!(i % 3 == 2 ? DeleteFirst(file) : Add(file, seed + i, i * 137 % 2000))) return false;
    return true;
  }

  // The order of these members matters: the engine uses the cache and the files use the engine, so
  // the files must be destroyed first and the cache last.
  BlockCache cache;
  RecordEngine engine{cache};
  File base{engine}, spool{engine};
};

// The stored bytes without the change counter and what hangs on it.
std::string Content(const TestFolder& folder, std::string_view name) {
  std::string content = folder.Read(name);
  // Too short to hold a header, so it is compared as it is.
  if (content.size() < 300) return content;
  auto header_end = LoadLittle<std::uint32_t>(&content[128 + 16]);
  // An undone or repeated change may leave another counter behind. With these bytes cleared, two
  // files count as equal if everything else in them is.
  std::fill_n(&content[128], 4, '\0');
  content[header_end - 1] = 0;
  return content;
}

#ifdef __SANITIZE_ADDRESS__
// The step is odd, so n still alternates between odd and even, and the short run of Try still uses
// both values of half: n = 1, 4, 7 gives true, false, true.
constexpr int kStep = 3;  // starting a process takes long there
#else
constexpr int kStep = 1;
#endif
// Any value turns this on, even "0", as only the presence of the variable is looked at.
const bool kLongTests = std::getenv("LARKMOOR_LONG_TESTS");  // also what the short run leaves to chance

class StoreTest : public testing::Test {
 protected:
  // Both files are filled and closed before their bytes are kept in before, the state that Reset
  // returns to.
  void SetUp() override {
    Store store(disk);
    for (auto [file, name, order] : {std::tuple{&store.base, "base", 1}, std::tuple{&store.spool, "spool", 4}}) {
      ASSERT_TRUE(file->Create(folder.Path(name), "Test", 3, 0, 0, std::uint16_t(order)));
      ASSERT_TRUE(Store::Change(*file, 1) && file->EndWrite());
    }
    ASSERT_TRUE(store.Close());
    for (const char* name : kNames) before[name] = folder.Read(name);
  }
  void Reset() {
    for (const char* name : kNames) {
      folder.Write(name, before[name]);
      // A journal left by the last round would otherwise lie beside files it doesn't belong to.
      std::filesystem::remove(folder.Path(name) + std::string(".undo"));
    }
  }
  std::string Both() { return Content(folder, "base") + Content(folder, "spool"); }

  static constexpr const char* kNames[] = {"base", "spool"};
  ScriptedPrompts prompts;
  TestFolder folder;
  QuickDisk disk;
  // Tests may replace this to move the state from which Reset and CrashInSpool start.
  std::map<std::string, std::string> before;
};

class CrashTest : public StoreTest, public testing::WithParamInterface<std::uint16_t> {
 protected:
  // Runs the change in a process that dies at its n-th change of the disk, for every n, looks at the files with
  // another one that dies as well, and then for good.
  void Try(const std::function<bool(Store&)>& change) {
    std::uint16_t flags = GetParam();
    // The child returns 0 if all went well and 1 if something was refused. A killed child gives
    // -1, so a planned death can be told from an error.
    auto run = [&](Disk& dying, bool changing) {
      return InChild([&] {
        Store store(dying);
        bool done = store.Open(folder, flags) && (!changing || change(store)) && store.Close();
        // The parent can't see the alerts collected in the child, so they are printed before it
        // ends.
        for (const Alert& alert : prompts.shown) std::fprintf(stderr, "%s\n", alert.lines.back().c_str());
        return done ? 0 : 1;
      });
    };
    std::string old_state = Both();
    // One run on a disk that doesn't die gives the new state. It must differ from the old one, or
    // the comparisons below would prove nothing.
    ASSERT_EQ(run(disk, true), 0);
    std::string new_state = Both();
    ASSERT_NE(old_state, new_state);
    int olds = 0, news = 0;
    // The loop ends with the first n beyond the last change of the disk, when the child reaches
    // its end.
    for (int n = 1, ended = -1; ended != 0; n += kStep) {
      for (bool half : {false, true}) {
        // The short run takes one half per n: true for odd, false for even.
        if (!kLongTests && half != n % 2) continue;
        Reset();
        DyingDisk dying(n, half);
        ended = run(dying, true);
        ASSERT_TRUE(ended == 0 || ended == -1) << "refused at change " << n;
        // The recovery is killed as well, and the next one has to carry on from there. For n = 7
        // it dies at change 3 first; the short run then tries 1003, which leaves it room to
        // finish, while the long one goes on with 5, 7, 9.
        for (int m = 1 + n % 5, looked = -1; looked != 0; m += kLongTests ? 2 : 1000) {
          DyingDisk also_dying(m, half);
          looked = run(also_dying, false);
          ASSERT_TRUE(looked == 0 || looked == -1) << "refused after change " << n;
        }
        std::string state = Both();
        ASSERT_TRUE(state == old_state || state == new_state) << "a third state after change " << n;
        ++(state == old_state ? olds : news);
        for (const char* name : kNames) ASSERT_FALSE(PathExists(folder.Path(name) + ".undo"));
      }
    }
    // Guards against a loop that ends too early to show anything. With a step of 1 this takes six
    // old states, with a step of 3 two, as 2 * 3 = 6.
    EXPECT_GT(olds * kStep, 5);
    EXPECT_GT(news, 0);
  }
};

TEST_P(CrashTest, OneFileIsOldOrNew) {
  Try([](Store& store) {
    FileWriteLock lock(store.base);
    return lock && Store::Change(store.base, 1000) && lock.End();
  });
}

using TransactionCrashTest = CrashTest;

TEST_P(TransactionCrashTest, TwoFilesAreOldOrNewTogether) {
  Try([](Store& store) {
    // The spool is listed first, yet the transaction sorts its files by lock order before it locks
    // them.
    FileTransaction transaction({&store.spool, &store.base});
    return transaction && Store::Change(store.spool, 1000) && Store::Change(store.base, 2000) && transaction.Commit();
  });
}

// One that joins what its caller has begun, around another one.
TEST_P(TransactionCrashTest, NestedChangesAreOldOrNewTogether) {
  Try([](Store& store) {
    FileWriteLock lock(store.spool);
    if (!lock || !Store::Change(store.spool, 1000)) return false;
    FileTransaction outer({&store.base});
    {
      // The base already belongs to outer, so inner adds the spool to outer and stores nothing
      // itself. Its Commit only tells whether both files are held; without it, its destructor
      // would make outer fail. Everything is stored by outer.Commit.
      FileTransaction inner({&store.base, &store.spool});
      if (!inner || !Store::Change(store.spool, 2000) || !inner.Commit()) return false;
    }
    return Store::Change(store.base, 3000) && outer.Commit() && lock.End();
  });
}

TEST_P(TransactionCrashTest, AFileThatDoesNotChangeStaysOut) {
  for (Store::File Store::*changed : {&Store::base, &Store::spool}) {
    Try([&](Store& store) {
      FileTransaction transaction({&store.base, &store.spool});
      return transaction && Store::Change(store.*changed, 1000) && transaction.Commit();
    });
    // Try takes the present files as its old state but starts its rounds from before. Without
    // this, the second pass would compare with the result of the first.
    Reset();
  }
}

TEST_P(TransactionCrashTest, AnAbandonedChangeLeavesTheOldStateWhereverItDies) {
  // It may have no room for a journal.
  class CrampedDisk : public DyingDisk {
   public:
    using DyingDisk::DyingDisk;
    DWORD Write(HANDLE file, std::uint64_t position, const void* buffer, DWORD count) override {
      std::uint64_t length = 0;
      GetLength(file, &length);
      // Only growth is refused. In a file of 4096 bytes, 512 bytes may still be written at 3584,
      // but not at 3585.
      return is_full && position + count > length ? DWORD{ERROR_DISK_FULL}
                                                  : DyingDisk::Write(file, position, buffer, count);
    }
    bool is_full = false;
  };
  const std::string old_state = Both();
  for (bool is_full : {false, true}) {
    for (int n = 1, ended = -1; ended != 0; ++n) {
      Reset();
      CrampedDisk dying(n, true);
      ended = InChild([&] {
        Store store(dying);
        if (!store.Open(folder, GetParam())) return 1;
        {
          FileTransaction transaction({&store.base, &store.spool});
          dying.is_full = is_full;
          // With a full disk the spool may refuse its record. Either way there is no Commit, so
          // the end of this block undoes both files.
          if (!transaction || !Store::Add(store.base, 7, 1) || (!Store::Add(store.spool, 7, 1) && !is_full)) return 1;
        }
        return store.Close() ? 0 : 1;
      });
      ASSERT_TRUE(ended == 0 || ended == -1);
      // A healthy disk finishes what the dead process left. As nothing was committed, only the old
      // state is right here, never the new one.
      Store store(disk);
      ASSERT_TRUE(store.Open(folder, GetParam()) && store.Close()) << "refused after change " << n;
      ASSERT_TRUE(Both() == old_state) << "after change " << n;
    }
  }
}

TEST_P(CrashTest, ANewFileIsThereOrNot) {
  for (bool replacing : {false, true}) {
    std::string name = folder.Path("new");
    std::string complete;
    // Round 0 runs to its end and supplies the complete file. The test for n == 1, made after the
    // increment, keeps the loop going although that round ended with 0.
    for (int n = 0, ended = -1; ended != 0 || n == 1; ++n) {
      std::filesystem::remove(name);
      if (replacing) folder.Write("new", before["base"]);
      DyingDisk dying(n, n % 2);
      ended = InChild([&] {
        Store store(dying);
        return !(store.base.Create(name, "New", 3, 64, GetParam(), 1) && Store::Change(store.base, 7) &&
                 store.base.EndWrite() && store.base.Close());
      });
      Store store(disk);
      bool not_found = false;
      bool found = store.base.Open(name, 3, GetParam(), 1, &not_found);
      // Exactly one of the two must be true: a file that is there but refused would give neither.
      // When an old file is being replaced, there must be one at every moment.
      ASSERT_TRUE(found != not_found && (found || !replacing)) << "after change " << n;
      ASSERT_TRUE(store.base.Close());
      if (n == 0) complete = Content(folder, "new");
      if (found && Content(folder, "new") != complete) {
        ASSERT_TRUE(replacing) << "after change " << n;
        // The file being replaced was a copy of the base, so anything but the complete new file
        // must equal that.
        ASSERT_EQ(Content(folder, "new"), Content(folder, "base")) << "after change " << n;
      }
    }
  }
}

// The same for a disk that fills up: the program lives on, is told, and finds the old state.
TEST_P(TransactionCrashTest, AFullDiskUndoesBothFiles) {
  class FullDisk : public QuickDisk {
   public:
    DWORD Write(HANDLE file, std::uint64_t position, const void* buffer, DWORD count) override {
      std::uint64_t length = 0;
      GetLength(file, &length);
      // The n-th growing write fails itself, and so does every later one until the test clears
      // full. Writes within the present length still pass, which lets old blocks be put back. With
      // left at 0 the disk never fills up.
      if (position + count > length && left > 0 && --left == 0) full = true;
      if (position + count > length && full) return ERROR_DISK_FULL;
      return Disk::Write(file, position, buffer, count);
    }
    int left = 0;
    bool full = false;
  };
  std::string old_state = Both();
  int failures = 0;
  // Goes on while every round so far has failed, and stops after the first n that the change
  // doesn't reach.
  for (int n = 1; failures == n - 1; ++n) {
    Reset();
    FullDisk full_disk;
    Store store(full_disk);
    ASSERT_TRUE(store.Open(folder, GetParam()));
    // Set only after opening, so that just the growth caused by the change counts.
    full_disk.left = n;
    prompts.shown.clear();
    bool stored;
    {
      FileTransaction transaction({&store.base, &store.spool});
      // If a change fails, Commit is never called and the destructor undoes both files. That is
      // why they are looked at only after this block.
      stored = Store::Change(store.spool, 1000) && Store::Change(store.base, 2000) && transaction.Commit();
    }
    if (!stored) {
      ++failures;
      EXPECT_FALSE(prompts.shown.empty());
      ASSERT_EQ(Both(), old_state) << "full at growth " << n;
    }
    full_disk.full = false;
    full_disk.left = 0;
    // The same store must be usable again once there is room, without being opened anew.
    ASSERT_TRUE(Store::Change(store.base, 3000)) << "full at growth " << n;
    ASSERT_TRUE(store.Close());
  }
  EXPECT_GT(failures, 5);
}

// Files that commit outlive that, too, and one of them takes the others of its transaction along.
TEST_F(StoreTest, APowerCutLeavesOldOrNew) {
  const auto alone = [](Store& store) {
    FileWriteLock lock(store.base);
    return Store::Change(store.base, 1000) && lock.End();
  };
  const auto together = [](std::vector<Store::File Store::*> changed) {
    // The list is captured by copy, because the parameter is gone by the time the returned
    // function runs.
    return [changed](Store& store) {
      FileTransaction transaction({&store.base, &store.spool});
      std::uint32_t seed = 0;
      // The first file gets seed 1000, the second 2000. A file not in the list still belongs to
      // the transaction.
      return std::ranges::all_of(changed, [&](auto file) { return Store::Change(store.*file, seed += 1000); }) &&
             transaction.Commit();
    };
  };
  constexpr auto kBase = &Store::base, kSpool = &Store::spool;
  const std::vector<std::pair<std::function<bool(Store&)>, std::uint16_t>> changes{
      {alone, IndexedFile::kCommit},
      {together({kBase}), IndexedFile::kCommit},
      {together({kSpool}), IndexedFile::kCommit},
      {together({kSpool, kBase}), IndexedFile::kCommit},
      {together({kSpool, kBase}), 0}};
  // The base is opened with kCommit in every case. In the last one the spool is not, and must be
  // synced just because its partner is.
  for (const auto& [change, spool_flags] : changes) {
    auto run = [&](int n, unsigned seed) {
      Reset();
      return InChild([&] {
        PowerCutDisk failing(n, seed);
        Store store(failing);
        if (!store.Open(folder, IndexedFile::kCommit, spool_flags)) return 1;
        failing.Watch(store.base.Handle(), folder.Path("base"));
        failing.Watch(store.spool.Handle(), folder.Path("spool"));
        return change(store) && store.Close() ? 0 : 1;
      });
    };
    Reset();
    std::string old_state = Both();
    ASSERT_EQ(run(0, 0), 0);
    std::string new_state = Both();
    int seeds = kLongTests ? 100 : 4;
    for (int n = 1, ended = -1; ended != 0; n += kStep) {
      for (int seed = 0; seed < seeds; ++seed) {
        // The seed only decides what survives a cut, not when it comes, so all seeds of one n end
        // alike and the last may decide whether the loop goes on.
        ended = run(n, unsigned(seed));
        ASSERT_TRUE(ended == 0 || ended == -1);
        Store store(disk);
        ASSERT_TRUE(store.Open(folder, IndexedFile::kCommit)) << "refused after change " << n << ", seed " << seed;
        ASSERT_TRUE(store.Close());
        std::string state = Both();
        ASSERT_TRUE(state == old_state || state == new_state) << "a third state after " << n << ", seed " << seed;
      }
    }
  }
}

class InterruptedUnit : public StoreTest {
 protected:
  static bool ChangeBoth(Store& store) {
    FileTransaction transaction({&store.base, &store.spool});
    return transaction && Store::Change(store.spool, 1000) && Store::Change(store.base, 2000) && transaction.Commit();
  }
  // Kills a change of both files once the spool itself has been written to.
  void CrashInSpool() {
    // Tries later and later deaths until the stored spool differs from before. Each child must
    // die: one that got through would have finished the change and left nothing to recover.
    for (int n = 1; folder.Read("spool") == before["spool"]; ++n) {
      Reset();
      DyingDisk dying(n, false);
      ASSERT_EQ(InChild([&] {
                  Store store(dying);
                  return !(store.Open(folder, 0) && ChangeBoth(store));
                }),
                -1);
    }
  }
  bool OpenAndClose(const TestFolder& where) {
    Store store(disk);
    return store.Open(where, 0) && store.Close();
  }
};

TEST_F(InterruptedUnit, ACopyIsRecoveredWithoutTouchingTheOriginal) {
  const std::string old_state = Both();
  CrashInSpool();
  const std::string crashed = Both();
  TestFolder copy;
  for (const char* name : {"base", "base.undo", "spool", "spool.undo"}) copy.Write(name, folder.Read(name));
  ASSERT_TRUE(OpenAndClose(copy));
  EXPECT_TRUE(Content(copy, "base") + Content(copy, "spool") == old_state);
  // Recovering the copy must find the partner in the copy's own folder. If it reached for the
  // original, that would no longer be in its crashed state.
  EXPECT_TRUE(Both() == crashed);
  ASSERT_TRUE(OpenAndClose(folder));
  EXPECT_TRUE(Both() == old_state);
}

TEST_F(InterruptedUnit, AFileWithoutItsPartnerIsRefusedAndKeepsItsJournal) {
  CrashInSpool();
  for (const std::string name : kNames) {
    TestFolder alone;
    for (const std::string& file : {name, name + ".undo"}) alone.Write(file, folder.Read(file));
    Store store(disk);
    prompts.shown.clear();
    EXPECT_FALSE(store.base.Open(alone.Path(name), 3, 0, 1)) << name;
    EXPECT_EQ(prompts.shown.size(), 1u);
    // The journal is the only way back to the old state, so it must survive the refusal byte for
    // byte, in case the partner turns up again.
    EXPECT_TRUE(alone.Read(name + ".undo") == folder.Read(name + ".undo"));
  }
}

TEST_F(InterruptedUnit, ABackupPutInPlaceAfterTheCrashStaysAsItIs) {
  const std::map<std::string, std::string> backup = before;
  const std::string old_state = Both();
  Store store(disk);
  ASSERT_TRUE(store.Open(folder, 0) && ChangeBoth(store) && ChangeBoth(store) && store.Close());
  // The crash now starts from a later state than the backup, so the journals it leaves hold blocks
  // that don't belong to the backup. Putting them back would mix the two.
  for (const char* name : kNames) before[name] = folder.Read(name);
  CrashInSpool();
  for (const char* name : kNames) folder.Write(name, backup.at(name));
  ASSERT_TRUE(OpenAndClose(folder));
  EXPECT_TRUE(Both() == old_state);
}

TEST_F(InterruptedUnit, AJournalThatAppearsWhileTheLockIsAwaitedIsUndoneToo) {
  const std::string old_state = Both();
  CrashInSpool();
  // The writer still lives and has not begun the spool's journal when the recovery first looks.
  const std::string spool_journal = folder.Read("spool.undo");
  std::filesystem::remove(folder.Path("spool.undo"));
  HANDLE writer = INVALID_HANDLE_VALUE;
  ASSERT_EQ(disk.Open(folder.Path("base"), false, &writer), 0u);
  FileLocks locks;
  locks.Attach(writer);
  ASSERT_EQ(locks.LockToWrite([] { return false; }), FileLocks::Result::kLocked);
  // Plays the writer's last moments at the first pause of the recovery: the second journal
  // appears, then the lock goes. The recovery must look for journals again once it holds the lock.
  const auto writer_dies = [&](unsigned attempt) {
    if (attempt > 0) return;
    folder.Write("spool.undo", spool_journal);
    locks.Unlock();
  };
  EXPECT_EQ(RecoverFile(disk, folder.Path("base"), writer_dies), 0u);
  disk.Close(writer);
  ASSERT_TRUE(OpenAndClose(folder));
  EXPECT_TRUE(Both() == old_state);
}

TEST_F(InterruptedUnit, NoFailedSyncCountsAsSuccess) {
  struct UnsyncedDisk : Disk {
    // Fails just once, at the n-th sync, so that the undoing after it can succeed.
    DWORD Sync(HANDLE) override { return --left == 0 ? DWORD{ERROR_GEN_FAILURE} : 0; }
    int left = 0;
  };
  const std::string old_state = Both();
  for (int n = 1;; ++n) {
    Reset();
    UnsyncedDisk failing;
    Store store(failing);
    ASSERT_TRUE(store.Open(folder, IndexedFile::kCommit));
    failing.left = n;
    const bool stored = ChangeBoth(store);
    // Fewer than n syncs took place, so none failed and all have been tried. With four syncs, n =
    // 5 leaves 1 and ends the loop.
    if (failing.left > 0) break;
    EXPECT_FALSE(stored) << "sync " << n;
    EXPECT_TRUE(Both() == old_state) << "sync " << n;
  }
}

TEST_F(StoreTest, AFlippedBitInTheHeaderMeansDamage) {
  const std::string& sound = before["spool"];
  const auto header_end = LoadLittle<std::uint32_t>(&sound[HeaderPage::kPosition + 16]);
  for (std::size_t at = HeaderPage::kPosition; at < header_end; ++at) {
    std::string flipped = sound;
    // One bit per byte, moving on with the position: at % 8 = 3 flips 0x08.
    flipped[at] ^= char(1 << at % 8);
    folder.Write("spool", flipped);
    Store store(disk);
    EXPECT_FALSE(store.spool.Open(folder.Path("spool"), 3, 0, 4)) << "byte " << at;
    EXPECT_TRUE(store.spool.is_damaged()) << "byte " << at;
  }
}

INSTANTIATE_TEST_SUITE_P(Flags, CrashTest, testing::Values(0, IndexedFile::kCommit, IndexedFile::kExclusive));
// Exclusive files are left out because a transaction refuses to take them in.
INSTANTIATE_TEST_SUITE_P(Flags, TransactionCrashTest, testing::Values(0, IndexedFile::kCommit));

}  // namespace
}  // namespace core
