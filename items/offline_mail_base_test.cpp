/*
 * Exercises OfflineMailBase against a real base in the fixture's household, with Ann on seat 1 and
 * Ben on seat 2. A test puts a message into the base with Write or Receive, acts on it through
 * `mail` as the signed-in user, and then reads the result back from the base. SignOn changes whose
 * rights apply from there on, so its place among the steps matters. Calls on home.mail.base go
 * past the user's rights, and serve to set up a state or to play another program.
 */
#include "items/offline_mail_base.h"

#include "core/kit/message_id.h"
#include "core/records/program_kind.h"
#include "items/testing/items_fixture.h"

namespace items {
namespace {

using MoveResult = OfflineMailBase::MoveResult;

class OfflineMailBaseTest : public ItemsFixture {
 protected:
  // Files a message as if Ann had written it. It lies among the filed items afterwards and not in
  // the out tray, which is why Send starts from kFiled.
  std::uint32_t Write(const Texts& lines) {
    return Put(lines, {"Hello"}, [](LocalDelivery& delivery) { return delivery.FileWritten({.seat = 1}); });
  }
  // As the writer window does.
  MoveResult Send(std::uint32_t message) { return mail.MoveItem({message, 1, Tray::kFiled, 1}, {Tray::kOutTray}); }
  // The tests use the result both where a ChunkList is asked for and as a source that a body takes
  // its chunks from.
  TextBlocks Text(const std::string& line) {
    TextBlocks text;
    text.Append(line);
    return text;
  }
};

// Three recipients make four rows: the first stands for the message itself and carries the count,
// and the others follow in the order of To and Cc. CountOutTray still says 1, because it counts
// messages.
TEST_F(OfflineMailBaseTest, TheOutTrayShowsARowForEachRecipient) {
  const std::uint32_t message =
      Write({"From: ann@home.local", "To: Dora <dora@example.org>, eve@example.net", "Cc: ben@home.local"});
  ASSERT_EQ(Send(message), MoveResult::kMoved);
  EXPECT_EQ(mail.CountOutTray(1), 1u);

  TrayKey key(Tray::kOutTray, 1);
  // Narrows the tray's key to this one message, so the rows that come back are its own only.
  key.SetItem(message, 1);
  std::optional<std::vector<MessageItem>> rows = mail.LoadItemsForKey(key);
  ASSERT_TRUE(rows && rows->size() == 4);
  EXPECT_EQ(rows->at(0).out_row.count, 3);
  EXPECT_EQ(rows->at(2).GetRecipient()->second, "eve@example.net");
  // Ben is local, so his row already shows a delivery while those of Dora and Eve wait for the
  // mail to go out.
  EXPECT_EQ(rows->at(3).out_row.status, 1 | Envelope::kDeliveredHere);
  MessageItem row = rows->at(2);
  // Without the recipient's id, the refresh has to find Eve's row by what else the item knows, and
  // must not fall back to the row of the message.
  row.recipient_id = 0;
  EXPECT_EQ(mail.RefreshItem(row), Found::kFound);
  EXPECT_EQ(row.GetRecipient()->second, "eve@example.net");
}

TEST_F(OfflineMailBaseTest, OnlyTheWriterSeesWhoGotABlindCopy) {
  // The first letter has nobody but the blind recipient, so Ben must get an empty name and not a
  // hint. The second has an open recipient too, and both users see that one.
  const std::uint32_t blind = Write({"From: ann@home.local", "Bcc: Dora <dora@example.org>"}),
                      open = Write({"From: ann@home.local", "To: eve@example.net", "Bcc: dora@example.org"});
  for (const auto& [seat, blind_one] : {std::pair{1, "Dora"}, {2, ""}}) {
    SignOn(static_cast<std::uint16_t>(seat));
    EXPECT_EQ(Item(blind).GetRecipient()->first, blind_one);
    EXPECT_EQ(Item(open).GetRecipient()->second, "eve@example.net");
  }
}

TEST_F(OfflineMailBaseTest, WhoeverDeletesALetterDoesNotBecomeItsWriter) {
  const std::uint32_t message =
      Write({"Message-ID: " + NewMessageId(1, "home.local"), "From: ann@home.local", "Bcc: Dora <dora@example.org>"});
  // Owner 0 with public access lets Ben move the letter, which he couldn't do if it were Ann's.
  ASSERT_EQ(home.mail.base.SetItemDelivery(message, 1, 0, MessageItem::kPublic), Found::kFound);
  EXPECT_EQ(Item(message).GetRecipient()->first, "Dora");
  SignOn(2);
  // Ben moves the letter into the waste basket and back out again. Neither move may make him count
  // as the writer, or the blind recipient would show up for him.
  for (const auto& [from, to] : {std::pair{Tray::kFiled, Tray::kWasteBasket}, {Tray::kWasteBasket, Tray::kFiled}}) {
    ASSERT_EQ(mail.MoveItem({message, 1, from, 2}, {to}), MoveResult::kMoved);
    EXPECT_EQ(Item(message).GetRecipient()->first, "");
  }
}

TEST_F(OfflineMailBaseTest, AMessageTakenBackTakesItsCopiesAlong) {
  const std::uint32_t message =
      Write({"Message-ID: <x@home.local>", "From: ann@home.local", "To: dora@example.org, ben@home.local"});
  ASSERT_EQ(Send(message), MoveResult::kMoved);
  const OfflineMailBase::Place place{message, 1, Tray::kOutTray, 1};
  EXPECT_EQ(mail.CheckItemPlace(place), MoveResult::kMoved);
  EXPECT_EQ(mail.MoveItem(place, {Tray::kFiled}), MoveResult::kMoved);
  // Taking the letter back to the filed items sends Ben's waiting copy to the waste basket, so
  // that he doesn't receive what was withdrawn.
  EXPECT_EQ(Copies(message), (Texts{"filed 1 1", "waste 1 box2 64"}));
  // The place still names the out tray, which the letter has left. A window with an old list gets
  // kElsewhere from the check and from the move alike, and nothing is moved.
  EXPECT_EQ(mail.CheckItemPlace(place), MoveResult::kElsewhere);
  EXPECT_EQ(mail.MoveItem(place, {Tray::kFiled}), MoveResult::kElsewhere);

  ASSERT_EQ(Send(message), MoveResult::kMoved);
  ASSERT_TRUE(home.mail.base.ProcessOutTray(true, [](std::uint32_t) { return true; }));
  // After the second sending Ben has one copy, now in his in tray. The withdrawn one doesn't
  // remain beside it.
  EXPECT_EQ(Copies(message), (Texts{"out 1 1", "in 2 box2"}));
}

TEST_F(OfflineMailBaseTest, OnlyThoseWhoMayMoveAnItem) {
  // The address both@ brings the item into Ann's box and into Ben's, so at first it belongs to
  // neither of them alone.
  MessageItem item = Item(Receive({"From: dora@example.org"}, {"<both@example.com>"}));
  const OfflineMailBase::Place place{item.message, 1, Tray::kInTray, 1, BoxOf(1)};
  EXPECT_EQ(mail.CheckItemPlace(place), MoveResult::kNotAllowed);  // it has to be claimed first
  std::vector<std::uint32_t> others;
  // The check refuses, yet the move succeeds, because moving the item into a box of her own claims
  // it. Ben's box loses it and is reported in `others`, so that its window can be updated.
  EXPECT_EQ(mail.MoveItem(place, {Tray::kPending, BoxOf(1)}, &others), MoveResult::kMoved);
  EXPECT_EQ(others, std::vector{BoxOf(2)});
  // Read again, since the item in hand still describes the state before the move.
  item = Item(item.message);
  ASSERT_TRUE(item.SetAccess(1, MessageItem::kPrivate));
  SignOn(2);
  EXPECT_EQ(mail.MoveItem({item.message, 1, Tray::kPending, 2, BoxOf(1)}, {Tray::kWasteBasket}),
            MoveResult::kNotAllowed);
  SignOn(1);
  EXPECT_EQ(mail.MoveItem({item.message, 1, Tray::kPending, 1, BoxOf(1)}, {Tray::kWasteBasket}), MoveResult::kMoved);
  EXPECT_EQ(mail.CountWasteBasket(1), 1u);
  // The basket holds just the item that Ann deleted. Ben's refused attempt before it left nothing
  // there.
  std::optional<MailBase::Emptied> emptied = mail.EmptyWasteBasket(1);
  ASSERT_TRUE(emptied);
  EXPECT_EQ(emptied->deleted, 1u);
  EXPECT_EQ(mail.CountWasteBasket(1), 0u);
}

TEST_F(OfflineMailBaseTest, WhatWasPutAwayStaysThereWhenItsSecondHalfArrives) {
  // The first half is put in one of three places before the second arrives. Only if it still lies
  // in the in tray do two items go into the waste basket; a half that was filed or set aside stays
  // where the user put it.
  const OfflineMailBase::Target filed{Tray::kFiled}, pending{Tray::kPending, BoxOf(1)},
      in_tray{Tray::kInTray, BoxOf(1)};
  // The household is the same for all three rounds, so the count carries over. The case that fills
  // the basket has to come last, and the different subjects keep the halves of one round from
  // matching those of another.
  for (const auto& [subject, target, wasted] :
       {std::tuple{"Hotel", filed, 0u}, {"Train", pending, 0u}, {"Notes", in_tray, 2u}}) {
    // The copy of the subject is a std::string because two character pointers can't be joined with
    // +.
    const auto receive = [&, name = std::string(subject)](const char* number) {
      return Receive({"From: dora@example.org", "Subject: " + name + number}, {"<ann@example.com>"});
    };
    const std::uint32_t first = receive(" 1/2");
    ASSERT_EQ(mail.MoveItem({first, 1, Tray::kInTray, 1, BoxOf(1)}, target), MoveResult::kMoved);
    receive(" 2/2");
    EXPECT_EQ(mail.CountWasteBasket(1), wasted) << subject;
  }
}

TEST_F(OfflineMailBaseTest, WhatLiesInOnesOwnBoxCanBeReadAndDeleted) {
  constexpr std::uint16_t kForeignGroup = kFirstWorkgroup + 5;
  MessageItem item = Item(Receive({"From: dora@example.org"}, {"<ann@example.com>"}));
  // The owner is now a workgroup and the access private, so nothing but its place in Ann's box can
  // still open the item to her. Ben has neither, and doesn't see it.
  ASSERT_EQ(home.mail.base.SetItemDelivery(item.message, 1, kForeignGroup, MessageItem::kPrivate), Found::kFound);
  SignOn(2);
  EXPECT_FALSE(Item(item.message).IsVisibleToUser());
  SignOn(1);
  EXPECT_TRUE(Item(item.message).IsVisibleToUser());
  EXPECT_EQ(mail.MoveItem({item.message, 1, Tray::kInTray, 1, BoxOf(1)}, {Tray::kWasteBasket}), MoveResult::kMoved);
}

// Ann has filed them, and Ben can read them all.
TEST_F(OfflineMailBaseTest, WhoMayOnlyReadAFiledLetterCannotTakeItFromItsOwner) {
  constexpr std::uint16_t kParents = kFirstWorkgroup + 5, kGirls = kParents + 1, kGone = kParents + 2;
  SeatLists lists = *home.seats.lists();
  lists.workgroups = {{.number = kParents, .name = "parents", .members = {1, 2}},
                      {.number = kGirls, .name = "girls", .members = {1}}};
  home.seats.Replace(lists);
  // The tag admits Ben. Without it he couldn't see the restricted letters at all, and the cases
  // below would test visibility and not the right to change.
  const std::uint32_t gifts = home.mail.base.WriteNamedEntry("gifts", 1, {2})->id;
  // Taking a letter into one's own in tray removes it from its owner just as deleting does, so
  // both targets must give the same answer.
  const OfflineMailBase::Target waste{Tray::kWasteBasket}, own_box{Tray::kInTray, BoxOf(2)};

  struct Case {
    std::uint16_t owner;
    std::uint8_t access;
    bool may_change;
  };
  // Ben may change what belongs to him, to a workgroup he is in, or to everyone. He may also
  // change what has no owner, or one that no longer exists, as nobody else would be left to do it.
  // Being able to read a letter of Ann's or of the girls isn't enough.
  for (const Case& test : {Case{1, MessageItem::kPublic, false},
                           {1, MessageItem::kRestricted, false},
                           {kGirls, MessageItem::kRestricted, false},
                           {kParents, MessageItem::kPrivate, true},
                           {2, MessageItem::kPrivate, true},
                           {kEveryone, MessageItem::kPrivate, true},
                           {kGone, MessageItem::kPublic, true},
                           {0, MessageItem::kPublic, true}})
    for (const OfflineMailBase::Target& target : {waste, own_box}) {
      SCOPED_TRACE(testing::Message() << test.owner << " " << int(test.access) << " " << int(target.tray));
      const std::uint32_t message = Receive({"From: dora@example.org"}, {"<ann@example.com>"});
      ASSERT_EQ(mail.MoveItem({message, 1, Tray::kInTray, 1, BoxOf(1)}, {Tray::kFiled}), MoveResult::kMoved);
      ASSERT_EQ(home.mail.base.SetItemDelivery(message, 1, test.owner, test.access), Found::kFound);
      ASSERT_EQ(home.mail.base.ReplaceItemTags(message, 1, {gifts}), Found::kFound);

      SignOn(2);
      EXPECT_TRUE(Item(message).IsVisibleToUser());
      EXPECT_EQ(Item(message).MayChange(), test.may_change);
      EXPECT_EQ(mail.MoveItem({message, 1, Tray::kFiled, 2}, target),
                test.may_change ? MoveResult::kMoved : MoveResult::kNotAllowed);
      // Setting the access to private for himself would be another way to take the letter, so it
      // follows the same rule as the move.
      EXPECT_EQ(Item(message).SetAccess(2, MessageItem::kPrivate), test.may_change);
      // A refusal is told to the user, and a permitted change is silent. The list is emptied
      // afterwards so that one case doesn't answer for the next.
      EXPECT_EQ(prompts.shown.empty(), test.may_change);
      prompts.shown.clear();
      // The next round needs Ann again, because she is the one who files the new letter from her
      // box.
      SignOn(1);
    }
}

// The letter came while she was still in the workgroup, or went to several users of whom she took it.
TEST_F(OfflineMailBaseTest, WhoLeftAWorkgroupKeepsWhatSheFiles) {
  constexpr std::uint16_t kParents = kFirstWorkgroup + 5;
  SeatLists lists = *home.seats.lists();
  lists.workgroups = {{.number = kParents, .name = "parents", .members = {2}}};
  home.seats.Replace(lists);
  for (const std::uint8_t access : {MessageItem::kPrivate, MessageItem::kPublic}) {
    const MessageItem item = Item(Receive({"From: dora@example.org"}, {"<ann@example.com>"}));
    ASSERT_EQ(home.mail.base.SetItemDelivery(item.message, 1, kParents, access), Found::kFound);
    ASSERT_EQ(mail.MoveItem({item.message, 1, Tray::kInTray, 1, BoxOf(1)}, {Tray::kFiled}), MoveResult::kMoved);
    // Once filed, the letter has left the box that gave Ann access, and the workgroup that owned
    // it doesn't include her. She must keep both rights all the same, whether it was private or
    // public.
    EXPECT_TRUE(Item(item.message).IsVisibleToUser() && Item(item.message).MayChange());
  }

  // What she may choose as an owner: gone, left, her own, everyone.
  for (const auto& [owner, usable] : {std::pair{kParents + 1, 1}, {int(kParents), 1}, {0, 1}, {0xFFFF, 0xFFFF}})
    EXPECT_EQ(mail.UsableOwner(std::uint16_t(owner)), usable);
  // Ben is a member, so he may choose the workgroup. The right to administrate the routeing
  // doesn't make a missing workgroup usable, and that choice falls back to his own seat, 2.
  SignOn(2, kAdministrateRouteing);
  EXPECT_EQ(mail.UsableOwner(kParents), kParents);
  EXPECT_EQ(mail.UsableOwner(kParents + 1), 2);
}

TEST_F(OfflineMailBaseTest, MailThatFindsNoBoxIsForThoseWhoAdministrateTheRouteing) {
  const std::uint32_t message = Receive({"From: dora@example.org"}, {"<ann@example.com>"});
  // Moved out of Ann's box through the base itself, since lying in a box would give its user
  // access and hide what the owner alone decides.
  ASSERT_EQ(home.mail.base.MoveItem(message, 1, {ItemState::kInTray, ItemState::kFiled, 0, BoxOf(1)}),
            MoveResult::kMoved);
  ASSERT_EQ(home.mail.base.SetItemDelivery(message, 1, kNewsOwner, kPrivateAccess), Found::kFound);
  // The newsgroup tags use this same owner number, so the right to administrate newsgroups could
  // easily open this mail by mistake. It must not.
  for (const auto& [right, may] : {std::pair{kAdministrateRouteing, true}, {kAdministrateNewsgroups, false}}) {
    SignOn(2, right);
    EXPECT_EQ(Item(message).IsVisibleToUser(), may);
    EXPECT_EQ(Item(message).MayChange(), may);
  }
}

// Her mail box still names the workgroup.
TEST_F(OfflineMailBaseTest, WhoLeftAWorkgroupOpensSharedMailForHerselfAlone) {
  constexpr std::uint16_t kParents = kFirstWorkgroup + 5;
  ASSERT_TRUE(home.mail.base.UpdateBox(BoxOf(1), {.item_owner = kParents, .tags = {}}));
  SeatLists lists = *home.seats.lists();
  // The box names the workgroup in both rounds, and only the members change. While Ann belongs to
  // it, claimed mail goes to the workgroup; after she has left, it goes to seat 1.
  for (const auto& [members, owner] : {std::pair{Seats{1, 2}, kParents}, {Seats{2}, std::uint16_t{1}}}) {
    lists.workgroups = {{.number = kParents, .name = "parents", .members = members}};
    home.seats.Replace(lists);
    MessageItem item = Item(Receive({"From: dora@example.org"}, {"<both@example.com>"}));
    ASSERT_EQ(item.Claim(BoxOf(1), false), Found::kFound);
    EXPECT_EQ(item.access_seat, owner);
  }
}

TEST_F(OfflineMailBaseTest, ATagStaysOnAnItemThatIsClaimed) {
  const std::uint32_t tag = home.mail.base.WriteNamedEntry("travel", 1, {})->id;
  MessageItem item = Item(Receive({"From: dora@example.org"}, {"<both@example.com>"}));
  // The tag is set while the item still lies in two boxes. Claiming it for one of them changes its
  // owner, and must carry the tag over.
  ASSERT_TRUE(item.SetTags({tag}, {}, false));
  ASSERT_EQ(item.Claim(BoxOf(1), false), Found::kFound);
  EXPECT_EQ(item.tags, std::vector{tag});
}

TEST_F(OfflineMailBaseTest, TagsAreListedByTheirOwners) {
  auto add = [&](const char* name, std::uint16_t owner, const std::vector<std::uint16_t>& access = {}) {
    return home.mail.base.WriteNamedEntry(name, owner, access).value().id;
  };
  const std::uint32_t travel = add("travel", 1), bills = add("Bills", 1), secret = add("secret", 2),
                      shared = add("shared", 2, {1}), open = add("open", kEveryone),
                      sport = add("rec.sport", kNewsOwner, {2});
  // What is open to everyone comes first and without an owner's name, followed by one group for
  // each owner with its tags sorted. The number 999 has no tag; it is left out and doesn't count
  // as hidden.
  OfflineMailBase::TagLine line = mail.FormatTags({travel, shared, bills, 999, open});
  EXPECT_EQ(line.text, "open; ann: Bills, travel; ben: shared");
  EXPECT_FALSE(line.has_hidden);
  // Ben's tag doesn't admit Ann, so its name must not appear in the text. That something was left
  // out shows in has_hidden.
  line = mail.FormatTags({secret, travel}, true);
  EXPECT_EQ(line.text, "News: (newsgroup tags); ann: travel");
  EXPECT_TRUE(line.has_hidden);

  SignOn(1, kAdministrateNewsgroups);
  using Change = OfflineMailBase::TagChange;
  // Case makes no difference: "Travel" collides with Ann's other tag "travel", and the tag keeps
  // its old name.
  EXPECT_EQ(mail.UpdateTag({bills, 1, "Travel", {}}), Change::kNameTaken);
  EXPECT_EQ(mail.UpdateTag({999, 1, "new", {}}), Change::kGone);
  std::vector<std::uint32_t> told;
  mail.tags().SetNotice([&](std::uint32_t id) { told.push_back(id); });
  // Seat 1 owns the tag and needs no entry in its access list, so {1, 2} is stored as {2}. The
  // notice comes once, and the table already knows the new name without a refresh.
  EXPECT_EQ(mail.UpdateTag({bills, 1, "accounts", {1, 2}}), Change::kChanged);
  EXPECT_EQ(told, std::vector{bills});
  Tag stored;
  EXPECT_EQ(home.mail.base.FindTagById(bills, stored), Found::kFound);
  EXPECT_EQ(stored, (Tag{bills, 1, "accounts", {2}}));
  EXPECT_EQ(mail.tags().FindById(bills)->name, "accounts");
  EXPECT_FALSE(mail.tags().AnyUsable({secret}));
  // An empty list counts as usable, because an item without tags isn't closed by any. In the other
  // list one usable tag is enough: sport doesn't admit seat 1, but the right to administrate
  // newsgroups opens it.
  EXPECT_TRUE(mail.tags().AnyUsable({}) && mail.tags().AnyUsable({secret, sport}));

  // Another program closes one of them to Ann.
  ASSERT_TRUE(mail.tags().AnyUsable({shared}));
  // Written to the base directly, so the table learns of it only in Refresh, which then gives
  // notice of the tag that changed.
  ASSERT_TRUE(home.mail.base.ReplaceTag({shared, 2, "shared", {}}));
  told.clear();
  mail.tags().Refresh();
  EXPECT_FALSE(mail.tags().AnyUsable({shared}));
  EXPECT_EQ(told, std::vector{shared});
}

// The list of messages still shows it until it is loaded again.
TEST_F(OfflineMailBaseTest, AMessageIsClosedAtOnceToWhomItsTagNoLongerAdmits) {
  const std::uint32_t gifts = home.mail.base.WriteNamedEntry("gifts", 2, {1})->id;
  const std::uint32_t message = Receive({"From: dora@example.org"}, {"<ben@example.com>"});
  ASSERT_EQ(home.mail.base.SetItemDelivery(message, 1, 2, MessageItem::kRestricted), Found::kFound);
  ASSERT_EQ(home.mail.base.ReplaceItemTags(message, 1, {gifts}), Found::kFound);
  ASSERT_EQ(home.mail.base.SetItemFlags(ItemRecord::kRead, ItemRecord::kRead, message, 1, 2, BoxOf(2)).has_value(),
            true);
  // A copy from before the change, as an open list holds it. IsVisibleToUser keeps answering from
  // that state, while IsStillVisible takes the tag as it is now, so it is the one to ask before
  // the message is shown.
  const MessageItem listed = Item(message);
  EXPECT_TRUE(listed.IsVisibleToUser() && listed.IsStillVisible());
  ASSERT_TRUE(home.mail.base.ReplaceTag({gifts, 2, "gifts", {}}));
  EXPECT_TRUE(listed.IsVisibleToUser());
  EXPECT_FALSE(listed.IsStillVisible());
}

TEST_F(OfflineMailBaseTest, SeesWhatAnotherProgramDelivers) {
  // The household is opened again under one program kind, and the second one below under another,
  // so that the two act as different programs on the same folder.
  SetProgramKind(ProgramKind::kMail);
  ASSERT_TRUE(home.Close() && home.Open(folder));
  SetProgramKind(ProgramKind::kDuvariv);
  std::uint32_t known = 0;
  std::optional<OfflineMailBase::BoxCounts> counts;
  // With the counter at 0 the first poll always delivers counts, and brings the counter up to
  // date. The second one succeeds but leaves `counts` empty, which means no change and not a
  // failure.
  ASSERT_TRUE(mail.PollBoxCounts(BoxOf(1), true, known, counts) && counts);
  EXPECT_EQ(counts->box.items, 0u);
  ASSERT_TRUE(mail.PollBoxCounts(BoxOf(1), true, known, counts));
  EXPECT_FALSE(counts);

  Household other(folder);
  ASSERT_TRUE(other.Open(folder));
  const Texts lines{"To: ann@example.com"};
  MessageHeader header;
  header.ParseHeaders(lines);
  LocalDelivery delivery(other.installation, header, lines);
  delivery.filing().text = {.header = lines};
  ASSERT_TRUE(MailIntake(other.installation).Store(delivery, [&] { return delivery.Deliver("", {}); }));
  // The counter still has the value from before the other program's delivery, so this poll notices
  // the change and reads the box again.
  ASSERT_TRUE(mail.PollBoxCounts(BoxOf(1), true, known, counts) && counts);
  EXPECT_EQ(counts->box.unread, 1u);
  ASSERT_TRUE(other.Close());
}

TEST_F(OfflineMailBaseTest, KeepsTheTextsOfEachWriter) {
  const std::uint32_t first = mail.StoreSeatText(0, Text("first draft")).value();
  SignOn(2);
  const std::uint32_t bens = mail.StoreSeatText(0, Text("Ben's")).value();
  SignOn(1);
  const std::uint32_t second = mail.StoreSeatText(0, Text("second")).value();
  // Replacing a text of one's own keeps its number, so the writer window can save again and again
  // under the number it got first.
  EXPECT_EQ(mail.StoreSeatText(first, Text("first draft, longer")), first);

  std::vector<std::uint32_t> numbers;
  // Starts after 0 and goes on from each number found until 0 comes back. Ben's text lies between
  // Ann's two and is passed over.
  for (std::uint32_t number = 0; (number = mail.NextSeatText(number).value()) != 0;) numbers.push_back(number);
  EXPECT_EQ(numbers, (std::vector{first, second}));
  ChunkList text;
  EXPECT_EQ(mail.GetSeatText(first, text), Found::kFound);
  EXPECT_EQ(Lines(text), Texts{"first draft, longer"});
  EXPECT_EQ(mail.GetSeatText(bens, text), Found::kNone);
  // Ann names Ben's text as the one to replace. It isn't hers, so hers is stored under a new
  // number and his stays as it was.
  const std::uint32_t third = mail.StoreSeatText(bens, Text("not Ben's")).value();
  EXPECT_NE(third, bens);
  // Dropping Ben's text also returns true for Ann, although it does nothing. The result tells of
  // failures in the base, not of whether a text was there.
  for (std::uint32_t number : {first, second, third, bens}) EXPECT_TRUE(mail.DropSeatText(number));
  EXPECT_EQ(mail.NextSeatText(0), 0u);
  SignOn(2);
  EXPECT_EQ(mail.NextSeatText(0), bens);  // Ann can't drop it
}

TEST_F(OfflineMailBaseTest, AChangedTextGoesWhereTheOldOneIs) {
  const std::uint32_t message =
      Receive({"Message-ID: <x@example.org>", "From: dora@example.org"}, {"<ann@example.com>"});
  ChunkList body;
  TextBlocks text = Text("shorter");
  // The body takes over the chunks of `text`, so that one isn't to be used afterwards.
  body.TakeAll(text);
  std::optional<std::uint32_t> changed =
      mail.RedeliverItem(message, 1, {"Message-ID: <x@example.org>", "From: dora@example.org"}, body, true);
  ASSERT_TRUE(changed);
  // The new message has a number of its own, but lies in Ann's in tray and box like the one it was
  // made from.
  EXPECT_EQ(Copies(*changed), Texts{"in 1 box1 2"});
  EXPECT_EQ(TextOf(*changed).back(), "shorter");
}

}  // namespace
}  // namespace items
