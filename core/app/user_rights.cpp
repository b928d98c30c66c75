/*
 * Decides whether the signed-on user may do something, and names the missing right if not. Check
 * asks HasRight by way of Has and shows an alert on refusal. GetUserRights gives everyone the same
 * object, which SignOn fills.
 */
#include "core/app/user_rights.h"

#include <bit>

#include "core/app/strings.h"
#include "core/base/format.h"
#include "core/base/prompts.h"
#include "platform/base/resources.h"

namespace core {

// Email names and mailing lists decide who gets which mail, so others than the first user are given them by somebody.
std::uint32_t DefaultRights(std::uint16_t user) {
  return user == 1 ? kUserRights & ~kLocalPop3 : kConnect | kRebuildDatabases | kKeepArticles | kKillArticles;
}

bool HasRight(std::uint32_t asked, std::uint32_t own, std::uint16_t user, RightsTables* tables) {
  if (asked & own) return true;
  // Without tables, user 1 is treated as if there were no administrator yet. The count is asked
  // for user 1 alone.
  bool names_administrators = own & kAdministrator || (user == 1 && (!tables || tables->CountAdministrators() == 0));
  // Being administrator brings these three rights and no others.
  if (names_administrators && asked & (kAdministrator | kRebuildDatabases | kAlterUsers)) return true;
  return tables && asked & tables->WorkgroupRightsOf(user);
}

void UserRights::SignOn(std::uint16_t user, std::uint32_t rights) {
  user_ = user;
  rights_ = rights & kUserRights;
}

bool UserRights::Check(std::uint32_t asked, unsigned title) const {
  if (Has(asked)) return true;
  ReportMissingRight(asked, title);
  return false;
}

UserRights& GetUserRights() {
  static UserRights rights;
  return rights;
}

void ReportMissingRight(std::uint32_t right, unsigned title) {
  Alert alert;
  alert.title = LoadString(title);
  // The names lie in the order of the bits: kKillArticles, 0x40, has bit width 7 and takes the
  // string at offset 6. Of several rights the highest is named.
  alert.lines = {FormatRes(text::kPermissionsLacking,
                           LoadString(text::kRightAdministrator + unsigned(std::bit_width(right)) - 1))};
  alert.help = text::kPermissionsLacking;
  GetPrompts().Show(alert);
}

}  // namespace core
