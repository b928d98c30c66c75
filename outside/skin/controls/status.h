// The main window's clocks and lights. From SetServerClock to RestartConnectionClock it counts the minutes of the
// connection and takes them off the allowance, on which parental control depends.
#pragma once

#include <cstdint>
#include <optional>

#include "outside/skin/controls/connection_clock.h"
#include "outside/skin/controls/control.h"

class CTSConnectionStatus : public skin::StillControl {
 public:
  bool GetOfferLight() const { return offer_; }
  void SetOfferLight(bool on) { offer_ = on, Redraw(); }
  void SetSelectionLight(bool on) { selection_ = on, Redraw(); }
  void SetGameRunning(bool on) { game_ = on, Redraw(); }
  void SetShowAllowance(bool on) { show_allowance_ = on, Redraw(); }

  int GetMinutesLeft() const { return clock_.MinutesLeft(Now()); }
  void SetMinutesLeft(int minutes) { clock_.SetMinutesLeft(minutes, Now()), Redraw(); }
  int GetMinutesConnected() const { return clock_.MinutesConnected(Now()); }
  // In seconds since 1970, shown in local time. Before the server's is known it is our own.
  std::int64_t GetServerClock() const;
  void SetServerClock(std::int64_t seconds);
  void RestartConnectionClock();  // back to 0, where it stays until the next SetServerClock

  Fitting Fit() const override { return {.least = skin::kStatus}; }
  LRESULT WindowProc(UINT message, WPARAM wparam, LPARAM lparam) override;

 private:
  static skin::ConnectionClock::Time Now() { return std::chrono::steady_clock::now(); }
  void Paint(HDC dc) override;
  std::string Readings() const;

  skin::ConnectionClock clock_;
  std::optional<std::int64_t> server_at_boot_;  // the server's time when this computer started
  std::string painted_;                         // the readings, so that a tick repaints only when a minute has passed
  bool offer_ = false, selection_ = false, game_ = false, show_allowance_ = false;
};
