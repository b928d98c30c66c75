// Shows a page, with links, pictures and scrolling; no scripts and no forms. It fetches nothing itself: whoever gives
// it a page also gives it the page's pictures, at once or as they arrive, and follows its links.
//
//   view.SetPage(pages::Page(address, html));
//   for (const std::string& picture : view.page().PictureAddresses()) view.SetPicture(picture, Fetch(picture));
//
// The left and right arrow keys go from link to link, and Enter follows the chosen one.
#pragma once

#include "outside/pages/page_layout.h"
#include "outside/skin/controls/scroll_bar.h"

namespace pages {

class PageView : public skin::Control {
 public:
  void SetPage(Page page);  // from its top
  const Page& page() const { return page_; }
  void SetPicture(const std::string& address, std::string bytes);
  int GetScrollPosition() const { return top_; }  // in pixels
  void SetScrollPosition(int top);

  // The whole address of the link that the mouse or the keys are on, or "". kChanged reports that it is another.
  std::string GetLink() const;

  Fitting Fit() const override;
  LRESULT WindowProc(UINT message, WPARAM wparam, LPARAM lparam) override;

 protected:
  virtual void OnLink(const std::string&) { Report(skin::kClicked); }
  void Paint(HDC dc) override;
  void Created() override { bar_.Create(m_hWnd, 0, false); }

 private:
  RECT TextArea() const;
  void Lay();
  int LinkAt(POINT client) const;
  void Choose(int link);
  void StepLink(int step);
  bool OnKey(WPARAM key);

  Page page_;
  std::optional<PageLayout> layout_;
  int top_ = 0;
  int link_ = PageLayout::kNoLink, pressed_ = PageLayout::kNoLink;
  bool chosen_by_key_ = false;
  CTSScrollBar bar_{[this](int top) { SetScrollPosition(top); }};
};

}  // namespace pages
