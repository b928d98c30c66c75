#include "core/base/noted_alerts.h"

#include <algorithm>

namespace core {
namespace {

thread_local NotedAlerts* g_current = nullptr;

}  // namespace

NotedAlerts::NotedAlerts() { g_current = this; }

NotedAlerts::~NotedAlerts() {
  NotedAlerts** link = &g_current;
  while (*link != this) link = &(*link)->outer_;
  *link = outer_;
}

NotedAlerts* NotedAlerts::OfThisThread() { return g_current; }

Prompts& NotedAlerts::Outer() const { return outer_ ? *outer_ : GetProgramPrompts(); }

Answer NotedAlerts::Show(const Alert& alert) {
  if (alert.buttons != Alert::Buttons::kOk) return Outer().Show(alert);
  std::string line;
  for (const std::string& part : alert.lines)
    if (!part.empty()) line += (line.empty() ? "" : ": ") + part;
  if (std::ranges::find(lines_, line) != lines_.end()) return kOk;
  lines_.push_back(std::move(line));
  alerts_.push_back(alert);
  return kOk;
}

LaterAlerts::LaterAlerts() {
  if (!NotedAlerts::OfThisThread()) noted_.emplace();
}

LaterAlerts::~LaterAlerts() {
  if (!noted_) return;
  const std::vector<Alert> alerts = noted_->alerts();
  noted_.reset();
  for (const Alert& alert : alerts) GetPrompts().Show(alert);
}

void ShowAfterwards(const std::function<void()>& work,
                    const std::function<bool(const std::vector<std::string>& lines)>& is_new) {
  std::vector<Alert> alerts;
  {
    const NotedAlerts noted;
    work();
    if (is_new(noted.lines())) alerts = noted.alerts();
  }
  for (const Alert& alert : alerts) GetPrompts().Show(alert);
}

}  // namespace core
