// The copies of attachments that other programs are given to show. They lie in a temporary folder that only the user
// can enter, and stay until the program ends, since nothing tells when a viewer is done with one. They can't be
// changed.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "message/body/part_data.h"

namespace mailapp {

// "report.doc" is copied to "report(temp).doc", then to "report(temp)001.doc". The name and the extension may be empty.
// Returns the path; none after telling the user why not.
std::optional<std::string> WriteViewedCopy(message::PartData& data, std::string_view name, std::string_view extension);

// The program calls this when it ends.
void DeleteViewedCopies();

}  // namespace mailapp
