/*
 * Loads settings records as text with CR line ends and checks what values() and IsLocalDomain make
 * of them, then gives ParseSiteZone valid and invalid zones.
 */
#include "store/admin/site_settings.h"

#include <gtest/gtest.h>

#include "core/text/header_dates.h"

namespace store {
namespace {

TEST(SiteSettings, TakesThemFromTheProvidersSection) {
  SiteSettings settings;
  settings.Load(
      "[INFO]\rProvider=isp\rOrganization=Example Ltd\rOrgAlter=NO\r"
      "[ACCESS other]\rDomain=wrong.example\r"
      "[ACCESS isp]\rHostname=pc.example.com\rDomain=example.com\rLocal=home.local\r"
      "[MAILDOMAIN]\rAccept=example.com\rAccept=home.local\r");
  SiteValues values = settings.values();
  EXPECT_EQ(values.domain, "example.com");
  EXPECT_EQ(values.local_domain, "home.local");
  EXPECT_TRUE(values.may_alter_domain);
  EXPECT_FALSE(values.may_alter_organization);
  // The new record names example.com in other letter case and leaves out home.local. The count is
  // still 3, as home.local stays from the first load and example.org is added.
  settings.Load("[MAILDOMAIN]\rAccept=EXAMPLE.com\rAccept=example.org\r");
  EXPECT_EQ(settings.values().accepted_domains.size(), 3u);
  // A subdomain must end at a dot: "mail.example.com" counts and "myexample.com" doesn't.
  for (auto [domain, local] : {std::pair{"Example.COM", true}, std::pair{"mail.example.com", true},
                               std::pair{"myexample.com", false}, std::pair{"com", false}, std::pair{"", false}})
    EXPECT_EQ(settings.IsLocalDomain(domain), local) << domain;
}

TEST(SiteSettings, ReadsTheZone) {
  constexpr std::string_view kDate = "Sun, 28 Mar 1999 01:00:00 +0000";
  std::string change = "+0100, Other, +1, " + std::string(kDate);
  std::optional<SiteZone> zone = ParseSiteZone(change, 3600);
  ASSERT_TRUE(zone);
  EXPECT_EQ(zone->standard_offset, 3600);
  EXPECT_EQ(zone->change, (ZoneChange{ParseDateText(kDate), 3600}));
  EXPECT_EQ(ParseSiteZone("GMT , UK", 0)->rule, ZoneRule::kUk);
  // Each text fails for one reason: no rule, an unknown rule, an unreadable offset, a change by
  // two hours, a missing date.
  for (std::string text : {"", "GMT", "GMT,mars", "here,uk", "GMT,other,+2,28 Mar 1999 01:00:00 GMT", "GMT,other,+1,"})
    EXPECT_FALSE(ParseSiteZone(text, 0)) << text;
}

}  // namespace
}  // namespace store
