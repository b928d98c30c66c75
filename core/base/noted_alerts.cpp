#include "core/base/noted_alerts.h"

#include <algorithm>

namespace core {
namespace {

thread_local NotedAlerts* g_current = nullptr;

}  // namespace

NotedAlerts::NotedAlerts() { g_current = this; }

NotedAlerts::~NotedAlerts() { g_current = outer_; }

NotedAlerts* NotedAlerts::OfThisThread() { return g_current; }

Answer NotedAlerts::Show(const Alert& alert) {
  if (alert.buttons != Alert::Buttons::kOk) return former_.Show(alert);
  std::string line;
  for (const std::string& part : alert.lines)
    if (!part.empty()) line += (line.empty() ? "" : ": ") + part;
  if (std::ranges::find(lines_, line) == lines_.end()) lines_.push_back(std::move(line));
  return kOk;
}

}  // namespace core
