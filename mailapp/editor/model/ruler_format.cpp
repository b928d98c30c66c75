/*
 * Keeps margins and tab stops on a grid, and answers which marker lies under a point or comes
 * next. The margin setters share SetMargin, which refuses a move that leaves too little room and
 * otherwise drops the tab stops now outside. Default stops aren't stored: they are computed from
 * the interval, behind the last stop that was set. RulerSpec carries margins and stops in columns,
 * independent of the grid.
 */
#include "mailapp/editor/model/ruler_format.h"

#include <algorithm>
#include <cstdint>

namespace mailapp {
namespace {

constexpr int kTabReach = 10;     // A tab stop is hit this far to either side.
constexpr int kMarginReach = 15;  // A margin is hit this far inwards.
constexpr int kLeastWidth = 10;   // The margins stay more than this apart.

}  // namespace

void RulerFormat::Init(const Values& values) {
  // Later code divides by both, so neither may be 0. The grid must be set before the first Snap.
  grid_ = std::max(values.grid, 1);
  interval_ = std::max(values.interval, 1);
  origin_ = Snap(values.origin);
  left_ = Snap(values.left);
  right_ = Snap(values.right);
  has_indent_ = values.indent.has_value();
  indent_ = Snap(values.indent.value_or(0));
  default_kind_ = values.default_kind;
  tabs_.clear();
}

int RulerFormat::Snap(int x) const {
  const int rest = x % grid_;
  // On a grid of 8, 11 gives 8 and 12 gives 16. A negative x has a negative rest and goes towards
  // 0.
  return x - rest + (rest > 0 && rest >= grid_ / 2 ? grid_ : 0);
}

int RulerFormat::LeftEdge() const { return std::min(left_, indent()); }

bool RulerFormat::IsInside(int x) const { return LeftEdge() + kMarginReach < x && x < right_ - kMarginReach; }

void RulerFormat::RemoveTabsOutside() {
  std::erase_if(tabs_, [&](RulerMarker tab) { return !IsInside(tab.position); });
}

bool RulerFormat::SetMargin(int& margin, int x) {
  x = Snap(x);
  // The address tells which side moves. With the right margin at 100 and a grid of 1, a left
  // margin of 89 is accepted and 90 refused.
  const int room = &margin == &right_ ? x - std::max(left_, indent()) : right_ - x;
  if (room <= kLeastWidth) return false;
  margin = x;
  RemoveTabsOutside();
  return true;
}

bool RulerFormat::SetLeft(int x) { return SetMargin(left_, x); }
bool RulerFormat::SetRight(int x) { return SetMargin(right_, x); }
bool RulerFormat::SetIndent(int x) { return SetMargin(indent_, x); }

bool RulerFormat::AddTab(int x, MarkerKind kind) {
  x = Snap(x);
  // An indent to the right of the left margin lies between the edges, where IsInside alone
  // wouldn't keep a stop off it.
  return IsInside(x) && !IsMarginKind(MarkerAt(x, false).kind) && SetMarker(kind, x);
}

bool RulerFormat::SetMarker(MarkerKind kind, int x) {
  if (kind == MarkerKind::kLeftMargin) return SetLeft(x);
  if (kind == MarkerKind::kRightMargin) return SetRight(x);
  if (kind == MarkerKind::kIndent) return SetIndent(x);
  x = Snap(x);
  const auto under = std::ranges::find_if(tabs_, [&](RulerMarker tab) { return HitTest(tab, x); });
  if (under != tabs_.end()) tabs_.erase(under);
  tabs_.insert(std::ranges::upper_bound(tabs_, x, {}, &RulerMarker::position), {kind, x});
  return true;
}

bool RulerFormat::RemoveTab(RulerMarker tab) {
  const auto found = std::find(tabs_.begin(), tabs_.end(), tab);
  if (found == tabs_.end()) return false;
  tabs_.erase(found);
  return true;
}

void RulerFormat::Rescale(int grid) {
  grid = std::max(grid, 1);
  const auto scale = [&](int& position) { position = int(std::int64_t{position} * grid / grid_); };
  for (int* position : {&left_, &right_, &indent_, &interval_}) scale(*position);
  for (RulerMarker& tab : tabs_) scale(tab.position);
  interval_ = std::max(interval_, 1);
  // Only now, because the scaling above divides by the old grid.
  grid_ = grid;
}

bool RulerFormat::HitTest(RulerMarker marker, int x) {
  const int distance = x - marker.position;
  if (IsLeftSideKind(marker.kind)) return distance >= 0 && distance <= kMarginReach;
  if (marker.kind == MarkerKind::kRightMargin) return distance >= -kMarginReach && distance <= 0;
  const bool is_tab = IsTabKind(marker.kind) || marker.kind == MarkerKind::kDefaultTab;
  return is_tab && distance >= -kTabReach && distance <= kTabReach;
}

RulerMarker RulerFormat::MarkerAt(int x, bool prefer_indent) const {
  x = Snap(x);
  const RulerMarker indent{has_indent_ ? MarkerKind::kIndent : MarkerKind::kNone, indent_};
  // Margins win over tab stops. Unless the indent is preferred, the left margin wins where both
  // are hit.
  for (RulerMarker margin : {prefer_indent ? indent : RulerMarker(), RulerMarker{MarkerKind::kLeftMargin, left_},
                             RulerMarker{MarkerKind::kRightMargin, right_}, indent})
    if (HitTest(margin, x)) return margin;
  for (RulerMarker tab : tabs_)
    if (HitTest(tab, x)) return tab;
  for (int stop = FirstDefaultTab().position; stop < right_ - kMarginReach; stop += interval_)
    if (const RulerMarker tab{MarkerKind::kDefaultTab, stop}; HitTest(tab, x)) return tab;
  return {MarkerKind::kNone, x};
}

RulerMarker RulerFormat::FirstDefaultTab() const {
  const int taken = std::max(tabs_.empty() ? 0 : tabs_.back().position + kTabReach, LeftEdge() + kMarginReach);
  int stop = origin_ + interval_;
  // Goes to the first default position beyond what is taken: with origin 0, interval 50 and the
  // last set stop at 120, 130 is taken and the result is 150.
  if (taken >= stop) stop = interval_ + taken - (taken - origin_) % interval_;
  if (stop >= right_ - kMarginReach) return {MarkerKind::kNone, right_};
  return {default_kind_, stop};
}

RulerMarker RulerFormat::NextTabAfter(int x) const {
  const auto set = std::ranges::lower_bound(tabs_, x, {}, &RulerMarker::position);
  if (set != tabs_.end()) return *set;
  RulerMarker stop = FirstDefaultTab();
  // Rounds up by whole intervals: with interval 50, a stop at 50 and x at 120, it adds 100 and
  // gives 150.
  if (stop.position < x) stop.position += (x - stop.position + interval_ - 1) / interval_ * interval_;
  if (!IsInside(stop.position)) stop.kind = MarkerKind::kNone;
  return stop;
}

RulerMarker RulerFormat::NextStop(int x) const {
  RulerMarker stop = NextTabAfter(x);
  // Unlike a tab stop, a margin exactly at x doesn't count. Where a tab stop and a margin
  // coincide, the tab stop is returned.
  if (x < left_ && (!stop || left_ < stop.position)) stop = {MarkerKind::kLeftMargin, left_};
  if (has_indent_ && x < indent_ && (!stop || indent_ < stop.position)) stop = {MarkerKind::kIndent, indent_};
  return stop;
}

RulerSpec RulerSpec::Of(const RulerFormat& format) {
  const int grid = format.grid();
  RulerSpec spec{format.left() / grid, format.right() / grid, format.indent() / grid, format.tabs()};
  for (RulerMarker& tab : spec.tabs) tab.position /= grid;
  return spec;
}

void RulerSpec::ApplyTo(RulerFormat& format) const {
  // The values come from a stored message and may be anything.
  constexpr int kMostColumns = 10000;
  const auto place = [&](int columns) { return std::clamp(columns, 0, kMostColumns) * format.grid(); };
  format.ClearTabs();
  // The old margins could refuse the new ones, so the left side first goes to 0 and the right
  // margin is set before the left one and the indent. Tab stops come last, since AddTab tests them
  // against the margins.
  format.SetLeft(0);
  format.SetIndent(0);
  format.SetRight(place(right));
  format.SetLeft(place(left));
  format.SetIndent(place(indent));
  for (RulerMarker tab : tabs)
    if (RulerFormat::IsTabKind(tab.kind)) format.AddTab(place(tab.position), tab.kind);
}

}  // namespace mailapp
