// Importing a generated mailbox file, and beside it the same work by two programs that people use: inc, which makes a
// file of each message, and notmuch, which indexes such files (packages nmh and notmuch; left out where they are
// missing).
#include <benchmark/benchmark.h>

#include <fstream>

#include "core/records/program_kind.h"
#include "items/transfer/mail_import.h"
#include "platform/base/file.h"
#include "platform/base/process.h"
#include "platform/base/sync.h"
#include "store/setup/create_installation.h"
#include "store/setup/user_files.h"
#include "testkit/test_folder.h"

namespace items {
namespace {

void WriteMailbox(const std::string& path, int messages) {
  std::ofstream file(path, std::ios::binary);
  for (int i = 0; i < messages; ++i) {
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
  const int messages = int(state.range(0));
  WriteMailbox(folder.Path("mailbox"), messages);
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
      if (int(import.added()) != messages) return state.SkipWithError("messages are missing");
      state.PauseTiming();
    }
    state.ResumeTiming();
  }
  state.SetItemsProcessed(state.iterations() * messages);
}
BENCHMARK(BM_ImportMailbox)
    ->Arg(3000)
    ->Arg(50000)
    ->Unit(benchmark::kMillisecond)
    ->MeasureProcessCPUTime()
    ->UseRealTime();

// Runs a program to its end, with a home folder of its own; false when it is missing or fails.
bool Run(const std::vector<std::string>& arguments) {
  const HANDLE process = CreateProcess(arguments);
  if (!process) return false;
  WaitForSingleObject(process, INFINITE);
  DWORD code = 1;
  const bool ended = GetExitCodeProcess(process, &code);
  CloseHandle(process);
  return ended && code == 0;
}

// inc, then notmuch on the files that it made.
void BM_OthersTakeMailbox(benchmark::State& state) {
  const bool index = state.range(1);
  TestFolder folder;
  const int messages = int(state.range(0));
  WriteMailbox(folder.Path("mailbox"), messages);
  std::ofstream(folder.Path("profile")) << "Path: " << folder.Path("mail") << "\n";
  std::ofstream(folder.Path("notmuch")) << "[database]\npath=" << folder.Path("mail") << "\n[user]\nname=Ann\n"
                                        << "primary_email=ann@example.com\n[new]\ntags=inbox\n";
  CreateDirectory(folder.Path("mail"));
  CreateDirectory(folder.Path("mail/inbox"));
  setenv("MH", folder.Path("profile").c_str(), 1);
  setenv("NOTMUCH_CONFIG", folder.Path("notmuch").c_str(), 1);
  const std::vector<std::string> inc{"/usr/bin/mh/inc", "-file",   folder.Path("mailbox"),
                                     "+inbox",          "-silent", "-notruncate"};
  if (index && !Run(inc)) return state.SkipWithError("nmh is not installed");
  for (auto _ : state)
    if (!Run(index ? std::vector<std::string>{"notmuch", "new", "--no-hooks", "--quiet"} : inc))
      return state.SkipWithError("nmh or notmuch is not installed");
  state.SetItemsProcessed(state.iterations() * messages);
}
BENCHMARK(BM_OthersTakeMailbox)
    ->ArgNames({"messages", "notmuch"})
    ->Args({50000, 0})
    ->Args({50000, 1})
    ->Iterations(1)
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime();

}  // namespace
}  // namespace items
