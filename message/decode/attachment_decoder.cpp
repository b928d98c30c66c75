/*
 * Turns the answers of BlockReader to single lines into what a caller can show: text, hidden
 * lines, a finished file or a false alarm. The base class recognises blocks and calls back to
 * open, fill and store them. Storing sets file_, which TakeLine and End report and TakeFile hands
 * out, resetting the decoder.
 */
#include "message/decode/attachment_decoder.h"

#include <utility>

#include "message/decode/part_sum.h"
#include "message/header/encoded_words.h"

namespace message {

AttachmentDecoder::AttachmentDecoder(std::string_view subject) : BlockReader(false), subject_(subject) {
  part_ = NormalizeSubject(subject).part;
}

AttachmentDecoder::Line AttachmentDecoder::TakeLine(std::string_view line) {
  Answer answer = Step(line);
  // kAgain means that a block was closed or given up. If lines were hidden and no file came of
  // them, the caller has to get them back before this line is read on.
  while (answer == kAgain) {
    if (hiding_ && !file_) {
      hiding_ = false;
      return kBrokenOff;
    }
    answer = Step(line);
  }
  if (answer == kOnProbation || answer == kMine) {
    hiding_ = true;
    return kHidden;
  }
  if (file_) return kEnded;
  return std::exchange(hiding_, false) ? kBrokenOff : kText;
}

AttachmentDecoder::Line AttachmentDecoder::End() {
  EndText();
  if (file_) return kEnded;
  return std::exchange(hiding_, false) ? kBrokenOff : kText;
}

AttachmentDecoder::File AttachmentDecoder::TakeFile() {
  File file = std::move(*file_);
  const Encoding encoding = encoding_;
  *this = AttachmentDecoder(std::string(subject_));
  if (file.status == kPiece) {  // the next one may follow behind some text
    // piece counts from 1 and part_ from 0, so after piece 2 part_ becomes 2, which stands for
    // piece 3.
    part_ = file.piece;
    encoding_ = encoding;
  }
  return file;
}

void AttachmentDecoder::OpenBlock() {
  if (data_) return;
  data_ = std::make_shared<PartData>();
  first_part_ = part_;
}

// A text may hold several sections, one behind the other.
void AttachmentDecoder::StoreBlock() {
  file_ = File{.data = data_, .name = ConvertRawUtf8(name_), .is_binhex = encoding_ == kBinHex, .piece = part_ + 1};
  if (file_->is_binhex) {
    switch (binhex_.error()) {
      case BinHexDecoder::kNone:
        file_->status = kWhole;
        break;
      case BinHexDecoder::kWrongChecksum:
        file_->status = kWrongChecksum;
        break;
      case BinHexDecoder::kInvalid:
      case BinHexDecoder::kUnknownCharacter:
        file_->status = kInvalid;
        break;
      default:
        file_->status = kTooShort;
    }
  } else if (!end_seen_) {
    file_->status = kPiece;
  } else if (first_part_ > 0 && part_ > 0) {
    // The announced sum and size cover the whole file, so they are passed on instead of being
    // compared with this piece.
    file_->status = kLastPiece;
    file_->expected_sum = file_sum_;
    file_->expected_size = file_size_;
  } else if (file_size_ && *file_size_ != data_->size()) {
    file_->status = kTooShort;
  } else if (file_sum_ && *file_sum_ != PartSum(*data_)) {
    file_->status = kWrongChecksum;
  }
}

}  // namespace message
