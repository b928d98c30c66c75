// All access to stored and transmitted records goes through these views. Values have a fixed width, lowest byte first.
//
//   class HeaderPage : public RecordView {
//    public:
//     using RecordView::RecordView;
//     auto index_count() { return At<uint16_t>(0); }
//     auto created() { return At<TimeValue>(20); }
//     auto name() { return Text(24, 32); }
//   };
//   HeaderPage page(buffer);
//   if (page.index_count() > 8) page.name() = "none";
//
// A view doesn't own its bytes, and a field may outlive its view. Fields past the end read as 0, so that older, shorter
// records can be read; they can't be written.
#pragma once

#include <bit>
#include <cassert>
#include <cstdint>
#include <cstring>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>

namespace core {

namespace internal {
template <std::size_t size>
using Word = std::conditional_t<
    size == 1, std::uint8_t,
    std::conditional_t<size == 2, std::uint16_t, std::conditional_t<size == 4, std::uint32_t, std::uint64_t>>>;
}  // namespace internal

// The types that a field can hold: numbers, enumerations and small classes such as TimeValue. bool is excluded because
// the stored byte may have any value.
template <class T>
concept RecordValue = std::is_trivially_copyable_v<T> && !std::is_same_v<T, bool> && !std::is_pointer_v<T> &&
                      sizeof(T) == sizeof(internal::Word<sizeof(T)>);

static_assert(std::endian::native == std::endian::little, "the programs run on such machines only");

template <RecordValue T>
T LoadLittle(const void* from) {
  std::uint8_t bytes[sizeof(T)];
  std::memcpy(bytes, from, sizeof bytes);
  return std::bit_cast<T>(bytes);
}

template <RecordValue T>
void StoreLittle(void* to, T value) {
  std::memcpy(to, &value, sizeof value);
}

class RecordView {
 public:
  RecordView() = default;
  RecordView(void* data, std::size_t size)
      : data_(static_cast<char*>(data)), writable_(static_cast<char*>(data)), size_(size) {}
  RecordView(const void* data, std::size_t size) : data_(static_cast<const char*>(data)), size_(size) {}
  // From a string, vector, array or span of bytes.
  template <class Bytes>
  requires(!std::is_base_of_v<RecordView, std::remove_cvref_t<Bytes>> &&
           sizeof(*std::data(std::declval<Bytes&>())) == 1) explicit RecordView(Bytes&& bytes)
      : RecordView(std::data(bytes), std::size(bytes)) {}

  std::size_t size() const { return size_; }
  // Whether these bytes lie within the record.
  bool Holds(std::uint64_t offset, std::uint64_t length) const { return offset <= size_ && length <= size_ - offset; }

 protected:
  template <RecordValue T>
  class Field {
   public:
    Field(const RecordView& record, std::size_t offset)
        : from_(record.Holds(offset, sizeof(T)) ? record.data_ + offset : nullptr),
          to_(from_ && record.writable_ ? record.writable_ + offset : nullptr) {}
    Field(const Field&) = default;
    operator T() const { return from_ ? LoadLittle<T>(from_) : T(); }
    T value() const { return *this; }
    Field& operator=(T value) {
      assert(to_);
      if (to_) StoreLittle<T>(to_, value);
      return *this;
    }
    Field& operator=(const Field& other) { return *this = other.value(); }
    Field& operator+=(T other) { return *this = T(value() + other); }
    Field& operator-=(T other) { return *this = T(value() - other); }
    Field& operator|=(T other) { return *this = T(value() | other); }
    Field& operator&=(T other) { return *this = T(value() & other); }
    T operator++() { return *this = T(value() + 1); }
    T operator--() { return *this = T(value() - 1); }

   private:
    const char* from_;  // null outside the record
    char* to_;          // also null in a read-only record
  };

  // A text of at most that many characters; a shorter one ends with a NUL.
  class TextField {
   public:
    TextField(const RecordView& record, std::size_t offset, std::size_t size)
        : bytes_(record.Bytes(offset, size)),
          to_(record.writable_ && record.Holds(offset, size) ? record.writable_ + offset : nullptr) {}
    TextField(const TextField&) = default;
    std::string value() const { return std::string(bytes_.substr(0, bytes_.find('\0'))); }
    operator std::string() const { return value(); }
    friend bool operator==(const TextField& field, std::string_view text) { return field.value() == text; }
    // Cut when it is too long; the rest of the field is zeroed.
    TextField& operator=(std::string_view text) {
      assert(to_);
      if (to_) {
        std::memset(to_, 0, bytes_.size());
        text.copy(to_, bytes_.size());
      }
      return *this;
    }
    TextField& operator=(const TextField& other) { return *this = std::string_view(other.value()); }

   private:
    std::string_view bytes_;
    char* to_;
  };

  template <RecordValue T>
  Field<T> At(std::size_t offset) const {
    return {*this, offset};
  }
  TextField Text(std::size_t offset, std::size_t size) const { return {*this, offset, size}; }
  // Returns the part of the range that lies within the record.
  std::string_view Bytes(std::size_t offset, std::size_t size) const {
    if (offset >= size_) return {};
    return {data_ + offset, size < size_ - offset ? size : size_ - offset};
  }

 private:
  const char* data_ = nullptr;
  char* writable_ = nullptr;
  std::size_t size_ = 0;
};

}  // namespace core
