/*
 * Follows one marker from press to drop, working on a copy of the format. current_ moves with the
 * mouse while grabbed_ keeps the starting point, and EndDrag compares the two to decide whether
 * there is anything to apply.
 */
#include "mailapp/editor/view/ruler/ruler_drag.h"

#include <algorithm>
#include <utility>

namespace mailapp {

namespace {
constexpr int kLeastTextWidth = 20;  // Between the left markers and the right margin.
}

RulerDrag::RulerDrag(RulerFormat format, int x, bool prefer_indent) : format_(std::move(format)) {
  const RulerMarker under = format_.MarkerAt(x, prefer_indent);
  // A default tab can't be grabbed. Pressing on one begins a new left tab at its position.
  if (under.kind != MarkerKind::kDefaultTab && under) grabbed_ = under;
  kind_ = grabbed_ ? grabbed_.kind : MarkerKind::kLeftTab;
  current_ = {kind_, under.position};
}

void RulerDrag::DragTo(int x) { current_ = {kind_, format_.Snap(std::max(x, 0))}; }

bool RulerDrag::DropAllowed() const {
  if (!current_) return RulerFormat::IsTabKind(grabbed_.kind);
  const int x = current_.position;
  // With both left markers at 0, a right margin at 20 is still refused.
  if (kind_ == MarkerKind::kRightMargin) return x > std::max(format_.left(), format_.indent()) + kLeastTextWidth;
  if (RulerFormat::IsLeftSideKind(kind_)) return x < format_.right() - kLeastTextWidth;

  // A tab may not land close to another one, unless it hits that one's position exactly or the
  // neighbour is the grabbed tab itself.
  const RulerMarker under = format_.MarkerAt(x, false);
  if (!format_.IsInside(x) || RulerFormat::IsMarginKind(under.kind)) return false;
  return !RulerFormat::IsTabKind(under.kind) || under.position == x || under == grabbed_;
}

std::optional<RulerFormat> RulerDrag::EndDrag() const {
  if (current_ == grabbed_ || !DropAllowed()) return {};
  RulerFormat edited = format_;
  // The old stop goes first, or a moved tab would stand in both places.
  edited.RemoveTab(grabbed_);
  if (current_) edited.SetMarker(current_.kind, current_.position);
  return edited;
}

}  // namespace mailapp
