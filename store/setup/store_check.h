// Whether all files of an installation are sound and fit together: counts, references, keys, texts and free space.
//
//   for (const std::string& fault : CheckStore(files.installation())) Show(fault);
//
// The files may be in use during the check; writers wait until it is done.
#pragma once

#include <string>
#include <vector>

#include "store/records/installation.h"

namespace store {

// One line for each fault, with the name of its file; nothing for a sound installation.
std::vector<std::string> CheckStore(const Installation& installation);

}  // namespace store
