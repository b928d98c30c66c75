/*
 * Puts a TextEngine into a scrolling window: input, painting, printing and program messages arrive
 * here and go on to the engine. The engine exists from OnInitialUpdate until OnDestroy, and
 * AttachText swaps it for one on another text; outside that time the handlers do nothing or fall
 * back to defaults. A print job works on the engine's text, so it is dropped before the engine,
 * and while it exists the layout isn't redone. The keyboard focus is shared with the header bar
 * through the frame, which can claim it back for the bar when the window gets it.
 */
#include "mailapp/editor/view/eview.h"

#include "core/app/window_messages.h"
#include "mailapp/commands.h"
#include "mailapp/drag/drag_data.h"
#include "mailapp/editor/layout/text_print_job.h"
#include "mailapp/editor/model/object_factory.h"
#include "mailapp/editor/view/editor_shell.h"
#include "mailapp/editor/view/engine/text_engine.h"
#include "mailapp/editor/view/ruler/ruler_bar.h"
#include "mailapp/editor/view/text_spelling.h"
#include "mailapp/editor/view/view_document.h"
#include "mailapp/editor/view/view_frame.h"
#include "platform/dialogs/find_replace.h"
#include "platform/frame/frame_wnd.h"
#include "uikit/views/hold_within.h"

namespace mailapp {

namespace {

// WM_CHAR delivers Ctrl with a letter as that letter's place in the alphabet, and G is the
// seventh.
constexpr unsigned kNextAttachmentKey = 7;  // Ctrl+G
// The low two bits of lfPitchAndFamily hold the pitch, the higher ones the family, so the byte
// must be masked before it is compared with VARIABLE_PITCH.
constexpr int kPitchBits = 3;

int views_with_text = 0;  // The find dialog goes with the last one.

}  // namespace

const MessageMap& EView::Messages() {
  // Static, so the map is built once, at the first call. The registered messages get their numbers
  // from the system at run time and can't be constants.
  static const MessageMap map{LScrollView::Messages(),
                              {
                                  On(WM_DESTROY, &EView::OnDestroy),
                                  On(WM_CHAR, &EView::OnChar),
                                  On(WM_KEYDOWN, &EView::OnKeyDown),
                                  On(WM_TIMER, &EView::OnTimer),
                                  On(WM_SETFOCUS, &EView::OnSetFocus),
                                  On(WM_KILLFOCUS, &EView::OnKillFocus),
                                  On(WM_MOUSEACTIVATE, &EView::OnMouseActivate),
                                  On(WM_SETCURSOR, &EView::OnSetCursor),
                                  On(WM_ERASEBKGND, &EView::OnEraseBkgnd),
                                  On(wm::kRefreshText, &EView::OnRefresh),
                                  On(wm::kIdentityChanged, &EView::OnIdentityChanged),
                                  On(wm::kRulerChanged, &EView::OnRulerChanged),
                                  On(wm::kLowMemory, &EView::OnLowMemory),
                                  On(wm::kArticleChanged, &EView::OnListNotice),
                                  On(wm::kItemsChanged, &EView::OnListNotice),
                                  On(wm::kItemChanged, &EView::OnListNotice),
                                  OnRegistered(RegisterWindowMessage("commdlg_FindReplace"), &EView::OnFindReplace),
                                  OnRegistered(RegisterWindowMessage("LarkmoorSpellCheck"), &EView::OnSpellCheck),
                                  OnRegistered(DragDropMessage(), &EView::OnDragDrop),
                              }};
  return map;
}

// ---- Beginning and end

EView::EView() = default;

EView::~EView() {
  if (html_font_) DeleteObject(html_font_);
}

bool EView::PreCreateWindow(CREATESTRUCT& window) {
  // A class name given by the creator is kept. CS_DBLCLKS is needed, or Windows would send a
  // second button press instead of the double click that OnDocLButtonDblClk waits for.
  if (window.class_name.empty())
    window.class_name = AfxRegisterWndClass(CS_DBLCLKS | CS_HREDRAW | CS_VREDRAW, LoadCursor(IDC_IBEAM));
  return LScrollView::PreCreateWindow(window);
}

void EView::OnInitialUpdate() {
  // A second call would replace the engine and count this view twice in views_with_text.
  if (engine_) return;
  DocumentText& shown = document().GetText();
  ViewSettings settings = document().GetViewSettings();
  // Kept apart from the font in use, so that OnIdentityChanged can tell a change of the document's
  // font from a choice the user made in this window.
  given_font_ = settings.font;
  SetViewFont(settings.font);
  html_font_ = CreateFontIndirect(settings.html_font);
  // Before the engine is made, so that it starts with these margins and tab stops.
  if (settings.ruler) settings.ruler->ApplyTo(shown.mutable_ruler());
  AttachHeaderBar(ruler());

  // Balanced in OnDestroy, which counts down only if there is an engine. With two views open,
  // closing one leaves 1 and the find dialog stays; closing the other gives 0 and closes it.
  ++views_with_text;
  engine_ = std::make_unique<TextEngine>(*this, shown, settings.colours);
  engine_->Start(settings.caret);
  frame().InitialLayout();
  engine_->Refresh(TextEngine::Reveal::kWithMargin);
  document().OnViewReady(*this);
  // The focus may have come before there was an engine. OnSetFocus then merely noted it, and the
  // engine is told now.
  if (has_focus_) OnTextFocused();
}

void EView::AttachText(DocumentText& next, AttachOptions options) {
  if (!engine_) return;
  // The scroll position, the ruler and the colours are taken first, as the ruler and the colours
  // are reached through the engine that is about to go. Without keep_scroll_position the new text
  // is shown from its top.
  const POINT position = options.keep_scroll_position ? GetScrollPosition() : POINT{};
  if (options.keep_ruler) next.mutable_ruler() = text().ruler();
  const TextColours colours = engine_->colours();
  print_job_.reset();
  // Reset by itself, since assigning the new engine directly would construct it while the old one
  // was still attached to this view.
  engine_.reset();
  engine_ = std::make_unique<TextEngine>(*this, next, colours);
  engine_->Start(0);
  // After Start, which places the caret at 0 and so mustn't have the last word on the scroll
  // position.
  ScrollToPoint(position);
  // The window keeps the focus throughout, so no WM_SETFOCUS will come to tell the new engine.
  if (has_focus_) OnTextFocused();
}

void EView::OnDestroy() {
  // No engine means that OnInitialUpdate never ran, so nobody was told of this view and it wasn't
  // counted. The shell is told first, while the view can still answer questions about its text.
  if (engine_) {
    GetEditorShell().OnViewDestroyed(*this);
    print_job_.reset();
    engine_.reset();
    if (--views_with_text == 0) GetEditorShell().CloseFind();
    // document() dereferences the pointer, so it has to be tested here.
    if (GetDocument()) document().OnViewDestroyed();
  }
  AttachHeaderBar(nullptr);
  LScrollView::OnDestroy();
}

// ---- What others ask

ViewDocument& EView::document() const { return dynamic_cast<ViewDocument&>(*GetDocument()); }

ViewFrame& EView::frame() const {
  // Stands in for a parent that isn't a ViewFrame, so callers needn't test for null. It is shared
  // by the views without such a frame. The ruler they get from a frame may still be null.
  static ViewFrame plain;
  ViewFrame* const found = dynamic_cast<ViewFrame*>(GetParentFrame());
  return found ? *found : plain;
}

RulerBar* EView::ruler() const { return frame().GetRuler(); }
// Needs an engine: callers test engine_ or HasText() first, as GetUndoLog does before it comes
// here.
DocumentText& EView::text() const { return engine_->text(); }
UndoLog* EView::GetUndoLog() const { return engine_ ? UndoLog::Of(text()) : nullptr; }
TextSpelling* EView::spelling() const { return engine_ ? engine_->spelling() : nullptr; }
bool EView::HasSelection() const { return engine_ && engine_->HasSelection(); }
TextRange EView::GetSelection() const { return engine_ ? engine_->selection() : TextRange{}; }
TextOffset EView::GetCaretOffset() const { return engine_ ? engine_->caret().offset : 0; }
COLORREF EView::GetTextColour() const { return (engine_ ? engine_->colours() : TextColours{}).text; }
COLORREF EView::GetBackgroundColour() const { return (engine_ ? engine_->colours() : TextColours{}).background; }
SIZE EView::GetClientSize() const { return {GetClientRect().right, GetClientRect().bottom}; }
// Half a grid unit, so a grid of 16 gives 8.
int EView::GetLeftMargin() const { return engine_ ? text().ruler().grid() / 2 : 0; }

void EView::SelectRange(TextRange range) {
  // A bare caret is just brought into view with some margin, whereas a selection is centred so
  // that its surroundings show.
  if (engine_)
    engine_->SelectRange(range, range.empty() ? TextEngine::Reveal::kWithMargin : TextEngine::Reveal::kCentred);
}

void EView::Reconfigure() {
  // Skipped while a print job exists, as the layout must not change under it. OnEndPrinting calls
  // this again once the job is gone, which makes up for a skipped call.
  if (engine_ && !print_job_) engine_->Reconfigure();
}

void EView::RefreshAfterPartChange() {
  if (engine_) engine_->Refresh();
}

void EView::ActivatePart(const InlineObject& part, bool scroll_to_top) {
  // An object may belong to a text this view no longer shows, for instance after AttachText; its
  // place would mean nothing in the present one.
  if (engine_ && part.model() == &text()) engine_->GoToObject(part, scroll_to_top);
}

void EView::InsertFile(const std::string& path) {
  if (engine_) engine_->InsertFile(path);
}

void EView::ShowMimeNotice() {
  if (engine_) engine_->ShowMimeNotice();
}

// Through the frame, which offers it to the view and the document too.
void EView::PostCommand(unsigned id) { ::PostMessage(GetParent(), WM_COMMAND, id, 0); }

// Without a spelling checker there is nothing to wait for, and the message may go at once.
bool EView::CheckSpellingBeforeSend() { return !spelling() || spelling()->PostCheck(); }

void EView::PostAfterSpelling() {
  // The document learns of the finished check before the post command arrives. The command is
  // posted, not sent, so it is handled after the present message.
  document().OnSendCheckFinished();
  PostCommand(command::kPost);
}

void EView::ResetSendCheck() {
  if (spelling()) spelling()->ResetSendCheck();
}

void EView::SetSubjectCheckPending(bool pending) {
  if (spelling()) spelling()->SetSubjectPending(pending);
}

// ---- Fonts

LOGFONT EView::GetFontInfo() const {
  LOGFONT font;
  // The stock font stands in when no view font is set, so there is a font to describe in either
  // case.
  GetObject(GetViewFont() ? GetViewFont() : GetStockObject(SYSTEM_FONT), &font);
  return font;
}

HFONT EView::GetTextFont() const {
  // The HTML font replaces a view font that isn't proportional; a proportional one is used for
  // formatted text as it is. For example, 0x31 & 3 is 1, a fixed pitch, and gives html_font_,
  // while 0x22 & 3 is 2, VARIABLE_PITCH, and gives the view font.
  const bool is_proportional = (GetFontInfo().lfPitchAndFamily & kPitchBits) == VARIABLE_PITCH;
  return html_font_ && !is_proportional ? html_font_ : GetViewFont();
}

// A text that is being written keeps its font, since its lines would be broken anew.
void EView::OnIdentityChanged() {
  if (!engine_ || text().settings().writer_text) return;
  const LOGFONT font = document().GetViewSettings().font;
  // Compares the new font with the one the document gave before, not with the one in use. If the
  // document gave A and the user chose B, a notice that still brings A leaves B alone, and one
  // that brings C sets C.
  if (std::exchange(given_font_, font) != font) SetViewFont(font);
}

void EView::OnViewFontChanged() {
  // OnInitialUpdate sets the first font before the engine exists, and there is nothing to lay out
  // then.
  if (!engine_) return;
  Reconfigure();
  engine_->Refresh(TextEngine::Reveal::kWithMargin);
}

// ---- Showing

void EView::DrawContent(uikit::PaintContext& context) {
  if (engine_) return engine_->Paint(context, context.bounds);
  // OnEraseBkgnd claims to have erased the window without doing so, so the area has to be filled
  // here when no engine paints it.
  context.SetFillColor(GetBackgroundColour());
  context.Fill(context.bounds);
}

void EView::OnRefresh() {
  if (engine_) engine_->OnPostedRefresh();
}

void EView::OnScrolled() {
  if (engine_) engine_->OnScrolled();
}

void EView::OnViewSized(UINT kind, SIZE size) {
  // A minimized window reports a size of zero, and the lines mustn't be broken to that width.
  if (engine_ && (kind == SIZE_RESTORED || kind == SIZE_MAXIMIZED)) engine_->ViewResized(size);
}

void EView::ShowRulerFormat() {
  // Carries the text's format to the bar; OnRulerChanged carries it the other way. A frame may
  // have no bar.
  if (RulerBar* const bar = ruler()) bar->SetFormat(text().ruler());
}

void EView::OnRulerChanged() {
  if (engine_ && ruler()) engine_->RulerChanged(ruler()->format());
}

// ---- The keyboard and the mouse

void EView::OnChar(UINT character, UINT repeat, UINT) {
  if (!engine_) return;
  // In a text that can't be edited, a space pages and Ctrl+G looks for the next attachment. If
  // none is found, the character goes to the engine like others.
  if (!engine_->IsWritable()) {
    if (character == ' ') return OnSpaceInReader();
    if (character == kNextAttachmentKey && GetObjectFactory().GoToNextAttachment(*this, text(), GetCaretOffset()))
      return;
  }
  engine_->OnChar(character, repeat);
}

void EView::OnSpaceInReader() {
  // Each step is tried only if the one before it returned false: page on in the text, page an
  // object at its end, leave for the next unread article.
  if (engine_->PageThrough()) return;
  if (text().PageObjectToRecord(kTextEnd)) return engine_->Refresh();
  document().GoToNextUnread();
}

void EView::OnKeyDown(UINT key, UINT, UINT) {
  if (engine_) engine_->OnKeyDown(key);
}

void EView::OnTimer(UINT id) {
  if (engine_) engine_->OnTimer(id);
}

void EView::OnDocMouseMove(UINT keys, POINT at) {
  if (engine_) engine_->OnMouseMove(keys, at);
}

void EView::OnDocLButtonDblClk(UINT keys, POINT at) {
  if (engine_) engine_->OnLButtonDblClk(keys, at);
}

void EView::OnDocLButtonDown(UINT keys, POINT at) {
  if (engine_) engine_->OnLButtonDown(keys, at);
}

void EView::OnDocLButtonUp(UINT, POINT at) {
  if (engine_) engine_->OnLButtonUp(at);
}

void EView::OnDocRButtonDown(UINT, POINT at) {
  if (engine_) engine_->OnRButtonDown(at);
}

bool EView::OnSetCursor(HWND window, UINT hit, UINT message) {
  // The message is 0 when a menu is being entered. That case, child windows and the window's
  // borders get the default cursor.
  if (!engine_ || window != m_hWnd || hit != HTCLIENT || !message) return Default();
  engine_->OnSetCursor(ClientToDoc(ScreenToClient(GetCursorPos())));
  return true;
}

LRESULT EView::DoContextMenu(HWND, POINT screen) {
  // While the mouse is captured, as in a drag, no menu may interrupt.
  if (!engine_ || GetCapture()) return 0;
  // Windows gives the point (-1, -1) when the menu is asked for by key. The engine then gets no
  // point.
  const bool by_key = screen == POINT{-1, -1};
  const HMENU menu = CreatePopupMenu();
  engine_->AppendContextMenu(menu, by_key ? std::nullopt : std::optional(ClientToDoc(ScreenToClient(screen))));
  if (GetMenuItemCount(menu) == 0) document().AppendContextMenu(menu);
  if (by_key) {
    // The menu opens below the place the engine reports, held within the visible part of the
    // document in case that place is scrolled away.
    const RECT caret = engine_->FoundRect();
    screen = uikit::HoldWithin(DocToScreen(GetClientRectDoc()), {caret.left, caret.bottom}).point;
  }
  // Commands go to the parent, as in PostCommand. An empty menu isn't shown, but it is still
  // destroyed below, since it belongs to no window.
  if (GetMenuItemCount(menu) > 0) TrackPopupMenu(menu, TPM_RIGHTBUTTON, screen, GetParent());
  DestroyMenu(menu);
  return 0;
}

// ---- The focus, which the view shares with the header bar

int EView::OnMouseActivate(HWND top, UINT hit, UINT message) {
  // A click from elsewhere is meant for the text. If the frame still remembered the bar,
  // OnSetFocus would hand the focus back to it.
  if (GetFocus() != m_hWnd) frame().ForgetBarFocus();
  return LScrollView::OnMouseActivate(top, hit, message);
}

void EView::OnActivateView(bool activate, CView* activated, CView* deactivated) {
  // When two views change places, both get this call: the one that loses passes false to
  // ShowRuler, the one that gains passes true. Otherwise, if an active view is deactivated, the
  // bar's focus is noted; is_active_ is updated last because this test needs its former value.
  if (activated && deactivated && activated != deactivated)
    frame().ShowRuler(activated == this);
  else if (!activate && is_active_)
    frame().NoteBarFocus();
  LScrollView::OnActivateView(activate, activated, deactivated);
  is_active_ = activate;
}

void EView::OnActivateFrame(UINT state, CFrameWnd*) {
  if (state == WA_INACTIVE) frame().NoteBarFocus();
}

void EView::TakeFocus() {
  if (GetFocus() == m_hWnd) return;
  // Must come before SetFocus, which runs OnSetFocus before it returns.
  frame().ForgetBarFocus();
  SetFocus();
}

void EView::OnSetFocus(HWND) {
  // If the bar takes the focus, has_focus_ stays false, and the WM_KILLFOCUS that follows is
  // ignored in OnKillFocus.
  if (frame().GiveFocusToBar()) return;
  Default();
  has_focus_ = true;
  if (engine_) OnTextFocused();
}

void EView::OnTextFocused() {
  engine_->OnSetFocus();
  GetEditorShell().OnViewFocused(*this, spelling() != nullptr);
  frame().TextViewFocused();
}

void EView::OnKillFocus(HWND next) {
  if (!std::exchange(has_focus_, false)) return;
  Default();
  if (engine_) engine_->OnKillFocus(frame().IsInBar(next));
  GetEditorShell().SetStatusText("");
}

// ---- Messages of the program

LRESULT EView::OnLowMemory(WPARAM objects, LPARAM percent) {
  // A nonzero wparam asks the objects to give up memory, zero asks the undo log.
  if (engine_) objects ? text().ForwardLowMemory(int(percent)) : engine_->undo_log().Trim(int(percent));
  return 0;
}

LRESULT EView::OnListNotice(WPARAM wparam, LPARAM lparam) {
  // Three messages share this handler, so the number is read from the current message.
  if (engine_) document().OnListNotice(GetCurrentMessage().message, wparam, lparam);
  return 0;
}

LRESULT EView::OnFindReplace(WPARAM, LPARAM lparam) {
  if (!engine_) return 0;
  // The find dialog sends its FINDREPLACE. A null lparam means find next, with the options the
  // shell holds.
  if (const auto* const request = reinterpret_cast<const FINDREPLACE*>(lparam)) {
    const DWORD flags = request->Flags;
    engine_->OnFindReplace(flags, {request->lpstrFindWhat, request->lpstrReplaceWith, (flags & FR_DOWN) != 0,
                                   (flags & FR_MATCHCASE) != 0, (flags & FR_WHOLEWORD) != 0});
  } else {
    engine_->OnFindReplace(FR_FINDNEXT, GetEditorShell().GetFindOptions());
  }
  return 0;
}

LRESULT EView::OnSpellCheck(WPARAM recheck, LPARAM) {
  if (spelling()) spelling()->OnSpellCheckMessage(recheck != 0);
  return 0;
}

LRESULT EView::OnDragDrop(WPARAM, LPARAM lparam) {
  DragData* const drag = DragData::FromMessage(lparam);
  // CanEdit also tests for an engine, so it can be used freely below. A query over a text that
  // can't be edited gets 0, too.
  if (!drag || !CanEdit()) return 0;
  const POINT at = ClientToDoc(drag->target_point());
  if (drag->kind() == DragKind::kFiles) {
    if (const std::optional<std::string> path = drag->GetSingleFile()) engine_->InsertFile(*path, at);
  } else if (drag->operation() == DragOperation::kQuery) {
    return kCopyPreferred;
  } else if (drag->operation() == DragOperation::kCopy) {
    if (const CopiedItems* const items = drag->GetText()) engine_->InsertItems(*items, at);
  }
  return 0;
}

// ---- Printing

void EView::OnBeginPrinting(HDC dc, CPrintInfo* info) {
  if (!engine_) return;
  if (info->m_bPreview) GetEditorShell().OnPreview(*this, true);
  // Brings the layout up to date before the job reads the text. Painting then stops, because
  // inline objects are measured for the printer and would be drawn on the screen with those sizes.
  engine_->Refresh();
  engine_->SuspendPainting();
  PrintSettings settings = document().GetPrintSettings();
  if (LOGFONT font; GetObject(GetTextFont(), &font)) settings.formatted_face = font.lfFaceName;
  print_job_ = std::make_unique<TextPrintJob>(dc, text(), std::move(settings), PrintStart{}, this);
  info->SetMaxPage(print_job_->pages().last_page());
}

bool EView::PreparePage(HDC, CPrintInfo* info) {
  // With 3 pages, page 4 clears the flag. If NextCopy then reports another copy, the flag is set
  // again and the result is false, which happens in this case only. A preview shows one copy, so
  // it doesn't ask.
  info->m_bContinuePrinting = print_job_ && info->m_nCurPage <= print_job_->pages().last_page();
  if (!print_job_ || info->m_bContinuePrinting || info->m_bPreview || !NextCopy(info)) return true;
  info->m_bContinuePrinting = true;
  return false;
}

void EView::OnPrint(HDC dc, CPrintInfo* info) {
  if (print_job_) print_job_->PrintPage(dc, info->m_nCurPage);
  NextCopyPage(info);
}

void EView::OnEndPrinting(HDC, CPrintInfo* info) {
  // The job must go first, since Reconfigure does nothing while there is one. Reconfigure then
  // measures the objects for the screen again.
  print_job_.reset();
  Reconfigure();
  if (info->m_bPreview) GetEditorShell().OnPreview(*this, false);
}

}  // namespace mailapp
