// The flags with which attachments and forwarded messages are stored in a compose stream.
#pragma once

#include <cstdint>

namespace mailapp::stored_part {

enum Flags : std::uint16_t {
  kEncodingMask = 0x000F,  // a message::Encoding; of a message, the transfer that it needs

  kClassMask = 0x00F0,
  kFile = 0x0000,
  kMessage = 0x0010,
  kForwardedMessage = 0x0020,
  kResentMessage = 0x0030,
  kMimeMessage = 0x0040,

  kIsOneMessage = 0x0100,  // of a file
  kHasEightBit = 0x0100,   // of a message
  kIsArticle = 0x0200,
  kIsExpanded = 0x0400,  // its text follows in the body, up to a section end

  kDispositionMask = 0x3000,
  kAttached = 0x1000,
  kInline = 0x2000,
};

// The five texts of a file.
enum Text { kType, kSubtype, kDescription, kFileName, kCharset, kTextCount };

}  // namespace mailapp::stored_part
