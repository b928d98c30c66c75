/*
 * Writes lines into the chain of chunks and cuts or joins the chain by relinking its nodes. Append
 * and AppendSecond both write through Store, which opens a new chunk whenever the current one has
 * no room. The front chunk and the mark are kept as list iterators, which stay valid when splice
 * moves their chunks to another list, so code that moves chunks must also settle where these two
 * belong.
 */
#include "message/body/text_blocks.h"

#include <algorithm>
#include <utility>

namespace message {

TextBlocks::TextBlocks(TextBlocks&& other) noexcept : state_(std::exchange(other.state_, {})) { TakeAll(other); }

TextBlocks& TextBlocks::operator=(TextBlocks&& other) noexcept {
  chunks_.clear();
  TakeAll(other);
  state_ = std::exchange(other.state_, {});
  return *this;
}

TextBlocks::Place TextBlocks::NewChunk(Place behind) {
  auto chunk = chunks_.insert(behind ? std::next(*behind) : chunks_.begin(), Chunk{{}, kChunkSize});
  chunk->bytes.reserve(kChunkSize);
  return chunk;
}

TextBlocks::Place TextBlocks::Store(std::string_view text, Place chunk) {
  auto put = [&](std::string_view bytes) {
    // Chunks from AppendChunk have no room either, so a line added after one starts a new chunk.
    if (!chunk || (*chunk)->room == 0) chunk = NewChunk(chunk);
    std::string_view piece = bytes.substr(0, (*chunk)->room);
    (*chunk)->bytes.append(piece);
    (*chunk)->room -= piece.size();
    return piece.size();
  };
  // The loop runs at least once, so an empty text still stores a line: two zero bytes, counted in
  // lines but not in bytes or pieces.
  do {
    std::string_view line = text.substr(0, kLongestLine);
    text.remove_prefix(line.size());
    for (char length : {char(line.size() & 0xFF), char(line.size() >> 8)}) put({&length, 1});
    ++state_.counts.lines;
    while (!line.empty()) {
      std::size_t piece = put(line);
      line.remove_prefix(piece);
      state_.counts.bytes += piece + 2;
      ++state_.counts.pieces;
    }
  } while (!text.empty());
  return chunk;
}

void TextBlocks::Append(std::string_view line) {
  Place last;
  if (!chunks_.empty()) last = std::prev(chunks_.end());
  if (last && last == state_.front) last = NewChunk(last);  // that one is kept for AppendSecond
  Store(line, last);
}

void TextBlocks::AppendSecond(std::string_view line) { state_.front = Store(line, state_.front); }

void TextBlocks::AppendBlocks(TextBlocks& other) {
  TakeAll(other);
  state_.counts.lines += other.state_.counts.lines;
  state_.counts.bytes += other.state_.counts.bytes;
  state_.counts.pieces += other.state_.counts.pieces;
  other.state_ = {};
}

void TextBlocks::SetMark() {
  state_.mark.reset();
  if (!chunks_.empty()) state_.mark = std::prev(chunks_.end());
  state_.mark_length = chunks_.empty() ? 0 : chunks_.back().bytes.size();
  state_.marked = state_.counts;
}

TextBlocks TextBlocks::SplitAtMark() {
  // The move also resets the counts here, so this text is empty and can be filled again.
  if (!state_.mark) return std::move(*this);
  TextBlocks rest;
  Chunk& last = **state_.mark;
  // Just the tail of the marked chunk is copied; whole chunks behind it are relinked below.
  if (std::size_t moved = last.bytes.size() - state_.mark_length) {
    rest.NewChunk({});
    rest.chunks_.back().bytes.append(last.bytes, state_.mark_length);
    rest.chunks_.back().room -= moved;
    last.bytes.resize(state_.mark_length);
    last.room += moved;
  }
  // A front chunk behind the mark is about to leave. Kept as it is, the iterator would make
  // AppendSecond write into the other text.
  for (auto chunk = std::next(*state_.mark); chunk != chunks_.end(); ++chunk)
    if (chunk == state_.front) state_.front = state_.mark;
  rest.chunks_.splice(rest.chunks_.end(), chunks_, std::next(*state_.mark), chunks_.end());
  rest.state_.counts = {state_.counts.lines - state_.marked.lines, state_.counts.bytes - state_.marked.bytes,
                        state_.counts.pieces - state_.marked.pieces};
  state_.counts = state_.marked;
  return rest;
}

}  // namespace message
