// How the user moves in a ModelListBox and selects its rows.
#include <algorithm>

#include "core/app/window_messages.h"
#include "uikit/lists/model_list_box.h"

namespace uikit {
namespace {

// One tick of the typing timer. OnTimer lets the first tick after the latest keystroke pass, so a
// search starts 400 to 800 ms after that keystroke.
constexpr unsigned kTypingPause = 400;  // milliseconds

}  // namespace

const MessageMap& ModelListBox::Messages() {
  static const MessageMap map{XListBox::Messages(),
                              {
                                  On(WM_KEYDOWN, &ModelListBox::OnKeyDown),
                                  On(WM_CHAR, &ModelListBox::OnChar),
                                  On(WM_LBUTTONDOWN, &ModelListBox::OnLButtonDown),
                                  On(WM_LBUTTONDBLCLK, &ModelListBox::OnLButtonDblClk),
                                  On(WM_LBUTTONUP, &ModelListBox::OnLButtonUp),
                                  On(WM_RBUTTONDOWN, &ModelListBox::OnRButtonDown),
                                  On(WM_TIMER, &ModelListBox::OnTimer),
                                  On(WM_VSCROLL, &ModelListBox::OnVScroll),
                                  On(wm::kDeferredScroll, &ModelListBox::OnDeferredScroll),
                                  On(wm::kLowMemory, &ModelListBox::OnLowMemory),
                              }};
  return map;
}

// ---- Keys

void ModelListBox::OnKeyDown(UINT key, UINT, UINT) {
  // The order matters: model_ is dereferenced without a check of its own, so it is asked only when
  // there are rows.
  if (rows_.empty() || model_->IsHeld()) {
    Default();
    return;
  }
  int delta = 0;
  switch (key) {
    case VK_PRIOR:
      // A page is one row less than the window, so a row of the old page stays in view: 10 visible
      // rows give -9. The bound of -1 still moves the focus when only one row fits.
      delta = std::min(1 - visible_rows_, -1);
      break;
    case VK_NEXT:
      delta = std::max(visible_rows_ - 1, 1);
      break;
    case VK_UP:
    case VK_LEFT:
      delta = -1;
      break;
    case VK_DOWN:
    case VK_RIGHT:
      delta = 1;
      break;
    case VK_HOME:
    case VK_END:
      break;
    default:
      Default();
      return;
  }
  RowPlace place;
  if (delta) {
    place = FocusPlace();
    model_->Move(place, delta);
  } else if (key == VK_HOME) {
    place = {model_->First()};
  } else if (RowArray* last = model_->Last()) {
    place = {last, last->count() - 1};
  }
  if (!place) return;
  const bool extend = options_.multiple && (GetStyle() & LBS_EXTENDEDSEL) && GetKeyState(VK_SHIFT) < 0;
  Select(place, extend ? kExtend : kPlain);

  // No further than needed.
  const int index = IndexOf(*focus_), line = index - GetTopIndex();
  if (index >= 0)
    FillWindow(place, std::clamp(line, 0, visible_rows_ - 1));
  else
    FillWindow(place, delta > 0 || key == VK_END ? visible_rows_ - 1 : 0);
  NotifySelChange();
}

// ---- Mouse

void ModelListBox::OnLButtonDown(UINT keys, POINT point) {
  SetFocus();
  const RowPlace place = RowUnder(point);
  if (!place || model_->IsHeld()) return;
  const bool toggle = options_.multiple && (keys & MK_CONTROL);
  const bool extend = options_.multiple && (GetStyle() & LBS_EXTENDEDSEL) && (keys & MK_SHIFT);
  const RowMark row = MarkOf(place);
  const bool is_only_one =
      !anchor_ && selected_.size() == 1 && IsSameRow(row, selected_[0]) && focus_ && IsSameRow(row, *focus_);
  // Clicking the only selected row changes nothing, so the parent isn't told. While typed text
  // awaits its pause the click counts all the same, or the pending search could still carry the
  // selection elsewhere.
  if (!toggle && !extend && is_only_one && !IsAwaitingPause()) return;
  // With Ctrl and Shift together, extending wins over toggling.
  Select(place, extend ? kExtend : toggle ? kToggle : kPlain);
  NotifySelChange();
}

void ModelListBox::NotifyOpened(POINT point) {
  if (!RowUnder(point) || !focus_ || !(GetStyle() & LBS_NOTIFY)) return;
  // Without an anchor the focused row must itself be selected, so a double-click that leaves it
  // unselected opens nothing.
  if (anchor_ || IsSelected(*focus_))
    ::SendMessage(GetParent(), WM_COMMAND, WPARAM(MAKELPARAM(GetDlgCtrlID(), LBN_DBLCLK)), LPARAM(m_hWnd));
}

void ModelListBox::SelectPointed(POINT point) {
  const RowPlace place = RowUnder(point);
  if (!place || model_->IsHeld() || IsSelected(MarkOf(place))) return;
  Select(place, kPlain);
  NotifySelChange();
}

// What is selected stays so, for the menu that follows.
void ModelListBox::OnRButtonDown(UINT keys, POINT point) {
  if (keys & MK_LBUTTON) return;
  SetFocus();
  SelectPointed(point);
}

// ---- Typing elsewhere

void ModelListBox::SelectByText(std::string_view text, bool delayed) {
  // OnTimer passes search_text_ itself, so text may be a view of this very string; don't clear it
  // before this line.
  search_text_ = text;
  if (delayed) {
    // Typing restarts the wait without restarting the timer. Text at 0 ms is marked by the tick at
    // 400 and searched at 800; if more comes at 500, the tick at 800 only marks it and the one at
    // 1200 searches.
    timer_fired_ = false;
    if (!timer_running_) SetTimer(kTypingTimer, kTypingPause);
    timer_running_ = true;
    return;
  }
  KillTimer(kTypingTimer);
  timer_running_ = false;
  if (!model_ || ReloadLater()) return;
  PositionAtText(search_text_, 0);
  OnSelectionChanged();
}

void ModelListBox::OnTimer(UINT id) {
  if (id == kReloadTimer) {
    // The timer keeps running while the model is held, so the reload is tried again at the next
    // tick.
    if (model_ && model_->IsHeld()) return;
    KillTimer(kReloadTimer);
    Reload();
  } else if (id != kTypingTimer) {
    Default();
  } else if (!std::exchange(timer_fired_, true)) {
    return;  // the user may still be typing
  } else {
    KillTimer(kTypingTimer);
    timer_running_ = false;
    if (!search_text_.empty()) SelectByText(search_text_, false);
  }
}

// ---- Scrolling

// The bar's messages come faster than rows are read: they wait until the others are served.
void ModelListBox::OnVScroll(UINT code, UINT position, HWND) {
  if (!rows_.empty()) PostMessage(wm::kDeferredScroll, 0, MAKELPARAM(position, code));
}

LRESULT ModelListBox::OnDeferredScroll(WPARAM, LPARAM what) {
  // Checked again because the message was posted: the rows may have gone, or the model been held,
  // since OnVScroll.
  if (rows_.empty() || model_->IsHeld()) return 0;
  const int top = GetTopIndex(), page = std::max(visible_rows_ - 1, 1), position = LOWORD(what);
  const int last_top = std::max(int(rows_.size()) - visible_rows_, 0);
  RowPlace place;
  switch (HIWORD(what)) {
    case SB_LINEUP:
      ScrollTo(top - 1);
      break;
    case SB_LINEDOWN:
      ScrollTo(top + 1);
      break;
    case SB_PAGEUP:
      ScrollTo(top - page);
      break;
    case SB_PAGEDOWN:
      ScrollTo(top + page);
      break;
    case SB_THUMBTRACK:
      // In window mode the position isn't taken as an index into rows_. Dragging does nothing
      // then, and only the release has the model turn the position, on a scale of 0 to last_top,
      // into a row.
      if (!window_mode_) ScrollTo(position);
      break;
    case SB_THUMBPOSITION:
      if (!window_mode_)
        ScrollTo(position);
      else
        place = model_->RowAtScrollPos(0, last_top, position);
      break;
    case SB_TOP:
      place = {model_->First()};
      break;
    case SB_BOTTOM:
      if (RowArray* last = model_->Last()) place = {last, last->count() - 1};
      break;
  }
  if (place) FillWindow(place, 0);
  return 0;
}

void ModelListBox::ScrollTo(int top) {
  top = std::clamp(top, 0, std::max(int(rows_.size()) - visible_rows_, 0));
  // An unchanged top gives an empty place, so the window isn't filled again at either end of the
  // list.
  if (const RowPlace place = top == GetTopIndex() ? RowPlace{} : RowAtIndex(top)) FillWindow(place, 0);
}

// The rows around the visible ones stay.
LRESULT ModelListBox::OnLowMemory(WPARAM kind, LPARAM) {
  if (kind != 0 || rows_.empty() || model_->IsHeld()) return 0;
  const RowPlace top = RowAtIndex(GetTopIndex());
  if (!top) return 0;
  // With 10 visible rows, 30 are asked for, from 10 above the top row: a screen before, the
  // visible one and a screen after. The top place is used again after Trim, so its block must be
  // among those kept.
  RowPlace first = top;
  model_->Move(first, -visible_rows_);
  model_->Trim(3 * visible_rows_, first);
  FillWindow(top, 0);
  return 0;
}

}  // namespace uikit
