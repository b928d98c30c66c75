// Keeps the contents of records from being read by whoever finds the file. The length stays.
#pragma once

#include <span>

#include "store/namespace.h"

namespace store {

class RecordCipher {
 public:
  virtual ~RecordCipher() = default;
  virtual void Encipher(std::span<char> bytes) const = 0;
  virtual void Decipher(std::span<char> bytes) const = 0;
};

}  // namespace store
