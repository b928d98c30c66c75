/*
 * Lays out a page in the width of the window and turns mouse, wheel and keys into scrolling and
 * the choice of a link. A new page, picture or window size leads to Lay, which builds the layout
 * anew and passes on to SetScrollPosition, where the position is clamped and the scroll bar and
 * the drawing follow. The chosen link is an index into the layout's links, shared by mouse and
 * keys; chosen_by_key_ keeps the mouse from undoing a choice made by the keys.
 */
#include "outside/pages/page_view.h"

#include "outside/skin/drawing.h"
#include "platform/controls/control.h"
#include "platform/window/mouse_wheel.h"

namespace pages {

using namespace skin;

namespace {
constexpr int kBorder = 2, kNoLink = PageLayout::kNoLink;
constexpr SIZE kLeast{160, 64};
}  // namespace

void PageView::SetPage(Page page) {
  // The layout points into the page's links and pictures, so it has to go before the page changes.
  layout_.reset();
  page_ = std::move(page);
  top_ = 0;
  link_ = pressed_ = kNoLink;
  Lay();
}

void PageView::SetPicture(const std::string& address, std::string bytes) {
  layout_.reset();
  page_.SetPicture(address, std::move(bytes));
  Lay();
}

skin::Control::Fitting PageView::Fit() const { return {.least = kLeast, .grows_across = true, .grows_down = true}; }

RECT PageView::TextArea() const {
  RECT area = InflateRect(GetClientRect(), -kMargin, -kGap);
  area.right -= kGap;  // for the scroll bar, whether it shows or not
  return area;
}

void PageView::Lay() {
  if (!m_hWnd) return;
  layout_.emplace(page_, CClientDC(0), Width(TextArea()));
  SetScrollPosition(top_);
}

void PageView::SetScrollPosition(int top) {
  if (!layout_) return;
  top_ = std::clamp(top, 0, std::max(layout_->height() - Height(TextArea()), 0));
  bar_.SetBar(layout_->height(), Height(TextArea()), top_);
  Redraw();
}

std::string PageView::GetLink() const {
  return layout_ && link_ != kNoLink ? page_.Resolve(layout_->links()[size_t(link_)].target) : std::string();
}

int PageView::LinkAt(POINT client) const {
  const RECT area = TextArea();
  return layout_ ? layout_->LinkAt({client.x - area.left, client.y - area.top + top_}) : kNoLink;
}

void PageView::Choose(int link) {
  if (std::exchange(link_, link) == link) return;
  Redraw();
  Report(kChanged);
}

void PageView::StepLink(int step) {
  const int count = layout_ ? int(layout_->links().size()) : 0;
  if (count == 0) return;
  // Goes round at both ends: of 3 links, a step of -1 from link 0 gives (0 - 1 + 3) % 3 = 2.
  const int link = link_ == kNoLink ? (step > 0 ? 0 : count - 1) : (link_ + step + count) % count;
  const RECT& place = layout_->links()[size_t(link)].first_line;
  // Scrolls no further than needed: at 100 in a view 200 high, a link from 350 to 364 moves the
  // top to 164.
  SetScrollPosition(std::max(std::min(top_, place.top), place.bottom - Height(TextArea())));
  chosen_by_key_ = true;
  Choose(link);
}

bool PageView::OnKey(WPARAM key) {
  // One row less than the view, so that a row stays in sight for the reader.
  const int page = std::max(Height(TextArea()) - kRowHeight, kRowHeight);
  for (const auto& [scrolls, distance] : {std::pair{VK_UP, -kRowHeight},
                                          {VK_DOWN, kRowHeight},
                                          {VK_PRIOR, -page},
                                          {VK_NEXT, page},
                                          {VK_SPACE, page},
                                          {VK_HOME, -kFar},
                                          {VK_END, kFar}})
    if (key == WPARAM(scrolls)) return SetScrollPosition(top_ + distance), true;
  if (key == VK_LEFT || key == VK_RIGHT) return StepLink(key == VK_LEFT ? -1 : 1), true;
  if (key == VK_RETURN && link_ != kNoLink) return OnLink(GetLink()), true;
  return false;
}

LRESULT PageView::WindowProc(UINT message, WPARAM wparam, LPARAM lparam) {
  switch (message) {
    case WM_GETDLGCODE: {
      // Enter is asked for only when the keys chose the link, so a mouse that rests on one does
      // not take it from the dialog.
      const bool follows = lparam && wparam == VK_RETURN && link_ != kNoLink && chosen_by_key_;
      return DLGC_WANTARROWS | (follows ? LRESULT{DLGC_WANTMESSAGE} : 0);
    }
    case WM_SIZE:
      bar_.PlaceIn(InflateRect(GetClientRect(), -kBorder, -2 * kBorder));
      Lay();
      return 0;
    case WM_MOUSEWHEEL:
      SetScrollPosition(top_ + int(lparam) * kRowHeight);
      return true;
    case WM_KEYDOWN:
      if (OnKey(wparam)) return 0;
      break;
    case WM_MOUSEMOVE: {
      const int link = LinkAt(MousePoint(lparam));
      if (link != kNoLink) SetCursor(LoadCursor(IDC_HAND)), chosen_by_key_ = false;
      // Off the links, the mouse leaves a link alone that the keys chose.
      if (!chosen_by_key_) Choose(link);
      return 0;
    }
    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK:
      SetFocus();
      pressed_ = LinkAt(MousePoint(lparam));
      return 0;
    case WM_LBUTTONUP:
      if (const int link = std::exchange(pressed_, kNoLink); link != kNoLink && link == LinkAt(MousePoint(lparam))) {
        link_ = link;
        OnLink(GetLink());
      }
      return 0;
  }
  return Control::WindowProc(message, wparam, lparam);
}

void PageView::Paint(HDC dc) {
  const RECT client = GetClientRect(), area = TextArea();
  FillFramed(dc, client, Shade(color::kField), HasFocus() ? color::kAccent : Shade(color::kField));
  if (!layout_) return;
  IntersectClipRect(dc, InflateRect(client, -kBorder, -kBorder));
  // Shifts the page so that its row top_ lands at area.top, and rows above it still show in the
  // margin.
  layout_->Paint(dc, {area.left, 0}, top_ - area.top, top_ - area.top + client.bottom,
                 {Shade(color::kText), Shade(color::kText), Shade(color::kAccent)}, link_);
}

}  // namespace pages
