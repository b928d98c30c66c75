// How a message that is being written is stored, to be opened again as it was: a chain of records, in sections.
//
//   a section:  u16  its code
//               u32  how many records follow
//
// The codes stand below, in the order of the stream. The body is a section of element descriptors (a record of two
// bytes: length of the data and 2, element code), each followed by its data, if any.
#pragma once

#include "core/base/little_endian.h"
#include "message/namespace.h"

namespace message {

enum class ComposeSection : std::uint16_t {
  kSettings = 0,        // a ComposeSettings
  kOriginals = 1,       // u32 each: the messages that this one replies to or sends on
  kTitle = 10,          // a text, like the next four
  kFieldText = 11,      // what the body shows where it has a field
  kOriginSection = 12,  // where the settings of the original's box are kept
  kOriginEntry = 13,
  kListName = 18,
  kSubjectState = 14,   // texts: base subject, shown subject, then the recipients or newsgroups
  kMimeAddresses = 17,  // texts: who is known to read MIME
  kWords = 19,          // texts: beside the spelling options
  kHeaderFields = 15,   // texts, as HeaderFields saves them
  kTags = 16,           // u32 each
  kRuler = 30,          // u32 three margins, u16 number of tab stops; then u16 kind and u32 position of each
  kSpelling = 33,       // u32 options, u16 language, u16 number of languages; then u16 language and u8 flag of each
  kWordMap = 34,        // u16 number of entries; then u16 key and u16 language of each
  kPart = 31,           // a StoredPart
  kBody = 32,
};

// The first section: 128 bytes.
class ComposeSettings : public RecordView {
 public:
  static constexpr std::size_t kSize = 128;
  enum Flags : std::uint32_t {
    kRulerShown = 0x1,
    kReply = 0x2,
    kNews = 0x4,
    kFilesOriginal = 0x8,
    kBodyFlag = 0x10,
    kNoPlacement = 0x20,
    kNothingAdded = 0x40,
    kForPosting = 0x80,
    kHasViewValues = 0x100,
    kMimeChosen = 0x200,
    kSecondBodyFlag = 0x400,
  };

  using RecordView::RecordView;
  auto placement_flags() { return At<std::uint16_t>(0); }
  auto show_command() { return At<std::uint16_t>(2); }
  auto minimised_x() { return At<std::int16_t>(4); }
  auto minimised_y() { return At<std::int16_t>(6); }
  auto maximised_x() { return At<std::int16_t>(8); }
  auto maximised_y() { return At<std::int16_t>(10); }
  auto top() { return At<std::int16_t>(12); }
  auto left() { return At<std::int16_t>(14); }
  auto bottom() { return At<std::int16_t>(16); }
  auto right() { return At<std::int16_t>(18); }
  auto caret() { return At<std::uint32_t>(20); }
  auto font_value(int index) { return At<std::int32_t>(24 + 4 * std::size_t(index)); }  // height, width and three more
  auto font_style(int index) { return At<std::uint8_t>(44 + std::size_t(index)); }      // eight
  auto font_name() { return Text(52, 32); }
  auto flags() { return At<std::uint32_t>(84); }
  auto kind() { return At<std::uint16_t>(88); }               // of the writer: reply, forward...
  auto original_box_kind() { return At<std::uint16_t>(90); }  // 255 for none
  auto original() { return At<std::uint32_t>(92); }           // the first one
  auto original_base() { return At<std::uint16_t>(96); }
  auto text_mode() { return At<std::uint16_t>(98); }  // 0 enriched, 1 plain, 2 both
  auto owner() { return At<std::uint16_t>(100); }
  auto access() { return At<std::uint8_t>(102); }
  auto forwarded() { return At<std::uint16_t>(104); }  // 1 as part of another message, 2 with others in it
  auto view_value(int index) { return At<std::uint32_t>(106 + 4 * std::size_t(index)); }  // two
};

// Begins a part's section. Texts and data follow: for an attachment five texts, for a message its header lines and its
// caption.
class StoredPart : public RecordView {
 public:
  enum Kind : std::uint8_t { kAttachment = 0, kSectionEnd = 1, kMessage = 2, kNextPicture = 3 };
  static constexpr std::size_t SizeOf(Kind kind) { return kind == kAttachment ? 11 : kind == kMessage ? 13 : 9; }

  // The two lowest digits are numbers of the part's own: what it is shown as, and its class.
  enum Flags : std::uint16_t {
    kDigits = 0x0FF,
    kIsArticle = 0x200,
    kIsExpanded = 0x400,  // its text follows in the body, up to a section end
  };

  using RecordView::RecordView;
  auto kind() { return At<std::uint8_t>(0); }
  auto id() { return At<std::uint32_t>(1); }   // that its view had; a section end has that of its part
  auto key() { return At<std::uint32_t>(5); }  // 1, 2, 3...: the body refers to it
  auto flags() { return At<std::uint16_t>(9); }
  auto text_count() { return At<std::uint16_t>(11); }
};

// Elements of the body.
enum class BodyCode : std::uint8_t {
  kEnd = 0,
  kLineEnd = 1,
  kTab = 2,
  kHangingTab = 3,
  kPageBreak = 4,
  kSignature = 5,
  kCharacter = 6,  // u8
  kPart = 7,       // u32 key
  kPageBreakPart = 8,
  kText = 9,
  kField = 10,
  kSpellingOff = 11,
  kSpellingOn = 12,
  kMisspelt = 13,
  kMisspeltEnd = 14,
  kLanguage = 15,  // u16
  kRot13 = 16,
  kRot13End = 17,
  kStyle = 100,  // u8: of what follows
};

}  // namespace message
