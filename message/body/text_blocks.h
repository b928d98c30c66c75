// Message text in memory: a chain of chunks, so that texts are joined, cut and handed on without copying.
//
// The chain holds lines. A line is its length (two bytes, low byte first), then its bytes without a line end. It may
// run over any number of chunks; even the two length bytes may lie in different ones. A chunk without bytes stands for
// an empty line: the store puts one between a header and a body that came later.
#pragma once

#include <cstddef>
#include <list>
#include <optional>
#include <string>
#include <string_view>

#include "message/namespace.h"

namespace message {

struct Chunk {
  std::string bytes;
  std::size_t room = 0;  // what may still be written behind the bytes
};

class ChunkList {
 public:
  using Chunks = std::list<Chunk>;

  ChunkList() = default;
  ChunkList(ChunkList&&) = default;
  ChunkList& operator=(ChunkList&&) = default;
  virtual ~ChunkList() = default;

  // Raw bytes in the form above; lines may end in the next chunk.
  void AppendChunk(std::string bytes) { chunks_.push_back({std::move(bytes)}); }
  // Moves the other list's chunks to the end of this one. A TextBlocks does not count them: see AppendBlocks.
  void TakeAll(ChunkList& other) { chunks_.splice(chunks_.end(), other.chunks_); }
  bool IsEmpty() const { return chunks_.empty(); }
  Chunks& chunks() { return chunks_; }
  const Chunks& chunks() const { return chunks_; }

 protected:
  Chunks chunks_;
};

class TextBlocks : public ChunkList {
 public:
  static constexpr std::size_t kChunkSize = 8192;
  static constexpr std::size_t kLongestLine = 65535;

  struct Counts {
    std::size_t lines = 0;
    std::size_t bytes = 0;   // of all pieces, and 2 for the end of each
    std::size_t pieces = 0;  // a line that lies in two chunks has two
  };

  TextBlocks() = default;
  TextBlocks(TextBlocks&& other) noexcept;
  TextBlocks& operator=(TextBlocks&& other) noexcept;

  // Adds one line. What is longer than a line can be goes on in further lines.
  void Append(std::string_view line);
  // Adds one line at the front of the text, after the lines that earlier calls of this function added.
  void AppendSecond(std::string_view line);
  // Moves the other text to the end of this one, counts included.
  void AppendBlocks(TextBlocks& other);
  void Clear() { *this = TextBlocks(); }

  // SetMark remembers the current end of the text. SplitAtMark removes and returns everything after it, or the whole
  // text if there is no mark.
  void SetMark();
  TextBlocks SplitAtMark();

  const Counts& counts() const { return state_.counts; }

 private:
  using Place = std::optional<Chunks::iterator>;
  struct State {
    Counts counts;
    Place front;  // where AppendSecond writes
    Place mark;
    std::size_t mark_length = 0;
    Counts marked;
  };

  Place NewChunk(Place behind);                     // Without `behind`, it stands in front of all others.
  Place Store(std::string_view text, Place chunk);  // Returns the chunk in which the text ends.

  State state_;
};

}  // namespace message
