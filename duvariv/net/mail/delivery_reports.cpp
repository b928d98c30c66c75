/*
 * Reports about messages are put into the form that the store takes, and then filed here or queued
 * for sending. ReportFailures tells the writer of an outgoing item what became of it, and keeps
 * the report and the caller's note of it in one transaction, so that neither is committed alone.
 * FileArrivalReport files a finished report here if its recipients are all local, and otherwise
 * sends it through the out tray. Both use ReportText, and announce a message only once it is
 * stored.
 */
#include "duvariv/net/mail/delivery_reports.h"

#include <algorithm>

#include "core/records/file_transaction.h"
#include "core/text/address.h"
#include "duvariv/net/mail/message_task.h"
#include "duvariv/net/mail/site.h"
#include "message/body/chunk_reader.h"
#include "message/header/header_lines.h"
#include "store/admin/seat_tables.h"
#include "store/admin/site_settings.h"
#include "store/mail/mail_base.h"
#include "store/news/news_base.h"
#include "store/spool/mail_spool.h"
#include "store/spool/news_spool.h"

namespace duvariv {

using namespace store;

namespace {

// A report with what it encloses, in the form that the store takes.
class ReportText {
 public:
  // The first empty line of the report divides its header from its text, and there must be one,
  // since the text starts right after it. The reported header follows as part of the text; a
  // reported body comes last, after an empty line of its own.
  ReportText(const Report& report, const std::vector<std::string>& reported_header, ChunkList* reported_body) {
    const auto blank = std::ranges::find(report.lines, "");
    lines_.assign(report.lines.begin(), blank);
    header_.ParseHeaders(lines_);
    TextBlocks text;
    for (auto line = std::next(blank); line != report.lines.end(); ++line) text.Append(*line);
    for (const std::string& line : message::WithoutFetchLines(reported_header)) text.Append(line);
    if (reported_body) text.Append("");
    body_.TakeAll(text);
    if (reported_body) body_.TakeAll(*reported_body);
    text_ = {.header = lines_, .has_empty_line = true, .body = &body_, .last_lines = report.closing_lines};
  }

  const MessageHeader& header() const { return header_; }

  std::optional<MailIntake::Stored> Deliver(const Installation& home, std::vector<std::string> recipients) {
    // The empty sender "<>" keeps reports from answering each other: ReportFailures builds none
    // for an item that has it.
    return MailIntake(home).Receive(header_, text_, {"<>", std::move(recipients)});
  }

  std::optional<MailIntake::Stored> Send(const Installation& home) {
    LocalDelivery delivery(home, header_, lines_);
    delivery.filing().text = text_;
    FileTransaction transaction({home.mail, home.news, home.mail_spool, home.news_spool});
    if (!transaction) return std::nullopt;
    std::optional<MailIntake::Stored> stored =
        MailIntake(home).Store(delivery, [&] { return delivery.FileWritten({}); });
    // Copies are numbered from 1, so two copies are moved as 1 and 2. If one cannot be moved, the
    // return comes before Commit and the message is not sent in part.
    for (std::uint16_t copy = 1; stored && copy <= delivery.filing().copies.size(); ++copy)
      if (home.mail->MoveItem(stored->message, copy, {ItemState::kFiled, ItemState::kOutTray}) ==
          MailBase::MoveResult::kFailed)
        return std::nullopt;
    return stored && transaction.Commit() ? stored : std::nullopt;
  }

 private:
  std::vector<std::string> lines_;
  MessageHeader header_;
  ChunkList body_;
  // Points to body_ of the same object, so a copied or moved ReportText would refer to the body of
  // the other one.
  MessageText text_;
};

// A writer may have given any address as the sender, or one that he shares with others, who would get the report in his
// place. A shared one is taken only if he has no other.
std::string AddressOfWriter(const Installation& home, const OutgoingItem& item) {
  const std::optional<EmailName> named = home.seats->FindEmailName(ParseEnvelopeAddress(item.sender).local_part);
  const std::shared_ptr<const SeatLists> lists = home.seats->lists();
  // The first pass takes only names with a single reader, the second those with up to as many as
  // there are users. If the given sender is shared by three and the writer also has a name of his
  // own, the first pass refuses the former and returns the latter.
  for (const std::size_t most_readers : {std::size_t{1}, lists->users.size()}) {
    const auto reaches_writer = [&](const EmailName& name) {
      const Seats readers = home.seats->Expand(name.seats);
      return ContainsId(readers, item.seat) && readers.size() <= most_readers;
    };
    if (named && reaches_writer(*named)) return item.sender;
    const auto own = std::ranges::find_if(lists->email_names, reaches_writer);
    if (own != lists->email_names.end()) return "<" + JoinAddress(own->name, home.site->values().local_domain) + ">";
  }
  // No name reaches the writer, so the address he gave has to do.
  return item.sender;
}

}  // namespace

bool ReportFailures(const Installation& home, Reporter& reporter, const OutgoingItem& item,
                    DeliveryReportRequest request, const std::function<bool()>& note_reported) {
  // An item without a sender has nobody to tell, but is still noted as dealt with.
  if (item.sender == "<>") return note_reported();
  if (!RefreshTables(home)) return false;
  std::vector<std::string> lines;
  if (std::optional<StoredText> text = home.mail_spool->ReadMessage(item.message))
    static_cast<void>(ChunkReader(text->lines).ReadHeaderLines(lines, true));  // better a short report than none
  MessageHeader reported(request.is_news);
  reported.ParseHeaders(lines);
  request.host = LocalHostName(home);
  request.reported = &reported;
  request.recipient = item.sender;
  const std::optional<Report> report = BuildDeliveryReport(std::move(request));
  if (!report) return note_reported();

  FileTransaction transaction({home.mail, home.news, home.mail_spool, home.news_spool});
  if (!transaction) return false;
  std::optional<MailIntake::Stored> stored =
      ReportText(*report, lines, nullptr).Deliver(home, {AddressOfWriter(home, item)});
  // The note is made after the report is stored and before the commit. If any of the three steps
  // fails, the result is false and nothing is announced.
  if (!stored || !note_reported() || !transaction.Commit()) return false;
  AnnounceFiled(home, reporter, *stored);
  return true;
}

bool FileArrivalReport(const Installation& home, Reporter& reporter, const Report& report,
                       const std::vector<std::string>& reported_header, ChunkList& body) {
  ReportText text(report, reported_header, report.attach_message ? &body : nullptr);
  // One recipient elsewhere is enough to send the report through the out tray. Without any
  // recipient in the header this is true, and the report is filed here.
  const bool stays_here = std::ranges::all_of(text.header().to, [&](const NamedAddress& recipient) {
    return home.site->IsLocalDomain(SplitAddress(recipient.address).domain);
  });
  std::optional<MailIntake::Stored> stored = stays_here ? text.Deliver(home, {}) : text.Send(home);
  if (stored) AnnounceFiled(home, reporter, *stored);
  return stored.has_value();
}

}  // namespace duvariv
