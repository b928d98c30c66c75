/*
 * Drives wizards and an ordinary property sheet with injected keys and checks which page shows,
 * which buttons can be used, where the focus is and what the fields hold. Each test queues its
 * steps with WhenIdle before it calls DoModal, since that call returns only when the sheet closes.
 * A step builds on the state that the one before it left, and the last one has to close the sheet
 * with Enter or Escape.
 */
#include <gtest/gtest.h>

#include "testkit/windows.h"
#include "uikit/dialogs/xbuttons.h"
#include "uikit/dialogs/xedit.h"
#include "uikit/mdi/wizard_sheet.h"
#include "uikit/mdi/xproperty_sheet.h"

using testkit::WaitUntilIdle;
using testkit::WhenIdle;

namespace uikit {
namespace {

// The pages run from 20901 to 20904. The controls start anew at 301, so kFast is 302; kName can
// serve in all four tables because each is a dialog of its own.
enum : unsigned { kFirst = 20901, kSecond, kThird, kPage, kName = 301, kFast };

using namespace layout;
const DialogTable kFirstTable{kFirst,
                              "First",
                              {.page = true},
                              Row{Label{"&Name"}, Edit{kName}},
                              Check{kFast, "&Leave out what has a usual answer"}};
const DialogTable kSecondTable{kSecond, "Second", {.page = true}, Row{Label{"&Folder"}, Edit{kName}}};
const DialogTable kThirdTable{kThird, "Third", {.page = true}, Row{Label{"&Comment"}, Edit{kName}}};
const DialogTable kPageTable{kPage, "Page", {.page = true}, Row{Label{"&Number"}, Edit{kName}}};

struct NamePage : WizardPage {
  using WizardPage::WizardPage;
  void GetInvalidControl(InvalidField& invalid) override {
    if (name.GetText().empty()) invalid.id = kName;
  }
  // The base class goes first: -1 means that validation failed, and the check box mustn't turn
  // that into a jump. Otherwise a ticked box returns kThird, the number of the page to show
  // instead of the next one.
  std::intptr_t OnWizardNext() override {
    const std::intptr_t next = WizardPage::OnWizardNext();
    return next != -1 && fast.GetCheck() ? std::intptr_t{kThird} : next;
  }
  XEdit name{*this, kName};
  XCheckBox fast{*this, kFast};
};

struct PlainPage : WizardPage {
  using WizardPage::WizardPage;
  void GetInvalidControl(InvalidField& invalid) override {
    if (text.GetText() == "bad") invalid.id = kName;
  }
  XEdit text{*this, kName};
};

struct Wizard : WizardSheet {
  Wizard() : WizardSheet(0) {
    AddPage(&first);
    AddPage(&second);
    AddPage(&third);
  }
  unsigned Page() const { return GetActivePage()->GetNumber(); }
  // Lists only buttons that are both visible and enabled, in this fixed order and each with a
  // blank after it, hence "back finish " on the last page.
  std::string Buttons() const {
    std::string shown;
    for (auto [id, name] : {std::pair{ID_WIZBACK, "back "}, {ID_WIZNEXT, "next "}, {ID_WIZFINISH, "finish "}})
      if (::IsWindowVisible(GetDlgItem(id)) && ::IsWindowEnabled(GetDlgItem(id))) shown += name;
    return shown;
  }
  NamePage first{*this, kFirst};
  PlainPage second{*this, kSecond}, third{*this, kThird};
};

TEST(Wizard, LeadsBackTheWayTheUserCame) {
  Wizard wizard;
  WhenIdle([&] {
    EXPECT_EQ(wizard.Buttons(), "next ");
    inject::PressKey(VK_RETURN);
  });
  WhenIdle([&] {
    EXPECT_EQ(wizard.Page(), kFirst) << "the name is missing";
    EXPECT_EQ(GetFocus(), wizard.first.GetDlgItem(kName));
    inject::TypeText("Anna");
    inject::PressKey('L', inject::kAlt);
    inject::PressKey(VK_RETURN);
  });
  WhenIdle([&] {
    EXPECT_EQ(wizard.Page(), kThird);
    EXPECT_EQ(wizard.Buttons(), "back finish ");
    EXPECT_EQ(GetFocus(), wizard.third.GetDlgItem(kName));
    inject::PressKey('B', inject::kAlt);
  });
  WhenIdle([&] {
    EXPECT_EQ(wizard.Page(), kFirst) << "the second one was left out";
    // The box is still ticked from the first visit, so Alt+L clears it and Enter now leads to the
    // second page.
    inject::PressKey('L', inject::kAlt);
    inject::PressKey(VK_RETURN);
  });
  WhenIdle([&] {
    EXPECT_EQ(wizard.Page(), kSecond);
    inject::PressKey(VK_RETURN);
  });
  WhenIdle([&] {
    inject::TypeText("bad");
    inject::PressKey(VK_RETURN);
  });
  WhenIdle([&] {
    EXPECT_EQ(wizard.Page(), kThird) << "it isn't finished with a wrong field";
    // Takes the last letter off "bad"; GetInvalidControl accepts "ba", so Enter finishes the
    // wizard.
    inject::PressKey(VK_BACK);
    inject::PressKey(VK_RETURN);
  });
  EXPECT_EQ(wizard.DoModal(), IDOK);
  EXPECT_EQ(wizard.first.name.GetText(), "Anna");
  EXPECT_EQ(wizard.third.text.GetText(), "ba");
}

TEST(Wizard, BackKeepsWhatWasTyped) {
  Wizard wizard;
  WhenIdle([] {
    inject::TypeText("Anna");
    inject::PressKey(VK_RETURN);
  });
  WhenIdle([] {
    inject::TypeText("letters");
    inject::PressKey('B', inject::kAlt);
  });
  // The first page still holds its name, so Enter alone passes validation and leads to the second
  // page again.
  WhenIdle([] { inject::PressKey(VK_RETURN); });
  WhenIdle([&] {
    EXPECT_EQ(wizard.Page(), kSecond);
    EXPECT_EQ(GetDlgItemText(wizard.second, kName), "letters");
    inject::PressKey(VK_ESCAPE);
  });
  EXPECT_EQ(wizard.DoModal(), IDCANCEL);
}

TEST(Wizard, CanBeCancelled) {
  Wizard wizard;
  WhenIdle([] { inject::PressKey(VK_ESCAPE); });
  EXPECT_EQ(wizard.DoModal(), IDCANCEL);
}

struct NumberPage : XPropertyPage {
  using XPropertyPage::XPropertyPage;
  void GetInvalidControl(InvalidField& invalid) override {
    if (number.GetText() == "x") invalid.id = kName;
  }
  XEdit number{*this, kName};
};

TEST(XPropertySheet, KeepsThePageWithAWrongField) {
  XPropertySheet sheet("Options");
  // The second page borrows the wizard's third table, which also has a kName field to bind.
  NumberPage one(sheet, kPage), two(sheet, kThird);
  sheet.AddPage(&one);
  sheet.AddPage(&two);
  WhenIdle([&] {
    SetFocus(one.GetDlgItem(kName));
    inject::TypeText("x");
    inject::PressKey(VK_TAB, MK_CONTROL);
  });
  WhenIdle([&] {
    EXPECT_EQ(sheet.GetActiveIndex(), 0);
    EXPECT_EQ(GetFocus(), one.GetDlgItem(kName));
    inject::PressKey(VK_BACK);
    inject::TypeText("7");
    inject::PressKey(VK_TAB, MK_CONTROL);
  });
  WhenIdle([&] {
    EXPECT_EQ(sheet.GetActiveIndex(), 1);
    inject::PressKey(VK_RETURN);
  });
  EXPECT_EQ(sheet.DoModal(), IDOK);
  EXPECT_EQ(one.number.GetText(), "7");
}

}  // namespace
}  // namespace uikit
