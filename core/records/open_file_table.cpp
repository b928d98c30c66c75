/*
 * Keeps the lock states of up to 20 open files in a fixed table. Register hands out an entry, the
 * setters change it under the table's mutex and stamp it with pass and tick, and Close marks it
 * for reuse. Closed entries stay readable until no unused one is left.
 */
#include "core/records/open_file_table.h"

#include <algorithm>
#include <cstring>

#include "platform/base/clock.h"

namespace core {

OpenFileTable::OpenFileTable() : table_() {
  std::memcpy(table_.magic, "LOCKLIST", 8);
  std::memset(table_.alarm, ' ', sizeof table_.alarm);
  for (Entry& entry : table_.entries) {
    std::memset(entry.name, ' ', sizeof entry.name);
    entry.space = entry.gate = entry.range = ' ';
  }
}

OpenFileTable::Entry* OpenFileTable::Register(std::string_view path, const void* file) {
  std::lock_guard guard(lock_);
  auto& entries = table_.entries;
  auto entry = std::ranges::find(entries, ' ', &Entry::gate);
  if (entry == std::end(entries)) {
    DWORD now = GetTickCount();
    // Picks the entry closed longest ago; open ones count as -1, below any age. The unsigned
    // difference survives a wrap of the tick count: now 5 and tick 0xFFFFFFFB give 10.
    entry = std::ranges::max_element(
        entries, {}, [now](const Entry& e) { return e.gate == kClosed ? std::int64_t(now - e.tick) : -1; });
    if (entry->gate != kClosed) return nullptr;
  }
  *entry = {};
  std::memset(entry->name, ' ', sizeof entry->name);
  // Copies at most 12 characters and no terminator; the zero byte behind the name, cleared above,
  // ends a full one. Without a slash, npos + 1 is 0 and the whole path counts.
  path.substr(path.rfind('/') + 1).copy(entry->name, sizeof entry->name);
  entry->space = ' ';
  entry->gate = kNoGate;
  entry->range = kNothingHeld;
  entry->file = static_cast<std::uint32_t>(reinterpret_cast<std::uintptr_t>(file));
  Stamp(*entry);
  return entry;
}

void OpenFileTable::Stamp(Entry& entry) {
  entry.pass = table_.pass;
  entry.tick = GetTickCount();
}

void OpenFileTable::SetGate(Entry* entry, GateState state) {
  if (!entry) return;
  std::lock_guard guard(lock_);
  entry->gate = state;
  Stamp(*entry);
}

void OpenFileTable::SetRange(Entry* entry, RangeState state) {
  if (!entry) return;
  std::lock_guard guard(lock_);
  entry->range = state;
  Stamp(*entry);
}

void OpenFileTable::Note(Entry* entry, Anomaly anomaly) {
  if (!entry) return;
  std::lock_guard guard(lock_);
  // The alarm is not taken back, even when Register clears the entry and its anomaly for another
  // file.
  if (entry->anomaly) return;
  entry->anomaly = anomaly;
  std::memset(table_.alarm, '!', sizeof table_.alarm);
}

void OpenFileTable::Close(Entry* entry) {
  SetGate(entry, kClosed);
  SetRange(entry, kNoRange);
}

void OpenFileTable::NextPass() {
  std::lock_guard guard(lock_);
  ++table_.pass;
}

OpenFileTable& GetOpenFileTable() {
  static auto& table = *new OpenFileTable;
  return table;
}

}  // namespace core
