/*
 * Stores messages through AddMessage in a real base and spool, reads them back and compares the
 * texts, the items and the findings of Check with what went in. Most tests use the store that the
 * fixture has opened. Those that change the files, let a program die or run two programs close it
 * first and open stores of their own on the same folder, because the files must not be in use
 * while they are replaced.
 */
#include <random>

#include "core/file/testing/dying_disk.h"
#include "core/records/file_transaction.h"
#include "core/records/testing/header_sum.h"
#include "platform/base/resources.h"
#include "store/spool/testing/mail_spool_fixture.h"
#include "testkit/processes.h"

namespace store {
namespace {

using Texts = std::vector<std::string>;

// A line that can't be packed.
std::string Noise(std::size_t length, unsigned seed = 1) {
  // The standard fixes what mt19937 yields for a seed, so a test can make the expected text again
  // instead of keeping it. The bytes take any value, zeros and line breaks included, and a line
  // must survive them.
  std::mt19937 random(seed);
  std::string noise(length, '\0');
  for (char& c : noise) c = static_cast<char>(random());
  return noise;
}

Texts Header(const std::string& id, const std::string& subject = "Plan") {
  return {"From: Ann Example <ann@example.com>", "To: ben@example.com", "Subject: " + subject,
          "Date: Tue, 15 Dec 1998 10:00:00 +0100", "Message-ID: <" + id + "@example.com>"};
}

using MailSpoolTest = MailSpoolFixture;

TEST_F(MailSpoolTest, GivesBackTextsOfAnyLength) {
  // From 32640 to 32645 the length grows byte by byte, so that an error of one byte at a limit
  // there shows up. Twelve lengths with two line counts each give the 24 messages counted below.
  for (std::size_t length : {0, 1, 4000, 32000, 32600, 32640, 32641, 32642, 32643, 32644, 32645, 65000}) {
    for (int lines : {1, 5}) {
      TestMail mail(Header(std::to_string(length) + "-" + std::to_string(lines)));
      Texts expected = mail.lines;
      expected.push_back("");
      // The filing points at this body, so emptying it in place is enough to drop the default
      // "Hello".
      mail.body.Clear();
      for (int i = 0; i < lines; ++i) {
        expected.push_back(Noise(length, unsigned(i)));
        mail.body.Append(expected.back());
      }
      std::optional<MailSpool::Added> added = spool.AddMessage(mail.filing);
      ASSERT_TRUE(added);
      EXPECT_EQ(Read(added->message), expected) << length << " " << lines;
    }
  }
  EXPECT_EQ(spool.CountMessages(), 24u);
  // An unknown number still gives a result, with found unset. No result at all would mean that the
  // read failed.
  EXPECT_FALSE(spool.ReadMessage(1000)->found);
  ExpectSound();
}

TEST_F(MailSpoolTest, StoresAllCopiesAndWhatTheyReferTo) {
  std::uint32_t box = base.CreateBox("Box", 1)->id;
  Texts lines = Header("m1", "Re: Plan");
  lines.insert(lines.end(), {"In-Reply-To: <m0@example.com>", "Resent-From: cleo@example.com",
                             "Resent-Date: Wed, 16 Dec 1998 10:00:00 -0330"});
  TestMail mail(lines);
  // The three copies differ on purpose: the first is outgoing and keeps the envelope, the second
  // has a box, an owner and two tags, the third has only a mailing list.
  mail.filing.copies = {
      {.flags = ItemRecord::kOutgoing, .seat = 1, .state = ItemState::kOutTray, .address = {"", "ann@example.com"}},
      {.box = box, .state = ItemState::kInTray, .address = {"Ben", "ben@example.com"}, .owner = 7, .tags = {3, 4}},
      {.address = {"Ben", "ben@example.com"}, .mail_lists = {5}}};
  mail.filing.envelope_sender = "<ann@example.com>";
  mail.filing.recipients = {{{"Ben", "ben@example.com"}, {.status = Envelope::kDeliveredHere}},
                            {{"", "dora@example.net"}, {.status = 1}}};
  TextBlocks draft;
  draft.Append("as it was written");
  mail.filing.text.stored_copy = &draft;
  std::optional<MailSpool::Added> added = spool.AddMessage(mail.filing);
  ASSERT_TRUE(added);
  ExpectSound();

  Envelope envelope(Item(added->message, 1).envelope());
  EXPECT_EQ(envelope.sender, "<ann@example.com>");
  ASSERT_EQ(envelope.recipients.size(), 2u);
  TextPair pair;
  // The envelope holds a reference to the address, and the base turns it back into name and
  // address.
  EXPECT_TRUE(base.ReadNamePair(envelope.recipients[1].address, pair));
  EXPECT_EQ(pair, (TextPair{"", "dora@example.net"}));

  ItemRecord item = Item(added->message, 2);
  // 10:00 at -0330 is 13:30 UTC on 16 December, so the time comes from Resent-Date and not from
  // Date, which is a day earlier. The zone counts half hours: -3:30 is -7.
  EXPECT_EQ(item.sent().value(), TimeValue::FromFields(1998, 12, 16, 13, 30, 0));
  EXPECT_EQ(item.sent_zone(), -7);
  EXPECT_EQ(item.box(), box);
  EXPECT_EQ(item.owner(), 7);
  EXPECT_EQ(item.envelope(), "");
  EXPECT_EQ(item.tags(), (std::vector<std::uint32_t>{3, 4}));

  // Each block describes the message, so that the base can be made anew.
  std::optional<StoredText> text = spool.ReadMessage(added->message);
  ASSERT_TRUE(text);
  EXPECT_EQ(ItemRecord(text->header.substr(18)).subject(), item.subject());
  // 61 bytes up to the end of the common part, 36 for each of three copies, the envelope, and 4
  // for each of three references: tags 3 and 4 and list 5. That is 181 bytes plus the envelope.
  EXPECT_EQ(text->header.size(), 61 + 3 * 36 + Item(added->message, 1).envelope_length() + 3 * 4u);
  EXPECT_EQ(Lines(text->lines).back(), "Hello");
  EXPECT_EQ(Read(added->message, true), Texts{"as it was written"});

  for (std::uint16_t copy : {1, 2, 3}) {
    // A move names the state that the copy is in now, which differs between the three. Only copy 2
    // was filed in a box, so only its move passes one.
    MailBase::Move move{Item(added->message, copy).state(), ItemState::kWasteBasket, 1, copy == 2 ? box : 0};
    ASSERT_EQ(base.MoveItem(added->message, copy, move), MailBase::MoveResult::kMoved) << copy;
  }
  ASSERT_TRUE(base.EmptyWasteBasket(1, {}));
  ExpectSound();
  // With the last copy the text goes too, and so does the entry for m0, which was known only
  // because this message answers it.
  EXPECT_EQ(spool.CountMessages(), 0u);
  EXPECT_EQ(base.FindByMessageId("<m0@example.com>")->number, 0u);
  EXPECT_TRUE(prompts.shown.empty());
}

TEST_F(MailSpoolTest, KeepsAnEmptyDraft) {
  TestMail mail(Header("m"));
  TextBlocks draft;
  // A draft without lines is not the same as no draft. Reading must give the empty draft here and
  // not fall back to the text with "Hello".
  mail.filing.text.stored_copy = &draft;
  EXPECT_EQ(Read(spool.AddMessage(mail.filing)->message, true), Texts());
  ExpectSound();
}

TEST_F(MailSpoolTest, TellsWhatWasOnlyBegun) {
  for (bool is_whole : {true, false}) {
    TestMail mail(Header(is_whole ? "whole" : "begun", "Plan [1/2]"));
    mail.filing.is_whole = is_whole;
    std::uint32_t message = spool.AddMessage(mail.filing)->message;
    // The lowest bit is set in both cases and the next one only for a whole message, hence 3 or 1.
    // The item and the entry of the Message-ID must agree.
    EXPECT_EQ(Item(message, 1).second_flags() & 3, is_whole ? 3 : 1);
    EXPECT_EQ(base.GetMessageIdText(message)->flags & 3, is_whole ? 3 : 1);
    EXPECT_EQ(Item(message, 1).set() != 0, is_whole);  // half a fragment must not be joined
  }
}

TEST_F(MailSpoolTest, KeepsMessagesWithTheSameIdApart) {
  std::vector<std::uint32_t> numbers;
  for (const char* text : {"first", "second"})
    for (const Texts& header : {Header("same"), Texts{"Subject: no id"}}) {
      TestMail mail(header, {text});
      std::optional<MailSpool::Added> added = spool.AddMessage(mail.filing);
      ASSERT_TRUE(added);
      EXPECT_EQ(Read(added->message).back(), text);
      numbers.push_back(added->message);
    }
  // Read again after the later messages were stored, to show that neither the same ID nor a
  // missing one made them replace the earlier texts.
  EXPECT_EQ(Read(numbers[0]).back(), "first");
  EXPECT_EQ(Read(numbers[1]).back(), "first");
  ExpectSound();
}

TEST_F(MailSpoolTest, LinksFragmentsToTheirSet) {
  // The static count gives each message its own ID, f1, f2 and so on, so that they differ in more
  // than their subjects.
  auto add = [&](Texts more, const std::string& subject, MailFiling::Counting counting) {
    static int count = 0;
    Texts lines = Header("f" + std::to_string(++count), subject);
    lines.insert(lines.end(), more.begin(), more.end());
    TestMail mail(lines);
    mail.filing.counted_by_subject = counting;
    return spool.AddMessage(mail.filing).value();
  };
  using enum MailFiling::Counting;
  MailSpool::Added partial =
      add({"MIME-Version: 1.0", "Content-Type: message/partial; id=\"x@example.com\"; number=2; total=2"}, "a", kNever);
  EXPECT_EQ(base.GetMessageIdText(partial.set)->text, "<\"x@example.com\">");
  // Number 2 of a total of 2 is the last fragment, so the flag is added to the number. The kNever
  // passed above concerns counting by subject only and leaves message/partial alone.
  EXPECT_EQ(Item(partial.message).fragment(), 2 | ItemRecord::kLastFragment);
  MailSpool::Added counted = add({}, "plan.zip [1/2]", kUnlessSent);
  // The name of the set is made from the subject without the fragment's own number but with the
  // total, so 1/2 and 2/2 would lead to the same set.
  EXPECT_EQ(base.GetMessageIdText(counted.set)->text, "<\"plan.zip [2]\">");
  EXPECT_EQ(Item(counted.message).fragment(), 1);
  EXPECT_EQ(add({}, "plan.zip [2/2]", kNever).set, 0u);
  ExpectSound();
}

TEST_F(MailSpoolTest, RefusesWhatItCantStore) {
  TestMail mail(Header("large"));
  mail.filing.copies[0].flags = ItemRecord::kOutgoing;
  // The envelope belongs to the copies' data, which each block has to hold in full. 1300
  // recipients are too many for that, and 1200 still fit.
  mail.filing.recipients.resize(1300, {{"", "ben@example.com"}, {}});
  EXPECT_FALSE(spool.AddMessage(mail.filing));
  // A refused message must leave nothing behind, not even its Message-ID.
  EXPECT_EQ(base.FindByMessageId("<large@example.com>")->number, 0u);
  EXPECT_EQ(spool.CountMessages(), 0u);
  ExpectSound();
  mail.filing.recipients.resize(1200);
  EXPECT_TRUE(spool.AddMessage(mail.filing));
  ExpectSound();
}

// Its rebuilt file would be a little longer.
TEST_F(MailSpoolTest, TakesNewMailOnlyAsLongAsItCanBeRebuilt) {
  // Makes the protected header() reachable without a cast: the using declaration opens the name,
  // and the member pointer taken through Access still has the type of the class that declares it,
  // so it works on a plain MailSpool.
  struct Access : MailSpool {
    using MailSpool::header;
  };
  TestMail mail(Header("m1"));
  FileTransaction transaction({&base, &spool});
  ASSERT_TRUE(transaction);
  const core::HeaderPage& header = (spool.*&Access::header)();
  const std::uint32_t end = header.used_end();
  // Pretends that the file is almost full, without writing it. This end is 48 MB below the 4 GB
  // that 32 bits can count, so the small message would fit, and only a lower limit can refuse it.
  header.used_end() = 0xFD000000;
  EXPECT_FALSE(spool.AddMessage(mail.filing));
  // With the old end the same message is accepted, so the length alone was the reason, and the
  // refusal did not spoil the open transaction.
  header.used_end() = end;
  EXPECT_TRUE(spool.AddMessage(mail.filing));
}

TEST_F(MailSpoolTest, NoticesDamage) {
  // Longer than the 32768 bytes of the buffer below and not packable, so the text needs a second
  // block. NextMessageText moves the key on to that one.
  TestMail mail(Header("m"), {Noise(60000)});
  std::uint32_t message = spool.AddMessage(mail.filing)->message;
  TextKey key;
  ASSERT_EQ(base.FindMessageText(message, false, key), Found::kFound);
  ASSERT_EQ(base.NextMessageText(key), Found::kFound);
  std::string bytes(32768, '\0');
  std::optional<std::uint16_t> length = spool.ReadRecordAt(key.record(), bytes);
  ASSERT_TRUE(length);
  bytes.resize(*length);
  // Each round changes one byte of a fresh copy: four places near the start of the block and one
  // far inside it. Both reading and Check have to notice each of them.
  for (std::size_t place : {2, 4, 6, 8, 20000}) {
    std::string damaged = bytes;
    ++damaged[place];
    ASSERT_TRUE(spool.WriteRecordAt(key.record(), damaged));
    EXPECT_FALSE(spool.ReadMessage(message)) << place;
    EXPECT_FALSE(spool.Check().empty());
  }
  ASSERT_TRUE(spool.WriteRecordAt(key.record(), bytes));
  EXPECT_EQ(Read(message).back(), Noise(60000));
}

TEST_F(MailSpoolTest, OpensOnlyBesideItsBase) {
  ASSERT_TRUE(store.Close());
  const std::string spool_bytes = folder.Read("MSPOOL");
  // The own fields end the header, whose end stands at 16 behind the banner.
  const std::size_t own_fields = LoadLittle<std::uint32_t>(&spool_bytes[128 + 16]) - StoreHeader::kSize;
  // An empty message means that the spool must open without a prompt. Version 21 is newer than the
  // 20 of FormatVersion and is refused, while 19 is still taken. The byte at 20 is raised by one,
  // so it differs whatever the date was.
  struct {
    std::size_t field;
    char value;
    std::string message;
  } cases[] = {{0, 1, "Bad or incompatible file of message texts"},
               {2, 21, LoadString(27141)},
               {2, 19, ""},
               {20, char(spool_bytes[own_fields + 20] + 1), "Does not match the index file's creation date"},
               {24, 100, "The index file is an old copy"},
               {27, 100, ""}};
  for (const auto& [field, value, message] : cases) {
    std::string changed = spool_bytes;
    changed[own_fields + field] = value;
    // The sum is made to fit the changed header again. Otherwise it would give the change away
    // before the check of the field itself is reached.
    folder.Write("MSPOOL", WithSoundHeaderSum(changed));
    prompts.shown.clear();
    MailStore again;
    EXPECT_EQ(again.Open(folder), message.empty()) << field;
    EXPECT_EQ(prompts.shown.empty() ? "" : prompts.shown.back().lines.back(), message) << field;
  }
}

// As after a backup that was made while the programs ran.
TEST_F(MailSpoolTest, TouchesNoOtherMessageIfItIsOlderThanItsBase) {
  ASSERT_TRUE(store.Close());
  const std::string older = folder.Read("MSPOOL");
  MailStore later;
  TestMail anns(Header("ann"), {"Recipe"}), bens(Header("ben"), {"Secret"});
  ASSERT_TRUE(later.Open(folder));
  const std::uint32_t message = later.spool.AddMessage(anns.filing).value().message;
  ASSERT_TRUE(later.Close());
  // The base now knows Ann's message, but the spool is from before it. Ben's message can be
  // written to the very place where the base expects Ann's text.
  folder.Write("MSPOOL", older);
  ASSERT_TRUE(later.Open(folder));
  const std::uint32_t other = later.spool.AddMessage(bens.filing).value().message;
  // Reading Ann's message must fail and not show Ben's text. Deleting it must succeed and leave
  // Ben's block alone, which the read of the other message and the count confirm.
  EXPECT_FALSE(later.spool.ReadMessage(message));
  EXPECT_FALSE(later.spool.ReadHeader(message));
  EXPECT_TRUE(later.base.DeleteMessageTexts(message));
  std::optional<StoredText> text = later.spool.ReadMessage(other);
  EXPECT_EQ(Lines(text.value().lines).back(), "Secret");
  EXPECT_EQ(later.spool.CountMessages(), 1u);
  ASSERT_TRUE(later.Close());
}

// Whatever the moment it dies at.
TEST_F(MailSpoolTest, ACrashLeavesAMessageWholeOrNotThere) {
  {
    TestMail mail(Header("old"));
    ASSERT_TRUE(spool.AddMessage(mail.filing) && store.Close());
  }
  const std::string spool_bytes = folder.Read("MSPOOL"), base_bytes = folder.Read("MAILBASE");
  int missing = 0, whole = 0;
  // Each round lets the disk die two changes later than the last, with the second argument of
  // DyingDisk alternating. The loop ends when the child gets through and returns 0.
  for (int n = 1, ended = -1; ended != 0; n += 2) {
    folder.Write("MSPOOL", spool_bytes);
    folder.Write("MAILBASE", base_bytes);
    // The store dies in a child with its own cache and engine, so nothing that it held in memory
    // can help the parent, which sees only the files.
    ended = InChild([&] {
      DyingDisk disk(n, n % 4 == 1);
      BlockCache cache(4, disk);
      RecordEngine engine(cache);
      MailStore dying(engine);
      TestMail mail(Header("new", "Re: Plan [1/2]"), {Noise(50000)});
      return dying.Open(folder) && dying.spool.AddMessage(mail.filing) && dying.Close() ? 0 : 1;
    });
    // -1 means that the child died as planned. 1 would mean that a call was refused while the
    // process lived on.
    ASSERT_TRUE(ended == 0 || ended == -1) << "refused at change " << n;
    MailStore found;
    ASSERT_TRUE(found.Open(folder)) << "after change " << n;
    ASSERT_EQ(found.base.Check(), Texts()) << "after change " << n;
    ASSERT_EQ(found.spool.Check(), Texts()) << "after change " << n;
    std::uint32_t message = found.base.FindByMessageId("<new@example.com>")->number;
    // Number 0 means that the base does not know the message. The spool must then count only the
    // old one, and otherwise both.
    ++(message ? whole : missing);
    ASSERT_EQ(found.spool.CountMessages(), message ? 2u : 1u);
    if (message) {
      EXPECT_EQ(Lines(found.spool.ReadMessage(message)->lines).back(), Noise(50000));
    }
    ASSERT_TRUE(found.Close());
  }
  // The loop proves little unless both outcomes occurred. The last round, which runs to its end,
  // should give at least one whole message.
  EXPECT_GT(missing, 5);
  EXPECT_GT(whole, 0);
}

TEST_F(MailSpoolTest, TwoProgramsFillOneSpool) {
  // Closed before the fork, so that the children open the files themselves and do not share the
  // parent's open store.
  ASSERT_TRUE(store.Close());
  constexpr int kMessages = 40;
  pid_t children[2];
  for (int program = 0; program < 2; ++program) {
    children[program] = fork();
    if (children[program]) continue;
    MailStore own;
    bool done = own.Open(folder, IndexedFile::kCommit | IndexedFile::kQuiet);
    for (int i = 0; done && i < kMessages; ++i) {
      std::string name = std::to_string(program) + "-" + std::to_string(i);
      // The noise grows from 0 to 58500 bytes, so short and long messages of both programs mix in
      // the spool. The name as last line tells whose text was read.
      TestMail mail(Header(name, "Plan " + std::to_string(i)), {Noise(std::size_t(i) * 1500, unsigned(i)), name});
      std::optional<MailSpool::Added> added = own.spool.AddMessage(mail.filing);
      done = added && Lines(own.spool.ReadMessage(added->message)->lines).back() == name;
    }
    // Ends the child here, without the destructors and exit handlers of the test program that it
    // was copied from.
    _exit(done && own.Close() ? 0 : 1);
  }
  for (pid_t child : children) {
    int status = 0;
    waitpid(child, &status, 0);
    EXPECT_EQ(status, 0);
  }
  ASSERT_TRUE(store.Open(folder));
  ExpectSound();
  EXPECT_EQ(spool.CountMessages(), 2u * kMessages);
  for (int i = 0; i < kMessages; ++i)
    for (const char* program : {"0-", "1-"}) {
      std::string name = program + std::to_string(i);
      EXPECT_EQ(Read(base.FindByMessageId("<" + name + "@example.com>")->number).back(), name);
    }
}

}  // namespace
}  // namespace store
