// What the signed-on user may do: the user's own rights, and those of the workgroups that the user belongs to.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace core {

enum Right : std::uint32_t {
  kAdministrator = 0x1,
  kConnect = 0x2,
  kRebuildDatabases = 0x4,
  kMakeEmailNames = 0x8,
  kSubscribeToLists = 0x10,
  kKeepArticles = 0x20,
  kKillArticles = 0x40,
  kAlterUsers = 0x10000,
  kAlterWorkgroups = 0x20000,
  kAlterEmailNames = 0x40000,
  kAdministrateNewsgroups = 0x80000,
  kAdministrateRouteing = 0x100000,
  kLocalPop3 = 0x800000,
  kAdministrateDuvariv = 0x1000000,
  kAlterDialling = 0x2000000,
  kAlterRatings = 0x4000000,
};

constexpr std::uint32_t kUserRights = 0x079F007F;       // all that a user can have
constexpr std::uint32_t kWorkgroupRights = 0x079F007E;  // a workgroup makes nobody administrator
std::uint32_t DefaultRights(std::uint16_t user);

// The facts about users and workgroups that a rights check needs. The admin file's tables implement it.
class RightsTables {
 public:
  virtual ~RightsTables() = default;
  virtual int CountAdministrators() = 0;
  virtual std::uint32_t WorkgroupRightsOf(std::uint16_t user) = 0;  // of all workgroups together
};

// One of the rights asked for is enough. While nobody is administrator, user 1 may do what is needed to name one.
bool HasRight(std::uint32_t asked, std::uint32_t own, std::uint16_t user, RightsTables* tables);

// The rights of the signed-on user. Use it on the windows' thread only.
class UserRights {
 public:
  void SetTables(RightsTables* tables) { tables_ = tables; }
  void SignOn(std::uint16_t user, std::uint32_t rights);
  void SetAdministrator(bool administrator) { rights_ = administrator ? DefaultRights(1) : 0; }

  std::uint16_t user() const { return user_; }
  std::uint32_t rights() const { return rights_; }
  bool Has(std::uint32_t asked) const { return HasRight(asked, rights_, user_, tables_); }
  // Tells the user, under that title, which right is missing.
  [[nodiscard]] bool Check(std::uint32_t asked, unsigned title) const;

 private:
  RightsTables* tables_ = nullptr;
  std::uint16_t user_ = 0;
  std::uint32_t rights_ = 0;
};

UserRights& GetUserRights();

void ReportMissingRight(std::uint32_t right, unsigned title);

}  // namespace core
