// The name under which a file from a message is stored. The sender's own is often unusable, or wrong for the data.
#pragma once

#include <string>
#include <string_view>

#include "core/base/prompts.h"
#include "message/names.h"

namespace message {

struct DecodedFileName {
  std::string name;      // it never leads into another folder
  bool accepted = true;  // or the user wants to choose one, beginning with this
};
// Asks only where the name had to be changed. The base name, if any, takes the place of one that has nothing usable;
// the extension, if any, is the usual one for the data.
DecodedFileName AskDecodedFileName(std::string_view name, std::string_view base_name, std::string_view extension,
                                   const std::string& title);

}  // namespace message
