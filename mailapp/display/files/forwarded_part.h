// A whole message within one that is being written. The part holds it and writes it into the outgoing message; the user
// can look at it, or turn it into text, a quotation or a file.
#pragma once

#include "mailapp/display/files/posted_parts.h"
#include "mailapp/display/parts/message_part.h"

namespace mailapp {

class ForwardedPart : public SectionPart {
 public:
  // The data is the message with its header, and CR LF behind each line.
  ForwardedPart(std::shared_ptr<message::PartData> data, bool is_mail);

  const ForwardedMessage& message() const { return posted_.message(); }
  std::string GetTitle() const { return caption_.Title(); }

  Label GetLabel() const override { return caption_.MakeLabel(IconOf(caption_.FirstIcon())); }
  unsigned GetEndIcon() const override { return EndIconOf(caption_.FirstIcon()); }
  std::string GetEndCaption() const override;
  std::vector<ButtonInfo> GetButtons() const override;
  bool RunCommand(unsigned command, const PartContext& context) override;
  bool GuardsSection() const override { return IsExpanded(); }
  std::unique_ptr<InlineObject> Clone(TextModel& target, bool keep_identity) const override;
  void ExportText(TextModel& target) const override;
  Text GetText() const override;

  std::optional<std::string> GetPostingWarning(bool with_mime) const override;
  bool IsPostable() const override { return message().data->ok(); }
  message::PostingConverter::Transfer GetEncodingLevel(bool with_mime) const override;
  message::PostedPart* GetPostedPart() override { return &posted_; }

 private:
  bool Fill(TextModel& text) const override;
  std::vector<std::string> GetHeaderLines() const override { return message().header_lines; }
  bool Merge();
  bool Quote(PartHost& host);

  PostedMessage posted_;
  MessageCaption caption_;
};

}  // namespace mailapp
