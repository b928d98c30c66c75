// The mail programs' lists and texts, with their column headers, on the screen and in the print preview:
//
//   scripts/picture out/quick/bin/view_gallery -- list.png
//
// The argument says what it shows first: "list" (the default), "preview" or "text". File / Print makes letters.pdf.
#include "platform/display/app_main.h"
#include "platform/frame/win_app.h"
#include "testkit/letter_list.h"
#include "uikit/mdi/xmdi_child_wnd.h"
#include "uikit/mdi/xmdi_frame_wnd.h"
#include "uikit/views/styled_layout.h"
#include "uikit/views/xmdi_document.h"

using namespace uikit;

namespace {

// Shows one child window in an MDI frame, with either a list of letters or a styled text. The
// application object builds the menu, the frame and then the child through a document template,
// whose last function chooses the view. The text view lays its text out for the new width whenever
// it is sized, and drawing then only goes through the finished lines. So the layout must have run
// before anything can be drawn.
class TextView : public LScrollView {
 public:
  TextView() {
    layout_.SetText(
        "<h2>Welcome to the moor</h2>This text is <b>laid out</b> anew whenever the window changes its width. It knows "
        "<i>italics</i>, <u>lines</u> and <a href=\"http://www.example.com/\">links that are "
        "never "
        "broken</a>.<ul><li>A list item that is long enough to go on in a second line, below its own text and not "
        "below "
        "the mark.<li>Another one</ul><ol><li>First, open the box.<li>Then read what is in it, and take your time with "
        "that, since there may be quite a lot of it.</ol><p align=center>In the middle<p align=right>And at the right");
  }
  // The width is 0 because the lines are wrapped to the view, so there is only height to scroll.
  // The height is known only after the layout for this width.
  void OnViewSized(UINT, SIZE size) override { SetScrollSizes({0, LayOut(size.cx)}); }

 protected:
  void DrawContent(PaintContext& context) override {
    for (const LayoutLine& line : layout_.lines()) {
      // Skips lines outside the part to be drawn. Edges that only touch do not count: a line from
      // 20 to 40 is left out when the bounds begin at 40.
      if (line.top >= context.bounds.bottom || line.bottom <= context.bounds.top) continue;
      context.SelectObject(line.font->font);
      context.SetTextColor(GetSysColor(COLOR_WINDOWTEXT));
      // Text stands at the bottom of its line, so that smaller fonts line up with larger ones
      // beside them. In a line from 0 to 30, a font 18 high starts at 12.
      context.TextOut(line.x, line.bottom - line.font->line_height, line.text);
    }
  }

 private:
  // Measuring needs a device context, so this gets one for the view even though nothing is drawn.
  // Returns the height of the whole text at this width.
  int LayOut(int width) {
    DrawContext context = GetDrawContext();
    layout_.LayoutUpTo(context.dc(), GetStockObject(SYSTEM_FONT), width);
    return layout_.Height();
  }
  StyledLayout layout_;
};

class Gallery : public CWinApp {
 public:
  bool InitInstance() override {
    auto* frame = new XMDIFrameWnd;
    // Set before the window is created, so that the application already knows its main window
    // while the frame handles its first messages.
    m_pMainWnd = frame;
    const HMENU bar = CreateMenu(), file = CreatePopupMenu();
    AppendMenu(file, MF_STRING, ID_FILE_PRINT, "&Print...");
    AppendMenu(file, MF_STRING, ID_FILE_PRINT_PREVIEW, "Print pre&view");
    AppendMenu(bar, MF_STRING, file, "&File");
    if (!frame->Create({.name = "Lists and texts",
                        .style = WS_OVERLAPPEDWINDOW,
                        .x = 60,
                        .y = 50,
                        .cx = 860,
                        .cy = 620,
                        .menu = bar}))
      return false;
    frame->ShowWindow(SW_SHOW);
    const std::string first = m_arguments.empty() ? "list" : m_arguments[0];
    auto* document = new XMDIDocument;
    // Only "text" chooses the text view. "preview" and any unknown word show the list.
    const bool text = first == "text";
    // The functions make a new child window and a new view for the template. The last one copies
    // text, and its cast gives both branches the same pointer type.
    CMultiDocTemplate kind(
        1, {nullptr, [] { return new XMDIChildWnd; },
            [=]() -> CView* { return text ? static_cast<CView*>(new TextView) : new testkit::LetterList; }});
    CFrameWnd* child = kind.CreateNewFrame(document);
    document->SetTitle(text ? "Welcome" : "In tray");
    kind.InitialUpdateFrame(child, document);
    child->MoveWindow({10, 10, text ? 480 : 720, 440});
    // Posted rather than sent, so the preview opens only once the message loop runs and this
    // function has finished.
    if (first == "preview") frame->PostMessage(WM_COMMAND, ID_FILE_PRINT_PREVIEW);
    return true;
  }
};

}  // namespace

int AppMain(std::span<const std::string> arguments) { return Gallery().Main(arguments); }
