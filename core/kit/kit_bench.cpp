/*
 * Measures KitCompress and KitExpand on long, short and nearly incompressible texts. Each
 * benchmark prepares its text before the timed loop and reports its speed in bytes of unpacked
 * text, so packing and unpacking can be compared.
 */
#include <benchmark/benchmark.h>

#include <filesystem>
#include <fstream>
#include <random>
#include <utility>

#include "core/kit/compressor.h"

namespace core {
namespace {

// Depends on a directory that Debian and its relatives have; where it is missing, the iterator
// throws. The files come in no fixed order, so figures from different machines aren't quite
// comparable.
std::string EnglishText() {
  std::string text;
  for (const auto& entry : std::filesystem::directory_iterator("/usr/share/common-licenses")) {
    std::ifstream file(entry.path(), std::ios::binary);
    text.append(std::istreambuf_iterator<char>(file), {});
  }
  return text;
}

void Compress(benchmark::State& state) {
  const std::string text = EnglishText();
  for (auto _ : state) benchmark::DoNotOptimize(KitCompress(text));
  state.SetBytesProcessed(std::int64_t(text.size()) * state.iterations());
}
BENCHMARK(Compress)->Name("packing a long text");

void CompressShortTexts(benchmark::State& state) {
  const std::string text = EnglishText().substr(0, 2000);
  for (auto _ : state) benchmark::DoNotOptimize(KitCompress(text));
  state.SetBytesProcessed(std::int64_t(text.size()) * state.iterations());
}
BENCHMARK(CompressShortTexts)->Name("packing a text of 2 KB");

// A picture as it lies in a message: Base64 in lines.
void CompressAttachment(benchmark::State& state) {
  constexpr std::string_view kDigits = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
  std::mt19937 random(1);
  std::string text;
  for (int line = 0; line < 20'000; ++line) {
    // Each digit carries 6 random bits in 8, so hardly more than a quarter can be saved. The text
    // has 20,000 lines of 78 bytes, 1,560,000 in all.
    for (int i = 0; i < 76; ++i) text += kDigits[random() % kDigits.size()];
    text += "\r\n";
  }
  for (auto _ : state) benchmark::DoNotOptimize(KitCompress(text));
  state.SetBytesProcessed(std::int64_t(text.size()) * state.iterations());
}
BENCHMARK(CompressAttachment)->Name("packing an attachment of 1.6 MB");

void Expand(benchmark::State& state) {
  const std::string text = EnglishText(), packed = KitCompress(text);
  for (auto _ : state) {
    std::string_view left = packed;
    // Gives the whole packed text at the first call and an empty piece at later ones.
    auto read = [&] { return std::optional(std::exchange(left, {})); };
    // Looks at a piece without keeping it, so that storing the text isn't measured.
    auto write = [&](std::string_view piece) { benchmark::DoNotOptimize(piece); };
    benchmark::DoNotOptimize(KitExpand(read, write));
  }
  state.SetBytesProcessed(std::int64_t(text.size()) * state.iterations());
}
BENCHMARK(Expand)->Name("unpacking a long text");

}  // namespace
}  // namespace core
