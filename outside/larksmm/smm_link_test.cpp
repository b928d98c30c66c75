/*
 * Runs both ends of an SmmLink in one thread, so each write is made before the other end reads it.
 */
#include "outside/larksmm/smm_link.h"

#include <gtest/gtest.h>

#include "platform/base/file.h"
#include "platform/base/sync.h"

namespace outside {
namespace {

class SmmLinkTest : public testing::Test {
 protected:
  // Members are constructed in this order, so the creator's block exists when the opener looks for
  // it.
  SmmLink script{SmmLink::Side::kCreator}, module{SmmLink::Side::kOpener};
};

TEST_F(SmmLinkTest, WhatDoesNotFitStaysWithTheWriterAndTheRingWraps) {
  std::string sent, arrived;
  for (int i = 0; i < 10'000; ++i) sent += char(i % 251);
  std::string_view rest = std::string_view(sent).substr(0, 100);
  ASSERT_TRUE(script.Write(rest));
  arrived = module.Await()->bytes;
  // The remaining 9,900 bytes go in writes of 4096, 4096 and 1708. The first starts at place 100
  // of the ring and wraps after 3996 bytes.
  for (rest = std::string_view(sent).substr(100); !rest.empty(); arrived += module.Await()->bytes) {
    const std::size_t before = rest.size();
    ASSERT_TRUE(script.Write(rest));
    EXPECT_EQ(before - rest.size(), std::min<std::size_t>(before, 4096));
  }
  EXPECT_TRUE(arrived == sent);
  ASSERT_TRUE(script.Finish());
  EXPECT_TRUE(module.Await()->is_finished);
}

TEST_F(SmmLinkTest, TheScriptGetsNoNulBytesAndBelievesNoWildCount) {
  std::string_view burst("a\0b", 3);
  std::string text;
  ASSERT_TRUE(module.Write(burst) && script.Read(text));
  EXPECT_EQ(text, "ab");

  const HANDLE mapping = OpenFileMapping("LarkmoorLarkSMMFile");
  auto* words = static_cast<DWORD*>(MapViewOfFile(mapping));
  // The count of the ring that the script reads, one above the ring's size. Read must fail, and
  // Finish after it, since a failure is final.
  words[4104 / sizeof(DWORD)] = 4097;
  EXPECT_FALSE(script.Read(text) || script.Finish());
  UnmapViewOfFile(words);
  CloseHandle(mapping);
}

}  // namespace
}  // namespace outside
