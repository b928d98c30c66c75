/*
 * Runs POPClient against a POP3 server played by the fixture, whose mailbox is the vector
 * `letters`. A test fills `letters`, sets the account and perhaps some odd replies, then calls
 * Collect(), which holds one whole conversation and returns the commands that the client sent. The
 * checks then compare those commands, the texts in the in-tray and what is left in `letters`. The
 * mail base and `memory` outlive a conversation, so the second and later calls in a test show what
 * the client makes of its earlier work. Odd replies last for one conversation, and a deletion
 * takes effect on the server only at QUIT.
 */
#include "duvariv/net/mail/pop_client.h"

#include <sys/resource.h>

#include <csignal>
#include <map>
#include <numeric>
#include <random>
#include <set>

#include "core/base/md5.h"
#include "core/base/text.h"
#include "core/file/path_names.h"
#include "core/kit/message_id.h"
#include "core/records/journal.h"
#include "duvariv/net/mail/received_line.h"
#include "duvariv/net/mail/site.h"
#include "duvariv/net/testing/site_fixture.h"

namespace duvariv {
namespace {

using namespace store;
using LeaveMode = MailboxAccount::LeaveMode;

// The server side lives in Answer() and `letters`, the client side in Collect(). A letter's number
// is its index plus one, so erasing a letter renumbers those behind it, as between two sessions
// with a real server.
class PopClientTest : public SiteFixture {
 protected:
  struct Letter {
    std::string id, text;
  };

  static constexpr char kNumber[] = "(number)";  // the id is the message's number, which changes

  // The text ends with a line break, which Answer() needs before the closing dot. The subject
  // comes back in the body, so a test can tell from "Text of ..." that the body came and not only
  // the header.
  static std::string Plain(const std::string& subject) {
    return "To: ann@example.com\r\nSubject: " + subject + "\r\n\r\nText of " + subject + "\r\n";
  }

  // Gives the reply to one command line. `deleted` holds indices from 0, not message numbers, and
  // belongs to the conversation in progress.
  std::string Answer(const std::string& line, std::set<std::size_t>& deleted) {
    // The whole line is looked up before its first four letters, so "RETR 2" can concern one
    // message and "TOP " all of them. An odd reply also replaces the effect of the command: with
    // one for "DELE 2" nothing is marked as deleted, and with one for QUIT no letter goes.
    for (const std::string& key : {line, line.substr(0, 4)})
      if (odd_replies.contains(key)) return odd_replies[key];
    // The rest after four letters is " 2" for "RETR 2" and "2 0" for "TOP 2 0". For commands
    // without a number the result isn't used.
    const std::size_t number = ParseNumber(line.substr(4));
    std::string listing = "+OK\r\n";
    if (line == "STAT") {
      std::size_t length = 0;
      for (const Letter& letter : letters) length += letter.text.size();
      return "+OK " + std::to_string(letters.size()) + " " + std::to_string(length) + "\r\n";
    }
    if (line == "UIDL" || line == "LIST") {
      // A letter with kNumber as its id is listed under its present position. If the first of
      // three letters goes, the ids 2 and 3 become 1 and 2 in the next conversation.
      for (std::size_t i = 0; i < letters.size(); ++i)
        listing += std::to_string(i + 1) + " " +
                   (line == "UIDL" ? (letters[i].id == kNumber ? std::to_string(i + 1) : letters[i].id)
                                   : std::to_string(letters[i].text.size())) +
                   "\r\n";
      return listing + ".\r\n";
    }
    // Dots at the start of a line aren't doubled here, so a letter must not contain a line of its
    // own with a single dot between CRLFs.
    if (line.starts_with("RETR")) return listing + letters.at(number - 1).text + ".\r\n";
    if (line.starts_with("TOP")) {
      // The reply ends with the empty line after the header, so the letter must have one if TOP is
      // asked for it. The number of body lines in the command is ignored; the tests expect it to
      // be 0.
      const std::string& text = letters.at(number - 1).text;
      return listing + text.substr(0, text.find("\r\n\r\n") + 4) + ".\r\n";
    }
    if (line.starts_with("DELE")) {
      // The letter stays in the vector for now, so that the numbers hold until the end of the
      // conversation. The hook runs before the client gets its reply and sees the disk as it was
      // when the command was sent.
      deleted.insert(number - 1);
      if (on_deletion) on_deletion();
    }
    // Goes from the highest index to the lowest, since each erasure moves the letters behind it.
    // With {0, 2}, index 2 goes first and index 0 still means the same letter.
    if (line == "QUIT")
      for (auto i = deleted.rbegin(); i != deleted.rend(); ++i) letters.erase(letters.begin() + std::ptrdiff_t(*i));
    // USER, PASS, APOP and whatever else has no case of its own are simply accepted.
    return listing;
  }

  // Returns the commands. The odd replies count for this conversation only.
  Texts Collect() {
    // A new set for each conversation: if the line drops before QUIT, the marks are lost and the
    // letters are offered again next time.
    std::set<std::size_t> deleted;
    ScriptedChannel channel(greeting, [&](const std::string& line) { return Answer(line, deleted); });
    channel.drop = drop;
    // Each conversation has a client of its own, so what it knows of earlier ones comes from the
    // store, `memory` and the account.
    POPClient(home(), reporter, memory, account).Talk(channel);
    odd_replies.clear();
    // Checked in each conversation of each test: the usual password may appear neither in what the
    // channel has shown nor in the log.
    EXPECT_THAT(channel.shown + Log(), Not(HasSubstr("secret")));
    return channel.sent;
  }

  // Shared by all conversations of a test, so that a client can learn where an earlier one broke
  // off.
  BreakMemory memory;
  Channel::Result drop = Channel::Result::kClosed;
  MailboxAccount account{.host = "pop.example.com:1110", .user = "ann", .password = "secret"};
  std::string greeting = "+OK ready\r\n";
  std::vector<Letter> letters;
  std::function<void()> on_deletion;
  std::map<std::string, std::string> odd_replies;  // by command, or by its first four letters
};

TEST_F(PopClientTest, FilesWhatIsHardlyAMessage) {
  // In turn: no header, nothing at all, bare line feeds, a very long line, and doubled carriage
  // returns. In the third, a dot between bare line feeds doesn't end the text. In the fourth, the
  // dot follows 65535 other characters, so it isn't at the start of a line and must not end the
  // text either, though the line is broken there when it is filed.
  letters = {{"1", "no header at all\r\n"},
             {"2", ""},
             {"3", "Subject: bare\n\nfeeds\n.\nand more\r\n"},
             {"4", "\r\n" + std::string(65535, 'x') + ".\r\nrest\r\n"},
             {"5", "Subject: twice\r\r\n\r\r\nended\r\r\n"}};
  account.use_apop = true;  // the greeting has no time stamp
  EXPECT_THAT(Collect(), Contains("PASS secret"));
  // The empty letter is filed too, beginning with the Received line that is added here. In that
  // line the colon before the port has become a hyphen.
  EXPECT_THAT(InTrayTexts(),
              ElementsAre(EndsWith("no header at all\n"), StartsWith("Received: from pop.example.com-1110"),
                          EndsWith("bare\n\nfeeds\n.\nand more\n"), EndsWith("x\n.\nrest\n"),
                          EndsWith("Subject: twice\n\nended\n")));
  EXPECT_THAT(letters, IsEmpty());
}

TEST_F(PopClientTest, AnAccentedLoginLeavesInUtf8) {
  account.user = "j\xFCrg";
  account.password = "gr\xFCn";
  // The account holds one byte for the accented letter, FC, and the server gets two, C3 BC. The
  // APOP digest below must be taken over the UTF-8 password as well, after the time stamp from the
  // greeting.
  EXPECT_THAT(Collect(), testing::IsSupersetOf({"USER j\xC3\xBCrg", "PASS gr\xC3\xBCn"}));
  account.use_apop = true;
  greeting = "+OK <1@x>\r\n";
  EXPECT_THAT(Collect(), Contains("APOP j\xC3\xBCrg " + Md5Hex("<1@x>gr\xC3\xBCn")));
}

TEST_F(PopClientTest, EachMessageIsStoredBeforeItIsDeletedOnTheServer) {
  for (int i = 0; i < 120; ++i) letters.push_back({std::to_string(i), Plain(std::to_string(i))});
  std::size_t deletions = 0;
  // At the nth DELE at least n messages must be in the tray; more are allowed, as several may be
  // stored before the first is deleted. No undo journal may exist at that moment, or a crash could
  // still take back what the server is being told to delete.
  on_deletion = [&] {
    EXPECT_GE(InTray().size(), ++deletions);
    EXPECT_FALSE(core::PathExists(core::UndoJournal::PathFor(mail().GetFilePath())));
  };
  Collect();
  EXPECT_EQ(deletions, 120u);
  EXPECT_THAT(letters, IsEmpty());
}

TEST_F(PopClientTest, WhatTheDiskHasNoRoomForStaysOnTheServer) {
  // The seed is fixed, so each run has the same texts. 200 numbers of mostly ten digits make over
  // 2 KB a letter, so 120 letters come to well over the 130,000 bytes that a file may have below.
  std::mt19937 random(1);
  for (int i = 0; i < 120; ++i) {
    std::string text = Plain(std::to_string(i));
    for (int word = 0; word < 200; ++word) text += std::to_string(random()) + "\r\n";
    letters.push_back({std::to_string(i), text});
  }
  // Writing beyond the limit raises this signal, which by default ends the process. When it is
  // ignored, the write fails with an error that the store can report.
  std::signal(SIGXFSZ, SIG_IGN);
  rlimit usual{};
  ASSERT_EQ(getrlimit(RLIMIT_FSIZE, &usual), 0);
  // Only the soft limit is lowered, so the process may raise it again. That happens straight after
  // the conversation, before a check can end the test with the limit still in force.
  rlimit tight = usual;
  tight.rlim_cur = 130'000;
  ASSERT_EQ(setrlimit(RLIMIT_FSIZE, &tight), 0);
  Collect();
  ASSERT_EQ(setrlimit(RLIMIT_FSIZE, &usual), 0);
  EXPECT_THAT(TakeWarnings(), Not(IsEmpty()));
  const std::size_t filed = InTray().size();
  EXPECT_GT(filed, 50u);
  EXPECT_LT(filed, 120u);
  // Each letter is in one place: what wasn't filed is still on the server, and nothing that was
  // filed is.
  EXPECT_THAT(letters, SizeIs(120 - filed));
  EXPECT_THAT(Failure(Service::kMailIn), Not(IsEmpty()));
  // With the limit gone, the next conversation brings the rest. Exactly 120 shows that none was
  // lost and none came twice.
  Collect();
  EXPECT_THAT(InTray(), SizeIs(120));
  EXPECT_THAT(letters, IsEmpty());
  EXPECT_THAT(Check(), IsEmpty());
}

TEST_F(PopClientTest, OneLetterThatCantBeStoredKeepsNoOtherOnTheServer) {
  using namespace std::string_literals;
  constexpr std::uint8_t kSubjectRule = 4;
  constexpr std::uint16_t kOther = 2;
  ASSERT_TRUE(RefreshTables(home()));
  SeatLists seats = *home().seats->lists();
  seats.users.push_back({kOther, "ben", "", 0});
  home().seats->Replace(seats);
  // Together with the box's tags, an item in it is too long.
  std::vector<std::uint32_t> tags(4000);
  // Tags 1 to 4000, all different.
  std::iota(tags.begin(), tags.end(), 1);
  // The order counts: Ben's boxes must exist before one of them can get the tags, and the rule
  // then sends there what has "Poison" in its subject. The rule's text contains zero bytes, so it
  // needs the suffix s; as a plain literal it would end at the first of them.
  ASSERT_TRUE(mail().EnsureSeatBoxes(kOther) &&
              mail().UpdateBox(mail().GetSeatBoxes(kOther)->front().id, {.tags = tags}) &&
              mail().ReplaceRules(RuleSink::kRouteing, 0, {{kSubjectRule, 0, 0, "\1\0\2\0Poison"s}}));
  for (const LeaveMode mode : {LeaveMode::kDelete, LeaveMode::kKeep}) {
    account.leave_mode = mode;
    letters.clear();
    // The size of the tray goes into the id, so the second mode doesn't meet the ids of the first:
    // a0, Poison0 and b0, then a2, Poison2 and b2.
    for (const std::string subject : {"a", "Poison", "b"})
      letters.push_back(
          {subject + std::to_string(InTray().size()), "From: Eve <eve@example.net>\r\n" + Plain(subject)});
    const std::size_t filed = InTray().size();
    for (int collection = 0; collection < 2; ++collection) {
      Collect();
      // The two others are filed in the first collection and don't come again in the second. The
      // letter that can't be stored remains on the server in either mode, and the failure names
      // its sender each time.
      EXPECT_THAT(InTray(), SizeIs(filed + 2));
      EXPECT_THAT(letters, SizeIs(mode == LeaveMode::kKeep ? 3 : 1));
      EXPECT_THAT(Failure(Service::kMailIn), HasSubstr("From: Eve"));
    }
    // Two collections met the same letter, but there is one warning for both.
    EXPECT_THAT(TakeWarnings(), ElementsAre(HasSubstr("From: Eve")));
  }
}

TEST_F(PopClientTest, TellsOnceOfEachThingThatIsDamaged) {
  account.leave_mode = LeaveMode::kKeep;
  letters = {{"x1", Plain("a")}, {"x2", Plain("b")}};
  Collect();
  StoredRecord item;
  // Taking away the item's record while its message remains is the damage. The bytes are kept in
  // `item` so that it can be mended later.
  ASSERT_EQ(mail().FindItem(InTray().at(0).message, 1, item), Found::kFound);
  ASSERT_TRUE(mail().DeleteRecord(item.number));
  // It is met at the beginning of a collection, and when its letter has gone from the server, at the end.
  Collect();
  EXPECT_THAT(TakeWarnings(), SizeIs(1));
  Collect();
  letters.erase(letters.begin());
  Collect();
  EXPECT_THAT(TakeWarnings(), IsEmpty());
  // Once it has been mended, the next fault is a new one.
  EXPECT_EQ(mail().AddRecordData(item.bytes), item.number);
  // A collection has to find the store sound in between; only then does the same damage count as
  // new below.
  Collect();
  ASSERT_TRUE(mail().DeleteRecord(item.number));
  Collect();
  EXPECT_THAT(TakeWarnings(), SizeIs(1));
  EXPECT_EQ(mail().AddRecordData(item.bytes), item.number);
}

// Breaks the conversation in the middle of a text, at a deletion, at the end and at a reply, with
// and without unique ids. The first collection of each case fails, and the second, without the
// break, must bring all letters in once and clear the server.
TEST_F(PopClientTest, AfterADropEachMessageIsThereOnce) {
  std::size_t filed = 0;
  for (const bool has_uidl : {true, false}) {
    for (const auto& [command, reply] : {std::pair{"RETR 2", "+OK\r\nSubject: b\r\n\r\nTe<drop>"},
                                         {"DELE 2", "<drop>"},
                                         {"QUIT", "<drop>"},
                                         {"RETR 3", ""}}) {
      letters.clear();
      for (int i = 0; i < 3; ++i, ++filed) letters.push_back({std::to_string(filed), Plain(std::to_string(filed))});
      odd_replies = {{command, reply}};
      for (const bool fails : {true, false}) {
        // Needed before both collections, since Collect() clears the odd replies. The break itself
        // is set only once, so it is gone for the second.
        if (!has_uidl) odd_replies["UIDL"] = "-ERR\r\n";
        Collect();
        EXPECT_EQ(Failure(Service::kMailIn).empty(), !fails) << command;
      }
      // The letter that broke off after "Te" must not be filed as it stood: each text in the tray
      // has its "Text of". `filed` runs on through the eight cases, from 3 up to 24.
      EXPECT_THAT(InTrayTexts(), AllOf(SizeIs(filed), testing::Each(HasSubstr("Text of")))) << command;
      EXPECT_THAT(letters, IsEmpty());
    }
  }
}

TEST_F(PopClientTest, WhatIsDeletedHereAfterADropDoesNotComeBack) {
  const auto empty_basket = [this] {
    for (const MailBase::UserMessage& item : InTray()) Waste(item);
    return mail().EmptyWasteBasket(1, {})->deleted;
  };
  letters = {{"1", Plain("a")}, {"2", Plain("b")}, {"3", Plain("c")}};
  // All three letters are on disk, but the server never saw QUIT and keeps them.
  odd_replies = {{"QUIT", "<drop>"}};
  Collect();
  // Nothing may be forgotten yet: as long as a letter may be on the server, the message in the
  // basket is what shows that it was here before.
  EXPECT_EQ(empty_basket(), 0u);
  // Id 2 now belongs to another letter. The id alone would have it deleted unread, so its header
  // has to be compared.
  letters[1].text = Plain("new under an old id");
  letters.push_back({"4", Plain("damaged")});
  odd_replies = {{"RETR 4", "-ERR\r\n"}, {"DELE 3", "-ERR\r\n"}};
  EXPECT_THAT(Collect(), AllOf(Not(Contains("RETR 1")), Contains("RETR 2")));
  EXPECT_THAT(InTrayTexts(), ElementsAre(HasSubstr("Text of new")));
  // Letter 3, whose deletion was refused, and letter 4, which couldn't be fetched.
  EXPECT_THAT(letters, SizeIs(2));
  EXPECT_EQ(empty_basket(), 3u);  // all but the one that is still on the server
}

// Its group tells that the letter is there, but not a newsgroup, where strangers write.
TEST_F(PopClientTest, AMailingListsLetterIsThereOnceAndAnArticleHidesNoLetter) {
  using namespace std::string_literals;
  // The rule turns what is written to this list into articles. Its text has zero bytes in it, too,
  // hence the suffix s.
  ASSERT_TRUE(mail().ReplaceRules(RuleSink::kMailingLists, 0, {{5, 0, 0, "\0cooks\0example.org\0\0"s}}) &&
              mail().RefreshRules(*home().rules) != Refreshed::kFailed);
  letters = {{"1", "To: cooks@example.org\r\nMessage-ID: <soup@example.net>\r\n\r\nSoup\r\n"}};
  // The first conversation breaks off at the deletion, so the letter is offered again. "none" is
  // no command, so the second runs undisturbed and has to know the letter from its article, as the
  // mail base has no message with its id.
  for (const char* command : {"DELE 1", "none"}) {
    odd_replies = {{command, "<drop>"}};
    Collect();
    EXPECT_THAT(Article("<soup@example.net>"), HasSubstr("Soup"));
    EXPECT_EQ(mail().FindByMessageId("<soup@example.net>")->number, 0u);
  }
  EXPECT_THAT(letters, IsEmpty());

  Subscribe("rec.food");
  const MailboxNames names(account.user, account.host);
  // The article carries a Received line with the very key that letter 2 has in this mailbox, and
  // the same Message-ID as well. Since it is in a newsgroup, neither may count as proof that the
  // letter was collected.
  Texts lines =
      ReceivedLine{names.host(), "example.com", "POP3", names.KeyOf("2"), "<" + names.mailbox() + ">"}.ToLines();
  lines.insert(lines.end(), {"Newsgroups: rec.food", "From: eve@example.net", "Message-ID: <private@example.net>"});
  message::MessageHeader article(true);
  article.ParseHeaders(lines);
  message::TextBlocks body;
  ASSERT_NE(
      home().news_spool->FileArticle({&article, {.header = lines, .has_empty_line = true, .body = &body}})->message,
      0u);
  letters = {{"2", "To: ann@example.com\r\nMessage-ID: <private@example.net>\r\n\r\nPrivate\r\n"}};
  Collect();
  EXPECT_THAT(InTrayTexts(), ElementsAre(EndsWith("Private\n")));
}

TEST_F(PopClientTest, ANewMessageMayHaveTheIdOfADeletedOne) {
  std::size_t filed = 0;
  // An empty string means that TOP works; otherwise it is refused in each conversation, and the
  // header has to be had in another way.
  for (const char* top_reply : {"", "-ERR\r\n"}) {
    for (const LeaveMode mode : {LeaveMode::kDelete, LeaveMode::kKeep}) {
      account.leave_mode = mode;
      for (int i = 0; i < 3; ++i) {
        const std::string subject = std::to_string(++filed);
        letters = {{"1", Plain(subject)}};
        // The first collection must bring the new letter although its id is that of a message in
        // the basket. The second must not bring it again where it is kept on the server.
        for (int collection = 0; collection < 2; ++collection) {
          if (*top_reply) odd_replies["TOP "] = top_reply;
          Collect();
          EXPECT_THAT(letters, SizeIs(mode == LeaveMode::kKeep ? 1 : 0)) << subject;
          ASSERT_TRUE(mail().EmptyWasteBasket(1, {}));
        }
        EXPECT_THAT(InTrayTexts(), AllOf(SizeIs(1), Contains(HasSubstr("Text of " + subject))));
        Waste(InTray().at(0));
      }
    }
  }
}

TEST_F(PopClientTest, KeptMailMayBeElsewhereForAWhile) {
  account.leave_mode = LeaveMode::kKeep;
  const std::vector<Letter> kept = letters = {{"x1", Plain("a")}, {"x2", Plain("b")}};
  Collect();
  letters.clear();
  Collect();
  letters = kept;
  Collect();
  EXPECT_THAT(letters, SizeIs(2));
  // One collection after the return may compare headers; by the next, the ids must be enough
  // again.
  EXPECT_THAT(Collect(), Not(Contains(StartsWith("TOP"))));
  EXPECT_THAT(InTray(), SizeIs(2));
  // In this mode a letter leaves the server once its message is deleted here.
  Waste(InTray().at(0));
  Collect();
  EXPECT_THAT(letters, SizeIs(1));
}

TEST_F(PopClientTest, KeptSectionsStayAsLongAsTheLetterThatTheyMake) {
  account.leave_mode = LeaveMode::kKeep;
  // Two sections of one message. The subject of the whole is in the body of the first, so the
  // joined letter has the header "Subject: Whole" and both texts.
  for (const char* number : {"1", "2"})
    letters.push_back(
        {std::string("s") + number,
         "From: eve@example.net\r\nTo: ann@example.com\r\nContent-Type: message/partial; id=\"x@y\"; total=2; "
         "number=" +
             std::string(number) + "\r\n\r\n" + (*number == '1' ? "Subject: Whole\r\n\r\n" : "") + "Text " + number +
             "\r\n"});
  for (int collection = 0; collection < 3; ++collection) {
    Collect();
    EXPECT_THAT(letters, SizeIs(2));
    EXPECT_THAT(InTrayTexts(), ElementsAre(EndsWith("Text 1\nText 2\n")));
    EXPECT_THAT(mail().EmptyWasteBasket(1, {})->mirrored, IsEmpty());
    EXPECT_THAT(Check(), IsEmpty());
  }
  // The mailbox may be elsewhere for a while.
  std::vector<Letter> kept = std::exchange(letters, {});
  Collect();
  letters = std::move(kept);
  Collect();
  EXPECT_THAT(InTray(), SizeIs(1));
  // A section isn't in the tray itself, but its key must still be found while the joined letter
  // exists. Otherwise it would count as new in the next collection.
  const std::string key = MailboxNames(account.user, account.host).KeyOf("s1");
  EXPECT_NE(mail().FindByMessageId(key)->number, 0u);
  Waste(InTray().at(0));
  // Deleting the joined letter takes both sections off the server, and then their keys aren't
  // needed any more.
  Collect();
  EXPECT_THAT(letters, IsEmpty());
  EXPECT_EQ(mail().FindByMessageId(key)->number, 0u);
}

TEST_F(PopClientTest, WhatAnotherProgramHasCollectedHereLeavesNothing) {
  for (const LeaveMode mode : {LeaveMode::kKeep, LeaveMode::kDelete}) {
    account.leave_mode = mode;
    letters = {{"a1", Plain("a")}};
    odd_replies = {{"QUIT", "<drop>"}};
    Collect();
    // Takes the user's copy away directly, not by way of the basket. The key has to stay until the
    // letter has left the server, or the letter would be fetched again.
    ASSERT_TRUE(mail().RemoveUserCopy(InTray().at(0), 1));
    const std::string key = MailboxNames(account.user, account.host).KeyOf("a1");
    EXPECT_NE(mail().FindByMessageId(key)->number, 0u);
    Collect();
    EXPECT_THAT(letters, IsEmpty());
    EXPECT_THAT(InTray(), IsEmpty());
    EXPECT_EQ(mail().FindByMessageId(key)->number, 0u);
  }
}

TEST_F(PopClientTest, AServerMayGiveNumbersForIds) {
  account.leave_mode = LeaveMode::kKeep;
  const auto add = [&](const std::string& subject) { letters.push_back({kNumber, Plain(subject)}); };
  Texts subjects{"a", "b", "c", "d", "e"};
  for (const std::string& subject : subjects) add(subject);
  // Compares the tray with `subjects` in any order; a line break after each subject makes it match
  // as a whole. Note the two names: collect() checks, Collect() only collects.
  const auto collect = [&] {
    Collect();
    std::vector<testing::Matcher<std::string>> texts;
    for (const std::string& subject : subjects) texts.push_back(HasSubstr("Text of " + subject + "\n"));
    EXPECT_THAT(InTrayTexts(), testing::UnorderedElementsAreArray(texts));
  };
  collect();
  // One is deleted here, and perhaps forgotten, then another one arrives.
  for (const bool empties_basket : {false, true}) {
    // When a goes, b moves from number 2 to 1 and so takes over a's id. The new arrival then gets
    // number 5, which was e's.
    Waste(InTray().at(0));
    subjects.erase(subjects.begin());
    collect();
    EXPECT_THAT(letters, SizeIs(subjects.size()));
    ASSERT_TRUE(!empties_basket || mail().EmptyWasteBasket(1, {}));
    subjects.push_back(empties_basket ? "f" : "g");
    add(subjects.back());
    collect();
    EXPECT_THAT(letters, SizeIs(subjects.size()));
  }
  // Another computer deletes one before the next arrives, so that the mailbox is as long as before. Whatever the server
  // refuses for once or for good, none is missed, and none comes twice.
  std::size_t deleted_elsewhere = 0;
  for (const Texts& refused : {Texts{}, {"TOP 2 0"}, {"TOP 5 0"}, {"TOP "}, {"TOP 5 0", "RETR 5"}}) {
    // The letter behind the first goes and a new one comes, so there are five as before and the
    // count shows no change. What was deleted elsewhere remains in the tray here, so `subjects`
    // grows while `letters` doesn't.
    letters.erase(letters.begin() + 1);
    ++deleted_elsewhere;
    subjects.push_back(std::string(1, static_cast<char>('h' + deleted_elsewhere)));
    add(subjects.back());
    for (const std::string& command : refused) odd_replies[command] = "-ERR busy\r\n";
    // The refusals count for this conversation only. What it missed because of them must have come
    // by the end of the next.
    Collect();
    collect();
    EXPECT_THAT(letters, SizeIs(subjects.size() - deleted_elsewhere));
  }
  // Two have gone, and none has come.
  letters.erase(letters.begin(), letters.begin() + 2);
  // The last of the three that remain is number 3, and just its header is refused.
  odd_replies = {{"TOP 3 0", "-ERR busy\r\n"}};
  collect();
  subjects.push_back("z");
  add(subjects.back());
  collect();
}

TEST_F(PopClientTest, ANumberThatIsAnIdMayBelongToTheNextMessageSoon) {
  account.leave_mode = LeaveMode::kKeep;
  for (const char* subject : {"a", "b", "c", "d"}) letters.push_back({kNumber, Plain(subject)});
  Collect();
  // When c has left the server, d has number 3, the id under which c is known here. d must neither
  // be taken for the deleted c nor come a second time, even after c is forgotten.
  Waste(InTray().at(2));
  Collect();
  EXPECT_EQ(mail().EmptyWasteBasket(1, {})->deleted, 1u);
  for (int collection = 0; collection < 2; ++collection) {
    Collect();
    EXPECT_THAT(InTrayTexts(), ElementsAre(HasSubstr("of a"), HasSubstr("of b"), HasSubstr("of d")));
  }
}

TEST_F(PopClientTest, KeptMailThatIsToLeaveTheServerDoesNotComeAgain) {
  constexpr int kCollections = 4;
  std::size_t filed = 0;
  for (const bool has_ids : {false, true}) {
    for (const int refusals : {0, 1, kCollections}) {
      account.leave_mode = LeaveMode::kKeep;
      // A new login for each case, so that nothing from the cases before is known in this mailbox.
      account.user = "ann" + std::to_string(filed);
      letters.clear();
      const auto add = [&] {
        const std::string subject = std::to_string(filed++);
        letters.push_back({has_ids ? "x" + subject : kNumber, Plain(subject)});
      };
      for (int i = 0; i < 3; ++i) add();
      Collect();
      Waste(InTray().back());
      const std::size_t kept = InTray().size();
      // Another computer deletes one before the next arrives.
      letters.erase(letters.begin());
      add();
      account.leave_mode = LeaveMode::kDelete;
      for (int collection = 0; collection < kCollections; ++collection) {
        // With 1, the ids are refused in the first collection only; with 4, in all of them.
        if (collection < refusals) odd_replies["UIDL"] = "-ERR\r\n";
        Collect();
      }
      // A server that refuses its ids for good keeps no new mail back.
      EXPECT_THAT(letters, IsEmpty());
      EXPECT_THAT(InTrayTexts(), Contains(HasSubstr("Text of " + std::to_string(filed - 1) + "\n")));
      // Only the new letter may have been added. If the ids are refused for good, kept mail may
      // come once more, as getting new mail in goes before that.
      EXPECT_TRUE(InTray().size() == kept + 1 || refusals == kCollections) << has_ids << refusals;
    }
  }
}

TEST_F(PopClientTest, KnowsKeptMailAgainWhateverItsNames) {
  account.leave_mode = LeaveMode::kKeep;
  std::size_t filed = 0;
  // The first two differ only in the port, yet are two mailboxes: the same ids must be fetched
  // anew. The others have characters in login or host that don't fit into an address as they are.
  for (const auto& [user, server] : {std::pair{"ann", "127.0.0.1:1110"},
                                     {"ann", "127.0.0.1:1111"},
                                     {"ann@example.com", "localhost"},
                                     {"a..b\xE4", "[10.0.0.1]"},
                                     {"dom\\ann", "odd_(host)."}}) {
    account.user = user;
    account.host = server;
    // The last two ids have 300 characters in common and differ in the one after, so a key that
    // only took the beginning would mix them up.
    letters.clear();
    for (const std::string& id :
         Texts{"1", "a.b", "\"\\<>", "\xFF", std::string(300, 'x') + "1", std::string(300, 'x') + "2"})
      letters.push_back({id, Plain(std::to_string(++filed))});
    Collect();
    // Nothing but login, count and ids: a letter that is known again costs no header, size or
    // text.
    EXPECT_THAT(Collect(), ElementsAre(StartsWith("USER"), StartsWith("PASS"), "STAT", "UIDL", "QUIT")) << user;
    EXPECT_THAT(InTray(), SizeIs(filed)) << user;
  }
}

TEST_F(PopClientTest, KnowsKeptMailAgainUnderAnotherServersNameAndLogin) {
  account.leave_mode = LeaveMode::kKeep;
  letters = {{"id1", Plain("a")}, {"id2", Plain("b")}};
  Collect();
  // The old host's name goes into `known_host` as the new one takes its place. The first header
  // shows that id1 still means the same letter, after which id2 needs no comparing.
  account.known_host = std::exchange(account.host, "127.0.0.1:1110");
  letters.push_back({"id3", Plain("c")});
  EXPECT_THAT(Collect(), AllOf(Contains("TOP 1 0"), Not(Contains("TOP 2 0")), Contains("RETR 3")));
  EXPECT_THAT(InTray(), SizeIs(3));
  account.known_user = std::exchange(account.user, "ann@example.com");
  EXPECT_THAT(Collect(), AllOf(Contains("USER ann@example.com"), Contains("TOP 1 0"), Not(Contains("RETR 1"))));
  // Quite another server may have given out the same ids.
  letters = {{"id1", Plain("d")}, {"id2", Plain("b")}};
  Collect();
  // Only d is new. Its id was known, but its header was not.
  EXPECT_THAT(InTrayTexts(), AllOf(SizeIs(4), Contains(HasSubstr("Text of d"))));
  EXPECT_THAT(letters, SizeIs(2));
}

TEST_F(PopClientTest, DevicesSendSeveralMessagesWithOneHeader) {
  const auto alarm = [](const std::string& minute, const std::string& text) {
    return "Received: from ups by mx.example.com; Sun, 27 Dec 2026 10:0" + minute +
           ":00 +0000\r\nFrom: ups@example.com\r\nTo: ann@example.com\r\nSubject: Alarm\r\n\r\n" + text + "\r\n";
  };
  // All have id 1. The first three differ in the minute of their Received line. The last two have
  // the same header and no unique ids, so only "Fire" and "Smoke" tell them apart; deleting by
  // header alone would lose the last.
  struct {
    const char *uidl, *minute, *text;
  } cases[] = {{"", "1", "Battery low"},
               {"", "2", "Fire"},
               {"", "3", "Flood"},
               {"-ERR\r\n", "4", "Fire"},
               {"-ERR\r\n", "4", "Smoke"}};
  for (const auto& [uidl, minute, text] : cases) {
    if (*uidl) odd_replies["UIDL"] = uidl;
    letters = {{"1", alarm(minute, text)}};
    Collect();
    EXPECT_THAT(InTrayTexts().back(), EndsWith(std::string(text) + "\n"));
  }
  EXPECT_THAT(InTray(), SizeIs(std::size(cases)));
}

TEST_F(PopClientTest, KeepsMailOnAServerWithoutUidlOrTop) {
  account.leave_mode = LeaveMode::kKeep;
  // The two letters b are the same to the last byte, and still both must be filed, and neither
  // twice.
  letters = {{"", Plain("a")}, {"", Plain("b")}, {"", Plain("b")}};
  for (const bool has_top : {true, true, false}) {
    odd_replies = {{"UIDL", "-ERR\r\n"}};
    if (!has_top) odd_replies["TOP "] = "-ERR\r\n";
    Collect();
    // Some servers note in the header that a letter has been read. The added line must not make a
    // known letter look new.
    letters[0].text.insert(0, "Status: RO\r\n");
    EXPECT_THAT(InTray(), SizeIs(3));
    EXPECT_THAT(letters, SizeIs(3));
  }
}

TEST_F(PopClientTest, KeptMailDoesNotComeAgainWhenTheServerRefusesItsIdsOnce) {
  account.leave_mode = LeaveMode::kKeep;
  letters = {{"x1", Plain("a")}, {"x2", Plain("b")}};
  Collect();
  letters.push_back({"x3", Plain("c")});
  odd_replies = {{"UIDL", "-ERR [SYS/TEMP] try later\r\n"}};
  Collect();
  // The refusal is reported as a failure, even though it hindered this one collection only.
  EXPECT_THAT(Failure(Service::kMailIn), HasSubstr("try later"));
  Collect();
  EXPECT_THAT(InTrayTexts(), ElementsAre(HasSubstr("of a"), HasSubstr("of b"), HasSubstr("of c")));
}

TEST_F(PopClientTest, NewMailComesThoughTheServerHasGivenUpItsIds) {
  account.leave_mode = LeaveMode::kKeep;
  letters = {{"x1", Plain("a")}, {"x2", Plain("b")}};
  Collect();
  Waste(InTray().front());
  for (const char* subject : {"c", "d"}) {
    letters.push_back({"", Plain(subject)});
    // Five refusals in a row for each new letter: by the last of them it must have come, and b
    // must not have come again.
    for (int collection = 0; collection < 5; ++collection) {
      odd_replies = {{"UIDL", "-ERR\r\n"}};
      Collect();
    }
  }
  EXPECT_THAT(InTrayTexts(), ElementsAre(HasSubstr("of b"), HasSubstr("of c"), HasSubstr("of d")));
  EXPECT_THAT(letters, SizeIs(3)) << "What was deleted here leaves the server.";
}

TEST_F(PopClientTest, OneBadMessageOrListingLineHoldsNothingUp) {
  letters = {{"1", Plain("a")}, {"2", Plain("b")}, {"3", Plain("c")}};
  // Numbers 0 and 4 lie outside the mailbox of three, the next one doesn't fit into 32 bits, and
  // one line has no number. Letter 1 gets no id, and 2 and 3 share one; both of them are filed
  // nevertheless, the second with a remark that it is a duplicate.
  odd_replies = {{"RETR 1", "-ERR damaged\r\n"},
                 {"UIDL", "+OK\r\n0 x\r\n4 y\r\n99999999999 z\r\nrubbish\r\n2 s\r\n3 s\r\n.\r\n"}};
  Collect();
  EXPECT_THAT(InTrayTexts(),
              ElementsAre(HasSubstr("Text of b"), AllOf(HasSubstr("(duplicate)"), HasSubstr("Text of c"))));
  EXPECT_THAT(letters, SizeIs(1));
  EXPECT_THAT(Failure(Service::kMailIn), HasSubstr("damaged"));
}

TEST_F(PopClientTest, AMessageThatNeverArrivesWholeHoldsNothingUp) {
  std::size_t filed = 0;
  for (const Channel::Result end : {Channel::Result::kClosed, Channel::Result::kStopped}) {
    drop = end;
    for (int i = 0; i < 4; ++i, ++filed) letters.push_back({std::to_string(filed), Plain(std::to_string(filed))});
    for (int collection = 0; collection < 2; ++collection) {
      // Both conversations break at letter 2. If the second went through the letters just as the
      // first did, it would stop there too, and the letters behind would never come.
      odd_replies = {{"RETR 2", "+OK\r\nSubject: b\r\n\r\nTe<drop>"}};
      Collect();
    }
    EXPECT_THAT(InTray(), SizeIs(filed - 1));
    Collect();
    EXPECT_THAT(letters, IsEmpty());
    EXPECT_THAT(InTrayTexts(), AllOf(SizeIs(filed), testing::Each(HasSubstr("Text of"))));
  }
}

TEST_F(PopClientTest, AHeaderLineOfAnyLengthStaysOneField) {
  std::string to = "ann@example.com";
  // Makes one line of about 119,000 bytes, which is longer than the 65535 at which a body line is
  // broken. A break inside the field would cost or spoil recipients.
  for (int i = 0; i < 5000; ++i) to += ", friend" + std::to_string(i) + "@example.net";
  letters = {{"1", "To: " + to + "\r\nSubject: Party\r\n\r\nText\r\n"}};
  Collect();
  Texts lines;
  std::string text = InTrayTexts().at(0);
  while (!text.empty()) lines.push_back(core::CutToken(text, '\n'));
  message::MessageHeader header;
  header.ParseHeaders(lines);
  EXPECT_EQ(header.to.size(), 5001u);
  EXPECT_EQ(header.to.back().address, "friend4999@example.net");
  EXPECT_EQ(header.subject, "Party");
}

TEST_F(PopClientTest, RulesForRecipientsSpareWhatMayBeForOthers) {
  constexpr std::uint8_t kName = 2, kNoEmailName = 6, kAddress = 7;
  // The entries here refuse, as they have 0 in the second place; an entry with 1 there lets a
  // message in.
  ASSERT_TRUE(mail().ReplaceRulePages(
      true, {{kNoEmailName, 0, 0, ""}, {kName, 0, 0, "sales"}, {kAddress, 0, 0, "old@example.com"}}));
  const auto to = [](const std::string& recipients) {
    return "To: " + recipients + "\r\nSubject: " + recipients + "\r\n\r\nHello\r\n";
  };
  // Each of these has a recipient whom the rules don't refuse. "sales" is refused at example.com
  // but not at example.org.
  const Texts wanted{
      "bob@example.org, ann@example.com",   "birds@lists.example.org", "neighbour@example.com",
      "sales@example.com, ann@example.com", "sales@example.org",       "ann@example.org, sales@example.com"};
  letters = {{"1", to("sales@example.com")}, {"2", to("sales@example.com, old@example.com")}};
  for (const std::string& recipients : wanted) letters.push_back({recipients, to(recipients)});
  // Both name Ann as a recipient in what the servers added, although the To line has only sales.
  // She may have got a blind copy, so the letter must come in.
  const std::string noted = "X-Original-To: ann@example.com\r\nReceived: from a by b; 15 Dec 1998 10:00 GMT\r\n";
  const std::string relayed =
      "Received: from a by b for <ann@example.org>; 15 Dec 1998 10:00 GMT\r\n"
      "Received: from c by a for <ann@example.com>; 15 Dec 1998 10:00 GMT\r\n";
  for (const std::string& relays : {noted, relayed}) letters.push_back({relays, relays + to("sales@example.com")});
  EXPECT_THAT(Collect(), AllOf(Not(Contains("RETR 1")), Not(Contains("RETR 2"))));
  std::vector<testing::Matcher<std::string>> subjects;
  for (const std::string& recipients : wanted) subjects.push_back(HasSubstr("Subject: " + recipients + "\n"));
  for (int blind_copy = 0; blind_copy < 2; ++blind_copy)
    subjects.emplace_back(HasSubstr("Subject: sales@example.com\n"));
  EXPECT_THAT(InTrayTexts(), testing::ElementsAreArray(subjects));
}

TEST_F(PopClientTest, MailInAUsersOwnMailboxCountsAsHis) {
  constexpr std::uint8_t kName = 2;
  // The first entry lets Ann's mail in, the second refuses all other names.
  ASSERT_TRUE(mail().ReplaceRulePages(true, {{kName, 1, 0, "ann"}, {kName, 0, 0, "*"}}));
  letters = {{"1", "To: ann@example.org\r\nSubject: 1\r\n\r\nHello\r\n"}, {"2", Plain("2")}};
  Collect();
  EXPECT_THAT(InTrayTexts(), testing::SizeIs(2));
  letters = {{"3", "To: sales@example.com\r\nSubject: 3\r\n\r\nHello\r\n"}};
  Collect();
  EXPECT_THAT(InTrayTexts(), testing::SizeIs(2));
  // Ben has his copy in a mailbox of his own, so this one is for Ann.
  account.user = "ann@example.com";
  // As Ben is listed with a mailbox of his own, his name in the To line explains nothing here, and
  // the letter is filed in spite of the rule for "*".
  account.all_users = {"ann@example.com", "ben@example.com"};
  letters = {{"4", "To: sales@example.com, ben@example.com\r\nSubject: 4\r\n\r\nHello\r\n"}};
  Collect();
  EXPECT_THAT(InTrayTexts(), testing::SizeIs(3));
}

// Nobody knows whom it is for.
TEST_F(PopClientTest, ARuleForAllRecipientsSparesWhatNamesNone) {
  constexpr std::uint8_t kName = 2, kAddress = 7;
  ASSERT_TRUE(mail().ReplaceRulePages(true, {{kName, 1, 0, "ann"}, {kAddress, 0, 0, "*"}}));
  account.user = "family";
  letters = {{"1", "To: readers@example.net\r\nSubject: 1\r\n\r\nHello\r\n"},
             {"2", "To: sales@example.com\r\nSubject: 2\r\n\r\nHello\r\n"}};
  Collect();
  EXPECT_THAT(InTrayTexts(), ElementsAre(HasSubstr("Subject: 1")));
}

TEST_F(PopClientTest, RulesRefuseBeforeTheTextIsFetched) {
  constexpr std::uint8_t kSizeRule = 10;
  ASSERT_TRUE(mail().ReplaceRulePages(false, {{kSizeRule, 0, 0, "5000"}}));
  std::string largest = Plain("b");
  // Fills the letter up to exactly 5000 bytes: Plain("b") has 46, then come 4952 times x and a
  // line break. That is still allowed, so the limit itself isn't refused.
  largest += std::string(5000 - largest.size() - 2, 'x') + "\r\n";
  letters = {{"1", Plain("a") + std::string(6000, 'x') + "\r\n"}, {"2", largest}};
  EXPECT_THAT(Collect(), AllOf(Not(Contains("RETR 1")), Contains("DELE 1"), Contains("TOP 2 0")));
  EXPECT_THAT(InTrayTexts(), ElementsAre(HasSubstr("Text of b")));

  letters = {{"3", Plain("c")}};
  // The list says 9000 and the header can't be had. The announced size must not be enough to
  // refuse the letter; its real size is far below the limit.
  odd_replies = {{"LIST", "+OK\r\n1 9000\r\n.\r\n"}, {"TOP ", "-ERR\r\n"}};
  Collect();
  EXPECT_THAT(InTrayTexts(), Contains(HasSubstr("Text of c")));
}

TEST_F(PopClientTest, NoRuleRefusesAMessageBeforeItsTextIsAsked) {
  constexpr std::uint8_t kSubjectRule = 4, kExpression = 5, kBodyRule = 9;
  // By its subject, letter a would be refused on the header alone, but an earlier entry about the
  // body lets it in, so the client has to fetch the text before it decides. The last entry refuses
  // what doesn't match, which is only c.
  ASSERT_TRUE(mail().ReplaceRulePages(
      false, {{kBodyRule, 1, 0, "Text of a"}, {kSubjectRule, 0, 0, "a"}, {kExpression, 0, 0, "!/Text of [ab]/b"}}));
  for (const char* subject : {"a", "b", "c"}) letters.push_back({subject, Plain(subject)});
  Collect();
  EXPECT_THAT(InTrayTexts(), ElementsAre(HasSubstr("Text of a"), HasSubstr("Text of b")));
}

TEST_F(PopClientTest, ARuleFromTheMiddleOfACollectionCountsForTheRest) {
  constexpr std::uint8_t kSubjectRule = 4;
  for (int i = 100; i < 160; ++i) letters.push_back({std::to_string(i), Plain(std::to_string(i))});
  std::uint32_t box = 0;
  on_deletion = [&] {
    // Makes the box and its rule once, at the first deletion.
    if (box != 0) return;
    box = mail().CreateBox("School", 1).value().id;
    ASSERT_TRUE(mail().ReplaceRules(box, 1, {{kSubjectRule, 1, 0, "159"}}));
  };
  Collect();
  ASSERT_THAT(InTray(), SizeIs(60));
  // The rule came when some letters were already on disk. Letter 159 is the last of the 60, and it
  // must be in the new box.
  EXPECT_EQ(std::ranges::count(InTray(), box, &MailBase::UserMessage::box), 1);
}

// Whoever wrote to a user of the same household may have deleted the message since.
TEST_F(PopClientTest, FilesWhatWasWrittenHereAndIsGone) {
  // The Message-ID is of the kind that is made here, but the mail base has no such message. The
  // look of the id must not be taken for proof that the letter is there.
  letters = {{"1", "Message-ID: " + NewMessageId(1, "example.com") + "\r\n" + Plain("a")}};
  Collect();
  EXPECT_THAT(InTrayTexts(), ElementsAre(HasSubstr("Text of a")));
}

TEST_F(PopClientTest, AWholeTextReplacesItsBeginning) {
  account.leave_mode = LeaveMode::kHeaderFirst;
  letters = {{"1", Plain("a") + std::string(2000, 'x') + "\r\nThe end\r\n"}};
  // This reply is over 2000 bytes shorter than the size in LIST, which Answer() takes from the
  // whole letter.
  odd_replies = {{"RETR 1", "+OK\r\n" + Plain("a") + ".\r\n"}};
  Collect();
  const MailBase::UserMessage item = InTray().at(0);
  // Marking the message leads to the whole text being fetched, which then takes the place of the
  // beginning instead of standing beside it.
  ASSERT_TRUE(mail().SetItemFlags(ItemRecord::kMarkedNew, ItemRecord::kMarkedNew, item.message, 1, 1, item.box));
  Collect();
  EXPECT_THAT(InTrayTexts(), ElementsAre(EndsWith("The end\n")));
  EXPECT_THAT(Collect(), Not(Contains("RETR 1")));
  EXPECT_THAT(letters, SizeIs(1));
}

TEST_F(PopClientTest, AServerMayAnnounceALittleMoreThanItSends) {
  account.leave_mode = LeaveMode::kHeaderFirst;
  letters = {{"1", Plain("a")}};
  // Here 100 bytes are missing against the list, although the text is complete. So small a
  // difference must not count as a cut, or the marked letter would be fetched again in each
  // collection.
  odd_replies = {{"LIST", "+OK\r\n1 " + std::to_string(Plain("a").size() + 100) + "\r\n.\r\n"}};
  Collect();
  const MailBase::UserMessage item = InTray().at(0);
  ASSERT_TRUE(mail().SetItemFlags(ItemRecord::kMarkedNew, ItemRecord::kMarkedNew, item.message, 1, 1, item.box));
  EXPECT_THAT(Collect(), Not(Contains("RETR 1")));
}

}  // namespace
}  // namespace duvariv
