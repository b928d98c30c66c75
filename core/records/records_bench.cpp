// The record engine's speed, with SQLite as the yardstick.
#include <benchmark/benchmark.h>
#include <signal.h>
#include <sqlite3.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <optional>
#include <random>
#include <ranges>
#include <vector>

#include "core/records/indexed_file.h"
#include "core/records/testing/memory_file.h"
#include "platform/base/clock.h"
#include "platform/base/file.h"
#include "testkit/yardstick.h"

namespace core {
namespace {

using testkit::SecondsOf, testkit::Yardstick;

// The seed is fixed, so every run and both engines get the same keys, and 100,000 keys are the
// first 100,000 of the million.
std::vector<std::uint64_t> RandomKeys(std::size_t count) {
  std::mt19937_64 random(1);
  std::vector<std::uint64_t> keys(count);
  for (std::uint64_t& key : keys) key = random();
  return keys;
}

// One file on disk, gone at the end.
class DiskFile {
 public:
  explicit DiskFile(unsigned blocks)
      : path_(GetTempFileName(GetTempPath(), "rec")),
        handle_(CreateFile(path_, GENERIC_READ | GENERIC_WRITE, 0, CREATE_ALWAYS)),
        file(SystemDisk(), handle_, {8}, blocks) {}
  ~DiskFile() {
    CloseHandle(handle_);
    DeleteFile(path_);
  }

 private:
  std::string path_;
  HANDLE handle_;

 public:
  // Declared after handle_ although it is public: members are built in the order of declaration,
  // and this one is given the handle.
  EngineFile file;
};

// Each key goes in as its eight bytes in memory, in the order of the vector. The engine answers 1
// for a key added; any other answer ends the program, so that a failure can't pass for a fast run.
void AddKeys(EngineFile& file, const std::vector<std::uint64_t>& keys) {
  IndexDescriptor index = file.header.index(2);
  for (std::uint64_t key : keys)
    if (file.engine.EngineAddKey(file.header, index, &key) != 1) std::abort();
}

// Each iteration fills a new file. Making and removing it lies between PauseTiming and
// ResumeTiming, and the file sits in an optional so that its destructor can run at a chosen
// moment, while the clock stands.
void BM_IndexInserts(benchmark::State& state) {
  auto keys = RandomKeys(std::size_t(state.range(0)));
  for (auto _ : state) {
    state.PauseTiming();
    std::optional<DiskFile> disk(std::in_place, unsigned(state.range(1)));
    state.ResumeTiming();
    AddKeys(disk->file, keys);
    // Timed too, since keys whose blocks were still in the cache would otherwise count as inserted
    // without their writing. Zero is success here, unlike with the keys.
    if (disk->file.engine.EngineFlush(disk->file.header)) std::abort();
    state.PauseTiming();
    disk.reset();
    state.ResumeTiming();
  }
  state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(BM_IndexInserts)
    ->Name("inserting # keys at random, with a cache of # blocks")
    ->ArgNames({"keys", "blocks"})
    ->Args({100'000, 4096})
    ->Args({1'000'000, 128})
    ->Args({1'000'000, 4096});

void BM_IndexSeeks(benchmark::State& state) {
  auto keys = RandomKeys(100'000);
  DiskFile disk(4096);
  AddKeys(disk.file, keys);
  // Looked up in another order than they were added, so that the seeks don't repeat the path of
  // the inserts. The seed is fixed here too.
  std::ranges::shuffle(keys, std::mt19937(2));
  IndexDescriptor index = disk.file.header.index(2);
  // A seek copies the key it finds over the one given. The loop variable is a copy, so the vector
  // stays as it was for the next iteration.
  for (auto _ : state)
    for (std::uint64_t key : keys)
      if (disk.file.engine.EngineSeekKey(disk.file.header, index, &key) != 1) std::abort();
  state.SetItemsProcessed(state.iterations() * std::int64_t(keys.size()));
}
BENCHMARK(BM_IndexSeeks)->Name("looking up 100,000 keys at random");

// Measures adding alone: there is no flush at the end, so what the cache still holds then is not
// counted as written.
void BM_RecordAdds(benchmark::State& state) {
  char data[100] = "record";
  for (auto _ : state) {
    state.PauseTiming();
    std::optional<DiskFile> disk(std::in_place, 4096);
    state.ResumeTiming();
    // The lengths run from 20 to 99 and then start again, which stays within the 100 bytes of
    // data: record 85 has 20 + 5 = 25 bytes.
    for (int i = 0; i < 100'000; ++i) {
      std::uint32_t record;
      if (disk->file.engine.EngineAddRecord(disk->file.header, &record, data, std::uint16_t(20 + i % 80))) std::abort();
    }
    state.PauseTiming();
    disk.reset();
    state.ResumeTiming();
  }
  state.SetItemsProcessed(state.iterations() * 100'000);
}
BENCHMARK(BM_RecordAdds)->Name("adding 100,000 records");

// One table of keys or records in a file of its own, in one transaction without syncing and with a cache of the same
// size.
class SqliteFile {
 public:
  explicit SqliteFile(const std::string& table) : path_(GetTempFileName(GetTempPath(), "sql")) {
    if (sqlite3_open(path_.c_str(), &base_)) std::abort();
    // A negative cache_size counts KiB, so this is 16 MiB. BEGIN leaves a transaction open for all
    // that follows; only a caller that runs COMMIT ends it.
    Run("PRAGMA synchronous=OFF; PRAGMA cache_size=-16384; CREATE TABLE " + table + "; BEGIN");
  }
  // A transaction still open is rolled back by the close, which does no harm as the file goes too.
  ~SqliteFile() {
    sqlite3_close(base_);
    DeleteFile(path_);
  }
  void Run(const std::string& sql) {
    if (sqlite3_exec(base_, sql.c_str(), nullptr, nullptr, nullptr)) std::abort();
  }
  // The statement has one parameter.
  template <typename Keys>
  void RunForEach(const char* sql, const Keys& keys) {
    // Prepared once and reset after each key, so the time spent on parsing the SQL doesn't grow
    // with the keys. A statement has to be reset before it can be bound again, and finalized
    // before the base can be closed.
    sqlite3_stmt* statement;
    if (sqlite3_prepare_v2(base_, sql, -1, &statement, nullptr)) std::abort();
    for (auto key : keys) {
      // Keys from 2^63 up turn negative here. They stay distinct, which is all that a primary key
      // asks.
      sqlite3_bind_int64(statement, 1, sqlite3_int64(key));
      if (sqlite3_step(statement) != SQLITE_DONE) std::abort();
      sqlite3_reset(statement);
    }
    sqlite3_finalize(statement);
  }

 private:
  std::string path_;
  sqlite3* base_ = nullptr;
};

// Every second record is deleted, and hardly any gap that it leaves can hold a key page.
void BM_DeletesThatLeaveGaps(benchmark::State& state) {
  constexpr std::uint32_t kRecords = 20'000;
  // With the four bytes of its head a record takes 260 bytes. The odd-numbered records stay
  // between the deleted ones and keep most gaps from joining.
  const char data[256] = "record";
  Yardstick yardstick(state, "SQLite");
  for (auto _ : state) {
    DiskFile disk(4096);
    SqliteFile sqlite("records (number INTEGER PRIMARY KEY, data BLOB)");
    std::vector<std::uint32_t> ours, theirs;
    for (std::uint32_t number = 1; number <= kRecords; ++number) {
      std::uint32_t record;
      if (disk.file.engine.EngineAddRecord(disk.file.header, &record, data, sizeof data)) std::abort();
      // The engine deletes by position, SQLite by number, so each gets a list of its own for the
      // same 10,000 records.
      if (number % 2 == 0) ours.push_back(record), theirs.push_back(number);
    }
    sqlite.RunForEach("INSERT INTO records VALUES (?, zeroblob(256))", std::views::iota(1u, kRecords + 1));
    // Only the deleting is timed, on both sides; filling the two files is not.
    yardstick.Compare(SecondsOf([&] {
                        for (std::uint32_t record : ours)
                          if (disk.file.engine.EngineDeleteRecord(disk.file.header, record)) std::abort();
                      }),
                      SecondsOf([&] { sqlite.RunForEach("DELETE FROM records WHERE number = ?", theirs); }));
  }
}
// The number of iterations is fixed because the library would otherwise choose it by the manual
// time, which leaves out the much longer filling.
BENCHMARK(BM_DeletesThatLeaveGaps)->Name("deleting every second of 20,000 records")->Iterations(5)->UseManualTime();

class Messages : public IndexedFile {
 public:
  explicit Messages(std::uint16_t flags) : path_(GetTempFileName(GetTempPath(), "idx")) {
    if (!Create(path_, "Messages", 3, 64, flags, 1) || !EndWrite()) std::abort();
  }
  ~Messages() override {
    if (!Close() || !DeleteFile(path_)) std::abort();
  }
  void AddMessage(std::uint32_t number) {
    // The record's position comes first and the number last. Later bytes weigh more in the order
    // of keys, so the messages are sorted by number.
    char key[8];
    std::optional<std::uint32_t> record = AddRecordData(std::span("a message of little length"));
    StoreLittle(key, record.value_or(0));
    StoreLittle(key + 4, number);
    if (!AddKey(2, key)) std::abort();
  }

 private:
  void DeclareIndexes() override { DeclareIndex(2, 8); }
  std::string path_;
};

// A record and its key at a time, each under a lock of its own; with commit, each on disk when it returns.
void BM_StoredMessages(benchmark::State& state) {
  // One file serves all iterations and grows with them, so each message gets a number higher than
  // those before.
  Messages file(state.range(0) ? IndexedFile::kCommit : 0);
  std::uint32_t number = 0;
  for (auto _ : state) {
    FileWriteLock lock(file);
    file.AddMessage(++number);
    if (!lock.End()) std::abort();
  }
  state.SetItemsProcessed(state.iterations());
}
BENCHMARK(BM_StoredMessages)->Name("adding a record and its key, under a lock of their own")->Arg(0);
// Real time, because waiting for the disk uses no processor time and would hardly show.
BENCHMARK(BM_StoredMessages)->Name("the same, on disk before the next")->Arg(1)->UseRealTime();

// Two programs write in turn; each keeps its lock until the other one wants it. One iteration is two handovers.
class Turns : public IndexedFile {
 public:
  // The parity of a counter in the file says whose turn it is: the program given 0 writes at even
  // values, the one given 1 at odd ones. Adding one hands over the turn.
  void Play(std::uint32_t who) {
    for (;;) {
      if (BeginRead() != LockResult::kLocked) std::abort();
      auto turn = LoadLittle<std::uint32_t>(own_fields().data());
      if (!EndRead()) std::abort();
      if (turn % 2 == who) break;
      Sleep(1);
    }
    // The counter can't change between the read lock and this one, since the other program waits
    // for the parity that only this write brings about.
    FileWriteLock lock(*this);
    StoreLittle(own_fields().data(), LoadLittle<std::uint32_t>(own_fields().data()) + 1);
    if (!lock.End()) std::abort();
  }
};

void BM_LockHandover(benchmark::State& state) {
  std::string path = GetTempFileName(GetTempPath(), "idx");
  {
    // Closed before the fork, so that each program opens the file by itself and shares no handle
    // with the other.
    Turns file;
    if (!file.Create(path, "Turns", 2, 64, 0, 1) || !file.EndWrite()) std::abort();
  }
  pid_t child = fork();
  Turns file;
  // Runs in both programs. The child then stays in the loop below until it is killed, and so never
  // gets to the benchmark's own code.
  if (!file.Open(path, 2, 0, 1) || !file.EndRead()) std::abort();
  while (child == 0) file.Play(1);
  for (auto _ : state) file.Play(0);
  kill(child, SIGKILL);
  waitpid(child, nullptr, 0);
  if (!file.Close()) std::abort();
  DeleteFile(path);
}
// Real time, as most of a handover is spent asleep or in the other program.
BENCHMARK(BM_LockHandover)->Name("two programs that write in turn: two handovers of a file")->UseRealTime();

void BM_SqliteInserts(benchmark::State& state) {
  const auto keys = RandomKeys(std::size_t(state.range(0)));
  for (auto _ : state) {
    SqliteFile sqlite("keys (key INTEGER PRIMARY KEY) WITHOUT ROWID");
    state.SetIterationTime(SecondsOf([&] {
      sqlite.RunForEach("INSERT INTO keys VALUES (?)", keys);
      // Inside the timed part, as the flush is in the engine's benchmark. The table was made
      // before the clock started.
      sqlite.Run("COMMIT");
    }));
  }
  state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(BM_SqliteInserts)
    ->Name("inserting # keys at random by SQLite")
    ->Arg(100'000)
    ->Arg(1'000'000)
    ->UseManualTime();

}  // namespace
}  // namespace core
