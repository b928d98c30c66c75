// A list of texts that can be kept in ascending byte order.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace games {

class CTSStringArray : public std::vector<std::string> {
 public:
  using vector::vector;

  int GetIndex(std::string_view text) const;  // the first exact match, or -1
  int SortInsert(std::string_view text);      // before equal texts; returns the index
  void Remove(std::string_view text);         // every match
  void MakeUpper();
  void Sort();
};

// The parts between the separators, also the empty ones. An empty text has one empty part.
CTSStringArray SplitFields(std::string_view text, char separator = ',');

}  // namespace games
