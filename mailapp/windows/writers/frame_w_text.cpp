#include "mailapp/windows/writers/frame_w_text.h"

#include "core/app/window_messages.h"
#include "mailapp/shell/app/app_off.h"
#include "mailapp/windows/readers/strings.h"
#include "mailapp/windows/writers/doc_w_text.h"
#include "mailapp/windows/writers/header/header_form.h"

namespace mailapp {

const MessageMap& FrameWText::Messages() {
  static const MessageMap map{FrameText::Messages(),
                              {
                                  On(WM_WINDOWPOSCHANGED, &FrameWText::OnWindowPosChanged),
                                  On(wm::kPostOrAbandon, &FrameWText::OnPostOrAbandon),
                                  On(wm::kWorkgroupsChanged, &FrameWText::OnWorkgroupsChanged),
                              }};
  return map;
}

DocWText& FrameWText::writer() const { return static_cast<DocWText&>(text_document()); }

bool FrameWText::CreateBars() {
  return owner_bar_.Create(m_hWnd, writer().is_news() ? text::kNewsAccessPane : text::kAccessPane) &&
         header_bar().Create(m_hWnd, writer());
}

void FrameWText::FillBars() { owner_bar_.Fill(writer().ownership(), true); }

// The commands of the Edit menu are meant for the field that has the focus.
bool FrameWText::OnCmdMsg(const Command& command) {
  auto* field = command.code == 0 && IsChild(m_hWnd, GetFocus()) ? FromHandle<uikit::XEdit>(GetFocus()) : nullptr;
  return (field && field->OnCmdMsg(command)) || FrameText::OnCmdMsg(command) || owner_bar_.OnCmdMsg(command);
}

bool FrameWText::PreTranslateMessage(const MSG& message) {
  if (FrameText::PreTranslateMessage(message) || FollowAccessKey(header_bar(), message)) return true;
  auto* const form = dynamic_cast<HeaderForm*>(GetActiveView());
  return form && FollowAccessKey(*form, message);
}

bool FrameWText::IsInBar(HWND window) const {
  return FromHandle<WriterBar>(::GetParent(window)) && IsChild(m_hWnd, window);
}

void FrameWText::TextViewFocused() { writer().CheckMime(); }

void FrameWText::OnSetPreviewMode(bool preview, CPrintPreviewState* state) {
  header_bar().ShowWindow(preview ? SW_HIDE : SW_SHOWNA);
  ForgetBarFocus();
  FrameText::OnSetPreviewMode(preview, state);
}

void FrameWText::OnWindowPosChanged(WINDOWPOS& place) {
  const bool stays = (place.flags & SWP_NOMOVE) && (place.flags & SWP_NOSIZE);
  if (!stays && document() && GetApp().IsRunning()) writer().NoteChange();
  FrameText::OnWindowPosChanged(place);
}

LRESULT FrameWText::OnPostOrAbandon(WPARAM posts, LPARAM) {
  writer().PostOrAbandon(posts ? PostAction::kPostUnasked : PostAction::kAbandon);
  return 0;
}

// The letter may belong to a workgroup that its writer has left.
LRESULT FrameWText::OnWorkgroupsChanged(WPARAM, LPARAM) {
  writer().ownership().owner = GetApp().mail().UsableOwner(writer().ownership().owner);
  FillBars();
  return 0;
}

}  // namespace mailapp
