/*
 * Checks that a bookmark whose row and neighbours have been erased falls back to the next later
 * call.
 */
#include "duvariv/costs/windows/row_bookmark.h"

#include <gtest/gtest.h>

namespace duvariv {
namespace {

TEST(RowBookmark, StaysAtItsDateWhenTheCallsUpToItAreGone) {
  std::vector<CallRecord> calls(10);
  CallRows rows;
  for (CallRecord& call : calls) {
    call.start = TimeValue(930'000'000) + std::ssize(rows);
    rows.push_back(&call);
  }
  const RowBookmark bookmark(rows, 3);
  // Takes out rows 1 to 4, the marked row 3 among them.
  rows.erase(rows.begin() + 1, rows.begin() + 5);
  EXPECT_EQ(rows[bookmark.Find(rows)], &calls[5]);
}

}  // namespace
}  // namespace duvariv
