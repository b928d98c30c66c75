/*
 * Shows one item after another in a window and switches its header lines and raw display. Whatever
 * needs the item read again goes through Reload, which loads it, restores the header lines if
 * wanted, lays out the frame and calls the hooks of the derived class. Showing or hiding headers
 * alone only edits the text in place.
 */
#include "mailapp/windows/readers/doc_reader.h"

#include <utility>

#include "mailapp/commands.h"
#include "mailapp/editor/view/eview.h"
#include "mailapp/windows/readers/frame_text.h"

namespace mailapp {

const MessageMap& DocReader::Messages() {
  static const MessageMap map{DocRText::Messages(),
                              {
                                  OnCommand(command::kDisplayHeader, &DocReader::OnDisplayHeader),
                                  OnUpdate(command::kDisplayHeader, &DocReader::OnUpdateDisplayHeader),
                                  OnCommand(command::kDisplayRawText, &DocReader::OnDisplayRaw),
                                  OnUpdate(command::kDisplayRawText, &DocReader::OnUpdateDisplayRaw),
                              }};
  return map;
}

bool DocReader::ShowCurrentItem(bool with_headers) {
  is_raw_ = false;
  return Reload(with_headers || keeps_headers_);
}

bool DocReader::Reload(bool with_headers) {
  items::StoredItem* item = GetItem();
  ResetQuoteTracking();
  removals_.clear();  // The new parts don't show that they were to be removed.
  const bool is_loaded = item && LoadItem(*item);
  // Freshly loaded text has no header lines yet. The flag must say so first, or the toggle below
  // would delete instead of insert.
  headers_shown_ = false;
  if (is_loaded && (with_headers || is_header_suspect_ || !HasBody())) ToggleHeaderLines();
  ShowNewText();
  if (!is_loaded) return false;
  OnItemLoaded();
  if (auto* window = dynamic_cast<FrameText*>(frame())) window->InitialLayout();
  return true;
}

void DocReader::ToggleHeaderLines() {
  headers_shown_ = !headers_shown_;
  if (headers_shown_)
    text().InsertLines(header_lines(), 0, true);
  else
    text().DeleteFrom(0);
}

void DocReader::OnDisplayHeader() {
  ToggleHeaderLines();
  // Only this command changes the lasting choice; headers that Reload shows by itself don't carry
  // over.
  keeps_headers_ = headers_shown_;
  view()->SelectRange({});
}

void DocReader::OnDisplayRaw() {
  is_raw_ = !is_raw_;
  if (!Reload(headers_shown_)) PostClose();
}

bool DocReader::ApplyAttachmentRemovals() {
  // The marks are taken out before the attempt, so none remain even if storing fails.
  const std::vector<items::RemovedPart> removed = std::exchange(removals_, {});
  return !removed.empty() && GetItem() && RemoveFromStore(removed);
}

bool DocReader::RemoveAttachmentsNow() {
  const Hold hold(*this);
  if (!ApplyAttachmentRemovals()) return false;
  if (!Reload(headers_shown_)) PostClose();
  return true;
}

}  // namespace mailapp
