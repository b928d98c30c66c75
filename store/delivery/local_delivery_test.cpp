/*
 * Checks who gets a copy of a letter, and in which box, by sending messages through MailIntake
 * into a test household. Tests pass header lines and a decision to Store, which runs LocalDelivery
 * inside the intake's transaction and keeps what came of it in the fixture. The copies come back
 * as short texts to compare, such as "in 1 box1" for one that seat 1 owns in its default box.
 * State lasts through a test, so an id, rule or seat list set up early affects the letters after
 * it.
 */
#include "store/delivery/local_delivery.h"

#include <numeric>

#include "core/kit/message_id.h"
#include "store/delivery/testing/household_fixture.h"

namespace store {
namespace {

class LocalDeliveryTest : public HouseholdFixture {
 protected:
  // Stores a message and answers its copies.
  Texts Store(const Texts& more, const std::function<bool(LocalDelivery&)>& decide) {
    Texts lines = more;
    const auto lacks = [&](const char* field) {
      return std::ranges::none_of(lines, [&](const std::string& line) { return line.starts_with(field); });
    };
    // Ids made up here are m1, m2 and so on. A test that counts messages down by one makes the
    // next letter bear the last id again. These lines go at the end, so a Received line that a
    // test puts on top stays there. Resent-Message-ID doesn't count as Message-ID, because
    // starts_with looks at the beginning of the line.
    if (lacks("Message-ID:")) lines.push_back("Message-ID: <m" + std::to_string(++messages) + "@example.net>");
    if (lacks("From:")) lines.push_back("From: Eve <eve@example.net>");
    header = MessageHeader();
    header.ParseHeaders(lines);
    LocalDelivery delivery(home.installation, header, lines);
    TextBlocks body;
    body.Append("Hello");
    delivery.filing().text = {.header = lines, .has_empty_line = true, .body = &body};
    stored = MailIntake(home.installation).Store(delivery, [&] { return decide(delivery); });
    EXPECT_TRUE(stored);
    // This copy outlives the local body that its text.body points to, so after Store only other
    // parts of filing, such as copies, recipients and envelope_sender, may be read.
    filing = delivery.filing();
    lists = delivery.mailing_lists();
    // When only a mailing list took the letter, the message number is 0 and the answer is empty.
    return stored && stored->message ? Copies(stored->message) : Texts();
  }
  Texts Receive(const Texts& lines, const Texts& recipients = {}) {
    return Store(lines, [&](LocalDelivery& delivery) { return delivery.Deliver("eve@example.net", recipients); });
  }
  // Replaces the rules of one owner and loads them into home.rules, which delivery goes by.
  // Without the second step the next letters would still be sorted by the old rules.
  void SetRules(std::uint32_t owner, const std::vector<RuleText>& rules) {
    EXPECT_TRUE(home.mail.base.ReplaceRules(owner, 0, rules) &&
                home.mail.base.RefreshRules(home.rules) != Refreshed::kFailed);
  }
  void AddMailingList(const std::string& domain = "example.org") {
    using namespace std::string_literals;
    // The s suffix keeps the zero bytes around name and domain. As a plain C string the text would
    // end at the first of them and be empty.
    SetRules(RuleSink::kMailingLists, {{5, 0, 0, "\0cooks\0"s + domain + "\0\0"s}});
  }

  int messages = 0;
  MessageHeader header;
  std::optional<MailIntake::Stored> stored;
  MailFiling filing;
  Texts lists;
};

// The first source that names somebody decides: the envelope, then the "for" of a Received line,
// then To and Cc. So a letter to Ben whose envelope says Ann goes to Ann, and one with neither
// envelope nor station goes to the users in To and Cc, once each. Strangers are passed over while
// a user is named beside them; if no user is named, the letter goes to box3.
TEST_F(LocalDeliveryTest, FindsTheRecipientsOfReceivedMail) {
  const std::string station =
      "Received: from a.example.net by mail.example.com for <ben@example.com>;"
      " Tue, 15 Dec 1998 10:00:00 +0000";
  struct {
    Texts header, envelope, copies;
  } cases[] = {
      {{"To: ben@example.com"}, {"<ann@example.com>"}, {"in 1 box1"}},
      {{}, {"<ann@example.com>", "<ben@example.com>"}, {"in 1 box1", "in 2 box2"}},
      {{}, {"<nobody@example.com>"}, {"in 3 box3"}},
      {{}, {"<both@example.com>"}, {"in 0 20"}},  // in the boxes of two seats
      {{station, "To: ann@example.com"}, {}, {"in 2 box2"}},
      {{"To: ann@example.com, dora@example.org", "Cc: ben@example.com, nobody@example.com"},
       {},
       {"in 1 box1", "in 2 box2"}},
      {{"To: ann@example.com", "Cc: Ann <Ann@EXAMPLE.com>"}, {}, {"in 1 box1"}},
      {{"To: dora@example.org"}, {}, {"in 3 box3"}},
      {{}, {}, {"in 3 box3"}},
  };
  for (const auto& [lines, envelope, copies] : cases) EXPECT_EQ(Receive(lines, envelope), copies) << messages;
  EXPECT_EQ(filing.envelope_sender, "<eve@example.net>");
}

// Three users have mailboxes of their own, and "both" is one of two users.
TEST_F(LocalDeliveryTest, AMailboxBelongsToTheUserWhoseNameItHas) {
  const std::string for_ben = "Received: from a by b for <ben@example.com>; 15 Dec 1998 10:00 GMT";
  const std::string for_another_ben = "Received: from a by b for <ben@example.net>; 15 Dec 1998 10:00 GMT";
  const std::string for_work = "Received: from a by b for <ann.cook@work.example>; 15 Dec 1998 10:00 GMT";
  struct {
    Texts header;
    std::string login;
    Texts copies;
  } cases[] = {
      {{}, "ann", {"in 1 box1"}},  // a blind copy
      {{"To: team@work.example"}, "Ben@example.net", {"in 2 box2"}},
      {{"To: team@work.example"}, "both", {"in 0 20"}},
      {{"To: team@work.example"}, "family", {"in 3 box3"}},
      {{"To: nobody@example.com"}, "ann", {"in 1 box1"}},
      {{"To: ben@example.net"}, "ann", {"in 1 box1"}},
      {{for_another_ben}, "ann", {"in 1 box1"}},
      {{for_another_ben}, "family", {"in 2 box2"}},
      {{for_ben, "To: team@work.example"}, "ann", {"in 2 box2"}},
      {{"To: team@work.example, ben@example.com"}, "ann", {"in 2 box2"}},
      {{"Resent-From: ann@work.example", for_work, "To: ann.cook@work.example, ben@example.com"},  // redirected
       "ann",
       {"in 2 box2", "in 1 box1"}},
  };
  for (const auto& [lines, login, copies] : cases)
    EXPECT_EQ(Store(lines, [&](LocalDelivery& delivery) { return delivery.Deliver("", {}, {login}); }), copies)
        << messages;
}

// Ann and Ben each have one. A login without a domain, such as "both", may be that of a namesake.
TEST_F(LocalDeliveryTest, WhoHasACollectedMailboxGetsNoCopyFromAnother) {
  const Texts to_both{"To: ann@example.com, ben@example.com"}, collected{"ann@example.com", "ben@example.com", "both"};
  struct {
    Texts header;
    std::string login;
    Texts copies;
  } cases[] = {
      {to_both, "ann@example.com", {"in 1 box1"}},
      {to_both, "ben@example.com", {"in 2 box2"}},
      {{"To: ann@example.com"}, "ben@example.com", {"in 2 box2"}},  // a blind copy
      {{"To: ann@example.com, both@example.com"}, "ann@example.com", {"in 1 box1", "in 0 20"}},
      {to_both, "family@example.net", {"in 1 box1", "in 2 box2"}},  // a mailbox for all
  };
  for (const auto& [lines, login, copies] : cases)
    EXPECT_EQ(Store(lines,
                    [&](LocalDelivery& delivery) {
                      return delivery.Deliver("", {}, {login, collected});
                    }),
              copies)
        << messages;
}

// The server's own lines stand on top of all others. Only there they can't be the sender's.
TEST_F(LocalDeliveryTest, TheServerSaysWhoseCopyItIs) {
  using namespace std::string_literals;
  constexpr std::uint8_t kUser = 2;
  SetRules(RuleSink::kRouteing, {{kUser, 0, 0, "\2\0\1\0\2\0shop"s}});  // for two seats
  const auto relay = [](const std::string& recipient) {
    return "Received: from a by b" + (recipient.empty() ? "" : " for <" + recipient + ">") + "; 15 Dec 1998 10:00 GMT";
  };
  const std::string fetched = "Received: from b by c with POP3 id <1.ann@b> for <ann@b>; 15 Dec 1998 10:00 GMT";
  const std::string to_ben = "To: ben@example.com";
  struct {
    std::string login;
    Texts header, copies;
  } cases[] = {
      // The last relay may name only the mailbox in which the mail of all users lies.
      {"smith", {relay("smith@example.com"), to_ben}, {"in 2 box2"}},
      {"smith@provider.example", {relay("smith@provider.example"), to_ben}, {"in 2 box2"}},
      {"smith", {relay("smith@example.com"), relay("ben@example.com"), "To: ann@example.com"}, {"in 2 box2"}},
      {"u17", {relay("smith@example.com"), relay("ben@example.com"), "To: team@work.example"}, {"in 2 box2"}},
      {"smith",
       {relay("smith@example.com"), "To: smith@example.com", "Cc: ben@example.com"},
       {"in 2 box2", "in 3 box3"}},
      {"smith", {relay("smith@example.com"), "To: ben@work.example"}, {"in 3 box3"}},
      {"smith", {relay("smith@example.com"), "Resent-To: smith@example.com", relay("ben@example.com")}, {"in 3 box3"}},
      {"shop", {relay("shop@example.com"), to_ben}, {"in 0 20"}},  // as the rule says
      {"smith", {relay("nobody@example.com"), to_ben}, {"in 3 box3"}},
      // The mailbox's own address needn't be one of the household's.
      {"smith", {relay("smith@work.example"), to_ben, "Cc: smith@work.example"}, {"in 2 box2", "in 3 box3"}},
      {"smith", {relay(""), to_ben, "Cc: smith@work.example"}, {"in 2 box2", "in 3 box3"}},
      {"ann", {relay("ann@work.example"), to_ben, "Cc: ann@work.example"}, {"in 2 box2", "in 1 box1"}},
      {"smith@work.example", {relay(""), to_ben, "Cc: smith@example.org"}, {"in 2 box2"}},
      {"u17", {relay("smith@work.example"), to_ben, "Cc: ann@example.com"}, {"in 2 box2", "in 1 box1"}},
      {"ann", {relay("ann.smith@work.example"), to_ben, "Cc: ann.smith@work.example"}, {"in 2 box2", "in 1 box1"}},
      {"ann",
       {"X-Original-To: ann.smith@work.example", relay(""), to_ben, "Cc: ann.smith@work.example"},
       {"in 2 box2", "in 1 box1"}},
      {"u17", {relay("ben@work.example"), "To: ann@example.com"}, {"in 1 box1", "in 2 box2"}},
      {"u17", {relay("ben@work.example"), "To: nobody@example.com"}, {"in 2 box2"}},
      {"u17",
       {relay("ben@work.example"), relay("ann@example.com"), "To: team@work.example"},
       {"in 2 box2", "in 1 box1"}},
      // The rules go by whom the letter names, not by the mailbox.
      {"ann", {relay("ann@work.example"), "To: shop@work.example"}, {"in 0 20"}},
      {"ann", {relay("ann@work.example"), "To: shop@firm.example", "Cc: ann@work.example"}, {"in 1 box1"}},
      {"Smith@work.example", {relay("smith@work.example"), to_ben}, {"in 2 box2"}},
      // Somebody elsewhere bears the same name, and has passed it on.
      {"smith", {relay("smith@example.com"), relay("ben@work.example"), "To: team@work.example"}, {"in 3 box3"}},
      // It leaves out "for" where it got the letter for several at once.
      {"ann", {fetched, "X-Original-To: ann@example.com", relay(""), to_ben}, {"in 1 box1"}},
      {"ann", {"X-Original-To: ann@example.com", relay(""), relay("ben@example.com"), to_ben}, {"in 1 box1"}},
      {"ann", {fetched, "Envelope-to: ann.smith@example.com", relay(""), to_ben}, {"in 1 box1"}},
      {"smith", {"Envelope-to: ann@example.com, ben@example.com", relay("")}, {"in 1 box1", "in 2 box2"}},
      {"smith", {"X-Original-To: smith@example.com", relay(""), to_ben}, {"in 2 box2"}},
      // These came with the letter.
      {"ann", {relay(""), "X-Original-To: ann@example.com", to_ben}, {"in 2 box2"}},
      {"smith", {relay("ben@example.com"), relay("ann@example.com"), "Envelope-To: ann@example.com"}, {"in 2 box2"}},
  };
  for (const auto& [login, lines, copies] : cases)
    EXPECT_EQ(Store(lines, [&](LocalDelivery& delivery) { return delivery.Deliver("", {}, {login}); }), copies)
        << testing::PrintToString(lines);
}

TEST_F(LocalDeliveryTest, ARuleForASubjectMakesOneCopyHoweverManyAreNamed) {
  using namespace std::string_literals;
  constexpr std::uint8_t kSubject = 4;
  SetRules(RuleSink::kRouteing, {{kSubject, 0, 0, "\2\0\1\0\2\0School"s}});  // for two seats
  const Texts both{"in 0 20"};                                               // in the boxes of two seats
  // Three people are named, but the rule sends each of them to the same place, and equal copies
  // are made once.
  EXPECT_EQ(Receive({"Subject: School", "To: ann@example.com, ben@example.com", "Cc: both@example.com"}), both);
  EXPECT_EQ(Receive({"Subject: School"}, {"<ann@example.com>", "<nobody@example.com>"}), both);
}

TEST_F(LocalDeliveryTest, MailThatNobodyCanGetIsKeptAllTheSame) {
  // Without seats there is neither a user nor a postmaster to give the letter to, yet Store has to
  // succeed and leave one copy.
  home.seats.Clear();
  EXPECT_EQ(Receive({"To: ann@example.com"}), Texts{"filed 0"});
  EXPECT_EQ(Receive({}, {"<ann@example.com>"}), Texts{"filed 0"});
  // Whoever comes later can't read it for that.
  EXPECT_EQ(filing.copies.front().owner, kNewsOwner);
  EXPECT_EQ(filing.copies.front().access, kPrivateAccess);
}

// The rules are those from before.
TEST_F(LocalDeliveryTest, MailForABoxThatAnotherProgramHasDeletedGoesIntoTheDefaultBox) {
  constexpr std::uint8_t kSubject = 4;
  const std::uint32_t school = home.mail.base.CreateBox("School", 1)->id;
  ASSERT_TRUE(home.mail.base.ReplaceRules(school, 1, {{kSubject, 1, 0, "School"}}) &&
              home.mail.base.RefreshRules(home.rules) != Refreshed::kFailed);
  const std::string subject = "Subject: School";
  // The rule is Ann's and leads to her new box, which shows as "in 1" without the name of a
  // default box.
  EXPECT_EQ(Receive({subject}, {"<ann@example.com>"}), Texts{"in 1"});
  ASSERT_EQ(filing.copies.front().box, school);
  // Takes the copy out, then deletes the box, but doesn't refresh the rules, so home.rules still
  // sends this subject to a box that is gone. Delivery has to notice and fall back to Ann's
  // default box.
  ASSERT_TRUE(home.mail.base.RemoveUserCopy({stored->message, 1, school}, 1) && home.mail.base.DeleteBox(school));
  EXPECT_EQ(Receive({subject}, {"<ann@example.com>"}), Texts{"in 1 box1"});
  EXPECT_EQ(filing.copies.front().owner, 1);
  EXPECT_EQ(filing.copies.front().access, kPrivateAccess);
  EXPECT_EQ(Receive({subject}, {"<both@example.com>"}), Texts{"in 0 20"});  // in the boxes of two seats
}

TEST_F(LocalDeliveryTest, MailForAUserWhoseBoxesAreGoneIsADeadLetter) {
  // Ben is still a user but has no boxes now. A letter for him alone falls to box3, while one for
  // "both" loses only his half and lies in Ann's box.
  ASSERT_EQ(home.mail.base.DeleteSeatBoxes(2), MailBase::BoxRemoval::kDeleted);
  EXPECT_EQ(Receive({}, {"<ben@example.com>"}), Texts{"in 3 box3"});
  EXPECT_EQ(Receive({}, {"<both@example.com>"}), Texts{"in 1 box1"});
}

TEST_F(LocalDeliveryTest, ABoxWorksForAWorkgroupOnlyWhileItsUserBelongsToIt) {
  constexpr std::uint16_t kParents = kFirstWorkgroup + 4;
  ASSERT_TRUE(home.mail.base.UpdateBox(BoxOf(1), {.item_owner = kParents, .tags = {}}));
  SeatLists lists = *home.seats.lists();
  // In the first round Ann is a member, and her letter belongs to kParents. In the second only
  // seat 2 is, so the box's setting no longer holds and the owner is seat 1 again. Delivered and
  // imported mail have to agree on this.
  for (const auto& [members, owner] : {std::pair{Seats{1, 2}, kParents}, {Seats{2}, std::uint16_t{1}}}) {
    lists.workgroups = {{.number = kParents, .name = "parents", .members = members}};
    home.seats.Replace(lists);
    Receive({}, {"<ann@example.com>"});
    EXPECT_EQ(filing.copies.front().owner, owner);
    Store({}, [&](LocalDelivery& delivery) { return delivery.FileImported("", BoxOf(1), 1); });
    EXPECT_EQ(filing.copies.front().owner, owner);
  }
}

TEST_F(LocalDeliveryTest, MailThatGoesInCirclesEndsAtThePostmaster) {
  // With 30 Received lines a letter is still let through. With 31 it is taken for a loop and goes
  // to box3 alone, whomever the envelope names.
  for (auto [stations, copies] : {std::pair{30, Texts{"in 1 box1", "in 2 box2"}}, {31, Texts{"in 3 box3"}}})
    EXPECT_EQ(Receive(Texts(std::size_t(stations), "Received: by a.example.net; Tue, 15 Dec 1998 10:00:00 +0000"),
                      {"<ann@example.com>", "<ben@example.com>"}),
              copies);
}

TEST_F(LocalDeliveryTest, OnlyOwnReportsThatComeBackGoToTheWasteBasket) {
  const std::string failure = "Content-Type: multipart/report; report-type=delivery-status; boundary=b";
  const std::string receipt = "Content-Type: multipart/report; report-type=disposition-notification; boundary=b";
  const std::string travelled = "Received: from a.example.org by b.example.org; 15 Dec 1998 10:00 GMT";
  const auto own_id = [] { return "Message-ID: " + NewMessageId(0, "example.com"); };
  const std::string on_own_mail = "In-Reply-To: " + NewMessageId(1, "example.com");
  // The first row has what it takes for the waste basket: a delivery report, an id of our own, and
  // a Received line that shows it has been out. Each other row lacks one of these: two and three
  // have another's id, four and five haven't travelled, and the last is a receipt.
  for (auto [lines, copy] : {
           std::pair{Texts{failure, travelled, own_id(), "To: eve@example.net"}, "waste 1"},
           {Texts{failure, travelled, on_own_mail, "To: ann@example.com"}, "in 1 box1"},  // the provider's
           {Texts{failure, travelled, on_own_mail, "To: ann@provider.example"}, "in 1 box1"},
           {Texts{failure, own_id(), on_own_mail, "To: ann@example.com"}, "in 1 box1"},  // our own
           {Texts{failure, own_id(), on_own_mail, "To: ann@elsewhere.example"}, "in 1 box1"},
           {Texts{receipt, travelled, own_id(), "To: eve@example.net"}, "in 1 box1"},
       }) {
    lines.push_back("MIME-Version: 1.0");
    EXPECT_EQ(Receive(lines, {"<ann@example.com>"}), Texts{copy}) << testing::PrintToString(lines);
    // Eve is passed as the sender, but a report is filed with the empty one, so that a failure to
    // deliver it doesn't lead to another report.
    EXPECT_EQ(filing.envelope_sender, "<>");
  }
}

// Whoever writes the header chooses how often somebody is named.
TEST_F(LocalDeliveryTest, NoNumberOfRecipientsKeepsALetterFromBeingFiled) {
  constexpr int kMany = 1000;
  // The Received line has to come last, since the loop lengthens own_report.back(). It ends up
  // with 2000 addresses, half of them Ann's.
  Texts own_report{"Content-Type: multipart/report; report-type=delivery-status; boundary=b", "MIME-Version: 1.0",
                   "To: eve@example.net", "Message-ID: " + NewMessageId(0, "example.com"),
                   "Received: from a by b for "};
  Texts strangers;
  for (int i = 0; i < kMany; ++i) {
    own_report.back() += "<ann@example.com> <nobody" + std::to_string(i) + "@example.com> ";
    strangers.push_back("<nobody" + std::to_string(i) + "@example.com>");
  }
  own_report.back() += "; 15 Dec 1998 10:00 GMT";
  // Ann's thousand mentions make one copy, and the thousand strangers together make one more, for
  // seat 3. Both go to the waste basket because this is our own report come back.
  EXPECT_EQ(Receive(own_report), (Texts{"waste 1", "waste 3"}));
  EXPECT_EQ(Receive({}, strangers), Texts{"in 3 box3"});
  home.seats.Clear();
  EXPECT_EQ(Receive({}, strangers), Texts{"filed 0"});
}

// All copies share a record of limited length. The address book's listings are given up first.
TEST_F(LocalDeliveryTest, ALetterForMoreBoxesThanFitLiesOnceInEachUsersDefaultBox) {
  constexpr std::uint8_t kUser = 2;
  constexpr std::size_t kBoxes = 12;
  std::vector<std::uint32_t> tags(400);
  std::iota(tags.begin(), tags.end(), 1);
  SeatLists lists = *home.seats.lists();
  Texts recipients{"<ben@example.com>"};
  // Each of the twelve names is one more address of seat 1, with a rule that leads to a box of its
  // own, and each box carries 400 tags. That makes 4800 tags for one letter, besides Ben's copy.
  for (std::size_t i = 0; i < kBoxes; ++i) {
    const std::string name = "ann" + std::to_string(i);
    lists.email_names.push_back({name, 1, {1}});
    recipients.push_back("<" + name + "@example.com>");
    const auto box = home.mail.base.CreateBox(name, 1);
    ASSERT_TRUE(box && home.mail.base.UpdateBox(box->id, {.tags = tags}) &&
                home.mail.base.ReplaceRules(box->id, 1, {{kUser, 1, 0, name}}));
  }
  home.seats.Replace(lists);
  ASSERT_NE(home.mail.base.RefreshRules(home.rules), Refreshed::kFailed);
  // Thirteen copies don't fit, so Ann's twelve boxes give way to her default box, and nobody is
  // left out.
  EXPECT_EQ(Receive({}, recipients), (Texts{"in 2 box2", "in 1 box1"}));
  struct : AddressBook {
    std::optional<std::vector<std::uint32_t>> ExpandRecipients(const MessageHeader&, Learn) override {
      return std::vector<std::uint32_t>(250, 1);
    }
  } book;
  home.installation.addresses = &book;
  // Ben and ann0 to ann5 are left. Their seven copies fit once the listings are dropped, so none
  // is merged into a default box.
  recipients.resize(kBoxes / 2 + 1);
  EXPECT_EQ(Receive({}, recipients).size(), recipients.size());
}

TEST_F(LocalDeliveryTest, MailingListsHaveTheirMailInAGroup) {
  AddMailingList();
  const Texts to_list{"To: cooks@example.org"};
  EXPECT_EQ(Receive(to_list, {"<ann@example.com>"}), Texts());
  EXPECT_EQ(lists, Texts{"!cooks"});
  ASSERT_NE(stored->article, 0u);
  NewsGroup group;
  ASSERT_EQ(home.news.FindGroup("!cooks", group), Found::kFound);
  EXPECT_EQ(home.groups.Acquire(group.number).value()->CountArticles(), 1u);
  EXPECT_EQ(Lines(home.news_spool.ReadMessage(stored->article)->lines).back(), "Hello");

  // Another copy of it is only wanted by those whom it names.
  --messages;
  EXPECT_EQ(Receive(to_list, {"<ann@example.com>"}), Texts{"waste 1"});
  --messages;
  EXPECT_EQ(Receive({"To: cooks@example.org, ben@example.com"}, {"<ben@example.com>"}), Texts{"in 2 box2"});

  // Somebody was first with the id of another's letter.
  --messages;
  // The id is the same, but the sender isn't the Eve of the stored letter. An equal id alone
  // doesn't make it a copy, so Ann gets it.
  EXPECT_EQ(Receive({"From: dora@example.net", "To: cooks@example.org"}, {"<ann@example.com>"}), Texts{"in 1 box1"});
}

TEST_F(LocalDeliveryTest, AUsersOwnLetterToAListDoesNotComeBackInTheListsName) {
  AddMailingList();
  // One that she has written, and one by somebody else that she has sent on.
  for (const std::string& id : {"Message-ID: " + core::NewMessageId(1, "example.com"),
                                "Resent-Message-ID: " + core::NewMessageId(1, "example.com")}) {
    // In the second round the id line begins with Resent-, so Store makes up a Message-ID for each
    // letter, m1 and then m2. The Resent-Message-ID is then the one id they share. From has
    // changed as well, so the id made for seat 1 has to be enough.
    Store({id, "To: cooks@example.org", "From: ann@example.com"},
          [](LocalDelivery& delivery) { return delivery.FileWritten({.seat = 1, .mailing_lists = {"!cooks"}}); });
    EXPECT_EQ(Receive({id, "To: cooks@example.org", "From: Ann via Cooks <cooks@example.org>"}, {"<ann@example.com>"}),
              Texts{"waste 1"});
  }
}

TEST_F(LocalDeliveryTest, AnArticleWithItsIdKeepsNoListsLetterAway) {
  AddMailingList();
  constexpr std::uint16_t kSubscribed = NewsGroup::kSubscribed;
  ASSERT_TRUE(home.news.StoreGroup({.name = "rec.food", .flags = kSubscribed, .mask = kSubscribed}));
  // This is the id that Store makes up for the first letter, so the article has taken it
  // beforehand.
  const Texts lines{"Newsgroups: rec.food", "From: x <eve@example.net>", "Message-ID: <m1@example.net>"};
  MessageHeader article(true);
  article.ParseHeaders(lines);
  TextBlocks body;
  body.Append("Buy this");
  ASSERT_NE(home.news_spool.FileArticle({&article, {.header = lines, .has_empty_line = true, .body = &body}})->message,
            0u);
  // Id and sender's address are equal, yet the article lies in rec.food and not in the list's
  // group. So the letter isn't thrown away as one already there, and goes to Ann's box.
  EXPECT_EQ(Receive({"To: cooks@example.org"}, {"<ann@example.com>"}), Texts{"in 1 box1"});
}

TEST_F(LocalDeliveryTest, WhoIsNamedBesidesAListGetsTheMailToo) {
  AddMailingList();
  const Texts to_both{"To: Ben <ben@example.com>,", " Cooks <cooks@example.org>"};
  EXPECT_EQ(Receive(to_both, {"<ben@example.com>"}), Texts{"in 2 box2"});
  EXPECT_EQ(lists, Texts{"!cooks"});
  EXPECT_EQ(Receive(to_both, {"<both@example.com>"}), Texts{"in 0 20"});  // by another of his names
  // The header names neither Ann nor Cleo, so they are taken to get the letter through the list,
  // and its group is enough for them.
  EXPECT_EQ(Receive(to_both, {"<ann@example.com>", "<cleo@example.com>"}), Texts());
  EXPECT_EQ(lists, Texts{"!cooks"});
  // Also at a mailbox elsewhere.
  EXPECT_EQ(Store({"To: cooks@example.org", "Cc: ben@work.example"},
                  [](LocalDelivery& delivery) { return delivery.Deliver("", {}, {"ben@work.example"}); }),
            Texts{"in 2 box2"});
  EXPECT_EQ(lists, Texts{"!cooks"});
  EXPECT_EQ(Store({"From: ann@home.local", "To: ben@home.local, cooks@example.org"},
                  [](LocalDelivery& delivery) { return delivery.FileWritten({.seat = 1}); }),
            (Texts{"filed 1 1", "filed 2 box2 64"}));
  EXPECT_EQ(lists, Texts{"!cooks"});
}

TEST_F(LocalDeliveryTest, AListThatWasGivenTheAddressOfUsersTakesAndShowsNothingOfTheirs) {
  using namespace std::string_literals;
  SetRules(RuleSink::kMailingLists, {{5, 0, 0, "\0Ben\0example.com\0\0"s},
                                     {5, 0, 0, "\0cleo.cook\0example.net\0\0"s},
                                     {5, 0, 0, "\0family\0example.com\0\0"s}});
  struct {
    Texts header, envelope;
    std::string login;
    Texts copies;
  } cases[] = {
      {{"To: ben@example.com"}, {"<ben@example.com>"}, "", {"in 2 box2"}},
      {{"To: ben@example.com"}, {}, "ben", {"in 2 box2"}},
      {{"To: ann@example.com", "Cc: ben@example.com"}, {}, "", {"in 1 box1", "in 2 box2"}},
      {{"To: cleo.cook@example.net"}, {}, "Cleo.Cook@example.net", {"in 3 box3"}},
      {{"To: family@example.com"}, {}, "family", {"in 3 box3"}},
  };
  for (const auto& [header, envelope, login, copies] : cases) {
    const auto deliver = [&](LocalDelivery& delivery) { return delivery.Deliver("", envelope, {login}); };
    EXPECT_EQ(Store(header, deliver), copies) << messages;
    EXPECT_EQ(lists, Texts()) << messages;
  }
}

TEST_F(LocalDeliveryTest, WrittenMailIsSentAndDelivered) {
  auto write = [](LocalDelivery& delivery) {
    return delivery.FileWritten({.seat = 1, .news_tags = {"travel"}, .access = 1});
  };
  Texts copies = Store({"From: ann@home.local", "To: Ben <ben@home.local>, dora@example.org",
                        "Cc: Dora <dora@Example.org>", "Bcc: nobody@home.local"},
                       write);
  EXPECT_EQ(copies, (Texts{"filed 1 1", "filed 2 box2 64", "filed 3 box3 64"}));
  std::vector<std::uint16_t> statuses;
  for (const MailFiling::Recipient& recipient : filing.recipients) statuses.push_back(recipient.entry.status);
  // Four addresses make three entries, since Dora's two differ only in the case of the domain. Her
  // status lacks kDeliveredHere because she is elsewhere and got no copy here.
  EXPECT_EQ(statuses, (std::vector<std::uint16_t>{Envelope::kDeliveredHere, 0, 2 | Envelope::kDeliveredHere}));
  EXPECT_EQ(filing.envelope_sender, "<ann@home.local>");
  EXPECT_EQ(filing.copies[0].address, (TextPair{"Ben", "ben@home.local"}));
  EXPECT_EQ(filing.copies[0].tags.size(), 1u);
}

TEST_F(LocalDeliveryTest, AListTakesItsOwnCopyAndNobodyElses) {
  AddMailingList("home.local");
  // Ben's copy has to be the same whether he stands before or after the list, and naming the list
  // twice must not add a copy.
  for (const char* to :
       {"To: ben@home.local, cooks@home.local, cooks@home.local", "To: cooks@home.local, ben@home.local"}) {
    Texts copies =
        Store({"From: ann@home.local", to}, [](auto& delivery) { return delivery.FileWritten({.seat = 1}); });
    EXPECT_EQ(copies, (Texts{"filed 1 1", "filed 2 box2 64"})) << to;
    EXPECT_NE(stored->article, 0u);
    for (const MailFiling::Recipient& recipient : filing.recipients)
      EXPECT_EQ(recipient.entry.status,
                recipient.address.second.starts_with("cooks") ? Envelope::kTakenByLists : Envelope::kDeliveredHere);
    EXPECT_EQ(Receive({to}, {"<ben@home.local>", "<cooks@home.local>"}), Texts{"in 2 box2"});
  }
}

TEST_F(LocalDeliveryTest, ArticlesGoToTheModeratorsOfTheirGroups) {
  ASSERT_TRUE(home.news.StoreGroup({.name = "comp.lang.misc", .flags = NewsGroup::kModerated}) &&
              home.news.StoreGroup({.name = "comp.misc"}));
  auto post = [](LocalDelivery& delivery) { return delivery.PostArticle({.seat = 1}); };
  // The dots of the moderated group turn into dashes in its moderator's address. A cancel message
  // goes to no moderator: its single recipient has an empty address, though the groups are the
  // same.
  for (const auto& [line, address] :
       {std::pair{"Subject: x", "comp-lang-misc@moderators.example.com"}, {"Control: cancel <x@example.org>", ""}}) {
    EXPECT_EQ(Store({"From: ann@home.local", "Newsgroups: comp.misc,comp.lang.misc", line}, post), Texts{"filed 1 1"});
    ASSERT_EQ(filing.recipients.size(), 1u);  // so that it is sent
    EXPECT_EQ(filing.recipients[0].address.second, address);
  }
}

TEST_F(LocalDeliveryTest, ImportedMailIsItsImportersWhoeverItNames) {
  AddMailingList();
  auto import = [this](LocalDelivery& delivery) { return delivery.FileImported("", BoxOf(2), 2); };
  const std::string by_ann = "Message-ID: " + NewMessageId(1, "example.com");
  // The first two rows have an address of Ben's, the importer's, in From and are "filed"; the rest
  // is "in". Naming Ann in To or in a Received line gives her nothing, and a letter to the list
  // stays with Ben, so no group takes it.
  for (const auto& [header, copy] : {
           std::pair{Texts{"From: ben@home.local", "To: dora@example.org"}, "filed 2 box2 1"},
           {Texts{"From: ben@example.com", "To: ann@example.com"}, "filed 2 box2 1"},
           {Texts{"From: ann@home.local", "To: ben@home.local"}, "in 2 box2"},
           {Texts{by_ann, "From: both@example.com"}, "in 2 box2"},
           {Texts{"To: ann@example.com", "Disposition-Notification-To: eve@example.net"}, "in 2 box2 256"},
           {Texts{"Received: from a by b for <ann@example.com>; 15 Dec 1998 10:00 GMT"}, "in 2 box2"},
           {Texts{"To: cooks@example.org"}, "in 2 box2"},
       }) {
    EXPECT_EQ(Store(header, import), Texts{copy}) << testing::PrintToString(header);
    EXPECT_EQ(lists, Texts());
  }
}

}  // namespace
}  // namespace store
