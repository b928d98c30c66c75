/*
 * Runs the subject field of a writer's header bar and moves the focus between the bar and the
 * text. Create fills the subject from a kept state or from the document's header, then SetUp lets
 * the derived bar fill the rest. Each edit refreshes the label and the window title and marks the
 * document as changed, while ReadInto carries the subject back into the header. Create has to come
 * first, since it sets the document that the other steps use.
 */
#include "mailapp/windows/writers/header/writer_bar.h"

#include <utility>

#include "mailapp/editor/view/eview.h"
#include "mailapp/editor/view/text_spelling.h"
#include "mailapp/shell/frame/frame_kid.h"
#include "mailapp/windows/writers/doc_w_text.h"
#include "mailapp/windows/writers/strings.h"
#include "platform/base/resources.h"
#include "platform/dialogs/dialog.h"
#include "platform/window/mnemonic.h"

namespace mailapp {

const MessageMap& WriterBar::Messages() {
  static const MessageMap map{HeaderBar::Messages(),
                              {
                                  OnControl(kSubject, EN_CHANGE, &WriterBar::OnSubjectChange),
                                  OnControl(kSubject, EN_SETFOCUS, &WriterBar::OnSubjectFocus),
                              }};
  return map;
}

bool WriterBar::Create(HWND frame, DocWText& document) {
  document_ = &document;
  if (!HeaderBar::Create(frame, table_)) return false;
  OnInitialUpdate();

  const ComposeViewState* state = document.compose_state();
  // SubjectState puts the base and the shown subject first, so a list with fewer than two entries
  // can't be used and the header's subject is taken.
  const bool is_restored = state && state->subject_state.size() >= 2;
  subject_line_ =
      is_restored ? SubjectLine{state->subject_state[0], state->is_reply} : SubjectLine::Of(document.header().subject);
  subject_.SetText(is_restored ? state->subject_state[1] : subject_line_.base);
  subject_.SetReadOnly(document.HasFixedSubject());
  RefreshSubject();
  return SetUp(document.header());
}

// ---- The subject

void WriterBar::RefreshSubject() {
  const std::string shown = subject_.GetWindowText();
  SetDlgItemText(m_hWnd, kSubjectLabel, subject_line_.Label(shown));
  document().SetTitle(shown.empty() ? LoadString(text::kUntitledMessage) : shown);
}

void WriterBar::OnSubjectChange() {
  RefreshSubject();
  document().NoteChange();
  // Typing the base text again passes false, which takes the pending check back.
  if (EView* view = document().view()) view->SetSubjectCheckPending(IsSubjectChanged());
}

void WriterBar::OnSubjectFocus() {
  if (EView* view = document().view(); view && view->spelling()) view->spelling()->OnSubjectFocus();
}

void WriterBar::ReadInto(items::ReplyBuilder& header) {
  header.subject = subject_line_.SubjectForBuilder(subject_.GetWindowText());
}

std::vector<std::string> WriterBar::SubjectState() {
  std::vector<std::string> state = Addressees();
  // The two subjects go ahead of the addressees because Create reads them at 0 and 1.
  state.insert(state.begin(), {subject_line_.base, subject_.GetWindowText()});
  return state;
}

void WriterBar::SetStatusText(std::string_view text) { SetDlgItemText(m_hWnd, kStatus, text); }

// ---- The focus

HWND WriterBar::FirstEmptyField() {
  const bool needs_subject = document().type() != DocRText::Type::kQuoting && !document().HasFixedSubject();
  return needs_subject && subject_.GetWindowText().empty() ? subject_.m_hWnd : 0;
}

void WriterBar::FocusFirstEmptyField() {
  if (const HWND field = FirstEmptyField()) ::SetFocus(field);
}

bool WriterBar::RestoreFocus() {
  // Only the first call picks the field to begin in; later calls return to whatever was remembered
  // since.
  if (!std::exchange(has_had_focus_, true)) RememberFocus(FirstEmptyField());
  return HeaderBar::RestoreFocus();
}

bool FollowAccessKey(CWnd& fields, const MSG& message) {
  if (message.message != WM_SYSCHAR || !fields.IsWindowVisible() || IsChild(fields, message.hwnd)) return false;
  for (HWND control = fields.GetTopWindow(); control; control = ::GetWindow(control, GW_HWNDNEXT)) {
    // The window text of an edit field is what the user typed, not a caption, so an ampersand in
    // it must not count as an access key.
    const bool has_caption = !CWnd::FromHandle<CEdit>(control) && ::IsWindowEnabled(control);
    if (!has_caption || MnemonicOf(::GetWindowText(control)) != ::ToUpper(char(message.wParam))) continue;
    MSG forwarded = message;
    forwarded.hwnd = fields;
    return IsDialogMessage(fields, forwarded);
  }
  return false;
}

bool WriterBar::PreTranslateMessage(const MSG& message) {
  // GetKeyState is negative while a key is down, so only Tab without Shift or Ctrl leaves the bar.
  const bool leaves_bar = message.message == WM_KEYDOWN && message.wParam == VK_TAB && message.hwnd == LastField() &&
                          GetKeyState(VK_SHIFT) >= 0 && GetKeyState(VK_CONTROL) >= 0;
  if (!leaves_bar) return HeaderBar::PreTranslateMessage(message);
  // 0 stands for the text, so the next RestoreFocus doesn't lead back to the last field.
  RememberFocus(0);
  document().frame()->SetFocus();
  return true;
}

}  // namespace mailapp
