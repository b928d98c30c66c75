#include "outside/line/dial_up.h"

namespace outside {

DialUp::~DialUp() = default;

// The platform can't dial yet.
DialUp::Result DialUp::Dial(std::string_view, std::string_view, std::string_view, std::string_view,
                            const std::function<bool()>&) {
  return kNoDevice;
}

}  // namespace outside
