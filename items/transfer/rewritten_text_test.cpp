#include "items/transfer/rewritten_text.h"

#include "items/transfer/mail_import.h"
#include "items/transfer/testing/transfer_fixture.h"
#include "store/mail/mail_base.h"

namespace items {
namespace {

class RewrittenTextTest : public TransferFixture {
 protected:
  std::string Rewrite(const std::string& text, const std::vector<RemovedPart>& removed, bool with_header = true) {
    MailImport import(home);
    EXPECT_TRUE(import.Open(Write("From x\n" + text)));
    EXPECT_EQ(import.ImportSome(box), MailImport::kEnd);
    const std::uint32_t message = home.mail->FindByMessageId("<1@example.org>")->number;
    std::optional<RewrittenText> result = RewriteText(*home.mail_spool, {message}, removed, with_header);
    if (!result) return "failed";
    std::string lines;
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
  const RemovedPart whole{.last_line = 20, .summary = "image", .description = "a plan"};
  EXPECT_EQ(Rewrite(message, {whole}),
            header + "X-Content-Type: image/gif;\nX-Content-MD5: 1\n\nimage\n[ original description, \"a plan\" ]\n");
  EXPECT_EQ(
      Rewrite(message, {whole}, false),
      "\nContent-Description: attachment removed, header unchanged\nimage\n[ original description, \"a plan\" ]\n");
}

}  // namespace
}  // namespace items
