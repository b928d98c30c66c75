// Whether the shared files of an installation are there and sound. What is wrong, the user is told.
#pragma once

#include "core/records/record_engine.h"
#include "store/setup/data_paths.h"

namespace store {

// After signing on. Who may repair them hears of the other program, which makes new files and mends old ones.
[[nodiscard]] bool CheckMailFiles(const DataPaths& paths, bool may_repair, RecordEngine& engine = SharedEngine());
[[nodiscard]] bool CheckNewsFiles(const DataPaths& paths, bool may_repair, RecordEngine& engine = SharedEngine());

// Before paths are chosen: at the first file that is missing, the user decides whether to use them all the same.
[[nodiscard]] bool ConfirmAdminFile(const DataPaths& paths);
[[nodiscard]] bool ConfirmMailFiles(const DataPaths& paths);
[[nodiscard]] bool ConfirmNewsFiles(const DataPaths& paths);

// For an admin file that is missing or damaged: if its copy exists, asks whether to restore it, and does. A damaged
// file is kept beside it. UserFiles calls this when a sign-on fails for that reason.
[[nodiscard]] bool OfferAdminCopy(const DataPaths& paths);

// "Cannot sign on", with the path if there is one.
void ReportPathProblem(unsigned message, const std::string& path);

}  // namespace store
