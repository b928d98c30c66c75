/*
 * Works out where each control of a form goes, from a tree of rows, columns, stacks and frames.
 * Two kinds of question are put to the tree before anything is placed: how small a part can be,
 * and whether it takes a share of spare room. Widths always come before heights, because the
 * height of a control depends on its width. The placer then walks down from the body, dividing
 * each area among the parts and adding a rectangle for each control it reaches. Parts with a place
 * of their own take no room from the others.
 */
#include "outside/skin/arrange.h"

#include <algorithm>
#include <numeric>

#include "outside/skin/controls/text.h"

namespace skin {

namespace {

using Kind = Item::Kind;
using Parts = std::vector<const Item*>;

// Rounds up, so that nothing is cut off: on a grid of 4, 13 would become 16.
constexpr int OnGrid(int pixels) { return (pixels + kGrid - 1) / kGrid * kGrid; }

Parts InFlow(const Item& group) {
  Parts parts;
  for (const Item& part : group.parts)
    if (!part.at) parts.push_back(&part);
  return parts;
}

template <class Measure>
int Largest(const Parts& parts, Measure measure) {
  int largest = 0;
  for (const Item* part : parts) largest = std::max(largest, measure(*part));
  return largest;
}

bool IsAcross(const Item& item) {
  return item.kind == Kind::kRow || item.kind == Kind::kField || item.kind == Kind::kButtons;
}

// A space grows only along its own row or column, so it doesn't make the groups around that grow the other way.
int ShareAcross(const Item& item, bool in_row = true) {
  if (item.width) return 0;
  if (item.share_across) return item.share_across;
  if (item.kind == Kind::kSpace) return in_row;
  if (item.control) return item.control->Fit().grows_across;
  // A group passes on only whether something in it grows, as 0 or 1. A part's share of 3 counts
  // among its neighbours, not outside the group.
  return Largest(InFlow(item), [&](const Item& part) { return ShareAcross(part, IsAcross(item)); }) > 0;
}

int ShareDown(const Item& item, bool in_column = true) {
  if (item.height) return 0;
  if (item.share_down) return item.share_down;
  if (item.kind == Kind::kSpace) return in_column;
  if (item.control) return item.control->Fit().grows_down;
  return Largest(InFlow(item), [&](const Item& part) { return ShareDown(part, !IsAcross(item)); }) > 0;
}

int GapAcross(const Item& row) { return row.gap.value_or(kGap); }

// What belongs together stands closer: a label and what it names, the fields of a form, the choices of a question.
int GapDown(const Item& column, const Item& above, const Item& below) {
  if (column.gap) return *column.gap;
  // A space brings no gap after it, though the part above it may still have one.
  if (above.kind == Kind::kSpace) return 0;
  const auto* text = dynamic_cast<const CTSText*>(above.control);
  const auto is_line = [](const Item& item) {
    return item.kind == Kind::kField || (item.control && item.control->Fit().is_line);
  };
  return (text && text->GetStyle() == CTSText::kLabel) || (is_line(above) && is_line(below)) ? kGrid : kGap;
}

int LeastWidth(const Item& item);

// The widest label of the fields directly in this column. All of them get this width, so that what
// they name lines up.
int LabelWidth(const Item& column) {
  return Largest(InFlow(column),
                 [](const Item& part) { return part.kind == Kind::kField ? LeastWidth(part.parts[0]) : 0; });
}

int LeastWidth(const Item& item) {
  if (item.width) return item.width;
  if (item.control) return OnGrid(item.control->Fit().least.cx);
  const Parts parts = InFlow(item);
  if (item.kind == Kind::kFrame) return LeastWidth(item.parts[0]) + 2 * kGap;
  if (!IsAcross(item)) {
    // A field counts with the widest label of the column, not its own, since that is what it will
    // be given.
    const int labels = LabelWidth(item);
    return Largest(parts, [&](const Item& part) {
      return part.kind == Kind::kField ? labels + kGap + LeastWidth(part.parts[1]) : LeastWidth(part);
    });
  }
  int width = 0;
  // Each button counts as wide as the widest. A gap is added after every part, and the last one is
  // taken off again below.
  for (const Item* part : parts)
    width += (item.kind == Kind::kButtons ? Largest(parts, LeastWidth) : LeastWidth(*part)) + GapAcross(item);
  return parts.empty() ? 0 : width - GapAcross(item);
}

// Parts with a share divide the room that the others leave, but none gets less than its least.
std::vector<int> Divide(int room, std::vector<int> sizes, std::vector<int> shares) {
  // A part whose share would be too small is fixed at its least size, and the rest is divided
  // anew. With room for 100, least sizes 60 and 10 and equal shares, 50 is too little for the
  // first: it keeps 60, and the other gets 40. Each new round has one share less, so this ends.
  for (bool settled = false; !settled;) {
    int left = room, all_shares = std::accumulate(shares.begin(), shares.end(), 0);
    for (size_t i = 0; i < sizes.size(); ++i) left -= shares[i] ? 0 : sizes[i];
    settled = true;
    for (size_t i = 0; i < sizes.size() && settled; ++i)
      if (shares[i] && left * shares[i] / all_shares < sizes[i]) shares[i] = 0, settled = false;
    for (size_t i = 0; i < sizes.size() && settled; ++i) {
      if (!shares[i]) continue;
      // Taking each part off what is left loses no pixel to rounding: 100 among three equal shares
      // gives 33, 33 and 34.
      sizes[i] = left * shares[i] / all_shares;
      left -= sizes[i];
      all_shares -= shares[i];
    }
  }
  return sizes;
}

std::vector<int> WidthsOf(const Item& row, int width, int labels) {
  const Parts parts = InFlow(row);
  if (parts.empty()) return {};
  const int count = int(parts.size()), room = width - GapAcross(row) * (count - 1);
  // Buttons stay equally wide even where there is too little room for the widest.
  if (row.kind == Kind::kButtons) return std::vector(parts.size(), std::min(Largest(parts, LeastWidth), room / count));
  std::vector<int> sizes, shares;
  for (const Item* part : parts) {
    shares.push_back(ShareAcross(*part));
    // A control that grows counts as zero here and may end up narrower than its least width.
    // Groups keep theirs.
    const bool may_shrink = shares.back() && part->control;
    sizes.push_back(may_shrink ? 0 : LeastWidth(*part));
  }
  // The label takes the common width and no share, so only what it names grows.
  if (row.kind == Kind::kField) sizes[0] = std::max(labels, LeastWidth(*parts[0])), shares[0] = 0;
  return Divide(room, std::move(sizes), std::move(shares));
}

// Of a part of a column or stack. Groups span it, so that they can align their own parts.
int WidthWithin(const Item& part, int width) {
  return part.width || (part.control && !ShareAcross(part)) ? std::min(LeastWidth(part), width) : width;
}

// Needs the width the item will really have, so it repeats the division that placing makes.
// `labels` is the label width of the column around and matters only for a field.
int LeastHeight(const Item& item, int width, int labels = 0) {
  if (item.height) return item.height;
  if (item.control) return OnGrid(item.control->HeightFor(width));
  if (item.kind == Kind::kFrame) return LeastHeight(item.parts[0], width - 2 * kGap) + 2 * kGap;
  const Parts parts = InFlow(item);
  const std::vector<int> widths = IsAcross(item) ? WidthsOf(item, width, labels) : std::vector<int>();
  // For the fields directly in this item, unlike `labels`, which is for the item itself.
  const int own_labels = LabelWidth(item);
  int height = 0;
  for (size_t i = 0; i < parts.size(); ++i) {
    const int own = LeastHeight(*parts[i], IsAcross(item) ? widths[i] : WidthWithin(*parts[i], width), own_labels);
    if (item.kind == Kind::kColumn)
      height += own + (i ? GapDown(item, *parts[i - 1], *parts[i]) : 0);
    else
      height = std::max(height, own);
  }
  return height;
}

int Indent(unsigned align, int spare) { return align == DT_RIGHT ? spare : align == DT_CENTER ? spare / 2 : 0; }

class Placer {
 public:
  explicit Placer(Arrangement& result) : result_(result) {}

  void Place(const Item& item, const RECT& area, int labels = 0) {
    if (item.control) return result_.places.push_back({item.control, area});
    if (IsAcross(item)) PlaceAcross(item, area, labels);
    if (item.kind == Kind::kColumn) PlaceDown(item, area);
    // The parts of a stack share one area. Groups get all of it; controls may take less.
    if (item.kind == Kind::kStack)
      for (const Item* part : InFlow(item)) Place(*part, part->control ? Within(*part, area) : area);
    // The content is placed inside, and the second part, around it, gets the whole area. It comes
    // later in the list of places.
    if (item.kind == Kind::kFrame) {
      Place(item.parts[0], InflateRect(area, -kGap, -kGap));
      Place(item.parts[1], area);
    }
    for (const Item& part : item.parts) {
      if (!part.at) continue;
      const int width = LeastWidth(part);
      // Counted from the corner of the form, not of this group.
      Place(part, OffsetRect({0, 0, width, LeastHeight(part, width)}, part.at->x, part.at->y));
    }
  }

 private:
  // A button of a stack is as wide as the stack, so that it is like its neighbours.
  static RECT Within(const Item& part, RECT area) {
    if (part.width) area.right = area.left + part.width;
    if (!ShareDown(part)) area.bottom = area.top + LeastHeight(part, ::Width(area));
    return area;
  }

  void PlaceAcross(const Item& row, const RECT& area, int labels) {
    const Parts parts = InFlow(row);
    const std::vector<int> widths = WidthsOf(row, ::Width(area), labels);
    // The start value is the sum of the gaps, so `used` is the whole row, and the alignment moves
    // it as one.
    const int used = std::accumulate(widths.begin(), widths.end(), GapAcross(row) * (int(parts.size()) - 1));
    int x = area.left + Indent(row.align, ::Width(area) - used);
    // Small parts stand in the middle of the row, or of its first line where a part grows down.
    const bool tall = Largest(parts, [](const Item& part) { return ShareDown(part, false); }) > 0;
    for (size_t i = 0; i < parts.size(); ++i) {
      const Item& part = *parts[i];
      // Groups fill the height, so that they can divide it themselves.
      const bool fills = !part.height && (ShareDown(part, false) || part.kind == Kind::kColumn ||
                                          part.kind == Kind::kFrame || part.kind == Kind::kStack);
      const int height = fills ? ::Height(area) : LeastHeight(part, widths[i]);
      const int line = tall ? std::min(kFieldHeight, ::Height(area)) : ::Height(area);
      // A part of 20 in a line of 40 starts 10 lower. One higher than the line starts at the top
      // instead of above the area.
      const int top = area.top + std::max(line - height, 0) / 2;
      Place(part, {x, top, x + widths[i], top + height});
      x += widths[i] + GapAcross(row);
    }
  }

  void PlaceDown(const Item& column, const RECT& area) {
    const Parts parts = InFlow(column);
    const int labels = LabelWidth(column);
    std::vector<int> heights, shares, gaps;
    for (size_t i = 0; i < parts.size(); ++i) {
      // Measured with the same width and labels as it is placed with below, or wrapped text would
      // get a wrong height.
      heights.push_back(LeastHeight(*parts[i], WidthWithin(*parts[i], ::Width(area)), labels));
      shares.push_back(ShareDown(*parts[i]));
      gaps.push_back(i ? GapDown(column, *parts[i - 1], *parts[i]) : 0);
    }
    // The gaps are taken off first, as they don't grow. Parts without a share keep their least
    // height even if they then reach below the area.
    heights = Divide(::Height(area) - std::accumulate(gaps.begin(), gaps.end(), 0), heights, shares);
    int y = area.top;
    for (size_t i = 0; i < parts.size(); ++i) {
      const int width = WidthWithin(*parts[i], ::Width(area));
      const int x = area.left + Indent(parts[i]->align, ::Width(area) - width);
      y += gaps[i];
      Place(*parts[i], {x, y, x + width, y + heights[i]}, labels);
      y += heights[i];
    }
  }

  Arrangement& result_;
};

}  // namespace

Arrangement Arrange(const Form& form) {
  Arrangement result{form.size, {}};
  SIZE& size = result.size;
  if (form.shape == Form::Shape::kPopup) {
    // A popup's given size is only the least it has. The width must be settled first, since the
    // height is measured with it; other shapes keep their size.
    size.cx = std::max(size.cx, LeastWidth(form.body) + 2 * kMargin);
    size.cy = std::max(size.cy, LeastHeight(form.body, size.cx - 2 * kMargin) + 2 * kMargin);
  }
  Placer(result).Place(form.body, InflateRect({0, 0, size.cx, size.cy}, -kMargin, -kMargin));
  return result;
}

}  // namespace skin
