// The parts in a real text view.
#include "mailapp/display/parts/part_view.h"

#include "mailapp/display/part_commands.h"
#include "mailapp/display/testing/part_test.h"
#include "mailapp/editor/layout/text_print_job.h"
#include "mailapp/editor/view/eview.h"
#include "mailapp/editor/view/part_button.h"
#include "mailapp/editor/view/view_document.h"
#include "outside/pictures/testing/made_pictures.h"
#include "platform/draw/printing.h"
#include "platform/frame/frame_wnd.h"
#include "testkit/processor_time.h"
#include "testkit/windows.h"

namespace mailapp {
namespace {

using testing::HasSubstr;

// Lends the view the fixture's text and records what parts ask of their host, such as the mails
// that a link starts.
class Document : public CDocument, public ViewDocument, public RecordingHost {
 public:
  explicit Document(DocumentText& text) : text_(text) {}
  DocumentText& GetText() override { return text_; }
  ViewSettings GetViewSettings() override {
    return {.font = {.lfHeight = -13, .lfFaceName = "Courier New"},
            .html_font = {.lfHeight = -13, .lfFaceName = "Arial"}};
  }
  PrintSettings GetPrintSettings() override { return {.font = {.lfHeight = 10, .lfFaceName = "Courier New"}}; }

 private:
  DocumentText& text_;
};

class PartViews : public PartTest {
 protected:
  // Closes the window while the text that its view shows still exists, since the base class is
  // destroyed after this.
  ~PartViews() override { Close(); }

  void Open(int height = 400) {
    undo_.reset();  // the view has its own
    document_ = new Document(*text_);
    CCreateContext context{.m_pCurrentDoc = document_, .m_NewView = [] { return new EView; }};
    frame_ = new CFrameWnd;
    ASSERT_TRUE(
        frame_->Create({.style = WS_OVERLAPPEDWINDOW | WS_VISIBLE, .cx = 820, .cy = height, .parameter = &context}));
    frame_->InitialUpdateFrame(document_, true);
    // Lets the first painting happen. Before it the parts have no place, and GetRect().value()
    // would throw.
    testkit::WaitUntilIdle();
  }
  void Close() {
    // The frame deletes itself when its window is destroyed. The pointer is cleared first, so that
    // closing again in the destructor does nothing.
    if (frame_) std::exchange(frame_, nullptr)->DestroyWindow();
  }
  EView& View() const { return *text_->view(); }

  void ClickAt(POINT point) {
    testkit::Click(View().m_hWnd, View().DocToClient(point));
    testkit::WaitUntilIdle();
  }

  // Looks for the button where the part was drawn, as the mouse would.
  void Click(std::size_t part, std::string_view caption) {
    const RECT area = Part(part).GetRect().value();
    for (int y = area.top; y < area.bottom; y += 4)
      for (int x = area.left; x < std::min(area.right, View().GetClientSize().cx); x += 4)
        if (const PartButton* button = Part(part).ButtonAt({x, y}); button && button->caption() == caption)
          return ClickAt({x + 2, y + 2});
    ADD_FAILURE() << "no button " << caption;
  }

  COLORREF ColourAt(POINT point) const { return View().GetDrawContext().GetPixel(point); }

  Document* document_ = nullptr;  // goes with its frame
  CFrameWnd* frame_ = nullptr;
};

std::string Letter(int number) {
  // The leading empty line ends the headers of the digest's part, which is a message by default.
  // Forty empty lines of at least 13 pixels make 520, more than the window's 400, so that there is
  // something to scroll.
  return "\nFrom: Ann <ann@example.com>\nSubject: Letter " + std::to_string(number) + "\n\n" + std::string(40, '\n');
}

TEST_F(PartViews, FollowTheirButtonsWhileTheTextMoves) {
  Read(Multipart("mixed", {FilePartOf("text/plain", "a.txt", "one\r\ntwo\r\n"), "\nmailto:ann@example.com\n"}));
  Open();
  // The open file takes up two parts before the link, which is therefore Part(2). Hidden, it
  // leaves one, and the link becomes Part(1).
  const int link_top = Part(2).GetRect().value().top;
  Click(0, "Hide");
  EXPECT_LT(Part(1).GetRect().value().top, link_top);
  Click(1, "mailto:");
  EXPECT_EQ(document_->mails.size(), 1u);
  Click(0, "Show");
  EXPECT_EQ(Part(2).GetRect().value().top, link_top);
}

// It may read like an address on the internet.
TEST_F(PartViews, AskBeforeALinkOpensAnEnclosedFile) {
  // The link leads to the enclosed file because its target "login" is that file's
  // Content-Location, whatever address its text shows.
  Read(Multipart("mixed", {"Content-Type: text/html\n\n<a href=\"login\">http://bank.example/login</a>",
                           "Content-Location: login\n" +
                               FilePartOf("application/octet-stream", "login.html", "abc", "attachment")}));
  Open();
  prompts_.answers = {core::kNo};
  // Has to be queued before OnClick, since the dialog opens during that call and must be dismissed
  // from within it.
  testkit::WhenIdle([] { SendMessage(GetActiveWindow(), WM_COMMAND, IDCANCEL); });  // "Save URL"
  const auto link =
      std::ranges::find(text_->objects(), ObjectType::kLink, [](const auto& part) { return part->type(); });
  ASSERT_NE(link, text_->objects().end());
  (*link)->OnClick(View());
  ASSERT_EQ(prompts_.shown.size(), 1u);
  EXPECT_THAT(prompts_.shown.front().lines.front(), HasSubstr("a file that came with the message"));
}

TEST_F(PartViews, AreDrawnAtOnceAlsoWithThousandsOfLinksAndFiles) {
  std::string html = "Content-Type: text/html\n\n";
  for (int i = 0; i < 1000; ++i) html += "<a href=\"x\">l</a> ";
  // No file matches, as the links lead to "x" and the files are at "y". Looking up each link among
  // the files while painting would mean about three million comparisons of long addresses.
  const std::string file = "Content-Type: application/octet-stream; name=a\nContent-Base: http://a.b/" +
                           std::string(500, 'c') + "/\nContent-Location: y\n\nz";
  std::vector<std::string> parts(3000, file);
  parts.front() = html;
  Read(Multipart("related", parts));
  Open();
  // Invalidate and UpdateWindow make the painting happen inside the measured call. Processor time
  // is counted, so that other work on the machine doesn't matter.
  EXPECT_LT(testkit::ProcessorSeconds([&] {
              View().Invalidate();
              View().UpdateWindow();
            }),
            1);
}

TEST_F(PartViews, ScrollThroughADigest) {
  Read(Multipart("digest", {Letter(1), Letter(2), Letter(3)}));
  Open();
  Click(0, "Next part");
  // The button brings the top of the next letter to the top of the window.
  EXPECT_EQ(View().GetScrollPosition().y, Part(1).GetRect().value().top);
  Click(1, "Previous");
  EXPECT_EQ(View().GetScrollPosition().y, Part(0).GetRect().value().top);
}

TEST_F(PartViews, DrawAPictureAtItsZoom) {
  Read(Multipart("mixed", {FilePartOf("image/bmp", "a.bmp", outside::MakePicture("-size 100x100 xc:red bmp3"))}));
  Open();
  // 150 pixels from the corner of the picture lies outside its 100 by 100 at first, and inside the
  // 200 by 200 that it has at double size.
  const POINT outside{View().GetLeftMargin() + 150, Part(1).GetRect().value().top + 150};
  EXPECT_NE(ColourAt(outside), RGB(255, 0, 0));
  Part(1).OnCommand(part_command::kZoom200, View(), nullptr);
  testkit::WaitUntilIdle();
  EXPECT_EQ(ColourAt(outside), RGB(255, 0, 0));

  // A double click on the picture hides it again, and its caption stays.
  testkit::DoubleClick(View().m_hWnd, View().DocToClient(outside));
  testkit::WaitUntilIdle();
  EXPECT_EQ(Shown(), "[image/bmp: a.bmp]");
}

TEST_F(PartViews, PutTheSizesOfAFileBelowALongCaption) {
  Read(Multipart("mixed", {FilePartOf("application/octet-stream", std::string(40, 'a') + ".bin", "\x1\x2")}));
  Open();
  const auto widen_to = [this](int width) {
    frame_->SetWindowPos(0, 0, 0, width, 400, SWP_NOMOVE | SWP_NOZORDER);
    testkit::WaitUntilIdle();
  };
  // Too narrow for the name of 44 characters and the sizes side by side, so the part gets a second
  // line. At 780 both fit into one, which makes it wider and lower.
  widen_to(550);
  const SIZE narrow = Part(0).GetSize();
  EXPECT_LE(narrow.cx, View().GetClientSize().cx);
  widen_to(780);
  EXPECT_GT(Part(0).GetSize().cx, narrow.cx);
  EXPECT_LT(Part(0).GetSize().cy, narrow.cy);
}

TEST_F(PartViews, ChangeWithTheChoiceOfMime) {
  NewText(true);
  Attach("a.txt", "one\r\n");
  Open();
  text_->SetMime(true);
  View().ShowMimeNotice();
  testkit::WaitUntilIdle();
  Click(0, "Change to \"Inline\"");
  Click(0, "Merge into text");
  EXPECT_EQ(Shown(), "one\n");
  // Takes back the merging alone: the file is a part again and still open, so it has a "Hide"
  // button to click.
  View().SendMessage(WM_COMMAND, ID_EDIT_UNDO);
  testkit::WaitUntilIdle();
  Click(0, "Hide");
  EXPECT_EQ(Shown(), "[text/plain: a.txt]");
}

TEST_F(PartViews, ArePrintedAsCaptions) {
  Read(Multipart(
      "mixed", {FilePartOf("text/plain", "a.txt", "see http://a.example/\r\n"), FilePartOf("image/gif", "b.gif", "GIF"),
                FilePartOf("image/tiff", "c.tif", outside::MakeFax())}));
  const HDC printer = CreatePrinterDC({.file = folder_.Path("printed.pdf"), .paper = "A4"});
  ASSERT_TRUE(StartDoc(printer, "Parts"));
  {
    // The job lives in a block of its own, so that it is gone before EndDoc closes the document.
    TextPrintJob job(printer, *text_, Document(*text_).GetPrintSettings());
    // A fax has margins of its own.
    int faxes = 0;
    // Each object that breaks the page and is as wide as the printable area adds one to the count.
    for (const auto& object : text_->objects())
      faxes += object->BreaksPrintedPage() && object->GetSize().cx == GetDeviceCaps(printer, HORZRES);
    EXPECT_EQ(faxes, 3);
    for (int page = job.pages().first_page(); page <= job.pages().last_page(); ++page) {
      StartPage(printer);
      job.PrintPage(printer, page);
      EndPage(printer);
    }
  }
  ASSERT_TRUE(EndDoc(printer));
  DeleteDC(printer);

  ASSERT_TRUE(RunInFolder("pdftotext -layout printed.pdf -"));
  // The "-" sends the extracted text to the standard output, which is read back here from the log
  // of the command.
  const std::string printed = folder_.Read("log");
  for (const char* line : {"see http://a.example/", "end of attached text: a.txt", "image/gif: b.gif"})
    EXPECT_THAT(printed, HasSubstr(line));
  // Paper has no use for buttons, so their captions must be missing.
  EXPECT_THAT(printed, testing::Not(HasSubstr("Save...")));
}

}  // namespace
}  // namespace mailapp
