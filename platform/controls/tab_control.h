// A row of tabs above the area where the parent shows the page of the chosen one.
#pragma once

#include <string>
#include <vector>

#include "platform/controls/control.h"

class TabControl : public Control {
 public:
  using Control::Control;
  LRESULT Handle(UINT message, WPARAM wparam, LPARAM lparam) override;

 protected:
  void Paint(HDC dc) override;

 private:
  struct Tab {
    std::string text;
    LPARAM param = 0;
  };

  int Count() const { return int(tabs_.size()); }
  bool Valid(int index) const { return index >= 0 && index < Count(); }
  int HeadHeight();
  int TabWidth(const Tab& tab);
  RECT TabRect(int index);
  // The two arrows at the right, while the tabs need more room than there is.
  RECT ArrowRect(bool right);
  bool Overflows();
  int LastFirst();  // how far the tabs scroll

  int TabAt(POINT point);
  bool Key(int key);
  void Press(POINT point);
  void Choose(int index);  // Selects the tab and notifies the parent, as a click does.
  void Show(int index);
  void PaintTab(HDC dc, int index);

  // Each of these returns its message's result.
  LRESULT OnInsertItem(int index, const TCITEM& item);
  LRESULT OnSetItem(int index, const TCITEM& item);
  LRESULT OnGetItem(int index, TCITEM& item);
  LRESULT OnDeleteItem(int index);
  LRESULT OnDeleteAllItems();
  LRESULT OnSetCurSel(int index);
  LRESULT OnAdjustRect(RECT& rect, bool outwards);

  std::vector<Tab> tabs_;
  int current_ = -1, first_ = 0;
};
