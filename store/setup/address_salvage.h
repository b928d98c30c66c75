// Makes a new address book from a damaged one, which stays in the folder ADDRBOOK.old.
#pragma once

#include <optional>

#include "core/records/record_engine.h"
#include "store/setup/data_paths.h"

namespace store {

struct SalvagedAddresses {
  bool was_damaged = false;  // If false, the book is unchanged but now belongs to the current mail base.
  unsigned entries = 0;      // the number of entries recovered
};

// The mail files must be intact, a user must be signed on, and no program may have the address book open.
[[nodiscard]] std::optional<SalvagedAddresses> SalvageAddresses(const DataPaths& paths,
                                                                RecordEngine& engine = SharedEngine());

}  // namespace store
