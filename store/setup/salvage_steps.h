// What the salvage of mail and that of news have in common. Each step tells the user why it fails.
#pragma once

#include <set>
#include <string>

#include "store/records/base_file.h"

namespace store {

// How the damaged files are opened.
constexpr std::uint16_t kSalvageFlags = IndexedFile::kQuiet | IndexedFile::kExclusive | IndexedFile::kSalvage;

// Makes sure that the spool exists and that no other program has it open, and undoes what a crash left unfinished.
[[nodiscard]] bool PrepareSpool(const std::string& path, RecordEngine& engine);

// The number of messages whose texts the base lists, as far as it can be read, and that are not among those found.
unsigned CountMissingTexts(BaseFile& base, const std::set<std::uint32_t>& found);

// Always returns false.
bool ReportSalvageFailure(const std::string& path, unsigned reason);

}  // namespace store
