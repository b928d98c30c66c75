/*
 * Shows a block in PGP's armour as a section that can be saved and, unless its text is signed,
 * hidden and shown. While a message is read, the part is made from the unfinished block; then
 * AddSignature may insert a second part for the signature, and Finish lets go of the block and
 * closes the section. Copies share the data instead of duplicating it. On export, a signed message
 * and its signature work as a pair that switches the escaping of dashes on and off.
 */
#include "mailapp/display/parts/pgp_part.h"

#include "mailapp/display/part_commands.h"
#include "mailapp/display/parts/part_data_text.h"
#include "mailapp/display/parts/save_file.h"
#include "mailapp/display/parts/strings.h"
#include "platform/base/resources.h"
#include "uikit/views/xfile_dialog.h"

namespace mailapp {
namespace {

using Kind = PgpPart::Kind;

constexpr unsigned kPgpIcons = 1861;
constexpr int kNameDigits = 4;

// The reader's kOther is shown as a public key, and a kind without a case of its own as a detached
// message.
Kind KindOf(const message::PgpBlock& block) {
  switch (block.kind) {
    case message::PgpBlock::kMessage:
      return Kind::kMessage;
    case message::PgpBlock::kSigned:
      return Kind::kSignedMessage;
    case message::PgpBlock::kSignature:
      return Kind::kSignature;
    case message::PgpBlock::kOther:
      return Kind::kPublicKey;
    default:
      return Kind::kDetachedMessage;
  }
}

}  // namespace

PgpPart::PgpPart(Kind kind, std::shared_ptr<message::PartData> data, int level)
    : SectionPart(ObjectType::kPgp, level), kind_(kind), data_(std::move(data)) {}

PgpPart::PgpPart(const std::shared_ptr<message::PgpBlock>& block, int level, bool is_signature)
    : PgpPart(is_signature ? Kind::kSignature : KindOf(*block), block->text, level) {
  block_ = block;
  if (IsSignedText()) BeginExpanded();
}

void PgpPart::AddSignature() {
  // The part must already stand in a text. The new one is made from data alone and has no block,
  // so it can't add a signature in turn.
  if (block_ && block_->signature)
    InsertPart(*model(), std::make_unique<PgpPart>(Kind::kSignature, block_->signature, GetLevel()));
}

void PgpPart::Finish() {
  // From here on AddSignature does nothing, so it has to be called before.
  block_.reset();
  if (IsExpanded()) InsertEnd();
}

LinePart::Label PgpPart::GetLabel() const {
  // Indexed by Kind, so the order must follow the enumeration: kDetachedMessage is 2 and takes the
  // third caption.
  constexpr unsigned kCaptions[] = {text::kPgpMessage, text::kPgpSignedMessage, text::kPgpDetachedMessage,
                                    text::kPgpSignature, text::kPgpPublicKey};
  return {IconOf(kPgpIcons), {LoadString(kCaptions[int(kind_)])}};
}

unsigned PgpPart::GetEndIcon() const { return EndIconOf(kPgpIcons); }

std::vector<ButtonInfo> PgpPart::GetButtons() const {
  std::vector<ButtonInfo> buttons{{text::kPgpSaveButton, part_command::kSave}};
  if (IsSignedText()) return buttons;
  buttons.push_back(IsExpanded() ? ButtonInfo(text::kPgpHideButton, part_command::kHide)
                                 : ButtonInfo(text::kPgpShowButton, part_command::kShow));
  return buttons;
}

bool PgpPart::RunCommand(unsigned command, const PartContext& context) {
  if (command != part_command::kSave) return SectionPart::RunCommand(command, context);
  SaveToFile(context);
  // Saving changes neither the text nor the part.
  return false;
}

bool PgpPart::Fill(TextModel& text) const {
  InsertFileText(text, *data_);
  return true;
}

void PgpPart::SaveToFile(const PartContext& context) const {
  SaveProposal proposal{.stem = uikit::DefaultFileStem(uikit::FileStem::kPgp),
                        .digits = kNameDigits,
                        .types = {uikit::kPgpArmouredFiles, uikit::kPgpSignatureFiles, uikit::kPgpFiles}};
  // Puts the file type for signatures at the head of the list when a signature is saved.
  if (kind_ == Kind::kSignature) std::swap(proposal.types[0], proposal.types[1]);
  if (const auto path = ChooseSaveFile(context, proposal)) SavePartData(*data_, *path);
}

// Elsewhere than in a reader a block is its text.
std::unique_ptr<InlineObject> PgpPart::Clone(TextModel& target, bool keep_identity) const {
  if (target.settings().is_clipboard || target.settings().writer_text) return nullptr;
  auto copy = std::make_unique<PgpPart>(kind_, data_, GetLevel());
  copy->CopySection(*this, target, keep_identity);
  return copy;
}

// Signed text gets its escapes back, from its first line up to its signature.
void PgpPart::ExportText(TextModel& target) const {
  // Before the signature's own lines go out, since its armour must stay unescaped.
  if (kind_ == Kind::kSignature) target.PopDashEscape();
  if (!IsExpanded()) return InsertFileText(target, *data_);
  // What other open blocks contain stands in the text behind them and needs nothing from here.
  if (kind_ != Kind::kSignedMessage) return;
  data_->Seek(0);
  target.InsertLine(data_->ReadLine().value_or(""));
  // Only after the first line, the armour's header, which must keep its dashes. A later line "-- "
  // goes out as "- -- ".
  target.PushDashEscape();
}

}  // namespace mailapp
