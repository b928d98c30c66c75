// What the dialogs of users and of workgroups have in common.
#pragma once

#include <cstdint>

#include "platform/dialogs/dialog_table.h"
#include "store/admin/admin_entry.h"
#include "uikit/dialogs/xedit.h"

namespace mailapp {

// A check box for each of these rights; its id is kFirstRight plus the number of the bit.
constexpr unsigned kFirstRight = 2811;
layout::Part RightsFields(std::uint32_t rights);
void ShowRights(HWND dialog, std::uint32_t rights);
std::uint32_t ReadRights(HWND dialog);

constexpr int kLongestSeatName = 64;
// Checks the entry's name, which came from this field: it isn't blank or taken, and suits an address if it has to. The
// stored entry with `own_number` may have that name.
void CheckEntryName(uikit::InvalidField& invalid, const uikit::XEdit& field, unsigned title,
                    const store::AdminEntry& entry, std::optional<std::uint16_t> own_number);

// Asks the user, or says why it can't be done.
void AskAndRemoveSeat(HWND owner, unsigned title, const store::AdminEntry& user_or_workgroup);

}  // namespace mailapp
