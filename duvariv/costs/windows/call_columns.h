// The columns of the call cost window, from left to right.
//
// A new one is a row before the carrier's, whose names set the width of the last column. It needs a text
// (call_texts.h), a heading (strings.txt, with a free number from 48500 on), a sort key (ledger/cost_settings.h; 9 is
// the next one that no settings have) and its order (ledger/row_order.cpp). What calls don't keep yet begins in
// call_record.h and call_blocks.h. Its sort command is 0 as long as no menu has it; a click on the heading sorts all
// the same. Subtotals by it begin in ledger/call_subtotals.cpp. call_cost_window_test.cpp names the columns' places.
#pragma once

#include "duvariv/costs/windows/call_texts.h"
#include "duvariv/costs/windows/cost_commands.h"
#include "duvariv/costs/windows/strings.h"

namespace duvariv {

enum class CellStyle { kLeft, kRight, kDate };  // The fields of a date line up.

struct CallColumn {
  SortKey key;
  unsigned sort_command;
  unsigned heading;
  int usual_left;
  CellStyle style;
  std::string (CallTexts::*text)(const CallRecord&) const;
};

inline constexpr CallColumn kCallColumns[] = {
    {SortKey::kState, command::kSortByState, text::kStateHeading, 0, CellStyle::kDate, &CallTexts::State},
    {SortKey::kDate, command::kSortByDate, text::kDateTimeHeading, 85, CellStyle::kDate, &CallTexts::Date},
    {SortKey::kNumber, command::kSortByNumber, text::kNumberHeading, 235, CellStyle::kLeft, &CallTexts::Number},
    {SortKey::kDuration, command::kSortByDuration, text::kDurationHeading, 340, CellStyle::kRight,
     &CallTexts::Duration},
    {SortKey::kCost, command::kSortByCost, text::kCostHeading, 410, CellStyle::kRight, &CallTexts::Cost},
    {SortKey::kUser, command::kSortByUser, text::kUserHeading, 475, CellStyle::kLeft, &CallTexts::User},
    {SortKey::kCarrier, command::kSortByCarrier, text::kCarrierHeading, 565, CellStyle::kLeft, &CallTexts::Carrier},
};
inline constexpr int kCallColumnCount = std::size(kCallColumns);

}  // namespace duvariv
