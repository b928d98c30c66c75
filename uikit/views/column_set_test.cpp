#include "uikit/views/column_set.h"

#include <gtest/gtest.h>

namespace uikit {
namespace {

// A header of 300 by 20 units: columns at 0, 100 and 200; the last one's text stands at the right.
struct Columns : ColumnSet {
  explicit Columns(const Options& options) : ColumnSet(3, options) {
    for (int i = 0; i < 3; i++) column(i).left = i * 100;
    column(2).left_aligned = false;
  }
  unsigned GetCaptionId(int) const override { return 0; }
  RECT GetDragLine() const override {
    return IsDragging() ? RECT{GetDragPosition(), 0, GetDragPosition() + 1, 90} : RECT{};
  }
  void InvalidateView(const RECT&) override {}
  void InvalidateHeader(const RECT& rect) override { header_from = rect.left; }
  RECT GetViewRect() const override { return {0, 0, 300, 90}; }
  RECT GetHeaderRect() const override { return {0, 0, 300, 20}; }
  void HoldMouse(bool hold) override { held = hold; }
  void ShowSizeCursor(bool size) override { size_cursor = size; }
  void OnColumnClick(int i) override { clicked += std::to_string(i); }
  void OnColumnsChanged(const RECT& rect) override { changed = rect; }

  std::string Lefts() const {
    std::string text;
    for (int i = 0; i < count(); i++)
      text += (i ? " " : "") + (column(i).left == kHidden ? "-" : std::to_string(column(i).left));
    return text;
  }
  void Drag(int from, int to) {
    OnButtonDown({from, 5});
    OnMouseMove({to, 5}, true);
    OnButtonUp({to, 5});
  }
  std::string clicked;
  RECT changed;
  int header_from = -1;
  bool held = false, size_cursor = false;
};

TEST(ColumnSet, DragsEdges) {
  struct Case {
    const char* name;
    bool scrolls;
    int from, to;
    const char* lefts;
  };
  for (const Case& c : {
           Case{"those behind move along", false, 101, 150, "0 150 250"},
           Case{"those before give way", false, 202, 60, "0 60 60"},
           Case{"no nearer than the minimum", false, 200, 5, "0 20 20"},
           Case{"within the header", false, 200, 400, "0 100 300"},
           Case{"or with the list beyond it", true, 200, 400, "0 100 400"},
           Case{"too far from an edge", false, 105, 150, "0 100 200"},
       }) {
    Columns columns({.minimum = 20, .scrolls = c.scrolls});
    columns.Drag(c.from, c.to);
    EXPECT_EQ(columns.Lefts(), c.lefts) << c.name;
    EXPECT_FALSE(columns.held);
  }
}

TEST(ColumnSet, PullsEdgesFromTheRightEndOneByOne) {
  Columns columns({});
  columns.column(1).left = columns.column(2).left = 300;
  EXPECT_EQ(columns.HitSeparator({298, 0}), 1);
  columns.column(1).left = 100;
  EXPECT_EQ(columns.HitSeparator({298, 0}), 2);
  columns.column(2).left = ColumnSet::kHidden;
  EXPECT_EQ(columns.HitSeparator({298, 0}), 3) << "none";
  EXPECT_EQ(columns.HitColumn({250, 5}), 1) << "reaches to the end";
}

TEST(ColumnSet, AnInterruptedDragChangesNothing) {
  Columns columns({});
  columns.OnButtonDown({100, 5});
  columns.OnMouseMove({130, 5}, true);
  EXPECT_TRUE(columns.size_cursor);
  EXPECT_EQ(columns.GetColumnLeft(1), 130);
  EXPECT_EQ(columns.GetListLeft(1), 100) << "the list waits for the end";
  columns.OnMouseMove({140, 5}, false);
  EXPECT_EQ(columns.Lefts(), "0 100 200");
}

TEST(ColumnSet, SaysWhatOfTheListHasChanged) {
  Columns columns({});
  columns.Drag(200, 180);
  EXPECT_EQ(columns.changed, (RECT{100, 0, 300, 90})) << "texts before the edge may end in dots";
  EXPECT_EQ(columns.header_from, 100) << "captions too";
  columns.Drag(180, 180);
  EXPECT_EQ(columns.changed, (RECT{180, 0, 181, 90})) << "only the line";
}

TEST(ColumnSet, ClicksOnlyWhereItWasPressed) {
  Columns columns({.buttons = true});
  columns.OnButtonDown({50, 5});
  columns.OnMouseMove({150, 5}, true);
  columns.OnButtonUp({150, 5});
  EXPECT_EQ(columns.clicked, "");
  columns.OnButtonDown({50, 5});
  columns.OnMouseMove({150, 5}, true);
  columns.OnMouseMove({60, 5}, true);
  columns.OnButtonUp({60, 5});
  EXPECT_EQ(columns.clicked, "0");
}

}  // namespace
}  // namespace uikit
