#include "core/base/locks.h"

#include <gtest/gtest.h>

#include <future>
#include <vector>

namespace core {
namespace {

// On a thread of its own.
template <class F>
auto Elsewhere(F f) {
  return std::async(std::launch::async, f).get();
}

TEST(SharedLock, HoldsManyReadersOrOneWriter) {
  SharedLock lock;
  std::shared_lock reader(lock);
  EXPECT_TRUE(Elsewhere([&] { return std::shared_lock(lock, std::try_to_lock).owns_lock(); }));
  EXPECT_FALSE(Elsewhere([&] { return std::unique_lock(lock, std::try_to_lock).owns_lock(); }));
  reader.unlock();

  std::unique_lock writer(lock);
  {
    std::unique_lock nested(lock);
    std::shared_lock reading(lock);
  }
  EXPECT_FALSE(Elsewhere([&] { return std::shared_lock(lock, std::try_to_lock).owns_lock(); }));
  writer.unlock();
  EXPECT_TRUE(Elsewhere([&] { return std::unique_lock(lock, std::try_to_lock).owns_lock(); }));
}

TEST(SharedLock, WaitingWriterHoldsUpNoReader) {
  SharedLock lock;
  std::shared_lock reader(lock);
  std::atomic<bool> written = false;
  std::thread writer([&] {
    std::lock_guard guard(lock);
    written = true;
  });
  std::this_thread::sleep_for(std::chrono::milliseconds(20));
  { std::shared_lock nested(lock); }
  EXPECT_FALSE(written);
  reader.unlock();
  writer.join();
  EXPECT_TRUE(written);
}

TEST(SharedLock, KeepsWritersApart) {
  SharedLock lock;
  int count = 0;
  std::vector<std::thread> threads;
  for (int i = 0; i < 4; ++i)
    threads.emplace_back([&] {
      for (int n = 0; n < 5000; ++n) {
        if (n % 4 == 0) {
          std::lock_guard guard(lock);
          ++count;
        } else {
          std::shared_lock guard(lock);
          EXPECT_GE(count, 0);
        }
      }
    });
  for (std::thread& thread : threads) thread.join();
  EXPECT_EQ(count, 4 * 1250);
}

}  // namespace
}  // namespace core
