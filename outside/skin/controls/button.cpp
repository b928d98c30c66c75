#include "outside/skin/controls/button.h"

#include "outside/skin/dialog.h"
#include "outside/skin/drawing.h"

using namespace skin;

Control::Fitting CTSButton::Fit() const {
  return {.least = {std::max(kButtonWidth, TextWidth(GetCaption(), Face::kLabel) + 2 * kGap), kButtonHeight}};
}

void CTSButton::Paint(HDC dc) {
  const Dialog* dialog = GetDialog();
  const bool amber = GetEnabled() && dialog && GetDlgCtrlID() && dialog->DefaultButton() == GetDlgCtrlID();
  PaintFace(dc, amber ? color::kAccent : color::kButton);
  DrawLine(dc, GetClientRect(), GetCaption(), Face::kLabel, amber ? color::kField : Shade(color::kText), DT_CENTER);
}
