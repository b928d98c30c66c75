// Who holds which locks, kept in memory for whoever reads a dump of a hanging program: a table that begins with
// "LOCKLIST". The program itself only writes it.
#pragma once

#include <cstdint>
#include <mutex>
#include <string_view>

#include "platform/base/types.h"

namespace core {

class OpenFileTable {
 public:
  enum GateState : char { kNoGate = 'U', kWaitingForGate = 'm', kGateHeld = 'M', kClosed = 'C' };
  enum RangeState : char {
    kNothingHeld = 'U',
    kSeekingReader = 's',
    kReaderHeld = 'S',
    kSeekingWriter = 'x',
    kWriterHeld = 'X',
    kNoRange = ' ',
  };
  // What should not have happened; the first one of a file is kept.
  enum Anomaly : std::uint16_t {
    kReadTwice = 1,
    kReadNotHeld = 5,
    kWroteTwice = 6,
    kUpgraded = 11,  // a reader that wants to write: another writer may come first
    kWriteNotHeld = 12,
  };

  struct Entry {
    char name[12];
    char zero;
    char space;
    char gate;
    char range;
    std::uint16_t anomaly;
    std::uint32_t pass;
    std::uint32_t tick;
    std::uint32_t file;  // the object's address, its lower half
  };
  static constexpr int kEntries = 20;

  OpenFileTable();

  // Null when all entries belong to open files.
  Entry* Register(std::string_view path, const void* file);
  // These accept a null entry.
  void SetGate(Entry* entry, GateState state);
  void SetRange(Entry* entry, RangeState state);
  void Note(Entry* entry, Anomaly anomaly);
  void Close(Entry* entry);
  void NextPass();  // Called twice a second.

 private:
  void Stamp(Entry& entry);

  std::mutex lock_;
  struct {
    char magic[8];
    std::uint32_t pass;
    char alarm[4];  // "!!!!" once there was an anomaly
    Entry entries[kEntries];
  } table_;
};

OpenFileTable& GetOpenFileTable();

}  // namespace core
