// Servers that answer anything: each conversation ends, takes little memory and leaves the files sound.
#include <array>
#include <random>

#include "core/base/text.h"
#include "duvariv/net/mail/mail_client.h"
#include "duvariv/net/mail/pop_client.h"
#include "duvariv/net/news/news_task.h"
#include "duvariv/net/testing/site_fixture.h"
#include "testkit/memory_use.h"

namespace duvariv {
namespace {

using namespace store;

// Clients talk to scripted servers in two ways: Talk garbles the usual answers at random, and
// EndlessChannel never stops sending. The generator has a fixed seed and belongs to the fixture,
// so each test starts with the same series of numbers and a failure can be repeated.
class HostileReplies : public SiteFixture {
 protected:
  static constexpr int kRounds = 150;

  // A usual answer, mostly with something wrong in it. After some dozens, the line drops.
  std::string Distort(std::string reply) {
    // The first four pieces must stay numbers, because the replacement of digits below picks among
    // just these. The last piece needs its explicit length, or it would end at its leading zero
    // byte and be empty.
    static const std::string kPieces[] = {
        "4294967295", "99999999999999999999",   "-1", "0",         "+OK\r\n", ".\r\n",
        "\r\n",       std::string(70'000, 'x'), "<",  "\r\n.\r\n", "250-\n",  std::string("\0\x1A\xFF", 3)};
    // With 40 allowed, the fortieth answer brings the count to 0 and still goes out; the next one
    // drops the line. Empty answers count too.
    if (--answers_left_ < 0) return std::string(ScriptedChannel::kDrop);
    // Zero to three changes, so about one answer in four stays as it was. An erasure may leave
    // nothing, and the remainder by a size of zero must not be taken.
    for (unsigned changes = random_() % 4; changes > 0 && !reply.empty(); --changes) {
      const std::size_t at = random_() % reply.size();
      switch (random_() % 4) {
        case 0:
          reply.insert(at, kPieces[random_() % std::size(kPieces)]);
          break;
        case 1:
          reply.erase(at, random_() % 20);
          break;
        case 2:
          reply[at] = char(random_());
          break;
        default:
          // Puts an extreme number where the client expects a plausible one: "+OK 3 300" may
          // become "+OK 4294967295 300". Without a digit from `at` onwards, nothing changes.
          if (const std::size_t digit = reply.find_first_of("0123456789", at); digit != reply.npos)
            reply.replace(digit, 1, kPieces[random_() % 4]);
      }
    }
    return reply;
  }

  void Talk(Conversation& client, const ScriptedChannel::Peer& usual) {
    // Set before the channel is made, because the greeting already uses up one of the 40 answers.
    answers_left_ = 40;
    ScriptedChannel channel(Distort("200 <1.2@pop> ready\r\n"),
                            [&](const std::string& line) { return Distort(usual(line)); });
    client.Talk(channel);
    EXPECT_LT(channel.sent.size(), 2'000u);
  }

  static void ExpectLittleMemory(const std::function<void()>& conversations) {
    // The limit of 500 MiB holds for all rounds of a test together, not for each conversation.
    EXPECT_LT(testkit::MemoryFor(conversations), std::size_t{500} << 20);
  }

 private:
  std::mt19937 random_{11};
  int answers_left_ = 0;
};

// After its usual answers, the server sends this for as long as somebody listens.
class EndlessChannel : public ScriptedChannel {
 public:
  EndlessChannel(const char* greeting, Peer peer, const std::string& line, std::size_t most)
      : ScriptedChannel(greeting, std::move(peer)), left(most) {
    for (int i = 0; i < kTogether; ++i) lines_ += line;
  }

  Result Receive(std::string& bytes, Seconds timeout) override {
    const Result result = ScriptedChannel::Receive(bytes, timeout);
    // A timeout means that the scripted peer has nothing more to say, and only then do the endless
    // lines follow. Once they run out the timeout goes through, so even a client that would listen
    // for ever gets to the end of the test.
    if (result != Result::kTimedOut || left < kTogether) return result;
    left -= kTogether;
    bytes += lines_;
    return Result::kDone;
  }

  // The tests expect this to stay above zero, which shows that the client stopped by itself. The
  // initial number must be a multiple of kTogether: with 1,005 lines, 5 would be left even after a
  // client had read all it could get.
  std::size_t left;  // of the lines

 private:
  static constexpr int kTogether = 10;
  std::string lines_;
};

TEST_F(HostileReplies, ListsWithoutAnEndAreAbandoned) {
  // The server claims four billion messages, then sends list lines of about 60 KB. All 10,000 of
  // them would come to some 600 MB.
  EndlessChannel mailbox(
      "+OK\r\n", [](const std::string& line) { return line == "STAT" ? "+OK 4000000000 1\r\n" : "+OK\r\n"; },
      "1 " + std::string(60'000, 'x') + "\r\n", 10'000);
  BreakMemory memory;
  POPClient(home(), reporter, memory, {.host = "pop.example.com", .user = "ann"}).Talk(mailbox);
  EXPECT_GT(mailbox.left, 0u);
  EXPECT_THAT(Log(), HasSubstr("The list of messages in mailbox ann is too long"));

  // Here the lines are tiny, 6 MB in all, so the client has to give up long before size alone
  // would be a burden.
  EndlessChannel news(
      "200\r\n", [](const std::string& line) { return line == "LIST" ? "215\r\n" : "500\r\n"; }, "!\r\n", 2'000'000);
  NewsTask(home(), reporter, memory, {.host = "news"}, {.user_asked = true}, 60).Talk(news);
  EXPECT_GT(news.left, 0u);
}

TEST_F(HostileReplies, AHeaderWithoutAnEndTakesLittleMemory) {
  // Both kinds of line offer 600 MB, as 200,000,000 short lines or as one line that never ends. A
  // client that kept all it received would go far beyond these 150 MiB.
  constexpr std::size_t kMost = 150 << 20;
  for (const std::string& line : {std::string("x\r\n"), std::string(60'000, 'x')}) {
    // One message is announced and listed, so that the client goes on to fetch it. The endless
    // text then follows the "+OK" to that command.
    const auto peer = [](const std::string& command) {
      return command == "STAT" ? "+OK 1 1\r\n" : command == "UIDL" ? "+OK\r\n1 a\r\n.\r\n" : "+OK\r\n";
    };
    EndlessChannel mailbox("+OK\r\n", peer, line, 600'000'000 / line.size());
    BreakMemory memory;
    EXPECT_LT(testkit::MemoryFor([&] {
                POPClient(home(), reporter, memory, {.host = "pop.example.com", .user = "ann"}).Talk(mailbox);
              }),
              kMost);
    EXPECT_GT(mailbox.left, 0u);
    EXPECT_THAT(Log(), HasSubstr("A message in mailbox ann is too long"));
  }
}

TEST_F(HostileReplies, RepliesWithoutAnEndAreAbandoned) {
  BreakMemory memory;
  // Without a greeting the endless text stands in the greeting's place, and after "+OK" in that of
  // the first answer. It has no line break, so the reply line never ends.
  for (const char* greeting : {"", "+OK\r\n"}) {
    EndlessChannel mailbox(greeting, {}, std::string(60'000, 'x'), 1'000);
    POPClient(home(), reporter, memory, {.host = "pop.example.com", .user = "ann"}).Talk(mailbox);
    EXPECT_GT(mailbox.left, 0u) << greeting;
    EXPECT_NE(Failure(Service::kMailIn), "") << greeting;
  }

  // Each line is complete, but codes from 100 to 199 only inform, and the client goes on waiting
  // for a real reply.
  EndlessChannel news("", {}, "100 soon\r\n", 1'000'000);
  NewsTask(home(), reporter, memory, {.host = "news"}, {.user_asked = true}, 60).Talk(news);
  EXPECT_GT(news.left, 0u);

  // The relay may have taken the letter, which waits.
  const SendSettings settings{.gateway = "gate"};
  OutgoingQueue queue(home(), reporter);
  Write({"To: bob@example.net"});
  ASSERT_TRUE(queue.ScanOutTray(settings, OutgoingQueue::Scan::kAtOnce));
  const DeliveryHost host = queue.PickHosts().front();
  bool in_text = false;
  // Lines of the letter get no answer until the single dot. The hyphen in "250-two" then promises
  // another line, so the reply that would confirm the letter is never complete.
  const auto peer = [&](const std::string& line) {
    if (in_text) return line == "." ? "250-two\r\n" : "";
    in_text = line == "DATA";
    return in_text ? "354 go on\r\n" : "250\r\n";
  };
  EndlessChannel relay("220\r\n", peer, std::string(60'000, 'x'), 1'000);
  MailClient(home(), reporter, queue, host, settings.timing).Talk(relay);
  EXPECT_GT(relay.left, 0u);
  queue.ReleaseHost(host, false);
  ASSERT_TRUE(queue.Flush());
  EXPECT_EQ(CountOutTray(), 1u);
}

TEST_F(HostileReplies, OfAMailbox) {
  const auto usual = [](const std::string& line) -> std::string {
    // The line ".." stands for a single dot in the letter, doubled as the protocol demands so that
    // it does not end the message.
    const std::string letter = "+OK\r\nTo: ann@example.com\r\nSubject: s\r\n\r\n..\r\ntext\r\n.\r\n";
    if (line == "STAT") return "+OK 3 300\r\n";
    // One text serves both commands: 101 is the identity of message 1 for UIDL, and its size for
    // LIST.
    if (line == "UIDL" || line == "LIST") return "+OK\r\n1 101\r\n2 102\r\n3 103\r\n.\r\n";
    return line.starts_with("RETR") || line.starts_with("TOP") ? letter : "+OK\r\n";
  };
  ExpectLittleMemory([&] {
    for (int round = 0; round < kRounds; ++round) {
      using enum MailboxAccount::LeaveMode;
      // The rounds take the three modes in turn, 50 rounds each.
      const MailboxAccount account{.host = "pop.example.com",
                                   .user = "ann",
                                   .password = "secret",
                                   .use_apop = true,
                                   .leave_mode = std::array{kDelete, kKeep, kHeaderFirst}[std::size_t(round) % 3]};
      BreakMemory memory;
      POPClient client(home(), reporter, memory, account);
      Talk(client, usual);
    }
  });
}

TEST_F(HostileReplies, OfARelay) {
  const SendSettings settings{.gateway = "gate"};
  OutgoingQueue queue(home(), reporter);
  ExpectLittleMemory([&] {
    for (int round = 0; round < kRounds; ++round) {
      // The queue is shared by all rounds, and letters that a garbled conversation did not deliver
      // may stay in it. Adding one only below five keeps work at hand without letting the tray
      // grow over 150 rounds.
      if (CountOutTray() < 5) Write({"To: bob@example.net, carl@example.net"});
      ASSERT_TRUE(queue.ScanOutTray(settings, OutgoingQueue::Scan::kAtOnce));
      for (const DeliveryHost& relay : queue.PickHosts()) {
        bool in_text = false;
        MailClient client(home(), reporter, queue, relay, settings.timing);
        Talk(client, [&](const std::string& line) -> std::string {
          // These empty answers also pass through Distort, so each line of the letter uses up one
          // of the 40 and the line may drop in the middle of the text.
          if (in_text && line != ".") return "";
          in_text = line == "DATA";
          return in_text ? "354 go on\r\n" : "250-two\r\n250 lines\r\n";
        });
        queue.ReleaseHost(relay, false);
      }
      ASSERT_TRUE(queue.Flush());
    }
  });
}

TEST_F(HostileReplies, OfANewsServer) {
  Subscribe("a.b");
  const NewsServer server{.host = "news", .max_queue = 2};
  // Even the usual answers do not quite agree. GROUP announces articles 1 to 3 while XHDR and
  // XOVER list two, and ARTICLE returns <1@x> even when <2@x> was asked for.
  const auto usual = [](const std::string& line) -> std::string {
    const std::string header = "Newsgroups: a.b\r\nSubject: s\r\nMessage-ID: <1@x>\r\n";
    if (line.starts_with("GROUP")) return "211 3 1 3 a.b\r\n";
    if (line.starts_with("NEWNEWS")) return "230\r\n<1@x>\r\n<2@x>\r\n.\r\n";
    if (line.starts_with("XHDR")) return "221\r\n1 <1@x>\r\n2 <2@x>\r\n.\r\n";
    if (line.starts_with("XOVER")) return "224\r\n1\ts\t\t\t<1@x>\r\n2\ts\t\t\t<2@x>\r\n.\r\n";
    if (line.starts_with("STAT")) return "223 1 <1@x>\r\n";
    if (line.starts_with("ARTICLE")) return "220\r\n" + header + "\r\nBody\r\n.\r\n";
    if (line.starts_with("HEAD")) return "221\r\n" + header + ".\r\n";
    if (line.starts_with("LIST")) return "215\r\na.b 1 1 y\r\na.mod 1 1 m\r\n.\r\n";
    return line.starts_with("NEWGROUPS") ? "231\r\na.new 1 1 y\r\n.\r\n" : "500\r\n";
  };
  ExpectLittleMemory([&] {
    for (int round = 0; round < kRounds; ++round) {
      BreakMemory memory;
      NewsTask task(home(), reporter, memory, server, {.user_asked = true}, 60);
      Talk(task, usual);
    }
  });
}

}  // namespace
}  // namespace duvariv
