#include "duvariv/net/mail/message_task.h"

#include "core/app/inter_app.h"
#include "core/base/text.h"
#include "core/kit/message_id.h"
#include "core/text/address.h"
#include "duvariv/net/mail/site.h"
#include "duvariv/net/mail/strings.h"
#include "message/body/chunk_reader.h"
#include "message/header/header_lines.h"
#include "platform/base/resources.h"
#include "store/admin/site_settings.h"
#include "store/delivery/collected_letter.h"
#include "store/mail/mail_base.h"
#include "store/news/news_base.h"
#include "store/rules/rule_tables.h"
#include "store/spool/mail_spool.h"
#include "store/spool/news_block.h"
#include "store/spool/news_spool.h"

namespace duvariv {

using namespace store;
using Kind = FilingResult::Kind;
using Place = FilingResult::Place;

namespace {

constexpr std::string_view kDuplicateLine = "Received: (duplicate)", kLineEnd = "\r\n";

// Fields that stay the same however often a server hands out the message. Those of relays tell apart what devices send
// without an id and a date.
std::vector<std::string> IdentityIn(const std::vector<std::string>& header_lines) {
  std::vector<std::string> identity;
  for (message::HeaderLines field(header_lines); field.Next();)
    for (const char* name : {"Received", "Message-ID", "Date", "From", "Subject"})
      if (core::EqualsNoCase(field.name(), name)) identity.emplace_back(field.text());
  return identity;
}

// Without the lines that were put in front of it when it was filed.
std::vector<std::string> IdentityOfStored(const std::vector<std::string>& header_lines) {
  std::vector<std::string> identity = IdentityIn(header_lines);
  const bool is_duplicate = !identity.empty() && identity.front().starts_with(kDuplicateLine);
  identity.erase(identity.begin(),
                 identity.begin() + std::min<std::ptrdiff_t>(is_duplicate ? 2 : 1, std::ssize(identity)));
  return identity;
}

}  // namespace

std::string FilingResult::PlaceText() const {
  if (place == Place::kNews) return LoadString(text::kPlaceNews);
  return LoadString(place == Place::kWasteBasket ? text::kPlaceWasteBasket : text::kPlaceMailBox);
}

void MessageTask::TakeLine(std::string_view line, bool goes_on) {
  size_ += line.size() + (goes_on ? 0 : kLineEnd.size());
  const bool is_rest = std::exchange(goes_on_, goes_on);
  if (in_body_)
    body_.Append(line);
  else if (is_rest)
    lines_.back() += line;
  else if (line.empty())
    in_body_ = true;
  else
    lines_.emplace_back(line);
}

void MessageTask::PrependHeader(const std::vector<std::string>& lines) {
  lines_.insert(lines_.begin(), lines.begin(), lines.end());
}

// All whom the message names in the installation's domains, and "" for somebody whom it reaches in another way: the
// user whose mailbox elsewhere it names, or who reads a mailing list.
std::vector<std::string> MessageTask::PossibleRecipients(const ServerMailbox& mailbox) const {
  const CollectedLetter letter(home_, mailbox, header_, RuleHeader(lines_).Fields(false));
  std::vector<std::string> recipients;
  const auto add = [&](const Addressees& named, bool counts_elsewhere) {
    for (const Addressee& one : named)
      if (one.is_here || (counts_elsewhere && (one.is_own || one.is_list)))
        recipients.push_back(one.is_here ? one.mailbox.address : "");
  };
  for (const Addressees* named : {&letter.by_server, &letter.by_last_relay}) add(*named, false);
  for (const Addressees& named : letter.earlier) add(named, false);
  for (const Addressees* named : {&letter.by_header, &letter.before_resending}) add(*named, true);
  if (recipients.empty() || letter.names_others) recipients.emplace_back();
  // A rule may accept the user by name, and refuse all others.
  if (!letter.owner.empty() && std::ranges::count(recipients, "") > 0)
    recipients.push_back("<" + letter.owner + "@" + home_.site->values().domain + ">");
  return recipients;
}

// Mail is refused for its recipients only if each of them is refused, since it may be meant for any.
bool MessageTask::IsRefused(const IncomingEnvelope& envelope, std::uint64_t announced_size, ChunkReader* body) const {
  const bool is_collected = envelope.recipients.empty();
  const std::string& sender = envelope.sender.empty() ? header_.return_path : envelope.sender;
  const std::vector<std::string> recipients = is_collected ? PossibleRecipients(envelope.mailbox) : envelope.recipients;
  RuleHeader header(lines_);
  return std::ranges::all_of(recipients, [&](const std::string& recipient) {
    // Nobody's address fits no rule, not even "*".
    const RouteAddress parts = recipient.empty() ? RouteAddress() : ParseEnvelopeAddress(recipient);
    const std::string address = parts.local_part.empty() ? "" : JoinAddress(parts.local_part, parts.domain);
    const MailTraits traits{.user = parts.local_part,
                            .subject = header_.subject,
                            .from = header_.Author().address,
                            .from_name = header_.Author().name,
                            .to = address,
                            .envelope_from = sender,
                            .header = &header};
    return home_.rules->RefusesMail(traits, body, std::max(size_, announced_size)) ||
           (is_collected &&
            home_.rules->RefusesRecipient(parts.local_part, address, sender, RuleTables::Arrival::kCollected));
  });
}

FilingResult MessageTask::CheckHeader(const ServerMailbox& mailbox, std::uint64_t announced_size) {
  header_.ParseHeaders(lines_);
  return {IsRefused({.mailbox = mailbox}, announced_size, nullptr) ? Kind::kRefused : Kind::kFetchWhole};
}

// What only mailing lists took leaves no trace in the mail base. Its stored "Received" line tells whether this very
// copy was filed before the line dropped.
bool MessageTask::IsInMailingLists() {
  if (!home_.news_spool || !home_.rules->HasMailingLists()) return false;
  std::optional<BaseFile::KnownMessage> known = home_.news->FindByMessageId(LetterId(header_));
  if (!known || !(known->flags & kArticleFiled)) return false;
  // A stranger's article can have any such line.
  const std::optional<MessageHeader> stored = home_.news_spool->ParseStoredHeader(known->number);
  return stored && IsOfMailingList(*stored) && !stored->own_received.id.empty() &&
         stored->own_received.id == header_.own_received.id;
}

std::vector<std::string> MessageTask::Identity() const { return IdentityIn(lines_); }

std::optional<std::vector<std::string>> MessageTask::IdentityOf(std::uint32_t message) const {
  const std::optional<std::vector<std::string>> stored = home_.mail_spool->ReadHeaderLines(message);
  return stored ? std::optional(IdentityOfStored(*stored)) : std::nullopt;
}

bool MessageTask::HasBodyOf(std::uint32_t message) {
  std::optional<StoredText> stored = home_.mail_spool->ReadMessage(message);
  std::vector<std::string> header;
  if (!stored || !stored->found) return false;
  ChunkReader known(stored->lines), body(body_);
  return known.ReadHeaderLines(header, true) && SameRest(known, body);
}

FilingResult MessageTask::File(const Arrival& arrival) {
  // A box or a user may have gone while the text arrived.
  if (!RefreshTables(home_)) return {Kind::kFailed};
  FilingResult result = Store(arrival);
  Announce(result);
  return result;
}

void MessageTask::Announce(FilingResult& result) const {
  if (result.stored.message == 0 && result.stored.article == 0) return;
  MailIntake(home_).JoinCompleted(result.stored);
  result.place = AnnounceFiled(home_, reporter_, result.stored);
}

FilingResult MessageTask::Store(const Arrival& arrival) {
  header_.ParseHeaders(lines_);
  const IncomingEnvelope& envelope = arrival.envelope;
  // The message may be genuine: its writer may have deleted it since.
  if (arrival.can_be_returned && MatchOwnMessageId(header_.message_id).value_or(0) != 0 &&
      !header_.IsDeliveryReport()) {
    const std::optional<BaseFile::KnownMessage> written = home_.mail->FindByMessageId(header_.message_id);
    if (!written) return {Kind::kFailed};
    if (written->number == 0) return {Kind::kUnknownOwn};
  }
  ChunkReader body(body_);
  // Some servers announce far more than they send.
  const std::uint64_t cut_from = envelope.is_whole ? 0 : arrival.announced_size;
  if (IsRefused(envelope, cut_from, &body)) return {Kind::kRefused};
  if (IsInMailingLists()) return {Kind::kFiled, Place::kNews};

  std::optional<BaseFile::KnownMessage> known = home_.mail->FindByMessageId(header_.PrimaryId());
  if (!known) return {Kind::kFailed};
  const bool is_duplicate = known->flags & ItemRecord::kStored;
  if (is_duplicate) {
    PrependHeader({std::string(kDuplicateLine) + " id " + NewMessageId(0, LocalHostName(home_)),
                   " ; " + CurrentTime().FormatRfc822()});
    header_.ParseHeaders(lines_);
  } else {
    header_.flags |= arrival.server_flag;
  }

  std::optional<MailIntake::Stored> stored = MailIntake(home_).Receive(header_, Text(), envelope);
  if (!stored || (stored->message == 0 && stored->article == 0)) return {Kind::kFailed};
  return {.kind = is_duplicate ? Kind::kDuplicate : Kind::kFiled, .stored = *stored};
}

FilingResult MessageTask::Complete(std::uint32_t message) {
  header_.ParseHeaders(lines_);
  if (!home_.mail_spool->CompleteMessage(message, Text())) return {Kind::kFailed};
  return {Kind::kFiled, AnnounceFiled(home_, reporter_, {.message = message})};
}

// The message is stored whatever fails here.
Place AnnounceFiled(const Installation& home, Reporter& reporter, const MailIntake::Stored& stored) {
  std::vector<std::uint32_t> boxes, groups;
  bool is_wasted = false, is_boxless = false;
  if (stored.message != 0) {
    static_cast<void>(home.mail->VisitItems(stored.message, [&](StoredRecord& record) {
      const ItemRecord item(record.bytes);
      is_wasted = is_wasted || item.state() == ItemState::kWasteBasket;
      is_boxless = is_boxless || item.state() != ItemState::kInTray;
      AddIds(boxes, item.boxes());
      if (item.box() != 0) AddIds(boxes, {item.box().value()});
      return true;
    }));
  }
  if (stored.article != 0) {
    std::string block = home.news_spool->ReadHeader(stored.article).value_or("");
    groups = NewsBlock(block).groups();
  }
  reporter.Notify([=](InterApp& other) {
    for (std::uint32_t box : boxes) other.PostMessageFiled(box);
    for (std::uint32_t group : groups) other.Post(kGroupChanged, group);
    if (is_boxless) other.PostStoreChanged();
  });
  if (stored.message == 0) return Place::kNews;
  return is_wasted ? Place::kWasteBasket : Place::kMailBox;
}

}  // namespace duvariv
