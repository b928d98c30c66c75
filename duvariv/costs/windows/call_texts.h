// What the cells of a row say. The columns are numbered like the sort keys.
#pragma once

#include <string>

#include "duvariv/costs/carrier_table.h"
#include "duvariv/costs/ledger/row_order.h"
#include "uikit/settings/date_display.h"

namespace duvariv {

inline constexpr int kCallColumns = 7;

std::string FormatTotalDuration(std::int64_t seconds);  // the hours go beyond 23
std::string FormatCost(double cost, bool is_lower_bound);
DateDisplay DateOnly(DateDisplay display);

struct CallTexts {
  // The fields of a date have tabs between them.
  std::string Cell(const CallRecord& record, SortKey column) const;
  // The cells that aren't empty, each followed by a tab, and then a line end.
  std::string CopiedLine(const CallRecord& record) const;

  const CarrierTable& carriers;
  SeatNamer name_of;
  DateDisplay dates;
  SortKey sort = SortKey::kDate;

 private:
  std::string DateText(const CallRecord& record) const;
  std::string UserText(std::uint16_t seat) const;
  std::string CarrierText(CarrierId carrier) const;
};

}  // namespace duvariv
