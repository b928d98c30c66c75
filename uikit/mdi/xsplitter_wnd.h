// A splitter that remembers the first pane's size, which the program stores, and keeps every pane visible.
#pragma once

#include "platform/frame/splitter_wnd.h"
#include "uikit/namespace.h"

namespace uikit {

class XSplitterWnd : public CSplitterWnd {
 public:
  const MessageMap& Messages() override;

  void SetPaneLimits(int first_row_height, int min_row_height);  // 0: none
  int GetFirstRowHeight() const { return rows_.first; }          // as the user left it

  // The size limits in one direction.
  struct Limits {
    int first = 0, minimum = 0;

    // The last panes keep the minimum; those before them give way.
    void Apply(std::vector<CRowColInfo>& panes, int length, int bar) const;
  };

 protected:
  void OnLButtonDown(UINT keys, POINT at);
  void OnLButtonUp(UINT keys, POINT at);
  void OnSize(UINT kind, int cx, int cy);

  Limits rows_, columns_;
};

}  // namespace uikit
