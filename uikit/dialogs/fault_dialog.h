// What the user of a crashed program is asked: to describe what happened, for its report.
#pragma once

#include <string>

#include "uikit/namespace.h"

namespace uikit {

// For core::RunPostmortem. `fault` says where it happened, `report` is the path of the file.
std::string AskForFaultComments(const std::string& fault, const std::string& report);

}  // namespace uikit
