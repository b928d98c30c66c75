// What MIME says about one part of a message, with the defaults for what it doesn't say.
#pragma once

#include <string>
#include <string_view>

#include "message/body/transfer_decoder.h"
#include "message/header/message_header.h"
#include "message/mime/part_factory.h"

namespace message {

struct PartHeader : ContentFields {
  enum Default { kText, kMessage };

  explicit PartHeader(Default type = kText, std::size_t first_line = 0);

  bool IsType(std::string_view wanted) const;
  bool IsType(std::string_view wanted, std::string_view wanted_subtype) const;
  bool IsUnencoded() const { return encoding >= Encoding::k7Bit && encoding <= Encoding::kBinary; }
  std::string TypeParameter(std::string_view name) const;  // empty when there is none

  std::string content_base, content_location;
  Encoding encoding = Encoding::k7Bit;
  TransferDecoder* decoder = nullptr;
  bool has_type = false, has_encoding = false;  // given by the message
  bool is_encrypted = false;                    // its text is PGP's, no files are looked for
  bool is_signature = false;                    // of another part
  bool loses_html = false;                      // Its HTML uses features that the text view can't show.
  std::size_t first_line = 0;                   // the number of lines before it
};

// How a part wants to be shown.
struct PartDisposition {
  enum Code { kNone, kNamed, kInline, kAttachment };

  PartDisposition() = default;
  explicit PartDisposition(const PartHeader& part);

  // It asks for a box of its own.
  bool WantsBox() const { return code != kNone && !(code == kInline && file_name.empty()); }

  Code code = kNone;
  std::string file_name;  // already made safe to use
};

bool IsMimeHeader(const MessageHeader& header);

}  // namespace message
