// What all users of the installation share besides their mail: LARKMOOR reads it from the site text.
//
//   [INFO]              DomAlter, OrgAlter: whether users may alter these in their own options
//   [ACCESS provider]   ModerateMail: the domain of the moderators of newsgroups
//   [NEWSGROUPS]        Preset, a line for each newsgroup that a first newsstand is offered
#pragma once

#include <string>
#include <vector>

#include "duvariv/shell/settings/configuration.h"

namespace duvariv {

struct HouseholdSettings {
  bool may_alter_domain = true, may_alter_organization = true;
  std::string moderator_domain;
  std::vector<std::string> first_groups;

  static HouseholdSettings Read(const Configuration& configuration);
  [[nodiscard]] bool Write(Configuration& configuration) const;
};

}  // namespace duvariv
