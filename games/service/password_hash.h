// A password as the service stores it: turned to capitals, salted, and hashed with PBKDF2 over SHA-256.
#pragma once

#include <array>
#include <cstdint>
#include <string_view>
#include <tuple>

namespace games::service {

struct PasswordHash {
  // An empty password gives a hash that nothing matches.
  static PasswordHash Of(std::string_view password);
  bool Matches(std::string_view password) const;

  std::int32_t rounds = 0;
  std::array<std::uint8_t, 16> salt{};
  std::array<std::uint8_t, 32> digest{};
  static auto Fields(auto& r) { return std::tie(r.rounds, r.salt, r.digest); }
};

// Takes the same time wherever the two differ.
bool SecretsEqual(std::string_view a, std::string_view b);

}  // namespace games::service
