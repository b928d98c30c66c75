/*
 * Joins a text document to its window: creates the bars and the ruler, refills and lays them out
 * for each message, and restores a saved placement. Derived frames supply the bars through
 * CreateBars and FillBars, and the document answers whether the ruler is shown at first or locked.
 */
#include "mailapp/windows/readers/frame_text.h"

#include "mailapp/commands.h"
#include "mailapp/windows/readers/doc_r_text.h"

namespace mailapp {

const MessageMap& FrameText::Messages() {
  static const MessageMap map{FrameKid::Messages(),
                              {
                                  On(WM_CREATE, &FrameText::OnCreate),
                                  OnCommand(command::kDisplayRuler, &FrameText::OnDisplayRuler),
                                  OnUpdate(command::kDisplayRuler, &FrameText::OnUpdateDisplayRuler),
                              }};
  return map;
}

DocRText& FrameText::text_document() const { return static_cast<DocRText&>(*document()); }

int FrameText::OnCreate(CREATESTRUCT& window) {
  is_ruler_shown_ = text_document().ShowsRulerAtFirst();
  // Returning -1 from WM_CREATE makes Windows give up the window, so one missing bar is enough to
  // stop it.
  return FrameKid::OnCreate(window) != -1 && CreateBars() && ruler_.Create(m_hWnd) ? 0 : -1;
}

bool FrameText::DestroyWindow() {
  // The document is told while the window still exists.
  if (m_hWnd && document()) text_document().OnFrameClosing();
  return FrameKid::DestroyWindow();
}

// ---- Layout

void FrameText::InitialLayout() {
  FillBars();
  ShowRuler(true);
  RecalcLayout();
}

// The user's choice wins: a request to show does nothing for a ruler that is switched off.
void FrameText::ShowRuler(bool show) { ShowPart(ruler_, show && is_ruler_shown_); }

void FrameText::OnDisplayRuler() {
  is_ruler_shown_ = !is_ruler_shown_;
  ShowRuler(true);
  RecalcLayout();
}

void FrameText::OnUpdateDisplayRuler(CCmdUI& ui) {
  ui.SetCheck(is_ruler_shown_);
  text_document().EnableIfShown(ui, !text_document().IsRulerLocked());
}

bool FrameText::LoadPlacement(WINDOWPLACEMENT& placement) {
  const ComposeViewState* state = text_document().compose_state();
  if (!state || !state->placement) return FrameKid::LoadPlacement(placement);
  placement.rcNormalPosition = state->placement->rcNormalPosition;
  placement.ptMinPosition = state->placement->ptMinPosition;
  placement.flags = state->placement->flags;
  // The saved show command isn't copied, only reported if it was a minimising one, and never for a
  // posting.
  return !state->for_posting && uikit::IsMinimizing(int(state->placement->showCmd));
}

void FrameText::ShowContextMenu(HWND clicked, POINT screen) {
  if (clicked == m_hWnd || FromHandle<CControlBar>(clicked))
    mailapp::ShowContextMenu(text_document().BarContext(), clicked, screen);
}

}  // namespace mailapp
