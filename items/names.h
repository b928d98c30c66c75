// The names that all of items/ stands on.
#pragma once

#include "store/names.h"

namespace items {
using namespace store;
}  // namespace items
