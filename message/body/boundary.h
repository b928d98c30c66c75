// The lines that separate the parts of a message.
#pragma once

#include <string>
#include <string_view>

#include "message/namespace.h"

namespace message {

// Returns 50 characters that are unique to this message and won't occur in a text by chance.
std::string MakeBoundary();
std::string BoundaryLine(std::string_view boundary);
std::string CloseBoundaryLine(std::string_view boundary);
std::string MimePreambleText();

// What this program writes between the parts of a message that is shown or stored as plain text.
std::string MakeSeparatorLine();
bool IsSeparatorLine(std::string_view line);

}  // namespace message
