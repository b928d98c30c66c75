#include "uikit/dialogs/xdialog.h"

#include <gtest/gtest.h>

#include "platform/frame/win_thread.h"
#include "testkit/scripted_dialogs.h"
#include "testkit/windows.h"
#include "uikit/dialogs/list_edit_field.h"
#include "uikit/dialogs/strings.h"
#include "uikit/dialogs/system_dialog.h"
#include "uikit/dialogs/xbuttons.h"
#include "uikit/dialogs/xcombo_box.h"
#include "uikit/dialogs/xedit.h"

namespace uikit {
namespace {

using testkit::WhenIdle;

const DialogTable kTable{
    1,
    "Sign on",
    layout::Row{layout::Label{"&Name"}, layout::Edit{301}},
    layout::Row{layout::Label{"&Port"}, layout::Edit{302}},
    layout::Row{layout::Label{"&Server"}, layout::Combo{303}.Editable()},
    layout::Radio{304, "&Now"},
    layout::Radio{305, "&Later"},
    layout::Check{306, "&Remember"},
    layout::Row{layout::Label{310, "&To"}, layout::Edit{307}.Lines(4)},
    layout::Buttons{IDOK, IDCANCEL},
};

struct SignOn : XModalDialog {
  SignOn() : XModalDialog(1) {}
  void GetInvalidControl(InvalidField& invalid) override {
    name.RequireText(invalid, text::kErrorTitle, text::kReallyCancel, name.GetText());
    port.RequireNumber(invalid, {.title = text::kErrorTitle,
                                 .range_message = text::kReallyCancel,
                                 .number_message = text::kReallyCancel,
                                 .maximum = 65535});
  }
  void OnOK() override {
    if (Validate()) EndDialog(IDOK);
  }
  XEdit name{*this, 301};
  XEdit port{*this, 302, {.filter = kFilterDigits}};
  XComboBox server{*this, 303, {.list_limit = 3}};
  XRadioButton when{*this, 304};
  XCheckBox remember{*this, 306, 1};
};

HWND OpenAlert() {
  for (HWND window = GetTopWindow(GetDesktopWindow()); window; window = GetWindow(window, GW_HWNDNEXT))
    if (IsWindowVisible(window) && GetDlgItem(window, 401)) return window;
  return 0;
}

TEST(XDialog, NamesOneWrongFieldAtATime) {
  SignOn dialog;
  std::vector<HWND> focus;
  const auto close_alert = [&] {
    ASSERT_TRUE(OpenAlert());
    inject::PressKey(VK_RETURN);
  };
  const auto try_ok = [&](const char* typed) {
    focus.push_back(GetFocus());
    EXPECT_FALSE(OpenAlert());
    inject::TypeText(typed);
    inject::PressKey(VK_RETURN);
  };
  WhenIdle([&] { inject::PressKey(VK_RETURN); });  // both fields are wrong
  WhenIdle(close_alert);
  WhenIdle([&] { try_ok("ann"); });
  WhenIdle(close_alert);
  WhenIdle([&] { try_ok("99999999999999999999"); });  // more than any number holds
  WhenIdle(close_alert);
  WhenIdle([&] {
    dialog.port.SetText({});
    try_ok("1x19");  // the letter is refused
  });
  EXPECT_EQ(dialog.DoModal(), IDOK);
  EXPECT_EQ(dialog.name.GetText(), "ann");
  EXPECT_EQ(dialog.port.GetText(), "119");
  EXPECT_EQ(focus.size(), 3u);
}

TEST(XDialog, ClosesWhenAllAreAskedTo) {
  EXPECT_TRUE(CloseAllDialogs());
  SignOn dialog;
  WhenIdle([] { EXPECT_FALSE(CloseAllDialogs()); });
  EXPECT_EQ(dialog.DoModal(), IDCANCEL);
}

TEST(PrintJobDialog, TakesTheJobsDialogsPlace) {
  testkit::ScriptedDialogs user;
  user.print = {[](PrintDialogState& state) {
    EXPECT_EQ(state.last_page, 4);
    state.settings.copies = 3;
    return DialogEvent::kAccepted;
  }};
  CPrintInfo job;
  job.SetMaxPage(4);
  {
    PrintJobDialog dialog(job);
    EXPECT_EQ(job.m_pPD->DoModal(), IDOK);
  }
  EXPECT_EQ(job.m_pPD->settings.copies, 3);
}

class Fields : public testing::Test {
 protected:
  Fields() { dialog_.Create(1); }
  SignOn dialog_;
};

TEST_F(Fields, KeepTheLastTexts) {
  XComboBox& server = dialog_.server;
  for (const char* text : {"a", "b", "c", "d", "c"}) server.AddRecent(text);
  EXPECT_EQ(server.GetAllTexts(), (std::vector<std::string>{"c", "d", "b"}));
  EXPECT_EQ(server.GetText().text, "c");
}

TEST_F(Fields, AppendLinesWithoutMovingASelection) {
  XEdit text;
  ASSERT_TRUE(text.SubclassDlgItem(307, dialog_));
  text.SetText("one");
  text.SetSel(0, 2);
  text.AppendText("two\n", true);
  text.AppendText("three", true);
  EXPECT_EQ(text.GetText(), "one\r\ntwo\r\nthree");
  EXPECT_EQ(text.SendMessage(EM_GETSEL), MAKELPARAM(0, 2));
  EXPECT_EQ(text.GetLines(), (std::vector<std::string>{"one", "two", "three"}));
}

TEST_F(Fields, ChooseOneOfAGroupOrNone) {
  EXPECT_EQ(dialog_.when.GetValue(), -1);
  dialog_.when.SetValue(1);
  EXPECT_TRUE(IsDlgButtonChecked(dialog_, 305));
  EXPECT_EQ(dialog_.remember.GetCheck(), 1);
}

TEST(EditCharFilter, AllowsWhatItsBitsSay) {
  struct Case {
    unsigned filter;
    const char *allowed, *refused;
  };
  for (const auto& [filter, allowed, refused] : {
           Case{kFilterDigits, "07", "a -"},
           Case{kFilterDigits | kFilterHexLetters, "7fF", "gG"},
           Case{kFilterInvert | kFilterSpace, "x\xE4", " "},
           Case{kFilterExtra, ":/", "a."},
           Case{kFilterUpper, "A\xC4",
                "a\xE4"
                "1"},
       }) {
    for (const char* c = allowed; *c; c++) EXPECT_TRUE(EditCharFilter(*c, filter, ":/")) << filter << *c;
    for (const char* c = refused; *c; c++) EXPECT_FALSE(EditCharFilter(*c, filter, ":/")) << filter << *c;
  }
}

// ---- Lists that are edited in place

class ListField : public Fields {
 protected:
  void Make(ListFieldOptions options) {
    options.label = 310;
    ASSERT_TRUE(field_.Create(dialog_, 307, options));
    dialog_.ShowWindow(SW_SHOW);
    testkit::WaitUntilIdle();
  }
  void Type(std::string_view text) {
    field_.SetFocus();
    inject::TypeText(text);
    Serve();
  }
  void Press(int key) {
    inject::PressKey(key);
    Serve();
  }
  void Serve() {
    for (MSG m; PeekMessage(&m, 0, 0, 0, PM_REMOVE);)
      if (!AfxPreTranslateMessage(m)) DispatchMessage(m);
  }
  ListEditField field_;
};

TEST_F(ListField, SortsAndCounts) {
  Make({.sorted = true, .unique = true});
  for (const char* text : {"c", "a", "b"}) field_.AddEntry(text);
  EXPECT_EQ(field_.AddEntry("B"), 1);
  EXPECT_EQ(field_.GetEntries(), (std::vector<std::string>{"c", "b", "a"}));
  EXPECT_EQ(GetDlgItemText(dialog_, 310), "&To (3)");
  field_.SelectEntry(1);
  Type("x");  // over the selected text or behind it
  EXPECT_EQ(field_.GetEntries().size(), 3u);
}

TEST_F(ListField, MakesAnEntryOfWhatIsTyped) {
  Make({});
  Type("ann");
  EXPECT_EQ(field_.GetCount(), 1);
  EXPECT_EQ(field_.GetEntries(), std::vector<std::string>{"ann"});
}

TEST_F(ListField, KeepsANewEntryWhileAnotherProgramIsUsed) {
  Make({});
  field_.AddEntry("ann");
  SendMessage(GetWindow(field_, GW_HWNDNEXT), BM_CLICK);
  SetActiveWindow(0);
  SetActiveWindow(dialog_);
  Type("ben");
  EXPECT_EQ(field_.GetEntries(), (std::vector<std::string>{"ann", "ben"}));
}

TEST_F(ListField, ReturnsFromBrowsing) {
  Make({.drop_down = true});
  for (const char* text : {"one", "two", "three"}) field_.AddEntry(text);
  field_.SelectEntry(0);
  field_.SetFocus();
  for (int i = 0; i < 3; i++) Press(VK_DOWN);  // the first one opens the list
  EXPECT_EQ(field_.GetCurrent(), 2);
  Press(VK_ESCAPE);
  EXPECT_EQ(field_.GetCurrent(), 0);
  EXPECT_EQ(field_.GetText(), "one");
  EXPECT_TRUE(IsWindow(dialog_));
}

TEST(PlaceBeside, MovesOffWhatShallStayVisible) {
  const RECT desktop{0, 0, 800, 600}, window{100, 100, 300, 200};
  EXPECT_EQ(PlaceBeside(window, {400, 400, 500, 500}, desktop), window);
  EXPECT_EQ(PlaceBeside(window, {100, 90, 300, 110}, desktop), (RECT{100, 305, 300, 405}));
  EXPECT_EQ(PlaceBeside(window, {0, 60, 200, 560}, desktop), (RECT{400, 100, 600, 200}));
}

}  // namespace
}  // namespace uikit
