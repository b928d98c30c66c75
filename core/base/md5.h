// MD5 digests, for protocols and formats that require them: message parts, mail server logins, installed files. They
// are no protection against forgery.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

namespace core {

class Md5Digest {
 public:
  using Bytes = std::array<std::uint8_t, 16>;

  Md5Digest();
  ~Md5Digest();

  void Update(std::string_view bytes);
  Bytes Final();  // also starts the next digest

 private:
  struct Context;
  std::unique_ptr<Context> context_;
};

std::string Md5Hex(std::string_view bytes);  // 32 small hexadecimal digits

}  // namespace core
