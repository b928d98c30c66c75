// Importing a mailbox file of some thousand messages, generated anew for each run.
#include <benchmark/benchmark.h>

#include <fstream>

#include "core/records/program_kind.h"
#include "items/transfer/mail_import.h"
#include "store/setup/create_installation.h"
#include "store/setup/user_files.h"
#include "testkit/test_folder.h"

namespace items {
namespace {

constexpr int kMessages = 3000;

void WriteMailbox(const std::string& path) {
  std::ofstream file(path, std::ios::binary);
  for (int i = 0; i < kMessages; ++i) {
    file << "From cleo@example.org Tue Dec 15 13:45:10 1998\n"
         << "Received: from mail.example.org by mail.example.com; Tue, 15 Dec 1998 13:45:10 +0000\n"
         << "From: Cleo Example <cleo" << i % 100 << "@example.org>\nTo: ann@example.com\n"
         << "Date: Tue, 15 Dec 1998 13:45:10 +0000\nSubject: Plan " << i % 500 << "\n"
         << "Message-ID: <" << i << "@example.org>\n\n";
    for (int line = 0; line < 60; ++line)
      file << "Line " << line << " of message " << i << " says " << (i + 1) * (line + 7) * 7919 % 1000003
           << ", and some more words.\n";
    file << "\n";
  }
}

void BM_ImportMailbox(benchmark::State& state) {
  SetProgramKind(ProgramKind::kMail);
  TestFolder folder;
  WriteMailbox(folder.Path("mailbox"));
  int run = 0;
  for (auto _ : state) {
    state.PauseTiming();
    {
      ProfileStore settings;
      UserFiles files;
      const std::string home = folder.Path("home" + std::to_string(++run));
      if (!CreateInstallation({home, "Ann", "ann", "example.com", ""}, settings) || !files.SignOnAlone(settings) ||
          !files.Open())
        return state.SkipWithError("no installation");
      const std::uint32_t box = files.installation().mail->GetSeatBoxes(1)->front().id;
      state.ResumeTiming();
      MailImport import(files.installation());
      if (!import.Open(folder.Path("mailbox"))) return state.SkipWithError("can't be opened");
      while (import.ImportSome(box) == MailImport::kMore) {
      }
      if (import.added() != kMessages) return state.SkipWithError("messages are missing");
      state.PauseTiming();
    }
    state.ResumeTiming();
  }
  state.SetItemsProcessed(state.iterations() * kMessages);
}
BENCHMARK(BM_ImportMailbox)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime()->UseRealTime();

}  // namespace
}  // namespace items
