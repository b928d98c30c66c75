// The version of the mail programs, as their about boxes, user records and outgoing headers name it.
#pragma once

#include <string_view>

namespace core {
inline constexpr std::string_view kProgramVersion = "1.0";
}
