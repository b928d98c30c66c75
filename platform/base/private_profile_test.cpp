#include "platform/base/private_profile.h"

#include <gtest/gtest.h>

#include "testkit/test_folder.h"

TEST(PrivateProfile, ChangesOneValueAndKeepsEveryOtherLine) {
  TestFolder folder;
  const std::string file = folder.Path("a.ini");
  folder.Write("a.ini", "; note\n[My Line]\n Phone = 1 \nEmpty=\n\n[Other]\nPhone=2\nArea=3");
  EXPECT_EQ(GetPrivateProfileString("my line", "PHONE", "none", file), "1");
  EXPECT_EQ(GetPrivateProfileString("My Line", "Empty", "none", file), "");
  EXPECT_EQ(GetPrivateProfileString("My Line", "Area", "none", file), "none");

  EXPECT_TRUE(WritePrivateProfileString("My Line", "Phone", "11", file));
  EXPECT_TRUE(WritePrivateProfileString("My Line", "Empty", "x", file));
  EXPECT_TRUE(WritePrivateProfileString("My Line", "Area", "4", file));
  EXPECT_TRUE(WritePrivateProfileString("New", "Key", "5", file));
  EXPECT_FALSE(WritePrivateProfileString("New", "Key", "5\nOther=6", file));
  EXPECT_EQ(folder.Read("a.ini"),
            "; note\n[My Line]\n Phone = 11 \nEmpty=x\r\nArea=4\n\n[Other]\nPhone=2\nArea=3\r\n[New]\r\nKey=5\r\n");
}
