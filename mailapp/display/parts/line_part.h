// A part that shows an icon, its buttons and a text on one line. On paper it is its caption in a box.
#pragma once

#include "mailapp/display/parts/part_view.h"

namespace mailapp {

class LinePart : public PartView {
 public:
  struct Label {
    unsigned icon = 0;  // a glyph; 0 for none
    std::vector<std::string> lines;
    std::string caption = {};  // for printing; empty: the first line
  };
  virtual Label GetLabel() const = 0;

 protected:
  struct Metrics {
    int char_width = 0, text_height = 0;
    int margin = 0, gap = 0;
    SIZE icon, buttons;  // the whole row of them
    std::vector<int> line_widths;
  };
  // Counted from the part's corner. Only the lines that have a place are drawn.
  struct Places {
    POINT icon, buttons;
    std::vector<POINT> lines;
    SIZE size;
  };

  using PartView::PartView;

  SIZE Measure(uikit::DrawContext& context) override;
  void Draw(uikit::DrawContext& context, POINT origin, bool selected) override;
  virtual void SetMetrics(Metrics& metrics) const { metrics.margin = metrics.gap = metrics.char_width; }
  virtual Places Layout(const Metrics& metrics) const;

  const std::string& caption() const { return label_.caption; }
  const Metrics& metrics() const { return metrics_; }
  // Between the points, in the colour of the text and as thick as lines are printed.
  static void PrintRule(uikit::DrawContext& context, POINT from, POINT to);

 private:
  SIZE MeasureButtons(uikit::DrawContext& context) const;
  void PrintBox(uikit::DrawContext& context, POINT origin) const;

  Label label_;
  Metrics metrics_;
  Places places_;
};

}  // namespace mailapp
