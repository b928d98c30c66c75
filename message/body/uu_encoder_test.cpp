/*
 * Checks the encoder against other programs: the system's "sum" confirms the checksums, and
 * uudeview has to join the sections into the original bytes. A helper runs the whole sequence of
 * encoder calls and returns the text of each piece, section lines included.
 */
#include "message/body/uu_encoder.h"

#include <gmock/gmock.h>

#include <random>

#include "message/body/chunk_reader.h"
#include "testkit/test_folder.h"

namespace message {
namespace {

using testing::HasSubstr;

std::vector<std::string> Encode(std::string_view bytes, const LineWriter::Limits& limits = {}) {
  std::vector<TextBlocks> pieces;
  UuEncoder encoder("a.bin");
  encoder.Begin(pieces, limits);
  // 1000 is no multiple of 45, so bytes are carried over from one write to the next.
  for (std::size_t at = 0; at < bytes.size(); at += 1000) encoder.Write(bytes.substr(at, 1000));
  encoder.End();
  encoder.AddSectionLines(pieces);
  std::vector<std::string> texts;
  for (TextBlocks& piece : pieces) {
    ChunkReader reader(piece);
    std::string& text = texts.emplace_back();
    for (std::string_view line; reader.Next(line) == ChunkReader::kLine;) text.append(line).append("\n");
  }
  return texts;
}

// "sum/size" of a file, as the system's own commands tell them.
std::string SumAndSize(const TestFolder& folder, const std::string& bytes) {
  folder.Write("summed", bytes);
  EXPECT_EQ(std::system(("cd " + folder.path() + " && sum -r summed > sum").c_str()), 0);
  // "sum" prints a count of blocks behind the checksum; stoi stops in front of it and drops
  // leading zeros.
  return std::to_string(std::stoi(folder.Read("sum"))) + "/" + std::to_string(bytes.size());
}

TEST(UuEncoder, WritesOneSectionWithItsSums) {
  const TestFolder folder;
  const std::string lines = "begin 644 a.bin\n!00``\n`\nend\n";
  EXPECT_THAT(Encode("A"),
              testing::ElementsAre("[ Section: 1/1 File: a.bin UUencoded by: Larkmoor 1.0 ]\n\n" + lines +
                                   "\nsum -r/size " + SumAndSize(folder, lines) +
                                   " section (from \"begin\" to \"end\")\nsum -r/size 65/1 entire input file\n"));
}

TEST(UuEncoder, WritesSectionsThatAnotherProgramJoins) {
  std::string bytes(20'000, 0);
  std::ranges::generate(bytes, std::mt19937(1));
  constexpr std::size_t kLimit = 10'000;
  const std::vector<std::string> texts = Encode(bytes, {.limit = kLimit, .start = kLimit - 10});
  ASSERT_EQ(texts.size(), 5u);
  EXPECT_EQ(texts[0], "");  // no room was left in the first message

  const TestFolder folder;
  for (std::size_t i = 1; i < texts.size(); ++i) {
    const std::string count = std::to_string(i) + "/4";
    EXPECT_LE(texts[i].size(), kLimit);
    EXPECT_THAT(texts[i], testing::StartsWith("[ Section: " + count + " "));
    // The section sum covers what lies between the two blank lines. The + 1 keeps the line end of
    // the last encoded line, which is counted too.
    const std::size_t begin = texts[i].find("\n\n") + 2, end = texts[i].find("\n\nsum") + 1;
    EXPECT_THAT(texts[i], HasSubstr(SumAndSize(folder, texts[i].substr(begin, end - begin)) + " section (from "));
    folder.Write("m" + std::to_string(i), "From: a@b\nSubject: a.bin [" + count + "]\n\n" + texts[i]);
  }
  EXPECT_THAT(texts.back(), HasSubstr(SumAndSize(folder, bytes) + " entire input file"));
  // The messages are named out of order, so uudeview has to go by their part numbers.
  ASSERT_EQ(std::system(("cd " + folder.path() + " && uudeview -i -q m3 m1 m4 m2 > /dev/null").c_str()), 0);
  // Comparing inside EXPECT_TRUE keeps 20,000 random bytes out of a failure message.
  EXPECT_TRUE(folder.Read("a.bin") == bytes);
}

}  // namespace
}  // namespace message
