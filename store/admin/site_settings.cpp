/*
 * Turns the site's settings text into values that other threads can read while a new text is
 * loaded. Load parses first and takes the lock only to put the results in place; the getters
 * return copies. ParseSiteText and FormatSiteText translate between the stored line ends and those
 * of ProfileStore, and ApplyZone hands the parsed zone to a clock.
 */
#include "store/admin/site_settings.h"

#include <algorithm>

#include "core/base/text.h"
#include "core/file/profile_store.h"
#include "core/text/header_dates.h"

namespace store {

namespace {

// Up to the next comma.
std::string_view CutField(std::string_view& text) {
  std::size_t end = std::min(text.find(','), text.size());
  std::string_view field = Trim(text.substr(0, end));
  // Without a comma, end is the size and the whole rest was taken; end + 1 must not pass the size,
  // since remove_prefix doesn't allow that.
  text.remove_prefix(std::min(end + 1, text.size()));
  return field;
}

bool IsWithin(std::string_view domain, std::string_view accepted) {
  if (domain.size() <= accepted.size()) return EqualsNoCase(domain, accepted);
  // For mail.home.local and home.local, start is 5 and the character at 4 is a dot, so it matches.
  // For myhome.local, start is 2 and the character at 1 is a y, so it doesn't.
  std::size_t start = domain.size() - accepted.size();
  return domain[start - 1] == '.' && EqualsNoCase(domain.substr(start), accepted);
}

}  // namespace

std::optional<SiteZone> ParseSiteZone(std::string_view text, int zone_offset) {
  std::optional<int> standard = ParseZoneText(CutField(text));
  if (!standard) return std::nullopt;
  // The position becomes the ZoneRule value, so the order has to match that enum.
  static constexpr std::string_view kRules[] = {"none", "uk", "usa", "eu", "other"};
  std::string_view name = CutField(text);
  auto rule = std::ranges::find_if(kRules, [&](std::string_view known) { return EqualsNoCase(known, name); });
  if (rule == std::end(kRules)) return std::nullopt;
  SiteZone zone{*standard, static_cast<ZoneRule>(rule - kRules), {}};
  if (zone.rule != ZoneRule::kOther) return zone;

  std::string_view shift = CutField(text);
  if (shift != "+1" && shift != "-1") return std::nullopt;
  TimeValue time = ParseDateText(text);
  if (!time.IsSet()) return std::nullopt;
  // With a clock offset of 3600 and a standard one of 0, the time moves 3600 later.
  zone.change = {time + (zone_offset - *standard), shift == "+1" ? 3600 : -3600};
  return zone;
}

ProfileStore ParseSiteText(std::string_view text) {
  std::string lines(text);
  std::ranges::replace(lines, '\r', '\n');
  ProfileStore profile;
  profile.Parse(lines);
  return profile;
}

std::string FormatSiteText(const ProfileStore& profile) {
  std::string text = profile.Format();
  // Goes first, or a pair of CR and LF would end up as two line ends.
  std::erase(text, '\r');
  std::ranges::replace(text, '\n', '\r');
  return text;
}

void SiteSettings::Load(std::string_view text) {
  ProfileStore profile = ParseSiteText(text);
  SiteValues values;
  values.provider = profile.GetString("INFO", "", "Provider");
  auto access = [&](std::string_view key) { return profile.GetString("ACCESS", values.provider, key); };
  values.hostname = access("Hostname");
  values.domain = access("Domain");
  values.local_domain = access("Local");
  values.moderator_domain = access("ModerateMail");
  values.zone = profile.GetString("INFO", "", "Zone");
  values.organization = profile.GetString("INFO", "", "Organization");
  values.may_alter_domain = profile.GetBool("INFO", "", "DomAlter", true);
  values.may_alter_organization = profile.GetBool("INFO", "", "OrgAlter", true);

  std::lock_guard guard(mutex_);
  // Domains accepted by earlier loads stay, and new ones are added. They have to be taken over
  // before values_ is overwritten.
  values.accepted_domains = std::move(values_.accepted_domains);
  for (const std::string& domain : profile.GetValues("MAILDOMAIN", "", "Accept")) {
    // An empty entry is left out because IsWithin would match it with an empty domain.
    auto is_same = [&](const std::string& known) { return EqualsNoCase(known, domain); };
    if (!domain.empty() && std::ranges::none_of(values.accepted_domains, is_same))
      values.accepted_domains.push_back(domain);
  }
  values_ = std::move(values);
  profile_ = std::move(profile);
}

ProfileStore SiteSettings::profile() const {
  std::lock_guard guard(mutex_);
  return profile_;
}

SiteValues SiteSettings::values() const {
  std::lock_guard guard(mutex_);
  return values_;
}

bool SiteSettings::IsLocalDomain(std::string_view domain) const {
  std::lock_guard guard(mutex_);
  return std::ranges::any_of(values_.accepted_domains,
                             [&](const std::string& accepted) { return IsWithin(domain, accepted); });
}

bool SiteSettings::ApplyZone(ClockZone& clock) const {
  std::optional<SiteZone> zone = ParseSiteZone(values().zone, clock.ZoneOffset());
  if (zone) clock.SetZoneRule(zone->standard_offset, zone->rule, zone->change);
  return zone.has_value();
}

}  // namespace store
