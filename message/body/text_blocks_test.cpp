/*
 * Checks that lines come out of TextBlocks as they went in, wherever chunk borders, cuts and joins
 * fall, and that ChunkReader reads, hands on and reports on such chains. The texts are built
 * through Append and its relatives or, to get unusual or damaged chains, from raw chunks. LinesOf
 * then reads them back for comparison. Several lengths are chosen by the chunk size of 8192, so
 * they must be worked out anew if that changes.
 */
#include "message/body/text_blocks.h"

#include <gtest/gtest.h>

#include "core/base/testing/scripted_prompts.h"
#include "message/body/chunk_reader.h"

namespace message {
namespace {

// Stops at whatever is not a line, so damage shows up as missing lines. The list keeps its chunks
// and can be read again.
std::vector<std::string> LinesOf(ChunkList& list) {
  ChunkReader reader(list);
  std::vector<std::string> lines;
  std::string_view line;
  while (reader.Next(line) == ChunkReader::kLine) lines.emplace_back(line);
  return lines;
}

using Lines = std::vector<std::string>;

TEST(TextBlocks, LinesRunOverChunks) {
  // The first line leaves one byte in its chunk: the second one's length is cut in two.
  Lines lines{std::string(TextBlocks::kChunkSize - 3, 'a'), "b", "", std::string(10000, 'c'), "d"};
  TextBlocks text;
  for (const std::string& line : lines) text.Append(line);
  EXPECT_EQ(LinesOf(text), lines);
  EXPECT_EQ(text.counts().lines, 5u);
  // The empty line has no piece and the 10000 bytes have two: 8186 in the second chunk, behind six
  // bytes of earlier lines and lengths, and 1814 in the third.
  EXPECT_EQ(text.counts().pieces, 5u);
  EXPECT_EQ(text.counts().bytes, 8189u + 1 + 10000 + 1 + 2 * 5);
}

TEST(TextBlocks, CutsWhatIsLongerThanALine) {
  TextBlocks text;
  text.Append(std::string(70000, 'x') + "end");
  Lines lines = LinesOf(text);
  ASSERT_EQ(lines.size(), 2u);
  EXPECT_EQ(lines[0].size(), 65535u);
  // Of the 70003 bytes 65535 fill the first line, which leaves 4465 times "x" before "end".
  EXPECT_EQ(lines[1].substr(4465), "end");
}

TEST(TextBlocks, FrontLinesKeepTheirOrder) {
  TextBlocks text;
  text.AppendSecond("one");
  text.Append("four");
  // The front chunk has 8187 bytes left after "one". The length and 8185 bytes fill it, and the
  // other 815 go to a new chunk, which must stand before that of "four".
  text.AppendSecond(std::string(9000, '2'));
  text.AppendSecond("three");
  text.Append("five");
  EXPECT_EQ(LinesOf(text), (Lines{"one", std::string(9000, '2'), "three", "four", "five"}));
}

TEST(TextBlocks, SplitsAtTheMarkAndGoesOn) {
  // The mark falls inside the first chunk, exactly at its end (8190 bytes and two for the length),
  // or inside the third.
  for (std::size_t length : {std::size_t{5}, TextBlocks::kChunkSize - 2, std::size_t{20000}}) {
    TextBlocks text;
    text.Append(std::string(length, 'a'));
    text.SetMark();
    text.Append("b");
    text.Append(std::string(length, 'c'));
    TextBlocks rest = text.SplitAtMark();
    text.Append("d");
    rest.Append("e");
    EXPECT_EQ(LinesOf(text), (Lines{std::string(length, 'a'), "d"})) << length;
    EXPECT_EQ(LinesOf(rest), (Lines{"b", std::string(length, 'c'), "e"})) << length;
    EXPECT_EQ(text.counts().lines, 2u);
    EXPECT_EQ(rest.counts().lines, 3u);
  }
  TextBlocks unmarked;
  unmarked.Append("a");
  TextBlocks all = unmarked.SplitAtMark();
  EXPECT_TRUE(unmarked.IsEmpty());
  EXPECT_EQ(unmarked.counts().lines, 0u);
  unmarked.Append("b");
  all.AppendBlocks(unmarked);
  EXPECT_EQ(LinesOf(all), (Lines{"a", "b"}));
  // Two pieces of one byte, each with 2 for its line end.
  EXPECT_EQ(all.counts().bytes, 6u);
}

TEST(ChunkReader, HandsOnWhatIsNotRead) {
  auto text = std::make_unique<TextBlocks>();
  for (const char* line : {"Subject: x", "To: y", "", "body", "more"}) text->Append(line);
  ChunkReader reader(std::move(text));
  Lines header;
  ASSERT_TRUE(reader.ReadHeaderLines(header));
  EXPECT_EQ(header, (Lines{"Subject: x", "To: y"}));
  std::string_view line;
  // ReadHeaderLines has also taken the empty line, so the body comes next.
  ASSERT_EQ(reader.Next(line), ChunkReader::kLine);
  EXPECT_EQ(line, "body");
  ChunkList rest = reader.TakeRest();
  // "more" shares its chunk with lines already read, so the reader must hand on part of a chunk.
  EXPECT_EQ(LinesOf(rest), Lines{"more"});
  EXPECT_EQ(reader.Next(line), ChunkReader::kEnd);
}

// The store joins a header and a body that came later with an empty chunk.
TEST(ChunkReader, AnEmptyChunkIsAnEmptyLine) {
  ChunkList list;
  // The size is given because the zero byte, the high half of the length, would otherwise end the
  // string.
  list.AppendChunk(std::string("\1\0a", 3));
  list.AppendChunk("");
  list.AppendChunk(std::string("\1\0b", 3));
  EXPECT_EQ(LinesOf(list), (Lines{"a", "", "b"}));
  ChunkReader reader(list);
  std::string_view line;
  ASSERT_EQ(reader.Next(line), ChunkReader::kLine);
  reader.DropRead();
  EXPECT_EQ(LinesOf(list), (Lines{"", "b"}));
}

TEST(ChunkReader, ReportsDamageUnlessQuiet) {
  // The first chunk ends within a length, the second promises three bytes and holds two.
  for (const auto& [bytes, code] : {std::pair{std::string("\3"), "Error #1"}, {std::string("\3\0ab", 4), "Error #2"}}) {
    ScriptedPrompts prompts;
    ChunkList list;
    list.AppendChunk(bytes);
    ChunkReader reader(list);
    std::string_view line;
    EXPECT_EQ(reader.Next(line, true), ChunkReader::kCorrupt);
    EXPECT_EQ(reader.Next(line), ChunkReader::kEnd);
    EXPECT_TRUE(prompts.shown.empty());
    Lines header;
    // The quiet call has shown nothing, yet the reader still knows the damage and reports it here,
    // once.
    EXPECT_FALSE(reader.ReadHeaderLines(header));
    ASSERT_EQ(prompts.shown.size(), 1u);
    EXPECT_EQ(prompts.shown[0].title, "Corrupt message");
    EXPECT_EQ(prompts.shown[0].lines, Lines{code});
  }
}

}  // namespace
}  // namespace message
