// Exports the text of a stored message line by line, in the file formats of other programs.
//
//   WriteStoredMessage({spool, item.message, item.arrival}, {.separator = Separator::kMailbox}, AppendTo(file));
//
// In a mailbox file each message begins with a line "From " and ends with an empty one, without which many programs
// take all messages for one. Lines within that look like the first get a ">". In a batch of articles the line
// "#! rnews" counts the bytes behind it, each line end as one.
#pragma once

#include <functional>
#include <limits>

#include "core/file/xfile.h"
#include "items/namespace.h"
#include "store/spool/spool_file.h"

namespace items {

struct StoredMessage {
  SpoolFile& spool;
  std::uint32_t message = 0;
  TimeValue arrival;  // for the line "From "
};

enum class Separator { kNone, kMailbox, kNewsBatch };

struct WrittenLines {
  Separator separator = Separator::kNone;
  std::size_t first = 0, last = std::numeric_limits<std::size_t>::max();
};

// Can have any length. The cache writes only files of up to 4 GB, so it is passed by.
class ExportFile : public XFile {
 public:
  [[nodiscard]] bool Append(std::string_view text);
};

using TextSink = std::function<bool(std::string_view)>;
TextSink AppendTo(ExportFile& file);

// Nothing is written for a message whose text isn't here.
[[nodiscard]] bool WriteStoredMessage(const StoredMessage& stored, const WrittenLines& wanted, const TextSink& write);

}  // namespace items
