/*
 * Carries out what a user does with one item of a mail list: reading its texts, checking who may
 * see or change it, setting marks, tags and access, and answering its sender with a receipt or a
 * rejection. The item holds a copy of its stored state. A change goes to the base first, reaches
 * the copy only if that succeeded, and is then announced through the mail object. The rights start
 * from whether the item lies in the user's own tray and otherwise depend on the access settings.
 * Reports are built from the message in the spool and filed as new messages.
 */
#include "items/message_item.h"

#include <algorithm>

#include "core/base/prompts.h"
#include "core/kit/message_id.h"
#include "items/offline_mail_base.h"
#include "items/store_transaction.h"
#include "items/strings.h"
#include "message/header/header_lines.h"
#include "message/header/reports.h"
#include "platform/base/resources.h"
#include "store/admin/seat_tables.h"
#include "store/admin/site_settings.h"
#include "store/delivery/mail_intake.h"

namespace items {

namespace {

// The place in this table is the number kept in the tray bits of an item's flags, so the order
// must stay as it is.
constexpr Tray kTrays[] = {Tray::kInTray, Tray::kPending, Tray::kFiled, Tray::kOutTray, Tray::kWasteBasket};

// Files a report that the user's program has written, in the transaction of the caller.
std::optional<std::uint32_t> StoreReport(const Installation& installation, const Report& report,
                                         const std::vector<std::string>& reported, ChunkList* body) {
  MessageHeader header;
  header.ParseHeaders(report.lines);
  ChunkList enclosed;
  TextBlocks text;
  // The header lines of the reported message come first. With a body, an empty line and the body
  // follow, so that the whole message is enclosed; without one, the header is all that the sender
  // gets back.
  for (const std::string& line : WithoutFetchLines(reported)) text.Append(line);
  if (body) {
    text.Append("");
    enclosed.TakeAll(text);
    enclosed.TakeAll(*body);
  } else {
    enclosed.TakeAll(text);
  }
  LocalDelivery delivery(installation, header, report.lines);
  // The filing refers to `enclosed` by its address, so the report has to be stored before this
  // function returns.
  delivery.filing().text = {.header = report.lines, .body = &enclosed, .last_lines = report.closing_lines};
  const auto seat = static_cast<std::uint16_t>(installation.seat);
  std::optional<MailIntake::Stored> stored =
      MailIntake(installation).Store(delivery, [&] { return delivery.FileWritten({.seat = seat}); });
  return stored ? std::optional(stored->message) : std::nullopt;
}

struct LoadedMessage {
  std::vector<std::string> lines;
  MessageHeader header;
  ChunkList body;
};

// Gives nothing if the read fails, if the message isn't there or if its header can't be read. The
// body is whatever the reader has left after the header, so the header must be read first.
std::optional<LoadedMessage> LoadMessage(SpoolFile& spool, std::uint32_t number) {
  std::optional<StoredText> stored = spool.ReadMessage(number);
  if (!stored || !stored->found) return std::nullopt;
  LoadedMessage loaded;
  ChunkReader reader(stored->lines);
  if (!reader.ReadHeaderLines(loaded.lines, true)) return std::nullopt;
  loaded.header.ParseHeaders(loaded.lines);
  loaded.body = reader.TakeRest();
  return loaded;
}

}  // namespace

// A number above 4 counts as the waste basket, which keeps the index inside the table.
Tray MessageItem::tray() const { return kTrays[std::min((flags & kTrayBits) >> 12, 4)]; }

// Changes only the copy in memory. A tray that isn't in the table is kept as filed; the waste
// basket, at place 4, becomes 0x4000. The other flags stay.
void MessageItem::SetTray(Tray tray) {
  const Tray* place = std::ranges::find(kTrays, tray);
  if (place == std::end(kTrays)) place = std::ranges::find(kTrays, Tray::kFiled);
  flags = static_cast<std::uint16_t>((flags & ~kTrayBits) | ((place - kTrays) << 12));
}

// ---- Texts

std::optional<std::string> MessageItem::GetSubject() const {
  // The base is read only if the cache doesn't have the subject.
  return mail_->texts().Subject(subject_id,
                                [&](std::string& text) { return mail_->base().GetSubject(subject_id, text); });
}

std::optional<TextPair> MessageItem::GetSender() const {
  return mail_->texts().Sender(sender_id, [&](TextPair& pair) { return mail_->base().ReadNamePair(sender_id, pair); });
}

// A sent message shows its first recipient. If that is a blind one, only the writer may know of it.
std::optional<TextPair> MessageItem::GetRecipient() const {
  if (Is(kOutgoing) && !IsWrittenByUser()) {
    const auto recipients = mail_->GetRecipients(message, recipient);
    // A failed read gives nothing, while a blind recipient gives an empty pair, so that callers
    // can tell an error from a name that is withheld.
    if (!recipients) return std::nullopt;
    const auto first = std::ranges::find(*recipients, recipient_id, &OfflineMailBase::Recipient::id);
    if (first != recipients->end() && first->status & Envelope::kBcc) return TextPair();
  }
  return mail_->texts().Sender(recipient_id,
                               [&](TextPair& pair) { return mail_->base().ReadNamePair(recipient_id, pair); });
}

std::optional<std::string> MessageItem::GetMessageId() const {
  if (message == 0) return std::string();
  std::optional<BaseFile::MessageIdText> id = mail_->base().GetMessageIdText(message);
  return id ? std::optional(id->text) : std::nullopt;
}

// The seat of the item must be the user's, and the message id must not name another seat of this
// installation. An id that is missing, unreadable or foreign gives author 0, and then the seat
// alone decides.
bool MessageItem::IsWrittenByUser() const {
  if (seat != mail_->seat()) return false;
  // What was imported may have the id of another installation.
  const int author = MatchOwnMessageId(GetMessageId().value_or("")).value_or(0);
  return author == 0 || author == mail_->seat();
}

SpoolFile& MessageItem::Spool() const { return *mail_->installation().mail_spool; }

// Takes the facts from the first item record in the block's header, without reading the text. A
// header too short to hold that record gives the default facts.
StoredItem::TextFacts MessageItem::FactsOf(const StoredText& text) const {
  constexpr std::size_t kFirstItem = 18;  // in a block's header
  if (text.header.size() < kFirstItem + ItemRecord::kHeadLength) return {};
  std::string bytes = text.header.substr(kFirstItem);
  const ItemRecord item(bytes);
  return {item.signature_lines(), item.text_kind() == TextKind::kStoredCopy};
}

// ---- Who may see it

// Whose box, out tray or waste basket it lies in can read it, whatever the box's settings say of its owner and access.
bool MessageItem::IsInOwnTray() const { return !Is(kSeveralBoxes) && tray() != Tray::kFiled && seat == mail_->seat(); }

bool MessageItem::MayAccess() const { return IsInOwnTray() || mail_->ItemAccessAllows(access_seat, access_kind, tags); }

// Outside the user's own tray, access alone is enough only if the item has no owner. An owner
// whose seat has no description any more counts as none; otherwise the user must also share that
// owner's mail.
bool MessageItem::MayChange() const {
  if (IsInOwnTray()) return true;
  const bool has_owner = access_seat != 0 && !mail_->installation().seats->DescribeSeat(access_seat).empty();
  return MayAccess() && (!has_owner || mail_->SharesMailOf(access_seat));
}

// Access isn't enough for unread mail that waits in someone else's box: it stays hidden until it
// is read, unless a tag shows it. In the other trays access decides alone.
bool MessageItem::IsVisibleToUser() const {
  if (!MayAccess()) return false;
  const bool is_in_box = tray() == Tray::kInTray || tray() == Tray::kPending;
  return IsRead() || seat == mail_->seat() || Is(kShownByTag) || !is_in_box;
}

bool MessageItem::IsStillVisible() const {
  // The fresh state goes into a copy, so that the question doesn't alter the item in the list.
  MessageItem now = *this;
  if (mail_->RefreshItem(now) != Found::kFound) return IsVisibleToUser();  // Who reads it next is told what is wrong.
  // Only where a tag decides: the table reads all its tags again, and a search asks this for each message.
  const bool is_owner = now.IsInOwnTray() || mail_->ItemAccessAllows(now.access_seat, kPrivate, {});
  // Has to come before the last line, which passes the tags to the access check.
  if (now.access_kind == kRestricted && !is_owner) mail_->tags().Refresh();
  return now.IsVisibleToUser();
}

bool MessageItem::SetAccess(std::uint16_t new_seat, std::uint8_t kind) {
  if (new_seat == access_seat && kind == access_kind) return true;
  // The rights are judged by the stored state, because someone else may have changed the access
  // since the list was read. A new seat of 0 leaves the item without an owner and needs no shared
  // mail.
  MessageItem now = *this;
  if (mail_->RefreshItem(now) != Found::kFound) return false;
  if (!now.MayChange() || (new_seat != 0 && !mail_->SharesMailOf(new_seat))) {
    GetPrompts().Show({.title = LoadString(text::kMessageAccessTitle), .lines = {LoadString(text::kNoAccessRights)}});
    return false;
  }
  if (mail_->base().SetItemDelivery(message, recipient, new_seat, kind) != Found::kFound) return false;
  access_seat = new_seat;
  access_kind = kind;
  mail_->Announce(*this);
  return true;
}

// ---- Marks

bool MessageItem::SetMarks(std::uint16_t new_bits, std::uint16_t mask, bool notify, std::uint32_t in_box) {
  // Only bits inside the mask count. With marks 01, new bits 11 and mask 01, the difference is 10,
  // the mask leaves 0 and nothing is written.
  if (((marks ^ new_bits) & mask) == 0) return true;
  std::uint16_t record_bits = 0, record_mask = 0;
  // Translates the marks of the list into the flags of the record. Only these two are stored;
  // another mark in the mask would change just the copy in memory.
  for (const auto& [mark, flag] : {std::pair{kRead, ItemRecord::kRead}, {kNew, ItemRecord::kMarkedNew}}) {
    if (mask & mark) record_mask |= flag;
    if (mask & new_bits & mark) record_bits |= flag;
  }
  // If the item becomes unread, the user is asked about the receipt again when it is next read.
  const bool is_unread = mask & kRead && !(new_bits & kRead);
  // The flag is put in the mask but not in the bits, which clears it in the record. The copy
  // follows below, once the base has accepted the change.
  if (is_unread) record_mask |= ItemRecord::kNoReceipt;
  std::optional<MailBase::FlagChange> change =
      mail_->base().SetItemFlags(record_bits, record_mask, message, recipient, mail_->seat(), in_box ? in_box : box);
  if (!change) return false;
  if (is_unread) flags &= ~kReceiptDeclined;
  marks = static_cast<std::uint16_t>((marks & ~mask) | (new_bits & mask));
  // With an item that is claimed or given back, its place, its tags and its access change, too.
  if (((change->flags & ItemRecord::kSeveralBoxes) != 0) != Is(kSeveralBoxes) &&
      mail_->ReadItem(message, recipient, *this) == Found::kFailed)
    return false;
  if (notify) mail_->Announce(*this);
  return true;
}

// An item that is shared with others is claimed before it is marked unread, because only a claimed item can be given
// back to them.
bool MessageItem::SetRead(bool read, bool notify, std::uint32_t in_box) {
  // Marking as read is what claims the item. It isn't announced, so others hear only of the final
  // state, and for an item already read it returns at once.
  if (!read && tray() == Tray::kInTray && !SetMarks(StoredItem::kRead, StoredItem::kRead, false, in_box)) return false;
  return SetMarks(read ? StoredItem::kRead : 0, StoredItem::kRead, notify, in_box);
}

// The mask includes the read mark but the bits don't, so a new item also becomes unread.
bool MessageItem::MarkNew(bool notify) { return SetMarks(kNew, kNew | StoredItem::kRead, notify, 0); }
bool MessageItem::ClearNew(bool notify) { return SetMarks(0, kNew, notify, 0); }

// Tags to remove are left out before the others are added, so a tag in both lists ends up set.
// Tags 3 and 5, with 7 added and 5 removed, become 3 and 7. The same tags in another order are no
// change and aren't written.
bool MessageItem::SetTags(const std::vector<std::uint32_t>& add, const std::vector<std::uint32_t>& remove,
                          bool notify) {
  std::vector<std::uint32_t> changed;
  for (std::uint32_t tag : tags)
    if (std::ranges::find(remove, tag) == remove.end()) AddIds(changed, {tag});
  AddIds(changed, add);
  if (std::ranges::is_permutation(changed, tags)) return true;
  if (mail_->base().ReplaceItemTags(message, recipient, changed) != Found::kFound) return false;
  tags = std::move(changed);
  if (notify) mail_->Announce(*this);
  return true;
}

// An item that isn't shared needs no claim and counts as found. After a claim the item is read
// again, because its place and access are new.
Found MessageItem::Claim(std::uint32_t in_box, bool notify) {
  if (!Is(kSeveralBoxes)) return Found::kFound;
  std::vector<std::uint32_t> others;
  Found found = mail_->base().ClaimItem(message, recipient, mail_->seat(), in_box, others);
  if (found == Found::kFound) found = mail_->ReadItem(message, recipient, *this);
  if (found == Found::kFound && notify) mail_->Announce(*this);
  return found;
}

// ---- Reports to the sender

bool MessageItem::IsReceiptPending() const {
  // Comparing all three flags with the first means that a receipt is wanted and has been neither
  // sent nor declined.
  return !Is(kOutgoing) && tray() == Tray::kInTray && (Is(kSeveralBoxes) || seat == mail_->seat()) &&
         (flags & (kReceiptWanted | kReceiptSent | kReceiptDeclined)) == kReceiptWanted;
}

// Returns the number of the filed report, 0 if there was none to file, and nothing on failure.
std::optional<std::uint32_t> MessageItem::SendReadReceipt(const std::string& from, std::uint16_t disposition) {
  if (!IsReceiptPending()) return 0;
  const Installation& installation = mail_->installation();
  std::optional<LoadedMessage> loaded = LoadMessage(Spool(), message);
  std::optional<TextPair> reader = GetRecipient();
  if (!loaded || !reader) return std::nullopt;

  FileTransaction transaction = BeginStoring(installation);
  std::optional<std::uint32_t> stored = transaction ? std::optional(0u) : std::nullopt;
  // Without an address to notify no report is written, but the item is still marked below, so that
  // the user isn't asked again.
  if (stored && !loaded->header.notification.empty()) {
    const Report report = BuildDispositionReport({.reporter = from,
                                                  .recipient = reader->second,
                                                  .author = mail_->seat(),
                                                  .domain = installation.site->values().domain,
                                                  .reported = &loaded->header,
                                                  .disposition = disposition});
    stored = StoreReport(installation, report, loaded->lines, nullptr);
  }
  // The report and the mark belong to one transaction, so that neither is committed without the
  // other. The copy in memory changes only after the commit.
  if (!stored || !mail_->SetItemMark(message, recipient, kReceiptSent) || !transaction.Commit()) return std::nullopt;
  flags |= kReceiptSent;
  mail_->Announce(*this);
  return stored;
}

bool MessageItem::DeclineReadReceipt() {
  if (!IsReceiptPending()) return true;
  if (!mail_->SetItemMark(message, recipient, kReceiptDeclined)) return false;
  flags |= kReceiptDeclined;
  mail_->Announce(*this);
  return true;
}

// Returns the same kinds of result as SendReadReceipt, but begins no transaction of its own.
std::optional<std::uint32_t> MessageItem::SendRejection() {
  const Installation& installation = mail_->installation();
  std::optional<LoadedMessage> loaded = LoadMessage(Spool(), message);
  std::optional<TextPair> reader = GetRecipient();
  if (!loaded || !reader) return std::nullopt;
  const std::string& sender = loaded->header.return_path;
  // An empty return path is how mail systems mark their own reports. Answering one could set two
  // of them writing to each other.
  if (sender.empty() || sender == "<>") return 0;
  // Nobody has delivered an imported letter to this user, so he speaks for nobody else whom it names.
  if (loaded->header.is_imported && !mail_->FindForeignName(reader->second).empty()) return 0;
  std::optional<Report> report = BuildDeliveryReport({.reporter = "Larkmoor_SMTP_Server",
                                                      .host = installation.site->values().domain,
                                                      .reported = &loaded->header,
                                                      .recipient = sender,
                                                      .attach_message = true,
                                                      .recipients = {{.address = "<" + reader->second + ">"}}});
  if (!report) return 0;
  // The finished report decides whether the body goes back too or only the header.
  return StoreReport(installation, *report, loaded->lines, report->attach_message ? &loaded->body : nullptr);
}

// All four conditions must hold; an item in the out tray that carries a seat number doesn't count.
bool MessageItem::IsPendingDelivery() const {
  return seat == 0 && Is(kOutgoing) && !Is(kSeveralBoxes) && tray() == Tray::kOutTray;
}

}  // namespace items
