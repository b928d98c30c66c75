// A page broken into lines of a given width, for the screen or for a printer. The page must outlive it.
//
// To print: lay it out with the printer's context, and Paint one sheet after another, each from the End of the last.
#pragma once

#include <map>
#include <memory>
#include <optional>

#include "outside/pages/page.h"
#include "platform/draw/gdi.h"

namespace pages {

class PageLayout {
 public:
  static constexpr int kNoLink = -1;
  struct Link {
    std::string_view target;  // as the page has it
    RECT first_line;
  };
  struct Colors {
    COLORREF text, heading, link;
  };

  // Sizes follow the context's dots per inch.
  PageLayout(const Page& page, HDC dc, int width);
  ~PageLayout();
  PageLayout(const PageLayout&) = delete;
  PageLayout& operator=(const PageLayout&) = delete;

  int height() const { return height_; }
  const std::vector<Link>& links() const { return links_; }
  int LinkAt(POINT point) const;
  int End(int top, int room) const;  // of the last whole line that fits into the room below `top`

  // Draws the lines from `top` to `bottom`, with `top` at the origin. The chosen link is shown selected.
  void Paint(HDC dc, POINT origin, int top, int bottom, const Colors& colors, int chosen_link = kNoLink) const;

 private:
  class Breaker;
  struct Box {
    RECT place;
    std::string text;
    HFONT font = nullptr;
    const PagePicture* picture = nullptr;
    int link = kNoLink;
    bool heading = false;
  };

  std::vector<Box> boxes_;
  std::vector<Link> links_;
  std::vector<int> line_ends_;
  std::map<std::pair<int, unsigned>, HFONT> fonts_;  // by size and flags
  int height_ = 0;
};

}  // namespace pages
