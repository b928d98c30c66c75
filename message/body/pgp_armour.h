// Finds the PGP blocks in the lines of a text: encrypted and signed messages, signatures, keys.
//
//   -----BEGIN PGP SIGNED MESSAGE-----
//   text; "-" at the start of a line is written "- -"
//   -----BEGIN PGP SIGNATURE-----
//   ...
//   -----END PGP SIGNATURE-----
//
// Signed text can hold further blocks, whose lines are escaped once more.
#pragma once

#include <any>
#include <deque>
#include <memory>
#include <string_view>

#include "message/body/part_data.h"

namespace message {

enum class PgpLine {
  kNone,
  kBeginOther,
  kBeginMessage,
  kBeginSigned,
  kBeginSignature,
  kBeginKey,
  kEndOther,
  kEndMessage,
  kEndSigned,
  kEndSignature,
  kEndKey,
};
PgpLine PgpArmourKind(std::string_view line);

struct PgpBlock {
  enum Kind {
    kMessage,
    kSigned,
    kSignature,
    kOther,
    kCapture,  // a whole part, exactly as it was signed
  };

  Kind kind;
  std::shared_ptr<PartData> text = std::make_shared<PartData>();
  std::shared_ptr<PartData> signature;  // of a signed message
  bool in_signature = false;
  std::any start;  // whatever the reader needs to come back to the block's first line

  void AddLine(std::string_view line);

 private:
  std::string pending_;  // when captured: the last line, which may prove not to belong to it
  int captured_ = 0;     // lines, counted up to two
};

class PgpBlockTracker {
 public:
  static constexpr std::size_t kDeepest = 20;

  enum Answer {
    kNotABlock,  // the block can't go on so: it is closed, and its lines are to be read again as plain text
    kText,
    kInBlock,
    kBegin,
    kEnd,  // of the innermost block, which stays open until PopBlock
  };
  struct Tracked {
    Answer answer = kText;
    std::size_t escape = 0;           // what to skip at the start of the line
    std::shared_ptr<PgpBlock> begun;  // for kBegin
    std::any start;                   // for kNotABlock: that of the outermost block closed
  };

  Tracked Look(std::string_view line, std::size_t number) { return Track(line, number, false); }
  // Like Look, but also updates the state. Lines that were tracked before count as plain text.
  Tracked TrackLine(std::string_view line, std::size_t number) { return Track(line, number, true); }

  bool IsEmpty() const { return blocks_.empty(); }
  PgpBlock* Innermost() { return blocks_.empty() ? nullptr : blocks_.back().get(); }
  void WriteLine(std::string_view line) { WriteLine(line, CountEscapes(line)); }
  void PopBlock() { blocks_.pop_back(); }
  // Call this at the end of the text. It returns the start of the outermost open block, or an empty value if none was
  // open.
  std::any CloseAll() { return CloseFrom(0); }

 private:
  Tracked Track(std::string_view line, std::size_t number, bool note);
  std::shared_ptr<PgpBlock> OpenBlock(PgpLine line);
  std::any CloseFrom(std::size_t level);
  std::size_t CountEscapes(std::string_view line) const;
  void WriteLine(std::string_view line, std::size_t escapes);

  std::deque<std::shared_ptr<PgpBlock>> blocks_;
  std::size_t last_line_ = 0;
};

}  // namespace message
