#include "duvariv/net/news/group_scan.h"

#include <algorithm>

#include "core/base/text.h"

namespace duvariv {

void GroupScan::NoteArticle(std::uint32_t number, std::string_view message_id) {
  position = Position::kUnknown;
  if (!core::EqualsNoCase(message_id, known_id)) {
    known_number = 0;  // it is another article's now, so it says nothing even where the other groups' numbers hold
    return;
  }
  found_number = number == 0 && last >= known_number ? known_number : number;
  if (found_number != 0) position = found_number == known_number ? Position::kConfirmed : Position::kRenumbered;
}

std::uint32_t GroupScan::FirstToTake(unsigned max_back, bool numbers_hold) const {
  auto newest = [&](std::int64_t top, std::int64_t wanted) {
    return wanted >= count ? first : std::max<std::int64_t>(first, top - wanted + 1);
  };
  constexpr int kFewest = 1;  // So that the group gets a position to go on from.
  // The known article may merely have expired, or been cancelled: then its number is missing among the others.
  const bool has_expired = position == Position::kUnknown && known_number != 0 && last >= known_number &&
                           (numbers_hold || known_number >= first);
  std::int64_t start = 0;
  if (position == Position::kConfirmed || has_expired) {
    start = std::max<std::int64_t>(first, std::int64_t{known_number} + 1);
    if (own_back < 0) start = std::max(start, newest(last, -own_back));
  } else if (position == Position::kFresh) {
    // Never fewer than are new.
    start = newest(last, std::max(own_back, kFewest));
    if (known_number != 0) start = std::min(start, std::max<std::int64_t>(first, std::int64_t{known_number} + 1));
  } else {
    const int most = own_back < 0 ? -own_back : static_cast<int>(max_back);
    start = position == Position::kRenumbered ? newest(found_number, most) : newest(last, std::max(most, kFewest));
  }
  start = std::max<std::int64_t>(start, 1);
  return count > 0 && start <= last ? static_cast<std::uint32_t>(start) : 0;
}

}  // namespace duvariv
