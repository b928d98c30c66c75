#include "core/base/busy_cursor.h"

#include <atomic>
#include <thread>

namespace core {
namespace {

BusyDisplay* g_display;
std::atomic<std::thread::id> g_thread;  // the one that set it
int g_levels, g_suspensions;
HWND g_window;       // the one that was told
int g_window_level;  // of the object that told it

void Show() {
  if (g_display) g_display->ShowWaitCursor(g_levels > 0 && g_suspensions == 0);
}

void Tell(bool busy) {
  if (g_display && g_window) g_display->TellWindow(g_window, busy);
}

}  // namespace

// Levels that begin during a suspension count as further suspensions, so that they can end in any order.
BusyCursor::BusyCursor() {
  ++g_levels;
  if (g_suspensions > 0) ++g_suspensions;
  Show();
}

BusyCursor::BusyCursor(Suspended) {
  ++g_levels;
  ++g_suspensions;
  Show();
}

BusyCursor::BusyCursor(HWND window) : BusyCursor() {
  if (g_window) return;
  g_window = window;
  g_window_level = g_levels;
  Tell(true);
}

BusyCursor::~BusyCursor() {
  --g_levels;
  if (g_suspensions > 0) --g_suspensions;
  Show();
  if (g_levels >= g_window_level) return;
  Tell(false);
  g_window = 0;
}

void BusyCursor::SetDisplay(BusyDisplay* display) {
  g_display = display;
  g_thread = display ? std::this_thread::get_id() : std::thread::id();
}

bool BusyCursor::IsWindowThread() { return g_thread.load() == std::this_thread::get_id(); }

void BusyCursor::LetWindowReact(bool react) {
  Tell(!react);
  Show();
}

void BusyCursor::Release() {
  Tell(false);
  g_window = 0;
  ++g_suspensions;
  Show();
}

}  // namespace core
