// Texts made from a template with numbered inserts.
//
//   %1             insert 1 as text; two digits (%10 to %19) when the first is 1
//   %1!lu!         insert 1 by the printf conversion between the marks; the last one given for a number counts for
//                  all its places
//   %1!!lu!        insert 1 is taken but not shown
//   %%             a percent sign; before anything else a percent sign is dropped
//
// Texts that the user sees come from the string table: FormatRes(text::kLittleHeapSpace, name, count). A result is cut
// at 2047 characters, unless the template has no "%" at all: text of any length (a message, a list of addresses) is
// joined with "+". Text from outside is an insert, never a template.
#pragma once

#include <concepts>
#include <cstdint>
#include <initializer_list>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>

namespace core {

// One argument. It refers to its text, which must outlive the call.
class Insert {
 public:
  template <std::integral T>
  Insert(T value) : kind_(Kind::kNumber), size_(sizeof value), number_(std::int64_t(value)) {}
  template <class T>
  requires std::is_enum_v<T> Insert(T value) : Insert(std::underlying_type_t<T>(value)) {}
  Insert(char value) : kind_(Kind::kCharacter), number_(std::uint8_t(value)) {}
  Insert(double value) : kind_(Kind::kReal), real_(value) {}
  Insert(std::string_view text) : kind_(Kind::kText), text_(text) {}
  Insert(const std::string& text) : Insert(std::string_view(text)) {}
  Insert(const char* text) : Insert(std::string_view(text ? text : "")) {}

  // By a printf conversion without its percent sign, such as "02ld" or ".3s".
  std::string Format(std::string_view conversion) const;

 private:
  enum class Kind { kNumber, kCharacter, kReal, kText };
  Kind kind_;
  int size_ = 1;
  std::int64_t number_ = 0;
  double real_ = 0;
  std::string_view text_;
};

// Appends to the output and returns the number of characters appended.
std::size_t FormatInserts(std::string& output, std::string_view format, std::span<const Insert> inserts);

template <class... T>
std::size_t FormatInto(std::string& output, std::string_view format, const T&... inserts) {
  return FormatInserts(output, format, std::initializer_list<Insert>{Insert(inserts)...});
}

template <class... T>
std::string FormatStr(std::string_view format, const T&... inserts) {
  std::string text;
  FormatInto(text, format, inserts...);
  return text;
}

std::string FormatResource(unsigned number, std::span<const Insert> inserts);

// Uses the string table's text of that number as the template.
template <class... T>
std::string FormatRes(unsigned number, const T&... inserts) {
  return FormatResource(number, std::initializer_list<Insert>{Insert(inserts)...});
}

}  // namespace core
