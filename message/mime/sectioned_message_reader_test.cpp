/*
 * Feeds small stored messages to SectionedMessageReader and compares the text, the files and the
 * ids of the read sections with what is expected. A message's place in the list given to Show is
 * its id. Show leaves the parts and ids behind for the checks until its next call replaces them;
 * the purpose and the document's answer have to be set before that call. Tools cut the files where
 * the joined bytes matter, and hand-written sections serve where line numbers or places matter.
 */
#include "message/mime/sectioned_message_reader.h"

#include <gmock/gmock.h>

#include "message/decode/testing/samples.h"
#include "message/mime/testing/recorded_display.h"

namespace message {
namespace {

class SectionedMessageReaderTest : public testing::Test {
 protected:
  std::string Show(const std::vector<std::string>& messages) {
    parts_ = std::make_unique<RecordedParts>();
    RecordedText text;
    RecordedDocument document(purpose_);
    document.answer = answer_;
    std::vector<std::uint32_t> ids;
    for (std::size_t i = 0; i < messages.size(); ++i) ids.push_back(std::uint32_t(i));
    const auto load = [&](std::uint32_t id) -> std::optional<SectionedMessageReader::Item> {
      auto stored = std::make_unique<TextBlocks>();
      for (std::string line : SplitLines(messages[id])) {
        if (line.ends_with('\r')) line.pop_back();
        stored->Append(line);
      }
      return SectionedMessageReader::Item{.text = std::move(stored)};
    };
    SectionedMessageReader reader(load, ids, {.text = &text, .parts = parts_.get(), .document = &document});
    EXPECT_TRUE(reader.Run());
    read_ = reader.read_ids();
    return text.Shown();
  }

  // The number in the subject, as in "cat.bin (2/3)", gives a section its place. The header takes
  // three lines with the blank one, which counts where lines are numbered.
  static std::string Section(const std::string& number, const std::string& body,
                             const std::string& from = "ann@example.com") {
    return "From: " + from + "\nSubject: cat.bin (" + number + ")\n\n" + body;
  }
  // What is left of the stored texts without the lines of a file.
  static std::vector<std::string> TextWithout(const std::vector<std::string>& messages, std::vector<LineRange> file) {
    std::vector<std::string> left;
    // Runs on from one message to the next and counts header lines too, as the ranges do: if the
    // first message has 10 lines, the header of the second begins at 10.
    std::size_t number = 0;
    for (const std::string& message : messages)
      for (std::string line : SplitLines(message)) {
        const bool is_removed = std::ranges::any_of(
            file, [&](const LineRange& lines) { return number >= lines.begin && number < lines.end; });
        if (line.ends_with('\r')) line.pop_back();
        if (!is_removed) left.push_back(std::move(line));
        ++number;
      }
    return left;
  }
  static std::string BytesOf(PartData& data) {
    std::string bytes(data.size(), '\0');
    data.Seek(0);
    data.Read(bytes.data(), bytes.size());
    return bytes;
  }

  ReadPurpose purpose_ = ReadPurpose::kReading;
  MimeDocument::Answer answer_ = MimeDocument::Answer::kAccepted;
  TestFolder folder_;
  ScriptedPrompts prompts_;
  std::unique_ptr<RecordedParts> parts_;
  std::vector<std::uint32_t> read_;
};

TEST_F(SectionedMessageReaderTest, ShowsOneTextWithoutCopies) {
  const std::string file = "begin 644 a\n#86)C\n`\nend\n", shown = "[file \"a\" 3 bytes]";
  EXPECT_EQ(Show({Section("1/3", "one\n" + file), Section("2/3", "two\n" + file), Section("2/3", "two\n" + file),
                  Section("2/3", "Two\n" + file), Section("3/3", "other\n" + file, "bob@example.com"),
                  Section("3/3", "three\n" + file)}),
            "one\n" + shown + "two\n" + shown + "three\n" + shown);
  // Id 2 equals id 1 and counts as read with it. Id 3 has "Two" for "two" and id 4 comes from
  // another sender, so both stay unread.
  EXPECT_EQ(read_, (std::vector<std::uint32_t>{0, 1, 2, 5}));
}

TEST_F(SectionedMessageReaderTest, LeavesOutSectionsWithoutAFile) {
  const std::string file = "begin 644 a\n#86)C\n`\nend\n";
  const std::vector<std::string> texts{Section("1/3", "one\n"), Section("2/3", "two\n"), Section("3/3", "three\n")};
  EXPECT_EQ(Show(texts), "");
  EXPECT_TRUE(read_.empty());
  EXPECT_EQ(Show({texts[0], Section("2/3", "two\n" + file), texts[2]}), "two\n[file \"a\" 3 bytes]");
  EXPECT_EQ(read_, (std::vector<std::uint32_t>{1}));

  // A long text that its writer edits again is needed whole.
  purpose_ = ReadPurpose::kEditing;
  // The added lines go in front, still within the header. The references link the second text to
  // the first and the third to both, while the stranger refers to a message that isn't in the
  // list.
  const std::string first = "Message-ID: <1@a.example>\n" + texts[0],
                    next = "Message-ID: <2@a.example>\nReferences: <1@a.example>\n" + texts[1],
                    last = "References: <1@a.example> <2@a.example>\n" + texts[2],
                    strangers = "Message-ID: <9@a.example>\nReferences: <8@a.example>\n" + texts[1];
  EXPECT_EQ(Show({first, next, last}), "one\ntwo\nthree\n");
  EXPECT_EQ(Show({first, strangers, last}), "one\nthree\n") << "not from another letter";
}

TEST_F(SectionedMessageReaderTest, JoinsFilesThatWereCut) {
  const std::string bytes = RandomBytes(50'000);
  folder_.Write("cat.bin", bytes);
  // At 45 bytes a line, 50,000 bytes take 1,112 lines, and with 300 lines a part that makes four
  // parts.
  OutputOf(folder_, "uuenview -u -300 -o cat.bin 2>/dev/null");
  std::vector<std::string> parts;
  for (int i = 1; i <= 4; ++i)
    parts.push_back(Section(std::to_string(i) + "/4", folder_.Read("cat.00" + std::to_string(i))));
  // The checksum is that of the whole file, so a single piece can't be checked against it. Its
  // line break is removed to keep the statement on one line.
  parts.back() +=
      "sum -r/size " + OutputOf(folder_, "sum -r cat.bin | cut -c1-5 | tr -d '\\n'") + "/50000 entire input file\n";

  // The second part came damaged and was posted once more.
  std::string damaged = parts[1];
  // The place is 9 characters behind the M that begins a line. Swapping in another character of
  // the same alphabet changes the data but leaves the form and length of the line as they were.
  const std::size_t place = damaged.find("\nM") + 10;
  damaged[place] = damaged[place] == 'A' ? 'B' : 'A';
  for (const auto& order : {std::vector{parts[0], damaged, parts[1], parts[2], parts[3]},
                            std::vector{parts[3], parts[2], parts[1], parts[0]}}) {
    Show(order);
    // Pieces whose data is shown elsewhere are recorded as files of 0 bytes, so what remains must
    // be the joined file.
    std::erase_if(parts_->files, [](const EncodedFileInfo& file) { return file.file.data->size() == 0; });
    ASSERT_EQ(parts_->files.size(), 1u);
    EXPECT_EQ(parts_->files[0].file.status, AttachmentDecoder::kWhole);
    EXPECT_TRUE(BytesOf(*parts_->files[0].file.data) == bytes);
  }
  EXPECT_EQ(read_.size(), 4u);
  EXPECT_EQ(parts_->files[0].lines.end, 0u);  // Only sections in order can be stored as one message.

  // Without part 3 of 4 nothing is joined: each piece stays a file of its own.
  Show({parts[0], parts[1], parts[3]});
  EXPECT_EQ(parts_->files.size(), 3u);
  EXPECT_EQ(parts_->files[0].lines.end, 0u);
}

TEST_F(SectionedMessageReaderTest, KnowsTheLinesOfAFileInAllSections) {
  const std::string line = "M" + std::string(60, '!') + "\n", lines = line + line + line + line + line;
  const std::vector<std::string> parts{Section("1/3", "Hello\nbegin 644 cat.bin\n" + lines), Section("2/3", lines),
                                       Section("3/3", lines + "`\nend\nBye\n")};
  EXPECT_THAT(Show(parts), testing::StartsWith("Hello\n"));
  ASSERT_EQ(parts_->files.size(), 2u);  // and what stands before "Bye"
  std::vector<LineRange> file = parts_->files[0].further_lines;
  file.push_back(parts_->files[0].lines);
  EXPECT_EQ(TextWithout(parts, file),
            SplitLines(Section("1/3", "Hello\n") + Section("2/3", "") + Section("3/3", "Bye\n")));
}

TEST_F(SectionedMessageReaderTest, TellsWhereTheDataOfAPieceIsShown) {
  using enum EncodedFileInfo::DataPlace;
  // An M begins a line of 77 - 32 = 45 bytes, so five lines make 225 and three sections 675. The
  // character differs by section, so that no piece passes for a copy of another.
  const auto lines = [](char c) {
    std::string all;
    for (int i = 0; i < 5; ++i) all += "M" + std::string(60, c) + "\n";
    return all;
  };
  const std::string first = Section("1/3", "begin 644 cat.bin\n" + lines('!')), second = lines('"'),
                    last = Section("3/3", "Three\n" + lines('#') + "`\nend\n");
  struct Case {
    std::vector<std::string> sections;
    std::string shown;
    std::vector<EncodedFileInfo::DataPlace> places;
  };
  // A view of 0 bytes is a piece whose data stands in the joined file or, for a repeated section,
  // in a copy. In the fourth case the first section is missing, so nothing is joined and two
  // pieces keep their 225 bytes.
  for (const Case& test : {
           Case{{first, Section("2/3", "Two\n" + second), last},
                "[file \"cat.bin\" 675 bytes]Two\n[file \"cat.bin\" 0 bytes]Three\n[file \"cat.bin\" 0 bytes]",
                {kHere, kInWholeFile, kInWholeFile}},
           Case{{first, Section("2/3", second), last},  // Without a text there is nothing to explain.
                "[file \"cat.bin\" 675 bytes]Three\n[file \"cat.bin\" 0 bytes]",
                {kHere, kInWholeFile}},
           Case{{first, Section("2/3", second), last, Section("2/3", "Again\n" + second)},
                "[file \"cat.bin\" 675 bytes]Three\n[file \"cat.bin\" 0 bytes]Again\n[file \"cat.bin\" 0 bytes]",
                {kHere, kInWholeFile, kInCopy}},
           Case{{Section("2/3", second), last, Section("2/3", "Again\n" + second)},
                "[file 225 bytes]Three\n[file 225 bytes]Again\n[file 0 bytes]",
                {kHere, kHere, kInCopy}},
           // Of two copies the one with the other text is hidden, so this one keeps its data.
           Case{{Section("2/3", "Two\n" + second), Section("2/3", "Again\n" + second), last},
                "Two\n[file 225 bytes]Three\n[file 225 bytes]",
                {kHere, kHere}},
       }) {
    EXPECT_EQ(Show(test.sections), test.shown);
    std::vector<EncodedFileInfo::DataPlace> places;
    for (const EncodedFileInfo& file : parts_->files) places.push_back(file.data_place);
    EXPECT_EQ(places, test.places);
  }
}

TEST_F(SectionedMessageReaderTest, PutsPartialMessagesTogether) {
  const std::string bytes = RandomBytes(50'000);
  folder_.Write("cat.bin", bytes);
  OutputOf(folder_, "mpack -s Cats -m 20000 -o out cat.bin");
  // Out of order and with the second part twice: the place in this list must not matter, and the
  // copy counts as read too.
  const std::vector<std::string> parts{folder_.Read("out.03"), folder_.Read("out.01"), folder_.Read("out.04"),
                                       folder_.Read("out.02"), folder_.Read("out.02")};
  ASSERT_FALSE(parts[2].empty()) << "package mpack";
  Show(parts);
  ASSERT_EQ(parts_->attachments.size(), 1u);
  EXPECT_TRUE(BytesOf(*parts_->attachments[0].data) == bytes);
  EXPECT_EQ(read_.size(), 5u);

  const std::vector<std::string> sorted{parts[1], parts[3], parts[0], parts[2]};
  Show(sorted);
  // One range covers the attachment, together with the headers of the later parts that lie within
  // it.
  const std::vector<std::string> left = TextWithout(sorted, {parts_->attachments.at(0).lines});
  EXPECT_THAT(left, testing::Not(testing::Contains(testing::SizeIs(testing::Gt(68u)))));
  EXPECT_THAT(left, testing::Contains(testing::StartsWith("This is a MIME encoded message")));
  EXPECT_THAT(left, testing::Contains("-----"));

  // With two of the four parts and this answer from the document, Run still succeeds but no
  // section counts as read.
  answer_ = MimeDocument::Answer::kIncomplete;
  Show({parts[1], parts[3]});
  EXPECT_TRUE(read_.empty());
}

}  // namespace
}  // namespace message
