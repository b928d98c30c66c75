// Makes the names of core/ and message/ visible throughout store/.
#pragma once

namespace core {}
namespace message {}

namespace store {
using namespace core;
using namespace message;
}  // namespace store
