/*
 * Turns lines into bytes for a channel and back. Output gathers in output_, and Fill flushes it
 * before waiting, since the peer may need it to answer. ReadLine and ReadText ask reader_ first
 * and call Fill only when it has no whole line. Once result_ is no longer kDone, sending and
 * reading stop, except that ReadParting may still fetch a last line.
 */
#include "duvariv/net/session/dialogue.h"

#include <algorithm>

#include "core/base/text.h"
#include "duvariv/net/session/strings.h"
#include "message/header/quoting.h"
#include "platform/base/host_text.h"
#include "platform/base/resources.h"

namespace duvariv {

namespace {

constexpr std::size_t kBlockSize = 65536;
constexpr std::uint64_t kLongestReply = 1 << 20;  // Replies to commands that were sent ahead count together.
constexpr Seconds kBeforeIdleWork{1}, kForParting{5};
constexpr std::string_view kLineEnd = "\r\n";

}  // namespace

void Dialogue::SendLine(std::string_view line) { Put(line, message::OnOneLine(std::string(line))); }

void Dialogue::SendSecret(std::string_view line, std::string_view secret) {
  Put(std::string(line) + " " + std::string(secret), message::OnOneLine(std::string(line)) + " *****");
}

void Dialogue::Put(std::string_view line, std::string shown) {
  if (IsBroken()) return;
  if (!Windows1252FromUtf8(shown, &last_sent_)) last_sent_ = std::move(shown);  // logins leave in UTF-8
  channel_.Show("-> " + last_sent_);
  output_ += message::OnOneLine(std::string(line));
  output_ += kLineEnd;
  reader_.BeginReply();
}

// An imported line may hold a LF. Many peers take that for a line end, so it is sent as one.
bool Dialogue::SendTextLine(std::string_view line) {
  for (bool more = true; more && !IsBroken();) {
    const std::size_t end = line.find('\n');
    more = end != line.npos;
    // Each piece is checked for itself, as a lone dot would end the text: "a", a LF and ".b" leave
    // as the lines "a" and "..b".
    if (line.starts_with('.')) output_ += '.';
    output_ += line.substr(0, end);
    output_ += kLineEnd;
    if (more) line.remove_prefix(end + 1);
  }
  return output_.size() < kBlockSize ? !IsBroken() : Flush();
}

// Goes by SendLine, since SendTextLine would double the dot.
void Dialogue::EndText() { SendLine("."); }

bool Dialogue::Flush() {
  if (!IsBroken() && !output_.empty()) result_ = channel_.Send(output_, timeout_);
  // Cleared after a failure, too, as it can no longer be sent.
  output_.clear();
  return !IsBroken();
}

bool Dialogue::Drain() {
  if (Flush()) result_ = channel_.Drain(timeout_);
  return !IsBroken();
}

bool Dialogue::Fill() {
  if (!Flush()) return false;
  if (idle_work_) {
    // A first wait of at most a second. Its time-out isn't kept in result_, so the dialogue goes
    // on with the idle work and then the full wait.
    const Channel::Result result = channel_.Receive(reader_.Fill(), std::min(timeout_, kBeforeIdleWork));
    if (result != Channel::Result::kTimedOut) {
      result_ = result;
      return !IsBroken();
    }
    idle_work_();
  }
  result_ = channel_.Receive(reader_.Fill(), timeout_);
  return !IsBroken();
}

bool Dialogue::NextLine(std::string_view& line) {
  const bool is_whole = reader_.NextLine(line);
  // This breaks the dialogue even if the line is whole, and ReadLine then returns nothing.
  if (reader_.reply_size() > kLongestReply) Abandon();
  return is_whole;
}

std::optional<std::string> Dialogue::ReadLine(Echo echo) {
  std::string_view line;
  while (!IsBroken() && !NextLine(line)) Fill();
  if (IsBroken()) return std::nullopt;
  if (echo == Echo::kShow) ShowReceived(line);
  return std::string(line);
}

void Dialogue::EndWait(std::chrono::steady_clock::time_point since) {
  // Each Receive starts the timeout anew, so a peer that sends a little now and then is caught
  // only by this total.
  if (!IsBroken() && std::chrono::steady_clock::now() - since >= timeout_) result_ = Channel::Result::kTimedOut;
}

std::optional<std::string> Dialogue::ReadParting() {
  if (result_ != Channel::Result::kClosed) return std::nullopt;
  std::string_view line;
  // Receives directly, because Fill gives up at once on a broken dialogue.
  while (!reader_.NextLine(line))
    if (reader_.reply_size() > kLongestReply || channel_.Receive(reader_.Fill(), kForParting) != Channel::Result::kDone)
      return std::nullopt;
  ShowReceived(line);
  return std::string(line);
}

void Dialogue::ShowReceived(std::string_view line) { channel_.Show("<- " + std::string(line)); }

bool Dialogue::ReadText(const std::function<void(std::string_view line)>& take, Echo echo) {
  while (!IsBroken()) {
    std::string_view line;
    // The limit in NextLine isn't applied here, so a text may be longer than a reply.
    const PipeLineReader::Text text = reader_.NextTextLine(line);
    if (text == PipeLineReader::Text::kIncomplete) {
      Fill();
      continue;
    }
    if (echo == Echo::kShow || text == PipeLineReader::Text::kEnd) ShowReceived(line);
    if (text == PipeLineReader::Text::kEnd) return true;
    take(line);
  }
  return false;
}

std::string Dialogue::FailureText() const { return LoadString(TimedOut() ? text::kPeerTimedOut : text::kPeerClosed); }

std::string_view TakeWord(std::string_view& text) {
  auto skip_blanks = [&] {
    while (!text.empty() && core::IsBlank(text.front())) text.remove_prefix(1);
  };
  skip_blanks();
  const std::string_view word = text.substr(0, text.find_first_of(" \t"));
  text.remove_prefix(word.size());
  // Blanks behind the word go, too, so that a caller who loops until the text is empty doesn't get
  // an empty last word.
  skip_blanks();
  return word;
}

}  // namespace duvariv
