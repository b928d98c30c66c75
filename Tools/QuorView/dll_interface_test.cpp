/*
 * Drives the shared tree through the plug-ins' callbacks and reads it back by path. The tests use
 * one tree for the whole process, so each keeps to a game of its own.
 */
#include "Tools/QuorView/dll_interface.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

using testing::ElementsAre;

namespace quorview {
namespace {

// The made-up attribute tells a missing node from a node without attributes.
std::vector<NodeAttribute> AttributesOf(std::string_view path) {
  auto node = DetailsOfNode(path);
  return node ? node->attributes : std::vector<NodeAttribute>{{"no", "node"}};
}

TEST(PluginTree, SetsAndRemovesAttributes) {
  SetAttribute("Chess/Club/Ada", "score", "3");
  SetAttribute("CHESS/club", "Map", "board");
  SetAttribute("Chess/Club", "MAP", "garden");
  // The node exists already, so a null value for an unknown key adds "rules" with an empty value.
  SetAttribute("Chess/Club", "rules", nullptr);
  EXPECT_THAT(AttributesOf("chess/club"), ElementsAre(NodeAttribute{"Map", "garden"}, NodeAttribute{"rules", ""}));
  SetAttribute("Chess/Club", "map", nullptr);
  EXPECT_THAT(AttributesOf("Chess/Club"), ElementsAre(NodeAttribute{"rules", ""}));
  EXPECT_THAT(AttributesOf("Chess/Club/Ada"), ElementsAre(NodeAttribute{"score", "3"}));
}

TEST(PluginTree, PrunesOneNodeWithAllBelow) {
  for (const char* path : {"Go", "Go/", "Go/A", "Go/A/player", "Go/B"}) SetAttribute(path, "key", "value");
  // Neither the empty path nor the unknown server "Go/C" may remove anything.
  PruneTree("");
  PruneTree("Go/C");
  PruneTree("Go/");  // the server without a name, not the game
  PruneTree("go/a");
  EXPECT_FALSE(DetailsOfNode("Go/"));
  EXPECT_FALSE(DetailsOfNode("Go/A"));
  EXPECT_FALSE(DetailsOfNode("Go/A/player"));
  EXPECT_TRUE(DetailsOfNode("Go/B"));
  EXPECT_TRUE(DetailsOfNode("Go"));
}

}  // namespace
}  // namespace quorview
