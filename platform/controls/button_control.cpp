/*
 * Runs push buttons, check boxes, radio buttons, group boxes and owner-drawn buttons, told apart
 * by Kind(). Handle turns mouse and key messages into two pieces of state: held_ says what holds
 * the button down, pushed_ whether it looks pressed. Release ends a hold and, if it counts, goes
 * on to Click, which updates the check state of the automatic kinds and then notifies. Other
 * messages pass through HandleState to Control. Changes of state ask for a redraw, and Paint picks
 * the drawing by kind.
 */
#include "platform/controls/button_control.h"

#include <cmath>
#include <utility>

#include "platform/window/bevel.h"
#include "platform/window/key_flags.h"

LRESULT ButtonControl::Handle(UINT message, WPARAM wparam, LPARAM lparam) {
  switch (message) {
    case WM_GETDLGCODE:
      return OnGetDlgCode();
    case WM_NCHITTEST:
      // The mouse goes through a group box, so that it doesn't catch clicks meant for the controls
      // it surrounds.
      if (Kind() == BS_GROUPBOX) return HTTRANSPARENT;
      break;

    case WM_LBUTTONDOWN:
    // The second press of two quick ones arrives as a double click and must count as a press too.
    case WM_LBUTTONDBLCLK:
      return OnLButtonDown();
    case WM_MOUSEMOVE:
      // The capture brings moves from outside as well. The button springs up when the pointer
      // leaves and goes down when it returns, so pushed_ tells at the end whether letting go is a
      // click.
      if (held_ == Held::kMouse) SetPushed(PtInRect(Client(), MousePoint(lparam)));
      return 0;
    case WM_LBUTTONUP:
      if (held_ == Held::kMouse) Release(pushed_);
      return 0;
    case WM_KEYDOWN:
      // A key that is kept down repeats, and only its first message starts a hold. A hold by the
      // mouse isn't replaced by one of the key.
      if (wparam == VK_SPACE && held_ == Held::kNone && !(HIWORD(lparam) & KF_REPEAT)) {
        held_ = Held::kKey;
        SetPushed(true);
        return 0;
      }
      break;
    case WM_KEYUP:
      if (wparam == VK_SPACE && held_ == Held::kKey) {
        Release(true);
        return 0;
      }
      break;
    case WM_CAPTURECHANGED:
      // Another window took the mouse, so the hold ends without a click.
      if (held_ == Held::kMouse && HWND(lparam) != window_) Release(false);
      return 0;
    case BM_CLICK:
      Click();
      return 0;

    case WM_SETFOCUS:
    case WM_KILLFOCUS:
      return OnFocus(message == WM_SETFOCUS);
  }
  return HandleState(message, wparam, lparam);
}

LRESULT ButtonControl::HandleState(UINT message, WPARAM wparam, LPARAM lparam) {
  switch (message) {
    case BM_GETCHECK:
      return IsCheck() || IsRadio() ? check_ : 0;
    case BM_SETCHECK:
      if (IsCheck() || IsRadio()) SetCheck(int(wparam));
      return 0;
    case BM_GETSTATE:
      return check_ | (pushed_ ? BST_PUSHED : 0) | (Focused() ? BST_FOCUS : 0);
    case BM_SETSTATE:
      // This changes only the look. held_ stays as it is, so no click follows from it.
      SetPushed(wparam != 0);
      return 0;
    case BM_SETSTYLE:
      // Only the type bits are replaced; the other style bits, such as WS_TABSTOP and WS_GROUP,
      // are kept.
      SetWindowStyle(window_, (Style() & ~DWORD{BS_TYPEMASK}) | (DWORD(wparam) & BS_TYPEMASK));
      if (LOWORD(lparam)) Redraw();
      return 0;
    case WM_SETTEXT: {
      LRESULT result = Control::Handle(message, wparam, lparam);
      Redraw();
      return result;
    }
  }
  return Control::Handle(message, wparam, lparam);
}

// Besides telling a dialog which keys and roles apply, the radio bit is what CheckOnlyThis looks
// for in its siblings.
LRESULT ButtonControl::OnGetDlgCode() {
  if (Kind() == BS_GROUPBOX) return DLGC_STATIC;
  if (IsRadio()) return DLGC_BUTTON | DLGC_RADIOBUTTON;
  if (IsPush()) return DLGC_BUTTON | (Kind() == BS_DEFPUSHBUTTON ? DLGC_DEFPUSHBUTTON : DLGC_UNDEFPUSHBUTTON);
  return DLGC_BUTTON;
}

LRESULT ButtonControl::OnLButtonDown() {
  SetFocus(window_);
  SetCapture(window_);
  held_ = Held::kMouse;
  SetPushed(true);
  return 0;
}

LRESULT ButtonControl::OnFocus(bool gained) {
  // Without the focus the key's release would go elsewhere and the button would stay down, so the
  // hold is dropped without a click.
  if (!gained) Release(false);
  if (Kind() == BS_OWNERDRAW) {
    HDC dc = GetDC(window_);
    DrawOwner(dc, ODA_FOCUS);
    ReleaseDC(window_, dc);
  } else {
    Redraw();
  }
  if (Has(BS_NOTIFY)) Notify(gained ? BN_SETFOCUS : BN_KILLFOCUS);
  return 0;
}

void ButtonControl::SetPushed(bool on) {
  // Mouse moves during a hold come here each time; only a real change is drawn.
  if (pushed_ == on) return;
  pushed_ = on;
  Redraw();
  UpdateWindow(window_);  // a quick click shows too
}

void ButtonControl::Release(bool click) {
  if (held_ == Held::kNone) return;
  // held_ is cleared before the capture is given up, so that the WM_CAPTURECHANGED this causes
  // finds no hold to end.
  Held held = std::exchange(held_, Held::kNone);
  SetPushed(false);
  if (held == Held::kMouse && GetCapture() == window_) ReleaseCapture();
  // This comes last, when hold, look and capture are settled, because whoever gets the
  // notification may send messages back to the button.
  if (click) Click();
}

// The kinds that aren't automatic keep their check state here and only notify; their state changes
// through BM_SETCHECK.
void ButtonControl::Click() {
  switch (Kind()) {
    case BS_AUTOCHECKBOX:
      SetCheck(check_ == BST_UNCHECKED);
      break;
    case BS_AUTO3STATE:
      // Goes round from unchecked to checked to indeterminate: 0, 1, 2 and back to 0.
      SetCheck((check_ + 1) % 3);
      break;
    case BS_AUTORADIOBUTTON:
      CheckOnlyThis();
      break;
  }
  Notify(BN_CLICKED);
}

void ButtonControl::SetCheck(int check) {
  bool three = Kind() == BS_3STATE || Kind() == BS_AUTO3STATE;
  // A button with two states takes 2 as 1.
  check = std::clamp(check, 0, three ? 2 : 1);
  // Tab comes to the button that is chosen.
  if (IsRadio()) SetWindowStyle(window_, check ? Style() | WS_TABSTOP : Style() & ~WS_TABSTOP);
  // The tab stop is set before this return, so a radio button that is told to be unchecked loses
  // it even if it was unchecked already.
  if (check_ == check) return;
  check_ = check;
  Redraw();
}

void ButtonControl::CheckOnlyThis() {
  // A group runs from a control with WS_GROUP to the one before the next.
  HWND first = window_;
  // Without any WS_GROUP before it, the group starts at the first sibling.
  while (!(GetWindowStyle(first) & WS_GROUP)) {
    HWND before = GetWindow(first, GW_HWNDPREV);
    if (!before) break;
    first = before;
  }
  // The first control usually has WS_GROUP itself, so the test for the next group skips it. With
  // siblings A, B, C and D, where A and D have WS_GROUP, a click on C walks back to A, then visits
  // A, B and C and stops at D. Controls that don't answer as radio buttons are left alone.
  for (HWND w = first; w && (w == first || !(GetWindowStyle(w) & WS_GROUP)); w = GetWindow(w, GW_HWNDNEXT))
    if (w != window_ && (SendMessage(w, WM_GETDLGCODE) & DLGC_RADIOBUTTON)) SendMessage(w, BM_SETCHECK, BST_UNCHECKED);
  SetCheck(BST_CHECKED);
}

void ButtonControl::DrawOwner(HDC dc, UINT action) {
  DRAWITEMSTRUCT item{
      .CtlType = ODT_BUTTON,
      .CtlID = GetDlgCtrlID(window_),
      .itemID = 0,
      .itemAction = action,
      .itemState = (pushed_ ? ODS_SELECTED : 0u) | (Enabled() ? 0u : ODS_DISABLED) | (Focused() ? ODS_FOCUS : 0u),
      .hwndItem = window_,
      .hDC = dc,
      .rcItem = Client()};
  HFONT before = SelectObject(dc, Font());
  AskColors(dc, WM_CTLCOLORBTN, COLOR_BTNTEXT, COLOR_BTNFACE);
  SetBkMode(dc, OPAQUE);
  // The structure lives on the stack, which is enough because SendMessage returns only after the
  // message was handled.
  SendMessage(Receiver(), WM_DRAWITEM, item.CtlID, reinterpret_cast<LPARAM>(&item));
  SelectObject(dc, before);
}

void ButtonControl::Paint(HDC dc) {
  if (Kind() == BS_OWNERDRAW) return DrawOwner(dc, ODA_DRAWENTIRE);
  if (IsPush()) return PaintPush(dc);
  if (Kind() == BS_GROUPBOX) return PaintGroup(dc);
  PaintMarked(dc);
}

void ButtonControl::PaintPush(HDC dc) {
  RECT area = Client();
  AskColors(dc, WM_CTLCOLORBTN, COLOR_BTNTEXT, COLOR_BTNFACE);
  RECT face = area;
  if (Kind() == BS_DEFPUSHBUTTON || Focused() || pushed_) {
    DrawFrame(dc, area, GetSysColor(COLOR_WINDOWFRAME));
    // The frame takes the outermost pixel, so the bevel moves in by one.
    face = InflateRect(area, -1, -1);
  }
  FillSolidRect(dc, face, GetSysColor(COLOR_BTNFACE));
  if (pushed_)
    DrawFrame(dc, face, GetSysColor(COLOR_BTNSHADOW));
  else
    DrawBevel(dc, face, Bevel::kRaised);

  std::string text = GetWindowText(window_);
  RECT inner = InflateRect(area, -4, -2), place = inner;
  bool lines = Has(BS_MULTILINE) || text.find('\n') != std::string::npos;
  unsigned format = DT_CENTER | (lines ? DT_WORDBREAK : DT_SINGLELINE | DT_VCENTER);
  // DT_VCENTER works only for a single line, so wrapped text is measured on a copy of the
  // rectangle and centred by hand: 26 pixels of text in 40 start 7 lower. Text that is too tall
  // starts at the top.
  if (lines) {
    RECT size = inner;
    int height = DrawText(dc, text, &size, format | DT_CALCRECT);
    place.top += std::max(0, (Height(inner) - height) / 2);
  }
  if (pushed_) place = OffsetRect(place, 1, 1);
  SetTextColor(dc, GetSysColor(Enabled() ? COLOR_BTNTEXT : COLOR_GRAYTEXT));
  DrawText(dc, text, &place, format);
  if (Focused()) DrawFocusRect(dc, InflateRect(area, -4, -4));
}

namespace {

// A ring of the classic look: light from the upper left. Each pixel takes its colour from its distance to the middle.
void DrawRadioMark(HDC dc, const RECT& box, COLORREF outside, COLORREF field, bool checked, COLORREF dot) {
  // For a box of 13, middle and radius are both 6. The pixel at x = 0, y = 6 has distance 6, so
  // cover(6) is 0.5 * 256 = 128 and it takes half of the ring's colour.
  int size = Width(box);
  double middle = (size - 1) / 2.0, radius = size / 2.0 - 0.5;
  COLORREF dark = GetSysColor(COLOR_BTNSHADOW), darkest = GetSysColor(COLOR_3DDKSHADOW);
  COLORREF lightest = GetSysColor(COLOR_BTNHIGHLIGHT), light = Blend(GetSysColor(COLOR_3DLIGHT), dark, 128);
  for (int y = 0; y < size; ++y)
    for (int x = 0; x < size; ++x) {
      double dx = x - middle, dy = y - middle, distance = std::sqrt(dx * dx + dy * dy);
      bool upper_left = dx + dy < 0;
      // The share of a pixel, from 0 to 256, that a disc of radius r covers. It fades over one
      // pixel around the edge, which smooths the ring.
      auto cover = [&](double r) { return int(std::clamp(r - distance + 0.5, 0.0, 1.0) * 256); };
      // Discs are laid over each other from the largest to the smallest, so each leaves only a
      // ring of the one before. The order matters.
      COLORREF color = Blend(outside, upper_left ? dark : lightest, cover(radius));
      color = Blend(color, upper_left ? darkest : light, cover(radius - 1));
      color = Blend(color, field, cover(radius - 2));
      if (checked) color = Blend(color, dot, cover(radius / 3));
      if (color != outside) SetPixel(dc, box.left + x, box.top + y, color);
    }
}

}  // namespace

void ButtonControl::PaintMarked(HDC dc) {
  RECT area = Client();
  HBRUSH brush = AskColors(dc, WM_CTLCOLORSTATIC, COLOR_BTNTEXT, COLOR_BTNFACE);
  FillRect(dc, area, brush);

  std::string text = GetWindowText(window_);
  int size = 13, gap = 5;
  // In an area 100 wide, the text gets 18 to 100, or 0 to 82 when the mark stands on the right.
  bool right = Has(BS_LEFTTEXT);
  RECT room = area;  // for the text, with a pixel for the focus on each side
  (right ? room.right : room.left) += right ? -size - gap : size + gap;
  unsigned format = Has(BS_MULTILINE) ? DT_WORDBREAK : DT_SINGLELINE;
  RECT place = room;
  int height = DrawText(dc, text, &place, format | DT_CALCRECT);
  place = OffsetRect(place, 0, std::max(0, (Height(area) - height) / 2));
  // A single line can measure wider than its room; it is cut there, so that it doesn't run into
  // the mark or over the edge.
  place.right = std::min(place.right, room.right);

  // The mark stands beside the first line.
  int line = std::min(Sizes().line, Height(area));
  // With a line of 16 the mark of 13 starts 1 pixel below the top of the text. With a smaller line
  // the offset can be negative, and the mark is kept from rising above the area.
  int top = std::max(area.top, place.top + (line - size) / 2);
  RECT box{right ? area.right - size : area.left, top, right ? area.right : area.left + size, top + size};
  bool grey = !Enabled() || pushed_ || check_ == BST_INDETERMINATE;
  COLORREF field = GetSysColor(grey ? COLOR_BTNFACE : COLOR_WINDOW);
  COLORREF sign = GetSysColor(Enabled() && check_ != BST_INDETERMINATE ? COLOR_WINDOWTEXT : COLOR_GRAYTEXT);
  if (IsRadio()) {
    // The corner pixel still shows the background painted above, and the ring is blended into that
    // colour. It has to be read before the mark is drawn.
    DrawRadioMark(dc, box, GetPixel(dc, box.left, box.top), field, check_ != 0, sign);
  } else {
    FillSolidRect(dc, box, field);
    DrawBevel(dc, box, Bevel::kSunken);
    if (check_ != BST_UNCHECKED) DrawCheckMark(dc, box, sign);
  }

  if (!Enabled()) SetTextColor(dc, GetSysColor(COLOR_GRAYTEXT));
  DrawText(dc, text, &place, format);
  // The focus surrounds the text and not the mark, so a button without text shows none.
  if (Focused() && !text.empty()) DrawFocusRect(dc, IntersectRect(InflateRect(place, 2, 1), area));
}

void ButtonControl::PaintGroup(HDC dc) {
  RECT area = Client();
  HBRUSH brush = AskColors(dc, WM_CTLCOLORSTATIC, COLOR_BTNTEXT, COLOR_BTNFACE);
  std::string text = GetWindowText(window_);
  // The controls in the group are its siblings and stay untouched. A group around this one is painted over.
  for (HWND other = GetWindow(window_, GW_HWNDFIRST); other; other = GetWindow(other, GW_HWNDNEXT)) {
    const RECT place = MapWindowRect(0, window_, GetWindowRect(other));
    // If the common part is all of this area, the sibling encloses it. Excluding that one would
    // leave nothing to paint.
    const bool is_around = IntersectRect(place, area) == area;
    if (other != window_ && !is_around && (GetWindowStyle(other) & WS_VISIBLE)) ExcludeClipRect(dc, place);
  }
  FillRect(dc, area, brush);
  RECT frame = area;
  // The top edge runs through the middle of the caption: 8 pixels down for a line of 16.
  frame.top += Sizes().line / 2;
  DrawBevel(dc, frame, Bevel::kEtched);
  if (text.empty()) return;
  RECT place{area.left + 9, area.top, area.right - 9, area.top + Sizes().line}, back = place;
  DrawText(dc, text, &back, DT_SINGLELINE | DT_CALCRECT);
  // Clears the piece of the frame behind the caption, with 2 pixels to spare on each side. It must
  // come after the frame and before the text.
  FillRect(dc, {back.left - 2, area.top, std::min(back.right, place.right) + 2, place.bottom}, brush);
  if (!Enabled()) SetTextColor(dc, GetSysColor(COLOR_GRAYTEXT));
  DrawText(dc, text, &place, DT_SINGLELINE);
}
