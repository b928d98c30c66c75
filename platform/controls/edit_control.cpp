/*
 * Runs a text field from window messages: Handle and its three successors sort each message to a
 * method, and what none of them takes ends in Control::Handle. The text, selection and undo steps
 * live in text_, while lines_ knows where the shown lines begin and end. User edits pass through
 * Insert or UndoOrRedo, and both finish in Changed, which lays the lines out before it scrolls and
 * notifies. Painting, hit testing and caret placement all compute pixels from lines_ and the
 * scroll position in top_ and left_, so Lay has to follow a change of text, mask, font or size
 * before they run.
 */
#include "platform/controls/edit_control.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "platform/base/letters.h"
#include "platform/base/resources.h"
#include "platform/menus/menu.h"
#include "platform/window/bevel.h"
#include "platform/window/clipboard.h"
#include "platform/window/strings.h"

namespace {

constexpr char kBullet = '\x95';  // in Windows-1252
constexpr int kSideMargin = 3;

// The context menu. Each item's command is the message that carries it out.
constexpr struct {
  // Zero marks a separator, which is why RunMenuCommand refuses a zero command before it searches
  // the table.
  UINT command;
  unsigned text;
} kMenu[] = {{WM_UNDO, text::kFieldUndo},
             {},
             {WM_CUT, text::kFieldCut},
             {WM_COPY, text::kFieldCopy},
             {WM_PASTE, text::kFieldPaste},
             {WM_CLEAR, text::kFieldDelete},
             {},
             {EM_SETSEL, text::kFieldSelectAll}};

// Converts line ends to CR LF. A single-line field takes the first non-empty line.
std::string WithLineEnds(std::string_view text, bool multi_line) {
  // For "\na\nb\r\nc" a multi-line field gets "\r\na\r\nb\r\nc" and a single-line field gets "a".
  std::string out;
  for (size_t i = 0; i < text.size(); ++i) {
    if (text[i] != '\r' && text[i] != '\n') {
      out += text[i];
    } else if (multi_line) {
      out += "\r\n";
      // A CR LF pair is one line end, so its LF is skipped here; otherwise it would add a second,
      // empty line.
      if (text.substr(i, 2) == "\r\n") ++i;
    } else if (!out.empty()) {
      break;
    }
  }
  return out;
}

}  // namespace

LRESULT EditControl::Handle(UINT message, WPARAM wparam, LPARAM lparam) {
  switch (message) {
    case WM_CREATE:
      return OnCreate(*reinterpret_cast<const CREATESTRUCT*>(lparam));
    case WM_SIZE:
      Lay();
      return 0;
    case WM_SETTEXT:
      SetText(lparam ? reinterpret_cast<const char*>(lparam) : "");
      return 1;
    case WM_GETTEXTLENGTH:
      return LRESULT(text_.Size());
    case WM_GETTEXT:
      return CopyWindowText(text_.Text(), wparam, lparam);
    case WM_GETDLGCODE:
      return OnGetDlgCode(reinterpret_cast<const MSG*>(lparam));

    case WM_SETFOCUS:
      return OnSetFocus();
    case WM_KILLFOCUS:
      return OnKillFocus();
  }
  return HandleInput(message, wparam, lparam);
}

LRESULT EditControl::HandleInput(UINT message, WPARAM wparam, LPARAM lparam) {
  switch (message) {
    case WM_KEYDOWN:
      // Keys that Key turns down, such as Page Up in a single-line field, travel on to
      // Control::Handle.
      if (Key(int(wparam))) return 0;
      break;
    case WM_CHAR:
      Type(char(wparam));
      return 0;

    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK:
      Press(MousePoint(lparam), message == WM_LBUTTONDBLCLK);
      return 0;
    case WM_MOUSEMOVE:
      if (selecting_) Drag(MousePoint(lparam));
      return 0;
    case WM_TIMER:
      if (wparam != kDragTimer) break;
      // No mouse moves arrive while the mouse rests outside the field, so the timer repeats the
      // last drag point to keep the text scrolling.
      if (!PtInRect(Client(), mouse_)) Drag(mouse_);
      return 0;
    case WM_LBUTTONUP:
      // Releasing the capture brings WM_CAPTURECHANGED, and OnCaptureChanged then clears
      // selecting_ and stops the timer.
      if (selecting_) ReleaseCapture();
      return 0;
    case WM_CAPTURECHANGED:
      return OnCaptureChanged(HWND(lparam));

    case WM_RBUTTONDOWN:
      // The caret isn't moved, so the selection is still there for the context menu to act on.
      if (!Focused()) SetFocus(window_);
      return 0;
    case WM_CONTEXTMENU:
      return OnContextMenu(lparam);
    case WM_COMMAND:
      if (RunMenuCommand(LOWORD(wparam))) return 0;
      break;

    case WM_VSCROLL:
      if (MultiLine()) return OnVScroll(wparam);
      break;
    case WM_HSCROLL:
      return OnHScroll(wparam);
  }
  return HandleEditing(message, wparam, lparam);
}

LRESULT EditControl::HandleEditing(UINT message, WPARAM wparam, LPARAM lparam) {
  switch (message) {
    case WM_CUT:
      return OnCut();
    case WM_COPY:
      Copy();
      return 0;
    case WM_PASTE:
      if (Writable()) Paste();
      return 0;
    case WM_CLEAR:
      return OnClear();
    case WM_UNDO:
    case EM_UNDO:
      return OnUndo();
    case EM_CANUNDO:
      return Writable() && text_.CanUndo();
    case EM_EMPTYUNDOBUFFER:
      text_.ForgetSteps();
      return 0;

    case EM_GETSEL:
      return OnGetSel(reinterpret_cast<int*>(wparam), reinterpret_cast<int*>(lparam));
    case EM_SETSEL:
      return OnSetSel(int(wparam), int(lparam));
    case EM_REPLACESEL:
      // Insert doesn't test Writable, so a program can change a read-only field this way. The
      // methods that act for the user test it before they call Insert.
      Insert(reinterpret_cast<const char*>(lparam), wparam ? EditText::Step::kOther : EditText::Step::kFinal);
      return 0;
    case EM_SCROLLCARET:
      ScrollToCaret();
      return 1;
    case EM_GETMODIFY:
      return modified_;
    case EM_SETMODIFY:
      modified_ = wparam != 0;
      return 0;
    case EM_LIMITTEXT:
      // Only Insert applies the limit. Text already in the field stays whole, and SetText may
      // exceed it.
      limit_ = wparam;
      return 0;
    case EM_GETLIMITTEXT:
      return LRESULT(limit_);
    case EM_SETREADONLY:
      return OnSetReadOnly(wparam != 0);
    case EM_SETPASSWORDCHAR:
      return OnSetPasswordChar(char(wparam));
    case EM_GETPASSWORDCHAR:
      return static_cast<unsigned char>(password_);
  }
  return HandleLines(message, wparam, lparam);
}

LRESULT EditControl::HandleLines(UINT message, WPARAM wparam, LPARAM lparam) {
  // A negative position stands for the start of the selection, and one past the end is taken as
  // the end of the text.
  auto current = [&](WPARAM position) {
    return lines_.LineOf(int(position) < 0 ? text_.Selection().begin : std::min(size_t(position), text_.Size()));
  };
  switch (message) {
    case EM_GETLINECOUNT:
      return lines_.Count();
    case EM_LINEINDEX: {
      int line = int(wparam) < 0 ? current(wparam) : int(wparam);
      return line < lines_.Count() ? LRESULT(lines_.Start(line)) : -1;
    }
    case EM_LINELENGTH: {
      if (int(wparam) < 0) {  // what isn't selected of the selection's lines
        TextRange range = text_.Selection();
        // With a line at 10 to 18 and 12 to 15 selected, 2 characters lie before the selection and
        // 3 after it, so the answer is 5.
        size_t before = range.begin - lines_.Start(lines_.LineOf(range.begin));
        // The selection may end past the line's End. Nothing of the line is left behind it then,
        // and the max keeps the unsigned difference from going below zero.
        size_t end = std::max(lines_.End(lines_.LineOf(range.end)), range.end);
        return LRESULT(before + end - range.end);
      }
      if (wparam > text_.Size()) return 0;
      int line = current(wparam);
      return LRESULT(lines_.End(line) - lines_.Start(line));
    }
    case EM_GETLINE: {
      if (int(wparam) < 0 || int(wparam) >= lines_.Count()) return 0;
      WORD room;
      // The caller passes the buffer's size in its first WORD, which must be read before the copy
      // overwrites it.
      std::memcpy(&room, reinterpret_cast<const char*>(lparam), sizeof room);
      size_t start = lines_.Start(int(wparam)), length = lines_.End(int(wparam)) - start;
      // No terminating zero is written; the caller relies on the returned count.
      return LRESULT(text_.Text().copy(reinterpret_cast<char*>(lparam), std::min<size_t>(length, room), start));
    }
    case EM_LINEFROMCHAR:
      return current(wparam);
    case EM_LINESCROLL:
      if (!MultiLine()) return 0;
      ScrollTo(top_ + int(lparam), left_ + int(wparam) * Sizes().average);
      return 1;
    case EM_GETFIRSTVISIBLELINE:
      return top_;
    case EM_POSFROMCHAR: {
      POINT point = PointOf(std::min(size_t(wparam), text_.Size()));
      return MAKELPARAM(point.x, point.y);
    }
    case EM_CHARFROMPOS: {
      size_t position = PositionAt(MousePoint(lparam));
      return MAKELPARAM(int(position), lines_.LineOf(position));
    }
  }
  return Control::Handle(message, wparam, lparam);
}

LRESULT EditControl::OnCreate(const CREATESTRUCT& create) {
  if (Has(ES_PASSWORD)) password_ = kBullet;
  // Going to text_ directly, not through SetText, means that creation sends no EN_UPDATE or
  // EN_CHANGE.
  text_.SetText(create.name);
  Lay();
  return 0;
}

LRESULT EditControl::OnGetDlgCode(const MSG* asked) {
  LRESULT code = DLGC_HASSETSEL | DLGC_WANTCHARS | DLGC_WANTARROWS;
  // Without ES_WANTRETURN, a plain Return is left to the dialog for its default button, and only
  // Ctrl+Return is claimed. Tab below works alike: plain Tab still moves the focus.
  if (asked && MultiLine() && asked->wParam == VK_RETURN && (Has(ES_WANTRETURN) || IsKeyDown(VK_CONTROL)))
    code |= DLGC_WANTMESSAGE;
  if (asked && MultiLine() && asked->wParam == VK_TAB && IsKeyDown(VK_CONTROL)) code |= DLGC_WANTMESSAGE;
  return code;
}

LRESULT EditControl::OnSetFocus() {
  // The system has one caret for the thread's windows, so it exists only while this field has the
  // focus and goes in OnKillFocus.
  CreateCaret(window_, nullptr, 1, Sizes().line);
  PlaceCaret();
  ShowCaret(window_);
  // Paint hides the selection of a field without focus unless ES_NOHIDESEL is set, so gaining or
  // losing the focus changes the picture.
  Redraw();
  Notify(EN_SETFOCUS);
  return 0;
}

LRESULT EditControl::OnKillFocus() {
  DestroyCaret();
  Redraw();
  Notify(EN_KILLFOCUS);
  return 0;
}

LRESULT EditControl::OnCaptureChanged(HWND gainer) {
  // Capture passing to this same window doesn't end the selection. Any other change does, whether
  // the button went up or another window took the capture.
  if (gainer == window_) return 0;
  selecting_ = false;
  KillTimer(window_, kDragTimer);
  return 0;
}

LRESULT EditControl::OnContextMenu(LPARAM where) {
  // A position of -1 means that the menu was asked for from the keyboard; it then opens just below
  // the caret's line.
  const bool by_key = where == -1;
  const POINT caret = PointOf(text_.Caret());
  OpenMenu(by_key ? ClientToScreen(window_, {caret.x, caret.y + Sizes().line}) : MousePoint(where));
  return 0;
}

LRESULT EditControl::OnVScroll(WPARAM request) {
  // The bar gets the current line count and page size before the target is worked out from the
  // request.
  Arrange();
  ScrollTo(ScrollTarget(SB_VERT, request, top_), left_);
  Notify(EN_VSCROLL);
  return 0;
}

LRESULT EditControl::OnHScroll(WPARAM request) {
  Arrange();
  ScrollTo(top_, ScrollTarget(SB_HORZ, request, left_, Sizes().average));
  Notify(EN_HSCROLL);
  return 0;
}

LRESULT EditControl::OnCut() {
  Copy();
  // A read-only field still copies. A masked one keeps its text, since Copy refuses it and cutting
  // would merely lose it.
  if (!Masked() && Writable() && !text_.Selection().Empty()) Insert("", EditText::Step::kOther);
  return 0;
}

LRESULT EditControl::OnClear() {
  if (Writable() && !text_.Selection().Empty()) Insert("", EditText::Step::kOther);
  return 0;
}

LRESULT EditControl::OnUndo() {
  if (!Writable() || !text_.CanUndo()) return 0;
  UndoOrRedo(true);
  return 1;
}

LRESULT EditControl::OnGetSel(int* start, int* end) {
  TextRange range = text_.Selection();
  if (start) *start = int(range.begin);
  if (end) *end = int(range.end);
  // A selection from 3 to 7 gives 3 | 7 << 16 = 458755. An end above 65535 doesn't fit in the
  // upper half, so the result is -1 and only the pointers carry the positions.
  return range.end > 0xFFFF ? -1 : LRESULT(range.begin | range.end << 16);
}

LRESULT EditControl::OnSetSel(int start, int end) {
  // A negative start drops the selection and leaves the caret in place. A negative end means the
  // end of the text, so 0 and -1 select everything.
  if (start < 0)
    text_.MoveTo(text_.Caret(), false);
  else
    text_.Select(size_t(start), end < 0 ? text_.Size() : size_t(end));
  column_ = -1;
  Redraw();
  // A multi-line field doesn't scroll here; a program that wants the caret in view sends
  // EM_SCROLLCARET.
  if (!MultiLine()) ScrollToCaret();
  PlaceCaret();
  return 0;
}

LRESULT EditControl::OnSetReadOnly(bool on) {
  SetWindowStyle(window_, on ? Style() | ES_READONLY : Style() & ~ES_READONLY);
  Redraw();
  return 1;
}

LRESULT EditControl::OnSetPasswordChar(char mask) {
  password_ = mask;
  // Lay rebuilds mask_ with the new character and measures it. A mask of 0 shows the text itself.
  Lay();
  return 0;
}

// ---- Layout

std::string_view EditControl::ShownLine(int line) const {
  // Positions from lines_ fit the mask as well as the text, because Lay keeps mask_ as long as the
  // text.
  return Shown().substr(lines_.Start(line), lines_.End(line) - lines_.Start(line));
}

RECT EditControl::TextArea() {
  RECT area = Client();
  int line = Sizes().line;
  area.left += kSideMargin;
  // The area stays at least one pixel wide, even in a field narrower than its margins.
  area.right = std::max(area.left + 1, area.right - kSideMargin);
  // A single line is centred: a client height of 23 and a line height of 16 put it at 3 to 19.
  area.top = MultiLine() ? area.top + 1 : area.top + (Height(area) - line) / 2;
  if (!MultiLine()) area.bottom = area.top + line;
  return area;
}

// Counts whole lines only. The minimum of 1 matters to ScrollToCaret, whose clamp would have its
// bounds reversed for a page of 0.
int EditControl::PageLines() { return std::max(1, Height(TextArea()) / Sizes().line); }

int EditControl::LineLeft(int line) {
  RECT area = TextArea();
  // One pixel is kept free for the caret behind the text. In an area of width 100 from x = 3,
  // right-aligned text of width 40 has 59 to spare and starts at 62, less left_. Text too wide for
  // the area starts at the left edge, where scrolling can reach all of it.
  int room = Width(area) - 1 - (Has(ES_CENTER) || Has(ES_RIGHT) ? Sizes().TextWidth(ShownLine(line)) : 0);
  int indent = room <= 0 ? 0 : Has(ES_RIGHT) ? room : Has(ES_CENTER) ? room / 2 : 0;
  return area.left + indent - left_;
}

// The point may lie outside the client area when the position is scrolled out of view;
// ScrollToCaret relies on that to see how far to go.
POINT EditControl::PointOf(size_t position) {
  int line = lines_.LineOf(position);
  std::string_view before = ShownLine(line).substr(0, position - lines_.Start(line));
  return {LineLeft(line) + Sizes().TextWidth(before), TextArea().top + (line - top_) * Sizes().line};
}

size_t EditControl::PositionAt(POINT point) {
  int y = point.y - TextArea().top, height = Sizes().line;
  // Division truncates towards zero, so negative heights are shifted to round down: with a line
  // height of 16, y = -1 gives one line above top_ and y = -17 gives two.
  int line = MultiLine() ? top_ + (y < 0 ? (y + 1) / height - 1 : y / height) : 0;
  line = std::clamp(line, 0, lines_.Count() - 1);
  std::string_view text = ShownLine(line);
  size_t column = BorderNear(text, Sizes(), point.x - LineLeft(line));
  // The end of a wrapped line is the start of the next one.
  if (lines_.Wrapped(line) && column == text.size() && column > 0) --column;
  return lines_.Start(line) + column;
}

void EditControl::Lay(size_t unchanged) {
  // The mask has to match the text's length before the lines are laid out, since Shown returns it
  // for a masked field.
  if (Masked()) mask_.assign(text_.Size(), password_);
  // Lines wrap only where the field can't scroll sideways. The width passed below is then one
  // pixel short of the area, leaving room for the caret.
  bool wraps = MultiLine() && !Has(ES_AUTOHSCROLL) && !Has(WS_HSCROLL);
  lines_.Lay(Shown(), Sizes(), wraps ? Width(TextArea()) - 1 : 0, !MultiLine(), unchanged);
  // The new layout may be shorter or narrower, so the old scroll position is clamped again. The
  // redraw is separate because ScrollTo skips its own when the position doesn't change.
  ScrollTo(top_, left_);
  Redraw();
}

void EditControl::Arrange() {
  // The bars stay when there is nothing to scroll, so that lines don't break anew.
  if (Has(WS_VSCROLL)) SetBar(SB_VERT, lines_.Count(), PageLines(), top_, true);
  if (Has(WS_HSCROLL)) SetBar(SB_HORZ, lines_.Widest() + 1, Width(TextArea()), left_, true);
}

void EditControl::ScrollTo(int top, int left) {
  // The last page stays full: with 10 lines and a page of 4, top is at most 6.
  top = MultiLine() ? std::clamp(top, 0, std::max(0, lines_.Count() - PageLines())) : 0;
  left = std::clamp(left, 0, std::max(0, lines_.Widest() + 1 - Width(TextArea())));
  if (top != top_ || left != left_) {
    if (top != top_ && Has(WS_VSCROLL)) SetScrollPos(window_, SB_VERT, top);
    if (left != left_ && Has(WS_HSCROLL)) SetScrollPos(window_, SB_HORZ, left);
    top_ = top;
    left_ = left;
    Redraw();
  }
  // The caret is placed even when nothing scrolled, because Lay and MoveCaret count on this after
  // the text or the position changed.
  PlaceCaret();
}

void EditControl::ScrollToCaret() {
  RECT area = TextArea();
  int line = lines_.LineOf(text_.Caret());
  int top = std::clamp(top_, line - PageLines() + 1, line);
  // A caret out of view is brought in by an extra quarter of the width, so that typing doesn't
  // scroll at every character. In an area from 3 to 103, x = 110 scrolls by 8 + 25 = 33. While the
  // mouse selects there is no extra jump, and the text creeps.
  int x = PointOf(text_.Caret()).x, left = left_, jump = selecting_ ? 0 : Width(area) / 4;
  if (x < area.left) left -= area.left - x + jump;
  if (x >= area.right) left += x - area.right + 1 + jump;
  ScrollTo(top, left);
}

void EditControl::PlaceCaret() {
  // SetCaretPos moves the thread's caret whichever window owns it, so without the focus this would
  // displace another field's caret.
  if (!Focused()) return;
  POINT point = PointOf(text_.Caret());
  SetCaretPos(point.x, point.y);
}

// ---- Changing the text

void EditControl::SetText(std::string_view text) {
  text_.SetText(std::string(text));
  top_ = left_ = 0;
  column_ = -1;
  modified_ = false;
  Lay();
  // Text set by a program is reported only for a single-line field, as the system's own edit
  // control does.
  if (MultiLine()) return;
  Notify(EN_UPDATE);
  Notify(EN_CHANGE);
}

void EditControl::Insert(std::string_view text, EditText::Step step) {
  std::string inserted = WithLineEnds(text, MultiLine());
  if (limit_ > 0) {
    // The selection is about to be replaced, so it doesn't count: a limit of 10, a size of 9 and 2
    // selected leave room for 3. Text already over the limit leaves 0, where a plain unsigned
    // subtraction would wrap.
    size_t kept = text_.Size() - text_.Selection().Length(), room = limit_ > kept ? limit_ - kept : 0;
    if (inserted.size() > room) {
      // A CR LF isn't split: "ab\r\n" with room for 3 is cut to "ab".
      if (room > 0 && inserted[room - 1] == '\r') --room;
      inserted.resize(room);
      Notify(EN_MAXTEXT);
      MessageBeep();
      // When nothing fits, the selection stays as it was. Deletions pass an empty text, which
      // never exceeds the room and so doesn't get here.
      if (inserted.empty()) return;
    }
  }
  // Text that a program appends scrolls along only while its place is in view.
  int line = lines_.LineOf(text_.Caret());
  bool follow = step == EditText::Step::kTyping || step == EditText::Step::kDeleting || !MultiLine() ||
                (line >= top_ && line < top_ + PageLines());
  // Read before Replace alters the selection. The text ahead of this position doesn't change,
  // which lets Lay start from there.
  size_t from = text_.Selection().begin;
  text_.Replace(inserted, step);
  Changed(from, follow);
}

void EditControl::Changed(size_t from, bool follow) {
  modified_ = true;
  column_ = -1;
  Lay(from);
  if (follow) ScrollToCaret();
  // Both notifications come after the layout, so a parent that asks for lines or positions in its
  // handler gets the new ones.
  Notify(EN_UPDATE);
  Notify(EN_CHANGE);
}

void EditControl::UndoOrRedo(bool undo) {
  // The step may have touched any part of the text, so the layout starts from 0.
  if (Writable() && (undo ? text_.Undo() : text_.Redo())) Changed(0, true);
}

void EditControl::Delete(size_t to) {
  if (!Writable()) return;
  bool selected = !text_.Selection().Empty();
  // Selecting up to `to` lets Insert do the removal. If `to` is the caret itself, the selection
  // stays empty and nothing is changed or notified.
  if (!selected) text_.Select(text_.Caret(), to);
  if (!text_.Selection().Empty()) Insert("", selected ? EditText::Step::kOther : EditText::Step::kDeleting);
}

void EditControl::Copy() {
  // Returning before the clipboard is opened keeps its contents when there is nothing to copy.
  if (Masked() || text_.Selection().Empty()) return;
  if (!OpenClipboard(window_)) return MessageBeep();
  EmptyClipboard();
  SetClipboardData(CF_TEXT, std::string(text_.SelectedText()));
  CloseClipboard();
}

void EditControl::Paste() {
  if (!OpenClipboard(window_)) return MessageBeep();
  auto text = GetClipboardData(CF_TEXT);
  // Closed before Insert notifies the parent, whose handler may want to open the clipboard itself.
  CloseClipboard();
  if (!text) return;
  // The text ends at its first zero. Without one, find returns npos and the size stays.
  text->resize(std::min(text->size(), text->find('\0')));
  if (Has(ES_NUMBER)) std::erase_if(*text, [](char c) { return !IsDigit(c); });
  // If no characters remain, as when letters are pasted into a number field, inserting the empty
  // text would delete the selection.
  if (!text->empty()) Insert(*text, EditText::Step::kOther);
}

// ---- Keys

void EditControl::MoveCaret(size_t position, bool extend) {
  text_.MoveTo(position, extend);
  column_ = -1;
  ScrollToCaret();
  Redraw();
}

void EditControl::MoveLines(int lines, bool extend) {
  int line = lines_.LineOf(text_.Caret()), to = std::clamp(line + lines, 0, lines_.Count() - 1);
  POINT point = PointOf(text_.Caret());
  // The column is kept in pixels of the text, not of the window, so scrolling on the way doesn't
  // shift it.
  if (column_ < 0) column_ = point.x + left_;
  int column = column_;
  // At the first or last line there is nowhere further to go, so the caret runs to that line's
  // start or end.
  if (to == line)
    MoveCaret(lines < 0 ? lines_.Start(line) : lines_.End(line), extend);
  else
    MoveCaret(PositionAt({column - left_, point.y + (to - line) * Sizes().line}), extend);
  // MoveCaret has just cleared column_. Restoring it lets the caret cross a short line and return
  // to its old column in a longer one.
  column_ = column;
}

bool EditControl::Key(int key) {
  bool shift = IsKeyDown(VK_SHIFT), control = IsKeyDown(VK_CONTROL);
  size_t caret = text_.Caret();
  TextRange selection = text_.Selection();
  int line = lines_.LineOf(caret);
  switch (key) {
    case VK_LEFT:
      // A plain arrow with a selection only collapses it to the near edge. In a masked field, Ctrl
      // with an arrow goes to the end of the text and so doesn't reveal where words break.
      if (!shift && !control && !selection.Empty())
        MoveCaret(selection.begin, false);
      else
        MoveCaret(Masked() && control ? 0 : control ? text_.PreviousWord(caret) : text_.Previous(caret), shift);
      return true;
    case VK_RIGHT:
      if (!shift && !control && !selection.Empty())
        MoveCaret(selection.end, false);
      else
        MoveCaret(Masked() && control ? text_.Size() : control ? text_.NextWord(caret) : text_.Next(caret), shift);
      return true;
    case VK_HOME:
      MoveCaret(control ? 0 : lines_.Start(line), shift);
      return true;
    case VK_END:
      // The End of a wrapped line counts as the start of the next, so the caret stops one
      // character earlier to remain on this line.
      if (control)
        MoveCaret(text_.Size(), shift);
      else
        MoveCaret(lines_.Wrapped(line) ? lines_.End(line) - 1 : lines_.End(line), shift);
      return true;
    case VK_UP:
    case VK_DOWN:
      if (MultiLine()) MoveLines(key == VK_UP ? -1 : 1, shift);
      return true;
    case VK_PRIOR:
    case VK_NEXT:
      if (!MultiLine()) return false;
      ScrollTo(top_ + (key == VK_PRIOR ? -PageLines() : PageLines()), left_);
      MoveLines(key == VK_PRIOR ? -PageLines() : PageLines(), shift);
      return true;
    case VK_DELETE:
      if (shift && !selection.Empty())
        SendMessage(window_, WM_CUT);
      else
        Delete(control ? text_.NextWord(caret) : text_.Next(caret));
      return true;
    case VK_INSERT:
      if (control) SendMessage(window_, WM_COPY);
      if (shift) SendMessage(window_, WM_PASTE);
      return true;
  }
  return false;
}

void EditControl::Type(char character) {
  constexpr char kCtrlA = 1, kCtrlC = 3, kBackspace = 8, kCtrlBackspace = 127, kCtrlV = 22, kCtrlX = 24, kCtrlY = 25,
                 kCtrlZ = 26;
  switch (character) {
    case kCtrlA:
      text_.Select(0, text_.Size());
      PlaceCaret();
      return Redraw();
    // Sent as messages, since windows that stand in for this one filter them.
    case kCtrlC:
      SendMessage(window_, WM_COPY);
      return;
    case kCtrlV:
      SendMessage(window_, WM_PASTE);
      return;
    case kCtrlX:
      SendMessage(window_, WM_CUT);
      return;
    case kCtrlY:
      return UndoOrRedo(false);
    case kCtrlZ:
      return UndoOrRedo(!IsKeyDown(VK_SHIFT));
    case kBackspace:
      return Delete(text_.Previous(text_.Caret()));
    case kCtrlBackspace:
      return Delete(text_.PreviousWord(text_.Caret()));
    // A single-line or read-only field swallows these without a beep.
    case '\r':
    case '\n':
    case '\t':
      if (MultiLine() && Writable()) Insert(character == '\t' ? "\t" : "\r\n", EditText::Step::kTyping);
      return;
  }
  // The cast matters where char is signed: accented letters above 127 would be negative there and
  // be dropped as control characters.
  if (static_cast<unsigned char>(character) < ' ' || !Writable()) return;
  if (Has(ES_NUMBER) && !IsDigit(character)) return MessageBeep();
  Insert({&character, 1}, EditText::Step::kTyping);
}

// ---- Mouse

void EditControl::Press(POINT point, bool double_click) {
  // The system reports a third click as an ordinary press, so it is recognised by its time and
  // distance from the double click. This has to happen before both are overwritten below; mouse_
  // is read only after a double click has set it.
  bool triple_click = !double_click && double_click_time_ != 0 &&
                      GetMessageTime() - double_click_time_ < GetDoubleClickTime() &&
                      std::abs(point.x - mouse_.x) + std::abs(point.y - mouse_.y) <= GetSystemMetrics(SM_CXDOUBLECLK);
  if (!Focused()) SetFocus(window_);
  size_t position = PositionAt(point);
  unit_.reset();
  double_click_time_ = double_click ? GetMessageTime() : 0;
  if (triple_click) {
    int line = lines_.LineOf(position);
    // The unit runs to the start of the next line and so includes the line break; the last line
    // ends with the text.
    unit_ = {lines_.Start(line), line + 1 < lines_.Count() ? lines_.Start(line + 1) : text_.Size()};
  } else if (double_click) {
    unit_ = Masked() ? TextRange{0, text_.Size()} : text_.WordAt(position);
  }
  if (unit_) {
    text_.Select(unit_->begin, unit_->end);
    PlaceCaret();
    Redraw();
  } else {
    MoveCaret(position, IsKeyDown(VK_SHIFT));
  }
  selecting_ = true;
  mouse_ = point;
  // With the capture, moves and the button's release arrive even from outside the field.
  SetCapture(window_);
  SetTimer(window_, kDragTimer, kDragMilliseconds);
}

void EditControl::Drag(POINT point) {
  mouse_ = point;
  size_t position = PositionAt(point);
  if (unit_) {
    // Whole words or lines on either side of the first one.
    TextRange here = Masked() ? *unit_ : text_.WordAt(position);
    // The word or line first clicked stays selected: with a unit of 10 to 15, dragging into a word
    // at 2 to 6 selects 2 to 15, and into one at 20 to 25 selects 10 to 25.
    if (position < unit_->begin)
      text_.Select(unit_->end, here.begin);
    else
      text_.Select(unit_->begin, std::max(unit_->end, position > unit_->end ? here.end : position));
    ScrollToCaret();
    Redraw();
  } else if (position != text_.Caret()) {
    // Reached only when the position changes, so small mouse moves within a character don't
    // redraw.
    MoveCaret(position, true);
  }
}

bool EditControl::RunMenuCommand(UINT command) {
  if (!command || std::ranges::none_of(kMenu, [&](auto& item) { return item.command == command; })) return false;
  // For EM_SETSEL, 0 and -1 select the whole text.
  SendMessage(window_, command, 0, command == EM_SETSEL ? -1 : 0);
  return true;
}

void EditControl::OpenMenu(POINT screen) {
  bool selected = !text_.Selection().Empty(), text_waits = IsClipboardFormatAvailable(CF_TEXT);
  // Mirrors the tests that the commands make themselves, so that an item is grey when choosing it
  // would do nothing. Select All falls through to the last return.
  auto can = [&](UINT command) {
    switch (command) {
      case WM_UNDO:
        return Writable() && text_.CanUndo();
      case WM_CUT:
        return selected && Writable() && !Masked();
      case WM_COPY:
        return selected && !Masked();
      case WM_PASTE:
        return Writable() && text_waits;
      case WM_CLEAR:
        return selected && Writable();
    }
    return text_.Size() > 0;
  };
  HMENU menu = CreatePopupMenu();
  for (auto& item : kMenu) {
    if (item.command)
      AppendMenu(menu, can(item.command) ? MF_STRING : MF_GRAYED, item.command, LoadString(item.text));
    else
      AppendMenu(menu, MF_SEPARATOR);
  }
  // The choice comes back as WM_COMMAND and reaches RunMenuCommand, so the menu can be destroyed
  // right after.
  TrackPopupMenu(menu, TPM_RIGHTBUTTON, screen, window_);
  DestroyMenu(menu);
}

// ---- Painting

void EditControl::Paint(HDC dc) {
  RECT client = Client(), area = TextArea();
  // A read-only field gets the background of a disabled one but keeps the normal text colour.
  bool active = Enabled() && Writable();
  HBRUSH brush = AskColors(dc, active ? WM_CTLCOLOREDIT : WM_CTLCOLORSTATIC,
                           Enabled() ? COLOR_WINDOWTEXT : COLOR_GRAYTEXT, active ? COLOR_WINDOW : COLOR_BTNFACE);
  FillRect(dc, client, brush);
  COLORREF text_color = Enabled() ? GetTextColor(dc) : GetSysColor(COLOR_GRAYTEXT);

  TextRange selection = text_.Selection();
  if (!Focused() && !Has(ES_NOHIDESEL)) selection = {};
  const FontSizes& sizes = Sizes();
  int saved = SaveDC(dc);
  // Keeps text that is scrolled sideways out of the margins, with one pixel to spare on each side.
  IntersectClipRect(dc, {area.left - 1, client.top, area.right + 1, client.bottom});

  int last = std::min(lines_.Count(), top_ + PageLines());
  for (int line = top_; line < last; ++line) {
    std::string_view text = ShownLine(line);
    size_t start = lines_.Start(line);
    int left = LineLeft(line), x = 0, y = area.top + (line - top_) * sizes.line;
    auto selected = [&](size_t i) { return start + i >= selection.begin && start + i < selection.end; };
    // Runs of one colour without tabs.
    for (size_t i = 0; i < text.size() && left + x < area.right;) {
      size_t end = i;
      int width = 0;
      do {
        // A tab's width depends on where it starts, hence the x passed here. It also forms a run
        // of its own: "ab\tc" without a selection is drawn as "ab", the tab and "c".
        width += sizes.Advance(text[end], x + width);
      } while (text[end++] != '\t' && end < text.size() && text[end] != '\t' && selected(end) == selected(i));
      // Runs left of the area aren't drawn, but their width still counts towards x below.
      if (left + x + width > area.left) {
        if (selected(i))
          FillSolidRect(dc, {left + x, y, left + x + width, y + sizes.line}, GetSysColor(COLOR_HIGHLIGHT));
        SetTextColor(dc, selected(i) ? GetSysColor(COLOR_HIGHLIGHTTEXT) : text_color);
        if (text[i] != '\t') TextOut(dc, left + x, y, text.substr(i, end - i));
      }
      x += width;
      i = end;
    }
    // A selected line end shows as a blank.
    if (MultiLine() && !lines_.Wrapped(line) && selected(text.size()))
      FillSolidRect(dc, {left + x, y, left + x + sizes.average, y + sizes.line}, GetSysColor(COLOR_HIGHLIGHT));
  }
  RestoreDC(dc, saved);
}
