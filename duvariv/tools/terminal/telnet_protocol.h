// The client's side of a Telnet session, without a socket or a window.
//
//   received bytes -> Receive -> commands and options
//                             -> output events -> the terminal screen, or without an emulation the line store
//   typed keys     -> SendKey -> TakeOutput -> the host
#pragma once

#include <map>
#include <optional>
#include <string>
#include <string_view>

#include "duvariv/tools/terminal/escape_interpreter.h"
#include "duvariv/tools/terminal/option_state.h"
#include "duvariv/tools/terminal/telnet_codes.h"
#include "duvariv/tools/terminal/telnet_line_store.h"
#include "duvariv/tools/terminal/telnet_settings.h"

namespace duvariv {

class TelnetProtocol {
 public:
  static constexpr int kViewColumns = 81;  // at first; the last one is for the cursor

  // Each is asked once in a session.
  enum class Question { kNone, kUnexpectedEscape, kUnexpectedCommand };

  TelnetProtocol(const TelnetOptions& options, LineStore& lines) : options_(options), history_(lines) {}

  void Start();
  // Takes bytes from the front. It stops early when the user has to be asked; an answer that changes the emulation
  // comes by SetOptions, and then the rest is passed again.
  [[nodiscard]] Question Receive(std::string_view& bytes);
  void DiscardUntilDataMark() { discards_ = true; }
  void End();

  // Returns false, and sends nothing, while the history is being reviewed.
  [[nodiscard]] bool SendKey(char character);
  void SendCommand(telnet::Command command);
  std::string TakeOutput() { return std::exchange(output_, {}); }
  bool TakeBell() { return std::exchange(rings_, false); }

  const TelnetOptions& options() const { return options_; }
  void SetOptions(const TelnetOptions& options);
  void SetViewSize(int columns, int rows);
  void SetReview(bool on);
  bool IsReviewing() const { return is_reviewing_; }

  Emulation emulation() const { return terminal_ ? terminal_->emulation() : Emulation::kNvt; }
  const TerminalScreen* screen() const { return terminal_ ? &terminal_->screen() : nullptr; }
  const TelnetLineStore& history() const { return history_; }

 private:
  enum class State { kData, kCommand, kOption, kSubnegotiation, kSubnegotiationCommand };
  using Options = std::map<std::uint8_t, OptionState>;

  bool IsAsciiOnly() const { return options_.emulation == EmulationSetting::kAscii; }
  bool OffersTerminalType() const { return !IsAsciiOnly() && options_.emulation != EmulationSetting::kNvt; }
  Question QuestionBefore(std::uint8_t byte);
  void ReceiveByte(std::uint8_t byte);
  void ReceiveCommand(std::uint8_t command);
  void ReceiveData(std::uint8_t byte);
  void Show(int event);
  void ResetEmulation();
  void SwitchEmulation();
  bool IsBuffering() const;
  void Type(char character);
  void SendData(std::string_view bytes);

  // ---- telnet_protocol_options.cpp
  void OfferOptions();
  void ReceiveOption(std::uint8_t verb, std::uint8_t option);
  void ReceiveDo(std::uint8_t option);
  void ReceiveSubnegotiation();
  void Negotiate(Options& side, std::uint8_t option, OptionState::Input input);
  void SendOption(telnet::Command verb, std::uint8_t option);
  void SendSubnegotiation(telnet::Option option, std::string_view data);
  void SendTerminalType();
  void SendStatus();
  void SendWindowSize();

  TelnetOptions options_;
  TelnetLineStore history_;
  std::optional<EscapeInterpreter> terminal_;
  std::optional<Emulation> negotiated_;  // It comes into force before the next output.

  State state_ = State::kData;
  std::uint8_t verb_ = 0;
  std::string subnegotiation_;
  Options remote_{{telnet::kEcho, {}},
                  {telnet::kSuppressGoAhead, {}},
                  {telnet::kBinary, {}},
                  {telnet::kStatus, {}},
                  {telnet::kEndOfRecord, {}}};
  Options local_{{telnet::kTerminalType, {}},
                 {telnet::kBinary, {}},
                 {telnet::kWindowSize, {}},
                 {telnet::kStatus, {}},
                 {telnet::kSuppressGoAhead, {}}};
  std::size_t next_terminal_type_ = 0;
  std::pair<int, int> view_size_{kViewColumns, TerminalScreen::kRows};
  std::optional<std::pair<int, int>> sent_size_;

  std::uint8_t line_end_ = 0;  // a CR or LF that waits for its partner
  std::string typed_line_, output_;
  bool discards_ = false, rings_ = false, is_reviewing_ = false, refused_line_mode_ = false;
  bool asked_about_escape_ = false, asked_about_command_ = false;
};

}  // namespace duvariv
