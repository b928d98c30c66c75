// Base64: lines of 76 characters for 57 bytes.
#pragma once

#include "message/body/line_writer.h"

namespace message {

class Base64Encoder : public LineWriter {
 public:
  using LineWriter::Begin;
  void Begin(std::vector<TextBlocks>& output, const Limits& limits) override;
  std::size_t End() override;
  void Write(std::string_view bytes) override;

  static std::string EncodeToString(std::string_view bytes);  // in one line

 private:
  std::string held_;  // less than a line
};

}  // namespace message
