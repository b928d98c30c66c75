/*
 * Supplies a drag with its items, their text and its cursor. Items and text are each made at the
 * first request and then kept, so later questions during the drag get the same answer.
 */
#include "mailapp/shell/lists/item_drag.h"

#include "items/stored_item.h"
#include "mailapp/drag/pictures.h"
#include "mailapp/shell/app/app_off.h"
#include "mailapp/shell/lists/item_text.h"

namespace mailapp {

void ItemDrag::Start(std::shared_ptr<ItemDrag> drag, HWND source, const RECT& rect) {
  Begin(std::move(drag), {.capture = GetApp().main_window(), .source = source, .rect = rect});
}

const ItemPtrs& ItemDrag::items() const {
  if (!items_) items_ = fetch_();
  return *items_;
}

const CopiedItems* ItemDrag::GetText() {
  if (!text_) {
    text_.emplace();
    // Items that are no longer visible are skipped, but one that can't be written ends the text.
    // Since text_ is already set, later calls don't try again.
    for (const ItemPtr& item : items())
      if (item->IsStillVisible() && !WriteItemText(*item, *text_)) break;
  }
  return text_->text.empty() ? nullptr : &*text_;
}

unsigned ItemDrag::CursorFor(DragEffect effect) const {
  const bool several = items().size() > 1, is_mail = kind() == DragKind::kMessages;
  // Over its own source a drag shows the move cursor whatever the effect is, even kNone, so this
  // test comes first.
  if (effect == DragEffect::kMove || IsOverSource()) {
    if (is_mail) return several ? picture::kMoveMessagesCursor : picture::kMoveMessageCursor;
    return several ? picture::kMoveArticlesCursor : picture::kMoveArticleCursor;
  }
  if (effect == DragEffect::kNone) return picture::kNoDropCursor;
  if (!is_mail) return several ? picture::kCopyArticlesCursor : picture::kCopyArticleCursor;
  if (answer() & kStartsMessage) return picture::kStartMessageCursor;
  return several ? picture::kCopyMessagesCursor : picture::kCopyMessageCursor;
}

}  // namespace mailapp
