/*
 * Turns a list box into a list of check boxes whose state, ticked or not and pressed or not, lives
 * in each entry's glyph number. A click on a box captures the mouse, Track shows the box pressed
 * while the pointer is over it, and a release inside flips the tick. Space flips it at once.
 * capture_ tells whether such a click is under way, and losing the capture to another window calls
 * it off.
 */
#include "uikit/lists/track_list_box.h"

namespace uikit {
namespace {

enum BoxGlyph : unsigned { kTicked = 610, kEmpty = 611, kTickedPressed = 612, kEmptyPressed = 613 };

}  // namespace

unsigned TrackListBox::GlyphOf(CheckBox box) {
  if (box.is_pressed) return box.is_ticked ? kTickedPressed : kEmptyPressed;
  return box.is_ticked ? kTicked : kEmpty;
}

const MessageMap& TrackListBox::Messages() {
  static const MessageMap map{XListBox::Messages(),
                              {
                                  On(WM_CHAR, &TrackListBox::OnChar),
                                  On(WM_LBUTTONDOWN, &TrackListBox::OnLButtonDown),
                                  On(WM_LBUTTONDBLCLK, &TrackListBox::OnLButtonDown),
                                  On(WM_MOUSEMOVE, &TrackListBox::OnMouseMove),
                                  On(WM_LBUTTONUP, &TrackListBox::OnLButtonUp),
                                  On(WM_CAPTURECHANGED, &TrackListBox::OnCaptureChanged),
                              }};
  return map;
}

void TrackListBox::Attach() {
  capture_.SetOwner(m_hWnd);
  SetGlyphs(kEmpty);
  // SetGlyphs has just set item_height_ from the font. A row of 13 pixels grows by 3 to 16, and
  // the box moves down by 3 / 2 = 1 to stay near the middle.
  if (item_height_ >= 16) return;
  const int more = 16 - item_height_;
  item_height_ = 16;
  SendMessage(LB_SETITEMHEIGHT, 0, item_height_);
  glyph_box_ = OffsetRect(glyph_box_, 0, more / 2);
}

bool TrackListBox::AddItem(const std::string& text, unsigned value, bool ticked) {
  return AddUniquePair(text, GlyphOf({.is_ticked = ticked}), value);
}

bool TrackListBox::AppendItem(const std::string& text, bool ticked) {
  // Index -1 appends, even in a list that sorts. The upper word of the entry's data stays 0.
  const int index = InsertString(-1, text);
  return index >= 0 && SendMessage(LB_SETITEMDATA, WPARAM(index), GlyphOf({.is_ticked = ticked})) != LB_ERR;
}

bool TrackListBox::IsChecked(int index) const {
  // A pressed box gives false here, whatever its tick; GetCheckBox tells the two apart.
  return index >= 0 && index < GetCount() && GetItemGlyph(GetItemData(index)) == kTicked;
}

RECT TrackListBox::GetBoxPlace(int index) const {
  RECT row;
  if (index < 0 || SendMessage(LB_GETITEMRECT, WPARAM(index), LPARAM(&row)) == LB_ERR) return {};
  return OffsetRect(glyph_box_, row.left, row.top);
}

TrackListBox::CheckBox TrackListBox::GetCheckBox(int index) const {
  const unsigned glyph = GetItemGlyph(GetItemData(index));
  return {.is_ticked = glyph == kTicked || glyph == kTickedPressed,
          .is_pressed = glyph == kTickedPressed || glyph == kEmptyPressed};
}

void TrackListBox::SetCheckBox(int index, CheckBox box) {
  SetItemGlyph(index, GlyphOf(box));
  const RECT place = GetBoxPlace(index);
  InvalidateRect(&place);
}

void TrackListBox::OnChar(UINT character, UINT, UINT) {
  if (character != ' ' || GetCount() == 0 || capture_.IsCaptured()) return static_cast<void>(Default());
  // Space needs an entry to act on, so without a selection it takes the first one.
  if (GetCurSel() < 0) SetCurSel(0);
  SetCheckBox(GetCurSel(), {.is_ticked = !IsChecked(GetCurSel())});
  ::SendMessage(GetParent(), WM_COMMAND, GetDlgCtrlID(), LPARAM(m_hWnd));
}

void TrackListBox::OnLButtonDown(UINT, POINT point) {
  // The list box has to select the clicked row first, since the box tested below is that of the
  // current selection.
  Default();
  if (capture_.IsCaptured() || !PtInRect(GetBoxPlace(GetCurSel()), point)) return;
  capture_.Capture();
  Track(point);
}

void TrackListBox::Track(POINT point) {
  const int index = GetCurSel();
  if (index < 0) return;
  const CheckBox box = GetCheckBox(index);
  const bool is_inside = PtInRect(GetBoxPlace(index), point);
  // Changes the glyph only when the pointer crosses the box's edge, which spares a repaint on each
  // move.
  if (is_inside != box.is_pressed) SetCheckBox(index, {box.is_ticked, is_inside});
}

void TrackListBox::OnMouseMove(UINT, POINT point) {
  if (capture_.IsCaptured())
    Track(point);  // the selection stays
  else
    Default();
}

void TrackListBox::OnLButtonUp(UINT, POINT point) {
  const int index = GetCurSel();
  if (capture_.IsCaptured() && index >= 0) {
    const CheckBox box = GetCheckBox(index);
    if (box.is_pressed) {
      const bool is_inside = PtInRect(GetBoxPlace(index), point);
      // Inside the box != inverts the tick, outside it leaves the tick as it was. The box is no
      // longer pressed when the capture goes, so OnCaptureChanged finds nothing to undo.
      SetCheckBox(index, {.is_ticked = box.is_ticked != is_inside});
      capture_.Release();
      Default();
      // The new tick is stored by now, so the parent can ask IsChecked while it handles the
      // message.
      if (is_inside) ::SendMessage(GetParent(), WM_COMMAND, GetDlgCtrlID(), LPARAM(m_hWnd));
      return;
    }
  }
  capture_.Release();
  Default();
}

// Something else took the mouse away, as a box that appeared: nothing is ticked.
void TrackListBox::OnCaptureChanged(HWND to) {
  if (to != m_hWnd) {
    // This has to be asked before Release, which ends the state that marks a click under way.
    const int index = capture_.IsCaptured() ? GetCurSel() : -1;
    if (index >= 0)
      if (const CheckBox box = GetCheckBox(index); box.is_pressed) SetCheckBox(index, {.is_ticked = box.is_ticked});
    capture_.Release();
  }
  Default();
}

}  // namespace uikit
