// The stored message that a writer answers, sends on, cancels or edits again, and what becomes of it after posting.
#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "message/mime/mime_document.h"
#include "store/mail/tray_key.h"

namespace items {
class OfflineMailBase;
}

namespace mailapp {

struct OriginalMessage {
  std::optional<store::Tray> tray;     // Where it lay when the writer opened. Without one it is left alone.
  std::vector<std::uint32_t> records;  // Its number, then those of its other sections.
  std::uint16_t entry = 0;             // Which copy it is.
  bool files_automatically = false;
  bool is_forwarded_part = false;  // The writer is about a message that is enclosed in it.
  bool contains_forwards = false;

  bool IsSame(const OriginalMessage& other) const { return entry == other.entry && records == other.records; }
};

// Offers to file or to delete the original if it still lies where it did. Returns whether it was moved.
bool FileOriginal(items::OfflineMailBase& mail, const OriginalMessage& original, message::ReadPurpose writer_type);

}  // namespace mailapp
