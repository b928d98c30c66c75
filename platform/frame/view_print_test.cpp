#include <gtest/gtest.h>
#include <unistd.h>

#include <filesystem>

#include "platform/frame/frame_wnd.h"
#include "platform/frame/preview_view.h"
#include "platform/frame/win_app.h"
#include "testkit/windows.h"

namespace {

// Prints pages 1 to 3, the first one twice; how many there are it only finds out on the way.
struct Report : CView {
  const MessageMap& Messages() override {
    static const MessageMap map{CView::Messages(),
                                {
                                    OnCommand(ID_FILE_PRINT, &Report::OnFilePrint),
                                    OnCommand(ID_FILE_PRINT_PREVIEW, &Report::OnFilePrintPreview),
                                }};
    return map;
  }
  void OnDraw(HDC) override {}
  bool OnPreparePrinting(CPrintInfo* info) override {
    info->m_bDirect = true;
    info->m_pPD->settings.file = file;
    return DoPreparePrinting(info);
  }
  void OnBeginPrinting(HDC dc, CPrintInfo*) override { log += IsPrinting(dc) ? "begin " : "screen? "; }
  void OnPrepareDC(HDC, CPrintInfo* info) override {
    if (info) info->m_bContinuePrinting = info->m_nCurPage <= 3;
  }
  void OnPrint(HDC dc, CPrintInfo* info) override {
    EXPECT_EQ(info->m_rectDraw.right, GetDeviceCaps(dc, HORZRES));
    EXPECT_TRUE(IsPrinting(dc));
    info->m_rectDraw.right = 0;  // whole again for the next page
    log += std::to_string(info->m_nCurPage) + " ";
    if (cancel) ::PostMessage(::GetDlgItem(GetLastActivePopup(GetTopLevelWindow(*this)), IDCANCEL), BM_CLICK);
    if (close) ::PostMessage(GetTopLevelWindow(*this), WM_CLOSE);
    if (!info->m_bPreview && std::exchange(again, false)) info->m_nCurPage--;
  }
  void OnEndPrinting(HDC, CPrintInfo*) override { log += "end"; }

  std::string log, file;
  bool again = true, cancel = false, close = false;
};

class Printing : public testing::Test {
 protected:
  Printing() {
    frame = new CFrameWnd;
    CCreateContext context{nullptr, [this] { return view = new Report; }};
    frame->Create({.name = "Report", .style = WS_OVERLAPPEDWINDOW, .cx = 500, .cy = 400, .parameter = &context});
    frame->InitialUpdateFrame();
    view->file = file;
    window = *frame;
  }
  ~Printing() override {
    if (IsWindow(window)) frame->DestroyWindow();
    std::filesystem::remove(file);
  }
  CWinApp app;
  CFrameWnd* frame;
  HWND window = 0;
  Report* view = nullptr;
  const std::string file = std::filesystem::temp_directory_path() / ("report" + std::to_string(getpid()) + ".pdf");
};

TEST_F(Printing, AsksTheViewPageByPage) {
  frame->SendMessage(WM_COMMAND, ID_FILE_PRINT);
  EXPECT_EQ(view->log, "begin 1 1 2 3 end");
  EXPECT_GT(std::filesystem::file_size(file), 0u);
  EXPECT_TRUE(frame->IsWindowEnabled());
}

TEST_F(Printing, CancelLeavesNothingBehind) {
  view->cancel = true;
  frame->SendMessage(WM_COMMAND, ID_FILE_PRINT);
  EXPECT_EQ(view->log, "begin 1 end");
  EXPECT_FALSE(std::filesystem::exists(file));
}

TEST_F(Printing, EndsWithAWindowThatIsClosedMeanwhile) {
  view->close = true;
  frame->SendMessage(WM_COMMAND, ID_FILE_PRINT);
  EXPECT_FALSE(IsWindow(window));
  EXPECT_FALSE(std::filesystem::exists(file));
}

TEST_F(Printing, PreviewStopsAtTheLastPage) {
  frame->SendMessage(WM_COMMAND, ID_FILE_PRINT_PREVIEW);
  auto* preview = dynamic_cast<CPreviewView*>(frame->GetActiveView());
  ASSERT_TRUE(preview);
  EXPECT_FALSE(view->IsWindowVisible());
  for (int i = 0; i < 4; i++) frame->SendMessage(WM_COMMAND, AFX_ID_PREVIEW_NEXT);
  frame->SendMessage(WM_COMMAND, AFX_ID_PREVIEW_PREV);
  EXPECT_EQ(view->log, "begin 1 2 3 2 ") << "there is no fourth page, so the second comes before the last";
  frame->SendMessage(WM_COMMAND, AFX_ID_PREVIEW_CLOSE);
  EXPECT_TRUE(view->log.ends_with("end"));
  EXPECT_EQ(frame->GetActiveView(), view);
  EXPECT_TRUE(view->IsWindowVisible());
  EXPECT_EQ(view->GetWindowRect(), MapWindowRect(*frame, 0, frame->GetClientRect()));
}

TEST_F(Printing, PreviewGoesWithItsFrame) {
  frame->SendMessage(WM_COMMAND, ID_FILE_PRINT_PREVIEW);
  testkit::WaitUntilIdle();
  EXPECT_EQ(view->log, "begin 1 ");
}

}  // namespace
