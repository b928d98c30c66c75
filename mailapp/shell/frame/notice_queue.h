// What the main window has heard from the online program and not yet shown.
#pragma once

#include <cstdint>
#include <set>
#include <utility>

namespace mailapp {

// What the online program is doing, as far as it has said.
struct OnlineState {
  bool sending = false, receiving = false, fetching_news = false, posting_news = false;
};

// The numbers of the mail boxes, or newsgroups, that have changed.
class NoticeQueue {
 public:
  static constexpr std::uint32_t kAll = 0;

  void Add(std::uint32_t number) { numbers_.insert(number); }
  bool IsPending() const { return !numbers_.empty(); }
  const std::set<std::uint32_t>& numbers() const { return numbers_; }
  NoticeQueue Take() { return std::exchange(*this, {}); }

 private:
  std::set<std::uint32_t> numbers_;
};

}  // namespace mailapp
