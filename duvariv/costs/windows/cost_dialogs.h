// The dialogs of the call cost window. Those with a result return none when they are cancelled.
#pragma once

#include <optional>
#include <string>

#include "duvariv/costs/ledger/call_periods.h"
#include "platform/base/types.h"
#include "uikit/settings/date_display.h"

namespace duvariv {

// Returns the title of an installed tariff. `title` is the number of the dialog's title.
std::optional<std::string> ChooseCarrier(HWND owner, unsigned title, const std::string& selected);
// Sets the carriers of the connections, and saves the settings.
bool RunAssociationDialog(HWND owner);

std::optional<Grouping> RunSubtotalDialog(HWND owner, const Grouping& grouping, const CallPeriods& periods);
std::optional<Expiry> RunExpiryDialog(HWND owner, const Expiry& expiry);
void RunDelayDialog(HWND owner);  // saves the settings
std::optional<DateDisplay> RunDateFormatDialog(HWND owner, const DateDisplay& display);

}  // namespace duvariv
