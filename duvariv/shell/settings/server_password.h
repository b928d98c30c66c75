// The passwords for mail and news servers. Each is kept in the site text with the name of the server that it was given
// for, and no other one is told it: a login script, an older settings file or another user may have put another server
// into its place.
//
//   [MAILSERVER n]   Password, GivenTo; User, the login, which LARKMOOR lets nobody take for an e-mail name
//   [ENEWS slot]     NewsPassword, GivenTo
#pragma once

#include <string>

#include "core/file/profile_store.h"
#include "duvariv/namespace.h"

namespace duvariv {

class ServerPassword {
 public:
  static ServerPassword OfMailbox(std::string number) { return {"MAILSERVER", std::move(number), "Password"}; }
  static ServerPassword OfNewsServer(std::uint32_t slot) { return {"ENEWS", std::to_string(slot), "NewsPassword"}; }

  // Earlier versions didn't note the server. What they kept is `older`.
  std::string Read(const ProfileStore& site, std::string_view server, const std::string& older) const;
  std::string Read(const ProfileStore& site, std::string_view server) const { return Read(site, server, Stored(site)); }
  void Write(ProfileStore& site, std::string_view server, std::string_view password) const;
  // Takes what an earlier version has kept for that of the server. Changes nothing else.
  void NoteServer(ProfileStore& site, std::string_view server) const;

  std::string Stored(const ProfileStore& site) const { return site.GetString(section_, number_, key_); }

 private:
  ServerPassword(std::string_view section, std::string number, std::string_view key)
      : section_(section), number_(std::move(number)), key_(key) {}

  std::string_view section_;
  std::string number_;
  std::string_view key_;
};

}  // namespace duvariv
