// What follows from a change of the mailing lists: their groups, and the mail to their request addresses.
#pragma once

#include "mailapp/admin/rules/stored_rules.h"

namespace mailapp {

// Once the new rules are stored. It opens a writer for each list with a request address that came or went.
void FollowListChanges(const Rules& before, const Rules& after);

}  // namespace mailapp
