/*
 * Paints the ruler from a format and, during a drag, from the RulerDrag as well. Paint fills the
 * background, draws the scale, then collects the markers into one list and draws them, so later
 * ones cover earlier ones. Positions in the format count from the ruler's zero; origin_ is added
 * to get document coordinates, and the context converts those for the window.
 */
#include "mailapp/editor/view/ruler/ruler_painter.h"

#include <algorithm>
#include <string>

#include "platform/window/window.h"
#include "uikit/draw/draw_image.h"

namespace mailapp {

namespace {

constexpr int kLeastHeight = 26, kTicksPerInch = 10, kGridMarkHeight = 2;

enum Glyph : unsigned {
  kFirstTabGlyph = 1800,  // The other three kinds follow it.
  kDefaultTabGlyph = 1804,
  kFirstLineGlyph,
  kIndentGlyph,
  kRightMarginGlyph,
  kLeftMarginGlyph,
};

// The tab images are found by arithmetic, so they must keep the order of the tab kinds in
// MarkerKind, beginning with kLeftTab. The left margin has a different image when an indent marker
// accompanies it.
unsigned GlyphFor(MarkerKind kind, bool has_indent) {
  if (RulerFormat::IsTabKind(kind)) return kFirstTabGlyph + unsigned(kind) - unsigned(MarkerKind::kLeftTab);
  if (kind == MarkerKind::kLeftMargin) return has_indent ? kFirstLineGlyph : kLeftMarginGlyph;
  if (kind == MarkerKind::kIndent) return kIndentGlyph;
  return kind == MarkerKind::kRightMargin ? kRightMarginGlyph : kDefaultTabGlyph;
}

}  // namespace

int RulerPainter::Height() {
  // With a caption of 23 and a border of 1 this gives 21 * 133 / 100 = 27. Smaller captions end at
  // the least height.
  return std::max((GetSystemMetrics(SM_CYCAPTION) - 2 * GetSystemMetrics(SM_CYBORDER)) * 133 / 100, kLeastHeight);
}

void RulerPainter::Fill(const RECT& rect, int system_colour) {
  FillSolidRect(context_.dc(), context_.ToWindow(rect), GetSysColor(system_colour));
}

void RulerPainter::Paint(const RulerDrag* drag) {
  const std::optional<RECT> clip = context_.GetClipBox();
  if (!clip) return;
  Fill({clip->left, 0, clip->right, Height()}, COLOR_BTNFACE);
  DrawScale(*clip);

  std::vector<RulerMarker> markers = format_.tabs();
  markers.push_back({MarkerKind::kLeftMargin, format_.left()});
  if (format_.has_indent()) markers.push_back({MarkerKind::kIndent, format_.indent()});
  markers.push_back({MarkerKind::kRightMargin, format_.right()});
  // Default tabs are worked out here, one per interval up to the end of the inside, as the list of
  // tabs doesn't hold them.
  if (const RulerMarker first = format_.FirstDefaultTab())
    for (int x = first.position; format_.IsInside(x); x += format_.interval())
      markers.push_back({MarkerKind::kDefaultTab, x});
  for (const RulerMarker marker : markers) DrawMarker(marker, drag && marker == drag->grabbed());
  // Drawn last, so the marker in the user's hand lies over all others. It is missing while the
  // mouse is off the ruler.
  if (drag && drag->current()) DrawMarker(drag->current(), false);
}

void RulerPainter::DrawScale(const RECT& clip) {
  const int height = Height(), base = height / 2, inch = context_.GetUnitsPerInch().cx;
  Fill({std::max(origin_, clip.left), base, clip.right, base + 1}, COLOR_BTNTEXT);
  for (int x = origin_; x < clip.right; x += format_.grid())
    if (x >= clip.left) Fill({x, base, x + 1, base + kGridMarkHeight}, COLOR_BTNTEXT);

  const HFONT font = CreateFontIndirect({.lfHeight = -(base * 3 / 4), .lfFaceName = ""});
  const int saved = SaveDC(context_.dc());
  context_.SelectObject(font);
  SetBkMode(context_.dc(), TRANSPARENT);
  SetTextColor(context_.dc(), GetSysColor(COLOR_BTNTEXT));
  // Dividing first rounds down to a whole inch, so a number that begins left of the clip box is
  // still drawn. With 96 units to the inch and a clip 250 beyond the origin, the loop starts at
  // tick 20, which is 192.
  for (int tick = std::max(clip.left - origin_, 0) / inch * kTicksPerInch;; ++tick) {
    const int x = origin_ + tick * inch / kTicksPerInch;
    if (x >= clip.right) break;
    const bool is_inch = tick % kTicksPerInch == 0, is_half = tick % (kTicksPerInch / 2) == 0;
    // At a height of 26 the marks are 10, 7 and 5 high. A whole inch also counts as a half, so it
    // is tested first.
    Fill({x, base - height * (is_inch ? 40 : is_half ? 30 : 20) / 100, x + 1, base}, COLOR_BTNTEXT);
    if (is_inch) context_.TextOut(x + 2, 0, std::to_string(tick / kTicksPerInch));
  }
  // This deselects the font, which can't be deleted while the context still holds it.
  RestoreDC(context_.dc(), saved);
  DeleteObject(font);
}

// The marker that is being dragged leaves a grey ghost at its old place.
void RulerPainter::DrawMarker(RulerMarker marker, bool is_ghost) {
  const bool is_right = marker.kind == MarkerKind::kRightMargin;
  const int alignment = RulerFormat::IsLeftSideKind(marker.kind) ? uikit::kAlignLeft
                        : is_right                               ? uikit::kAlignRight
                                                                 : uikit::kAlignCenter;
  const POINT at = context_.ToWindow(
      POINT{origin_ + marker.position + is_right, marker.kind == MarkerKind::kIndent ? IndentTop() : Height() / 2 + 2});
  uikit::DrawImage(GlyphFor(marker.kind, format_.has_indent()))
      .DrawAligned(context_.dc(), at.x, at.y, alignment | uikit::kAlignTop, is_ghost);
}

}  // namespace mailapp
