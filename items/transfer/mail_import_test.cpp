/*
 * Writes small mailbox and indexed files, imports them for seat 1 and compares how many messages
 * were added and how many were duplicates. Several tests import the same file repeatedly and
 * change the stored copies in between, since the outcome depends on who holds a copy and where it
 * lies. Others check the stored text, or give the reader broken links, a file that is cut while
 * open, and offsets beyond 4 GB. The box that Import fills and BoxItems counts is the fixture's
 * `box`, so a test that assigns it redirects both.
 */
#include "items/transfer/mail_import.h"

#include <gmock/gmock.h>

#include <filesystem>
#include <fstream>

#include "items/offline_mail_base.h"
#include "items/transfer/attachment_removal.h"
#include "items/transfer/message_writer.h"
#include "items/transfer/testing/transfer_fixture.h"
#include "store/admin/admin_file.h"
#include "store/news/news_base.h"
#include "store/setup/testing/test_delivery.h"
#include "store/spool/mail_spool.h"

namespace items {
namespace {

// `more` is for further header lines and must end each with a newline, because the newline behind
// it is the one that closes the header.
std::string Letter(const std::string& id, const std::string& more = "", const std::string& body = "Hello\n") {
  return "From: Ben <ben@example.org>\nTo: ann@example.com\nSubject: " + id + "\nMessage-ID: <" + id +
         "@example.org>\n" + more + "\n" + body;
}

class MailImportTest : public TransferFixture {
 protected:
  // "added duplicates", and whether it failed.
  std::string Import(const std::string& path) {
    MailImport import(home);
    if (!import.Open(path)) return "can't be opened";
    MailImport::Result result;
    while ((result = import.ImportSome(box)) == MailImport::kMore) {
    }
    return std::to_string(import.added()) + " " + std::to_string(import.duplicates()) +
           (result == MailImport::kFailed ? " failed" : "");
  }
  unsigned BoxItems() {
    MailBox found;
    EXPECT_EQ(home.mail->FindBox(box, found), Found::kFound);
    return found.items;
  }
};

TEST_F(MailImportTest, MailboxFile) {
  const std::string envelope = "From ben@example.org Tue Dec 15 13:45:10 1998\n";
  // The line before the first envelope is skipped. Then come 1, 2, 1 again and one without an id,
  // which makes three added and one duplicate. The last message has CRLF and no newline at its
  // end.
  const std::string path = Write("This is no message.\n" + envelope + Letter("1", "", "Hello\n>From here\n") +
                                 envelope + Letter("2", "Date: Mon, 14 Dec 1998 10:00:00 +0100\n") + envelope +
                                 Letter("1") + envelope + "Subject: without an id\r\n\r\nx");
  EXPECT_EQ(Import(path), "3 1");
  EXPECT_EQ(BoxItems(), 3u);
  std::string text = TextOf(*home.mail_spool, "<1@example.org>");
  // Without a Date line the time comes from the envelope. The zone is that of the machine, so the
  // comparison stops before it.
  EXPECT_TRUE(text.starts_with("Received: by example.com with IMPORT\n ; Tue, 15 Dec 1998 13:45:10 ")) << text;
  EXPECT_TRUE(text.ends_with("\nHello\n>From here\n")) << text;
  text = TextOf(*home.mail_spool, "<2@example.org>");
  EXPECT_THAT(text, testing::HasSubstr("IMPORT\n ; Mon, 14 Dec 1998 10:00:00 +0100\n"));
}

TEST_F(MailImportTest, TextsMayHaveLinesThatBeginWithFrom) {
  // Both lines that begin with "From " have an empty line behind them, not a header line, so they
  // stay text. Of the two empty lines before "From x" one belongs to the text and the other is the
  // separator.
  const std::string text = "Hello\n\nFrom here on it is text.\n\nFrom Tuesday 15 December 1998 at 10:00 on\n\n";
  EXPECT_EQ(Import(Write("From ben@example.org Tue Dec 15 13:45:10 1998\n" + Letter("1", "", text) + "\nFrom x\n" +
                         Letter("2") + "From - Tue Dec 15 13:45:10 1998\nX: y\n\n")),
            "3 0");
  EXPECT_TRUE(TextOf(*home.mail_spool, "<1@example.org>").ends_with("\n" + text));
}

// An answer that came first names the original, which isn't here yet.
TEST_F(MailImportTest, AnOriginalAfterItsReply) {
  EXPECT_EQ(Import(Write("From x\n" + Letter("reply", "In-Reply-To: <1@example.org>\n") + "From x\n" + Letter("1"))),
            "2 0");
  EXPECT_NE(TextOf(*home.mail_spool, "<1@example.org>"), "");
}

TEST_F(MailImportTest, OnlyTheUsersOwnCopyIsADuplicate) {
  const std::string path = Write("From x\n" + Letter("1"));
  const std::uint32_t bens = home.mail->CreateBox("Ben's", 2)->id, second = home.mail->CreateBox("Old mail", 1)->id;
  MailImport import(home);
  ASSERT_TRUE(import.Open(path));
  // Puts the letter into a box of seat 2. The user of seat 1 has no copy by that, so his own
  // import still adds one.
  EXPECT_EQ(import.ImportSome(bens), MailImport::kEnd);
  box = second;
  EXPECT_EQ(Import(path), "1 0");
  EXPECT_EQ(BoxItems(), 1u);
  EXPECT_EQ(Import(path), "0 1");
}

// Otherwise it would be lost to the user once Ben opens it.
TEST_F(MailImportTest, GivesTheUserAnOwnCopyOfWhatIsStillShared) {
  // "family" stands for seats 1 and 2, so the letter received below is one item that both share.
  // The tables and rules must be loaded again before the delivery can know the name.
  ASSERT_TRUE(home.mail->EnsureSeatBoxes(2) && home.admin->WriteUser({.number = 2, .name = "ben"}, "") &&
              home.admin->WriteEmailName("family", {1, 2}) && home.admin->LoadTables(*home.seats) &&
              home.mail->RefreshRules(*home.rules) != Refreshed::kFailed);
  ASSERT_TRUE(ReceiveTestMail(home, {"To: family@example.com", "Message-ID: <1@example.org>"}, {}, {}));
  // Counted as a duplicate, but KeepOwnCopy also splits the shared item, so that Ben's reading it
  // below leaves the user's copy in the box.
  EXPECT_EQ(Import(Write("From x\n" + Letter("1"))), "0 1");

  const MailBase::UserMessage bens = home.mail->WalkUserMessages(2)->at(0);
  ASSERT_TRUE(home.mail->SetItemFlags(ItemRecord::kRead, ItemRecord::kRead, bens.message, bens.recipient, 2, bens.box));
  EXPECT_EQ(BoxItems(), 1u);
}

TEST_F(MailImportTest, TakesWhatWasDeletedOutOfTheWasteBasket) {
  // What was fetched from a server is known by the server's id.
  const Texts lines{"Received: from pop by example.com with POP3", " id <17.ann@pop> for <ann@pop>",
                    "To: ann@example.com", "Message-ID: <1@example.org>"};
  ASSERT_TRUE(ReceiveTestMail(home, lines, {}, {}));
  const std::string path = Write("From x\n" + Letter("1") + "From x\n" + Letter("2"));
  EXPECT_EQ(Import(path), "1 1");

  for (const char* id : {"<17.ann@pop>", "<2@example.org>"})
    EXPECT_EQ(home.mail->MoveItem(home.mail->FindByMessageId(id)->number, 1,
                                  {ItemState::kInTray, ItemState::kWasteBasket, 1, box}),
              MailBase::MoveResult::kMoved);
  // Both come back by being moved out of the waste basket, which counts as added although nothing
  // new is stored.
  EXPECT_EQ(Import(path), "2 0");
  EXPECT_EQ(BoxItems(), 2u);
}

TEST_F(MailImportTest, BringsBackTheAttachmentsThatWereRemoved) {
  UserRights rights;
  rights.SetTables(home.seats);
  rights.SignOn(1, 0);
  OfflineMailBase mail(home, rights);
  const auto waste = [&](const MessageItem& item) {
    return mail.MoveItem({item.message, item.recipient, Tray::kInTray, 1, box}, {Tray::kWasteBasket});
  };
  // The shortened letter lies in the in tray in the first round and in the waste basket in the
  // second. Each round has its own id, so the first import finds nothing known.
  for (const bool is_deleted : {false, true}) {
    const std::string whole = Write("From x\n" + Letter(is_deleted ? "1" : "2", "", "Look:\nR0lG\n"));
    ASSERT_EQ(Import(whole), "1 0");
    MessageItem item(mail);
    ASSERT_EQ(mail.ReadItem(home.mail->WalkUserMessages(1)->back().message, 1, item), Found::kFound);
    // RemoveAttachments makes `item` stand for the shortened letter, so the whole one must be
    // remembered before.
    const MessageItem old = item;
    // Counted from 0, the two lines that the import adds and the four of Letter are 0 to 5, the
    // empty line is 6, "Look:" 7 and the picture 8.
    constexpr std::size_t kPicture = 8;  // its line
    ASSERT_TRUE(RemoveAttachments(item, {{.first_line = kPicture, .last_line = kPicture, .summary = "image"}}));
    const auto is_kept_on_server = [&] { return home.mail->CheckServerCopy(old.message)->is_wanted; };
    ASSERT_TRUE(home.mail->SetMirrored({old.message}, true) && home.mail->ReplaceCopy(old.message, 1, item.message));
    ASSERT_TRUE(waste(old) == OfflineMailBase::MoveResult::kMoved && mail.EmptyWasteBasket(1));
    std::string shortened;
    ASSERT_TRUE(WriteStoredMessage({*home.mail_spool, item.message, {}}, {.separator = Separator::kMailbox},
                                   [&](std::string_view text) {
                                     shortened += text;
                                     return true;
                                   }));
    ASSERT_THAT(shortened, testing::EndsWith("Look:\r\n\r\nimage\r\n\r\n\r\n"));
    if (is_deleted) {
      ASSERT_EQ(waste(item), OfflineMailBase::MoveResult::kMoved);
    }
    EXPECT_EQ(is_kept_on_server(), !is_deleted);
    // The shortened letter names a removal that the file's header lacks, so IsCopy doesn't accept
    // it and the whole letter is added.
    EXPECT_EQ(Import(whole), "1 0");
    EXPECT_TRUE(is_kept_on_server());
    EXPECT_EQ(Import(whole), "0 1");
    // The whole letter that the user now has names no removals, so it passes as a copy of the
    // shortened one too.
    EXPECT_EQ(Import(Write(shortened)), "0 1");
  }
}

TEST_F(MailImportTest, LinesOfAnyLength) {
  // Longer than three steps of 65,536 bytes, so NextLine has to join four reads to find its end.
  const std::string longest(200000, 'x');
  EXPECT_EQ(Import(Write("From x\n" + Letter("1", "", longest + "\nend\n") + "From x\n" + Letter("2"))), "2 0");
  std::string text = TextOf(*home.mail_spool, "<1@example.org>");
  std::erase(text, '\n');
  EXPECT_TRUE(text.ends_with(longest + "end"));
}

TEST_F(MailImportTest, IndexedFiles) {
  const std::string one = Letter("1", "", "From here on it is text\n"), two = Letter("2");
  // The distance is 16 for the head, the text and 2 for "##", which lies between the records and
  // must not get into the message.
  EXPECT_EQ(Import(Write(IndexedFile(IndexedRecord(one + "##", one.size() + 18, one.size()) +
                                     IndexedRecord(two, two.size() + 16, two.size())))),
            "2 0");
  EXPECT_TRUE(TextOf(*home.mail_spool, "<1@example.org>").ends_with("\nFrom here on it is text\n"));

  // A length and a distance that lead nowhere.
  const std::string three = Letter("3"), four = Letter("4");
  // A distance of 0 is less than a record's head: the message is stored, and the next read fails.
  // The huge distance after it leads past the end of the file, which counts as a normal end.
  EXPECT_EQ(Import(Write(IndexedFile(IndexedRecord(three, 0, three.size())))), "1 0 failed");
  EXPECT_EQ(Import(Write(IndexedFile(IndexedRecord(four, 0xFFFFFFF0, 0xFFFFFFFF)))), "1 0");
  // Too short for an indexed file, so it is read as a mailbox in which no message begins.
  EXPECT_EQ(Import(Write("JMF6")), "0 0");

  // A text that would contain the next record.
  const std::string five = Letter("5", "", "The end\n"), six = Letter("6");
  // The first length reaches to the end of the second record. It is cut to the distance less 16,
  // which is the size of `five`.
  EXPECT_EQ(Import(Write(IndexedFile(IndexedRecord(five, five.size() + 16, five.size() + six.size() + 16) +
                                     IndexedRecord(six, six.size() + 16, six.size())))),
            "2 0");
  EXPECT_TRUE(TextOf(*home.mail_spool, "<5@example.org>").ends_with("\nThe end\n"));
}

TEST_F(MailImportTest, AFileThatIsCutMeanwhileEndsThere) {
  const std::string path = Write(std::string(70'000, 'x') + "\n" + std::string(200'000, 'y'));
  ImportFile file;
  std::string_view line;
  ASSERT_TRUE(file.Open(path));
  ASSERT_EQ(file.NextLine(line), ImportFile::kLine);
  // The first call has read two steps, up to 131,072. The next asks for 65,536 bytes more, gets
  // 18,928 and takes 150,000 as the new end, so the rest of the y's is still returned as a line.
  std::filesystem::resize_file(path, 150'000);
  EXPECT_EQ(file.NextLine(line), ImportFile::kLine);
  EXPECT_EQ(file.NextLine(line), ImportFile::kEnd);
}

TEST_F(MailImportTest, FilesMayBeLongerThan4GB) {
  constexpr std::uint32_t kFar = 0xFFFFFF00;
  const std::string first = Letter("1"), second = Letter("2");
  const std::string path = Write(IndexedFile(IndexedRecord(first, kFar, first.size())));
  std::fstream file(path, std::ios::in | std::ios::out | std::ios::binary);
  for (const std::int64_t times : {1, 2}) {
    // `times` has 64 bits, so the product does too; in 32 bits, twice kFar would wrap around. The
    // records lie at 84, about 4 GB and about 8 GB, and the gaps are skipped, not written.
    file.seekp(84 + times * kFar);
    file << IndexedRecord(times == 1 ? first : second, kFar, second.size());
  }
  // The stream stays open during the import, so the records must leave its buffer first.
  ASSERT_TRUE(file.flush());
  EXPECT_EQ(Import(path), "2 1");
}

}  // namespace
}  // namespace items
