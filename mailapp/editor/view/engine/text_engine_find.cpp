// What the buttons of the find dialog do in the text.
#include "core/base/busy_cursor.h"
#include "mailapp/commands.h"
#include "mailapp/editor/model/strings.h"
#include "mailapp/editor/view/editor_shell.h"
#include "mailapp/editor/view/engine/strings.h"
#include "mailapp/editor/view/engine/text_engine.h"
#include "mailapp/editor/view/eview.h"
#include "mailapp/editor/view/text_spelling.h"
#include "mailapp/editor/view/view_document.h"
#include "platform/dialogs/find_replace.h"
#include "uikit/dialogs/alerts.h"
#include "uikit/dialogs/xdialog.h"

namespace mailapp {

void TextEngine::OnFindReplace(DWORD flags, const SearchOptions& options) {
  if (spelling_) spelling_->OnFindMessage();
  // The dialog is already closing, so it isn't asked to close again.
  if (flags & FR_DIALOGTERM) return EndFindSession(false);
  // Only replacing needs text that can be written. Finding goes on in text that is just being
  // read.
  if (flags & (FR_REPLACE | FR_REPLACEALL) && !CheckWritable()) return;

  // The user may have changed the replacement since the match was found, but not what to find.
  std::optional<TextMatch> selected = search_ && search_->options().find == options.find ? found_ : std::nullopt;
  // The old match is judged above, before its search is replaced here. A new search starts beyond
  // the selection in its own direction, so that it doesn't find the selected match again.
  if (!search_ || search_->options() != options) {
    search_.emplace(text_, options, options.down ? selection().end : selection().begin);
    found_something_ = selected.has_value();
  }

  if (flags & FR_REPLACEALL) {
    if (!selected) selected = FindNext();
    if (!selected) return NotFound();
    {
      // The block ends the busy cursor and the undo group before the dialog is closed.
      const core::BusyCursor busy;
      const UndoLog::Group group(&undo_log());
      const std::optional<TextRange> last = search_->ReplaceAll(selected);
      MoveCaret(last ? LayoutPoint{last->end} : caret_);
      FinishEdit();
    }
    return EndFindSession(true);
  }

  // MoveCaret forgets the match, so once the user has moved the caret, Replace only finds the next
  // one. Otherwise it replaces the match, puts the caret behind it and then searches on.
  if (flags & FR_REPLACE && selected && selected->is_replaceable) {
    const UndoLog::Group group(&undo_log());
    MoveCaret({search_->Replace(selected->range).end});
    FinishEdit();
  }
  if (const std::optional<TextMatch> match = FindNext()) return SelectFound(*match);
  CancelSelection();
  Refresh();
  NotFound();
}

// What a form feed hides isn't found.
std::optional<TextMatch> TextEngine::FindNext() {
  std::optional<TextMatch> match = search_->FindNext();
  while (match && match->range.end > layout().end()) match = search_->FindNext();
  // Lets NotFound tell a search that has run out from one that never had a match.
  if (match) found_something_ = true;
  return match;
}

void TextEngine::SelectFound(const TextMatch& match) {
  SelectRange(match.range);
  // Has to follow SelectRange, whose caret moves clear found_.
  found_ = match;
  GetEditorShell().EnableReplace(match.is_replaceable && IsWritable());
  if (const HWND dialog = GetEditorShell().GetFindDialog()) uikit::FitWindowToDesktop(dialog, FoundRect());
}

void TextEngine::NotFound() {
  // After at least one match the search ends without a message.
  if (found_something_) return EndFindSession(true);
  uikit::AlertRequest request;
  // The message quotes the search string, so it is built before ClearFindState drops the search.
  request.AppendFormatId(text::kStringNotFoundInText, uikit::kAlertCentered, {}, search_->options().find);
  ClearFindState();
  const HWND dialog = GetEditorShell().GetFindDialog();
  uikit::AlertInfoId(dialog ? dialog : view_.m_hWnd, text::kEditor, request);
}

void TextEngine::ClearFindState() {
  search_.reset();
  found_.reset();
  found_something_ = false;
  GetEditorShell().EnableReplace(false);
}

void TextEngine::EndFindSession(bool close) {
  if (closing_find_) return;  // The dialog that is being closed says so itself.
  // CloseFind can lead back here through OnFindReplace while the dialog goes away. The flag makes
  // that inner call return, and the outer one does the clearing.
  closing_find_ = true;
  if (close) GetEditorShell().CloseFind();
  closing_find_ = false;
  ClearFindState();
  if (view_.document().HoldsItemSearch()) view_.PostCommand(command::kSearchItems);
}

}  // namespace mailapp
