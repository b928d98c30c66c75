// Opening the mail and news files, checking them, and mending them.
#pragma once

#include "platform/base/types.h"

namespace duvariv {

enum class FileSet { kMail, kNews, kAddresses };

// At the start. Files that are damaged or missing lead to the offer to mend them. If they stay closed, the program
// runs all the same, without its network services.
bool OpenFilesOrOfferRepair(HWND owner);

// The commands of the File menu. The last two go offline, and need the files for themselves.
void CheckFiles(HWND owner);
void RebuildFiles(HWND owner, FileSet files);
void CreateMissingFiles(HWND owner);

}  // namespace duvariv
