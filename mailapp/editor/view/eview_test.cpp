/*
 * Drives the editor's view with injected keys, mouse input and commands, then checks the text,
 * selection and scroll position that result. Each test calls Open, which builds a text from a
 * sample string and shows it in a fresh window with the caret placed. The fixture is also the
 * editor's shell and answers its alerts, so a test sets overtype or answer first and reads alerts
 * afterwards. The window's Type, Press and Run wait until it is idle; raw mouse input needs its
 * own WaitUntilIdle before a check.
 */
#include "mailapp/editor/view/eview.h"

#include <gtest/gtest.h>

#include <random>

#include "mailapp/commands.h"
#include "mailapp/editor/model/clipboard_source.h"
#include "mailapp/editor/model/testing/sample_text.h"
#include "mailapp/editor/view/editor_shell.h"
#include "mailapp/editor/view/engine/text_engine.h"
#include "mailapp/editor/view/testing/editor_window.h"
#include "platform/dialogs/find_replace.h"
#include "platform/frame/standard_commands.h"
#include "uikit/dialogs/alerts.h"

namespace mailapp {
namespace {

class Editor : public testing::Test, public EditorShell {
 protected:
  Editor() {
    SetEditorShell(this);
    uikit::SetAlertAnswerer([this](auto&&...) {
      ++alerts;
      return answer;
    });
  }
  ~Editor() override {
    ReleaseClipboardSource();
    window.reset();
    uikit::SetAlertAnswerer({});
    SetEditorShell(nullptr);
  }
  bool IsOvertype() const override { return overtype; }

  // The text is twenty characters wide. The caret begins at the '~'.
  void Open(std::string sample, bool read_only = false) {
    // The old window refers to the old text, so it must go before emplace destroys that text.
    window.reset();
    text.emplace(DocumentText::Options{.right_margin = 40});
    text->settings() = {.writer_text = !read_only, .read_only = read_only};
    // Without a '~' find returns npos, so the caret lands at the sample's end and the erase below
    // removes nothing.
    const std::size_t caret = std::min(sample.find('~'), sample.size());
    InsertSample(*text, sample.substr(0, caret));
    // Marks such as {2} take no room in the text, so an index into the sample is no text offset.
    // The part before the caret is inserted alone to be measured, then wiped.
    const TextOffset offset = text->size();
    text->Erase(kWholeText);
    InsertSample(*text, sample.erase(caret, 1));
    window.emplace(document = new EditorDocument(*text));
    SetClipboardWindow(window->frame());
    view().SelectRange({offset, offset});
  }
  EView& view() { return window->view(); }
  std::string Selected() { return text->ExportText(view().GetSelection()); }

  std::optional<DocumentText> text;
  EditorDocument* document = nullptr;
  std::optional<EditorWindow> window;
  bool overtype = false;
  int alerts = 0, answer = IDNO;
};

TEST_F(Editor, KeysMoveAndSelect) {
  Open("~one two three four five six\nx\nlast line");
  window->Press(VK_RIGHT, MK_CONTROL);
  // The first row wraps after "four ", as "five" would pass column twenty, so End stops at offset
  // 19. The anchor stays at 4, which is why Home then selects "one ".
  window->Press(VK_END, MK_SHIFT);
  EXPECT_EQ(Selected(), "two three four ");
  window->Press(VK_HOME, MK_SHIFT);
  EXPECT_EQ(Selected(), "one ");
  // Offset 24 is column 5 of the second row. The next line has a single character, so Down stops
  // at its end, offset 29.
  view().SelectRange({24, 24});
  window->Press(VK_DOWN, MK_SHIFT);
  EXPECT_EQ(Selected(), "six\nx");
  window->Press(VK_END, MK_CONTROL);
  EXPECT_EQ(view().GetSelection(), (TextRange{text->size(), text->size()}));
}

TEST_F(Editor, TheMouseSelectsWordsAndStretches) {
  Open("one two three\nfour");
  const auto point_of = [&](TextOffset offset) {
    const POINT at = view().engine().layout().PointFor({offset});
    return view().DocToClient(POINT{at.x, at.y + 2});
  };
  testkit::DoubleClick(view(), point_of(5));
  testkit::WaitUntilIdle();
  EXPECT_EQ(Selected(), "two");
  // The drag runs backwards over a line end, from 16 to 10: "ree" is 10 to 13 and "fo" is 14 to
  // 16.
  inject::PressMouse(view().ClientToScreen(point_of(16)));
  inject::MoveMouse(view().ClientToScreen(point_of(10)));
  inject::ReleaseMouse(view().ClientToScreen(point_of(10)));
  testkit::WaitUntilIdle();
  EXPECT_EQ(Selected(), "ree\nfo");
}

TEST_F(Editor, OvertypingStopsAtTheEndOfALine) {
  Open("a~bc\nd");
  overtype = true;
  // The 1 and 2 replace b and c. The 3 meets the line end and is inserted, so the d stays on its
  // own line.
  window->Type("123");
  EXPECT_EQ(AsSample(*text), "a123\nd");
}

TEST_F(Editor, AControlKeyWithoutACommandTypesNothing) {
  Open("");
  window->Type("x");
  window->Run(ID_EDIT_UNDO);
  // 'Y' - '@' is 25, the character that Ctrl+Y produces. If it were entered as text, the
  // comparison with a lone x would fail.
  view().SendMessage(WM_CHAR, 'Y' - '@', 1);
  window->Run(ID_EDIT_REDO);
  EXPECT_EQ(AsSample(*text), "x");
}

TEST_F(Editor, CutAndPasteAddNoLineEnd) {
  Open("one two");
  view().SelectRange({0, 4});
  window->Run(ID_EDIT_CUT);
  window->Press(VK_END);
  window->Run(ID_EDIT_PASTE);
  EXPECT_EQ(AsSample(*text), "twoone ");
  // The é goes in as the two UTF-8 bytes C3 A9 and is expected in the text as the single byte E9.
  inject::SetClipboard("caf\xC3\xA9\nbar");
  testkit::WaitUntilIdle();
  window->Run(ID_EDIT_PASTE);
  EXPECT_EQ(AsSample(*text), "twoone caf\xE9\nbar");
}

TEST_F(Editor, QuotedTextKeepsItsMarksAndItsOwnLines) {
  struct Case {
    const char* before;
    int key;
    const char* after;
  };
  // Return splits a quoted line round an empty unquoted one, and the second half gets its own '>'.
  // A letter typed in front of a quotation gets a line to itself. Backspace deletes inside a
  // quoted line, removes an empty one whole, and does nothing right in front of the block.
  for (const Case& c : {
           Case{"{2}>one ~two\n", VK_RETURN, "{2}>one \n{1}\n{2}>two\n"},
           Case{"{2}>one~\n>two\n", VK_RETURN, "{2}>one\n{1}\n{2}>two\n"},
           Case{"own\n{2}~>one\n", 'X', "own\nx\n{2}>one\n"},
           Case{"{2}>one~\n", VK_BACK, "{2}>on\n"},
           Case{"{2}>one\n>~\n>two\n", VK_BACK, "{2}>one\n>two\n"},
           Case{"own\n{2}~>one\n", VK_BACK, "own\n{2}>one\n"},
           Case{"own\n{5}~|Ann", 'X', "own\nx\n{5}|Ann"},
       }) {
    Open(c.before);
    window->Press(c.key);
    EXPECT_EQ(AsSample(*text), c.after) << c.before;
  }
  EXPECT_EQ(alerts, 0);
}

TEST_F(Editor, TypingInAQuotationAsksFirst) {
  Open("{2}>o~ne\n");
  window->Type("x");
  EXPECT_EQ(AsSample(*text), "{2}>one\n");
  answer = IDYES;
  // Only the x asks. The yes turns the line into ordinary text, which loses its {2}, so the y goes
  // in without a third alert.
  window->Type("xy");
  EXPECT_EQ(AsSample(*text), ">oxyne\n");
  EXPECT_EQ(alerts, 2);

  // What replaces a part of it stands on a line of its own.
  Open("{2}>one two\n");
  view().SelectRange({1, 5});
  window->Press(VK_TAB);
  EXPECT_EQ(AsSample(*text), "\t\n{2}>two\n");
  EXPECT_EQ(alerts, 2);
}

TEST_F(Editor, WhateverIsPressedCanBeUndone) {
  const std::string sample = "Ann wrote:\n{2}>one two three\n>\n>four\n{1}My own answer, which wraps.\n@{5}|-- \nBob\n";
  Open(sample);
  answer = IDYES;
  constexpr int kKeys[] = {'A',       VK_SPACE, VK_RETURN, VK_TAB, VK_BACK, VK_BACK,
                           VK_DELETE, VK_LEFT,  VK_RIGHT,  VK_UP,  VK_DOWN, VK_END};
  constexpr unsigned kCommands[] = {ID_EDIT_CUT,  ID_EDIT_COPY, ID_EDIT_PASTE,
                                    ID_EDIT_UNDO, ID_EDIT_REDO, command::kRot13};
  std::mt19937 random(5);
  for (int round = 0; round < 30; ++round) {
    for (int step = 0; step < 12; ++step) {
      // The modulus is one more than the size, so the end of the text can be drawn too and an
      // empty text causes no division by zero.
      const TextOffset at = random() % (text->size() + 1);
      if (random() % 2)
        view().SelectRange({at, std::min<TextOffset>(at + random() % 2 * (random() % 12), text->size())});
      overtype = random() % 6 == 0;
      if (random() % 4 == 0)
        window->Run(kCommands[random() % std::size(kCommands)]);
      else
        window->Press(kKeys[random() % std::size(kKeys)], random() % 4 == 0 ? unsigned{MK_SHIFT} : 0);
    }
    EXPECT_NE(AsSample(*text).find('|'), std::string::npos);
    while (view().GetUndoLog()->CanUndo()) window->Run(ID_EDIT_UNDO);
    // The text isn't reopened between rounds. Each round relies on the undo having restored the
    // sample, so a mismatch ends the test at once.
    ASSERT_EQ(AsSample(*text), sample) << "in round " << round;
  }
}

TEST_F(Editor, FindsRoundTheTextAndReplacesWhatIsSelected) {
  Open("cat ~cat\n{2}>cat\n");
  const SearchOptions options{.find = "cat", .replacement = "lion"};
  view().engine().OnFindReplace(FR_FINDNEXT, options);
  EXPECT_EQ(view().GetSelection(), (TextRange{4, 7}));
  // Three presses change just two matches: the search wraps round to the cat before the caret,
  // while the quoted one stays as it is without an alert.
  for (int press = 0; press < 3; ++press) view().engine().OnFindReplace(FR_REPLACE, options);
  EXPECT_EQ(AsSample(*text), "lion lion\n{2}>cat\n");
  EXPECT_EQ(alerts, 0);
  view().engine().OnFindReplace(FR_FINDNEXT, {.find = "dog"});
  EXPECT_EQ(alerts, 1);
}

TEST_F(Editor, AReaderOnlyShowsAndPagesOn) {
  const std::string sample = "Uryyb" + std::string(40, '\n');
  Open("~" + sample, true);
  window->Type("x");
  window->Press(VK_DELETE);
  view().SelectRange({0, 5});
  window->Run(command::kRot13);
  EXPECT_EQ(Selected(), "Hello");
  // Escape takes the decoding back. Comparing the whole text also shows that the x and the Delete
  // before it changed nothing.
  window->Press(VK_ESCAPE);
  EXPECT_EQ(AsSample(*text), sample);

  // The forty line ends make the text taller than the window. The first space scrolls down, and
  // the second, pressed at the end, asks the document to go on.
  window->Type(" ");
  EXPECT_GT(view().GetScrollPosition().y, 0);
  EXPECT_EQ(document->ends_reached, 0);
  window->Type(" ");
  EXPECT_EQ(document->ends_reached, 1);
}

}  // namespace
}  // namespace mailapp
