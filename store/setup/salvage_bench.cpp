// Rebuilding the mail: each message is read, checked and stored in new files.
#include <benchmark/benchmark.h>

#include "core/records/file_transaction.h"
#include "core/records/program_kind.h"
#include "store/setup/create_installation.h"
#include "store/setup/mail_salvage.h"
#include "store/setup/testing/test_delivery.h"
#include "store/setup/user_files.h"
#include "testkit/test_folder.h"
#include "testkit/yardstick.h"

namespace store {
namespace {

// Signs on alone and stores the given number of messages, in transactions of up to 1000. The first
// step that fails ends it with false. `files` is local, so it is destroyed before the caller
// starts the rebuild.
bool FillMail(const ProfileStore& settings, int messages) {
  constexpr int kAtOnce = 1000;
  UserFiles files;
  if (!files.SignOnAlone(settings) || !files.Open()) return false;
  for (int i = 0; i < messages;) {
    FileTransaction transaction = MailIntake(files.installation()).Begin();
    // The inner loop advances the same `i` as the outer one, which therefore has no step of its
    // own. With 2500 messages, `end` becomes 1000, 2000 and then 2500, so the last transaction
    // holds 500.
    for (int end = std::min(messages, i + kAtOnce); i < end; ++i) {
      const std::string number = std::to_string(i);
      TextBlocks body;
      for (int line = 0; line < 60; ++line)
        body.Append("Line " + std::to_string(line) + " says " + std::to_string((i + 1) * (line + 7) * 7919 % 1000003) +
                    ", and some more words.");
      // Senders repeat after 1000 messages and subjects after 5000, while each Message-ID is
      // unique. With 280000 messages that makes 280 for each sender and 56 for each subject.
      if (!ReceiveTestMail(files.installation(),
                           {"From: Cleo <cleo" + std::to_string(i % 1000) + "@example.org>", "To: ann@example.com",
                            "Subject: plan " + std::to_string(i % 5000), "Message-ID: <" + number + "@example.org>"},
                           body))
        return false;
    }
    if (!transaction.Commit()) return false;
  }
  return true;
}

// The same work for SQLite: it writes all such messages of a base into a new one.
std::optional<double> CopyWithSqlite(const TestFolder& folder, std::int64_t messages) {
  const std::string old_base = folder.Path("old"), new_base = folder.Path("new");
  // Both bases must be gone first, because CREATE TABLE fails on a table that is already there.
  std::filesystem::remove(old_base);
  std::filesystem::remove(new_base);
  // The zeroblob turns into '00' sixty times, and each pair is replaced by one phrase, to match
  // the 60 lines of a body in FillMail.
  const auto filled = testkit::SecondsOfCommand(
      "sqlite3 " + old_base +
      " \"CREATE TABLE mail (number INTEGER PRIMARY KEY, id TEXT, sender TEXT, subject TEXT, text TEXT);"
      "WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < " +
      std::to_string(messages) +
      ") INSERT INTO mail SELECT i, i || '@example.org', 'cleo' || (i % 1000), 'plan ' || (i % 5000),"
      " replace(hex(zeroblob(60)), '00', 'Line ' || (i * 7919 % 1000003) || ' says so, and some more words.') FROM n;"
      "CREATE INDEX ids ON mail (id); CREATE INDEX senders ON mail (sender); CREATE INDEX subjects ON mail "
      "(subject)\"");
  // Only the copying counts. The time for filling the old base just tells whether that worked, and
  // without it there is no result.
  return filled ? testkit::SecondsOfCommand("sqlite3 " + old_base + " .dump | sqlite3 " + new_base) : std::nullopt;
}

void BM_RebuildMail(benchmark::State& state) {
  SetProgramKind(ProgramKind::kMail);
  const TestFolder folder;
  ProfileStore settings;
  if (!CreateInstallation({folder.Path("home"), "Ann", "ann", "example.com", ""}, settings) ||
      !FillMail(settings, int(state.range(0))))
    return state.SkipWithError("no installation");
  const DataPaths paths = DataPaths::Read(settings);
  testkit::Yardstick dump(state, "SQLite's `.dump` into a new file");
  for (auto _ : state) {
    // Declared outside the timed lambda, so that the count can be checked once the clock has
    // stopped.
    std::optional<SalvagedMail> result;
    const double ours = testkit::SecondsOf([&] { result = SalvageMail(paths); });
    dump.Compare(ours, CopyWithSqlite(folder, state.range(0)));
    // A rebuild that loses messages would look fast, so a wrong count ends the run with an error.
    if (!result || int(result->messages) != state.range(0)) return state.SkipWithError("messages are missing");
  }
}
// One pass is enough for so many messages. Manual time keeps the SQLite run, which is inside the
// loop too, out of the measured time.
BENCHMARK(BM_RebuildMail)->Name("\"Rebuild mail\" on # messages")->Arg(280'000)->Iterations(1)->UseManualTime();

}  // namespace
}  // namespace store
