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

constexpr int kRounds = 200'000;  // what trying out one password costs

using SharedBytes = std::array<std::uint8_t, 24>;

// Made by a sign-on and never changed.
struct SignOn {
  explicit SignOn(const SharedBytes& shared) : bytes(shared), cipher(MakeKey(shared)) {}
  ~SignOn() { OPENSSL_cleanse(bytes.data(), bytes.size()); }

  static RecordCipher::Key MakeKey(const SharedBytes& shared) {
    static_assert(std::tuple_size_v<RecordCipher::Key> == SHA512_DIGEST_LENGTH);
    RecordCipher::Key key;
    SHA512(shared.data(), shared.size(), key.data());
    return key;
  }

  SharedBytes bytes;
  RecordCipher cipher;
};

std::atomic<std::uint32_t> g_installation;
std::mutex g_lock;
std::shared_ptr<const SignOn> g_sign_on;

std::shared_ptr<const SignOn> Current() {
  std::lock_guard guard(g_lock);
  if (!g_sign_on) FailProgram("nobody is signed on");
  return g_sign_on;
}

void SetSignOn(const SharedBytes& shared) {
  auto sign_on = std::make_shared<const SignOn>(shared);
  std::lock_guard guard(g_lock);
  g_sign_on = std::move(sign_on);
}

// What a password opens its key block with, and the key of its verifier.
struct PasswordKey {
  PasswordKey(std::string_view password, int seat) {
    std::string text = NormalizeKeyText(password);
    std::uint8_t salt[8];
    StoreLittle(salt, g_installation.load());
    StoreLittle(salt + 4, std::uint32_t(seat));
    std::array<std::uint8_t, 96> derived;
    if (!PKCS5_PBKDF2_HMAC(text.data(), int(text.size()), salt, sizeof salt, kRounds, EVP_sha256(), derived.size(),
                           derived.data()))
      FailProgram("no key from a password");
    std::copy_n(derived.begin(), block.size(), block.begin());
    std::copy_n(derived.begin() + block.size(), verifier.size(), verifier.begin());
    OPENSSL_cleanse(text.data(), text.size());
    OPENSSL_cleanse(derived.data(), derived.size());
  }
  ~PasswordKey() { OPENSSL_cleanse(this, sizeof *this); }

  std::array<std::uint8_t, 16> Verify(std::string_view shared) const {
    std::array<std::uint8_t, 16> result;
    std::array<std::uint8_t, SHA256_DIGEST_LENGTH> digest;
    std::string text(verifier.begin(), verifier.end());
    text += shared;
    SHA256(reinterpret_cast<const std::uint8_t*>(text.data()), text.size(), digest.data());
    OPENSSL_cleanse(text.data(), text.size());
    std::copy_n(digest.begin(), result.size(), result.begin());
    return result;
  }

  RecordCipher::Key block;
  std::array<std::uint8_t, 32> verifier;
};

}  // namespace

void KitSetInstallation(std::uint32_t word) { g_installation = word; }
std::uint32_t KitInstallation() { return g_installation; }

std::uint32_t KitNewInstallation() {
  SharedBytes shared;
  FillWithRandomness(shared);
  SetSignOn(shared);
  return g_installation = RandomWord();
}

std::string NormalizeKeyText(std::string_view text) {
  std::string normal = ToLower(text);
  CollapseBlanks(normal, Blanks::kRemove);
  return normal;
}

bool KitCheckUserSecret(std::string_view password, int seat, const UserSecret& secret) {
  const PasswordKey key(password, seat);
  const std::string sealed(secret.key_block.begin(), secret.key_block.end());
  std::optional<std::string> shared = RecordCipher(key.block).Unseal(sealed);
  if (!shared) return false;
  const bool is_right = CRYPTO_memcmp(key.Verify(*shared).data(), secret.verifier.data(), secret.verifier.size()) == 0;
  SharedBytes bytes;
  std::copy(shared->begin(), shared->end(), bytes.begin());
  if (is_right) SetSignOn(bytes);
  OPENSSL_cleanse(shared->data(), shared->size());
  OPENSSL_cleanse(bytes.data(), bytes.size());
  return is_right;
}

UserSecret KitMakeUserSecret(std::string_view password, int seat) {
  const auto sign_on = Current();
  const PasswordKey key(password, seat);
  std::string shared(sign_on->bytes.begin(), sign_on->bytes.end());
  const std::string sealed = RecordCipher(key.block).Seal(shared);
  UserSecret secret{.verifier = key.Verify(shared)};
  std::copy(sealed.begin(), sealed.end(), secret.key_block.begin());
  OPENSSL_cleanse(shared.data(), shared.size());
  return secret;
}

void KitEncipher(std::span<char> bytes) { Current()->cipher.Encipher(bytes); }
void KitDecipher(std::span<char> bytes) { Current()->cipher.Decipher(bytes); }
std::uint32_t KitEncipherBlock(std::span<char> bytes) { return Current()->cipher.EncipherBlock(bytes); }
void KitDecipherBlock(std::span<char> bytes, std::uint32_t start) { Current()->cipher.DecipherBlock(bytes, start); }
std::string KitSeal(std::string_view text) { return Current()->cipher.Seal(text); }
std::optional<std::string> KitUnseal(std::string_view sealed) { return Current()->cipher.Unseal(sealed); }

}  // namespace core
