#include "core/base/md5.h"

#include <gtest/gtest.h>

namespace core {
namespace {

// The figures are md5sum's.
TEST(Md5Digest, DigestsPieceByPiece) {
  EXPECT_EQ(Md5Hex(""), "d41d8cd98f00b204e9800998ecf8427e");
  EXPECT_EQ(Md5Hex(std::string(1000, 'a')), "cabe45dcc9ae5b66ba86600cca6b8ba8");
  Md5Digest whole, pieces;
  for (int round = 0; round < 2; ++round) {  // Final starts anew
    whole.Update(std::string(1000, 'a'));
    for (int i = 0; i < 100; ++i) pieces.Update("aaaaaaaaaa");
    pieces.Update("");
    EXPECT_EQ(whole.Final(), pieces.Final());
  }
}

}  // namespace
}  // namespace core
