// A call on a telephony line. A thread of its own dials, watches the carrier and hangs up.
#pragma once

#include <atomic>
#include <functional>
#include <mutex>
#include <thread>

#include "platform/base/handle.h"
#include "platform/lines/modem_driver.h"

class LineCall : public SystemObject {
 public:
  using Report = std::function<void(DWORD message, DWORD first, DWORD second)>;

  explicit LineCall(ModemInfo modem) : modem_(std::move(modem), stop_) {}
  ~LineCall() override { Finish(); }

  [[nodiscard]] bool Open(const DCB& state) { return modem_.Open(state) == ERROR_SUCCESS; }
  void Start(std::string number, LONG request, Report report);
  void Drop() { stop_.Raise(); }
  // Drops the call and waits until the modem has hung up.
  void Finish();
  bool idle() const { return idle_; }

  // Null unless the call is connected.
  HANDLE NewPort();

 private:
  void Run(const std::string& number, const Report& report);
  void AwaitEnd();
  void SetConnected(bool connected);

  PollFlag stop_;
  ModemDriver modem_;
  std::mutex mutex_;
  bool connected_ = false;
  std::atomic<bool> idle_ = false;
  std::thread thread_;
};
