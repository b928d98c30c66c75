#include "games/comms/line/binder.h"

#include "games/comms/stack/device_module.h"
#include "games/comms/stack/mux_module.h"
#include "games/comms/stack/read_buffer_module.h"

namespace games {

Binder::Failure Binder::Bind(ModuleStack& stack, LineSettings& settings) const {
  // A device that can't be opened shows when the stack is started.
  stack.Push(std::make_unique<CDeviceModule>());
  stack.Push(std::make_unique<CMuxModule>(settings));
  stack.Push(std::make_unique<CReadBufferModule>());
  if (const Failure failure = PushDialler(stack, settings)) return failure;
  stack.head().Start();
  const Failure failure = Configure(stack.head());
  stack.head().Stop();
  return failure;
}

}  // namespace games
