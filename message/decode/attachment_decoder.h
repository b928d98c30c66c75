// Finds the files that stand in the text of a message as uuencode, xxencode or BinHex lines, and decodes them.
//
//   AttachmentDecoder decoder(subject);
//   for (line of the text) {
//     auto kind = decoder.TakeLine(line);
//     if (kind == kEnded) Add(decoder.TakeFile());             // its lines are all those hidden since the last change
//     if (kind == kBrokenOff) ShowAsText(the hidden lines);    // what seemed to be a file was none
//     if (kind == kEnded || kind == kBrokenOff) kind = decoder.TakeLine(line);  // it may begin the next one
//     if (kind == kHidden) keep the line; else show it;
//   }
//   kind = decoder.End();                                      // kEnded, kBrokenOff or kText, as above
//
// A subject such as "cat.jpg (2/5)" says that the text may begin in the midst of a file.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "message/body/part_data.h"
#include "message/decode/block_reader.h"

namespace message {

class AttachmentDecoder : private BlockReader {
 public:
  enum Line {
    kText,
    kHidden,     // it belongs to a file, as far as can be told
    kEnded,      // a file ended before this line: fetch it with TakeFile, then offer the line again
    kBrokenOff,  // the lines hidden so far were no file: they are text; offer this line again
  };

  enum Status {
    kWhole = 1,
    kInvalid = 2,    // BinHex only: some of it couldn't be read
    kPiece = 3,      // of a file in several messages, not the last one
    kLastPiece = 4,  // its sum and size are those of the whole file
    kWrongChecksum = 5,
    kTooShort = 6,
  };
  struct File {
    std::shared_ptr<PartData> data;
    std::string name;  // not safe to be used; may be empty
    bool is_binhex = false;
    Status status = kWhole;
    int piece = 1;  // which one, counted from 1
    std::optional<std::uint16_t> expected_sum;
    std::optional<std::uint32_t> expected_size;
  };

  explicit AttachmentDecoder(std::string_view subject = {});

  Line TakeLine(std::string_view line);  // without its line end
  Line End();                            // Call this at the end of the text.
  File TakeFile();                       // after kEnded; the decoder is then ready for the next one

 private:
  bool HoldsParts() const override { return file_.has_value(); }
  void OpenBlock() override;
  void WriteBytes(std::string_view bytes) override { data_->Append(bytes); }
  void StoreBlock() override;

  std::string subject_;
  bool hiding_ = false;
  std::shared_ptr<PartData> data_;
  int first_part_ = 0;
  std::optional<File> file_;
};

}  // namespace message
