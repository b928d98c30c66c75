/*
 * Runs ItemMover on a real mail base with nine received messages and checks which outcomes come
 * back, how many transactions were needed and how often the user was alerted. The tests pass the
 * same copies again after changes, so these are out of date on purpose, like the rows of a list.
 */
#include "mailapp/windows/trays/item_mover.h"

#include <gmock/gmock.h>

#include "items/testing/items_fixture.h"
#include "testkit/full_disk.h"

namespace mailapp {
namespace {

using testing::Each;
using testing::ElementsAre;

class ItemMoverTest : public items::ItemsFixture {
 protected:
  void SetUp() override {
    ItemsFixture::SetUp();
    for (int i = 0; i < 9; ++i)
      items_.push_back(Item(Receive({"From: dora@example.org", "Message-ID: <" + std::to_string(i) + "@example.org>"},
                                    {"<ann@example.com>"})));
    // Both panes belong to the same box, so just the kind of place differs.
    request_ = {.from = {TrayKind::kInTray, BoxOf(1)}, .to = {TrayKind::kPending, BoxOf(1)}};
  }

  std::vector<items::MessageItem> items_;
  MoveRequest request_;
};

TEST_F(ItemMoverTest, WhatIsRefusedLeavesTheOthersOnTheirWay) {
  constexpr MoveOutcome kMoved = MoveOutcome::kMoved, kNotFound = MoveOutcome::kNotFound;
  const MoveRequest deletion{.from = request_.from, .to = {TrayKind::kWasteBasket}};
  ItemMover waste(mail, deletion);
  // Items 2, 3 and 8 leave the in tray, but their copies in items_ still say otherwise.
  for (const int i : {2, 3, 8}) EXPECT_THAT(waste.Move(std::span(items_).subspan(i, 1), {}), ElementsAre(kMoved));

  ItemMover mover(mail, request_);
  // The groups shrink from 9 to 5 to 3, then 0 and 1 move together. Item 2 is refused by itself
  // and ends the call with three outcomes.
  EXPECT_THAT(mover.Move(items_, {}), ElementsAre(kMoved, kMoved, kNotFound));
  // Goes on at item 3. With kNotFound accepted, the refusals of 3 and 8 no longer stop it, so all
  // six get an outcome.
  EXPECT_THAT(mover.Move(std::span(items_).subspan(3), {kNotFound}),
              ElementsAre(kNotFound, kMoved, kMoved, kMoved, kMoved, kNotFound));
  EXPECT_THAT(mover.Move({}, {}), ElementsAre());
}

// As in the Mailroom view, where others' private messages are among the chosen ones.
TEST_F(ItemMoverTest, WhatIsKnownToBeRefusedCostsNoTransaction) {
  std::vector<items::MessageItem> listed;
  std::vector<MoveOutcome> expected;
  for (int i = 0; i < 4; ++i) {
    listed.push_back(items_[std::size_t(i)]);
    expected.push_back(MoveOutcome::kMoved);
    listed.push_back(Item(Receive({"From: dora@example.org", "Message-ID: <b" + std::to_string(i) + "@example.org>"},
                                  {"<ben@example.com>"})));
    expected.push_back(MoveOutcome::kNotAllowed);
    ASSERT_EQ(mail.base().SetItemDelivery(listed.back().message, 1, 2, items::MessageItem::kPrivate),
              store::Found::kFound);
    // Read again, so that the copy carries the private flag, by which Foresee() can refuse it
    // without the mail base.
    listed.back() = Item(listed.back().message);
  }
  const MoveRequest deletion{.from = {TrayKind::kAll}, .to = {TrayKind::kWasteBasket}};
  const std::uint32_t before = mail.base().GetChangeCounter();
  EXPECT_EQ(ItemMover(mail, deletion).Move(listed, {MoveOutcome::kNotAllowed}), expected);
  // One step of the counter for four moved items shows that they shared a transaction and that the
  // refused ones between them didn't split it.
  EXPECT_EQ(mail.base().GetChangeCounter(), before + 1);
}

TEST_F(ItemMoverTest, AFullDiskIsNotReportedAgainAndAgain) {
  ItemMover mover(mail, request_);
  {
    FullDisk full(0);
    EXPECT_THAT(mover.Move(items_, {}), ElementsAre(MoveOutcome::kFailed));
  }
  // The nine are tried together and then the first by itself, which fails and stops the call: two
  // attempts, so at most two alerts.
  EXPECT_LE(prompts.shown.size(), 2u);
  prompts.shown.clear();
  // With room on the disk again all nine move from their old place, so the failed attempts left
  // nothing behind.
  EXPECT_THAT(mover.Move(items_, {}), Each(MoveOutcome::kMoved));
}

}  // namespace
}  // namespace mailapp
