// Hands work from any thread to the windows' thread, on which sockets are served and the tasks' results are shown.
//
//   GetDispatcher().SetWake([window] { PostMessage(window, kSocketEvent, 0, 0); });
//   on that message: GetDispatcher().RunPending();
#pragma once

#include <chrono>
#include <condition_variable>
#include <deque>
#include <functional>
#include <memory>
#include <mutex>

namespace duvariv {

class Dispatcher {
 public:
  using Work = std::function<void()>;

  // Called on the posting thread for each piece of work, and at once if some is waiting. It must not wait.
  void SetWake(std::function<void()> wake);
  void Post(Work work);
  // Runs what is waiting, in its order. The work may show a dialog, under which this is called again.
  void RunPending();
  // A program without windows waits here instead of being woken.
  void WaitForWork(std::chrono::milliseconds longest);

 private:
  std::mutex mutex_;
  std::condition_variable posted_;
  std::deque<Work> queue_;
  std::function<void()> wake_;
};

Dispatcher& GetDispatcher();

// Posts work on behalf of an object of the windows' thread. What hasn't run when the object ends is dropped.
class Lifetime {
 public:
  // May be copied to any thread, and may outlive the object.
  class Poster {
   public:
    void operator()(Dispatcher::Work work) const;
    bool IsAlive() const { return !alive_.expired(); }

   private:
    friend class Lifetime;
    std::weak_ptr<const int> alive_;
  };

  Lifetime() = default;
  Lifetime(const Lifetime&) = delete;
  Poster poster() const;
  void Post(Dispatcher::Work work) const { poster()(std::move(work)); }

 private:
  const std::shared_ptr<const int> alive_ = std::make_shared<int>();
};

}  // namespace duvariv
