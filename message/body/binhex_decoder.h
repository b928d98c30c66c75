// Macintosh files in BinHex 4.0.
//
// A comment line, then one text between colons: six bits a character, with runs of equal bytes as byte, 0x90, count
// (0x90 0 is 0x90 itself). Inside, highest byte first:
//
//   u8   length of the name, then the name
//   u8   version
//   4+4  type and creator
//   u16  flags
//   u32  length of the data
//   u32  length of the resources
//   u16  checksum of the above, then the data, its checksum, the resources, theirs
//
// Only the data fork is returned.
#pragma once

#include "message/body/transfer_decoder.h"

namespace message {

class BinHexDecoder : public TransferDecoder {
 public:
  enum Error { kNone, kNoData, kTooShort, kInvalid, kUnknownCharacter, kWrongChecksum };

  BinHexDecoder() { clean_ = false; }  // until the checksum of the data has matched

  void Reset() override { *this = {}; }
  void SkipComment() { state_ = State::kWaiting; }  // the comment line was already seen
  bool Decode(std::string_view line, std::string& bytes) override;
  std::string ErrorText() const override;
  bool IsUsable() const override { return error_ != kNoData; }
  std::string FileName() const override { return name_; }

  Error error() const { return error_; }
  bool AtEnd() const { return state_ == State::kFinished; }

 private:
  enum class State { kComment, kWaiting, kDecoding, kFinished };

  void Expand(char byte);
  void Record(Error error);
  void ParseHeader();
  void TakeData(std::string& bytes);

  State state_ = State::kComment;
  Error error_ = kNoData;
  bool end_seen_ = false;
  SixBitGroup group_;
  std::optional<char> previous_;
  bool at_count_ = false;
  std::string expanded_;  // run-length decoded, but not returned yet
  bool in_data_ = false;  // behind the header
  std::uint32_t data_left_ = 0;
  std::uint16_t checksum_ = 0;
  std::string name_;
};

}  // namespace message
