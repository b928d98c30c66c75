/*
 * Runs XFile and LineFile on real files in a test folder. folder_ writes and reads those files
 * directly, so a test has to flush or close an XFile before it compares what was written. prompts_
 * plays the user: it collects the alerts in shown, which tells whether a failure was reported and
 * how often, and takes its replies from answers.
 */
#include "core/file/xfile.h"

#include <gmock/gmock.h>

#include <filesystem>

#include "core/base/testing/scripted_prompts.h"
#include "core/file/line_file.h"
#include "core/file/path_names.h"
#include "testkit/test_folder.h"

namespace core {
namespace {

using testing::ElementsAre;

class XFileTest : public testing::Test {
 protected:
  std::string Path(const char* name) { return folder_.Path(name); }
  TestFolder folder_;
  ScriptedPrompts prompts_;
};

TEST_F(XFileTest, CreatesMissingFoldersForNewFilesOnly) {
  XFile file;
  DWORD error = 0;
  // With error given, the failure is stored and no alert appears; OPEN_EXISTING creates no
  // folders.
  EXPECT_FALSE(file.Open(Path("a/b/c.dat"), GENERIC_WRITE, 0, OPEN_EXISTING, FILE_ATTRIBUTE_NORMAL, &error));
  EXPECT_EQ(error, DWORD{ERROR_PATH_NOT_FOUND});
  EXPECT_TRUE(prompts_.shown.empty());
  EXPECT_TRUE(file.Open(Path("a/b/c.dat"), GENERIC_WRITE, 0, CREATE_ALWAYS));
  EXPECT_TRUE(file.WriteString("text"));
  EXPECT_TRUE(file.Close());
  EXPECT_EQ(folder_.Read("a/b/c.dat"), "text");

  EXPECT_FALSE(file.Open(Path("none"), GENERIC_READ, 0, OPEN_EXISTING));
  ASSERT_EQ(prompts_.shown.size(), 1u);
  EXPECT_THAT(prompts_.shown[0].lines, ElementsAre(Path("none"), "", "The file was not found."));
}

TEST_F(XFileTest, ReadsLines) {
  for (const auto& [text, lines] : std::vector<std::pair<std::string, std::vector<std::string>>>{
           {"ab\r\ncd", {"ab", "cd"}},
           {std::string("ab\0cd\n", 6), {"ab", "cd"}},
           {"\n\n", {"", ""}},
           {"", {}},
           {"ab\n\x1A rest", {"ab"}},
           {"ab\x1A rest", {"ab"}},
           {std::string(20000, 'x') + "\ny", {std::string(20000, 'x'), "y"}},
       }) {
    folder_.Write("lines", text);
    LineFile file(Path("lines"));
    std::vector<std::string> read;
    while (file.NextLine()) read.push_back(file.line());
    EXPECT_EQ(read, lines);
    EXPECT_FALSE(file.failed());
    // kEnd makes NextLine stop even in a file that has lines.
    file.SetPosition(XFile::kEnd);
    EXPECT_FALSE(file.NextLine());
  }
  folder_.Write("lines", std::string(40000, 'x'));
  LineFile long_line(Path("lines")), missing(Path("missing"));
  EXPECT_FALSE(long_line.NextLine());
  EXPECT_TRUE(long_line.failed());
  EXPECT_FALSE(missing.NextLine());
  // One alert for the line over 32000 bytes, one for the missing file.
  EXPECT_EQ(prompts_.shown.size(), 2u);
}

TEST_F(XFileTest, StampsFilesWithABanner) {
  XFile file;
  ASSERT_TRUE(file.Open(Path("base"), GENERIC_WRITE, 0, CREATE_ALWAYS));
  EXPECT_FALSE(file.ReadBanner());
  EXPECT_TRUE(file.WriteBanner(std::string(100, 't'), 2, 0x0102));
  ASSERT_TRUE(file.ReadBanner());
  EXPECT_EQ(file.ReadBanner()->title(), std::string(90, 't'));
  EXPECT_EQ(file.ReadBanner()->version(), 0x0102);
  ASSERT_TRUE(file.FlushEngine());
  std::string bytes = folder_.Read("base");
  EXPECT_EQ(bytes.size(), 128u);
  EXPECT_EQ(bytes.substr(90, 5), std::string("\x1A\x02\x00\x02\x01", 5));
  // The last byte is the sum of the others modulo 256: 90 * 116 + 26 + 5 = 10471, which leaves
  // 231. The 5 adds up kind 2 and the version bytes 2 and 1.
  EXPECT_EQ(std::uint8_t(bytes[127]), (90 * 't' + 0x1A + 5) % 256);
  // Changes a byte of the title without renewing the checksum, so ReadBanner refuses it, and
  // silently.
  file.SetPosition(50);
  EXPECT_TRUE(file.WriteString("x"));
  EXPECT_FALSE(file.ReadBanner());
  EXPECT_TRUE(prompts_.shown.empty());
}

TEST_F(XFileTest, CopiesOverLongerFiles) {
  std::string text(70000, 'a');
  // Lies in the second piece of 32768 bytes, so a piece written to the wrong place would show.
  text[65000] = 'b';
  folder_.Write("from", text);
  folder_.Write("to", std::string(90000, 'z'));
  XFile from, to;
  ASSERT_TRUE(from.Open(Path("from"), GENERIC_READ, 0, OPEN_EXISTING));
  ASSERT_TRUE(to.Open(Path("to"), GENERIC_WRITE, 0, OPEN_EXISTING));
  to.SetPosition(7);
  EXPECT_TRUE(from.CopyTo(to));
  EXPECT_EQ(to.GetPosition(), 7u);
  EXPECT_TRUE(to.Close());
  EXPECT_EQ(folder_.Read("to"), text);
}

TEST_F(XFileTest, SaysThatAFileIsTooLarge) {
  folder_.Write("film", "");
  // Five times 2^30 bytes, more than a 32-bit length can hold.
  std::filesystem::resize_file(Path("film"), std::uintmax_t{5} << 30);  // It has no blocks on the disk.
  XFile file;
  ASSERT_TRUE(file.Open(Path("film"), GENERIC_READ, FILE_SHARE_READ, OPEN_EXISTING));
  EXPECT_FALSE(file.GetLength());
  ASSERT_EQ(prompts_.shown.size(), 1u);
  EXPECT_EQ(prompts_.shown[0].lines.back(), "The file is larger than 4 GB.");
}

// A full disk, which /dev/full stands for.
TEST_F(XFileTest, AsksForSpaceAndReportsWhatWasNotWritten) {
  XFile file;
  ASSERT_TRUE(file.Open("/dev/full", GENERIC_WRITE, FILE_SHARE_READ, OPEN_EXISTING));
  // Succeeds because the bytes only go to the cache; the full disk is met in Close.
  EXPECT_TRUE(file.WriteString("text"));
  prompts_.answers = {kRetry, kCancel};
  EXPECT_FALSE(file.Close());
  // Two questions, as the first answer repeats the write, then the report of the failed flush.
  ASSERT_EQ(prompts_.shown.size(), 3u);
  EXPECT_EQ(prompts_.shown[0].title, "Disk is full");
  EXPECT_THAT(prompts_.shown[0].lines,
              ElementsAre("/dev/full", "", "Please make some space available on the disk that holds /dev/"));
  EXPECT_THAT(prompts_.shown[2].lines, ElementsAre("/dev/full", "", "The disk is full."));
  EXPECT_FALSE(file.IsOpen());
  prompts_.shown.clear();

  // Other programs may wait for this one.
  ASSERT_TRUE(file.Open("/dev/full", GENERIC_WRITE, FILE_SHARE_READ | FILE_SHARE_WRITE, OPEN_EXISTING));
  EXPECT_TRUE(file.WriteString("text"));
  EXPECT_FALSE(file.Close());
  // No question for a file that others may write, only the report.
  EXPECT_EQ(prompts_.shown.size(), 1u);
}

TEST_F(XFileTest, TakesAnotherFilesPlaceWhileBothAreHeld) {
  folder_.Write("settings", "old");
  std::filesystem::create_symlink(Path("settings"), Path("link"));
  XFile old_file, new_file;
  // No sharing is allowed, yet the rename below goes through while this is open.
  ASSERT_TRUE(old_file.Open(Path("settings"), GENERIC_WRITE, 0, OPEN_EXISTING));
  ASSERT_TRUE(new_file.Open(Path("settings.new"), GENERIC_WRITE, 0, CREATE_ALWAYS));
  EXPECT_TRUE(new_file.WriteString("new"));
  EXPECT_TRUE(new_file.PutInPlaceOf(Path("settings")));
  EXPECT_EQ(new_file.GetFilePath(), Path("settings"));
  // The link follows the name, so it now leads to the new contents.
  EXPECT_EQ(folder_.Read("link"), "new");
  EXPECT_FALSE(PathExists(Path("settings.new")));
  old_file.Abort();
  XFile second;
  DWORD error = 0;
  // old_file is closed by now, so the refusal comes from new_file, which still holds the file
  // under its new name.
  EXPECT_FALSE(second.Open(Path("settings"), GENERIC_READ, 0, OPEN_EXISTING, FILE_ATTRIBUTE_NORMAL, &error));
  EXPECT_EQ(error, DWORD{ERROR_SHARING_VIOLATION});
}

}  // namespace
}  // namespace core
