/*
 * Keeps one archive open for the program and hands out views of its entries. FastFileInit must
 * come first; until then, and after FastFileFini, lookups find nothing. A FastFile points into the
 * archive, so opening another one ends it too.
 */
#include "games/news/fast_file.h"

#include "games/client/base/folder.h"
#include "outside/pages/archive.h"

namespace games {

namespace {
std::optional<pages::Archive> open_archive;
}

bool FastFileInit(std::string_view archive) {
  // A failed open also drops the archive that was open before.
  open_archive = pages::Archive::Open(ShippedFile(archive));
  return open_archive.has_value();
}

void FastFileFini() { open_archive.reset(); }

std::vector<std::string> FastFileDir() {
  std::vector<std::string> names;
  if (open_archive)
    for (const auto& entry : open_archive->entries()) names.push_back(entry.name);
  return names;
}

std::optional<FastFile> FastFileOpen(std::string_view name) {
  const auto* entry = open_archive ? open_archive->Find(name) : nullptr;
  if (!entry) return {};
  return FastFile{entry->bytes};
}

bool FastFileSeek(FastFile& file, long offset, int origin) {
  const long size = long(file.bytes.size());
  const long from = origin == SEEK_END ? size : origin == SEEK_CUR ? long(file.position) : 0;
  // Compares before adding, so a huge offset can't overflow. With 10 bytes and position 4,
  // SEEK_CUR accepts -4 to 6.
  if (offset < -from || offset > size - from) return false;
  file.position = size_t(from + offset);
  return true;
}

std::string_view FastFileLock(const FastFile& file, size_t offset, size_t size) {
  // substr throws if it starts past the end; the limit gives an empty view instead.
  return file.bytes.substr(std::min(offset, file.bytes.size()), size);
}

}  // namespace games
