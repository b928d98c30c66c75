/*
 * Tests the compose stream by reading it back as plain records, and signature files by loading and
 * saving them in a test folder. The first test fills a WriterRecord, splits the stream into
 * sections by the counts in their headers, then compares codes, sizes and contents. The second
 * goes from bytes to lines and from elements back to bytes.
 */
#include "message/posting/writer_record.h"

#include <gtest/gtest.h>

#include "message/body/chunk_reader.h"
#include "message/decode/testing/samples.h"
#include "message/posting/signature_file.h"

namespace message {
namespace {

// The reader's side counts records: each section must have as many as it says.
TEST(WriterRecord, WritesSectionsThatCanBeCounted) {
  std::string bytes(ComposeSettings::kSize, '\0');
  // The settings write through to bytes, which is then stored and compared.
  ComposeSettings settings(bytes);
  settings.left() = std::int16_t(-1);
  settings.flags() = ComposeSettings::kNews;
  PartData data;
  const std::string contents = RandomBytes(100'000);
  data.Append(contents);

  WriterRecord record;
  record.AddSettings(bytes);
  // Without numbers there must be no section, so its code is absent from the list below. The empty
  // title, in contrast, is a section with one empty record.
  record.AddNumbers(ComposeSection::kOriginals, {});
  record.AddText(ComposeSection::kTitle, "");
  const std::vector<std::string> state{"Lunch", "Re: Lunch"};
  record.AddTexts(ComposeSection::kSubjectState, state);
  const std::array<std::uint32_t, 2> tags{7, 8};
  record.AddNumbers(ComposeSection::kTags, tags);
  record.AddRuler({1, 2, 3}, std::vector<WriterRecord::TabStop>{{1, 80}});
  const std::uint32_t key = record.AddAttachment(5, StoredPart::kIsExpanded, {"a", "b", "c", "d", "e"}, data);
  EXPECT_EQ(record.AddSectionEnd(5), key + 1);
  record.AddElement(BodyCode::kText, std::string(300, 'x'), 1);
  record.AddElement(BodyCode::kLineEnd, {}, 5);
  record.AddPartElement(BodyCode::kPart, key, 5);
  TextBlocks stream = record.Finish();

  struct Section {
    int code = 0;
    std::vector<std::string> records;
  };
  std::vector<Section> sections;
  ChunkReader reader(stream);
  for (std::string_view line; reader.Next(line) == ChunkReader::kLine;) {
    // A header is a 16-bit code and a 32-bit count. A wrong count would shift the reading, so that
    // some other record is taken for a header.
    ASSERT_EQ(line.size(), 6u);
    Section section{LoadLittle<std::uint16_t>(line.data()), {}};
    for (auto left = LoadLittle<std::uint32_t>(line.data() + 2); left > 0; --left) {
      ASSERT_EQ(reader.Next(line), ChunkReader::kLine);
      section.records.emplace_back(line);
    }
    sections.push_back(std::move(section));
  }
  std::vector<int> codes;
  for (const Section& section : sections) codes.push_back(section.code);
  EXPECT_EQ(codes, (std::vector{0, 10, 14, 16, 30, 31, 31, 32}));
  EXPECT_EQ(sections[0].records, std::vector{bytes});
  EXPECT_EQ(sections[1].records, std::vector<std::string>{""});
  EXPECT_EQ(sections[2].records, state);
  // Three margins and the number of tabs make 3 * 4 + 2 bytes, a tab's kind and position 2 + 4.
  EXPECT_EQ(sections[4].records[0].size(), 14u);
  EXPECT_EQ(sections[4].records[1].size(), 6u);
  std::string stored;
  // The descriptor and the five texts are records 0 to 5. The data comes behind them and is joined
  // again, however many records it takes.
  for (std::size_t i = 6; i < sections[5].records.size(); ++i) stored += sections[5].records[i];
  EXPECT_TRUE(stored == contents);
  EXPECT_EQ(StoredPart(sections[5].records[0]).key(), key);
  EXPECT_EQ(sections[6].records[0].size(), 9u);

  std::string body;  // codes and the sizes of their data
  for (std::size_t i = 0; i < sections[7].records.size(); ++i) {
    const std::string& element = sections[7].records[i];
    ASSERT_EQ(element.size(), 2u);
    // The size byte includes itself and the code.
    const std::size_t size = std::uint8_t(element[0]) - 2u;
    body += std::to_string(element[1]) + ":" + std::to_string(size) + " ";
    if (size == 0) continue;
    EXPECT_EQ(sections[7].records[++i].size(), size);
  }
  // The 300 characters are split in two. Style 1 is the initial one and isn't written; 5 is
  // written once, before the line end, and still holds for the part, whose data is the 4-byte key.
  // The end has no data.
  EXPECT_EQ(body, "9:253 9:47 100:1 1:0 7:4 0:0 ");
}

TEST(SignatureFile, KeepsTheMark) {
  TestFolder folder;
  // The name is there once in UTF-8 and once as a single byte, and both must load alike. Only the
  // first "--" gets its blank back.
  folder.Write("sig", "--\nZo\xC3\xAB\nZo\xEB\n--\n");
  const std::vector<std::string> lines{"-- ", "Zo\xEB", "Zo\xEB", "--"};
  EXPECT_EQ(LoadSignature(folder.Path("sig")), lines);
  EXPECT_EQ(LoadSignature(folder.Path("none"), "Ann"), (std::vector<std::string>{"-- ", "Ann"}));

  using Element = WrittenText::Element;
  const std::vector<Element> written{
      {Element::kText, "-- "}, {Element::kParagraphEnd}, {Element::kTab}, {Element::kText, "Bob"}};
  EXPECT_TRUE(SaveSignature(folder.Path("sig"), written));
  // The last line had no paragraph end and gets its line end from saving.
  EXPECT_EQ(folder.Read("sig"), "-- \r\n\tBob\r\n");
  // The temporary file must be gone.
  EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder.path()), {}), 1);
}

}  // namespace
}  // namespace message
