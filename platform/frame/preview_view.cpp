/*
 * Shows on the screen what a view would print. Show lets the printed view prepare, switches the
 * frame to preview mode, and creates the button bar and this view in it; OnPreviewClose takes all
 * that back and deletes the object. In between, page and zoom changes end in GoTo. PictureOf has
 * the printed view draw a page into a bitmap and keeps it, so painting and scrolling copy finished
 * pictures until the page number, the size or the document changes. The printer's device context
 * in info_ must live as long as pages are drawn or measured.
 */
#include "platform/frame/preview_view.h"

#include <algorithm>
#include <utility>

#include "platform/base/resources.h"
#include "platform/frame/bar_length.h"
#include "platform/frame/frame_wnd.h"
#include "platform/frame/strings.h"
#include "platform/window/bevel.h"
#include "platform/window/mnemonic.h"

namespace {

struct BarButton {
  unsigned id, text;
};
// The order here is the order on the bar from left to right.
constexpr BarButton kButtons[] = {
    {AFX_ID_PREVIEW_PRINT, text::kPreviewPrint},   {AFX_ID_PREVIEW_NEXT, text::kPreviewNext},
    {AFX_ID_PREVIEW_PREV, text::kPreviewPrevious}, {AFX_ID_PREVIEW_NUMPAGE, text::kPreviewTwoPages},
    {AFX_ID_PREVIEW_ZOOMIN, text::kPreviewZoomIn}, {AFX_ID_PREVIEW_ZOOMOUT, text::kPreviewZoomOut},
    {AFX_ID_PREVIEW_CLOSE, text::kPreviewClose},
};

class PreviewBar : public CControlBar {
 public:
  const MessageMap& Messages() override {
    static const MessageMap map{CControlBar::Messages(), {On(WM_SIZE, &PreviewBar::OnSize)}};
    return map;
  }
  bool Make(HWND frame) {
    if (!Create({.style = WS_CHILD | WS_VISIBLE | CBRS_TOP, .parent = frame, .id = AFX_IDW_PREVIEW_BAR})) return false;
    for (const BarButton& button : kButtons) {
      const HWND made = CreateWindowEx({.class_name = "Button",
                                        .name = LoadString(button.text),
                                        .style = WS_CHILD | WS_VISIBLE | WS_TABSTOP,
                                        .parent = m_hWnd,
                                        .id = button.id});
      ::SendMessage(made, WM_SETFONT, WPARAM(GetStockObject(DEFAULT_GUI_FONT)));
    }
    return true;
  }
  void OnSize(UINT, int cx, int) {  // narrower buttons in a narrow frame
    const int count = int(std::size(kButtons)), gap = 4, margin = 6;
    // Seven buttons have six gaps between them, so one gap is added before the division and taken
    // off each share. A width of 500 gives 492 / 7 - 4 = 66, while 640 gives 86, which is cut to
    // 75.
    const int width = std::clamp((cx - 2 * margin + gap) / count - gap, 56, 75);
    for (int i = 0; i < count; i++) {
      const int x = margin + i * (width + gap);
      ::MoveWindow(GetDlgItem(kButtons[i].id), {x, 4, x + width, 27});
    }
  }
  // The buttons reach from 4 to 27, so a height of 31 leaves the same 4 pixels below them as
  // above.
  SIZE CalcFixedLayout(bool, bool) override { return {kStretchedBar, 31 + 2}; }
  void OnUpdateCmdUI(CFrameWnd* frame, bool disable) override { UpdateDialogControls(*frame, disable); }
  bool OnWmCommand(WPARAM wparam, LPARAM) override {
    CFrameWnd* frame = GetParentFrame();
    frame->PostMessage(WM_COMMAND, LOWORD(wparam));  // Close ends this bar
    // The click gave the focus to the button. The view takes it back, so that the paging and
    // scrolling keys go on working.
    if (CView* view = frame->GetActiveView()) view->SetFocus();
    return true;
  }
};

// Replaces the first %1 and the first %2. A mark that the text lacks is passed over, so the text
// for a single page can do with %1.
std::string Fill(unsigned text, int first, int last) {
  std::string result = LoadString(text);
  for (const auto& [mark, value] : {std::pair{"%1", first}, std::pair{"%2", last}})
    if (const size_t at = result.find(mark); at != std::string::npos) result.replace(at, 2, std::to_string(value));
  return result;
}

}  // namespace

const MessageMap& CPreviewView::Messages() {
  static const MessageMap map{CView::Messages(),
                              {
                                  On(WM_ERASEBKGND, &CPreviewView::OnEraseBkgnd),
                                  On(WM_SIZE, &CPreviewView::OnSize),
                                  On(WM_HSCROLL, &CPreviewView::OnScroll),
                                  On(WM_VSCROLL, &CPreviewView::OnScroll),
                                  On(WM_KEYDOWN, &CPreviewView::OnKeyDown),
                                  On(WM_LBUTTONDOWN, &CPreviewView::OnLButtonDown),
                                  OnCommand(AFX_ID_PREVIEW_CLOSE, &CPreviewView::OnPreviewClose),
                                  OnCommand(AFX_ID_PREVIEW_NUMPAGE, &CPreviewView::OnNumPage),
                                  OnCommand(AFX_ID_PREVIEW_NEXT, &CPreviewView::OnNext),
                                  OnCommand(AFX_ID_PREVIEW_PREV, &CPreviewView::OnPrev),
                                  OnCommand(AFX_ID_PREVIEW_PRINT, &CPreviewView::OnPrint),
                                  OnCommand(AFX_ID_PREVIEW_ZOOMIN, &CPreviewView::OnZoomIn),
                                  OnCommand(AFX_ID_PREVIEW_ZOOMOUT, &CPreviewView::OnZoomOut),
                                  OnUpdate(AFX_ID_PREVIEW_NUMPAGE, &CPreviewView::OnUpdateNumPage),
                                  OnUpdate(AFX_ID_PREVIEW_NEXT, &CPreviewView::OnUpdateNext),
                                  OnUpdate(AFX_ID_PREVIEW_PREV, &CPreviewView::OnUpdatePrev),
                                  OnUpdate(AFX_ID_PREVIEW_ZOOMIN, &CPreviewView::OnUpdateZoomIn),
                                  OnUpdate(AFX_ID_PREVIEW_ZOOMOUT, &CPreviewView::OnUpdateZoomOut),
                              }};
  return map;
}

CPreviewView::CPreviewView() { info_.m_bPreview = true; }

// The device context belongs to this object from the moment OnPreparePrinting has put it into
// info_, also when Show gives up.
CPreviewView::~CPreviewView() {
  DropPictures();
  if (info_.m_hDC) DeleteDC(info_.m_hDC);
}

// The object must come from new: it deletes itself here on failure and in OnPreviewClose
// otherwise. After false the caller's pointer is no longer valid. At that point neither the frame
// nor the printed view's OnBeginPrinting has been touched, so there is nothing to undo.
bool CPreviewView::Show(CFrameWnd* frame, CView* printed) {
  frame_ = frame;
  printed_ = printed;
  if (!frame || !printed->OnPreparePrinting(&info_) || !info_.m_hDC) {
    delete this;
    return false;
  }
  info_.m_nCurPage = info_.GetMinPage();
  printed->OnBeginPrinting(info_.m_hDC, &info_);
  // Read back after OnBeginPrinting, which gets info_ by pointer and may have set another page or
  // range.
  page_ = info_.m_nCurPage;
  // 0xFFFF means that the number of pages isn't known. last_page_ is then left alone until
  // PictureOf comes upon the end.
  if (info_.GetMaxPage() != 0xFFFF) last_page_ = info_.GetMaxPage();

  // Noted before SetActiveView below replaces it; OnPreviewClose needs it to return to the old
  // view.
  state_.pViewActiveOld = frame->GetActiveView();
  frame->OnSetPreviewMode(true, &state_);
  auto bar = std::make_unique<PreviewBar>();
  bar->Make(*frame);
  bar_ = std::move(bar);
  CCreateContext context{printed->GetDocument()};
  Create({.style = WS_CHILD | WS_VISIBLE | WS_BORDER | WS_CLIPSIBLINGS,
          .parent = *frame,
          .id = AFX_IDW_PANE_FIRST,
          .parameter = &context});
  // As the frame now has an active view of its own, a CMDIFrameWnd sends commands here and no
  // longer to its active child.
  frame->SetActiveView(this);
  frame->RecalcLayout();
  SetFocus();
  // Comes last because PageSize measures the window, which has its final size only after the
  // layout.
  GoTo(page_);
  return true;
}

void CPreviewView::OnPreviewClose() {
  // A copy for use up to the end, since DestroyWindow deletes this object and its members with it.
  CFrameWnd* frame = frame_;
  printed_->OnEndPrinting(info_.m_hDC, &info_);
  bar_->DestroyWindow();
  // The frame lets go of this view before its window is destroyed, and the old view becomes active
  // only when the preview mode is over.
  frame->SetActiveView(nullptr);
  SetDlgCtrlID(m_hWnd, 0);  // its place is free
  frame->OnSetPreviewMode(false, &state_);
  frame->SetActiveView(state_.pViewActiveOld);
  frame->SetMessageText(LoadString(text::kIdlePrompt));
  frame->RecalcLayout();
  // Read while the object still exists; the focus can be set only after the preview is gone.
  const HWND printed = printed_->m_hWnd;
  DestroyWindow();  // deletes this
  ::SetFocus(printed);
}

void CPreviewView::OnPrint() {
  CFrameWnd* frame = frame_;
  // Closing first makes the old view active again, so the print command sent next reaches it and
  // not the preview. The frame is copied above because this object no longer exists by then.
  OnPreviewClose();
  frame->SendMessage(WM_COMMAND, ID_FILE_PRINT);
}

// ---- Pages

void CPreviewView::DropPictures() {
  // Each slot is emptied before its bitmap is deleted, so PictureOf draws anew and never hands out
  // a dead handle.
  for (Page& page : shown_)
    if (page.picture) DeleteObject(std::exchange(page, {}).picture);
}

// At the first level a page fits the window; at the last it is as large as on paper.
SIZE CPreviewView::PageSize() const {
  const int width = GetDeviceCaps(info_.m_hDC, HORZRES), height = GetDeviceCaps(info_.m_hDC, VERTRES);
  const int dots = GetDeviceCaps(info_.m_hDC, LOGPIXELSX);
  HDC screen = GetDC(0);
  // Converts printer dots to screen pixels by way of inches: 4800 dots at 600 per inch are 8
  // inches, or 768 pixels on a screen with 96 per inch.
  const SIZE whole{width * GetDeviceCaps(screen, LOGPIXELSX) / dots, height * GetDeviceCaps(screen, LOGPIXELSY) / dots};
  ReleaseDC(0, screen);
  // Without the scroll bars, which come and go.
  const RECT window = InflateRect({0, 0, Width(GetWindowRect()), Height(GetWindowRect())}, -2, -2);
  const int margin = 16, count = zoom_ ? 1 : pages_;
  // Each page has a margin on its left, and one more closes the row. Two pages in a width of 832
  // get (832 - 16) / 2 - 16 = 392 each.
  const int free_x = std::max((Width(window) - margin) / count - margin, 1),
            free_y = std::max(Height(window) - 2 * margin, 1);
  // Tries the full height first and falls back to the full width if the page gets too wide. For
  // paper of 4800 by 6400 dots and 392 by 600 free pixels, the height gives a width of 450, so the
  // page becomes 392 by 522.
  SIZE fit{free_y * width / height, free_y};
  if (fit.cx > free_x) fit = {free_x, free_x * height / width};
  // Rounding may give 0 for a very small window, but the bitmap needs at least one pixel each way.
  fit = {std::max(fit.cx, 1), std::max(fit.cy, 1)};
  if (zoom_ == 0) return fit;
  if (zoom_ == 2) return {std::max(whole.cx, fit.cx), std::max(whole.cy, fit.cy)};
  // The middle level is the mean of the two others: 450 by 600 and 768 by 1024 give 609 by 812.
  // Neither zoomed level is ever smaller than the fitted page, even if the window is larger than
  // the paper.
  return {std::max((whole.cx + fit.cx) / 2, fit.cx), std::max((whole.cy + fit.cy) / 2, fit.cy)};
}

// Returns the picture of the page that stands in this slot, counted from page_, or null if there
// is no such page. The slot keeps the bitmap, so callers must not delete it.
HBITMAP CPreviewView::PictureOf(int slot) {
  const int number = page_ + slot;
  const SIZE size = PageSize();
  Page& page = shown_[slot];
  if (page.picture && page.number == number && page.size == size) return page.picture;
  if (page.picture) DeleteObject(std::exchange(page, {}).picture);
  if (last_page_ && number > last_page_) return nullptr;

  info_.m_nCurPage = number;
  // Set anew for each page, because OnPrepareDC answers through this flag whether the page exists.
  // Only then is OnPrint called.
  info_.m_bContinuePrinting = true;
  HDC screen = GetDC(m_hWnd);
  const HBITMAP picture = CreateCompatibleBitmap(screen, size.cx, size.cy);
  ReleaseDC(m_hWnd, screen);
  HDC dc = CreatePreviewDC(info_.m_hDC, picture);
  printed_->OnPrepareDC(dc, &info_);
  const bool exists = info_.m_bContinuePrinting;
  if (exists) {
    info_.m_rectDraw = {0, 0, GetDeviceCaps(dc, HORZRES), GetDeviceCaps(dc, VERTRES)};
    printed_->OnPrint(dc, &info_);
  }
  // The context goes first, since a bitmap can't be deleted while it is selected into one.
  DeleteDC(dc);
  if (!exists) {
    // The end is found by trying. From now on pages beyond it are turned down above without asking
    // the printed view again.
    last_page_ = number - 1;
    DeleteObject(picture);
    return nullptr;
  }
  page = {number, size, picture};
  return picture;
}

void CPreviewView::OnDocumentChanged(CView*, LPARAM, void*) {
  // Page number and size still match after a change of the text, so the check in PictureOf
  // wouldn't notice that the pictures are out of date.
  DropPictures();
  Invalidate(false);
}

void CPreviewView::GoTo(int page) {
  const int before = std::exchange(page_, std::max(page, info_.GetMinPage()));
  // PictureOf may find the end of the document here and set last_page_, which the second half then
  // uses. Going from page 3 to a missing page 4 sets it to 3 and returns to page 3. The first page
  // is kept even if it has no picture.
  if (!PictureOf(0) && page_ > info_.GetMinPage()) page_ = std::max(std::min(before, last_page_), info_.GetMinPage());
  OnDisplayPageNumber(page_, pages_ == 2 && PictureOf(1) ? 2 : 1);
  SetScrollPos(m_hWnd, SB_VERT, 0);
  Invalidate(false);
}

void CPreviewView::Zoom(int zoom) {
  zoom_ = std::clamp(zoom, 0, 2);
  // Only the fitted level has room for two pages. This must be settled before UpdateBars, which
  // measures the page by both values.
  if (zoom_) pages_ = 1;
  UpdateBars();
  GoTo(page_);
}

void CPreviewView::OnNumPage() {
  pages_ = pages_ == 1 ? 2 : 1;
  // Changing the number of pages always goes back to the fitted level.
  zoom_ = 0;
  UpdateBars();
  GoTo(page_);
}

void CPreviewView::OnUpdateNumPage(CCmdUI& ui) {
  // Disabled if the first page is known to be the last one. With two pages shown it stays enabled,
  // so there is a way back to one.
  ui.Enable(pages_ == 2 || last_page_ != info_.GetMinPage());
  ui.SetText(LoadString(pages_ == 1 ? text::kPreviewTwoPages : text::kPreviewOnePage));
}

void CPreviewView::OnDisplayPageNumber(int page, int pages) {
  // The last number is inclusive: page 4 with two pages shown gives 4 and 5.
  frame_->SetMessageText(Fill(pages == 1 ? text::kPreviewPage : text::kPreviewPages, page, page + pages - 1));
}

// ---- The window

void CPreviewView::UpdateBars() {
  const SIZE page = PageSize();
  const int margin = 16;
  // The vertical bar is set first, and the client area is measured again for the horizontal one,
  // because the first bar takes some of its width.
  const auto set = [&](int bar, int needed, int free) {
    const bool show = zoom_ && needed > free;
    ShowScrollBar(m_hWnd, bar, show);
    SCROLLINFO info;
    GetScrollInfo(m_hWnd, bar, &info);
    // The range counts pixels. A page 1024 high needs 1056 with its margins; with 600 free, nMax
    // is 1055, nPage is 600 and the last position is 456.
    info.nMax = show ? needed - 1 : 0;
    info.nPage = show ? unsigned(free) : 0;
    info.nPos = show ? std::clamp(info.nPos, 0, needed - free) : 0;
    SetScrollInfo(m_hWnd, bar, info);
  };
  set(SB_VERT, page.cy + 2 * margin, GetClientRect().bottom);
  set(SB_HORZ, page.cx + 2 * margin, GetClientRect().right);
}

void CPreviewView::OnSize(UINT kind, int cx, int cy) {
  CView::OnSize(kind, cx, cy);
  // Repainting is enough: OnDraw asks PageSize again, and pictures that no longer have the right
  // size are replaced.
  if (info_.m_hDC && kind != SIZE_MINIMIZED) Invalidate(false);
}

void CPreviewView::OnScroll(UINT code, UINT position, HWND) {
  // Both directions share this handler, so the message being handled tells which bar was moved.
  const int bar = GetCurrentMessage().message == WM_VSCROLL ? SB_VERT : SB_HORZ;
  SCROLLINFO info;
  GetScrollInfo(m_hWnd, bar, &info);
  // A page step is one line shorter than the visible part, so a strip of 24 pixels stays in sight:
  // 576 for 600. The end follows from the values in UpdateBars, as in 1055 + 1 - 600 = 456.
  const int line = 24, page = int(info.nPage) - line, end = std::max(info.nMax + 1 - int(info.nPage), 0);
  const int to = code == SB_LINEUP                                   ? info.nPos - line
                 : code == SB_LINEDOWN                               ? info.nPos + line
                 : code == SB_PAGEUP                                 ? info.nPos - page
                 : code == SB_PAGEDOWN                               ? info.nPos + page
                 : code == SB_TOP                                    ? 0
                 : code == SB_BOTTOM                                 ? end
                 : code == SB_THUMBTRACK || code == SB_THUMBPOSITION ? int(position)
                                                                     : info.nPos;
  SetScrollPos(m_hWnd, bar, std::clamp(to, 0, end));
  Invalidate(false);
}

// The underlined letters of the bar's buttons, with Alt or alone.
bool CPreviewView::PreTranslateMessage(const MSG& message) {
  if (message.message != WM_CHAR && message.message != WM_SYSCHAR) return false;
  // Letters of disabled buttons do nothing. The command is posted and not sent, because Close
  // deletes this view, which is still at work on the key.
  for (HWND button = ::GetTopWindow(*bar_); button; button = ::GetWindow(button, GW_HWNDNEXT))
    if (MnemonicOf(::GetWindowText(button)) == ToUpper(char(message.wParam)) && ::IsWindowEnabled(button))
      return PostMessage(WM_COMMAND, ::GetDlgCtrlID(button));
  return false;
}

void CPreviewView::OnKeyDown(UINT key, UINT count, UINT flags) {
  switch (key) {
    case VK_ESCAPE:
      // Posted for the same reason as in PreTranslateMessage: closing at once would delete the
      // object inside its own handler.
      PostMessage(WM_COMMAND, AFX_ID_PREVIEW_CLOSE);
      break;
    case VK_NEXT:
      OnNext();
      break;
    case VK_PRIOR:
      OnPrev();
      break;
    case VK_UP:
    case VK_DOWN:
      SendMessage(WM_VSCROLL, key == VK_UP ? SB_LINEUP : SB_LINEDOWN);
      break;
    case VK_LEFT:
    case VK_RIGHT:
      // The codes for a line up and down have the same values as those for left and right, so
      // OnScroll needs no cases of its own for the horizontal bar.
      SendMessage(WM_HSCROLL, key == VK_LEFT ? SB_LINEUP : SB_LINEDOWN);
      break;
    default:
      CView::OnKeyDown(key, count, flags);
  }
}

// A click zooms in, or back out from the closest level.
void CPreviewView::OnLButtonDown(UINT, POINT) { Zoom(zoom_ == 2 ? 0 : zoom_ + 1); }

void CPreviewView::OnDraw(HDC dc) {
  const RECT client = GetClientRect();
  const SIZE size = PageSize();
  const int count = pages_ == 2 && PictureOf(1) ? 2 : 1, margin = 16, shadow = 3;
  const int total = count * size.cx + (count - 1) * margin;
  // Centers the row if there is room, and otherwise starts at the margin, moved by the scroll
  // position. Two pages of 392 in a width of 900 make 800, so they start at 50 and 458.
  int x = std::max((client.right - total) / 2, margin) - GetScrollPos(m_hWnd, SB_HORZ);
  const int y = std::max((client.bottom - size.cy) / 2, margin) - GetScrollPos(m_hWnd, SB_VERT);
  for (int slot = 0; slot < count; slot++, x += size.cx + margin) {
    const HBITMAP picture = PictureOf(slot);
    if (!picture) continue;
    const RECT page{x, y, x + size.cx, y + size.cy};
    HDC memory = CreateCompatibleDC(dc);
    SelectObject(memory, picture);
    BitBlt(dc, x, y, size.cx, size.cy, memory, 0, 0, SRCCOPY);
    DeleteDC(memory);
    FrameRect(dc, InflateRect(page, 1, 1), GetStockObject(BLACK_BRUSH));
    // The shadow is two strips, one on the right and one below, both set off by 3 pixels so that
    // the page seems to lie above the ground.
    FillRect(dc, {page.right + 1, page.top + shadow, page.right + 1 + shadow, page.bottom + 1 + shadow},
             GetStockObject(BLACK_BRUSH));
    FillRect(dc, {page.left + shadow, page.bottom + 1, page.right + 1, page.bottom + 1 + shadow},
             GetStockObject(BLACK_BRUSH));
    // What is finished is cut out of the clipping region. The fill after the loop then colors only
    // the ground around the pages, so it has to stay last, and the pages don't flicker.
    ExcludeClipRect(dc, InflateRect(page, 1, 1));
    ExcludeClipRect(dc, {page.right + 1, page.top + shadow, page.right + 1 + shadow, page.bottom + 1 + shadow});
    ExcludeClipRect(dc, {page.left + shadow, page.bottom + 1, page.right + 1, page.bottom + 1 + shadow});
  }
  FillRect(dc, client, GetSysColorBrush(COLOR_APPWORKSPACE));
}
