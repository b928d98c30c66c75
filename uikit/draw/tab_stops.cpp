/*
 * Works out where each column begins and cuts its text from a row with tabs. A header bar goes
 * before listed positions, and these go before a uniform step. ColumnText takes the distance to
 * the next stop as its room and shortens what doesn't fit.
 */
#include "uikit/draw/tab_stops.h"

#include <algorithm>
#include <utility>

#include "platform/dialogs/dialog.h"

namespace uikit {
namespace {

int FromDialogUnits(int units) { return units * GetDialogBaseUnits().cx / 4; }

}  // namespace

void TabStops::SetUniform(int dialog_units, bool repeat) {
  // This also turns clipping off and lets go of a header bar, so SetClip has to come later.
  Reset();
  count_ = 1;
  step_ = FromDialogUnits(dialog_units);
  repeat_ = repeat;
}

void TabStops::Set(std::span<const int> positions, bool dialog_units) {
  Reset();
  if (positions.size() == 1 && dialog_units) return SetUniform(positions[0], false);
  positions_.assign(positions.begin(), positions.end());
  if (dialog_units) std::ranges::transform(positions_, positions_.begin(), FromDialogUnits);
  count_ = int(positions_.size());
}

void TabStops::Attach(ColumnBar bar, int columns) {
  bar_ = std::move(bar);
  count_ = columns;
}

std::optional<int> TabStops::PositionOf(int stop) const {
  // Stop 0 is the left edge, so count_ itself is still a valid stop.
  if (stop < 0 || (stop > count_ && !repeat_)) return std::nullopt;
  if (bar_) return bar_(stop);
  if (positions_.empty()) return stop * step_;
  return stop ? positions_[size_t(stop) - 1] : 0;
}

std::optional<TabStops::Column> TabStops::ColumnText(int column, std::string_view row, HDC dc) const {
  const std::optional<int> position = PositionOf(column);
  if (!position) return std::nullopt;
  for (int i = 0; i < column; i++) {
    const size_t tab = row.find('\t');
    // Repeated stops have no last column, so the end of the row must end the columns. Otherwise a
    // missing column is just empty.
    if (tab == row.npos && repeat_) return std::nullopt;
    row.remove_prefix(tab == row.npos ? row.size() : tab + 1);
  }

  TEXTMETRIC metrics;
  GetTextMetrics(dc, &metrics);
  const int margin = metrics.tmAveCharWidth / 2;
  const std::optional<int> next = PositionOf(column + 1);
  Column result{std::string(next ? row.substr(0, row.find('\t')) : row), column ? *position : margin};
  if (!next) {
    std::ranges::replace(result.text, '\t', ' ');
    return result;
  }
  const int room = *next - result.position - margin;
  // Text with no tab behind it may run past the next stop unless clipping is on.
  if (result.text.size() == row.size() && !clip_) return result;
  if (GetTextExtent(dc, result.text).cx <= room) return result;
  while (!result.text.empty() && GetTextExtent(dc, result.text + "...").cx > room) result.text.pop_back();
  result.text += "...";
  return result;
}

}  // namespace uikit
