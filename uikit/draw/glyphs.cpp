/*
 * Finds a glyph's rectangle by its id in a constant table; the pointers returned stay valid
 * throughout the run.
 */
#include "uikit/draw/glyphs.h"

#include <algorithm>
#include <iterator>

namespace uikit {
namespace {

constexpr Glyph kGlyphs[] = {
    {8000, 0, 0, 72, 112},
};

}  // namespace

const Glyph* FindGlyph(unsigned id) {
  const Glyph* found = std::ranges::find(kGlyphs, id, &Glyph::id);
  return found == std::ranges::end(kGlyphs) ? nullptr : found;
}

}  // namespace uikit
