/*
 * Turns runs of formatted text into positioned lines, whose pieces have one font each. SetText and
 * LayoutText read the runs from HTML, while Begin, LayoutOne, AddBreak and Finish take them from
 * the caller; both ways lead to LayoutRun, which picks the font and indents and fills lines
 * through AddSegment and FitText. The place reached is kept in x_, top_ and line_height_ between
 * runs, so runs must come in reading order. Lines point to fonts in fonts_, so a full Reset ends
 * the life of both.
 */
#include "uikit/views/styled_layout.h"

#include <algorithm>
#include <utility>

namespace uikit {

namespace {

constexpr char kBullet = '\x95';                           // in Windows-1252
constexpr int kLargerPercent = 120, kSmallerPercent = 90;  // for each step of the font's size

// Without the cast, characters from 128 up would be negative where char is signed, and would count
// as blanks.
bool IsBlank(char c) { return static_cast<unsigned char>(c) <= ' '; }
bool IsControl(char c) { return static_cast<unsigned char>(c) < ' '; }

// The end of what fits into `room`: after a word, or nothing.
struct Fit {
  size_t end = 0;
  int width = 0;
};
// Walks on by characters: `word` is the running end and width, `fit` the last word's end that had
// room. At 8 units a character and room for 90, "one two three" leaves `fit` at "one two" with 56,
// and the walk stops at "thre" with 96.
Fit FitText(const LayoutFont& font, std::string_view text, int room, bool link, bool line_start) {
  size_t length = text.size();
  while (length && IsControl(text[length - 1])) length--;
  Fit fit, word;
  for (size_t i = 0; i < length; i++) {
    word.width += font.widths[static_cast<unsigned char>(text[i])];
    word.end = i + 1;
    // The length is tested first, so text[i + 1] is not read past the last character. A link has
    // no word ends inside it.
    const bool word_ends = word.end == length || (!link && !IsBlank(text[i]) && IsBlank(text[i + 1]));
    if (!word_ends) {
      // If nothing has fitted yet at the start of a line, the walk goes on, because the whole word
      // will be taken and its end is needed.
      if (word.width > room && (fit.end || !line_start)) break;
      continue;
    }
    if (word.width > room) {
      if (!fit.end && line_start) fit = word;  // a word longer than the line stands alone
      break;
    }
    fit = word;
  }
  return fit;
}

}  // namespace

// ---- State

void StyledLayout::Clear(bool fonts) {
  lines_.clear();
  if (!fonts) return;
  // The base font belongs to the caller, so just the fonts made here are deleted.
  for (const auto& font : fonts_)
    if (font->owned) DeleteObject(font->font);
  fonts_.clear();
}

void StyledLayout::Reset(bool all) {
  // -1 makes LayoutText measure again.
  average_ = -1;
  base_height_ = top_ = x_ = width_ = line_height_ = ascent_ = 0;
  done_ = leading_ = single_font_ = false;
  bullet_ = '*';
  if (all) base_font_ = nullptr;
  Clear(all);
}

// Reads the metrics from the context, so the caller must have selected the font there already.
void StyledLayout::Measure(HDC dc, HFONT font, int width) {
  TEXTMETRIC metrics;
  GetTextMetrics(dc, &metrics);
  average_ = metrics.tmAveCharWidth;
  base_height_ = metrics.tmHeight;
  LOGFONT description;
  if (GetObject(font, &description) && description.lfFaceName == "Arial") bullet_ = kBullet;
  // Half a character stays free at the right. LayoutText takes off the same amount when it checks
  // for a new width.
  width_ = width - average_ / 2;
  base_font_ = font;
}

void StyledLayout::SetText(std::string_view html) {
  reader_.ReadText(html);
  Reset(true);
  restart_ = true;
}

void StyledLayout::Begin(HDC dc, HFONT font, bool single_font, int top, int width) {
  // Fonts made earlier are kept only if the base font and the single-font choice both match. The
  // fields below are set afterwards because Reset clears them.
  Reset(font != base_font_ || single_font != single_font_);
  top_ = top;
  leading_ = true;
  single_font_ = single_font;
  const HFONT before = SelectObject(dc, font);
  Measure(dc, font, width);
  SelectObject(dc, before);
}

int StyledLayout::Finish() {
  // Has to be read before Reset sets the height to 0.
  const int end = Height();
  Reset(false);
  return end;
}

// ---- Fonts and indents

LayoutFont* StyledLayout::GetFont(HDC dc, const TextFormat& format) {
  constexpr std::uint32_t kLooks =
      TextFormat::kBold | TextFormat::kItalic | TextFormat::kFixedPitch | TextFormat::kUnderline;
  const auto kind = format.kind();
  std::uint32_t flags = format.flags & kLooks;
  if (kind == TextFormat::kLink || kind == TextFormat::kImageLink) flags |= TextFormat::kUnderline;
  // With a single font, the first one made serves every run, whatever its size or look.
  for (const auto& font : fonts_)
    if (single_font_ || (font->size == format.size && font->flags == flags)) return font.get();

  constexpr int kNormalSize = 3;
  auto font = std::make_unique<LayoutFont>();
  font->size = format.size;
  font->flags = flags;
  font->font = base_font_;
  LOGFONT looks;
  // Normal size without special looks uses the caller's font as it is, not owned.
  if (!single_font_ && (format.size != kNormalSize || flags) && GetObject(base_font_, &looks)) {
    if (flags & TextFormat::kItalic) looks.lfItalic = true;
    if (flags & TextFormat::kBold) looks.lfWeight = FW_BOLD;
    if (flags & TextFormat::kUnderline) looks.lfUnderline = true;
    if (flags & TextFormat::kFixedPitch) {
      looks.lfPitchAndFamily = FIXED_PITCH;
      looks.lfFaceName = "Courier New";
    }
    // Each step is cut to a whole number before the next: a height of -20 at size 5 becomes -24,
    // then -28.
    for (int size = format.size; size > kNormalSize; size--) looks.lfHeight = looks.lfHeight * kLargerPercent / 100;
    for (int size = format.size; size < kNormalSize; size++) looks.lfHeight = looks.lfHeight * kSmallerPercent / 100;
    font->font = CreateFontIndirect(looks);
    if (!font->font) return nullptr;
    font->owned = true;
  }
  const HFONT before = SelectObject(dc, font->font);
  TEXTMETRIC metrics;
  GetTextMetrics(dc, &metrics);
  GetCharWidth(dc, 0, 255, font->widths);
  SelectObject(dc, before);
  // Added to the ascent too, so the extra room lies above the text.
  const int leading = leading_ ? metrics.tmExternalLeading : 0;
  font->line_height = metrics.tmHeight + leading;
  font->ascent = metrics.tmAscent + leading;
  // The vector holds pointers, so a font keeps its address for the lines when the vector grows.
  return fonts_.emplace_back(std::move(font)).get();
}

StyledLayout::Indents StyledLayout::GetIndents(const TextFormat& format) const {
  if (format.level >= TextFormat::kRight) return {0, 0, format.level};
  // At an average width of 8, level 1 puts the marker at 30 and the text at 54 for a numbered
  // item, or at 46 otherwise.
  const int marker = format.level * average_ * 3 + average_ * 3 / 4;
  return {marker, marker + average_ * (format.item ? 3 : 2), 0};
}

// ---- Lines

void StyledLayout::NewLine() {
  // An empty line in a font taller than the base takes the mean of both: 30 and 16 give 23.
  const bool small_gap = !x_ && line_height_ > base_height_;
  top_ += small_gap ? (line_height_ + base_height_) / 2 : line_height_;
  x_ = 0;
}

// Takes from the text what goes onto the current line.
void StyledLayout::AddSegment(const Segment& segment, const LayoutFont& font, std::string_view& text) {
  const Fit fit = FitText(font, text, width_ - x_, segment.link, segment.line_start);
  const std::string_view piece = text.substr(0, fit.end);
  // The blanks after the piece go as well, so that the next line does not begin with one.
  text.remove_prefix(fit.end);
  while (!text.empty() && IsBlank(text[0])) text.remove_prefix(1);
  // Nothing fitted behind what is already on the line. LayoutRun then begins a new line, where the
  // first word is taken whatever its width, so its loop comes to an end.
  if (piece.empty()) return;
  if (!segment.no_align && segment.alignment == TextFormat::kCentre) x_ = std::max(width_ - fit.width, 0) / 2;
  if (!segment.no_align && segment.alignment == TextFormat::kRight) x_ = std::max(width_ - fit.width, 0);
  lines_.push_back({x_, fit.width, top_, top_ + line_height_, &font, std::string(piece)});
  x_ += fit.width;
}

bool StyledLayout::LayoutRun(HDC dc, const TextFormat& format, std::string_view text, bool no_align, bool marker,
                             bool trim_marker) {
  const LayoutFont* font = GetFont(dc, format);
  if (!font) return false;
  // The tallest font on a line sets its height; the first run on it replaces the height of the
  // line before.
  if (line_height_ < font->line_height || !x_) {
    line_height_ = font->line_height;
    ascent_ = font->ascent;
  }
  const auto [marker_x, text_x, alignment] = GetIndents(format);
  const bool link = format.kind() == TextFormat::kLink || format.kind() == TextFormat::kImageLink;
  const bool starts_item = marker && format.flags & TextFormat::kStartsItem;
  // Declared out here because `text` may become a view of it and is read until the end of the
  // method.
  std::string marked;
  if (starts_item) {
    const std::string sign = format.item ? std::to_string(format.item) + "." : std::string(1, bullet_);
    x_ = marker_x;
    if (!alignment) {
      // Cuts off as many characters as the sign has, without comparing them; the minimum keeps a
      // shorter text from being overrun.
      if (trim_marker) text.remove_prefix(std::min(sign.size(), text.size()));
      std::string_view rest = sign;
      AddSegment({.no_align = no_align, .line_start = true}, *font, rest);
      x_ = text_x;
    } else if (!trim_marker) {
      // An aligned item has no fixed place for its marker, so the marker becomes part of the text
      // and moves with it.
      marked = sign + " " + std::string(text);
      text = marked;
    }
  }
  // The font has already had its effect on the line's height, so an empty run can still make a
  // break higher.
  if (text.empty()) {
    if (format.kind() == TextFormat::kLineEnd) NewLine();
    return true;
  }
  for (bool first = true; !text.empty(); first = false) {
    if (!first) {
      NewLine();
      line_height_ = font->line_height;
      ascent_ = font->ascent;
    }
    // Behind a marker x_ is no longer 0, yet the text there counts as a line's start, so a long
    // first word stays beside its marker.
    const bool line_start = !x_ || (first && starts_item);
    if (line_start) x_ = text_x;
    AddSegment({no_align, line_start, alignment, link}, *font, text);
  }
  return true;
}

bool StyledLayout::LayoutText(HDC dc, HFONT font, int width) {
  // A full Reset sets average_ to -1, which leads to measuring and reading from the beginning
  // below.
  if (average_ != -1 && (width_ != width - average_ / 2 || font != base_font_)) Reset(true);
  if (done_) return true;
  const HFONT before = SelectObject(dc, font);
  if (average_ == -1) {
    Measure(dc, font, width);
    restart_ = true;
  }
  bool good = true;
  while (good) {
    // The exchange lets just the first read start over; later ones go on from there.
    const message::HtmlRun* run = reader_.NextRun(std::exchange(restart_, false));
    if (!run) {
      done_ = true;
      break;
    }
    good = LayoutRun(dc, run->format, run->text, false, true, false);
  }
  SelectObject(dc, before);
  return good;
}

// Lays out the run only when no lines are waiting. Otherwise the text is ignored and the waiting
// line returned, so the caller must pop all lines of one run before passing the next.
const LayoutLine* StyledLayout::LayoutOne(HDC dc, const TextFormat& format, std::string_view text, bool marker,
                                          bool trim_marker) {
  if (lines_.empty()) LayoutRun(dc, format, text, true, marker, trim_marker);
  return FirstLine();
}

int StyledLayout::AddBreak(HDC dc, const TextFormat& format) {
  // The difference is 0 if lines are still waiting, since LayoutOne then does nothing.
  const int before = top_;
  LayoutOne(dc, format, {}, false, false);
  return top_ - before;
}

// A pointer to the removed line must not be used after this.
const LayoutLine* StyledLayout::PopFirstLine() {
  if (!lines_.empty()) lines_.pop_front();
  return FirstLine();
}

}  // namespace uikit
