// Adding, changing and removing users and workgroups, with all that hangs on them. The files report their own failures.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "store/admin/admin_entry.h"

namespace mailapp {

// Brings up to date what the program has of the admin file: the tables of users, names and workgroups, the user's
// rights, the time zone, and the identities that depend on them. Tells the windows. It follows each change.
void RefreshSeatTables();

// Users by number, the others by name.
std::vector<store::AdminEntry> ReadAdminEntries(store::AdminEntry::Kind kind);

// Whether mail is collected from a mailbox with this login, or with this name before the @ of its login. What names
// nobody here in it goes to whoever has that e-mail name.
bool IsLoginOfMailbox(std::string_view name);

// A number that has a folder once was somebody's, and is never given out again: that user's tags, names and rules may
// still name it. 0 when none is left.
[[nodiscard]] std::optional<std::uint16_t> FindNewUserNumber();

// Without a password the stored one stays. A new user gets a folder and a mail box.
[[nodiscard]] bool StoreUser(const store::AdminEntry& user, const std::optional<std::string>& password);

// Sees to it that mail to the former name of a user or a workgroup still arrives. Call it once the new name is stored.
// Returns whether the former one was an email name and stays one.
bool FollowNewName(std::string_view former, const store::AdminEntry& entry);

// Whether the signed-on user may give or take the administrator's right of this stored user, or of a new one.
bool MayChangeAdministrator(const store::AdminEntry& user);

// Whoever sets an administrator's password can sign on as one, so only administrators alter each other.
bool MayAlterUser(const store::AdminEntry& user);

enum class Obstacle {
  kNone,
  kFailed,
  kIsSelf,
  kIsAdministrator,  // The entry is an administrator, and the signed-on user isn't.
  kIsSignedOn,
  kIsEveryone,
  kHasMail,
  kHasTag,
  kHasEmailName,
  kHasRule,
  kHasBox,  // a mail box makes it the owner of arriving mail
};
Obstacle FindRemovalObstacle(const store::AdminEntry& user_or_workgroup);
[[nodiscard]] Obstacle RemoveSeat(const store::AdminEntry& user_or_workgroup);  // kNone when it is gone

}  // namespace mailapp
