/*
 * Passes texts both ways between two mappings of one name, then checks the errors for a missing
 * and a taken name.
 */
#include "core/app/shared_memory.h"

#include <gtest/gtest.h>

#include "platform/base/sync.h"

namespace core {
namespace {

TEST(SharedMemory, HandsATextOver) {
  SharedMemory sender = SharedMemory::Create(5, "test%1!lu!");
  ASSERT_TRUE(sender.data()) << sender.error();
  sender.SetText("longer than that");
  SharedMemory receiver = SharedMemory::Open("test%1!lu!", sender.number());
  // The mapping may be larger than asked for; with exactly 5 bytes the text would be "longe".
  ASSERT_GE(receiver.size(), 5u);
  EXPECT_EQ(receiver.Text(), std::string("longer than that").substr(0, receiver.size()));  // without a NUL
  receiver.SetText("ab");
  EXPECT_EQ(sender.Text(), "ab");
}

TEST(SharedMemory, TellsWhyItFailed) {
  SharedMemory missing = SharedMemory::Open("test%1!lu!", 1);
  EXPECT_FALSE(missing.data());
  EXPECT_NE(missing.error(), 0u);
  EXPECT_EQ(missing.Text(), "");
  SharedMemory first = SharedMemory::Create(5, "fixed name");
  // The name has no place for the number, so it collides with that of first, which is still open.
  SharedMemory second = SharedMemory::Create(5, "fixed name");
  EXPECT_TRUE(first.data());
  EXPECT_FALSE(second.data());
  EXPECT_EQ(second.error(), DWORD{ERROR_ALREADY_EXISTS});
}

}  // namespace
}  // namespace core
