#include "platform/lines/descriptor.h"

#include <poll.h>

#include <algorithm>
#include <cerrno>
#include <climits>

void PollFlag::Lower() const {
  eventfd_t count = 0;
  eventfd_read(event_.get(), &count);
}

bool PollFlag::raised() const {
  pollfd flag{fd(), POLLIN, 0};
  return PollUntil({&flag, 1}, Deadline{});
}

bool PollUntil(std::span<pollfd> descriptors, Deadline deadline) {
  for (;;) {
    const auto left = std::chrono::ceil<std::chrono::milliseconds>(deadline - std::chrono::steady_clock::now());
    const int timeout = deadline == kNoDeadline ? -1 : int(std::clamp<std::int64_t>(left.count(), 0, INT_MAX));
    const int ready = poll(descriptors.data(), descriptors.size(), timeout);
    if (ready >= 0 || errno != EINTR) return ready > 0;
  }
}
