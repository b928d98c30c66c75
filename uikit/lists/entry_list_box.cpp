#include "uikit/lists/entry_list_box.h"

#include "core/base/busy_cursor.h"
#include "core/base/format.h"
#include "store/rules/text_matcher.h"
#include "uikit/dialogs/alerts.h"
#include "uikit/dialogs/progress_box.h"

namespace uikit {
namespace {

constexpr unsigned kNoMatches = 27201, kNoMoreMatches = 27202, kSearchTitle = 29825;

}  // namespace

void EntryListBox::SetEditField(CWnd* dialog, XEdit* edit, bool* found) {
  dialog_ = dialog;
  edit_ = edit;
  found_ = found;
}

void EntryListBox::OnSelectionChanged() {
  if (dialog_) dialog_->UpdateDialogControls(*dialog_, false);
}

void EntryListBox::OnEditChange() {
  if (!edit_ || !m_hWnd) return;
  SelectByText(edit_->GetText(), true);
  *found_ = false;
  OnSelectionChanged();
}

void EntryListBox::OnUpdateFind(CCmdUI& ui) { ui.Enable(edit_ && !edit_->GetCollapsedText().empty()); }

void EntryListBox::Find(bool from_start) {
  if (!edit_ || !model() || model()->IsHeld()) return;
  *found_ = Search(edit_->GetText(), from_start);
  OnSelectionChanged();
}

bool EntryListBox::Search(const std::string& pattern, bool from_start) {
  const store::TextMatcher matcher(pattern);
  const std::string title = FormatRes(kSearchTitle, pattern);
  {
    const ListModel::Hold hold(*model());
    const core::BusyCursor busy;
    RowPlace match;
    {
      ProgressBox box(GetParent(), GetDefaultAlertOwner(), title, {}, 3);
      match = model()->SearchNext({.prefix = matcher.Prefix(),
                                   .matches = [&](const std::string& text) { return matcher.Matches(text); },
                                   .cancelled =
                                       [&](const std::string& text) {
                                         box.SetText(text);
                                         return box.IsCancelled();
                                       }},
                                  from_start ? RowPlace{} : FocusPlace());
    }
    if (match) {
      SelectAndShow(match);
      return true;
    }
  }
  AlertInfo(GetParent(), title, AlertRequest(from_start ? kNoMatches : kNoMoreMatches));
  if (!model()->cursor()) Reload();
  return false;
}

}  // namespace uikit
