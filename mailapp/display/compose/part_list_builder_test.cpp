/*
 * Checks that a writer window survives being stored and read again. The tests fill a text, store
 * it with WriteComposeStream, rebuild it with a PartListBuilder and compare what is shown, posted
 * or stored a second time. The fixture keeps the values and the view state beside the text of
 * PartTest, and Restore replaces all three, so whatever is to be compared must be taken before it
 * runs. One test damages the records at random, and another goes through the sample messages.
 */
#include "mailapp/display/compose/part_list_builder.h"

#include <random>
#include <sstream>

#include "mailapp/display/compose/compose_stream_writer.h"
#include "mailapp/display/part_commands.h"
#include "mailapp/display/testing/part_test.h"
#include "mailapp/editor/model/text_clipboard.h"
#include "outside/pictures/testing/made_pictures.h"
#include "testkit/ask_python.h"

namespace mailapp {
namespace {

using message::ReadPurpose;
using testing::ElementsAre;

class ComposeStream : public PartTest {
 protected:
  message::TextBlocks Store() const { return WriteComposeStream(values_, view_, *text_).value(); }

  // The stream is taken by value because the reader works on it until Build is done. After a
  // failure values_ and view_ are unchanged, but text_ is already the new text with what was read
  // so far.
  bool Restore(message::TextBlocks stream) {
    NewText(true);
    message::ChunkReader reader(stream);
    PartListBuilder builder(reader);
    if (!builder.ReadAll() || !builder.Build(*text_)) return false;
    values_ = builder.values();
    view_ = builder.view_state();
    return true;
  }

  // With what the parts hold, but without the boundaries, which differ each time.
  std::string Contents() {
    std::string contents = Shown();
    std::istringstream lines(Post().at(0));
    for (std::string line; std::getline(lines, line);)
      if (!line.starts_with("--") && line.find("boundary=") == line.npos) contents += line + "\n";
    return contents;
  }

  void OpenAllParts() {
    // The size is asked for again in each round, since a part that opens can put further objects
    // behind itself, which are then opened as well.
    for (std::size_t index = 0; index < text_->objects().size(); ++index)
      for (const ButtonInfo& button : Part(index).GetButtons())
        if (button.command == part_command::kShow && button.enabled) Part(index).RunCommand(button.command, Context());
  }

  void CloseAllParts() {
    // Goes from the last object to the first, so that closing a part, which removes the objects
    // inside it, doesn't shift those still to come. With three objects the index runs 2, 1, 0.
    for (std::size_t index = text_->objects().size(); index-- > 0;)
      if (Buttons(index).find("Hide") != std::string::npos) Press("Hide", index);
  }

  // A forwarded message with a picture in it, and a text file, all shown.
  void WriteWithParts() {
    Read(Multipart("mixed",
                   {"\nHello\n", FilePartOf("image/png", "a.png", outside::MakePicture("-size 9x9 plasma: png"))}),
         ReadPurpose::kForwarding);
    Attach("a.txt", "one\r\n");
    Press("Change to \"Inline\"");
    OpenAllParts();
  }

  ComposeValues values_;
  ComposeViewState view_;
};

TEST_F(ComposeStream, KeepsTheWindowAndTheHeader) {
  // The values are chosen to get lost easily: an empty header field between two others, and a
  // record number above 65535, which 16 bits can't hold.
  values_ = {.document_kind = 3,
             .is_news = true,
             .title = "Reply",
             .header_fields = {"To", "", "x"},
             .tags = {7, 9},
             .original_records = {70000, 5},
             .is_auto_filing = true};
  // The negative position, like the negative font height below, shows whether signs are kept.
  view_.placement = WINDOWPLACEMENT{.showCmd = 3, .rcNormalPosition = {-10, 20, 300, 400}};
  view_.font = {.lfHeight = -13, .lfItalic = true, .lfPitchAndFamily = 0x31, .lfFaceName = "Courier New"};
  view_.colours = {RGB(1, 2, 3), RGB(4, 5, 6)};
  view_.spelling = {0xF00F, 2057, {{3, true}}, {{2057, 3}}};
  const ComposeViewState before = view_;
  text_->mutable_ruler().AddTab(5 * DocumentText::kUnmeasuredGrid, MarkerKind::kRightTab);
  text_->SetQuoteMark("| ");
  const RulerFormat ruler = text_->ruler();
  message::TextBlocks stream = Store();
  const std::string bytes = JoinedLines(stream);

  // Emptied so that whatever is found afterwards must have come from the stream.
  values_ = {};
  view_ = {};
  ASSERT_TRUE(Restore(std::move(stream)));
  EXPECT_EQ(view_.placement->rcNormalPosition, before.placement->rcNormalPosition);
  EXPECT_EQ(view_.font, before.font);
  EXPECT_THAT(values_.original_records, ElementsAre(70000, 5));
  EXPECT_EQ(text_->ruler(), ruler);
  message::TextBlocks again = Store();
  // Equal bytes also cover the fields that are not compared one by one above.
  EXPECT_EQ(JoinedLines(again), bytes);
}

TEST_F(ComposeStream, KeepsEveryRecordWithItsAttributes) {
  NewText(true);
  // An element holds at most 253 bytes, so the 600 letters need at least three. The ROT13 range
  // below ends in the middle of them.
  text_->InsertConverted("a\tb\1\f" + std::string(600, 'c') + "\r\n");
  text_->Rot13({5, 300});
  text_->SetSpellMark({0, 1}, SpellMark::kError);
  text_->ApplyLanguageRange({2, 10}, 1031);
  text_->set_kind(BlockKind::kQuotedInReply);
  text_->InsertCode(RecordType::kQuoteMark);
  text_->set_kind(BlockKind::kSignature);
  text_->InsertCode(RecordType::kListEnd);
  message::TextBlocks stream = Store();
  // Restore makes a new text, so the old one is moved aside for the comparison, after the undo
  // that belongs to it has gone.
  undo_.reset();
  const std::unique_ptr<DocumentText> before = std::move(text_);

  ASSERT_TRUE(Restore(std::move(stream)));
  ASSERT_EQ(Shown(), Describe(*before));
  for (TextOffset offset = 0; offset < text_->size(); ++offset) {
    ASSERT_EQ(text_->At(offset)->type, before->At(offset)->type) << offset;
    ASSERT_EQ(text_->At(offset)->attributes, before->At(offset)->attributes) << offset;
  }
}

TEST_F(ComposeStream, KeepsOpenPartsSoThatTheyCloseAgain) {
  WriteWithParts();
  const std::string contents = Contents();
  // Without an open picture the rest would pass and prove little.
  ASSERT_THAT(contents, testing::HasSubstr("[picture]"));
  ASSERT_TRUE(Restore(Store()));
  EXPECT_EQ(Contents(), contents);
  // Hiding works only if the rebuilt part knows where its section ends.
  Press("Hide");
  Press("Change to \"Attach\"");
  EXPECT_EQ(Shown(), "[Message from Ann <ann@example.com>][text/plain: a.txt]");
}

TEST_F(ComposeStream, SurvivesDamage) {
  WriteWithParts();
  message::TextBlocks stream = Store();
  std::vector<std::string> sound;
  message::ChunkReader reader(stream);
  // The records are copied, as the view is filled anew by each call.
  for (std::string_view record; reader.Next(record) == message::ChunkReader::kLine;) sound.emplace_back(record);

  // The fixed seed makes each run do the same damage.
  std::mt19937 random(1);
  int refused = 0;
  for (int round = 0; round < 1500; ++round) {
    std::vector<std::string> records = sound;
    const auto record = records.begin() + std::ptrdiff_t(random() % records.size());
    // Every third round removes records: round 3 a single one, round 6 everything from there on.
    // The others change one byte, to any value in odd rounds and to 0 to 11 in even ones, which
    // hits small lengths and codes more often.
    if (round % 3 == 0)
      records.erase(record, round % 2 ? record + 1 : records.end());
    else if (!record->empty())
      (*record)[random() % record->size()] = char(round % 2 ? random() : random() % 12);
    message::TextBlocks damaged;
    for (const std::string& each : records) damaged.Append(each);
    if (!Restore(std::move(damaged))) {
      ++refused;
      continue;
    }
    // Damage that was not noticed may change the text, so nothing is compared; the text must only
    // bear being shown, closed and posted.
    Shown();
    CloseAllParts();
    Post();
  }
  // Makes sure that the damage does reach the checks, and isn't just accepted.
  EXPECT_GT(refused, 400);
}

TEST_F(ComposeStream, TakesWhatOthersWrote) {
  for (const std::filesystem::path& path : SampleMessages()) {
    SCOPED_TRACE(path.filename().string());
    std::ifstream file(path, std::ios::binary);
    const std::string message{std::istreambuf_iterator<char>(file), {}};

    Read(message);
    OpenAllParts();
    const std::string shown = Shown();
    CloseAllParts();
    OpenAllParts();
    // Opening a part a second time must give the same as the first time.
    EXPECT_EQ(Shown(), shown);
    TextClipboard().Store(*text_, kWholeText);

    Read(message, ReadPurpose::kQuoting);
    // Quoted text consists of characters alone, so no part may be left in it.
    EXPECT_TRUE(text_->objects().empty()) << Shown();

    for (const ReadPurpose purpose : {ReadPurpose::kForwarding, ReadPurpose::kEditing}) {
      Read(message, purpose);
      OpenAllParts();
      const std::string contents = Contents();
      ASSERT_TRUE(Restore(Store()));
      EXPECT_EQ(Contents(), contents);
    }
  }
}

}  // namespace
}  // namespace mailapp
