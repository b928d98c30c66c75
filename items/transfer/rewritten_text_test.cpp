#include "items/transfer/rewritten_text.h"

#include <gmock/gmock.h>

#include "items/transfer/mail_import.h"
#include "items/transfer/testing/transfer_fixture.h"
#include "store/mail/mail_base.h"

namespace items {
namespace {

class RewrittenTextTest : public TransferFixture {
 protected:
  // With `sections` above 1, the same message number is passed that many times, which makes
  // RewriteText join copies as if they were fragments.
  std::string Rewrite(const std::string& text, const std::vector<RemovedPart>& removed, bool with_header = true,
                      std::size_t sections = 1) {
    MailImport import(home);
    EXPECT_TRUE(import.Open(Write("From x\n" + text)));
    EXPECT_EQ(import.ImportSome(box), MailImport::kEnd);
    const std::uint32_t message = home.mail->FindByMessageId("<1@example.org>")->number;
    const std::vector<std::uint32_t> messages(sections, message);
    std::optional<RewrittenText> result = RewriteText(*home.mail_spool, messages, removed, with_header);
    if (!result) return "failed";
    std::string lines;
    // Fields that start with "Received" and all folded lines are left out, so a continuation such
    // as " name=x" is missing from the expected texts too.
    for (const std::string& line : result->header)
      if (!line.starts_with("Received") && !line.starts_with(' ')) lines += line + "\n";
    lines += "\n";
    ChunkReader reader(result->body);
    for (std::string_view line; reader.Next(line) == ChunkReader::kLine;) lines += std::string(line) + "\n";
    return lines;
  }
};

TEST_F(RewrittenTextTest, NotesStandInTheirPlaces) {
  const std::string header = "Subject: plan [1/1]\nMessage-ID: <1@example.org>\n";
  // The import puts two lines in front, so the body begins at line 5.
  EXPECT_EQ(
      Rewrite(header + "\nabove\none\none\nbetween\ntwo\n",
              {{.first_line = 6, .last_line = 7, .summary = "image", .saved_path = "/a.gif"},
               {.first_line = 9, .last_line = 9, .wide_spacing = true, .summary = "sound", .file_name = "b"}}),
      header + "\nabove\n\nimage\n[ saved as \"/a.gif\" ]\n\nbetween\n\n\nsound\n[ original filename, \"b\" ]\n\n\n");
}

TEST_F(RewrittenTextTest, AMessageThatIsOneAttachment) {
  const std::string header = "Subject: plan\nMessage-ID: <1@example.org>\n";
  const std::string message = header + "Content-Type: image/gif;\n name=x\nContent-MD5: 1\n\nR0lG\n";
  // The range 0 to 20 starts in the header and runs past the last line, which is 8, so the whole
  // message counts as the attachment.
  const RemovedPart whole{.last_line = 20, .summary = "image", .description = "a plan"};
  EXPECT_EQ(Rewrite(message, {whole}),
            header + "X-Content-Type: image/gif;\nX-Content-MD5: 1\n\nimage\n[ original description, \"a plan\" ]\n");
  // The first line end comes from Rewrite, which puts one after the header even when that is
  // empty.
  EXPECT_EQ(
      Rewrite(message, {whole}, false),
      "\nContent-Description: attachment removed, header unchanged\nimage\n[ original description, \"a plan\" ]\n");
}

// The same subject goes through twice: one message keeps "11/2026", and two joined ones lose it
// while the encoded word before it stays as it was.
TEST_F(RewrittenTextTest, OnlyJoinedSectionsLoseTheirCounter) {
  const std::string subject = "Subject: Re: =?iso-8859-1?q?Caf=E9?= 11/2026\n";
  const std::string message = subject + "Message-ID: <1@example.org>\n\nR0lG\n";
  EXPECT_THAT(Rewrite(message, {{.last_line = 20, .summary = "image"}}), testing::StartsWith(subject));
  EXPECT_THAT(Rewrite(message, {}, true, 2), testing::StartsWith("Subject: Re: =?iso-8859-1?q?Caf=E9?=\n"));
}

TEST_F(RewrittenTextTest, ASubjectInForeignLettersStays) {
  const std::string subject = "Subject: =?utf-8?b?0KTQvtGC0L4=?= (1/2)\n";
  EXPECT_THAT(Rewrite(subject + "Message-ID: <1@example.org>\n\nR0lG\n", {}, true, 2), testing::StartsWith(subject));
}

}  // namespace
}  // namespace items
