// The lines that part a message's sections.
#pragma once

#include <string>
#include <string_view>

#include "message/names.h"

namespace message {

// 50 characters that no text holds by chance and no other message has.
std::string MakeBoundary();
std::string BoundaryLine(std::string_view boundary);
std::string CloseBoundaryLine(std::string_view boundary);
std::string MimePreambleText();

// What this program writes between the parts of a message that is shown or stored as plain text.
std::string MakeSeparatorLine();
bool IsSeparatorLine(std::string_view line);

}  // namespace message
