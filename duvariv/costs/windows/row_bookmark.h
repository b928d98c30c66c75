// Finds a row again after the list has been sorted, regrouped or added to.
#pragma once

#include <vector>

#include "duvariv/costs/ledger/row_order.h"

namespace duvariv {

class RowBookmark {
 public:
  RowBookmark() = default;
  RowBookmark(const CallRows& rows, int row);

  // If the row is gone, its neighbour; if that is gone too, the next row in time, or under another sort the row
  // that is nearest to the old number.
  int Find(const CallRows& rows) const;

 private:
  int row_ = 0;
  std::vector<CallRecord> records_;  // the row, and its nearest neighbour that is no subtotal
};

}  // namespace duvariv
