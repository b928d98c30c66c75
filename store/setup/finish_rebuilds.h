// The last steps of a rebuild: the new files take the places of the old ones, and the files that stay are made to fit
// them. A program that ended in their midst is followed up here by the next one, before it opens the files.
#pragma once

#include "core/records/record_engine.h"
#include "store/setup/data_paths.h"

namespace store {

// A user must be signed on. These tell the user what fails; without a rebuild they do nothing.
[[nodiscard]] bool FinishMailRebuild(const DataPaths& paths, RecordEngine& engine = SharedEngine());
[[nodiscard]] bool FinishNewsRebuild(const DataPaths& paths, RecordEngine& engine = SharedEngine());

}  // namespace store
