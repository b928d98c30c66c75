#include "duvariv/net/mail/mail_client.h"

#include <algorithm>

#include "core/app/inter_app.h"
#include "core/base/text.h"
#include "duvariv/net/mail/site.h"
#include "duvariv/net/mail/strings.h"
#include "duvariv/net/session/strings.h"
#include "message/body/chunk_reader.h"
#include "platform/base/resources.h"
#include "store/spool/mail_spool.h"

namespace duvariv {

using namespace store;

namespace {

constexpr std::size_t kCodeLength = 3, kLongestReply = 900;
constexpr std::string_view kClosingCode = "421";
// The server wants a login or TLS. That says nothing about the message, and the user may set up another way to send it.
constexpr std::string_view kLoginCode = "530";

bool BeginsWithCode(std::string_view line) {
  return line.size() >= kCodeLength && ParseWholeNumber(line.substr(0, kCodeLength)) && line[0] >= '2' &&
         line[0] <= '5';
}

bool IsOpen(const MailTransaction::Recipient& recipient) { return recipient.outcome == SendOutcome::kUntried; }

}  // namespace

MailClient::MailClient(const Installation& home, Reporter& reporter, OutgoingQueue& queue, DeliveryHost host,
                       ClientTiming timing)
    : home_(home),
      reporter_(reporter),
      queue_(queue),
      host_(std::move(host)),
      timing_(timing),
      status_(reporter, Service::kMailOut, host_.name) {}

void MailClient::Talk(Channel& channel) {
  std::optional<MailTransaction> first = queue_.TakeMessageFor(host_);
  if (!first) return;
  dialogue_.emplace(channel);
  status_.SetActivity(ServiceStatus::Activity::kConnecting);
  reporter_.Notify([](InterApp& other) { other.BeginSending(); });
  reporter_.Log(text::kSendingMail, host_.name);

  if (Connect() && Greet()) {
    status_.SetActivity(ServiceStatus::Activity::kWorking);
    SendMessages(std::move(*first));
  } else {
    ConcludeOpen(*first, kNoReply);
    was_stopped_ = !queue_.Settle(host_, *first) || was_stopped_;
  }
  // Nothing depends on the farewell.
  if (!is_lost_) {
    dialogue_->SetTimeout(timing_.quit);
    dialogue_->SendLine("QUIT");
    static_cast<void>(dialogue_->ReadLine());
  }

  // Hosts come and go with the recipients, so all share one failure, which any success clears.
  StatusLine sending(reporter_, Service::kMailOut, "");
  if (!trouble_.empty())
    sending.Fail(FormatRes(text::kServerFailure, host_.name, trouble_));
  else if (!was_stopped_)
    sending.Succeed();
  reporter_.Log(text::kSendingEnded, host_.name, sent_);
  status_.SetActivity(ServiceStatus::Activity::kIdle);
  reporter_.Notify([](InterApp& other) { other.EndSending(); });
}

// ---- Commands and replies

MailClient::Reply MailClient::Lose(std::string reason) {
  is_lost_ = true;
  was_stopped_ = was_stopped_ || dialogue_->WasStopped();
  reply_ = std::move(reason);
  return kNoReply;
}

MailClient::Reply MailClient::ReadReply() {
  using Clock = std::chrono::steady_clock;
  reply_.clear();
  // A server that adds a line now and then doesn't get the whole time anew.
  for (const auto begun = Clock::now();; dialogue_->EndWait(begun)) {
    std::optional<std::string> line = dialogue_->ReadLine();
    if (!line) return Lose(dialogue_->FailureText());
    if (line->empty()) continue;
    if (!BeginsWithCode(*line)) return Lose(FormatRes(text::kBadSmtpLine, *line));
    reply_ += (reply_.empty() ? "" : " ") + *line;
    reply_.resize(std::min(reply_.size(), kLongestReply));
    if (line->size() > kCodeLength && (*line)[kCodeLength] == '-') continue;
    if (line->starts_with(kClosingCode)) return Lose(reply_);
    return line->starts_with(kLoginCode) ? kLater : static_cast<Reply>(line->front() - '0');
  }
}

MailClient::Reply MailClient::Ask(const std::string& command, unsigned timeout) {
  dialogue_->SetTimeout(timeout);
  dialogue_->SendLine(command);
  return ReadReply();
}

void MailClient::ReportFailure() {
  if (was_stopped_) return;
  trouble_ = reply_;
  reporter_.Log(text::kSmtpCommandRejected, host_.name, dialogue_->last_sent(), reply_);
}

// ---- The beginning

bool MailClient::Connect() {
  const unsigned timeout = host_.is_gateway ? timing_.connect_gateway : timing_.connect_direct;
  const Channel::Connection connection = dialogue_->channel().Connect(Seconds(timeout));
  if (connection.result == Channel::Result::kDone) return true;
  was_stopped_ = connection.result == Channel::Result::kStopped;
  if (connection.result == Channel::Result::kTimedOut) {
    reporter_.Log(text::kSmtpConnectTimedOut, host_.name);
    trouble_ = LoadString(text::kNoConnectionInTime);
  } else if (!was_stopped_) {
    reporter_.Log(text::kSmtpConnectFailed, host_.name, connection.report);
    trouble_ = connection.reason;
  }
  Lose(LoadString(connection.result == Channel::Result::kTimedOut ? text::kNoConnectionInTime : text::kNoConnection));
  return false;
}

bool MailClient::Greet() {
  dialogue_->SetTimeout(host_.is_gateway ? timing_.connect_gateway : timing_.helo);
  if (ReadReply() == kPositive && Ask("HELO " + LocalHostName(home_), timing_.helo) == kPositive) return true;
  ReportFailure();
  return false;
}

// ---- Messages

void MailClient::SendMessages(MailTransaction first) {
  for (std::optional<MailTransaction> next = std::move(first); next; next = queue_.TakeMessageFor(host_)) {
    const bool is_sent = Send(*next);
    if (!queue_.Settle(host_, *next)) was_stopped_ = true;
    if (is_sent && next->item.CountsAsSent()) {
      ++sent_;
      status_.CountDone();
    }
    // Some servers hang up after a refusal. What is left then gets a new connection.
    if (is_lost_ || was_stopped_ || (!is_sent && Ask("RSET", timing_.rset) != kPositive)) return;
  }
}

// Returns whether the server has taken it. Either way each recipient has its outcome.
bool MailClient::Send(MailTransaction& transaction) {
  std::optional<StoredText> text = home_.mail_spool->ReadMessage(transaction.item.message);
  if (!text || !text->found) {
    trouble_ = reply_ = LoadString(text::kTextIsUnreadable);
    ConcludeOpen(transaction, text ? kNever : kLater);
    return false;
  }
  transaction.was_begun = true;
  Reply reply = Ask("MAIL FROM:" + transaction.item.sender, timing_.mail);
  if (reply_.starts_with(kLoginCode)) reply = Lose(reply_);  // The other messages would fare no better.
  if (reply == kPositive) {
    if (!NameRecipients(transaction)) return false;
    reply = Ask("DATA", timing_.data);
    if (reply == kGoOn) {
      reply = SendText(text->lines);
      transaction.was_unanswered = dialogue_->TimedOut();
    } else if (reply == kPositive) {
      reply = kLater;  // it has seen no text
    }
  }
  if (reply != kPositive) ReportFailure();
  ConcludeOpen(transaction, reply);
  return reply == kPositive;
}

// Returns whether any is left for the text.
bool MailClient::NameRecipients(MailTransaction& transaction) {
  for (std::size_t i = 0; i < transaction.recipients.size(); ++i) {
    MailTransaction::Recipient& recipient = transaction.recipients[i];
    const Reply reply = Ask("RCPT TO:" + recipient.address, timing_.rcpt);
    if (reply == kPositive) continue;
    // Either the mailbox is full, or the server takes no more recipients at a time. In the next transaction this one
    // comes first, which tells.
    const bool is_full = reply_.starts_with("452") || reply_.starts_with("552");
    if (is_full && std::any_of(transaction.recipients.begin(), transaction.recipients.begin() + i, IsOpen)) {
      transaction.recipients.resize(i);
      return true;
    }
    if (transaction.item.sender != "<>" || reply == kNoReply) ReportFailure();
    if (reply == kNoReply) {
      // Some servers hang up to put one recipient off. It rests, so that the others can be sent to.
      if (reply_.starts_with(kClosingCode) && transaction.recipients.size() > 1) Conclude(recipient, kLater);
      ConcludeOpen(transaction, reply);
      return false;
    }
    Conclude(recipient, reply);
  }
  return std::ranges::any_of(transaction.recipients, IsOpen);
}

// A server that doesn't want so large a text may say so before its end, and hang up.
MailClient::Reply MailClient::LoseInText() {
  const std::optional<std::string> line = dialogue_->ReadParting();
  const bool is_refusal = line && BeginsWithCode(*line) && line->front() - '0' == kNever;
  Lose(is_refusal ? *line : dialogue_->FailureText());
  return is_refusal ? kNever : kNoReply;
}

// A gateway on this computer takes the text at once, and answers only when it has passed it on. Hanging up before that
// would send the message twice, or pass on half of it.
MailClient::Reply MailClient::SendText(ChunkList& text) {
  constexpr std::size_t kSlowestLine = 3'000;  // bytes per second, by a modem of 28,800 bits
  dialogue_->SetTimeout(timing_.text);
  dialogue_->channel().DelayStop(true);
  ChunkReader reader(text);
  std::string_view line;
  std::size_t size = 0;
  ChunkReader::Result result;
  while ((result = reader.Next(line, true)) == ChunkReader::kLine) {
    if (!dialogue_->SendTextLine(line)) return LoseInText();
    size += line.size();
  }
  // Without the final dot the server drops what it has.
  if (result == ChunkReader::kCorrupt) return Lose(LoadString(text::kTextIsUnreadable));

  const std::size_t passing_on = host_.is_gateway ? size / kSlowestLine : 0;
  const Reply reply = Ask(".", static_cast<unsigned>(timing_.end_of_text + passing_on));
  dialogue_->channel().DelayStop(false);
  return reply == kNoReply && dialogue_->IsBroken() ? LoseInText() : reply;
}

void MailClient::Conclude(MailTransaction::Recipient& recipient, Reply reply) {
  recipient.attempt = {host_.name, dialogue_->last_sent(), reply_, CurrentTime()};
  switch (reply) {
    case kPositive:
      recipient.outcome = SendOutcome::kDelivered;
      break;
    case kNever:
      recipient.outcome = SendOutcome::kRefused;
      break;
    case kNoReply:
      recipient.outcome = was_stopped_ ? SendOutcome::kUntried : SendOutcome::kHostFailed;
      break;
    default:
      recipient.outcome = SendOutcome::kDeferred;
  }
}

void MailClient::ConcludeOpen(MailTransaction& transaction, Reply reply) {
  for (MailTransaction::Recipient& recipient : transaction.recipients)
    if (IsOpen(recipient)) Conclude(recipient, reply);
}

}  // namespace duvariv
