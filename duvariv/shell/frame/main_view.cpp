/*
 * Draws the dashboard as rows, each with a lamp, a title, a state, a detail and a failure. Create
 * measures the font to fix the row height and title column, and CalcFixedLayout makes the bar's
 * height from them. Show and DoPaint both take their geometry from RowRect, so a changed row is
 * invalidated exactly where it's drawn.
 */
#include "duvariv/shell/frame/main_view.h"

#include "duvariv/shell/frame/pictures.h"
#include "platform/frame/frame_wnd.h"

namespace duvariv {
namespace {

constexpr unsigned kBarId = AFX_IDW_CONTROLBAR_FIRST + 2;
constexpr int kMargin = 6, kLampSize = 16, kGap = 8;
constexpr COLORREF kFailureColor = RGB(176, 24, 16);

// In the order of DashboardLine::Lamp.
constexpr unsigned kLamps[] = {picture::kLampIdle, picture::kLampReady, picture::kLampBusy, picture::kLampFailed};

}  // namespace

MainView::~MainView() {
  // Only the bold font was made here. The other is a stock object and isn't deleted.
  if (bold_font_) DeleteObject(bold_font_);
}

const MessageMap& MainView::Messages() {
  static const MessageMap map{CControlBar::Messages(), {On(WM_SIZE, &MainView::OnSize)}};
  return map;
}

bool MainView::Create(CFrameWnd& frame) {
  LOGFONT bold;
  GetObject(font_, &bold);
  bold.lfWeight = FW_BOLD;
  bold_font_ = CreateFontIndirect(bold);

  const CClientDC screen(0);
  const HFONT before = SelectObject(screen, bold_font_);
  // The first title sets the column for all rows, so no other should be wider. The bar has no
  // window yet, so the screen's DC does the measuring.
  const SIZE longest = GetTextExtent(screen, lines_.front().title);
  SelectObject(screen, before);
  // The lamp needs at least 18 pixels: text 11 high gives 17 and is raised to 18, text 13 high
  // gives 19.
  row_height_ = std::max<int>(longest.cy + kMargin, kLampSize + 2);
  column_width_ = longest.cx + 2 * kGap;
  return CControlBar::Create({.style = WS_CHILD | WS_VISIBLE | CBRS_TOP, .parent = frame, .id = kBarId});
}

SIZE MainView::CalcFixedLayout(bool, bool) {
  return {INT16_MAX, row_height_ * static_cast<int>(lines_.size()) + 2 * kMargin};
}

RECT MainView::RowRect(std::size_t index) const {
  const int top = kMargin + static_cast<int>(index) * row_height_;
  return {kMargin, top, GetClientRect().right - kMargin, top + row_height_};
}

void MainView::Show(std::vector<DashboardLine> lines) {
  for (std::size_t i = 0; m_hWnd && i < lines.size(); ++i) {
    const RECT row = RowRect(i);
    // The list may not be longer than the one shown, which is read at the same index. Nothing is
    // erased, since DrawRow fills its own background.
    if (lines[i] != lines_[i]) InvalidateRect(&row, false);
  }
  lines_ = std::move(lines);
}

// Texts end in an ellipsis where they are cut.
void MainView::OnSize(UINT kind, int cx, int cy) {
  CControlBar::OnSize(kind, cx, cy);
  Invalidate();
}

void MainView::DoPaint(HDC dc) {
  CControlBar::DoPaint(dc);
  const int saved = SaveDC(dc);
  SetBkMode(dc, TRANSPARENT);
  for (std::size_t i = 0; i < lines_.size(); ++i) DrawRow(dc, lines_[i], RowRect(i));
  RestoreDC(dc, saved);
}

void MainView::DrawRow(HDC dc, const DashboardLine& line, RECT row) const {
  const auto draw = [&](const std::string& text, HFONT font, COLORREF color, int width) {
    SelectObject(dc, font);
    SetTextColor(dc, color);
    if (row.left < row.right) DrawText(dc, text, &row, DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX | DT_END_ELLIPSIS);
    // Zero means the text's own width plus 16 pixels, so an empty detail still moves the failure
    // along by 16.
    row.left += width ? width : GetTextExtent(dc, text).cx + 2 * kGap;
  };
  FillSolidRect(dc, row, GetSysColor(COLOR_BTNFACE));
  DrawIcon(dc, row.left, row.top + (row_height_ - kLampSize) / 2, LoadIcon(kLamps[static_cast<int>(line.lamp)]),
           kLampSize, kLampSize);
  row.left += kLampSize + kMargin;
  const COLORREF usual = GetSysColor(COLOR_BTNTEXT);
  draw(line.title, bold_font_, usual, column_width_);
  draw(line.state, font_, usual, column_width_);
  draw(line.detail, font_, usual, 0);
  draw(line.failure, font_, kFailureColor, 0);
}

}  // namespace duvariv
