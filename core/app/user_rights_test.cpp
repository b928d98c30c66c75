/*
 * Checks HasRight against small tables of its own, then what SignOn keeps and what Check reports.
 */
#include "core/app/user_rights.h"

#include <gmock/gmock.h>

#include "core/base/testing/scripted_prompts.h"

namespace core {
namespace {

// Only user 7 has workgroup rights here, so user 8 shows what a user's own rights give.
struct Tables : RightsTables {
  int administrators = 0;
  std::uint32_t workgroups = 0;
  int CountAdministrators() override { return administrators; }
  std::uint32_t WorkgroupRightsOf(std::uint16_t user) override { return user == 7 ? workgroups : 0; }
};

TEST(UserRights, ComeFromTheUserOrAWorkgroup) {
  Tables tables;
  tables.workgroups = kKeepArticles;
  EXPECT_TRUE(HasRight(kAdministrateRouteing | kSubscribeToLists, kSubscribeToLists, 7, &tables));
  EXPECT_TRUE(HasRight(kKeepArticles, 0, 7, &tables));
  EXPECT_FALSE(HasRight(kKeepArticles, 0, 8, &tables));
  EXPECT_TRUE(HasRight(kAlterUsers, kAdministrator, 8, &tables));
  // An administrator may alter users, but needs kAlterWorkgroups to be given separately.
  EXPECT_FALSE(HasRight(kAlterWorkgroups, kAdministrator, 8, &tables));
}

TEST(UserRights, LetTheFirstUserNameAnAdministrator) {
  Tables tables;
  EXPECT_TRUE(HasRight(kAlterUsers, 0, 1, &tables));
  EXPECT_FALSE(HasRight(kAlterUsers, 0, 2, &tables));
  tables.administrators = 1;
  EXPECT_FALSE(HasRight(kAlterUsers, 0, 1, &tables));
}

TEST(UserRights, NameTheMissingOne) {
  ScriptedPrompts prompts;
  UserRights rights;
  // The top bit lies outside kUserRights, so SignOn drops it. What remains is 0x2, 0x4, 0x20 and
  // 0x40, together 0x66.
  rights.SignOn(2, DefaultRights(2) | 0x80000000);
  EXPECT_EQ(rights.rights(), 0x66u);
  EXPECT_TRUE(rights.Check(kKillArticles, 0));
  // The bit of 0x80000 is number 19, which picks the name expected below.
  EXPECT_FALSE(rights.Check(kAdministrateNewsgroups, 0));
  ASSERT_EQ(prompts.shown.size(), 1u);
  EXPECT_THAT(prompts.shown[0].lines[0], testing::EndsWith("for 'permission to administrate newsgroups'"));
  EXPECT_EQ(DefaultRights(1), 0x071F007Fu);
}

}  // namespace
}  // namespace core
