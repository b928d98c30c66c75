/*
 * Holds a text's margins, tab stops and change state, and passes questions about its display on to
 * the presenter, if there is one. Without a presenter there are no soft breaks and edits aren't
 * counted. The ruler starts in provisional units derived from the options.
 */
#include "mailapp/editor/model/document_text.h"

#include <utility>

#include "mailapp/editor/model/undo_log.h"

namespace mailapp {
namespace {

constexpr int kDefaultTabColumns = 8;

}  // namespace

DocumentText::DocumentText(Options options) : options_(std::move(options)) {
  // Halved because margins count half characters: a right margin of 144 becomes 8 * 144 / 2 = 576,
  // or 72 characters.
  const int left = kUnmeasuredGrid * options_.left_margin / 2;
  ruler_.Init({.grid = kUnmeasuredGrid,
               .interval = kDefaultTabColumns * kUnmeasuredGrid,
               .left = left,
               .right = kUnmeasuredGrid * options_.right_margin / 2,
               .indent = left});
  AddObserver(changes_);
}

// The counter is a member and is gone before the base class is, so it must be unhooked here.
DocumentText::~DocumentText() { RemoveObserver(changes_); }

void DocumentText::ChangeCounter::OnTextChanged(const TextChange& change) {
  if (text.presenter() && (change.what == TextChange::kContent || change.what == TextChange::kAttributes)) ++count;
}

void DocumentText::SetQuoteMark(std::string text) {
  if (!presenter_) options_.quote_mark = std::move(text);
}

void DocumentText::SetRuler(RulerFormat ruler) {
  ruler_ = std::move(ruler);
  if (presenter_) presenter_->OnRulerChanged();
}

int DocumentText::NextTabColumn(int column) const {
  // Converts half characters to ruler units and back. From column 0 with a grid of 8, the default
  // stop at 64 gives column 16. Without a further stop, a tab is one character wide.
  const RulerMarker stop = ruler_.NextTabAfter(column * ruler_.grid() / 2 + 1);
  return stop ? stop.position * 2 / ruler_.grid() : column + 2;
}

bool DocumentText::IsUnchanged() const {
  const UndoLog* const log = UndoLog::Of(*this);
  // The flag keeps the answer of logs that have ended; a present log must be empty as well.
  return unchanged_ && (!log || log->IsEmpty());
}

bool DocumentText::IsAtLineStart(TextOffset offset) const {
  const std::optional<TextRecord> before = Before(offset);
  return !before || EndsLine(before->type);
}

InlineObject* DocumentText::ObjectAt(POINT point) const {
  for (const auto& object : objects()) {
    const std::optional<RECT> rect = object->GetRect();
    // Right and bottom edges are outside, so of two objects side by side just one is hit.
    if (rect && point.x >= rect->left && point.x < rect->right && point.y >= rect->top && point.y < rect->bottom)
      return object.get();
  }
  return nullptr;
}

void DocumentText::ViewResized(int width, int height) {
  for (const auto& object : objects()) object->OnViewResized(width, height);
}

void DocumentText::ForwardLowMemory(int percent) {
  for (const auto& object : objects()) object->OnLowMemory(percent);
}

std::vector<TextOffset> SoftBreaksOf(const TextModel& text, TextRange range) {
  const auto* const document = dynamic_cast<const DocumentText*>(&text);
  if (!document || !document->presenter()) return {};
  return document->presenter()->SoftBreaks({range.begin, std::min(range.end, text.size())});
}

}  // namespace mailapp
