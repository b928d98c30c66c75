#include "store/setup/rebuilt_files.h"

#include <gtest/gtest.h>

#include "core/file/path_names.h"
#include "core/file/xfile.h"
#include "testkit/test_folder.h"

namespace store {
namespace {

class RebuiltFilesTest : public testing::Test {
 protected:
  RebuiltFilesTest() {
    for (const char* name : kNames) folder.Write(name, "old");
  }
  void Make() {
    ASSERT_TRUE(rebuilt.Begin());
    for (const char* name : kNames) std::ofstream(rebuilt.folder() + name) << "new";
    ASSERT_TRUE(rebuilt.Complete());
  }
  std::string Contents() const {
    std::string contents;
    for (const char* name : kNames) contents += folder.Read(name) + " ";
    return contents;
  }

  static constexpr const char* kNames[] = {"ALT.GRP", "NEWSBASE", "NSPOOL"};
  const TestFolder folder;
  RebuiltFiles rebuilt{folder.Path(""), "NEWSBASE"};
};

// A program that has just started has opened the old base, and stores into the old files from now on.
TEST_F(RebuiltFilesTest, OldFilesThatAreUsedAgainStay) {
  Make();
  XFile base;
  ASSERT_TRUE(base.Open(folder.Path("NEWSBASE"), GENERIC_READ, FILE_SHARE_READ | FILE_SHARE_WRITE, OPEN_EXISTING));
  EXPECT_FALSE(rebuilt.PutInPlace());
  ASSERT_TRUE(base.Close());
  EXPECT_TRUE(rebuilt.PutInPlace());
  EXPECT_EQ(Contents(), "old old old ");
  EXPECT_EQ(FindFileNames(folder.Path("*"), true).size(), std::size(kNames));

  // Also if the program ends while it removes the new ones.
  Make();
  std::filesystem::resize_file(folder.Path("NEWSBASE.made/NEWSBASE"), 0);
  EXPECT_TRUE(rebuilt.PutInPlace());
  EXPECT_EQ(Contents(), "old old old ");

  Make();
  EXPECT_TRUE(rebuilt.PutInPlace());
  EXPECT_EQ(Contents(), "new new new ");
}

// Nobody can use the others without the base.
TEST_F(RebuiltFilesTest, OnceTheBaseIsReplacedTheOthersFollow) {
  Make();
  XFile spool;
  ASSERT_TRUE(spool.Open(folder.Path("NSPOOL"), GENERIC_READ, FILE_SHARE_READ | FILE_SHARE_WRITE, OPEN_EXISTING));
  EXPECT_FALSE(rebuilt.PutInPlace());
  ASSERT_TRUE(spool.Close());
  EXPECT_TRUE(rebuilt.PutInPlace());
  EXPECT_EQ(Contents(), "new new new ");
}

// A missing disk is no missing file: whoever connects it again finds the old link among the old files.
TEST_F(RebuiltFilesTest, ALinkToAMissingDiskIsKept) {
  const std::string spool = folder.Path("NSPOOL");
  std::filesystem::remove(spool);
  std::filesystem::create_symlink("/no/such/disk/NSPOOL", spool);
  Make();
  EXPECT_TRUE(rebuilt.PutInPlace());
  EXPECT_EQ(Contents(), "new new new ");
  EXPECT_TRUE(std::filesystem::is_symlink(folder.Path("NEWSBASE.old/NSPOOL")));
}

}  // namespace
}  // namespace store
