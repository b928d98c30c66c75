/*
 * Runs tables of texts through both parsers and compares each result with the expected value, or
 * with nothing.
 */
#include "mailapp/shell/frame/placement_text.h"

#include <gtest/gtest.h>

namespace mailapp {
namespace {

// The second text has -4 written as an unsigned 32-bit number. The refused ones have too few
// numbers, no width, numbers out of range, reversed braces or no content.
TEST(PlacementText, ReadsPositionsAndRefusesImpossibleOnes) {
  for (const auto& [text, place] : std::initializer_list<std::pair<const char*, std::optional<RECT>>>{
           {" { 10 , 20 , 300 , 200 }", RECT{10, 20, 310, 220}},
           {"{-4,4294967292,300,200}", RECT{-4, -4, 296, 196}},
           {"{10,20,300}", {}},
           {"{10,20,0,200}", {}},
           {"{2147483647,0,2147483647,1}", {}},
           {"}10,20,300,200{", {}},
           {"", {}},
       })
    EXPECT_EQ(ParsePosition(text), place) << text;
}

// One letter is enough for a word, and a missing last word counts as no.
TEST(PlacementText, ReadsIconStates) {
  for (const auto& [text, state] : std::initializer_list<std::pair<const char*, std::optional<IconState>>>{
           {"YES, {10,20}, YES", IconState{true, {10, 20}, true}},
           {"no , { 10 , 20 }", IconState{false, {10, 20}, false}},
           {"y,{-1,-1},n", IconState{true, {-1, -1}, false}},
           {"YES", {}},
       })
    EXPECT_EQ(ParseIconState(text), state) << text;
}

}  // namespace
}  // namespace mailapp
