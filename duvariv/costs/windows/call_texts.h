// What the cells of a row say.
#pragma once

#include <string>

#include "duvariv/costs/carrier_table.h"
#include "duvariv/costs/ledger/row_order.h"
#include "uikit/settings/date_display.h"

namespace duvariv {

std::string FormatTotalDuration(std::int64_t seconds);  // the hours go beyond 23
std::string FormatCost(double cost, bool is_lower_bound);
DateDisplay DateOnly(DateDisplay display);

struct CallTexts {
  // The fields of a date have tabs between them. The state of a summary is the day on which it begins.
  std::string State(const CallRecord& record) const;
  std::string Date(const CallRecord& record) const;
  std::string Number(const CallRecord& record) const { return record.number; }
  std::string Duration(const CallRecord& record) const;
  std::string Cost(const CallRecord& record) const;
  std::string User(const CallRecord& record) const;
  std::string Carrier(const CallRecord& record) const;
  // The cells that aren't empty, each followed by a tab, and then a line end.
  std::string CopiedLine(const CallRecord& record) const;

  const CarrierTable& carriers;
  SeatNamer name_of;
  DateDisplay dates;
  SortKey sort = SortKey::kDate;
};

}  // namespace duvariv
