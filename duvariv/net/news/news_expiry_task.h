// The thread that removes articles that are older than their group keeps them. It takes a few at a time, so that
// readers and collections needn't wait for it.
#pragma once

#include <atomic>

#include "core/base/worker_thread.h"
#include "duvariv/net/session/reporter.h"
#include "store/news/news_group.h"
#include "store/records/installation.h"

namespace duvariv {

class NewsExpiryTask : public core::WorkerThread {
 public:
  NewsExpiryTask(const store::Installation& home, Reporter& reporter);
  ~NewsExpiryTask() override { Stop(); }

  // A pass that is under way is followed by another.
  void Start();
  void Cancel();
  bool IsBusy() const { return is_busy_; }

 private:
  void Run() override;
  bool ExpireAll();
  bool ExpireGroup(const store::NewsGroup& group);
  bool ShallEnd() const { return is_cancelled_ || IsStopping(); }

  const store::Installation& home_;
  Reporter& reporter_;
  StatusLine status_;
  bool is_wanted_ = false;  // under lock()
  std::atomic<bool> is_busy_ = false, is_cancelled_ = false;
};

}  // namespace duvariv
