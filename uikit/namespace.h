// The window kit of the mail programs lives in this namespace and sees the core library's names.
#pragma once

namespace core {}
namespace uikit {
using namespace core;
}  // namespace uikit
