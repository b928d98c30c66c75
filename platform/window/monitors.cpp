// The monitors of the desktop.
#include <algorithm>
#include <mutex>

#include "platform/draw/screen.h"
#include "platform/window/display_driver.h"

namespace {

struct Known {
  std::mutex mutex;
  std::vector<Monitor> monitors;
};
// Never destroyed, so a thread that still runs at program exit can use it.
Known& KnownMonitors() {
  static auto& known = *new Known;
  return known;
}

std::vector<Monitor> AllMonitors() {
  Known& known = KnownMonitors();
  std::lock_guard lock(known.mutex);
  // Until a list has come, or after an empty one, the whole screen counts as the one monitor, so
  // callers may take front() or the minimum unchecked.
  if (!known.monitors.empty()) return known.monitors;
  const RECT screen{0, 0, GetScreen().size.cx, GetScreen().size.cy};
  return {{screen, screen}};
}

}  // namespace

void input::MonitorsChanged(std::vector<Monitor> monitors) {
  Known& known = KnownMonitors();
  std::lock_guard lock(known.mutex);
  known.monitors = std::move(monitors);
}

Monitor MonitorFromPoint(POINT point) {
  return std::ranges::min(AllMonitors(), {}, [&](const Monitor& monitor) {
    const RECT& area = monitor.area;
    // Zero inside the monitor, else the steps across plus those down to its nearest pixel. Right
    // and bottom lie just outside, hence the - 1. At equal distances the first monitor wins.
    return std::abs(point.x - std::clamp(point.x, area.left, area.right - 1)) +
           std::abs(point.y - std::clamp(point.y, area.top, area.bottom - 1));
  });
}

Monitor MonitorFromRect(const RECT& place) {
  return MonitorFromPoint({(place.left + place.right) / 2, (place.top + place.bottom) / 2});
}

Monitor MonitorFromWindow(HWND window) {
  return IsWindow(window) ? MonitorFromRect(GetWindowRect(window)) : AllMonitors().front();
}

RECT GetWorkArea() { return AllMonitors().front().work; }
