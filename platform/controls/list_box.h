// A list of texts or of entries that the parent draws.
#pragma once

#include <string>
#include <vector>

#include "platform/controls/control.h"
#include "platform/controls/type_ahead.h"

class ListBoxControl : public Control {
 public:
  using Control::Control;
  LRESULT Handle(UINT message, WPARAM wparam, LPARAM lparam) override;

 protected:
  void Paint(HDC dc) override;
  void Arrange() override;
  void FontChanged() override { Redraw(); }
  virtual void Chosen(int notification);  // the user selected or double-clicked

  int Count() const { return int(items_.size()); }
  int RowHeight();
  int PageRows();
  int RowAt(POINT point, bool* outside = nullptr);  // the nearest one, -1 in an empty list
  RECT RowRect(int index);
  void ScrollTo(int top);
  void ShowRow(int index);
  // Moves the highlight; -1 takes it away.
  void SelectOnly(int index);

  int current_ = -1;  // the selection of a single-selection list, else the row with the focus

 private:
  // Fixed when the window is made, whatever happens to its style later.
  enum class Mode { kSingle, kMultiple, kExtended, kNone };
  struct Item {
    std::string text;
    std::uintptr_t data = 0;
    bool selected = false;
  };

  bool Valid(int index) const { return index >= 0 && index < Count(); }
  bool SelectsMany() const { return mode_ == Mode::kMultiple || mode_ == Mode::kExtended; }
  LRESULT Add(int index, LPARAM text, bool sorted);
  LRESULT Delete(int index);
  int Find(int after, std::string_view text, bool exact) const;
  void SelectRange(int from, int to, bool on);

  bool Key(int key);
  void MoveTo(int index);
  void Press(POINT point);
  void EndPress();
  void Drag(POINT point);
  bool HasFocusMark(int index);
  void DrawOwner(HDC dc, int index);

  // Messages that Handle doesn't take go to these, in this order.
  LRESULT HandleItems(UINT message, WPARAM wparam, LPARAM lparam);  // entries and scrolling
  LRESULT HandleSelection(UINT message, WPARAM wparam, LPARAM lparam);

  // Each of these returns its message's result.
  LRESULT OnCreate();
  LRESULT OnFocus(bool gained);
  LRESULT OnChar(WPARAM character);
  LRESULT OnLButtonDblClk(POINT point);
  LRESULT OnResetContent();
  LRESULT OnGetText(int index, char* buffer);
  LRESULT OnGetTextLen(int index);
  LRESULT OnSetItemData(int index, LPARAM data);
  LRESULT OnSetItemHeight(int height);
  LRESULT OnItemFromPoint(POINT point);
  LRESULT OnSelectString(int after, const char* text);
  LRESULT OnSetSel(int item, bool on);
  LRESULT OnGetSelItems(size_t room, int* items);
  LRESULT OnSetCaretIndex(int index);

  std::vector<Item> items_;
  Mode mode_ = Mode::kSingle;
  bool owner_draws_ = false, strings_ = true;
  int row_height_ = 0;  // 0 uses the font's height.
  int top_ = 0, anchor_ = 0;
  TypeAhead type_ahead_;
  bool bar_ = false;  // the window came with a scroll bar
  bool pressed_ = false, pressed_on_ = true;
  POINT mouse_;
};
