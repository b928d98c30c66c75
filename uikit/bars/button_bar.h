// The row of command buttons under a frame's menu. Each kind of document window has a row of its own; the bar shows the
// one that suits the active window.
//
// A row is a dialog table with the places, commands and captions of its buttons. A custom control whose class is a
// number has the picture of that number, and the picture's size unless it has a caption, too:
//
//   const DialogTable kReaderButtons{
//       1283, "", {.height = 28},
//       Button{1150, "Move to\nIn Tray"}.At(47, 3, 43, 22),
//       Custom{1144, "1853"}.At(93, 3, 43, 22),
//   };
#pragma once

#include <span>
#include <vector>

#include "platform/frame/control_bar.h"
#include "uikit/bars/hot_spot.h"

namespace uikit {

class ButtonBar : public CControlBar {
 public:
  ~ButtonBar() override;

  // The bar starts hidden. Returns false if a table is missing. All rows get the height of the first table.
  bool Create(CFrameWnd& frame, std::span<const unsigned> tables);
  void Activate(unsigned table);  // 0: none
  unsigned shown() const { return shown_ ? shown_->table : 0; }

  const MessageMap& Messages() override;
  SIZE CalcFixedLayout(bool stretch, bool horizontal) override;
  void OnUpdateCmdUI(CFrameWnd* target, bool disable) override;
  void DoPaint(HDC dc) override;

 private:
  struct Row {
    unsigned table;
    std::vector<HotSpot> buttons;
  };
  class ButtonUI;

  void OnLButtonDown(UINT flags, POINT point);
  void OnMouseMove(UINT flags, POINT point);
  void OnLButtonUp(UINT flags, POINT point);
  void OnCaptureChanged(HWND gainer);
  LRESULT OnHelpHitTest(WPARAM, LPARAM point);
  void EndPress();

  std::vector<Row> rows_;
  Row* shown_ = nullptr;
  HotSpot* pressed_ = nullptr;
  MouseCapture capture_;
  HFONT font_ = nullptr;
  int height_ = 0;
};

// Sizes the buttons with pictures to fit them and moves the others of their row along. `places` holds the table's
// positions on entry and the final ones on return. The buttons are centred in a bar of `height`; -1 uses the table's
// height, which may grow. Returns the bar's height.
struct ButtonPlace {
  RECT place;
  SIZE picture;  // 0 x 0: none
};
int LayoutButtons(std::span<ButtonPlace> places, int height, int table_height = 0);

}  // namespace uikit
