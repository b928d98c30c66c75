// Who uses this installation: the users, the e-mail names they write and receive under, their workgroups, and who gets
// the mail that belongs to nobody. The admin file fills these tables; nobody else needs to look into it.
//
// This class is thread-safe: the tables are only ever replaced as a whole.
#pragma once

#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "core/app/user_rights.h"
#include "store/records/seat_numbers.h"

namespace store {

using Seats = std::vector<std::uint16_t>;

struct User {
  std::uint16_t seat = 0;
  std::string name, display_name;
  std::uint32_t rights = 0;
};

struct EmailName {
  std::string name;
  std::uint16_t owner = 0;  // 0 when it belongs to no user or workgroup of that name
  Seats seats;              // receive its mail and may write under it
};

struct Workgroup {
  std::uint16_t number = 0;
  std::string name;
  std::uint32_t rights = 0;
  Seats members;
};

struct SeatLists {
  std::vector<User> users;
  std::vector<EmailName> email_names;
  std::vector<Workgroup> workgroups;
  Seats dead_letter_recipients;
};

class SeatTables : public RightsTables {
 public:
  void Replace(SeatLists lists);
  void Clear() { Replace({}); }
  std::shared_ptr<const SeatLists> lists() const;  // a snapshot, which Replace doesn't affect

  std::optional<User> FindUser(std::uint16_t seat) const;
  std::optional<EmailName> FindEmailName(std::string_view name) const;  // ignores case
  std::optional<Workgroup> FindWorkgroup(std::uint16_t number) const;
  Seats WorkgroupsOf(std::uint16_t seat) const;
  // Returns `owner`, or the user if it is a workgroup that he doesn't belong to.
  std::uint16_t OwnerFor(std::uint16_t user, std::uint16_t owner) const;
  // Returns the users in a list, each once. Workgroups are replaced by their members, and unknown seats are dropped.
  Seats Expand(const Seats& seats) const;

  // What the signed-on user may do. Lists that name deleted seats are left to those who administrate news.
  bool Admits(const Seats& seats, const UserRights& user) const;
  bool MayUseEmailName(std::string_view name, const UserRights& user) const;
  bool IsSeatVisible(std::uint16_t seat, const UserRights& user) const;
  std::vector<Workgroup> AccessibleWorkgroups(const UserRights& user) const;

  // A name for any seat number; "" for an unknown one.
  std::string DescribeSeat(std::uint16_t seat) const;

  int CountAdministrators() override;
  std::uint32_t WorkgroupRightsOf(std::uint16_t user) override;

 private:
  mutable std::mutex mutex_;
  std::shared_ptr<const SeatLists> lists_ = std::make_shared<SeatLists>();
};

}  // namespace store
