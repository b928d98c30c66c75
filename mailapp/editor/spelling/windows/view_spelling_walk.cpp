// The walk of the spelling dialog, and the check before sending.
#include <utility>

#include "core/base/busy_cursor.h"
#include "core/base/prompts.h"
#include "mailapp/editor/model/strings.h"
#include "mailapp/editor/spelling/windows/strings.h"
#include "mailapp/editor/spelling/windows/view_spelling.h"
#include "mailapp/editor/view/editor_shell.h"
#include "mailapp/editor/view/engine/text_engine.h"
#include "mailapp/editor/view/eview.h"
#include "mailapp/editor/view/view_document.h"
#include "platform/base/resources.h"
#include "uikit/mdi/xmdi_child_wnd.h"

namespace mailapp {
namespace {

void Inform(unsigned message) {
  core::GetPrompts().Show(
      {.icon = core::Alert::Icon::kInformation, .title = LoadString(text::kEditor), .lines = {LoadString(message)}});
}

}  // namespace

bool ViewSpelling::ChecksSubject() const {
  return checker_.options().subject_check && view_.document().HasSubjectLine();
}

// The program shares one dialog among its views, so the current one may be serving another view;
// null then, as when none is open.
SpellDialog* ViewSpelling::OwnDialog() const {
  SpellDialog* const dialog = SpellDialog::Current();
  return dialog && dialog->client() == this ? dialog : nullptr;
}

void ViewSpelling::OnCheckSpelling() {
  // SpellPass is still using walk_ and saved_selection_ while in_pass_ is set, and StartWalk would
  // replace both under it.
  if (in_pass_) return;
  // During a walk the selection is the error that is shown.
  const bool of_selection = view_.HasSelection() && !OwnDialog();
  SpellWalk::Plan plan{.start = view_.GetSelection().begin};
  if (of_selection) plan.selection = view_.GetSelection();
  StartWalk(std::move(plan));
  Continue();
}

// Returns true when nothing holds up the sending. False means that an error is on show; Continue
// or SpellDialogClosed then calls PostAfterSpelling once the walk is over. With only the subject
// line left to check, the walk is confined to that.
bool ViewSpelling::PostCheck() {
  const bool checks_text = checker_.options().post_check && send_check_ != SendCheck::kFinished;
  if (!checks_text && !SubjectPending()) return true;
  send_check_ = SendCheck::kRunning;
  StartWalk({.start = kTextEnd, .subject_only = !checks_text, .before_posting = true});
  return !SpellPass();
}

void ViewSpelling::StartWalk(SpellWalk::Plan plan) {
  view_.engine().ClearFindState();
  checker_.CheckSpanNow({});
  // A subject line that the user has been through doesn't hold up the sending.
  if (send_check_ == SendCheck::kRunning ? SubjectPending() : ChecksSubject())
    plan.subject = [this] { return view_.document().GetSubjectText(); };
  // This and the selection are read from the plan before it is moved into the walk below.
  is_subject_pass_ = plan.subject_only;
  const TextOffset caret = view_.GetCaretOffset();
  // Without a selection the caret is kept as an empty range, so that the end of the walk can put
  // it back.
  saved_selection_.emplace(checker_.text(), plan.selection.value_or(TextRange{caret, caret}));
  walk_.emplace(checker_, std::move(plan));
}

// Shows the next error, and returns true; or ends the walk.
bool ViewSpelling::SpellPass() {
  in_pass_ = true;
  std::optional<TextError> error;
  {
    // Lasts for the search alone; the dialog and the messages come up with the normal cursor.
    const core::BusyCursor busy;
    checker_.CheckSpanNow({});
    error = walk_->FindNextWalkError();
  }
  if (error) {
    SelectError(*error);
  } else {
    // EndWalk drops the walk, the saved selection and the dialog, and moves send_check_ on from
    // kRunning, so all that depends on them is worked out first.
    const bool is_quiet = send_check_ == SendCheck::kRunning || walk_->was_cancelled();
    // A walk that was started again from the open dialog may find nothing itself. The open dialog
    // shows that there were errors before, so the user reads that the check has finished, not that
    // there were no errors.
    const bool found_any = walk_->found_any() || OwnDialog();
    const TextRange selection{saved_selection_->begin.offset(), saved_selection_->end.offset()};
    EndWalk();
    if (found_any) view_.SelectRange(selection);
    if (!is_quiet && (found_any || !is_subject_pass_))
      Inform(found_any ? text::kFinishedSpelling : text::kNoSpellingErrors);
  }
  in_pass_ = false;
  return error.has_value();
}

void ViewSpelling::Continue() {
  // Read before the pass, because a pass that finds nothing turns kRunning into kFinished.
  const bool is_sending = send_check_ == SendCheck::kRunning;
  if (!SpellPass() && is_sending) view_.PostAfterSpelling();
}

void ViewSpelling::SelectError(const TextError& error) {
  error_ = error;
  pending_language_.reset();
  ShowCheckedText();
  if (error.in_subject) {
    view_.engine().CancelSelection();
    view_.RefreshAfterPartChange();
    view_.document().SelectSubjectRange(error.range);
  } else {
    view_.SelectRange(error.range);
    ShowLanguage();
  }

  SpellDialog* const dialog = SpellDialog::Open(CWnd::GetSafeOwner(view_));
  if (!dialog) return;
  // The window that had the dialog no longer waits to be sent.
  if (auto* const former = static_cast<ViewSpelling*>(dialog->client()); former && former != this) {
    former->ResetSpellWalk();
    former->ResetSendCheck();
  }
  GetEditorShell().SetSpellDialog(*dialog, view_);
  dialog->ShowError(*this, error, Title(), send_check_ == SendCheck::kRunning);
  uikit::FitWindowToDesktop(*dialog, error.in_subject ? view_.document().SubjectRect() : view_.engine().FoundRect());
  dialog->ShowWindow(SW_SHOW);
  dialog->FocusChangeTo();
  // Last, so that the desktop gives the focus back to the dialog and not to the text.
  if (error.in_subject) Inform(text::kErrorInSubject);
}

void ViewSpelling::EndWalk() {
  if (ChecksSubject()) subject_changed_ = false;
  // PostCheck doesn't check the text again in this state; only a pending subject line can still
  // start a walk.
  if (send_check_ == SendCheck::kRunning) send_check_ = SendCheck::kFinished;
  walk_.reset();
  saved_selection_.reset();
  if (SpellDialog* const dialog = OwnDialog()) {
    // The shell lets go of the window before it is destroyed, so that it isn't left with a dead
    // handle.
    GetEditorShell().SetSpellDialog(0, 0);
    dialog->DestroyWindow();
  }
}

// Gives up the walk but leaves the dialog open with its buttons off. A running pass keeps its
// walk, which it goes on using after the search.
void ViewSpelling::ResetSpellWalk() {
  if (in_pass_ || !walk_) return;
  walk_.reset();
  saved_selection_.reset();
  if (SpellDialog* const dialog = OwnDialog()) dialog->EnableButtons(false);
}

// Whether the error that the dialog shows is still in its place. The subject line, for one, can change unnoticed.
bool ViewSpelling::IsCurrent() const {
  if (!walk_) return false;
  if (!error_.in_subject) return checker_.text().GetString(error_.range) == error_.word;
  const std::string subject = view_.document().GetSubjectText();
  // The length is tested first, since substr throws when it starts beyond the end of a subject
  // that has become shorter.
  return error_.range.end <= subject.size() && subject.substr(error_.range.begin).starts_with(error_.word);
}

// The dialog keeps the keyboard. What is typed after it has closed is for the text that is in front, which an icon
// isn't.
void ViewSpelling::ShowCheckedText() {
  view_.document().ShowText();
  const auto* const frame = CWnd::FromHandle<uikit::XMDIChildWnd>(view_.GetParent());
  if (frame && !frame->IsMinimized()) ::SendMessage(::GetParent(*frame), WM_MDIACTIVATE, *frame);
}

// An empty replacement also takes the spaces before the word. In "a teh b" the range 2 to 5 grows
// to 1 to 5, which leaves "a b". The walk is told of the widened range, so walk_ must exist here.
void ViewSpelling::ReplaceInSubject(TextRange range, const std::string& replacement) {
  const std::string subject = view_.document().GetSubjectText();
  while (replacement.empty() && range.begin > 0 && subject[range.begin - 1] == ' ') --range.begin;
  view_.document().SelectSubjectRange(range);
  view_.document().ReplaceSubjectSelection(replacement);
  walk_->AdjustSubject(range, replacement.size());
}

void ViewSpelling::ChangeFromDialog(const std::string& replacement, bool with_full_stop) {
  if (replacement == error_.word && !with_full_stop) return IgnoreFromDialog();  // else it would be found again
  if (!IsCurrent()) return ResumeFromDialog();
  // The flag counts as one character: a word at 4 to 7 is replaced together with its full stop as
  // 4 to 8.
  const TextRange range{error_.range.begin, error_.range.end + with_full_stop};
  if (error_.in_subject)
    ReplaceInSubject(range, replacement);
  else
    checker_.Change(range, replacement);
  Continue();
}

void ViewSpelling::ChangeAllFromDialog(const std::string& replacement) {
  if (!IsCurrent()) return ResumeFromDialog();
  checker_.ChangeAll(error_, replacement);
  if (ChecksSubject()) {
    const std::string subject = view_.document().GetSubjectText();
    const std::vector<TextRange> places = FindWholeWords(subject, error_.word);
    // From the last place to the first, because a replacement of another length moves everything
    // behind it. The places still to come, and the copy of the subject they were found in, stay
    // right.
    for (auto place = places.rbegin(); place != places.rend(); ++place)
      ReplaceInSubject(*place, ReplacementFor(subject.substr(place->begin, place->size()), error_.word, replacement));
  }
  Continue();
}

void ViewSpelling::IgnoreFromDialog() {
  if (!IsCurrent()) return ResumeFromDialog();
  // Nothing is recorded for an error in the subject line; the walk just goes on past it.
  if (!error_.in_subject) checker_.Ignore(error_.range);
  Continue();
}

void ViewSpelling::IgnoreAllFromDialog(const std::string& word) {
  checker_.IgnoreAll(word);
  Continue();
}

void ViewSpelling::AddFromDialog(const std::string& word, DictionaryId id) {
  // When the word isn't added, the dialog stays at the same error.
  if (checker_.AddToDictionary(word, id)) Continue();
}

void ViewSpelling::OptionsFromDialog(HWND dialog) {
  SpellingOptions(dialog);
  // The options can change what counts as an error, so the walk starts afresh instead of going on.
  ResumeFromDialog();
}

// Starts a new walk of the same kind, for when the shown error is out of date. send_check_ stays
// as it is, so a message that was waiting is still sent at the end.
void ViewSpelling::ResumeFromDialog() {
  if (!is_subject_pass_) return OnCheckSpelling();
  StartWalk({.subject_only = true});
  Continue();
}

// Closing the dialog ends the check but not the sending: a message that was waiting goes out with
// the remaining errors in it. The selection from before the walk isn't restored here, as it is
// when SpellPass reaches the end.
void ViewSpelling::SpellDialogClosed() {
  const bool is_sending = send_check_ == SendCheck::kRunning;
  EndWalk();
  view_.engine().CancelSelection();
  view_.RefreshAfterPartChange();
  if (is_sending) view_.PostAfterSpelling();
}

}  // namespace mailapp
