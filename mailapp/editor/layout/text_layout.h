// Breaks a text into display lines for one device, and says where its characters stand.
//
//   TextLayout layout(text);
//   layout.Measure(context, fonts);
//   layout.Update(context);      // again after every edit; it returns the band to redraw
//   layout.PointFor({offset});
//
// The layout observes its text, and Update breaks only the lines around the changes anew. The other functions describe
// the text as it was at the last Update, and must not be called while NeedsUpdate() is true.
#pragma once

#include <compare>
#include <limits>
#include <optional>
#include <string>
#include <vector>

#include "mailapp/editor/model/document_text.h"
#include "uikit/views/draw_context.h"
#include "uikit/views/styled_layout.h"

namespace mailapp {

// A place between two characters. Where a line was wrapped, one offset is both its end and the start of the next line.
struct LayoutPoint {
  TextOffset offset = 0;
  bool at_line_end = false;

  bool operator==(const LayoutPoint&) const = default;
};

struct DisplayLine {
  TextOffset start = 0;
  int top = 0, height = 0, ascent = 0;
  int left = 0, right = 0;
  int extent = 0;  // The width that it needs, with room for the caret behind it.
  // Where a hanging tab or the quotation marks of its paragraph make it begin; 0 without any.
  int hanging_indent = 0;
  bool starts_paragraph = true;

  int bottom() const { return top + height; }
  bool operator==(const DisplayLine&) const = default;
};

// One record of a line, or a piece of a long one.
struct DisplayRun {
  TextRecord record;
  std::string_view shown;  // What is drawn as text; empty for objects, rules and hidden marks.
  int x = 0, right = 0;
  const uikit::LayoutFont* font = nullptr;
};

class TextLayout : private TextObserver {
 public:
  static constexpr int kNoLimit = std::numeric_limits<int>::max() / 2;

  enum class Purpose {
    kScreen,
    kPrinter,  // All kinds of text wrap at the page's width.
    kQuoting,  // Quoted text wraps as it will be written: see WrapQuotedText.
  };
  struct Device {
    HFONT font = nullptr;
    HFONT formatted_font = nullptr;  // Null for the same one.
    Purpose purpose = Purpose::kScreen;
    int page_width = 0;  // For the printer.
  };

  explicit TextLayout(DocumentText& text);
  ~TextLayout() override;
  TextLayout(const TextLayout&) = delete;
  TextLayout& operator=(const TextLayout&) = delete;

  // Reads the fonts, and the text's ruler and options; everything is then laid out anew. The fonts are the caller's.
  // For the screen, the text's ruler is rescaled to the font.
  void Measure(uikit::DrawContext& context, const Device& device);

  struct Band {
    int top = 0, bottom = 0;  // The bottom is kNoLimit when the lines below have moved.
  };
  bool NeedsUpdate() const { return changed_.has_value(); }
  Band Update(uikit::DrawContext& context);

  const DocumentText& text() const { return text_; }
  TextOffset end() const { return end_; }  // What follows is hidden behind a form feed.
  SIZE Extent() const { return {widest_, lines_.back().bottom()}; }
  int origin() const { return origin_; }  // Where the ruler's zero lies.
  int char_width() const { return char_width_; }
  int line_height() const { return plain_.line_height; }
  int WrapWidth() const;  // The right edge of plain text.

  // There is at least one line; an empty one follows a line end at the end of the text.
  const std::vector<DisplayLine>& lines() const { return lines_; }
  TextRange RangeOf(std::size_t line) const;
  std::size_t LineOf(LayoutPoint point) const;
  std::size_t LineAt(int y) const;  // The nearest one.
  std::vector<DisplayRun> Runs(std::size_t line) const;
  bool AcceptsCaret(std::size_t line) const;  // Not on an object that refuses it.
  Band BandOf(TextRange range) const;

  // The bullet or number before a line that begins an item of a list, and the marks before one that goes on with a
  // quotation.
  std::optional<DisplayRun> LineMarker(std::size_t line, std::string& buffer) const;

  POINT PointFor(LayoutPoint point) const;  // The y is the top of its line.
  LayoutPoint PositionAt(POINT point) const { return PositionInLine(LineAt(point.y), point.x); }
  LayoutPoint PositionInLine(std::size_t line, int x) const;
  std::vector<TextOffset> SoftBreaks(TextRange range) const;  // See TextPresenter.

 private:
  // What has changed since the last Update: all but so many characters at the start and at the end.
  struct Changed {
    std::size_t head = 0, tail = 0;
  };
  struct Fitting;

  void OnTextChanged(const TextChange& change) override;
  void MeasureObjects(uikit::DrawContext& context, TextRange range);
  std::size_t FirstLineAffected(TextOffset offset) const;
  std::size_t FitChangedLines(std::size_t first, TextOffset changed_end, std::ptrdiff_t growth,
                              std::vector<DisplayLine>& fresh);
  void Splice(std::size_t first, std::size_t last, const std::vector<DisplayLine>& fresh, std::ptrdiff_t growth);

  // text_layout_fitting.cpp
  std::optional<DisplayLine> FitLine(DisplayLine& line);
  int StartLine(DisplayLine& line, const std::optional<TextRecord>& first) const;
  int RightEdge(const TextRecord& first) const;
  int IndentBelowMarks(const DisplayLine& line, const std::optional<TextRecord>& first) const;
  bool FitText(Fitting& fit, const TextRecord& record) const;
  bool FitCode(Fitting& fit, const TextRecord& record) const;
  void BreakWord(Fitting& fit, TextOffset offset, bool can_split) const;
  bool IsLongWord(TextOffset start, int limit) const;
  void MeasureMixedLine(DisplayLine& line, TextOffset end, int right_edge) const;
  DisplayRun MakeRun(const TextRecord& record, int x) const;
  std::vector<DisplayRun> Runs(const DisplayLine& line, TextOffset end) const;
  const uikit::LayoutFont& FontOf(const TextRecord& record) const;
  std::optional<TextRecord> FirstContent(TextOffset start) const;

  DocumentText& text_;
  Device device_;
  RulerFormat ruler_;
  uikit::LayoutFont plain_;
  mutable std::optional<uikit::StyledLayout> formats_;  // Keeps the fonts of formatted text.
  HDC measuring_dc_ = nullptr;                          // During an Update.
  int char_width_ = 1, origin_ = 0;
  char default_char_ = ' ';

  std::vector<DisplayLine> lines_{1};
  std::size_t size_ = 0;  // Of the text at the last Update.
  TextOffset end_ = 0;
  int widest_ = 0;
  std::optional<Changed> changed_ = Changed{};
};

int TextWidth(const uikit::LayoutFont& font, std::string_view characters);

}  // namespace mailapp
