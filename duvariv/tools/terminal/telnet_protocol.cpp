/*
 * Sits between the connection and the display. Receive runs the host's bytes through a state
 * machine that takes out commands, options and subnegotiations; the rest goes through ReceiveData
 * to Show, which feeds terminal_ if there is one and history_ if not. In the other direction
 * SendKey gathers typed characters in typed_line_, which go to output_ as do answers and commands.
 * A new emulation waits in negotiated_ until SwitchEmulation takes it up, before the next output
 * is shown.
 */
#include "duvariv/tools/terminal/telnet_protocol.h"

namespace duvariv {
namespace {

constexpr std::size_t kLongestSubnegotiation = 51, kLongestTypedLine = 254;
constexpr char kSevenBits = 0x7F;

}  // namespace

void TelnetProtocol::Start() {
  ResetEmulation();
  OfferOptions();
}

void TelnetProtocol::End() {
  // No byte will follow to settle what a held CR or LF means.
  if (line_end_) Show(event::Of(std::exchange(line_end_, 0)));
  if (terminal_) terminal_->screen().CopyToHistory();
  history_.MarkEndOfSession();
  is_reviewing_ = true;
}

// ---- Receiving

TelnetProtocol::Question TelnetProtocol::Receive(std::string_view& bytes) {
  Question question = Question::kNone;
  for (; !bytes.empty(); bytes.remove_prefix(1)) {
    const auto byte = static_cast<std::uint8_t>(bytes.front());
    question = QuestionBefore(byte);
    // The byte stays in `bytes`. The next call starts with it and doesn't ask again, since the
    // flag is set by then.
    if (question != Question::kNone) break;
    ReceiveByte(byte);
  }
  history_.Flush();
  if (terminal_) SendData(terminal_->TakeAnswers());
  SendWindowSize();
  return question;
}

TelnetProtocol::Question TelnetProtocol::QuestionBefore(std::uint8_t byte) {
  if (state_ != State::kData) return Question::kNone;
  // The exchange comes last, so the flag is set only when the question is really asked.
  if (byte == telnet::kIac && IsAsciiOnly() && !std::exchange(asked_about_command_, true))
    return Question::kUnexpectedCommand;
  // An emulation that waits in negotiated_ counts already, since it will be in force when the byte
  // is shown.
  if (byte == kEscape && negotiated_.value_or(emulation()) == Emulation::kNvt && !IsAsciiOnly() && !discards_ &&
      !std::exchange(asked_about_escape_, true))
    return Question::kUnexpectedEscape;
  return Question::kNone;
}

void TelnetProtocol::ReceiveByte(std::uint8_t byte) {
  switch (std::exchange(state_, State::kData)) {
    case State::kData:
      if (byte != telnet::kIac || IsAsciiOnly()) return ReceiveData(byte);
      state_ = State::kCommand;
      return;
    case State::kCommand:
      return ReceiveCommand(byte);
    case State::kOption:
      return ReceiveOption(verb_, byte);
    case State::kSubnegotiation:
      state_ = State::kSubnegotiationCommand;
      if (byte == telnet::kIac) return;
      break;
    case State::kSubnegotiationCommand:
      // Any byte but SE joins the data, so IAC IAC adds a single 255.
      if (byte == telnet::kSe) return ReceiveSubnegotiation();
      break;
  }
  state_ = State::kSubnegotiation;
  // Bytes past the limit are dropped, but the state holds until IAC SE.
  if (subnegotiation_.size() < kLongestSubnegotiation) subnegotiation_ += static_cast<char>(byte);
}

void TelnetProtocol::ReceiveCommand(std::uint8_t command) {
  switch (command) {
    case telnet::kIac:
      return ReceiveData(command);
    case telnet::kWill:
    case telnet::kWont:
    case telnet::kDo:
    case telnet::kDont:
      verb_ = command;
      state_ = State::kOption;
      return;
    case telnet::kSb:
      subnegotiation_.clear();
      state_ = State::kSubnegotiation;
      return;
    case telnet::kDataMark:
      discards_ = false;
      return;
    case telnet::kEraseCharacter:
      return Show(event::kEraseCharacter);
    case telnet::kEraseLine:
      return Show(event::kEraseLine);
    case telnet::kEor:
      if (remote_[telnet::kEndOfRecord].IsOn()) Show(event::kNewLine);
      return;
  }
}

void TelnetProtocol::ReceiveData(std::uint8_t byte) {
  SwitchEmulation();
  // A terminal and binary mode get CR and LF as they come. Only the plain case below pairs them.
  if (terminal_ || remote_[telnet::kBinary].IsOn()) return Show(event::Of(byte));
  if (discards_) return;
  const bool is_line_end = byte == '\r' || byte == '\n';
  // A CR or LF is held until the next byte. CR LF and LF CR become one kNewLine, CR NUL becomes a
  // plain CR, and CR CR LF a CR and a kNewLine.
  if (const std::uint8_t waiting = std::exchange(line_end_, 0)) {
    if (is_line_end && byte != waiting) return Show(event::kNewLine);
    Show(event::Of(waiting));
  }
  if (is_line_end)
    line_end_ = byte;
  else if (byte != 0)
    Show(event::Of(byte));
}

void TelnetProtocol::Show(int output) {
  SwitchEmulation();
  rings_ |= output == event::kBell;
  if (terminal_) return terminal_->Put(output);
  const bool leaves_column = output == event::kNewLine || output == event::kFormFeed ||
                             output == event::kCarriageReturn || output == event::kEraseLine;
  // Wraps before the character that doesn't fit. With a wrap of 80 the 81st starts a new line, and
  // a kNewLine after the 80th adds no empty one.
  if (!IsAsciiOnly() && options_.wrap != 0 && history_.column() >= options_.wrap && !leaves_column)
    history_.Put(event::kNewLine);
  history_.Put(output);
}

// ---- The emulation

void TelnetProtocol::SetOptions(const TelnetOptions& options) {
  // The exchange returns the old options, while ResetEmulation reads the new ones.
  if (std::exchange(options_, options).emulation != options.emulation) ResetEmulation();
  SendWindowSize();
}

void TelnetProtocol::ResetEmulation() {
  switch (options_.emulation) {
    case EmulationSetting::kAutomatic:
      break;
    case EmulationSetting::kVt100:
      negotiated_ = Emulation::kVt100;
      break;
    case EmulationSetting::kVt52:
      negotiated_ = Emulation::kVt52;
      break;
    case EmulationSetting::kAnsi:
      negotiated_ = Emulation::kAnsi;
      break;
    case EmulationSetting::kNvt:
    case EmulationSetting::kAscii:
      negotiated_ = Emulation::kNvt;
      Negotiate(local_, telnet::kTerminalType, OptionState::Input::kDisable);
      break;
  }
  next_terminal_type_ = 0;
  SwitchEmulation();
}

void TelnetProtocol::SwitchEmulation() {
  if (!negotiated_) return;
  const Emulation wanted = *negotiated_;
  negotiated_.reset();
  if (wanted == emulation()) return;
  if (wanted == Emulation::kNvt) {
    // The screen must be copied before the terminal goes. This relies on emulation() giving kNvt
    // while there is no terminal_.
    terminal_->screen().CopyToHistory();
    terminal_.reset();
    is_reviewing_ = false;
  } else if (terminal_) {
    terminal_->Reset(wanted);
  } else {
    terminal_.emplace(wanted, history_);
  }
}

// The cursor's line stays out of the history, since it is still being written.
void TelnetProtocol::SetReview(bool on) {
  is_reviewing_ = on && terminal_;
  if (is_reviewing_) terminal_->screen().CopyToHistory(screen()->row() - 1);
  SendWindowSize();
}

void TelnetProtocol::SetViewSize(int columns, int rows) {
  view_size_ = {columns, rows};
  SendWindowSize();
}

// ---- Sending

bool TelnetProtocol::SendKey(char character) {
  if (is_reviewing_) return false;
  int echo = event::Of(static_cast<unsigned char>(character));
  if (local_[telnet::kBinary].IsOn()) {
    Type(character);
    if (character == '\r' && terminal_ && screen()->modes.new_line) Type('\n');
  } else if (character == '\b') {
    echo = event::kEraseCharacter;
    // A character that is still unsent is simply taken back. Otherwise the host has to erase it.
    if (!typed_line_.empty())
      typed_line_.pop_back();
    else if (IsAsciiOnly() && !IsBuffering())
      Type(character);
    else
      SendCommand(telnet::kEraseCharacter);
  } else if (character == '\r') {
    echo = event::kNewLine;
    Type('\r');
    Type('\n');
  } else {
    // Without binary mode the eighth bit is cleared: 0xE1 is sent and echoed as 0x61, an "a".
    echo = event::Of(character & kSevenBits);
    Type(character & kSevenBits);
  }
  if (!remote_[telnet::kEcho].IsOn()) {
    Show(echo);
    history_.Flush();
  }
  return true;
}

bool TelnetProtocol::IsBuffering() const {
  return options_.buffering && !terminal_ &&
         !(remote_.at(telnet::kSuppressGoAhead).IsOn() && remote_.at(telnet::kEcho).IsOn());
}

void TelnetProtocol::Type(char character) {
  typed_line_ += character;
  // The range holds LF, VT, FF and CR, so the Enter key sends the buffered line.
  if (!IsBuffering() || (character >= '\n' && character <= '\r') || typed_line_.size() >= kLongestTypedLine)
    SendData(std::exchange(typed_line_, {}));
}

void TelnetProtocol::SendCommand(telnet::Command command) {
  // These two bytes bypass SendData, which would double the IAC.
  output_ += static_cast<char>(telnet::kIac);
  output_ += static_cast<char>(command);
}

void TelnetProtocol::SendData(std::string_view bytes) {
  // A count of 2 writes 255 twice, since a single one would start a command.
  for (const char byte : bytes) output_.append(static_cast<std::uint8_t>(byte) == telnet::kIac ? 2 : 1, byte);
}

}  // namespace duvariv
