// Memory that two programs share, to hand over a text. Its name holds a number that the receiver is told.
//
//   SharedMemory memory = SharedMemory::Create(size, "LarkmoorVaderudaFile%1!lu!");
//   if (memory.data()) ... post memory.number() ...
#pragma once

#include <cstddef>
#include <string>
#include <string_view>

#include "platform/base/types.h"

namespace core {

class SharedMemory {
 public:
  static SharedMemory Create(std::size_t size, std::string_view name_format);  // fails when the name exists
  static SharedMemory Open(std::string_view name_format, DWORD number);
  SharedMemory(SharedMemory&& other) noexcept;
  SharedMemory& operator=(SharedMemory&& other) noexcept;
  ~SharedMemory() { Close(); }
  void Close();

  char* data() const { return data_; }  // null on failure
  std::size_t size() const { return size_; }
  DWORD number() const { return number_; }
  DWORD error() const { return error_; }
  // Up to the first NUL or the end of the memory.
  std::string Text() const;
  void SetText(std::string_view text);  // cut when it is too long

 private:
  SharedMemory() = default;
  void Map(HANDLE mapping);

  HANDLE mapping_ = nullptr;
  char* data_ = nullptr;
  std::size_t size_ = 0;
  DWORD number_ = 0, error_ = 0;
};

}  // namespace core
