/*
 * Feeds short host outputs to an EscapeInterpreter and compares the screen, the attributes, the
 * answers and the history with the expected ones. Session gives the interpreter a history of its
 * own and turns the screen into one string, so that a case is just an input and a text. The last
 * test sends random characters instead and checks only that the cursor stays within bounds.
 */
#include "duvariv/tools/terminal/escape_interpreter.h"

#include <gtest/gtest.h>

#include <random>

namespace duvariv {
namespace {

// In the tests' texts "~" stands for ESC.
struct Session {
  explicit Session(std::string_view output, Emulation emulation = Emulation::kVt100) : terminal(emulation, history) {
    Put(output);
  }
  void Put(std::string_view output) {
    // A real tilde can't be sent this way.
    for (const char c : output) terminal.Put(c == '~' ? kEscape : event::Of(static_cast<unsigned char>(c)));
  }
  // The lines down to the last one with text, parted by "/".
  std::string Shown() const {
    std::string shown;
    for (int row = 1; row <= TerminalScreen::kRows; ++row) shown += terminal.screen().Line(row).Text() + '/';
    // On a blank screen find_last_not_of gives npos, and adding 1 wraps it to 0, which makes the
    // result empty.
    return shown.substr(0, shown.find_last_not_of('/') + 1);
  }

  // Each member refers to the one before it, so they must be declared in this order.
  LineStore lines;
  TelnetLineStore history{lines};
  EscapeInterpreter terminal;
};

TEST(EscapeInterpreter, DrawsWhatTheHostMeans) {
  using enum Emulation;
  struct Case {
    std::string output, shown;
    Emulation emulation = kVt100;
  };
  // In the first case x lands on row 2, column 3, and leaves the cursor in column 4. One row up, y
  // goes to column 4 and the cursor to 5, and two back puts z in column 3.
  const Case cases[] = {
      {"~[2;3Hx~[Ay~[2Dz", "  zy/  x"},
      {"~[;5Hx~[3Hy", "    x//y"},
      {"abcdef~[3D~[K\r\n123~[2D~[1K", "abc/  3"},
      {"one\r\ntwo\r\nsix~[2;2H~[J", "one/t"},
      {"abcdef\r~[2P~[4hXY~[4lZ", "XYZdef"},
      {"a\r\nb\r\nc\r\nd~[2;3r~[3H\nx", "a/c/x/d"},
      {"a\r\nb\r\nc\r\nd~[2;3r~[2H~Mx", "a/x/b/d"},
      {"a\r\nb\r\nc~[2H~[L~[H~[M", "/b/c"},
      {"~[3;5r~[?6hx~[9By", "//x// y"},
      {"~[10;5rx~[0;0r~[ry", "y"},
      {"\ta~[3g\r~[3C~H\r\tb", "   b    a"},
      {"~[2;2f~7~[Hx~8y", "x/ y"},
      {"~(0q~7~(Bq~8q", "--"},
      {"~)0\016lqk\017lqk~(A#", "+-+lqk\xa3"},
      {std::string(80, 'x') + "y", std::string(80, 'x') + "/y"},
      {std::string(80, 'x') + "~[m~[K\r\ny", std::string(80, 'x') + "/y"},
      {std::string(80, 'x') + "\r\ny", std::string(80, 'x') + "//y", kAnsi},
      {"~[?7l" + std::string(80, 'x') + "y", std::string(79, 'x') + "y"},
      {"~#6" + std::string(41, 'x'), std::string(40, 'x') + "/x"},
      {"old~[?3h~[1;200Hx", std::string(131, ' ') + "x"},
      {"~[?2004h$ ~[?1049;2004l~[?999999999999h", "$"},
      {"~[5x", "[5x"},
      {"~[300A", "[300A"},
      {"~[1\030m", "#m"},
      {"ab~[\r2Cx", "abx"},
      {"~[?2l~Y\"$x~Ay~<~[2Cz", "  z"},
      {"~Y\"$x~Ay~[A", "/     y[A/    x", kVt52},
      {"ab~[2Jc~[s~[2;2fd~[ue", "ce/ d", kAnsi},
      {"bc\r~[@a~[?2004h", "abc", kAnsi},
  };
  for (const Case& c : cases) {
    EXPECT_EQ(Session(c.output, c.emulation).Shown(), c.shown) << c.output;
  }
}

TEST(EscapeInterpreter, SetsSeveralAttributesAtOnce) {
  // 31 is known but ignored. In ESC [ ; 5 m the omitted parameter counts as 0 and clears the
  // attributes before 5 sets blinking.
  const Session session("~[1;4;7;31ma~[;5mb~[mc");
  const std::vector<ScreenCell>& cells = session.terminal.screen().Line(1).cells;
  EXPECT_EQ(cells[0].attributes, attribute::kBold | attribute::kUnderline | attribute::kReverse);
  EXPECT_EQ(cells[1].attributes, attribute::kBlink);
  EXPECT_EQ(cells[2].attributes, 0);
}

TEST(EscapeInterpreter, AnswersInquiries) {
  // In origin mode row 2 is counted from the region's top, which is row 5, and the answer counts
  // likewise.
  Session session("~[5n~[c~[5;9r~[?6h~[2;7H~[6n");
  EXPECT_EQ(session.terminal.TakeAnswers(), "\x1b[0n\x1b[?6c\x1b[2;7R");
  session.Put("\r" + std::string(80, 'x') + "~[6n");
  EXPECT_EQ(session.terminal.TakeAnswers(), "\x1b[3;1R");
}

TEST(EscapeInterpreter, KeepsEachLineThatLeavesTheScreenOnce) {
  Session session("");
  std::string expected;
  for (int i = 1; i <= 60; ++i) expected += std::to_string(i) + "\r\n";
  session.Put(expected);
  session.terminal.screen().CopyToHistory();
  // CopyToHistory has already stored the lines on the screen, so erasing must add only the new
  // one.
  session.Put("last~[H~[J");
  EXPECT_EQ(session.lines.GetText(), expected + "last\r\n");
}

TEST(EscapeInterpreter, KeepsItsCursorOnTheScreenWhateverComes) {
  constexpr std::string_view kAlphabet = "~~~~[[[[?;;0123456789#=()YABCDHJKLMPhlrmuf@78<x\n\t\b\016\377";
  std::mt19937 random(1);
  for (const Emulation emulation : {Emulation::kVt100, Emulation::kVt52, Emulation::kAnsi}) {
    Session session("", emulation);
    const TerminalScreen& screen = session.terminal.screen();
    for (int i = 0; i < 100'000; ++i) {
      session.Put(kAlphabet.substr(random() % kAlphabet.size(), 1));
      ASSERT_TRUE(screen.row() >= 1 && screen.row() <= TerminalScreen::kRows);
      // The limit is read from the row itself, since the sequences can change the width.
      ASSERT_TRUE(screen.column() >= 1 && screen.column() <= std::ssize(screen.Line(screen.row()).cells));
    }
  }
}

}  // namespace
}  // namespace duvariv
