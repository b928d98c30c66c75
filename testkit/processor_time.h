// For tests that catch work which grows with the square of its input. The processor time of a thread, unlike the
// clock, does not depend on how busy the machine is.
#pragma once

#include <time.h>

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

}  // namespace testkit
