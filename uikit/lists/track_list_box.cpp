#include "uikit/lists/track_list_box.h"

namespace uikit {
namespace {

// The ticked and unticked glyphs differ in the lowest bit; the pressed ones are separate glyphs.
enum Box : unsigned { kTicked = 610, kEmpty = 611, kTickedPressed = 612, kEmptyPressed = 613 };
constexpr unsigned kPress = 6, kToggle = 7;

bool IsPressed(unsigned glyph) { return glyph == kTickedPressed || glyph == kEmptyPressed; }

}  // namespace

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
  SetGlyphs(kEmpty, id_in_data_);
  if (item_height_ >= 16) return;
  const int more = 16 - item_height_;
  item_height_ = 16;
  SendMessage(LB_SETITEMHEIGHT, 0, item_height_);
  glyph_box_ = OffsetRect(glyph_box_, 0, more / 2);
}

bool TrackListBox::AddItem(const std::string& text, unsigned value, bool ticked) {
  return AddUniquePair(text, ticked ? kTicked : kEmpty, value);
}

bool TrackListBox::AppendItem(const std::string& text, bool ticked) {
  const int index = InsertString(-1, text);
  return index >= 0 && SendMessage(LB_SETITEMDATA, WPARAM(index), ticked ? kTicked : kEmpty) != LB_ERR;
}

bool TrackListBox::IsChecked(int index) const {
  return index >= 0 && index < GetCount() && GetItemGlyph(GetItemData(index)) == kTicked;
}

RECT TrackListBox::GetBox(int index) const {
  RECT row;
  if (index < 0 || SendMessage(LB_GETITEMRECT, WPARAM(index), LPARAM(&row)) == LB_ERR) return {};
  return OffsetRect(glyph_box_, row.left, row.top);
}

void TrackListBox::SetGlyph(int index, unsigned glyph) {
  SetItemGlyph(index, glyph);
  const RECT box = GetBox(index);
  InvalidateRect(&box);
}

void TrackListBox::OnChar(UINT character, UINT, UINT) {
  if (character != ' ' || GetCount() == 0 || capture_.IsCaptured()) return static_cast<void>(Default());
  if (GetCurSel() < 0) SetCurSel(0);
  SetGlyph(GetCurSel(), IsChecked(GetCurSel()) ? kEmpty : kTicked);
  ::SendMessage(GetParent(), WM_COMMAND, GetDlgCtrlID(), LPARAM(m_hWnd));
}

void TrackListBox::OnLButtonDown(UINT, POINT point) {
  Default();
  if (capture_.IsCaptured() || !PtInRect(GetBox(GetCurSel()), point)) return;
  capture_.Capture();
  Track(point);
}

void TrackListBox::Track(POINT point) {
  const int index = GetCurSel();
  if (index < 0) return;
  const unsigned glyph = GetItemGlyph(GetItemData(index));
  if (PtInRect(GetBox(index), point) != IsPressed(glyph)) SetGlyph(index, glyph ^ kPress);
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
    const unsigned glyph = GetItemGlyph(GetItemData(index));
    if (IsPressed(glyph)) {
      const bool inside = PtInRect(GetBox(index), point);
      SetGlyph(index, glyph ^ (inside ? kToggle : kPress));
      capture_.Release();
      Default();
      if (inside) ::SendMessage(GetParent(), WM_COMMAND, GetDlgCtrlID(), LPARAM(m_hWnd));
      return;
    }
  }
  capture_.Release();
  Default();
}

// Something else took the mouse away, as a box that appeared: nothing is ticked.
void TrackListBox::OnCaptureChanged(HWND to) {
  if (to != m_hWnd) {
    const int index = capture_.IsCaptured() ? GetCurSel() : -1;
    if (index >= 0)
      if (const unsigned glyph = GetItemGlyph(GetItemData(index)); IsPressed(glyph)) SetGlyph(index, glyph ^ kPress);
    capture_.Release();
  }
  Default();
}

}  // namespace uikit
