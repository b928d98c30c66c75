// Writes the text or the data of a message part as stored lines. This one writes text as it is; others derive from it.
//
// Long bodies are cut into pieces, each for a message of its own:
//
//   std::vector<TextBlocks> pieces;
//   encoder.Begin(pieces, {.limit = 59500, .start = size_so_far});
//   encoder.AddLine("Content-Type: ...");  // past the encoding
//   encoder.Write(bytes);                  // any number of times
//   size_so_far = encoder.End();
#pragma once

#include <cstddef>
#include <string>
#include <string_view>
#include <vector>

#include "message/body/text_blocks.h"

namespace message {

class LineWriter {
 public:
  static constexpr std::size_t kNoLimit = std::size_t(-1);
  static constexpr std::size_t kLongestLine = 998;  // the limit for mail; longer lines are broken

  struct Limits {
    std::size_t limit = kNoLimit;  // no piece gets larger; each ends with a line
    std::size_t start = 0;         // what is already in the message that the first piece joins
    std::size_t extra = 0;         // counted in every piece, for lines that the caller adds
  };

  virtual ~LineWriter() = default;

  void Begin(std::vector<TextBlocks>& output) { Begin(output, Limits()); }
  virtual void Begin(std::vector<TextBlocks>& output, const Limits& limits);
  virtual std::size_t End();  // the size of the last piece
  // CR LF or LF ends a line; other CRs are dropped.
  virtual void Write(std::string_view bytes);
  void WriteRepeated(std::size_t count, char byte) { Write(std::string(count, byte)); }

  // These bypass the encoding.
  void Add(std::string_view bytes);
  void EndLine();
  void AddLine(std::string_view line) {
    Add(line);
    EndLine();
  }

  // The counts of the current piece, without the unfinished line.
  const TextBlocks::Counts& counts() const { return text_.counts(); }

 protected:
  const std::string& line() const { return line_; }

 private:
  std::vector<TextBlocks>* output_ = nullptr;
  Limits limits_;
  std::size_t ahead_ = 0;  // counted in front of the current piece's text
  TextBlocks text_;
  std::string line_;
};

}  // namespace message
