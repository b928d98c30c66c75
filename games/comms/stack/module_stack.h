// The modules of a line, which it owns. Callers talk to the head.
#pragma once

#include <memory>
#include <vector>

#include "games/comms/stack/module.h"

namespace games {

class ModuleStack {
 public:
  ModuleStack();
  ~ModuleStack();  // pops every module

  // Returns the module's Attach. It stays on the stack also when that fails.
  int Push(std::unique_ptr<CModule> module);
  // Null when only the bottom is left, or when the head's Detach fails.
  std::unique_ptr<CModule> Pop();
  CModule& head() const { return *modules_.back(); }

 private:
  std::vector<std::unique_ptr<CModule>> modules_;
};

}  // namespace games
