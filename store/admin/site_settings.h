// What all users of the installation share: its mail domains, its provider, its time zone. The connection program
// writes these settings into the admin file when it sets the installation up.
//
//   [INFO]                 Provider, Organization, Zone; DomAlter, OrgAlter: whether users may alter these
//   [ACCESS provider]      Hostname, Domain, Local, ModerateMail
//   [MAILDOMAIN]           Accept, one line for each domain whose mail arrives here
//
// The zone is "GMT, uk": standard time, then the rule for summer time (none, uk, usa, eu). "+0100, other, -1, DATE"
// names the next change itself, by one hour.
#pragma once

#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "core/base/clock.h"
#include "core/file/profile_store.h"
#include "store/namespace.h"

namespace store {

struct SiteValues {
  std::vector<std::string> accepted_domains;
  std::string provider;
  std::string hostname;      // of message ids and reports
  std::string domain;        // of the users' addresses
  std::string local_domain;  // mail to it is delivered here and never sent
  std::string moderator_domain;
  std::string organization;
  std::string zone;
  bool may_alter_domain = true, may_alter_organization = true;
};

struct SiteZone {
  int standard_offset = 0;
  ZoneRule rule = ZoneRule::kNone;
  ZoneChange change;  // of the rule "other"
};

// Returns nothing for an invalid setting. `zone_offset` is the local offset now in force.
std::optional<SiteZone> ParseSiteZone(std::string_view text, int zone_offset);

// The stored form of the site's settings has its lines ended by CR.
ProfileStore ParseSiteText(std::string_view text);
std::string FormatSiteText(const ProfileStore& profile);

// This class is thread-safe.
class SiteSettings {
 public:
  // The text of the settings record, its lines ended by CR. A domain once accepted stays so until the program ends.
  void Load(std::string_view text);

  SiteValues values() const;
  // All the settings, with the sections that the programs keep here: preset groups, accounts, passwords.
  // AdminFile::ChangeSettings alters them.
  ProfileStore profile() const;
  bool IsLocalDomain(std::string_view domain) const;  // an accepted domain or a subdomain of one

  // Sets the clock's rule. If the zone is missing or invalid, it returns false and leaves the clock alone.
  [[nodiscard]] bool ApplyZone(ClockZone& clock) const;

 private:
  mutable std::mutex mutex_;
  SiteValues values_;
  ProfileStore profile_;
};

}  // namespace store
