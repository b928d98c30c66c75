// The commands and menus of the call cost window.
#pragma once

#include "platform/menus/accelerators.h"
#include "platform/menus/menu.h"

namespace duvariv {

namespace command {
enum : unsigned {
  kPrintFont = 1020,
  kSaveCalls = 1030,
  kImportCalls,
  kExportCalls,

  kDiscardChanges = 1110,
  kSelectAllCalls,
  kInvertSelection,
  kSummariseCalls,
  kDeleteSelectedCalls,
  kDeleteCallsUpTo,
  kChangeCarrier,

  kConnectionCarriers = 1120,
  kSubtotals,
  kCallExpiry,
  kDiallingDelays,

  kSortByDate = 1131,
  kSortByDuration,
  kSortByUser,
  kSortByCost,
  kSortByCarrier,
  kSortByNumber,
  kSortByTimeOfDay,
  kSortByState,
  kReverseOrder,

  kCallDateFormat = 1150,
  kChooseShown = 2811,
};
}  // namespace command

// The caller destroys the menu.
HMENU MakeCallCostMenuBar();
HMENU MakeCallCostPopup();
const Accelerators& CallCostKeys();

}  // namespace duvariv
