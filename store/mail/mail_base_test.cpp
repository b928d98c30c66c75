/*
 * Tests a mail base through its public calls: boxes and tags, rules, moving and sharing items, the
 * out tray, waste baskets, and letters that came in sections. MailFixture supplies the base, its
 * spool and the helpers that make boxes and messages, and googletest builds it anew for each test.
 * A typical test sets up a few items, makes one change and compares the result with the counts of
 * the boxes, written as items, unread and pending. Many then call ExpectSound, or ExpectNoTraces
 * where nothing may be left. RuleLog stands in for the program that uses the rules.
 */
#include "store/mail/mail_base.h"

#include <gtest/gtest.h>

#include <random>

#include "core/base/testing/scripted_prompts.h"
#include "store/mail/testing/mail_fixture.h"

namespace store {
namespace {

using enum ItemState;
using Moved = MailBase::MoveResult;

// ---- Boxes and tags

TEST_F(MailFixture, NamesABoxOnceForEachSeat) {
  auto work = base.CreateBox("Work", 3);
  ASSERT_TRUE(work && work->created);
  // Upper and lower case make no difference, but the seat does.
  auto again = base.CreateBox("work", 3), other = base.CreateBox("work", 4);
  EXPECT_EQ(again->id, work->id);
  EXPECT_FALSE(again->created);
  EXPECT_NE(other->id, work->id);
  auto longest = base.CreateBox(std::string(300, 'x'), 3);
  // Names are cut when stored and when looked up, so 300 and 400 letters come down to the same
  // name.
  EXPECT_EQ(base.FindBoxByName(3, std::string(400, 'X')), longest->id);
}

TEST_F(MailFixture, ABoxThatGrowsKeepsItsCountsAndPlaces) {
  std::uint32_t id = Box(3);
  // Added first, so that the counts in the record aren't zero when it grows.
  AddMessage({.state = kInTray, .seat = 3, .box = id});
  // The tags here and the long name below both lengthen the record of the box.
  BoxSettings settings{.ignore_addresses = true, .item_owner = 7, .item_access = 2, .tags = {4, 5, 6}};
  ASSERT_TRUE(base.UpdateBox(id, settings));
  ASSERT_TRUE(base.RenameBox(id, std::string(300, 'n')));
  MailBox box;
  ASSERT_EQ(base.FindBox(id, box), Found::kFound);
  EXPECT_EQ(box.settings, settings);
  EXPECT_EQ(box.name, std::string(255, 'n'));
  EXPECT_EQ(box.items, 1u);
  // The key for the name has to follow the new, shortened name.
  EXPECT_EQ(base.FindBoxByName(3, box.name), id);
  EXPECT_EQ(base.GetSeatBoxes(3)->size(), 1u);
}

TEST_F(MailFixture, DeletesOnlyEmptyBoxes) {
  std::uint32_t full = Box(3), empty = Box(3);
  TestItem item = AddMessage({.state = kInTray, .seat = 3, .box = full});
  EXPECT_EQ(base.DeleteSeatBoxes(3), MailBase::BoxRemoval::kNotEmpty);
  // True means that nothing failed, not that the box is gone: both are still there in the next
  // line.
  EXPECT_TRUE(base.DeleteBox(full));
  // One box with an item keeps the seat's empty one too.
  EXPECT_EQ(base.GetSeatBoxes(3)->size(), 2u);
  // What lies in the waste basket no longer counts as being in the box.
  ASSERT_EQ(MoveTo(item, kWasteBasket, 3), Moved::kMoved);
  EXPECT_EQ(base.DeleteSeatBoxes(3), MailBase::BoxRemoval::kDeleted);
  EXPECT_EQ(base.FindBoxByName(3, "Box " + std::to_string(empty)), 0u);
}

TEST_F(MailFixture, GivesEachSeatOneDefaultBox) {
  std::uint32_t first = Box(2), second = Box(2);
  auto made = base.EnsureSeatBoxes(3);
  ASSERT_TRUE(made);
  // The result is indexed by seat and has the number of the box that was made. Seat 2 had boxes,
  // so it gets 0 and one of them becomes the default.
  EXPECT_EQ((*made)[2], 0u);
  for (std::uint16_t seat : {1, 3}) {
    auto boxes = base.GetSeatBoxes(seat);
    ASSERT_EQ(boxes->size(), 1u);
    EXPECT_EQ(boxes->front().name, "mailbox");
    EXPECT_TRUE(boxes->front().is_default);
  }
  auto is_default = [&](std::uint32_t id) {
    MailBox box;
    return base.FindBox(id, box) == Found::kFound && box.is_default;
  };
  EXPECT_NE(is_default(first), is_default(second));
  // A second call finds nothing to do: zeros for the indexes 0 to 3.
  EXPECT_EQ(*base.EnsureSeatBoxes(3), std::vector<std::uint32_t>(4));
}

TEST_F(MailFixture, ListsTagsByName) {
  // Added out of order, with both cases, a name that begins another, and a letter beyond ASCII.
  for (const char* name : {"beta", "Alpha", "alp",
                           "\xE4"
                           "a",
                           "B"})
    ASSERT_TRUE(base.WriteNamedEntry(name, 1, {2, 3}));
  // The same name as a tag of owner 1, but of another owner, and so a new tag.
  auto everyone = base.WriteNamedEntry("alpha", kEveryone, {2, 3});
  EXPECT_TRUE(everyone->created);
  EXPECT_FALSE(base.WriteNamedEntry("ALPHA", 1, {})->created);
  Tag tag;
  ASSERT_EQ(base.FindTagById(everyone->id, tag), Found::kFound);
  EXPECT_TRUE(tag.access.empty());
  std::string names;
  ASSERT_TRUE(base.VisitTags([&](const Tag& tag) {
    names += tag.name + ",";
    return true;
  }));
  // "alp" comes before "Alpha" because short names are filled up with zeros. "Alpha" and "alpha"
  // have the same sort key. The byte E4 is higher than any ASCII letter and comes last.
  EXPECT_EQ(names,
            "alp,Alpha,alpha,B,beta,\xE4"
            "a,");
  ASSERT_TRUE(base.ReplaceTag({everyone->id, 4, "zeta", {1}}));
  // The number stays although owner, name and access have changed, and the old name no longer
  // leads to it.
  EXPECT_EQ(base.FindTagByName("zeta", 4), everyone->id);
  EXPECT_EQ(base.FindTagByName("alpha", kEveryone), 0u);
}

// ---- Rules

struct RuleLog : RuleSink {
  // The texts alone, in the order in which they were handed over.
  std::vector<std::string> rules;
  std::map<std::uint16_t, std::uint32_t> boxes;
  // Counts completed loads, not rules.
  int loaded = 0;

  // Starts afresh, so that the log shows the last load and not a sum of several.
  void BeginRules() override {
    rules.clear();
    boxes.clear();
  }
  void AddRule(std::uint32_t, std::uint16_t, const RuleText& rule) override { rules.push_back(rule.text); }
  void AddDefaultBox(std::uint16_t seat, std::uint32_t box) override { boxes[seat] = box; }
  void EndRules() override { ++loaded; }
};

// Each text ends in its index, so up to ten rules can be told apart by their last character.
std::vector<RuleText> Rules(char letter, int count, std::size_t length) {
  std::vector<RuleText> rules;
  for (int i = 0; i < count; ++i) rules.push_back({2, 0, 0, std::string(length, letter) + std::to_string(i)});
  return rules;
}

TEST_F(MailFixture, KeepsRulesInTheirOrder) {
  // Free records of many places, so that new ones lie anywhere.
  for (int i = 0; i < 12; ++i) ASSERT_TRUE(base.ReplaceRules(100 + i, 1, Rules('x', 1, 7000)));
  // Five of the twelve owners lose their rules again, in mixed order. Seven rules of the letter x
  // remain.
  for (int i : {3, 1, 7, 9, 5}) ASSERT_TRUE(base.ReplaceRules(100 + i, 1, {}));
  std::vector<RuleText> wanted = Rules('r', 9, 5000);
  ASSERT_TRUE(base.ReplaceRules(RuleSink::kRouteing, 0, wanted));
  ASSERT_TRUE(base.ReplaceRulePages(true, Rules('e', 9, 5000)));
  RuleLog log;
  ASSERT_TRUE(base.LoadRules(log));
  // The seven that were left, nine for envelopes and nine for routeing.
  ASSERT_EQ(log.rules.size(), 7u + 9 + 9);
  // Rules come in the order of their owners: places 0 to 6 are the old ones, 7 to 15 those for
  // envelopes, 16 to 24 those for routeing.
  for (int i = 0; i < 9; ++i) {
    EXPECT_EQ(log.rules[7 + i].back(), '0' + i);
    EXPECT_EQ(log.rules[16 + i], wanted[i].text);
  }
  // So many long rules need more than the 256 pages that are allowed.
  EXPECT_FALSE(base.ReplaceRulePages(false, Rules('m', 257, 8000)));
}

TEST_F(MailFixture, TheOtherProgramLoadsChangedRulesOnce) {
  TestSpool other_spool;
  // A second base on the same files plays the other program. It has a spool of its own.
  MailBase other(cipher);
  ASSERT_TRUE(other_spool.Open(folder.Path("MSPOOL")));
  ASSERT_TRUE(other.Open(folder.Path("MAILBASE"), IndexedFile::kQuiet, other_spool));
  RuleLog log;
  // Nothing has been loaded yet, so the first call loads even though no rule has changed.
  EXPECT_EQ(other.RefreshRules(log), Refreshed::kReloaded);
  EXPECT_EQ(other.RefreshRules(log), Refreshed::kUnchanged);
  ASSERT_TRUE(base.ReplaceRules(5, 1, Rules('a', 2, 10)));
  EXPECT_EQ(other.RefreshRules(log), Refreshed::kReloaded);
  EXPECT_EQ(log.rules.size(), 2u);
  EXPECT_EQ(other.RefreshRules(log), Refreshed::kUnchanged);
  // Four calls, of which two had something to load.
  EXPECT_EQ(log.loaded, 2);
}

// ---- Items

TEST_F(MailFixture, MovesItemsWhereTheyMayGo) {
  struct Case {
    ItemState from;
    std::uint16_t flags;
    ItemState to;
    Moved result;
    // What Counts gives afterwards for the box the item came from and for the one it was sent to.
    std::string home, other;  // items, unread, pending
  };
  // The rows follow a few rules: received items don't go to the out tray, sent ones don't go to an
  // in tray, and an item that is held stays where it is. An item that awaits delivery is the one
  // kind that goes from the out tray to an in tray.
  const std::uint16_t kOut = ItemRecord::kOutgoing, kAwaits = ItemRecord::kAwaitsDelivery;
  const std::string kNone = "0 0 0";
  for (const Case& c : std::vector<Case>{
           {kInTray, 0, kInTray, Moved::kMoved, kNone, "1 1 0"},
           {kInTray, ItemRecord::kRead, kPending, Moved::kMoved, kNone, "0 0 1"},
           {kInTray, 0, kFiled, Moved::kMoved, kNone, kNone},
           {kInTray, 0, kOutTray, Moved::kNotAllowed, "1 1 0", kNone},
           {kPending, 0, kInTray, Moved::kMoved, kNone, "1 1 0"},
           {kPending, 0, kWasteBasket, Moved::kMoved, kNone, kNone},
           {kFiled, 0, kPending, Moved::kMoved, kNone, "0 0 1"},
           {kFiled, kOut, kInTray, Moved::kOutgoing, kNone, kNone},
           {kFiled, kOut, kOutTray, Moved::kMoved, kNone, kNone},
           {kFiled, 0, kOutTray, Moved::kNotAllowed, kNone, kNone},
           {kOutTray, kOut, kFiled, Moved::kMoved, kNone, kNone},
           {kOutTray, kOut, kInTray, Moved::kNotAllowed, kNone, kNone},
           {kOutTray, std::uint16_t(kOut | ItemRecord::kHeld), kFiled, Moved::kHeld, kNone, kNone},
           {kOutTray, kAwaits, kInTray, Moved::kMoved, kNone, "1 1 0"},
           {kWasteBasket, 0, kInTray, Moved::kMoved, kNone, "1 1 0"},
           {kWasteBasket, kOut, kInTray, Moved::kOutgoing, kNone, kNone},
           {kWasteBasket, kOut, kOutTray, Moved::kMoved, kNone, kNone},
           {kWasteBasket, 0, kWasteBasket, Moved::kNotAllowed, kNone, kNone},
       }) {
    SCOPED_TRACE(testing::Message() << int(c.from) << " to " << int(c.to) << ", flags " << c.flags);
    // New boxes for each row, so that counts start at zero.
    std::uint32_t home = Box(3), other = Box(3);
    // Only items in the in tray or pending lie in a box. The others start with box 0, and their
    // home box has to stay empty.
    bool boxed = c.from == kInTray || c.from == kPending;
    TestItem item = AddMessage({.state = c.from, .flags = c.flags, .seat = 3, .box = boxed ? home : 0, .tags = {8, 9}});
    // A refused move must leave the counts as they were, which the row from the in tray to the out
    // tray shows with "1 1 0" at home.
    EXPECT_EQ(MoveTo(item, c.to, 3, boxed ? home : 0, other), c.result);
    EXPECT_EQ(Counts(home), c.home);
    EXPECT_EQ(Counts(other), c.other);
    ExpectSound();
  }
}

TEST_F(MailFixture, ListsABoxInTheOrderOfItsTimes) {
  // The boxes made before and after this one have messages too, so a walk that ran over either
  // edge would show.
  std::uint32_t before = Box(3), box = Box(3), after = Box(3);
  std::vector<std::uint32_t> messages;
  // Sent and arrival times run in different orders, so that the two lists can't be mistaken for
  // each other. The sent times need one, two and three bytes.
  for (auto [in, sent, arrival] :
       {std::tuple{before, 9, 9}, {box, 300, 1}, {box, 70000, 2}, {box, 5, 3}, {after, 1, 1}})
    messages.push_back(
        AddMessage({.state = kInTray, .box = in, .sent = TimeValue(sent), .arrival = TimeValue(arrival)}).message);
  auto newest_first = [&](TrayOrder order) {
    std::vector<std::uint32_t> found;
    TrayKey key(Tray::kInTray, box);
    // Starts behind the last key of the box and goes backwards until a key has another owner.
    for (key.MoveToEnd(); key.Prev(base, order) == Found::kFound && key.owner() == box;) found.push_back(key.message());
    return found;
  };
  // Arrivals 3, 2 and 1 belong to the messages 3, 2 and 1 of the list.
  EXPECT_EQ(newest_first(TrayOrder::kArrival), (std::vector{messages[3], messages[2], messages[1]}));
  // Sent at 70000, 300 and 5, which are the messages 2, 1 and 3.
  EXPECT_EQ(newest_first(TrayOrder::kSent), (std::vector{messages[2], messages[1], messages[3]}));
}

TEST_F(MailFixture, AnotherProgramsMoveIsNoticed) {
  std::uint32_t home = Box(3);
  TestItem item = AddMessage({.state = kInTray, .seat = 3, .box = home});
  // The caller's idea of where the item lies is out of date in three ways: the wrong box, the
  // wrong state, and a recipient who has no copy.
  EXPECT_EQ(MoveTo(item, kFiled, 3, home + 1), Moved::kElsewhere);
  EXPECT_EQ(base.MoveItem(item.message, 1, {kFiled, kInTray, 3, 0, home}), Moved::kNotFiled);
  EXPECT_EQ(base.MoveItem(item.message, 2, {kInTray, kFiled, 3, home}), Moved::kGone);
  // None of the three attempts has changed anything.
  EXPECT_EQ(Counts(home), "1 1 0");
}

TEST_F(MailFixture, WhoReadsAnItemOfSeveralBoxesHasItAlone) {
  std::uint32_t one = Box(3), two = Box(4);
  // These settings are what the item should take on when seat 4 claims it through this box.
  ASSERT_TRUE(base.UpdateBox(two, {.item_owner = 4, .item_access = 2, .tags = {5, 6}}));
  TestItem item = AddMessage(
      {.state = kInTray, .flags = ItemRecord::kSeveralBoxes | ItemRecord::kSeatFromClaim, .boxes = {one, two}});
  // The two counts are joined without a space, so "1 1 01 1 0" reads as "1 1 0" and "1 1 0".
  EXPECT_EQ(Counts(one) + Counts(two), "1 1 01 1 0");

  // The first argument has the new values and the second says which flags to change. Reading
  // through box two takes the item out of box one, which is returned so that its user can be told.
  auto read = base.SetItemFlags(ItemRecord::kRead, ItemRecord::kRead, item.message, 1, 4, two);
  ASSERT_TRUE(read);
  EXPECT_EQ(read->other_boxes, std::vector{one});
  // Nothing in box one; one item in box two, no longer unread.
  EXPECT_EQ(Counts(one) + Counts(two), "0 0 01 0 0");
  StoredRecord record = Load(item);
  EXPECT_EQ(ItemRecord(record.bytes).tags(), (std::vector<std::uint32_t>{5, 6}));
  EXPECT_EQ(ItemRecord(record.bytes).access(), 2);
  EXPECT_EQ(ItemRecord(record.bytes).seat(), 4);
  ExpectSound();

  // Marking it unread undoes the claim, and the item lies in both boxes again.
  auto unread = base.SetItemFlags(0, ItemRecord::kRead, item.message, 1, 4, two);
  ASSERT_TRUE(unread);
  EXPECT_EQ(unread->other_boxes, std::vector{one});
  EXPECT_EQ(Counts(one) + Counts(two), "1 1 01 1 0");
  // The tags came from box two with the claim and go with it.
  EXPECT_EQ(base.FindItemWithTag(5), Found::kNone);
  ExpectSound();
}

TEST_F(MailFixture, AnItemDoesNotReturnToBoxesThatAreGone) {
  const std::uint32_t one = Box(3), two = Box(4), three = Box(5);
  const TestItem item = AddMessage(
      {.state = kInTray, .flags = ItemRecord::kSeveralBoxes | ItemRecord::kSeatFromClaim, .boxes = {one, two, three}});
  // In each round the item is claimed, a box is deleted while it is out of it, and the claim is
  // undone. After the first round it lies in one and two, after the second in two alone.
  for (std::uint32_t gone : {three, one}) {
    ASSERT_TRUE(base.SetItemFlags(ItemRecord::kRead, ItemRecord::kRead, item.message, 1, 4, two));
    ASSERT_TRUE(base.DeleteBox(gone));
    const auto unread = base.SetItemFlags(0, ItemRecord::kRead, item.message, 1, 4, two);
    ASSERT_TRUE(unread);
    EXPECT_EQ(unread->other_boxes, gone == three ? std::vector{one} : std::vector<std::uint32_t>());
    EXPECT_EQ(Counts(two), "1 1 0");
    ExpectSound();
  }
}

TEST_F(MailFixture, WhatOneUserDeletesStaysWithTheOthers) {
  const std::uint32_t ann = Box(1), ben = Box(2), cleo = Box(3);
  const auto counts = [&] { return Counts(ann) + ", " + Counts(ben) + ", " + Counts(cleo); };
  const TestItem item = AddMessage(
      {.state = kInTray, .flags = ItemRecord::kSeveralBoxes | ItemRecord::kSeatFromClaim, .boxes = {ann, ben, cleo}});
  // Ben can take his copy out of the waste basket again.
  EXPECT_EQ(base.SplitItem(item.message, 1, 2, ben), 2);
  ASSERT_EQ(MoveTo({item.message, 2}, kWasteBasket, 2, ben), Moved::kMoved);
  // Only Ben's box is empty; the others still have the item unread.
  EXPECT_EQ(counts(), "1 1 0, 0 0 0, 1 1 0");
  ExpectSound();
  ASSERT_EQ(MoveTo({item.message, 2}, kInTray, 2, 0, ben), Moved::kMoved);
  EXPECT_EQ(counts(), "1 1 0, 1 1 0, 1 1 0");

  // Another mail program deletes for good.
  ASSERT_TRUE(base.RemoveUserCopy({item.message, 1, ann}, 1));
  EXPECT_EQ(counts(), "0 0 0, 1 1 0, 1 1 0");
  // With Ben and Ann gone from it, the item has one box left and becomes Cleo's own.
  EXPECT_EQ(ItemRecord(Load(item).bytes).seat(), 3);
  ExpectSound();
  // Once Ben's copy and Cleo's are removed too, nobody holds the message and nothing of it may
  // remain.
  for (const auto& [recipient, box, seat] : {std::tuple{2, ben, 2}, {1, cleo, 3}})
    ASSERT_TRUE(base.RemoveUserCopy({item.message, std::uint16_t(recipient), box}, std::uint16_t(seat)));
  ExpectNoTraces();
}

TEST_F(MailFixture, AReplyTakesTheTagsOfWhatItAnswers) {
  std::uint32_t box = Box(3);
  ASSERT_TRUE(base.UpdateBox(box, {.item_access = 1, .tags = {6, 7}}));
  TestItem sent = AddMessage({.state = kFiled, .flags = ItemRecord::kOutgoing, .seat = 3, .tags = {5, 6}, .access = 2});
  auto delivery = base.PrepareDelivery(0, 3, IdOf(sent), box);
  ASSERT_TRUE(delivery);
  // Tags 5 and 6 come from the message that is answered, 6 and 7 from the box, and 6 appears once.
  EXPECT_EQ(delivery->tags, (std::vector<std::uint32_t>{5, 6, 7}));
  EXPECT_EQ(delivery->owner, 3);
  EXPECT_EQ(delivery->access, 1);  // the box asks for more than what was sent
  // Seat 4 didn't send the message, so the reply takes just the tags of the box. Without a
  // reference in the next line it is the same.
  EXPECT_EQ(base.PrepareDelivery(0, 4, IdOf(sent), box)->tags, (std::vector<std::uint32_t>{6, 7}));
  EXPECT_EQ(base.PrepareDelivery(0, 3, "", box)->tags, (std::vector<std::uint32_t>{6, 7}));
}

// ---- The out tray

std::string Sent(std::vector<std::uint16_t> statuses, const std::string& sender = "<me@example.com>") {
  Envelope envelope;
  envelope.sender = sender;
  // One recipient for each status; nothing else of them is set.
  for (std::uint16_t status : statuses) envelope.recipients.push_back({.status = status});
  return envelope.ToBytes();
}

TEST_F(MailFixture, AMessageLeavesTheOutTrayWhenAllHaveIt) {
  const std::uint16_t kHere = Envelope::kDeliveredHere, kDone = Envelope::kDone;
  struct Case {
    std::string envelope;
    std::uint16_t seat;
    // No value means that the item is gone altogether.
    std::optional<ItemState> state;
  };
  // All done files the message. A recipient without a result keeps it in the out tray, and so does
  // a failure whose report is still due. With the empty sender "<>" it goes to the waste basket,
  // and with seat 0, where nobody owns it, it is deleted.
  for (const Case& c : std::vector<Case>{
           {Sent({kHere, std::uint16_t(kDone | 1)}), 3, kFiled},
           {Sent({kHere, 0}), 3, kOutTray},
           {Sent({kHere, std::uint16_t(Envelope::kFailed | Envelope::kReportDue)}), 3, kOutTray},
           {Sent({kHere}, "<>"), 3, kWasteBasket},
           {Sent({kHere}), 0, std::nullopt},
       }) {
    TestItem item = AddMessage(
        {.state = kOutTray, .flags = ItemRecord::kOutgoing, .seat = c.seat, .envelope = c.envelope, .texts = 2});
    ASSERT_EQ(base.ProcessOutTray(true, {}), 0u);
    StoredRecord record;
    bool found = base.FindItem(item.message, 1, record) == Found::kFound;
    EXPECT_EQ(found ? std::optional(ItemRecord(record.bytes).state().value()) : std::nullopt, c.state);
    if (found) {
      // The first recipient of each row was delivered here and has to count as done, even if the
      // message waits for another.
      EXPECT_TRUE(Envelope(ItemRecord(record.bytes).envelope()).recipients[0].status & kDone);
    }
    TextKey key;
    EXPECT_EQ(base.FindMessageText(item.message, false, key), found ? Found::kFound : Found::kNone);
    if (found) {
      ASSERT_EQ(base.FindMessageText(item.message, true, key), Found::kFound);
      // For a filed message the whole text is found; in the out tray and the waste basket it is
      // still the stored copy.
      EXPECT_EQ(key.kind(), c.state == kFiled ? TextKind::kWhole : TextKind::kStoredCopy);
    }
    ExpectSound();
  }
}

TEST_F(MailFixture, WritesNothingWhileNothingIsSent) {
  AddMessage({.state = kOutTray, .flags = ItemRecord::kOutgoing, .seat = 3, .envelope = Sent({0})});
  // The counter would show a write that changes nothing. The one recipient here still has no
  // result.
  std::uint32_t counter = base.GetChangeCounter();
  ASSERT_EQ(base.ProcessOutTray(true, {}), 0u);
  EXPECT_EQ(base.GetChangeCounter(), counter);
}

TEST_F(MailFixture, WaitsLongerAfterEachAttempt) {
  // Filed with a recipient who hasn't got it, and sent 100 seconds ago.
  TestItem item = AddMessage({.state = kFiled,
                              .flags = ItemRecord::kOutgoing,
                              .seat = 3,
                              .sent = TimeValue(CurrentTime().Seconds() - 100),
                              .envelope = Sent({0})});
  ASSERT_EQ(MoveTo(item, kOutTray, 3), Moved::kMoved);
  auto wait = base.ProcessOutTray(false, {});
  ASSERT_TRUE(wait);
  // The result is the number of seconds until the next attempt. The tolerance allows for the clock
  // moving on during the test.
  EXPECT_NEAR(*wait, 60, 1);
}

TEST_F(MailFixture, DeliversAlthoughTheClockWasSetBack) {
  const std::uint32_t box = Box(3);
  AddMessage({.state = kOutTray,
              .flags = ItemRecord::kAwaitsDelivery,
              .box = box,
              .sent = TimeValue(CurrentTime().Seconds() + 86'400),
              .recipient = 2});
  // Nothing is left to wait for, because the item was delivered in spite of its time.
  EXPECT_EQ(base.ProcessOutTray(false, {}), 0u);
  EXPECT_EQ(Counts(box), "1 1 0");
}

TEST_F(MailFixture, DeliversToTheBoxesThatAreStillThere) {
  std::uint32_t gone = Box(3), one = Box(3), two = Box(3);
  const std::uint16_t kAwaits = ItemRecord::kAwaitsDelivery;
  // Four items wait: for one box, for three of which one will be gone, for a missing box with a
  // known user, and for a missing box without one.
  TestItem single = AddMessage({.state = kOutTray, .flags = kAwaits, .box = one, .set = 77, .recipient = 2});
  TestItem several = AddMessage(
      {.state = kOutTray, .flags = std::uint16_t(kAwaits | ItemRecord::kSeveralBoxes), .boxes = {gone, one, two}});
  TestItem lost = AddMessage({.state = kOutTray, .flags = kAwaits, .seat = 3, .box = gone});
  TestItem nobodys = AddMessage({.state = kOutTray, .flags = kAwaits, .box = gone});
  // The box is deleted before EnsureSeatBoxes runs, so the default is chosen from those that are
  // left.
  ASSERT_TRUE(base.DeleteBox(gone) && base.EnsureSeatBoxes(3));
  std::vector<std::uint32_t> sets;
  // The callback is told the sets of delivered items, and only the first item has one.
  ASSERT_EQ(base.ProcessOutTray(true, [&](std::uint32_t set) { return sets.push_back(set), true; }), 0u);
  EXPECT_EQ(sets, std::vector{SetOf(77)});
  // Box one gets the single item, the one for several and the lost one; box two just the one for
  // several.
  EXPECT_EQ(Counts(one) + Counts(two), "3 3 01 1 0");
  StoredRecord record = Load(single);
  EXPECT_EQ(ItemRecord(record.bytes).seat(), 3);
  record = Load(several);
  EXPECT_EQ(ItemRecord(record.bytes).boxes(), (std::vector{one, two}));
  record = Load(lost);
  EXPECT_EQ(ItemRecord(record.bytes).box(), one);  // the default box
  record = Load(nobodys);
  // With neither box nor user, the item isn't dropped but filed, and kept private.
  EXPECT_EQ(ItemRecord(record.bytes).state(), kFiled);
  EXPECT_EQ(ItemRecord(record.bytes).access(), kPrivateAccess);
  ExpectSound();
}

TEST_F(MailFixture, EachUserGetsWhatWaitsForSeveralAlthoughABoxIsDeleted) {
  ASSERT_TRUE(base.EnsureSeatBoxes(4));
  // Seat 4 has a default box besides the one that will be deleted.
  const std::uint32_t one = Box(3), gone = Box(4), defaults = base.GetSeatBoxes(4)->front().id;
  constexpr auto kFlags = std::uint16_t(ItemRecord::kAwaitsDelivery | ItemRecord::kSeveralBoxes);
  AddMessage({.state = kOutTray, .flags = kFlags, .boxes = {one, gone}});
  // This one lies in the waste basket while the box is deleted and is only then put back, so the
  // missing box has to be noticed by either way.
  const TestItem taken_back = AddMessage({.state = kWasteBasket, .flags = kFlags, .seat = 3, .boxes = {one, gone}});
  ASSERT_TRUE(base.DeleteBox(gone));
  ASSERT_EQ(MoveTo(taken_back, kOutTray, 3), Moved::kMoved);
  ASSERT_EQ(base.ProcessOutTray(true, {}), 0u);
  // Both items reach box one and, in place of the deleted box, the default one of seat 4.
  EXPECT_EQ(Counts(one) + Counts(defaults), "2 2 02 2 0");
  ExpectSound();
}

// ---- Waste baskets

TEST_F(MailFixture, EmptyingLeavesNoTraces) {
  FileTransaction filling({&base, &spool});
  // More than 1000, so that progress is reported on the way as well as at the end.
  for (int i = 0; i < 1050; ++i) AddMessage({.state = kWasteBasket, .seat = 3, .tags = {4}, .set = 5});
  ASSERT_TRUE(filling.Commit());
  // Must outlast the emptying for seat 3, or the call for seat 4 would find nothing to delete.
  AddMessage({.state = kWasteBasket, .seat = 4});
  std::vector<unsigned> reports;
  // A callback that returns false lets the emptying go on.
  auto emptied =
      base.EmptyWasteBasket(3, {.progress = [&](unsigned deleted) { return reports.push_back(deleted), false; }});
  EXPECT_EQ(emptied->deleted, 1050u);
  EXPECT_EQ(reports, (std::vector<unsigned>{1000, 1050}));
  ASSERT_EQ(base.EmptyWasteBasket(4, {})->deleted, 1u);
  ExpectNoTraces();
}

TEST_F(MailFixture, KeepsWhatIsOnTheServer) {
  TestItem kept = AddMessage({.second_flags = ItemRecord::kMirrored, .state = kWasteBasket, .seat = 3});
  AddMessage({.state = kWasteBasket, .seat = 3});
  auto emptied = base.EmptyWasteBasket(3, {});
  EXPECT_EQ(emptied->deleted, 1u);
  // What stays is listed by the name of its server, so that the caller can have it deleted there.
  EXPECT_EQ(emptied->mirrored, (std::map<std::string, std::vector<std::uint32_t>>{{"example.com", {kept.message}}}));
  // Named expressly, the message is deleted although it is mirrored.
  EXPECT_EQ(base.EmptyWasteBasket(3, {.only = {{kept.message}}})->deleted, 1u);
}

TEST_F(MailFixture, WhatOthersKeepLeavesTheWasteBasketOfWhoeverDeletedIt) {
  const std::uint32_t letter =
      AddMessage({.second_flags = ItemRecord::kMirrored, .state = kFiled, .copies = 2}).message;
  // The first copy can be deleted at once, because the second still stands for the message. The
  // last one has to stay until the message has gone from the server, so the second emptying
  // deletes nothing.
  for (const std::uint16_t copy : {1, 2}) {
    const bool is_last = copy == 2;
    EXPECT_EQ(base.MoveItem(letter, copy, {kFiled, kWasteBasket, 3}), Moved::kMoved);
    EXPECT_EQ(base.EmptyWasteBasket(3, {})->deleted, is_last ? 0u : 1u);
    EXPECT_EQ(base.CheckServerCopy(letter)->is_wanted, !is_last);
  }
  ExpectSound();
}

// Two users have removed the attachments of the same letter, and one of them has done so twice.
TEST_F(MailFixture, ALetterStaysOnTheServerForWhatWasMadeOfIt) {
  const std::uint32_t letter =
      AddMessage({.second_flags = ItemRecord::kMirrored, .state = kFiled, .copies = 2}).message;
  // Does what a user does who removes attachments: a shorter letter is stored, the old copy is
  // made to name it, and the old copy goes to the waste basket.
  const auto replace = [&](TestItem old, std::uint16_t seat) {
    const std::uint32_t shorter = AddMessage({.state = kFiled}).message;
    EXPECT_TRUE(base.ReplaceCopy(old.message, old.recipient, shorter));
    EXPECT_EQ(base.MoveItem(old.message, old.recipient, {kFiled, kWasteBasket, seat}), Moved::kMoved);
    return shorter;
  };
  // Copy 1 leads to first and then to second, copy 2 to others.
  const std::uint32_t first = replace({letter, 1}, 3), second = replace({first}, 3), others = replace({letter, 2}, 4);
  // Nothing is offered for deletion on the server, since second and others are still in use.
  for (const std::uint16_t seat : {3, 4}) EXPECT_TRUE(base.EmptyWasteBasket(seat, {})->mirrored.empty());
  StoredRecord gone;
  // The middle letter has really gone, so the link to second must have passed to the copy that
  // named it.
  EXPECT_EQ(base.FindItem(first, 1, gone), Found::kNone);
  const std::uint32_t third = replace({second}, 3);
  // The letter is still wanted when others has been deleted, because of third. Not until both are
  // in the waste basket does that end.
  for (const std::uint32_t left : {others, third}) {
    EXPECT_TRUE(base.CheckServerCopy(letter)->is_wanted && base.CheckServerCopy(letter)->is_mirrored);
    EXPECT_EQ(base.MoveItem(left, 1, {kFiled, kWasteBasket, 3}), Moved::kMoved);
  }
  EXPECT_FALSE(base.CheckServerCopy(letter)->is_wanted);
  ExpectSound();
}

// Two users delete a letter, take it back and remove attachments from it, in random courses. Every other letter came in
// sections.
TEST_F(MailFixture, ALetterStaysOnTheServerAsLongAsAnybodyHasAnythingOfIt) {
  // A fixed seed makes each run take the same courses, so a failure can be repeated.
  std::mt19937 random(1);
  for (int course = 1; course <= 100; ++course) {
    FileTransaction together({&base, &spool});
    // In odd courses the section is what lies on the server, and the letter put together from it
    // is what the users have.
    const bool has_sections = course % 2;
    NewMessage fetched{.second_flags = ItemRecord::kMirrored, .state = kFiled, .copies = 2};
    std::uint32_t on_server = 0;
    if (has_sections) {
      fetched.set = course;
      on_server = AddMessage(fetched).message;
      fetched = {.state = kFiled, .copies = 2};
    }
    std::vector<std::uint32_t> letters{AddMessage(fetched).message};
    // Makes the section name the complete letter, so that its copy on the server depends on that
    // one.
    ASSERT_TRUE(!has_sections || base.DiscardFragments({on_server}, letters.front()));
    if (!has_sections) on_server = letters.front();

    // Read again after every step, because a step may change, add or delete items.
    const auto list_items = [&] {
      std::vector<StoredRecord> items;
      for (const std::uint32_t letter : letters)
        EXPECT_TRUE(base.VisitItems(letter, [&](const StoredRecord& item) { return items.push_back(item), true; }));
      return items;
    };
    // Says in a failure what led to it, for example " 7/1 deleted empty 3".
    std::string steps;
    for (int step = 0; step < 25; ++step) {
      const auto user = static_cast<std::uint16_t>(3 + random() % 2);
      std::vector<StoredRecord> items = list_items();
      if (items.empty()) break;
      // Looks into the bytes held by items, which must not be filled again before the step is
      // over.
      const ItemRecord item(items[random() % items.size()].bytes);
      const bool is_wasted = item.state() == kWasteBasket;
      steps += " " + std::to_string(item.message()) + "/" + std::to_string(item.recipient());
      if (random() % 4 == 0) {
        // Emptying isn't about the item that was drawn, so its number is cut off the text again.
        steps = steps.substr(0, steps.rfind(' ')) + " empty " + std::to_string(user);
        ASSERT_TRUE(base.EmptyWasteBasket(user, {}));
      } else if (is_wasted && item.seat() != 0) {
        steps += " back";
        ASSERT_EQ(base.MoveItem(item.message(), item.recipient(), {kWasteBasket, kFiled, item.seat()}), Moved::kMoved);
      } else if (!is_wasted) {
        // Half of the deletions replace the item with a shorter letter first.
        if (random() % 2) {
          letters.push_back(AddMessage({.state = kFiled}).message);
          steps += " shortened to " + std::to_string(letters.back());
          ASSERT_TRUE(base.ReplaceCopy(item.message(), item.recipient(), letters.back()));
        }
        steps += " deleted";
        ASSERT_EQ(base.MoveItem(item.message(), item.recipient(), {kFiled, kWasteBasket, user}), Moved::kMoved);
      }
      items = list_items();
      const bool is_kept = std::ranges::any_of(
          items, [](StoredRecord& record) { return ItemRecord(record.bytes).state() != kWasteBasket; });
      // The rule under test: the copy on the server is wanted exactly as long as some item of
      // these letters lies outside the waste baskets.
      ASSERT_EQ(base.CheckServerCopy(on_server)->is_wanted, is_kept) << on_server << ":" << steps;
    }

    // Once it has gone from the server, nothing is left of what the users have deleted.
    for (StoredRecord& record : list_items()) {
      const ItemRecord item(record.bytes);
      if (item.state() == kWasteBasket) continue;
      ASSERT_EQ(base.MoveItem(item.message(), item.recipient(), {kFiled, kWasteBasket, 3}), Moved::kMoved);
    }
    ASSERT_TRUE(base.SetMirrored({on_server}, false));
    // Seat 0 is nobody's basket and comes last, as emptying the others may leave something in it.
    for (const std::uint16_t user : {3, 4, 0}) ASSERT_TRUE(base.EmptyWasteBasket(user, {}));
    ASSERT_TRUE(together.Commit());
  }
  ExpectNoTraces();
}

// An imported letter may get a number that was given out when another letter named it.
TEST_F(MailFixture, ALetterStaysOnTheServerForOnesWithAnyNumbers) {
  for (const bool is_lower_first : {false, true}) {
    std::vector<std::uint32_t> letters;
    const std::uint32_t lower = AddMessage({.state = kFiled}).message;
    for (int i = 0; i < 4; ++i) letters.push_back(AddMessage({.state = kFiled}).message);
    // The numbers arrive out of order and one of them twice. The chain becomes 0, 2, then 0, 1, 2,
    // then 0, 1, 2, 3, and the repetition changes nothing.
    for (const int made : {2, 1, 3, 3}) ASSERT_TRUE(base.ReplaceCopy(letters[0], 1, letters[made]));
    // A lower number can't be named. The call succeeds and leaves the chain alone.
    ASSERT_TRUE(base.ReplaceCopy(letters[0], 1, lower));
    // The letters are deleted along the chain or, after the first, against it. Either way the
    // first is wanted until the last has gone.
    if (is_lower_first) std::swap(letters[1], letters[3]);
    for (const std::uint32_t letter : letters) {
      EXPECT_TRUE(base.CheckServerCopy(letters[0])->is_wanted);
      EXPECT_EQ(base.MoveItem(letter, 1, {kFiled, kWasteBasket, 3}), Moved::kMoved);
    }
    EXPECT_FALSE(base.CheckServerCopy(letters[0])->is_wanted);
  }
}

TEST_F(MailFixture, WhatWasReplacedGoesWithItsCopyOnTheServer) {
  // Needs a Message-ID that ends in the mailbox, as UpdateMailboxIds finds the messages of a
  // mailbox by that.
  const std::uint32_t old = StoreMessage(base, spool, "<1.ann@mail.example.com>",
                                         {.second_flags = ItemRecord::kMirrored, .state = kFiled, .copies = 1});
  EXPECT_TRUE(base.ReplaceCopy(old, 1, AddMessage({.state = kFiled}).message));
  EXPECT_EQ(base.MoveItem(old, 1, {kFiled, kWasteBasket, 3}), Moved::kMoved);
  EXPECT_TRUE(base.EmptyWasteBasket(3, {}));
  StoredRecord found;
  // The old letter is still on its server and something made of it is in use, so its record has to
  // stay after the emptying.
  EXPECT_EQ(base.FindItem(old, 1, found), Found::kFound);
  // An empty list says that the server has nothing any more. That takes away the mark and empties
  // nobody's waste basket, where the record was waiting.
  ASSERT_TRUE(base.UpdateMailboxIds("ann@mail.example.com", {}));
  EXPECT_EQ(base.FindItem(old, 1, found), Found::kNone);
}

TEST_F(MailFixture, NoticesWhatIsGoneFromTheServer) {
  auto add = [&](const std::string& id) {
    return StoreMessage(base, spool, id, {.second_flags = ItemRecord::kMirrored, .copies = 2});
  };
  // The first three belong to the mailbox, the third with a quoted dot in its word. The fourth
  // belongs to joe.ann and the fifth to another domain.
  const std::vector<std::uint32_t> messages{add("<1.ann@mail.example.com>"), add("<2.ann@mail.example.com>"),
                                            add("<\"3.x\".ann@mail.example.com>"), add("<1.joe.ann@mail.example.com>"),
                                            add("<1.ann@mail.example.net>")};
  // Marks just the second copy; CheckServerCopy has to find the request on either.
  EXPECT_TRUE(base.SetItemFlags(ItemRecord::kMarkedNew, ItemRecord::kMarkedNew, messages[0], 2, 1, 0));
  EXPECT_TRUE(base.UpdateMailboxIds("ann@Mail.Example.com", {"<1.ann@mail.example.com>"}));
  std::string kept;
  for (std::uint32_t message : messages) kept += base.CheckServerCopy(message)->is_mirrored ? '1' : '0';
  // The second and third have gone from the server. The last two aren't in the list either, but
  // they are of other mailboxes and keep their mark.
  EXPECT_EQ(kept, "10011");
  EXPECT_TRUE(base.CheckServerCopy(messages[0])->is_requested);
  EXPECT_FALSE(base.CheckServerCopy(messages[1])->is_requested);
  ExpectSound();
}

TEST_F(MailFixture, OneCopyLessLeavesTheOtherWhole) {
  // Both copies start in the same waste basket, and the second is taken out again.
  TestItem item = AddMessage({.state = kWasteBasket, .seat = 3, .copies = 2});
  ASSERT_EQ(base.MoveItem(item.message, 2, {kWasteBasket, kFiled, 3}), Moved::kMoved);
  EXPECT_EQ(base.EmptyWasteBasket(3, {})->deleted, 1u);
  ExpectSound();
  std::string subject;
  // The copies share the text of the subject, which must outlast the first of them.
  ASSERT_TRUE(base.GetSubject(ItemRecord(Load({item.message, 2}).bytes).subject(), subject));
  EXPECT_EQ(subject, "Subject " + IdOf(item));
}

// ---- Fragments

TEST_F(MailFixture, CollectsWhatWasReceivedOfASet) {
  const auto add = [&](std::uint16_t number, std::uint16_t flags = 0, std::uint16_t seat = 1) {
    return AddMessage({.state = kFiled, .flags = flags, .seat = seat, .set = 1, .fragment = number}).message;
  };
  // The last section arrives first, and section 1 comes twice, for seats 1 and 2.
  const std::uint32_t two = add(2 | ItemRecord::kLastFragment), wasted = add(1), one = add(1, 0, 2);
  add(1, ItemRecord::kOutgoing);
  // Discarded without a complete letter to take its place, as the 0 says.
  ASSERT_TRUE(base.DiscardFragments({wasted}, 0));
  const auto set = base.CollectFragmentSet(SetOf(1));
  EXPECT_FALSE(set->is_counted_by_subject);
  // Neither the discarded section nor the outgoing one counts, which leaves one copy for each
  // number.
  ASSERT_EQ(set->copies.size(), 2u);
  EXPECT_EQ(set->copies[0].message, one);
  EXPECT_NE(set->copies[0].holders, set->copies[1].holders);
  EXPECT_TRUE(set->copies[1].is_last);
  // In the order of the sections, not in that of their arrival.
  EXPECT_EQ(base.GetFragments(two, true), (std::vector{one, two}));
  ExpectSound();
}

TEST_F(MailFixture, TellsLettersOfOneSubjectApart) {
  const auto add_letter = [&](std::uint16_t flags, int set, int sent) {
    std::vector<std::uint32_t> letter;
    // The third place also has the flag that marks the end of a letter.
    for (const std::uint16_t place : {1, 2, 3 | ItemRecord::kLastFragment})
      letter.push_back(
          AddMessage({.state = kFiled, .flags = flags, .sent = TimeValue(sent), .set = set, .fragment = place})
              .message);
    return letter;
  };
  // Once for received letters and once for sent ones, each time with a set of its own.
  for (const std::uint16_t flags : {0, int(ItemRecord::kOutgoing)}) {
    const int set = flags ? -1 : -2;
    // The times lie 60 and 70 apart, so for each letter its own sections are the nearest.
    const std::vector<std::vector<std::uint32_t>> letters{add_letter(flags, set, 100), add_letter(flags, set, 160),
                                                          add_letter(flags, set, 230)};
    for (const auto& letter : letters)
      for (const std::uint32_t message : letter) {
        std::vector<std::uint32_t> nearest;
        const auto found = base.GetFragments(message, !flags);
        // The result may have several candidates for each section, the best one first. With nine
        // found, the places 0, 3 and 6 are compared; with three, 0, 1 and 2.
        for (std::size_t number = 0; number < 3; ++number) nearest.push_back(found->at(number * found->size() / 3));
        EXPECT_EQ(nearest, letter) << (flags ? "sent" : "received");
      }
    if (!flags) continue;
    // What is missing isn't taken from another letter.
    ASSERT_EQ(base.MoveItem(letters[0][2], 1, {kFiled, kWasteBasket, 0}), Moved::kMoved);
    EXPECT_EQ(base.GetFragments(letters[0][0], false), (std::vector{letters[0][0], letters[0][1]}));
    ASSERT_EQ(base.MoveItem(letters[0][1], 1, {kFiled, kWasteBasket, 0}), Moved::kMoved);
    ASSERT_EQ(base.MoveItem(letters[1][0], 1, {kFiled, kWasteBasket, 0}), Moved::kMoved);
    // The second letter has now lost its first section, and the first letter its other two. What
    // remains of each would make up a complete set, but they must not be mixed.
    EXPECT_EQ(base.GetFragments(letters[0][0], false), std::vector{letters[0][0]});
  }
}

}  // namespace
}  // namespace store
