/*
 * Runs MailClient and OutgoingQueue together against a scripted SMTP server and checks what is
 * sent, reported and kept. A test writes messages, sets odd replies and calls Send, which scans
 * the out tray and talks to the hosts until none is due. Queue, settings and odd replies last from
 * one Send to the next, so a second call shows what the first left waiting, resting or finished.
 * The choice of scan matters: kAtOnce passes over the delays that kDue obeys.
 */
#include "duvariv/net/mail/mail_client.h"

#include <map>

#include "duvariv/net/mail/site.h"
#include "duvariv/net/testing/site_fixture.h"
#include "testkit/full_disk.h"

namespace duvariv {
namespace {

using namespace store;
using Scan = OutgoingQueue::Scan;

class MailClientTest : public SiteFixture {
 protected:
  // One scan, and a client for each host that is due. Returns the hosts, and all lines that were sent to them.
  Texts Send(Scan scan = Scan::kAtOnce) {
    Texts sent;
    EXPECT_TRUE(queue.ScanOutTray(settings, scan));
    // Hosts are picked anew after each round, because a failed conversation can make the same
    // host, or another, due again within one scan.
    for (std::vector<DeliveryHost> hosts; !(hosts = queue.PickHosts()).empty();) {
      for (const DeliveryHost& host : hosts) {
        bool in_text = false;
        std::size_t named = 0;
        ScriptedChannel channel(Reply(host.name, "220-two\r\n220 lines\r\n"), [&](const std::string& line) {
          // Within the text the server is silent unless the test has an odd reply for that very
          // line. The final dot goes on to the replies below.
          if (in_text && line != ".") return Reply(line, "");
          if (line == "." && before_taking) before_taking();
          if (line.starts_with("MAIL")) named = 0;
          // The count begins anew with MAIL and comes before the odd replies. With a limit of 2,
          // the third RCPT of a transaction gets 452 whatever the test has set for it.
          if (line.starts_with("RCPT") && ++named > most_recipients) return std::string("452 too many\r\n");
          const std::string reply = Reply(line, line == "DATA" ? "354 go on\r\n" : "250\r\n");
          // Only a 354 opens the text. The reply to the final dot closes it again, so that the
          // next MAIL is taken as a command.
          in_text = reply.starts_with("354");
          return reply;
        });
        MailClient(home(), reporter, queue, host, settings.timing).Talk(channel);
        queue.ReleaseHost(host, false);
        longest_timeout = std::max(longest_timeout, channel.longest_timeout);
        // The host's name comes first, so a conversation lost at the greeting still shows up as a
        // lone name.
        sent.push_back(host.name);
        sent.insert(sent.end(), channel.sent.begin(), channel.sent.end());
      }
    }
    EXPECT_TRUE(queue.Flush());
    const std::vector<StoredRecord> left = mail().ReadOutTray().value();
    // Whatever became of the conversations, an item that stays in the out tray must not be left
    // marked as held.
    for (const StoredRecord& record : left) EXPECT_FALSE(ItemRecord(record.bytes).Is(ItemRecord::kHeld));
    return sent;
  }

  std::string Reply(const std::string& line, const char* usual) {
    return odd_replies.contains(line) ? odd_replies[line] : usual;
  }

  SendSettings settings{.gateway = "gate"};
  std::size_t most_recipients = 100;  // that the server takes at a time
  OutgoingQueue queue{home(), reporter};
  std::map<std::string, std::string> odd_replies;  // by command; greetings by host
  std::function<void()> before_taking;             // is called when the server has a whole message
  Seconds longest_timeout{0};
};

TEST_F(MailClientTest, WaitsForThePostDelayAndTakesBareCodes) {
  // The local recipient gets no RCPT. Text lines that consist of a dot are sent as two, since a
  // single one would end the message.
  Write({"To: bob@example.net, ann@home.local"}, {".", "a\n.\nb"});
  EXPECT_THAT(Send(Scan::kDue), IsEmpty());
  EXPECT_THAT(Send(), ElementsAre("gate", "HELO example.com", "MAIL FROM:<ann@example.com>",
                                  "RCPT TO:<bob@example.net>", "DATA", StartsWith("To"), StartsWith("From"),
                                  StartsWith("Date"), StartsWith("Message"), "", "..", "a", "..", "b", ".", "QUIT"));
  EXPECT_THAT(Send(), IsEmpty());
}

TEST_F(MailClientTest, ACrashLeavesOneMessageInDoubt) {
  for (const char* name : {"a", "b", "c"}) Write({"To: " + std::string(name) + "@example.net"});
  std::vector<std::size_t> in_out_tray;
  // The count is taken before the server answers the dot. It falls 3, 2, 1 only if each message is
  // settled before the next one is begun.
  before_taking = [&] { in_out_tray.push_back(CountOutTray()); };
  Send();
  EXPECT_THAT(in_out_tray, ElementsAre(3, 2, 1));
}

TEST_F(MailClientTest, NothingMoreIsSentWhileResultsCannotBeStored) {
  Write({"To: a@example.net"});
  Write({"To: b@example.net"});
  ASSERT_TRUE(queue.ScanOutTray(settings, Scan::kAtOnce));
  const DeliveryHost host = queue.PickHosts().at(0);
  std::optional<FullDisk> disk;
  ScriptedChannel channel("220\r\n", [&](const std::string& line) {
    // The disk fills up once the server has the whole first message, so Settle fails after a
    // successful sending. The client must then stop, or the second message would be in doubt as
    // well.
    if (line == ".") disk.emplace(1);
    const bool is_command =
        line == "." || line.starts_with("HELO") || line.starts_with("MAIL") || line.starts_with("RCPT");
    return line == "DATA" ? "354\r\n" : is_command ? "250\r\n" : "";
  });
  MailClient(home(), reporter, queue, host, settings.timing).Talk(channel);
  disk.reset();
  queue.ReleaseHost(host, false);
  EXPECT_THAT(channel.sent, Contains(".").Times(1));
  EXPECT_TRUE(queue.Flush());
  // The first result was kept in memory and is stored once there is room. Only the second message
  // still waits.
  EXPECT_EQ(CountOutTray(), 1u);
  EXPECT_THAT(std::exchange(prompts.shown, {}), Not(IsEmpty()));
}

TEST_F(MailClientTest, WaitsWhileAGatewayPassesALargeMessageOn) {
  Write({"To: bob@example.net"}, Texts(100'000, std::string(70, 'x')));
  Send();
  // The text has 7,000,000 bytes. At the 3,000 bytes per second that SendText reckons with, the
  // gateway gets some 2,333 seconds on top of the usual wait, which lies between these bounds of
  // 2,121 and 3,600.
  constexpr Seconds kByModem{7'000'000 / 3'300}, kTooLongForTheNextMessage{3'600};
  EXPECT_GT(longest_timeout, kByModem);
  EXPECT_LT(longest_timeout, kTooLongForTheNextMessage);
}

TEST_F(MailClientTest, CountsAReadReceipt) {
  Write({"To: bob@example.net", "Content-Type: multipart/report; report-type=disposition-notification; boundary=x"});
  // The sender is empty as for a delivery report, yet the receipt counts, because CountsAsSent
  // goes by the seat and not by the sender.
  EXPECT_THAT(Send(), Contains("MAIL FROM:<>"));
  EXPECT_THAT(Log(), AllOf(HasSubstr("Mail for <bob@example.net> sent"), HasSubstr("1 messages transmitted")));
}

TEST_F(MailClientTest, SaysWhichNewsServerAnArticleWaitsForInVain) {
  for (const std::uint32_t number : {0, 1})
    ASSERT_TRUE(news().StoreServer({.number = number, .host = "news" + std::to_string(number)}));
  const std::uint16_t subscribed = NewsGroup::kSubscribed;
  // The servers are a set of bits: 2 stands for server 1 alone. So the article waits in vain only
  // while server 1 is idle, and the failure must go away again in the third round.
  ASSERT_TRUE(news().StoreGroup({.name = "a.b", .flags = subscribed, .mask = subscribed, .servers = 2}));
  Write({"Newsgroups: a.b"});
  for (const auto& [number, failure] : {std::pair{0, ""}, {1, "An article waits for news1, "}, {0, ""}}) {
    settings.idle_news_servers = {{number, "news" + std::to_string(number)}};
    Send(Scan::kCount);
    EXPECT_THAT(Failure(Service::kNewsOut), StartsWith(failure));
    // StartsWith accepts everything when the expected text is empty, so this line is what proves
    // that there is no failure.
    EXPECT_EQ(Failure(Service::kNewsOut).empty(), std::string(failure).empty());
  }
}

TEST_F(MailClientTest, OnlyARefusalBounces) {
  struct Case {
    const char *command, *reply;
    bool bounces;
  };
  // A 5xx bounces only as an answer to MAIL, DATA or the dot here. In the greeting it concerns the
  // host, and 530 asks for a login, so the message must wait. A 250 to DATA counts as a delay,
  // since the server has seen no text. In the last case the refusal is complete before the
  // connection drops, and so it stands.
  for (const Case& test : {Case{"gate", "554 go away\r\n", false},
                           {"HELO example.com", "25\r\n", false},
                           {"MAIL FROM:<ann@example.com>", "451 later\r\n", false},
                           {"MAIL FROM:<ann@example.com>", "530 Must issue a STARTTLS command first\r\n", false},
                           {"RCPT TO:<bob@example.net>", "421 bye\r\n", false},
                           {"DATA", "250 what?\r\n", false},
                           {".", "<drop>", false},
                           {".", "", false},
                           {".", "451 later\r\n<drop>", false},
                           {"MAIL FROM:<ann@example.com>", "553 no\r\n", true},
                           {"DATA", "554 no\r\n", true},
                           {".", "554-no\r\n554 never\r\n<drop>", true}}) {
    const std::size_t reports = InTray().size();
    Write({"To: bob@example.net"});
    odd_replies = {{test.command, test.reply}};
    Send();
    EXPECT_EQ(InTray().size(), reports + test.bounces) << test.reply;
    EXPECT_THAT(Failure(Service::kMailOut), StartsWith("gate: ")) << test.reply;
    odd_replies.clear();
    // With a normal server the message now goes out once, unless it has bounced. Then there must
    // be no further try.
    EXPECT_EQ(std::ranges::count(Send(), "."), !test.bounces) << test.reply;
    EXPECT_EQ(CountOutTray(), 0u);
  }
}

// Whoever opened the report first would have it alone, and the writer would believe that the message has arrived.
TEST_F(MailClientTest, ARefusalIsReportedToTheWriterAloneUnderASharedName) {
  ASSERT_TRUE(mail().EnsureSeatBoxes(2) && home().admin->WriteUser({.number = 2, .name = "ben"}, "") &&
              home().admin->WriteEmailName("family", {1, 2}) && RefreshTables(home()));
  Write({"To: bob@example.net", "Return-Path: <family@example.com>"});
  odd_replies = {{"RCPT TO:<bob@example.net>", "550 No such user\r\n"}};
  EXPECT_THAT(Send(), Contains("MAIL FROM:<family@example.com>"));
  // Both users hold the name that the report is addressed to, but only one copy is filed, and user
  // 2 must not find it.
  EXPECT_THAT(InTray(), SizeIs(1));
  EXPECT_THAT(mail().WalkUserMessages(2).value(), IsEmpty());
}

TEST_F(MailClientTest, ARefusalInTheMidstOfTheTextBounces) {
  const std::string line(1000, 'x');
  for (const std::size_t lines : {70u, 200u}) {
    Write({"To: bob@example.net"}, Texts(lines, line));
    // The server objects to a line of the text itself. Whether the client notices while it still
    // sends lines or only after the dot, LoseInText has to find the parting 552 and treat it as a
    // refusal.
    odd_replies = {{line, "552 too large\r\n<drop>"}};
    Send();
    EXPECT_THAT(InTrayTexts().back(), HasSubstr("552 too large")) << lines;
    EXPECT_EQ(CountOutTray(), 0u);
  }
}

TEST_F(MailClientTest, ADropAfterAnothersRefusalIsTemporary) {
  Write({"To: a@example.net, b@example.net, c@example.net"});
  // The reply to b is complete, so b is refused for good. The drop is noticed only when c is
  // named. That leaves a and c with a failure of the host, and they are tried again without b.
  odd_replies = {{"RCPT TO:<b@example.net>", "550 who?\r\n<drop>"}};
  Send();
  EXPECT_THAT(InTrayTexts(),
              ElementsAre(AllOf(HasSubstr("rfc822; b@"), Not(HasSubstr("rfc822; a@")), Not(HasSubstr("rfc822; c@")))));
  EXPECT_THAT(Send(), AllOf(Contains("RCPT TO:<a@example.net>"), Contains("RCPT TO:<c@example.net>"),
                            Not(Contains("RCPT TO:<b@example.net>"))));
}

TEST_F(MailClientTest, ADeferredMessageRestsAndHoldsNoOtherUp) {
  settings.post_delay = 0;
  Write({"To: slow@example.net"});
  Write({"To: bob@example.net"});
  odd_replies = {{"RCPT TO:<slow@example.net>", "451 later\r\n"}};
  // After the 451 no recipient is left for a text. RSET clears that transaction, so the second
  // message can use the same connection.
  EXPECT_THAT(Send(Scan::kDue), AllOf(Contains("RSET"), Contains(".")));
  EXPECT_THAT(Send(Scan::kDue), IsEmpty());
  settings.timing.pass_interval = 0;
  EXPECT_THAT(Send(Scan::kDue), Contains("RCPT TO:<slow@example.net>"));
}

TEST_F(MailClientTest, AMessageAtWhichTheServerHangsUpHoldsNoOtherUp) {
  settings.post_delay = settings.gate_retry_seconds = 0;
  Write({"To: odd@example.net"});
  Write({"To: bob@example.net"});
  // A sole recipient isn't put off by the 421 itself but shares the failure of the host. Even so
  // the message must rest, or it would cost the later ones their connection again and again.
  odd_replies = {{"RCPT TO:<odd@example.net>", "421 bye\r\n<drop>"}};
  EXPECT_THAT(Send(Scan::kDue), Contains("RCPT TO:<bob@example.net>"));
  Write({"To: eve@example.net"});
  EXPECT_THAT(Send(Scan::kDue), AllOf(Contains("."), Not(Contains("RCPT TO:<odd@example.net>"))));
  EXPECT_EQ(CountOutTray(), 1u);
}

TEST_F(MailClientTest, RecipientsWhoArePutOffHoldNoOtherUp) {
  settings.post_delay = settings.gate_retry_seconds = 0;
  std::size_t left = 0;
  for (const char* reply : {"421 later\r\n<drop>", "530 Log in first\r\n"}) {
    Write({"To: odd@example.net, strange@example.net, bob@example.net"});
    // After a 421 the recipient just named rests and the others get a new connection, so bob is
    // reached on the third. A 530 to RCPT puts off that recipient only, and bob gets the text in
    // the same transaction. Each round leaves one item, for the two who still wait.
    odd_replies = {{"RCPT TO:<odd@example.net>", reply}, {"RCPT TO:<strange@example.net>", reply}};
    EXPECT_THAT(Send(Scan::kDue), AllOf(Contains("RCPT TO:<bob@example.net>"), Contains("."))) << reply;
    EXPECT_EQ(CountOutTray(), ++left);
  }
}

TEST_F(MailClientTest, SendsAgainForThoseWhoWereTooManyAtATime) {
  most_recipients = 2;
  Write({"To: a@example.net, b@example.net, c@example.net, d@example.net, e@example.net"});
  // The first text goes to a and b, as c is one too many. Then d's 552 comes after c was accepted
  // and may mean the same, so c gets the second text alone. In the third transaction d comes
  // first, which shows that the mailbox is full: d bounces and e gets the text.
  odd_replies = {{"RCPT TO:<d@example.net>", "552 mailbox full\r\n"}};
  EXPECT_EQ(std::ranges::count(Send(), "."), 3);
  EXPECT_THAT(InTrayTexts(), ElementsAre(AllOf(HasSubstr("rfc822; d@"), Not(HasSubstr("rfc822; c@")))));
  EXPECT_EQ(CountOutTray(), 0u);
}

// The line was down for a moment.
TEST_F(MailClientTest, ANewLetterOrAWorkingCollectionEndsThePause) {
  settings.post_delay = settings.gate_retry_seconds = 0;
  // The drop makes the gateway rest, the 451 the message. Either pause must end both with a new
  // letter and with a kAgain scan.
  for (const auto& [command, reply] : {std::pair{"gate", "<drop>"}, {".", "451 later\r\n"}}) {
    for (const bool has_new_letter : {true, false}) {
      Write({"To: bob@example.net"});
      odd_replies = {{command, reply}};
      Send(Scan::kDue);
      odd_replies.clear();
      EXPECT_THAT(Send(Scan::kDue), IsEmpty()) << reply;
      if (has_new_letter) Write({"To: eve@example.net"});
      EXPECT_THAT(Send(has_new_letter ? Scan::kDue : Scan::kAgain), Contains("RCPT TO:<bob@example.net>")) << reply;
      EXPECT_EQ(CountOutTray(), 0u);
    }
  }
}

TEST_F(MailClientTest, GivesUpAfterItsPassesAndSixHoursOfTrying) {
  constexpr std::uint32_t kNoon = 1'000'000'000, kMinute = 60, kDay = 86400;
  auto count_tries = [&](auto time_of_try) {
    Envelope envelope;
    envelope.recipients.resize(1);
    for (int tries = 0; tries < 1000; ++tries) {
      // The recipient is rebuilt from the envelope for each try, so the count also shows that its
      // progress survives being stored. A result of 0 means that it never gave up.
      OutRecipient recipient(0, "<bob@example.net>", envelope.recipients[0]);
      if (recipient.IsFinished()) return tries;
      const TimeValue now(kNoon + time_of_try(tries));
      recipient.PlanHosts(settings, now);
      recipient.RecordFailure({SendOutcome::kDeferred, {.server = "gate", .time = now}}, settings);
      recipient.PutInto(envelope);
    }
    return 0;
  };
  // At half-hour steps the fourteenth try comes six and a half hours after the first. At daily
  // steps the hours are long over, and the fourth pass decides.
  EXPECT_EQ(count_tries([&](int tries) { return tries * 30 * kMinute; }), 14);
  EXPECT_EQ(count_tries([&](int tries) { return tries * kDay; }), 4);
  // Twenty each evening: an evening counts as one.
  EXPECT_EQ(count_tries([&](int tries) { return tries / 20 * kDay + tries % 20 * kMinute; }), 61);
  settings.timing.pass_interval = kMinute;
  // Passes a minute apart are soon used up, so here the time decides: try 363 comes 362 minutes
  // after the first.
  EXPECT_EQ(count_tries([&](int tries) { return tries * kMinute; }), 363);
}

TEST_F(MailClientTest, TriesTheDomainAndThenTheGatewayAFewTimes) {
  settings.gate_only = false;
  settings.gate_retry_seconds = 0;
  Write({"To: bob@example.net"});
  odd_replies = {{"example.net", "<drop>"}, {"gate", "<drop>"}};
  // Only names appear, since nothing is sent to a host that drops the greeting, not even QUIT.
  // After four failures the gateway rests although its retry time is 0.
  EXPECT_THAT(Send(), ElementsAre("example.net", "gate", "gate", "gate", "gate"));
  EXPECT_GT(queue.SecondsUntilGatewayIsDue(), 0u);
  odd_replies.erase("gate");
  EXPECT_THAT(Send(), Contains("."));
}

TEST_F(MailClientTest, WhoMayHaveAMessageDoesNotGetItAgainWithTheOthers) {
  settings.post_delay = settings.gate_retry_seconds = 0;
  Write({"To: slow@example.net, bob@example.net"});
  odd_replies = {{"RCPT TO:<slow@example.net>", "451 later\r\n"}, {".", ""}};
  EXPECT_THAT(Send(Scan::kDue), Contains("."));
  // The first recipient is still put off, so a text could go out only if bob were named again. He
  // may have the message already, as the dot got no answer.
  EXPECT_THAT(Send(Scan::kAgain), Not(Contains(".")));
}

// Each try may cost ten minutes of a call, and send the message once more.
TEST_F(MailClientTest, AGatewayThatKeepsAMessageWithoutAnAnswerRests) {
  settings.gate_retry_seconds = 0;
  Write({"To: bob@example.net"});
  Write({"To: eve@example.net"});
  odd_replies = {{".", ""}};
  // The missing answer ends the conversation, so the second message isn't even begun. Only the
  // later kAtOnce scan takes the risk of sending the first one again.
  EXPECT_THAT(Send(), Contains(".").Times(1));
  EXPECT_GT(queue.SecondsUntilGatewayIsDue(), 0u);
  EXPECT_THAT(Send(Scan::kAgain), Not(Contains("RCPT TO:<bob@example.net>"))) << "He may have it.";
  odd_replies.clear();
  EXPECT_THAT(Send(), Contains(".").Times(2));
  EXPECT_EQ(CountOutTray(), 0u);
}

TEST_F(MailClientTest, AReplyWithoutEndEndsWithItsTime) {
  Write({"To: bob@example.net"});
  settings.timing.mail = 0;
  // The first line promises another. The time runs from the beginning of the reply and not from
  // its latest line, so the client gives up before the text.
  odd_replies = {{"MAIL FROM:<ann@example.com>", "250-still at work\r\n250 done\r\n"}};
  EXPECT_THAT(Send(), Not(Contains(".")));
}

TEST_F(MailClientTest, AnAddressCannotCarryACommand) {
  const std::uint32_t message = Write({"To: bob@example.net"});
  // RCPT carries the address as it stands, and a line break in it would begin a second command.
  // Such a recipient fails with a report to the writer, while bob still gets the message.
  const std::uint32_t address = mail().InternSender({"", "a@example.net>\r\nRCPT TO:<b@example.net"}).value();
  ASSERT_EQ(mail().UpdateOutgoing(message, 1, MailBase::Hold::kRelease,
                                  [&](Envelope& envelope) { envelope.recipients.push_back({address}); }),
            Found::kFound);
  EXPECT_THAT(Send(), AllOf(Contains("."), Not(Contains(HasSubstr("<b@")))));
  EXPECT_THAT(InTrayTexts(), ElementsAre(HasSubstr("contains a line break")));
  EXPECT_EQ(CountOutTray(), 0u);
}

}  // namespace
}  // namespace duvariv
