/*
 * Saves short texts through SavedFile into a test folder, then checks the files' contents and
 * their number. The count matters because a failed save must leave no partial or temporary file
 * behind.
 */
#include "core/file/saved_file.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "core/base/testing/scripted_prompts.h"
#include "testkit/full_disk.h"
#include "testkit/test_folder.h"

namespace core {
namespace {

class SavedFileTest : public testing::Test {
 protected:
  // The file is declared first, so that it still exists when the destructor of saved cleans up
  // after a failure.
  bool Save(const std::string& name, std::string_view text, SaveMode mode = SaveMode::kReplace) {
    XFile file;
    SavedFile saved(file);
    if (!saved.Open(folder_.Path(name), mode)) return false;
    // Open leaves the position at the beginning, where appended text would overwrite the old.
    file.SetPosition(XFile::kEnd);
    return file.WriteString(text) && saved.Finish();
  }
  std::ptrdiff_t Files() const {
    return std::distance(std::filesystem::directory_iterator(folder_.path()), std::filesystem::directory_iterator());
  }

  const TestFolder folder_;
  ScriptedPrompts prompts_;
};

TEST_F(SavedFileTest, KeepsTheOldFileUntilTheNewOneIsComplete) {
  folder_.Write("old", "one");
  std::filesystem::create_symlink("old", folder_.Path("link"));
  {
    // Limited to this block, so that the saves below succeed.
    const FullDisk disk(10'000);
    EXPECT_FALSE(Save("old", std::string(30'000, 'x')));
    EXPECT_FALSE(Save("new", std::string(30'000, 'x')));
  }
  EXPECT_FALSE(prompts_.shown.empty());
  EXPECT_EQ(folder_.Read("old"), "one");
  // The old file and the link, which counts as an entry of its own.
  EXPECT_EQ(Files(), 2);  // and no rest of a new one

  EXPECT_TRUE(Save("link", "two"));
  EXPECT_TRUE(Save("new", "three"));
  EXPECT_EQ(folder_.Read("old"), "two");
  EXPECT_TRUE(std::filesystem::is_symlink(folder_.Path("link")));
  EXPECT_EQ(folder_.Read("new"), "three");
  EXPECT_EQ(Files(), 3);
}

TEST_F(SavedFileTest, AppendsOnALineOfItsOwn) {
  // A missing line end is added, an existing one stays as it is, and an empty file gets none.
  for (const auto& [before, after] : {std::pair{"one", "one\ntwo"}, {"one\r\n", "one\r\ntwo"}, {"", "two"}}) {
    folder_.Write("list", before);
    EXPECT_TRUE(Save("list", "two", SaveMode::kAppend));
    EXPECT_EQ(folder_.Read("list"), after);
  }
  EXPECT_TRUE(Save("new", "two", SaveMode::kAppend));
  EXPECT_EQ(folder_.Read("new"), "two");
}

}  // namespace
}  // namespace core
