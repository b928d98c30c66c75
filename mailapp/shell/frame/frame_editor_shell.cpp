/*
 * Answers what the text views ask of the main window by passing it to the main frame, the
 * application object or the shared find state; find and spelling state isn't held here. A view
 * that gets the focus becomes the target of find, and of spelling if it is checked, so that the
 * main frame can send the dialogs' messages on to the right text.
 */
#include "mailapp/shell/frame/frame_editor_shell.h"

#include "mailapp/shell/app/app_off.h"
#include "mailapp/shell/frame/find_replace_dialog.h"
#include "mailapp/shell/frame/frame_kid.h"
#include "mailapp/shell/frame/frame_off.h"

namespace mailapp {

bool FrameEditorShell::IsOvertype() const { return GetApp().IsOvertyping(); }
void FrameEditorShell::SetStatusText(std::string_view text) { frame_.SetStatusText(text); }
core::ProfileFile* FrameEditorShell::GetSettings() { return &GetApp().settings(); }

void FrameEditorShell::OnPreview(CWnd& view, bool begins) {
  // A view outside a document window changes no buttons. When the preview ends, the row of the
  // window's own kind comes back.
  if (const auto* kid = dynamic_cast<FrameKid*>(view.GetParentFrame()))
    frame_.ShowButtonBar(begins ? kMainWindow : kid->kind());
}

void FrameEditorShell::OnViewFocused(CWnd& view, bool checks_spelling) {
  // This comparison has to come before SetFindTarget, after which the new view would already be
  // the target.
  if (frame_.find_target() != view.m_hWnd) EnableReplace(false);  // Nothing was found in this one yet.
  frame_.SetFindTarget(view);
  if (checks_spelling) frame_.SetSpellTarget(view);
}

void FrameEditorShell::OpenFind(CWnd& view) { frame_.OpenFind(view); }
void FrameEditorShell::OpenReplace(CWnd& view) { frame_.OpenReplace(view); }
void FrameEditorShell::CloseFind() { frame_.CloseFind(); }

// The options come from the shared state and not from the dialog, so a search can be repeated
// after the dialog has closed.
SearchOptions FrameEditorShell::GetFindOptions() const {
  const FindDialogState& state = GetFindState();
  return {.find = state.find_text,
          .replacement = state.replace_text,
          .down = (state.flags & FR_DOWN) != 0,
          .match_case = (state.flags & FR_MATCHCASE) != 0,
          .whole_word = (state.flags & FR_WHOLEWORD) != 0};
}

HWND FrameEditorShell::GetFindDialog() const { return frame_.find_dialog() ? frame_.find_dialog()->window() : 0; }

void FrameEditorShell::EnableReplace(bool enable) {
  if (FindReplaceDialog* dialog = frame_.find_dialog()) dialog->EnableReplace(enable);
}

void FrameEditorShell::SetSpellDialog(HWND dialog, HWND view) { frame_.SetSpellDialog(dialog, view); }
void FrameEditorShell::CloseSpellDialog() { frame_.CloseSpellDialog(); }

}  // namespace mailapp
