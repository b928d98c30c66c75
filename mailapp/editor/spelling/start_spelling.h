// Spelling's part in the start and the end of the program.
#pragma once

#include <string>

namespace core {
class ProfileFile;
}

namespace mailapp {

// After the user has signed on, and before any spelling options are loaded. The settings must stay until StopSpelling.
// The program also calls InstallEditorSpelling (editor/spelling/windows/view_spelling.h).
void StartSpelling(core::ProfileFile& settings, const std::string& user_folder);
void StopSpelling();  // After the last writer has closed.

}  // namespace mailapp
