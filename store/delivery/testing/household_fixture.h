// What tests of deliveries begin with.
#pragma once

#include <gtest/gtest.h>

#include "core/base/testing/scripted_prompts.h"
#include "store/delivery/testing/test_household.h"

namespace store {

class HouseholdFixture : public testing::Test {
 protected:
  using Texts = std::vector<std::string>;

  void SetUp() override {
    KitNewInstallation();
    ASSERT_TRUE(home.Create(folder));
  }
  // Runs after each test, so a test that closes `home` has to open it again before it ends.
  void TearDown() override {
    EXPECT_EQ(home.Check(), Texts());
    EXPECT_TRUE(prompts.shown.empty());
  }

  // Takes the first box of the seat, which is the one that Create made unless a test adds others.
  std::uint32_t BoxOf(std::uint16_t seat) {
    std::vector<MailBox> boxes = home.mail.base.GetSeatBoxes(seat).value();
    return boxes.empty() ? 0 : boxes.front().id;
  }
  // Each copy as "state seat box flags", with the seat whose default box it is.
  Texts Copies(std::uint32_t message) {
    Texts copies;
    EXPECT_TRUE(home.mail.base.VisitItems(message, [&](StoredRecord& record) {
      ItemRecord item(record.bytes);
      static constexpr const char* kStates[] = {"in", "pending", "", "", "filed", "out", "waste"};
      // The states run from 13 to 19, so 13 gives "in" and 19 gives "waste". An unread copy in
      // ben's box becomes "in 2 box2".
      std::string text = kStates[static_cast<int>(item.state().value()) - 13] + (" " + std::to_string(item.seat()));
      // Without the test for 0, an item in no box would match a seat that has none.
      for (std::uint16_t seat : {1, 2, 3})
        if (item.box() != 0 && item.box() == BoxOf(seat)) text += " box" + std::to_string(seat);
      if (item.flags()) text += " " + std::to_string(item.flags());
      copies.push_back(text);
      return true;
    }));
    return copies;
  }

  ScriptedPrompts prompts;
  TestFolder folder;
  // Declared after `folder`, whose path its constructor needs.
  Household home{folder};
};

}  // namespace store
