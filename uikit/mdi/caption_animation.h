// A caption that flies from a window to where its icon, or the window itself, will stand.
#pragma once

#include <functional>

#include "platform/frame/wnd.h"

namespace uikit {

constexpr int kAnimationSteps = 10;
// The caption on its way, in the client window; both ends included.
RECT CaptionOnItsWay(const RECT& from, const RECT& to, int step);

// Nothing happens when the user's desktop has no animations.
void AnimateCaption(const CWnd& frame, const std::function<RECT()>& target);

}  // namespace uikit
