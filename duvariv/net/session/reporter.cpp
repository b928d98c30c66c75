/*
 * Carries reports from tasks on any thread to the host and to the status. Log lines, warnings and
 * notices are posted to the dispatcher, while counts, activities and failures are kept under a
 * mutex. A StatusLine changes the entry of its own source through Change, and status() merges the
 * entries of all sources of a service into one.
 */
#include "duvariv/net/session/reporter.h"

#include <algorithm>
#include <utility>

#include "core/app/inter_app.h"
#include "duvariv/net/session/strings.h"

namespace duvariv {

void Reporter::LogText(std::string text, NetHost::Stamp stamp) {
  if (text.empty()) return;
  if (!text.ends_with('\n')) text += '\n';
  lifetime_.Post([this, text = std::move(text), stamp] { host_.Log(text, stamp); });
}

// Also when the reporter has ended meanwhile: the other program counts beginnings and ends.
void Reporter::Notify(std::function<void(core::InterApp&)> notify) {
  GetDispatcher().Post([notify = std::move(notify)] { notify(core::GetInterApp()); });
}

void Reporter::Warn(const std::string& source, const std::string& fault, const core::Alert& alert) {
  std::lock_guard guard(mutex_);
  // An entry that exists is left alone, so a fault belongs to the source that met it first. The
  // same text from a second source stays silent until the first one forgets it.
  if (shown_faults_.try_emplace(fault, source).second) lifetime_.Post([this, alert] { host_.Warn(alert); });
}

void Reporter::Warn(const std::string& source, const core::NotedAlerts& noted) {
  if (noted.alerts().empty()) ForgetFaults(source);
  for (std::size_t i = 0; i < noted.alerts().size(); ++i) Warn(source, noted.lines()[i], noted.alerts()[i]);
}

void Reporter::ForgetFaults(const std::string& source) {
  std::lock_guard guard(mutex_);
  std::erase_if(shown_faults_, [&](const auto& fault) { return fault.second == source; });
}

void Reporter::Change(Service service, const std::function<void(Totals&)>& change) {
  std::lock_guard guard(mutex_);
  change(totals_[static_cast<std::size_t>(service)]);
}

void Reporter::SetGroupListLines(std::uint32_t lines) {
  // The totals aren't needed; Change is used for its lock.
  Change(Service::kNewsIn, [&](Totals&) { group_list_lines_ = lines; });
}

void Reporter::OutdateFailures() {
  std::lock_guard guard(mutex_);
  for (Totals& totals : totals_)
    for (auto& [name, source] : totals.sources) source.is_outdated = true;
}

NetStatus Reporter::status() const {
  std::lock_guard guard(mutex_);
  NetStatus status{.group_list_lines = group_list_lines_};
  for (std::size_t i = 0; i < kServices; ++i) {
    ServiceStatus& service = status.services[i];
    service.done = totals_[i].done;
    service.rejected = totals_[i].rejected;
    // Sources come in the order of their names and the first failure is kept, unless it is
    // outdated and a current one follows. With "a" outdated and "b" current, that of "b" is shown.
    bool shows_outdated = false;
    for (const auto& [name, source] : totals_[i].sources) {
      // The enumerators rise from idle to working, so the busiest source decides.
      service.activity = std::max(service.activity, source.activity);
      service.waiting += source.waiting;
      // A failure from before the settings changed must not hide what is wrong now.
      if (!source.failure.empty() && (service.failure.empty() || (shows_outdated && !source.is_outdated))) {
        service.failure = source.failure;
        shows_outdated = source.is_outdated;
      }
    }
  }
  return status;
}

void StatusLine::SetActivity(ServiceStatus::Activity activity) {
  reporter_.Change(service_, [&](Reporter::Totals& totals) { totals.sources[source_].activity = activity; });
}

void StatusLine::SetWaiting(std::size_t count) {
  reporter_.Change(
      service_, [&](Reporter::Totals& totals) { totals.sources[source_].waiting = static_cast<std::uint32_t>(count); });
}

void StatusLine::CountDone(std::uint32_t count) {
  reporter_.Change(service_, [&](Reporter::Totals& totals) { totals.done += count; });
}

void StatusLine::CountRejected() {
  reporter_.Change(service_, [](Reporter::Totals& totals) { ++totals.rejected; });
}

void StatusLine::Fail(std::string_view reason) {
  std::string failure = source_.empty() ? std::string(reason) : core::FormatRes(text::kServerFailure, source_, reason);
  reporter_.Change(service_, [&](Reporter::Totals& totals) {
    totals.sources[source_].failure = std::move(failure);
    totals.sources[source_].is_outdated = false;
  });
}

// A source with a name also clears the outdated failures of others, whose servers may never be
// asked again. One without a name clears only its own.
void StatusLine::Succeed() {
  reporter_.Change(service_, [&](Reporter::Totals& totals) {
    for (auto& [name, source] : totals.sources)
      if (name == source_ || (source.is_outdated && !source_.empty())) source.failure.clear();
  });
}

// Unlike Succeed, this proves nothing about the connection, so the outdated failures of other
// sources stay.
void StatusLine::Forget() {
  reporter_.Change(service_, [&](Reporter::Totals& totals) { totals.sources[source_].failure.clear(); });
}

}  // namespace duvariv
