/*
 * Answers who uses the installation and who may use what, from lists that are searched from front
 * to back. Queries take a snapshot through lists() and then work without the lock, so a Replace at
 * the same time neither waits for them nor changes what they see. Admits is the centre of the
 * access checks; the others hand their seat lists to it. UserRights in turn gets its administrator
 * count and workgroup rights from here.
 */
#include "store/admin/seat_tables.h"

#include <algorithm>

#include "platform/base/resources.h"
#include "store/admin/strings.h"
#include "store/records/id_list.h"
#include "store/records/name_hash.h"

namespace store {

namespace {

// The first match wins. The pointer leads into the vector, so it is valid only as long as the
// snapshot is held.
template <typename Entry, typename Value>
const Entry* Find(const std::vector<Entry>& entries, Value Entry::*field, const Value& value) {
  auto entry = std::ranges::find(entries, value, field);
  return entry == entries.end() ? nullptr : &*entry;
}

template <typename Entry>
std::optional<Entry> Copy(const Entry* entry) {
  return entry ? std::optional(*entry) : std::nullopt;
}

const User* UserOf(const SeatLists& lists, std::uint16_t seat) { return Find(lists.users, &User::seat, seat); }

const Workgroup* WorkgroupOf(const SeatLists& lists, std::uint16_t number) {
  return Find(lists.workgroups, &Workgroup::number, number);
}

bool NamesUser(const SeatLists& lists, const Seats& seats, std::uint16_t user) {
  return std::ranges::any_of(seats, [&](std::uint16_t seat) {
    if (seat == kEveryone || seat == user) return true;
    const Workgroup* workgroup = WorkgroupOf(lists, seat);
    return workgroup && ContainsId(workgroup->members, user);
  });
}

bool NamesDeletedUser(const SeatLists& lists, const Seats& seats) {
  return std::ranges::any_of(seats, [&](std::uint16_t seat) { return !IsWorkgroup(seat) && !UserOf(lists, seat); });
}

// A workgroup that still exists counts as well if one of its members was deleted. News and
// everyone have no entry of their own and would otherwise pass for deleted.
bool NamesDeletedSeat(const SeatLists& lists, const Seats& seats) {
  return NamesDeletedUser(lists, seats) || std::ranges::any_of(seats, [&](std::uint16_t seat) {
           if (!IsWorkgroup(seat) || seat == kNewsOwner || seat == kEveryone) return false;
           const Workgroup* workgroup = WorkgroupOf(lists, seat);
           return !workgroup || NamesDeletedUser(lists, workgroup->members);
         });
}

}  // namespace

void SeatTables::Replace(SeatLists lists) {
  auto replacement = std::make_shared<const SeatLists>(std::move(lists));
  // The guard is the later local, so it goes first: the mutex is released before the old lists are
  // freed, if this was their last holder.
  std::lock_guard guard(mutex_);
  lists_.swap(replacement);
}

std::shared_ptr<const SeatLists> SeatTables::lists() const {
  std::lock_guard guard(mutex_);
  return lists_;
}

// The temporary snapshot lives until the end of the full expression, so the user is copied before
// the list can go away.
std::optional<User> SeatTables::FindUser(std::uint16_t seat) const { return Copy(UserOf(*lists(), seat)); }

std::optional<Workgroup> SeatTables::FindWorkgroup(std::uint16_t number) const {
  return Copy(WorkgroupOf(*lists(), number));
}

std::optional<EmailName> SeatTables::FindEmailName(std::string_view name) const {
  std::shared_ptr<const SeatLists> tables = lists();
  auto found = std::ranges::find_if(tables->email_names, [&](const EmailName& e) { return SameName(e.name, name); });
  return found == tables->email_names.end() ? std::nullopt : std::optional(*found);
}

Seats SeatTables::WorkgroupsOf(std::uint16_t seat) const {
  std::shared_ptr<const SeatLists> tables = lists();
  Seats numbers;
  for (const Workgroup& workgroup : tables->workgroups)
    if (ContainsId(workgroup.members, seat)) numbers.push_back(workgroup.number);
  return numbers;
}

// With members 3 and 7 in 0xC001, user 3 keeps it as the owner while user 5 gets 5. Everyone and
// ordinary seats are returned unchanged.
std::uint16_t SeatTables::OwnerFor(std::uint16_t user, std::uint16_t owner) const {
  const bool is_foreign = IsWorkgroup(owner) && owner != kEveryone && !ContainsId(WorkgroupsOf(user), owner);
  return is_foreign ? user : owner;
}

Seats SeatTables::Expand(const Seats& seats) const {
  std::shared_ptr<const SeatLists> tables = lists();
  Seats named;
  for (std::uint16_t seat : seats) {
    if (!IsWorkgroup(seat))
      AddIds(named, {seat});
    else if (const Workgroup* workgroup = WorkgroupOf(*tables, seat))
      AddIds(named, workgroup->members);
  }
  // Unknown users have been taken in up to here; they go only now, so that deleted members of a
  // workgroup are dropped along with seats named directly.
  std::erase_if(named, [&](std::uint16_t seat) { return !UserOf(*tables, seat); });
  return named;
}

bool SeatTables::Admits(const Seats& seats, const UserRights& user) const {
  std::shared_ptr<const SeatLists> tables = lists();
  // Has may come back here through RightsTables for workgroup rights. mutex_ isn't recursive, so
  // it must not be held at this point, and the snapshot allows that. An empty list admits nobody,
  // not even with kAdministrateRouteing.
  return NamesUser(*tables, seats, user.user()) ||
         (NamesDeletedSeat(*tables, seats) && user.Has(kAdministrateRouteing));
}

bool SeatTables::MayUseEmailName(std::string_view name, const UserRights& user) const {
  std::optional<EmailName> found = FindEmailName(name);
  return found && Admits(found->seats, user);
}

bool SeatTables::IsSeatVisible(std::uint16_t seat, const UserRights& user) const {
  return seat == kNewsOwner ? user.Has(kAdministrateNewsgroups) : Admits({seat}, user);
}

std::vector<Workgroup> SeatTables::AccessibleWorkgroups(const UserRights& user) const {
  std::shared_ptr<const SeatLists> tables = lists();
  std::vector<Workgroup> accessible;
  for (const Workgroup& workgroup : tables->workgroups)
    if (Admits(workgroup.members, user)) accessible.push_back(workgroup);
  return accessible;
}

std::string SeatTables::DescribeSeat(std::uint16_t seat) const {
  if (seat == 0) return LoadString(text::kEmailNameSeat);
  if (seat == kEveryone) return LoadString(text::kPublicSeat);
  if (seat == kNewsOwner) return LoadString(text::kNewsSeat);
  std::shared_ptr<const SeatLists> tables = lists();
  if (const User* user = UserOf(*tables, seat)) return user->name;
  const Workgroup* workgroup = WorkgroupOf(*tables, seat);
  return workgroup ? workgroup->name : std::string();
}

int SeatTables::CountAdministrators() {
  // Counts the users' own rights, not those they have by a workgroup. At 0, the first user acts as
  // administrator.
  return static_cast<int>(
      std::ranges::count_if(lists()->users, [](const User& user) { return user.rights & kAdministrator; }));
}

std::uint32_t SeatTables::WorkgroupRightsOf(std::uint16_t user) {
  std::shared_ptr<const SeatLists> tables = lists();
  std::uint32_t rights = 0;
  for (const Workgroup& workgroup : tables->workgroups)
    if (ContainsId(workgroup.members, user)) rights |= workgroup.rights;
  return rights;
}

}  // namespace store
