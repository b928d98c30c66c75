// Enciphers records with the key of the installation that is signed on to.
#pragma once

#include "core/kit/kit.h"
#include "store/records/record_cipher.h"

namespace store {

class KitCipher : public RecordCipher {
 public:
  void Encipher(std::span<char> bytes) const override { KitEncipher(bytes); }
  void Decipher(std::span<char> bytes) const override { KitDecipher(bytes); }
};

}  // namespace store
