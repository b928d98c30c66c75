/*
 * Tests the log from two sides. RandomEditor makes each random edit twice, in a model and in a
 * pair of plain strings, so that every state on the way back and forth can be compared with a
 * simple record of it. The other tests fix single promises with small texts: object identity, the
 * caret, trimming and the ruler.
 */
#include "mailapp/editor/model/undo_log.h"

#include <gtest/gtest.h>

#include <random>

#include "mailapp/editor/model/document_text.h"
#include "mailapp/editor/model/testing/sample_text.h"

namespace mailapp {
namespace {

// The same text twice: in the model, and as one string of characters with one of their kinds.
class RandomEditor {
 public:
  // The strings run in parallel: kinds[i] is the kind of characters[i], as a char. An object is
  // written as '@'.
  struct State {
    std::string characters, kinds;
    bool operator==(const State&) const = default;
  };

  explicit RandomEditor(TextModel& text) : text_(text) {}
  const State& expected() const { return expected_; }

  State Actual() const {
    State state;
    std::size_t objects = 0;
    for (const TextRecord& record : text_.Records()) {
      state.characters += record.object ? "@" : record.text;
      state.kinds.append(record.size(), char(record.kind()));
      objects += record.object != nullptr;
    }
    // The model's own list of objects must agree with those met among its records.
    EXPECT_EQ(objects, text_.objects().size());
    return state;
  }

  void Edit() {
    const std::size_t size = expected_.characters.size();
    // The end of the text is a possible place too. There count is 0, and the choice below is
    // limited to the three insertions.
    const TextOffset at = Below(size + 1);
    // Now and then an edit spans several blocks.
    const std::size_t length = 1 + Below(Below(12) == 0 ? 9000 : 12), count = std::min(length, size - at);
    // One of the first three kinds: plain or either sort of quotation.
    const auto kind = BlockKind(1 + Below(3));
    text_.Seek(at);
    text_.set_kind(kind);
    const std::size_t choice = count == 0 ? Below(3) : Below(6);
    if (choice < 3) {
      std::string inserted = choice == 0 ? "\r" : "@";
      if (choice == 0) text_.InsertCode(RecordType::kLineEnd);
      if (choice == 1) text_.InsertObject(std::make_unique<SampleObject>());
      // Twice the length is inserted, while a deletion takes at most the length once, so the text
      // tends to grow and gives long edits something to span.
      if (choice == 2) text_.InsertText(inserted = Letters(2 * length));
      expected_.characters.insert(at, inserted);
      expected_.kinds.insert(at, inserted.size(), char(kind));
    } else if (choice == 3) {
      text_.Delete(count);
      expected_.characters.erase(at, count);
      expected_.kinds.erase(at, count);
    } else if (choice == 4) {
      text_.Rot13({at, at + count});
      expected_.characters.replace(at, count, Rot13(expected_.characters.substr(at, count)));
    } else {
      text_.ChangeKind({at, at + count}, kind);
      expected_.kinds.replace(at, count, count, char(kind));
    }
  }

  std::size_t Below(std::size_t limit) { return random_() % limit; }

 private:
  std::string Letters(std::size_t count) {
    std::string letters(count, ' ');
    for (char& letter : letters) letter = char('a' + Below(26));
    return letters;
  }

  TextModel& text_;
  State expected_;
  // A fixed seed repeats the same edits in every run, so a failure can be reproduced.
  std::mt19937 random_{7};
};

TEST(UndoLog, RandomEditsMatchAStringAndAreUndoneStepByStep) {
  TextModel text;
  UndoLog log(text);
  RandomEditor editor(text);
  // states[n] is the text after n steps, with the empty text as states[0].
  std::vector<RandomEditor::State> states{editor.expected()};
  for (int step = 0; step < 500; ++step) {
    const UndoLog::Group group(&log);
    // One to three edits share a group, so a single Undo must take them all back.
    for (std::size_t edits = 1 + editor.Below(3); edits > 0; --edits) editor.Edit();
    ASSERT_TRUE(editor.Actual() == editor.expected()) << "after step " << step;
    states.push_back(editor.expected());
  }
  // Compares from states[499] down to states[0], since the newest state is the one the log is in
  // already.
  for (std::size_t step = states.size() - 1; step-- > 0;) {
    log.Undo();
    ASSERT_TRUE(editor.Actual() == states[step]) << "back at step " << step;
  }
  EXPECT_FALSE(log.CanUndo());
  for (std::size_t step = 1; step < states.size(); ++step) {
    log.Redo();
    ASSERT_TRUE(editor.Actual() == states[step]) << "again at step " << step;
  }
}

TEST(UndoLog, BringsBackTheSameObjectAndPutsTheCaretWhereItWas) {
  TextModel text;
  InsertSample(text, "ab@cd");
  const InlineObject* const object = text.ObjectAtOffset(2);
  UndoLog log(text);
  text.Erase({1, 4});
  EXPECT_EQ(log.Undo(), 1u);
  // The pointer is compared because the object must be moved out and back, not replaced by an
  // equal one.
  EXPECT_EQ(text.ObjectAtOffset(2), object);
  EXPECT_EQ(object->model(), &text);

  // A new edit after Undo also discards what could be redone. The caret now goes to 4, behind the
  // three characters that return at 1.
  text.Erase({1, 4});
  log.CaretFollowsDeletion();
  EXPECT_FALSE(log.CanRedo());
  EXPECT_EQ(log.Undo(), 4u);

  {
    const UndoLog::Group group(&log);
    text.ChangeKind(kWholeText, BlockKind::kQuoted);
    text.Seek(3);
    text.InsertText("x");
  }
  // The change of kind is taken back last and begins at 0, yet the caret stays at the insertion.
  EXPECT_EQ(log.Undo(), 3u);
}

TEST(UndoLog, ATextIsChangedEvenAfterUndoingOrTrimmingEverything) {
  DocumentText text;
  UndoLog log(text);
  EXPECT_TRUE(text.IsUnchanged());
  for (const char* word : {"one ", "two ", "three ", "four"}) text.InsertText(word);
  // The four insertions are steps of equal size, so half the memory is the first two. Their words
  // can no longer be taken back.
  log.Trim(50);
  while (log.CanUndo()) log.Undo();
  EXPECT_EQ(text.ExportText(), "one two ");
  // After the undoing only redo steps are left, and these are dropped too. Both lists are now
  // empty, but the text must not pass for unchanged.
  log.Trim(100);
  EXPECT_FALSE(log.CanRedo());
  EXPECT_FALSE(text.IsUnchanged());
}

TEST(UndoLog, ARulerComesBackInTheGridOfTheCurrentFont) {
  DocumentText text;
  UndoLog log(text);
  log.SaveRuler(text);
  // The right edge is 40 grid units, which at a grid of 10 makes the 400 that Redo must bring
  // back.
  text.mutable_ruler().SetRight(40 * text.ruler().grid());
  text.mutable_ruler().Rescale(10);
  log.Undo();
  EXPECT_EQ(text.ruler().right(), 720);
  log.Redo();
  EXPECT_EQ(text.ruler().right(), 400);
}

}  // namespace
}  // namespace mailapp
