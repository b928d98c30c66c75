/*
 * Draws and switches a check box or a radio button. Both a click and a caller go through SetValue,
 * which also keeps a group of radio buttons down to one choice by looking through the windows
 * beside this one.
 */
#include "outside/skin/controls/radio.h"

#include "outside/skin/drawing.h"
#include "outside/skin/pictures.h"

using namespace skin;

namespace {
constexpr int kMark = 14, kDot = 8, kTextIndent = 20;
}

void CTSRadio::SetValue(bool on) {
  value_ = on;
  Redraw();
  // Turning off stops here, which also ends the recursion of the SetValue(false) below. Before the
  // window exists there are no siblings to find, so a value set that early leaves the others
  // alone.
  if (!on || group_ == kCheckBox || !m_hWnd) return;
  for (HWND sibling = GetWindow(GW_HWNDFIRST); sibling; sibling = ::GetWindow(sibling, GW_HWNDNEXT))
    if (auto* other = FromHandle<CTSRadio>(sibling); other && other != this && other->group_ == group_)
      other->SetValue(false);
}

void CTSRadio::Clicked() {
  // For a radio button this is true whatever its value, so a second click does not turn it off.
  SetValue(group_ != kCheckBox || !value_);
  Report(kClicked);
}

Control::Fitting CTSRadio::Fit() const {
  return {.least = {kTextIndent + TextWidth(GetCaption()), kRowHeight}, .is_line = true};
}

void CTSRadio::Paint(HDC dc) {
  RECT area = GetClientRect();
  const RECT mark = Centred({0, 0, kMark, area.bottom}, {kMark, kMark});
  const COLORREF edge = HasFocus() ? color::kAccent : IsHovered() ? color::kText : color::kEdge;
  FillFramed(dc, mark, Shade(color::kField), Shade(edge), 1, group_ == kCheckBox ? kCorner : kMark / 2);
  if (value_ && group_ == kCheckBox)
    DrawPicture(dc, mark, picture::kSkinTick, GetEnabled() ? Tint::kPlain : Tint::kFaded);
  else if (value_)
    FillRounded(dc, Centred(mark, {kDot, kDot}), Shade(color::kAccent), kDot / 2);
  area.left = kTextIndent;
  DrawLine(dc, area, GetCaption(), Face::kText, HasFocus() ? color::kAccent : Shade(color::kText));
}
