/*
 * Ties a stored password to the server it was given for; once that server is noted, reading for
 * another one yields an empty string.
 */
#include "duvariv/shell/settings/server_password.h"

#include "core/base/text.h"

namespace duvariv {
namespace {

constexpr std::string_view kGivenTo = "GivenTo";

}  // namespace

std::string ServerPassword::Read(const ProfileStore& site, std::string_view server, const std::string& older) const {
  const std::string given_to = site.GetString(section_, number_, kGivenTo);
  if (given_to.empty()) return older;
  // "ONE" matches "one", but "one:1110" doesn't, so a changed port hides the password too. It
  // stays stored all the same.
  return EqualsNoCase(given_to, server) ? Stored(site) : "";
}

void ServerPassword::Write(ProfileStore& site, std::string_view server, std::string_view password) const {
  site.SetString(section_, number_, key_, password);
  site.SetString(section_, number_, kGivenTo, server);
}

void ServerPassword::NoteServer(ProfileStore& site, std::string_view server) const {
  if (!Stored(site).empty() && site.GetString(section_, number_, kGivenTo).empty())
    site.SetString(section_, number_, kGivenTo, server);
}

}  // namespace duvariv
