// The columns of a list whose rows are texts with tabs: where each begins, and what of its text fits.
#pragma once

#include <functional>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "platform/draw/gdi.h"
#include "uikit/namespace.h"

namespace uikit {

class TabStops {
 public:
  void Reset() { *this = {}; }
  // The unit of the positions is a pixel, or a quarter of the system font's average width.
  void SetUniform(int dialog_units, bool repeat);
  void Set(std::span<const int> positions, bool dialog_units);
  // Takes the columns' positions from a header bar, for as long as the bar supplies them.
  using ColumnBar = std::function<int(int column)>;
  void Attach(ColumnBar bar, int columns);
  void SetClip(bool clip) { clip_ = clip; }  // also shortens the last column

  std::optional<int> PositionOf(int stop) const;
  struct Column {
    std::string text;
    int position = 0;
  };
  // Column n of a row; nothing behind the last stop.
  std::optional<Column> ColumnText(int column, std::string_view row, HDC dc) const;

 private:
  int count_ = 0;
  ColumnBar bar_;
  std::vector<int> positions_;
  int step_ = 0;
  bool repeat_ = false, clip_ = false;
};

}  // namespace uikit
