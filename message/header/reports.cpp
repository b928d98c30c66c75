/*
 * Builds two kinds of multipart/report messages, on delivery and on what became of a message at
 * its reader. Both first fill in sender, subject and recipients, then BeginReport writes the
 * header, so later changes to the fields don't reach the lines. After that the parts are appended
 * in order: an explanation for people, then fields for programs. The third part gets only its
 * heading here; closing_lines belong behind its content.
 */
#include "message/header/reports.h"

#include <algorithm>

#include "core/base/format.h"
#include "core/base/text.h"
#include "core/base/version.h"
#include "message/body/boundary.h"
#include "message/body/charset_converter.h"
#include "message/body/chunk_reader.h"
#include "message/body/qp_encoder.h"
#include "message/header/encoded_words.h"
#include "message/header/header_writer.h"
#include "message/header/quoting.h"
#include "message/header/strings.h"
#include "platform/base/host_text.h"
#include "platform/base/resources.h"

namespace message {
namespace {

using Lines = std::vector<std::string>;

void AddAll(Lines& lines, const Lines& more) { lines.insert(lines.end(), more.begin(), more.end()); }

// The header and the beginning of the body, up to the part for people.
void BeginReport(Report& report, const char* type, int author, const std::string& domain) {
  HeaderFields& fields = report.fields;
  const std::string boundary = MakeBoundary();
  // "from" must be set by now, as it is copied to the two others.
  fields.sender = fields.reply_to = fields.from;
  fields.content.type = "multipart";
  fields.content.subtype = "report";
  // The boundary must stay the second parameter: BeginPart fetches it by its index.
  fields.content.type_parameters = {{"report-type", type}, {"boundary", boundary}};
  fields.NewMessageId(author, domain);
  fields.SetDateNow();
  fields.SetUserAgent();
  report.lines = fields.WriteHeaderLines({.resend = true, .mime = true});
  // Reads the finished header back so that the parsed fields match what was written. It has to
  // happen before the body is added to the same lines.
  fields.parsed.ParseHeaders(report.lines);
  // The first part is opened without the empty line that ends its header, because whoever writes
  // the text may have to add header lines first.
  AddAll(report.lines, {"", MimePreambleText(), "", BoundaryLine(boundary)});
  report.closing_lines = {"", CloseBoundaryLine(boundary)};
}

// The empty line in front belongs to the boundary, not to the part before it; the last one ends
// the header of the new part.
void BeginPart(Report& report, const char* type) {
  const std::string& boundary = report.fields.content.type_parameters[1].value;
  AddAll(report.lines, {"", BoundaryLine(boundary), std::string("Content-Type: ") + type, ""});
}

bool ShouldReportRecipient(const ReportedRecipient& recipient) {
  // A wish for no reports outweighs all others, including the one that BuildDeliveryReport adds
  // for receipts.
  if (recipient.is_handled || recipient.wishes & recipient.kNever) return false;
  switch (recipient.outcome) {
    case ReportedRecipient::kFailed:
      return recipient.wishes & recipient.kOnFailure;
    case ReportedRecipient::kDelayed:
      return recipient.wishes & recipient.kOnDelay;
    // Delivered, relayed and expanded all count as success.
    default:
      return recipient.wishes & recipient.kOnSuccess;
  }
}

// Without the brackets, unless there is a route.
std::string FormatRecipientAddress(const std::string& text) {
  const RouteAddress address = ParseAngleAddress(text);
  return OnOneLine(address.route.empty() ? JoinAddress(address.local_part, address.domain) : text);
}

void AddTranscript(Lines& lines, const std::vector<TranscriptEntry>& transcript) {
  for (const TranscriptEntry& entry : transcript) {
    const std::string server = entry.server.empty() ? LoadString(text::kReportNewsServer) : entry.server;
    // An entry without a server is labelled as the news server. What was sent and replied is
    // flattened, so each stays one line of the transcript.
    AddAll(lines, {FormatRes(text::kReportTalkingTo, server, entry.time.FormatRfc822()),
                   OnOneLine("  >>> " + entry.sent), OnOneLine("  <<< " + entry.reply), ""});
  }
}

bool HasOutcome(const DeliveryReportRequest& request, ReportedRecipient::Outcome outcome) {
  return std::ranges::count(request.recipients, outcome, &ReportedRecipient::outcome) > 0;
}

// The part for people: the recipients, grouped by outcome.
void AddExplanation(Lines& lines, const DeliveryReportRequest& request) {
  using Recipient = ReportedRecipient;
  // Writes nothing for an outcome that no recipient has.
  auto add_group = [&](Recipient::Outcome outcome, std::initializer_list<unsigned> texts) {
    if (!HasOutcome(request, outcome)) return;
    // For the first group this also ends the empty header of the part that BeginReport opened.
    lines.emplace_back();
    for (unsigned text : texts) lines.push_back(LoadString(text));
    for (const Recipient& recipient : request.recipients) {
      if (recipient.outcome != outcome) continue;
      // An article that failed has no mailbox to name, so only its transcript is shown.
      if (outcome != Recipient::kFailed || !request.is_news) lines.push_back(FormatRecipientAddress(recipient.address));
      if (outcome == Recipient::kFailed) AddTranscript(lines, recipient.transcript);
    }
  };
  add_group(Recipient::kDelivered, {text::kReportDelivered});
  add_group(Recipient::kRelayed, {text::kReportRelayed, text::kReportRelayedWithoutDsn});
  add_group(Recipient::kExpanded, {text::kReportExpanded});
  add_group(Recipient::kDelayed, {text::kReportDelayed});
  add_group(Recipient::kFailed, {request.is_news ? text::kReportNotPosted : text::kReportFailed});
}

void AddMessageStatus(Lines& lines, const DeliveryReportRequest& request) {
  AddHeaderLine(lines, "Original-Envelope-ID", request.envelope_id);
  AddHeaderLine(lines, "Reporting-MTA", "dns; " + request.host);
  if (request.reported) {
    const ReceivedStamp& received = request.reported->own_received;
    // Mail fetched by POP3 wasn't handed over by SMTP, so its host can't be named as the sending
    // server.
    if (!received.host.empty() && !EqualsNoCase(received.protocol, "POP3"))
      AddHeaderLine(lines, "Received-From-MTA", "smtp; " + received.host);
    AddHeaderLine(lines, "Arrival-Date", request.reported->received_time.FormatRfc822());
  }
}

void AddRecipientStatus(Lines& lines, const ReportedRecipient& recipient, bool is_news) {
  // Indexed by the outcome less one, so the rows must keep the order of the enumeration, and an
  // outcome of 0 has no row.
  static constexpr const char* kActions[][2] = {
      {"failed", "5.0.0"}, {"delayed", "4.0.0"}, {"delivered", "2.0.0"}, {"relayed", "2.0.0"}, {"expanded", "2.0.0"}};
  // The empty line separates the fields of one recipient from those before, be they of the message
  // or of another recipient.
  lines.emplace_back();
  AddHeaderLine(lines, "Original-Recipient", recipient.original);
  if (!recipient.address.empty())
    AddHeaderLine(lines, "Final-Recipient", "rfc822; " + FormatRecipientAddress(recipient.address));
  const auto& [action, status] = kActions[recipient.outcome - 1];
  AddHeaderLine(lines, "Action", action);
  AddHeaderLine(lines, "Status", status);
  // The remaining fields describe the last attempt and are given for failures only.
  if (recipient.outcome != ReportedRecipient::kFailed || !recipient.last_attempt) return;
  const TranscriptEntry& attempt = *recipient.last_attempt;
  if (!attempt.server.empty()) AddHeaderLine(lines, "Remote-MTA", "dns; " + attempt.server);
  if (!attempt.reply.empty()) AddHeaderLine(lines, "Diagnostic-Code", (is_news ? "nntp; " : "smtp; ") + attempt.reply);
  AddHeaderLine(lines, "Last-Attempt-Date", attempt.time.FormatRfc822());
}

}  // namespace

// The request is taken by value because its recipients are changed and filtered here. There is no
// result when nobody is left to report on.
std::optional<Report> BuildDeliveryReport(DeliveryReportRequest request) {
  using Recipient = ReportedRecipient;
  auto& recipients = request.recipients;
  const bool is_receipt = request.receipt_allowed && request.reported && !request.reported->return_receipt.empty();
  // A receipt is a report of success, so the wish is added for all recipients before the filter
  // below looks at it.
  if (is_receipt)
    for (Recipient& recipient : recipients) recipient.wishes |= Recipient::kOnSuccess;
  std::erase_if(recipients, [](const Recipient& recipient) { return !ShouldReportRecipient(recipient); });
  if (recipients.empty()) return {};

  Report report;
  // Looks at the filtered list: a failure that nobody wants to hear of doesn't attach the message.
  report.attach_message = request.attach_message && HasOutcome(request, Recipient::kFailed);
  report.fields.from = JoinAddress(request.reporter, request.host);
  report.fields.subject = is_receipt ? "Return Receipt" : "Delivery Status Notification";
  // A receipt goes to the addresses that asked for it, any other report to the recipient in the
  // request.
  report.fields.to = is_receipt ? FormatMailboxes(request.reported->return_receipt) : Lines{request.recipient};
  BeginReport(report, "delivery-status", 0, request.host);

  AddExplanation(report.lines, request);
  BeginPart(report, "message/delivery-status");
  AddMessageStatus(report.lines, request);
  for (const Recipient& recipient : recipients) AddRecipientStatus(report.lines, recipient, request.is_news);
  BeginPart(report, report.attach_message ? "message/rfc822" : "text/rfc822-headers");
  return report;
}

namespace {

struct DispositionName {
  unsigned flag;
  const char* name;
  unsigned text;  // the sentence for people
};
constexpr DispositionName kTypes[] = {
    {kDisplayed, "displayed", text::kReceiptDisplayed}, {kDispatched, "dispatched", text::kReceiptDispatched},
    {kProcessed, "processed", text::kReceiptProcessed}, {kDeleted, "deleted", text::kReceiptDeleted},
    {kDenied, "denied", text::kReceiptDenied},          {kFailedToReport, "failed", text::kReceiptFailed}};
// Unlike the types, several modifiers may apply at once. They have no sentence, so their text
// stays 0.
constexpr DispositionName kModifiers[] = {{kError, "error"},
                                          {kWarning, "warning"},
                                          {kSuperseded, "superseded"},
                                          {kExpired, "expired"},
                                          {kMailboxTerminated, "mailbox-terminated"}};

// Breaks the text at the first blank behind the column.
void AppendWrapped(std::string_view text, Lines& lines) {
  constexpr std::size_t kColumn = 70;
  while (text.size() > kColumn) {
    // The blank stays at the end of its line. With blanks at 66 and 75, the line gets 76
    // characters; without a blank from column 70 on, the rest stays in one piece.
    const std::size_t blank = text.find(' ', kColumn);
    const std::size_t length = blank == text.npos ? text.size() : blank + 1;
    lines.emplace_back(text.substr(0, length));
    text.remove_prefix(length);
  }
  if (!text.empty()) lines.emplace_back(text);
}

// The part for people, with its header. The subject that it names may have any characters of the screen.
void AddSentence(std::string_view sentence, Lines& lines) {
  // Plain ASCII is the default for a part without a header, so it gets just the empty line.
  const bool is_encoded = HasEightBit(sentence);
  if (is_encoded)
    AddAll(lines, {"Content-Type: text/plain; charset=utf-8", "Content-Transfer-Encoding: quoted-printable"});
  lines.emplace_back();
  Lines wrapped;
  AppendWrapped(sentence, wrapped);
  if (!is_encoded) return AddAll(lines, wrapped);
  std::vector<TextBlocks> encoded;
  QPEncoder out;
  out.Begin(encoded, {});
  // Wrapping came first, while each character was still one byte; in UTF-8 the columns would be
  // counted too high.
  for (const std::string& line : wrapped) out.Write(Utf8FromWindows1252(line) + "\r\n");
  out.End();
  ChunkReader reader(encoded.front());
  // The encoder may have broken lines further, so they are taken from its output and not from the
  // wrapped text.
  for (std::string_view line; reader.Next(line) == ChunkReader::kLine;) lines.emplace_back(line);
}

}  // namespace

// The reported header is read without a check, so the request must have one.
Report BuildDispositionReport(const DispositionReportRequest& request) {
  const MessageHeader& reported = *request.reported;
  Report report;
  report.fields.from = request.reporter;
  report.fields.subject = "Message Disposition Notification";
  report.fields.to = FormatMailboxes(reported.notification);
  BeginReport(report, "disposition-notification", request.author, request.domain);

  constexpr unsigned kTypeFlags = kDisplayed | kDispatched | kProcessed | kDeleted | kDenied | kFailedToReport;
  const unsigned type_flag = request.disposition & kTypeFlags;
  // The flags must match exactly one row. With none or two of them set the search finds nothing,
  // and the type is "failed".
  const auto* known = std::ranges::find(kTypes, type_flag, &DispositionName::flag);
  const std::string type = known == std::end(kTypes) ? "failed" : known->name;
  Lines& lines = report.lines;
  AddSentence(FormatRes(known == std::end(kTypes) ? text::kReceiptDisplayed : known->text,
                        reported.date.FormatRfc822(reported.date_zone), request.recipient,
                        ReplaceMissingCharacters(reported.subject)),
              lines);
  lines.emplace_back();

  BeginPart(report, "message/disposition-notification");
  AddHeaderLine(lines, "Reporting-UA", request.domain + "; Larkmoor " + std::string(kProgramVersion));
  AddHeaderLine(lines, "Final-Recipient", "rfc822; " + request.recipient);
  AddHeaderLine(lines, "Original-Message-ID", reported.message_id);
  std::string disposition = request.disposition & kManualAction ? "manual-action/" : "automatic-action/";
  disposition += request.disposition & kSentManually ? "MDN-sent-manually; " : "MDN-sent-automatically; ";
  disposition += type;
  // The first modifier follows a slash and the others a comma, as in "displayed/error, expired".
  const char* separator = "/";
  for (const DispositionName& modifier : kModifiers) {
    if (!(request.disposition & modifier.flag)) continue;
    disposition += separator;
    disposition += modifier.name;
    separator = ", ";
  }
  AddHeaderLine(lines, "Disposition", disposition);
  BeginPart(report, "text/rfc822-headers");
  return report;
}

}  // namespace message
