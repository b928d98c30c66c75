// The files of a tar archive, such as "tessaril.ff", in memory.
//
//   each entry: a header of 512 bytes (name at 0, size in octal at 124, kind at 156), then its bytes, padded to 512
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace pages {

class Archive {
 public:
  struct Entry {
    std::string name, bytes;
  };

  // Nothing for a file that can't be read or is no whole archive.
  [[nodiscard]] static std::optional<Archive> Open(std::string_view path);
  [[nodiscard]] static std::optional<Archive> Read(std::string_view bytes);

  const std::vector<Entry>& entries() const { return entries_; }
  const Entry* Find(std::string_view name) const;  // ignores case; null when there is none

 private:
  std::vector<Entry> entries_;
};

}  // namespace pages
