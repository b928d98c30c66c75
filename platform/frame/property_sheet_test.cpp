/*
 * Drives a sheet as a user would: each test queues its steps with WhenIdle and then calls DoModal,
 * whose message loop runs them until one ends the sheet. Pages append to a shared log when they
 * are asked to become active, and the wizard tests compare it with the expected route.
 */
#include "platform/frame/property_sheet.h"

#include <gtest/gtest.h>

#include "platform/frame/win_app.h"
#include "testkit/windows.h"

using testkit::WhenIdle;

namespace {

using namespace layout;
const DialogTable kFirst{20010, "First", {.page = true}, Row{Label{"&Name"}, Edit{301}}};
const DialogTable kSecond{20011, "Second", {.page = true}, Row{Label{"&Server"}, Edit{302}, Button{304, "&Find"}}};
const DialogTable kThird{20012, "Third", {.page = true}, Check{303, "&Ready"}};

struct Page : CPropertyPage {
  using CPropertyPage::CPropertyPage;
  bool OnSetActive() override {
    // Logs the last digit of the number, so page 20012 adds "2 ".
    log += std::to_string(GetNumber() % 10) + " ";
    return CPropertyPage::OnSetActive();
  }
  std::intptr_t OnWizardNext() override { return next; }
  std::intptr_t OnWizardBack() override { return back; }
  std::intptr_t next = 0, back = 0;
  static inline std::string log;
};

class Sheet : public testing::Test {
 protected:
  Sheet() {
    Page::log.clear();
    for (Page* page : {&first, &second, &third}) sheet.AddPage(page);
  }
  void Press(unsigned id) {
    WhenIdle([this, id] {
      ASSERT_TRUE(IsWindowVisible(sheet.GetDlgItem(id)) && IsWindowEnabled(sheet.GetDlgItem(id))) << id;
      SendMessage(sheet.GetDlgItem(id), BM_CLICK);
    });
  }
  // Declared first, so that it is made before the pages and the sheet and destroyed after them.
  CWinApp app;
  Page first{20010}, second{20011}, third{20012};
  CPropertySheet sheet{"Set-up"};
};

TEST_F(Sheet, WizardGoesWherePagesSay) {
  sheet.SetWizardMode();
  first.next = 20012;
  third.back = 20010;
  Press(ID_WIZNEXT);
  Press(ID_WIZBACK);
  // With -1 the next press keeps the first page and adds nothing to the log; with 0 the one after
  // it goes on in order to the second page.
  WhenIdle([&] { first.next = -1; });
  Press(ID_WIZNEXT);  // stays
  WhenIdle([&] { first.next = 0; });
  Press(ID_WIZNEXT);
  WhenIdle([&] {
    EXPECT_FALSE(IsWindowVisible(sheet.GetDlgItem(ID_WIZFINISH)));
    EXPECT_EQ(GetFocus(), GetDlgItem(second, 302)) << "the page's first field";
    // Makes Finish take Next's place on a middle page, which the press below needs, as Press
    // insists on a visible button.
    sheet.PostMessage(PSM_SETWIZBUTTONS, 0, PSWIZB_FINISH);  // as a page does for itself
  });
  Press(ID_WIZFINISH);
  EXPECT_EQ(sheet.DoModal(), std::intptr_t{ID_WIZFINISH});
  EXPECT_EQ(Page::log, "0 2 0 1 ");
}

TEST_F(Sheet, APageSaysWhatEnterPresses) {
  sheet.SetWizardMode();
  Press(ID_WIZNEXT);
  WhenIdle([&] {
    second.SendMessage(DM_SETDEFID, 304);
    const auto is_default = [](HWND button) { return (SendMessage(button, WM_GETDLGCODE) & DLGC_DEFPUSHBUTTON) != 0; };
    EXPECT_TRUE(is_default(second.GetDlgItem(304)));
    EXPECT_FALSE(is_default(sheet.GetDlgItem(ID_WIZNEXT)));
    // Enter must press the page's Find and not the sheet's Next, so the second page is still
    // active afterwards.
    inject::PressKey(VK_RETURN);
  });
  WhenIdle([&] { EXPECT_EQ(sheet.GetActivePage(), &second); });
  Press(ID_WIZNEXT);
  Press(IDCANCEL);
  sheet.DoModal();
  EXPECT_EQ(Page::log, "0 1 2 ");
}

TEST_F(Sheet, MakesPagesWhenTheyAreShown) {
  WhenIdle([&] {
    EXPECT_FALSE(second.m_hWnd);
    EXPECT_EQ(GetFocus(), GetDlgItem(first, 301));
    inject::TypeText("x");
    inject::PressKey(VK_TAB);
  });
  WhenIdle([&] {
    EXPECT_EQ(GetWindowText(GetDlgItem(first, 301)), "x");
    EXPECT_EQ(GetFocus(), sheet.GetDlgItem(IDOK)) << "the page's keys are the sheet's";
    sheet.SetActivePage(1);
    EXPECT_TRUE(second.IsWindowVisible());
    EXPECT_FALSE(first.IsWindowVisible());
    // The page's OnCancel posts IDCANCEL on to the sheet, and that ends DoModal.
    second.SendMessage(WM_COMMAND, IDCANCEL);  // what a control in the page does to give up
  });
  EXPECT_EQ(sheet.DoModal(), IDCANCEL);
  EXPECT_FALSE(third.m_hWnd);
}

}  // namespace
