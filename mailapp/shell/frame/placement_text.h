// Places of windows as the settings hold them. Blanks between the parts don't count.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "platform/base/types.h"

namespace mailapp {

// "{left,top,width,height}". Nothing for another text, and for a place that no screen has.
std::optional<RECT> ParsePosition(std::string_view text);
std::string FormatPosition(const RECT& place);

// "YES, {x,y}, NO"; the last word may be missing.
struct IconState {
  bool minimized = false;
  POINT place{-1, -1};
  bool opens_maximized = false;
  bool operator==(const IconState&) const = default;
};
std::optional<IconState> ParseIconState(std::string_view text);
std::string FormatIconState(const IconState& state);

}  // namespace mailapp
