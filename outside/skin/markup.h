// The mark-up of a list's rows.
//
//   {c2}  the text that follows goes into column 2; a row starts in column 1
//   {I7}  picture 7, in line with the text
//   {F1}  the text that follows is bold (1) or plain (0)
//   {{    one "{"
//
// Whatever comes from another player, the service or a file goes through Escape before it joins a row.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace skin {

enum class ListPicture {
  kRing,
  kDarkGlasses,
  kGroup,
  kGreenDot,
  kDoor,
  kGreyDot,
  kPager,
  kSmile,
  kBarred,
  kGlobe,
  kLitCrown,
  kDimCrown,
};
constexpr int kListPictures = 12;
constexpr int kMostColumns = 9;

std::string Escape(std::string_view text);
std::string Mark(ListPicture picture);                         // "{I7}"
std::string Cells(const std::vector<std::string>& marked_up);  // "{c1}" + the first + "{c2}" + the second...

// A piece of a row: a text, or a picture.
struct RowPiece {
  int column = 0;    // from 0
  int picture = -1;  // none
  bool bold = false;
  std::string text;
  bool operator==(const RowPiece&) const = default;
};
std::vector<RowPiece> ParseRow(std::string_view row);  // What is no token shows as it stands.

}  // namespace skin
