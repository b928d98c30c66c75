/*
 * Moves mail from the out tray to the clients that send it, and writes the results back.
 * ScanOutTray reads the tray, marks what can leave as held there and keeps it in messages_.
 * PickHosts then hands out hosts, TakeMessageFor gives a host's client one transaction at a time,
 * and Settle takes back its outcomes. Flush writes back what is left once no host is taken.
 * Messages, hosts, settings and the gateway's pacing are shared by the callers, so these methods
 * lock mutex_, and the helpers they call rely on that lock.
 */
#include "duvariv/net/mail/outgoing_queue.h"

#include <algorithm>

#include "core/app/inter_app.h"
#include "core/records/file_transaction.h"
#include "duvariv/net/mail/strings.h"
#include "message/body/chunk_reader.h"
#include "platform/base/resources.h"
#include "store/mail/mail_base.h"
#include "store/news/news_base.h"
#include "store/spool/mail_spool.h"

namespace duvariv {

using namespace store;

namespace {

constexpr std::size_t kMostRecipients = 100;  // of one transaction
constexpr char kAgent[] = "Larkmoor_SMTP_Client";

// The same name as a gateway and as a recipient's domain makes two hosts, since Is() compares that
// flag too.
bool Contains(const std::vector<DeliveryHost>& hosts, const DeliveryHost& host) {
  return std::ranges::any_of(hosts, [&](const DeliveryHost& other) { return other.Is(host); });
}

void Announce(Reporter& reporter, std::uint16_t seat) {
  reporter.Notify([seat](InterApp& other) { other.Post(kUsersMailChanged, seat); });
}

}  // namespace

// In an item that isn't flagged as mail, address 0 stands for the posting to newsgroups.
// ReadMessage leaves it out, and ScanOutTray counts it as an article.
bool IsPosting(const ItemRecord& item, const Envelope::Recipient& recipient) {
  return !(item.second_flags() & MessageHeader::kIsMail) && recipient.address == 0;
}

bool HasWaited(const ItemRecord& item, std::uint32_t post_delay) {
  return MailBase::SecondsUntilDue(item, post_delay) == 0;
}

// On false, `text` and `header` are as the caller left them: the text is moved out only after its
// header could be read.
bool ReadArticle(SpoolFile& out_tray, std::uint32_t message, StoredText& text, message::MessageHeader& header) {
  std::optional<StoredText> stored = out_tray.ReadMessage(message);
  std::vector<std::string> lines;
  if (!stored || !stored->found || !message::ChunkReader(stored->lines).ReadHeaderLines(lines, true)) return false;
  text = std::move(*stored);
  header.ParseHeaders(lines);
  return true;
}

// The first group that the news base knows decides, even if later ones belong to another server.
// If none is known, it is the server of an empty group.
std::uint32_t ServerOfArticle(NewsBase& news, const message::MessageHeader& header) {
  NewsGroup group;
  for (const std::string& name : header.newsgroups)
    if (news.FindGroup(name, group) == Found::kFound) return news.ServerOf(group);
  return news.ServerOf({});
}

OutgoingQueue::OutgoingQueue(const Installation& home, Reporter& reporter)
    : home_(home), reporter_(reporter), status_(reporter, Service::kMailOut, "") {}

// ---- Filling it

bool OutgoingQueue::ReleaseLeftovers() {
  // Releases every held record, whoever holds it, and doesn't look at messages_. So it has to run
  // before the first scan, or it would release what this queue is sending.
  std::optional<std::vector<StoredRecord>> records = home_.mail->ReadOutTray();
  if (!records) return false;
  std::erase_if(*records, [](StoredRecord& record) { return !ItemRecord(record.bytes).Is(ItemRecord::kHeld); });
  if (records->empty()) return true;
  FileTransaction transaction({home_.mail, home_.mail_spool});
  for (StoredRecord& record : *records) {
    const ItemRecord item(record.bytes);
    // A record that has gone meanwhile is no failure; only kFailed gives up, before the commit.
    if (home_.mail->UpdateOutgoing(item.message(), item.recipient(), MailBase::Hold::kRelease) == Found::kFailed)
      return false;
  }
  return transaction.Commit();
}

// Returns nullopt if a name can't be read, but a message without recipients if there is nothing to
// send or report by mail. It plans with settings_, which must be the new ones by then.
std::optional<OutgoingQueue::OutgoingMessage> OutgoingQueue::ReadMessage(const ItemRecord& item, Scan scan) {
  const Envelope envelope(item.envelope());
  OutgoingMessage message{{item.message(), item.recipient(), item.seat(), envelope.sender}};
  for (std::size_t i = 0; i < envelope.recipients.size(); ++i) {
    const Envelope::Recipient& stored = envelope.recipients[i];
    if (IsPosting(item, stored) || !(stored.IsUnsent() || stored.status & Envelope::kReportDue)) continue;
    TextPair name_and_address;
    if (!home_.mail->ReadNamePair(stored.address, name_and_address)) return std::nullopt;
    // `i` is the place in the stored envelope. It differs from the place in message.recipients as
    // soon as one was skipped, and PutInto needs the former.
    OutRecipient& recipient = message.recipients.emplace_back(i, "<" + name_and_address.second + ">", stored);
    recipient.PlanHosts(settings_, CurrentTime());
    // Only after PlanHosts, which sets the rest anew from the last attempt.
    if (EndsRest(scan, item.message())) recipient.Wake();
    // Such a character would break the line of the SMTP command. The length 3 is needed, as the
    // NUL would otherwise end the set. One that has failed already is left alone, or it would get
    // a second entry in its transcript.
    if (stored.IsUnsent() && recipient.address().find_first_of(std::string_view("\r\n\0", 3)) != std::string::npos)
      recipient.Fail(LoadString(text::kBadRecipient));
  }
  return message;
}

// Whether one has waited long enough since the last scan. Its writer expects it to leave now.
bool OutgoingQueue::HasNewLetter(std::vector<StoredRecord>& records) {
  std::set<std::uint32_t> due;
  for (StoredRecord& record : records) {
    const ItemRecord item(record.bytes);
    if (!item.Is(ItemRecord::kSendLater) && HasWaited(item, settings_.post_delay)) due.insert(item.message());
  }
  // due_ now has the new set and `due` the old one. After {3, 5}, a scan that finds {5, 8} reports
  // a new letter, and one that finds {5} doesn't.
  std::swap(due, due_);
  return !std::ranges::includes(due, due_);
}

// A letter at which the server was lost may be the cause of that, or have arrived: only the user wakes it.
bool OutgoingQueue::EndsRest(Scan scan, std::uint32_t message) const {
  return scan == Scan::kAtOnce || (scan == Scan::kAgain && !hang_ups_.contains(message));
}

bool OutgoingQueue::ScanOutTray(const SendSettings& settings, Scan scan) {
  std::lock_guard guard(mutex_);
  std::optional<std::vector<StoredRecord>> records = home_.mail->ReadOutTray();
  if (!records) return false;
  // Compared before settings_ is overwritten in the next line.
  const bool has_other_gateway = settings.gateway != settings_.gateway;
  settings_ = settings;
  // HasNewLetter stands first because it also updates due_, which has to happen in each scan,
  // whatever its kind.
  if (HasNewLetter(*records) && scan == Scan::kDue) scan = Scan::kAgain;
  if (has_other_gateway || scan == Scan::kAgain || scan == Scan::kAtOnce) gateway_.Reset();
  stopped_hosts_.clear();
  // Messages in the queue keep their state in memory, which may be ahead of the tray. They are
  // only woken here, and skipped below so that none is queued twice.
  std::set<std::uint32_t> queued;
  for (OutgoingMessage& message : messages_) {
    queued.insert(message.item.message);
    if (EndsRest(scan, message.item.message)) std::ranges::for_each(message.recipients, &OutRecipient::Wake);
  }

  std::list<OutgoingMessage> due;
  std::size_t articles = 0;
  std::string idle_server;
  bool lacks_host = false;
  waiting_ = 0;
  for (StoredRecord& record : *records) {
    const ItemRecord item(record.bytes);
    if (!item.Is(ItemRecord::kOutgoing) || item.Is(ItemRecord::kSendLater)) continue;
    const bool is_article = std::ranges::any_of(
        Envelope(item.envelope()).recipients,
        [&](const Envelope::Recipient& recipient) { return IsPosting(item, recipient) && recipient.IsUnsent(); });
    articles += is_article;
    if (is_article && idle_server.empty()) idle_server = IdleServerOf(item);
    std::optional<OutgoingMessage> message = ReadMessage(item, scan);
    if (!message) return false;
    if (message->recipients.empty()) continue;
    // Counts also what is still held back by the delay, is resting or is queued already.
    ++waiting_;
    lacks_host = lacks_host || std::ranges::none_of(message->recipients, &OutRecipient::host);
    if (scan == Scan::kCount || queued.contains(item.message())) continue;
    if (scan != Scan::kAtOnce && !HasWaited(item, settings_.post_delay)) continue;
    // A message with nothing to send is taken as well if a report is due: Flush files it.
    if (std::ranges::any_of(message->recipients, [&](const OutRecipient& r) { return IsDue(r) || r.IsReportDue(); }))
      due.push_back(std::move(*message));
  }
  ShowCounts(articles, lacks_host);
  StatusLine posting(reporter_, Service::kNewsOut, "");
  idle_server.empty() ? posting.Forget() : posting.Fail(FormatRes(text::kNewsServerIsIdle, idle_server));
  return due.empty() || Hold(std::move(due));
}

// The server that the article waits for in vain, or "".
std::string OutgoingQueue::IdleServerOf(const ItemRecord& article) const {
  const auto& idle_servers = settings_.idle_news_servers;
  StoredText text;
  message::MessageHeader header(true);
  // The test for idle servers comes first, as it saves reading each article from the spool.
  if (idle_servers.empty() || !ReadArticle(*home_.mail_spool, article.message(), text, header)) return "";
  const auto server = idle_servers.find(ServerOfArticle(*home_.news, header));
  return server == idle_servers.end() ? "" : server->second;
}

void OutgoingQueue::ShowCounts(std::size_t articles, bool lacks_host) {
  status_.SetWaiting(waiting_);
  StatusLine(reporter_, Service::kNewsOut, "").SetWaiting(articles);
  if (lacks_host) status_.Fail(LoadString(text::kNoOutgoingServer));
  // Forgets the error only when a host has just become available. Doing so in each scan would wipe
  // out other failures shown in that line.
  if (std::exchange(lacked_host_, lacks_host) && !lacks_host) status_.Forget();
}

// Those that LARKMOOR has taken back since they were read are left out.
bool OutgoingQueue::Hold(std::list<OutgoingMessage> messages) {
  std::set<std::uint16_t> seats;
  {
    // The block ends the transaction before the other program is told. messages_ is untouched
    // until the commit has worked, so a failure leaves nothing half queued.
    FileTransaction transaction({home_.mail, home_.mail_spool});
    for (auto message = messages.begin(); message != messages.end();) {
      const Found found = home_.mail->UpdateOutgoing(message->item.message, message->item.copy, MailBase::Hold::kHold);
      if (found == Found::kFailed) return false;
      seats.insert(message->item.seat);
      message = found == Found::kFound ? std::next(message) : messages.erase(message);
    }
    if (!transaction.Commit()) return false;
  }
  for (std::uint16_t seat : seats) Announce(reporter_, seat);
  // In the order of writing, but one at which the server hangs up each time must not stand in the others' way.
  auto rank = [](const OutgoingMessage& message) {
    // With attempts of 0 and 2, message 7 ranks as (2, 7), behind message 9 with (1, 9). There
    // must be at least one recipient; ScanOutTray drops messages without.
    return std::pair(std::ranges::max_element(message.recipients, {}, &OutRecipient::attempts)->attempts(),
                     message.item.message);
  };
  messages.sort([&](const OutgoingMessage& a, const OutgoingMessage& b) { return rank(a) < rank(b); });
  messages_.splice(messages_.end(), messages);
  return true;
}

// ---- Sending from it

bool OutgoingQueue::IsDue(const OutRecipient& recipient) const {
  // The recipient's own IsDue comes first: it is false without a host, so host() isn't null after
  // it.
  return recipient.IsDue() &&
         (!recipient.host()->is_gateway || gateway_.SecondsUntilDue(settings_, CurrentTime()) == 0);
}

std::uint32_t OutgoingQueue::SecondsUntilGatewayIsDue() {
  std::lock_guard guard(mutex_);
  return gateway_.SecondsUntilDue(settings_, CurrentTime());
}

std::vector<DeliveryHost> OutgoingQueue::PickHosts() {
  std::lock_guard guard(mutex_);
  std::vector<DeliveryHost> picked;
  for (const OutgoingMessage& message : messages_) {
    for (const OutRecipient& recipient : message.recipients) {
      // The limit is for all calls together: with max_client 3 and two hosts taken, one more is
      // picked. A setting of 0 counts as 1, or nothing would ever leave.
      if (taken_hosts_.size() >= std::max(settings_.max_client, 1u)) return picked;
      if (!IsDue(recipient) || Contains(taken_hosts_, *recipient.host()) || Contains(stopped_hosts_, *recipient.host()))
        continue;
      picked.push_back(*recipient.host());
      taken_hosts_.push_back(picked.back());
    }
  }
  return picked;
}

// With `until_next_scan`, PickHosts passes over the host until ScanOutTray clears the list, though
// its recipients are still due.
void OutgoingQueue::ReleaseHost(const DeliveryHost& host, bool until_next_scan) {
  std::lock_guard guard(mutex_);
  std::erase_if(taken_hosts_, [&](const DeliveryHost& other) { return other.Is(host); });
  if (until_next_scan) stopped_hosts_.push_back(host);
}

// No client may be at work any more: its host could be picked a second time, and Flush would no
// longer wait for it.
void OutgoingQueue::ReleaseAllHosts() {
  std::lock_guard guard(mutex_);
  taken_hosts_.clear();
}

// A host has one client, so nobody else takes these recipients meanwhile. A message at which the server hangs up comes
// last, so that it doesn't hold up the others.
std::optional<MailTransaction> OutgoingQueue::TakeMessageFor(const DeliveryHost& host) {
  std::lock_guard guard(mutex_);
  auto is_due = [&](const OutRecipient& recipient) { return IsDue(recipient) && recipient.host()->Is(host); };
  OutgoingMessage* chosen = nullptr;
  for (OutgoingMessage& message : messages_) {
    if (!std::ranges::any_of(message.recipients, is_due)) continue;
    const bool is_suspect = hang_ups_.contains(message.item.message);
    // The first suspect is only a fallback. If 4 and 6 are suspects and 9 isn't, 9 is chosen;
    // without 9, it is 4.
    if (!chosen || !is_suspect) chosen = &message;
    if (!is_suspect) break;
  }
  if (!chosen) return std::nullopt;

  MailTransaction transaction{.item = chosen->item};
  // Those beyond the limit stay due for a later transaction: 250 recipients take three, of 100,
  // 100 and 50. Here `i` is the place in chosen->recipients, as RecordOutcome expects.
  for (std::size_t i = 0; i < chosen->recipients.size() && transaction.recipients.size() < kMostRecipients; ++i)
    if (is_due(chosen->recipients[i])) transaction.recipients.push_back({i, chosen->recipients[i].address()});
  // While this isn't 0, Update keeps the message, so that Settle finds it again. Each transaction
  // must therefore be settled once, and before its host is released.
  ++chosen->clients;
  return transaction;
}

bool OutgoingQueue::Settle(const DeliveryHost& host, MailTransaction transaction) {
  std::lock_guard guard(mutex_);
  const Place message = std::ranges::find(messages_, transaction.item.message,
                                          [](const OutgoingMessage& queued) { return queued.item.message; });
  --message->clients;
  auto has = [&](SendOutcome outcome) {
    return std::ranges::count(transaction.recipients, outcome, &MailTransaction::Recipient::outcome) > 0;
  };
  const bool is_fewer = has(SendOutcome::kDeferred) || has(SendOutcome::kRefused);  // The others may do better alone.
  // A connection that failed before the message was begun says nothing against it, and leaves its
  // count as it is.
  if (!has(SendOutcome::kHostFailed)) {
    hang_ups_.erase(transaction.item.message);
  } else if (transaction.was_begun) {
    // The entry alone makes the message a suspect, even with a count of 0. From the second counted
    // hang-up on, the outcome becomes kDeferred, so that the gateway isn't blamed below and the
    // recipients move on to their next host or rest.
    unsigned& hang_ups = hang_ups_[transaction.item.message];
    // It seems to be the message that makes the server hang up. It rests, and the server is there for the others.
    if (!is_fewer && ++hang_ups > 1)
      for (MailTransaction::Recipient& recipient : transaction.recipients)
        if (recipient.outcome == SendOutcome::kHostFailed) recipient.outcome = SendOutcome::kDeferred;
  }
  // The pacing has to be brought up to date before RecordOutcome asks it for tries left. With
  // gate_failures 3, the first and second failure keep the recipients at the gateway, and the
  // third sends them on.
  if (host.is_gateway && transaction.was_unanswered)
    gateway_.NoteSilence(settings_, CurrentTime());
  else if (host.is_gateway && has(SendOutcome::kHostFailed))
    gateway_.NoteFailure(settings_, CurrentTime());
  if (host.is_gateway && has(SendOutcome::kDelivered)) gateway_.Reset();
  for (const MailTransaction::Recipient& result : transaction.recipients) RecordOutcome(*message, host, result);
  return Update(message, false);
}

void OutgoingQueue::RecordOutcome(OutgoingMessage& message, const DeliveryHost& host,
                                  const MailTransaction::Recipient& result) {
  OutRecipient& recipient = message.recipients[result.place];
  // Stays as it was, and so is still due.
  if (result.outcome == SendOutcome::kUntried) return;
  if (result.outcome == SendOutcome::kDelivered) {
    if (message.item.CountsAsSent()) reporter_.Log(text::kMailSent, recipient.address(), host.name);
    return recipient.RecordSuccess();
  }
  recipient.RecordFailure({.outcome = result.outcome,
                           .attempt = result.attempt,
                           .stays_with_host = host.is_gateway && result.outcome == SendOutcome::kHostFailed &&
                                              gateway_.HasTriesLeft(settings_)},
                          settings_);
}

// ---- Writing it back

bool OutgoingQueue::Store(const OutgoingMessage& message, bool stays) {
  // Only status, attempts and the last attempt are written. The transcript and the place in the
  // list of hosts live in memory, so a message that is read again starts with its first host. One
  // that has gone from the tray is no failure.
  auto change = [&](Envelope& envelope) {
    for (const OutRecipient& recipient : message.recipients) recipient.PutInto(envelope);
  };
  return home_.mail->UpdateOutgoing(message.item.message, message.item.copy,
                                    stays ? MailBase::Hold::kHold : MailBase::Hold::kRelease, change) != Found::kFailed;
}

bool OutgoingQueue::Report(OutgoingMessage& message) {
  DeliveryReportRequest request{.reporter = kAgent};
  // Works on a copy, so that the reports are still due in memory if filing them fails. The
  // callback stores the copy, in which they are marked as done, and releases the message.
  OutgoingMessage reported = message;
  for (OutRecipient& recipient : reported.recipients) {
    if (recipient.IsReportDue()) request.recipients.push_back(recipient.ToReport());
    recipient.NoteReported();
  }
  if (!ReportFailures(home_, reporter_, message.item, std::move(request), [&] { return Store(reported, false); }))
    return false;
  message = std::move(reported);
  status_.CountRejected();
  return true;
}

// The results are stored before the report is filed, so that a report that fails can't cause a second sending. After a
// failure the message stays here, where its results are known, until a flush succeeds.
bool OutgoingQueue::Update(Place message, bool final) {
  // This is the recipient's own IsDue, without the gateway's pacing: a message that waits for the
  // next try at the gateway stays in the queue. Reports wait until the message leaves, so that one
  // covers all its failed recipients.
  const bool stays = !final && (message->clients > 0 || std::ranges::any_of(message->recipients, &OutRecipient::IsDue));
  const bool reports = !stays && std::ranges::any_of(message->recipients, &OutRecipient::IsReportDue);
  // Stays held while a report is to come; Report releases it.
  if (!Store(*message, stays || reports) || (reports && !Report(*message))) {
    status_.Fail(LoadString(text::kOutTrayFailure));
    return false;
  }
  if (stays) return true;
  // A message with resting recipients leaves the queue but is still counted as waiting.
  if (std::ranges::all_of(message->recipients, &OutRecipient::IsFinished) && waiting_ > 0)
    status_.SetWaiting(--waiting_);
  Announce(reporter_, message->item.seat);
  messages_.erase(message);
  return true;
}

bool OutgoingQueue::Flush() {
  std::lock_guard guard(mutex_);
  // False means only that clients are at work. If writing fails, the result is still true, and the
  // messages stay for the next flush.
  if (!taken_hosts_.empty()) return false;
  if (!WriteBack()) status_.Fail(LoadString(text::kOutTrayFailure));
  return true;
}

bool OutgoingQueue::WriteBack() {
  for (auto next = messages_.begin(); next != messages_.end();) {
    // Advanced beforehand, since Update erases the message from the list.
    const Place message = next++;
    if (std::ranges::any_of(message->recipients, &OutRecipient::IsReportDue) && !Update(message, true)) return false;
  }
  if (messages_.empty()) return true;
  // The others in one go: there may be thousands.
  {
    FileTransaction transaction({home_.mail, home_.mail_spool});
    auto store = [this](const OutgoingMessage& message) { return Store(message, false); };
    // The queue is emptied only after the commit, so a failure loses no results.
    if (!std::ranges::all_of(messages_, store) || !transaction.Commit()) return false;
  }
  std::set<std::uint16_t> seats;
  for (const OutgoingMessage& message : std::exchange(messages_, {})) seats.insert(message.item.seat);
  for (std::uint16_t seat : seats) Announce(reporter_, seat);
  return true;
}

}  // namespace duvariv
