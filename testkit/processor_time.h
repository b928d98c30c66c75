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
  const auto shortest = [&](std::size_t of_size) {  // The first run also fills caches, and others may use them.
    double seconds = ProcessorSeconds([&] { work(of_size); });
    for (int again = 0; again < 2; ++again) seconds = std::min(seconds, ProcessorSeconds([&] { work(of_size); }));
    return seconds;
  };
  const double small = shortest(size);
  return (shortest(kTimes * size) + kNoise) / (small + kNoise);
}
constexpr double kMostGrowth = 32;  // well above the one and below the other

}  // namespace testkit
