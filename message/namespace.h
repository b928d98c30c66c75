// Makes the names of core/ visible throughout message/.
#pragma once

namespace core {}

namespace message {
using namespace core;
}
