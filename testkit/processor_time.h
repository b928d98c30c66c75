// For tests that catch work which grows with the square of its input. The processor time of a thread, unlike the
// clock, does not depend on how busy the machine is.
#pragma once

#include <time.h>

#include <algorithm>
#include <cstddef>

namespace testkit {

template <typename Work>
double ProcessorSeconds(Work work) {
  const auto now = [] {
    constexpr double kNanosecond = 1e-9;
    timespec time{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return double(time.tv_sec) + double(time.tv_nsec) * kNanosecond;
  };
  const double start = now();
  work();
  return now() - start;
}

// How many times as long the work takes for eight times the size. This is about 8 when it takes time in line with the
// size, and 64 when the time grows with the square. The smaller size should take some milliseconds.
template <typename Work>
double GrowthOfTime(std::size_t size, Work work) {
  constexpr double kNoise = 0.002;
  constexpr std::size_t kTimes = 8;
  double small = ProcessorSeconds([&] { work(size); });  // The first run also fills caches.
  for (int again = 0; again < 2; ++again) small = std::min(small, ProcessorSeconds([&] { work(size); }));
  return (ProcessorSeconds([&] { work(kTimes * size); }) + kNoise) / (small + kNoise);
}
constexpr double kMostGrowth = 24;  // well above the one and below the other

}  // namespace testkit
