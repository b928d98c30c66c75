// Paints a terminal screen in cells of one size, on a window or on paper.
#pragma once

#include <span>

#include "duvariv/tools/terminal/terminal_screen.h"
#include "platform/draw/gdi.h"

namespace duvariv {

class TerminalLayout {
 public:
  struct Style {
    COLORREF ink, paper;
    bool shows_blinking = true, shows_hidden = false;
  };

  // The font has a fixed pitch.
  TerminalLayout(HDC dc, LOGFONT font);
  TerminalLayout(const TerminalLayout&) = delete;
  ~TerminalLayout();

  SIZE cell() const { return cell_; }
  // `corner` is the top left of the screen. Lines outside the clip area are skipped.
  void Paint(HDC dc, POINT corner, const TerminalScreen& screen, Style style) const;

 private:
  void PaintRun(HDC dc, const RECT& box, int cell_width, std::span<const ScreenCell> run, Style style) const;
  void PaintStrokes(HDC dc, const RECT& box, std::string_view strokes, COLORREF ink) const;
  int Thickness() const;

  HFONT normal_, wide_, large_;
  SIZE cell_;
};

}  // namespace duvariv
