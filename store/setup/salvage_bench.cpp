// Rebuilding the mail: each message is read, checked and stored in new files.
#include <benchmark/benchmark.h>

#include "core/records/file_transaction.h"
#include "core/records/program_kind.h"
#include "store/setup/create_installation.h"
#include "store/setup/mail_salvage.h"
#include "store/setup/testing/test_delivery.h"
#include "store/setup/user_files.h"
#include "testkit/test_folder.h"

namespace store {
namespace {

bool FillMail(const ProfileStore& settings, int messages) {
  constexpr int kAtOnce = 1000;
  UserFiles files;
  if (!files.SignOnAlone(settings) || !files.Open()) return false;
  for (int i = 0; i < messages;) {
    FileTransaction transaction = MailIntake(files.installation()).Begin();
    for (int end = std::min(messages, i + kAtOnce); i < end; ++i) {
      const std::string number = std::to_string(i);
      TextBlocks body;
      for (int line = 0; line < 60; ++line)
        body.Append("Line " + std::to_string(line) + " says " + std::to_string((i + 1) * (line + 7) * 7919 % 1000003) +
                    ", and some more words.");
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

void BM_RebuildMail(benchmark::State& state) {
  SetProgramKind(ProgramKind::kMail);
  TestFolder folder;
  ProfileStore settings;
  if (!CreateInstallation({folder.Path("home"), "Ann", "ann", "example.com", ""}, settings) ||
      !FillMail(settings, int(state.range(0))))
    return state.SkipWithError("no installation");
  const DataPaths paths = DataPaths::Read(settings);
  for (auto _ : state) {
    const std::optional<SalvagedMail> result = SalvageMail(paths);
    if (!result || int(result->messages) != state.range(0)) return state.SkipWithError("messages are missing");
    state.PauseTiming();
    std::filesystem::remove_all(paths.mail + "MAILBASE.old");
    state.ResumeTiming();
  }
  state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(BM_RebuildMail)->Arg(20'000)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime()->UseRealTime();

}  // namespace
}  // namespace store
