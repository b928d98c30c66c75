/*
 * Keeps the modules in a vector, bottom first and head last, each linked to the one below it.
 */
#include "games/comms/stack/module_stack.h"

namespace games {

ModuleStack::ModuleStack() { modules_.push_back(std::make_unique<CModule>()); }

ModuleStack::~ModuleStack() {
  while (modules_.size() > 1) Pop();
}

int ModuleStack::Push(std::unique_ptr<CModule> module) {
  // Linked before Attach runs, so that Attach can already call the module below.
  module->next_ = &head();
  modules_.push_back(std::move(module));
  return head().Attach();
}

std::unique_ptr<CModule> ModuleStack::Pop() {
  if (modules_.size() == 1) return nullptr;
  const int result = head().Detach();
  std::unique_ptr<CModule> module = std::move(modules_.back());
  modules_.pop_back();
  module->next_ = nullptr;
  // After a failed Detach the module is destroyed, but it has left the stack either way, so the
  // destructor's loop ends.
  return result == 0 ? std::move(module) : nullptr;
}

}  // namespace games
