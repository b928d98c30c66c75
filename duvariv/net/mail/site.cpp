/*
 * Picks the installation's host name from its settings, and refreshes the shared tables on
 * request.
 */
#include "duvariv/net/mail/site.h"

#include "store/admin/admin_file.h"
#include "store/admin/site_settings.h"
#include "store/mail/mail_base.h"
#include "store/rules/rule_tables.h"

namespace duvariv {

std::string LocalHostName(const store::Installation& home) {
  const store::SiteValues site = home.site->values();
  // The first name that is set wins, so hostname goes before either domain.
  for (const std::string& name : {site.hostname, site.domain, site.local_domain})
    if (!name.empty()) return name;
  return "localhost";
}

bool RefreshTables(const store::Installation& home) {
  // Without an admin file, only the mail rules are refreshed.
  if (home.admin) {
    std::lock_guard guard(home.admin->lock());
    if (home.admin->Refresh(*home.seats, *home.site) == store::Refreshed::kFailed) return false;
  }
  return home.mail->RefreshRules(*home.rules) != store::Refreshed::kFailed;
}

}  // namespace duvariv
