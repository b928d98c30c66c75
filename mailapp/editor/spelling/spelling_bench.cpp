#include <benchmark/benchmark.h>

#include <fstream>
#include <random>

#include "mailapp/editor/spelling/text_spell_checker.h"
#include "outside/speller/speller.h"

namespace mailapp {
namespace {

// Lines of words drawn evenly from the whole dictionary, which is far harder than real text. One in fifty is wrong.
void FillWithWords(TextModel& text, std::size_t size) {
  std::vector<std::string> words;
  std::ifstream dictionary("/usr/share/hunspell/en_GB.dic");
  for (std::string line; std::getline(dictionary, line);) {
    line = line.substr(0, line.find_first_of("/\t"));
    if (!line.empty() && std::ranges::all_of(line, [](char c) { return c >= 'a' && c <= 'z'; })) words.push_back(line);
  }
  std::mt19937 random(1);
  while (!words.empty() && text.size() < size) {
    std::string line;
    while (line.size() < 64) line += words[random() % words.size()] + (random() % 50 == 0 ? "xq " : " ");
    text.InsertLine(line);
  }
}

void MarkWholeText(benchmark::State& state) {
  TextModel text;
  FillWithWords(text, std::size_t(state.range(0)) << 20);
  TextSpellChecker checker(text);
  for (auto _ : state) {
    state.PauseTiming();
    text.SetSpellMark(kWholeText, SpellMark::kNone);
    outside::Speller::UnloadAll();  // It remembers its answers.
    outside::Speller::Get(kBritishEnglish);
    state.ResumeTiming();
    checker.MarkWholeText();
  }
}
BENCHMARK(MarkWholeText)->Name("checking the spelling of # MB")->ArgName("megabytes")->Arg(1)->Arg(10);

}  // namespace
}  // namespace mailapp
