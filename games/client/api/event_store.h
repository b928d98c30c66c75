// The events that have arrived and that nobody has taken yet, oldest first.
#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <optional>
#include <vector>

#include "games/comms/ts_event.h"

namespace games {

class EventStore {
 public:
  using Wanted = std::function<bool(const tsEvent&)>;

  // An event with its place in the order of arrival. One that is put back takes that place again.
  struct Entry {
    std::uint64_t serial = 0;
    tsEvent event;
  };

  Entry Number(tsEvent event) { return {++last_serial_, std::move(event)}; }
  void Put(Entry entry) { events_[entry.serial] = std::move(entry.event); }

  std::optional<Entry> TakeFirst(const Wanted& wanted);
  std::optional<Entry> TakeAfter(std::uint64_t serial);
  unsigned Drop(const Wanted& unwanted);  // returns how many
  std::vector<mtype> Kinds() const;

 private:
  using Events = std::map<std::uint64_t, tsEvent>;
  std::optional<Entry> Take(Events::iterator place);

  Events events_;
  std::uint64_t last_serial_ = 0;
};

}  // namespace games
