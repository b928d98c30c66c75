/*
 * Builds rows from subjects in a table and compares the run found from the opened one with the run
 * expected.
 */
#include "mailapp/windows/boxes/posting_run.h"

#include <gtest/gtest.h>

#include <vector>

namespace mailapp {
namespace {

TEST(PostingRun, HasAllPartsOrNone) {
  struct Case {
    std::vector<std::string> subjects;  // "*" before one that has the writer's text
    std::size_t opened;
    std::optional<PostingRun> run;
  };
  // In the second case two postings have the same subject. From row 2 the walk up stops at once,
  // because that row has the writer's text, and the result is two rows from index 2.
  for (const auto& [subjects, opened, run] : std::initializer_list<Case>{
           {{"*Hello", "*a [1/3]", "a [2/3]", "a [3/3]", "*Bye"}, 2, PostingRun{1, 3}},
           {{"*a [1/2]", "a [2/2]", "*a [1/2]", "a [2/2]"}, 2, PostingRun{2, 2}},
           {{"*a [0/1]", "a [1/1]", "*Bye"}, 1, PostingRun{0, 2}},
           {{"*a [1/3]", "a [2/3]"}, 0, PostingRun{0, 2}},
           {{"a [2/3]", "a [3/3]"}, 0, {}},
           {{"*a [1/3]", "a [3/3]"}, 0, {}},
           {{"*a [1/2]", "b [2/2]"}, 1, {}},
           {{"*Hello"}, 0, {}},
       }) {
    std::vector<PostedRow> rows;
    // The comparison yields 1 for a leading "*", so substr drops just the mark.
    for (const std::string& subject : subjects)
      rows.push_back({message::ParsePartCounter(subject.substr(subject[0] == '*')), subject[0] == '*'});
    EXPECT_EQ(FindPostingRun(rows, opened), run) << testing::PrintToString(subjects);
  }
}

}  // namespace
}  // namespace mailapp
