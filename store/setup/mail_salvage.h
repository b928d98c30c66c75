// Makes new mail files from damaged ones.
//
// Every text that can be read is kept, whatever happened to the index. Each block of text in the spool says what the
// message's copies were when it was stored. Where the old base can still be read, it says what became of them: trays,
// read marks, tags, and the names of mail boxes. What neither knows is taken from the message's own header.
//
// Messages, copies, boxes and tags keep their numbers, which users' files name; what is new gets higher ones.
//
// The old files stay until the new ones are complete, and then in the folder MAILBASE.old.
#pragma once

#include <optional>

#include "core/records/record_engine.h"
#include "store/setup/data_paths.h"

namespace store {

struct SalvagedMail {
  unsigned messages = 0;      // the number of messages recovered
  unsigned lost = 0;          // whose texts are damaged
  bool has_old_base = false;  // If false, the names of the mail boxes and the rules are lost.
  // Letters were filed of which nobody knows whether they still have to be sent.
  bool has_filed_unsent = false;
};

// A user must be signed on, and no program may have the mail files open. It can end at any point: see
// rebuilt_files.h.
[[nodiscard]] std::optional<SalvagedMail> SalvageMail(const DataPaths& paths, RecordEngine& engine = SharedEngine());

}  // namespace store
