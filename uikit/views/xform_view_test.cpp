#include "uikit/views/xform_view.h"

#include <gtest/gtest.h>

#include "platform/dialogs/dialog_table.h"
#include "platform/frame/win_app.h"
#include "testkit/windows.h"
#include "uikit/dialogs/xedit.h"
#include "uikit/mdi/xmdi_child_wnd.h"
#include "uikit/mdi/xmdi_frame_wnd.h"
#include "uikit/views/xmdi_document.h"

using testkit::WaitUntilIdle;

namespace uikit {
namespace {

enum : unsigned { kForm = 20905, kName = 301, kHelp = 57670 };

using namespace layout;
const DialogTable kFormTable{kForm, "", {.page = true}, Row{Label{"&Name"}, Edit{kName}}};

struct Person : XMDIDocument {
  std::string name = "Anna";
};

struct Form : XMDIFormView {
  Form() : XMDIFormView(kForm) {}
  void DoDataExchange(CDataExchange* exchange) override {
    auto& person = static_cast<Person&>(*GetDocument());
    if (!exchange->m_bSaveAndValidate) name.SetText(person.name);
    XMDIFormView::DoDataExchange(exchange);
    if (exchange->m_bSaveAndValidate) person.name = name.GetText();
  }
  LRESULT DoContextMenu(HWND, POINT) override { return ++menus; }
  XEdit name{*this, kName};
  int menus = 0;
};

struct App : CWinApp {
  const MessageMap& Messages() override {
    static const MessageMap map{CWinApp::Messages(), {OnCommand(kHelp, &App::OnHelp)}};
    return map;
  }
  void OnHelp() { helped = true; }
  bool helped = false;
};

TEST(XFormView, CarriesItsDocumentsValues) {
  App app;
  auto* frame = new XMDIFrameWnd;
  app.m_pMainWnd = frame;
  frame->Create({.name = "Mail", .style = WS_OVERLAPPEDWINDOW, .cx = 600, .cy = 400});
  frame->ShowWindow(SW_SHOW);
  auto* person = new Person;
  CMultiDocTemplate kind(1, {nullptr, [] { return new XMDIChildWnd; }, [] { return new Form; }});
  auto* child = static_cast<XMDIChildWnd*>(kind.CreateNewFrame(person));
  kind.InitialUpdateFrame(child, person);
  WaitUntilIdle();
  auto* form = static_cast<Form*>(child->GetActiveView());
  EXPECT_EQ(form->name.GetText(), "Anna");
  EXPECT_GT(form->GetFormSize().cx, 0);
  SetWindowText(form->name, "Berta");
  EXPECT_TRUE(form->Validate());
  EXPECT_EQ(person->name, "Berta");
  person->name = "Carla";
  person->UpdateAllViews(nullptr);
  EXPECT_EQ(form->name.GetText(), "Carla");

  form->SendMessage(WM_RBUTTONUP, MK_LBUTTON);
  EXPECT_EQ(form->menus, 0) << "both buttons are down";
  form->SendMessage(WM_RBUTTONUP);
  EXPECT_EQ(form->menus, 1);
  form->SendMessage(WM_COMMAND, kHelp);
  EXPECT_TRUE(app.helped);

  child->ShowFrame(SW_SHOWMINIMIZED);
  form->SetFocus();
  EXPECT_EQ(GetFocus(), frame->m_hWndMDIClient) << "a minimized form gets no keys";
  child->ShowFrame(SW_RESTORE);
  EXPECT_TRUE(IsChild(*form, GetFocus()) || GetFocus() == form->m_hWnd);

  frame->DestroyWindow();
  WaitUntilIdle();
  MSG quit;
  PeekMessage(&quit, 0, WM_QUIT, WM_QUIT, PM_REMOVE);
}

}  // namespace
}  // namespace uikit
