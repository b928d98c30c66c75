/*
 * Writes a bundle of two entries for each test and loads it back, whole and damaged. The first
 * identity holds a comma and quotes and the second entry is mostly empty, to try the parsing; the
 * long text needs the three-byte length in Pack.
 */
#include "core/kit/bundle_file.h"

#include <gmock/gmock.h>

#include "core/base/testing/scripted_prompts.h"
#include "testkit/test_folder.h"

namespace core {
namespace {

class BundleFileTest : public testing::Test {
 protected:
  BundleFileTest() {
    EXPECT_TRUE(WriteBundle(folder_.Path("tips"), "Tips",
                            {{{"one, \"two\"", TimeValue(0xABC), 0, 0, "A.ACC"}, "first"},
                             {{"", TimeValue(5), 0, 0, ""}, std::string(20000, 'x')}}));
  }
  TestFolder folder_;
  ScriptedPrompts prompts_;
};

TEST_F(BundleFileTest, GivesTheTextsBack) {
  BundleFile bundle;
  ASSERT_TRUE(bundle.Load(folder_.Path("tips")));
  ASSERT_EQ(bundle.entries().size(), 2u);
  const BundleEntry& first = bundle.entries()[0];
  EXPECT_EQ(first.identity, "one, \"two\"");
  EXPECT_EQ(first.time, TimeValue(0xABC));
  EXPECT_EQ(first.file_name, "A.ACC");
  EXPECT_EQ(bundle.ReadText(first), "first");
  EXPECT_EQ(bundle.ReadText(bundle.entries()[1]), std::string(20000, 'x'));
  // Offset and length would wrap to 9 in 32 bits, so the range must be refused without adding
  // them.
  EXPECT_EQ(bundle.ReadText({.offset = 10, .length = 0xFFFFFFFF}), std::nullopt);
}

TEST_F(BundleFileTest, RefusesDamagedOnes) {
  const std::string sound = folder_.Read("tips");
  // 0 and 91 lie in the banner, 128 to 136 in the header, 156 and 170 in the packed table, which
  // starts at 152.
  for (std::size_t at : {0, 91, 128, 133, 136, 156, 170}) {
    std::string damaged = sound;
    damaged[at] ^= 0x41;
    folder_.Write("bad", damaged);
    EXPECT_FALSE(BundleFile().Load(folder_.Path("bad"))) << at;
    EXPECT_EQ(prompts_.shown.back().lines.back(), "Invalid bundle file");
  }
  XFile file;
  ASSERT_TRUE(file.Open(folder_.Path("old"), GENERIC_WRITE, 0, CREATE_ALWAYS));
  ASSERT_TRUE(file.WriteBanner("Tips", 2, 1) && file.Close());
  EXPECT_FALSE(BundleFile().Load(folder_.Path("old")));
  EXPECT_THAT(prompts_.shown.back().lines.back(), testing::StartsWith("Incompatible bundle file."));
}

}  // namespace
}  // namespace core
