// The name under which a file from a message is stored. The sender's own is often unusable, or wrong for the data.
#pragma once

#include <string>
#include <string_view>

#include "core/base/prompts.h"
#include "message/namespace.h"

namespace message {

struct DecodedFileName {
  std::string name;      // it never leads into another folder
  Answer answer = kYes;  // With kNo, the user wants to choose a name, and `name` is the suggestion.
};
// Asks the user only if the name had to be changed or would hide the file. `base_name`, if given, replaces a name that
// has nothing usable; `extension`, if given, is the usual one for the data. The buttons are kYesNo or kYesNoCancel.
DecodedFileName AskDecodedFileName(std::string_view name, std::string_view base_name, std::string_view extension,
                                   const std::string& title, Alert::Buttons buttons);

}  // namespace message
