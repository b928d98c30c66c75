// The standard controls as objects. Their messages are in platform/controls/controls.h; the common ones have methods
// here.
#pragma once

#include <string>
#include <string_view>

#include "platform/frame/wnd.h"

// Turns method calls on a standard control into messages to its window. ControlObject supplies the
// window class and the shared reading of item texts, and the derived types add the messages of
// their kind. Nothing is stored here: the state lives in the control, so its window must exist
// before these methods are of use. Results are the control's own, which means that a failed list
// call comes back as a negative number.
template <const char* kClass>
struct ControlObject : CWnd {
  bool PreCreateWindow(CREATESTRUCT& window) override {
    // A class name that the creator has set is kept, so a control of a related class can use the
    // same object type.
    if (window.class_name.empty()) window.class_name = kClass;
    return true;
  }

 protected:
  // List boxes and combo boxes differ here only in their message numbers, so the caller passes
  // both messages.
  std::string ReadText(UINT length, UINT text, int index) const {
    const LRESULT size = SendMessage(length, WPARAM(index));
    // A bad index gives -1 as the length, which must be caught before it is turned into an
    // unsigned size.
    if (size < 0) return {};
    // For "Inbox" the length is 5 but the control writes 6 bytes, the last onto the zero at the
    // string's end.
    std::string result(size_t(size), '\0');  // has room for the terminator
    SendMessage(text, WPARAM(index), LPARAM(result.data()));
    return result;
  }
};
namespace control_class {
// These are named arrays because a string literal can't be a template argument; `inline` gives
// each one address in the whole program, and so one ControlObject type.
inline constexpr char kButton[] = "Button", kStatic[] = "Static", kEdit[] = "Edit", kListBox[] = "ListBox",
                      kComboBox[] = "ComboBox", kScrollBar[] = "ScrollBar";
}

struct CButton : ControlObject<control_class::kButton> {
  int GetCheck() const { return int(SendMessage(BM_GETCHECK)); }
  void SetCheck(int state) { SendMessage(BM_SETCHECK, WPARAM(state)); }
};

struct CStatic : ControlObject<control_class::kStatic> {
  // Returns the icon that was set before, so the caller can decide what becomes of it.
  HICON SetIcon(HICON icon) { return reinterpret_cast<HICON>(SendMessage(STM_SETICON, WPARAM(icon))); }
};

struct CEdit : ControlObject<control_class::kEdit> {
  // 0 and -1 select the whole text; a start of -1 removes the selection.
  void SetSel(int start, int end) { SendMessage(EM_SETSEL, WPARAM(start), end); }
  // With nothing selected, the text is inserted at the caret.
  void ReplaceSel(const std::string& text, bool can_undo = false) {
    SendMessage(EM_REPLACESEL, can_undo, LPARAM(text.c_str()));
  }
  void LimitText(int length) { SendMessage(EM_LIMITTEXT, WPARAM(length)); }
  void SetReadOnly(bool on = true) { SendMessage(EM_SETREADONLY, on); }
  int GetLineCount() const { return int(SendMessage(EM_GETLINECOUNT)); }
};

struct CListBox : ControlObject<control_class::kListBox> {
  int AddString(const std::string& text) { return int(SendMessage(LB_ADDSTRING, 0, LPARAM(text.c_str()))); }
  // An index of -1 appends. Unlike AddString, this doesn't sort the list, even if it has the
  // sorting style.
  int InsertString(int index, const std::string& text) {
    return int(SendMessage(LB_INSERTSTRING, WPARAM(index), LPARAM(text.c_str())));
  }
  int DeleteString(int index) { return int(SendMessage(LB_DELETESTRING, WPARAM(index))); }
  void ResetContent() { SendMessage(LB_RESETCONTENT); }
  // The search starts behind `after` and wraps round, so -1 covers the list from its first item.
  // Case is ignored, but the whole text must match.
  int FindStringExact(int after, const std::string& text) const {
    return int(SendMessage(LB_FINDSTRINGEXACT, WPARAM(after), LPARAM(text.c_str())));
  }
  int GetCount() const { return int(SendMessage(LB_GETCOUNT)); }
  int GetCurSel() const { return int(SendMessage(LB_GETCURSEL)); }
  // -1 clears the selection, and the call then returns -1 as well, though nothing failed.
  int SetCurSel(int index) { return int(SendMessage(LB_SETCURSEL, WPARAM(index))); }
  LPARAM GetItemData(int index) const { return SendMessage(LB_GETITEMDATA, WPARAM(index)); }
  // The control only stores the number: if it is a pointer, deleting the item doesn't free what it
  // points to.
  void SetItemData(int index, LPARAM data) { SendMessage(LB_SETITEMDATA, WPARAM(index), data); }
  std::string GetText(int index) const { return ReadText(LB_GETTEXTLEN, LB_GETTEXT, index); }
};

struct CComboBox : ControlObject<control_class::kComboBox> {
  int AddString(const std::string& text) { return int(SendMessage(CB_ADDSTRING, 0, LPARAM(text.c_str()))); }
  int InsertString(int index, const std::string& text) {
    return int(SendMessage(CB_INSERTSTRING, WPARAM(index), LPARAM(text.c_str())));
  }
  int DeleteString(int index) { return int(SendMessage(CB_DELETESTRING, WPARAM(index))); }
  void ResetContent() { SendMessage(CB_RESETCONTENT); }
  // As in the list box, -1 searches from the first item.
  int FindStringExact(int after, const std::string& text) const {
    return int(SendMessage(CB_FINDSTRINGEXACT, WPARAM(after), LPARAM(text.c_str())));
  }
  int GetCount() const { return int(SendMessage(CB_GETCOUNT)); }
  int GetCurSel() const { return int(SendMessage(CB_GETCURSEL)); }
  int SetCurSel(int index) { return int(SendMessage(CB_SETCURSEL, WPARAM(index))); }
  LPARAM GetItemData(int index) const { return SendMessage(CB_GETITEMDATA, WPARAM(index)); }
  void SetItemData(int index, LPARAM data) { SendMessage(CB_SETITEMDATA, WPARAM(index), data); }
  void LimitText(int length) { SendMessage(CB_LIMITTEXT, WPARAM(length)); }
  std::string GetLBText(int index) const { return ReadText(CB_GETLBTEXTLEN, CB_GETLBTEXT, index); }
};
