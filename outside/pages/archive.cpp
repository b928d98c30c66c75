/*
 * Reads a tar archive into memory block by block, keeping the names and bytes of its plain files
 * for lookup by name.
 */
#include "outside/pages/archive.h"

#include <charconv>
#include <fstream>
#include <sstream>

#include "platform/base/host_text.h"
#include "platform/base/letters.h"

namespace pages {

namespace {
constexpr size_t kBlock = 512, kNameLength = 100, kSizeAt = 124, kSizeLength = 12, kKindAt = 156;
constexpr char kFile = '0';
}  // namespace

std::optional<Archive> Archive::Open(std::string_view path) {
  std::ostringstream bytes;
  // An empty file fails here too, as inserting no characters sets the stream's fail bit.
  if (!(bytes << std::ifstream(ToHostPath(path), std::ios::binary).rdbuf())) return {};
  return Read(bytes.view());
}

std::optional<Archive> Archive::Read(std::string_view bytes) {
  Archive archive;
  while (bytes.size() >= kBlock) {
    const std::string_view header = bytes.substr(0, kBlock), name = header.substr(0, kNameLength);
    if (name[0] == '\0') return archive;
    bytes.remove_prefix(kBlock);
    size_t size = 0;
    const char* const digits = header.data() + kSizeAt;
    if (std::from_chars(digits, digits + kSizeLength, size, 8).ec != std::errc() || size > bytes.size()) return {};
    if (header[kKindAt] == kFile)
      archive.entries_.push_back({std::string(name.substr(0, name.find('\0'))), std::string(bytes.substr(0, size))});
    // Entries of other kinds are skipped by size as well. Rounding up to whole blocks, 513 bytes
    // take 1,024 and 512 take 512.
    bytes.remove_prefix(std::min((size + kBlock - 1) / kBlock * kBlock, bytes.size()));
  }
  // The bytes ran out before a header with an empty name, which marks the end.
  return {};
}

const Archive::Entry* Archive::Find(std::string_view name) const {
  for (const Entry& entry : entries_)
    if (CompareNoCase(entry.name, name) == 0) return &entry;
  return nullptr;
}

}  // namespace pages
