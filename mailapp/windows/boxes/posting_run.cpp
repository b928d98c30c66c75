/*
 * Walks up and down from the opened row while each neighbour is the next part of the same posting,
 * then refuses a run without a proper start or end.
 */
#include "mailapp/windows/boxes/posting_run.h"

namespace mailapp {
namespace {

// A row with a stored copy starts a new posting, even if its key and number would fit.
bool Follows(const PostedRow& row, const PostedRow& before) {
  return row.counter && before.counter && !row.has_stored_copy && row.counter->key == before.counter->key &&
         row.counter->number == before.counter->number + 1 && before.counter->number < before.counter->total;
}

}  // namespace

std::optional<PostingRun> FindPostingRun(std::span<const PostedRow> rows, std::size_t opened) {
  if (opened >= rows.size() || !rows[opened].counter) return std::nullopt;
  std::size_t first = opened, last = opened;
  while (first > 0 && Follows(rows[first], rows[first - 1])) first--;
  while (last + 1 < rows.size() && Follows(rows[last + 1], rows[last])) last++;
  // Numbering may start at 0 or 1.
  const bool begins = rows[first].has_stored_copy && rows[first].counter->number <= 1;
  // In rows that stop after [2/3], those two parts still form a run.
  const bool ends = rows[last].counter->number == rows[last].counter->total || last + 1 == rows.size();
  if (!begins || !ends) return std::nullopt;
  return PostingRun{first, last - first + 1};
}

}  // namespace mailapp
