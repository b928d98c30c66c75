#include "core/base/md5.h"

#include <openssl/evp.h>

#include "core/base/format.h"

namespace core {

struct Md5Digest::Context {
  EVP_MD_CTX* state = EVP_MD_CTX_new();
  Context() { EVP_DigestInit_ex(state, EVP_md5(), nullptr); }
  ~Context() { EVP_MD_CTX_free(state); }
};

Md5Digest::Md5Digest() : context_(std::make_unique<Context>()) {}
Md5Digest::~Md5Digest() = default;

void Md5Digest::Update(std::string_view bytes) { EVP_DigestUpdate(context_->state, bytes.data(), bytes.size()); }

Md5Digest::Bytes Md5Digest::Final() {
  Bytes digest{};
  EVP_DigestFinal_ex(context_->state, digest.data(), nullptr);
  context_ = std::make_unique<Context>();
  return digest;
}

std::string Md5Hex(std::string_view bytes) {
  Md5Digest digest;
  digest.Update(bytes);
  std::string text;
  for (std::uint8_t byte : digest.Final()) FormatInto(text, "%1!02x!", byte);
  return text;
}

}  // namespace core
