// Turns an HTML text into runs of plain text, each with one format: enough to read a message without a browser.
//
// Characters are the screen's. Forms are read as the text in them, and scripts are passed over; FeaturesSeen reports
// whether there were any. A row of a table becomes one line if its cells are short, whatever paragraphs are in them.
// What the sender hides isn't read. "~~" stands around what he has struck out, such as a former price.
#pragma once

#include <memory>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "message/body/part_data.h"
#include "message/html/html_tag.h"
#include "message/html/text_format.h"

namespace message {

// A link's address. All runs of the link share it, since a stranger chooses both its length and their number.
class SharedLink {
 public:
  SharedLink() = default;
  explicit SharedLink(std::string address) : address_(std::make_shared<const std::string>(std::move(address))) {}

  std::string_view view() const { return address_ ? *address_ : std::string_view(); }
  operator std::string_view() const { return view(); }  // NOLINT: it stands wherever a text is read
  bool empty() const { return view().empty(); }

 private:
  std::shared_ptr<const std::string> address_;
};

struct HtmlRun {
  TextFormat format;
  std::string text;  // empty for the end of a line
  SharedLink link;   // where a link or an image leads
};

class HtmlReader {
 public:
  // Relative links are resolved against `base`, or else against `location`, the text's own address.
  explicit HtmlReader(std::string_view base = {}, std::string_view location = {});

  // Both replace the runs by those of the text.
  void ReadText(std::string_view html);
  // Returns how many characters could not be read in that set. A mark stands for each, and for those that the screen
  // lacks.
  std::size_t ReadPart(PartData& data, int charset);

  const std::vector<HtmlRun>& runs() const { return runs_; }
  const HtmlRun* NextRun(bool restart);  // null after the last

  struct Features {
    bool any = false;  // forms or scripts
    bool script = false;
  };
  Features FeaturesSeen() const { return state_.seen; }

 private:
  // An open SPAN or A.
  struct Span {
    bool is_block = false, is_struck = false;
  };

  // An open table. Places are given as characters read before them.
  struct Table {
    std::size_t begin = 0, row = 0, cell = 0;
    bool has_cell = false;      // in this row
    int line_ends = 0;          // that were to come when the cell began
    int full_cells = 0;         // in this row, of those that have ended
    bool is_line = true;        // The row's cells are short, and none has several lines.
    bool follows_line = false;  // The last row was one, too.
    bool was_in_cell_start = false;
  };

  struct State {
    std::string base;
    int links = 0, quotes = 0, bold = 0, centres = 0, divisions = 0, emphasis = 0, italic = 0, paragraphs = 0;
    int preformatted = 0, strong = 0, struck = 0, underlined = 0;
    bool is_struck_marked = false;  // The struck text has begun.
    bool in_head = false;
    int heading = 0;
    Features seen;
    int base_size = 3;
    std::vector<int> sizes;  // within each open FONT tag, 0 when none of them has one
    std::vector<int> lists;  // the next item's number, 0 for bullets
    int item = -1;
    bool starts_item = false;
    int alignment = 0, aligned_tag = 0;
    int division_alignment = 0;
    bool at_line_start = true;
    int line_ends = 0;            // to come before the next text
    std::size_t written = 0;      // characters so far
    std::size_t line_start = 0;   // the place of the last line end
    std::size_t picture_end = 0;  // the place behind the last picture with a text
    // The first one has the cells that stand in no table.
    std::vector<Table> tables = std::vector<Table>(1);
    bool in_cell_start = false;  // Blocks begin no line here.
    int lines_below = 2;         // line ends behind the open paragraph
    std::vector<Span> spans;
    // The last hidden element of each had no end, which isn't looked for again.
    std::set<HtmlTag::Name> endless;
    SharedLink link, image;
    bool is_image_link = false;
    bool has_unnamed_picture = false;  // The open link holds a picture without a text.
    std::size_t link_start = 0;        // where the open link began
  };

  void AddText(std::string_view text);
  void AddWord(std::string_view word);
  void AddSpace();
  void AddLineEnds();
  std::size_t AddEntity(std::string_view text);
  void CloseRun(bool is_line_end = false);
  TextFormat CurrentFormat() const;

  // Returns whether an element has been removed from the text behind its tag.
  bool PassOver(const HtmlTag& tag, std::string_view& html);
  void HandleTag(const HtmlTag& tag);
  int* DepthOf(int tag);  // Returns null for a tag whose nesting isn't counted.
  void HandleOpening(const HtmlTag& tag);
  void HandleClosing(HtmlTag::Name tag);
  void LeaveHead();
  void BeginTable();
  void EndTable();
  void EndRow();
  void BeginCell();
  bool EndCell();  // returns whether the next one can stand in the same line
  SharedLink ReadLink(std::string_view value);
  void BeginListItem();
  void EndStruckText();
  void EndLink();
  void ShowImage(const HtmlTag& tag);
  void AskForLines(int count);
  void CloseParagraph();
  void SetAlignment(int tag, int alignment);
  void ClearAlignment(int tag);
  int FontSize(std::string_view value, int base) const;

  std::string base_;
  State state_;
  std::size_t last_comment_end_ = 0;  // See FindElementEnd.
  std::string text_;
  std::vector<HtmlRun> runs_;
  std::size_t next_run_ = 0;
  std::size_t room_for_bases_ = 0;  // bytes that resolving may still add to links
};

// Such as "eacute"; empty when the character has none.
std::string_view HtmlEntityName(char character);

}  // namespace message
