// What a base needs of the spool that keeps the texts of its messages.
#pragma once

#include "core/records/indexed_file.h"
#include "store/namespace.h"
#include "store/records/text_key.h"

namespace store {

class PairedSpool {
 public:
  virtual ~PairedSpool() = default;

  // Its records are the blocks of text. Its lock comes after the base's.
  virtual IndexedFile& file() = 0;
  // Deletes the block that the key names. kNone: it holds another message's text, or isn't there, since the spool is
  // older than its base.
  [[nodiscard]] virtual Found DeleteBlock(const TextKey& key) = 0;
  // Decrements the number of messages whose text is in the spool. Called under the writer lock.
  [[nodiscard]] virtual bool UncountMessage() = 0;
};

}  // namespace store
