// The two parts that stand in an article for what isn't shown.
#pragma once

#include "mailapp/display/parts/line_part.h"

namespace mailapp {

// Only the header is stored. Its buttons ask the reader's window to request the article or its thread.
class BodyNotPresentPart : public LinePart {
 public:
  BodyNotPresentPart() : LinePart(ObjectType::kBodyNotPresent) {}

  Label GetLabel() const override;
  std::vector<ButtonInfo> GetButtons() const override;
  bool RunCommand(unsigned command, const PartContext& context) override;
  std::unique_ptr<InlineObject> Clone(TextModel& target, bool keep_identity) const override;
};

// A form feed, which hides the rest of the article until it is revealed.
class FormfeedPart : public LinePart {
 public:
  FormfeedPart() : LinePart(ObjectType::kFormfeed) {}

  Label GetLabel() const override;
  std::vector<ButtonInfo> GetButtons() const override;
  bool RunCommand(unsigned command, const PartContext& context) override;
  std::unique_ptr<InlineObject> Clone(TextModel& target, bool keep_identity) const override;
  void ExportText(TextModel& target) const override { target.InsertCode(RecordType::kPageBreak); }
  Text GetText() const override { return {"\f"}; }
};

}  // namespace mailapp
