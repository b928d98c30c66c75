// Reads the lines of a chunk list, joining those that run over several chunks.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "message/body/text_blocks.h"

namespace message {

class ChunkReader {
 public:
  enum Result { kLine, kEnd, kCorrupt };

  // The position of the next line. It is valid as long as the list's chunks are unchanged.
  struct Position {
    ChunkList::Chunks::iterator chunk;
    std::size_t offset = 0;
  };

  explicit ChunkReader(ChunkList& list) { Attach(list); }
  explicit ChunkReader(std::unique_ptr<ChunkList> list);
  void Attach(ChunkList& list);  // Frees the list that the reader owned, if any.

  void Rewind() { next_ = {list_->chunks().begin()}; }
  // `line` is valid until the next call. Damage is reported to the user unless `quiet` is set, and leaves the reader at
  // the end.
  [[nodiscard]] Result Next(std::string_view& line, bool quiet = false);
  // Rewinds, then reads up to and including the first empty line. Returns false if the text is damaged.
  [[nodiscard]] bool ReadHeaderLines(std::vector<std::string>& lines, bool quiet = false);

  Position GetPosition() const { return next_; }
  void SetPosition(const Position& position) { next_ = position; }

  // Deletes what was read, so that the rest can be handed on as it is.
  void DropRead();
  // Moves what was not read yet out of the list, which is empty then.
  ChunkList TakeRest();

 private:
  std::string_view Take(std::size_t count);
  Result Corrupt(int code, bool quiet);

  std::unique_ptr<ChunkList> owned_;
  ChunkList* list_;
  Position next_;
  std::string joined_;
};

// Compares the lines that are left in both, and reads them.
[[nodiscard]] bool SameRest(ChunkReader& one, ChunkReader& other);

}  // namespace message
