/*
 * Breaks a page's runs into boxes of text and pictures on lines of a given width, paints them, and
 * finds links and the ends of sheets. The constructor hands each run to a Breaker, together with
 * the text of the run behind it. The Breaker puts boxes on the current line with their tops at 0,
 * and EndLine then moves them to their place on the page and notes the line's bottom. Painting and
 * searching only read these boxes, whose coordinates run from 0 down to height_.
 */
#include "outside/pages/page_layout.h"

#include <algorithm>

#include "outside/skin/drawing.h"
#include "platform/draw/screen.h"

namespace pages {

namespace {

using message::HtmlRun;
using message::TextFormat;

constexpr int kPoints[] = {7, 8, 8, 9, 10, 12, 14};  // of HTML's sizes 1 to 7
constexpr int kFirstHeadingSize = 5;
constexpr int kIndent = 20, kDeepestIndent = 6, kLeading = 3;  // in pixels of the screen
constexpr char kBullet[] = "\x95";

}  // namespace

// Fills one line after another.
class PageLayout::Breaker {
 public:
  Breaker(PageLayout& layout, HDC dc, int width)
      : layout_(layout), dc_(dc), dots_(GetDeviceCaps(dc, LOGPIXELSY)), width_(std::max(width, 1)) {}

  // The last word keeps room for what `next` joins to it, such as the comma after a link.
  void Add(const HtmlRun& run, const PagePicture* picture, std::string_view next) {
    if (run.format.kind() == TextFormat::kLineEnd) return EndLine();
    // Only the first run of a line sets its level, so a later run on the same line cannot change
    // the indent or alignment.
    if (IsLineEmpty()) level_ = run.format.level, x_ = Left();
    const Box style = StyleOf(run);
    if (run.format.flags & TextFormat::kStartsItem) AddItemMark(run.format);
    SelectObject(dc_, style.font);
    if (picture) return AddPicture(*picture, style);
    const int joined = GetTextExtent(dc_, next.substr(0, next.find(' '))).cx;
    for (std::string_view text = run.text; !text.empty();) {
      // A blank is a word of its own: "a b" gives "a", " " and "b". Only the run's last word
      // counts what joins it.
      const size_t length = text[0] == ' ' ? 1 : std::min(text.find(' '), text.size());
      const int needed = length == text.size() ? joined : 0;
      text.remove_prefix(AddWord(text.substr(0, length), style, run.format.flags & TextFormat::kFixedPitch, needed));
    }
  }

  // An empty line is the gap between two paragraphs.
  void EndLine() {
    DropLastBlank();
    int height = IsLineEmpty() && layout_.height_ ? Scaled(skin::kGap) : 0;
    const std::span line = std::span(layout_.boxes_).subspan(line_start_);
    for (const Box& box : line) height = std::max(height, Height(box.place) + Scaled(kLeading));
    const int spare = std::max(width_ - x_, 0);
    const int shift = level_ == TextFormat::kCentre ? spare / 2 : level_ == TextFormat::kRight ? spare : 0;
    for (Box& box : line) {
      // Centres the box in the line: with a leading of 3, boxes 12 and 20 high make a line of 23
      // and move down by 5 and 1.
      box.place = OffsetRect(box.place, shift, layout_.height_ + (height - Height(box.place)) / 2);
      if (box.link != kNoLink && IsRectEmpty(layout_.links_[size_t(box.link)].first_line))
        layout_.links_[size_t(box.link)].first_line = box.place;
    }
    // The ends never decrease, which the binary search in End needs.
    layout_.line_ends_.push_back(layout_.height_ += height);
    line_start_ = layout_.boxes_.size();
    x_ = Left();
  }
  bool IsLineEmpty() const { return line_start_ == layout_.boxes_.size(); }

 private:
  int Scaled(int pixels) const { return pixels * dots_ / kScreenDotsPerInch; }
  int Left() const { return level_ >= TextFormat::kRight ? 0 : std::min(level_, kDeepestIndent) * Scaled(kIndent); }

  Box StyleOf(const HtmlRun& run) {
    const bool is_link = run.format.kind() == TextFormat::kLink;
    constexpr unsigned kStyles =
        TextFormat::kBold | TextFormat::kItalic | TextFormat::kFixedPitch | TextFormat::kUnderline;
    const unsigned flags = (run.format.flags & kStyles) | (is_link ? TextFormat::kUnderline : 0u);
    const int size = std::clamp<int>(run.format.size, 1, std::size(kPoints));
    HFONT& font = layout_.fonts_[{size, flags}];
    if (!font)
      font = CreateFontIndirect({.lfHeight = -PixelsOfPoints(kPoints[size - 1], dots_),
                                 .lfWeight = flags & TextFormat::kBold ? FW_BOLD : FW_NORMAL,
                                 .lfItalic = bool(flags & TextFormat::kItalic),
                                 .lfUnderline = bool(flags & TextFormat::kUnderline),
                                 .lfPitchAndFamily = flags & TextFormat::kFixedPitch ? FIXED_PITCH : FF_SWISS,
                                 .lfFaceName = flags & TextFormat::kFixedPitch ? "" : "Tessaril Medium"});
    // The runs of one link share its address.
    auto& links = layout_.links_;
    // Compares where the characters lie, not what they say, so two neighbouring links whose equal
    // targets are stored apart stay two.
    if (is_link && (links.empty() || links.back().target.data() != run.link.view().data()))
      links.push_back({run.link, {}});
    return {.font = font, .link = is_link ? int(links.size()) - 1 : kNoLink, .heading = size >= kFirstHeadingSize};
  }

  // It would show as an underlined gap after a link.
  void DropLastBlank() {
    if (IsLineEmpty() || !layout_.boxes_.back().text.ends_with(' ')) return;
    Box& last = layout_.boxes_.back();
    last.text.pop_back();
    // The blank was measured in its box's font, while the context may already hold that of the
    // next word.
    const auto current = SelectObject(dc_, last.font);
    const int width = GetTextExtent(dc_, " ").cx;
    SelectObject(dc_, current);
    last.place.right -= width;
    x_ -= width;
  }

  void Put(Box box, SIZE size) {
    box.place = {x_, 0, x_ + size.cx, size.cy};
    x_ += size.cx;
    Box* const last = IsLineEmpty() ? nullptr : &layout_.boxes_.back();
    // Text merges only where the edges touch, which keeps an item mark apart from text that starts
    // further right.
    if (last && !last->picture && !box.picture && last->font == box.font && last->link == box.link &&
        last->place.right == box.place.left) {
      last->text += box.text;
      last->place.right = box.place.right;
    } else {
      layout_.boxes_.push_back(std::move(box));
    }
  }

  void AddItemMark(const TextFormat& format) {
    if (!IsLineEmpty()) return;
    Box box = StyleOf({});
    box.text = format.item == 0 ? kBullet : std::to_string(format.item) + ".";
    SelectObject(dc_, box.font);
    const SIZE size = GetTextExtent(dc_, box.text);
    // The mark ends one gap before the indent: with an indent of 40, a mark 10 wide and a gap of
    // 6, it starts at 24.
    x_ = std::max(Left() - size.cx - Scaled(skin::kGap), 0);
    Put(std::move(box), size);
    x_ = std::max(x_, Left());
  }

  void AddPicture(const PagePicture& picture, Box box) {
    SIZE size{Scaled(picture.size().cx), Scaled(picture.size().cy)};
    const int room = std::max(width_ - Left(), 1);
    // Keeps the proportions: 400 by 300 in a room of 200 becomes 200 by 150. The product is taken
    // in 64 bits as it could overflow an int.
    if (size.cx > room) size = {room, std::max(int(std::int64_t{size.cy} * room / size.cx), 1)};
    if (!IsLineEmpty() && x_ + size.cx > width_) EndLine();
    box.picture = &picture;
    Put(std::move(box), size);
  }

  // Returns how many characters it took. A word that is longer than a line is cut.
  size_t AddWord(std::string_view word, Box box, bool keeps_blanks, int joined) {
    if (word == " " && !keeps_blanks && (IsLineEmpty() || x_ >= width_)) return 1;
    size_t fitting = 0;
    const int room = width_ - Left();
    SIZE size{0, GetTextExtent(dc_, " ").cy};
    for (; fitting < word.size(); ++fitting) {
      const int wider = size.cx + GetTextExtent(dc_, word.substr(fitting, 1)).cx;
      // At least one character is taken even if it is too wide, or the loop in Add would never
      // end.
      if (wider > room && fitting > 0) break;
      size.cx = wider;
    }
    // With 70 of 90 pixels used, a word of 18 fits, but not if a comma of 3 joins it.
    if (word != " " && !IsLineEmpty() && x_ + size.cx + joined > width_) EndLine();
    box.text = word.substr(0, fitting);
    Put(std::move(box), size);
    return fitting;
  }

  PageLayout& layout_;
  const HDC dc_;
  const int dots_, width_;
  // Index of the current line's first box. Boxes from here on have no final place yet.
  size_t line_start_ = 0;
  int level_ = 0, x_ = 0;
};

PageLayout::PageLayout(const Page& page, HDC dc, int width) {
  // Restoring this state also takes the layout's fonts out of the context again, before the
  // destructor deletes them.
  const int saved = SaveDC(dc);
  Breaker breaker(*this, dc, width);
  const auto& runs = page.runs();
  for (size_t i = 0; i < runs.size(); ++i)
    breaker.Add(runs[i], page.PictureOf(runs[i]), i + 1 < runs.size() ? runs[i + 1].text : "");
  // A page need not end with a line end, and without EndLine its last boxes would stay at the top
  // of the page.
  if (!breaker.IsLineEmpty()) breaker.EndLine();
  RestoreDC(dc, saved);
}

PageLayout::~PageLayout() {
  for (const auto& [style, font] : fonts_) DeleteObject(font);
}

int PageLayout::LinkAt(POINT point) const {
  const auto box = std::ranges::find_if(boxes_, [&](const Box& one) { return PtInRect(one.place, point); });
  return box == boxes_.end() ? kNoLink : box->link;
}

int PageLayout::End(int top, int room) const {
  // With line ends at 20, 45 and 70 and a top of 20, a room of 40 gives 45. A room of 10 holds no
  // whole line and gives 30, so that printing still moves on.
  const auto after = std::ranges::upper_bound(line_ends_, top + room);
  return after != line_ends_.begin() && after[-1] > top ? after[-1] : top + room;
}

void PageLayout::Paint(HDC dc, POINT origin, int top, int bottom, const Colors& colors, int chosen_link) const {
  const int saved = SaveDC(dc);
  SetBkMode(dc, TRANSPARENT);
  for (const Box& box : boxes_) {
    if (box.place.bottom <= top || box.place.top >= bottom) continue;
    const RECT place = OffsetRect(box.place, origin.x, origin.y - top);
    if (box.picture) {
      DrawIcon(dc, place.left, place.top, box.picture->icon(), Width(place), Height(place));
      continue;
    }
    const bool chosen = box.link != kNoLink && box.link == chosen_link;
    if (chosen) skin::FillRounded(dc, InflateRect(place, 1, 1), colors.link, skin::kCorner / 2);
    SelectObject(dc, box.font);
    SetTextColor(dc, chosen                ? skin::color::kField
                     : box.link != kNoLink ? colors.link
                     : box.heading         ? colors.heading
                                           : colors.text);
    TextOut(dc, place.left, place.top, box.text);
  }
  RestoreDC(dc, saved);
}

}  // namespace pages
