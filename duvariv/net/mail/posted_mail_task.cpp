/*
 * Works through the out tray in passes on its own thread, steered by what other threads leave in
 * orders_ under the lock. A pass copies those orders, gives back the hosts of clients that have
 * ended, scans if that is due, and posts the hosts it picks to the windows' thread. There
 * StartSmtpClient connects, and a client's end comes back as an entry in ended_hosts that wakes
 * the task. Nested calls take the lock again, so it has to be a recursive one.
 */
#include "duvariv/net/mail/posted_mail_task.h"

#include <algorithm>

#include "core/app/inter_app.h"
#include "core/base/noted_alerts.h"
#include "duvariv/net/mail/mail_client.h"
#include "duvariv/net/mail/site.h"
#include "duvariv/net/mail/strings.h"
#include "platform/base/resources.h"
#include "store/delivery/mail_intake.h"
#include "store/mail/mail_base.h"

namespace duvariv {

using namespace store;

namespace {

using Clock = TaskPipe::Clock;

constexpr std::uint16_t kSmtpPort = 25;
constexpr std::uint32_t kLongestWait = 86400;

}  // namespace

// Gives its host back when it ends, however that comes about.
class PostedMailTask::Client : public MailClient {
 public:
  Client(PostedMailTask& task, const DeliveryHost& host, const ClientTiming& timing)
      : MailClient(task.home_, task.reporter_, task.queue_, host, timing), task_(task), host_(host) {}
  // The host is reported from the destructor, so also when no connection comes about. host_ is a
  // copy, since the client outlives the caller's.
  ~Client() override { task_.OnClientEnded(host_, was_stopped()); }

 private:
  PostedMailTask& task_;
  const DeliveryHost host_;
};

PostedMailTask::PostedMailTask(const Installation& home, Reporter& reporter)
    : home_(home), reporter_(reporter), queue_(home, reporter), clients_(reporter) {
  SetName("[MCPOSTED]");
}

PostedMailTask::~PostedMailTask() {
  // The thread ends first, so that queue_ can be used from here. Hosts of clients that end in
  // Clear only reach orders_.ended_hosts, which no pass reads any more, so ReleaseAllHosts has to
  // free them.
  Stop();
  clients_.Clear();
  queue_.ReleaseAllHosts();
  queue_.Flush();
}

// ---- The windows' thread

void PostedMailTask::Configure(const SendSettings& settings, bool trace) {
  trace_ = trace;
  std::lock_guard guard(lock());
  orders_.settings = settings;
  orders_.is_configured = true;
  RequestScan(false);
}

void PostedMailTask::SetOnline(bool online) {
  std::lock_guard guard(lock());
  orders_.is_online = online;
}

void PostedMailTask::RequestScan(bool at_once) {
  std::lock_guard guard(lock());
  orders_.at_once = orders_.at_once || at_once;
  orders_.is_stopped = orders_.is_stopped && !at_once;
  orders_.scan = true;
  // Without settings Run returns early and would not clear this flag, so it stays false until
  // Configure.
  is_working_ = orders_.is_configured;
  Wake();
}

void PostedMailTask::TryAgain() {
  std::lock_guard guard(lock());
  orders_.again = true;
  RequestScan(false);
}

void PostedMailTask::StopSending() {
  {
    std::lock_guard guard(lock());
    orders_.is_stopped = true;
  }
  clients_.StopAll();
}

void PostedMailTask::StartSmtpClient(const DeliveryHost& host) {
  std::unique_lock guard(lock());
  // Things may have changed since the pass posted this call. The host must then be reported as
  // stopped, or no ReleaseHost would follow for it.
  if (!orders_.is_online || orders_.is_stopped) return OnClientEnded(host, true);
  const ClientTiming timing = orders_.settings.timing;
  guard.unlock();
  // Only the user's own gateway may name a port.
  SocketTarget target =
      host.is_gateway ? SocketTarget::Parse(host.name, "smtp", kSmtpPort) : SocketTarget{host.name, "smtp", kSmtpPort};
  clients_.Connect({"[MAILCLNT]", LoadString(text::kSmtpClient), host.name, trace_ ? "SMTP[C" : ""}, std::move(target),
                   std::make_shared<Client>(*this, host, timing));
}

void PostedMailTask::OnClientEnded(const DeliveryHost& host, bool was_stopped) {
  std::lock_guard guard(lock());
  orders_.ended_hosts.emplace_back(host, was_stopped);
  Wake();
}

// ---- The task

PostedMailTask::Orders PostedMailTask::TakeOrders() {
  std::lock_guard guard(lock());
  ClearPending();
  if (!orders_.is_configured) return {};
  orders_.scan = orders_.scan || Clock::now() >= next_scan_;
  // The one-time orders are cleared under the same lock as the copy, so a request made later
  // counts for the next pass. The settings, is_online and is_stopped stay.
  Orders orders = orders_;
  orders_.scan = orders_.at_once = orders_.again = false;
  orders_.ended_hosts.clear();
  return orders;
}

void PostedMailTask::Run() {
  const Orders orders = TakeOrders();
  if (!orders.is_configured) return;
  const NotedAlerts noted;
  // Hosts come back before the scan and the picking, so this pass already sees them released.
  for (const auto& [host, was_stopped] : orders.ended_hosts) queue_.ReleaseHost(host, was_stopped);
  if (orders.scan) Scan(orders);

  if (orders.is_online && !orders.is_stopped && orders.settings.is_enabled) {
    for (const DeliveryHost& host : queue_.PickHosts()) {
      is_working_ = true;
      lifetime_.Post([this, host] { StartSmtpClient(host); });
    }
  }
  const bool is_sending = !queue_.Flush();
  if (orders.scan || !noted.alerts().empty()) reporter_.Warn(GetName(), noted);
  if (const std::uint32_t pause = queue_.SecondsUntilGatewayIsDue(); pause > 0 && !orders.is_stopped)
    next_scan_ = std::min(next_scan_, Clock::now() + Seconds(pause));

  // Rounded up, as waking a fraction of a millisecond early would find the scan not yet due:
  // 1500.2 becomes 1501. An overdue time gives 0, since a negative count would turn into a huge
  // DWORD.
  const auto wait = std::chrono::ceil<std::chrono::milliseconds>(next_scan_ - Clock::now());
  std::lock_guard guard(lock());
  SetWaitTime(static_cast<DWORD>(std::max<std::int64_t>(wait.count(), 0)));
  // A scan requested during this pass keeps the task busy. Without the lock, this line could
  // overwrite the true that RequestScan has just set.
  is_working_ = is_sending || orders_.scan;
  // The windows' thread may be waiting for the end of the work. It looks again after each message.
  if (!is_working_) lifetime_.Post([] {});
}

void PostedMailTask::Scan(const Orders& orders) {
  if (!has_released_leftovers_) has_released_leftovers_ = queue_.ReleaseLeftovers();
  const std::uint32_t next_local = DeliverLocalMail(orders);
  using enum OutgoingQueue::Scan;
  const bool sends = orders.is_online && !orders.is_stopped && orders.settings.is_enabled;
  // While nothing may be sent, the tray is scanned with kCount; otherwise at_once outranks again.
  if (!queue_.ScanOutTray(orders.settings, !sends ? kCount : orders.at_once ? kAtOnce : orders.again ? kAgain : kDue))
    StatusLine(reporter_, Service::kMailOut, "").Fail(LoadString(text::kOutTrayFailure));

  // With an interval of 600, a local item due in 40 seconds gives 40, and a next_local of 0 gives
  // 600. A setting of 0 counts as 1.
  const std::uint32_t interval = std::clamp(orders.settings.send_check_seconds, 1u, kLongestWait);
  next_scan_ = Clock::now() + Seconds(next_local > 0 ? std::min(next_local, interval) : interval);
}

// Returns after how many seconds the next item has waited long enough, or 0.
std::uint32_t PostedMailTask::DeliverLocalMail(const Orders& orders) {
  MailBase& mail = *home_.mail;
  // Read before the processing, since the notices below are made from the tray as it was. They are
  // left out when the counters are unchanged or can't be read.
  std::optional<std::vector<StoredRecord>> before = mail.ReadOutTray();
  if (!before || before->empty() || !RefreshTables(home_)) return 0;
  const auto counters = mail.GetOutTrayCounters();
  auto reassemble = [this](std::uint32_t set) { static_cast<void>(MailIntake(home_).JoinFragments(set)); };
  const std::uint32_t next = mail.ProcessOutTray(orders.at_once, reassemble, orders.settings.post_delay).value_or(0);
  const auto new_counters = mail.GetOutTrayCounters();
  if (!counters || !new_counters || counters->changes == new_counters->changes) return next;

  std::vector<std::uint32_t> boxes;
  std::vector<std::uint16_t> seats;
  for (StoredRecord& record : *before) {
    const ItemRecord item(record.bytes);
    AddIds(seats, {item.seat().value()});
    if (!item.Is(ItemRecord::kAwaitsDelivery)) continue;
    AddIds(boxes, item.boxes());
    if (item.box() != 0) AddIds(boxes, {item.box().value()});
  }
  reporter_.Notify([boxes, seats](InterApp& other) {
    for (std::uint32_t box : boxes) other.Post(kMessageFiled, box);
    for (std::uint16_t seat : seats) other.Post(kUsersMailChanged, seat);
  });
  return next;
}

}  // namespace duvariv
