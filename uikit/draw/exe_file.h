// The resources in program files for Windows, of which the icons are shown. These files come from anywhere: whatever a
// damaged or hostile one says, reading stays within the file and comes to an end.
//
//   "MZ" header:  24 u16  where its relocations lie; from 64 on a new header follows
//                 60 u32  where the new header lies: "NE" or "PE\0\0"
//
//   NE: the word at 36 leads to the resources: u16 shift, then for each type u16 type, u16 count, u32, and its entries
//       of 12 bytes: u16 offset, u16 length (both shifted), u16, u16 id, u32
//   PE: the section ".rsrc" has a tree of directories, by type, id and language: 12 bytes, u16 names, u16 ids, and
//       entries of 8 bytes: u32 name or id, u32 offset, whose top bit marks another directory
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/base/file.h"
#include "uikit/names.h"

namespace uikit {

class ExeFile {
 public:
  enum class Kind { kNoProgram, kDos, kNe, kPe, kOther };  // "other" includes the host's own programs
  struct Resource {
    std::uint64_t offset = 0;
    std::uint32_t size = 0;
  };
  static constexpr unsigned kIcon = 3;

  ExeFile() = default;
  ~ExeFile();
  ExeFile(const ExeFile&) = delete;
  ExeFile& operator=(const ExeFile&) = delete;

  [[nodiscard]] bool Open(std::string_view path);  // false when it can't be read
  Kind kind() const { return kind_; }
  // In the file's order; none when their table is damaged.
  std::vector<Resource> FindResources(unsigned type) const;
  std::optional<std::string> Read(const Resource& resource) const;

 private:
  std::optional<std::string> Read(std::uint64_t offset, std::uint64_t size) const;
  std::optional<Kind> FindKind();
  std::vector<Resource> FindNeResources(unsigned type) const;
  std::vector<Resource> FindPeResources(unsigned type) const;

  HANDLE file_ = INVALID_HANDLE_VALUE;
  std::uint64_t size_ = 0, header_ = 0;  // the new header; of PE behind its signature
  Kind kind_ = Kind::kNoProgram;
};

}  // namespace uikit
