#include "core/base/lists.h"

#include <gmock/gmock.h>

namespace core {
namespace {

struct Node {
  explicit Node(LockedList<Node>& list) : list(list) { list.Append(this); }
  ~Node() { list.Unlink(this); }
  LockedList<Node>& list;
};

TEST(LockedList, LetsNodesLeaveAtAnyTime) {
  LockedList<Node> list;
  Node first(list);
  {
    Node second(list);
    Node third(list);
    EXPECT_EQ(list.size(), 3u);
  }
  EXPECT_EQ(std::vector(list.begin(), list.end()), std::vector{&first});
  list.Unlink(&first);
  EXPECT_TRUE(list.empty());
}

}  // namespace
}  // namespace core
