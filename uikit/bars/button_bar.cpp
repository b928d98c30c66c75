/*
 * Builds a bar of command buttons from dialog tables and drives the row on show. Create turns each
 * table into a row and LayoutButtons settles the places; Activate then picks the row that
 * painting, mouse handling, idle updates and help work on. A press is remembered in pressed_ from
 * button down until release, lost capture or a change of row. shown_ and pressed_ point into
 * rows_, so no row may be added or moved once one is active.
 */
#include "uikit/bars/button_bar.h"

#include <algorithm>
#include <climits>
#include <ranges>

#include "core/base/text.h"
#include "platform/dialogs/dialog_table.h"
#include "platform/frame/bar_length.h"
#include "platform/frame/frame_wnd.h"
#include "uikit/draw/button_drawing.h"

namespace uikit {
namespace {

constexpr unsigned kBarId = 0xE8A0;
constexpr LRESULT kHelpOnCommand = 0x10000;  // with the command added

}  // namespace

int LayoutButtons(std::span<ButtonPlace> places, int height, int table_height) {
  if (places.empty()) return std::max(height, table_height);
  // Turns false at the first button whose picture differs in size from its place, and stays false.
  // Buttons before that one keep the table's places; from there on each is placed relative to its
  // neighbour.
  bool as_in_table = true;
  int top = INT_MAX, bottom = 0, table_top = INT_MAX, table_bottom = 0;
  RECT before, before_now, first, first_now;
  for (ButtonPlace& button : places) {
    const RECT table = button.place;
    const SIZE size = button.picture.cx ? button.picture : SIZE{Width(table), Height(table)};
    as_in_table = as_in_table && size.cx == Width(table) && size.cy == Height(table);
    // A step to the left starts a new row, which is measured from the first button of all, not
    // from the last one of the row above.
    if (table.left < before.left) before = first, before_now = first_now;  // another row

    RECT& now = button.place;
    if (!as_in_table && table.left >= before.right) {
      int gap = table.left - before.right;
      // The gap grows with the button before it: if that went from 40 to 80 wide, a gap of 8
      // becomes 16. Without a width to compare, the gap stays as it is.
      if (Width(before)) gap = gap * Width(before_now) / Width(before);
      now.left = before_now.right + gap;
    } else if (!as_in_table) {  // it stands under the one before it
      int gap = table.top - before.bottom;
      if (Height(before)) gap = gap * Height(before_now) / Height(before);
      now.left = before_now.left;
      now.top = before_now.bottom + gap;
    }
    now.right = now.left + size.cx;
    now.bottom = now.top + size.cy;

    before = table, before_now = now;
    if (&button == places.data()) first = table, first_now = now;
    top = std::min(top, now.top), bottom = std::max(bottom, now.bottom);
    table_top = std::min(table_top, table.top), table_bottom = std::max(table_bottom, table.bottom);
  }
  if (height < 0 && as_in_table) return table_height;

  const int group = bottom - top;
  int new_top = (height - group) / 2;
  // Without a given height, the bar follows the buttons. A group 20 high at top 4 that is now 40
  // high gives a height of 44 + 4 = 48 and a new top of 40 * 4 / 20 = 8. The 1 guards the division
  // when the table's buttons have no height.
  if (height < 0) {
    height = bottom + top;
    new_top = group * top / std::max(table_bottom - table_top, 1);
  }
  for (ButtonPlace& button : places) button.place = OffsetRect(button.place, 0, new_top - top);
  return height;
}

// The handler's state applies to all buttons of that command, its text to the last one only.
class ButtonBar::ButtonUI : public CCmdUI {
 public:
  explicit ButtonUI(Row& row) : row_(row) {}
  void Enable(bool on) override {
    enable_changed_ = true;
    for (HotSpot& button : row_.buttons)
      if (button.command() == m_nID) button.Enable(on);
  }
  void SetCheck(int) override {}
  void SetText(std::string_view text) override {
    const auto buttons = row_.buttons | std::views::reverse;
    if (auto last = std::ranges::find(buttons, m_nID, &HotSpot::command); last != buttons.end())
      last->SetText(StripAmpersands(text));
  }

 private:
  Row& row_;
};

ButtonBar::~ButtonBar() {
  if (font_) DeleteObject(font_);
}

// The second press of a quick pair arrives as a double click. It is handled as a plain press, or
// fast clicking would lose every other one.
const MessageMap& ButtonBar::Messages() {
  static const MessageMap map{CControlBar::Messages(),
                              {
                                  On(WM_LBUTTONDOWN, &ButtonBar::OnLButtonDown),
                                  On(WM_LBUTTONDBLCLK, &ButtonBar::OnLButtonDown),
                                  On(WM_MOUSEMOVE, &ButtonBar::OnMouseMove),
                                  On(WM_LBUTTONUP, &ButtonBar::OnLButtonUp),
                                  On(WM_CAPTURECHANGED, &ButtonBar::OnCaptureChanged),
                                  On(WM_HELPHITTEST, &ButtonBar::OnHelpHitTest),
                              }};
  return map;
}

bool ButtonBar::Create(CFrameWnd& frame, std::span<const unsigned> tables) {
  std::vector<const DialogTable*> found;
  for (unsigned number : tables) {
    found.push_back(DialogTable::Find(number));
    if (!found.back()) return false;
  }
  if (found.empty()) return false;
  m_cxLeftBorder = m_cyTopBorder = m_cyBottomBorder = m_cxDefaultGap = 0;
  if (!CControlBar::Create({.style = WS_CHILD | CBRS_TOP, .parent = frame, .id = kBarId})) return false;
  capture_.SetOwner(m_hWnd);
  font_ = CreateDialogFont(found[0]->Options().face, found[0]->Options().points);

  for (const DialogTable* table : found) {
    Row row{table->Number(), {}};
    const DialogTemplate described = table->Template();
    const DialogTable::Layout layout = table->Arrange(font_);
    std::vector<ButtonPlace> places;
    for (size_t i = 0; i < described.items.size(); i++) {
      const DialogTemplate::Item& item = described.items[i];
      // The reference holds only for this pass, since the next emplace_back may move the buttons.
      // The places are therefore collected apart and joined by index below.
      HotSpot& button = row.buttons.emplace_back(item.id);
      button.SetOwner(frame, m_hWnd, font_);
      button.SetText(item.title.text, false);
      button.SetImageFromText(item.class_name.text);
      // A caption makes the picture's size 0 x 0 here, so LayoutButtons keeps the table's size for
      // that button.
      places.push_back({layout.places[i], item.title.text.empty() ? button.GetContentSize() : SIZE{}});
    }
    const int height = LayoutButtons(places, rows_.empty() ? -1 : height_, layout.client.cy);
    if (rows_.empty()) height_ = height;
    for (size_t i = 0; i < places.size(); i++) row.buttons[i].SetArea(places[i].place);
    rows_.push_back(std::move(row));
  }
  return true;
}

void ButtonBar::Activate(unsigned table) {
  if (table == shown()) return;
  const auto row = std::ranges::find(rows_, table, &Row::table);
  if (table && row == rows_.end()) return;
  // pressed_ belongs to the row about to go, so the press has to end before the switch; otherwise
  // a later release could post a command of a hidden row.
  EndPress();
  const bool was_shown = shown_;
  shown_ = table ? &*row : nullptr;
  if (shown_)
    for (HotSpot& button : shown_->buttons) button.Enable(false, false);  // until their commands were asked
  // The rows share one height, so the frame needs a new layout only when the bar appears or
  // disappears.
  if (was_shown != bool(shown_)) {
    ShowWindow(shown_ ? SW_SHOWNOACTIVATE : SW_HIDE);
    if (CFrameWnd* frame = GetParentFrame()) frame->RecalcLayout();
  }
  Invalidate();
}

SIZE ButtonBar::CalcFixedLayout(bool, bool) {
  RECT borders{};
  CalcInsideRect(borders, true);
  return {kStretchedBar, height_ - Height(borders)};
}

void ButtonBar::OnUpdateCmdUI(CFrameWnd* target, bool disable) {
  if (!shown_) return;
  ButtonUI ui(*shown_);
  ui.m_hWnd = m_hWnd;
  ui.m_nIndexMax = int(shown_->buttons.size());
  for (ui.m_nIndex = 0; ui.m_nIndex < ui.m_nIndexMax; ui.m_nIndex++) {
    ui.m_nID = shown_->buttons[size_t(ui.m_nIndex)].command();
    ui.DoUpdate(*target, disable);
  }
}

void ButtonBar::DoPaint(HDC dc) {
  CControlBar::DoPaint(dc);
  if (!shown_) return;
  for (const HotSpot& button : shown_->buttons) button.Draw(dc);
}

void ButtonBar::OnLButtonDown(UINT flags, POINT point) {
  if (!shown_) return;
  // The search itself does the pressing: the first button to accept captures the mouse, and the
  // rest aren't asked.
  const auto taker = std::ranges::find_if(
      shown_->buttons, [&](HotSpot& button) { return button.OnLButtonDown(flags, point, capture_); });
  pressed_ = taker == shown_->buttons.end() ? nullptr : &*taker;
}

void ButtonBar::OnMouseMove(UINT flags, POINT point) {
  if (!pressed_) return;
  pressed_->OnMouseMove(point, flags & MK_LBUTTON, capture_);
  if (!(flags & MK_LBUTTON)) pressed_ = nullptr;
}

void ButtonBar::OnLButtonUp(UINT, POINT point) {
  // pressed_ is cleared first, because giving up the capture can bring OnCaptureChanged in the
  // middle of this call. EndPress then finds nothing to end.
  if (HotSpot* button = std::exchange(pressed_, nullptr)) button->OnLButtonUp(point, capture_);
}

void ButtonBar::OnCaptureChanged(HWND gainer) {
  if (gainer != m_hWnd) EndPress();
}

void ButtonBar::EndPress() {
  if (HotSpot* button = std::exchange(pressed_, nullptr)) button->OnMouseMove({}, false, capture_);
}

LRESULT ButtonBar::OnHelpHitTest(WPARAM, LPARAM lparam) {
  const POINT point{short(lparam), short(lparam >> 16)};
  if (shown_)
    for (const HotSpot& button : shown_->buttons)
      if (const unsigned command = button.HitTest(point)) return kHelpOnCommand + command;
  // Off the buttons the help gets the table's number, such as 0x10000 + 1283, or plain 0x10000
  // when no row is shown.
  return kHelpOnCommand + shown();
}

}  // namespace uikit
