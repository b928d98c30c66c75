/*
 * Runs a state machine over the host's output, one event at a time. Put lets controls act at once,
 * even in the middle of a sequence, and hands the sequence's own characters to Collect, which
 * fills sequence_ until the last one is in. Dispatch then looks the sequence up with
 * RunEscapeSequence, which acts on terminal_. Meanwhile collected_ keeps the characters after ESC,
 * so that ShowAsText can print a sequence that turns out to be malformed or unknown.
 */
#include "duvariv/tools/terminal/escape_interpreter.h"

#include <algorithm>

#include "core/base/text.h"

namespace duvariv {
namespace {

constexpr int kShiftOut = 14, kShiftIn = 15, kCancel = 24, kSubstitute = 26, kErrorMark = 127;
constexpr std::size_t kLongestSequence = 199, kMostParameters = 48;
constexpr int kTooLarge = 255;
constexpr int kPositionOffset = 31;  // of the VT52's rows and columns

}  // namespace

// Pending answers stay. A half-read sequence is dropped by the state alone, since the next ESC
// clears its remains.
void EscapeInterpreter::Reset(Emulation emulation) {
  terminal_.emulation = emulation;
  terminal_.screen.Reset();
  state_ = State::kText;
}

void EscapeInterpreter::Put(int output) {
  if (output == kEscape) {
    state_ = State::kEscape;
    collected_.clear();
    sequence_.table = 0;
    sequence_.parameters.clear();
    parameter_ = EscapeSequence::kOmitted;
  } else if (state_ != State::kText && (output == kCancel || output == kSubstitute)) {
    state_ = State::kText;
    Execute(kErrorMark);
  } else if (state_ == State::kText || output < ' ' || output >= event::kNewLine) {
    // A control inside a sequence leaves the state alone: in ESC [ CR 2 C the cursor returns to
    // the first column and then moves two to the right.
    Execute(output);
  } else {
    Collect(static_cast<char>(output));
  }
}

void EscapeInterpreter::Execute(int output) {
  TerminalScreen& screen = terminal_.screen;
  if (output >= ' ' && output < event::kNewLine) {
    screen.PutCharacter(static_cast<unsigned char>(output));
    // A VT100 holds back the wrap after a line's last column until more comes. The others wrap at
    // once, so CR LF after a full line leaves an empty one.
    if (terminal_.emulation != Emulation::kVt100) screen.FinishWrap();
    return;
  }
  switch (output < ' ' ? event::Of(static_cast<unsigned char>(output)) : output) {
    case event::kBackspace:
      return screen.MoveBy(0, -1);
    case event::kTab:
      return screen.Tab();
    case event::kLineFeed:
    case event::kVerticalTab:
    case event::kFormFeed:
      if (screen.modes.new_line) screen.CarriageReturn();
      return screen.Index();
    case event::kCarriageReturn:
      return screen.CarriageReturn();
    case event::kNewLine:
      screen.CarriageReturn();
      return screen.Index();
    case kShiftOut:
      if (terminal_.emulation == Emulation::kVt100) screen.ActivateSet(1);
      return;
    case kShiftIn:
      return screen.ActivateSet(0);
    case event::kEraseCharacter:
      screen.MoveBy(0, -1);
      return screen.DeleteCharacters(1);
    case event::kEraseLine:
      return screen.EraseInLine(TerminalScreen::Extent::kWhole);
  }
}

void EscapeInterpreter::Collect(char character) {
  // Past the limit, characters still count towards the sequence. They are only missing if it is
  // shown as text.
  if (collected_.size() < kLongestSequence) collected_ += character;
  switch (state_) {
    case State::kEscape:
      sequence_.final = character;
      if (character == '#' || character == '(' || character == ')') {
        state_ = State::kOneCharacter;
      } else if (character == 'Y') {
        state_ = State::kPosition;
      } else if (character == '[') {
        state_ = State::kBracket;
        sequence_.table = character;
      } else {
        Dispatch();
      }
      return;
    case State::kBracket:
      state_ = State::kParameters;
      // '?' and '=' pick a table only right after the bracket. Later on ReadParameter rejects
      // them.
      if (character != '?' && character != '=') return ReadParameter(character);
      sequence_.table = character;
      return;
    case State::kParameters:
      return ReadParameter(character);
    case State::kOneCharacter:
      sequence_.parameters.push_back(character);
      return Dispatch();
    case State::kPosition:
      // '"' is 34 and gives row 3; '$' is 36 and gives column 5.
      sequence_.parameters.push_back(static_cast<unsigned char>(character) - kPositionOffset);
      if (sequence_.parameters.size() == 2) Dispatch();
      return;
    case State::kText:
      return;
  }
}

// Today's programs set private modes with numbers in the thousands, whatever the terminal. Those count as unknown
// modes, and are ignored.
void EscapeInterpreter::ReadParameter(char character) {
  constexpr int kBase = 10;
  if (core::IsDigit(character)) {
    // The first digit turns kOmitted into 0. The cap keeps a long number from overflowing: 2004
    // goes 2, 20, 200, 255.
    parameter_ = std::min(std::max(parameter_, 0) * kBase + (character - '0'), kTooLarge);
    if (parameter_ == kTooLarge && sequence_.table != '?') ShowAsText();
    return;
  }
  if (character == ';') return AddParameter();
  if (const char upper = core::ToUpper(character); upper < '@' || upper > 'Z') return ShowAsText();
  // ESC [ H keeps an empty list, while ESC [ 5 ; H gets 5 and kOmitted.
  if (parameter_ != EscapeSequence::kOmitted || !sequence_.parameters.empty()) AddParameter();
  sequence_.final = character;
  Dispatch();
}

void EscapeInterpreter::AddParameter() {
  const int parameter = std::exchange(parameter_, EscapeSequence::kOmitted);
  if (sequence_.parameters.size() < kMostParameters) sequence_.parameters.push_back(parameter);
}

void EscapeInterpreter::Dispatch() {
  state_ = State::kText;
  const char final = sequence_.final;
  bool is_known = true;
  if (sequence_.parameters.size() > 1 && (final == 'h' || final == 'l' || final == 'm')) {
    // Rows made by Only() accept one parameter at most, so each is run by itself. An unknown one
    // makes the whole sequence appear as text, but the others have still taken effect.
    for (const int parameter : sequence_.parameters)
      is_known &= RunEscapeSequence({sequence_.table, final, {parameter}}, terminal_);
  } else {
    is_known = RunEscapeSequence(sequence_, terminal_);
  }
  if (!is_known) ShowAsText();
}

void EscapeInterpreter::ShowAsText() {
  state_ = State::kText;
  for (const char character : collected_) terminal_.screen.PutCharacter(static_cast<unsigned char>(character));
}

}  // namespace duvariv
