// The dialogs of the Settings menu. Each stores what the user has confirmed, and returns whether anything may have
// changed; the caller then tells the network services.
#pragma once

#include "core/file/profile_store.h"
#include "platform/base/types.h"

namespace duvariv {

bool RunMailAccountsDialog(HWND owner);
bool RunSendingDialog(HWND owner);
bool RunLocalServersDialog(HWND owner);
bool RunNewsServersDialog(HWND owner);
bool RunTimeDialog(HWND owner);
bool RunHouseholdDialog(HWND owner);
bool RunOptionsDialog(HWND owner);

void LoadMouseOptions(const core::ProfileStore& settings);

}  // namespace duvariv
