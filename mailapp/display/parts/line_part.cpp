/*
 * Measures and draws a line made up of an icon, buttons and text. Measure stores the label, the
 * metrics and the places, and Draw relies on them, so it must come first and be repeated when the
 * label changes. For a printer only the caption counts: Measure stops before the layout, and Draw
 * prints a box instead.
 */
#include "mailapp/display/parts/line_part.h"

#include <algorithm>

#include "mailapp/display/part_commands.h"
#include "mailapp/editor/view/part_button.h"
#include "uikit/draw/draw_image.h"

namespace mailapp {
namespace {

constexpr int kRulesPerInch = 127;    // a printed rule is 0.2 mm wide
constexpr int kPrintedLines = 3;      // the height of the box
constexpr int kGapsBeforeRemove = 5;  // so that it isn't pressed by mistake

}  // namespace

SIZE LinePart::Measure(uikit::DrawContext& context) {
  label_ = GetLabel();
  // Layout and the caption use the first line, so there must be one, even if empty.
  if (label_.lines.empty()) label_.lines.emplace_back();
  if (label_.caption.empty()) label_.caption = label_.lines.front();

  const TEXTMETRIC font = context.GetTextMetrics().value_or(TEXTMETRIC());
  // The new value also drops the line widths of the last call, to which the loop below would
  // otherwise add.
  metrics_ = {.char_width = font.tmAveCharWidth, .text_height = font.tmHeight};
  // Comes before MeasureButtons, which needs the gap that is set here.
  SetMetrics(metrics_);
  if (context.IsPrinting())
    return {context.GetTextExtent(caption()).cx + 2 * metrics_.char_width, kPrintedLines * metrics_.text_height};

  if (label_.icon) metrics_.icon = uikit::DrawImage(label_.icon).size();
  metrics_.buttons = MeasureButtons(context);
  for (const std::string& line : label_.lines) metrics_.line_widths.push_back(context.GetTextExtent(line).cx);
  places_ = Layout(metrics_);
  return places_.size;
}

SIZE LinePart::MeasureButtons(uikit::DrawContext& context) const {
  SIZE row;
  for (const auto& button : buttons()) {
    // With a gap of 4 and a row 60 wide, the remove button starts at 80 and any other at 64. A row
    // 0 wide gets no gap.
    const int gaps = row.cx == 0 ? 0 : button->command() == part_command::kRemove ? kGapsBeforeRemove : 1;
    const RECT place = button->MeasureCaption(context, row.cx + gaps * metrics_.gap, button->IsEnabled());
    row = {place.right, std::max(row.cy, place.bottom)};
  }
  return row;
}

LinePart::Places LinePart::Layout(const Metrics& metrics) const {
  const int height = std::max({metrics.icon.cy, metrics.buttons.cy + 2, metrics.text_height});
  // A missing icon or row of buttons takes up no gap either. Margin 25, gap 4, icon 16 and buttons
  // 100 put the buttons at 45 and the text at 149.
  const auto with_gap = [&](int width) { return width > 0 ? width + metrics.gap : 0; };
  const int buttons_x = metrics.margin + with_gap(metrics.icon.cx), text_x = buttons_x + with_gap(metrics.buttons.cx);
  return {.icon = {metrics.margin, (height - metrics.icon.cy) / 2},
          .buttons = {buttons_x, (height - metrics.buttons.cy) / 2},
          .lines = {{text_x, (height - metrics.text_height) / 2}},
          .size = {text_x + metrics.line_widths.front() + metrics.gap, height}};
}

void LinePart::Draw(uikit::DrawContext& context, POINT origin, bool) {
  if (context.IsPrinting()) return PrintBox(context, origin);
  const auto at = [origin](POINT place) { return POINT{origin.x + place.x, origin.y + place.y}; };
  if (label_.icon) {
    const POINT corner = context.ToWindow(at(places_.icon));
    uikit::DrawImage(label_.icon).Draw(context.dc(), corner.x, corner.y);
  }
  // Goes by the places, not the lines of the label: Layout here places just the first. There must
  // never be more places than lines.
  for (std::size_t i = 0; i < places_.lines.size(); ++i)
    context.TextOut(at(places_.lines[i]).x, at(places_.lines[i]).y, label_.lines[i]);
  // All get the origin of the row; the offset of each was passed to it in MeasureButtons.
  for (const auto& button : buttons()) button->Draw(context, at(places_.buttons));
}

void LinePart::PrintRule(uikit::DrawContext& context, POINT from, POINT to) {
  // At 600 units to the inch this gives 4. At 96 the division gives 0, and the lower limit keeps
  // the rule visible.
  const int width = std::max(1, context.GetUnitsPerInch().cy / kRulesPerInch);
  // The rule reaches one width beyond its end point, so that the rules of PrintBox fill the corner
  // where they meet.
  FillSolidRect(context.dc(), context.ToWindow(RECT{from.x, from.y, to.x + width, to.y + width}),
                GetTextColor(context.dc()));
}

void LinePart::PrintBox(uikit::DrawContext& context, POINT origin) const {
  // The box is three text lines high: with a height of 100 the caption takes up 100 to 200,
  // between rules at 50 and 250.
  context.TextOut(origin.x + metrics_.char_width, origin.y + metrics_.text_height, caption());
  const int left = origin.x + metrics_.char_width / 2, right = origin.x + GetSize().cx - metrics_.char_width / 2;
  const int top = origin.y + metrics_.text_height / 2, bottom = origin.y + GetSize().cy - metrics_.text_height / 2;
  for (const int y : {top, bottom}) PrintRule(context, {left, y}, {right, y});
  for (const int x : {left, right}) PrintRule(context, {x, top}, {x, bottom});
}

}  // namespace mailapp
