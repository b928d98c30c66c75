// The online program lives in this namespace and sees the names of the core library and of the window kit.
#pragma once

namespace core {}
namespace uikit {}
namespace duvariv {
using namespace core;
using namespace uikit;
}  // namespace duvariv
