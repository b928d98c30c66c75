// The escape sequences that each emulation knows. The first row that fits a sequence counts.
#include <climits>
#include <initializer_list>
#include <span>
#include <string_view>

#include "duvariv/tools/terminal/escape_interpreter.h"

namespace duvariv {
namespace {

using Extent = TerminalScreen::Extent;
using Sequence = const EscapeSequence&;
using Action = void (*)(Terminal&, Sequence);

// One bit for each emulation, so that a row can serve several. RunFrom shifts by the same values
// of Emulation to test them. Emulation::kNvt has no bit, since it runs without a Terminal.
enum Emulations : unsigned {
  kAnsi = 1 << static_cast<int>(Emulation::kAnsi),
  kVt52 = 1 << static_cast<int>(Emulation::kVt52),
  kVt100 = 1 << static_cast<int>(Emulation::kVt100),
  kAll = kAnsi | kVt52 | kVt100,
};

// The parameters that a row accepts. An omitted first one counts as 0.
struct Parameters {
  std::size_t most = SIZE_MAX;
  int lowest_first = INT_MIN, highest_first = INT_MAX;
};
// kOne and kTwo limit the count alone: kOne takes both ESC [ A and ESC [ 200 A, but not ESC [ 1 ;
// 2 A.
constexpr Parameters kAny, kOne{1}, kTwo{2};
// Both ends are included, and a sequence without parameters passes if the range holds 0. Only(0,
// 2) takes ESC [ K and ESC [ 2 K, but not ESC [ 3 K.
constexpr Parameters Only(int first, int last) { return {1, first, last}; }
constexpr Parameters Only(int value) { return Only(value, value); }

// `finals` lists single characters, each of which fits. A narrow row must stand above a wider one
// for the same final: if the kAny row for "hl" came first in kCsiTable, the Mode rows for VT100
// would never be reached.
struct Row {
  unsigned emulations;
  std::string_view finals;
  Parameters parameters;
  Action action;
};

// ---- Actions that several rows share

void Ignore(Terminal&, Sequence) {}
void Save(Terminal& t, Sequence) { t.screen.SaveCursor(); }
void Restore(Terminal& t, Sequence) { t.screen.RestoreCursor(); }
void ReverseIndex(Terminal& t, Sequence) { t.screen.ReverseIndex(); }
// ESC H brings no parameters and so goes to row 1, column 1. ESC Y brings two, which Collect has
// already turned into numbers from 1 up.
void Position(Terminal& t, Sequence s) { t.screen.MoveTo(s.Get(0, 1), s.Get(1, 1)); }
// The cast relies on the rows to keep the value in range. Those for VT100 accept 0 to 2, those for
// ANSI 0 for K and 2 for J, and VT52 sequences bring no parameter, which gives 0.
void EraseInLine(Terminal& t, Sequence s) { t.screen.EraseInLine(static_cast<Extent>(s.Get(0, 0))); }
void EraseInScreen(Terminal& t, Sequence s) { t.screen.EraseInScreen(static_cast<Extent>(s.Get(0, 0))); }

void Move(Terminal& t, Sequence s) {
  const int count = s.Get(0, 1);
  // Each axis has a letter for back and one for forward, and a final of the other axis gives 0.
  // ESC [ 2 D becomes MoveBy(0, -2).
  const auto step = [&](char back, char forward) { return s.final == back ? -count : s.final == forward ? count : 0; };
  t.screen.MoveBy(step('A', 'B'), step('D', 'C'));
}

// The member pointer is a template argument because an Action is a plain function pointer and
// can't carry it. 'h' sets the mode and another final clears it.
template <bool TerminalModes::*kMode>
void Mode(Terminal& t, Sequence s) {
  t.screen.modes.*kMode = s.final == 'h';
}
template <std::uint8_t kBit>
void Attribute(Terminal& t, Sequence) {
  t.screen.SetAttribute(kBit);
}
template <LineSize kSize>
void Size(Terminal& t, Sequence) {
  t.screen.SetLineSize(kSize);
}
// The final isn't looked at, so in kScreenModeTable h and l have the same effect.
template <int kColumns>
void Columns(Terminal& t, Sequence) {
  t.screen.SetColumns(kColumns);
}
// In a list, later parameters already run in the new emulation: in ESC [ ? 2 ; 7 l the 7 finds no
// VT52 row and is ignored.
template <Emulation kEmulation>
void Become(Terminal& t, Sequence) {
  t.emulation = kEmulation;
  // A set chosen in the old emulation would otherwise go on changing the letters.
  t.screen.DesignateSet(0, TerminalScreen::kAsciiSet);
  t.screen.ActivateSet(0);
  t.screen.SetColumns(TerminalScreen::kUsualColumns);
}

// Answers are appended, since one batch of output may hold several inquiries. Row 2, column 7
// gives ESC [ 2 ; 7 R.
void ReportPosition(Terminal& t, Sequence) {
  t.answers += "\x1b[" + std::to_string(t.screen.RowInRegion()) + ';' + std::to_string(t.screen.column()) + 'R';
}

// ---- The tables

// ESC x
constexpr Row kEscapeTable[] = {
    {kVt100, "D", kAny, [](Terminal& t, Sequence) { t.screen.Index(); }},
    {kVt100, "M", kAny, ReverseIndex},
    {kVt100, "E", kAny, [](Terminal& t, Sequence) { t.screen.CarriageReturn(), t.screen.Index(); }},
    {kVt100, "7", kAny, Save},
    {kVt100, "8", kAny, Restore},
    {kAll, "=>", kAny, [](Terminal& t, Sequence s) { t.screen.modes.application_keypad = s.final == '='; }},
    {kVt52, "<", kAny, Become<Emulation::kVt100>},
    {kVt100, "<", kAny, Ignore},
    {kVt100, "NO", kAny, [](Terminal& t, Sequence s) { t.screen.SingleShift(s.final == 'N' ? 2 : 3); }},
    {kVt100, "H", kAny, [](Terminal& t, Sequence) { t.screen.SetTabStop(true); }},
    {kVt100, "c", kAny, [](Terminal& t, Sequence) { t.screen.Reset(); }},
    {kAll, "Z", kAny, [](Terminal& t, Sequence) { t.answers += "\x1b/Z"; }},
    {kVt100, "()", kAny, [](Terminal& t, Sequence s) { t.screen.DesignateSet(s.final == ')', char(s.Get(0, 0))); }},
    {kVt100, "#", Only('8'), Ignore},
    {kVt100, "#", Only('3'), Size<LineSize::kDoubleTop>},
    {kVt100, "#", Only('4'), Size<LineSize::kDoubleBottom>},
    {kVt100, "#", Only('5'), Size<LineSize::kNormal>},
    {kVt100, "#", Only('6'), Size<LineSize::kDoubleWidth>},
    {kVt52, "ABCD", kAny, Move},
    {kVt52, "F", kAny, [](Terminal& t, Sequence s) { t.screen.DesignateSet(0, s.final); }},
    {kVt52, "G", kAny, [](Terminal& t, Sequence) { t.screen.DesignateSet(0, TerminalScreen::kAsciiSet); }},
    {kVt52, "HY", kAny, Position},
    {kVt52, "I", kAny, ReverseIndex},
    {kVt52, "J", kAny, EraseInScreen},
    {kVt52, "K", kAny, EraseInLine},
    {kVt52, "^_-WXV]", kAny, Ignore},
};

// ESC [ parameters x
constexpr Row kCsiTable[] = {
    {kVt100, "hl", Only(4), Mode<&TerminalModes::insert>},
    {kVt100, "hl", Only(20), Mode<&TerminalModes::new_line>},
    {kVt100, "hl", kAny, Ignore},
    {kAnsi, "l", Only(7), Mode<&TerminalModes::autowrap>},
    {kVt100 | kAnsi, "m", Only(0), [](Terminal& t, Sequence) { t.screen.ClearAttributes(); }},
    {kVt100 | kAnsi, "m", Only(1), Attribute<attribute::kBold>},
    {kVt100 | kAnsi, "m", Only(4), Attribute<attribute::kUnderline>},
    {kVt100 | kAnsi, "m", Only(5), Attribute<attribute::kBlink>},
    {kVt100 | kAnsi, "m", Only(7), Attribute<attribute::kReverse>},
    {kAnsi, "m", Only(8), Attribute<attribute::kHidden>},
    {kVt100 | kAnsi, "m", kAny, Ignore},
    {kVt100, "n", Only(5), [](Terminal& t, Sequence) { t.answers += "\x1b[0n"; }},
    {kVt100, "n", Only(6), ReportPosition},
    {kAnsi, "n", Only(6), Ignore},
    {kVt100, "r", kTwo, [](Terminal& t, Sequence s) { t.screen.SetRegion(s.Get(0, 1), s.Get(1, t.screen.kRows)); }},
    {kVt100 | kAnsi, "ABCD", kOne, Move},
    {kVt100 | kAnsi, "Hf", kTwo, Position},
    {kVt100, "c", Only(0), [](Terminal& t, Sequence) { t.answers += "\x1b[?6c"; }},
    {kVt100, "g", Only(3), [](Terminal& t, Sequence) { t.screen.ClearTabStops(); }},
    {kVt100, "g", Only(0), [](Terminal& t, Sequence) { t.screen.SetTabStop(false); }},
    {kVt100, "K", Only(0, 2), EraseInLine},
    {kAnsi, "K", Only(0), EraseInLine},
    {kVt100, "J", Only(0, 2), EraseInScreen},
    {kAnsi, "J", Only(2), [](Terminal& t, Sequence s) { EraseInScreen(t, s), t.screen.MoveTo(1, 1); }},
    {kVt100 | kAnsi, "P", kOne, [](Terminal& t, Sequence s) { t.screen.DeleteCharacters(s.Get(0, 1)); }},
    {kVt100, "L", kOne, [](Terminal& t, Sequence s) { t.screen.InsertLines(s.Get(0, 1)); }},
    {kVt100, "M", kOne, [](Terminal& t, Sequence s) { t.screen.DeleteLines(s.Get(0, 1)); }},
    {kVt100, "iyq@", kAny, Ignore},
    {kAnsi, "s", kAny, Save},
    {kAnsi, "u", kAny, Restore},
    {kAnsi, "@", Only(0), [](Terminal& t, Sequence) { t.screen.InsertNextCharacter(); }},
    {kAnsi, "pq", kAny, Ignore},
};

// ESC [ ? parameters x
constexpr Row kPrivateTable[] = {
    {kVt100, "hl", Only(1), Mode<&TerminalModes::application_cursor>},
    {kVt100, "l", Only(2), Become<Emulation::kVt52>},
    {kVt100, "h", Only(3), Columns<TerminalScreen::kWide>},
    {kVt100, "l", Only(3), Columns<TerminalScreen::kUsualColumns>},
    {kVt100, "hl", Only(5), Mode<&TerminalModes::reverse>},
    {kVt100, "hl", Only(6), [](Terminal& t, Sequence s) { t.screen.SetOriginMode(s.final == 'h'); }},
    {kVt100, "hl", Only(7), Mode<&TerminalModes::autowrap>},
    {kVt100, "hl", Only(25), Mode<&TerminalModes::cursor_visible>},
    {kVt100, "i", kOne, Ignore},
    {kVt100, "n", Only(15), [](Terminal& t, Sequence) { t.answers += "\x1b[?13n"; }},
};

// ESC [ = parameters x, and the same after a question mark
constexpr Row kScreenModeTable[] = {
    {kAnsi, "hl", Only(0, 1), Columns<TerminalScreen::kNarrow>},
    {kAnsi, "hl", Only(4, 5), Columns<TerminalScreen::kNarrow>},
    {kAnsi, "hl", Only(19), Columns<TerminalScreen::kNarrow>},
    {kAnsi, "hl", Only(2, 3), Columns<TerminalScreen::kUsualColumns>},
    {kAnsi, "hl", Only(6), Columns<TerminalScreen::kUsualColumns>},
    {kAnsi, "hl", Only(14, 18), Columns<TerminalScreen::kUsualColumns>},
    {kAnsi, "hl", Only(7), [](Terminal& t, Sequence) { t.screen.modes.autowrap = true; }},
};

// Returns false if no row fits, which makes the interpreter show the sequence. A row with Ignore
// counts as a fit, so its sequence has no effect and isn't shown either.
bool RunFrom(std::span<const Row> table, Sequence sequence, Terminal& terminal) {
  const int first = sequence.Get(0, 0);
  for (const Row& row : table) {
    const Parameters& accepted = row.parameters;
    // The shift binds before the &. For ESC [ 2 K in ANSI, the VT100 row fails on this bit and the
    // ANSI row below it on its range, which is 0 alone, so "[2K" appears as text.
    if (!(row.emulations & 1u << static_cast<int>(terminal.emulation)) ||
        row.finals.find(sequence.final) == row.finals.npos || sequence.parameters.size() > accepted.most ||
        first < accepted.lowest_first || first > accepted.highest_first)
      continue;
    row.action(terminal, sequence);
    return true;
  }
  return false;
}

}  // namespace

// In VT52, ESC [ A finds no row in kCsiTable and appears as text.
bool RunEscapeSequence(const EscapeSequence& sequence, Terminal& terminal) {
  switch (sequence.table) {
    case '[':
      return RunFrom(kCsiTable, sequence, terminal);
    case '?':
      // The last two tests accept private modes that have no row, so ESC [ ? 2004 h does nothing
      // and isn't shown. ReadParameter has cut its number to 255 by then.
      return RunFrom(kPrivateTable, sequence, terminal) || RunFrom(kScreenModeTable, sequence, terminal) ||
             sequence.final == 'h' || sequence.final == 'l';
    case '=':
      return RunFrom(kScreenModeTable, sequence, terminal);
    default:
      return RunFrom(kEscapeTable, sequence, terminal);
  }
}

}  // namespace duvariv
