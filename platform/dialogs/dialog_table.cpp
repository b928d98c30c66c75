/*
 * Turns a table of nested parts into a dialog template, or into pixel places for a window of a
 * given size. Both ways go through ArrangeBody, which settles the client area's width, then its
 * height, and lets an Arranger place the parts. Widths come first because broken texts get their
 * height from them. Template converts the pixels to dialog units and adds the styles that depend
 * on neighbouring controls. Both results list the parts in the order of placing, so an index means
 * the same control in each. Tables with a number also enter a shared list, where Find looks them
 * up.
 */
#include "platform/dialogs/dialog_table.h"

#include <cstdio>
#include <cstdlib>
#include <map>

#include "platform/base/resources.h"
#include "platform/dialogs/dialog_state.h"

using layout::Part;

namespace {

// Distances in dialog units.
constexpr int kMargin = 7;       // around everything, and inside a group's frame
constexpr int kGap = 4;          // between neighbours
constexpr int kLineHeight = 14;  // of buttons and fields
constexpr int kButtonWidth = 50;
constexpr int kCaptionRoom = 90;   // for the icon and the buttons beside the title
constexpr int kLongestLine = 260;  // a longer text is broken

constexpr unsigned kUsualButtonTexts = 64900;  // number of IDOK's text less IDOK

// The list is made on first use, so a table that is a global object can enter itself before main,
// whichever file is initialised first.
std::vector<const DialogTable*>& AllTables() {
  static std::vector<const DialogTable*> tables;
  return tables;
}

unsigned ButtonType(const Part& part) { return part.style & BS_TYPEMASK; }
bool IsButton(const Part& part) { return part.kind == Part::Kind::kControl && part.class_name == "Button"; }
bool IsRadio(const Part& part) { return IsButton(part) && ButtonType(part) == BS_AUTORADIOBUTTON; }
bool IsMark(const Part& part) {  // a check box or radio button
  return IsButton(part) && ButtonType(part) != BS_PUSHBUTTON && ButtonType(part) != BS_DEFPUSHBUTTON &&
         ButtonType(part) != BS_OWNERDRAW;
}
bool IsCombo(const Part& part) { return part.kind == Part::Kind::kControl && part.class_name == "ComboBox"; }
bool IsStatic(const Part& part, unsigned type) {
  return part.kind == Part::Kind::kControl && part.class_name == "Static" && (part.style & SS_TYPEMASK) == type;
}
bool IsLabel(const Part& part) {
  return IsStatic(part, SS_LEFT) || IsStatic(part, SS_CENTER) || IsStatic(part, SS_RIGHT);
}
std::string TextOf(const Part& part) { return part.usual_text ? LoadString(part.usual_text) : part.text; }

// A container grows when something inside it does. Its own grows_down isn't looked at unless it is
// empty, and a part with a fixed place doesn't grow.
bool GrowsDown(const Part& part) {
  if (part.fixed) return false;
  if (part.parts.empty()) return part.grows_down;
  return std::any_of(part.parts.begin(), part.parts.end(), GrowsDown);
}

// Finds a place for every part. Widths are settled first, since the height of a broken text depends on them.
class Arranger {
 public:
  // Points into the table's parts, which must stay where they are as long as this is used.
  struct Placed {
    const Part* part;
    RECT place;
  };

  // The font stays selected for the arranger's whole life, as every measurement relies on it. It
  // belongs to the caller, who may delete it only after the arranger is gone.
  explicit Arranger(HFONT font) : units_{GetFontBaseUnits(font)}, dc_(CreateCompatibleDC(nullptr)) {
    old_ = SelectObject(dc_, font);
    TEXTMETRIC metrics;
    GetTextMetrics(dc_, &metrics);
    text_height_ = metrics.tmHeight;
  }
  ~Arranger() {
    SelectObject(dc_, old_);
    DeleteDC(dc_);
  }
  Arranger(const Arranger&) = delete;
  Arranger& operator=(const Arranger&) = delete;

  int X(int units) const { return units_.Across(units); }
  int Y(int units) const { return units_.Down(units); }

  // The least width in pixels. Only a row uses label_column, the width that the first labels of
  // its column's rows share.
  int MinWidth(const Part& part, int label_column = 0) const {
    switch (part.kind) {
      case Part::Kind::kControl:
        return ControlWidth(part);
      case Part::Kind::kSpace:
        return 0;
      case Part::Kind::kColumn:
        return ColumnWidth(part);
      case Part::Kind::kGroup:
        return std::max(ColumnWidth(part) + 2 * X(kMargin), TextWidth(part) + 2 * X(kMargin));
      case Part::Kind::kButtons: {
        // All answers are as wide as the widest: three of 80 pixels with gaps of 8 need 3 * 80 + 2
        // * 8 = 256.
        int count = int(part.parts.size());
        return part.stacked ? AnswerWidth(part) : count * AnswerWidth(part) + (count - 1) * X(kGap);
      }
      case Part::Kind::kRow:
        break;
    }
    // Each cell adds a gap in front of itself, so the start of one gap below zero cancels the
    // first. A row without cells would stay negative, hence the maximum below.
    int width = -X(kGap);
    for (const Part& cell : part.parts)
      if (!cell.fixed) width += X(kGap) + CellWidth(part, cell, label_column);
    return std::max(width, 0);
  }

  // The height in pixels at the given width, which must be the width the part will really get, or
  // its broken texts will need another number of lines.
  int Height(const Part& part, int width, int label_column = 0) const {
    switch (part.kind) {
      case Part::Kind::kControl:
        return ControlHeight(part, width);
      case Part::Kind::kSpace:
        return 0;
      case Part::Kind::kColumn:
        return ColumnHeight(part, width);
      case Part::Kind::kGroup:
        return ColumnHeight(part, width - 2 * X(kMargin)) + GroupTop() + Y(kMargin);
      case Part::Kind::kButtons: {
        int count = int(part.parts.size());
        return part.stacked ? count * Y(kLineHeight) + (count - 1) * Y(kGap) : Y(kLineHeight);
      }
      case Part::Kind::kRow:
        break;
    }
    int height = 0;
    std::vector<int> widths = CellWidths(part, width, label_column);
    int line = FirstLine(part, widths);
    for (size_t i = 0; i < part.parts.size(); i++)
      if (!part.parts[i].fixed) {
        int own = Height(part.parts[i], widths[i]);
        // A text of 16 pixels beside a line of 24 drops by 4 and ends at 20, so the drop counts
        // towards the row's height.
        height = std::max(height, own + Drop(part.parts[i], own, line));
      }
    return height;
  }

  // Records the parts in the table's order, depth first. A fixed part ignores the area offered and
  // uses its own place, counted from the corner of the client area.
  void Place(const Part& part, RECT area, int label_column = 0) {
    if (const auto& at = part.fixed) area = units_.Place(*at);
    switch (part.kind) {
      case Part::Kind::kControl:
        // Added only now, after all heights are settled, so the list moves no neighbour: 8 lines
        // of 16 pixels add 8 * 17 + 2 = 138. A fixed combo box has to include its list in its own
        // place.
        if (IsCombo(part) && !part.fixed) area.bottom += part.lines * (text_height_ + 1) + 2;  // with its open list
        placed_.push_back({&part, area});
        return;
      case Part::Kind::kSpace:
        return;
      case Part::Kind::kColumn:
        PlaceColumn(part, area);
        return;
      case Part::Kind::kGroup:
        // The frame comes before its contents, so its item precedes theirs in the template.
        placed_.push_back({&part, area});
        PlaceColumn(part,
                    {area.left + X(kMargin), area.top + GroupTop(), area.right - X(kMargin), area.bottom - Y(kMargin)});
        return;
      case Part::Kind::kButtons:
        PlaceAnswers(part, area);
        return;
      case Part::Kind::kRow:
        break;
    }
    std::vector<int> widths = CellWidths(part, Width(area), label_column);
    int line = FirstLine(part, widths);
    int x = area.left;
    for (size_t i = 0; i < part.parts.size(); i++) {
      const Part& cell = part.parts[i];
      // A fixed cell takes no room in the row, so x stays where it is.
      if (cell.fixed) {
        Place(cell, {});
        continue;
      }
      // Containers and growing cells get the row's full height. The others keep their own and are
      // centred on the first line.
      bool fills = GrowsDown(cell) || cell.kind == Part::Kind::kGroup || cell.kind == Part::Kind::kColumn;
      int height = fills ? Height(area) : Height(cell, widths[i]);
      int top = area.top + (fills ? 0 : Drop(cell, height, line));
      Place(cell, {x, top, x + widths[i], top + height});
      x += widths[i] + X(kGap);
    }
  }

  int CaptionWidth(std::string_view title) const {
    constexpr int kBoldPercent = 120;  // The desktop draws titles in bold letters.
    // A title of 100 pixels counts as 120, plus the room for the icon and buttons.
    return GetTextExtent(dc_, title).cx * kBoldPercent / 100 + X(kCaptionRoom);
  }

  // Fields of several lines become low, and grow again into the room that is left.
  void MakeFieldsLow() { has_low_fields_ = true; }

  // Hands the places over and leaves the arranger without them, so it is called last.
  std::vector<Placed> Take() { return std::move(placed_); }

 private:
  static int Height(const RECT& r) { return r.bottom - r.top; }

  int TextWidth(const Part& part) const {
    RECT area{};
    // DT_CALCRECT only measures and draws nothing. Of several lines, the widest counts.
    DrawText(dc_, TextOf(part), &area, DT_CALCRECT | Format(part));
    return Width(area);
  }
  // Without SS_NOPREFIX an ampersand marks a mnemonic and takes no width of its own.
  static unsigned Format(const Part& part) {
    return IsLabel(part) && part.style & SS_NOPREFIX ? unsigned{DT_NOPREFIX} : 0u;
  }

  int AnswerWidth(const Part& answers) const {
    int width = 0;
    for (const Part& answer : answers.parts) width = std::max(width, ControlWidth(answer));
    return width;
  }

  // The results are kept by the part's address, so parts mustn't move or change while the arranger
  // lives.
  int ControlWidth(const Part& part) const {
    auto [known, is_new] = widths_.try_emplace(&part);
    if (is_new) known->second = MeasureWidth(part);
    return known->second;
  }

  // A width given in the table comes before every other rule. It counts average letters: 10
  // letters of 8 pixels give 80, and 4 units for the border make 88.
  int MeasureWidth(const Part& part) const {
    if (part.width) return part.width * units_.base.cx + X(4);
    if (IsLabel(part)) return LabelWidth(part);
    if (IsMark(part)) return TextWidth(part) + X(14);
    if (IsButton(part)) return std::max(X(kButtonWidth), TextWidth(part) + X(12));
    if (IsStatic(part, SS_ICON)) return GetSystemMetrics(SM_CXICON);
    if (IsStatic(part, SS_BITMAP)) return PictureSize(part).cx;
    // A line asks for no room and gets its length by growing across.
    if (IsStatic(part, SS_ETCHEDHORZ)) return 0;
    return 20 * units_.base.cx + X(4);
  }

  // A long text becomes the narrowest block that has no more lines than it needs.
  int LabelWidth(const Part& label) const {
    const int whole = TextWidth(label);
    int wide = std::max(X(kLongestLine), BrokenText(label, 1).cx);  // a long word stays whole
    if (whole <= wide) return whole;
    const int height = BrokenText(label, wide).cy;
    // Halves the range between a width that is too narrow and one that fits until they are
    // neighbours. A text of 900 pixels with a limit of 520 needs two lines, so the search runs
    // from 260 to 520 and ends at 450 or somewhat above.
    for (int narrow = wide / 2; wide - narrow > 1;) {
      const int middle = (narrow + wide) / 2;
      const SIZE size = BrokenText(label, middle);
      (size.cy > height || size.cx > middle ? narrow : wide) = middle;
    }
    return wide;
  }

  // The width returned can exceed the one asked for when a single word is longer. Results are kept
  // for each width, since the search and the later height calculations repeat the same questions.
  SIZE BrokenText(const Part& label, int width) const {
    auto [known, is_new] = broken_.try_emplace({&label, width});
    if (is_new) {
      RECT area{0, 0, std::max(width, 1), 0};
      DrawText(dc_, label.text, &area, DT_CALCRECT | DT_WORDBREAK | Format(label));
      known->second = {Width(area), Height(area)};
    }
    return known->second;
  }

  // A label with a number of lines has a set height. Any other has the height of its broken text,
  // but at least one line, so an empty one still holds its place.
  int ControlHeight(const Part& part, int width) const {
    if (IsLabel(part))
      return part.lines ? part.lines * text_height_ : std::max(BrokenText(part, width).cy, text_height_);
    if (IsMark(part)) return Y(10);
    if (IsStatic(part, SS_ICON)) return GetSystemMetrics(SM_CYICON);
    if (IsStatic(part, SS_BITMAP)) return PictureSize(part).cy;
    if (IsStatic(part, SS_ETCHEDHORZ)) return 2;
    if (IsCombo(part)) return text_height_ + 8;
    if (part.class_name == "msctls_progress32") return Y(10);
    constexpr int kLowField = 3;
    // Only fields that can grow are lowered: one of 10 lines with a text height of 16 shrinks from
    // 166 pixels to 3 * 16 + 6 = 54.
    const int lines = part.grows_down && has_low_fields_ ? std::min(part.lines, kLowField) : part.lines;
    if (lines) return lines * text_height_ + 6;
    // A button with a caption of two lines stands beside two rows of fields.
    if (IsButton(part) && part.text.find('\n') != std::string::npos) return 2 * Y(kLineHeight) + Y(2);
    return Y(kLineHeight);
  }

  // Loads the bitmap only to measure it. One that can't be loaded counts as 0 by 0, so the rest of
  // the dialog is still laid out.
  static SIZE PictureSize(const Part& part) {
    HBITMAP bitmap = LoadBitmap(part.picture);
    BITMAP size;
    if (!bitmap || !GetObject(bitmap, &size)) return {};
    DeleteObject(bitmap);
    return {size.width, size.height};
  }

  int GroupTop() const { return text_height_ + Y(3); }

  // ---- Columns

  // The labels that begin rows share one width.
  int LabelColumn(const Part& column) const {
    int width = 0;
    for (const Part& row : column.parts)
      if (HasRowLabel(row)) width = std::max(width, ControlWidth(row.parts[0]));
    return width;
  }
  // A label with a width or place of its own, or one that is alone in its row, neither widens the
  // shared column nor follows it.
  static bool HasRowLabel(const Part& row) {
    return row.kind == Part::Kind::kRow && row.parts.size() > 1 && IsLabel(row.parts[0]) && !row.parts[0].width &&
           !row.parts[0].fixed;
  }

  int GapBelow(const Part& column, size_t index) const {
    if (index + 1 >= column.parts.size()) return 0;
    const Part &above = column.parts[index], &below = column.parts[index + 1];
    // A fixed row isn't in the flow, so no gap is counted on either side of it.
    if (above.fixed || below.fixed) return 0;
    if (below.kind == Part::Kind::kButtons) return Y(kMargin);
    if (IsMark(above) && IsMark(below)) return Y(2);
    // A row is judged by its first cell, so a text above a row that begins with a field stands as
    // close as above the field itself.
    const Part& next = below.kind == Part::Kind::kRow && !below.parts.empty() ? below.parts[0] : below;
    if (IsLabel(above) && next.kind == Part::Kind::kControl && !IsLabel(next)) return Y(2);  // the text of a field
    return Y(kGap);
  }

  int ColumnWidth(const Part& column) const {
    // The labels are measured over the whole column first, as any row may hold the longest.
    int width = 0, labels = LabelColumn(column);
    for (const Part& row : column.parts)
      if (!row.fixed) width = std::max(width, MinWidth(row, labels));
    return width;
  }

  // Must add up the same heights and gaps that PlaceColumn uses, because the room left over is the
  // difference from this sum.
  int ColumnHeight(const Part& column, int width) const {
    int height = 0, labels = LabelColumn(column);
    for (size_t i = 0; i < column.parts.size(); i++)
      if (!column.parts[i].fixed) height += Height(column.parts[i], width, labels) + GapBelow(column, i);
    return height;
  }

  void PlaceColumn(const Part& column, const RECT& area) {
    int labels = LabelColumn(column);
    // When the area is too low nothing is squeezed: the rows keep their heights and run past its
    // bottom.
    int left_over = std::max(Height(area) - ColumnHeight(column, Width(area)), 0);
    int growing = int(std::count_if(column.parts.begin(), column.parts.end(), GrowsDown));
    int y = area.top;
    for (size_t i = 0; i < column.parts.size(); i++) {
      const Part& row = column.parts[i];
      if (row.fixed) {
        Place(row, {});
        continue;
      }
      int height = Height(row, Width(area), labels);
      if (GrowsDown(row)) {
        // Dividing by the rows still to come loses no pixel: 10 left over for three rows are
        // shared as 3, 3 and 4.
        int share = left_over / growing--;
        height += share;
        left_over -= share;
      } else if (row.kind == Part::Kind::kButtons && i + 1 == column.parts.size()) {
        y += left_over;  // The dialog's buttons stay at the bottom.
      }
      // A field or button that stands alone in a column keeps its own width. Labels, containers
      // and parts that grow across get the whole width.
      bool natural = row.kind == Part::Kind::kControl && !row.grows_across && !IsLabel(row);
      int width = natural ? std::min(MinWidth(row), Width(area)) : Width(area);
      Place(row, {area.left, y, area.left + width, y + height}, labels);
      y += height + GapBelow(column, i);
    }
  }

  // Side by side, the answers end at the right edge. Stacked, they start at the left.
  void PlaceAnswers(const Part& answers, const RECT& area) {
    int width = AnswerWidth(answers), x = area.left, y = area.top;
    if (!answers.stacked) x = area.right - MinWidth(answers);
    // Halves the distance from the left edge: a row of 200 pixels in an area of 300 moves from 100
    // to 50. Stacked answers already stand at the left and don't move.
    if (answers.centered) x -= (x - area.left) / 2;
    for (const Part& answer : answers.parts) {
      placed_.push_back({&answer, {x, y, x + width, y + Y(kLineHeight)}});
      if (answers.stacked)
        y += Y(kLineHeight) + Y(kGap);
      else
        x += width + X(kGap);
    }
  }

  // ---- Rows

  int CellWidth(const Part& row, const Part& cell, int label_column) const {
    // The first cell is recognised by its address, so callers must pass a reference into row.parts
    // and not a copy.
    return &cell == &row.parts[0] && HasRowLabel(row) ? std::max(label_column, ControlWidth(cell)) : MinWidth(cell);
  }

  // A text that has an id may change, so it takes what room there is.
  static bool GrowsAcross(const Part& cell) {
    // A set width keeps a text with an id from growing, unless the table asks for growth.
    if (IsLabel(cell)) return cell.grows_across || (cell.id != 0xFFFF && !cell.width);
    if (cell.kind == Part::Kind::kRow || cell.kind == Part::Kind::kColumn)
      return std::any_of(cell.parts.begin(), cell.parts.end(), GrowsAcross);
    return cell.grows_across;
  }

  // The result has an entry for each part, with 0 for fixed ones, so that its indices match
  // row.parts.
  std::vector<int> CellWidths(const Part& row, int width, int label_column) const {
    std::vector<int> widths;
    int left_over = std::max(width - MinWidth(row, label_column), 0), growing = 0;
    // The label in front leaves the room to its field.
    const bool field_grows = HasRowLabel(row) && std::any_of(row.parts.begin() + 1, row.parts.end(), GrowsAcross);
    const auto grows = [&](const Part& cell) {
      return !cell.fixed && GrowsAcross(cell) && !(field_grows && &cell == &row.parts[0]);
    };
    for (const Part& cell : row.parts) growing += grows(cell);
    for (const Part& cell : row.parts) {
      widths.push_back(cell.fixed ? 0 : CellWidth(row, cell, label_column));
      if (!grows(cell)) continue;
      // Shared out like the height in a column, so that the last growing cell takes the remainder
      // of the division.
      int share = left_over / growing--;
      widths.back() += share;
      left_over -= share;
    }
    return widths;
  }

  // The height of a row's first line: beside a field or a button, texts stand at the middle of it.
  int FirstLine(const Part& row, const std::vector<int>& widths) const {
    int line = 0;
    for (size_t i = 0; i < row.parts.size(); i++) {
      const Part& cell = row.parts[i];
      if (cell.fixed || cell.kind == Part::Kind::kSpace) continue;
      bool picture = IsStatic(cell, SS_ICON) || IsStatic(cell, SS_BITMAP);
      int height = Height(cell, widths[i]);
      if (IsCombo(cell)) height = Y(kLineHeight);
      // A field of many lines counts with one line only, so the text beside it stands at its top
      // and not halfway down.
      if (!picture && !IsLabel(cell)) height = std::min(height, Y(kLineHeight));
      // Labels don't raise the line. In a row made of labels alone it stays 0, and none of them
      // drops.
      if (picture || !IsLabel(cell)) line = std::max(line, height);
    }
    return line;
  }
  int Drop(const Part& cell, int height, int line) const {
    // Containers aren't moved, since they align their own contents. A part taller than the line
    // starts at the top.
    return cell.kind == Part::Kind::kControl ? std::max(line - height, 0) / 2 : 0;
  }

  DialogUnits units_;
  HDC dc_;
  HFONT old_;
  int text_height_ = 0;
  bool has_low_fields_ = false;
  std::vector<Placed> placed_;
  // Measured once, though asked for again on every level of the table.
  mutable std::map<const Part*, int> widths_;
  mutable std::map<std::pair<const Part*, int>, SIZE> broken_;
};

struct Arranged {
  SIZE client;
  std::vector<Arranger::Placed> parts;
};

// The client size passed in is a lower limit: zeros ask for the natural size, and a window's real
// size spreads the parts over it. The result can be larger than what was asked for.
Arranged ArrangeBody(const Part& body, std::string_view title, const DialogOptions& options, HFONT font, SIZE client) {
  Arranger arranger(font);
  const SIZE margin{arranger.X(kMargin), arranger.Y(kMargin)};
  const int needed_width = options.width
                               ? arranger.X(options.width)
                               : std::max(arranger.MinWidth(body) + 2 * margin.cx,
                                          options.caption && !options.page ? arranger.CaptionWidth(title) : 0);
  // Settled before needed_height is first called, which measures the body at this width.
  client.cx = std::max(client.cx, needed_width);
  const int width = client.cx - 2 * margin.cx;
  // Called twice on purpose: after MakeFieldsLow the same body needs less height.
  const auto needed_height = [&] {
    return options.height ? arranger.Y(options.height) : arranger.Height(body, width) + 2 * margin.cy;
  };
  // A height of 0 means that no window size is known yet, so the natural layout keeps its fields
  // at full height.
  if (options.resizable && client.cy && client.cy < needed_height()) arranger.MakeFieldsLow();
  client.cy = std::max(client.cy, needed_height());
  arranger.Place(body, {margin.cx, margin.cy, margin.cx + width, client.cy - margin.cy});
  return {client, arranger.Take()};
}

// The default button, unless the table names one: the first of the last Buttons.
const Part* UsualDefault(const Part& part) {
  // Inner parts are searched from the last to the first, so buttons at the dialog's bottom win
  // over those further up.
  if (part.kind == Part::Kind::kButtons) return part.parts.data();
  for (auto inner = part.parts.rbegin(); inner != part.parts.rend(); ++inner)
    if (const Part* found = UsualDefault(*inner)) return found;
  return nullptr;
}

// Names are compared with their exact case. 0 means that the class has no number and goes into the
// template by name.
WORD ClassNumber(std::string_view name) {
  constexpr std::pair<std::string_view, WORD> numbers[] = {{"Button", ITEM_BUTTON},       {"Edit", ITEM_EDIT},
                                                           {"Static", ITEM_STATIC},       {"ListBox", ITEM_LISTBOX},
                                                           {"ScrollBar", ITEM_SCROLLBAR}, {"ComboBox", ITEM_COMBOBOX}};
  for (auto [known, number] : numbers)
    if (name == known) return number;
  return 0;
}

// With a base of 8, 101 pixels become (101 * 4 + 7) / 8 = 51 units, where plain division would
// give 50.
int RoundUp(int pixels, int units, int base) { return (pixels * units + base - 1) / base; }

// No smaller than the pixels, so that texts fit.
RECT ToUnits(const RECT& place, SIZE base) {
  // Positions round down while sizes round up: with a base of 8, a left edge at 15 pixels becomes
  // 7 units.
  const int left = place.left * 4 / base.cx, top = place.top * 8 / base.cy;
  return {left, top, left + RoundUp(Width(place), 4, base.cx), top + RoundUp(Height(place), 8, base.cy)};
}

}  // namespace

layout::Buttons::Answer::Answer(unsigned usual_id) : Part(Button{usual_id, {}}) {
  // Help has the command ID_HELP, which lies outside the run of usual ids, so its text is found
  // through IDHELP: 64900 + 9. The button keeps ID_HELP as its id.
  usual_text = kUsualButtonTexts + (usual_id == ID_HELP ? unsigned{IDHELP} : usual_id);
}

// The list keeps this object's address, so a numbered table must stay in place until it is
// destroyed. A table with the number 0 isn't listed and can't be found by number.
DialogTable::DialogTable(unsigned number, std::string_view title, const DialogOptions& options, std::vector<Part> parts)
    : number_(number), title_(title), options_(options), body_(layout::Column{}) {
  body_.parts = std::move(parts);
  if (number_) AllTables().push_back(this);
}

DialogTable::~DialogTable() {
  if (number_) std::erase(AllTables(), this);
}

// Returns a copy, so the caller can walk through it while tables come and go.
std::vector<const DialogTable*> DialogTable::All() { return AllTables(); }

// Goes through the whole list even after a match, since a second table with the number must stop
// the program rather than win or lose by its place in the list. Null when there is none.
const DialogTable* DialogTable::Find(unsigned number) {
  const DialogTable* found = nullptr;
  for (const DialogTable* table : AllTables()) {
    if (table->number_ != number) continue;
    if (found) {
      std::fprintf(stderr, "Two dialogs of this program have the number %u\n", number);
      std::abort();
    }
    found = table;
  }
  return found;
}

// The places are in pixels, in the order of Template's items, so they can be applied to the
// controls by index.
DialogTable::Layout DialogTable::Arrange(HFONT font, SIZE client) const {
  Arranged arranged = ArrangeBody(body_, title_, options_, font, client);
  Layout layout{arranged.client, {}};
  for (const Arranger::Placed& placed : arranged.parts) layout.places.push_back(placed.place);
  return layout;
}

DialogTemplate DialogTable::Template() const {
  DialogTemplate result{.style = options_.styles | WS_CLIPSIBLINGS | DS_SETFONT, .ex_style = options_.ex_styles};
  result.title = title_;
  result.points = options_.points;
  result.face = options_.face;
  if (options_.page)
    result.style |= WS_CHILD | DS_CONTROL;
  else
    result.style |= WS_POPUP | DS_CENTER | (options_.caption ? DWORD{WS_CAPTION | WS_SYSMENU} : 0) |
                    DWORD(options_.resizable ? DWORD{WS_THICKFRAME} : DWORD{DS_MODALFRAME});

  HFONT font = CreateDialogFont(options_.face, options_.points);
  Arranged arranged = ArrangeBody(body_, title_, options_, font, {});
  // Measured while the font still exists, and needed for every conversion below.
  SIZE base = GetFontBaseUnits(font);
  DeleteObject(font);
  result.cx = RoundUp(arranged.client.cx, 4, base.cx);
  result.cy = RoundUp(arranged.client.cy, 8, base.cy);

  // A page gets no usual default, as the dialog around it has its own. A button marked in the
  // table replaces the usual one, and of several the last wins.
  const Part* default_button = options_.page ? nullptr : UsualDefault(body_);
  for (const auto& [part, place] : arranged.parts)
    if (IsButton(*part) && ButtonType(*part) == BS_DEFPUSHBUTTON) default_button = part;

  bool after_radio = false;
  for (const auto& [part, place] : arranged.parts) {
    DialogTemplate::Item item{.style = part->style | WS_CHILD, .ex_style = part->ex_style, .id = WORD(part->id)};
    // Fixed places are in dialog units already. Taking them from the table avoids rounding to
    // pixels and back.
    const RECT units = part->fixed ? *part->fixed : ToUnits(place, base);
    item.x = units.left;
    item.y = units.top;
    item.cx = Width(units);
    item.cy = Height(units);
    // A group starts at the first radio button of a run, at one with new_group, and at the first
    // other control behind the run. Two radio buttons followed by two fields are marked yes, no,
    // yes, no. Without the third mark the arrow keys would run on into the fields.
    if (IsRadio(*part) ? !after_radio || part->new_group : after_radio) item.style |= WS_GROUP;
    // One tab stop in each group is enough, because Tab goes on from there to the chosen button.
    if (IsRadio(*part) && item.style & WS_GROUP) item.style |= WS_TABSTOP;
    if (part == default_button) item.style |= BS_DEFPUSHBUTTON;
    after_radio = IsRadio(*part);
    item.class_name.number = ClassNumber(part->class_name);
    if (!item.class_name.number) item.class_name.text = part->class_name;
    // A picture's number is used instead of the text unless it is 0.
    item.title = {TextOf(*part), WORD(part->picture)};
    result.items.push_back(std::move(item));
  }
  return result;
}
