// Uuencode: a file in the text of a message, in lines of 45 bytes between "begin" and "end".
//
//   UuEncoder encoder("cat.gif");
//   encoder.Begin(pieces, limits);
//   encoder.Write(bytes);  // any number of times
//   encoder.End();
//   encoder.AddSectionLines(pieces);
//
// Each piece becomes a section: a line in front of it says which one it is, and one behind it has its checksum, as the
// command "sum -r" computes it.
#pragma once

#include <cstdint>

#include "message/body/line_writer.h"

namespace message {

class UuEncoder : public LineWriter {
 public:
  explicit UuEncoder(std::string file_name) : file_name_(std::move(file_name)) {}

  using LineWriter::Begin;
  void Begin(std::vector<TextBlocks>& output, const Limits& limits) override;
  std::size_t End() override;
  void Write(std::string_view bytes) override;

  void AddSectionLines(std::vector<TextBlocks>& pieces) const;

 private:
  void EncodeLine(std::string_view bytes);

  std::string file_name_;
  std::string held_;  // less than a line
  std::uint16_t sum_ = 0;
  std::size_t size_ = 0;
};

}  // namespace message
