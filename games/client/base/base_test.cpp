/*
 * Tests registry keys, the check of the games list and the emptying of folders through their
 * public calls, on the platform's registry and on files in a TestFolder. The registry tests share
 * one key below HKEY_LOCAL_MACHINE, which their fixture deletes first. Several cases rest on a
 * read that returns false and yet fills in its result.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <filesystem>

#include "games/client/base/folder.h"
#include "games/client/base/games_list_file.h"
#include "games/client/base/product_key.h"
#include "games/client/base/reg_key.h"
#include "testkit/test_folder.h"

namespace games {
namespace {

using testing::ElementsAre;

struct RegKeys : testing::Test {
  // Values left by an earlier test would otherwise hide a failed read or add to a listing.
  void SetUp() override { RegDeleteKey(HKEY_LOCAL_MACHINE, kMakerKey); }
  CIFRegKeySvrFactory factory;
};

// A quiet read leaves the flag alone, a failed OpenKey sets it. The flag climbs only when keys are
// closed, hence the check of root after Close.
TEST_F(RegKeys, AFailureDeepDownReachesTheRootUnlessItIsQuiet) {
  CIFRegKey& root = factory.CreateObject(HKEY_LOCAL_MACHINE);
  std::string text = "old";
  EXPECT_FALSE(root.CreateKey(kProductKey).CreateKey("Html").GetString("HELP", text, Need::kQuiet));
  EXPECT_EQ(text, "");
  // This replaces the first product key, and with it "Html", so a flag set down there would show
  // in the next line.
  CIFRegKey& product = root.CreateKey(kProductKey);
  EXPECT_FALSE(root.GetError());
  EXPECT_TRUE(product.OpenKey("Missing").GetError());
  root.Close();
  EXPECT_TRUE(root.GetError());
}

TEST_F(RegKeys, MissingAndUnsuitableValuesComeFromTheFallbackFile) {
  TestFolder folder;
  // The section "Other" holds the same name to show that only the exact key counts, and the last
  // line has no line end.
  folder.Write("oem.reg", "REGEDIT4\r\n[HKEY_LOCAL_MACHINE\\" + kProductKey +
                              "\\Other]\r\n\"Name\"=\"wrong\"\r\n[HKEY_LOCAL_MACHINE\\" + kProductKey +
                              "]\r\n\"Speed\"=dword:0000001f\r\n\"Bytes\"=hex:41,42\r\n\"Name\"=\"a=b\"");
  CIFRegKey& key = factory.CreateObject(HKEY_LOCAL_MACHINE, folder.Path("oem.reg")).CreateKey(kProductKey);
  // 999 is above the maximum of 100 asked for below, and "Name" gets the wrong type, so both reads
  // must turn to the file: 1f is 31.
  key.SetDword("Speed", 999);
  key.SetDword("Name", 1);
  DWORD speed = 0;
  std::string name, bytes;
  EXPECT_FALSE(key.GetDword("Speed", speed, Need::kRequired, 0, 100));
  EXPECT_FALSE(key.GetString("Name", name));
  // The file gives two bytes, and the capacity of 3 adds the zero.
  EXPECT_FALSE(key.GetBinary("Bytes", bytes, 3));
  EXPECT_EQ(speed, 31u);
  EXPECT_EQ(name, "a=b");
  EXPECT_EQ(bytes, std::string("AB\0", 3));
}

TEST_F(RegKeys, ScrambledValuesNeedTheKeyOfTheSettings) {
  CIFRegKey& key = factory.CreateObject(HKEY_LOCAL_MACHINE).CreateKey(kProductKey);
  key.SetScrambled256("5", "a secret of several blocks");
  // Reads the stored bytes without unscrambling them.
  EXPECT_THAT(ReadTessarilRegistry("", "5"), testing::Not(testing::HasSubstr("secret")));
  std::string bytes;
  ASSERT_TRUE(key.GetScrambled256("5", bytes));
  EXPECT_EQ(UpToZero(bytes), "a secret of several blocks");

  key.SetBinary("ScramblerKey", "\x07\x11\x22");
  // The read still succeeds, because only type and length are checked; the other key shows in the
  // bytes alone.
  ASSERT_TRUE(key.GetScrambled256("5", bytes));
  EXPECT_NE(UpToZero(bytes), "a secret of several blocks");
}

TEST_F(RegKeys, ALongValueDoesNotEndTheListing) {
  CIFRegKey& key = factory.CreateObject(HKEY_LOCAL_MACHINE).CreateKey(kProductKey);
  key.SetString("old", "gone");
  const std::string path(600, 'p');
  // Unsorted names show that the data moves with them. Sorted by itself, the data would be "a",
  // "c" and the long path.
  const CTSStringArray written{"B", "C", "A"};
  key.WriteValues(&written, {path, "c", "a"}, ValueForm::kPlain);
  CTSStringArray names, data;
  key.EnumValues(&names, &data, ValueForm::kPlain, Order::kSorted);
  EXPECT_THAT(names, ElementsAre("A", "B", "C"));
  EXPECT_THAT(data, ElementsAre("a", path, "c"));
}

TEST(GamesList, TheCheckLineCoversTheDataAndNothingBehindIt) {
  // The sum of the first case was computed independently.
  const std::string sealed = SealGamesList("[games]\ncount=0\n");
  TestFolder folder;
  // 65936 is 65536 + 400, so its low 16 bits equal the 400 of the first case. The case cut by one
  // character loses the final line feed, and with it the whole check line.
  for (const auto& [text, expected] : {
           std::pair<std::string, GamesListCheck>{"[checksum]\nvalid2=400\n", GamesListCheck::kValid},
           {"[checksum]\r\nremark\r\nvalid2=65936\r\n", GamesListCheck::kValid},
           {sealed + "anything\n", GamesListCheck::kValid},
           {" " + sealed, GamesListCheck::kDamaged},
           {sealed.substr(0, sealed.size() - 1), GamesListCheck::kDamaged},
           {"[games]\ncount=0\n", GamesListCheck::kDamaged},
       }) {
    folder.Write("games.inf", text);
    std::uint32_t sum = 0;
    EXPECT_EQ(CheckGamesList(folder.Path("games.inf"), sum), expected) << text;
  }
}

TEST(Folders, DelTreeEmptiesTheFolderAndFollowsNoLink) {
  namespace fs = std::filesystem;
  TestFolder folder;
  fs::create_directories(folder.Path("html/deep"));
  fs::create_directory(folder.Path("own"));
  folder.Write("html/deep/page", "x");
  folder.Write("own/letter", "dear");
  fs::create_directory_symlink(folder.Path("own"), folder.Path("html/link"));
  fs::create_directory_symlink(folder.Path("own"), folder.Path("help"));
  // "html" is a real folder with a link inside, "help" is itself a link, and "missing" must do no
  // harm.
  for (const char* name : {"html", "help", "missing"}) CFolder::DelTree(folder.Path(name));
  EXPECT_TRUE(fs::is_empty(folder.Path("html")));
  EXPECT_EQ(folder.Read("own/letter"), "dear");
}

}  // namespace
}  // namespace games
