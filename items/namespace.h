// Makes the names of store/ visible throughout items/.
#pragma once

#include "store/namespace.h"

namespace items {
using namespace store;
}  // namespace items
