// The parts of a multipart body. Most just follow each other. Those of "parallel" get a line each, the messages of a
// digest are numbered, and of alternatives one is shown, behind a part with which the user chooses another.
#pragma once

#include "mailapp/display/parts/line_part.h"
#include "message/mime/part_factory.h"

namespace mailapp {

std::unique_ptr<message::MultipartView> MakeMultipartView(TextModel& text, const message::MultipartInfo& info);

// A caption between the parts of a multipart, or behind them. It has the id of the multipart.
class TextLinePart : public LinePart {
 public:
  explicit TextLinePart(std::string line, std::optional<std::uint32_t> id = {});

  Label GetLabel() const override { return {.lines = {line_}}; }
  std::unique_ptr<InlineObject> Clone(TextModel& target, bool keep_identity) const override;

 private:
  std::string line_;
};

// Chooses between alternatives. The one that is shown follows it, up to a TextLinePart.
class MultipartPart : public LinePart {
 public:
  struct Alternative {
    std::string type, subtype, description;
    std::unique_ptr<TextModel> text;  // empty while it is shown
  };

  MultipartPart(std::vector<Alternative> alternatives, std::size_t shown);
  // Inserts the part, the alternative that is shown, and the line behind it.
  static void Insert(TextModel& text, std::unique_ptr<MultipartPart> part);

  bool Switch(std::size_t index);  // returns whether anything changed

  Label GetLabel() const override;
  std::vector<ButtonInfo> GetButtons() const override;
  bool RunCommand(unsigned command, const PartContext& context) override;
  std::unique_ptr<InlineObject> Clone(TextModel& target, bool keep_identity) const override;

 private:
  std::vector<std::string> AlternativeNames() const;
  bool HasButtonForEach() const;

  std::vector<Alternative> alternatives_;
  std::size_t current_;
};

}  // namespace mailapp
