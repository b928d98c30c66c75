// A text in a section of its own: an attached one, HTML, one in a character set that can't be shown, a report.
#pragma once

#include "mailapp/display/files/file_part.h"

namespace mailapp {

class TextPart : public FilePart, public message::TextPartView {
 public:
  // `outer` is the text that the part will be inserted in.
  TextPart(message::TextPartInfo info, const TextModel& outer);

  message::DisplayText& text() override;
  void Finish(const message::TextPartResult& result) override;
  void Remove() override;

  Label GetLabel() const override;
  unsigned GetEndIcon() const override { return EndIconOf(FirstIcon()); }
  std::string GetEndCaption() const override;
  std::vector<ButtonInfo> GetButtons() const override;
  std::unique_ptr<InlineObject> Clone(TextModel& target, bool keep_identity) const override;
  void ExportText(TextModel& target) const override;

 private:
  struct Format;

  const Format& GetFormat() const;
  unsigned FirstIcon() const;
  std::string Caption() const;
  File GetFile() const override;
  void Save(const PartContext& context) override;
  unsigned GetViewTitle() const override;

  message::TextPartInfo info_;
  message::TextPartResult result_;
  TextModel* hidden_while_read_ = nullptr;
};

}  // namespace mailapp
