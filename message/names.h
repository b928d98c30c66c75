// The names that all of message/ stands on.
#pragma once

namespace core {}

namespace message {
using namespace core;
}
