/*
 * Hands a text over through a named mapping. Create and Open form the name and clear the last
 * error, then Map either fills data_ and size_ or closes everything again. After a failure data_
 * is null, Text gives "" and SetText does nothing, while error_ tells why.
 */
#include "core/app/shared_memory.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "core/base/format.h"
#include "platform/base/clock.h"
#include "platform/base/file.h"
#include "platform/base/sync.h"

namespace core {

SharedMemory SharedMemory::Create(std::size_t size, std::string_view name_format) {
  SharedMemory memory;
  memory.number_ = GetTickCount();
  // Map takes any last error as a failure even when it gets a handle, as for a name that exists
  // already, so no older error may remain.
  SetLastError(ERROR_SUCCESS);
  memory.Map(CreateFileMapping(FormatStr(name_format, memory.number_), size));
  return memory;
}

SharedMemory SharedMemory::Open(std::string_view name_format, DWORD number) {
  SharedMemory memory;
  memory.number_ = number;
  SetLastError(ERROR_SUCCESS);
  memory.Map(OpenFileMapping(FormatStr(name_format, number)));
  return memory;
}

void SharedMemory::Map(HANDLE mapping) {
  error_ = GetLastError();
  mapping_ = mapping;
  if (mapping && error_ == ERROR_SUCCESS) {
    data_ = static_cast<char*>(MapViewOfFile(mapping));
    if (!data_) error_ = GetLastError();
  }
  if (data_)
    size_ = MappingSize(mapping);
  else
    Close();
}

SharedMemory::SharedMemory(SharedMemory&& other) noexcept { *this = std::move(other); }

// Swapping leaves this object's former mapping to other, whose destructor closes it.
SharedMemory& SharedMemory::operator=(SharedMemory&& other) noexcept {
  std::swap(mapping_, other.mapping_);
  std::swap(data_, other.data_);
  std::swap(size_, other.size_);
  std::swap(number_, other.number_);
  std::swap(error_, other.error_);
  return *this;
}

void SharedMemory::Close() {
  if (data_ && !UnmapViewOfFile(data_)) error_ = GetLastError();
  if (mapping_ && !CloseHandle(mapping_)) error_ = GetLastError();
  data_ = nullptr;
  mapping_ = nullptr;
  size_ = 0;
}

std::string SharedMemory::Text() const {
  std::string_view bytes(data_, size_);
  return std::string(bytes.substr(0, bytes.find('\0')));
}

void SharedMemory::SetText(std::string_view text) {
  if (!data_) return;
  // Clearing first puts a NUL after a shorter text. The new text must therefore not point into
  // this memory.
  std::memset(data_, 0, size_);
  text.copy(data_, size_);
}

}  // namespace core
