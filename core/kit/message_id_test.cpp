/*
 * Makes ids and reads them back, then changes the installation or single characters to see which
 * ids are still recognized. The installation's word is shared by the whole process, so a test that
 * depends on it sets it first.
 */
#include "core/kit/message_id.h"

#include <gtest/gtest.h>

#include <set>

#include "core/kit/kit.h"

namespace core {
namespace {

TEST(MessageId, KnowsItsOwn) {
  std::set<std::string> ids;
  // 300 is cut to 44, which is also in the list; the stamp keeps the two ids apart.
  for (int author : {0, 1, 44, 255, 300}) {
    const std::string id = NewMessageId(author, "mail.example.com");
    EXPECT_EQ(DecodeOwnMessageId(id), author & 0xFF) << id;
    EXPECT_EQ(id.substr(17), "@mail.example.com>");
    ids.insert(id);
  }
  EXPECT_EQ(ids.size(), 5u);
}

TEST(MessageId, NeverComesTwice) {
  std::set<std::string> ids;
  // More than the 1024 counts of one second, so a quick loop makes the time run ahead.
  for (int i = 0; i < 5000; ++i) ids.insert(NewMessageId(1, "example.com"));
  EXPECT_EQ(ids.size(), 5000u);
}

TEST(MessageId, TellsInstallationsApart) {
  KitSetInstallation(0x89ABCDEF);
  const std::string id = NewMessageId(7, "example.com");
  EXPECT_EQ(MatchOwnMessageId(id), 7);
  KitSetInstallation(0x89ABCDEE);
  EXPECT_EQ(MatchOwnMessageId(id), std::nullopt);
  EXPECT_EQ(DecodeOwnMessageId(id), 7);
}

TEST(MessageId, RefusesOthers) {
  const std::string id = NewMessageId(7, "example.com");
  for (std::size_t i = 1; i <= 16; ++i) {
    std::string changed = id;
    // The replacement always differs from what was there, in the data and in the checksum's two
    // digits.
    changed[i] = changed[i] == 'A' ? 'B' : 'A';
    EXPECT_EQ(DecodeOwnMessageId(changed), std::nullopt) << changed;
  }
  for (const std::string& other : {std::string(), std::string("<"), id.substr(0, 8) + id.substr(9), "<x" + id.substr(1),
                                   std::string("<abcdefgh/jklmnop@example.com>"), std::string("<1998121510.AA@host>")})
    EXPECT_EQ(DecodeOwnMessageId(other), std::nullopt) << other;
}

}  // namespace
}  // namespace core
