// Joins the lines of a text marked "format=flowed; delsp=yes" (RFC 3676). There a line that ends with a blank goes on
// in the next one, without that blank; so words and addresses may be cut anywhere.
#pragma once

#include <string>
#include <string_view>

#include "message/namespace.h"

namespace message {

class FlowedText {
 public:
  // Converts the next piece of the text. Lines end with LF or CR LF.
  std::string Convert(std::string_view text);
  // Returns what is held back: the line that has no end yet. What comes next doesn't go on with it.
  std::string Flush();

 private:
  std::string TakeLine(std::string_view line);

  std::string line_;
  bool is_open_ = false;    // The last line goes on.
  std::size_t quotes_ = 0;  // its quotation marks
};

}  // namespace message
