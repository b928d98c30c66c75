// The view with inline objects, a ruler and a printer.
#include <gtest/gtest.h>

#include "mailapp/editor/view/engine/text_engine.h"
#include "mailapp/editor/view/part_button.h"
#include "mailapp/editor/view/ruler/ruler_bar.h"
#include "mailapp/editor/view/ruler/ruler_painter.h"
#include "mailapp/editor/view/testing/editor_window.h"
#include "mailapp/editor/view/view_frame.h"
#include "message/html/html_reader.h"
#include "testkit/scripted_dialogs.h"
#include "testkit/test_folder.h"
#include "uikit/dialogs/alerts.h"

namespace mailapp {
namespace {

// A box with one button. A tall one refuses the caret, as a picture does.
class Box : public InlineObject {
 public:
  explicit Box(ObjectType type = ObjectType::kLine, int height = 24) : InlineObject(type), height_(height) {}
  using InlineObject::set_id;

  void Attach(EView& view) override { button_.Attach(&view); }
  void Remeasure(uikit::DrawContext& context) override {
    button_.MeasureCaption(context, 0, true);
    measured_for_printer = context.IsPrinting();
  }
  SIZE GetSize() const override { return {200, height_}; }
  // The default height of 24 accepts the caret; the pictures of 150 and 2000 in the tests refuse
  // it.
  bool AcceptsCaret() const override { return height_ < 100; }
  bool GuardsSection() const override { return true; }
  void PlaceAndDraw(EView*, uikit::DrawContext& context, POINT origin, bool) override {
    // Empty until the box is first placed, so GetRect has no answer before that.
    rect_ = {origin.x, origin.y, origin.x + 200, origin.y + height_};
    button_.Draw(context, origin);
  }
  std::optional<RECT> GetRect() const override { return rect_; }
  PartButton* ButtonAt(POINT at) override { return button_.HitTest(at) ? &button_ : nullptr; }
  bool OnCommand(unsigned, EView&, UndoLog*) override {
    const std::function<void()> copy = on_command;  // It may delete this object.
    copy();
    return true;
  }

  std::function<void()> on_command;
  // Tells for which device the box was last measured, not whether it was ever measured for a
  // printer.
  bool measured_for_printer = false;

 private:
  int height_;
  std::optional<RECT> rect_;
  PartButton button_{"Show", kFirstObjectCommand};
};

class RulerFrame : public CFrameWnd, public ViewFrame {
 public:
  bool OnCreateClient(CREATESTRUCT& window, CCreateContext* context) override {
    // The bar is made before the client view, whose OnInitialUpdate attaches itself to it. If the
    // bar fails, no view is created.
    return ruler.Create(m_hWnd) && CFrameWnd::OnCreateClient(window, context);
  }
  RulerBar* GetRuler() override { return &ruler; }
  void InitialLayout() override { ruler.Show(); }

  RulerBar ruler;
};

class FurnishedEditor : public testing::Test {
 protected:
  FurnishedEditor() {
    // Tests of a reader change this before they call Open.
    text.settings().writer_text = true;
    // The answerer is global and captures this fixture, so the destructor has to remove it.
    uikit::SetAlertAnswerer([this](const uikit::AlertRequest&, const uikit::AlertBoxSettings& box) {
      alert = box.title;
      return IDOK;
    });
  }
  ~FurnishedEditor() override { uikit::SetAlertAnswerer({}); }

  void Open() { window.emplace(new EditorDocument(text), SIZE{820, 400}, frame = new RulerFrame); }
  EView& view() { return window->view(); }
  template <class... Arguments>
  Box& AddBox(Arguments... arguments) {
    // InsertObject returns the object it was given, so the cast is right. The reference holds
    // until the text deletes the box.
    return static_cast<Box&>(text.InsertObject(std::make_unique<Box>(arguments...)));
  }
  POINT Place(TextOffset offset) { return view().engine().layout().PointFor({offset}); }
  // Equal points make a plain click. Waiting until idle lets posted messages run before a test
  // looks at the result.
  static void Drag(HWND over, POINT from, POINT to) {
    inject::PressMouse(ClientToScreen(over, from));
    inject::MoveMouse(ClientToScreen(over, to));
    inject::ReleaseMouse(ClientToScreen(over, to));
    testkit::WaitUntilIdle();
  }

  // Declared before the window and so destroyed after it, because the view refers to its text
  // until it goes.
  DocumentText text, other_text;
  RulerFrame* frame = nullptr;
  std::optional<EditorWindow> window;
  std::string alert;
};

TEST_F(FurnishedEditor, AButtonActsOnlyWhenReleasedInsideAndMayReplaceTheText) {
  int commands = 0;
  Box& box = AddBox();
  box.on_command = [&] { ++commands; };
  Open();
  // The box is 200 wide: x = 20 lies on the button, and x = 300 outside the whole box.
  Drag(view(), {20, 8}, {300, 8});
  EXPECT_EQ(commands, 0);
  Drag(view(), {20, 8}, {25, 9});
  EXPECT_EQ(commands, 1);

  EView& shown = view();
  // The hardest case: the command swaps the text and then deletes the very box whose button is
  // being handled. AttachText comes first because it needs the former text to exist still.
  box.on_command = [&] {
    shown.AttachText(other_text);
    text.Erase(kWholeText);
  };
  Drag(shown, {20, 8}, {25, 9});
  EXPECT_EQ(&shown.text(), &other_text);
}

TEST_F(FurnishedEditor, TheCaretPassesOverAPicture) {
  text.InsertLine("ab");
  AddBox(ObjectType::kPicture, 150);
  text.InsertLine("cd");
  Open();
  for (const auto& [from, key, to] :
       {std::tuple{2u, int{VK_RIGHT}, 4u}, {4, VK_LEFT, 2}, {1, VK_DOWN, 5}, {5, VK_UP, 1}}) {
    view().SelectRange({from, from});
    window->Press(key);
    EXPECT_EQ(view().GetCaretOffset(), to) << from;
  }
  // A click within the picture puts the caret behind it.
  Drag(view(), {150, 100}, {150, 100});
  EXPECT_EQ(view().GetSelection(), (TextRange{4, 4}));
}

TEST_F(FurnishedEditor, InspectedTextGoesOnlyAsAWhole) {
  const std::uint32_t id = AddBox(ObjectType::kFile).id();
  text.InsertLine("inside");
  // The shared id joins this end to the file box at the start, and the two enclose the inspected
  // section.
  AddBox(ObjectType::kSectionEnd).set_id(id);
  const std::size_t size = text.size();
  Open();
  // Typing inside, deleting the first box, deleting the end and deleting a part from the start are
  // each refused. The last has an alert of its own.
  for (const auto& [range, key, title] : {std::tuple{TextRange{3, 3}, int{'X'}, "Inspected text"},
                                          {{0, 0}, VK_DELETE, "Inspected text"},
                                          {{size, size}, VK_BACK, "Inspected text"},
                                          {{0, 3}, VK_DELETE, "Deleting text being inspected"}}) {
    view().SelectRange(range);
    window->Press(key);
    // The title is cleared as it is read, so a missing alert in the next round can't pass on the
    // strength of this one.
    EXPECT_EQ(std::exchange(alert, ""), title);
    EXPECT_EQ(text.size(), size);
  }
  view().SelectRange({0, size});
  window->Press(VK_DELETE);
  EXPECT_TRUE(text.empty());
}

TEST_F(FurnishedEditor, DraggingBelowTheWindowScrollsToTheEnd) {
  for (int line = 0; line < 30; ++line) text.InsertLine("A line");
  Open();
  const POINT below = view().ClientToScreen({100, view().GetClientSize().cy + 5});
  inject::PressMouse(view().ClientToScreen({2, 2}));
  inject::MoveMouse(below);
  testkit::WaitUntilIdle();
  // The mouse stays still below the window, so the selection can grow only through messages that
  // arrive by themselves. They are dispatched until it reaches the end of the text.
  for (MSG message; view().GetSelection().end < text.size() && GetMessage(&message);) DispatchMessage(message);
  inject::ReleaseMouse(below);
  testkit::WaitUntilIdle();
  EXPECT_EQ(view().GetSelection(), (TextRange{0, text.size()}));
  EXPECT_GT(view().GetScrollPosition().y, 0);
}

TEST_F(FurnishedEditor, APageKeyPassesOverNoPartOfATallPictureInAReader) {
  text.InsertLine("Before");
  AddBox(ObjectType::kPicture, 2000);
  text.InsertLine("After");
  text.settings().writer_text = false;
  text.settings().read_only = true;
  Open();
  const int window_height = view().GetClientSize().cy;
  for (const int key : {VK_NEXT, VK_PRIOR}) {
    int presses = 0, shown = view().GetScrollPosition().y;
    for (;; ++presses) {
      window->Press(key);
      // The exchange gives the former position and stores the new one, so the difference is the
      // distance scrolled by this press. A step as tall as the window or taller could skip a strip
      // of the picture.
      const int step = std::abs(std::exchange(shown, view().GetScrollPosition().y) - view().GetScrollPosition().y);
      EXPECT_LT(step, window_height);
      // Leaves before the count goes up, so presses holds just those that scrolled. With a client
      // height of 350, at least 2000 / 350 = 5 are required.
      if (step == 0) break;
    }
    EXPECT_GE(presses, 2000 / window_height) << key;
    EXPECT_EQ(view().GetCaretOffset(), key == VK_NEXT ? text.size() : 0);
  }
  EXPECT_EQ(view().GetScrollPosition().y, 0);
}

TEST_F(FurnishedEditor, TheTextFollowsTheRulerAndUndoBringsBothBack) {
  text.InsertConverted("a\tb and some more words that reach the margin");
  Open();
  RulerBar& ruler = frame->ruler;
  const RulerFormat before = ruler.format();
  const int grid = before.grid();
  // Takes a distance from the ruler's origin in the document and gives a point halfway down the
  // bar.
  const auto at = [&](int x) {
    return POINT{ruler.DocToBar({ruler.Origin() + x, 0, 0, 0}).left, RulerPainter::Height() / 2};
  };
  // A click sets a tab stop at 5 grid units, and the "b" at offset 2 moves there from the default
  // stop at 8. The second drag starts just inside the right margin and pulls it in to 20 units, so
  // the line wraps.
  Drag(ruler, at(5 * grid), at(5 * grid));
  EXPECT_EQ(Place(2).x, ruler.Origin() + 5 * grid);
  Drag(ruler, at(before.right() - 2), at(20 * grid));
  EXPECT_GT(Place(text.size()).y, 0);

  // One undo for each of the two changes. Both the bar and the text must return.
  window->Run(ID_EDIT_UNDO);
  window->Run(ID_EDIT_UNDO);
  EXPECT_EQ(ruler.format(), before);
  EXPECT_EQ(Place(2).x, ruler.Origin() + 8 * grid);
  EXPECT_EQ(Place(text.size()).y, 0);
}

TEST_F(FurnishedEditor, AfterPrintingTheScreenIsAsBefore) {
  // Assigns the settings as a whole, so the fixture's writer_text goes back to its default, too.
  text.settings() = {.read_only = true};
  message::HtmlReader html;
  html.ReadText(
      "<h1>News</h1><p>Some <b>bold</b> and <i>slanted</i> words in a paragraph that is so long that it has to "
      "be wrapped, on paper as well as on the screen.<ul><li>One<li>Two</ul><ol><li>First</ol>"
      "<blockquote>Quoted words</blockquote><center>The middle</center>");
  for (const message::HtmlRun& run : html.runs()) text.AddRun(run);
  const Box& box = AddBox();
  Open();
  // A copy, since printing and the layout that follows it may rebuild the engine's lines.
  const std::vector<DisplayLine> before = view().engine().layout().lines();

  const TestFolder folder;
  testkit::ScriptedDialogs user;
  user.print = {[&](PrintDialogState& state) {
    state.settings = {.file = folder.Path("text.pdf"), .paper = "A4"};
    return DialogEvent::kAccepted;
  }};
  window->Run(ID_FILE_PRINT);
  EXPECT_FALSE(folder.Read("text.pdf").empty());
  // Printing measures the box for paper; this shows that it was measured for the screen again
  // afterwards.
  EXPECT_FALSE(box.measured_for_printer);
  EXPECT_EQ(view().engine().layout().lines(), before);
}

}  // namespace
}  // namespace mailapp
