/*
 * Each line passes through three stages: its characters become bytes, runs are written out into a
 * buffer, and from there the data goes to the caller. The header is parsed once the buffer reaches
 * beyond it, and is then removed. The stages keep their state between lines, since a group, a run
 * or a checksum may be split by a line end. Decoding ends with the checksum of the data, with a
 * bad header or with the closing colon.
 */
#include "message/body/binhex_decoder.h"

#include "core/base/text.h"
#include "message/body/strings.h"
#include "platform/base/resources.h"

namespace message {
namespace {

constexpr std::string_view kComment = "(This file must be converted with BinHex 4.0)";
constexpr std::string_view kAlphabet = "!\"#$%&'()*+,-012345689@ABCDEFGHIJKLMNPQRSTUVXYZ[`abcdefhijklmpqr";
constexpr SixBitDigits kDigits = MakeSixBitDigits(kAlphabet);
constexpr char kRunMark = '\x90';
constexpr std::size_t kHeaderSize = 22;  // without the name

std::uint32_t BigEndian(std::string_view bytes) {
  std::uint32_t value = 0;
  for (char byte : bytes) value = value << 8 | std::uint8_t(byte);
  return value;
}

constexpr std::array<std::uint16_t, 256> kChecksums = [] {
  std::array<std::uint16_t, 256> table{};
  for (unsigned i = 0; i < 256; ++i) {
    unsigned value = i << 8;
    // Bits shifted past the sixteenth stay in `value`, but are not tested, and the cast drops
    // them. Byte 1 becomes 0x8000 after seven steps and 0x1021 after the eighth.
    for (int bit = 0; bit < 8; ++bit) value = value << 1 ^ (value & 0x8000 ? 0x1021 : 0);
    table[i] = std::uint16_t(value);
  }
  return table;
}();

std::uint16_t BinHexCrc(std::uint16_t checksum, std::string_view bytes) {
  for (char byte : bytes) checksum = std::uint16_t(checksum << 8 ^ kChecksums[checksum >> 8 ^ std::uint8_t(byte)]);
  return checksum;
}

}  // namespace

// Only the first error is kept.
void BinHexDecoder::Record(Error error) {
  // kNoData is the initial value and so also means that nothing was recorded yet.
  if (error_ == kNoData) error_ = error;
}

void BinHexDecoder::Expand(char byte) {
  if (at_count_) {
    at_count_ = false;
    if (byte == 0) {
      expanded_ += *(previous_ = kRunMark);
    } else if (previous_) {
      // The count includes the byte already written: 'a', 0x90, 4 adds three more. A count of 1
      // adds none.
      expanded_.append(std::size_t(std::uint8_t(byte)) - 1, *previous_);
    } else {
      // A run before the first byte has nothing to repeat; decoding stops as if the colon had
      // come.
      Record(kInvalid);
      end_seen_ = true;
    }
  } else if (byte == kRunMark) {
    at_count_ = true;
  } else {
    expanded_ += *(previous_ = byte);
  }
}

bool BinHexDecoder::Decode(std::string_view line, std::string& bytes) {
  line = line.substr(0, line.find_last_not_of(" \t") + 1);
  if (state_ == State::kComment) {
    // Some mailers cut the comment, or leave an empty line of it.
    if (StartsWithNoCase(kComment, line)) state_ = State::kWaiting;
    return false;
  }
  if (state_ == State::kWaiting && line.starts_with(':')) {
    state_ = State::kDecoding;
    line.remove_prefix(1);
  }
  if (state_ != State::kDecoding) return false;

  for (char c : line) {
    if (c == ':') end_seen_ = true;
    if (end_seen_) break;
    const std::uint8_t digit = kDigits[std::uint8_t(c)];
    if (digit == kNoDigit) Record(kUnknownCharacter);
    // An unknown character still takes up six bits, so that those after it keep their places.
    if (char byte; group_.Add(digit & 63, byte)) Expand(byte);
    if (!in_data_ && !failed_) ParseHeader();
  }
  TakeData(bytes);
  return false;
}

void BinHexDecoder::ParseHeader() {
  const std::size_t name_length = expanded_.empty() ? 0 : std::uint8_t(expanded_[0]);
  // A name of 3 letters gives a size of 25, with the length of the data at 15 to 18 and the
  // checksum at 23 and 24.
  const std::size_t size = name_length + kHeaderSize;
  if (expanded_.size() <= size) return;
  const std::string_view header = std::string_view(expanded_).substr(0, size);
  name_ = header.substr(1, name_length);
  data_left_ = BigEndian(header.substr(size - 10, 4));
  // Other characters make it a text, whose checksum is right now and then.
  const bool is_sound =
      error_ == kNoData && BinHexCrc(0, header.substr(0, size - 2)) == BigEndian(header.substr(size - 2));
  if (!is_sound || data_left_ > 0x7FFFFFFF) {
    error_ = is_sound ? kInvalid : kWrongChecksum;
    failed_ = true;
    state_ = State::kFinished;
  } else {
    expanded_.erase(0, size);
    in_data_ = true;
  }
}

void BinHexDecoder::TakeData(std::string& bytes) {
  if (failed_) return;
  if (in_data_) {
    const std::string_view data = std::string_view(expanded_).substr(0, data_left_);
    checksum_ = BinHexCrc(checksum_, data);
    bytes += data;
    data_left_ -= std::uint32_t(data.size());
    expanded_.erase(0, data.size());
    // The checksum may come with a later line, so its two bytes are awaited even when no data is
    // left. The resources behind it are not read.
    if (data_left_ == 0 && expanded_.size() >= 2) {
      state_ = State::kFinished;
      clean_ = checksum_ == BigEndian(std::string_view(expanded_).substr(0, 2));
      if (clean_)
        error_ = kNone;
      else
        Record(kWrongChecksum);
      return;
    }
  }
  if (end_seen_) {
    Record(kTooShort);
    state_ = State::kFinished;
  }
}

std::string BinHexDecoder::ErrorText() const {
  switch (error_) {
    case kNone:
      return {};
    case kNoData:
      return LoadString(text::kNoBinHexData);
    case kTooShort:
      return LoadString(text::kShortBinHexData);
    case kInvalid:
      return LoadString(text::kInvalidBinHexData);
    case kUnknownCharacter:
      return LoadString(text::kBadBinHexCharacter);
    case kWrongChecksum:
      return LoadString(text::kBinHexCrcError);
  }
  return {};
}

}  // namespace message
