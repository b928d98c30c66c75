// A block in PGP's armour. It is only shown, hidden, saved and copied: nothing is deciphered, and no signature checked.
#pragma once

#include "mailapp/display/parts/section_part.h"
#include "message/mime/part_factory.h"

namespace mailapp {

class PgpPart : public SectionPart, public message::PgpView {
 public:
  enum class Kind {
    kMessage,
    kSignedMessage,    // Its text follows, then its signature.
    kDetachedMessage,  // The text and its signature are separate MIME parts.
    kSignature,
    kPublicKey,
  };

  PgpPart(Kind kind, std::shared_ptr<message::PartData> data, int level);
  // The block is still being read. What is signed begins expanded.
  PgpPart(const std::shared_ptr<message::PgpBlock>& block, int level, bool is_signature);

  void AddSignature() override;
  void Finish() override;

  Label GetLabel() const override;
  unsigned GetEndIcon() const override;
  std::string GetEndCaption() const override { return {}; }
  std::vector<ButtonInfo> GetButtons() const override;
  bool RunCommand(unsigned command, const PartContext& context) override;
  std::unique_ptr<InlineObject> Clone(TextModel& target, bool keep_identity) const override;
  void ExportText(TextModel& target) const override;

 private:
  bool IsSignedText() const { return kind_ == Kind::kSignedMessage || kind_ == Kind::kDetachedMessage; }
  bool Fill(TextModel& text) const override;
  void SaveToFile(const PartContext& context) const;

  Kind kind_;
  std::shared_ptr<message::PartData> data_;
  std::shared_ptr<message::PgpBlock> block_;  // until it is read
};

}  // namespace mailapp
