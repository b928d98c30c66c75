// Turns what was encoded for transport back into bytes, line by line. This one copies; others derive from it.
//
//   decoder.Reset();
//   while (...) {
//     if (line_end_owed) data += "\r\n";
//     line_end_owed = decoder.Decode(line, data);
//   }
//   if (!decoder.IsClean()) Warn(decoder.ErrorText());
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "message/body/six_bit.h"
#include "message/namespace.h"

namespace message {

inline constexpr std::string_view kBase64Alphabet = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
bool IsBase64Char(char c);

class TransferDecoder {
 public:
  virtual ~TransferDecoder() = default;

  virtual void Reset() { *this = {}; }
  // Decodes one line, given without its line end, and appends the bytes. Returns true if a line end must be added
  // before any further data.
  virtual bool Decode(std::string_view line, std::string& bytes);
  // Decoding can't go on; the lines are no such data.
  bool HasFailed() const { return failed_; }
  // Whether there has been no error. Check it after the last line: if it is false, ErrorText describes the error and
  // IsUsable tells whether the output is still worth showing.
  bool IsClean() const { return clean_; }
  virtual std::string ErrorText() const { return {}; }
  virtual bool IsUsable() const { return !failed_; }
  // A name that the encoding itself carries, as its sender wrote it; empty for none.
  virtual std::string FileName() const { return {}; }

  std::string DecodeString(std::string_view text);  // Decodes a complete text.

 protected:
  TransferDecoder& operator=(const TransferDecoder&) = default;

  bool failed_ = false;
  bool clean_ = true;
};

class QPDecoder : public TransferDecoder {
 public:
  bool Decode(std::string_view line, std::string& bytes) override;
  std::string ErrorText() const override;
};

class Base64Decoder : public TransferDecoder {
 public:
  void Reset() override { *this = {}; }
  bool Decode(std::string_view line, std::string& bytes) override;
  std::string ErrorText() const override;

  // Returns nothing if the text has any error.
  static std::optional<std::string> DecodeToBuffer(std::string_view text);

 private:
  SixBitGroup group_;
  bool was_padded_ = false, at_end_ = false;
};

}  // namespace message
