/*
 * Lists, takes and drops events by serial, the key that orders the map, so the first match is the
 * oldest one. Both single takes only choose a place and leave the removal to Take.
 */
#include "games/client/api/event_store.h"

#include <algorithm>

namespace games {

std::optional<EventStore::Entry> EventStore::Take(Events::iterator place) {
  if (place == events_.end()) return {};
  // Extracting the node lets the event be moved out instead of copied.
  auto node = events_.extract(place);
  return Entry{node.key(), std::move(node.mapped())};
}

std::optional<EventStore::Entry> EventStore::TakeFirst(const Wanted& wanted) {
  return Take(std::ranges::find_if(events_, [&](const auto& stored) { return wanted(stored.second); }));
}

std::optional<EventStore::Entry> EventStore::TakeAfter(std::uint64_t serial) {
  // Strictly after: with 3 and 7 stored, 3 gives 7, and 7 gives nothing.
  return Take(events_.upper_bound(serial));
}

unsigned EventStore::Drop(const Wanted& unwanted) {
  return unsigned(std::erase_if(events_, [&](const auto& stored) { return unwanted(stored.second); }));
}

std::vector<mtype> EventStore::Kinds() const {
  std::vector<mtype> kinds;
  for (const auto& [serial, event] : events_) kinds.push_back(event.kind);
  return kinds;
}

}  // namespace games
