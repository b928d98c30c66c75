/*
 * Draws a line part inside a band with rules and folded corners, or as a box or divider on paper.
 * GetBand decides which edges and folds appear. BandHeight, Draw and DrawBand must use the same
 * edges and padding, or the contents will not sit between the rules.
 */
#include "mailapp/display/parts/framed_part.h"

#include <algorithm>

#include "mailapp/editor/model/document_text.h"
#include "mailapp/editor/view/eview.h"
#include "mailapp/editor/view/part_button.h"

namespace mailapp {
namespace {

constexpr int kDeepestLevel = 5, kLevelIndent = 50, kMargin = 25;
constexpr int kLargestFold = 22, kHatchStep = 4;
constexpr COLORREF kSelectedBand = RGB(128, 128, 128);

// An edge of the band: the room outside it, and the thickness of its rule.
struct Edge {
  int space, rule;
};
constexpr Edge kOuterEdge{3, 2}, kInnerEdge{1, 1};
constexpr int kPadding = 2;  // within the rules

struct BandPainter {
  void Fill(const RECT& area, COLORREF colour) const { FillSolidRect(context.dc(), context.ToWindow(area), colour); }

  // A corner that is turned down at the left end of an edge. `down` is 1 at the top edge and -1 at the bottom one.
  void Fold(int edge_y, int down, int size) const {
    // Each row moves the crease one pixel to the left, so the single dots line up as diagonal
    // hatching. With size 22, row 10 has its crease at 11 and dots at 11, 15 and 19.
    for (int row = 0; row < size; ++row) {
      const int y = edge_y + down * row, crease = size - 1 - row;
      // Clears the band first, so that what lies left of the crease looks cut away.
      Fill({0, y, size, y + 1}, background);
      for (int x = crease; x < size; x += kHatchStep) Fill({x, y, x + 1, y + 1}, frame);
      // Most rows get only the upright edge of the fold. In the last two, as many as the rule is
      // thick, the line runs from the crease and closes the fold: for size 22, from x = 1 in row
      // 20 and from 0 in row 21.
      Fill({row < size - kOuterEdge.rule ? size - 1 : crease, y, size + 1, y + 1}, frame);
    }
  }

  uikit::DrawContext& context;
  COLORREF frame, background;
};

}  // namespace

bool FramedPart::SetCursor(POINT) {
  SetArrowCursor();
  return true;
}

void FramedPart::SetMetrics(Metrics& metrics) const {
  // Deeper levels share one indent, so that the text isn't pushed off the window: level 2 gives
  // 125, level 5 and beyond 275.
  metrics.margin = std::min(GetLevel(), kDeepestLevel) * kLevelIndent + kMargin;
  // Needs char_width, which Measure sets before it calls this method.
  metrics.gap = std::max(metrics.char_width - 3, 3);
}

int FramedPart::BandHeight() const {
  // A closed band has two outer edges and adds 5 + 5 + 4 = 14; an opening or an end has one inner
  // edge and adds 5 + 2 + 4 = 11.
  const Edge other = GetBand() == Band::kClosed ? kOuterEdge : kInnerEdge;
  return kOuterEdge.space + kOuterEdge.rule + other.space + other.rule + 2 * kPadding;
}

void FramedPart::Draw(uikit::DrawContext& context, POINT origin, bool selected) {
  if (context.IsPrinting())
    return GetBand() == Band::kClosed ? LinePart::Draw(context, origin, selected) : PrintDivider(context, origin);

  DrawBand(context, origin.y, selected);
  const Edge top = GetBand() == Band::kEnd ? kInnerEdge : kOuterEdge;
  const COLORREF colour = SetTextColor(context.dc(), GetSysColor(selected ? COLOR_HIGHLIGHTTEXT : COLOR_BTNTEXT));
  // The contents go over the finished band, 7 below its top, or 4 for an end, whose upper edge is
  // the thin one.
  LinePart::Draw(context, {origin.x, origin.y + top.space + top.rule + kPadding}, selected);
  SetTextColor(context.dc(), colour);
}

void FramedPart::DrawBand(uikit::DrawContext& context, int top, bool selected) const {
  const std::optional<RECT> clip = context.GetClipBox();
  if (!clip) return;
  const BandPainter painter{context, view() ? view()->GetTextColour() : GetSysColor(COLOR_WINDOWTEXT),
                            view() ? view()->GetBackgroundColour() : GetSysColor(COLOR_WINDOW)};
  const COLORREF face = GetSysColor(COLOR_BTNFACE);
  // Where the button face is the selection's grey itself, black keeps a selected band distinct.
  const COLORREF fill = !selected ? face : face == kSelectedBand ? RGB(0, 0, 0) : kSelectedBand;

  const Band band = GetBand();
  const Edge upper = band == Band::kEnd ? kInnerEdge : kOuterEdge;
  const Edge lower = band == Band::kOpening ? kInnerEdge : kOuterEdge;
  const int height = GetSize().cy;
  RECT area{0, top, clip->right, top + height};
  painter.Fill(area, painter.background);
  area.top += upper.space;
  area.bottom -= lower.space;
  // Fills the whole frame; the next fill leaves only the rules of it visible.
  painter.Fill(area, painter.frame);
  painter.Fill({0, area.top + upper.rule, area.right, area.bottom - lower.rule}, fill);

  const int fold = std::min(height / 2, kLargestFold);
  if (band != Band::kEnd) painter.Fold(area.top, 1, fold);
  // A closed band has folds at both ends, so the lower one is halved: a height of 40 gives 20 and
  // 10, which don't meet.
  if (band != Band::kOpening) painter.Fold(area.bottom - 1, -1, band == Band::kEnd ? fold : fold / 2);
}

// The caption in the middle of a rule across the page.
void FramedPart::PrintDivider(uikit::DrawContext& context, POINT origin) const {
  const auto* const document = dynamic_cast<const DocumentText*>(model());
  const SIZE size = GetSize();
  // Without a document the width counts as 0: the indent is then 0 and no rule follows the
  // caption.
  const int page_width = document ? document->EnginePageSize().cx : 0;
  const int indent = std::max((page_width - size.cx) / 2, 0), middle = origin.y + size.cy / 2;
  if (caption().empty()) return PrintRule(context, {origin.x, middle}, {std::max(page_width, origin.x), middle});

  const int start = origin.x + indent, end = start + size.cx;
  PrintRule(context, {origin.x, middle}, {start, middle});
  // Measure has allowed one character's width on either side of the caption, which keeps it clear
  // of the rules.
  context.TextOut(start + metrics().char_width, middle - metrics().text_height / 2, caption());
  if (end < page_width) PrintRule(context, {end, middle}, {page_width, middle});
}

}  // namespace mailapp
