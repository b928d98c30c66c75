#include "outside/skin/controls/list_box.h"

#include "outside/skin/dialog.h"
#include "outside/skin/drawing.h"
#include "outside/skin/markup.h"
#include "outside/skin/pictures.h"
#include "platform/base/letters.h"
#include "platform/controls/control.h"
#include "platform/window/input_clock.h"
#include "platform/window/mouse_wheel.h"

using namespace skin;

namespace {

constexpr int kBorder = 2, kLeastRows = 2, kPictureSize = 14;
constexpr std::size_t kScrollsKept = 100;  // more than come while a click waits
static_assert(picture::kListDimCrown == picture::kListRing + kListPictures - 1);

}  // namespace

void CTSListBox::SetColumns(const std::vector<int>& widths) {
  std::vector<Heading> columns;
  for (const int width : widths) columns.push_back({{}, width});
  SetHeadings(std::move(columns));
}

void CTSListBox::SetHeadings(std::vector<Heading> columns) {
  columns_ = std::move(columns);
  titled_ = std::ranges::any_of(columns_, [](const Heading& column) { return !column.title.empty(); });
  if (m_hWnd) SendMessage(WM_SIZE);
}

// ---- Rows

int CTSListBox::InsertItem(int index, std::string_view row) {
  if (!Has(index)) index = GetCount();
  if (index < GetCount()) rows_moved_ = input::EventTime();
  rows_.insert(rows_.begin() + index, {std::string(row), input::EventTime()});
  if (selected_ >= index) ++selected_;
  SetTopIndex(top_);
  return index;
}

void CTSListBox::ChangeItem(int index, std::string_view row) {
  if (Has(index)) rows_[size_t(index)].text = row;
  Redraw();
}

int CTSListBox::DeleteItem(int index) {
  if (!Has(index)) return GetCount();
  rows_.erase(rows_.begin() + index);
  rows_moved_ = input::EventTime();
  selected_ = selected_ == index ? kNone : selected_ - (selected_ > index);
  SetTopIndex(top_);
  return GetCount();
}

void CTSListBox::ResetContent() {
  rows_moved_ = input::EventTime();
  rows_.clear();
  selected_ = pressed_ = kNone;
  SetTopIndex(0);
}

void CTSListBox::SetItems(const std::vector<std::string>& rows) {
  const auto changed = std::ranges::mismatch(rows_, rows, {}, &Row::text);
  const int kept = int(changed.in1 - rows_.begin());
  if (kept < GetCount()) rows_moved_ = input::EventTime();
  rows_.erase(changed.in1, rows_.end());
  for (auto row = changed.in2; row != rows.end(); ++row) rows_.push_back({*row, input::EventTime()});
  for (int* row : {&selected_, &pressed_})
    if (*row >= kept) *row = kNone;
  SetTopIndex(top_);
}

std::string CTSListBox::GetText(int index) const { return Has(index) ? rows_[size_t(index)].text : std::string(); }

int CTSListBox::FindStringExact(int after, std::string_view row) const {
  for (int step = 1; step <= GetCount(); ++step)
    if (const int index = (std::max(after, kNone) + step) % GetCount();
        CompareNoCase(rows_[size_t(index)].text, row) == 0)
      return index;
  return kNone;
}

// ---- Selection and scrolling

void CTSListBox::SetListIndex(int index) {
  selected_ = Has(index) ? index : kNone;
  SetTopIndex(selected_ == kNone ? top_ : std::clamp(top_, selected_ - GetPageRows() + 1, selected_));
}

void CTSListBox::SetTopIndex(int index) {
  const int before = std::exchange(top_, std::clamp(index, 0, std::max(GetCount() - GetPageRows(), 0)));
  if (!m_hWnd) return;
  if (top_ != before) scrolls_.push_back({input::EventTime(), before});
  if (scrolls_.size() > kScrollsKept) scrolls_.pop_front();
  bar_.SetBar(GetCount(), GetPageRows(), top_);
  Redraw();
}

RECT CTSListBox::RowsArea() const {
  RECT area = InflateRect(GetClientRect(), -kBorder, -kBorder);
  if (titled_) area.top += kRowHeight;
  return area;
}

int CTSListBox::GetPageRows() const { return std::max(Height(RowsArea()) / kRowHeight, 1); }

RECT CTSListBox::GetRowRect(int index) const {
  const RECT area = RowsArea();
  const int top = area.top + (index - top_) * kRowHeight;
  return {area.left, top, area.right - (GetCount() > GetPageRows() ? kScrollBarWidth : 0), top + kRowHeight};
}

int CTSListBox::TopThen() const {
  const auto is_later = [](const Scroll& scroll) { return int(GetMessageTime() - scroll.time) < 0; };
  const auto next = std::ranges::find_if(scrolls_, is_later);
  return next == scrolls_.end() ? top_ : next->from;
}

int CTSListBox::RowAt(POINT point) const {
  const RECT area = RowsArea();
  const int line = (point.y - area.top) / kRowHeight, row = TopThen() + line;
  // One that has come since can't be meant.
  const bool was_there = Has(row) && int(GetMessageTime() - rows_[size_t(row)].since) >= 0;
  return PtInRect(area, point) && line < GetPageRows() && was_there ? row : kNone;
}

skin::Control::Fitting CTSListBox::Fit() const {
  const int height = (kLeastRows + titled_) * kRowHeight + 2 * kBorder;
  return {.least = {kButtonWidth, height}, .grows_across = true, .grows_down = true};
}

// ---- Input

void CTSListBox::Choose(int index) {
  const int before = selected_;
  SetListIndex(std::clamp(index, 0, std::max(GetCount() - 1, 0)));
  if (selected_ != before) Report(kChanged);
}

bool CTSListBox::EnterClicks() const { return Has(selected_) && GetDialog() && !GetDialog()->DefaultButton(); }

bool CTSListBox::OnKey(WPARAM key) {
  // Without a selection, the keys start from the rows on view.
  const int above = selected_ == kNone ? top_ - 1 : selected_;
  const int below = selected_ == kNone ? std::min(top_ + GetPageRows(), GetCount()) : selected_;
  switch (key) {
    case VK_UP:
      return Choose(below - 1), true;
    case VK_DOWN:
      return Choose(above + 1), true;
    case VK_PRIOR:
      return Choose(below - GetPageRows()), true;
    case VK_NEXT:
      return Choose(above + GetPageRows()), true;
    case VK_HOME:
      return Choose(0), true;
    case VK_END:
      return Choose(GetCount() - 1), true;
    case VK_SPACE:
    case VK_RETURN:
      if (Has(selected_))
        Report(kClicked);
      else
        Choose(top_);
      return true;
  }
  return false;
}

void CTSListBox::OnLetter(char letter) {
  if (!IsLetter(letter) && !IsDigit(letter)) return;
  for (int step = 1; step <= GetCount(); ++step) {
    const int index = (selected_ + step) % GetCount();
    for (const RowPiece& piece : ParseRow(rows_[size_t(index)].text)) {
      const size_t first = piece.text.find_first_not_of(' ');
      if (first == std::string::npos) continue;
      if (ToUpper(piece.text[first]) == ToUpper(letter)) return Choose(index);
      break;
    }
  }
}

LRESULT CTSListBox::WindowProc(UINT message, WPARAM wparam, LPARAM lparam) {
  switch (message) {
    case WM_GETDLGCODE:
      return DLGC_WANTARROWS | DLGC_WANTCHARS |
             (lparam && wparam == VK_RETURN && EnterClicks() ? LRESULT{DLGC_WANTMESSAGE} : 0);
    case WM_SIZE:
      bar_.PlaceIn(InflateRect(RowsArea(), 0, -kBorder));
      SetTopIndex(top_);
      return 0;
    case WM_MOUSEWHEEL:
      SetTopIndex(top_ + int(lparam));
      return true;
    case WM_KEYDOWN:
      if (OnKey(wparam)) return 0;
      break;
    case WM_CHAR:
      OnLetter(char(wparam));
      return 0;
    case WM_CONTEXTMENU:
      if (Has(selected_) && (lparam == -1 || RowAt(ScreenToClient(MousePoint(lparam))) == selected_))
        Report(kRightClicked);
      return 0;
    case WM_RBUTTONDOWN:
    case WM_LBUTTONDOWN:
      pressed_ = RowAt(MousePoint(lparam));
      if (pressed_ == kNone) return 0;  // Who clicks beneath the rows goes on typing where they were.
      SetFocus();
      Choose(pressed_);
      return 0;
    case WM_LBUTTONUP:
      if (std::exchange(pressed_, kNone) != kNone && Has(selected_) && RowAt(MousePoint(lparam)) == selected_)
        Report(kClicked);
      return 0;
    case WM_LBUTTONDBLCLK:
      if (RowAt(MousePoint(lparam)) != selected_) return SendMessage(WM_LBUTTONDOWN, wparam, lparam);
      if (Has(selected_)) Report(kDoubleClicked);
      return 0;
  }
  return Control::WindowProc(message, wparam, lparam);
}

// ---- Painting

// The left edge of each column, and the right edge of the last.
std::vector<int> CTSListBox::ColumnEdges() const {
  const RECT row = InflateRect(GetRowRect(top_), -kGrid, 0);
  int rest = Width(row), sharing = 0;
  for (const Heading& column : columns_) rest -= column.width, sharing += !column.width;
  std::vector<int> edges{row.left};
  for (size_t i = 0; i + 1 < columns_.size(); ++i)
    edges.push_back(edges.back() + (columns_[i].width ? columns_[i].width : std::max(rest, 0) / sharing));
  edges.push_back(row.right + kGrid);
  return edges;
}

// Pieces of columns that the list lacks go on in its last one. The last piece may cover the columns that its row lacks.
void CTSListBox::PaintRow(HDC dc, int index, const std::vector<int>& edges) const {
  const RECT row = GetRowRect(index);
  const bool selected = index == selected_;
  if (selected) FillRounded(dc, row, Shade(color::kAccent), kCorner / 2);
  const Tint tint = !GetEnabled() ? Tint::kFaded : selected ? Tint::kOnAccent : Tint::kPlain;
  int column = -1, x = 0;
  const std::vector<RowPiece> pieces = ParseRow(rows_[size_t(index)].text);
  for (const RowPiece& piece : pieces) {
    const size_t shown = std::min(size_t(piece.column), edges.size() - 2);
    if (piece.column != column) x = size_t(piece.column) == shown ? edges[shown] : std::max(x + kGap, edges[shown]);
    column = piece.column;
    const int right = (piece.column == pieces.back().column ? edges.back() : edges[shown + 1]) - kGrid;
    if (piece.picture >= 0) {
      if (x + kPictureSize <= right + kGrid)
        DrawPicture(dc, Centred({x, row.top, x + kPictureSize, row.bottom}, {kPictureSize, kPictureSize}),
                    picture::kListRing + unsigned(piece.picture), tint);
      x += kPictureSize;
    } else if (x < right) {
      const Face face = piece.bold ? Face::kLabel : Face::kText;
      DrawLine(dc, {x, row.top, right, row.bottom}, piece.text, face, selected ? color::kField : Shade(color::kText));
      x += GetTextExtent(dc, piece.text).cx;
    }
  }
}

void CTSListBox::Paint(HDC dc) {
  FillFramed(dc, GetClientRect(), Shade(color::kField), HasFocus() ? color::kAccent : Shade(color::kField));
  const std::vector<int> edges = ColumnEdges();
  const RECT area = RowsArea();
  if (titled_) {
    for (size_t i = 0; i < columns_.size(); ++i)
      DrawLine(dc, {edges[i], kBorder, edges[i + 1] - kGrid, area.top - 1}, columns_[i].title, Face::kLabel,
               Shade(color::kQuietText));
    FillSolidRect(dc, {area.left, area.top - 1, area.right, area.top}, color::kPanel);
  }
  for (int index = top_; index < std::min(top_ + GetPageRows(), GetCount()); ++index) PaintRow(dc, index, edges);
}
