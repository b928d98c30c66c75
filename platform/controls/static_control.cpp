#include "platform/controls/static_control.h"

#include <cstdlib>
#include <utility>

#include "platform/window/bevel.h"

StaticControl::~StaticControl() {
  if (own_picture_) SetPicture(nullptr, nullptr);
}

LRESULT StaticControl::Handle(UINT message, WPARAM wparam, LPARAM lparam) {
  switch (message) {
    case WM_CREATE:
      LoadNumbered(reinterpret_cast<const CREATESTRUCT*>(lparam)->name);
      return 0;
    case WM_GETDLGCODE:
      return DLGC_STATIC;
    case WM_NCHITTEST:
      return Has(SS_NOTIFY) ? HTCLIENT : HTTRANSPARENT;
    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK:
      if (Has(SS_NOTIFY)) Notify(message == WM_LBUTTONDOWN ? STN_CLICKED : STN_DBLCLK);
      return 0;
    case WM_SETTEXT: {
      LRESULT result = Control::Handle(message, wparam, lparam);
      Redraw();
      return result;
    }
    case STM_SETICON:
      return SetPicture(reinterpret_cast<HICON>(wparam), nullptr);
    case STM_SETIMAGE:
      return wparam == IMAGE_ICON ? SetPicture(reinterpret_cast<HICON>(lparam), nullptr)
                                  : SetPicture(nullptr, reinterpret_cast<HBITMAP>(lparam));
    case STM_GETICON:
      return reinterpret_cast<LRESULT>(icon_);
    case STM_GETIMAGE:
      return wparam == IMAGE_ICON ? reinterpret_cast<LRESULT>(icon_) : reinterpret_cast<LRESULT>(bitmap_);
  }
  return Control::Handle(message, wparam, lparam);
}

void StaticControl::LoadNumbered(std::string_view text) {
  if ((Kind() != SS_ICON && Kind() != SS_BITMAP) || !text.starts_with('#')) return;
  auto number = unsigned(std::strtoul(std::string(text.substr(1)).c_str(), nullptr, 10));
  if (Kind() == SS_ICON)
    icon_ = LoadIcon(number);
  else
    bitmap_ = LoadBitmap(number);
  own_picture_ = true;
  FitPicture();
}

LRESULT StaticControl::SetPicture(HICON icon, HBITMAP bitmap) {
  HICON old_icon = std::exchange(icon_, icon);
  HBITMAP old_bitmap = std::exchange(bitmap_, bitmap);
  if (std::exchange(own_picture_, false)) {
    if (old_icon) DestroyIcon(old_icon);
    if (old_bitmap) DeleteObject(old_bitmap);
    old_icon = nullptr, old_bitmap = nullptr;
  }
  if (icon || bitmap) {
    FitPicture();
    Redraw();
  }
  return old_icon ? reinterpret_cast<LRESULT>(old_icon) : reinterpret_cast<LRESULT>(old_bitmap);
}

void StaticControl::FitPicture() {
  SIZE size;
  BITMAP bitmap;
  if (icon_)
    size = {GetSystemMetrics(SM_CXICON), GetSystemMetrics(SM_CYICON)};
  else if (bitmap_ && GetObject(bitmap_, &bitmap))
    size = {bitmap.width, bitmap.height};
  if (size.cx > 0 && !Has(SS_CENTERIMAGE))
    SetWindowPos(window_, 0, 0, 0, size.cx, size.cy, SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE);
}

void StaticControl::Paint(HDC dc) {
  RECT area = Client();
  HBRUSH brush = AskColors(dc, WM_CTLCOLORSTATIC, COLOR_WINDOWTEXT, COLOR_BTNFACE);
  FillRect(dc, area, brush);
  switch (Kind()) {
    case SS_ETCHEDHORZ:
      area.bottom = std::min(area.bottom, area.top + 2);
      [[fallthrough]];
    case SS_ETCHEDFRAME:
      return DrawBevel(dc, area, Bevel::kEtched);
    case SS_ICON: {
      int width = GetSystemMetrics(SM_CXICON), height = GetSystemMetrics(SM_CYICON);
      if (icon_) DrawIcon(dc, (Width(area) - width) / 2, (Height(area) - height) / 2, icon_, width, height);
      return;
    }
    case SS_BITMAP: {
      BITMAP size;
      if (!bitmap_ || !GetObject(bitmap_, &size)) return;
      HDC picture = CreateCompatibleDC(dc);
      HBITMAP before = SelectObject(picture, bitmap_);
      int x = (Width(area) - size.width) / 2, y = (Height(area) - size.height) / 2;
      BitBlt(dc, x, y, size.width, size.height, picture, 0, 0, SRCCOPY);
      SelectObject(picture, before);
      return DeleteDC(picture);
    }
  }
  if (Has(SS_SUNKEN)) {
    DrawBevel(dc, area, Bevel::kThinSunken);
    area = InflateRect(area, -3, -1);
  }
  unsigned format = Kind() == SS_CENTER ? DT_CENTER : Kind() == SS_RIGHT ? DT_RIGHT : DT_LEFT;
  if (Has(SS_NOPREFIX)) format |= DT_NOPREFIX;
  if (Has(SS_CENTERIMAGE))
    format |= DT_SINGLELINE | DT_VCENTER;
  else
    format |= Kind() == SS_LEFTNOWORDWRAP ? DT_EXPANDTABS : DT_WORDBREAK | DT_EXPANDTABS;
  if (!Enabled()) SetTextColor(dc, GetSysColor(COLOR_GRAYTEXT));
  DrawText(dc, GetWindowText(window_), &area, format);
}
