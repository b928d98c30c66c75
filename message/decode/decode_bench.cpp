/*
 * Times how a DecodeJob reads plain text while few or many incomplete files wait in it. The setup
 * posts first parts that never get their second, so the files stay in the job, and the timed loop
 * feeds an article of ordinary prose. The time should hardly grow with the argument, since
 * FeedLine offers the waiting files header lines only.
 */
#include <benchmark/benchmark.h>

#include "core/base/prompts.h"
#include "message/decode/decode_job.h"
#include "testkit/test_folder.h"

namespace message {
namespace {

class Silent : public Prompts, public Progress {
 public:
  Answer Show(const Alert&) override { return kCancel; }
  std::unique_ptr<Progress> ShowProgress(const std::string&, const std::string&) override { return nullptr; }
  std::optional<std::string> ChooseFile(const FileQuestion&) override { return {}; }
  void SetText(const std::string&) override {}
  void SetDone(std::uint64_t, std::uint64_t) override {}
  bool IsCancelled() override { return false; }
};

// A text of 10,000 lines while so many files wait for their second part.
void DecodeJobWithWaitingFiles(benchmark::State& state) {
  TestFolder folder;
  Silent silent;
  Prompts* former = SetPrompts(&silent);
  {
    DecodeLog log(folder.path());
    DecodeJob job(folder.path(), log, silent, [](DecodeJob::Article) {});
    // Each number gives a subject of its own, and the x keeps file1x from being the beginning of
    // file10x.
    for (int i = 0; i < state.range(0); ++i) {
      job.BeginArticle("file" + std::to_string(i) + "x (1/2)", 0);
      job.FeedLine("begin 644 a");
      job.FeedLine("#0V%T");
      job.EndArticle();
    }
    for (auto _ : state) {
      job.BeginArticle("text", 0);
      for (int i = 0; i < 10'000; ++i) job.FeedLine("The quick brown fox jumps over the lazy dog, part of a story.");
      job.EndArticle();
    }
  }
  // The global pointer must not outlive `silent`, a local.
  SetPrompts(former);
}
BENCHMARK(DecodeJobWithWaitingFiles)
    ->Name("decoding a text while # files wait for their second part")
    ->Arg(10)
    ->Arg(5'000);

}  // namespace
}  // namespace message
