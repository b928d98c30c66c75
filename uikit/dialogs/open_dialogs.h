// The dialogs that are open, so that the program can ask all of them to close: before it goes online, changes users or
// ends.
#pragma once

#include <functional>

#include "core/app/window_messages.h"
#include "uikit/namespace.h"

namespace uikit {

// Keeps a dialog in the list while it lives. `close` must not wait for the dialog.
class DialogLink {
 public:
  explicit DialogLink(std::function<void()> close);
  ~DialogLink();
  DialogLink(const DialogLink&) = delete;

 private:
  friend bool CloseAllDialogs();
  std::function<void()> close_;
};

bool CloseAllDialogs();  // true when there was none

}  // namespace uikit
