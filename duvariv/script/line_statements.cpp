/*
 * Sends text to the line, and searches what comes back for wanted texts or dotted addresses. Enter
 * writes the trace and starts the clock where there is one; Step looks again whenever it is called
 * and returns true when the statement is complete. WAIT, SELECT and FETCH share ConsumeUpToMatch,
 * which takes the searched text out of the runtime, so the next statement goes on behind the
 * match. SELECT and CASE steer through runtime.jump_target.
 */
#include "duvariv/script/line_statements.h"

#include <span>

#include "platform/base/socket.h"

namespace duvariv {
namespace {

// kNeedsMore means that the received text ended before the comparison was decided. The length
// counts for kMatches only.
struct Comparison {
  enum Result { kDiffers, kNeedsMore, kMatches } result = kDiffers;
  std::size_t length = 0;
};

// Digits at the very end may go on, unless the line has fallen quiet.
Comparison CompareAddress(std::string_view received, bool is_quiet) {
  constexpr std::size_t kGroups = 4, kMostDigits = 3;
  std::size_t at = 0;
  for (std::size_t group = 1;; ++group, ++at) {
    const std::size_t start = at;
    while (at < received.size() && at - start < kMostDigits && IsDigit(received[at])) ++at;
    const bool is_last = group == kGroups && at > start;
    if (at == received.size() && !(is_last && (is_quiet || at - start == kMostDigits))) return {Comparison::kNeedsMore};
    if (is_last) return {ParseDotted(received.substr(0, at)) ? Comparison::kMatches : Comparison::kDiffers, at};
    if (at == start || received[at] != '.') return {};
  }
}

Comparison CompareText(std::string_view received, std::string_view text) {
  for (std::size_t i = 0; i < text.size(); ++i) {
    if (i == received.size()) return {Comparison::kNeedsMore};
    if (received[i] != text[i] && !(received[i] == '\n' && text[i] == '\r')) return {};
  }
  return {Comparison::kMatches, text.size()};
}

struct Found {
  std::size_t index;
  std::string text;
};

// Consumes the received text up to the end of the first match, or as far as no match can begin in it.
std::optional<Found> ConsumeUpToMatch(ScriptRuntime& runtime, std::span<const std::string> texts) {
  const std::string_view received = runtime.received();
  std::size_t at = 0;
  // The earliest position wins, and there the first text in the list. A possible match that begins
  // earlier also holds back a complete one behind it: with "abcd" and "bc" wanted, "abc" waits for
  // the next byte.
  for (bool may_match = false; at < received.size(); ++at) {
    for (std::size_t i = 0; i < texts.size(); ++i) {
      const Comparison comparison = texts[i].empty() ? CompareAddress(received.substr(at), runtime.IsLineQuiet())
                                                     : CompareText(received.substr(at), texts[i]);
      if (comparison.result == Comparison::kMatches) {
        // Copied before Consume, since received is only a view.
        Found found{i, std::string(received.substr(at, comparison.length))};
        runtime.Consume(at + comparison.length);
        return found;
      }
      may_match = may_match || comparison.result == Comparison::kNeedsMore;
    }
    // With "login:" wanted, "xxlog" loses "xx" and keeps "log" for the next call.
    if (may_match) break;
  }
  runtime.Consume(at);
  return std::nullopt;
}

}  // namespace

void SendStatement::Enter(ScriptRuntime& runtime) {
  unsent_ = text_;
  if (runtime.IsLineReachable()) runtime.ScriptTrace("SEND", text_);
}

bool SendStatement::Step(ScriptRuntime& runtime) {
  if (!runtime.IsLineReachable()) return true;
  // The sizes are equal only until a part has gone out, so text that comes in meanwhile doesn't
  // hold up the rest.
  if (unsent_.size() == text_.size() && !runtime.IsLineQuiet()) return false;
  if (runtime.IsInPortMode()) {
    // The port takes the whole text in one write; without a port the statement fails.
    runtime.flags.failed = !runtime.port() || !runtime.port()->Write(text_);
    return true;
  }
  runtime.NoteSent(text_);
  runtime.line().SendToLine(unsent_);
  return unsent_.empty();
}

void DelayStatement::Enter(ScriptRuntime& runtime) {
  if (runtime.IsLineReachable()) runtime.ScriptTrace(WithSeconds("WAIT "));
  StartClock(runtime);
}

// successes_ is declared before texts_, so the size is read before the vector is moved.
MatchStatement::MatchStatement(unsigned seconds, std::vector<std::string> successes,
                               const std::vector<std::string>& failures)
    : TimedStatement(seconds), successes_(successes.size()), texts_(std::move(successes)) {
  texts_.insert(texts_.end(), failures.begin(), failures.end());
}

void MatchStatement::Enter(ScriptRuntime& runtime) {
  std::string trace = "MATCH";
  for (std::size_t i = 0; i < texts_.size(); ++i) trace += (i == successes_ ? " FAIL" : "") + runtime.Quote(texts_[i]);
  if (runtime.IsLineReachable()) runtime.ScriptTrace(trace);
  StartClock(runtime);
}

bool MatchStatement::Step(ScriptRuntime& runtime) {
  if (!runtime.IsLineReachable()) return true;
  // Searched before the clock is looked at, so a text that has just come in still counts after the
  // deadline.
  const std::optional<Found> found = ConsumeUpToMatch(runtime, texts_);
  if (found && found->index >= successes_)
    runtime.OnFailureText();
  else
    runtime.flags.failed = !found && IsTimeUp(runtime);
  return found || runtime.flags.failed;
}

void SelectStatement::AddCase(std::string text, Statement* body) {
  // Both lists grow together, since Step uses the index of the found text to pick its body.
  texts_.push_back(std::move(text));
  bodies_.push_back(body);
}

void SelectStatement::Enter(ScriptRuntime& runtime) {
  if (runtime.IsLineReachable()) runtime.ScriptTrace(WithSeconds("SELECT "));
  StartClock(runtime);
}

bool SelectStatement::Step(ScriptRuntime& runtime) {
  if (!runtime.IsLineReachable()) return true;
  if (const std::optional<Found> found = ConsumeUpToMatch(runtime, texts_)) {
    runtime.jump_target = bodies_[found->index];
    return true;
  }
  if (!IsTimeUp(runtime)) return false;
  runtime.ScriptTrace(WithSeconds("SELECT ") + " : timed out :", message_);
  runtime.ShowText(message_);
  runtime.flags.failed = true;
  return true;
}

void CaseStatement::Enter(ScriptRuntime& runtime) {
  if (text_ && runtime.jump_target != this) {  // the body of the case before has ended
    runtime.jump_target = select_.end();
    return;
  }
  // The jump has arrived. ENDSELECT also gets here when the last body simply ends.
  runtime.jump_target = nullptr;
  runtime.ScriptTrace(text_ ? "CASE" : "ENDSELECT", text_);
}

void FetchStatement::Enter(ScriptRuntime& runtime) {
  if (runtime.line().HasBuiltInScript()) runtime.ScriptTrace("FETCH", name_);
  StartClock(runtime);
}

bool FetchStatement::Step(ScriptRuntime& runtime) {
  if (!runtime.line().HasBuiltInScript()) return true;
  const std::string any_address;
  if (const std::optional<Found> found = ConsumeUpToMatch(runtime, {&any_address, 1})) {
    runtime.tcp_ip().*target_ = ParseDotted(found->text);
    runtime.ScriptTrace("FETCHed " + found->text);
    return true;
  }
  return runtime.flags.failed = IsTimeUp(runtime);
}

void ResetStatement::Enter(ScriptRuntime& runtime) {
  if (!runtime.IsInPortMode()) return;
  runtime.ScriptTrace(WithSeconds("RESET "));
  StartClock(runtime);
  if (runtime.port()) runtime.port()->SetDtr(false);
}

bool ResetStatement::Step(ScriptRuntime& runtime) {
  if (!runtime.IsInPortMode()) {
    runtime.line().EnterCallPhase();
    return true;
  }
  if (!IsTimeUp(runtime)) return false;
  if (ModemPort* port = runtime.port()) {
    constexpr int kMostReads = 100;  // a modem that never stops talking doesn't hold the dialog up
    port->SetDtr(true);
    for (int i = 0; i < kMostReads && !port->Read().empty(); ++i) continue;
  }
  // Text from before the reset must not match a later WAIT.
  runtime.DropReceived();
  return true;
}

}  // namespace duvariv
