// A news base with its groups, for tests; texts are left out.
#pragma once

#include <gtest/gtest.h>

#include "core/base/testing/scripted_prompts.h"
#include "store/news/group_files.h"
#include "store/records/testing/test_spool.h"
#include "testkit/test_folder.h"

namespace store {

class NewsFixture : public testing::Test {
 protected:
  void SetUp() override {
    ASSERT_TRUE(spool.Create(folder.Path("NSPOOL")));
    ASSERT_TRUE(base.Create(folder.Path("NEWSBASE"), 0, spool));
  }

  // Returns 0 when the base refuses the group.
  std::uint32_t AddGroup(std::string_view name, std::uint16_t flags = NewsGroup::kSubscribed) {
    return base.StoreGroup({.name = name, .flags = flags, .keep_period = 86400}).value_or(0);
  }
  // A missing group fails the test but still returns a default one, so the caller goes on.
  NewsGroup Group(std::uint32_t number) {
    NewsGroup group;
    EXPECT_EQ(base.FindGroup(number, group), Found::kFound);
    return group;
  }

  ScriptedPrompts prompts;
  // Members are destroyed in reverse order: the base goes before the spool it was created with,
  // and the folder outlives both.
  TestFolder folder;
  TestSpool spool;
  NewsBase base;
};

}  // namespace store
