/*
 * Hashes a password with a fresh salt, and checks a later one by deriving it again with the stored
 * rounds and salt. Both go through Derive, so a password matches in whatever letter case it is
 * typed.
 */
#include "games/service/password_hash.h"

#include <openssl/crypto.h>
#include <openssl/evp.h>

#include <optional>

#include "core/base/text.h"
#include "core/kit/randomness.h"

namespace games::service {
namespace {

// Everybody waits while the service's one thread hashes, so this is kept to a few hundredths of a second.
constexpr int kRounds = 50'000;

using Digest = decltype(PasswordHash::digest);

std::optional<Digest> Derive(const PasswordHash& hash, std::string_view password) {
  const std::string capitals = core::ToUpper(password);
  Digest digest;
  // A default PasswordHash has 0 rounds and ends here, which is why it matches nothing.
  if (capitals.empty() || hash.rounds <= 0 ||
      !PKCS5_PBKDF2_HMAC(capitals.data(), int(capitals.size()), hash.salt.data(), int(hash.salt.size()), hash.rounds,
                         EVP_sha256(), int(digest.size()), digest.data()))
    return std::nullopt;
  return digest;
}

}  // namespace

PasswordHash PasswordHash::Of(std::string_view password) {
  PasswordHash hash{kRounds};
  core::FillWithRandomness(hash.salt);
  const std::optional<Digest> digest = Derive(hash, password);
  return digest ? PasswordHash{kRounds, hash.salt, *digest} : PasswordHash{};
}

bool PasswordHash::Matches(std::string_view password) const {
  const std::optional<Digest> given = Derive(*this, password);
  return given && CRYPTO_memcmp(given->data(), digest.data(), digest.size()) == 0;
}

bool SecretsEqual(std::string_view a, std::string_view b) {
  // CRYPTO_memcmp reads a.size() bytes of both, so the sizes have to be equal first.
  return a.size() == b.size() && CRYPTO_memcmp(a.data(), b.data(), a.size()) == 0;
}

}  // namespace games::service
