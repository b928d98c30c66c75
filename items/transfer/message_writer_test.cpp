/*
 * Stores messages through the mail import, exports them again and compares the result. Short
 * messages are checked as exact text, collected by a sink that adds to a string. Two hundred more
 * make the round trip through files that Python writes and reads, which shows whether another
 * program finds the same borders between messages. The last test needs no message, only a file
 * close to 4 GB.
 */
#include "items/transfer/message_writer.h"

#include <sys/wait.h>

#include <filesystem>

#include "items/transfer/mail_import.h"
#include "items/transfer/testing/transfer_fixture.h"
#include "store/mail/mail_base.h"

namespace items {
namespace {

class MessageWriterTest : public TransferFixture {
 protected:
  std::uint32_t Store(const std::string& text) {
    MailImport import(home);
    EXPECT_TRUE(import.Open(Write(IndexedFile(IndexedRecord(text, text.size() + 16, text.size())))));
    EXPECT_EQ(import.ImportSome(box), MailImport::kEnd);
    EXPECT_EQ(import.added(), 1u);
    return home.mail->FindByMessageId("<" + import.subject() + "@example.org>")->number;
  }
  std::string Written(std::uint32_t message, const WrittenLines& lines) {
    std::string text;
    // The fixed arrival time makes the date in the envelope line known: day 0 was a Thursday,
    // January 1.
    EXPECT_TRUE(WriteStoredMessage({*home.mail_spool, message, TimeValue(0)}, lines, [&](std::string_view more) {
      text += more;
      return true;
    }));
    return text;
  }
  bool Python(const std::string& program) {
    std::string file = Write(program);
    // An assertion that fails in the program ends Python with a status other than 0, and so does a
    // missing interpreter.
    return WEXITSTATUS(std::system(("python3 " + file).c_str())) == 0;
  }
};

TEST_F(MessageWriterTest, Separators) {
  std::uint32_t message = Store("Subject: 1\nMessage-ID: <1@example.org>\n\nFrom here\nFrom: there\n");
  std::string text = Written(message, {.separator = Separator::kMailbox});
  EXPECT_TRUE(text.starts_with("From <> Thu Jan  1 ")) << text;
  EXPECT_TRUE(text.ends_with("\r\n\r\n>From here\r\nFrom: there\r\n\r\n")) << text;
  EXPECT_EQ(Written(message, {.separator = Separator::kNewsBatch, .first = 4, .last = 5}),
            "#! rnews 11\n\nFrom here\n");

  message = Store("Return-Path: <ben@example.org>\nSubject: 2\nMessage-ID: <2@example.org>\n\n");
  EXPECT_TRUE(Written(message, {.separator = Separator::kMailbox}).starts_with("From ben@example.org Thu Jan  1 "));
}

// Python's mailbox module writes a file and reads what we make of it.
TEST_F(MessageWriterTest, OtherProgramsMailboxFiles) {
  const std::string theirs = folder.Path("theirs"), ours = folder.Path("ours");
  if (!Python("import sys\nsys.exit(0)")) GTEST_SKIP() << "no Python here";
  // In a raw string the escapes reach Python unchanged. Each body has a line "From " and a number,
  // which would split the message if it weren't marked. The attachment of number 190 has 48640
  // bytes, about 66 KB in base64, so it takes more than one portion.
  const std::string messages = R"(
import mailbox, email.message
def messages():
    for number in range(200):
        message = email.message.EmailMessage()
        message['From'] = 'ben@example.org'
        message['To'] = 'ann@example.com'
        message['Subject'] = 'Gr\u00fc\u00dfe %d' % number
        message['Message-ID'] = '<%d@example.org>' % number
        message.set_content('Hello\nFrom %d\n\n' % number + 'x' * number + '\n')
        if number % 10 == 0:
            message.add_attachment(bytes(range(256)) * number, maintype='image', subtype='gif')
        yield message
)";
  ASSERT_TRUE(Python(messages + "box = mailbox.mbox('" + theirs + "')\nfor message in messages(): box.add(message)\n" +
                     "box.flush()\n"));
  MailImport import(home);
  ASSERT_TRUE(import.Open(theirs));
  while (import.ImportSome(box) == MailImport::kMore) {
  }
  EXPECT_EQ(import.added(), 200u);

  ExportFile file;
  ASSERT_TRUE(file.Open(ours, GENERIC_WRITE, 0, CREATE_ALWAYS));
  for (int i = 0; i < 200; ++i) {
    const std::uint32_t message = home.mail->FindByMessageId("<" + std::to_string(i) + "@example.org>")->number;
    ASSERT_TRUE(WriteStoredMessage({*home.mail_spool, message, CurrentTime()}, {.separator = Separator::kMailbox},
                                   AppendTo(file)));
  }
  ASSERT_TRUE(file.Close());
  // The generator runs again to give the expected messages. Line ends, the added ">" and empty
  // lines at the end are evened out first, since the mailbox format changes them.
  EXPECT_TRUE(Python(messages + "import email, email.policy\nbox = mailbox.mbox('" + ours + R"(')
assert len(box) == 200, len(box)
for ours, theirs in zip(box, messages()):
    ours = email.message_from_bytes(ours.as_bytes(), policy=email.policy.default)
    assert ours['Subject'] == theirs['Subject'], ours['Subject']
    pairs = list(zip(ours.walk(), theirs.walk()))
    assert len(pairs) == len(list(theirs.walk()))
    for a, b in pairs:
        if a.is_multipart(): continue
        a, b = a.get_payload(decode=True), b.get_payload(decode=True)
        a, b = (x.replace(b'\r\n', b'\n').replace(b'>From', b'From').rstrip(b'\n') for x in (a, b))
        assert a == b, (a[:300], b[:300])
)"));
}

TEST_F(MessageWriterTest, FilesMayGrowBeyond4GB) {
  // Two bytes below 4 GB, so "Hello" crosses the border and "!" begins behind it.
  constexpr std::uintmax_t kLength = (std::uintmax_t{1} << 32) - 2;
  const std::string path = Write("");
  std::filesystem::resize_file(path, kLength);
  ExportFile file;
  // OPEN_ALWAYS keeps the length set above; CREATE_ALWAYS would empty the file.
  ASSERT_TRUE(file.Open(path, GENERIC_WRITE, 0, OPEN_ALWAYS));
  EXPECT_TRUE(file.Append("Hello") && file.Append("!") && file.Close());
  EXPECT_EQ(std::filesystem::file_size(path), kLength + 6);
}

}  // namespace
}  // namespace items
