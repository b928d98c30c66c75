#include "duvariv/net/mail/pop_client.h"

#include <algorithm>
#include <map>

#include "core/app/inter_app.h"
#include "core/base/md5.h"
#include "core/base/noted_alerts.h"
#include "core/base/prompts.h"
#include "core/base/text.h"
#include "duvariv/net/mail/received_line.h"
#include "duvariv/net/mail/site.h"
#include "duvariv/net/mail/strings.h"
#include "duvariv/net/session/strings.h"
#include "platform/base/clock.h"
#include "platform/base/host_text.h"
#include "platform/base/resources.h"
#include "store/mail/mail_base.h"
#include "store/rules/rule_tables.h"

namespace duvariv {

using namespace store;

namespace {

constexpr char kProtocol[] = "POP3";
// One message that the server can't hand out must not keep the others from being fetched.
constexpr std::uint32_t kMostRefusalsInARow = 20;
// A server that refuses its ids in more collections than these has none any more.
constexpr unsigned kMostCollectionsWithoutIds = 3;

// Messages that arrive quickly are filed together, since the disk takes as long for many as for one.
constexpr std::size_t kMostFiledTogether = 50;
constexpr std::uint64_t kMostBytesTogether = 1 << 20;
constexpr DWORD kMillisecondsBetweenFilings = 1000;

// Room for two million messages in a mailbox.
constexpr std::uint64_t kLongestListing = 256 << 20;

// Some servers only estimate the sizes that they announce.
constexpr std::uint64_t kSizeTolerance = 200;

std::string FromLine(const std::vector<std::string>& lines) {
  auto found =
      std::ranges::find_if(lines, [](const std::string& line) { return core::StartsWithNoCase(line, "From:"); });
  return found == lines.end() ? "" : *found;
}

}  // namespace

POPClient::POPClient(const Installation& home, Reporter& reporter, BreakMemory& memory, MailboxAccount account,
                     std::function<void()> signed_on)
    : home_(home),
      reporter_(reporter),
      memory_(memory),
      account_(std::move(account)),
      signed_on_(std::move(signed_on)),
      names_(account_.known_user.empty() ? account_.user : account_.known_user,
             account_.known_host.empty() ? account_.host : account_.known_host),
      status_(reporter, Service::kMailIn, account_.user + " at " + account_.host),
      are_ids_trusted_(account_.known_host.empty() && account_.known_user.empty()) {
  status_.SetActivity(ServiceStatus::Activity::kConnecting);
}

void POPClient::Talk(Channel& channel) {
  const NotedAlerts noted;
  dialogue_.emplace(channel);
  dialogue_->SetIdleWork([this] { StoreArrived(); });
  reporter_.Notify([](InterApp& other) { other.BeginReceiving(); });
  reporter_.Log(text::kCollectingMail, kProtocol, account_.host);
  if (Connect()) {
    const bool is_complete = SignOn() && Collect();
    // Until the server has confirmed its deletions, their messages still count as being there.
    if (Quit() && is_complete) {
      std::vector<std::string> keys;
      for (const auto& [number, message] : messages_)
        if (message.disposition != Disposition::kDelete) keys.insert(keys.end(), {message.key, message.older_key});
      if (!home_.mail->UpdateMailboxIds(names_.mailbox(), keys)) StoreFailed();
      if (!has_failed_) {
        status_.Succeed();
        if (noted.lines().empty()) reporter_.ForgetFaults(names_.mailbox());
      }
    }
    LogSummary();
  }
  status_.SetWaiting(0);
  status_.SetActivity(ServiceStatus::Activity::kIdle);
  reporter_.Notify([](InterApp& other) { other.EndReceiving(); });
  if (!noted.alerts().empty()) reporter_.Warn(names_.mailbox(), noted);
}

// ---- Commands and replies

POPClient::Reply POPClient::ReadReply() {
  std::optional<std::string> line = dialogue_->ReadLine();
  reply_ = line.value_or(dialogue_->FailureText());
  if (!line) return Reply::kNone;
  return line->starts_with('+') ? Reply::kPositive : Reply::kNegative;
}

POPClient::Reply POPClient::Ask(std::string_view command) {
  dialogue_->SetTimeout(account_.command_timeout);
  dialogue_->SendLine(command);
  return ReadReply();
}

// A server that refuses the header may give the whole message.
POPClient::Reply POPClient::AskHeader(std::uint32_t number) {
  const Reply reply = Ask(FormatStr("TOP %1!lu! 0", number));
  return reply == Reply::kNegative ? Ask(FormatStr("RETR %1!lu!", number)) : reply;
}

bool POPClient::Expect(Reply reply) { return reply == Reply::kPositive || CommandFailed(); }

bool POPClient::CommandFailed() {
  if (dialogue_->WasStopped()) return false;
  if (dialogue_->IsBroken()) reply_ = dialogue_->FailureText();
  has_failed_ = true;
  reporter_.Log(text::kPopCommandFailed, kProtocol, account_.host, dialogue_->last_sent(), reply_);
  status_.Fail(reply_);
  return false;
}

bool POPClient::CanGoOnAfterRefusal() { return !dialogue_->IsBroken() && ++refusals_in_a_row_ < kMostRefusalsInARow; }

bool POPClient::StoreFailed() {
  has_failed_ = has_store_failed_ = true;
  reporter_.Log(text::kReceptionFailed);
  status_.Fail(LoadString(text::kStoreFailure));
  return false;
}

bool POPClient::ReadText(MessageTask& task) {
  dialogue_->SetTimeout(account_.data_timeout);
  auto take = [&](std::string_view line) {
    task.TakeLine(line, dialogue_->LineGoesOn());
    if (!arrived_.empty() && IsFilingDue()) StoreArrived();  // This text may be a long one.
    // Beyond it, the server has lost the end of its text.
    if (!task.IsEndless() || dialogue_->IsBroken()) return;
    reporter_.Log(text::kMailWithoutEnd, account_.user, FromLine(task.header_lines()));
    dialogue_->Abandon();
  };
  return dialogue_->ReadText(take) || CommandFailed();
}

// ---- The beginning and the end

bool POPClient::Connect() {
  const Channel::Connection connection = dialogue_->channel().Connect(Seconds(account_.connect_timeout));
  if (connection.result == Channel::Result::kTimedOut) {
    reporter_.Log(text::kPopConnectTimedOut, kProtocol, account_.host);
    status_.Fail(LoadString(text::kPeerTimedOut));
  } else if (connection.result == Channel::Result::kClosed) {
    reporter_.Log(text::kPopConnectFailed, kProtocol, account_.host, connection.report);
    status_.Fail(connection.reason);
  }
  return connection.result == Channel::Result::kDone;
}

bool POPClient::SignOn() {
  dialogue_->SetTimeout(account_.connect_timeout);
  if (!Expect(ReadReply())) return false;
  dialogue_->SetTimeout(account_.command_timeout);
  // Servers compare the bytes, and hold them in UTF-8.
  const std::string user = Utf8FromWindows1252(account_.user), password = Utf8FromWindows1252(account_.password);
  const std::size_t begin = reply_.find('<'), end = reply_.find('>', begin);
  if (account_.use_apop && end != reply_.npos) {
    dialogue_->SendSecret("APOP " + user, Md5Hex(reply_.substr(begin, end + 1 - begin) + password));
  } else {
    if (!Expect(Ask("USER " + user))) return false;
    dialogue_->SendSecret("PASS", password);
  }
  if (!Expect(ReadReply())) return false;
  if (signed_on_) signed_on_();
  return true;
}

bool POPClient::Quit() {
  const bool is_done = !dialogue_->IsBroken() && Expect(Ask("QUIT"));
  if (!is_done) deleted_ = 0;
  return is_done;
}

void POPClient::LogSummary() {
  if (!count_) return reporter_.Log(text::kCollectionEnded, kProtocol, account_.host);
  reporter_.Log(text::kCollectionSummary, kProtocol, account_.host, accepted_, rejected_);
  reporter_.Log(text::kDeletionSummary, deleted_, kProtocol, *count_ - deleted_);
}

// ---- What is there

bool POPClient::Collect() {
  if (!RefreshTables(home_)) return StoreFailed();
  const bool is_header_first = account_.leave_mode == MailboxAccount::LeaveMode::kHeaderFirst;
  if (is_header_first || home_.rules->HasRefusals()) first_disposition_ = Disposition::kHeaderFirst;
  if (!CountMessages()) return false;
  if (*count_ == 0) return true;
  if ((is_header_first || home_.rules->HasSizeRule()) && !ListSizes()) return false;
  if (!ListIds()) return false;

  // What has arrived before a failure need not be fetched again.
  const bool are_handled = HandleAll();
  const bool are_filed = FileArrived();
  if (!home_.mail->SetMirrored(returned_, true)) return StoreFailed();
  return are_filed && are_handled && !has_store_failed_;
}

bool POPClient::HandleAll() {
  last_filing_ = GetTickCount();
  auto is_wanted = [](const Message& message) { return message.disposition >= Disposition::kFetch; };
  std::uint32_t to_do = *count_;
  for (const auto& [number, message] : messages_) to_do -= !is_wanted(message);
  const auto handle = [&](std::uint32_t number) {
    const std::string key = MessageOf(number).key;
    if (is_wanted(MessageOf(number))) status_.SetWaiting(to_do--);
    if (Handle(number)) return !IsFilingDue() || FileArrived();
    if (dialogue_->IsBroken() && !key.empty()) memory_.NoteBreak(key);
    return false;
  };
  std::multimap<unsigned, std::uint32_t> unfinished;  // numbers by how often the connection broke
  for (std::uint32_t done = 0; done < *count_; ++done) {
    const std::uint32_t number = done + 1;
    if (const unsigned breaks = memory_.CountBreaks(MessageOf(number).key))
      unfinished.emplace(breaks, number);
    else if (!handle(number))
      return false;
  }
  return std::ranges::all_of(unfinished, [&](const auto& entry) { return handle(entry.second); });
}

bool POPClient::CountMessages() {
  if (!Expect(Ask("STAT"))) return false;
  std::string_view words = reply_;
  TakeWord(words);
  count_ = ParseWholeNumber(TakeWord(words));
  status_.SetActivity(ServiceStatus::Activity::kWorking);
  return count_ || CommandFailed();
}

POPClient::Message& POPClient::MessageOf(std::uint32_t number) {
  return messages_.try_emplace(number, Message{first_disposition_}).first->second;
}

bool POPClient::ReadListing(const std::function<void(std::uint32_t number, std::string_view value)>& take) {
  dialogue_->SetTimeout(account_.data_timeout);
  std::uint64_t size = 0;
  const bool is_whole = dialogue_->ReadText([&](std::string_view line) {
    if ((size += sizeof(Message) + line.size()) > kLongestListing) {
      reporter_.Log(text::kListingWithoutEnd, account_.user);
      return dialogue_->Abandon();
    }
    const std::uint32_t number = ParseWholeNumber(TakeWord(line)).value_or(0);
    const std::string_view value = TakeWord(line);
    if (number >= 1 && number <= *count_ && !value.empty()) take(number, value);
  });
  return is_whole || CommandFailed();
}

bool POPClient::ListSizes() {
  return Expect(Ask("LIST")) && ReadListing([this](std::uint32_t number, std::string_view size) {
           MessageOf(number).announced_size = ParseNumber(size);
         });
}

bool POPClient::ListIds() {
  const Reply reply = Ask("UIDL");
  if (reply == Reply::kNegative) {
    const std::optional<std::map<std::uint32_t, std::string>> copies = home_.mail->FindServerCopies(names_.mailbox());
    if (!copies) return StoreFailed();
    // If the server has given ids before, it may only be busy.
    const bool has_ids = std::ranges::any_of(*copies, [](const auto& copy) { return !IsKeyOfHeader(copy.second); });
    if (has_ids && memory_.CountBreaks(names_.mailbox()) < kMostCollectionsWithoutIds) {
      memory_.NoteBreak(names_.mailbox());
      return CommandFailed();
    }
    // What should have left the server may come again then, so that new mail comes at all.
    return !keeps_mail() || BuildIds(has_ids ? ReadKept(*copies) : KeptLetters());
  }
  bool registered = true;
  std::uint32_t numbers = 0;
  const auto take = [&](std::uint32_t number, std::string_view id) {
    numbers += ParseWholeNumber(id) == number;
    registered = registered && RegisterId(MessageOf(number), id);
  };
  if (!Expect(reply) || !ReadListing(take) || !registered) return false;
  memory_.Forget(names_.mailbox());
  return numbers != *count_ || CheckNumbers();
}

// The ids are the messages' numbers. Some servers know no others, and a message gets another number when an earlier one
// goes. If the last known message is where it was, so are those in front of it. Otherwise all are known by their
// headers.
bool POPClient::CheckNumbers() {
  const std::optional<std::map<std::uint32_t, std::string>> copies = home_.mail->FindServerCopies(names_.mailbox());
  if (!copies) return StoreFailed();
  if (!keeps_mail() && copies->empty()) return true;
  MessageTask task(home_, reporter_);
  bool is_in_place = false;
  std::uint32_t last = *count_;
  for (; last > 0 && !is_in_place; --last) {
    Message& message = MessageOf(last);
    if (message.known_as == 0) continue;
    if (!Expect(AskHeader(last))) {
      message.disposition = Disposition::kLeave;
      if (!CanGoOnAfterRefusal()) return false;
      continue;
    }
    if (!ReadText(task)) return false;
    if (!task.HasHeaderOf(message.known_as)) break;
    if (are_ids_trusted_ && message.disposition == Disposition::kCompare) Recognise(message);
    is_in_place = true;
  }
  if (copies->empty() && last == 0) return true;
  std::unordered_set<std::string> listed;
  for (const auto& [number, message] : messages_) listed.insert(message.key);
  KeptLetters kept = ReadKept(*copies, is_in_place ? listed : std::unordered_set<std::string>());
  // One behind the last known message may have got the number of another that is gone.
  if (is_in_place) return FindKept(std::move(kept));
  for (auto& [number, message] : messages_)
    message = {.disposition = first_disposition_, .announced_size = message.announced_size};
  return keeps_mail() ? BuildIds(std::move(kept)) : FindKept(std::move(kept));
}

POPClient::KeptLetters POPClient::ReadKept(const std::map<std::uint32_t, std::string>& copies,
                                           const std::unordered_set<std::string>& but_for) const {
  const MessageTask task(home_, reporter_);
  KeptLetters kept;
  for (const auto& [message, key] : copies) {
    if (but_for.contains(key)) continue;
    if (std::optional<std::vector<std::string>> identity = task.IdentityOf(message)) kept.emplace(*identity, key);
  }
  return kept;
}

// Looks for these letters among the messages whose ids are unknown.
bool POPClient::FindKept(KeptLetters kept) {
  for (std::uint32_t number = 1; number <= *count_ && !kept.empty(); ++number) {
    Message& message = MessageOf(number);
    if (message.known_as != 0) continue;
    if (!Expect(AskHeader(number))) {
      message.disposition = Disposition::kLeave;
      if (!CanGoOnAfterRefusal()) return false;
      continue;
    }
    MessageTask task(home_, reporter_);
    if (!ReadText(task)) return false;
    const auto letter = kept.extract(task.Identity());
    if (!letter) continue;
    if (!RegisterKey(message, letter.mapped())) return false;
    message.is_known_by_header = true;
    if (message.once_recognised != Disposition::kDelete) Recognise(message);
  }
  return true;
}

bool POPClient::BuildIds(KeptLetters kept) {
  for (std::uint32_t done = 0; done < *count_; ++done) {
    // Until all kept ones are found, each has to show its header: fetched as an unknown one, it would come again.
    const Reply reply = kept.empty() ? Ask(FormatStr("TOP %1!lu! 0", done + 1)) : AskHeader(done + 1);
    has_top_ = reply != Reply::kNegative;
    if (!has_top_ && kept.empty()) return true;
    MessageTask task(home_, reporter_);
    if (!Expect(reply) || !ReadText(task)) return false;
    Message& message = MessageOf(done + 1);
    if (const auto letter = kept.extract(task.Identity())) {
      if (!RegisterKey(message, letter.mapped())) return false;
      Recognise(message);
    } else if (!RegisterHeader(message, task, Part::kHeader)) {
      return false;
    }
  }
  return true;
}

bool POPClient::RegisterId(Message& message, std::string_view unique_id) {
  return !message.key.empty() || RegisterKey(message, names_.KeyOf(unique_id));
}

bool POPClient::RegisterKey(Message& message, const std::string& key) {
  message.key = key;
  // Two messages in one mailbox are two, even if their headers are the same.
  if (filed_keys_.contains(message.key)) return true;
  std::optional<BaseFile::KnownMessage> known = home_.mail->FindByMessageId(message.key);
  if (!known) return StoreFailed();
  if (!(known->flags & ItemRecord::kStored)) return true;

  std::optional<MailBase::ServerCopy> copy = home_.mail->CheckServerCopy(known->number);
  if (!copy) return StoreFailed();
  using enum Disposition;
  const bool lacks_text = !(known->flags & ItemRecord::kHasText);
  if (!copy->is_wanted)
    message.once_recognised = kDelete;
  else if (lacks_text && (copy->is_requested || !keeps_mail()))
    message.once_recognised = kFetch;
  else
    message.once_recognised = keeps_mail() ? kLeave : kDelete;
  message.known_as = known->number;
  message.is_mirrored = copy->is_mirrored && message.once_recognised != kDelete;
  message.disposition = message.is_mirrored && are_ids_trusted_ ? message.once_recognised : kCompare;
  return true;
}

// For a server without unique ids. Devices may send several messages with the same header.
bool POPClient::RegisterHeader(Message& message, MessageTask& task, Part part) {
  if (!RegisterId(message, UniqueIdOfHeader(task.header_lines()))) return false;
  if (message.disposition != Disposition::kCompare) return true;
  if (part == Part::kWhole && !keeps_mail() && !task.HasBodyOf(message.known_as)) {
    message.known_as = 0;
    message.disposition = Disposition::kFetch;
  } else {
    Recognise(message);
  }
  return true;
}

void POPClient::Recognise(Message& message) {
  message.disposition = message.once_recognised;
  if (keeps_mail() && message.disposition != Disposition::kDelete) returned_.push_back(message.known_as);
  if (!message.is_mirrored || std::exchange(are_ids_trusted_, true)) return;
  for (auto& [number, other] : messages_)
    if (other.disposition == Disposition::kCompare && other.is_mirrored) other.disposition = other.once_recognised;
}

// ---- One message

bool POPClient::Handle(std::uint32_t number) {
  Message& message = MessageOf(number);
  if (message.disposition == Disposition::kCompare && !Compare(number, message)) return false;
  if (message.disposition == Disposition::kHeaderFirst && !CheckHeader(number, message)) return false;
  if (message.disposition == Disposition::kFetch && !Fetch(number, message)) return false;
  return message.disposition != Disposition::kDelete || Delete(number);
}

// A server may give an id again once its message is gone. The new message must not be deleted unread, and is known by
// its header from then on.
bool POPClient::Compare(std::uint32_t number, Message& message) {
  const bool is_whole = message.is_known_by_header && message.once_recognised == Disposition::kDelete;
  if (!Expect(is_whole ? Ask(FormatStr("RETR %1!lu!", number)) : AskHeader(number))) {
    message.disposition = Disposition::kLeave;
    return CanGoOnAfterRefusal();
  }
  MessageTask task(home_, reporter_);
  if (!ReadText(task)) return false;
  if (task.HasHeaderOf(message.known_as) && (!is_whole || task.HasBodyOf(message.known_as))) {
    Recognise(message);
    return true;
  }
  // The old one must outlast the waste basket: without it, the new one would be fetched again under this id.
  if (keeps_mail() && message.once_recognised == Disposition::kDelete) returned_.push_back(message.known_as);
  message.known_as = 0;
  message.disposition = first_disposition_;
  message.older_key = std::exchange(message.key, "");
  return RegisterHeader(message, task, is_whole ? Part::kWhole : Part::kHeader);
}

bool POPClient::Delete(std::uint32_t number) {
  if (Expect(Ask(FormatStr("DELE %1!lu!", number)))) {
    ++deleted_;
    return true;
  }
  MessageOf(number).disposition = Disposition::kLeave;
  return !dialogue_->IsBroken();
}

// Reads the text, learns its id if need be, and stamps it.
bool POPClient::Receive(Message& message, MessageTask& task, Part part) {
  if (!ReadText(task)) return false;
  if (message.key.empty() && !RegisterHeader(message, task, part)) return false;
  task.PrependHeader(
      ReceivedLine{names_.host(), LocalHostName(home_), kProtocol, message.key, "<" + names_.mailbox() + ">"}
          .ToLines());
  return true;
}

bool POPClient::CheckHeader(std::uint32_t number, Message& message) {
  const Reply reply = has_top_ ? Ask(FormatStr("TOP %1!lu! 0", number)) : Reply::kNegative;
  if (reply == Reply::kNegative) {
    has_top_ = false;
    message.disposition = Disposition::kFetch;
    return true;
  }
  MessageTask task(home_, reporter_);
  if (!Expect(reply) || !Receive(message, task, Part::kHeader)) return false;
  return message.disposition != Disposition::kHeaderFirst ||
         Book(message, task, task.CheckHeader(Mailbox(), message.announced_size));
}

bool POPClient::Fetch(std::uint32_t number, Message& message) {
  if (!Expect(Ask(FormatStr("RETR %1!lu!", number)))) return CanGoOnAfterRefusal();
  refusals_in_a_row_ = 0;
  MessageTask task(home_, reporter_);
  if (!Receive(message, task, Part::kWhole)) return false;
  if (message.disposition != Disposition::kFetch) return true;
  if (message.known_as != 0) return Book(message, task, Store([&] { return task.Complete(message.known_as); }));

  const bool is_cut = account_.leave_mode == MailboxAccount::LeaveMode::kHeaderFirst &&
                      task.size() + kSizeTolerance < message.announced_size;
  arrived_size_ += task.size();
  arrived_.push_back({number,
                      std::move(task),
                      {.envelope = {.is_whole = !is_cut, .mailbox = Mailbox()},
                       .announced_size = message.announced_size,
                       .server_flag = keeps_mail() ? ItemRecord::kMirrored : ItemRecord::kLeavingServer}});
  return true;
}

bool POPClient::IsFilingDue() const {
  return arrived_.size() >= kMostFiledTogether || arrived_size_ >= kMostBytesTogether ||
         GetTickCount() - last_filing_ >= kMillisecondsBetweenFilings;
}

// The server is asked to delete a message only once it is on disk.
bool POPClient::FileArrived() {
  const bool are_stored = StoreArrived();
  for (const std::uint32_t number : std::exchange(to_delete_, {}))
    if (!dialogue_->IsBroken()) Delete(number);
  return are_stored && !dialogue_->IsBroken();
}

bool POPClient::StoreArrived() {
  last_filing_ = GetTickCount();
  return arrived_.empty() || StoreAll();
}

// Stores one message, and notes whether that met damage.
FilingResult POPClient::Store(const std::function<FilingResult()>& store) {
  FilingResult result;
  ShowAfterwards([&] { result = store(); },
                 [this](const std::vector<std::string>& lines) { return is_store_damaged_ = !lines.empty(); });
  return result;
}

bool POPClient::StoreAll() {
  // A long collection outlasts mail boxes, users and rules.
  if (!RefreshTables(home_)) return StoreFailed();
  const std::vector<FilingResult> results = StoreTogether();
  std::vector<Arrival> arrived = std::exchange(arrived_, {});
  arrived_size_ = 0;
  for (std::size_t i = 0; i < arrived.size(); ++i) {
    auto& [number, task, details] = arrived[i];
    FilingResult result = results.empty() ? Store([&] { return task.Store(details); }) : results[i];
    task.Announce(result);
    Message& message = MessageOf(number);
    if (!Book(message, task, result)) return false;
    if (message.disposition == Disposition::kDelete) to_delete_.push_back(number);
  }
  return true;
}

// Returns nothing if each has to be stored by itself, so that one which fails doesn't take the others along.
std::vector<FilingResult> POPClient::StoreTogether() {
  std::vector<FilingResult> results;
  if (arrived_.size() < 2) return results;
  FileTransaction transaction = MailIntake(home_).Begin();
  if (!transaction) return results;
  for (Arrival& arrival : arrived_) {
    results.push_back(arrival.task.Store(arrival.details));
    if (results.back().kind == FilingResult::Kind::kFailed) return {};
  }
  if (!transaction.Commit()) results.clear();
  return results;
}

// After a message couldn't be stored: whether that is due to the message alone. Then no fault was reported, and there
// is room for another one, of which nothing stays.
bool POPClient::IsStoreSound() {
  if (is_store_damaged_) return false;
  const FileTransaction transaction = MailIntake(home_).Begin();
  const std::vector<std::string> lines{"Subject: "};
  message::MessageHeader header;
  header.ParseHeaders(lines);
  return transaction && MailIntake(home_).Receive(header, {.header = lines}, {.mailbox = Mailbox()});
}

// One letter must not keep all others on the server, whoever has sent it.
void POPClient::LeaveUnstorable(Message& message, const MessageTask& task) {
  message.disposition = Disposition::kLeave;
  has_failed_ = true;
  const std::string report = FormatRes(text::kUnstorable, account_.user, FromLine(task.header_lines()));
  reporter_.LogText(report + "\n");
  status_.Fail(report);
  reporter_.Warn(names_.mailbox(), message.key, {.title = LoadString(text::kUnstorableTitle), .lines = {report}});
}

bool POPClient::Book(Message& message, const MessageTask& task, const FilingResult& result) {
  using enum FilingResult::Kind;
  if (result.kind == kFailed) {
    if (!IsStoreSound()) return StoreFailed();
    LeaveUnstorable(message, task);
    return true;
  }
  if (result.kind == kFetchWhole) {
    message.disposition = Disposition::kFetch;
    return true;
  }
  if (result.kind == kFiled) reporter_.Log(text::kNewMailStored, account_.user, message.key, result.PlaceText());
  if (result.kind == kDuplicate) reporter_.Log(text::kNewMailDuplicate, account_.user, message.key);
  if (result.kind == kRefused) reporter_.Log(text::kMailRejected, account_.user, FromLine(task.header_lines()));
  const bool is_filed = result.kind == kFiled || result.kind == kDuplicate;
  if (is_filed) {
    filed_keys_.insert(message.key);
    ++accepted_;
    status_.CountDone();
  } else {
    ++rejected_;
    status_.CountRejected();
  }
  // Only an item of the mail base can mirror a message.
  const bool stays = keeps_mail() && is_filed && result.place != FilingResult::Place::kNews;
  message.disposition = stays ? Disposition::kLeave : Disposition::kDelete;
  return true;
}

}  // namespace duvariv
