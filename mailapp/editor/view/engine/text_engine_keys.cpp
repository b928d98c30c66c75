// The caret, the selection, and the keys that move them.
#include <algorithm>

#include "mailapp/editor/model/words.h"
#include "mailapp/editor/view/engine/text_engine.h"
#include "mailapp/editor/view/eview.h"
#include "mailapp/editor/view/text_spelling.h"

namespace mailapp {

namespace {
constexpr unsigned kDelayedCaretMs = 250, kSpellingPauseMs = 3000;
}

// Every change of the caret comes through here and forgets what held only for the old place: the
// rotated text, the wanted column and the found match. Callers that want to keep one of them set
// it again afterwards. An offset past the end is cut to the size of the text.
void TextEngine::MoveCaret(LayoutPoint to, bool extend) {
  if (const auto rotated = std::exchange(rotated_, {})) text_.Rot13(*rotated, true);
  caret_ = {std::min(to.offset, text_.size()), to.at_line_end};
  // The anchor is the fixed end of the selection. Moving it along leaves nothing selected.
  if (!extend) anchor_ = caret_.offset;
  goal_x_.reset();
  caret_at_goal_ = false;
  found_.reset();
}

void TextEngine::MoveCaretByUser(LayoutPoint to, bool extend) {
  const TextOffset from = caret_.offset;
  // The user's caret stops at the end of the layout, which can come before the end of the text.
  MoveCaret({std::min(to.offset, layout().end()), to.at_line_end}, extend);
  if (spelling_) spelling_->OnCaretMoved(from, caret_.offset);
}

void TextEngine::SelectRange(TextRange range, Reveal reveal) {
  MoveCaret({range.begin});
  // The beginning is brought into view first and the end after it, so that both are considered. An
  // empty range needs no second scroll.
  Refresh(reveal);
  MoveCaret({range.end, !range.empty()}, true);
  Refresh(range.empty() ? Reveal::kNo : range.end == kTextEnd ? reveal : std::min(reveal, Reveal::kNearest));
}

RECT TextEngine::FoundRect() {
  const TextRange range = selection();
  // The flag measures the end on the line where the match stops. Without it, a match that ends at
  // a wrap would reach to the start of the next line.
  const LayoutPoint end{range.end, !range.empty()};
  const POINT from = layout().PointFor({range.begin}), to = layout_.PointFor(end);
  // A match over two lines can end to the left of its beginning: from x 300 to x 40 the rectangle
  // runs from 40 to 300.
  return view_.DocToScreen(
      {std::min(from.x, to.x), from.y, std::max(from.x, to.x), layout_.lines()[layout_.LineOf(end)].bottom()});
}

// Steps over the objects that refuse the caret. It stays before one that begins the text.
LayoutPoint TextEngine::CaretPoint(LayoutPoint point, Direction direction) {
  while (!layout().AcceptsCaret(layout_.LineOf(point))) {
    // In the middle of a paragraph the same offset also ends the line above, and the caret can
    // stand there.
    if (!text_.IsAtLineStart(point.offset)) return {point.offset, true};
    // Going back from offset 0 would wrap the unsigned offset.
    if (direction == Direction::kBackward && !point.offset) break;
    point = {direction == Direction::kForward ? point.offset + 1 : point.offset - 1};
  }
  return point;
}

// ---- Keys

void TextEngine::OnKeyDown(unsigned key) {
  if (key == VK_SHIFT || key == VK_CONTROL) return;
  if (key == VK_BACK || key == VK_DELETE) {
    DeleteCharAt(key == VK_BACK ? Direction::kBackward : Direction::kForward);
  } else if (key == VK_ESCAPE) {
    ReleaseCapture();
    CancelSelection();
    Refresh();
  } else {
    Navigate(key, GetKeyState(VK_CONTROL) < 0, GetKeyState(VK_SHIFT) < 0);
  }
  // Setting the timer again starts it over, so it runs out only after three seconds without a key.
  if (spelling_) view_.SetTimer(kSpellingPauseTimer, kSpellingPauseMs);
}

// Where the keys lead that forget the column.
std::optional<LayoutPoint> TextEngine::SidewaysTarget(unsigned key, bool control) {
  // Returns nothing for keys that move up or down by lines or pages, and for keys that don't move
  // the caret. Navigate deals with those.
  const std::size_t line = layout().LineOf(caret_);
  const TextOffset offset = caret_.offset;
  const auto backward = [&](TextOffset to) { return CaretPoint({to}, Direction::kBackward); };
  const auto forward = [&](TextOffset to) { return CaretPoint({std::min(to, layout_.end())}, Direction::kForward); };
  const auto by_pages = [&](int pages) {
    // With Ctrl, the page keys go sideways by the width of the window within the same line: from x
    // 100 with a page of 600, to 700 or to -500.
    return layout_.PositionInLine(line, layout_.PointFor(caret_).x + pages * scroll_.page().cx);
  };
  switch (key) {
    case VK_LEFT:
      return backward(control ? PrevWord(text_, offset) : offset - std::min<TextOffset>(offset, 1));
    case VK_RIGHT: {
      // An offset of 40 can both end one line and begin the next. If the caret is shown at the
      // end, Right keeps 40 and only moves it to the next line's start.
      const bool ends_wrapped_line = line != layout_.LineOf({offset}) && layout_.AcceptsCaret(line + 1);
      return forward(control ? NextWord(text_, offset) : ends_wrapped_line && !HasSelection() ? offset : offset + 1);
    }
    case VK_HOME:
      return LayoutPoint{control ? 0 : layout_.lines()[line].start};
    case VK_END:
      return control ? LayoutPoint{layout_.end()} : layout_.PositionInLine(line, TextLayout::kNoLimit);
  }
  // Up, Down and the page keys without Ctrl fall through to Navigate.
  if (!control) return {};
  switch (key) {
    case VK_UP:
      return backward(ParagraphUp(text_, offset));
    case VK_DOWN:
      return forward(ParagraphDown(text_, offset));
    case VK_PRIOR:
      return by_pages(-1);
    case VK_NEXT:
      return by_pages(1);
  }
  return {};
}

void TextEngine::Navigate(unsigned key, bool control, bool extend) {
  const std::size_t line = layout().LineOf(caret_);
  if (const std::optional<LayoutPoint> target = SidewaysTarget(key, control)) {
    MoveCaretByUser(*target, extend);
  } else if (key == VK_UP) {
    // One pixel above the top of this line lies in the line before it, and its bottom is where the
    // next one begins.
    GoToLine(layout_.LineAt(layout_.lines()[line].top - 1), Direction::kBackward, extend);
  } else if (key == VK_DOWN) {
    GoToLine(layout_.LineAt(layout_.lines()[line].bottom()), Direction::kForward, extend);
    // While the key is held, the caret runs straight down through short lines.
    caret_at_goal_ = true;
    view_.SetTimer(kDelayedCaretTimer, kDelayedCaretMs);
  } else if (key == VK_PRIOR || key == VK_NEXT) {
    const Direction direction = key == VK_PRIOR ? Direction::kBackward : Direction::kForward;
    // Returns early, since TurnReadPage does its own scrolling and refreshing.
    if (!IsWritable()) return TurnReadPage(direction, extend);
    TurnPage(direction, extend);
  } else {
    return;
  }
  Refresh(Reveal::kWithMargin);
}

void TextEngine::GoToLine(std::size_t line, Direction direction, bool extend) {
  // The column is kept from the first vertical move, so a caret that starts at x 300 and passes a
  // line only 80 wide comes back to 300 on the next long one.
  const int x = goal_x_ ? *goal_x_ : layout().PointFor(caret_).x;
  // The last line is never an object's.
  while (!layout().AcceptsCaret(line) && (line || direction == Direction::kForward))
    line = direction == Direction::kForward ? line + 1 : line - 1;
  MoveCaretByUser(layout_.PositionInLine(line, x), extend);
  // Put back because moving the caret has just cleared it.
  goal_x_ = x;
}

// The caret keeps its place in the window.
void TextEngine::TurnPage(Direction direction, bool extend) {
  POINT scroll = ScrollToShow(Reveal::kNearest);
  const int from = layout().PointFor(caret_).y;
  const int height = layout_.lines()[layout_.LineOf(caret_)].height;
  const int to = direction == Direction::kForward ? from + std::max(PageStep(), height) : from - PageStep();
  GoToLine(layout_.LineAt(to), direction, extend);
  // The window scrolls as far as the caret has really moved, which can differ from the step.
  scroll.y += layout().PointFor(caret_).y - from;
  view_.ScrollToPoint(scroll);
}

// Goes on from what is in sight, so that no page of a tall picture is passed over, beside which the caret can't stand.
void TextEngine::TurnReadPage(Direction direction, bool extend) {
  const bool forward = direction == Direction::kForward;
  const RECT shown = view_.GetClientRectDoc();
  const int caret_y = layout().PointFor(caret_).y;
  // A caret out of sight doesn't count. The page is then reckoned from just below the top of the
  // window.
  const int from = caret_y >= shown.top && caret_y < shown.bottom ? caret_y : shown.top + ScrollMargin();
  view_.ScrollToPoint({shown.left, shown.top + (forward ? PageStep() : -PageStep())});
  // Near an end the window moves less than a full step. With only 150 left the caret moves 150
  // too, and when nothing is left it goes to the very end or beginning.
  const int distance = view_.GetScrollPosition().y - shown.top;
  const int to = distance != 0 ? from + distance : forward ? layout_.Extent().cy : 0;
  GoToLine(layout_.LineAt(to), direction, extend);
  Refresh();
}

// Like Page Down, but it ends with the text.
bool TextEngine::PageThrough() {
  const RECT shown = view_.GetClientRectDoc();
  // False tells the caller that the last of the text is already shown or the caret is at its end.
  if (shown.bottom >= layout().Extent().cy || caret_.offset >= layout_.end()) return false;
  view_.ScrollToPoint({shown.left, shown.top + PageStep()});
  // The caret goes to the first line below the top margin, reckoned from where the window really
  // came to rest.
  MoveCaret({layout_.lines()[layout_.LineAt(view_.GetScrollPosition().y + ScrollMargin())].start});
  Refresh();
  return true;
}

}  // namespace mailapp
