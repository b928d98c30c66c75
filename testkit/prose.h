// The same long text for the benchmarks of the editor and of the widget that it is measured against.
#pragma once

#include <random>
#include <string>
#include <string_view>

namespace testkit {

// Paragraphs of about 400 characters, each ended as given.
inline std::string MakeProse(std::size_t size, std::string_view paragraph_end) {
  constexpr std::string_view kWords[] = {"the",   "moor",    "lies",   "under", "heather", "and",  "every",   "lark",
                                         "sings", "morning", "letter", "comes", "by",      "post", "writing", "news"};
  std::mt19937 random(1);
  std::string prose;
  while (prose.size() < size) {
    prose += "Today";
    for (int word = 0; word < 70; ++word) prose.append(" ").append(kWords[random() % std::size(kWords)]);
    prose.append(".").append(paragraph_end);
  }
  return prose;
}

}  // namespace testkit
