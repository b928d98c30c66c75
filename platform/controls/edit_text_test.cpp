/*
 * Checks the text model and the line layout without a window. The undo test makes one history,
 * walks it back to the start and forward again, and compares the text at each stop. The layout
 * tests give characters a width of 1, so wrap widths can be read as character counts.
 */
#include "platform/controls/edit_text.h"

#include <gtest/gtest.h>

#include "platform/controls/edit_lines.h"

namespace {

TEST(EditText, WordsStartAndEndWhereUsersExpect) {
  EditText text;
  // Words start at 0, 5, 8, 14, 16, 18 and 21; the comma is at 12, the point at 15 and the CR LF
  // at 19 and 20. Signs are stops of their own, so "3.5" has three.
  text.SetText("Caf\xE9 au lait, 3.5 l\r\nsecond");
  struct {
    size_t from, next, previous;
  } cases[] = {{0, 5, 0},    {2, 5, 0},    {5, 8, 0},    {8, 12, 5},   {12, 14, 8},
               {14, 15, 12}, {18, 19, 16}, {19, 21, 18}, {21, 27, 19}, {27, 27, 21}};
  for (auto& c : cases) {
    EXPECT_EQ(text.NextWord(c.from), c.next) << c.from;
    EXPECT_EQ(text.PreviousWord(c.from), c.previous) << c.from;
  }
  EXPECT_EQ(text.WordAt(1), (TextRange{0, 5}));
  EXPECT_EQ(text.WordAt(19), (TextRange{18, 19})) << "behind the line's last character";
  EXPECT_EQ(text.Next(19), 21u) << "CR LF is one step";
  text.Select(20, 20);
  EXPECT_EQ(text.Caret(), 19u) << "never between CR and LF";
}

TEST(EditText, TypingIsUndoneWordByWord) {
  EditText text;
  text.SetText("ab");
  text.Select(2, 2);
  for (char c : std::string(" one two")) text.Replace({&c, 1}, EditText::Step::kTyping);
  // Replaces "b o" with "X", giving "aXne two" with the caret at 2.
  text.Select(1, 4);
  text.Replace("X", EditText::Step::kOther);
  // Two deletions backwards, of "X" and then "a", join into one step. That makes four steps in
  // all: two typed words, the replacement and this.
  for (int i = 0; i < 2; ++i) {
    text.Select(text.Previous(text.Caret()), text.Caret());
    text.Replace("", EditText::Step::kDeleting);
  }
  const char* states[] = {"ne two", "aXne two", "ab one two", "ab one", "ab"};
  EXPECT_EQ(text.Text(), states[0]);
  for (int i = 1; i < 5; ++i) {
    ASSERT_TRUE(text.Undo());
    EXPECT_EQ(text.Text(), states[i]);
  }
  EXPECT_FALSE(text.Undo());
  for (int i = 3; i >= 0; --i) {
    ASSERT_TRUE(text.Redo());
    EXPECT_EQ(text.Text(), states[i]);
  }
  text.Undo();
  text.Replace("!", EditText::Step::kTyping);
  EXPECT_FALSE(text.CanRedo()) << "a new change ends the other future";
}

TEST(EditLines, WrapBehindBlanksAndInsideLongWords) {
  CharWidths widths;
  widths.width.fill(1);
  widths.tab = 4;
  auto lay = [&](std::string_view text, int wrap) {
    EditLines lines;
    lines.Lay(text, widths, wrap, false);
    std::vector<std::string_view> out;
    for (int i = 0; i < lines.Count(); ++i) out.push_back(text.substr(lines.Start(i), lines.End(i) - lines.Start(i)));
    return out;
  };
  using Lines = std::vector<std::string_view>;
  EXPECT_EQ(lay("one two three", 8), (Lines{"one two ", "three"}));
  EXPECT_EQ(lay("one two   three", 7), (Lines{"one two   ", "three"})) << "blanks hang over the edge";
  EXPECT_EQ(lay("a extraordinary b", 6), (Lines{"a ", "extrao", "rdinar", "y b"}));
  EXPECT_EQ(lay("full\r\n\r\nlf\nend\r\n", 4), (Lines{"full", "", "lf", "end", ""}));
  EXPECT_EQ(lay("ab\tc d", 0), (Lines{"ab\tc d"}));
  EXPECT_EQ(lay("abc", 1), (Lines{"a", "b", "c"}));
  EXPECT_EQ(lay("", 5), (Lines{""}));

  // What stands before a change is kept; the changed paragraph is laid anew, as its first line may fill up again.
  EditLines lines;
  // The first call wraps into "more " and "three", and position 8 starts "three". Laying must go
  // back to 3, the paragraph's start, because "more in" now fits one line of width 7.
  lines.Lay("a\r\nmore three\r\nx", widths, 8, false);
  lines.Lay("a\r\nmore in\r\nb\r\nx", widths, 8, false, 8);
  EXPECT_EQ(lines.Count(), 4);
  EXPECT_EQ(lines.Start(2), 12u);
  EXPECT_EQ(lines.Widest(), 7);

  lines.Lay("one two three\r\nx", widths, 8, false);
  // A position on a wrap belongs to the line that begins there; 13, before the CR, still belongs
  // to "three".
  EXPECT_EQ(lines.LineOf(8), 1);
  EXPECT_EQ(lines.LineOf(13), 1);
  EXPECT_EQ(lines.LineOf(15), 2);
  EXPECT_TRUE(lines.Wrapped(0));
  EXPECT_FALSE(lines.Wrapped(1));
  // The tab goes from 2 to the stop at 4, so it is 2 wide and the "c" ends at 5.
  EXPECT_EQ(WidthOf("ab\tc", widths), 5);
  EXPECT_EQ(BorderNear("ab\tc", widths, 2), 2u);
  EXPECT_EQ(BorderNear("ab\tc", widths, 99), 4u);
}

}  // namespace
