// What a message box of the client looks like, and what it answers.
#pragma once

#include "platform/dialogs/dialog.h"

namespace games {

enum class MessageStyle {
  kBare = 1,      // no picture; IDOK
  kQuestion = 2,  // IDYES or IDNO
  kInput = 3,     // asks for a password; IDOK or IDCANCEL
  kError = 4,     // this and the next three answer IDOK
  kPlain = 5,
  kNotice = 6,       // something is refused
  kList = 7,         // with a list under the text
  kNever = 8,        // is not shown; 0
  kTimedNotice = 9,  // closes itself after 30 seconds
  kConfirm = 10,     // OK gives IDYES, CANCEL gives IDNO
};

}  // namespace games
