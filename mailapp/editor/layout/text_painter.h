// Draws the lines of a layout, on the screen or on paper.
#pragma once

#include "mailapp/editor/layout/text_colours.h"
#include "mailapp/editor/layout/text_layout.h"

namespace mailapp {

class TextPainter {
 public:
  // On paper everything is black, and nothing is highlighted or underlined.
  struct Look {
    TextColours colours = {};
    TextRange selection = {};
    bool marks_errors = false, marks_ignored = false;
    int rule_length = 0, rule_width = 2;
    EView* view = nullptr;  // For the inline objects.
  };

  TextPainter(uikit::DrawContext& context, const TextLayout& layout, const Look& look);
  ~TextPainter();
  TextPainter(const TextPainter&) = delete;

  void Paint(const RECT& clip);  // With the background.
  void DrawLine(std::size_t line, const RECT& clip);

 private:
  void FillRect(const RECT& rect, COLORREF colour);
  void PaintHighlight(std::size_t line, const RECT& clip);
  void DrawRun(const DisplayLine& line, const DisplayRun& run);
  void DrawText(const DisplayLine& line, const DisplayRun& run);
  void DrawRule(const DisplayLine& line, const DisplayRun& run);
  void DrawObject(const DisplayLine& line, const DisplayRun& run);
  void DrawSquiggle(const DisplayLine& line, const DisplayRun& run);
  COLORREF ColourOf(const TextRecord& record) const;
  bool IsSelected(const TextRecord& record) const { return look_.selection.Contains(record.offset); }

  uikit::DrawContext& context_;
  const TextLayout& layout_;
  const Look look_;
  const int saved_state_;
};

}  // namespace mailapp
