#include "duvariv/costs/windows/row_bookmark.h"

#include <algorithm>
#include <optional>

namespace duvariv {
namespace {

// A call is still the same one when it has been given another carrier.
bool IsSameRow(const CallRecord& a, const CallRecord& b) {
  return a.start == b.start && a.start_zone == b.start_zone && a.seat == b.seat && a.kind == b.kind &&
         a.number == b.number && (a.IsCall() || a.carrier == b.carrier);
}

bool IsNoSubtotal(const CallRecord* row) { return row->kind != CallRecord::Kind::kSubtotal; }

// Where a call of that time would stand, if the rows are in the order of time.
std::optional<int> RowOfTime(const CallRows& rows, TimeValue time) {
  if (!std::ranges::is_sorted(rows, {}, &CallRecord::start)) return std::nullopt;
  return static_cast<int>(std::ranges::lower_bound(rows, time, {}, &CallRecord::start) - rows.begin());
}

}  // namespace

RowBookmark::RowBookmark(const CallRows& rows, int row) : row_(row) {
  if (row < 0 || row >= std::ssize(rows)) return;
  records_.push_back(*rows[row]);
  if (const auto after = std::find_if(rows.begin() + row + 1, rows.end(), IsNoSubtotal); after != rows.end())
    records_.push_back(**after);
  else if (const auto before = std::find_if(rows.rend() - row, rows.rend(), IsNoSubtotal); before != rows.rend())
    records_.push_back(**before);
}

int RowBookmark::Find(const CallRows& rows) const {
  for (const CallRecord& record : records_) {
    const auto found = std::ranges::find_if(rows, [&](const CallRecord* row) { return IsSameRow(*row, record); });
    if (found != rows.end()) return static_cast<int>(found - rows.begin());
  }
  const int row = records_.empty() ? row_ : RowOfTime(rows, records_.front().start).value_or(row_);
  return std::max(std::min(row, static_cast<int>(rows.size()) - 1), 0);
}

}  // namespace duvariv
