// A list box over a ListModel of any length.
//
//   model   . . . [a a] [b b b] [c] [d d d d] [e e] [f] . . .
//   box                   | above | on screen | below |            about three screens of rows
//
// The control itself has as many empty entries as there are rows around the visible ones; the model says what stands
// there. When the user comes near their end, the window moves on. A list of less than 8000 rows that is loaded to both
// ends has an entry for each, so that its scroll bar is exact.
//
// The selection is kept here, by the rows' keys: it stays whatever is loaded, read again or dropped.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "uikit/lists/string_model.h"
#include "uikit/lists/xlist_box.h"

namespace uikit {

class ModelListBox : public XListBox {
 public:
  explicit ModelListBox(const ListBoxOptions& options = {}) : XListBox(options) {}
  ModelListBox(FieldOwner& owner, unsigned id, const ListBoxOptions& options = {}) : XListBox(owner, id, options) {}

  enum class Fill { kNow, kLater };
  void AttachList(Fill fill = Fill::kNow);  // Call this once the control exists, and after each change of its size.
  // Shows the model from its start. The caller owns the model and must detach it before destroying it.
  void SetModel(StringModel* model);
  StringModel* model() const { return model_; }

  void RefillAt(std::string_view text, bool clear_model = false);
  void Reload();                    // reads the rows again; the selected one stays where it is on the screen
  void Refresh() { Invalidate(); }  // the texts have changed, not the rows

  // To the first row that doesn't sort before the text; `delayed`: when the user pauses, unless a row is chosen sooner.
  void SelectByText(std::string_view text, bool delayed);
  bool IsAwaitingPause() const { return timer_running_ && !search_text_.empty(); }
  std::string GetSelectedText() const { return focus_ ? focus_->name : std::string(); }

  struct RowMark {
    std::string key, name;
  };
  // Returns the rows in list order. A selected range is loaded completely for this.
  const std::vector<RowMark>& GetSelectedRows();
  int CountSelected() { return int(GetSelectedRows().size()); }

  const MessageMap& Messages() override;

 protected:
  virtual void OnSelectionChanged() {}
  virtual bool IsSameRow(const RowMark& a, const RowMark& b) const { return a.key == b.key && a.name == b.name; }
  void DrawItem(const DRAWITEMSTRUCT& item) override;

  void SelectNothing();  // The focus stays where it is.
  // Selects the row and scrolls so that it has so many rows above it.
  void SelectAndShow(RowPlace place, int rows_above = 0);
  RowPlace PlaceOf(const RowMark& mark);
  RowPlace FocusPlace() { return focus_ ? PlaceOf(*focus_) : RowPlace{}; }
  void NotifySelChange();
  void ForgetTyping() { search_text_.clear(); }
  void SelectPointed(POINT point);  // For the mouse that rests there. What is selected already stays so.
  void NotifyOpened(POINT point);   // as after a double click

 private:
  enum How { kPlain, kToggle, kExtend };
  enum Timer : unsigned { kTypingTimer = 1, kReloadTimer };

  RowMark MarkOf(RowPlace place) const;
  int Order(const RowMark& a, const RowMark& b) const;
  bool IsSelected(const RowMark& row) const;
  std::vector<RowMark>::const_iterator FindSelected(const RowMark& row) const;
  void Select(RowPlace place, How how);
  void CloseRange();

  void FillWindow(RowPlace place, int rows_above);
  void PositionAtText(std::string_view text, int rows_above);
  void PositionAtFocus(int rows_above);
  void Empty();
  void ListRows(RowPlace first, int count);
  RowPlace RowAtIndex(int index);  // of those in the box
  RowPlace RowUnder(POINT point);
  int IndexOf(const RowMark& row);  // -1: not in the box
  int FocusLine();                  // how far below the top row; 0 when it isn't on the screen
  void ScrollTo(int top);
  bool ReloadLater();  // while a search goes on

  void OnKeyDown(UINT key, UINT repeat, UINT flags);
  void OnChar(UINT, UINT, UINT) {}
  void OnLButtonDown(UINT keys, POINT point);
  void OnLButtonDblClk(UINT, POINT point) { NotifyOpened(point); }
  void OnLButtonUp(UINT, POINT) {}
  void OnRButtonDown(UINT keys, POINT point);
  void OnTimer(UINT id);
  void OnVScroll(UINT code, UINT position, HWND bar);
  LRESULT OnDeferredScroll(WPARAM, LPARAM what);
  LRESULT OnLowMemory(WPARAM kind, LPARAM);

  StringModel* model_ = nullptr;
  bool window_mode_ = true;
  std::vector<RowPlace> rows_;  // of the box's entries
  unsigned generation_ = 0;     // of the model, when they were listed
  int visible_rows_ = 1;

  std::optional<RowMark> focus_, anchor_;  // with an anchor, the rows from it to the focus are selected
  std::vector<RowMark> selected_;          // the selected rows when there is no anchor

  std::string search_text_;
  bool timer_running_ = false, timer_fired_ = false;
};

}  // namespace uikit
