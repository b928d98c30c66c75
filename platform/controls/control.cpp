/*
 * Ties each window to its Control object and supplies what the controls share: font, painting,
 * notifications and scroll bars. The registered window procedure makes the object at WM_NCCREATE,
 * finds it by handle for later messages and lets go of it at WM_NCDESTROY. A derived class gets a
 * message first and passes on what it doesn't take to Control::Handle, which ends in
 * DefWindowProc. Font measurements are cached on first use and dropped when WM_SETFONT brings
 * another font.
 */
#include "platform/controls/control.h"

#include <algorithm>
#include <unordered_map>

#include "platform/window/bevel.h"

namespace {

// A window is served by the thread that made it, so each thread keeps its own.
thread_local std::unordered_map<HWND, std::shared_ptr<Control>> controls;

}  // namespace

LRESULT CopyWindowText(std::string_view text, WPARAM size, LPARAM buffer) {
  if (size == 0) return 0;
  char* out = reinterpret_cast<char*>(buffer);
  // One place is kept for the terminator: "Hello" with a size of 4 gives "Hel" and returns 3.
  const size_t length = text.copy(out, size - 1);
  out[length] = 0;
  return LRESULT(length);
}

std::optional<int> RowForKey(int key, int current, const RowsShown& rows) {
  // A page step keeps one row of the old page in view, and is at least 1 so that the keys still
  // move in a tiny list.
  const int step = std::max(rows.page - 1, 1);
  switch (key) {
    case VK_UP:
      return current - 1;
    case VK_DOWN:
      return current + 1;
    case VK_PRIOR:
      // The first press goes to the edge of the page shown, the next ones beyond it. With top 10
      // and page 5, Page Up leads from 12 to 10 and then to 6; Page Down leads from 12 to 14 and
      // then to 18.
      return current > rows.top ? rows.top : current - step;
    case VK_NEXT:
      return current < rows.top + step ? rows.top + step : current + step;
    case VK_HOME:
      return 0;
    case VK_END:
      return rows.count - 1;
  }
  return std::nullopt;
}

void RegisterControl(std::string name, DWORD class_style, unsigned cursor, MakeControl make) {
  auto procedure = [make](HWND window, UINT message, WPARAM wparam, LPARAM lparam) -> LRESULT {
    auto found = controls.find(window);
    if (found == controls.end()) {
      // Some messages can arrive before WM_NCCREATE, when there is no object for them yet.
      if (message != WM_NCCREATE) return DefWindowProc(window, message, wparam, lparam);
      found = controls.emplace(window, make(window)).first;
    }
    auto control = found->second;  // lives on while a notification destroys the window
    LRESULT result = control->Handle(message, wparam, lparam);
    // Erased by handle, not through `found`: handling the message may have added or removed other
    // controls, which can invalidate the iterator.
    if (message == WM_NCDESTROY) controls.erase(window);
    return result;
  };
  RegisterClass({.name = std::move(name), .style = class_style, .procedure = procedure, .cursor = LoadCursor(cursor)});
}

LRESULT Control::Handle(UINT message, WPARAM wparam, LPARAM lparam) {
  switch (message) {
    case WM_SETFONT:
      font_ = reinterpret_cast<HFONT>(wparam);
      // Dropped before FontChanged, whose overrides may ask Sizes for the new font's measurements.
      sizes_.reset();
      FontChanged();
      if (LOWORD(lparam)) Redraw();
      return 0;
    case WM_GETFONT:
      return reinterpret_cast<LRESULT>(font_);
    case WM_ERASEBKGND:
      return 1;  // painting covers everything
    case WM_PAINT: {
      // Layout changes come before BeginPaint, so that what they invalidate is painted in this
      // same pass.
      Arrange();
      PAINTSTRUCT paint;
      HDC dc = BeginPaint(window_, &paint);
      HFONT before = SelectObject(dc, Font());
      SetBkMode(dc, TRANSPARENT);
      Paint(dc);
      SelectObject(dc, before);
      EndPaint(window_, paint);
      return 0;
    }
    case WM_ENABLE:
    case WM_SYSCOLORCHANGE:
      Redraw();
      return 0;
  }
  return DefWindowProc(window_, message, wparam, lparam);
}

LRESULT Control::Notify(int code) {
  // The control's id goes in the low word and the code in the high one: id 5 with code 1 is
  // 0x00010005.
  return SendMessage(Receiver(), WM_COMMAND, LOWORD(GetDlgCtrlID(window_)) | WPARAM{WORD(code)} << 16, window_);
}

LRESULT Control::NotifyWith(NMHDR& header, int code) {
  header.hwndFrom = window_;
  header.idFrom = GetDlgCtrlID(window_);
  header.code = code;
  return SendMessage(Receiver(), WM_NOTIFY, header.idFrom, reinterpret_cast<LPARAM>(&header));
}

void Control::NotifyFocus(bool gained) {
  NMHDR header;
  NotifyWith(header, gained ? NM_SETFOCUS : NM_KILLFOCUS);
}

HBRUSH Control::AskColors(HDC dc, UINT message, int text_color, int back_color) const {
  // The defaults are set first, so a receiver that doesn't answer leaves usable colours and gets
  // the matching system brush.
  SetTextColor(dc, GetSysColor(text_color));
  SetBkColor(dc, GetSysColor(back_color));
  LRESULT brush = SendMessage(Receiver(), message, reinterpret_cast<WPARAM>(dc), window_);
  // The receiver may have changed the background mode while answering.
  SetBkMode(dc, TRANSPARENT);
  return brush ? reinterpret_cast<HBRUSH>(brush) : GetSysColorBrush(back_color);
}

HFONT Control::Font() const { return font_ ? font_ : GetStockObject(DEFAULT_GUI_FONT); }

const Control::FontSizes& Control::Sizes() {
  if (!sizes_) {
    sizes_ = std::make_unique<FontSizes>();
    HDC dc = GetDC(window_);
    HFONT before = SelectObject(dc, Font());
    TEXTMETRIC metrics;
    GetTextMetrics(dc, &metrics);
    GetCharWidth(dc, 0, 255, sizes_->width.data());
    SelectObject(dc, before);
    ReleaseDC(window_, dc);
    // The minimum of 1 lets callers divide by these sizes.
    sizes_->line = std::max(metrics.tmHeight, 1);
    sizes_->ascent = metrics.tmAscent;
    sizes_->average = std::max(metrics.tmAveCharWidth, 1);
    sizes_->tab = 8 * sizes_->average;
  }
  return *sizes_;
}

void Control::SetBar(int bar, int count, int page, int position, bool keep) {
  // The range ends at the last row, and the page shortens the way there: 100 rows with a page of
  // 20 scroll from 0 to 80.
  SCROLLINFO info{.nMax = std::max(count - 1, 0), .nPage = unsigned(std::max(page, 1)), .nPos = position}, now;
  GetScrollInfo(window_, bar, &now);
  if (now.nMax != info.nMax || now.nPage != info.nPage || now.nPos != info.nPos) SetScrollInfo(window_, bar, info);
  bool show = keep || count > page;
  // The bar is touched only if its visibility changes, since showing or hiding it resizes the
  // client area.
  if (Has(bar == SB_VERT ? WS_VSCROLL : WS_HSCROLL) != show) ShowScrollBar(window_, bar, show);
}

int Control::ScrollTarget(int bar, WPARAM wparam, int now, int line) const {
  SCROLLINFO info;
  GetScrollInfo(window_, bar, &info);
  // A page of 20 moves by 19, so one line stays in view.
  int page = std::max(int(info.nPage) - line, line);
  switch (LOWORD(wparam)) {
    case SB_LINEUP:
      return now - line;
    case SB_LINEDOWN:
      return now + line;
    case SB_PAGEUP:
      return now - page;
    case SB_PAGEDOWN:
      return now + page;
    // If the low 16 bits agree, the full position is taken from the bar: 70000 arrives as 4464,
    // which matches, and 70000 is returned. Otherwise the message's own value counts.
    case SB_THUMBTRACK:
    case SB_THUMBPOSITION:
      // The message has room for 16 bits only.
      return WORD(info.nTrackPos) == HIWORD(wparam) ? info.nTrackPos : HIWORD(wparam);
    case SB_TOP:
      return info.nMin;
    case SB_BOTTOM:
      return info.nMax;
  }
  // Other codes, such as SB_ENDSCROLL, leave the position as it is.
  return now;
}
