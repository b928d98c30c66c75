/*
 * Keeps names and ids in one list sorted by name, which a lookup by either walks through from the
 * front. A stored table comes in entry by entry through Restore and needs a Sort before FindOrAdd,
 * which places new entries by binary search. FindOrAdd and Prune mark the table as changed;
 * Restore doesn't, since its entries are stored already.
 */
#include "duvariv/costs/carrier_table.h"

#include <algorithm>
#include <limits>

#include "core/base/format.h"
#include "core/base/text.h"
#include "duvariv/costs/strings.h"
#include "platform/base/resources.h"

namespace duvariv {
namespace {

// Entries without a name go last, and two of them count as equal.
bool StandsBefore(const CarrierEntry& a, const CarrierEntry& b) {
  if (a.name.empty() != b.name.empty()) return b.name.empty();
  return CompareNoCase(a.name, b.name) < 0;
}

}  // namespace

const CarrierEntry* CarrierTable::FindId(CarrierId id) const {
  const auto entry = std::ranges::find(entries_, id, &CarrierEntry::id);
  return entry == entries_.end() ? nullptr : &*entry;
}

std::string CarrierTable::NameOf(CarrierId id) const {
  if (id == kFreeCarrier) return LoadString(text::kFreeCarrier);
  if (id == kUnknownCarrier) return LoadString(text::kUnknownCarrier);
  const CarrierEntry* entry = FindId(id);
  return entry ? entry->name : FormatRes(text::kCarrierNumber, id);
}

CarrierId CarrierTable::Find(std::string_view name) const {
  // The names in the table were cut as well, so a longer name finds its entry only when cut.
  name = name.substr(0, kLongestName);
  if (EqualsNoCase(name, LoadString(text::kFreeCarrier))) return kFreeCarrier;
  if (EqualsNoCase(name, LoadString(text::kUnknownCarrier))) return kUnknownCarrier;
  for (const CarrierEntry& entry : entries_)
    if (EqualsNoCase(entry.name, name)) return entry.id;
  return kCarrierNotFound;
}

CarrierId CarrierTable::FindOrAdd(std::string_view name, bool* added) {
  if (added) *added = false;
  if (const CarrierId id = Find(name); id != kCarrierNotFound) return id;
  // With 32767 entries, the most that CarrierId can number, FreeId would overflow.
  if (entries_.size() >= std::numeric_limits<CarrierId>::max()) return kUnknownCarrier;
  CarrierEntry entry{std::string(name.substr(0, kLongestName)), FreeId()};
  const CarrierId id = entry.id;
  entries_.insert(std::ranges::upper_bound(entries_, entry, StandsBefore), std::move(entry));
  is_changed_ = true;
  if (added) *added = true;
  return id;
}

CarrierId CarrierTable::FreeId() const {
  // Ids 1 and 3 give three marks, of which the second stays clear, so the result is 2. Ids beyond
  // the marks can be passed over.
  std::vector<bool> is_used(entries_.size() + 1);  // one of these is free
  for (const CarrierEntry& entry : entries_)
    if (entry.id > 0 && static_cast<std::size_t>(entry.id) <= is_used.size()) is_used[entry.id - 1] = true;
  return static_cast<CarrierId>(std::ranges::find(is_used, false) - is_used.begin() + 1);
}

void CarrierTable::Restore(CarrierEntry entry) {
  std::erase_if(entries_, [&](const CarrierEntry& known) { return known.id == entry.id; });
  entries_.push_back(std::move(entry));
}

// Stable, so that of two equal names Find returns the one restored first.
void CarrierTable::Sort() { std::ranges::stable_sort(entries_, StandsBefore); }

// FindOrAdd may give a removed id to another name, so is_used must say yes for each id that a kept
// record refers to.
void CarrierTable::Prune(const std::function<bool(CarrierId)>& is_used) {
  if (std::erase_if(entries_, [&](const CarrierEntry& entry) { return !is_used(entry.id); })) is_changed_ = true;
}

}  // namespace duvariv
