// Where the pieces of an alert's text stand.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "platform/draw/gdi.h"
#include "uikit/namespace.h"

namespace uikit {

struct AlertPiece {
  std::string text;
  unsigned format = 0;  // DT_...
  RECT place;
};

// The segments of an AlertRequest below each other, measured with the context's font. When they don't fit, blank lines
// go first, then what stands below the area.
std::vector<AlertPiece> LayOutAlertText(HDC dc, std::string_view text, const RECT& area);
int AlertTextHeight(HDC dc, std::string_view text, int width);
// Whether a line that should not be wrapped needs more than the width.
bool HasWideLines(HDC dc, std::string_view text, int width);

// Leaves out the path's first folder: /home/ann/mail/list.txt becomes /.../ann/mail/list.txt, then /.../mail/list.txt.
// False when nothing is left to leave out.
bool ShortenPathText(std::string& path);

}  // namespace uikit
