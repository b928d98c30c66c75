/*
 * Checks the splitting, cleaning and numbering of names on literal text, and the functions that
 * need a disk in a TestFolder. The tables name each part or change flag that is expected, so a new
 * rule for names shows up here as a changed row.
 */
#include "core/file/path_names.h"

#include <gmock/gmock.h>

#include "testkit/test_folder.h"

namespace core {
namespace {

using testing::ElementsAre;
using testing::MatchesRegex;

TEST(PathNames, Split) {
  for (const auto& [path, folder, base, extension] : {
           std::tuple{"/dir/my file.txt", "/dir/", "my file", "txt"},
           std::tuple{"/dir/", "/", "dir", ""},
           std::tuple{"/a.b/name", "/a.b/", "name", ""},
           std::tuple{"v1.0 notes", "", "v1.0 notes", ""},
           std::tuple{"/home/.profile", "/home/", ".profile", ""},
           std::tuple{"a.tar.gz", "", "a.tar", "gz"},
       }) {
    PathParts parts = SplitPath(path);
    EXPECT_EQ(std::tie(parts.folder, parts.base, parts.extension), std::tuple(folder, base, extension)) << path;
  }
}

TEST(PathNames, MakeNamesFromOutsideSafe) {
  using S = SafeFileName;
  // The unary plus turns a single enumerator into an int, as the tuples in the list must have the
  // same type.
  for (const auto& [suggested, forced, name, changes] : {
           std::tuple{"a<b>.t?t", "", "ab\\.tt", +S::kCharactersDropped},
           std::tuple{"report.doc", "", "report\\.doc", 0},
           std::tuple{"x.doc", "TXT", "x\\.txt", +S::kExtensionForced},
           std::tuple{"x.TXT", "txt", "x\\.TXT", 0},
           std::tuple{"../../etc/passwd", "", "passwd", 0},
           std::tuple{"C:\\my.dir\\file", "", "file", 0},
           std::tuple{".", "", "[0-9]{8}", +S::kInvented},
           std::tuple{"..", "", "[0-9]{8}", +S::kInvented},
           std::tuple{"a/..", "txt", "[0-9]{8}\\.txt", S::kInvented | S::kExtensionForced},
           std::tuple{"Price 1.5 EUR", "", "Price 1\\.5 EUR", 0},
           std::tuple{"\xDC.txt", "", "\xDC\\.txt", 0},
       }) {
    SafeFileName safe = MakeSafeFileName(suggested, Folders::kCutOff, forced);
    // Names are matched as patterns because invented ones are random digits; hence the escaped
    // dots in the table.
    EXPECT_THAT(safe.name, MatchesRegex(name)) << suggested;
    EXPECT_EQ(safe.changes, changes) << suggested;
  }
  // Here the slash is dropped like other characters that names can't have, while kCutOff would
  // leave only "b".
  EXPECT_EQ(MakeSafeFileName("a/b", Folders::kDropSlashes).name, "ab");

  // ".txt" leaves 251 bytes, 125 for each half. The start keeps 62 of the two-byte characters and
  // the end keeps 61 and "end", so the name takes 124 + 125 + 4 = 253 bytes.
  SafeFileName cut = MakeSafeFileName(std::string(300, '\xE4') + "end.txt");  // two bytes each on disk
  EXPECT_EQ(cut.changes, +S::kBaseCut);
  // The "e" is written as \x65 because a plain one would be read as a further digit of \xE4.
  EXPECT_TRUE(cut.name.ends_with("\xE4\x65nd.txt"));
  // Each \xE4 is counted a second time for its second byte on disk.
  EXPECT_LE(cut.name.size() + std::size_t(std::ranges::count(cut.name, '\xE4')), 255u);
  // The extension is cut to 200 bytes, which leaves 54 for the base, so "a" stays as it is.
  cut = MakeSafeFileName("a." + std::string(300, 'x'));
  EXPECT_EQ(cut.changes, +S::kExtensionCut);
  EXPECT_LE(cut.name.size(), 255u);
}

TEST(PathNames, CountUp) {
  for (const auto& [path, next] : {
           std::pair{"/a/report.txt", "/a/report001.txt"},
           std::pair{"/a/report001.txt", "/a/report002.txt"},
           std::pair{"x999", "x1000"},
           std::pair{"12345678901234567890", "12345678901234567891"},
       })
    EXPECT_EQ(NextNumberedFileName(path), next);
  // The full name has no room for a number, so the last three characters before it give way.
  EXPECT_EQ(NextNumberedFileName(std::string(255, 'x')), std::string(252, 'x') + "001");
}

// The steps build on each other: the folders come first, then the files in them, and the later
// lookups and renames rely on both.
TEST(PathNames, FindWhatIsThere) {
  TestFolder folder;
  EXPECT_TRUE(CreateDirectoryPath(folder.Path("one/two/")));
  EXPECT_TRUE(CreateDirectoryPath(folder.Path("one/two")));
  folder.Write("one/b.txt", "");
  folder.Write("one/a.txt", "");
  // A file stands where a folder would be needed, so nothing can be created below it.
  EXPECT_FALSE(CreateDirectoryPath(folder.Path("one/b.txt/three")));
  // The names are expected in alphabetical order, although b.txt was written first.
  EXPECT_THAT(FindFileNames(folder.Path("one/*")), ElementsAre("a.txt", "b.txt"));
  EXPECT_THAT(FindFileNames(folder.Path("one/*"), true), ElementsAre("a.txt", "b.txt", "two"));
  EXPECT_FALSE(PathExists(folder.Path("one/two")));
  EXPECT_TRUE(PathExists(folder.Path("one/two"), true));
  EXPECT_TRUE(IsDirectory(folder.Path("one/")));
  EXPECT_FALSE(IsDirectory(folder.Path("one/a.txt")));
  EXPECT_LT(std::abs(CurrentTime().Difference(FileModifiedTime(folder.Path("one/")))), 60);
  EXPECT_FALSE(FileModifiedTime(folder.Path("none")).IsSet());
  EXPECT_EQ(RenameFile(folder.Path("none"), folder.Path("x")), RenameResult::kNotFound);
  // The target exists, which RenameFile reports as kDenied instead of replacing it.
  EXPECT_EQ(RenameFile(folder.Path("one/a.txt"), folder.Path("one/b.txt")), RenameResult::kDenied);
}

}  // namespace
}  // namespace core
