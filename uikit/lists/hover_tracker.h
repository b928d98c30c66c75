// In single-click mode, hovering over an item selects it. The main frame owns the tracker and passes it every mouse
// message of the program. Windows take part by answering its queries (uikit/kit_query.h).
#pragma once

#include <functional>
#include <optional>

#include "platform/frame/wnd.h"
#include "uikit/kit_query.h"
#include "uikit/namespace.h"

namespace uikit {

class HoverTracker {
 public:
  explicit HoverTracker(HWND main_frame) : frame_(main_frame) {}
  ~HoverTracker() { Stop(); }
  HoverTracker(const HoverTracker&) = delete;
  HoverTracker& operator=(const HoverTracker&) = delete;

  void OnMessage(const MSG& message);  // from PreTranslateMessage
  void Recheck();  // Call it when other things may lie under the mouse. The first call starts the tracker.
  void Stop();

 private:
  struct Target {
    HWND window;
    KitQuery query;
    bool focus_was_inside;  // The focus was inside the main frame.

    LRESULT Ask(bool over, bool select);
  };

  bool Ignores(const MSG& message);
  void OnMouseMove(const MSG& message);
  void OnLButtonDown(const MSG& message);
  void OnRest();
  void Arm();
  void Disarm();
  void Drop();
  bool MaySelect() const;

  const HWND frame_;
  bool active_ = false, on_icon_ = false;
  std::optional<Target> target_;
  unsigned timer_ = 0;
  POINT point_;                // all on the screen
  RECT hot_rect_, rest_zone_;  // The mouse counts as resting while it stays in rest_zone_.
};

}  // namespace uikit
