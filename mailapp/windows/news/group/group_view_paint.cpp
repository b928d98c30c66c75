// How the row of an article is drawn: the glyphs of its thread, then in its lane its own, its author and its subject.
#include <algorithm>

#include "mailapp/shell/lists/row_painter.h"
#include "mailapp/windows/news/group/group_row.h"
#include "mailapp/windows/news/group/group_view.h"
#include "mailapp/windows/news/group/strings.h"

namespace mailapp {
namespace {

// These have to agree with the columns for clicks: the class at 20 lies left of kClassColumnEnd
// (36), and the other two lie between that and kThreadColumnEnd (85).
constexpr int kAreaX = 20, kBrokenX = 54, kThreadX = 70;
constexpr int kFirstLaneX = 120, kLaneWidth = 20;
constexpr int kMarkOffset = -30, kRequestOffset = -16, kTextOffset = 25;  // from the lane
constexpr int kStubLength = 2;                                            // of a line that passes behind a text

int LaneX(int lane) { return kFirstLaneX + kLaneWidth * lane; }
// In a collapsed thread the row stands in the first lane, whatever lane its article has. An
// article in lane 3 is at 180 when expanded and at 120 when collapsed.
int ItemX(const ItemNode& item) { return LaneX(item.thread->IsCollapsed() ? 0 : item.lane); }

// The style belongs to the lower end of a line, so callers pass the reply and not its parent.
RowPainter::Line LineTo(const ItemNode& item) {
  return item.Is(ItemNode::kBySubject) ? RowPainter::Line::kDotted : RowPainter::Line::kSolid;
}

// The lines of the other lanes, as far as they can be seen.
void DrawThroughLines(RowPainter& painter, const ItemNode& item, int text_left, int text_right) {
  const RECT& bounds = painter.context().bounds;
  // Only lanes within the area to be painted are visited. If that goes from 200 to 300, these are
  // lanes 4 to 9, or fewer if the thread has fewer.
  const int last = std::min((bounds.right - kFirstLaneX) / kLaneWidth, item.thread->LaneCount() - 1);
  for (int lane = std::max((bounds.left - kFirstLaneX) / kLaneWidth, 0); lane <= last; lane++) {
    // The article's own lane is left to DrawOwnLines.
    const ItemNode* target = lane == item.lane ? nullptr : item.thread->LineTarget(lane, item.row);
    if (!target) continue;
    const int x = LaneX(lane);
    // A line that would cross the text is cut down to a stub at either edge of the row, so it can
    // still be followed. With text from 145 to 300, lane 2 (160) gets stubs and lane 10 (320) a
    // full line.
    if (x < text_left || x > text_right) {
      painter.DrawLine(LineTo(*target), {x, painter.top()}, {x, painter.bottom()});
    } else {
      painter.DrawLine(LineTo(*target), {x, painter.top()}, {x, painter.top() + kStubLength});
      painter.DrawLine(LineTo(*target), {x, painter.bottom() - kStubLength}, {x, painter.bottom()});
    }
  }
}

void DrawOwnLines(RowPainter& painter, const ItemNode& item) {
  const int x = LaneX(item.lane), bottom = painter.bottom();
  if (item.parent) painter.DrawLine(LineTo(item), {x, painter.top()}, {x, painter.glyph_top()});
  if (item.children.empty()) return;
  painter.DrawLine(LineTo(*item.children.front()), {x, painter.glyph_top() + RowPainter::kGlyphHeight}, {x, bottom});
  // The bar reaches to the lane of the last child. Each child draws its own piece from the top of
  // its row, and the rows in between carry the line on as a through line.
  painter.DrawLine(RowPainter::Line::kSolid, {x, bottom - 1}, {LaneX(item.children.back()->lane) + 1, bottom - 1});
}

}  // namespace

unsigned GroupView::EmptyTextId() {
  return !list_ ? 0 : list_->IsMailingList() ? text::kNoMessagesInList : text::kNoArticlesInGroup;
}

std::optional<int> GroupView::TextLeft(int row) const {
  const ItemNode* item = ItemAtRow(row);
  // Has to match where PaintRow starts the text.
  return item ? std::optional(ItemX(*item) + kTextOffset) : std::nullopt;
}

void GroupView::PaintRow(RowPainter& painter, int number) {
  const ItemNode* item = ItemAtRow(number);
  if (!item) return;
  const GroupRow row = PrepareRow(*item);
  const int x = ItemX(*item);

  // The texts come first because the lines need to know where they end.
  const int subject_left = painter.DrawText(row.sender, x + kTextOffset, painter.colors().author);
  const int text_right = painter.DrawText(row.subject, subject_left, painter.colors().text);
  if (!item->thread->IsCollapsed()) {
    DrawThroughLines(painter, *item, x + kTextOffset, text_right);
    DrawOwnLines(painter, *item);
  }

  painter.DrawGlyph(row.area, kAreaX);
  if (item->IsThreadHead() && item->Is(ItemNode::kBroken)) painter.DrawGlyph(kGlyphBroken, kBrokenX);
  painter.DrawGlyph(row.thread, kThreadX);
  // Numbers stand on their glyphs and so are drawn after them. For a row that heads no thread,
  // both are still 0 from PrepareRow.
  painter.DrawNumber(row.articles, kThreadX);
  if (item->Is(ItemNode::kMarked)) painter.DrawGlyph(kGlyphMarked, x + kMarkOffset);
  if (item->Is(ItemNode::kThreadRequested)) painter.DrawGlyph(kGlyphThreadRequested, x + kRequestOffset);
  painter.DrawGlyph(row.status, x);
  painter.DrawNumber(row.unread, x);
}

}  // namespace mailapp
