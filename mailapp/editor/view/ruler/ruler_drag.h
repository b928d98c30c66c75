// One drag of a marker along the ruler, and what dropping it does to the format.
#pragma once

#include <optional>

#include "mailapp/editor/model/ruler_format.h"

namespace mailapp {

class RulerDrag {
 public:
  // Grabs the marker under x, or else begins a new tab stop there.
  RulerDrag(RulerFormat format, int x, bool prefer_indent);

  RulerMarker grabbed() const { return grabbed_; }  // None for a new tab stop.
  RulerMarker current() const { return current_; }  // None while the mouse is off the ruler.

  void DragTo(int x);
  void DragOff() { current_ = {}; }
  // The edited format; none when the drop is refused or changes nothing.
  std::optional<RulerFormat> EndDrag() const;

 private:
  bool DropAllowed() const;

  RulerFormat format_;
  MarkerKind kind_;
  RulerMarker grabbed_, current_;
};

}  // namespace mailapp
