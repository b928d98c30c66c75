/*
 * Reads the installation's shared settings from the site text into a plain struct and writes them
 * back in one change. While the site text isn't open, reading gives the defaults and writing
 * returns false.
 */
#include "duvariv/shell/settings/household_settings.h"

namespace duvariv {

HouseholdSettings HouseholdSettings::Read(const Configuration& configuration) {
  const ProfileStore site = configuration.site.Read();
  return {.may_alter_domain = site.GetBool("INFO", "", "DomAlter", true),
          .may_alter_organization = site.GetBool("INFO", "", "OrgAlter", true),
          .moderator_domain = site.GetString("ACCESS", site.GetString("INFO", "", "Provider"), "ModerateMail"),
          .first_groups = site.GetValues("NEWSGROUPS", "", "Preset")};
}

bool HouseholdSettings::Write(Configuration& configuration) const {
  return configuration.site.Change([this](ProfileStore& site) {
    site.SetBoolOrDefault("INFO", "", "DomAlter", may_alter_domain, true);
    site.SetBoolOrDefault("INFO", "", "OrgAlter", may_alter_organization, true);
    site.SetString("ACCESS", site.GetString("INFO", "", "Provider"), "ModerateMail", moderator_domain);
    // The old lines go first, as AddValue adds a line for each group and would leave the removed
    // ones standing.
    site.DeleteKey("NEWSGROUPS", "", "Preset");
    for (const std::string& group : first_groups) site.AddValue("NEWSGROUPS", "", "Preset", group);
  });
}

}  // namespace duvariv
