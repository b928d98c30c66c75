// A message within the one that is read: an enclosed one, an entry of a digest, the original in a report. Its text is
// read along with the outer message, and what is done with it is left to the reader's document.
#pragma once

#include "mailapp/display/part_host.h"
#include "mailapp/display/parts/section_part.h"

namespace mailapp {

// What both this part and a forwarded message show of a header.
struct MessageCaption {
  bool is_mail = true;
  std::string word;  // "Message", "News article"
  std::string sender, subject, date;

  std::string Title() const;
  LinePart::Label MakeLabel(unsigned icon) const;
  unsigned FirstIcon() const;
};

class MessagePart : public SectionPart, public message::HeaderView {
 public:
  explicit MessagePart(const message::HeaderInfo& info);

  void Finish(message::LineRange lines) override;
  // All entries of a digest have one id, and only the last one has an end. They count from 1.
  bool AwaitsDigestPosition() const { return facts_.in_digest && facts_.digest_count == 0; }
  void SetDigestPosition(std::uint32_t id, std::size_t index, std::size_t count);

  Label GetLabel() const override;
  unsigned GetEndIcon() const override { return EndIconOf(FirstIcon()); }
  std::string GetEndCaption() const override;
  std::vector<ButtonInfo> GetButtons() const override;
  bool RunCommand(unsigned command, const PartContext& context) override;
  std::unique_ptr<InlineObject> Clone(TextModel& target, bool keep_identity) const override;
  void ExportText(TextModel& target) const override { ExportMessage(target, hidden_text()); }

 private:
  struct Facts {
    MessageCaption caption;
    std::vector<std::string> header_lines;
    message::Mailboxes people;
    message::LineRange lines;
    bool has_body = true;
    std::string message_id;  // of the stored message that a report is about
    bool may_repost = false;
    bool in_digest = false;
    std::size_t digest_index = 0, digest_count = 0;
  };

  MessagePart(Facts facts, int level) : SectionPart(ObjectType::kMessage, level), facts_(std::move(facts)) {}
  std::vector<std::string> GetHeaderLines() const override { return facts_.header_lines; }
  unsigned FirstIcon() const;
  void GoToEntry(std::size_t index, EView* view) const;

  Facts facts_;
};

}  // namespace mailapp
