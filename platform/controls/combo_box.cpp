/*
 * Runs a field with a drop-down list as separate windows: the control, a popup list that lasts as
 * long as it does, and an edit control for the style that takes text. Entries and selection are
 * kept in the list window, so most CB_ messages are passed on to it as LB_ ones. A message goes
 * through Handle, HandleField and HandleItems in turn and ends in Control::Handle. Drop notes the
 * current selection, shows the list and gives it the mouse; Close ends that by accepting the lit
 * row or restoring the noted one. Text that the control sets itself is marked by a flag, so that
 * the parent isn't told of it as typing.
 */
#include "platform/controls/combo_box.h"

#include <algorithm>
#include <utility>

#include "platform/controls/list_box.h"
#include "platform/window/bevel.h"
#include "platform/window/focus_back.h"

namespace {

constexpr int kEdge = 2, kInner = 1;  // around the field
// Used when the height asked for leaves no room for a single row.
constexpr int kDefaultRows = 10;
constexpr unsigned kEditId = 1001;

}  // namespace

// The list: a window of its own, which holds the mouse while it is open. The row under the mouse is lit.
class DropList : public ListBoxControl {
 public:
  using ListBoxControl::ListBoxControl;

  // The mouse messages that return here don't reach the list box's own handling, because a press,
  // drag or release means something different in a list that holds the capture.
  LRESULT Handle(UINT message, WPARAM wparam, LPARAM lparam) override {
    POINT point = MousePoint(lparam);
    switch (message) {
      case WM_NCCREATE:
        // This has to come before the base class sees the message, since Receiver goes through
        // combo_. The pointer is the `this` that ComboBoxControl::Create passes.
        combo_ = static_cast<ComboBoxControl*>(reinterpret_cast<const CREATESTRUCT*>(lparam)->parameter);
        break;
      case WM_MOUSEACTIVATE:
        // The focus stays with the field. If a click activated the list, the field would lose the
        // focus and FocusMoved would close the list.
        return MA_NOACTIVATE;
      case WM_LBUTTONDOWN:
      case WM_LBUTTONDBLCLK: {
        // With the capture, presses anywhere arrive here in the list's client coordinates, so the
        // point may lie in the rows, on the window's own frame or bar, or outside it.
        POINT screen = ClientToScreen(window_, point);
        if (PtInRect(Client(), point)) {
          armed_ = true;
          Light(point);
        } else if (PtInRect(GetWindowRect(window_), screen)) {
          // On the scroll bar, which tracks the mouse itself.
          scrolling_ = true;
          // A captured mouse yields client messages even over the scroll bar, so the press is sent
          // again as the non-client message that starts the bar's tracking. scrolling_ is set
          // before that, because the tracking takes the capture and WM_CAPTURECHANGED would
          // otherwise close the list.
          SendMessage(window_, WM_NCLBUTTONDOWN, WPARAM(SendMessage(window_, WM_NCHITTEST, 0, Packed(screen))),
                      Packed(screen));
        } else {
          // A press on the control's own arrow button ends up here too, so it closes the list and
          // doesn't drop it again.
          combo_->Close(false);
        }
        return 0;
      }
      case WM_MOUSEMOVE:
        if (PtInRect(Client(), point)) {
          armed_ |= (wparam & MK_LBUTTON) != 0;  // dragged in from the button that opened the list
          Light(point);
        } else if (armed_ && (wparam & MK_LBUTTON) && (point.y < 0 || point.y >= Height(Client()))) {
          // Dragging above or below the rows moves the light by one row per mouse message: from
          // row 4, a move above the list lights row 3.
          SelectOnly(std::clamp(current_ + (point.y < 0 ? -1 : 1), 0, Count() - 1));
        }
        return 0;
      case WM_LBUTTONUP:
        // The release of the click that opened the list finds armed_ false and leaves the list
        // open, unless the mouse was dragged into the rows first. A release outside the rows
        // disarms without closing.
        if (std::exchange(armed_, false) && PtInRect(Client(), point)) combo_->Close(true);
        return 0;
      case WM_VSCROLL: {
        LRESULT result = ListBoxControl::Handle(message, wparam, lparam);
        if (LOWORD(wparam) == SB_ENDSCROLL && scrolling_) {
          scrolling_ = false;
          // The bar's tracking has ended with the capture gone from the list, so it is taken back;
          // without it, a press outside would no longer close the list. The list may have been
          // closed meanwhile, hence the test.
          if (combo_->Dropped()) SetCapture(window_);
        }
        return result;
      }
      case WM_CAPTURECHANGED:
        // Losing the mouse to another window cancels the list. When Close itself releases the
        // capture, this call finds the list already marked closed and does nothing.
        if (HWND(lparam) != window_ && !scrolling_) combo_->Close(false);
        return 0;
      case WM_CANCELMODE:
        combo_->Close(false);
        return 0;
    }
    return ListBoxControl::Handle(message, wparam, lparam);
  }

 protected:
  // The control passes the list's colour questions on to its own parent, and ignores its
  // WM_COMMAND messages because they don't come from edit_.
  HWND Receiver() const override { return combo_->window_; }
  // The parent is told of a choice by Close, once the list is shut.
  void Chosen(int) override {}

 private:
  static LPARAM Packed(POINT p) { return MAKELPARAM(p.x, p.y); }
  void Light(POINT point) {
    bool outside = false;
    int row = RowAt(point, &outside);
    // Leaving out the row that is already lit saves selecting it again at each small move of the
    // mouse.
    if (row >= 0 && !outside && row != current_) SelectOnly(row);
  }

  ComboBoxControl* combo_ = nullptr;
  // armed_ means that a release over the rows will choose; scrolling_ means that the scroll bar
  // has the capture for now.
  bool armed_ = false, scrolling_ = false;
};

// CS_DBLCLKS turns the second of two quick presses into WM_LBUTTONDBLCLK, which is handled like a
// first press. The class must be registered before a combo box is created, as Create makes a
// window of it.
void RegisterDropList() { RegisterControl<DropList>("ComboLBox", CS_DBLCLKS); }

// ---- Messages

LRESULT ComboBoxControl::Handle(UINT message, WPARAM wparam, LPARAM lparam) {
  switch (message) {
    case WM_NCCREATE:
      // The scroll bar belongs to the list, and the control draws its own edge.
      SetWindowStyle(window_, Style() & ~(WS_VSCROLL | WS_HSCROLL | WS_BORDER));
      // In WM_NCCREATE the frame has not been measured yet, so the client area covers the whole
      // window from the start.
      SetWindowExStyle(window_, GetWindowExStyle(window_) & ~WS_EX_CLIENTEDGE);
      break;
    case WM_CREATE:
      Create(*reinterpret_cast<const CREATESTRUCT*>(lparam));
      return 0;
    case WM_DESTROY:
      // Closing comes first, while the list still exists to be read, hidden and relieved of the
      // capture.
      Close(false);
      DestroyWindow(list_);
      break;
    case WM_WINDOWPOSCHANGING:
      return OnWindowPosChanging(*reinterpret_cast<WINDOWPOS*>(lparam));
    case WM_SIZE:
      PlaceEdit();
      Redraw();
      return 0;
    case WM_ENABLE:
      return OnEnable(wparam != 0);

    case WM_GETDLGCODE:
      return OnGetDlgCode(reinterpret_cast<const MSG*>(lparam));
    case WM_SETFOCUS:
      return OnSetFocus();
    case WM_KILLFOCUS:
      // With an edit control this window loses the focus merely by handing it on in OnSetFocus;
      // the real changes are then reported by EN_SETFOCUS and EN_KILLFOCUS.
      if (!edit_) FocusMoved(false);
      return 0;
    case WM_KEYDOWN:
    case WM_SYSKEYDOWN:
      // Keys that aren't used go on to the default handling, which Alt+F4 and the menu keys depend
      // on.
      if (Key(int(wparam))) return 0;
      break;
    case WM_CHAR:
      Type(char(wparam));
      return 0;
    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK:
      return OnLButtonDown();
    case WM_COMMAND:
      // Testing edit_ as well keeps a command with a null window from matching a field that has no
      // edit control.
      if (HWND(lparam) == edit_ && edit_) Command(HIWORD(wparam));
      return 0;
    case WM_CTLCOLOREDIT:
    case WM_CTLCOLORSTATIC:
    case WM_CTLCOLORLISTBOX:
      return SendMessage(GetParent(window_), message, wparam, lparam);
  }
  return HandleField(message, wparam, lparam);
}

LRESULT ComboBoxControl::HandleField(UINT message, WPARAM wparam, LPARAM lparam) {
  switch (message) {
    case WM_SETTEXT:
      return OnSetText(lparam);
    case WM_GETTEXT:
      return edit_ ? SendMessage(edit_, message, wparam, lparam) : CopyWindowText(SelectedText(), wparam, lparam);
    case WM_GETTEXTLENGTH:
      return edit_ ? SendMessage(edit_, message, wparam, lparam) : LRESULT(SelectedText().size());
    case WM_CUT:
    case WM_COPY:
    case WM_PASTE:
    case WM_CLEAR:
      return edit_ ? SendMessage(edit_, message) : 0;

    case CB_LIMITTEXT:
      if (edit_) SendMessage(edit_, EM_LIMITTEXT, wparam);
      return 1;
    case CB_GETEDITSEL:
      return edit_ ? SendMessage(edit_, EM_GETSEL, wparam, lparam) : CB_ERR;
    case CB_SETEDITSEL:
      return OnSetEditSel(lparam);
    case CB_SHOWDROPDOWN:
      return OnShowDropDown(wparam != 0);
    case CB_GETDROPPEDSTATE:
      return Dropped();
    case CB_GETDROPPEDCONTROLRECT:
      *reinterpret_cast<RECT*>(lparam) = GetWindowRect(Dropped() ? list_ : window_);
      return 1;
    case CB_GETDROPPEDWIDTH:
      // The list isn't narrower than the control: with 100 set and a window 150 wide, the answer
      // is 150. PlaceList uses the same rule.
      return std::max(drop_width_, Width(GetWindowRect(window_)));
    case CB_SETDROPPEDWIDTH:
      drop_width_ = int(wparam);
      return drop_width_;
    case CB_SETITEMHEIGHT:
      return OnSetItemHeight(int(wparam), lparam);
    case CB_GETITEMHEIGHT:
      // Index -1 stands for the field; other indexes get the one height that the list's rows
      // share.
      return int(wparam) == -1 ? FieldHeight() : List(LB_GETITEMHEIGHT);
    case CB_SETEXTENDEDUI:
      extended_ = wparam != 0;
      return CB_OKAY;
    case CB_GETEXTENDEDUI:
      return extended_;
  }
  return HandleItems(message, wparam, lparam);
}

LRESULT ComboBoxControl::HandleItems(UINT message, WPARAM wparam, LPARAM lparam) {
  // The list's results can be returned as they are, because LB_ERR and LB_ERRSPACE have the same
  // values as CB_ERR and CB_ERRSPACE.
  switch (message) {
    case CB_ADDSTRING:
      return List(LB_ADDSTRING, 0, lparam);
    case CB_INSERTSTRING:
      return List(LB_INSERTSTRING, wparam, lparam);
    case CB_DELETESTRING:
      return OnDeleteString(wparam);
    case CB_RESETCONTENT:
      return OnResetContent();
    case CB_GETCOUNT:
      return List(LB_GETCOUNT);
    case CB_GETCURSEL:
      return List(LB_GETCURSEL);
    case CB_SETCURSEL:
      return OnSetCurSel(wparam);
    case CB_SELECTSTRING:
      return OnSelectString(wparam, lparam);
    case CB_GETLBTEXT:
      return List(LB_GETTEXT, wparam, lparam);
    case CB_GETLBTEXTLEN:
      return List(LB_GETTEXTLEN, wparam);
    case CB_GETITEMDATA:
      return List(LB_GETITEMDATA, wparam);
    case CB_SETITEMDATA:
      return List(LB_SETITEMDATA, wparam, lparam);
    case CB_FINDSTRING:
      return List(LB_FINDSTRING, wparam, lparam);
    case CB_FINDSTRINGEXACT:
      return List(LB_FINDSTRINGEXACT, wparam, lparam);
  }
  return Control::Handle(message, wparam, lparam);
}

LRESULT ComboBoxControl::OnWindowPosChanging(WINDOWPOS& place) {
  // The height that is asked for is that of the open control.
  if (list_ && !(place.flags & SWP_NOSIZE)) {
    // With a closed height of 24, a request for 200 is kept as the open height and the window
    // becomes 24 high. A request for exactly 24, such as FontChanged makes, leaves the kept height
    // alone. Before the list exists the size passes unchanged, and Create takes the open height
    // from its own arguments.
    if (place.cy != ClosedHeight()) drop_height_ = place.cy;
    place.cy = ClosedHeight();
  }
  return 0;
}

LRESULT ComboBoxControl::OnEnable(bool on) {
  if (edit_) EnableWindow(edit_, on);
  // A disabled control must not keep a list open that holds the mouse.
  Close(false);
  Redraw();
  return 0;
}

LRESULT ComboBoxControl::OnGetDlgCode(const MSG* asked) {
  LRESULT code = DLGC_WANTARROWS | DLGC_WANTCHARS;
  // Return and Escape are claimed just while the list is open. Otherwise the dialog gets them for
  // its default and cancel buttons.
  if (asked && Dropped() && (asked->wParam == VK_RETURN || asked->wParam == VK_ESCAPE)) code |= DLGC_WANTMESSAGE;
  return code;
}

LRESULT ComboBoxControl::OnSetFocus() {
  // FocusMoved isn't called for the edit control here, since its EN_SETFOCUS leads there and the
  // parent would be told twice.
  if (edit_)
    SetFocus(edit_);
  else
    FocusMoved(true);
  return 0;
}

LRESULT ComboBoxControl::OnLButtonDown() {
  if (!HasFocus()) SetFocus(window_);
  if (Dropped())
    Close(false);
  else
    Drop();
  return 0;
}

LRESULT ComboBoxControl::OnSetText(LPARAM text) {
  if (!edit_) return CB_ERR;
  // The flag silences CBN_EDITUPDATE and CBN_EDITCHANGE in Command. The list's selection is still
  // cleared there, as the new text need not be an entry.
  setting_text_ = true;
  SendMessage(edit_, WM_SETTEXT, 0, text);
  setting_text_ = false;
  return 1;
}

LRESULT ComboBoxControl::OnDeleteString(WPARAM index) {
  // This is asked before the deletion, which changes the list's selection. A field with an edit
  // control keeps its text when its entry goes.
  bool current = List(LB_GETCURSEL) == LRESULT(int(index));
  LRESULT result = List(LB_DELETESTRING, index);
  if (current && !edit_) Redraw();
  return result;
}

LRESULT ComboBoxControl::OnResetContent() {
  List(LB_RESETCONTENT);
  // Nothing is selected now, so this empties the edit control or repaints the field blank.
  ShowSelection();
  return CB_OKAY;
}

LRESULT ComboBoxControl::OnSetCurSel(WPARAM index) {
  LRESULT result = List(LB_SETCURSEL, index);
  // A selection made by the program updates the field but sends no CBN_SELCHANGE; that comes from
  // Select and Close, for the user's choices.
  ShowSelection();
  return result;
}

LRESULT ComboBoxControl::OnSelectString(WPARAM after, LPARAM text) {
  LRESULT result = List(LB_SELECTSTRING, after, text);
  // A search that finds nothing leaves the field as it was.
  if (result != CB_ERR) ShowSelection();
  return result;
}

LRESULT ComboBoxControl::OnSetEditSel(LPARAM range) {
  if (!edit_) return CB_ERR;
  // A high word of 0xFFFF means the end of the text: 0xFFFF0000 becomes 0 and -1, which selects
  // everything.
  const int start = LOWORD(range), end = HIWORD(range) == WORD(-1) ? -1 : HIWORD(range);
  SendMessage(edit_, EM_SETSEL, start, end);
  return 1;
}

LRESULT ComboBoxControl::OnShowDropDown(bool show) {
  if (show)
    Drop();
  else
    Close(false);
  return 1;
}

LRESULT ComboBoxControl::OnSetItemHeight(int index, LPARAM height) {
  if (index != -1) return List(LB_SETITEMHEIGHT, 0, height);
  // A height of 0 goes back to the font's. FontChanged is called for its layout work, which gives
  // the window its new closed height.
  field_height_ = LOWORD(height);
  FontChanged();
  return CB_OKAY;
}

void ComboBoxControl::Create(const CREATESTRUCT& create) {
  // The height at creation is that of the open control; FontChanged below then shrinks the window
  // to its closed height.
  drop_height_ = create.cy;
  DWORD list_style = WS_POPUP | WS_BORDER | WS_VSCROLL | LBS_NOTIFY;
  if (Has(CBS_SORT)) list_style |= LBS_SORT;
  if (Has(CBS_DISABLENOSCROLL)) list_style |= LBS_DISABLENOSCROLL;
  list_ = CreateWindowEx({.class_name = "ComboLBox",
                          .style = list_style,
                          .ex_style = WS_EX_TOOLWINDOW | WS_EX_TOPMOST,
                          .parent = window_,
                          .parameter = this});
  if (Typable()) {
    // The edit control starts out disabled if the control does; later changes reach it through
    // OnEnable.
    edit_ = CreateWindowEx({.class_name = "Edit",
                            .name = create.name,
                            .style = WS_CHILD | WS_VISIBLE | ES_AUTOHSCROLL | (Style() & WS_DISABLED),
                            .ex_style = WS_EX_NOPARENTNOTIFY,
                            .parent = window_,
                            .id = kEditId});
    // The keys that work the list come to the field.
    auto edit = std::make_shared<WNDPROC>();
    *edit = SetWindowProc(edit_, [this, edit](HWND window, UINT message, WPARAM wparam, LPARAM lparam) -> LRESULT {
      // A key that Key uses up doesn't reach the edit control. The former procedure is held
      // through a shared pointer, because it becomes known only when this function has already
      // been installed.
      if ((message == WM_KEYDOWN || message == WM_SYSKEYDOWN) && Key(int(wparam))) return 0;
      LRESULT result = CallWindowProc(*edit, window, message, wparam, lparam);
      // The edit control's own answer stands, with just the claim to Return and Escape for an open
      // list added.
      if (message == WM_GETDLGCODE) result |= Handle(message, wparam, lparam) & DLGC_WANTMESSAGE;
      return result;
    });
  }
  FontChanged();
}

void ComboBoxControl::FontChanged() {
  // There is nothing to lay out until Create has made the list.
  if (!list_) return;
  auto font = reinterpret_cast<WPARAM>(Font());
  List(WM_SETFONT, font);
  if (edit_) SendMessage(edit_, WM_SETFONT, font);
  SetWindowPos(window_, 0, 0, 0, Width(GetWindowRect(window_)), ClosedHeight(),
               SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE);
  // WM_SIZE comes only if the size really changed, so the edit control is placed here in either
  // case.
  PlaceEdit();
}

int ComboBoxControl::FieldHeight() { return field_height_ > 0 ? field_height_ : Sizes().line + 2; }
// A font line of 16 gives a field of 18 and a closed height of 18 + 2 * (2 + 1) = 24.
int ComboBoxControl::ClosedHeight() { return FieldHeight() + 2 * (kEdge + kInner); }

RECT ComboBoxControl::ButtonRect() const {
  RECT area = InflateRect(Client(), -kEdge, -kEdge);
  // In a client area 100 wide, with scroll bars 17 wide, the button spans 81 to 98 and the field 2
  // to 81. If the control is narrower than a button, the button takes the whole inside and the
  // field has no width.
  area.left = std::max(area.left, area.right - GetSystemMetrics(SM_CXVSCROLL));
  return area;
}

void ComboBoxControl::PlaceEdit() {
  if (!edit_) return;
  RECT area = InflateRect(Client(), -kEdge, -kEdge);
  area.right = ButtonRect().left;
  MoveWindow(edit_, area);
}

// ---- Keys, text and focus

bool ComboBoxControl::Key(int key) {
  // True means the key is used up; false lets the edit control or the default handling have it. F4
  // and the Alt combinations are settled before the selection is looked at.
  bool alt = IsKeyDown(VK_MENU);
  if (key == VK_F4 && !alt && !extended_) {
    Toggle();
    return true;
  }
  if (alt && key != VK_DOWN && key != VK_UP) return false;
  int count = int(List(LB_GETCOUNT)), now = int(List(LB_GETCURSEL)), to = now;
  switch (key) {
    case VK_RETURN:
    case VK_ESCAPE:
      if (!Dropped()) return false;
      Close(key == VK_RETURN);
      return true;
    case VK_DOWN:
    case VK_UP:
      // In the extended interface a plain Down opens a closed list where it would otherwise select
      // the next entry.
      if (alt || (extended_ && !Dropped() && key == VK_DOWN)) {
        Toggle();
        return true;
      }
      to += key == VK_DOWN ? 1 : -1;
      break;
    case VK_PRIOR:
    case VK_NEXT:
      if (!Dropped()) return false;
      // The list works out the row itself, since it knows which rows are in view.
      SendMessage(list_, WM_KEYDOWN, WPARAM(key));
      return true;
    case VK_HOME:
    case VK_END:
      // In an edit control, Home and End move the caret.
      if (edit_) return false;
      to = key == VK_HOME ? 0 : count - 1;
      break;
    default:
      return false;
  }
  // With nothing selected `now` is -1, so Down leads to 0 and Up to -2, which is raised to 0. An
  // empty list gets the bounds 0 and 0, because std::clamp needs an upper bound not below the
  // lower.
  to = std::clamp(to, 0, count - 1 < 0 ? 0 : count - 1);
  // Down on the last entry changes nothing but still counts as used, and sends no notification.
  if (count == 0 || to == now) return true;
  MoveTo(to);
  return true;
}

void ComboBoxControl::Type(char character) {
  DWORD time = GetMessageTime();
  // The cast to BYTE keeps characters above 127, which may be negative as char, from being dropped
  // as control characters. A space counts only while a search is being typed, as part of the
  // entry's text.
  if (edit_ || BYTE(character) < ' ' || (character == ' ' && !type_ahead_.Typing(time))) return;
  int now = int(List(LB_GETCURSEL));
  int found = type_ahead_.Find(character, time, now, int(List(LB_GETCOUNT)), [this](int i) { return ItemText(i); });
  if (found < 0 || found == now) return;
  MoveTo(found);
}

void ComboBoxControl::Command(int code) {
  switch (code) {
    case EN_SETFOCUS:
      return FocusMoved(true);
    case EN_KILLFOCUS:
      return FocusMoved(false);
    case EN_UPDATE:
    case EN_CHANGE:
      // What the user types is no longer the selected entry.
      if (code == EN_UPDATE) List(LB_SETCURSEL, WPARAM(-1));
      if (!setting_text_) Notify(code == EN_UPDATE ? CBN_EDITUPDATE : CBN_EDITCHANGE);
      return;
  }
}

void ComboBoxControl::FocusMoved(bool gained) {
  // The list closes first, so the parent hears of the cancelled list before CBN_KILLFOCUS.
  if (!gained) Close(false);
  if (edit_ && gained && !IsFocusBack()) SendMessage(edit_, EM_SETSEL, 0, -1);
  Redraw();
  Notify(gained ? CBN_SETFOCUS : CBN_KILLFOCUS);
}

// ---- The list

std::string ComboBoxControl::ItemText(int index) const {
  LRESULT length = List(LB_GETTEXTLEN, WPARAM(index));
  if (index < 0 || length < 0) return "";
  // LB_GETTEXT also writes a terminator: an entry of 3 characters needs 4 bytes, and pop_back then
  // drops the last. An index of -1, for no selection, has given an empty string above.
  std::string text(size_t(length) + 1, 0);
  List(LB_GETTEXT, WPARAM(index), reinterpret_cast<LPARAM>(text.data()));
  text.pop_back();
  return text;
}

void ComboBoxControl::Drop() {
  if (Dropped() || !Enabled()) return;
  // Noted before the typed text is looked up: cancelling then returns to no selection, and
  // accepting the entry that matches counts as a change.
  before_drop_ = int(List(LB_GETCURSEL));
  if (edit_ && before_drop_ < 0) {
    std::string typed = GetWindowText(edit_);
    List(LB_SETCURSEL, WPARAM(List(LB_FINDSTRINGEXACT, WPARAM(-1), reinterpret_cast<LPARAM>(typed.c_str()))));
  }
  // The parent may fill the list in answer to this, so PlaceList counts the rows afterwards.
  Notify(CBN_DROPDOWN);
  // The parent may also have destroyed the control in its answer.
  if (!IsWindow(window_)) return;
  // Set before the parent is asked for colours, so that CB_GETDROPPEDCONTROLRECT already gives it
  // the list's rectangle.
  dropped_ = true;
  PlaceList();
  // The parent may size the list when it is asked for the colours.
  HDC dc = GetDC(list_);
  SendMessage(window_, WM_CTLCOLORLISTBOX, reinterpret_cast<WPARAM>(dc), list_);
  ReleaseDC(list_, dc);
  ShowWindow(list_, SW_SHOWNA);
  SetCapture(list_);
  Redraw();
}

void ComboBoxControl::PlaceList() {
  RECT combo = GetWindowRect(window_);
  int row = std::max(int(List(LB_GETITEMHEIGHT)), 1), count = int(List(LB_GETCOUNT));
  // The 2 is the list's border, one pixel above and one below. An open height of 200, a closed one
  // of 24 and rows of 16 give 174 / 16 = 10 rows; a control created just 24 high gives 0 and gets
  // the default.
  int rows = (drop_height_ - ClosedHeight() - 2) / row;
  if (rows < 1) rows = kDefaultRows;
  // Three entries of 16 make a list 50 high. An empty list still shows one blank row.
  int height = std::clamp(count, 1, rows) * row + 2, width = std::max(drop_width_, Width(combo));
  const RECT screen = MonitorFromRect(combo).area;
  // A list that would pass the monitor's right edge moves left: on a monitor 1920 wide, 200 wide
  // at 1850 starts at 1720. If it is wider than the monitor, the left edge wins.
  int left = std::max(std::min(combo.left, screen.right - width), screen.left), top = combo.bottom;
  // The list goes above the control only if it doesn't fit below and there is more room above. On
  // a monitor 1080 high, a control from 1000 to 1024 with a list of 162 puts its top at 838.
  if (top + height > screen.bottom && combo.top - screen.top > screen.bottom - combo.bottom)
    top = std::max(screen.top, combo.top - height);
  SetWindowPos(list_, HWND_TOP, left, top, width, height, SWP_NOACTIVATE);
  int selected = int(List(LB_GETCURSEL));
  if (selected >= 0) List(LB_SETCURSEL, WPARAM(selected));  // brings it into view
}

void ComboBoxControl::Close(bool accept) {
  if (!Dropped()) return;
  // Cleared before the capture is released, because that sends WM_CAPTURECHANGED to the list,
  // which calls Close again.
  dropped_ = false;
  int chosen = int(List(LB_GETCURSEL));
  // Moving through an open list changed the list alone, so on cancelling the field needs no
  // restoring.
  if (!accept) List(LB_SETCURSEL, WPARAM(before_drop_));
  if (GetCapture() == list_) ReleaseCapture();
  ShowWindow(list_, SW_HIDE);
  if (accept && chosen >= 0) ShowSelection();
  Redraw();
  Notify(accept ? CBN_SELENDOK : CBN_SELENDCANCEL);
  Notify(CBN_CLOSEUP);
  // Accepting the entry that was selected before sends CBN_SELENDOK and CBN_CLOSEUP but no
  // CBN_SELCHANGE.
  if (accept && chosen != before_drop_) Notify(CBN_SELCHANGE);
}

void ComboBoxControl::Toggle() {
  if (Dropped())
    Close(true);
  else
    Drop();
}

void ComboBoxControl::MoveTo(int index) {
  if (Dropped())
    List(LB_SETCURSEL, WPARAM(index));
  else
    Select(index);
}

void ComboBoxControl::Select(int index) {
  List(LB_SETCURSEL, WPARAM(index));
  // The field is brought up to date before the notices, so a parent that reads the text in answer
  // gets the new entry.
  ShowSelection();
  Notify(CBN_SELENDOK);
  Notify(CBN_SELCHANGE);
}

void ComboBoxControl::ShowSelection() {
  if (!edit_) return Redraw();
  int selected = int(List(LB_GETCURSEL));
  setting_text_ = true;
  SetWindowText(edit_, ItemText(selected));
  setting_text_ = false;
  List(LB_SETCURSEL, WPARAM(selected));  // the new text took it away
  if (HasFocus()) SendMessage(edit_, EM_SETSEL, 0, -1);
}

void ComboBoxControl::Paint(HDC dc) {
  RECT client = Client();
  DrawBevel(dc, client, Bevel::kSunken);
  DrawArrowButton(dc, ButtonRect(), Arrow::kDown, Dropped(), Enabled());
  // The edit control covers the rest and draws its own text.
  if (edit_) return;

  RECT field = InflateRect(client, -kEdge, -kEdge);
  field.right = ButtonRect().left;
  HBRUSH brush = AskColors(dc, Enabled() ? WM_CTLCOLOREDIT : WM_CTLCOLORSTATIC,
                           Enabled() ? COLOR_WINDOWTEXT : COLOR_GRAYTEXT, Enabled() ? COLOR_WINDOW : COLOR_BTNFACE);
  FillRect(dc, field, brush);
  RECT inner = InflateRect(field, -kInner, -kInner);
  // While the list is open the highlight is on its lit row, so the field is drawn plain.
  if (Focused() && !Dropped()) {
    FillSolidRect(dc, inner, GetSysColor(COLOR_HIGHLIGHT));
    SetTextColor(dc, GetSysColor(COLOR_HIGHLIGHTTEXT));
    DrawFocusRect(dc, inner);
  } else if (!Enabled()) {
    // Set again because the parent may have chosen another text colour when it was asked.
    SetTextColor(dc, GetSysColor(COLOR_GRAYTEXT));
  }
  RECT place = InflateRect(inner, -2, 0);
  DrawText(dc, SelectedText(), &place, DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX | DT_END_ELLIPSIS);
}
