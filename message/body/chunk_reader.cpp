/*
 * Turns a list of byte chunks into lines. Each line is stored as a two-byte length, low byte
 * first, and its text, and both may run on into the next chunk. Next does the parsing and takes
 * its bytes through Take, which moves the shared position that the other methods rewind, cut at or
 * hand on.
 */
#include "message/body/chunk_reader.h"

#include "core/base/format.h"
#include "core/base/prompts.h"
#include "message/body/strings.h"
#include "platform/base/resources.h"

namespace message {

ChunkReader::ChunkReader(std::unique_ptr<ChunkList> list) : owned_(std::move(list)), list_(owned_.get()) { Rewind(); }

void ChunkReader::Attach(ChunkList& list) {
  // `list` must not be the one that the reader owns, as that is freed here.
  owned_.reset();
  list_ = &list;
  Rewind();
}

ChunkReader::Result ChunkReader::Corrupt(int code, bool quiet) {
  // At the end, further calls return kEnd, so damage is reported once.
  next_ = {list_->chunks().end()};
  if (!quiet) {
    Alert alert;
    alert.title = LoadString(text::kCorruptMessage);
    alert.lines = {FormatRes(text::kCorruptMessageError, code)};
    alert.help = text::kCorruptMessage;
    GetPrompts().Show(alert);
  }
  return kCorrupt;
}

// Returns at most `count` bytes of the current chunk, and moves to the next chunk when this one is used up.
std::string_view ChunkReader::Take(std::size_t count) {
  std::string_view taken = std::string_view(next_.chunk->bytes).substr(next_.offset, count);
  next_.offset += taken.size();
  if (next_.offset == next_.chunk->bytes.size()) next_ = {std::next(next_.chunk)};
  return taken;
}

ChunkReader::Result ChunkReader::Next(std::string_view& line, bool quiet) {
  auto end = list_->chunks().end();
  line = {};
  if (next_.chunk == end) return kEnd;
  if (next_.chunk->bytes.empty()) {
    Take(0);
    return kLine;
  }
  // Bytes 0x2C 0x01 mean 300. Take may step to the next chunk after either byte, hence the checks
  // between them.
  std::size_t length = static_cast<unsigned char>(Take(1)[0]);
  if (next_.chunk == end || next_.chunk->bytes.empty()) return Corrupt(1, quiet);
  length |= std::size_t{static_cast<unsigned char>(Take(1)[0])} << 8;
  if (length == 0) return kLine;
  if (next_.chunk == end) return Corrupt(2, quiet);
  std::string_view piece = Take(length);
  if (piece.size() == length) {
    line = piece;
    return kLine;
  }
  // Only a split line is copied; others are views into their chunk.
  joined_ = piece;
  while (joined_.size() < length) {
    if (next_.chunk == end || next_.chunk->bytes.empty()) return Corrupt(2, quiet);
    joined_ += Take(length - joined_.size());
  }
  line = joined_;
  return kLine;
}

bool ChunkReader::ReadHeaderLines(std::vector<std::string>& lines, bool quiet) {
  lines.clear();
  Rewind();
  std::string_view line;
  Result result;
  while ((result = Next(line, quiet)) == kLine && !line.empty()) lines.emplace_back(line);
  // Text that ends without an empty line is fine, too.
  return result != kCorrupt;
}

void ChunkReader::DropRead() {
  auto& chunks = list_->chunks();
  if (next_.chunk != chunks.end()) next_.chunk->bytes.erase(0, next_.offset);
  chunks.erase(chunks.begin(), next_.chunk);
  Rewind();
}

ChunkList ChunkReader::TakeRest() {
  DropRead();
  ChunkList rest;
  rest.TakeAll(*list_);
  // The old position points at a chunk that has been moved away.
  Rewind();
  return rest;
}

bool SameRest(ChunkReader& one, ChunkReader& other) {
  std::string_view line, other_line;
  ChunkReader::Result result;
  while ((result = one.Next(line, true)) == ChunkReader::kLine)
    if (other.Next(other_line, true) != ChunkReader::kLine || line != other_line) return false;
  return result == ChunkReader::kEnd && other.Next(other_line, true) == ChunkReader::kEnd;
}

}  // namespace message
