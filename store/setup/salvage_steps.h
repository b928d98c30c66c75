// What the salvage of mail and that of news have in common. Each step tells the user why it fails.
#pragma once

#include <set>
#include <string>

#include "store/records/base_file.h"

namespace store {

// How the damaged files are opened.
constexpr std::uint16_t kSalvageFlags = IndexedFile::kQuiet | IndexedFile::kExclusive | IndexedFile::kSalvage;

// Makes sure that no other program has the spool open, and undoes what a crash left unfinished. If only the base is
// there, the spool may lie on a disk that isn't connected, so the user is asked whether to go on without it.
enum class SpoolState { kFailed, kReady, kGoOnWithout };
[[nodiscard]] SpoolState PrepareSpool(const std::string& path, const std::string& base, RecordEngine& engine);

// The number of messages whose texts the base lists, as far as it can be read, and that are not among those found.
unsigned CountMissingTexts(BaseFile& base, const std::set<std::uint32_t>& found);

// Always returns false.
bool ReportSalvageFailure(const std::string& path, unsigned reason);

}  // namespace store
