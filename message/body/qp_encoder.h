// Quoted-printable: readable text whose other characters are written "=E9". Lines have at most 76 characters; "=" at
// the end joins a line with the next one.
#pragma once

#include "message/body/line_writer.h"

namespace message {

class QPEncoder : public LineWriter {
 public:
  using LineWriter::Begin;
  void Begin(std::vector<TextBlocks>& output, const Limits& limits) override;
  std::size_t End() override;
  // CR LF ends a line; a CR or LF alone is data.
  void Write(std::string_view bytes) override;

 private:
  std::size_t Encode(std::string_view bytes, std::size_t keep);

  std::string held_;  // not encoded until it is known what follows
};

}  // namespace message
