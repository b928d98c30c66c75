// Several programs at one file, under the real locks.
#include <gtest/gtest.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <cstdlib>
#include <map>
#include <random>
#include <thread>

#include "core/base/testing/scripted_prompts.h"
#include "core/records/file_transaction.h"
#include "testkit/test_folder.h"

namespace core {
namespace {

// True as soon as the variable exists, even if it is empty. It gives the mixed operations 10,000
// steps instead of 1,500 and the killing 2,000 deaths instead of 100.
const bool kLongTests = std::getenv("LARKMOOR_LONG_TESTS");

// The file under test: one index of 12-byte keys and, in the file's own fields, a total that the
// tests keep in step with their work.
class Shared : public IndexedFile {
 public:
  using IndexedFile::IndexedFile;
  using IndexedFile::own_fields;

  // Open leaves the file locked for reading; the lock is ended here so that each test takes its
  // own.
  bool OpenAt(const std::string& path) { return Open(path, 3, 0, 1) && EndRead(); }
  std::uint32_t Total() { return LoadLittle<std::uint32_t>(own_fields().data()); }
  void SetTotal(std::uint32_t total) { StoreLittle(own_fields().data(), total); }

 private:
  void DeclareIndexes() override { DeclareIndex(2, 12); }
};

// Sorted by process, then by number; the record comes last.
std::string Key(std::uint32_t record, std::uint32_t number, std::uint32_t process) {
  // Later bytes weigh more, so Key(900, 4, 1) comes before Key(0, 5, 1). The tests compare keys
  // from byte 4 on, because the position of a record depends on which process came first.
  std::string key(12, '\0');
  StoreLittle(key.data(), record);
  StoreLittle(key.data() + 4, number);
  StoreLittle(key.data() + 8, process);
  return key;
}

// Follows from number and process alone, so any process can check a record that another one wrote.
// Number 20 gives 620 % 500 = 120 times the letter u and then the process. At most 499 letters
// come before the digits, which fits the buffers of 600 bytes.
std::string Text(std::uint32_t number, std::uint32_t process) {
  return std::string(number * 31 % 500, char('a' + number % 26)) + std::to_string(process);
}

class SharingTest : public testing::Test {
 protected:
  void SetUp() override {
    Shared file;
    ASSERT_TRUE(file.Create(path, "Shared", 3, 16, 0, 1) && file.EndWrite() && file.Close());
  }
  // All at the same time; they begin once the last one is ready.
  void InProcesses(unsigned count, const std::function<bool(unsigned process)>& action) {
    // A starting gate: nothing is ever written to the pipe, so the children block in read until
    // its writing end is closed everywhere, and then all get 0 at once.
    int gate[2];
    ASSERT_EQ(pipe(gate), 0);
    std::vector<pid_t> children;
    for (unsigned i = 0; i < count; ++i) {
      children.push_back(fork());
      if (children.back() == 0) {
        char byte;
        // Every child has to close its own copy, or the end of the pipe would never come for any
        // of them. This is also why the gate can't open before the last child has got here.
        close(gate[1]);
        // _exit leaves out destructors and the test framework's own ending, which belong to the
        // parent. The status is 0 only if the gate opened as planned and the action succeeded.
        _exit(read(gate[0], &byte, 1) != 0 || !action(i));
      }
    }
    close(gate[0]);
    close(gate[1]);
    for (pid_t child : children) {
      int status = 0;
      waitpid(child, &status, 0);
      EXPECT_TRUE(WIFEXITED(status) && WEXITSTATUS(status) == 0);
    }
  }

  ScriptedPrompts prompts;
  TestFolder folder;
  // Built from folder, which therefore has to be declared before it.
  std::string path = folder.Path("shared");
};

class MixedOperations : public SharingTest, public testing::WithParamInterface<unsigned> {
 protected:
  // What one process does; without a file only what is left at its end.
  static std::map<std::uint32_t, std::uint32_t> Run(Shared* file, std::uint32_t process, bool* sound) {
    // Seeded by the process, so a run without a file makes the same choices as the one with a
    // file. That holds only as long as both draw the same random numbers in the same order,
    // whatever is added here.
    std::mt19937 random(process);
    std::map<std::uint32_t, std::uint32_t> own;  // numbers and their records
    for (std::uint32_t step = 1; step <= (kLongTests ? 10000 : 1500) && *sound; ++step) {
      // Of eight actions three add, two delete and three look up. With nothing left to delete, 3
      // and 4 look up as well.
      unsigned action = random() % 8;
      if (action < 3) {
        if (file) {
          FileWriteLock lock(*file);
          auto record = file->AddRecordData(Text(step, process));
          *sound = record && file->AddKey(2, Key(*record, step, process));
          own[step] = record.value_or(0);
          file->SetTotal(file->Total() + 1);
          *sound = lock.End() && *sound;
        } else {
          own[step] = 0;
        }
      } else if (action < 5 && !own.empty()) {
        // Drawn before the file is asked for, to keep both runs in step. The map is sorted by
        // number, so the same draw picks the same victim in both, though the records differ.
        auto victim = std::next(own.begin(), random() % own.size());
        if (file) {
          FileWriteLock lock(*file);
          *sound =
              file->DeleteKey(2, Key(victim->second, victim->first, process)) && file->DeleteRecord(victim->second);
          file->SetTotal(file->Total() - 1);
          *sound = lock.End() && *sound;
        }
        own.erase(victim);
      } else if (file) {
        // Held over both the search and the check, or another process could delete the record in
        // between. Finding no key is no error, as the process asked for may have none.
        FileReadLock lock(*file);
        std::string key = Key(0, step, step % 4);
        if (file->NextKey(2, key) == IndexedFile::KeyResult::kFound) *sound = IsSound(*file, key);
      }
      if (file && step % 16 == 0) file->ReleaseKeptLocks();  // else each would do all its work at a stretch
    }
    return own;
  }
  static bool IsSound(Shared& file, const std::string& key) {
    // What the record should hold is worked out from the number and process in its own key.
    RecordBuffer record(600, LoadLittle<std::uint32_t>(key.data()));
    return file.ReadRecord(record) && std::ranges::equal(record.bytes(), Text(LoadLittle<std::uint32_t>(&key[4]),
                                                                              LoadLittle<std::uint32_t>(&key[8])));
  }
};

TEST_P(MixedOperations, LeaveWhatEachHasDone) {
  InProcesses(GetParam(), [&](unsigned process) {
    Shared file;
    bool sound = file.OpenAt(path);
    Run(&file, process, &sound);
    // Close comes first so that it runs even when something was wrong.
    return file.Close() && sound;
  });
  Shared file;
  ASSERT_TRUE(file.OpenAt(path));
  // Lies below every key in the file, because the steps count from 1.
  std::string key = Key(0, 0, 0);
  std::uint32_t total = 0;
  for (std::uint32_t process = 0; process < GetParam(); ++process) {
    bool sound = true;
    // The replay tells what each process must have left. Processes in rising order, and numbers in
    // rising order within each, are just the order of the index, so one walk with NextKey meets
    // all of them.
    for (const auto& [number, record] : Run(nullptr, process, &sound)) {
      ASSERT_EQ(file.NextKey(2, key), IndexedFile::KeyResult::kFound);
      ASSERT_EQ(key.substr(4), Key(0, number, process).substr(4));
      ASSERT_TRUE(IsSound(file, key));
      ++total;
    }
  }
  // Nothing may be left over, such as a key whose deletion was lost.
  EXPECT_EQ(file.NextKey(2, key), IndexedFile::KeyResult::kNone);
  EXPECT_EQ(file.Total(), total);
}

INSTANTIATE_TEST_SUITE_P(Processes, MixedOperations, testing::Values(2u, 4u));

TEST_F(SharingTest, ReadersThatBeginToWriteDontWaitForEachOther) {
  InProcesses(3, [&](unsigned) {
    Shared file;
    bool done = file.OpenAt(path);
    for (int i = 0; i < 50 && done; ++i) {
      // All three may hold the read lock at once and then ask to write. If each kept its lock and
      // waited for the others to leave, none would ever go on. The sleep of 0 to 2 ms makes such
      // meetings likely.
      done = file.BeginRead() == XFile::LockResult::kLocked;
      std::this_thread::sleep_for(std::chrono::milliseconds(i % 3));
      done = done && file.BeginWrite();
      file.SetTotal(file.Total() + 1);
      done = done && file.EndWrite() && file.EndRead();
    }
    return done && file.lock_anomaly() == OpenFileTable::kUpgraded && file.Close();
  });
  Shared file;
  ASSERT_TRUE(file.OpenAt(path));
  // Three processes times 50. A total read before another's write and stored after it would make
  // this smaller.
  EXPECT_EQ(file.Total(), 150u);
}

TEST_F(SharingTest, AKeptLockGivesWay) {
  InProcesses(2, [&](unsigned process) {
    Shared file;
    bool done = file.OpenAt(path);
    for (int i = 0; i < 10 && done; ++i) {  // in turn
      // Each process waits for its own parity, so process 0 writes at 0, 2 and so on up to 18, and
      // process 1 at 1 to 19. Nobody calls ReleaseKeptLocks here: if a kept lock didn't give way,
      // the test would not end.
      while (done && file.Total() % 2 != process) {
        done = file.BeginRead() == XFile::LockResult::kLocked && file.EndRead();
        if (file.Total() % 2 != process) std::this_thread::sleep_for(std::chrono::milliseconds(1));
      }
      FileWriteLock lock(file);
      file.SetTotal(file.Total() + 1);
      done = done && lock.End();
    }
    return done;
  });
}

// Programs die at any moment; the others go on, and never see the two files out of step.
TEST_F(SharingTest, TheLivingMendWhatTheDeadHaveLeft) {
  std::string second_path = folder.Path("second");
  {
    Shared file;
    ASSERT_TRUE(file.Create(second_path, "Shared", 3, 16, 0, 2) && file.EndWrite());
  }
  // Goes on until it is killed and returns only when something is wrong, so a child that ends by
  // itself has failed.
  auto work = [&](std::uint32_t process) {
    BlockCache cache(4);
    RecordEngine engine(cache);
    Shared first(engine), second(engine);
    if (!first.OpenAt(path) || !second.Open(second_path, 3, 0, 2) || !second.EndRead()) return false;
    for (std::uint32_t i = 0;; ++i) {
      {
        // Both locks are held while the totals are compared, so a difference can't come from a
        // transaction under way, only from one left half done.
        FileReadLock lock(first), second_lock(second);
        if (!lock || !second_lock || first.Total() != second.Total()) return false;
      }
      FileTransaction transaction({&first, &second});
      if (!transaction) return false;
      // The totals are changed only after both files have their new record and key, so a death can
      // strike at many points where the files differ.
      for (Shared* file : {&second, &first}) {
        std::string key = Key(0, 0, 0);
        auto record = file->AddRecordData(Text(i, process));
        // The first file's total serves as the number in both files, so their keys agree but for
        // the record.
        if (!record || !file->AddKey(2, Key(*record, first.Total(), process))) return false;
        // Every third round also deletes the lowest key and its record, so deaths can strike in
        // deletions too. The files are in step, so it is the same entry in both.
        if (i % 3 == 2 && (file->FirstKey(2, key) != IndexedFile::KeyResult::kFound || !file->DeleteKey(2, key) ||
                           !file->DeleteRecord(LoadLittle<std::uint32_t>(key.data()))))
          return false;
      }
      first.SetTotal(first.Total() + 1);
      second.SetTotal(first.Total());
      if (!transaction.Commit()) return false;
    }
  };
  std::mt19937 random(4);
  std::vector<pid_t> children(3);
  auto start = [&](std::uint32_t i) {
    children[i] = fork();
    if (children[i] == 0) _exit(work(i) ? 0 : 1);
  };
  for (std::uint32_t i = 0; i < children.size(); ++i) start(i);
  constexpr std::uint32_t kLeastCommits = 100;
  const auto commits = [&] {
    Shared file;
    // A file that can't be opened counts as 101 commits, which lets the loop below end instead of
    // going on for ever.
    return file.OpenAt(path) ? file.Total() : kLeastCommits + 1;
  };
  // On a busy machine the programs need more lives to get that far.
  for (int deaths = kLongTests ? 2000 : 100; deaths > 0 || commits() <= kLeastCommits; --deaths) {
    std::this_thread::sleep_for(std::chrono::microseconds(random() % 20000));
    std::uint32_t i = random() % std::uint32_t(children.size());
    kill(children[i], SIGKILL);
    int status = 0;
    waitpid(children[i], &status, 0);
    // A child that has ended by itself before the signal shows an exit status here, not a signal.
    ASSERT_TRUE(WIFSIGNALED(status)) << "it had found something wrong";
    start(i);
  }
  for (pid_t child : children) {
    kill(child, SIGKILL);
    waitpid(child, nullptr, 0);
  }
  // No other program is alive now, so whatever the last deaths left undone has to be put right on
  // the way to these checks.
  Shared first, second;
  ASSERT_TRUE(first.OpenAt(path) && second.Open(second_path, 3, 0, 2) && second.EndRead());
  EXPECT_GT(first.Total(), kLeastCommits);
  EXPECT_EQ(first.Total(), second.Total());
  std::string key = Key(0, 0, 0), second_key = key;
  // The texts can't be worked out from the keys here, as they come from each life's own count, so
  // the two files are checked against each other.
  while (first.NextKey(2, key) == IndexedFile::KeyResult::kFound) {
    ASSERT_EQ(second.NextKey(2, second_key), IndexedFile::KeyResult::kFound);
    ASSERT_EQ(key.substr(4), second_key.substr(4));
    RecordBuffer record(600, LoadLittle<std::uint32_t>(key.data())),
        other(600, LoadLittle<std::uint32_t>(second_key.data()));
    ASSERT_TRUE(first.ReadRecord(record) && second.ReadRecord(other));
    ASSERT_TRUE(std::ranges::equal(record.bytes(), other.bytes()));
  }
  EXPECT_EQ(second.NextKey(2, second_key), IndexedFile::KeyResult::kNone);
}

// Two files through one cache too small for them: each thread writes back what others have changed.
TEST_F(SharingTest, ThreadsMayUseTheSameObjects) {
  BlockCache cache(4);
  RecordEngine engine(cache);
  Shared first(engine), second(engine);
  ASSERT_TRUE(first.OpenAt(path));
  ASSERT_TRUE(second.Create(folder.Path("second"), "Shared", 3, 16, 0, 2) && second.EndWrite());
  auto add = [](Shared& file, std::uint32_t number, std::uint32_t thread) {
    auto record = file.AddRecordData(Text(number, thread));
    return record && file.AddKey(2, Key(*record, number, thread));
  };
  auto work = [&](std::uint32_t thread) {
    for (std::uint32_t i = 0; i < 200; ++i) {
      // Number 0 goes to both files and is committed. Number 4 goes to both too, but its
      // transaction ends without Commit and must leave nothing. Odd numbers go to the first file
      // alone, and 2, 6 and so on to the second.
      if (i % 4 == 0) {
        FileTransaction transaction({&first, &second});
        EXPECT_TRUE(transaction && add(second, i, thread) && add(first, i, thread));
        if (i % 8 == 0) {
          EXPECT_TRUE(transaction.Commit());
        }
      } else {
        EXPECT_TRUE(add(i % 2 ? first : second, i, thread));
      }
    }
  };
  std::vector<std::thread> threads;
  for (std::uint32_t thread = 0; thread < 4; ++thread) threads.emplace_back(work, thread);
  for (std::thread& thread : threads) thread.join();
  for (auto [file, odd] : {std::pair{&first, true}, std::pair{&second, false}}) {
    std::string key = Key(0, 0, 0);
    for (std::uint32_t thread = 0; thread < 4; ++thread) {
      for (std::uint32_t i = 0; i < 200; ++i) {
        // Skips what must be missing: 4, 12 and so on in both files, and otherwise the numbers of
        // the other file. Each thread leaves 25 + 100 = 125 keys in the first file and 25 + 50 =
        // 75 in the second.
        if (i % 4 == 0 ? i % 8 != 0 : i % 2 != odd) continue;
        ASSERT_EQ(file->NextKey(2, key), IndexedFile::KeyResult::kFound);
        ASSERT_EQ(key.substr(4), Key(0, i, thread).substr(4));
      }
    }
    EXPECT_EQ(file->NextKey(2, key), IndexedFile::KeyResult::kNone);
  }
}

TEST_F(SharingTest, NoWaitMeansNoWait) {
  Shared file;
  ASSERT_TRUE(file.OpenAt(path));
  ASSERT_TRUE(file.BeginWrite());
  Shared other;  // a handle of its own, as in another program
  // Keeps the lock for 100 ms, while the opening below has to wait. EndWrite may keep the lock for
  // later use, hence the call that releases it.
  std::thread writer([&] {
    std::this_thread::sleep_for(std::chrono::milliseconds(100));
    EXPECT_TRUE(file.EndWrite());
    file.ReleaseKeptLocks();
  });
  ASSERT_TRUE(other.OpenAt(path));  // waits for the writer
  writer.join();
  // A read lock that the other handle kept would stand in the way of the next BeginWrite.
  other.ReleaseKeptLocks();
  ASSERT_TRUE(file.BeginWrite());
  EXPECT_EQ(other.BeginRead(false), XFile::LockResult::kBusy);
  // A refused attempt must leave no lock behind.
  EXPECT_FALSE(other.HoldsLock());
  EXPECT_TRUE(file.EndWrite());
}

}  // namespace
}  // namespace core
