// Turns an HTML text into runs of plain text, each with one format: enough to read a message without a browser.
//
// Characters are the screen's. Scripts, forms and tables are read as the text in them; FeaturesSeen reports whether
// there were any.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "message/body/part_data.h"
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
    bool any = false;  // forms, tables or scripts
    bool script = false;
  };
  Features FeaturesSeen() const { return state_.seen; }

 private:
  struct Tag;

  struct State {
    std::string base;
    int links = 0, quotes = 0, bold = 0, centres = 0, divisions = 0, emphasis = 0, italic = 0, paragraphs = 0;
    int preformatted = 0, strong = 0, underlined = 0;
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
    int line_ends = 0;  // to come before the next text
    SharedLink link, image;
    bool is_image_link = false;
  };

  void AddText(std::string_view text);
  void AddWord(std::string_view word);
  void AddSpace();
  void AddLineEnds();
  std::size_t AddEntity(std::string_view text);
  void CloseRun(bool is_line_end = false);
  TextFormat CurrentFormat() const;

  void HandleTag(std::string_view text);
  int* DepthOf(int tag);  // Returns null for a tag whose nesting isn't counted.
  void HandleOpening(const Tag& tag);
  void HandleClosing(int tag);
  SharedLink ReadLink(std::string_view value);
  void BeginListItem();
  void ShowImage(const Tag& tag);
  void AskForLines(int count);
  void CloseParagraph();
  void SetAlignment(int tag, int alignment);
  void ClearAlignment(int tag);
  int FontSize(std::string_view value, int base) const;

  std::string base_;
  State state_;
  std::string text_;
  std::vector<HtmlRun> runs_;
  std::size_t next_run_ = 0;
  std::size_t room_for_bases_ = 0;  // bytes that resolving may still add to links
};

// Such as "eacute"; empty when the character has none.
std::string_view HtmlEntityName(char character);

}  // namespace message
