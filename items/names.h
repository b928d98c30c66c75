// Makes the names of store/ visible throughout items/.
#pragma once

#include "store/names.h"

namespace items {
using namespace store;
}  // namespace items
