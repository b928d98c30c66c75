// What tests of stored mail begin with.
#pragma once

#include <gtest/gtest.h>

#include "core/base/testing/scripted_prompts.h"
#include "store/spool/testing/test_mail.h"

namespace store {

// Gives each test a newly created base and spool in a folder of its own.
class MailSpoolFixture : public testing::Test {
 protected:
  void SetUp() override {
    // Comes before the store is created, so that the kit starts afresh for each test.
    KitNewInstallation();
    ASSERT_TRUE(store.Create(folder));
  }
  void ExpectSound() {
    EXPECT_EQ(base.Check(), std::vector<std::string>());
    EXPECT_EQ(spool.Check(), std::vector<std::string>());
  }
  // The result is made from record_, which the next call fills anew, so use one item before asking
  // for another.
  ItemRecord Item(std::uint32_t message, std::uint16_t recipient = 1) {
    EXPECT_EQ(base.FindItem(message, recipient, record_), Found::kFound);
    return ItemRecord(record_.bytes);
  }
  std::vector<std::string> Read(std::uint32_t message, bool prefer_stored_copy = false) {
    std::optional<StoredText> text = spool.ReadMessage(message, prefer_stored_copy);
    EXPECT_TRUE(text);
    return text ? Lines(text->lines) : std::vector<std::string>();
  }

  ScriptedPrompts prompts;
  TestFolder folder;
  MailStore store;
  // Refer into `store`, so they must be declared after it.
  MailBase& base = store.base;
  MailSpool& spool = store.spool;

 private:
  StoredRecord record_;
};

}  // namespace store
