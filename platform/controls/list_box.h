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
  LRESULT Add(int index, LPARAM text, bool sorted);
  LRESULT Delete(int index);
  int Find(int after, std::string_view text, bool exact) const;
  void SelectRange(int from, int to, bool on);
  LRESULT Selections(UINT message, WPARAM wparam, LPARAM lparam);

  bool Key(int key);
  void MoveTo(int index);
  void Press(POINT point);
  void Drag(POINT point);
  void DrawOwner(HDC dc, int index);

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
