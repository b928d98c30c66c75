// Checks that the shared files of an installation exist and are intact. Problems are reported to the user.
#pragma once

#include "core/records/record_engine.h"
#include "store/setup/data_paths.h"

namespace store {

// Call these after signing on. With `may_repair`, the message refers the user to the online program, which creates and
// repairs the files.
[[nodiscard]] bool CheckMailFiles(const DataPaths& paths, bool may_repair, RecordEngine& engine = SharedEngine());
[[nodiscard]] bool CheckNewsFiles(const DataPaths& paths, bool may_repair, RecordEngine& engine = SharedEngine());

// Call these before accepting new paths. If a file is missing, the user is asked whether to use the paths anyway.
[[nodiscard]] bool ConfirmAdminFile(const DataPaths& paths);
[[nodiscard]] bool ConfirmMailFiles(const DataPaths& paths);
[[nodiscard]] bool ConfirmNewsFiles(const DataPaths& paths);

bool IsInUse(const std::string& path);  // by another program, or by this one

// For an admin file that is missing or damaged: if its copy exists, asks whether to restore it, and does. A damaged
// file is kept beside it. UserFiles calls this when a sign-on fails for that reason.
[[nodiscard]] bool OfferAdminCopy(const DataPaths& paths);

// "Cannot sign on", with the path if there is one.
void ReportPathProblem(unsigned message, const std::string& path);

}  // namespace store
