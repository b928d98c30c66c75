// The margins and tab stops of a text, as the ruler shows them and the layout uses them.
//
// Positions are in the ruler's units and are snapped to a grid; the editor uses pixels, with the average width of a
// character as the grid. Tab stops exist only between the margins.
#pragma once

#include <optional>
#include <vector>

namespace mailapp {

enum class MarkerKind {
  kNone = -1,
  kDefaultTab = 0,  // Computed, never stored.
  kLeftTab = 1,
  kCentreTab = 2,
  kRightTab = 3,
  kDecimalTab = 4,
  kLeftMargin = 20,  // Where a paragraph's first line begins.
  kRightMargin = 21,
  kIndent = 22,  // Where its other lines begin.
};

struct RulerMarker {
  MarkerKind kind = MarkerKind::kNone;
  int position = 0;

  explicit operator bool() const { return kind != MarkerKind::kNone; }
  bool operator==(const RulerMarker& other) const {
    return kind == other.kind && (!*this || position == other.position);
  }
};

class RulerFormat {
 public:
  struct Values {
    int grid = 1;
    int interval = 1;  // Between default tab stops.
    int left = 0, right = 0;
    std::optional<int> indent = 0;
    MarkerKind default_kind = MarkerKind::kLeftTab;
    int origin = 0;  // Of the default tab stops.
  };
  void Init(const Values& values);  // Removes the tab stops.
  bool operator==(const RulerFormat&) const = default;

  int grid() const { return grid_; }
  int interval() const { return interval_; }
  int left() const { return left_; }
  int right() const { return right_; }
  bool has_indent() const { return has_indent_; }
  int indent() const { return has_indent_ ? indent_ : left_; }
  int LeftEdge() const;                                           // The smaller of the left margin and the indent.
  const std::vector<RulerMarker>& tabs() const { return tabs_; }  // By position.

  int Snap(int x) const;
  bool IsInside(int x) const;  // Far enough from the margins for a tab stop.

  // Each refuses a margin too close to the other one, and removes the tab stops that are then outside.
  bool SetLeft(int x);
  bool SetRight(int x);
  bool SetIndent(int x);
  bool AddTab(int x, MarkerKind kind);
  // Moves a margin, or sets a tab stop in place of the one under x.
  bool SetMarker(MarkerKind kind, int x);
  bool RemoveTab(RulerMarker tab);
  void ClearTabs() { tabs_.clear(); }
  void Rescale(int grid);

  RulerMarker MarkerAt(int x, bool prefer_indent) const;  // kNone, with x, when nothing is hit.
  RulerMarker FirstDefaultTab() const;
  RulerMarker NextTabAfter(int x) const;  // At x or after it.
  RulerMarker NextStop(int x) const;      // The left margin and the indent are stops too.

  static bool IsTabKind(MarkerKind kind) { return kind >= MarkerKind::kLeftTab && kind <= MarkerKind::kDecimalTab; }
  static bool IsMarginKind(MarkerKind kind) { return kind >= MarkerKind::kLeftMargin && kind <= MarkerKind::kIndent; }
  static bool IsLeftSideKind(MarkerKind kind) { return kind == MarkerKind::kLeftMargin || kind == MarkerKind::kIndent; }
  static bool HitTest(RulerMarker marker, int x);

 private:
  bool SetMargin(int& margin, int x);
  void RemoveTabsOutside();

  int grid_ = 1, origin_ = 0, interval_ = 1;
  MarkerKind default_kind_ = MarkerKind::kLeftTab;
  int left_ = 0, right_ = 0, indent_ = 0;
  bool has_indent_ = true;
  std::vector<RulerMarker> tabs_;
};

// A ruler format in grid units, as it is stored with a message.
struct RulerSpec {
  int left = 0, right = 0, indent = 0;
  std::vector<RulerMarker> tabs;

  static RulerSpec Of(const RulerFormat& format);
  void ApplyTo(RulerFormat& format) const;
};

}  // namespace mailapp
