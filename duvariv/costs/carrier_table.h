// The titles of the tariffs that call records refer to by number, sorted by name.
#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "duvariv/costs/call_record.h"

namespace duvariv {

struct CarrierEntry {
  std::string name;
  CarrierId id = 0;
};

class CarrierTable {
 public:
  static constexpr std::size_t kLongestName = 255;  // longer names are cut

  std::string NameOf(CarrierId id) const;
  // In any case. Returns kCarrierNotFound for a name that the table doesn't have.
  CarrierId Find(std::string_view name) const;
  // A new name gets the smallest free id. "(free)" and "(unknown)" never enter the table.
  CarrierId FindOrAdd(std::string_view name, bool* added = nullptr);

  const std::vector<CarrierEntry>& entries() const { return entries_; }
  // For entries that were stored: they replace those with the same id. Call Sort after the last one.
  void Restore(CarrierEntry entry);
  void Sort();
  void Prune(const std::function<bool(CarrierId)>& is_used);

  // Since the whole table was last written.
  bool is_changed() const { return is_changed_; }
  void MarkWritten() { is_changed_ = false; }

 private:
  const CarrierEntry* FindId(CarrierId id) const;
  CarrierId FreeId() const;

  std::vector<CarrierEntry> entries_;
  bool is_changed_ = false;
};

}  // namespace duvariv
