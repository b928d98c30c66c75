// Whether all files of an installation are sound and fit together: counts, references, keys, texts and free space.
//
//   for (const std::string& fault : CheckStore(files.installation())) Show(fault);
//
// The files can be in use meanwhile; who changes them waits.
#pragma once

#include <string>
#include <vector>

#include "store/records/installation.h"

namespace store {

// One line for each fault, with the name of its file; nothing for a sound installation.
std::vector<std::string> CheckStore(const Installation& installation);

}  // namespace store
