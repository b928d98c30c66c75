/*
 * Runs the scan over whole messages written as strings and checks which files come out in a
 * temporary folder. Decode sets up the job, the log and the reader for one message, and the tests
 * then read the folder. Where the list of files is compared too, it shows that nothing else was
 * written besides the log.
 */
#include "message/mime/attachment_scan.h"

#include <gtest/gtest.h>

#include "core/base/testing/scripted_prompts.h"
#include "message/decode/testing/samples.h"

namespace message {
namespace {

// Decodes what the message holds into the folder.
void Decode(const TestFolder& folder, const std::string& message) {
  ScriptedPrompts prompts;
  const auto progress = prompts.ShowProgress("", "");
  DecodeLog log(folder.path());
  DecodeJob job(folder.path(), log, *progress, [](DecodeJob::Article) {});
  TextBlocks text;
  for (const std::string& line : SplitLines(message)) text.Append(line);
  ChunkReader reader(text);
  // The scan opens and closes no article itself, so this must happen around it. Finish comes
  // before the tests look at the files.
  job.BeginArticle("subject", 0);
  EXPECT_TRUE(AttachmentScan(reader, job).Run());
  job.EndArticle();
  job.Finish();
}

// Covers the places where a file can stand: in front of the first boundary, in a nested multipart,
// in an enclosed message, in an encoded attachment, and behind the last boundary.
TEST(AttachmentScan, TakesFilesOutOfEveryPart) {
  TestFolder folder;
  Decode(folder,
         "MIME-Version: 1.0\nContent-Type: multipart/mixed; boundary=out\n\n"
         "begin 644 preamble.txt\n#0V%T\n`\nend\n"
         "--out\nContent-Type: multipart/appledouble; boundary=in\n\n"
         "--in\nContent-Type: application/applefile; name=cat\nContent-Transfer-Encoding: base64\n\nAAUWBwACAAA=\n"
         "--in\nContent-Type: text/plain; name=cat.txt\nContent-Transfer-Encoding: base64\n\nQ2F0DQo=\n"
         "--out\nContent-Type: message/rfc822\n\nSubject: x\n\nbegin 644 inner.txt\n#0V%T\n`\nend\n"
         "--out\nContent-Type: text/plain\nContent-Disposition: attachment; filename=\"../e.txt\"\n"
         "Content-Transfer-Encoding: quoted-printable\n\ncaf=E9\nau lait\n"
         "--out--\nbegin 644 epilogue.txt\n#0V%T\n`\nend\n");
  EXPECT_EQ(folder.Read("preamble.txt"), "Cat");
  EXPECT_EQ(folder.Read("cat.txt"), "Cat\r\n");
  EXPECT_EQ(folder.Read("inner.txt"), "Cat");
  // The LF within the text comes out as CR LF, while the line end before the boundary isn't part
  // of the file. The folders in the given name are dropped.
  EXPECT_EQ(folder.Read("e.txt"), "caf\xE9\r\nau lait");
  EXPECT_EQ(folder.Read("epilogue.txt"), "Cat");
  // The applefile part is named "cat", but its lines are skipped.
  EXPECT_EQ(folder.Read("cat"), "");
}

// The "=" at a line's end joins it to the empty line behind it, so the file is readable only after
// quoted-printable has been decoded. The last line has no line end and must be fed as well.
TEST(AttachmentScan, TakesNoEncodedTextForAFile) {
  TestFolder folder;
  Decode(folder,
         "MIME-Version: 1.0\nContent-Type: text/plain\nContent-Transfer-Encoding: quoted-printable\n\n"
         "caf=E9\nbegin 644 inner.txt\n#0V%T=\n\n`\nend\nau lait");
  EXPECT_EQ(folder.Read("inner.txt"), "Cat");
  EXPECT_EQ(OutputOf(folder, "ls"), "decode.log\ninner.txt\n");
}

// The first attachment holds no encoded file and is kept as it is. The second one holds cat.txt,
// so that is written and no cat.uue appears.
TEST(AttachmentScan, TakesFilesThatNeededNoEncoding) {
  TestFolder folder;
  const std::string part = "--b\nContent-Type: text/plain\nContent-Disposition: attachment; filename=";
  Decode(folder, "MIME-Version: 1.0\nContent-Type: multipart/mixed; boundary=b\n\n--b\n\nSee the figures\n" + part +
                     "figures.csv\n\n1;2\n3;4\n\n" + part + "cat.uue\n\nbegin 644 cat.txt\n#0V%T\n`\nend\n--b--\n");
  EXPECT_EQ(folder.Read("figures.csv"), "1;2\r\n3;4\r\n");
  EXPECT_EQ(folder.Read("cat.txt"), "Cat");
  EXPECT_EQ(OutputOf(folder, "ls"), "cat.txt\ndecode.log\nfigures.csv\n");
}

// The message has 25 nested multiparts, more than the scan goes into. The levels below the limit
// are fed as lines, among which the job still finds the file.
TEST(AttachmentScan, GoesNoDeeperThanTwentyLevels) {
  std::string message = "MIME-Version: 1.0\n";
  for (int i = 0; i < 25; ++i) {
    const std::string boundary = "b" + std::to_string(i) + "x";
    message += "Content-Type: multipart/mixed; boundary=" + boundary + "\n\n--" + boundary + "\n";
  }
  TestFolder folder;
  Decode(folder, message + "\nbegin 644 deep.txt\n#0V%T\n`\nend\n");
  EXPECT_EQ(folder.Read("deep.txt"), "Cat");  // as text
}

}  // namespace
}  // namespace message
