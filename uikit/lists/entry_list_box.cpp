/*
 * Keeps a list in step with an edit field and searches it by pattern. Typing moves the selection
 * at once; Find runs a search that can be cancelled, then selects the match or says that there is
 * none. The outcome goes into the dialog's flag, on which the command for the next match depends.
 */
#include "uikit/lists/entry_list_box.h"

#include "core/base/busy_cursor.h"
#include "core/base/format.h"
#include "message/body/text_matcher.h"
#include "uikit/dialogs/alerts.h"
#include "uikit/dialogs/progress_box.h"
#include "uikit/lists/strings.h"

namespace uikit {

void EntryListBox::SetEditField(CWnd* dialog, XEdit* edit, bool* found) {
  dialog_ = dialog;
  edit_ = edit;
  found_ = found;
}

void EntryListBox::OnSelectionChanged() {
  if (dialog_) dialog_->UpdateDialogControls(*dialog_, false);
}

void EntryListBox::OnEditChange() {
  // Changes that come before the list has a window are ignored.
  if (!edit_ || !m_hWnd) return;
  SelectByText(edit_->GetText(), true);
  *found_ = false;
  OnSelectionChanged();
}

void EntryListBox::OnUpdateFind(CCmdUI& ui) { ui.Enable(edit_ && !edit_->GetCollapsedText().empty()); }

void EntryListBox::Find(bool from_start) {
  // A search holds the model, so this also keeps a second one from starting inside it.
  if (!edit_ || !model() || model()->IsHeld()) return;
  ForgetTyping();
  *found_ = Search(edit_->GetText(), from_start);
  OnSelectionChanged();
}

bool EntryListBox::Search(const std::string& pattern, bool from_start) {
  const message::TextMatcher matcher(pattern);
  const std::string title = FormatRes(text::kSearchForTitle, pattern);
  bool found;
  {
    // While the hold lasts, Clear is only put off, so the rows stay during the search. It ends
    // before the alert appears.
    const ListModel::Hold hold(*model());
    const core::BusyCursor busy;
    ProgressBox box(GetParent(), GetDefaultAlertOwner(), title, {}, 3);
    const ListModel::Search search{.prefix = matcher.Prefix(),
                                   .matches = [&](const std::string& text) { return matcher.Matches(text); },
                                   .cancelled =
                                       [&](const std::string& text) {
                                         box.SetText(text);
                                         return box.IsCancelled();
                                       }};
    const RowPlace match = model()->SearchNext(search, from_start ? RowPlace{} : FocusPlace());
    box.Finish();
    found = bool(match);
    if (match) SelectAndShow(match);
  }
  if (!found) AlertInfo(GetParent(), title, AlertRequest(from_start ? text::kNoMatches : text::kNoMoreMatches));
  if (!model()->cursor()) Reload();  // the model was cleared meanwhile
  return found;
}

}  // namespace uikit
