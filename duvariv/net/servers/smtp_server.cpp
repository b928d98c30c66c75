/*
 * Runs the receiving side of SMTP: Talk reads one command at a time, Handle passes it on, and
 * SendReply answers through dialogue_, which Talk creates first. After a greeting, MAIL, RCPT and
 * DATA have to come in this order. MAIL and RCPT fill transaction_, which lasts until the message
 * is dealt with, or until RSET, a new greeting or the end of the conversation. TakeData gathers
 * the text in a MessageTask, and File stores it and answers.
 */
#include "duvariv/net/servers/smtp_server.h"

#include <algorithm>

#include "core/app/inter_app.h"
#include "core/kit/message_id.h"
#include "duvariv/net/mail/delivery_reports.h"
#include "duvariv/net/mail/received_line.h"
#include "duvariv/net/mail/site.h"
#include "duvariv/net/mail/strings.h"
#include "duvariv/net/servers/strings.h"
#include "duvariv/net/session/strings.h"
#include "platform/base/resources.h"
#include "store/admin/site_settings.h"
#include "store/rules/rule_tables.h"

namespace duvariv {

using namespace store;

namespace {

constexpr unsigned kIdleTimeout = 3600, kFirstSenderTimeout = 300, kTextTimeout = 300;
constexpr std::size_t kMostRecipients = 100;  // all their copies have to fit into a block of the spool
constexpr char kTooLarge[] = "552 5.2.3 Message exceeds fixed maximum message size";
constexpr char kBadSequence[] = "503 5.5.1 Bad sequence of commands";

bool IsCommand(const CommandLine& line) {
  constexpr std::string_view kCommands[] = {"HELO", "EHLO", "MAIL", "RCPT", "DATA", "RSET", "NOOP", "QUIT",
                                            "VRFY", "EXPN", "HELP", "SEND", "SOML", "SAML", "TURN"};
  return std::ranges::any_of(kCommands, [&](std::string_view command) { return line.Is(command); });
}

// A name that would break the "Received" line, or add clauses to it, is left out there.
bool IsPlainName(std::string_view name) {
  auto is_plain = [](char c) {
    return core::IsDigit(c) || (core::ToLower(c) >= 'a' && core::ToLower(c) <= 'z') || c == '.' || c == '-' || c == '_';
  };
  return !name.empty() && name.size() < 256 && std::ranges::all_of(name, is_plain) && !name.starts_with('.') &&
         !name.ends_with('.') && name.find("..") == name.npos;
}

}  // namespace

SMTPServer::SMTPServer(const Installation& home, Reporter& reporter, LocalServerSettings settings, Ends ends)
    : home_(home),
      reporter_(reporter),
      settings_(std::move(settings)),
      ends_(std::move(ends)),
      status_(reporter, Service::kMailIn, LoadString(text::kSmtpServer)) {}

void SMTPServer::Talk(Channel& channel) {
  // Returns before BeginReceiving is announced, so that each announcement stays paired with the
  // EndReceiving below.
  if (channel.Connect(Seconds(kIdleTimeout)).result != Channel::Result::kDone) return;
  dialogue_.emplace(channel);
  dialogue_->SetTimeout(kFirstSenderTimeout);
  host_ = LocalHostName(home_);
  reporter_.Notify([](InterApp& other) { other.BeginReceiving(); });
  reporter_.Log(text::kIncomingMail, ends_.peer);
  status_.SetActivity(ServiceStatus::Activity::kWorking);

  SendReply("220 " + host_ + " Larkmoor ESMTP server ready");
  while (!is_over_) {
    // Hidden, because the line may be shown only after an unknown command has been masked.
    // SendReply logs the same masked text.
    std::optional<std::string> line = dialogue_->ReadLine(Dialogue::Echo::kHide);
    if (!line) break;
    const CommandLine command(*line);
    last_command_ = IsCommand(command) ? *line : "*****";  // Some clients try to log in, though that isn't offered.
    dialogue_->ShowReceived(last_command_);
    Handle(command);
  }
  dialogue_->Drain();
  EndTransaction();

  if (dialogue_->TimedOut()) reporter_.Log(text::kClientTimedOut, LoadString(text::kSmtpServer), ends_.peer);
  reporter_.Log(text::kIncomingMailClosed, accepted_, refused_);
  status_.SetActivity(ServiceStatus::Activity::kIdle);
  reporter_.Notify([](InterApp& other) { other.EndReceiving(); });
}

void SMTPServer::SendReply(const std::string& reply) {
  if (reply.starts_with('5')) {
    reporter_.Log(text::kRefusedCommand, last_command_);
    reporter_.Log(text::kRefusal, reply);
  }
  dialogue_->SendLine(reply);
}

void SMTPServer::CountRefused() {
  ++refused_;
  status_.CountRejected();
}

void SMTPServer::EndTransaction() {
  // The old transaction is swapped for an empty one and then judged, so it counts once, however
  // many of its recipients were refused.
  if (std::exchange(transaction_, {}).has_refused) CountRefused();
}

// ---- Commands

void SMTPServer::Handle(const CommandLine& command) {
  if (AnswerAtAnyTime(command)) return;
  if (!is_greeted_) return SendReply("503 5.5.1 You must say HELO or EHLO to me");
  if (command.Is("MAIL")) return TakeSender(command.argument);
  if (command.Is("RCPT")) return TakeRecipient(command.argument);
  if (command.Is("DATA")) return TakeData();
  SendReply("500 5.5.2 Syntax error, command unrecognized");
}

bool SMTPServer::AnswerAtAnyTime(const CommandLine& command) {
  if (command.Is("SEND") || command.Is("SOML") || command.Is("SAML") || command.Is("TURN")) {
    SendReply("502 5.5.1 Command " + command.word + " not implemented");
  } else if (command.Is("NOOP")) {
    SendReply("250 2.0.0 OK, I've done nothing");
  } else if (command.Is("HELP")) {
    SendReply("211 2.3.0 " + host_ + " Larkmoor ESMTP server");
  } else if (command.Is("QUIT")) {
    SendReply("221 2.0.0 " + host_ + " Larkmoor ESMTP server closing transmission channel");
    is_over_ = true;
  } else if (command.Is("RSET")) {
    EndTransaction();
    SendReply("250 2.0.0 OK, my mind's gone blank");
  } else if (command.Is("VRFY")) {
    SendReply("252 2.2.0 Cannot VRFY user to strangers, but will accept mail");
  } else if (command.Is("EXPN")) {
    SendReply("550 5.2.4 Access Denied to You");
  } else if (command.Is("HELO") || command.Is("EHLO")) {
    Greet(command);
  } else {
    return false;
  }
  return true;
}

void SMTPServer::Greet(const CommandLine& command) {
  EndTransaction();
  is_greeted_ = true;
  // The name ends at the first blank or control character. The parameter is unsigned because a
  // signed char would make bytes from 0x80 on negative, and so cut a UTF-8 name short.
  client_name_.assign(command.argument.begin(),
                      std::ranges::find_if(command.argument, [](unsigned char c) { return c <= ' '; }));
  const bool is_extended = command.Is("EHLO");
  // A hyphen after the code announces further lines, and a blank marks the last one. So HELO gets
  // "250 OK, ..." alone, while EHLO gets "250-OK, ..." and the SIZE line closes the reply.
  SendReply(FormatStr("250%1!c!OK, %2, how may I be of service to %3?", is_extended ? '-' : ' ', host_, client_name_));
  if (!is_extended) return;
  for (std::string_view extension : {"EXPN", "HELP", "8BITMIME", "DSN", "ENHANCEDSTATUSCODES", "PIPELINING"})
    if (extension != "DSN" || settings_.offer_dsn) SendReply("250-" + std::string(extension));
  // 0 stands for no fixed maximum, as it does in TakeSender and TakeData.
  SendReply("250 SIZE " + std::to_string(settings_.max_size));
}

void SMTPServer::TakeSender(std::string_view argument) {
  // A second MAIL may replace the sender, but only until a RCPT has set has_rcpt, which a refused
  // recipient does as well.
  if (transaction_.has_rcpt) return SendReply(kBadSequence);
  const CommandLine from(argument);
  if (!from.Is("FROM")) return SendReply("501 5.5.1 Where's the FROM gone?");
  SmtpPath path(from.argument);
  // A declared size can save the transfer: with a maximum of 1000000, SIZE=2000000 is refused
  // here. The declaration is optional, so TakeData measures the text itself.
  if (settings_.max_size != 0 && ParseNumber(path.Parameter("SIZE")) > settings_.max_size) return SendReply(kTooLarge);
  if (!RefreshTables(home_)) return SendReply("451 4.3.0 The mail files cannot be read");
  // Read before path is moved from. Parameters, not EHLO, decide whether the trace line says
  // ESMTP.
  const bool has_parameters = !path.parameters.empty();
  transaction_ = {.sender = std::move(path), .uses_esmtp = has_parameters};
  dialogue_->SetTimeout(kIdleTimeout);
  SendReply("250 2.1.0 OK, MAIL");
}

bool SMTPServer::IsLocal(const std::string& domain) const {
  return domain == ends_.self || domain == "[" + ends_.self + "]" || home_.site->IsLocalDomain(domain);
}

void SMTPServer::TakeRecipient(std::string_view argument) {
  if (!transaction_.sender) return SendReply(kBadSequence);
  const CommandLine to(argument);
  if (!to.Is("TO")) return SendReply("501 5.5.1 Where's the TO gone?");
  // Set before the checks, so that DATA after nothing but refused recipients is answered with "No
  // valid recipients" and not with a complaint about the order.
  transaction_.has_rcpt = true;
  SmtpPath path(to.argument);
  if (path.domain.empty() || path.local_part.empty()) return SendReply("501 5.5.1 Syntax error");
  if (transaction_.recipients.size() >= kMostRecipients) return SendReply("452 4.5.3 Too many recipients");

  const std::string sender = transaction_.sender->ToText();
  const bool is_local = IsLocal(path.domain);
  // A foreign domain is refused without asking the rules.
  if (!is_local || home_.rules->RefusesRecipient(path.local_part, path.local_part + "@" + path.domain, sender)) {
    reporter_.Log(is_local ? text::kRefusedOnEnvelope : text::kForeignDomain, path.ToText(), sender);
    transaction_.has_refused = true;
    return SendReply("550 5.1.2 Cannot accept mail for " + path.ToText());
  }
  transaction_.uses_esmtp = transaction_.uses_esmtp || !path.parameters.empty();
  // A repeated recipient is answered with 250 but kept once, with the parameters of its first
  // mention.
  auto is_same = [&](const SmtpPath& other) { return SameAddress(other.ToText(), path.ToText()); };
  if (std::ranges::none_of(transaction_.recipients, is_same)) transaction_.recipients.push_back(std::move(path));
  SendReply("250 2.1.5 OK, RCPT");
}

// ---- The message

void SMTPServer::TakeData() {
  // has_rcpt is set only when there is a sender, so TraceLines, File and AfterFile may dereference
  // transaction_.sender.
  if (!transaction_.has_rcpt) return SendReply("503 5.5.1 I must have MAIL and RCPT before DATA");
  if (transaction_.recipients.empty()) {
    SendReply("554 5.1.0 No valid recipients given");
    return EndTransaction();
  }
  is_in_text_ = had_text_ = true;
  dialogue_->SetTimeout(kTextTimeout);
  SendReply("354 Let's have the data now");
  MessageTask task(home_, reporter_);
  // Tested before each line, so the text can pass the limit by one piece. The rest is then read
  // and dropped, since a client looks for the reply only after the final dot.
  auto is_too_large = [&] { return (settings_.max_size != 0 && task.size() > settings_.max_size) || task.IsEndless(); };
  const bool is_whole = dialogue_->ReadText([&](std::string_view line) {
    if (!is_too_large()) task.TakeLine(line, dialogue_->LineGoesOn());
  });
  // The channel has failed, so no reply can go out. Nothing is filed, and the loop in Talk ends at
  // its next read.
  if (!is_whole) return;
  if (is_too_large()) {
    CountRefused();
    SendReply(kTooLarge);
  } else {
    // A client that doesn't hear the result sends the message again.
    dialogue_->channel().DelayStop(true);
    const std::string id = NewMessageId(0, host_);
    task.PrependHeader(TraceLines(id));
    File(task, id);
    // The reply has to leave while a stop is still delayed; otherwise it could be lost in the
    // gathered output.
    dialogue_->Drain();
    dialogue_->channel().DelayStop(false);
  }
  // EndTransaction would count a refused recipient here, though an accepted or refused message has
  // been counted already.
  transaction_ = {};
  dialogue_->SetTimeout(kIdleTimeout);
  // Raised before is_in_text_ falls: in the other order, a TakeUse between the two could find
  // neither set and call the client useless.
  had_text_ = true;
  is_in_text_ = false;
}

std::vector<std::string> SMTPServer::TraceLines(const std::string& id) const {
  // The client's name is given only if it is plain, as "name (peer)". The lines are written once
  // for all recipients, so an address is named only when it is the sole one.
  const ReceivedLine received{
      .from = IsPlainName(client_name_) ? client_name_ + " (" + ends_.peer + ")" : ends_.peer,
      .by = host_,
      .protocol = transaction_.uses_esmtp ? "ESMTP" : "SMTP",
      .id = id,
      .recipient = transaction_.recipients.size() == 1 ? transaction_.recipients[0].ToText() : ""};
  std::vector<std::string> lines = received.ToLines();
  lines.insert(lines.begin(), "Return-Path: " + transaction_.sender->ToText());
  return lines;
}

void SMTPServer::File(MessageTask& task, const std::string& id) {
  using enum FilingResult::Kind;
  IncomingEnvelope envelope{.sender = transaction_.sender->ToText()};
  for (const SmtpPath& recipient : transaction_.recipients) envelope.recipients.push_back(recipient.ToText());
  const FilingResult result = task.File({.envelope = envelope, .can_be_returned = true});
  // Counted neither as accepted nor as refused. 421 is a temporary failure, so the client can keep
  // the message and send it again.
  if (result.kind == kFailed) {
    reporter_.Log(text::kReceptionFailed);
    status_.Fail(LoadString(text::kStoreFailure));
    is_over_ = true;
    return SendReply("421 4.3.0 " + host_ + " cannot store the message, closing transmission channel");
  }

  // Any other kind counts as accepted, so a new kind of refusal has to be added here.
  const unsigned note = result.kind == kUnknownOwn ? text::kRefusedAsUnknown
                        : result.kind == kRefused  ? text::kRefusedOnContent
                                                   : text::kMailAccepted;
  for (const std::string& recipient : envelope.recipients)
    reporter_.Log(note, recipient, envelope.sender, id, result.PlaceText());
  if (note != text::kMailAccepted) {
    CountRefused();
    return SendReply(result.kind == kUnknownOwn ? "554 5.7.1 Unknown message from myself"
                                                : "554 5.7.1 Delivery not authorized, message refused");
  }
  ++accepted_;
  status_.CountDone();
  status_.Succeed();
  // Comes before the reply, so that the report, too, is filed while a stop is delayed.
  AfterFile(task);
  SendReply("250 2.6.0 OK, message received, id " + id);
}

// The message is stored, so a report that fails changes nothing for its client.
void SMTPServer::AfterFile(MessageTask& task) {
  const SmtpPath& sender = *transaction_.sender;
  // An empty sender is what reports themselves carry; answering it could set off reports about
  // reports.
  if (sender.local_part.empty()) return;
  // Either parameter shows that the sender uses delivery notification in the envelope, and then a
  // return receipt isn't allowed besides.
  const bool asks_by_dsn = sender.parameters.contains("RET") || sender.parameters.contains("ENVID");
  DeliveryReportRequest request{.reporter = "Larkmoor_SMTP_Server",
                                .host = host_,
                                .receipt_allowed = settings_.return_receipts && !asks_by_dsn,
                                .reported = &task.header(),
                                .recipient = sender.ToText(),
                                .envelope_id = sender.Parameter("ENVID"),
                                .attach_message = core::EqualsNoCase(sender.Parameter("RET"), "FULL")};
  for (const SmtpPath& recipient : transaction_.recipients) {
    request.recipients.push_back({.address = recipient.ToText(),
                                  .original = recipient.Parameter("ORCPT"),
                                  .outcome = ReportedRecipient::kDelivered});
    // Without DSN on offer the wishes keep their default, whatever NOTIFY says.
    if (settings_.offer_dsn) request.recipients.back().wishes = recipient.NotifyWishes();
  }
  if (const std::optional<Report> report = BuildDeliveryReport(std::move(request)))
    static_cast<void>(FileArrivalReport(home_, reporter_, *report, task.header_lines(), task.body()));
}

}  // namespace duvariv
