// Recognises the quoted lines of an article, which are given one after another.
//
// People quote with several characters besides ">". Once five lines have begun with the same one, it is taken as this
// article's, and no other one counts any more.
#pragma once

#include <string_view>

namespace mailapp {

class QuoteTracker {
 public:
  // An article that refers to no other one can quote only with ">".
  explicit QuoteTracker(bool refers_to_earlier = false) : run_(refers_to_earlier ? 0 : kEstablished) {}

  bool IsQuoteLine(std::string_view line);

 private:
  static constexpr unsigned kEstablished = 5;

  char mark_ = '>';
  unsigned run_;  // How many lines have begun with the mark.
};

}  // namespace mailapp
