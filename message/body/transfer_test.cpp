// What is encoded for transport comes back byte for byte, from us and from others.
#include <gtest/gtest.h>

#include <cstdio>
#include <random>
#include <sstream>

#include "message/body/base64_encoder.h"
#include "message/body/binhex_decoder.h"
#include "message/body/chunk_reader.h"
#include "message/body/qp_encoder.h"
#include "testkit/test_folder.h"

namespace message {
namespace {

using Lines = std::vector<std::string>;

Lines LinesOf(TextBlocks& blocks) {
  Lines lines;
  ChunkReader reader(blocks);
  for (std::string_view line; reader.Next(line) == ChunkReader::kLine;) lines.emplace_back(line);
  return lines;
}

// End must come before the lines are read, as the last one may still be unfinished. If there is no
// piece, at() throws and the test fails.
Lines Encode(LineWriter& encoder, const std::vector<std::string_view>& writes) {
  std::vector<TextBlocks> pieces;
  encoder.Begin(pieces);
  for (std::string_view bytes : writes) encoder.Write(bytes);
  encoder.End();
  return LinesOf(pieces.at(0));
}

// Follows the loop described in transfer_decoder.h. An owed line end is added only when another
// line comes, so the one after the last line is missing from the result.
std::string Decode(TransferDecoder& decoder, const Lines& lines) {
  std::string bytes;
  bool line_end_owed = false;
  decoder.Reset();
  for (const std::string& line : lines) {
    if (line_end_owed) bytes += "\r\n";
    line_end_owed = decoder.Decode(line, bytes);
  }
  return bytes;
}

// About half of the bytes come from a short list with line ends, blanks and "=", which random
// bytes alone would seldom put next to each other. The others may have any value.
std::string RandomBytes(std::mt19937& random, std::size_t size) {
  constexpr std::string_view kFrequent = "\r\n\r\n \t=aFrom \0\x90";
  std::string bytes;
  while (bytes.size() < size) bytes += random() % 2 ? kFrequent[random() % kFrequent.size()] : char(random());
  return bytes;
}

std::string OutputOf(const std::string& command) {
  std::string output;
  FILE* pipe = popen(command.c_str(), "r");
  // An int, because in a char the byte 0xFF could not be told from EOF.
  for (int c; (c = std::getc(pipe)) != EOF;) output += char(c);
  // pclose waits for the command and returns its status, so a program that is missing or fails
  // makes the test fail.
  EXPECT_EQ(pclose(pipe), 0) << command;
  return output;
}

// What that function of Python makes of the bytes.
std::string AskPython(const std::string& function, const std::string& bytes) {
  TestFolder folder;
  // The bytes go through a file because an argument can't contain a zero byte.
  folder.Write("bytes", bytes);
  return OutputOf("/usr/bin/python3 -c 'import sys, base64, quopri; sys.stdout.buffer.write(" + function +
                  "(open(sys.argv[1], \"rb\").read()))' " + folder.Path("bytes"));
}

TEST(Base64, WritesFullLines) {
  // A full line has 76 characters, made from 57 bytes. One byte more gives a second line "eA==",
  // two more give "eHg=".
  const std::string bytes(59, 'x');
  for (const auto& [size, last] : {std::pair{57, std::string("eHh4")}, {58, "eA=="}, {59, "eHg="}}) {
    Base64Encoder encoder;
    // The first write ends after 20 bytes, six groups of three and two bytes over, so the encoder
    // must carry these into the second write.
    const Lines lines = Encode(
        encoder, {std::string_view(bytes).substr(0, 20), std::string_view(bytes).substr(20, std::size_t(size) - 20)});
    EXPECT_EQ(lines[0].size(), 76u);
    EXPECT_TRUE(lines.back().ends_with(last)) << size;
    EXPECT_EQ(lines.size(), size == 57 ? 1u : 2u);
  }
}

TEST(Base64, ReadsWhatArrives) {
  // A group may run over two lines, and padding ends a group but not the text. Blanks within a
  // line are skipped but count as an error. In "Q*JD" the digits are 16, 0 for the star, 9 and 3,
  // which make the bytes 0x40, 0x02 and 0x43.
  for (const auto& [lines, bytes, clean] : {
           std::tuple{Lines{"QUJD"}, "ABC", true},
           {Lines{"QU", "JD"}, "ABC", true},
           {Lines{"QUJD \t", "QUJD"}, "ABCABC", true},
           {Lines{"QUI=", "QUJD"}, "ABABC", true},
           {Lines{" QUJD", "QU JD"}, "ABCABC", false},
           {Lines{"Q*JD"},
            "@\x02"
            "C",
            false},
       }) {
    Base64Decoder decoder;
    EXPECT_EQ(Decode(decoder, lines), bytes);
    EXPECT_EQ(decoder.IsClean(), clean) << lines[0];
  }
  EXPECT_EQ(Base64Decoder::DecodeToBuffer("QU JD"), std::nullopt);
  EXPECT_EQ(Base64Decoder::DecodeToBuffer("QUJD"), "ABC");
}

TEST(QuotedPrintable, Writes) {
  const std::string long_text(200, 'x');
  // "From " is escaped at the start of a line, where mail programs may alter it, but not later in
  // the line. The second case shows that this word and a line end are recognised even when cut by
  // writes. A line feed before a carriage return is no line end, so both are escaped, and a text
  // that doesn't end with a line end gets a final "=".
  for (const auto& [writes, lines] : {
           std::pair{std::vector<std::string_view>{"From me, not From\r\n"}, Lines{"=46rom me, not From"}},
           {{"Fr", "om ", "x\r", "\ny \r\n"}, {"=46rom x", "y=20"}},
           {{"a=b\xE9\n\r"}, {"a=3Db=E9=0A=0D="}},
           {{long_text}, {std::string(74, 'x') + "=", std::string(74, 'x') + "=", std::string(52, 'x') + "="}},
           {{std::string_view(long_text).substr(0, 75), "\r\n"}, {std::string(75, 'x')}},
       }) {
    QPEncoder encoder;
    EXPECT_EQ(Encode(encoder, writes), lines) << writes[0];
  }
}

TEST(QuotedPrintable, ReadsWhatArrives) {
  // Blanks behind a final "=" don't stop it from joining two lines, and hex digits may be lower
  // case. A "=" without two hex digits is kept as text and reported.
  for (const auto& [lines, bytes, clean] : {
           std::tuple{Lines{"abc=", "d"}, "abcd", true},
           {Lines{"abc = \t", "d"}, "abc d", true},
           {Lines{"a=3db", "c"}, "a=b\r\nc", true},
           {Lines{"ab \t"}, "ab", true},
           {Lines{"a=G1b"}, "a=G1b", false},
           {Lines{"a=4"}, "a=4", false},
       }) {
    QPDecoder decoder;
    EXPECT_EQ(Decode(decoder, lines), bytes);
    EXPECT_EQ(decoder.IsClean(), clean) << lines[0];
  }
}

// getline gives no empty line after a final line feed, so the result doesn't tell whether the text
// ended with one.
Lines SplitAtLineFeeds(const std::string& text) {
  Lines lines;
  std::istringstream stream(text);
  for (std::string line; std::getline(stream, line);) lines.push_back(line);
  return lines;
}

TEST(Coders, AgreeWithPython) {
  // The fixed seed gives the same bytes in each run, so a failure can be repeated.
  std::mt19937 random(1);
  const std::string bytes = RandomBytes(random, 50'000);
  std::vector<std::string_view> writes;
  // Writes have 0 to 8 bytes, so escapes, groups and line ends are cut at many places. An empty
  // write leaves the rest as it is, and the loop draws again.
  for (std::string_view left = bytes; !left.empty(); left.remove_prefix(writes.back().size()))
    writes.push_back(left.substr(0, random() % 9));

  Base64Encoder base64;
  QPEncoder quoted;
  for (const auto& [encoder, decode] :
       {std::pair<LineWriter*, const char*>{&base64, "base64.b64decode"}, {&quoted, "quopri.decodestring"}}) {
    std::string text;
    for (const std::string& line : Encode(*encoder, writes)) {
      EXPECT_LE(line.size(), 76u);
      text += line + "\r\n";
    }
    // Compared inside EXPECT_TRUE so that a failure doesn't print 50,000 bytes.
    EXPECT_TRUE(AskPython(decode, text) == bytes) << decode;
  }

  Base64Decoder base64_decoder;
  EXPECT_TRUE(Decode(base64_decoder, SplitAtLineFeeds(AskPython("base64.encodebytes", bytes))) == bytes);
  // That encoder takes every line feed for a line end.
  std::string text, expected;
  for (char c : bytes) {
    // Without the carriage returns, a line feed is the one sign of a line end, and Decode gives it
    // back as "\r\n".
    if (c == '\r') continue;
    text += c;
    expected += c == '\n' ? "\r\n" : std::string(1, c);
  }
  QPDecoder quoted_decoder;
  std::string decoded = Decode(quoted_decoder, SplitAtLineFeeds(AskPython("quopri.encodestring", text)));
  // Both SplitAtLineFeeds and Decode drop the last line end, so it is put back here.
  if (text.ends_with('\n')) decoded += "\r\n";
  EXPECT_TRUE(decoded == expected);
}

// A file as another program encodes it, then with one thing wrong.
TEST(BinHex, ReadsFiles) {
  std::mt19937 random(2);
  TestFolder folder;
  // BinHex marks repeated bytes with 0x90, so that byte itself must be escaped; a long run of it
  // tests this.
  const std::string bytes = RandomBytes(random, 20'000) + std::string(1000, '\x90') + std::string(1000, 'a');
  folder.Write("My_file", bytes);
  // Run inside the folder, the program gets the bare name, which FileName must return below.
  const Lines lines = SplitAtLineFeeds(OutputOf("cd " + folder.path() + " && binhex -d My_file"));
  const auto begin =
      std::find_if(lines.begin(), lines.end(), [](const std::string& line) { return line.starts_with(':'); });
  // Without a line that starts with ":" the output holds no data, and the message names the
  // package that provides the program.
  ASSERT_NE(begin, lines.end()) << "package macutils";

  BinHexDecoder decoder;
  EXPECT_TRUE(Decode(decoder, lines) == bytes);
  EXPECT_TRUE(decoder.IsClean() && decoder.AtEnd());
  EXPECT_EQ(decoder.FileName(), "My_file");

  // The ":" put back below ends the data properly, so the decoder sees a complete but short file.
  // The lines from `begin` on lack the introduction, without which the decoder finds no data.
  Lines cut(lines.begin(), lines.end() - 20), changed = lines, bare(begin, lines.end());
  cut.push_back(":");
  // Both letters are valid in BinHex and the new one differs from the old, so only the checksum
  // can reveal the change.
  changed[changed.size() / 2][10] = changed[changed.size() / 2][10] == 'a' ? 'b' : 'a';
  Lines strange = lines, blanks = lines;
  std::string& line = strange[strange.size() / 3];
  line[line.find_first_not_of('!')] = '7';  // "!" is what it would be taken for
  for (std::string& line : blanks) line += ' ';
  for (const auto& [damaged, error, usable] : {
           std::tuple{cut, BinHexDecoder::kTooShort, true},
           {changed, BinHexDecoder::kWrongChecksum, true},
           {strange, BinHexDecoder::kUnknownCharacter, true},
           {bare, BinHexDecoder::kNoData, false},
           {blanks, BinHexDecoder::kNone, true},
       }) {
    // The decoder still holds the state of the case before; Decode begins with Reset, which clears
    // it.
    Decode(decoder, damaged);
    EXPECT_EQ(decoder.error(), error);
    EXPECT_EQ(decoder.IsClean(), error == BinHexDecoder::kNone);
    EXPECT_EQ(decoder.IsUsable(), usable);
    EXPECT_EQ(decoder.ErrorText().empty(), error == BinHexDecoder::kNone);
  }
}

TEST(LineWriter, BreaksNoCharacterInUtf8) {
  LineWriter writer;
  // The text is one byte too long for a line, and the limit falls inside the three bytes of the
  // euro sign, so the break must move in front of it. The second variant also ends a write after
  // the sign's first byte.
  const std::string euro = "\xE2\x82\xAC", plain(LineWriter::kLongestLine - 2, 'a'), text = plain + euro;
  const std::string_view whole = text;
  const std::size_t cut = plain.size() + 1;
  for (const auto& writes : {std::vector{whole}, {whole.substr(0, cut), whole.substr(cut)}})
    EXPECT_EQ(Encode(writer, writes), (Lines{plain, euro}));
  // These bytes are all continuation bytes in UTF-8, so there is no character start to go back to,
  // and the line is cut at the limit.
  const std::string latin1(LineWriter::kLongestLine + 1, '\xBF');
  EXPECT_EQ(Encode(writer, {latin1}), (Lines{latin1.substr(1), "\xBF"}));
}

TEST(LineWriter, EndsLinesAndPieces) {
  LineWriter writer;
  // A lone carriage return is dropped, while a lone line feed ends the line.
  EXPECT_EQ(Encode(writer, {"x\r", "y\nlast"}), (Lines{"xy", "last"}));
  EXPECT_EQ(Encode(writer, {std::string(2000, 'x'), "\r\n"}),
            (Lines{std::string(998, 'x'), std::string(998, 'x'), "xxxx"}));

  std::vector<TextBlocks> pieces;
  // The first piece has 1000 bytes taken at its start, and each piece 300 more. The lines count
  // 4890 bytes with their ends, and the first piece has room for 3700, so a second one is needed.
  writer.Begin(pieces, {.limit = 5000, .start = 1000, .extra = 300});
  std::string text;
  for (int i = 0; i < 1000; ++i) {
    const std::string line = std::to_string(i);
    // The bar shows where a line ended, so a number cut in two between pieces would be noticed.
    text += line + "|";
    writer.Write(line + "\r\n");
  }
  const std::size_t last_size = writer.End();
  EXPECT_EQ(last_size, pieces.back().counts().bytes + 300);
  std::string written;
  for (std::size_t i = 0; i < pieces.size(); ++i) {
    const std::size_t size = pieces[i].counts().bytes + (i == 0 ? 1300 : 300);
    EXPECT_LE(size, 5000u);
    if (i + 1 < pieces.size()) {
      // A piece that is not the last must be well filled, or a writer that broke far too often
      // would pass.
      EXPECT_GE(size, 3900u);
    }
    for (const std::string& line : LinesOf(pieces[i])) written += line + "|";
  }
  EXPECT_EQ(written, text);
}

}  // namespace
}  // namespace message
