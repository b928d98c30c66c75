// From the start of the program until its mail box is painted, with years of mail in it.
#include <benchmark/benchmark.h>

#include "items/transfer/mail_import.h"
#include "mailapp/shell/testing/application_fixture.h"

namespace mailapp {
namespace {

// Fills a mail box through a real import, then lets the benchmark start and stop the program on
// it.
class FullMailBox : public ApplicationFixture {
 public:
  using ApplicationFixture::Exit;
  using ApplicationFixture::Start;

  bool Fill(std::int64_t messages) {
    std::string mailbox;
    for (std::int64_t i = 0; i < messages; i++) {
      // In an mbox file a "From " line begins each message, and an empty line parts the headers
      // from the body.
      mailbox += "From cleo@example.org Tue Dec 15 10:00:00 1998\n";
      for (const std::string& line : HeaderOf("Letter " + std::to_string(i))) mailbox += line + "\n";
      mailbox += "\nHello\n\n";
    }
    folder.Write("all.mbox", mailbox);
    if (!Start()) return false;
    items::MailImport import(GetApp().installation());
    if (!import.Open(folder.Path("all.mbox"))) return false;
    while (import.ImportSome(box().box_id()) == items::MailImport::kMore) continue;
    // Leaves the program stopped, so that the first timed Start is a full one.
    return import.added() == messages && Exit();
  }

 private:
  void TestBody() override {}
};

void StartToPaintedList(benchmark::State& state) {
  FullMailBox program;
  if (!program.Fill(state.range(0))) return state.SkipWithError("The mail could not be imported.");
  for (auto _ : state) {
    const bool started = program.Start();
    // Exit is not timed, but must happen in each round before the next Start.
    state.PauseTiming();
    if (!started || !program.Exit()) state.SkipWithError("The program did not run.");
    state.ResumeTiming();
  }
}
// Real time is measured, so waiting for the disk counts, too.
BENCHMARK(StartToPaintedList)
    ->Name("start of LARKMOOR to the painted list of # messages")
    ->Arg(1000)
    ->Arg(100000)
    ->Iterations(5)
    ->UseRealTime();

}  // namespace
}  // namespace mailapp
