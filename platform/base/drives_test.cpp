/*
 * Checks the choice, order and unescaping of folders on a made-up mount table, and the root on the
 * real one.
 */
#include "platform/base/drives.h"

#include <gtest/gtest.h>

namespace {

TEST(Drives, AreTheMountedDisks) {
  constexpr std::string_view kMounts =
      "proc /proc proc rw 0 0\n"
      "/dev/sda2 / ext4 rw 0 0\n"
      "tmpfs /run tmpfs rw 0 0\n"
      "/dev/loop3 /snap/x squashfs ro 0 0\n"
      "/dev/sdb1 /media/user/My\\040Disk vfat rw 0 0\n"
      "server:/mail /mail nfs4 rw 0 0\n";
  // The network folder sorts before "/media" because 'i' follows 'e'... no disk is listed by table
  // order.
  EXPECT_EQ(FindDisks(kMounts), (std::vector<std::string>{"/", "/mail", "/media/user/My Disk"}));
  EXPECT_EQ(FindDisks(kMounts, Drives::kFixed), (std::vector<std::string>{"/", "/media/user/My Disk"}));
  EXPECT_EQ(GetLogicalDrives().at(0), "/");
}

}  // namespace
