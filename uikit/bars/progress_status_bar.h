// A status bar whose panes can be clicked: each such pane is a HotSpot, which may also show how far something is. "&"
// in its texts marks the letter of an access key.
#pragma once

#include <vector>

#include "uikit/bars/hot_spot.h"
#include "uikit/bars/pane_status_bar.h"

namespace uikit {

class ProgressStatusBar : public PaneStatusBar {
 public:
  bool Create(HWND parent, int panes, DWORD style, unsigned id);

  // The item belongs to the caller and posts its command to the bar's parent.
  void AddItem(HotSpot& item, int pane, unsigned caption);
  void LayoutItems();

  const MessageMap& Messages() override;
  void DoPaint(HDC dc) override;

 protected:
  int MeasureText(std::string_view text) const override;
  void DrawPane(HDC dc, const Pane& pane, const RECT& place) override;

 private:
  struct Item {
    HotSpot* spot;
    int pane;
  };

  void OnLButtonDown(UINT flags, POINT point);
  void OnMouseMove(UINT flags, POINT point);
  void OnLButtonUp(UINT flags, POINT point);
  void OnCaptureChanged(HWND gainer);

  std::vector<Item> items_;
  HotSpot* pressed_ = nullptr;
  MouseCapture capture_;
};

}  // namespace uikit
