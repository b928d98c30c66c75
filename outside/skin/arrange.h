// Finds the places of a form's controls. Their captions are set by then, since their sizes follow from them.
#pragma once

#include <utility>
#include <vector>

#include "outside/skin/form.h"

namespace skin {

struct Arrangement {
  SIZE size;  // of the window
  std::vector<std::pair<Control*, RECT>> places;
};
Arrangement Arrange(const Form& form);

}  // namespace skin
