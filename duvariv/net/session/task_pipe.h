// Bytes on their way from one thread to another, in blocks of whatever has gathered.
#pragma once

#include <chrono>
#include <condition_variable>
#include <mutex>
#include <string>
#include <string_view>

namespace duvariv {

class TaskPipe {
 public:
  using Clock = std::chrono::steady_clock;
  enum class Result { kReady, kEnded, kAborted, kTimedOut };

  // Returns true if the pipe was empty, in which case its reader may have to be woken.
  bool Write(std::string_view bytes);
  // Appends all that there is, and waits if that is nothing. After Abort it goes on for the grace period only.
  Result Read(std::string& block, Clock::time_point deadline, Clock::duration grace = {});

  // These are for a reader that doesn't wait. What it takes counts as being in the pipe until it calls Release.
  std::string Take();
  void Release();
  // For the writer: waits until the pipe holds no more than that.
  Result WaitForRoom(std::size_t most, Clock::time_point deadline, Clock::duration grace = {});

  void EndOfData();  // what was written can still be read
  void Abort();
  bool IsAborted() const;
  std::size_t size() const;

 private:
  template <typename Ready>
  Result Wait(std::unique_lock<std::mutex>& guard, Clock::time_point deadline, Clock::duration grace, Ready ready);

  mutable std::mutex mutex_;
  std::condition_variable changed_;
  std::string bytes_;
  std::size_t taken_ = 0;
  bool ended_ = false, aborted_ = false;
  Clock::time_point abort_time_;
};

}  // namespace duvariv
