// Web addresses, as the launcher builds and reads them.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace games {

struct HttpAddress {
  static constexpr std::uint16_t kUsualPort = 80;
  // Returns none for another scheme, and for an invalid server or port.
  static std::optional<HttpAddress> Parse(std::string_view address);

  std::string Host() const;  // with the port, unless it is the usual one
  std::string Text() const { return "http://" + Host() + target; }

  std::string server;
  std::uint16_t port = kUsualPort;
  std::string target;  // the path and the query; blanks and control characters are percent-encoded
};

// Encodes a value for the query of an address.
std::string PercentEncode(std::string_view text);

std::string_view WithoutQuery(std::string_view address);  // also without the fragment
// The address's last name, made safe for a file: it can't lead to another folder, hide, or look like an option.
// It is empty when the address has no such name.
std::string PlainFileName(std::string_view address);

std::string WithPlayerId(std::string address, std::string_view player_id);

}  // namespace games
