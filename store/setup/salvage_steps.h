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

// Whether the disk could not read some part of a file that was opened with these flags, or the file's journal.
bool HasUnread(const IndexedFile& file);
// Asks whether to go on without what the disk could not read. That may be nearly all, since a disk that is disconnected
// gives the same errors as a damaged one. `left` says in words what there is.
[[nodiscard]] bool AskToLeaveOutUnread(const std::string& path, const std::string& left);
// Asks only if something could not be read: in the texts, when they were looked for or since, or in the base.
[[nodiscard]] bool MayLeaveOutUnread(const IndexedFile& spool, bool has_unread_texts, const IndexedFile& base,
                                     unsigned kept, unsigned lost);

// Always returns false.
bool ReportSalvageFailure(const std::string& path, unsigned reason);

}  // namespace store
