// The outcome of reloading tables that another program may have changed.
#pragma once

namespace store {

enum class Refreshed { kFailed, kUnchanged, kReloaded };

}  // namespace store
