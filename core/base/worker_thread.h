// A thread of the program's own that works when it is woken or when its wait time is over.
//
//   class Sweeper : public WorkerThread {
//    public:
//     Sweeper() { SetName("[SWEEPER]"); SetWaitTime(2000); Wake(); }
//     ~Sweeper() override { Stop(); }
//    private:
//     void Run() override { ...; ClearPending(); }
//   };
//
// Run is called again at once until it calls ClearPending.
#pragma once

#include <condition_variable>
#include <mutex>
#include <optional>
#include <string>
#include <thread>

#include "core/base/lists.h"
#include "platform/base/types.h"

namespace core {

class WorkerThread {
 public:
  static constexpr DWORD kForever = 0xFFFFFFFF;

  WorkerThread();
  WorkerThread(const WorkerThread&) = delete;
  WorkerThread& operator=(const WorkerThread&) = delete;
  // The most derived class must call Stop in its destructor, while its Run can still be called.
  virtual ~WorkerThread();

  // Waits until the thread has ended; not from the thread itself. A second call does nothing.
  void Stop();
  void Wake();
  void SetWaitTime(DWORD milliseconds);  // counts from the next wait on
  void SetName(const std::string& name);
  std::string GetName() const;
  bool IsStopping() const;

 protected:
  std::recursive_mutex& lock() const { return lock_; }
  void ClearPending();
  void Finish();  // Called from Run; the thread ends when Run returns.

 private:
  virtual void OnStop() {}  // called by Stop first; ends what Run may be waiting for
  virtual void Run() = 0;
  void ThreadProc();
  bool Wait();  // false when the thread is to end

  mutable std::recursive_mutex lock_;
  std::condition_variable_any wake_;
  bool woken_ = false;
  bool pending_ = false;
  bool stopping_ = false;
  DWORD wait_time_ = kForever;
  std::string name_;
  std::thread thread_;
};

// Returns all worker threads of the process, for the crash report.
LockedList<WorkerThread>& WorkerThreads();

}  // namespace core
