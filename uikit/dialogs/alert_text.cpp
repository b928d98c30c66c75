#include "uikit/dialogs/alert_text.h"

#include <algorithm>

#include "uikit/dialogs/alert_request.h"

namespace uikit {
namespace {

// The bits of a layout byte.
constexpr int kSide = 0x03, kUnwrapped = 0x04, kIsPath = 0x10;

struct Segment {
  int layout = 0;
  std::string text;

  bool IsPath() const { return layout & kIsPath; }
  bool IsBlock() const { return (layout & ~kIsPath) == kAlertBlock; }
  unsigned Format() const {
    if (layout & kUnwrapped) return DT_NOPREFIX;
    return DT_NOPREFIX | DT_WORDBREAK | ((layout & kSide) == kAlertCentered ? DT_CENTER : DT_LEFT);
  }
};

std::vector<Segment> SegmentsOf(std::string_view text) {
  std::vector<Segment> segments;
  for (char c : text) {
    const bool leads = static_cast<unsigned char>(c) < 32 && c != '\n';
    if (leads || segments.empty()) segments.push_back({c, {}});
    if (!leads) segments.back().text += c;
  }
  return segments;
}

void DropBlankLines(std::vector<Segment>& segments) {
  for (Segment& segment : segments) {
    segment.text.erase(0, segment.text.find_first_not_of('\n'));
    segment.text.erase(segment.text.find_last_not_of('\n') + 1);
  }
  std::erase_if(segments, [](const Segment& segment) { return segment.text.empty(); });
}

// A long address has no blanks at which a line could end.
std::string BreakWideWords(HDC dc, std::string_view text, int width) {
  std::string broken;
  std::size_t line = 0;  // where the word, or the rest of it, begins
  for (const char c : text) {
    broken += c;
    if (c == ' ' || c == '\n') {
      line = broken.size();
    } else if (broken.size() - line > 1 && GetTextExtent(dc, broken.substr(line)).cx > width) {
      broken.insert(broken.size() - 1, 1, '\n');
      line = broken.size() - 1;
    }
  }
  return broken;
}

AlertPiece Measure(HDC dc, const Segment& segment, const RECT& area, int top) {
  AlertPiece piece{segment.text, segment.Format(), {}};
  if (piece.text.starts_with("\n\n")) piece.text.erase(0, 1);
  if (piece.text.empty() || piece.text == "\n") piece.text = " ";
  const auto too_wide = [&] {
    piece.place = {area.left, top, area.right, area.bottom};
    DrawText(dc, piece.text, &piece.place, piece.format | DT_CALCRECT);
    return piece.place.right > area.right;
  };
  while (too_wide() && segment.IsPath() && ShortenPathText(piece.text)) {
  }
  if (piece.place.right <= area.right) return piece;
  piece.format |= DT_WORDBREAK;  // rather than cut
  if (!too_wide()) return piece;
  piece.text = BreakWideWords(dc, piece.text, Width(area));
  too_wide();
  return piece;
}

// Down to the first piece that doesn't fit.
std::vector<AlertPiece> Stack(HDC dc, const std::vector<Segment>& segments, const RECT& area, bool* fits) {
  std::vector<AlertPiece> pieces;
  int top = area.top;
  *fits = true;
  for (const Segment& segment : segments) {
    pieces.push_back(Measure(dc, segment, area, top));
    top = pieces.back().place.bottom;
    *fits = top <= area.bottom;
    if (!*fits) break;
  }
  return pieces;
}

}  // namespace

std::vector<AlertPiece> LayOutAlertText(HDC dc, std::string_view text, const RECT& area) {
  std::vector<Segment> segments = SegmentsOf(text);
  bool fits = false;
  std::vector<AlertPiece> pieces = Stack(dc, segments, area, &fits);
  if (!fits) {
    DropBlankLines(segments);
    pieces = Stack(dc, segments, area, &fits);
  }
  if (pieces.empty()) return pieces;

  int block_left = area.right;
  for (size_t i = 0; i < pieces.size(); i++)
    if (segments[i].IsBlock()) block_left = std::min(block_left, area.left + (area.right - pieces[i].place.right) / 2);
  const int room = area.bottom - pieces.back().place.bottom;
  const int offset = std::clamp(room / 2, 0, Height(area) / 7);
  for (size_t i = 0; i < pieces.size(); i++) {
    RECT& place = pieces[i].place;
    place = {segments[i].IsBlock() ? std::max(block_left, area.left) : area.left, place.top + offset, area.right,
             place.bottom + offset};
  }
  return pieces;
}

int AlertTextHeight(HDC dc, std::string_view text, int width) {
  bool fits = false;
  const auto pieces = Stack(dc, SegmentsOf(text), {0, 0, width, kFar}, &fits);
  return pieces.empty() ? 0 : pieces.back().place.bottom;
}

bool HasWideLines(HDC dc, std::string_view text, int width) {
  for (const Segment& segment : SegmentsOf(text)) {
    if (segment.Format() & DT_WORDBREAK || segment.IsPath()) continue;
    RECT place;
    DrawText(dc, segment.text, &place, DT_NOPREFIX | DT_CALCRECT);
    if (place.right > width) return true;
  }
  return false;
}

bool ShortenPathText(std::string& path) {
  constexpr std::string_view kLeftOut = "/...";
  const size_t name = path.rfind('/');
  if (!path.starts_with('/') || name == 0) return false;
  const size_t first = path.starts_with("/.../") ? kLeftOut.size() : 0;
  if (first == name) return false;
  path = std::string(kLeftOut) + path.substr(path.find('/', first + 1));
  return true;
}

}  // namespace uikit
