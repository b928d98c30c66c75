// Whatever the moment a program dies at, its files hold the old state or the new one.
#include <gtest/gtest.h>

#include <deque>
#include <random>

#include "core/base/scripted_prompts.h"
#include "core/file/path_names.h"
#include "core/records/file_transaction.h"
#include "testkit/processes.h"
#include "testkit/test_folder.h"

namespace core {
namespace {

// Nothing here survives a power cut, so nothing need be waited for.
class QuickDisk : public Disk {
 public:
  DWORD Sync(HANDLE) override { return 0; }
};

// Dies at the n-th change: before it, or with half of it done.
class DyingDisk : public QuickDisk {
 public:
  DyingDisk(int changes, bool half) : left_(changes), half_(half) {}

  DWORD Delete(const std::string& path) override {
    if (--left_ == 0) Die();
    return Disk::Delete(path);
  }
  DWORD Write(HANDLE file, std::uint64_t position, const void* buffer, DWORD count) override {
    if (--left_ == 0) {
      if (half_) Disk::Write(file, position, buffer, count / 2);
      Die();
    }
    return Disk::Write(file, position, buffer, count);
  }
  DWORD SetLength(HANDLE file, std::uint64_t length) override {
    if (--left_ == 0) Die();
    return Disk::SetLength(file, length);
  }

 protected:
  virtual void Die() { raise(SIGKILL); }

 private:
  int left_;
  bool half_;
};

// Two files that belong together, through caches so small that blocks are written in the midst of everything.
struct Store {
  explicit Store(Disk& disk) : cache(8, disk) {}

  class File : public IndexedFile {
   public:
    using IndexedFile::IndexedFile;
    HANDLE Handle() { return block().handle(); }

   private:
    void DeclareIndexes() override { DeclareIndex(2, 8); }
  };

  bool Open(const TestFolder& folder, std::uint16_t flags) {
    return base.Open(folder.Path("base"), 3, flags, 1) && base.EndRead() &&
           spool.Open(folder.Path("spool"), 3, flags, 4) && spool.EndRead();
  }
  bool Close() { return spool.Close() && base.Close(); }

  static bool Add(File& file, std::uint32_t number, std::size_t length) {
    auto record = file.AddRecordData(std::string(length, char('a' + number % 26)));
    std::string key(8, '\0');
    StoreLittle(key.data(), record.value_or(0));
    StoreLittle(key.data() + 4, number * 2654435761u);
    return record && file.AddKey(2, key);
  }
  static bool DeleteFirst(File& file) {
    std::string key(8, '\0');
    return file.FirstKey(2, key) == IndexedFile::KeyResult::kFound && file.DeleteKey(2, key) &&
           file.DeleteRecord(LoadLittle<std::uint32_t>(key.data()));
  }
  static bool Change(File& file, std::uint32_t seed) {
    for (std::uint32_t i = 0; i < 60; ++i)
      if (!(i % 3 == 2 ? DeleteFirst(file) : Add(file, seed + i, i * 37 % 900))) return false;
    return true;
  }

  BlockCache cache;
  RecordEngine engine{cache};
  File base{engine}, spool{engine};
};

// The stored bytes without the change counter and what hangs on it.
std::string Content(const TestFolder& folder, std::string_view name) {
  std::string content = folder.Read(name);
  if (content.size() < 300) return content;
  auto header_end = LoadLittle<std::uint32_t>(&content[128 + 16]);
  std::fill_n(&content[128], 4, '\0');
  content[header_end - 1] = 0;
  return content;
}

class CrashTest : public testing::TestWithParam<std::uint16_t> {
 protected:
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
      std::filesystem::remove(folder.Path(name) + std::string(".undo"));
    }
  }
  std::string Both() { return Content(folder, "base") + Content(folder, "spool"); }

  // Runs the change in a process that dies at its n-th change of the disk, for every n, looks at the files with
  // another one that may die as well, and then for good.
  void Try(const std::function<bool(Store&)>& change) {
    std::uint16_t flags = GetParam();
    auto run = [&](Disk& dying, bool changing) {
      return InChild([&] {
        Store store(dying);
        bool done = store.Open(folder, flags) && (!changing || change(store)) && store.Close();
        for (const Alert& alert : prompts.shown) std::fprintf(stderr, "%s\n", alert.lines.back().c_str());
        return done ? 0 : 1;
      });
    };
    std::string old_state = Both();
    ASSERT_EQ(run(disk, true), 0);
    std::string new_state = Both();
    ASSERT_NE(old_state, new_state);
    int olds = 0, news = 0;
    for (int n = 1, ended = -1; ended != 0; ++n) {
      for (bool half : {false, true}) {
        Reset();
        DyingDisk dying(n, half);
        ended = run(dying, true);
        ASSERT_TRUE(ended == 0 || ended == -1) << "refused at change " << n;
        for (int m = 1 + n % 3, looked = -1; looked != 0; m += 3) {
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
    EXPECT_GT(olds, 10);
    EXPECT_GT(news, 1);
  }

  static constexpr const char* kNames[] = {"base", "spool"};
  ScriptedPrompts prompts;
  TestFolder folder;
  QuickDisk disk;
  std::map<std::string, std::string> before;
};

TEST_P(CrashTest, OneFileIsOldOrNew) {
  Try([](Store& store) {
    FileWriteLock lock(store.base);
    return lock && Store::Change(store.base, 1000) && lock.End();
  });
}

TEST_P(CrashTest, TwoFilesAreOldOrNewTogether) {
  if (GetParam() & IndexedFile::kExclusive) GTEST_SKIP() << "these can't take part in a transaction";
  Try([](Store& store) {
    FileTransaction transaction({&store.spool, &store.base});
    return transaction && Store::Change(store.spool, 1000) && Store::Change(store.base, 2000) && transaction.Commit();
  });
}

INSTANTIATE_TEST_SUITE_P(Flags, CrashTest, testing::Values(0, IndexedFile::kCommit, IndexedFile::kExclusive));

}  // namespace
}  // namespace core
