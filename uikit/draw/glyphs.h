// The small pictures of the mail programs: signs in lists, part views, bars and dialogs. All stand in one drawing,
// glyphs.svg; this table says where.
#pragma once

#include "uikit/namespace.h"

namespace uikit {

struct Glyph {
  unsigned id;
  int left, top, width, height;
};

const Glyph* FindGlyph(unsigned id);  // null for an unknown one

}  // namespace uikit
