// A part of a message that only says where its content can be fetched.
#pragma once

#include "mailapp/display/parts/section_part.h"
#include "message/mime/part_factory.h"

namespace mailapp {

class ExternalBodyPart : public SectionPart {
 public:
  explicit ExternalBodyPart(message::ExternalBodyInfo info);

  Label GetLabel() const override;
  unsigned GetEndIcon() const override;
  std::vector<ButtonInfo> GetButtons() const override;
  bool RunCommand(unsigned command, const PartContext& context) override;
  std::unique_ptr<InlineObject> Clone(TextModel& target, bool keep_identity) const override;
  void ExportText(TextModel& target) const override;
  Text GetText() const override;

 private:
  bool Fill(TextModel& text) const override;
  std::string GetParameter(std::string_view name) const;  // empty when there is none
  std::string MakeUrl() const;                            // likewise
  void Fetch(const PartContext& context) const;

  message::ExternalBodyInfo info_;
};

}  // namespace mailapp
