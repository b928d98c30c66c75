// Reads a host's output as a VT100, VT52 or ANSI terminal does, and drives a screen with it.
//
// A sequence that is malformed, or that the emulation doesn't know, is shown as text. escape_tables.cpp lists the
// known ones.
#pragma once

#include <string>
#include <utility>
#include <vector>

#include "duvariv/tools/terminal/emulation.h"
#include "duvariv/tools/terminal/terminal_screen.h"

namespace duvariv {

// What the sequences act on.
struct Terminal {
  TerminalScreen screen;
  Emulation emulation;  // The host can switch between VT100 and VT52.
  std::string answers;  // to the host's inquiries
};

struct EscapeSequence {
  static constexpr int kOmitted = -1;

  char table = 0;  // '[', '?' or '='; 0 for a plain ESC
  char final = 0;
  std::vector<int> parameters;

  // `usual` stands for a parameter that is omitted or 0.
  int Get(std::size_t index, int usual) const {
    return index < parameters.size() && parameters[index] > 0 ? parameters[index] : usual;
  }
};

// Returns false when the terminal doesn't know the sequence.
[[nodiscard]] bool RunEscapeSequence(const EscapeSequence& sequence, Terminal& terminal);

class EscapeInterpreter {
 public:
  EscapeInterpreter(Emulation emulation, TelnetLineStore& history) : terminal_{TerminalScreen(history), emulation} {}

  void Put(int event);
  void Reset(Emulation emulation);

  TerminalScreen& screen() { return terminal_.screen; }
  const TerminalScreen& screen() const { return terminal_.screen; }
  Emulation emulation() const { return terminal_.emulation; }
  std::string TakeAnswers() { return std::exchange(terminal_.answers, {}); }

 private:
  enum class State { kText, kEscape, kBracket, kParameters, kOneCharacter, kPosition };

  void Execute(int event);
  void Collect(char character);
  void ReadParameter(char character);
  void AddParameter();
  void Dispatch();
  void ShowAsText();

  Terminal terminal_;
  State state_ = State::kText;
  std::string collected_;
  EscapeSequence sequence_;
  int parameter_ = EscapeSequence::kOmitted;
};

}  // namespace duvariv
