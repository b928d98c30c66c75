// The names that all of store/ stands on.
#pragma once

namespace core {}
namespace message {}

namespace store {
using namespace core;
using namespace message;
}  // namespace store
