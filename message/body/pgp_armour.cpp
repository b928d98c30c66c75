#include "message/body/pgp_armour.h"

#include <algorithm>

namespace message {
namespace {

constexpr std::string_view kSignatureMark = "-- ";  // in front of a text's signature lines; never escaped

bool IsBegin(PgpLine line) { return line >= PgpLine::kBeginOther && line <= PgpLine::kBeginKey; }
bool IsEnd(PgpLine line) { return line >= PgpLine::kEndOther; }

}  // namespace

PgpLine PgpArmourKind(std::string_view line) {
  constexpr std::string_view kNames[] = {"MESSAGE-----", "SIGNED MESSAGE-----", "SIGNATURE-----",
                                         "PUBLIC KEY BLOCK-----"};
  for (const auto& [start, other] :
       {std::pair{std::string_view("-----BEGIN PGP "), PgpLine::kBeginOther}, {"-----END PGP ", PgpLine::kEndOther}}) {
    if (!line.starts_with(start)) continue;
    for (std::size_t i = 0; i < std::size(kNames); ++i)
      if (line.substr(start.size()).starts_with(kNames[i])) return PgpLine(int(other) + 1 + int(i));
    return other;
  }
  return PgpLine::kNone;
}

void PgpBlock::AddLine(std::string_view line) {
  if (kind != kCapture) {
    text->Append(line);
    text->Append("\r\n");
    if (in_signature && signature) {
      signature->Append(line);
      signature->Append("\r\n");
    }
    return;
  }
  if (captured_ == 2) text->Append("\r\n");
  if (captured_ > 0) text->Append(pending_);
  captured_ = std::min(captured_ + 1, 2);
  pending_ = line;
}

std::shared_ptr<PgpBlock> PgpBlockTracker::OpenBlock(PgpLine line) {
  auto block = std::make_shared<PgpBlock>();
  if (line == PgpLine::kBeginMessage)
    block->kind = PgpBlock::kMessage;
  else if (line == PgpLine::kBeginSigned)
    block->kind = PgpBlock::kSigned;
  else if (line == PgpLine::kBeginSignature)
    block->kind = PgpBlock::kSignature;
  else
    block->kind = PgpBlock::kOther;
  if (block->kind == PgpBlock::kSigned) block->signature = std::make_shared<PartData>();
  blocks_.push_back(block);
  return block;
}

std::any PgpBlockTracker::CloseFrom(std::size_t level) {
  if (level >= blocks_.size()) return {};
  std::any start = std::move(blocks_[level]->start);
  blocks_.resize(level);
  return start;
}

std::size_t PgpBlockTracker::CountEscapes(std::string_view line) const {
  std::size_t count = 0;
  if (line == kSignatureMark) return 0;
  while (count < blocks_.size() && line.substr(2 * count).starts_with("- ")) ++count;
  return count;
}

// Each block gets the line as it is within that block.
void PgpBlockTracker::WriteLine(std::string_view line, std::size_t escapes) {
  for (std::size_t level = 0; level < blocks_.size(); ++level)
    blocks_[level]->AddLine(line.substr(2 * std::min(level, escapes)));
}

PgpBlockTracker::Tracked PgpBlockTracker::Track(std::string_view line, std::size_t number, bool note) {
  PgpBlock* innermost = Innermost();
  const std::size_t escapes = CountEscapes(line);
  const std::string_view rest = line.substr(2 * escapes);
  const PgpLine kind = PgpArmourKind(rest);
  const bool awaits_signature = innermost && innermost->kind == PgpBlock::kSigned && !innermost->in_signature;
  const bool ends = blocks_.size() == escapes + 1 && (IsEnd(kind) || (awaits_signature && IsBegin(kind)));
  const bool begins =
      blocks_.size() == escapes && IsBegin(kind) && kind != PgpLine::kBeginOther && blocks_.size() < kDeepest;

  Tracked tracked{.escape = 2 * escapes};
  if (line.starts_with('-') && escapes < blocks_.size() && !ends && rest != kSignatureMark) {
    tracked.answer = kNotABlock;
    if (note) tracked.start = CloseFrom(escapes);
    return tracked;
  }
  if (number <= last_line_) return tracked;

  if (!innermost || awaits_signature) {
    if (begins)
      tracked.answer = kBegin;
    else if (ends)
      tracked.answer = IsEnd(kind) ? kEnd : kInBlock;
  } else {
    tracked.answer = begins ? kNotABlock : ends ? kEnd : kInBlock;
  }
  if (!note) return tracked;

  if (tracked.answer == kNotABlock) {
    tracked.start = CloseFrom(blocks_.size() - 1);
    return tracked;
  }
  if (tracked.answer == kBegin) tracked.begun = OpenBlock(kind);
  if (awaits_signature && tracked.answer == kInBlock) innermost->in_signature = true;
  WriteLine(line, escapes);
  last_line_ = number;
  return tracked;
}

}  // namespace message
