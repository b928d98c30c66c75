#include "duvariv/tools/terminal/special_graphics.h"

#include <iterator>

namespace duvariv {
namespace {

constexpr SpecialGraphic kChequer{'#', "0220 0440 0660 0880 2882 4884 6886"}, kPound{'\xa3'};

constexpr SpecialGraphic kGraphics[] = {
    {'^'},
    {' '},
    {'*', "4274461442 4364452443 3454"},  // diamond
    kChequer,
    {'H', "1114 4144 1242 4474 6467"},  // HT
    {'F', "411114 1232 744447 4565"},   // FF
    {'C', "41111444 4744747545 5577"},  // CR
    {'L', "111434 744447 4565"},        // LF
    {'\xb0'},                           // degree
    {'\xb1'},                           // plus or minus
    {'N', "14114441 545777"},           // NL
    {'V', "112441 4474 6467"},          // VT
    {'+', "404404"},                    // corners
    {'+', "044448"},
    {'+', "844448"},
    {'+', "404484"},
    {'+', "4048 0484"},  // crossing
    {'-', "0080"},       // scan lines
    {'-', "0282"},
    {'-', "0484"},
    {'-', "0686"},
    {'_', "0888"},
    {'+', "4048 4484"},  // tees
    {'+', "4048 0444"},
    {'+', "0484 4044"},
    {'+', "0484 4448"},
    {'|', "4048"},
    {'<', "611365 1666"},     // less or equal
    {'>', "116315 1666"},     // greater or equal
    {'p', "0373 2326 5356"},  // pi
    {'#', "0373 0575 6216"},  // not equal
    kPound,
    {'\xb7'},  // dot
    kChequer,  // DEL
};
static_assert(kFirstGraphic + std::size(kGraphics) - 1 == '\x7f');

}  // namespace

const SpecialGraphic& GraphicOf(char character) {
  return character < kFirstGraphic ? kPound : kGraphics[character - kFirstGraphic];
}

}  // namespace duvariv
