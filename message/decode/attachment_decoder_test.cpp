/*
 * Runs whole texts through the decoder and compares the text left visible, the decoded bytes and
 * the status of each file. A helper plays the part of the caller: it keeps hidden lines until they
 * turn out to be a file or text, and offers a line again when the decoder asks for it. The inputs
 * are small texts written by hand, and the output of other encoders.
 */
#include "message/decode/attachment_decoder.h"

#include <gtest/gtest.h>

#include "message/decode/testing/samples.h"

namespace message {
namespace {

std::string ReadAll(PartData& data) {
  std::string all;
  data.Seek(0);
  for (std::string_view bytes; !(bytes = data.NextSegment()).empty();) all += bytes;
  return all;
}

struct Shown {
  std::string text;  // with "<name>" in the place of each file
  std::vector<AttachmentDecoder::File> files;
};

// As the message window does it.
Shown Show(const Lines& lines, std::string_view subject = {}) {
  Shown shown;
  std::string hidden;
  AttachmentDecoder decoder(subject);
  // Returns true if the decoder has not taken the line yet, so that it must be offered again. The
  // hidden lines are dropped in both cases, as they are now either a file or shown.
  const auto settle = [&](AttachmentDecoder::Line kind) {
    if (kind == AttachmentDecoder::kEnded) {
      shown.files.push_back(decoder.TakeFile());
      shown.text += "<" + shown.files.back().name + ">";
    } else if (kind == AttachmentDecoder::kBrokenOff) {
      shown.text += hidden;
    } else {
      return false;
    }
    hidden.clear();
    return true;
  };
  for (const std::string& line : lines) {
    auto kind = decoder.TakeLine(line);
    if (settle(kind)) kind = decoder.TakeLine(line);
    (kind == AttachmentDecoder::kHidden ? hidden : shown.text) += line + "\n";
  }
  // A file or a false alarm may still be open when the lines run out.
  settle(decoder.End());
  return shown;
}

TEST(AttachmentDecoder, FindsFilesInText) {
  // This table has lower-case letters in the places of the upper-case ones, so that "#0v%t" gives
  // "Cat" just as "#0V%T" does with the usual one.
  const std::string table = " !\"#$%&'()*+,-./0123456789:;<=>?";
  const std::string lower = "@abcdefghijklmnopqrstuvwxyz[\\]^_";
  struct Case {
    std::string text;
    std::string shown;
    std::string data;
    AttachmentDecoder::Status status = AttachmentDecoder::kWhole;
  };
  // "#0V%T" stands for three bytes: "#" is the length 3, and the digits 16, 54, 5 and 52 make
  // "Cat". So "1/3" has the right size but a wrong sum, while "16/4" promises a byte more than
  // there is and counts as too short.
  for (const Case& c : std::initializer_list<Case>{
           {"Hi\n\nbegin 644 my file.txt\n#0V%T\n`\nend\nBye\n", "Hi\n\n<my file.txt>Bye\n", "Cat"},
           {"begin 644 a long\n name\n#0V%T\n`\nend\n", "<a long name>", "Cat"},
           {"begin 644 a\n#0V%T\n\n#0V%T\n`\nend\n", "<a>", "CatCat"},
           {"begin 644 a\n#0V%T\n`\nend\nbegin 644 b\n#0V%T\n`\nend\n", "<a><b>", "Cat"},
           {"begin 644 a\n`\nend\nx\n", "<a>x\n", ""},
           {"begin 644 a\n#0V%T\nsum it up\n", "<a>sum it up\n", "Cat", AttachmentDecoder::kPiece},
           {"table\n" + table + "\n" + lower + "\nbegin 644 a\n#0v%t\n \nend\n", "<a>", "Cat"},
           {"begin 644 a\n#0V%T\n`\nend\nsum -r/size 1/3 entire input file\n", "<a>", "Cat",
            AttachmentDecoder::kWrongChecksum},
           {"begin 644 a\n#0V%T\n`\nend\nsum -r/size 16/4 entire input file\n", "<a>", "Cat",
            AttachmentDecoder::kTooShort},
           {"(This file must be converted with BinHex 4.0)\n\nis what they say\n",
            "(This file must be converted with BinHex 4.0)\n\nis what they say\n", ""},
           // Text that only looks like it.
           {"begin 4 days\nof rest\nand go on\n", "begin 4 days\nof rest\nand go on\n", ""},
           {"begin 4 days\n \nand go on\n", "begin 4 days\n \nand go on\n", ""},
           {"this is part 1/2\nof a story\n", "this is part 1/2\nof a story\n", ""},
           {"begin 6444 x\nbegin abc x\nbegin\ntable\nend\n", "begin 6444 x\nbegin abc x\nbegin\ntable\nend\n", ""},
       }) {
    const Shown shown = Show(SplitLines(c.text));
    EXPECT_EQ(shown.text, c.shown) << c.text;
    if (shown.files.empty()) continue;
    EXPECT_EQ(ReadAll(*shown.files[0].data), c.data) << c.text;
    EXPECT_EQ(shown.files[0].status, c.status) << c.text;
  }
}

TEST(AttachmentDecoder, TakesLaterPartsWhereTheSubjectTellsThem) {
  // Three data lines are one short of the four that a block without a "begin" line needs. A fourth
  // one counts only if the subject names a part, and ordinary text in its place turns all of them
  // back into text.
  const std::string data = "#0V%T\n#0V%T\n#0V%T\n";
  EXPECT_EQ(Show(SplitLines(data + "#0V%T\n")).text, data + "#0V%T\n");
  EXPECT_EQ(Show(SplitLines(data + "or text\n"), "cat.txt (2/3)").text, data + "or text\n");

  const Shown middle = Show(SplitLines(data + "#0V%T\n"), "cat.txt (2/3)");
  ASSERT_EQ(middle.files.size(), 1u);
  EXPECT_EQ(middle.files[0].status, AttachmentDecoder::kPiece);
  EXPECT_EQ(middle.files[0].piece, 2);

  // One data line is enough here, because the line of length zero ends the probation early. The
  // sum 7/9 doesn't fit "Cat", but a last piece is not compared with it.
  const Shown last = Show(SplitLines("#0V%T\n`\nend\nsum -r/size 7/9 entire input file\n"), "cat.txt (3/3)");
  ASSERT_EQ(last.files.size(), 1u);
  EXPECT_EQ(last.files[0].status, AttachmentDecoder::kLastPiece);
  EXPECT_EQ(last.files[0].piece, 3);
  EXPECT_EQ(last.files[0].expected_sum, 7);
  EXPECT_EQ(last.files[0].expected_size, 9u);

  // The subject counts whole files here.
  const Shown whole = Show(SplitLines("begin 644 a\n#0V%T\n`\nend\n"), "holiday (3/7)");
  ASSERT_EQ(whole.files.size(), 1u);
  EXPECT_EQ(whole.files[0].status, AttachmentDecoder::kWhole);
}

TEST(AttachmentDecoder, ReadsWhatOtherProgramsWrite) {
  TestFolder folder;
  // That is 1111 full lines of 45 bytes and a last one of 6.
  const std::string bytes = RandomBytes(50'001);
  folder.Write("my file", bytes);
  // The second command strips blanks from the line ends, the third writes xxencode, and the fourth
  // splits the file into sections of 300 lines. The last one replaces the first line of the BinHex
  // output with the sentence that announces such a file.
  for (const std::string command : {
           "uuencode 'my file' 'my file'",
           "uuencode 'my file' 'my file' | sed 's/ *$//'",
           "uuenview -x -o 'my file' 2>/dev/null && cat 'my file.001'",
           "uuenview -u -300 -o 'my file' 2>/dev/null && cat 'my file'.00?",
           "binhex -d 'my file' | sed '1s/.*/(This file must be converted with BinHex 4.0)/'",
       }) {
    Lines lines{"Here it is:", ""};
    for (std::string& line : SplitLines(OutputOf(folder, command))) lines.push_back(line);
    lines.push_back("Yours");
    const Shown shown = Show(lines);
    std::string all;
    // Joining the pieces in the order of their arrival must give the file back.
    for (const auto& file : shown.files) all += ReadAll(*file.data);
    EXPECT_TRUE(all == bytes) << command;
    // These 7 characters show that no line between the last file and the closing text was left
    // visible.
    EXPECT_EQ(shown.text.substr(shown.text.size() - 7), ">Yours\n") << command;
    EXPECT_EQ(shown.files.back().status,
              shown.files.size() == 1 ? AttachmentDecoder::kWhole : AttachmentDecoder::kLastPiece);
  }
}

}  // namespace
}  // namespace message
