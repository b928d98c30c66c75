// Lines of uuencoded and xxencoded files, also as mail and news damaged them.
//
// The first character is the number of bytes in the line, then four characters stand for three bytes.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "message/body/six_bit.h"

namespace message {

class DecodeTable {
 public:
  enum Kind { kUuencode = 1, kXxencode = 2, kFromText = 3 };

  DecodeTable() { UseUuencode(); }

  Kind kind() const { return kind_; }
  void UseUuencode();
  void UseXxencode();
  void Adopt(std::string_view alphabet);  // for a text that has its own table

  // Appends the decoded bytes. Returns false and appends nothing if this is not a data line.
  bool DecodeDataLine(std::string_view line, std::string& bytes);

 private:
  Kind kind_;
  SixBitDigits digits_;
  bool has_backquotes_ = false;  // The encoder wrote backquotes for blanks, so no trailing blanks can have been lost.
};

// The checksum of the Unix command "sum -r", that encoders write beside their files.
std::uint16_t BsdSum(std::string_view bytes, std::uint16_t sum = 0);

}  // namespace message
