/*
 * Draws a LineStore in rows of equal height and lets the user select, copy, save and print it. A
 * change in the store posts a message to the window, which starts a short timer; when that fires,
 * Refresh takes over the new extent, sets the scroll sizes and repaints. Line numbers are the
 * store's own and move on as old lines go, so drawing and hit testing add shown_.first to a row.
 * The selection is two places, anchor_ and caret_, in either order. Printing works from its own
 * copy of the lines, broken to the paper's width.
 */
#include "duvariv/shell/documents/id_view.h"

#include <algorithm>

#include "core/base/text.h"
#include "core/file/saved_file.h"
#include "duvariv/commands.h"
#include "duvariv/messages.h"
#include "duvariv/shell/app/program.h"
#include "duvariv/shell/documents/strings.h"
#include "duvariv/shell/documents/visible_connection_doc.h"
#include "duvariv/shell/frame/menus.h"
#include "duvariv/shell/settings/configuration.h"
#include "platform/base/resources.h"
#include "platform/frame/frame_wnd.h"
#include "platform/frame/print_info.h"
#include "platform/frame/standard_commands.h"
#include "platform/window/clipboard.h"
#include "uikit/settings/appearance_settings.h"
#include "uikit/views/xfile_dialog.h"

namespace duvariv {
namespace {

constexpr unsigned kRefreshTimer = 1;
constexpr int kUsualFontHeight = -12;
constexpr std::string_view kFontKey = "Font";

}  // namespace

const MessageMap& IdView::Messages() {
  static const MessageMap map{LScrollView::Messages(),
                              {
                                  On(msg::kTextChanged, &IdView::OnTextChanged),
                                  On(WM_TIMER, &IdView::OnTimer),
                                  On(WM_KEYDOWN, &IdView::OnKeyDown),
                                  On(WM_DESTROY, &IdView::OnDestroy),
                                  OnCommand(ID_EDIT_COPY, &IdView::OnCopy),
                                  OnUpdate(ID_EDIT_COPY, &IdView::OnUpdateCopy),
                                  OnCommand(ID_EDIT_SELECT_ALL, &IdView::OnSelectAll),
                                  OnCommand(ID_FILE_PRINT, &IdView::OnFilePrint),
                                  OnCommand(ID_FILE_PRINT_PREVIEW, &IdView::OnFilePrintPreview),
                                  OnCommand(command::kSaveLog, &IdView::SaveAsText),
                                  OnCommand(command::kFont, &IdView::OnFont),
                              }};
  return map;
}

void IdView::SetLines(LineStore& lines, std::string title) {
  lines_ = &lines;
  title_ = std::move(title);
  // The notice holds just the window handle and posts, so the view isn't refreshed in the middle
  // of a change to the store.
  lines.SetChangeNotice([window = m_hWnd] { ::PostMessage(window, msg::kTextChanged); });
  const ProfileStore& settings = GetConfiguration().settings();
  LOGFONT font = LoadFontSetting(settings, section_, "", kFontKey, FontKind::kFixed);
  if (settings.GetString(section_, "", kFontKey).empty()) font.lfHeight = kUsualFontHeight;
  SetViewFont(font);
  Refresh();
}

void IdView::OnInitialUpdate() {
  if (auto* document = dynamic_cast<VisibleConnectionDoc*>(GetDocument()))
    SetLines(document->lines(), document->GetTitle());
}

void IdView::OnDestroy() {
  // The store outlives the window, so the notice has to be taken back. With lines_ null, a late
  // refresh or click does nothing.
  if (LineStore* lines = std::exchange(lines_, nullptr)) lines->SetChangeNotice(nullptr);
  LScrollView::OnDestroy();
}

// ---- Following the text

void IdView::OnTextChanged() { SetTimer(kRefreshTimer, kRefreshDelay); }

void IdView::OnTimer(UINT timer) {
  if (timer != kRefreshTimer) return LScrollView::OnTimer(timer);
  // A Windows timer repeats until it is killed, and one refresh covers the changes so far. The
  // next change starts it again.
  KillTimer(kRefreshTimer);
  Refresh();
}

int IdView::TextHeight() const { return static_cast<int>(shown_.last - shown_.first + 1) * cell_.cy; }

SIZE IdView::ContentSize() const { return {static_cast<int>(shown_.widest) * cell_.cx + 2 * kMargin, TextHeight()}; }

void IdView::Refresh() {
  // Setting the scroll sizes and the position can lead back into OnViewSized and OnScrolled. The
  // flag stops a nested refresh, and keeps OnScrolled from taking these moves for the user's.
  // Without lines it isn't set at all, since nothing would clear it.
  if (!lines_ || std::exchange(is_placing_, true)) return;
  lines_->TakeChange();
  const std::int64_t first_before = std::exchange(shown_, lines_->extent()).first;
  // The lines that have gone from the front. With 3 gone and rows of 16 pixels, the position below
  // moves up by 48, so the user keeps seeing the same text.
  const std::int64_t gone = std::min<std::int64_t>(shown_.first - first_before, LineStore::kMostLines);
  POINT place = GetScrollPosition();
  const RECT client = GetClientRect();
  SetScrollSizes(ContentSize(), {client.right / 2, std::max<int>(client.bottom - cell_.cy, cell_.cy)}, cell_);
  place.y = follows_end_ ? ContentSize().cy : place.y - static_cast<int>(gone) * cell_.cy;
  ScrollToPoint(place);
  Invalidate(false);
  is_placing_ = false;
}

void IdView::OnScrolled() {
  // Scrolling up lets go of the end; scrolling back down to it takes it up again.
  if (!is_placing_) follows_end_ = GetClientRectDoc().bottom >= ContentSize().cy;
}

void IdView::OnViewSized(UINT, SIZE) { Refresh(); }

void IdView::OnViewFontChanged() {
  if (const std::optional<TEXTMETRIC> font = MeasureFont())
    cell_ = {std::max(font->tmAveCharWidth, 1), std::max(font->tmHeight + font->tmExternalLeading, 1)};
  Refresh();
}

void IdView::SetTerminalSize(int columns, int rows) {
  CFrameWnd* frame = GetParentFrame();
  const RECT whole = frame->GetWindowRect(), client = GetClientRect();
  const RECT screen = MonitorFromRect(whole).work;
  // The whole window less its client area is what the borders, menu and scroll bars take. To that
  // comes the text: 90 columns of 8 pixels and two margins of 4 need 728. The screen's work area
  // is the limit.
  frame->SetWindowPos(0, 0, 0, std::min(Width(whole) - client.right + columns * cell_.cx + 2 * kMargin, Width(screen)),
                      std::min(Height(whole) - client.bottom + rows * cell_.cy, Height(screen)),
                      SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE);
}

void IdView::OnKeyDown(UINT key, UINT repeat, UINT flags) {
  struct Scroll {
    UINT key, message, code;
  };
  for (const Scroll& scroll : {Scroll{VK_UP, WM_VSCROLL, SB_LINEUP}, Scroll{VK_DOWN, WM_VSCROLL, SB_LINEDOWN},
                               Scroll{VK_PRIOR, WM_VSCROLL, SB_PAGEUP}, Scroll{VK_NEXT, WM_VSCROLL, SB_PAGEDOWN},
                               Scroll{VK_HOME, WM_VSCROLL, SB_TOP}, Scroll{VK_END, WM_VSCROLL, SB_BOTTOM},
                               Scroll{VK_LEFT, WM_HSCROLL, SB_LINEUP}, Scroll{VK_RIGHT, WM_HSCROLL, SB_LINEDOWN}}) {
    if (scroll.key != key) continue;
    // Sent as scroll bar messages, so that keys and scroll bars move the view in the same way.
    SendMessage(scroll.message, scroll.code);
    return;
  }
  LScrollView::OnKeyDown(key, repeat, flags);
}

// ---- Drawing

void IdView::DrawContent(PaintContext& context) {
  SetBkMode(context.dc(), TRANSPARENT);
  if (context.IsPrinting()) return DrawPage(context);
  // Draws the rows that the bounds touch: with rows of 16 pixels, bounds from 40 to 100 give rows
  // 2 to 6. Rows after the last line are drawn too, as blanks, because Invalidate(false) leaves
  // the old pixels for DrawLine to cover.
  for (int row = std::max<int>(context.bounds.top, 0) / cell_.cy; row * cell_.cy < context.bounds.bottom; ++row)
    DrawLine(context, shown_.first + row, row * cell_.cy);
}

void IdView::DrawLine(PaintContext& context, std::int64_t number, int y) {
  const std::string line = lines_ && number <= shown_.last ? lines_->GetLine(number) : "";
  context.SetFillColor(GetSysColor(COLOR_WINDOW));
  context.Fill({context.bounds.left, y, context.bounds.right, y + cell_.cy});
  context.SetTextColor(GetSysColor(COLOR_WINDOWTEXT));
  context.TextOut(kMargin, y, line);

  // Puts the two places in text order, whichever way the user dragged.
  const auto [from, to] = std::minmax(anchor_, caret_);
  if (from == to || number < from.line || number > to.line) return;
  const std::string_view whole = line;
  // With columns 3 to 8 of "hello world" selected, the text is cut to "hello wo" and then loses
  // its first 3 characters, which leaves "lo wo". The limit matters when the line is shorter than
  // the stored column, since substr throws beyond the end.
  const std::size_t start = std::min(number == from.line ? from.column : 0, whole.size());
  const std::string_view selected = whole.substr(0, number == to.line ? to.column : whole.npos).substr(start);
  const int left = kMargin + context.GetTextExtent(whole.substr(0, start)).cx;
  // Half a cell more shows that the line break is selected too, and makes empty lines visible in a
  // selection.
  const int line_end = number < to.line ? cell_.cx / 2 : 0;
  context.SetFillColor(GetSysColor(COLOR_HIGHLIGHT));
  context.Fill({left, y, left + context.GetTextExtent(selected).cx + line_end, y + cell_.cy});
  context.SetTextColor(GetSysColor(COLOR_HIGHLIGHTTEXT));
  context.TextOut(left, y, selected);
}

// ---- Selecting

TextPlace IdView::PlaceAt(POINT point) {
  const std::int64_t number = shown_.first + std::max<int>(point.y, 0) / cell_.cy;
  const std::string line = lines_->GetLine(std::min(number, shown_.last));
  // Below the text, the place is the end of the last line.
  if (number > shown_.last) return {shown_.last, line.size()};
  const DrawContext context = GetDrawContext();
  std::size_t column = 0;
  for (int x = kMargin; column < line.size(); ++column) {
    const int width = context.GetTextExtent(std::string_view(line).substr(column, 1)).cx;
    // The nearer edge of a character wins. With characters 8 pixels wide, x = 15 is past the
    // middle of the first (8) but not of the second (16), so the column is 1.
    if (point.x < x + width / 2) break;
    x += width;
  }
  return {number, column};
}

void IdView::Select(TextPlace anchor, TextPlace caret) {
  anchor_ = anchor;
  caret_ = caret;
  Invalidate(false);
}

void IdView::OnDocLButtonDown(UINT flags, POINT point) {
  if (!lines_) return;
  SetCapture();
  const TextPlace place = PlaceAt(point);
  // With Shift the old anchor stays, and the selection is stretched or shrunk to the new place.
  Select(flags & MK_SHIFT ? anchor_ : place, place);
}

void IdView::OnDocMouseMove(UINT flags, POINT point) {
  if (GetCapture() != m_hWnd || !(flags & MK_LBUTTON)) return;
  const RECT seen = GetClientRectDoc();
  // Scrolls by as much as the pointer is outside the visible part: 30 pixels below the edge scroll
  // by 30, and inside it both differences are 0.
  ScrollBy(
      {point.x - std::clamp(point.x, seen.left, seen.right), point.y - std::clamp(point.y, seen.top, seen.bottom)});
  Select(anchor_, PlaceAt(point));
}

void IdView::OnDocLButtonUp(UINT, POINT) {
  if (GetCapture() == m_hWnd) ReleaseCapture();
}

void IdView::OnSelectAll() {
  // Brings shown_ up to date first, so that lines still waiting for the timer are selected as
  // well.
  Refresh();
  if (lines_) Select({shown_.first, 0}, {shown_.last, lines_->GetLine(shown_.last).size()});
}

std::string IdView::SelectedText() const {
  const auto [from, to] = std::minmax(anchor_, caret_);
  return lines_ ? lines_->GetText(from, to) : "";
}

// ---- Commands

HMENU IdView::MakeContextMenu() const { return MakeTextPopup(); }

LRESULT IdView::DoContextMenu(HWND, POINT screen) {
  const HMENU menu = MakeContextMenu();
  // An x of -1 means that the menu was called from the keyboard; it then opens at the corner of
  // the text. The frame is the owner, so it gets the chosen command.
  TrackPopupMenu(menu, TPM_RIGHTBUTTON, screen.x == -1 ? ClientToScreen({kMargin, kMargin}) : screen,
                 *GetParentFrame());
  DestroyMenu(menu);
  return 0;
}

void IdView::OnCopy() {
  std::string copied = TextToCopy();
  // With nothing to copy, the clipboard keeps what it has.
  if (copied.empty() || !OpenClipboard(m_hWnd)) return;
  EmptyClipboard();
  SetClipboardData(CF_TEXT, std::move(copied));
  CloseClipboard();
}

void IdView::SaveAsText() {
  constexpr int kDigits = 2;
  ProfileFile& settings = GetConfiguration().settings();
  const std::string last_folder = settings.GetString(section_, "", "LogPath");
  XFileDialog dialog(m_hWnd, LoadString(text::kSaveTextTitle), {.types = {kLogFiles, kTextFiles}, .save = true});
  const FileChoice choice =
      dialog.Run({.name = DefaultFileStem(FileStem::kStatus), .folder = last_folder, .digits = kDigits, .ask = true});
  // TextToSave uses lines_ without a test of its own.
  if (choice == FileChoice::kCancelled || !lines_) return;
  settings.SetString(section_, "", "LogPath", dialog.GetFolder());
  settings.Save();
  XFile file;
  SavedFile saved(file);
  if (!saved.Open(dialog.GetPathName(), choice == FileChoice::kAppend ? SaveMode::kAppend : SaveMode::kReplace)) return;
  // Appended text must go after what the file already holds.
  file.SetPosition(XFile::kEnd);
  static_cast<void>(file.WriteString(TextToSave()) && saved.Finish());
}

void IdView::OnFont() {
  LOGFONT font;
  if (!ChooseViewFont(LoadString(text::kTextWindowsFont), true) || !GetObject(GetViewFont(), &font)) return;
  WriteFontSetting(GetConfiguration().settings(), section_, "", kFontKey, font);
  GetConfiguration().settings().Save();
  // The font belongs to the section, so the open views that share the section change together.
  for (CFrameWnd* frame : CFrameWnd::Frames())
    if (auto* view = dynamic_cast<IdView*>(frame->GetActiveView()); view && view->section_ == section_)
      view->SetViewFont(font);
}

// ---- Printing

bool IdView::OnPreparePrinting(CPrintInfo* info) {
  constexpr int kPoints = 9;
  GetObject(GetViewFont(), &print_font_);
  print_font_.lfHeight = kPoints;
  // A width of 0 lets Windows choose the one that suits the new height; the screen font's width
  // would distort the characters.
  print_font_.lfWidth = 0;
  header_lines_ = {title_, "\2"};
  footer_lines_ = {"\2", "\4\1"};
  return lines_ && LScrollView::OnPreparePrinting(info);
}

void IdView::OnPrintFontsReady(PaintContext&) {
  // Never less than 1, or the inner loop below wouldn't advance.
  const auto columns =
      static_cast<std::size_t>(std::max(page().printable.cx / std::max(page().body.tmAveCharWidth, 1), 1));
  const LineStore::Extent extent = lines_->extent();
  printed_.clear();
  for (std::int64_t number = extent.first; number <= extent.last; ++number) {
    const std::string line = lines_->GetLine(number);
    // The test for 0 lets an empty line through once, so blank lines are kept. At 80 columns, a
    // line of 200 characters becomes pieces of 80, 80 and 40.
    for (std::size_t at = 0; at == 0 || at < line.size(); at += columns) printed_.push_back(line.substr(at, columns));
  }
  // An empty last line could cost a page of its own. If it is the sole line, it stays.
  if (printed_.size() > 1 && printed_.back().empty()) printed_.pop_back();
}

// Rounds up: 120 lines at 50 to a page give 119 / 50 + 1 = 3. A page without room for a line gives
// 0 instead of a division by zero.
int IdView::GetPageCount() { return page().lines ? (static_cast<int>(printed_.size()) - 1) / page().lines + 1 : 0; }

bool IdView::PreparePage(HDC dc, CPrintInfo* info) {
  const bool is_settled = LScrollView::PreparePage(dc, info);
  // Pages count from 1, so page 3 with 50 lines to a page starts at index 100.
  first_printed_ = static_cast<std::size_t>(std::max(info->m_nCurPage - 1, 0) * page().lines);
  return is_settled;
}

void IdView::DrawPage(PaintContext& context) {
  context.SetTextColor(0);
  for (int row = 0; row < page().lines && first_printed_ + row < printed_.size(); ++row)
    context.TextOut(0, row * page().body_line, printed_[first_printed_ + row]);
}

}  // namespace duvariv
