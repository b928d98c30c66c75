// A binder knows which modules a kind of line consists of, and how they are configured.
#pragma once

#include <memory>
#include <optional>
#include <string_view>

#include "games/comms/stack/line_settings.h"
#include "games/comms/stack/module_stack.h"

namespace games {

class Binder {
 public:
  using Failure = std::optional<std::string_view>;

  virtual ~Binder() = default;
  // Builds the modules on an empty stack, and leaves them configured but stopped.
  [[nodiscard]] Failure Bind(ModuleStack& stack, LineSettings& settings) const;

 private:
  virtual Failure PushDialler(ModuleStack& stack, LineSettings& settings) const = 0;
  virtual Failure Configure(CModule& head) const = 0;
};

}  // namespace games
