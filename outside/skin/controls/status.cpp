/*
 * Shows the time of day, the connection's minutes, the allowance and three lights. SetServerClock
 * stores the server's time as an offset from the boot clock, starts `clock_` and sets a timer;
 * each tick compares Readings with what was last painted. RestartConnectionClock stops the count
 * and the timer. The server's time and the connection's minutes thus run on separate clocks.
 */
#include "outside/skin/controls/status.h"

#include <cstdio>
#include <ctime>

#include "outside/languages/english/skin.h"
#include "outside/skin/drawing.h"
#include "platform/base/clock.h"

using namespace skin;

namespace {

constexpr unsigned kTickTimer = 1, kTickMilliseconds = 1000;
constexpr int kMinute = 60;
constexpr int kReadingWidth = 72, kLight = 8;

// Goes on while the computer sleeps, which the connection's minutes must not. Nobody can set it.
std::int64_t SecondsSinceBoot() {
  timespec time{};
  clock_gettime(CLOCK_BOOTTIME, &time);
  return time.tv_sec;
}

std::int64_t MinuteOfDay(std::int64_t seconds) {
  const std::time_t time = seconds;
  std::tm local{};
  localtime_r(&time, &local);
  return local.tm_hour * kMinute + local.tm_min;
}

// 845 minutes give "14:05". Hours are not wrapped at a day, so a count of 1500 gives "25:00".
std::string HoursAndMinutes(std::int64_t minutes) {
  // Two 64-bit numbers of up to 20 characters, the colon and the final zero take 42.
  char text[48];
  std::snprintf(text, sizeof text, "%02ld:%02ld", long(minutes / kMinute), long(minutes % kMinute));
  return text;
}

}  // namespace

std::int64_t CTSConnectionStatus::GetServerClock() const {
  return server_at_boot_ ? *server_at_boot_ + SecondsSinceBoot() : GetSystemSeconds();
}

void CTSConnectionStatus::SetServerClock(std::int64_t seconds) {
  // If the server says 1000000 when this computer has been up for 400 seconds, 999600 is stored. A
  // minute later GetServerClock gives 999600 + 460 = 1000060, whatever has been done to the
  // system's own clock.
  server_at_boot_ = seconds - SecondsSinceBoot();
  clock_.Start(Now());
  if (m_hWnd) SetTimer(kTickTimer, kTickMilliseconds);
  Redraw();
}

void CTSConnectionStatus::RestartConnectionClock() {
  // `server_at_boot_` stays, so GetServerClock still gives the server's time while the display
  // shows dashes.
  clock_.Stop(Now());
  if (m_hWnd) KillTimer(kTickTimer);
  Redraw();
}

LRESULT CTSConnectionStatus::WindowProc(UINT message, WPARAM wparam, LPARAM lparam) {
  if (message == WM_TIMER && Readings() != painted_) Redraw();
  return StillControl::WindowProc(message, wparam, lparam);
}

std::string CTSConnectionStatus::Readings() const {
  return HoursAndMinutes(MinuteOfDay(GetServerClock())) + HoursAndMinutes(GetMinutesConnected());
}

void CTSConnectionStatus::Paint(HDC dc) {
  // Remembered at every repaint, whatever caused it, so the next tick compares with what is on the
  // screen.
  painted_ = Readings();
  const RECT tile = InflateRect(GetClientRect(), -kGrid / 2, -kGrid / 2);
  FillRounded(dc, tile, color::kField);

  int x = tile.left + kMargin;
  // Each call moves `x` on by one reading, so the order of the calls is the order from left to
  // right.
  const auto reading = [&](unsigned label, bool live, std::int64_t minutes, COLORREF color) {
    const RECT line{x, tile.top + kGap, x + kReadingWidth, tile.top + kGap + kRowHeight};
    DrawLine(dc, line, LoadText(label), Face::kLabel, color::kQuietText);
    DrawLine(dc, {x, line.bottom, line.right, line.bottom + kTitleHeight}, live ? HoursAndMinutes(minutes) : "--:--",
             Face::kTitle, live ? color : color::Faded(color::kText));
    x += kReadingWidth;
  };
  reading(text::kStatusClock, clock_.IsRunning(), MinuteOfDay(GetServerClock()), color::kText);
  reading(text::kStatusConnected, clock_.IsRunning(), GetMinutesConnected(), color::kText);
  // Passed as live, so the allowance shows its number even while the connection's clock stands
  // still.
  if (show_allowance_) reading(text::kStatusAllowance, true, GetMinutesLeft(), color::kAccent);

  // Room is kept for three readings even when the allowance is hidden, so the lights stay in place
  // when it is switched.
  const int left = tile.left + kMargin + 3 * kReadingWidth + kGap;
  RECT line{left, tile.top + kGrid, tile.right - kGrid, tile.top + kGrid + kRowHeight};
  for (const auto& [label, lit] :
       {std::pair{text::kStatusOffer, offer_}, {text::kStatusSelection, selection_}, {text::kStatusGame, game_}}) {
    FillRounded(dc, Centred({left, line.top, left + kLight, line.bottom}, {kLight, kLight}),
                lit ? color::kAccent : color::kButton, kLight / 2);
    DrawLine(dc, {left + kRowHeight, line.top, line.right, line.bottom}, LoadText(label),
             lit ? Face::kLabel : Face::kText, lit ? color::kAccent : color::kQuietText);
    line = OffsetRect(line, 0, kRowHeight);
  }
}
