// A file that messages are imported from. Its lines end with LF or CRLF; they and the file can have any length.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "core/file/block_cache.h"
#include "core/file/xfile.h"
#include "items/namespace.h"
#include "message/body/text_blocks.h"

namespace items {

class ImportFile {
 public:
  [[nodiscard]] bool Open(std::string_view path);
  void Close();
  std::uint64_t length() const { return length_; }

  enum Result { kLine, kEnd, kFailed };  // the user has been told of a failure
  // `line` is valid until the next call.
  [[nodiscard]] Result NextLine(std::string_view& line);
  // Makes NextLine return the last line again.
  void PutBack() { next_ = line_start_; }

  // Reads at any position, regardless of earlier reads. It doesn't read past the end of the file.
  [[nodiscard]] bool ReadAt(std::uint64_t position, std::uint32_t length, std::string& bytes);

 private:
  // The cache reads only files of up to 4 GB, so it is passed by.
  struct Source : XFile {
    HANDLE handle() const { return block().handle(); }
  };

  Source file_;
  std::uint64_t length_ = 0, position_ = 0;  // up to where the buffer was filled
  std::string buffer_;
  std::size_t next_ = 0, line_start_ = 0;
};

// A message as it is read, line by line.
struct ImportedText {
  std::vector<std::string> lines;  // of its header
  TextBlocks body;

  void Add(std::string_view line) {
    if (!in_header_)
      body.Append(line);
    else if (line.empty())
      in_header_ = false;
    else
      lines.emplace_back(line);
  }

 private:
  bool in_header_ = true;
};

}  // namespace items
