// A status bar whose panes fit their texts and may hold combo boxes. It can stand at a frame's upper edge, too.
//
//   bar.Create(frame, 3, CBRS_TOP, 0xE810);
//   bar.SetPane(0, SBPS_NORMAL, {"12 messages", "10000 messages"});  // shows the first, has room for all
//   bar.AddComboBox(order_, CBS_DROPDOWNLIST, 2540);
//   bar.SizePaneToText(1, order_);
#pragma once

#include <initializer_list>
#include <string_view>
#include <vector>

#include "platform/frame/control_objects.h"
#include "platform/frame/status_bar.h"
#include "uikit/namespace.h"

namespace uikit {

class PaneStatusBar : public CStatusBar {
 public:
  bool Create(HWND parent, int panes, DWORD style, unsigned id);

  void SetPane(int index, UINT style, std::initializer_list<std::string_view> texts);
  void SetPaneFromRes(int index, UINT style, std::initializer_list<unsigned> texts);

  // The combo box belongs to the caller, who fills it.
  bool AddComboBox(CComboBox& combo, DWORD style, unsigned id);
  // Makes the pane wide enough for the text, or else for the selected entry, and places the combo box in it.
  void SizePaneToText(int index, CComboBox& combo, std::string_view text = {});
  void PlaceControls();

  const MessageMap& Messages() override;
  SIZE CalcFixedLayout(bool stretch, bool horizontal) override;

 protected:
  virtual int MeasureText(std::string_view text) const;
  void OnSize(UINT kind, int cx, int cy);

 private:
  std::vector<CComboBox*> combos_;
};

}  // namespace uikit
