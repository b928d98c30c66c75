/*
 * Dials, logs in and hangs up by exchanging text with the modem over the modules below. Connect
 * switches those to raw bytes, prepares the modem, dials, runs the login script and switches back.
 * Every wait for text goes through Await and NextByte, which also watch for an abort. Disconnect
 * uses the same path but has to get through even after an abort, for which it sets hanging_up_.
 */
#include "games/comms/line/modem_module.h"

#include <algorithm>
#include <thread>

#include "games/comms/line/login_script.h"
#include "games/comms/line/text_watch.h"

namespace games {
namespace {

using namespace std::chrono_literals;

constexpr std::string_view kWakeUp = "\rAT\r", kAttention = "at\r", kEscape = "+++";
constexpr std::string_view kOk = "OK", kError = "ERROR";
constexpr std::string_view kConnected = "CONNECT";
constexpr std::string_view kBusy = "BUSY", kNoCarrier = "NO CARRIER";
constexpr std::string_view kNoDialTone = "NO DIAL TONE", kStandardNoDialTone = "NO DIALTONE";

constexpr auto kWakeUpPause = 150ms, kCharacterPause = 20ms, kAbortInterval = 50ms;
constexpr auto kSettlePause = 1s, kEscapeGuard = 1s;
constexpr auto kSetUpTimeout = 3s, kCommandTimeout = 2s, kDialTimeout = 60s;
constexpr int kDialAttempts = 3;
constexpr std::size_t kLongestConnectDetails = 50;

LineClock::time_point After(Seconds time) {
  return LineClock::now() + std::chrono::duration_cast<LineClock::duration>(time);
}

// A line end in it would make the rest a command of its own.
bool IsPhoneNumber(std::string_view text) {
  // The unsigned type keeps bytes from 0x80 up from counting as negative, and so as control
  // characters.
  return !text.empty() && std::ranges::none_of(text, [](unsigned char c) { return c < ' '; });
}

}  // namespace

int CModemModule::Config(ConfigCode code, std::string_view text) {
  return code == ConfigCode::kDialUpEntry ? 0 : next().Config(code, text);
}

int CModemModule::Connect() {
  if (!IsPhoneNumber(settings_.phone_number) || next().Connect() != 0 || next().Ioctl(IoctlCode::kRawMode, true) != 0)
    return kDialFailed;
  const int result = Call();
  // Raw mode ends whatever the result of the call was, so a failed dial doesn't leave the lower
  // modules in it.
  next().Ioctl(IoctlCode::kRawMode, false);
  return result;
}

int CModemModule::Call() {
  if (const int result = Initialise(); result != kDialConnected) return result;
  if (const int result = Dial(); result != kDialConnected) return result;
  // Await has already consumed the word CONNECT, so only what follows is read. An answer of
  // "CONNECT 9600" gives back just that text.
  settings_.connect_text = std::string(kConnected) + RestOfLine();
  const auto await = [this](std::string_view prompt) { return Await({prompt}, kPromptTimeout).has_value(); };
  if (!RunLoginScript(settings_, await, [this](std::string_view reply) { return Send(reply); })) return kDialFailed;
  Rest(Pause(kSettlePause));
  // Rest ends early on an abort without saying so, hence this last look.
  return settings_.aborted() ? kDialFailed : kDialConnected;
}

int CModemModule::Initialise() {
  Rest(Pause(kWakeUpPause));
  SendSlowly(kWakeUp);
  // The answer isn't checked. A modem that stays silent only costs the time-out, and the set-up
  // string after it gives the real verdict.
  Await({kOk}, kSetUpTimeout);
  if (!settings_.init_string.empty()) {
    SendSlowly(settings_.init_string + "\r");
    const std::optional<std::string_view> answer = Await({kOk, kError}, kSetUpTimeout);
    // ERROR means the modem rejects the set-up string, while no answer at all is a plain failure.
    if (answer != kOk) return answer ? kDialBadSetup : kDialFailed;
  }
  SendSlowly(kAttention);
  Await({kOk}, kCommandTimeout);
  return kDialConnected;
}

int CModemModule::Dial() {
  // Only NO CARRIER leads to another attempt. The other answers return at once, and after the
  // third NO CARRIER the loop falls out to kDialNoCarrier.
  for (int attempt = 0; attempt < kDialAttempts; ++attempt) {
    if (!SendSlowly(settings_.dial_prefix + settings_.phone_number + "\r")) return kDialFailed;
    const std::optional<std::string_view> answer =
        Await({kConnected, kBusy, kNoCarrier, kNoDialTone, kStandardNoDialTone}, kDialTimeout);
    if (!answer) return kDialFailed;
    if (answer == kConnected) return kDialConnected;
    if (answer == kBusy) return kDialBusy;
    // What remains are the two spellings of a missing dial tone.
    if (answer != kNoCarrier) return kDialNoDialTone;
  }
  return kDialNoCarrier;
}

std::string CModemModule::RestOfLine() {
  const LineClock::time_point deadline = After(kCommandTimeout);
  std::string rest;
  while (rest.size() < kLongestConnectDetails) {
    const std::optional<char> byte = NextByte(deadline);
    if (!byte || byte == '\r' || byte == '\n') break;
    rest += *byte;
  }
  return rest;
}

int CModemModule::Disconnect() {
  if (!started_ || next().Ioctl(IoctlCode::kRawMode, true) != 0) return -1;
  // A modem heeds the escape only between two silences, so an abort must not cut them short.
  hanging_up_ = true;
  Rest(Pause(kEscapeGuard));
  Send(kEscape);
  Await({kOk}, kCommandTimeout);
  // SendSlowly gives up once an abort is set, so the hang-up commands go out through Send.
  Send(settings_.hang_up_string + "\r");
  Await({kOk}, kCommandTimeout);
  hanging_up_ = false;
  next().Ioctl(IoctlCode::kRawMode, false);
  return next().Disconnect();
}

bool CModemModule::SendSlowly(std::string_view text) {
  for (const char& character : text) {
    std::this_thread::sleep_for(Pause(kCharacterPause));
    // Looking for an abort before each character lets a long number be cut short.
    if (settings_.aborted() || !Send({&character, 1})) return false;
  }
  return true;
}

// Returns whichever text is completed first. With no texts nothing can match, so Rest uses this to
// read and drop bytes until the time is up.
std::optional<std::string_view> CModemModule::Await(std::initializer_list<std::string_view> texts, Seconds time) {
  const LineClock::time_point deadline = After(time);
  TextWatch watch(texts);
  while (const std::optional<char> byte = NextByte(deadline)) {
    if (const std::optional<std::string_view> text = watch.Feed(*byte)) return text;
  }
  return std::nullopt;
}

std::optional<char> CModemModule::NextByte(LineClock::time_point deadline) {
  while (LineClock::now() < deadline && (hanging_up_ || !settings_.aborted()) && next().Eof() == 0) {
    char byte = 0;
    const int count = next().Fetch({&byte, 1});
    if (count > 0) return byte;
    // A single wait lasts 50 ms at most, or less when the deadline is nearer, so that an abort is
    // noticed soon.
    if (count < 0 || next().Wait(std::min<Seconds>(deadline - LineClock::now(), kAbortInterval)) < 0) break;
  }
  return std::nullopt;
}

}  // namespace games
