/*
 * Turns integers, texts and data into big-endian bytes and back. The templates in the header break
 * records and arrays down to the calls here; on the reading side all of them end in GetBytes, the
 * one place that consumes input. Once a read has failed, ok_ stays false and GetBytes hands out
 * nothing more, so a caller can read a whole record and check ok() once at the end.
 */
#include "games/protocol/field_codec.h"

#include <climits>

namespace games {
namespace {

constexpr std::size_t kTextLengthSize = 2;
constexpr std::size_t kDataCountSize = 4;
constexpr std::size_t kReservedSize = 1;

}  // namespace

void FieldWriter::Put(const std::string& data) {
  if (data.size() > max_data_) ok_ = false;
  PutNumber(std::uint32_t(data.size()), kDataCountSize);
  PutNumber(0, kReservedSize);
  bytes_ += data;
}

// Highest byte first: 0x0102 with size 2 is shifted by 8, then by 0, and gives 01 02.
void FieldWriter::PutNumber(std::uint32_t number, std::size_t size) {
  while (size-- > 0) bytes_ += char(number >> (size * CHAR_BIT));
}

void FieldWriter::PutText(std::string_view text) {
  PutNumber(std::uint32_t(text.size() + 1), kTextLengthSize);
  bytes_ += text;
  bytes_ += '\0';
}

void FieldReader::Get(std::string& data) {
  const std::uint32_t count = GetNumber(kDataCountSize);
  if (count > max_data_) ok_ = false;
  GetBytes(kReservedSize);
  data = GetBytes(count);
}

std::uint32_t FieldReader::GetNumber(std::size_t size) {
  std::uint32_t number = 0;
  for (char byte : GetBytes(size)) number = number << CHAR_BIT | std::uint8_t(byte);
  return number;
}

// A length of 0 makes length - 1 wrap, but ok_ is false by then, so substr only clips an empty
// view.
std::string_view FieldReader::GetText(std::size_t width) {
  const std::size_t length = GetNumber(kTextLengthSize);
  if (length == 0 || length > width) ok_ = false;
  // The last byte is the terminator, whatever the sender put there.
  return GetBytes(length).substr(0, length - 1);
}

std::string_view FieldReader::GetBytes(std::size_t count) {
  if (count > rest_.size()) ok_ = false;
  if (!ok_) return "";
  const std::string_view bytes = rest_.substr(0, count);
  rest_.remove_prefix(count);
  return bytes;
}

}  // namespace games
