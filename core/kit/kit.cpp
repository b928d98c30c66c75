/*
 * Turns passwords into the shared bytes of an installation and enciphers with them. A password,
 * salted with g_installation and the seat, becomes a PasswordKey; its cipher opens the key block,
 * and the verifier confirms what came out. SetSignOn then puts the bytes and their cipher into
 * g_sign_on, from where the functions at the end take them through Current. The installation's
 * word therefore has to be set before a password is tested or a secret made.
 */
#include "core/kit/kit.h"

#include <openssl/crypto.h>
#include <openssl/evp.h>
#include <openssl/sha.h>

#include <algorithm>
#include <atomic>
#include <memory>
#include <mutex>

#include "core/base/little_endian.h"
#include "core/base/text.h"
#include "core/kit/randomness.h"
#include "core/kit/record_cipher.h"
#include "platform/base/fault.h"

namespace core {
namespace {

// The number isn't stored with a secret, so changing it makes the existing ones useless.
constexpr int kRounds = 200'000;  // This makes guessing passwords slow.

using SharedBytes = std::array<std::uint8_t, 24>;

// Hashes 24 shared bytes or 32 password bytes to the 64 that the cipher wants.
RecordCipher::Key ExpandKey(std::span<const std::uint8_t> bytes) {
  static_assert(std::tuple_size_v<RecordCipher::Key> == SHA512_DIGEST_LENGTH);
  RecordCipher::Key key;
  SHA512(bytes.data(), bytes.size(), key.data());
  return key;
}

// Made by a sign-on and never changed.
struct SignOn {
  explicit SignOn(const SharedBytes& shared) : bytes(shared), cipher(ExpandKey(shared)) {}
  // Runs when the last holder lets go, which can be after the next sign-on if a call was still at
  // work.
  ~SignOn() { OPENSSL_cleanse(bytes.data(), bytes.size()); }

  SharedBytes bytes;
  RecordCipher cipher;
};

std::atomic<std::uint32_t> g_installation;
std::mutex g_lock;
std::shared_ptr<const SignOn> g_sign_on;

// Hands out a share, so a call finishes with the cipher it began with even if somebody signs on
// meanwhile.
std::shared_ptr<const SignOn> Current() {
  std::lock_guard guard(g_lock);
  if (!g_sign_on) FailProgram("nobody is signed on");
  return g_sign_on;
}

void SetSignOn(const SharedBytes& shared) {
  // Made before the lock is taken, so that others wait only for the exchange of a pointer.
  auto sign_on = std::make_shared<const SignOn>(shared);
  std::lock_guard guard(g_lock);
  g_sign_on = std::move(sign_on);
}

class PasswordKey {
 public:
  PasswordKey(std::string_view password, int seat) {
    std::string text = NormalizeKeyText(password);
    // The seat is in the salt too, so the same password gives another key at another seat.
    std::uint8_t salt[8];
    StoreLittle(salt, g_installation.load());
    StoreLittle(salt + 4, std::uint32_t(seat));
    if (!PKCS5_PBKDF2_HMAC(text.data(), int(text.size()), salt, sizeof salt, kRounds, EVP_sha256(), int(bytes_.size()),
                           bytes_.data()))
      FailProgram("no key from a password");
    OPENSSL_cleanse(text.data(), text.size());
  }
  ~PasswordKey() { OPENSSL_cleanse(bytes_.data(), bytes_.size()); }

  RecordCipher MakeCipher() const { return RecordCipher(ExpandKey(bytes_)); }

  // Of what the password opened.
  std::array<std::uint8_t, 16> MakeVerifier(const SharedBytes& shared) const {
    // 32 bytes of the password's key, then the 24 shared ones. The inner copy returns the place
    // where the second part starts.
    std::array<std::uint8_t, std::tuple_size_v<decltype(bytes_)> + std::tuple_size_v<SharedBytes>> joined;
    std::copy(shared.begin(), shared.end(), std::copy(bytes_.begin(), bytes_.end(), joined.begin()));
    std::array<std::uint8_t, SHA256_DIGEST_LENGTH> digest;
    SHA256(joined.data(), joined.size(), digest.data());
    OPENSSL_cleanse(joined.data(), joined.size());
    std::array<std::uint8_t, 16> verifier;
    std::copy_n(digest.begin(), verifier.size(), verifier.begin());
    return verifier;
  }

 private:
  std::array<std::uint8_t, 32> bytes_;
};

// With the right password, `use` gets the installation's bytes.
bool OpenSecret(std::string_view password, int seat, const UserSecret& secret, void (*use)(const SharedBytes&)) {
  const PasswordKey key(password, seat);
  std::optional<std::string> opened =
      key.MakeCipher().Unseal(std::string(secret.key_block.begin(), secret.key_block.end()));
  // Unseal compares only 32 bits, so a wrong password can slip through once in about 4 billion
  // times. The verifier below decides.
  if (!opened) return false;
  SharedBytes shared;
  // It fits exactly: the key block has 32 bytes, and sealing adds 8 to a text.
  std::copy(opened->begin(), opened->end(), shared.begin());
  OPENSSL_cleanse(opened->data(), opened->size());
  const auto verifier = key.MakeVerifier(shared);
  const bool is_right = CRYPTO_memcmp(verifier.data(), secret.verifier.data(), verifier.size()) == 0;
  // The bytes are wiped right after this, so `use` has to copy what it wants to keep.
  if (is_right) use(shared);
  OPENSSL_cleanse(shared.data(), shared.size());
  return is_right;
}

}  // namespace

void KitSetInstallation(std::uint32_t word) { g_installation = word; }
std::uint32_t KitInstallation() { return g_installation; }

std::uint32_t KitNewInstallation() {
  SharedBytes shared;
  FillWithRandomness(shared);
  SetSignOn(shared);
  // From here on, secrets made under the former word no longer open.
  return g_installation = RandomWord();
}

// Passwords go through this before they are hashed, so a change here would lock users out. "Pass
// Word" becomes "password"; an empty text stays empty and is a password like others.
std::string NormalizeKeyText(std::string_view text) {
  std::string normal = ToLower(text);
  CollapseBlanks(normal, Blanks::kRemove);
  return normal;
}

bool KitCheckUserSecret(std::string_view password, int seat, const UserSecret& secret) {
  return OpenSecret(password, seat, secret, SetSignOn);
}

bool KitIsUserPassword(std::string_view password, int seat, const UserSecret& secret) {
  return OpenSecret(password, seat, secret, [](const SharedBytes&) {});
}

UserSecret KitMakeUserSecret(std::string_view password, int seat) {
  const auto sign_on = Current();
  const PasswordKey key(password, seat);
  std::string shared(sign_on->bytes.begin(), sign_on->bytes.end());
  // Sealing draws a new salt, so the key block differs each time, even for the same password; the
  // verifier doesn't.
  const std::string sealed = key.MakeCipher().Seal(shared);
  OPENSSL_cleanse(shared.data(), shared.size());
  UserSecret secret{.verifier = key.MakeVerifier(sign_on->bytes)};
  std::copy(sealed.begin(), sealed.end(), secret.key_block.begin());
  return secret;
}

void KitEncipher(std::span<char> bytes) { Current()->cipher.Encipher(bytes); }
void KitDecipher(std::span<char> bytes) { Current()->cipher.Decipher(bytes); }
std::uint32_t KitEncipherBlock(std::span<char> bytes) { return Current()->cipher.EncipherBlock(bytes); }
void KitDecipherBlock(std::span<char> bytes, std::uint32_t start) { Current()->cipher.DecipherBlock(bytes, start); }
std::string KitSeal(std::string_view text) { return Current()->cipher.Seal(text); }
std::optional<std::string> KitUnseal(std::string_view sealed) { return Current()->cipher.Unseal(sealed); }

}  // namespace core
