/*
 * Stores messages through MailIntake in a household in a test folder, then compares the mail base,
 * the news base and both spools. The helper Receive addresses a list and a person at once, so a
 * message has to turn up in both bases or in neither. The tests that start child processes close
 * the fixture's household first and let each child open the same files with a Household of its
 * own. Afterwards the parent opens them again and looks at what the children left.
 */
#include "store/delivery/mail_intake.h"

#include "core/file/testing/dying_disk.h"
#include "core/records/program_kind.h"
#include "store/delivery/testing/household_fixture.h"
#include "testkit/processes.h"

namespace store {
namespace {

using Texts = std::vector<std::string>;

// For a mailing list and a person at once, so that it goes into all files.
std::optional<MailIntake::Stored> Receive(Household& home, const std::string& name, const Texts& more = {}) {
  // The envelope below names ann and ben, but the header names the list and ben. The mail base is
  // expected to hold one copy, ben's; the list's copy goes into the news base.
  Texts lines{"From: eve@example.net", "To: cooks@example.org, ben@example.com",
              "Message-ID: <" + name + "@example.net>"};
  lines.insert(lines.end(), more.begin(), more.end());
  MessageHeader header;
  header.ParseHeaders(lines);
  TextBlocks body;
  // The name is the whole body, so the last line of a stored text tells which message it belongs
  // to.
  body.Append(name);
  return MailIntake(home.installation)
      .Receive(header, {.header = lines, .has_empty_line = true, .body = &body},
               {.recipients = {"<ann@example.com>", "<ben@example.com>"}});
}

class MailIntakeTest : public HouseholdFixture {
 protected:
  void SetUp() override {
    HouseholdFixture::SetUp();
    // The length is given because the text begins with a zero byte, at which a plain C string
    // would end: 1 + 5 + 1 + 11 + 2 = 20.
    std::string list("\0cooks\0example.org\0\0", 20);
    // Create has loaded home.rules before this list existed, so they are refreshed here.
    ASSERT_TRUE(home.mail.base.ReplaceRules(RuleSink::kMailingLists, 0, {{5, 0, 0, list}}) &&
                home.mail.base.RefreshRules(home.rules) != Refreshed::kFailed);
  }
  // Returns a finished list, so that callers can delete the files while they go through it.
  static Texts FilesIn(const TestFolder& folder) {
    Texts names;
    for (const auto& entry : std::filesystem::directory_iterator(folder.path()))
      names.push_back(entry.path().filename().string());
    return names;
  }
};

TEST_F(MailIntakeTest, ARefusedDeliveryLeavesNothing) {
  MessageHeader header;
  Texts lines{"To: ann@example.com", "Message-ID: <m@example.net>"};
  header.ParseHeaders(lines);
  LocalDelivery delivery(home.installation, header, lines);
  EXPECT_FALSE(MailIntake(home.installation).Store(delivery, [&] {
    EXPECT_TRUE(home.mail.base.AddReference("<x@example.net>") && delivery.Deliver("", {}));
    // Both calls above have succeeded by now, so it is this result alone that makes Store drop
    // what they wrote.
    return false;
  }));
  EXPECT_EQ(home.mail.base.FindByMessageId("<x@example.net>")->number, 0u);
  EXPECT_EQ(home.mail.spool.CountMessages(), 0u);
}

TEST_F(MailIntakeTest, JoinsFragmentsForTheirRecipients) {
  // Number 2 comes first, so the set becomes complete with number 1, and the second Store call
  // does the joining.
  for (int number : {2, 1}) {
    std::string text = std::to_string(number);
    Texts lines{"From: eve@example.net", "To: ann@example.com", "Message-ID: <f" + text + "@example.net>",
                "MIME-Version: 1.0", "Content-Type: message/partial; id=x; total=2; number=" + text};
    MessageHeader header;
    header.ParseHeaders(lines);
    TextBlocks body;
    // The first fragment carries the header of the whole message, an empty line and the first line
    // of its text. The second adds "two", hence the ending "", "one", "two" below.
    for (const char* line : {"Message-ID: <whole@example.net>", "", "one"})
      if (number == 1) body.Append(line);
    if (number == 2) body.Append("two");
    LocalDelivery delivery(home.installation, header, lines);
    delivery.filing().text = {.header = lines, .has_empty_line = true, .body = &body};
    ASSERT_TRUE(MailIntake(home.installation).Store(delivery, [&] { return delivery.Deliver("", {}); }));
  }
  // Goes from the record of the Message-ID to the message that bears it, as the private
  // MailBase::FindRelated does.
  IndexKey relation(home.mail.base.FindByMessageId("<whole@example.net>")->number);
  ASSERT_EQ(relation.SeekEqual(home.mail.base, mail_index::kRelations), Found::kFound);
  std::uint32_t whole = relation.record();
  EXPECT_EQ(Copies(whole), Texts{"in 1 box1"});
  Texts text = Lines(home.mail.spool.ReadMessage(whole)->lines);
  EXPECT_EQ(Texts(text.end() - 3, text.end()), (Texts{"", "one", "two"}));
  EXPECT_EQ(Copies(home.mail.base.FindByMessageId("<f2@example.net>")->number), Texts{"waste 1"});
}

// Whatever the moment it dies at, also when the list gets its file just then.
TEST_F(MailIntakeTest, ACrashLeavesAMessageEverywhereOrNowhere) {
  ASSERT_TRUE(home.Close());
  std::map<std::string, std::string> files;
  for (const std::string& name : FilesIn(folder)) files[name] = folder.Read(name);
  int missing = 0, whole = 0;
  // Each round lets the disk fail at a later change, n = 1, 3, 5 and so on, until a child gets
  // through and returns 0. The second argument of DyingDisk is true for 1, 5, 9 and false for 3,
  // 7, 11.
  for (int n = 1, ended = -1; ended != 0; n += 2) {
    // A child may have added files that the saved state doesn't have, such as that of the list, so
    // writing the old ones back wouldn't be enough.
    for (const std::string& name : FilesIn(folder)) std::filesystem::remove(folder.Path(name));
    for (const auto& [name, bytes] : files) folder.Write(name, bytes);
    ended = InChild([&] {
      DyingDisk disk(n, n % 4 == 1);
      BlockCache cache(64, disk);
      RecordEngine engine(cache);
      Household dying(folder, engine);
      return dying.Open(folder) && Receive(dying, "new") && dying.Close() ? 0 : 1;
    });
    // A child returns 1 when one of its calls reports failure; that is not the sudden end which is
    // tested here.
    ASSERT_TRUE(ended == 0 || ended == -1) << "refused at change " << n;
    Household found(folder);
    ASSERT_TRUE(found.Open(folder)) << "after change " << n;
    ASSERT_EQ(found.Check(), Texts()) << "after change " << n;
    const bool in_mail = found.mail.base.FindByMessageId("<new@example.net>")->flags != 0;
    const bool in_news = found.news.FindByMessageId("<new@example.net>")->flags != 0;
    ASSERT_EQ(in_mail, in_news) << "after change " << n;
    ++(in_mail ? whole : missing);
    // The server still has what wasn't accepted.
    if (!in_mail) {
      ASSERT_TRUE(Receive(found, "new")) << "after change " << n;
    }
    ASSERT_EQ(found.Check(), Texts()) << "after change " << n;
    ASSERT_TRUE(found.Close());
  }
  // Shows that the rounds did hit the time before the message was stored. If the first child had
  // got through, `missing` would be 0.
  EXPECT_GT(missing, 10);
  EXPECT_GT(whole, 0);
  ASSERT_TRUE(home.Open(folder));
}

TEST_F(MailIntakeTest, TwoProgramsReceiveMailAtOnce) {
  ASSERT_TRUE(home.Close());
  constexpr int kMessages = 25;
  pid_t children[2];
  for (int program = 0; program < 2; ++program) {
    children[program] = fork();
    // The parent goes on to start the next child. The child itself must not get back into this
    // loop or into the fixture, so it leaves with _exit.
    if (children[program]) continue;
    SetProgramKind(program ? ProgramKind::kMail : ProgramKind::kDuvariv);
    Household own(folder);
    bool done = own.Open(folder);
    for (int i = 0; done && i < kMessages; ++i)
      done = Receive(own, std::to_string(program) + "-" + std::to_string(i)).has_value();
    _exit(done && own.Close() ? 0 : 1);
  }
  for (pid_t child : children) {
    int status = 0;
    waitpid(child, &status, 0);
    EXPECT_EQ(status, 0);
  }
  ASSERT_TRUE(home.Open(folder));
  EXPECT_EQ(home.mail.spool.CountMessages(), 2u * kMessages);
  EXPECT_EQ(home.news_spool.CountMessages(), 2u * kMessages);
  for (int i = 0; i < kMessages; ++i)
    for (const char* program : {"0-", "1-"}) {
      // The program's number is part of the name, "0-7" or "1-7", so the two never bring the same
      // Message-ID.
      std::string name = program + std::to_string(i), id = "<" + name + "@example.net>";
      EXPECT_EQ(Lines(home.news_spool.ReadMessage(home.news.FindByMessageId(id)->number)->lines).back(), name);
      EXPECT_EQ(Copies(home.mail.base.FindByMessageId(id)->number), Texts{"in 2 box2"});
    }
}

}  // namespace
}  // namespace store
