// What the online program is set to, and where that is kept.
//
//   duvariv.INI     in the program's folder for this user: everything that is no secret
//   the site text   sealed in the installation's admin file: passwords, and what LARKMOOR has to know, too
//
// The same folder holds the access scripts, the tariffs and the call log. Used on the windows' thread only.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>

#include "core/file/profile_file.h"
#include "duvariv/namespace.h"

namespace store {
class UserFiles;
}

namespace duvariv {

class Dialler;

// The site text of the installation that the user has signed on to.
class SiteFile {
 public:
  explicit SiteFile(store::UserFiles& files) : files_(files) {}

  bool IsOpen() const;
  ProfileStore Read() const;  // empty while it isn't open
  [[nodiscard]] bool Change(const std::function<void(ProfileStore&)>& change);

 private:
  store::UserFiles& files_;
};

// How this computer takes part in the internet. A login script may fetch the addresses from the line.
struct TcpIpSettings {
  // What the system lacks becomes "localhost" and 127.0.0.1, so that a machine without a network can go online, too.
  static TcpIpSettings FromSystem();

  std::string domain, host_name;
  std::optional<std::uint32_t> address, gateway, first_name_server, second_name_server;
};

// The user's account with the current access provider.
struct AccessAccount {
  std::string provider;  // the TAG of its script
  std::string script;    // the name of that file
  std::string login, password;
  std::string domain;           // to which mail is forwarded; known to the first-time wizard only
  bool is_from_wizard = false;  // its script asks no questions
};

class Configuration {
 public:
  Configuration(std::string folder, store::UserFiles& files);

  [[nodiscard]] bool Load();
  ProfileFile& settings() { return settings_; }
  const ProfileFile& settings() const { return settings_; }
  const std::string& folder() const { return folder_; }  // with a "/" at its end
  store::UserFiles& files() const { return files_; }

  // The account has yet to be signed up: the next connection does only that.
  bool IsSignUpPending() const { return settings_.GetBool("PATHS", "", "OLRegister", false); }
  void SetSignUpPending(bool pending) { settings_.SetBoolOrDefault("PATHS", "", "OLRegister", pending, false); }
  // The first-time wizard has yet to be finished.
  bool IsInitial() const { return settings_.GetBool("PATHS", "", "Initial", true); }
  void MarkSetUp() { settings_.SetBool("PATHS", "", "Initial", false); }

  // The names of the signed-on user.
  std::string SeatName() const;
  std::string FullName() const;

  SiteFile site;
  TcpIpSettings tcp_ip = TcpIpSettings::FromSystem();
  AccessAccount account;
  Dialler* dialler = nullptr;  // without one, every connection is direct

 private:
  const std::string folder_;
  store::UserFiles& files_;
  ProfileFile settings_;
};

// Settings that the programs share with the rest of the desktop.
inline constexpr char kDesktopSettings[] = "WIN.INI";

}  // namespace duvariv
