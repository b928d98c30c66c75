// Which program fetches URLs, and when: the section URLS of the user's settings.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "core/file/profile_store.h"

namespace mailapp {

struct UrlSettings {
  std::string program;     // without quotes; may be empty
  std::string parameters;  // "%1" stands for the URL
  bool only_if_connected = true;
  bool use_always = false;  // also where the desktop has a program for the scheme

  // The folder is that of the settings. A program that only another account of the computer has chosen isn't used.
  static UrlSettings Load(const core::ProfileStore& store, const std::string& folder);
  void Store(core::ProfileStore& store) const;
  bool operator==(const UrlSettings&) const = default;
};

// The program that fetches the URL, and its arguments. The URL stays within one of them, whatever it holds. Empty when
// it can't or mustn't be fetched now.
std::vector<std::string> GetFetchCommand(const UrlSettings& settings, bool is_online, std::string_view url);
[[nodiscard]] bool RunFetchCommand(const std::vector<std::string>& command);

}  // namespace mailapp
