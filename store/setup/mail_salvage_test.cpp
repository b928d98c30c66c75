/*
 * Checks the rebuilding of damaged mail files from end to end. SetUp creates a store in a test
 * folder and fills it with 60 messages; a typical test then spoils some bytes or deletes a file,
 * runs SalvageMail, opens the store again and looks at what came back. Describe turns the messages
 * into lines of text, so that the state after a rebuild can be compared with the one before.
 * Spoiling and rebuilding need the files closed, so a UserFiles that prepares something lives in a
 * block of its own, and a new one is opened for the checks.
 */
#include "store/setup/mail_salvage.h"

#include <gtest/gtest.h>

#include "core/base/testing/scripted_prompts.h"
#include "core/file/path_names.h"
#include "core/records/program_kind.h"
#include "message/body/chunk_reader.h"
#include "platform/base/resources.h"
#include "store/setup/create_installation.h"
#include "store/setup/spool_scan.h"
#include "store/setup/store_check.h"
#include "store/setup/strings.h"
#include "store/setup/testing/test_delivery.h"
#include "store/setup/user_files.h"
#include "testkit/test_folder.h"

namespace store {
namespace {

using Texts = std::vector<std::string>;
// A multiple of 3, 4, 5 and 10, the divisors SetUp uses to pick messages: 20 are marked as read,
// 15 go to the second box, 12 come without their whole text and 6 are deleted, which leaves 54 to
// be described.
constexpr int kMessages = 60;

class MailSalvage : public testing::Test {
 protected:
  // What Ann has written goes into the out tray.
  static void Post(const Installation& home, const Texts& lines, const std::vector<std::uint16_t>& copies) {
    MessageHeader header;
    header.ParseHeaders(lines);
    TextBlocks body;
    LocalDelivery delivery(home, header, lines);
    delivery.filing().text = {.header = lines, .has_empty_line = true, .body = &body};
    // FileWritten leaves the copies filed, so the moves below start from kFiled. Copies are
    // numbered from 1, and the caller names those that are to wait in the out tray.
    const auto stored = MailIntake(home).Store(delivery, [&] { return delivery.FileWritten({.seat = 1}); });
    ASSERT_TRUE(stored);
    for (const std::uint16_t copy : copies)
      ASSERT_EQ(home.mail->MoveItem(stored->message, copy, {ItemState::kFiled, ItemState::kOutTray, 1}),
                MailBase::MoveResult::kMoved);
  }

  // Ann's default box has all messages; every third one is read, every fourth in another box, some have been deleted.
  void SetUp() override {
    SetProgramKind(ProgramKind::kMail);
    ProfileStore settings;
    ASSERT_TRUE(CreateInstallation({folder.Path("home"), "Ann", "ann", "example.com", ""}, settings));
    paths = DataPaths::Read(settings);
    UserFiles files;
    Open(files);
    MailBase& mail = *files.installation().mail;
    const std::uint32_t box = mail.GetSeatBoxes(1)->front().id, other = mail.CreateBox("Travel", 1)->id;
    ASSERT_TRUE(mail.ReplaceRules(other, 1, {{.kind = 1, .text = "s=travel"}}));
    for (int i = 0; i < kMessages; ++i) {
      TextBlocks body;
      // Message 3 gets 600 lines, message 7 none, so that long, short and empty bodies lie side by
      // side in the spool. As 10007 is a prime and no body has more than 1200 lines, the
      // remainders differ from line to line within a body.
      for (int line = 0; line < 200 * (i % 7); ++line) body.Append(std::to_string(line * 7919 % 10007 + i));
      // The last argument is false for messages 1, 6, 11 and so on. They count as having more text
      // elsewhere, and Describe marks them with a "+".
      ASSERT_TRUE(ReceiveTestMail(files.installation(),
                                  {"From: Cleo <cleo@example.org>", "To: ann@example.com",
                                   "Subject: plan " + std::to_string(i), "Message-ID: " + Id(i)},
                                  body, {"<ann@example.com>"}, i % 5 != 1));
      const std::uint32_t message = NumberOf(files, i);
      // The mark is set before the move, because the call names the box in which the message lies,
      // and that is still the default one here.
      if (i % 3 == 0) {
        ASSERT_TRUE(mail.SetItemFlags(ItemRecord::kRead, ItemRecord::kRead, message, 1, 1, box));
      }
      // Unless one of the two lines below changes it, the move leads from the default box to
      // itself. The conditions can't both hold: a multiple of 4 is even, and a number that ends in
      // 9 is odd.
      MailBase::Move move{ItemState::kInTray, ItemState::kInTray, 1, box, box};
      if (i % 4 == 0) move.new_box = other;
      if (i % 10 == 9) move.to = ItemState::kWasteBasket, move.new_box = 0;
      ASSERT_EQ(mail.MoveItem(message, 1, move), MailBase::MoveResult::kMoved);
    }
    ASSERT_TRUE(mail.EmptyWasteBasket(1, {}));
    // Taken after the waste basket has been emptied, so the deleted messages are missing from it,
    // and a rebuild that brought one back would show up as a longer list.
    before = Describe(files);
  }

  static std::string Id(int i) { return "<" + std::to_string(i) + "@example.org>"; }
  static std::uint32_t NumberOf(UserFiles& files, int i) {
    return files.installation().mail->FindByMessageId(Id(i))->number;
  }
  // Files a message of which only the copies matter. Returns its number.
  static std::uint32_t AddCopies(const Installation& home, const std::string& id, std::vector<MailCopy> copies,
                                 std::uint16_t flags = 0) {
    const Texts lines{"Message-ID: " + id};
    MessageHeader header;
    header.ParseHeaders(lines);
    // Added after parsing, so the flags found in the header lines stay and those of the caller
    // join them.
    header.flags |= flags;
    const auto added =
        home.mail_spool->AddMessage({.header = &header, .text = {.header = lines}, .copies = std::move(copies)});
    // An ASSERT can't stand in a function that returns a value, so a failure is noted here and the
    // caller gets 0 as the number.
    EXPECT_TRUE(added);
    return added ? added->message : 0;
  }
  // One that lies in several users' in trays.
  static MailCopy SharedBy(std::vector<std::uint32_t> boxes) {
    return {.flags = ItemRecord::kSeveralBoxes | ItemRecord::kSeatFromClaim,
            .state = ItemState::kInTray,
            .boxes = std::move(boxes)};
  }
  // The user must have boxes already: front() of an empty list is undefined. Tests that use
  // further users call EnsureSeatBoxes first.
  static std::uint32_t BoxOf(MailBase& mail, std::uint16_t user) { return mail.GetSeatBoxes(user)->front().id; }
  // In the file.
  static std::uint32_t PlaceOf(MailBase& mail, std::uint32_t message, std::uint16_t copy) {
    StoredRecord item;
    EXPECT_EQ(mail.FindItem(message, copy, item), Found::kFound);
    // The number of a stored record serves as its byte position in the mail base, which is why
    // tests can pass it on to Overwrite. It should be read after the last change to the copy,
    // since a record that is written again may end up in another place.
    return item.number;
  }
  // An ASSERT that fails here leaves just this helper. The test is marked as failed but goes on
  // with its next line, and may then stumble over files that aren't open.
  void Open(UserFiles& files) {
    ASSERT_EQ(files.SignOn(paths, "ann", ""), UserFiles::SignedOn::kDone);
    ASSERT_TRUE(files.Open());
  }
  // Each message with its mail box, its marks and its length; "+" when there is more of it elsewhere.
  static Texts Describe(UserFiles& files) {
    const Installation& home = files.installation();
    Texts texts;
    for (int i = 0; i < kMessages; ++i) {
      StoredRecord record;
      MailBox box;
      TextPair sender;
      std::string subject;
      // A deleted message has no copy 1 and is left out, so the list gets shorter and the index in
      // it is no longer the message's number: entry 9 is message 10.
      if (home.mail->FindItem(NumberOf(files, i), 1, record) != Found::kFound) continue;
      ItemRecord item(record.bytes);
      std::optional<StoredText> text = home.mail_spool->ReadMessage(item.message());
      // Stays 0 if the text can't be read, so a lost text shows as a wrong number of lines and not
      // as a missing entry. The header lines and the empty line are counted as well.
      std::size_t lines = 0;
      if (text) {
        ChunkReader reader(text->lines);
        for (std::string_view line; reader.Next(line) == ChunkReader::kLine;) ++lines;
      }
      EXPECT_EQ(home.mail->FindBox(item.box(), box), Found::kFound);
      EXPECT_TRUE(home.mail->GetSubject(item.subject(), subject) && home.mail->ReadNamePair(item.sender(), sender));
      // Message 0, for example, is a multiple of 3 and of 4, so its line begins with "plan 0 by
      // Cleo in Travel read ".
      texts.push_back(subject + " by " + sender.first + " in " + box.name +
                      (item.Is(ItemRecord::kRead) ? " read " : " ") + std::to_string(lines) +
                      (item.Is(ItemRecord::kHasText) ? "" : "+"));
    }
    return texts;
  }
  static void Overwrite(const std::string& path, std::uint32_t position, std::uint32_t length) {
    Overwrite(path, position, std::string(length, 'x'));
  }
  static void Overwrite(const std::string& path, std::uint32_t position, const std::string& bytes) {
    XFile file;
    // The file is opened for this writer alone, so this fails while a UserFiles still has it open.
    // OPEN_EXISTING keeps the contents: bytes are replaced in place, and the length stays the same
    // as long as the range lies within the file.
    ASSERT_TRUE(file.Open(path, GENERIC_WRITE, 0, OPEN_EXISTING));
    file.SetPosition(position);
    ASSERT_TRUE(file.WriteString(bytes) && file.Close());
  }
  static std::uint32_t LengthOf(const std::string& path) {
    XFile file;
    EXPECT_TRUE(file.Open(path, GENERIC_READ, FILE_SHARE_READ, OPEN_EXISTING));
    // A length that can't be read becomes 0, which would send the damage to the start of the file.
    return file.GetLength().value_or(0);
  }

  TestFolder folder;
  DataPaths paths;
  // What Describe says of the sound store at the end of SetUp.
  Texts before;
};

TEST_F(MailSalvage, CountsAMessageWhoseTextIsDamagedAsLost) {
  ScriptedPrompts prompts;
  constexpr std::uint32_t kInsideTheRecord = 40;
  // The scan gives the places of the texts without the base. The damage goes 40 bytes into the
  // first one, past its start, so that it can still be found there but no longer agrees with what
  // was stored.
  const std::uint32_t first_text = ScanMailSpool(paths.MailSpool())->keys.front().record();
  Overwrite(paths.MailSpool(), first_text + kInsideTheRecord, 1);
  const std::optional<SalvagedMail> result = SalvageMail(paths);
  ASSERT_TRUE(result);
  // A damaged text must move from one count to the other: with 54 messages before, 53 are
  // recovered and 1 is lost.
  EXPECT_EQ(result->messages, before.size() - 1);
  EXPECT_EQ(result->lost, 1u);
}

// What a header or a damaged text contains by chance may look like free space that reaches over sound texts.
TEST_F(MailSalvage, TakesNoOtherBytesForFreeSpace) {
  constexpr std::uint32_t kEndOfUsedSpace = HeaderPage::kPosition + 20, kInsideTheRecord = 40;
  // Scanned before anything is spoilt, as the measure for the two scans in the loop.
  const std::vector<TextKey> sound = ScanMailSpool(paths.MailSpool())->keys;
  const std::uint32_t first = sound.front().record(), later = sound[sound.size() / 2].record() + kInsideTheRecord;
  // The false free space is made to end exactly here, at a zero byte in the middle of a later
  // text. That text is spoilt by it, which is the first of the two that may be missing.
  Overwrite(paths.MailSpool(), later, std::string(1, '\0'));
  for (const std::uint32_t place : {kEndOfUsedSpace, first + kInsideTheRecord}) {
    // The byte 0xFE and a length of four bytes, low byte first, imitate a piece of free space.
    // With place 1000 and later 9000 the length is 8000, and a scan that believed it would step
    // over the sound texts in between.
    std::string free = "\xFE    ";
    StoreLittle(&free[1], later - place);
    Overwrite(paths.MailSpool(), place, free);
    // In the second round the false mark lies inside the first text. Spoiling that text's first
    // byte as well keeps the scan from taking the text as a whole and passing over the mark.
    if (place > first) Overwrite(paths.MailSpool(), first, 1);
    constexpr std::size_t kDamaged = 2;
    // The first and the later text may be gone, but no others. The damage of the first round is
    // still there in the second.
    EXPECT_GE(ScanMailSpool(paths.MailSpool())->keys.size(), sound.size() - kDamaged) << place;
  }
}

TEST_F(MailSalvage, ReadsFilesWhoseHeadersAreDamaged) {
  ScriptedPrompts prompts;
  // Wipes the spool from its first byte to the end of the fixed part of its header, while in the
  // base a single byte of the header is changed.
  Overwrite(paths.MailSpool(), 0, HeaderPage::kPosition + HeaderPage::kFixedLength);
  Overwrite(paths.MailBase(), HeaderPage::kPosition + 50, 1);
  const std::optional<SalvagedMail> result = SalvageMail(paths);
  ASSERT_TRUE(result);
  EXPECT_EQ(result->lost, 0u);
  UserFiles files;
  Open(files);
  // Not even a read mark or a box name may be lost, since the records behind the headers are
  // sound.
  EXPECT_EQ(Describe(files), before);
}

TEST_F(MailSalvage, SaysThatAnotherProgramHasTheFilesAndLeavesNothingBehind) {
  ScriptedPrompts prompts;
  UserFiles other;
  Open(other);
  // Listed after the other program has opened the files, so that anything it creates itself is in
  // both lists and a difference can come from the failed rebuild alone.
  const Texts names = FindFileNames(paths.mail + "*");
  EXPECT_FALSE(SalvageMail(paths));
  ASSERT_EQ(prompts.shown.size(), 1u);
  EXPECT_EQ(prompts.shown[0].lines.back(), LoadString(text::kSalvageNeedsFiles));
  EXPECT_EQ(FindFileNames(paths.mail + "*"), names);
}

TEST_F(MailSalvage, TheAdminFileIsRestoredFromItsCopy) {
  // The second round relies on the first: the file must have been restored, or Overwrite would
  // find none to open.
  for (const bool is_missing : {true, false}) {
    if (is_missing)
      DeleteFile(paths.AdminFile());
    else
      Overwrite(paths.AdminFile(), HeaderPage::kPosition + 50, 1);
    ScriptedPrompts prompts;
    UserFiles files;
    // No answers are prepared yet, so the offer to restore the file isn't accepted. The same
    // object must then be able to sign on once the answers are there.
    EXPECT_EQ(files.SignOn(paths, "ann", ""), UserFiles::SignedOn::kRefused);
    prompts.answers = {kYes};
    if (!is_missing) prompts.answers.push_front(kOk);  // The damage is reported first.
    Open(files);
    EXPECT_EQ(Describe(files), before);
  }
}

TEST_F(MailSalvage, MailCanBeReadWhenTheDiskIsFull) {
  struct FullDisk : Disk {
    // Reading is left as it is, so every write that reaches the disk fails while the files can
    // still be read.
    DWORD Write(HANDLE, std::uint64_t, const void*, DWORD) override { return ERROR_DISK_FULL; }
  } disk;
  ScriptedPrompts prompts;
  BlockCache cache(64, disk);
  RecordEngine engine(cache);
  // The engine uses the cache, and the cache the disk. They are declared in this order so that the
  // files are destroyed first and the disk last.
  UserFiles files(engine);
  Open(files);
  EXPECT_NE(files.rights(), 0u);
  EXPECT_EQ(Describe(files), before);
}

TEST_F(MailSalvage, NothingChangesInSoundFiles) {
  ScriptedPrompts prompts;
  std::optional<SalvagedMail> result = SalvageMail(paths);
  ASSERT_TRUE(result);
  EXPECT_EQ(result->messages, before.size());
  EXPECT_EQ(result->lost, 0u);
  UserFiles files;
  Open(files);
  EXPECT_EQ(Describe(files), before);
  // The check returns a list of faults, so an empty one means that base and spool fit together.
  EXPECT_EQ(CheckStore(files.installation()), Texts());
  MailBox box;
  EXPECT_EQ(files.installation().mail->GetSeatBoxes(1)->size(), 2u);
  // The old pair must have been moved there and nothing else with it, such as a half-finished new
  // file.
  EXPECT_EQ(FindFileNames(paths.mail + "MAILBASE.old/*"), (Texts{"MAILBASE", "MSPOOL"}));
  EXPECT_TRUE(prompts.shown.empty());
}

// Their sections are deleted on the server together with the letter, so they must know it.
TEST_F(MailSalvage, JoinedLettersKeepTheirSections) {
  ScriptedPrompts prompts;
  // Looks at the first section alone. It must be both wanted and known to lie on the server, as a
  // rebuild could lose either of the two.
  const auto is_kept = [](const Installation& home) {
    const MailBase::ServerCopy copy = home.mail->CheckServerCopy(home.mail->FindByMessageId("<s1@x>")->number).value();
    return copy.is_wanted && copy.is_mirrored;
  };
  {
    UserFiles files;
    Open(files);
    const Installation& home = files.installation();
    for (const std::string number : {"1", "2"}) {
      // Both sections name the same id and a total of 2, which is how message/partial tells what
      // belongs together. The letter can be joined only when number 2 has come, in the second
      // round.
      const Texts lines{"Message-ID: <s" + number + "@x>",
                        "Content-Type: message/partial; id=\"all@x\"; total=2; number=" + number};
      MessageHeader header;
      header.ParseHeaders(lines);
      header.flags |= ItemRecord::kMirrored;
      TextBlocks body;
      for (const char* line : {"Subject: Whole", "", "Text"}) body.Append(line);
      MailIntake intake(home);
      const auto stored = intake.Receive(header, {.header = lines, .has_empty_line = true, .body = &body});
      ASSERT_TRUE(stored);
      intake.JoinCompleted(*stored);
    }
    // Makes sure that the joining has worked before the rebuild, so that a failure below can be
    // blamed on the rebuild.
    ASSERT_TRUE(is_kept(home));
  }
  ASSERT_TRUE(SalvageMail(paths));
  UserFiles files;
  Open(files);
  EXPECT_TRUE(is_kept(files.installation()));
  EXPECT_EQ(CheckStore(files.installation()), Texts());
}

// Two users have removed different attachments from one letter.
TEST_F(MailSalvage, ALetterStaysOnTheServerForEachUserWhoShortenedIt) {
  ScriptedPrompts prompts;
  std::vector<std::uint32_t> letters;
  {
    UserFiles files;
    Open(files);
    const Installation& home = files.installation();
    // The whole letter has two copies and comes first, so that letters[1] and letters[2] are the
    // shortened ones for copies 1 and 2.
    letters.push_back(AddCopies(home, "<whole@x>", std::vector<MailCopy>(2), ItemRecord::kMirrored));
    for (const char* id : {"<one@x>", "<other@x>"}) letters.push_back(AddCopies(home, id, {MailCopy()}));
    for (const std::uint16_t copy : {1, 2}) {
      // The copy is first tied to its shortened letter and then thrown away, so from here on it is
      // the two shortened letters that keep the whole one wanted.
      ASSERT_TRUE(home.mail->ReplaceCopy(letters[0], copy, letters[copy]));
      ASSERT_EQ(home.mail->MoveItem(letters[0], copy, {ItemState::kFiled, ItemState::kWasteBasket, 1}),
                MailBase::MoveResult::kMoved);
    }
  }
  ASSERT_TRUE(SalvageMail(paths));
  UserFiles files;
  Open(files);
  MailBase& mail = *files.installation().mail;
  // The whole letter must still be wanted before each of the two moves and no longer after them.
  // Had the rebuild restored one tie instead of two, the second round would already find it
  // unwanted.
  for (const std::uint32_t shortened : {letters[2], letters[1]}) {
    EXPECT_TRUE(mail.CheckServerCopy(letters[0])->is_wanted);
    EXPECT_EQ(mail.MoveItem(shortened, 1, {ItemState::kFiled, ItemState::kWasteBasket, 1}),
              MailBase::MoveResult::kMoved);
  }
  EXPECT_FALSE(mail.CheckServerCopy(letters[0])->is_wanted);
}

// Whoever deletes or imports a letter that others have as well gets a copy of his own, of which the texts know nothing.
TEST_F(MailSalvage, EachUserHasASharedLetterWhicheverCopyIsDamaged) {
  using Users = std::vector<std::uint16_t>;
  struct Letter {
    Users with_own_copy;                 // of those who shared it: 1, 2 and 3
    std::vector<std::uint16_t> damaged;  // numbers of copies
    std::vector<Users> holders;          // of each copy after the rebuild
    Users deleted_by = {};
  };
  // In the first row user 1 splits off copy 2, and copy 1 stays with 2 and 3. Copy 2 is damaged,
  // and user 1 must get a copy back. In the fourth, copies 2 and 3 of users 1 and 2 are damaged,
  // while copy 1 still says that it is user 3's. In the last, nothing is damaged but user 1 has
  // deleted his copy, so he must not get one again.
  const std::vector<Letter> letters{{{1}, {2}, {{2, 3}, {1}}},
                                    {{1}, {1}, {{1}, {2}, {3}}},
                                    {{1}, {1, 2}, {{1}, {2}, {3}}},
                                    {{1, 2}, {2, 3}, {{3}, {1}, {2}}},
                                    {{1}, {}, {{2, 3}}, {1}}};
  ScriptedPrompts prompts;
  for (const bool was_read_once : {false, true}) {
    const auto id_of = [&](std::size_t letter) {
      // The letters of the first round are still in the store during the second, so they need
      // different ids.
      return "<" + std::to_string(letter) + (was_read_once ? "-read@x>" : "@x>");
    };
    const auto number_of = [&](MailBase& mail, std::size_t letter) {
      return mail.FindByMessageId(id_of(letter))->number;
    };
    const auto set_read = [&](MailBase& mail, std::uint16_t flag) {
      for (std::size_t i = 0; i < letters.size(); ++i)
        EXPECT_TRUE(mail.SetItemFlags(flag, ItemRecord::kRead, number_of(mail, i), 1, 1, BoxOf(mail, 1)));
    };
    {
      UserFiles files;
      Open(files);
      MailBase& mail = *files.installation().mail;
      // Gives boxes to the users up to 3, as AddCopies below asks for the first box of each of
      // them.
      ASSERT_TRUE(mail.EnsureSeatBoxes(3));
      for (std::size_t i = 0; i < letters.size(); ++i)
        AddCopies(files.installation(), id_of(i), {SharedBy({BoxOf(mail, 1), BoxOf(mail, 2), BoxOf(mail, 3)})});
      if (was_read_once) set_read(mail, ItemRecord::kRead);
    }
    // It notes that one of them has the letters for himself, which he then gives back.
    if (was_read_once) {
      ASSERT_TRUE(SalvageMail(paths));
    }
    std::vector<std::uint32_t> damaged;
    {
      UserFiles files;
      Open(files);
      MailBase& mail = *files.installation().mail;
      if (was_read_once) set_read(mail, 0);
      for (std::size_t i = 0; i < letters.size(); ++i) {
        const std::uint32_t message = number_of(mail, i);
        // Copy 1 is the shared one, so a new copy has a number above 1. The users are split off in
        // the order of the list, which decides the numbers in `damaged`.
        for (const std::uint16_t user : letters[i].with_own_copy)
          ASSERT_GT(mail.SplitItem(message, 1, user, BoxOf(mail, user)).value_or(0), 1);
        for (const std::uint16_t user : letters[i].deleted_by)
          ASSERT_TRUE(mail.RemoveUserCopy({message, 2, BoxOf(mail, user)}, user));
        // Places are collected after the letter's splits and deletions, but the damage has to wait
        // until the files are closed.
        for (const std::uint16_t copy : letters[i].damaged) damaged.push_back(PlaceOf(mail, message, copy));
      }
    }
    for (const std::uint32_t place : damaged) Overwrite(paths.MailBase(), place, 1);
    ASSERT_TRUE(SalvageMail(paths));
    UserFiles files;
    Open(files);
    MailBase& mail = *files.installation().mail;
    for (std::size_t i = 0; i < letters.size(); ++i) {
      std::vector<Users> holders;
      ASSERT_TRUE(mail.VisitItems(number_of(mail, i), [&](const StoredRecord& item) {
        // If the holders can't be read, an empty list takes their place, which matches no entry in
        // the table.
        holders.push_back(mail.GetHolders(ItemRecord(item.bytes)).value_or(Users()));
        return true;
      }));
      EXPECT_EQ(holders, letters[i].holders) << i << " " << was_read_once;
    }
    EXPECT_EQ(CheckStore(files.installation()), Texts());
  }
}

TEST_F(MailSalvage, WhatAUserHasDeletedStaysDeletedThoughItsIndexIsDamaged) {
  struct Access : MailBase {
    using MailBase::header;
  };
  const std::string id = "<two@x>";
  std::uint32_t root = 0;
  {
    UserFiles files;
    Open(files);
    MailBase& mail = *files.installation().mail;
    ASSERT_TRUE(mail.EnsureSeatBoxes(2));
    std::vector<MailCopy> copies;
    for (const std::uint16_t user : {1, 2})
      copies.push_back({.seat = user, .box = BoxOf(mail, user), .state = ItemState::kInTray});
    const std::uint32_t message = AddCopies(files.installation(), id, copies);
    ASSERT_TRUE(mail.RemoveUserCopy({message, 1, BoxOf(mail, 1)}, 1));
    const HeaderPage& header = (mail.*&Access::header)();
    for (unsigned i = 0; i < header.index_count(); ++i)
      if (header.index(i).number() == mail_index::kItems) root = header.index(i).root();
  }
  ScriptedPrompts prompts;
  Overwrite(paths.MailBase(), root, 100);
  ASSERT_TRUE(SalvageMail(paths));
  UserFiles files;
  Open(files);
  MailBase& mail = *files.installation().mail;
  const std::uint32_t message = mail.FindByMessageId(id)->number;
  StoredRecord item;
  // Copy 1 must be absent, not just unreadable. The damaged index can't say whether it was deleted
  // or lost, so the rebuild has to find that out in another way.
  EXPECT_EQ(mail.FindItem(message, 1, item), Found::kNone);
  EXPECT_EQ(mail.FindItem(message, 2, item), Found::kFound);
}

TEST_F(MailSalvage, ASharedLetterIsKeptAlsoIfAllItsCopiesAreDamagedAndItsBoxesGone) {
  ScriptedPrompts prompts;
  std::vector<std::uint32_t> damaged;
  {
    UserFiles files;
    Open(files);
    MailBase& mail = *files.installation().mail;
    ASSERT_TRUE(mail.EnsureSeatBoxes(3));
    const std::map<std::uint16_t, std::uint32_t> boxes{{2, mail.CreateBox("Club", 2)->id},
                                                       {3, mail.CreateBox("Club", 3)->id}};
    const std::uint32_t letter = AddCopies(files.installation(), "<club@x>", {SharedBy({boxes.at(2), boxes.at(3)})});
    // User 2 gets copy 2, and copy 1 remains with user 3, which the choice of the copy number
    // below relies on.
    ASSERT_TRUE(mail.SplitItem(letter, 1, 2, boxes.at(2)));
    for (const auto& [user, box] : boxes) {
      const std::uint16_t copy = user == 2 ? 2 : 1;
      ASSERT_EQ(mail.MoveItem(letter, copy, {ItemState::kInTray, ItemState::kFiled, user, box}),
                MailBase::MoveResult::kMoved);
      // The copy is filed before its box is deleted, so it outlives the box. Its place is read
      // last, when the record has stopped changing.
      ASSERT_TRUE(mail.DeleteBox(box));
      damaged.push_back(PlaceOf(mail, letter, copy));
    }
  }
  for (const std::uint32_t place : damaged) Overwrite(paths.MailBase(), place, 1);
  ASSERT_TRUE(SalvageMail(paths));
  UserFiles files;
  Open(files);
  // A number of 0 would mean that the id is unknown. Which box or user the letter goes to is left
  // open here.
  EXPECT_NE(files.installation().mail->FindByMessageId("<club@x>")->number, 0u);
}

// The texts say what the messages were when they came.
TEST_F(MailSalvage, WithoutTheBase) {
  ScriptedPrompts prompts;
  ASSERT_TRUE(DeleteFile(paths.MailBase()));
  std::optional<SalvagedMail> result = SalvageMail(paths);
  ASSERT_TRUE(result);
  EXPECT_FALSE(result->has_old_base);
  UserFiles files;
  Open(files);
  EXPECT_EQ(CheckStore(files.installation()), Texts());
  Texts after = Describe(files);
  // The numbers are compared and not the lines, because read marks and the second box stood in the
  // base. Messages deleted before must not return from the spool either.
  ASSERT_EQ(after.size(), before.size());
  // Message 1 has 200 lines of body, 4 header lines and an empty line, which makes 205. The "+"
  // shows that the rebuild still knows that its text isn't complete.
  EXPECT_EQ(after[1], "plan 1 by Cleo in mailbox 205+");
}

TEST_F(MailSalvage, WithoutTheBaseNobodyElseReadsWhatWasMadePrivate) {
  constexpr std::uint8_t kPublic = 0, kPrivate = 1;
  ScriptedPrompts prompts;
  const auto access_of = [](MailBase& mail) {
    StoredRecord record;
    EXPECT_EQ(mail.FindItem(mail.FindByMessageId("<diary@example.org>")->number, 1, record), Found::kFound);
    const ItemRecord item(record.bytes);
    return std::pair(item.owner().value(), item.access().value());
  };
  {
    UserFiles files;
    Open(files);
    const Installation& home = files.installation();
    MailBase& mail = *home.mail;
    // The tables are loaded again so that the open store knows the new workgroup before a box is
    // given to it.
    ASSERT_TRUE(home.admin->WriteWorkgroup({.number = kFirstWorkgroup, .name = "adults", .ids = {1, 2}}) &&
                home.admin->LoadTables(*home.seats));
    ASSERT_TRUE(
        mail.UpdateBox(mail.GetSeatBoxes(1)->front().id, {.item_owner = kFirstWorkgroup, .item_access = kPublic}));
    TextBlocks body;
    ASSERT_TRUE(ReceiveTestMail(files.installation(), {"To: ann@example.com", "Message-ID: <diary@example.org>"}, body,
                                {"<ann@example.com>"}, true));
    EXPECT_EQ(access_of(mail), std::pair(kFirstWorkgroup, kPublic));
    // The letter came as the workgroup's and public, and is made private afterwards. As the base
    // is deleted next, the change must also have been noted outside it.
    ASSERT_EQ(mail.SetItemDelivery(mail.FindByMessageId("<diary@example.org>")->number, 1, 1, kPrivate), Found::kFound);
  }
  ASSERT_TRUE(DeleteFile(paths.MailBase()));
  ASSERT_TRUE(SalvageMail(paths));
  UserFiles files;
  Open(files);
  EXPECT_EQ(access_of(*files.installation().mail), std::pair(std::uint16_t{1}, kPrivate));
}

TEST_F(MailSalvage, NobodyElseReadsALetterWhoseBoxesAreAllGone) {
  ScriptedPrompts prompts;
  StoredRecord item;
  const auto find = [&](MailBase& mail) {
    const std::uint32_t message = mail.FindByMessageId("<diary@example.org>")->number;
    EXPECT_EQ(mail.FindItem(message, 1, item), Found::kFound);
    return message;
  };
  {
    UserFiles files;
    Open(files);
    const Installation& home = files.installation();
    MailBase& mail = *home.mail;
    std::vector<std::uint32_t> boxes;
    for (const char* name : {"Club", "Chess"}) {
      boxes.push_back(mail.CreateBox(name, 1)->id);
      // Both boxes get the same rule, so the one letter belongs to two boxes when it arrives.
      ASSERT_TRUE(mail.ReplaceRules(boxes.back(), 1, {{4, 1, 0, "chess"}}));
    }
    // Rules that have just been stored must be loaded before the letter is received, or it would
    // be sorted without them.
    ASSERT_NE(mail.RefreshRules(*home.rules), Refreshed::kFailed);
    TextBlocks body;
    ASSERT_TRUE(ReceiveTestMail(home, {"Subject: chess", "Message-ID: <diary@example.org>"}, body,
                                {"<ann@example.com>"}, true));
    const std::uint32_t message = find(mail);
    ASSERT_TRUE(mail.SetItemFlags(ItemRecord::kRead, ItemRecord::kRead, message, 1, 1, boxes[0]));
    ASSERT_EQ(mail.MoveItem(message, 1, {ItemState::kInTray, ItemState::kFiled, 1, boxes[0]}),
              MailBase::MoveResult::kMoved);
    for (const std::uint32_t box : boxes) ASSERT_TRUE(mail.DeleteBox(box));
    // Fills `item` again after the last change, as its number is the place that is damaged below.
    find(mail);
  }
  Overwrite(paths.MailBase(), item.number, 1);
  ASSERT_TRUE(SalvageMail(paths));
  UserFiles files;
  Open(files);
  find(*files.installation().mail);
  EXPECT_EQ(ItemRecord(item.bytes).owner(), 1);
  EXPECT_EQ(ItemRecord(item.bytes).access(), kPrivateAccess);
}

TEST_F(MailSalvage, WithoutTheBaseMailFromTheHouseholdIsInTheInTrayToo) {
  ScriptedPrompts prompts;
  {
    UserFiles files;
    Open(files);
    const Installation& home = files.installation();
    Post(home, {"From: ann@example.com", "To: ann@" + home.site->values().local_domain, "Subject: to myself"}, {1, 2});
    ASSERT_TRUE(home.mail->ProcessOutTray(true, [](std::uint32_t) {}));
  }
  ASSERT_TRUE(DeleteFile(paths.MailBase()));
  ASSERT_TRUE(SalvageMail(paths));
  UserFiles files;
  Open(files);
  const Installation& home = files.installation();
  Texts subjects;
  const std::vector<MailBase::UserMessage> in_tray = home.mail->WalkUserMessages(1).value();
  for (const MailBase::UserMessage& item : in_tray) {
    StoredRecord record;
    ASSERT_EQ(home.mail->FindItem(item.message, item.recipient, record), Found::kFound);
    // emplace_back returns the new element, so the subject is read straight into the list.
    ASSERT_TRUE(home.mail->GetSubject(ItemRecord(record.bytes).subject(), subjects.emplace_back()));
  }
  // Exactly one: the rebuild may neither forget the delivery within the household nor file the
  // letter twice.
  EXPECT_EQ(std::ranges::count(subjects, "to myself"), 1);
  EXPECT_EQ(CheckStore(home), Texts());
}

// It would be as bad to send one twice as never to send it.
TEST_F(MailSalvage, AWaitingLetterWhoseItemIsDamagedWaitsOnOrIsReported) {
  struct Letter {
    std::string to;
    bool was_sent = false, is_header_damaged = false;
    ItemState state = ItemState::kFiled;
    bool is_reported = false;
  };
  int letters = 0;
  // The first letter still waits and its recipient isn't done, so it waits on. The second was sent
  // and is just filed. With two recipients, or with the header of the base gone as well, nobody
  // can tell what was sent, so the letter is filed and reported.
  for (const Letter& letter : {Letter{.to = "dora@example.org", .state = ItemState::kOutTray},
                               {.to = "dora@example.org", .was_sent = true},
                               {.to = "dora@example.org, eve@example.org", .is_reported = true},
                               {.to = "dora@example.org", .is_header_damaged = true, .is_reported = true}}) {
    SCOPED_TRACE(++letters);
    ScriptedPrompts prompts;
    const std::string id = "<letter" + std::to_string(letters) + "@example.com>";
    StoredRecord item;
    const auto find_item = [&](MailBase& mail) { return mail.FindItem(mail.FindByMessageId(id)->number, 1, item); };
    {
      UserFiles files;
      Open(files);
      MailBase& mail = *files.installation().mail;
      Post(files.installation(), {"From: ann@example.com", "To: " + letter.to, "Message-ID: " + id}, {1});
      if (letter.was_sent) {
        // Marks the first recipient as done. The letter that uses this has a single one, so
        // nothing remains to be sent.
        const auto note_success = [](Envelope& envelope) { envelope.recipients.front().status |= Envelope::kDone; };
        ASSERT_EQ(mail.UpdateOutgoing(mail.FindByMessageId(id)->number, 1, MailBase::Hold::kRelease, note_success),
                  Found::kFound);
      }
      ASSERT_EQ(find_item(mail), Found::kFound);
    }
    // The item's record is spoilt at its first byte, so its state has to come from what else the
    // files say.
    Overwrite(paths.MailBase(), item.number, 1);
    if (letter.is_header_damaged) Overwrite(paths.MailBase(), 0, HeaderPage::kPosition + HeaderPage::kFixedLength);
    const std::optional<SalvagedMail> result = SalvageMail(paths);
    ASSERT_TRUE(result);
    EXPECT_EQ(result->has_filed_unsent, letter.is_reported);
    UserFiles files;
    Open(files);
    ASSERT_EQ(find_item(*files.installation().mail), Found::kFound);
    EXPECT_EQ(ItemRecord(item.bytes).state(), letter.state);
    EXPECT_EQ(CheckStore(files.installation()), Texts());
  }
}

TEST_F(MailSalvage, WhatWaitedAtAnEarlierRebuildMayHaveBeenSentSince) {
  ScriptedPrompts prompts;
  {
    UserFiles files;
    Open(files);
    Post(files.installation(), {"From: ann@example.com", "To: dora@example.org", "Message-ID: <waits@example.com>"},
         {1});
  }
  const auto count_waiting = [this] {
    // Asked before the rebuild, which creates a base. The first call has one and expects no
    // report; the second has none and expects the letter to be reported.
    const bool had_base = PathExists(paths.MailBase());
    EXPECT_EQ(SalvageMail(paths)->has_filed_unsent, !had_base);
    UserFiles files;
    Open(files);
    return files.installation().mail->ReadOutTray()->size();
  };
  EXPECT_EQ(count_waiting(), 1u);
  ASSERT_TRUE(DeleteFile(paths.MailBase()));
  // The text noted at the first rebuild that the letter was waiting. Without a base nobody knows
  // what has happened since, so it must not go back to the out tray.
  EXPECT_EQ(count_waiting(), 0u);
}

TEST_F(MailSalvage, TheCheckListsDamageWithoutAnAlertForEachRead) {
  ScriptedPrompts prompts;
  const std::uint32_t first_text = ScanMailSpool(paths.MailSpool())->keys.front().record();
  // Spoils 300 bytes from the start of a text. Opening must still work, and the damage appears in
  // the list of the check and not as a message on the screen.
  Overwrite(paths.MailSpool(), first_text, 300);
  UserFiles files;
  Open(files);
  EXPECT_NE(CheckStore(files.installation()), Texts());
  EXPECT_EQ(prompts.shown.size(), 0u);
}

TEST_F(MailSalvage, DamagedPlaces) {
  for (std::uint32_t part = 1; part < 8; ++part) {
    ScriptedPrompts prompts;
    // The length is measured anew in each round, because the round before has written a new base.
    // Dividing first gives a whole step: with 80,003 bytes it is 10,000, and part 3 begins at
    // 30,000.
    Overwrite(paths.MailBase(), LengthOf(paths.MailBase()) / 8 * part, 300);
    std::optional<SalvagedMail> result = SalvageMail(paths);
    ASSERT_TRUE(result);
    UserFiles files;
    Open(files);
    EXPECT_EQ(CheckStore(files.installation()), Texts());
    EXPECT_EQ(Describe(files).size(), before.size()) << part;
  }
  Overwrite(paths.MailSpool(), LengthOf(paths.MailSpool()) / 2, 300);
  ScriptedPrompts prompts;
  std::optional<SalvagedMail> result = SalvageMail(paths);
  ASSERT_TRUE(result);
  UserFiles files;
  Open(files);
  EXPECT_EQ(CheckStore(files.installation()), Texts());
  // The 300 bytes may lie across the border of two texts, so of 54 messages 52 must remain.
  EXPECT_GE(Describe(files).size(), before.size() - 2);
}

}  // namespace
}  // namespace store
