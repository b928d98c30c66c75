/*
 * Chooses a font in Qt's dialog: the constructor turns the program's font into Qt's, and State()
 * turns the choice back. Both convert sizes by dots_per_inch, so a missing value is filled in
 * first.
 */
#include "platform/display/font_window.h"

#include "platform/display/screen_text.h"
#include "platform/draw/glyph_table.h"
#include "platform/draw/screen.h"

FontWindow::FontWindow(const FontDialogState& state, const DialogReport<FontDialogState>&) : state_(state) {
  if (state_.dots_per_inch <= 0) state_.dots_per_inch = kScreenDotsPerInch;
  setOptions(DontUseNativeDialog | (state.fixed_pitch_only ? MonospacedFonts : FontDialogOption{}));
  const GlyphTable& glyphs = GlyphTable::For(state.font);
  QFont font = glyphs.Font();
  shown_face_ = font.family();
  const int pixels = glyphs.pixel_size ? glyphs.pixel_size : PixelsOfPoints(10, state_.dots_per_inch);
  // Rounded to whole points, at least 1: 16 pixels at 96 dots per inch give (1152 + 48) / 96 = 12.
  font.setPointSize(std::max((pixels * 72 + state_.dots_per_inch / 2) / state_.dots_per_inch, 1));
  font.setUnderline(state.font.lfUnderline);
  font.setStrikeOut(state.font.lfStrikeOut);
  setCurrentFont(font);
}

FontDialogState FontWindow::State() const {
  FontDialogState now = state_;
  const QFont chosen = currentFont();
  if (chosen.family() != shown_face_) {
    now.font.lfFaceName = ToScreenText(chosen.family());
    now.font.lfPitchAndFamily = QFontInfo(chosen).fixedPitch() ? FIXED_PITCH | FF_MODERN : VARIABLE_PITCH | FF_SWISS;
  }
  now.tenths_of_point = qRound(chosen.pointSizeF() * 10);
  // Negative, and rounded: 120 tenths at 96 dots per inch give -(11520 + 360) / 720 = -16.
  now.font.lfHeight = -(now.tenths_of_point * now.dots_per_inch + 360) / 720;
  now.font.lfWidth = 0;
  now.font.lfWeight = chosen.bold() ? FW_BOLD : FW_NORMAL;
  now.font.lfItalic = chosen.italic();
  now.font.lfUnderline = chosen.underline();
  now.font.lfStrikeOut = chosen.strikeOut();
  return now;
}
