// What stands behind a port's handle. A thread of its own moves the bytes and ends the pending operations.
#pragma once

#include <condition_variable>
#include <deque>
#include <mutex>
#include <thread>

#include "platform/lines/terminal.h"

class CommPort {
 public:
  CommPort(std::shared_ptr<Terminal> terminal, DWORD negotiated_rate);
  ~CommPort();
  // Aborts what is pending and lets the device go.
  void Shut();

  DCB State();
  bool SetState(const DCB& state);
  void SetTimeouts(const COMMTIMEOUTS& timeouts);
  void SetInputLimit(std::size_t bytes);
  void SetDtr(bool on);
  bool HasCarrier();
  void Purge(DWORD what);
  DWORD WaitingBytes();
  void SetMask(DWORD mask);
  DWORD negotiated_rate() const { return negotiated_rate_; }

  // These begin an operation; Result tells how it went.
  void Read(char* buffer, DWORD count, OVERLAPPED* record);
  void Write(const char* buffer, DWORD count, OVERLAPPED* record);
  void WaitForEvent(DWORD* events, OVERLAPPED* record);
  // The operation's error, or ERROR_IO_PENDING.
  DWORD Result(const OVERLAPPED& record, DWORD* done, bool wait);

 private:
  struct Transfer {
    OVERLAPPED* record;
    char* into;
    const char* from;
    DWORD count, done = 0;
    Deadline deadline;
  };
  struct EventWait {
    OVERLAPPED* record = nullptr;
    DWORD* events = nullptr;
  };

  void Run();
  // The rest run with the mutex held.
  void Begin(OVERLAPPED* record);
  void End(OVERLAPPED* record, DWORD error, DWORD done);
  void EndAll(std::deque<Transfer>* transfers, DWORD error);
  void EndWait(DWORD error, DWORD events);
  void Advance();
  void AdvanceAndWake();
  void TakeInput();
  void ServeReads();
  void ServeWrites();
  Deadline NextDeadline() const;

  const DWORD negotiated_rate_;
  std::mutex mutex_;
  std::condition_variable ended_;
  std::shared_ptr<Terminal> terminal_;  // null once shut
  DCB state_;
  COMMTIMEOUTS timeouts_;
  std::string input_;
  std::size_t input_limit_ = 4096;
  std::deque<Transfer> reads_, writes_;
  EventWait wait_;
  DWORD mask_ = 0, events_ = 0;
  bool carrier_ = false, gone_ = false;
  PollFlag changed_;
  std::thread thread_;
};
