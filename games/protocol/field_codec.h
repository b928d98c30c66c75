// The fields of server messages and object records, as bytes. Numbers are big-endian.
//
//   char           1 byte
//   int16, int32   2 and 4 bytes
//   FixedText      a 16-bit length, then that many bytes: the characters and a zero
//   std::string    a 32-bit count, one reserved byte, then that many bytes
//   array, record  their members, one after the other
#pragma once

#include <array>
#include <concepts>
#include <cstdint>
#include <string>
#include <string_view>
#include <tuple>

#include "games/protocol/fixed_text.h"

namespace games {

template <class Record>
concept HasFields = requires(Record& record) {
  Record::Fields(record);
};

// Appends fields to a string.
class FieldWriter {
 public:
  explicit FieldWriter(std::string& bytes, std::size_t max_data = 0) : bytes_(bytes), max_data_(max_data) {}

  void operator()(const auto&... fields) { (Put(fields), ...); }
  // False after data longer than max_data.
  bool ok() const { return ok_; }

 private:
  void Put(std::integral auto number) { PutNumber(std::uint32_t(number), sizeof number); }
  template <std::size_t kWidth>
  void Put(const FixedText<kWidth>& text) {
    PutText(text);
  }
  void Put(const std::string& data);
  template <class Member, std::size_t kCount>
  void Put(const std::array<Member, kCount>& members) {
    std::apply(*this, members);
  }
  template <HasFields Record>
  void Put(const Record& record) {
    std::apply(*this, Record::Fields(record));
  }

  void PutNumber(std::uint32_t number, std::size_t size);
  void PutText(std::string_view text);

  std::string& bytes_;
  std::size_t max_data_;
  bool ok_ = true;
};

// Takes fields from the front of some bytes, and believes none of their lengths.
class FieldReader {
 public:
  explicit FieldReader(std::string_view bytes, std::size_t max_data = 0) : rest_(bytes), max_data_(max_data) {}

  void operator()(auto&... fields) { (Get(fields), ...); }
  // False after a field that was cut short or too long.
  bool ok() const { return ok_; }
  std::string_view rest() const { return rest_; }

 private:
  template <std::integral Number>
  void Get(Number& number) {
    number = Number(GetNumber(sizeof number));
  }
  template <std::size_t kWidth>
  void Get(FixedText<kWidth>& text) {
    text = GetText(kWidth);
  }
  void Get(std::string& data);
  template <class Member, std::size_t kCount>
  void Get(std::array<Member, kCount>& members) {
    std::apply(*this, members);
  }
  template <HasFields Record>
  void Get(Record& record) {
    std::apply(*this, Record::Fields(record));
  }

  std::uint32_t GetNumber(std::size_t size);
  std::string_view GetText(std::size_t width);
  std::string_view GetBytes(std::size_t count);

  std::string_view rest_;
  std::size_t max_data_;
  bool ok_ = true;
};

}  // namespace games
