// The letters from A to Z beside a long list. A click goes to where the list has that letter.
#pragma once

#include "platform/frame/control_objects.h"
#include "uikit/lists/model_list_box.h"

namespace uikit {

class LetterBar : public CStatic {
 public:
  explicit LetterBar(ModelListBox& list) : list_(list) {}
  ~LetterBar() override;

  bool Attach(unsigned id, HWND parent);  // takes the place of a static text
  const MessageMap& Messages() override;

 private:
  RECT GetCell(int letter) const;
  void OnPaint();
  bool OnEraseBkgnd(HDC) { return true; }
  int OnNcHitTest(POINT) { return HTCLIENT; }
  void OnLButtonDown(UINT keys, POINT point);

  ModelListBox& list_;
  HFONT font_ = nullptr;
};

}  // namespace uikit
