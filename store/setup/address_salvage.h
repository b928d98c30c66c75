// Makes a new address book from a damaged one, which stays beside it as ADDRBOOK.old.
#pragma once

#include <optional>

#include "core/records/record_engine.h"
#include "store/setup/data_paths.h"

namespace store {

struct SalvagedAddresses {
  bool was_damaged = false;  // else it stays as it is, and belongs to the mail base from now on
  unsigned entries = 0;      // that are there again
};

// The mail files are sound. Somebody has to be signed on, and nobody may use the address book.
[[nodiscard]] std::optional<SalvagedAddresses> SalvageAddresses(const DataPaths& paths,
                                                                RecordEngine& engine = SharedEngine());

}  // namespace store
