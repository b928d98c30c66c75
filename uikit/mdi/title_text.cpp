/*
 * Prepares window titles for the narrow space under an icon, then measures and draws them.
 * ShownTitle does the wrapping and shortening once; its result is what ShownTitleSize and
 * DrawShownTitle expect. Measuring and drawing must use the same font, margin and flags, or the
 * lines would break elsewhere than planned.
 */
#include "uikit/mdi/title_text.h"

#include <algorithm>

#include "core/base/text.h"
#include "uikit/namespace.h"

namespace uikit {

namespace {

constexpr std::string_view kWhiteSpace = " \t\r\n\v\f";
constexpr std::string_view kDots = "...";
// Cutting to 40 and adding three dots gives at most 43, so a title of up to 43 characters is left
// whole.
constexpr size_t kLongest = 43, kCutTo = 40;
constexpr int kMargin = 2;  // beside the text

// Selected for as long as it lives.
class TitleFont {
 public:
  explicit TitleFont(HDC dc) : dc_(dc), before_(SelectObject(dc, GetStockObject(DEFAULT_GUI_FONT))) {}
  ~TitleFont() { SelectObject(dc_, before_); }
  TitleFont(const TitleFont&) = delete;

 private:
  HDC dc_;
  HFONT before_;
};

bool IsPunctuation(char c) { return c > ' ' && c < 0x7F && !IsDigit(c) && (ToLower(c) < 'a' || ToLower(c) > 'z'); }

std::string WrapWord(HDC dc, int width, std::string_view word) {
  std::string wrapped;
  while (GetTextExtent(dc, word).cx > width) {
    const int room = width - GetTextExtent(dc, "-").cx;
    // Starts at 1 so that each round takes at least one character, however narrow the width.
    size_t fits = 1;
    while (fits < word.size() && GetTextExtent(dc, word.substr(0, fits + 1)).cx <= room) fits++;
    if (fits == word.size()) break;
    // Looks back from the first character that doesn't fit for punctuation to break before:
    // "report.final" with 8 fitting becomes "report .final". Without any, the word is cut at
    // `fits` with a hyphen. A mark at the very start doesn't count, since the cut would be empty.
    size_t mark = fits;
    while (mark && !IsPunctuation(word[mark])) mark--;
    const size_t cut = mark ? mark : fits;
    wrapped += std::string(word.substr(0, cut)) + (mark ? " " : "- ");
    word.remove_prefix(cut);
  }
  return wrapped + std::string(word);
}

}  // namespace

std::string WrapTitle(HDC dc, int width, std::string_view text) {
  const TitleFont font(dc);
  std::string wrapped;
  while (!text.empty()) {
    const size_t end = std::min(text.find_first_of(kWhiteSpace), text.size());
    const size_t next = std::min(text.find_first_not_of(kWhiteSpace, end), text.size());
    wrapped += WrapWord(dc, width, text.substr(0, end)) + std::string(text.substr(end, next - end));
    text.remove_prefix(next);
  }
  return wrapped;
}

std::string ShownTitle(std::string_view title, SIZE room) {
  std::string shown(title);
  CollapseBlanks(shown, Blanks::kSingle);
  const HDC dc = CreateDC(nullptr);
  shown = WrapTitle(dc, room.cx - 2 * kMargin, shown);
  DeleteDC(dc);
  const auto cut_to = [&](size_t length) {
    shown.resize(length);
    while (!shown.empty() && kWhiteSpace.find(shown.back()) != kWhiteSpace.npos) shown.pop_back();
    shown += kDots;
  };
  if (shown.size() > kLongest) cut_to(kCutTo);
  // Drops the last word in each round until the height fits: "Minutes of meeting", "Minutes
  // of...", "Minutes...". The dots hold no blank, so the next search lands further left. A single
  // remaining word stays, even if it is too high.
  for (size_t word; ShownTitleSize(shown, room.cx).cy > room.cy; cut_to(word))
    if ((word = shown.find_last_of(kWhiteSpace)) == shown.npos) break;
  return shown;
}

SIZE ShownTitleSize(std::string_view shown, int width) {
  const HDC dc = CreateDC(nullptr);
  RECT area{0, 0, width - 2 * kMargin, 0};
  {
    // The inner block puts the old font back before the DC is deleted.
    const TitleFont font(dc);
    DrawText(dc, shown, &area, DT_CENTER | DT_NOPREFIX | DT_WORDBREAK | DT_CALCRECT);
  }
  DeleteDC(dc);
  return {area.right + 2 * kMargin, area.bottom};
}

void DrawShownTitle(HDC dc, std::string_view shown, const RECT& area) {
  const TitleFont font(dc);
  RECT text = InflateRect(area, -kMargin, 0);
  DrawText(dc, shown, &text, DT_CENTER | DT_NOPREFIX | DT_WORDBREAK);
}

}  // namespace uikit
