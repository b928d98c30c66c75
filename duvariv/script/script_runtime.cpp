/*
 * Moves a script from statement to statement and stands between the statements and the line. What
 * is read goes into received_, which the statements search and consume, and into echo_, which is
 * masked and shown. NextStatement decides what follows a finished step: the next statement, a
 * jump's target, a new attempt from the repeat point, or the end. BeginAttempt resets what belongs
 * to one call; the repeat point outlives it.
 */
#include "duvariv/script/script_runtime.h"

#include <algorithm>
#include <utility>

#include "duvariv/script/strings.h"
#include "duvariv/shell/text/log.h"
#include "platform/base/resources.h"

namespace duvariv {

bool Statement::Skip(ScriptRuntime& runtime) { return runtime.pending_label.has_value(); }

ScriptRuntime::ScriptRuntime(StatementList statements, Secrets secrets, Surroundings surroundings)
    : statements_(std::move(statements)), secrets_(std::move(secrets)), around_(std::move(surroundings)) {}

// ---- From statement to statement

void ScriptRuntime::StartScript(bool trace) {
  traces_ = trace;
  reports_ = false;
  show_level_ = 0;
  repeat_.reset();
  BeginAttempt();
  EnterFrom(0);
}

// ClosePort comes first because it also clears port_mode_, and because the old port has to be
// closed before it is opened again. Port mode holds even when no port could be opened, so port()
// may be null in it.
void ScriptRuntime::BeginAttempt() {
  flags = {};
  received_.clear();
  echo_.clear();
  quiet_ticks_ = 0;
  has_sent_password_ = false;
  jump_target = nullptr;
  pending_label.reset();
  modem_setup = {};
  ClosePort();
  port_mode_ = true;
  port_ = line().OpenModemPort();
  line().ReadLine();  // what the last attempt left
}

void ScriptRuntime::Stop() {
  EndLogLine();
  current_.reset();
  ClosePort();
}

void ScriptRuntime::ClosePort() {
  port_.reset();
  port_mode_ = false;
}

void ScriptRuntime::EnterFrom(std::size_t index) {
  while (index < statements_.size() && statements_[index]->Skip(*this)) ++index;
  if (index < statements_.size()) {
    current_ = index;
    return statements_[index]->Enter(*this);
  }
  if (pending_label) Output(FormatRes(text::kJumpWithoutEnd, secrets_.Mask(*pending_label)), true);
  Stop();
}

// A statement that has failed isn't asked again: the call is being ended meanwhile.
bool ScriptRuntime::Step() {
  const bool is_complete = flags.failed || !current_ || statements_[*current_]->Step(*this);
  FlushEcho();
  return is_complete || flags.failed;
}

void ScriptRuntime::NextStatement(unsigned failure) {
  if (!current_) return;
  if (!flags.failed) {
    const auto target = std::ranges::find(statements_, jump_target, &std::unique_ptr<Statement>::get);
    return EnterFrom(jump_target ? static_cast<std::size_t>(target - statements_.begin()) : *current_ + 1);
  }
  // With REPEAT 3, the first failure leaves a count of 2, the second 1, and the third gives up,
  // which makes three calls. A count of 0 is never lowered and so never gets to 1.
  if (!repeat_ || flags.fatal) {
    Output(FormatRes(text::kScriptFailed, LoadString(failure)), true);
  } else if (repeat_->count == 1) {
    Output(FormatRes(text::kScriptGaveUp, LoadString(text::kTooManyRetries), LoadString(failure)), true);
    listener().OnTooManyRetries();
  } else {
    return Repeat();
  }
  Stop();
}

// Needs a current statement. Repeat goes on behind this index, so that REPEAT isn't entered again
// and doesn't set its count anew.
void ScriptRuntime::SetRepeatPoint(unsigned count) { repeat_ = {*current_, count, show_level_, reports_}; }

void ScriptRuntime::Repeat() {
  if (repeat_->count > 0) --repeat_->count;
  ScriptTrace(LoadString(text::kRepeating));
  show_level_ = repeat_->show_level;
  reports_ = repeat_->reports;
  BeginAttempt();
  listener().OnNewAttempt();
  EnterFrom(repeat_->index + 1);
}

// ---- The line's text

void ScriptRuntime::ReadLine() {
  constexpr std::size_t kMostReceived = 30'000;
  const std::string text = port_ ? port_->Read() : line().ReadLine();
  quiet_ticks_ = text.empty() ? std::min(quiet_ticks_ + 1, kQuietTicks) : 0;
  received_ += text;
  echo_ += text;
  if (received_.size() > kMostReceived) Consume(received_.size() - kMostReceived);
}

void ScriptRuntime::Consume(std::size_t count) { received_.erase(0, count); }

void ScriptRuntime::DropReceived() {
  received_.clear();
  quiet_ticks_ = kQuietTicks;
}

// Masking changes a text only if a secret stands in it, so a difference means that one was sent.
// This stays noted until the next attempt.
void ScriptRuntime::NoteSent(std::string_view text) {
  has_sent_password_ = has_sent_password_ || secrets_.Mask(text) != text;
}

void ScriptRuntime::OnFailureText() {
  flags = {.failed = true, .fatal = has_sent_password_};
  if (has_sent_password_) Output(LoadString(text::kLoginRefused) + "\n", true);
}

// ---- What is shown

void ScriptRuntime::FlushEcho() {
  // The unsettled tail waits in echo_ for a later flush. The settled part is dropped even when it
  // isn't shown, so hidden text doesn't turn up later.
  const std::size_t settled = secrets_.SettledLength(echo_);
  if (settled > 0 && (show_level_ >= 0 || traces_)) {
    const std::string masked = secrets_.Mask(std::string_view(echo_).substr(0, settled));
    listener().ShowEcho(masked);
    if (reports_ || traces_) {
      LogPrint(masked);
      is_log_mid_line_ = !masked.ends_with('\n');
    }
  }
  echo_.erase(0, settled);
}

void ScriptRuntime::Output(std::string_view masked, bool to_log) {
  listener().ShowLine(masked);
  if (!to_log) return;
  EndLogLine();
  LogPrint(masked);
}

void ScriptRuntime::EndLogLine() {
  if (std::exchange(is_log_mid_line_, false)) LogPrint("\n");
}

void ScriptRuntime::ShowText(std::string_view text) { Output(secrets_.Mask(text) + "\n", reports_ || traces_); }

std::string ScriptRuntime::Quote(std::string_view argument) const {
  // A sign's place in kSpecial is that of its letter in kShown. Other unprintable bytes become two
  // hex digits, such as 1B.
  constexpr std::string_view kSpecial = "\t\n\r\"\\", kShown = "tnr\"\\";
  std::string quoted = " \"";
  // Masks before it escapes, as an escaped password would no longer be recognised.
  for (const char c : secrets_.Mask(argument)) {
    if (const std::size_t special = kSpecial.find(c); special != kSpecial.npos)
      quoted += {'\\', kShown[special]};
    else if (c >= ' ' && c <= '~')
      quoted += c;
    else
      FormatInto(quoted, "\\%1!02X!", static_cast<unsigned>(static_cast<unsigned char>(c)));
  }
  return quoted + '"';
}

void ScriptRuntime::ScriptTrace(std::string_view text, std::optional<std::string_view> argument) {
  if (traces_) Output(std::string(text) + (argument ? Quote(*argument) : "") + "\n", true);
}

// Flushes first, so that what has already arrived is treated by the old level.
void ScriptRuntime::Show(bool on) {
  FlushEcho();
  show_level_ += on ? 1 : -1;
}

void ScriptRuntime::Report(bool on) {
  FlushEcho();
  reports_ = on;
}

}  // namespace duvariv
