/*
 * Puts an installation through random mail and news work and asks CheckStore whether it is still
 * whole. The fixture builds one for Ann and Ben, with a news group, in a child process. One test
 * has two programs work on it at once and one of them killed, then looks for faults and for
 * messages reported as stored; it repeats this on the same files, so damage would pile up. The
 * other damages the files on purpose and expects fault lines that name them.
 */
#include "store/setup/store_check.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <random>

#include "core/base/testing/scripted_prompts.h"
#include "core/records/program_kind.h"
#include "store/records/testing/dying_programs.h"
#include "store/setup/create_installation.h"
#include "store/setup/testing/test_delivery.h"
#include "store/setup/user_files.h"
#include "testkit/processes.h"
#include "testkit/test_folder.h"

namespace store {
namespace {

using Texts = std::vector<std::string>;

// A user at work. Messages whose ids begin with "<keep" are never deleted.
class User : public WorkingProgram {
 public:
  User(const ProfileStore& settings, std::string name, unsigned seed) : random_(seed), name_(std::move(name)) {
    SetProgramKind(ProgramKind::kMail);
    open_ = files_.SignOn(DataPaths::Read(settings), name_, "") == UserFiles::SignedOn::kDone && files_.Open();
    start_ = name_ + std::to_string(seed) + "-";
  }
  bool is_open() const override { return open_; }
  bool Close() override {
    files_.Close();
    return true;
  }
  const Installation& home() const { return files_.installation(); }

  // Gives no value on failure, an empty text for work that leaves nothing to look for, and
  // otherwise the id of a message that has to be found later. The numbers 5 to 9 receive mail,
  // which is half of the steps.
  std::optional<std::string> DoSomething() override {
    switch (random_() % 10) {
      default:
        return Receive();
      case 0:
      case 1:
        return Answer(Change());
      case 2:
        return Answer(home().mail->EmptyWasteBasket(static_cast<std::uint16_t>(home().seat), {}).has_value());
      case 3:
        return FileArticle();
      case 4: {
        std::optional<BaseFile::MessageIdText> id = home().news->GetMessageIdText(1 + random_() % 50);
        if (!id) return std::nullopt;
        // Only articles with "<drop" ids are removed; any other id counts as done without work.
        if (!id->text.starts_with("<drop")) return "";
        return Answer(home().news_spool->UnfileArticle(home().news->FindByMessageId(id->text)->number).has_value());
      }
    }
  }

 private:
  static std::optional<std::string> Answer(bool done) { return done ? std::optional(std::string()) : std::nullopt; }

  std::string NewId() {
    return (random_() % 2 ? "<keep" : "<drop") + start_ + std::to_string(++messages_) + "@example.org>";
  }
  Texts Header(const std::string& id) {
    return {"From: cleo@example.org", "Subject: plan " + std::to_string(random_() % 5), "Message-ID: " + id,
            "In-Reply-To: <keepann1-1@example.org>"};
  }
  TextBlocks Body() {
    TextBlocks body;
    for (unsigned lines = random_() % 3000; lines > 0; --lines) body.Append(std::to_string(random_()));
    return body;
  }

  std::optional<std::string> Receive() {
    const std::string id = NewId();
    if (!ReceiveTestMail(home(), Header(id), Body(), {"<ann@example.com>", "<ben@example.com>"})) return std::nullopt;
    return id.starts_with("<keep") ? id : "";
  }
  std::optional<std::string> FileArticle() {
    const std::string id = NewId();
    Texts lines = Header(id);
    lines.push_back("Newsgroups: news.test");
    MessageHeader header(true);
    header.ParseHeaders(lines);
    TextBlocks body = Body();
    return Answer(home()
                      .news_spool->FileArticle({&header, {.header = lines, .has_empty_line = true, .body = &body}})
                      .has_value());
  }
  bool Change() {
    MailBase& mail = *home().mail;
    StoredRecord record;
    auto recipient = static_cast<std::uint16_t>(1 + random_() % 2);
    // The range goes beyond this user's own count, since the other program files mail in the same
    // base. With 10 messages it is 1 to 31; the inner + 1 keeps the divisor above zero before the
    // first message. A number without an item is no failure.
    Found found = mail.FindItem(1 + random_() % (messages_ * 3 + 1), recipient, record);
    if (found != Found::kFound) return found == Found::kNone;
    ItemRecord item(record.bytes);
    std::optional<BaseFile::MessageIdText> id = mail.GetMessageIdText(item.message());
    if (!id) return false;
    const std::uint16_t read = random_() % 2 ? ItemRecord::kRead : 0;
    if (!mail.SetItemFlags(read, ItemRecord::kRead, item.message(), recipient, item.seat(), item.box())) return false;
    // Dropped messages go to the waste basket, where EmptyWasteBasket may delete them. Kept ones
    // go to kPending in the same box instead, so no step here deletes them.
    MailBase::Move move{item.state(), ItemState::kWasteBasket, item.seat(), item.box(), 0};
    if (id->text.starts_with("<keep")) move.to = ItemState::kPending, move.new_box = item.box();
    // Any result but kFailed passes, since the other program may have moved the item after it was
    // read here.
    return mail.MoveItem(item.message(), recipient, move) != MailBase::MoveResult::kFailed;
  }

  std::mt19937 random_;
  std::string name_, start_;
  unsigned messages_ = 0;
  UserFiles files_;
  bool open_ = false;
};

class StoreCheck : public testing::Test {
 protected:
  // In a process of its own, since a file's helper threads don't outlive a fork.
  void SetUp() override {
    // The exit code tells which step failed: 1 the creation, 2 the sign-on or opening, 3 the
    // second user, the boxes or the group.
    ASSERT_EQ(InChild([&] {
                ProfileStore made;
                SetProgramKind(ProgramKind::kMail);
                if (!CreateInstallation({folder.Path("home"), "Ann", "ann", "example.com", ""}, made)) return 1;
                UserFiles files;
                if (!files.SignOnAlone(made) || !files.Open()) return 2;
                AdminEntry ben;
                ben.number = 2;
                ben.name = "ben";
                ben.is_email_name = ben.signs_on_alone = true;
                const Installation& home = files.installation();
                std::optional<std::uint32_t> group = home.news->StoreGroup({.name = "news.test"});
                bool done = home.admin->WriteUser(ben, "") && home.mail->EnsureSeatBoxes(2) && group &&
                            home.news->AddReader(*group, 1) && home.news->Subscribe(*group);
                files.Close();
                return done ? 0 : 3;
              }),
              0);
    // What the child wrote to its memory doesn't reach this process, so the settings are made anew
    // from the folder.
    DataPaths::Below(folder.Path("home")).Write(settings);
  }

  TestFolder folder;
  ProfileStore settings;
};

TEST_F(StoreCheck, WhoeverDiesNothingIsLost) {
  std::mt19937 random(11);
  // Grows over the rounds, so a message stored in the first one is looked for again after each
  // later one.
  std::set<std::string> acknowledged;
  const unsigned rounds = std::getenv("LARKMOOR_LONG_TESTS") ? 100 : 4;
  for (unsigned round = 0; round < rounds; ++round) {
    SCOPED_TRACE(round);
    KillOneOfTwo([&](unsigned i) { return std::make_unique<User>(settings, i ? "ben" : "ann", 1 + round); }, 30,
                 400 + random() % 800, acknowledged);

    ASSERT_EQ(InChild([&] {
                User user(settings, "ann", 0);
                Texts faults = user.is_open() ? CheckStore(user.home()) : Texts{"can't be opened"};
                for (const std::string& id : acknowledged) {
                  if (!user.is_open()) break;
                  std::optional<StoredText> text =
                      user.home().mail_spool->ReadMessage(user.home().mail->FindByMessageId(id)->number);
                  if (!text || !text->found) faults.push_back("lost " + id);
                }
                // The exit code says only whether there are faults; their texts get out through
                // stderr.
                for (const std::string& fault : faults) std::fprintf(stderr, "%s\n", fault.c_str());
                return faults.empty() ? 0 : 1;
              }),
              0);
  }
  // With hardly any messages stored, the checks above would prove little.
  EXPECT_GT(acknowledged.size(), 10u);
}

// Each damage is named with its file.
TEST_F(StoreCheck, FindsWhatDoesNotFit) {
  ScriptedPrompts prompts;
  User user(settings, "ann", 1);
  ASSERT_TRUE(user.is_open());
  const Installation& home = user.home();
  for (int i = 0; i < 30; ++i) ASSERT_TRUE(user.DoSomething());
  // A sound start makes sure that the faults below come from the damage done there.
  ASSERT_EQ(CheckStore(home), Texts());

  ASSERT_TRUE(home.mail_spool->AddRecordData(std::string("lost")));
  Texts faults = CheckStore(home);
  ASSERT_EQ(faults.size(), 1u);
  EXPECT_TRUE(faults[0].starts_with("MSPOOL: nothing leads to record ")) << faults[0];

  // No message of User has this id, as those end in "example.org". The first damage stays, so its
  // line comes first and the new one second.
  ASSERT_TRUE(home.news->AddReference("<never@example.com>"));
  faults = CheckStore(home);
  ASSERT_EQ(faults.size(), 2u);
  EXPECT_TRUE(faults[1].starts_with("NEWSBASE: wrong references of message ")) << faults[1];
}

}  // namespace
}  // namespace store
