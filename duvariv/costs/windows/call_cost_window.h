// The way into the call cost window.
#pragma once

namespace duvariv {

// There is only one; if it is open already, it comes to the front.
void OpenCallCostWindow();

}  // namespace duvariv
