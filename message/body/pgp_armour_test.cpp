#include "message/body/pgp_armour.h"

#include <gtest/gtest.h>

namespace message {
namespace {

std::string TextOf(const std::shared_ptr<PartData>& data) {
  std::string text;
  data->Seek(0);
  while (auto line = data->ReadLine()) text += *line + "|";
  return text;
}

TEST(PgpArmour, KnowsItsLines) {
  for (const auto& [line, kind] : {
           std::pair{"-----BEGIN PGP SIGNED MESSAGE-----", PgpLine::kBeginSigned},
           {"-----BEGIN PGP SIGNED", PgpLine::kBeginOther},
           {"-----END PGP PUBLIC KEY BLOCK-----  ", PgpLine::kEndKey},
           {"-----END PGP SIGNED MESSAGE-----", PgpLine::kEndSigned},
           {" -----BEGIN PGP MESSAGE-----", PgpLine::kNone},
       })
    EXPECT_EQ(PgpArmourKind(line), kind) << line;
}

TEST(PgpArmour, FollowsNestedBlocks) {
  using Tracker = PgpBlockTracker;
  Tracker tracker;
  std::vector<std::shared_ptr<PgpBlock>> blocks;
  std::size_t number = 0;
  for (const auto& [line, answer, escape] : {
           std::tuple{"before", Tracker::kText, 0u},
           {"-----BEGIN PGP SIGNED MESSAGE-----", Tracker::kBegin, 0},
           {"- -- dashes", Tracker::kText, 2},
           {"- -----BEGIN PGP SIGNED MESSAGE-----", Tracker::kBegin, 2},
           {"- - -inner", Tracker::kText, 4},
           {"-- ", Tracker::kText, 0},
           {"- -----BEGIN PGP SIGNATURE-----", Tracker::kInBlock, 2},
           {"abc", Tracker::kInBlock, 0},
           {"- -----END PGP SIGNATURE-----", Tracker::kEnd, 2},
           {"-----BEGIN PGP SIGNATURE-----", Tracker::kInBlock, 0},
           {"-----END PGP SIGNATURE-----", Tracker::kEnd, 0},
           {"after", Tracker::kText, 0},
       }) {
    ++number;
    EXPECT_EQ(tracker.Look(line, number).answer, answer) << line;
    const Tracker::Tracked tracked = tracker.TrackLine(line, number);
    EXPECT_EQ(tracked.answer, answer) << line;
    EXPECT_EQ(tracked.escape, escape) << line;
    if (tracked.begun) blocks.push_back(tracked.begun);
    if (tracked.answer == Tracker::kEnd) tracker.PopBlock();
  }
  EXPECT_TRUE(tracker.IsEmpty());
  EXPECT_EQ(
      TextOf(blocks.at(1)->text),
      "-----BEGIN PGP SIGNED MESSAGE-----|- -inner|-- |-----BEGIN PGP SIGNATURE-----|abc|-----END PGP SIGNATURE-----|");
  EXPECT_EQ(TextOf(blocks[1]->signature), "-----BEGIN PGP SIGNATURE-----|abc|-----END PGP SIGNATURE-----|");
  EXPECT_EQ(TextOf(blocks[0]->signature), "-----BEGIN PGP SIGNATURE-----|-----END PGP SIGNATURE-----|");
}

TEST(PgpArmour, GivesUpBrokenBlocks) {
  PgpBlockTracker tracker;
  tracker.TrackLine("-----BEGIN PGP SIGNED MESSAGE-----", 1).begun->start = 1;
  tracker.TrackLine("- -----BEGIN PGP MESSAGE-----", 2).begun->start = 2;
  const auto tracked = tracker.TrackLine("-not escaped", 3);
  EXPECT_EQ(tracked.answer, PgpBlockTracker::kNotABlock);
  EXPECT_EQ(std::any_cast<int>(tracked.start), 1);
  EXPECT_EQ(tracker.TrackLine("-----BEGIN PGP SIGNED MESSAGE-----", 1).answer, PgpBlockTracker::kText);
  EXPECT_TRUE(tracker.IsEmpty());

  tracker.TrackLine("-----BEGIN PGP MESSAGE-----", 4).begun->start = 4;
  EXPECT_EQ(std::any_cast<int>(tracker.CloseAll()), 4);

  std::string escapes;
  for (std::size_t i = 0; i < 1000; ++i, escapes += "- ")
    tracker.TrackLine(escapes + "-----BEGIN PGP SIGNED MESSAGE-----", 5 + i);
  for (std::size_t depth = 0; depth < PgpBlockTracker::kDeepest; ++depth) tracker.PopBlock();
  EXPECT_TRUE(tracker.IsEmpty());
}

TEST(PgpArmour, CapturesWhatWasSigned) {
  PgpBlock block;
  block.kind = PgpBlock::kCapture;
  for (const char* line : {"a", "-b", "--boundary"}) block.AddLine(line);
  block.text->Seek(0);
  EXPECT_EQ(block.text->NextSegment(), "a\r\n-b");
}

}  // namespace
}  // namespace message
