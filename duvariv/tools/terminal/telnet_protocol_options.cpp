// The negotiation of Telnet options, and what their subnegotiations ask for.
#include <algorithm>
#include <climits>
#include <span>

#include "duvariv/tools/terminal/telnet_protocol.h"

namespace duvariv {
namespace {

using namespace telnet;
using Input = OptionState::Input;

struct TerminalType {
  std::string_view name;
  Emulation emulation;
};

// An automatic session offers all of them, the others those of their emulation.
constexpr TerminalType kTerminalTypes[] = {
    {"VT100", Emulation::kVt100},     {"DEC-VT100", Emulation::kVt100},
    {"DEC-VT102", Emulation::kVt100}, {"ANSI", Emulation::kAnsi},
    {"DEC-LA36", Emulation::kAnsi},   {"VT52", Emulation::kVt52},
    {"DEC-VT52", Emulation::kVt52},   {"NETWORK_VIRTUAL_TERMINAL", Emulation::kNvt},
    {"UNKNOWN", Emulation::kNvt},
};

std::span<const TerminalType> OfferedTypes(EmulationSetting setting) {
  if (setting == EmulationSetting::kAutomatic) return kTerminalTypes;
  const Emulation emulation = setting == EmulationSetting::kVt100  ? Emulation::kVt100
                              : setting == EmulationSetting::kVt52 ? Emulation::kVt52
                              : setting == EmulationSetting::kAnsi ? Emulation::kAnsi
                                                                   : Emulation::kNvt;
  return {std::ranges::find(kTerminalTypes, emulation, &TerminalType::emulation),
          static_cast<std::size_t>(std::ranges::count(kTerminalTypes, emulation, &TerminalType::emulation))};
}

}  // namespace

void TelnetProtocol::OfferOptions() {
  if (!options_.buffering || terminal_) {
    Negotiate(remote_, kSuppressGoAhead, Input::kEnable);
    Negotiate(remote_, kEcho, Input::kEnable);
  }
  if (OffersTerminalType()) Negotiate(local_, kTerminalType, Input::kEnable);
  Negotiate(local_, kWindowSize, Input::kEnable);
}

void TelnetProtocol::Negotiate(Options& side, std::uint8_t option, Input input) {
  if (IsAsciiOnly() && input == Input::kEnable) return;
  const bool is_ours = &side == &local_;
  const OptionState::Reply reply = side.at(option).Take(input);
  if (reply == OptionState::Reply::kAgree) SendOption(is_ours ? kWill : kDo, option);
  if (reply == OptionState::Reply::kRefuse) SendOption(is_ours ? kWont : kDont, option);
}

void TelnetProtocol::SendOption(Command verb, std::uint8_t option) {
  if (IsAsciiOnly()) return;
  SendCommand(verb);
  output_ += static_cast<char>(option);
}

void TelnetProtocol::ReceiveOption(std::uint8_t verb, std::uint8_t option) {
  if (verb == kDo) return ReceiveDo(option);
  Options& side = verb == kDont ? local_ : remote_;
  if (side.contains(option))
    Negotiate(side, option, verb == kWill ? Input::kPeerAgrees : Input::kPeerRefuses);
  else if (verb == kWill && option != kTimingMark)
    SendOption(kDont, option);
  if (verb == kDont && option == kWindowSize) sent_size_.reset();
}

// A host that was refused LINEMODE asks for a timing mark, and takes a WILL as the wish to type whole lines.
void TelnetProtocol::ReceiveDo(std::uint8_t option) {
  if (option == kTimingMark)
    return SendOption(!std::exchange(refused_line_mode_, false) || options_.buffering ? kWill : kWont, option);
  if (!local_.contains(option) || (option == kTerminalType && !OffersTerminalType())) {
    refused_line_mode_ |= option == kLineMode;
    return SendOption(kWont, option);
  }
  Negotiate(local_, option, Input::kPeerAgrees);
  if (option == kTerminalType) next_terminal_type_ = 0;
  if (option == kWindowSize) SendWindowSize();
}

void TelnetProtocol::ReceiveSubnegotiation() {
  if (subnegotiation_.size() < 2 || subnegotiation_[1] != kSend) return;
  if (subnegotiation_[0] == kTerminalType) SendTerminalType();
  if (subnegotiation_[0] == kStatus) SendStatus();
}

void TelnetProtocol::SendSubnegotiation(Option option, std::string_view data) {
  SendCommand(kSb);
  output_ += static_cast<char>(option);
  SendData(data);
  SendCommand(kSe);
}

// The last name is sent twice, which tells the host that the list has ended (RFC 1091).
void TelnetProtocol::SendTerminalType() {
  const std::span<const TerminalType> types = OfferedTypes(options_.emulation);
  const TerminalType& type = types[std::min(next_terminal_type_, types.size() - 1)];
  next_terminal_type_ = (next_terminal_type_ + 1) % (types.size() + 1);
  negotiated_ = type.emulation;
  SendSubnegotiation(kTerminalType, static_cast<char>(kIs) + std::string(type.name));
}

void TelnetProtocol::SendStatus() {
  std::string status{static_cast<char>(kIs)};
  for (const Option option : {kEcho, kSuppressGoAhead, kBinary, kStatus, kEndOfRecord})
    if (remote_[option].IsOn()) status += {static_cast<char>(kDo), static_cast<char>(option)};
  for (const Option option : {kTerminalType, kBinary, kWindowSize, kStatus, kSuppressGoAhead})
    if (local_[option].IsOn()) status += {static_cast<char>(kWill), static_cast<char>(option)};
  SendSubnegotiation(kStatus, status);
}

void TelnetProtocol::SendWindowSize() {
  if (!local_[kWindowSize].IsOn() || is_reviewing_ || IsAsciiOnly()) return;
  const int widest = static_cast<int>(options_.wrap ? options_.wrap : TelnetOptions::kUsualWrap);
  const std::pair size = terminal_ ? std::pair{screen()->columns(), TerminalScreen::kRows}
                                   : std::pair{std::clamp(view_size_.first - 1, 1, widest), view_size_.second};
  if (std::exchange(sent_size_, size) == size) return;
  std::string data;
  for (const int number : {size.first, size.second})
    data += {static_cast<char>(number >> CHAR_BIT), static_cast<char>(number)};
  SendSubnegotiation(kWindowSize, data);
}

}  // namespace duvariv
