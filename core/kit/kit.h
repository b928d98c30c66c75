// The key of an installation, and what is enciphered with it.
//
// An installation has 24 random bytes that all its users share: its records are enciphered with a key made from them.
// Each user's record in the admin file holds a copy of them, sealed with the user's password. So nothing can be read
// until a user has signed on in this process with KitCheckUserSecret.
//
//   new installation:  KitNewInstallation(), then KitMakeUserSecret for the first user
//   admin file opened: KitSetInstallation(word of its header), then KitCheckUserSecret
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>

namespace core {

// What the admin file keeps of a password.
struct UserSecret {
  std::array<std::uint8_t, 16> verifier{};
  std::array<std::uint8_t, 32> key_block{};
};

// The random word that tells this installation from all others. It salts the passwords, so that equal ones differ, and
// marks the Message-IDs.
void KitSetInstallation(std::uint32_t word);
std::uint32_t KitInstallation();
// Makes a new word and new shared bytes, and signs on with them.
std::uint32_t KitNewInstallation();

// Signs on when the password is right. Capitals and blanks in it don't count.
[[nodiscard]] bool KitCheckUserSecret(std::string_view password, int seat, const UserSecret& secret);
// The same test, without signing on.
[[nodiscard]] bool KitIsUserPassword(std::string_view password, int seat, const UserSecret& secret);
// For a new password. Somebody has to be signed on.
UserSecret KitMakeUserSecret(std::string_view password, int seat);
std::string NormalizeKeyText(std::string_view text);

// See core/kit/record_cipher.h. None of these may be called before a user has signed on.
void KitEncipher(std::span<char> bytes);
void KitDecipher(std::span<char> bytes);
std::uint32_t KitEncipherBlock(std::span<char> bytes);
void KitDecipherBlock(std::span<char> bytes, std::uint32_t start);
std::string KitSeal(std::string_view text);
std::optional<std::string> KitUnseal(std::string_view sealed);

}  // namespace core
