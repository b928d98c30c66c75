// A field with a list that drops down from it. The field takes text, or only shows what was chosen.
#pragma once

#include "platform/controls/control.h"
#include "platform/controls/type_ahead.h"

class ComboBoxControl : public Control {
 public:
  using Control::Control;
  LRESULT Handle(UINT message, WPARAM wparam, LPARAM lparam) override;

 protected:
  void Paint(HDC dc) override;
  void FontChanged() override;

 private:
  friend class DropList;

  bool Typable() const { return (Style() & CBS_TYPEMASK) == CBS_DROPDOWN; }
  bool HasFocus() const { return Focused() || (edit_ && GetFocus() == edit_); }
  bool Dropped() const { return dropped_; }
  int FieldHeight();
  int ClosedHeight();
  RECT ButtonRect() const;

  void Create(const CREATESTRUCT& create);
  void PlaceEdit();
  bool Key(int key);  // Handles a key from the field or the list.
  void Type(char character);
  void Command(int code);  // Handles a notification from the edit control.
  void FocusMoved(bool gained);

  void Drop();
  void PlaceList();
  void Close(bool accept);
  void Toggle();
  void MoveTo(int index);  // Highlights the entry in an open list, or else selects it.
  void Select(int index);  // by the user while the list is closed
  void ShowSelection();    // in the field
  std::string ItemText(int index) const;
  std::string SelectedText() const { return ItemText(int(List(LB_GETCURSEL))); }
  LRESULT List(UINT message, WPARAM wparam = 0, LPARAM lparam = 0) const {
    return SendMessage(list_, message, wparam, lparam);
  }

  // Messages that Handle doesn't take go to these, in this order.
  LRESULT HandleField(UINT message, WPARAM wparam, LPARAM lparam);  // the text, the field and the drop-down
  LRESULT HandleItems(UINT message, WPARAM wparam, LPARAM lparam);  // the list's entries

  // Each of these returns its message's result.
  LRESULT OnWindowPosChanging(WINDOWPOS& place);
  LRESULT OnEnable(bool on);
  LRESULT OnGetDlgCode(const MSG* asked);
  LRESULT OnSetFocus();
  LRESULT OnLButtonDown();
  LRESULT OnSetText(LPARAM text);
  LRESULT OnDeleteString(WPARAM index);
  LRESULT OnResetContent();
  LRESULT OnSetCurSel(WPARAM index);
  LRESULT OnSelectString(WPARAM after, LPARAM text);
  LRESULT OnSetEditSel(LPARAM range);
  LRESULT OnShowDropDown(bool show);
  LRESULT OnSetItemHeight(int index, LPARAM height);

  HWND edit_ = 0, list_ = 0;
  int field_height_ = 0;  // 0 uses the font's height.
  int drop_height_ = 0;   // of the open control, as it was asked for
  int drop_width_ = 0;
  bool extended_ = false, dropped_ = false, setting_text_ = false;
  int before_drop_ = -1;  // the selection to go back to
  TypeAhead type_ahead_;
};

void RegisterDropList();
