#include "platform/base/resources.h"

#include <gtest/gtest.h>

TEST(PackedResources, FindsTextsByNumberOnly) {
  static constexpr PackedEntry texts[] = {{7, "seven"}, {30721, "Larkmoor"}};
  AddPackedResources({texts, 2}, {});
  EXPECT_EQ(LoadString(30721), "Larkmoor");
  EXPECT_EQ(LoadString(8), "");
  EXPECT_TRUE(HasString(7));
  EXPECT_EQ(LoadPicture(7), "");
}
