#include "items/transfer/mail_import.h"

#include <limits>
#include <utility>

#include "core/base/little_endian.h"
#include "core/kit/message_id.h"
#include "core/records/file_transaction.h"
#include "items/transfer/attachment_removal.h"
#include "message/header/header_lines.h"
#include "store/admin/site_settings.h"
#include "store/delivery/mail_intake.h"
#include "store/mail/mail_base.h"
#include "store/spool/mail_spool.h"

namespace items {

namespace {

constexpr std::string_view kEnvelope = "From ", kEarlierEnvelope = ">From ", kIndexedFile = "JMF6";
constexpr std::uint32_t kFirstRecord = 84, kRecordHead = 16, kShortestIndexedFile = 101;

class IndexedRecordHead : public RecordView {
 public:
  using RecordView::RecordView;
  auto distance() const { return At<std::uint32_t>(8); }
  auto length() const { return At<std::uint32_t>(12); }
};

}  // namespace

bool MailImport::Open(std::string_view path) {
  counts_ = {};
  subject_.clear();
  envelope_line_.clear();
  next_record_ = kFirstRecord;
  std::string start;
  if (!file_.Open(path) || !file_.ReadAt(0, static_cast<std::uint32_t>(kIndexedFile.size()), start)) return false;
  is_indexed_ = file_.length() >= kShortestIndexedFile && start == kIndexedFile;
  return true;
}

// ---- Reading

MailImport::Result MailImport::ReadMessage(Message& message) {
  return is_indexed_ ? ReadRecord(message) : ReadFromMailbox(message);
}

// Called behind a line "From ". Many programs also leave a line of text that begins so as it is, even one with a date,
// but that has no header behind it.
bool MailImport::BeginsMessage() {
  std::string_view next;
  if (file_.NextLine(next) != ImportFile::kLine) return false;
  const std::string_view name = SplitHeaderLine(next).name;
  const bool is_header = !name.empty() && next.substr(name.size()).starts_with(':');
  const bool is_relayed = next.starts_with(kEarlierEnvelope);
  file_.PutBack();
  return is_header || is_relayed;
}

MailImport::Result MailImport::ReadFromMailbox(Message& message) {
  message.envelope_line = std::exchange(envelope_line_, {});
  bool holds_empty_line = false;  // It may be the one that separates this message from the next.
  const auto add = [&](std::string_view line) {
    if (std::exchange(holds_empty_line, line.empty())) message.Add({});
    if (!line.empty()) message.Add(line);
  };
  std::string_view next;
  ImportFile::Result result;
  while ((result = file_.NextLine(next)) == ImportFile::kLine) {
    const bool is_begun = !message.envelope_line.empty();
    if (!next.starts_with(kEnvelope)) {
      if (is_begun) add(next);
      continue;
    }
    std::string line(next);
    if (!is_begun) {
      message.envelope_line = std::move(line);
    } else if (BeginsMessage()) {
      envelope_line_ = std::move(line);
      break;
    } else {
      add(line);
    }
  }
  if (result == ImportFile::kFailed) return kFailed;
  return message.envelope_line.empty() ? kEnd : kMore;
}

// If a record's link to the next one is broken, its message is still returned and the next call fails.
MailImport::Result MailImport::ReadRecord(Message& message) {
  if (next_record_ == 0) return kFailed;
  if (file_.length() <= kRecordHead || next_record_ >= file_.length() - kRecordHead) return kEnd;
  std::string bytes;
  if (!file_.ReadAt(next_record_, kRecordHead, bytes)) return kFailed;
  IndexedRecordHead head(bytes);
  const std::uint32_t distance = head.distance();
  std::uint32_t length = head.length();
  // A text ends before the next record. Otherwise a small file could fill the disk.
  if (distance >= kRecordHead) length = std::min(length, distance - kRecordHead);
  std::string text;
  if (!file_.ReadAt(next_record_ + kRecordHead, length, text)) return kFailed;
  if (distance < kRecordHead)
    next_record_ = 0;
  else
    next_record_ = distance < file_.length() - next_record_ ? next_record_ + distance : file_.length();

  for (std::size_t start = 0; start < text.size();) {
    const std::size_t end = std::min(text.find('\n', start), text.size());
    std::string_view line = std::string_view(text).substr(start, end - start);
    start = end + 1;
    if (line.ends_with('\r')) line.remove_suffix(1);
    message.Add(line);
  }
  return kMore;
}

// Adds the missing header lines, and one that records the import.
void MailImport::Complete(Message& message) {
  const std::string domain = installation_.site->values().domain;
  MessageHeader& header = message.header;
  header.ParseHeaders(message.lines);
  subject_ = header.subject;
  EnvelopeLine envelope = ParseEnvelopeLine(message.envelope_line);
  message.sender = message.envelope_line.empty() ? "" : envelope.sender;
  // The envelope line tells when another program stored the message, not when it was sent.
  if (!header.date.IsSet()) {
    header.date = envelope.time.IsSet() ? envelope.time : CurrentTime();
    header.date_zone = LocalZoneOffset();
  }
  std::string received = "Received: by " + domain + " with IMPORT";
  if (header.message_id.empty()) {
    message.new_id = NewMessageId(static_cast<int>(installation_.seat), domain);
    received += " id " + message.new_id;
  }
  message.lines.insert(message.lines.begin(), {received, " ; " + header.date.FormatRfc822(header.date_zone)});
}

// ---- Storing

MailImport::Result MailImport::ImportSome(std::uint32_t box) {
  constexpr std::size_t kMostMessages = 1000, kMostBytes = 4 << 20;
  std::vector<Message> batch;
  Result result = kMore;
  for (std::size_t bytes = 0; batch.size() < kMostMessages && bytes < kMostBytes;) {
    Message message;
    if ((result = ReadMessage(message)) != kMore) break;
    if (message.lines.empty() && message.body.IsEmpty()) continue;
    Complete(message);
    bytes += message.body.counts().bytes;
    batch.push_back(std::move(message));
  }
  if (batch.empty() || StoreTogether(batch, box)) return result;
  // The batch failed as a whole, so its messages are stored one by one.
  for (Message& message : batch) {
    Counts counts = counts_;
    if (!Store(message, box, counts)) return kFailed;
    counts_ = counts;
  }
  return result;
}

bool MailImport::StoreTogether(std::vector<Message>& batch, std::uint32_t box) {
  FileTransaction transaction = MailIntake(installation_).Begin();
  Counts counts = counts_;
  if (!transaction) return false;
  for (Message& message : batch)
    if (!Store(message, box, counts)) return false;
  if (!transaction.Commit()) return false;
  counts_ = counts;
  return true;
}

bool MailImport::Store(Message& message, std::uint32_t box, Counts& counts) {
  MailBase& mail = *installation_.mail;
  // A message that others only mention isn't here yet.
  const std::string& id = message.header.message_id;
  std::optional<BaseFile::KnownMessage> known = id.empty() ? BaseFile::KnownMessage() : mail.FindByMessageId(id);
  if (!known) return false;
  std::vector<std::uint32_t> held;
  IndexKey key(known->number, std::numeric_limits<std::uint32_t>::max());
  Found found = known->number ? key.PrevEqual(mail, mail_index::kRelations) : Found::kNone;
  for (; found == Found::kFound; found = key.PrevEqual(mail, mail_index::kRelations))
    if (IsCopy(key.record(), message)) held.push_back(key.record());
  std::optional<std::vector<StoredRecord>> own;
  if (found != Found::kFailed) own = FindOwnCopies(held);
  if (!own) return false;
  if (!own->empty()) return KeepOwnCopy(*own, box, counts);

  MessageHeader header = message.header;
  LocalDelivery delivery(installation_, header, message.lines);
  delivery.filing().text = {.header = message.lines, .has_empty_line = true, .body = &message.body};
  const std::optional<MailIntake::Stored> stored = MailIntake(installation_).Store(delivery, [&] {
    if (!delivery.FileImported(message.sender, box, seat())) return false;
    // The id is set only now, because the delivery takes an id of ours to mean that the message was sent from here.
    if (!message.new_id.empty()) header.SetMessageId(message.new_id);
    return true;
  });
  counts.added += stored.has_value();
  return stored && (stored->message == 0 || TakePlaceOf(held, stored->message));
}

// A copy in nobody's waste basket is there only because its server keeps the letter, which this user has again.
bool MailImport::TakePlaceOf(const std::vector<std::uint32_t>& held, std::uint32_t imported) {
  MailBase& mail = *installation_.mail;
  for (const std::uint32_t message : held) {
    std::uint16_t waiting = 0;
    const bool is_read = mail.VisitItems(message, [&](const StoredRecord& record) {
      const ItemRecord item(record.bytes);
      if (item.state() == ItemState::kWasteBasket && item.seat() == 0) waiting = item.recipient();
      return waiting == 0;
    });
    if (!is_read || (waiting != 0 && !mail.ReplaceCopy(message, waiting, imported))) return false;
  }
  return true;
}

// A letter from which attachments were removed isn't the whole one, which its user may want back from this file.
bool MailImport::IsCopy(std::uint32_t stored, const Message& message) const {
  const std::optional<std::vector<std::string>> lines = installation_.mail_spool->ReadHeaderLines(stored);
  if (!lines) return false;
  const std::vector<std::string> known = FindRemovals(message.lines);
  return std::ranges::all_of(FindRemovals(*lines), [&](const std::string& removal) {
    return std::ranges::find(known, removal) != known.end();
  });
}

// Copies of the message that others have are no reason to do without one.
std::optional<std::vector<StoredRecord>> MailImport::FindOwnCopies(const std::vector<std::uint32_t>& messages) {
  MailBase& mail = *installation_.mail;
  std::vector<StoredRecord> own;
  for (const std::uint32_t message : messages) {
    bool is_known = true;
    const bool is_read = mail.VisitItems(message, [&](const StoredRecord& record) {
      const std::optional<std::vector<std::uint16_t>> holders = mail.GetHolders(ItemRecord(record.bytes));
      is_known = holders.has_value();
      if (is_known && ContainsId(*holders, seat())) own.push_back(record);
      return is_known;
    });
    if (!is_read || !is_known) return std::nullopt;
  }
  return own;
}

// The user may delete the imported file now. A message that is still shared would be lost to him once somebody else
// opens it, and what he has deleted would vanish with the waste basket. Everything else is a duplicate.
bool MailImport::KeepOwnCopy(const std::vector<StoredRecord>& own, std::uint32_t box, Counts& counts) {
  const auto is_kept = [](const StoredRecord& record) {
    const ItemRecord item(record.bytes);
    return item.state() != ItemState::kWasteBasket || item.Is(ItemRecord::kAwaitsDelivery);
  };
  const auto is_alone = [&](const StoredRecord& record) {
    return is_kept(record) && !ItemRecord(record.bytes).Is(ItemRecord::kSeveralBoxes);
  };
  if (const auto kept = std::ranges::find_if(own, is_kept); kept != own.end()) {
    ++counts.duplicates;
    return std::ranges::any_of(own, is_alone) || TakeOwnCopy(ItemRecord(kept->bytes));
  }
  const ItemRecord item(own.back().bytes);
  MailBase::Move move{.from = ItemState::kWasteBasket, .to = ItemState::kInTray, .seat = seat(), .new_box = box};
  if (item.Is(ItemRecord::kOutgoing)) move = {.from = ItemState::kWasteBasket, .to = ItemState::kFiled, .seat = seat()};
  const MailBase::MoveResult result = installation_.mail->MoveItem(item.message(), item.recipient(), move);
  ++(result == MailBase::MoveResult::kMoved ? counts.added : counts.duplicates);
  return result != MailBase::MoveResult::kFailed;
}

bool MailImport::TakeOwnCopy(const ItemRecord& shared) {
  MailBase& mail = *installation_.mail;
  const std::optional<std::vector<std::uint16_t>> holders = mail.GetHolders(shared);
  if (!holders || holders->size() < 2) return holders.has_value();
  for (const std::uint32_t box : shared.boxes()) {
    const std::optional<std::vector<std::uint16_t>> owner = mail.OwnersOf({box});
    if (!owner) return false;
    if (ContainsId(*owner, seat()))
      return mail.SplitItem(shared.message(), shared.recipient(), seat(), box).has_value();
  }
  return true;
}

}  // namespace items
