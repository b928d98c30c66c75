// Reads the entries of one archive at a time, such as "tessaril.ff". Only the windows' thread uses it.
#pragma once

#include <cstdio>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace games {

inline constexpr std::string_view kPagesArchive = "tessaril.ff";

[[nodiscard]] bool FastFileInit(std::string_view archive);  // a shipped file, or a whole path
void FastFileFini();                                        // ends every FastFile too
std::vector<std::string> FastFileDir();

// An open entry. It needs no closing.
struct FastFile {
  std::string_view bytes;
  size_t position = 0;
};
[[nodiscard]] std::optional<FastFile> FastFileOpen(std::string_view name);
[[nodiscard]] bool FastFileSeek(FastFile& file, long offset, int origin);  // SEEK_SET and the like
inline size_t FastFileTell(const FastFile& file) { return file.position; }
// Those of the bytes asked for that the entry has.
std::string_view FastFileLock(const FastFile& file, size_t offset = 0, size_t size = std::string_view::npos);

}  // namespace games
