// A list of letters as the mail programs show them, for tests, benchmarks and the gallery.
#pragma once

#include <algorithm>
#include <string>

#include "core/base/format.h"
#include "platform/frame/frame_wnd.h"
#include "uikit/views/column_bar.h"
#include "uikit/views/list_view.h"

namespace testkit {

using namespace uikit;

constexpr unsigned kLetterBar = 0xE810;

// The captions come from code, with 0 as the number for each of them. The order of the columns
// must match the cases in LetterList::Cell.
struct LetterBar : ColumnBar {
  LetterBar() : ColumnBar(5, {.minimum = 20, .text_margin = 4, .scrolls = true, .buttons = true}) {
    // Each column ends where the next begins, so the first four are 230, 150, 120 and 60 wide. The
    // last starts at 560 and gets what is left of the row.
    constexpr int kLefts[] = {0, 230, 380, 500, 560};
    for (int i = 0; i < 5; i++) column(i).left = kLefts[i];
    column(3).left_aligned = false;
  }
  unsigned GetCaptionId(int) const override { return 0; }
  std::string GetCaption(int i) const override {
    constexpr const char* kCaptions[] = {"Subject", "From", "Arrived", "Size", "Box"};
    return kCaptions[i];
  }
  // Keeps the column of the latest click; -1 means that there was none yet.
  void OnColumnClick(int i) override { clicked = i; }
  void OnColumnsChanged(const RECT& rect) override { InvalidateView(rect); }
  int clicked = -1;
};

// Stores no letters: Cell works out each text from the row number, so a long list costs no more
// memory than a short one and a row reads the same in every run.
struct LetterList : ListView {
  explicit LetterList(int count = 50'000) : count(count) {
    SetViewFont({.lfHeight = -13, .lfFaceName = "MS Sans Serif"});
    print_font_ = {.lfHeight = 10, .lfFaceName = "Arial"};
    header_lines_ = {"Letters of the moor", "\x02"};
    footer_lines_ = {"\x03\x01"};
  }
  const MessageMap& Messages() override {
    static const MessageMap map{ListView::Messages(),
                                {
                                    On(WM_KEYDOWN, &LetterList::OnKeyDown),
                                    OnCommand(ID_FILE_PRINT, &LetterList::OnFilePrint),
                                    OnCommand(ID_FILE_PRINT_PREVIEW, &LetterList::OnFilePrintPreview),
                                }};
    return map;
  }

  void OnInitialUpdate() override {
    bar.Create(*GetParentFrame(), *this, kLetterBar);
    layout_ = std::make_unique<RowScrollLayout>(*this, true);
    layout_->Attach();
    layout_->SetRowCount(count);
    layout_->NoteWidth(660);
    RefreshRows();
  }
  void OnViewSized(UINT, SIZE size) override {
    // The layout is null until OnInitialUpdate makes it, and a size can arrive before that.
    if (!layout_) return;
    layout_->SetViewSize(size);
    layout_->SaveScrollPosition();
  }

  // ---- Rows

  std::string Cell(int row, int column) const {
    constexpr const char* kSubjects[] = {"Minutes of the spring meeting", "Re: Path repairs at the old quarry",
                                         "Invitation", "Photographs from Sunday's walk", "Fwd: New opening times"};
    constexpr const char* kPeople[] = {"Ann Heather", "birds@lists.example.com", "Tom Fell", "J\xF6rg Moser"};
    // Row 7, for example, gives "8 Invitation", "J\xF6rg Moser", "08 Mar 1999 07:49", "260" and
    // "Inbox". The cycles differ in length, so neighbouring rows differ.
    switch (column) {
      case 0:
        return FormatStr("%1!ld! %2", row + 1, kSubjects[row % 5]);
      case 1:
        return kPeople[row % 4];
      case 2:
        return FormatStr("%1!02ld! Mar 1999 %2!02ld!:%3!02ld!", row % 28 + 1, row % 24, row * 7 % 60);
      case 3:
        return std::to_string(row * 37 % 900 + 1);
      default:
        return row % 3 ? "Inbox" : "Birds";
    }
  }
  int GetRowCount() override { return count; }
  // Only answers whether the row exists. The choice itself changes in MoveTo.
  bool SelectRow(int row) override { return row < count; }
  int RowHeightFor(int line_height) const override { return line_height + 3; }
  ColumnBar* GetHeaderBar() override { return &bar; }

  void BeginRowPaint(PaintContext& context) override {
    if (!context.IsPrinting())
      DrawDragLine(context, GetSysColor(COLOR_WINDOW));
    else if (while_printing)
      while_printing();
  }
  void DrawRow(PaintContext& context, int row, int margin) override {
    const bool chosen = row == current && !context.IsPrinting();
    context.SetFillColor(GetSysColor(chosen ? COLOR_HIGHLIGHT : COLOR_WINDOW));
    // The fill comes before the test for the end of the list, so that the space below the last
    // letter is cleared too.
    context.Fill(context.row);
    if (row >= count) return;
    context.SetTextColor(GetSysColor(chosen ? COLOR_HIGHLIGHTTEXT : COLOR_WINDOWTEXT));
    const int scale = context.IsPrinting() ? print_column_scale_ : 100, gap = context.IsPrinting() ? margin : 4;
    for (int i = 0; i < bar.count(); i++) {
      RECT cell = context.row;
      // Column edges are kept in screen units and scaled in percent. If the printable width is
      // 4950, the scale is 750, and the edge at 230 lands at 1725 plus the margin.
      cell.left = bar.GetListLeft(i) * scale / 100 + gap;
      if (i + 1 < bar.count()) cell.right = bar.GetListLeft(i + 1) * scale / 100 - gap;
      // A column narrower than its two gaps has no room for text.
      if (IsRectEmpty(cell)) continue;
      const unsigned side = bar.column(i).left_aligned ? unsigned{DT_LEFT} : unsigned{DT_RIGHT};
      context.DrawText(Cell(row, i), cell, DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX | DT_END_ELLIPSIS | side);
    }
  }
  // 660 is the width that OnInitialUpdate notes for the list, so the columns fill the page.
  // Multiplying first keeps the integer division from losing the fraction too early.
  void OnPrintFontsReady(PaintContext&) override { print_column_scale_ = 100 * page().printable.cx / 660; }

  // ---- The user

  void MoveTo(int row) {
    row = std::clamp(row, 0, count - 1);
    // The exchange hands back the old row while `current` already holds the new one. Both rows
    // need repainting, one to lose the highlight and one to gain it.
    layout_->InvalidateRows(std::exchange(current, row), 1);
    layout_->InvalidateRows(row, 1);
    layout_->EnsureRowVisible(row);
    RefreshRows();
  }
  void OnDocLButtonDown(UINT, POINT point) override {
    SetFocus();
    // A click below the last letter takes the focus but leaves the choice alone.
    if (RowFromY(point.y) < count) MoveTo(RowFromY(point.y));
  }
  void OnKeyDown(UINT key, UINT repeat, UINT flags) {
    // The number of whole rows in view: a height of 200 with rows of 16 gives 12. MoveTo clamps
    // the result, so paging past an end stops at the first or last row.
    const int page = layout_->visible().cy / GetRowHeight();
    switch (key) {
      case VK_UP:
        return MoveTo(current - 1);
      case VK_DOWN:
        return MoveTo(current + 1);
      case VK_PRIOR:
        return MoveTo(current - page);
      case VK_NEXT:
        return MoveTo(current + page);
      case VK_HOME:
        return MoveTo(0);
      case VK_END:
        return MoveTo(count - 1);
    }
    ListView::OnKeyDown(key, repeat, flags);
  }

  LetterBar bar;
  int count, current = 0;
  // Optional. BeginRowPaint calls it during printing, which lets a caller act in the middle of a
  // print job.
  std::function<void()> while_printing;
};

}  // namespace testkit
