#include "duvariv/signup/sign_up_dialogue.h"

#include <algorithm>
#include <utility>

#include "core/base/text.h"
#include "duvariv/shell/text/log.h"
#include "duvariv/signup/price_list.h"
#include "duvariv/signup/strings.h"
#include "platform/base/resources.h"

namespace duvariv {
namespace {

using enum SignUpOutcome;

constexpr std::size_t kKeyLength = 4, kLongestUnfinishedLine = 24000;
constexpr std::size_t kLongestReply = 1 << 20;  // a longer text would take seconds to show

std::string_view From(std::string_view line, std::size_t start) { return line.substr(std::min(start, line.size())); }
std::string_view KeyOf(std::string_view line) { return line.substr(0, kKeyLength); }
std::string_view ValueOf(std::string_view line) { return From(line, kKeyLength + 1); }

}  // namespace

// ---- Requests

const SignUpFile* SignUpDialogue::FileOfStep() const {
  switch (step_) {
    case Step::kTerms:
      return &kTermsFile;
    case Step::kPublicKey:
      return &kPublicKeyFile;
    case Step::kPriceList:
      return &kPriceListFile;
    case Step::kWelcome:
      return &kWelcomeFile;
    default:
      return nullptr;
  }
}

void SignUpDialogue::Request(Step step) {
  step_ = step;
  if (step == Step::kDone) return End(kContinue);
  if (step == Step::kCommit && host_name_.empty()) {  // the server has offered no choice
    const auto first = std::ranges::find_if_not(details_.suggestions, &std::string::empty);
    if (first != details_.suggestions.end()) host_name_ = *first;
  }
  const SignUpFile* file = FileOfStep();
  const SignUpRequest request = file ? SignUpRequest::Update(*file, ReadSignUpFile(folder_, *file).version)
                                : step == Step::kCheck     ? SignUpRequest::Check(details_)
                                : step == Step::kHostnames ? SignUpRequest::Hostnames(details_)
                                                           : SignUpRequest::Commit(details_, host_name_);
  last_sent_ = request.last_line();
  is_order_open_ = step == Step::kCommit;
  host_.Send(request.Bytes());
}

void SignUpDialogue::End(SignUpOutcome outcome) {
  if (outcome_) return;
  outcome_ = is_committed_ ? kContinue : is_order_open_ ? kUnanswered : outcome;
  host_.OnEnded();
}

void SignUpDialogue::Fail(std::string_view reason) {
  if (outcome_) return;
  LogPrintId(text::kCommandRejected, MaskSecrets(last_sent_, details_), MaskSecrets(std::string(reason), details_));
  End(kInterrupted);
}

// ---- The lines of a reply

void SignUpDialogue::Receive(std::string& received, bool is_last) {
  while (!outcome_ && !received.empty()) {
    const std::size_t end = received.find_first_of("\r\n");
    if (end == received.npos && !is_last && received.size() <= kLongestUnfinishedLine) return;
    const std::string line = received.substr(0, end);
    received.erase(0, line.size() + 1);
    if (!line.empty()) TakeLine(line);
  }
  received.clear();
}

void SignUpDialogue::Message::Add(std::string_view line) {
  if (choices) {
    text.append(line).append("\r\n");
    return;
  }
  const std::string header = ToUpper(line);
  const auto has = [&](std::string_view word) { return header.find(word) != header.npos; };
  choices = {.may_continue = has("CONT"), .may_cancel = has("CHGO"), .may_abandon = has("FAIL")};
}

void SignUpDialogue::TakeLine(std::string_view line) {
  has_heard_server_ = true;
  if ((batch_.size += line.size()) > kLongestReply) return Fail(LoadString(text::kReplyTooLong));
  if (line.front() == '0' || line.front() == '1' || line.front() == '4') is_order_open_ = false;  // it is refused
  if (std::exchange(shows_status_, line.starts_with('~')) && !shows_status_)
    host_.ShowStatus({}, LoadString(text::kWaitingForServer));
  switch (line.front()) {
    case '?':
      return End(kInterrupted);
    case '"':
      return batch_.immediate.Add(line.substr(1));
    case '\'':
      return batch_.decision.Add(line.substr(1));
    case '#':
      return;
    case '.':
      return EndBatch();
    case '0':
    case '1':
      return Fail(line);
    case '~':
      return host_.ShowStatus(LoadString(text::kServerStatusTitle), line.substr(1));
    default:
      return FileOfStep() ? TakeFileLine(line) : TakeReplyLine(line);
  }
}

void SignUpDialogue::TakeFileLine(std::string_view line) {
  const std::string rest = std::string(line.substr(1)) + "\r\n";
  if (EqualsNoCase(KeyOf(line), "VRSN")) batch_.version = ValueOf(line);
  if (line.starts_with('<')) batch_.head += rest;
  if (line.starts_with('=')) batch_.body += rest;
  if (line.starts_with('>')) batch_.tail += rest;
}

void SignUpDialogue::TakeReplyLine(std::string_view line) {
  const std::string key = ToUpper(KeyOf(line));
  const std::string_view value = ValueOf(line);
  if (key.starts_with('4')) {
    batch_.has_error = true;
    if (key == "4BAR") batch_.error_text = text::kCustomerUnacceptable;
    if (key == "4ERR") batch_.error_text = text::kInternalProblem;
  } else if (key == "HINF" || key == "HADD") {  // "HINF + daisy"
    const HostnameEntry entry{key == "HINF", std::string(Trim(From(value, 2))), value.starts_with('+')};
    if (entry.is_suggestion) batch_.was_suggestion_taken = !entry.is_available;
    if (entry.is_suggestion || batch_.was_suggestion_taken) batch_.host_names.push_back(entry);
  } else if (std::optional<SignUpProblem> problem = ProblemWith(key, std::string(value), details_)) {
    batch_.problems.push_back(std::move(*problem));
  }
}

// ---- The end of a reply

void SignUpDialogue::EndBatch() {
  const Batch batch = std::exchange(batch_, {});
  is_order_open_ = false;
  // This is settled before any message is shown, under which the line may drop.
  const auto refuses = [](const Message& message) {
    return !message.text.empty() && !message.choices->OffersContinue();
  };
  if (step_ == Step::kCommit)
    is_committed_ = !batch.has_error && batch.problems.empty() && batch.host_names.empty() &&
                    !refuses(batch.immediate) && !refuses(batch.decision);
  if (const SignUpOutcome answer = Show(batch.immediate); answer != kContinue || outcome_) return GoOn(answer, step_);
  FileOfStep() ? EndFileBatch(batch) : EndReplyBatch(batch);
}

void SignUpDialogue::EndFileBatch(const Batch& batch) {
  const SignUpFile& file = *FileOfStep();
  const bool is_updated = !batch.body.empty() || !batch.tail.empty();
  const std::string old_content = ReadSignUpFile(folder_, file).content;
  std::string content;
  if (is_updated) {
    content = batch.head + (batch.body.empty() ? old_content : batch.body) + batch.tail;
    if (step_ == Step::kPriceList) return TakePriceList({batch.version, content});
    WriteSignUpFile(folder_, file, {batch.version, content});
  }
  SignUpOutcome answer = step_ == Step::kTerms || step_ == Step::kWelcome ? Show(batch.decision) : kContinue;
  // The wizard had other terms to be accepted, or none.
  if (answer == kContinue && step_ == Step::kTerms)
    answer = Show({MessageChoices{.may_continue = true, .may_cancel = true}, ReadableText(content)});
  GoOn(answer, NextStep());
}

// Without a valid list, no sign-up could begin again.
void SignUpDialogue::TakePriceList(const VersionedText& list) {
  const std::optional<PriceList> prices = ParsePriceList(list.content);
  const bool has_changed = prices != ReadPriceList(folder_);
  if (!prices || (!WriteSignUpFile(folder_, kPriceListFile, list) && has_changed))
    return Fail(LoadString(text::kPriceListUnusable));
  has_changed ? End(kNewPrices) : GoOn(kContinue, NextStep());
}

void SignUpDialogue::EndReplyBatch(const Batch& batch) {
  const SignUpOutcome answer =
      batch.decision.text.empty() && batch.error_text
          ? Show({MessageChoices{.may_cancel = true, .may_abandon = true}, LoadString(batch.error_text)})
          : Show(batch.decision);
  if (answer != kContinue || outcome_) return GoOn(answer, step_);
  if (!batch.problems.empty()) return GoOn(host_.ShowProblems(batch.problems) ? kContinue : kAbandon, Step::kCheck);
  if (batch.host_names.empty()) return batch.has_error ? End(kInterrupted) : GoOn(kContinue, NextStep());

  const SignUpOutcome choice = host_.ChooseHostname(batch.host_names, host_name_);
  if (choice != kRedo || outcome_) return GoOn(choice, Step::kCommit);
  GoOn(host_.RedoHostnames() ? kContinue : kAbandon, Step::kHostnames);
}

SignUpOutcome SignUpDialogue::Show(const Message& message) {
  return message.text.empty() || outcome_ ? kContinue : host_.ShowMessage(message.text, *message.choices);
}

void SignUpDialogue::GoOn(SignUpOutcome answer, Step next) {
  if (outcome_) return;
  if (answer == kContinue) return Request(next);
  End(answer == kAbandon && !is_committed_ && host_.ConfirmAbandon() ? kAbandon : kCancel);
}

}  // namespace duvariv
