/*
 * Keeps the picture of a text in step with its content, its selection and the window.
 * OnTextChanged adjusts the stored offsets and posts a single message, which leads through
 * OnPostedRefresh to Refresh. Refresh brings the lines up to date through layout(), scrolls,
 * passes the dirty rectangle to the window and places the caret. Between refreshes, changed_marks_
 * and painted_selection_ remember what has to be redrawn. Start creates the undo log, so
 * undo_log() must not be used before it.
 */
#include "mailapp/editor/view/engine/text_engine.h"

#include <algorithm>
#include <utility>

#include "core/app/window_messages.h"
#include "mailapp/editor/layout/quote_wrapping.h"
#include "mailapp/editor/layout/text_painter.h"
#include "mailapp/editor/view/editor_shell.h"
#include "mailapp/editor/view/eview.h"
#include "mailapp/editor/view/text_spelling.h"

namespace mailapp {

namespace {
constexpr int kCaretWidth = 2;
constexpr int kMarginLines = 2;
}  // namespace

TextEngine::TextEngine(EView& view, DocumentText& text, const TextColours& colours)
    : view_(view), text_(text), colours_(colours), layout_(text), scroll_(view), caret_sign_(view), capture_(view) {
  text_.AddObserver(*this);
  text_.set_presenter(this);
}

TextEngine::~TextEngine() {
  ReleaseCapture();
  for (const unsigned timer : {kDelayedCaretTimer, kSpellingPauseTimer}) view_.KillTimer(timer);
  caret_sign_.Deactivate();
  spelling_.reset();
  // The answer is taken and stored in the text while the undo log still exists, as the log goes
  // next.
  text_.set_unchanged(text_.IsUnchanged());
  undo_log_.reset();
  text_.DetachObjects();
  text_.set_presenter(nullptr);
  text_.RemoveObserver(*this);
}

void TextEngine::Start(TextOffset caret) {
  caret_.offset = anchor_ = std::min(caret, text_.size());
  text_.AttachObjects(view_);
  if (IsWritable()) {
    uikit::DrawContext context = view_.GetDrawContext();
    // Before the undo log is created, so that this wrapping doesn't become a step that the user
    // can undo.
    WrapQuotedText(text_, context, view_.GetViewFont());
  }
  undo_log_.emplace(text_);
  const SIZE size = view_.GetClientSize();
  text_.ViewResized(size.cx, size.cy);
  Reconfigure();
  scroll_.SetViewSize(view_.GetClientSize());
  if (text_.settings().writer_text) spelling_ = MakeTextSpelling(view_);
}

// ---- Keeping up with the text

void TextEngine::OnTextChanged(const TextChange& change) {
  const auto shift = [&](TextRange& range) { range = {change.Shift(range.begin), change.Shift(range.end)}; };
  if (change.what == TextChange::kContent) {
    caret_.offset = change.Shift(caret_.offset);
    anchor_ = change.Shift(anchor_);
    shift(painted_selection_);
    if (rotated_) shift(*rotated_);
    if (changed_marks_) shift(*changed_marks_);
    found_.reset();
    // The change may have removed the object that these two point to.
    pressed_button_ = nullptr;
    command_object_ = nullptr;
  } else if (change.what == TextChange::kSpellMarks) {
    const TextRange now{change.offset, change.offset + change.inserted}, before = changed_marks_.value_or(now);
    // One range covers all marks since the last refresh: 10 to 14 and then 30 to 35 give 10 to 35.
    changed_marks_ = {std::min(before.begin, now.begin), std::max(before.end, now.end)};
  }
  // However many changes come in a row, one message is posted until OnPostedRefresh clears the
  // flag.
  if (!std::exchange(refresh_posted_, true)) view_.PostMessage(wm::kRefreshText);
}

void TextEngine::OnPostedRefresh() {
  refresh_posted_ = false;
  Refresh();
}

const TextLayout& TextEngine::layout() {
  if (text_.settings().writer_text && text_.has_formats()) {
    // Taking the formats out of a writer's text is not the user's edit, so it is kept out of the
    // undo log.
    const UndoLog::Pause pause(UndoLog::Of(text_));
    text_.RemoveFormats();
  }
  if (layout_.NeedsUpdate()) {
    uikit::DrawContext context = view_.GetDrawContext();
    Invalidate(layout_.Update(context));
  }
  return layout_;
}

std::vector<TextOffset> TextEngine::SoftBreaks(TextRange range) { return layout().SoftBreaks(range); }

void TextEngine::OnRulerChanged() { Reconfigure(); }

void TextEngine::Reconfigure() {
  // Ends SuspendPainting; without this the Refresh below would return at once.
  painting_ = true;
  {
    uikit::DrawContext context = view_.GetDrawContext();
    layout_.Measure(context, {view_.GetViewFont(), view_.GetTextFont()});
  }
  view_.ShowRulerFormat();
  Invalidate({0, TextLayout::kNoLimit});
  scroll_.SetExtent(layout().Extent());
  scroll_.Remeasure();
  Refresh();
}

void TextEngine::SetColours(const TextColours& colours) {
  colours_ = colours;
  view_.Invalidate(false);
}

// ---- Redrawing

void TextEngine::Invalidate(TextLayout::Band band) {
  scroll_.InvalidateRect({0, band.top, TextLayout::kNoLimit, band.bottom});
}

void TextEngine::InvalidateChanges() {
  const auto invalidate = [&](TextOffset a, TextOffset b) {
    if (a != b) Invalidate(layout().BandOf({std::min(a, b), std::max(a, b)}));
  };
  if (const auto marks = std::exchange(changed_marks_, {})) invalidate(marks->begin, marks->end);

  // When both selections hold text, only their ends are compared: going from 5 to 10 to 5 to 14
  // redraws the lines of 10 to 14. When either is empty, each is redrawn whole.
  const TextRange now = selection(), before = std::exchange(painted_selection_, now);
  if (now.empty() || before.empty()) {
    invalidate(now.begin, now.end);
    invalidate(before.begin, before.end);
  } else {
    invalidate(before.begin, now.begin);
    invalidate(before.end, now.end);
  }
}

void TextEngine::UpdateExtent() {
  SIZE extent = layout().Extent();
  // A writer can scroll to the margin before any line reaches it.
  if (IsWritable()) extent.cx = std::max(extent.cx, layout_.WrapWidth() + layout_.char_width());
  scroll_.SetExtent(extent);
  scroll_.Apply(scroll_.GetApplyFlags() & uikit::ScrollLayout::kSizes);
}

void TextEngine::Refresh(Reveal reveal) {
  if (!painting_) return;
  UpdateExtent();
  const TextOffset end = layout().end();
  // The text may have become shorter than the caret or the anchor.
  caret_.offset = std::min(caret_.offset, end);
  anchor_ = std::min(anchor_, end);
  InvalidateChanges();

  if (reveal != Reveal::kNo) view_.ScrollToPoint(ScrollToShow(reveal));
  // Taken after the scrolling, since the conversion to window coordinates depends on the scroll
  // position.
  const RECT dirty = view_.DocToClient(IntersectRect(scroll_.TakeDirtyRect(), view_.GetClientRectDoc()));
  if (!IsRectEmpty(dirty)) view_.InvalidateRect(&dirty, false);
  PlaceCaret();
}

void TextEngine::Paint(uikit::DrawContext& context, const RECT& clip) {
  if (!painting_) return FillSolidRect(context.dc(), context.ToWindow(clip), colours_.background);
  const RECT client = view_.GetClientRectDoc();
  // Comes before layout(), so that whatever this check changes in the text is laid out before it
  // is painted.
  text_.CheckObjectsInBand(client.top, client.bottom, clip.top, clip.bottom);
  const TextLayout& lines = layout();
  TextPainter(context, lines,
              {.colours = colours_,
               .selection = selection(),
               .marks_errors = text_.settings().writer_text,
               .marks_ignored = spelling_ && spelling_->ShowsIgnored(),
               .rule_length = std::max(client.right, lines.Extent().cx),
               .view = &view_})
      .Paint(clip);
}

// ---- Scrolling

int TextEngine::ScrollMargin() const {
  const int line = layout_.line_height();
  // A window 100 high with lines of 16 shows 6 whole lines, which gives 2 lines of margin, or 32.
  // With 3 lines or fewer there is none.
  return line * std::clamp((view_.GetClientSize().cy / line - 2) / 2, 0, kMarginLines);
}

int TextEngine::PageStep() const {
  const int line = layout_.line_height();
  // Part of the old page stays in sight: at a height of 100, lines of 16 and a margin of 32, the
  // step is 3 lines. It is at least one line, so that a tiny window still moves.
  return line * std::max((view_.GetClientSize().cy - ScrollMargin() - line) / line, 1);
}

POINT TextEngine::ScrollToShow(Reveal reveal) {
  const POINT at = layout().PointFor(caret_);
  const SIZE size = view_.GetClientSize();
  POINT scroll = view_.GetScrollPosition();
  if (size.cx <= 0 || size.cy <= 0) return scroll;

  const int column = std::max(scroll_.char_width(), 1);
  // Sideways the view stops at whole columns, rounded so that the caret is inside. With columns of
  // 8, a width of 400 and the caret at 500, the scroll position becomes 112.
  if (at.x < scroll.x)
    scroll.x = at.x / column * column;
  else if (at.x + column > scroll.x + size.cx)
    scroll.x = (at.x + 2 * column - size.cx - 1) / column * column;

  const int margin = reveal == Reveal::kWithMargin ? ScrollMargin() : 0;
  const int bottom = at.y + layout_.lines()[layout_.LineOf(caret_)].height;
  // In the last case the view moves no further than it must. If the line and its margins don't all
  // fit, the top wins, because the minimum is taken last.
  if (reveal == Reveal::kAtTop)
    scroll.y = at.y;
  else if (reveal == Reveal::kCentred)
    scroll.y = at.y - size.cy / 2;
  else
    scroll.y = std::min(std::max(scroll.y, bottom + margin - size.cy), at.y - margin);
  return scroll;
}

void TextEngine::OnScrolled() {
  scroll_.SaveScrollPosition();
  // PlaceCaret would lay out the text in the middle of a scroll; with a layout out of date, the
  // caret waits for the next Refresh.
  if (painting_ && !layout_.NeedsUpdate()) PlaceCaret();
}

void TextEngine::ViewResized(SIZE size) {
  scroll_.SetViewSize(size);
  text_.ViewResized(size.cx, size.cy);
}

// ---- The caret's sign

void TextEngine::PlaceCaret() {
  if (!has_focus_) return;
  const std::size_t line = layout().LineOf(caret_);
  if (HasSelection() || !layout_.AcceptsCaret(line)) return caret_sign_.Hide();
  const int height = layout_.lines()[line].height;
  if (std::exchange(caret_height_, height) != height) caret_sign_.SetSize(kCaretWidth, height);
  POINT at = layout_.PointFor(caret_);
  if (caret_at_goal_ && goal_x_) at.x = *goal_x_;
  caret_sign_.SetPos(at);
  caret_sign_.Show();
}

void TextEngine::OnSetFocus() {
  has_focus_ = true;
  caret_sign_.Activate();
  ClearFindState();
  Refresh();
  if (spelling_) spelling_->OnSetFocus();
}

void TextEngine::OnKillFocus(bool cancel_selection) {
  // Cleared first, so that a Refresh from here on doesn't bring the caret back.
  has_focus_ = false;
  caret_sign_.Deactivate();
  ReleaseCapture();
  if (cancel_selection) CancelSelection();
  if (spelling_) spelling_->OnKillFocus();
  Refresh();
}

void TextEngine::OnTimer(unsigned id) {
  if (id == kAutoScrollTimer) return AutoScrollTick();
  // The auto-scroll timer goes on ticking, but the other two are meant to fire once, and a Windows
  // timer repeats until it is killed.
  view_.KillTimer(id);
  if (id == kDelayedCaretTimer && std::exchange(caret_at_goal_, false)) goal_x_.reset();
  if (id == kSpellingPauseTimer && spelling_) spelling_->OnPause();
  Refresh();
}

}  // namespace mailapp
