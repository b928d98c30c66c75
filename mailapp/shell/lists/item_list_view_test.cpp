// What all lists do, tried on the trays of a mail box.
#include "mailapp/shell/lists/item_list_view.h"

#include "mailapp/shell/lists/search_dialog.h"
#include "mailapp/windows/trays/testing/tray_fixture.h"
#include "platform/dialogs/dialog.h"
#include "uikit/dialogs/alerts.h"

namespace mailapp {
namespace {

using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;

class ItemListViewTest : public TrayFixture {
 protected:
  void ChooseFile(const std::string& path) {
    dialogs.file.push_back([path](FileDialogState& state) {
      state.path = path;
      return DialogEvent::kAccepted;
    });
  }
  void CloseReader() {
    // Closing is only posted, so Settle() has to let it happen before the test goes on.
    ActiveDocument()->frame()->PostMessage(WM_CLOSE);
    Settle();
  }
  static void Search(const std::string& text, unsigned where, unsigned button) {
    // The dialog is modal, so this must be called before the command that opens it. An empty text
    // keeps the one in the dialog, and 0 for `where` keeps its choice. The button is posted, not
    // sent, so this function returns before the dialog acts on it.
    testkit::WhenIdle([=] {
      const HWND dialog = GetActiveWindow();
      if (!text.empty()) SetDlgItemText(dialog, SearchDialog::kText, text);
      if (where) SendMessage(GetDlgItem(dialog, where), BM_CLICK);
      PostMessage(dialog, WM_COMMAND, button);
    });
  }
};

TEST_F(ItemListViewTest, ClicksSelectRowsAndRangesInOneListAtATime) {
  ASSERT_TRUE(Fill(6));
  MailTrayView& view = InTray();
  // Each click builds on the one before. The plain click on 2 sets the anchor, and both Shift
  // clicks start from it: 4 gives 2 to 4, then 1 gives 1 and 2. The Control clicks add 5 and take
  // out 2.
  const struct {
    UINT keys;
    int row;
    Subjects selected;
  } clicks[] = {
      {0, 2, {"2"}},
      {MK_SHIFT, 4, {"2", "3", "4"}},
      {MK_SHIFT, 1, {"1", "2"}},
      {MK_CONTROL, 5, {"1", "2", "5"}},
      {MK_CONTROL, 2, {"1", "5"}},
  };
  for (const auto& click : clicks) {
    view.SelectClick(click.keys, click.row);
    EXPECT_EQ(Selected(view), click.selected) << &click - clicks;
  }
  // The selection holds keys, not row numbers, so a new row must change nothing in it.
  Receive("New");
  EXPECT_THAT(Selected(view), ElementsAre("1", "5"));

  // One selection serves all lists, so a click in the other tray empties this one's and turns its
  // command off.
  testkit::Click(Pending(), {50, 5});
  Settle();
  EXPECT_THAT(Selected(view), IsEmpty());
  EXPECT_FALSE(IsEnabled(command::kDeleteMessage));
}

TEST_F(ItemListViewTest, ARangeGrowsFromWhereItBeganAlsoAfterNewMail) {
  ASSERT_TRUE(Fill(5));
  // Row 1 becomes the anchor, and one step down selects 1 and 2. The second step, after the list
  // has changed, must still count from 1 and reach 3.
  InTray().SelectOnly(1);
  PressKey(VK_DOWN, MK_SHIFT);
  answers = {IDYES};
  Receive("New");
  PressKey(VK_DOWN, MK_SHIFT);
  EXPECT_THAT(Selected(InTray()), ElementsAre("1", "2", "3"));
}

TEST_F(ItemListViewTest, AClickWithinASelectionNarrowsItAndADoubleClickOpens) {
  ASSERT_TRUE(Fill(3));
  PressKey(VK_END, MK_SHIFT);
  const POINT second{200, InTray().RowRect(1).top + 3};
  // All three rows are selected, so the press is deferred and the release narrows the selection to
  // row 1. It must not open anything.
  testkit::Click(InTray(), second);
  Settle();
  EXPECT_THAT(Selected(InTray()), ElementsAre("1"));
  EXPECT_EQ(ActiveDocument(), &box());
  testkit::DoubleClick(InTray(), {200, InTray().RowRect(2).top + 3});
  Settle();
  EXPECT_NE(ActiveDocument(), &box());
  EXPECT_EQ(Current(InTray()), "2");
}

TEST_F(ItemListViewTest, WhatWasCopiedCanBePastedAfterTheSelectionHasChanged) {
  for (const char* subject : {"One", "Two", "Three"}) Receive(subject);
  InTray().SelectOnly(0);
  InTray().SelectClick(MK_CONTROL, 2);
  PressKey('C', MK_CONTROL);
  InTray().SelectOnly(1);
  // Read only now, with Two selected: the text must come from the rows that were selected when
  // copying.
  EXPECT_THAT(inject::GetClipboard(),
              AllOf(HasSubstr("Subject: One"), HasSubstr("Subject: Three"), Not(HasSubstr("Two"))));
}

TEST_F(ItemListViewTest, ExportWritesAMailboxOrSaysThatItCannot) {
  RunCommand(command::kExport);  // asks for no file
  EXPECT_THAT(std::exchange(alerts, {}), ElementsAre(HasSubstr("no messages or articles selected")));

  // In a mailbox file a line that starts with "From " begins a message, so this one must come out
  // with a > before it.
  Receive("One", {"From here on"});
  Receive("Two");
  PressKey(VK_END, MK_SHIFT);
  ChooseFile(folder.Path("out.txt"));
  RunCommand(command::kExport);
  EXPECT_THAT(folder.Read("out.txt"),
              AllOf(testing::StartsWith("From "), HasSubstr("\n>From here on"), HasSubstr("Subject: Two")));
  EXPECT_THAT(alerts, ElementsAre(HasSubstr("2 messages exported")));

  alerts.clear();
  // By now out.txt is a file, so nothing can be created below it, and the alert has to name the
  // path.
  ChooseFile(folder.Path("out.txt/below"));
  RunCommand(command::kExport);
  EXPECT_THAT(alerts, ElementsAre(HasSubstr("out.txt/below")));
}

TEST_F(ItemListViewTest, AnExportThatIsCancelledLeavesTheOlderFile) {
  Receive("One");
  Receive("Two");
  PressKey(VK_END, MK_SHIFT);
  folder.Write("years of mail.txt", "From ...");
  dialogs.file.push_back([&](FileDialogState& state) {
    state.path = folder.Path("years of mail.txt");
    PostQuitMessage(0);  // The end of the session cancels it, too.
    return DialogEvent::kAccepted;
  });
  answers = {uikit::kAlertFirst};  // It is to be replaced.
  RunCommand(command::kExport);
  EXPECT_EQ(folder.Read("years of mail.txt"), "From ...");
}

TEST_F(ItemListViewTest, DecodeOfOnePartOffersTheOthers) {
  std::string cats = "M";
  // Fifteen groups of four characters give 45 bytes, the length that a leading M announces in
  // uuencoding.
  for (int i = 0; i < 15; i++) cats += "8V%T";
  // The second part arrives first, so the parts must not be joined in the order of arrival.
  Receive("cat.txt [2/2]", {cats, cats, "#9&]G", "`", "end"});
  Receive("cat.txt [1/2]", {"begin 644 cat.txt", cats, cats});
  ChooseFile(folder.path());
  answers = {IDYES};
  RunCommand(command::kDecode);
  EXPECT_THAT(folder.Read("cat.txt"), AllOf(testing::StartsWith("catcat"), testing::EndsWith("catdog")));
}

TEST_F(ItemListViewTest, PrintPutsTheSelectedMessagesIntoOneJob) {
  Receive("Short");
  Receive("Long", std::vector<std::string>(150, "A line"));
  PressKey(VK_END, MK_SHIFT);
  dialogs.print = {[&](PrintDialogState& state) {
    state.settings.file = folder.Path("mail.pdf");
    return DialogEvent::kAccepted;
  }};
  RunCommand(ID_FILE_PRINT);
  // In a PDF, /Count gives the number of pages, here of both messages together.
  EXPECT_THAT(folder.Read("mail.pdf"), HasSubstr("/Count 3"));
}

TEST_F(ItemListViewTest, APrintedMessageShowsItsPictures) {
  std::vector<std::string> header = HeaderOf("The moor");
  header.insert(header.end(),
                {"MIME-Version: 1.0", "Content-Type: image/png; name=moor.png", "Content-Transfer-Encoding: base64"});
  ReceiveMessage(header,
                 {"iVBORw0KGgoAAAANSUhEUgAAAAgAAAAIAQAAAADsdIMmAAAADElEQVQI12P4z4ACAT/QB/mI84VSAAAAAElFTkSuQmCC"});
  dialogs.print = {[&](PrintDialogState& state) {
    state.settings.file = folder.Path("mail.pdf");
    return DialogEvent::kAccepted;
  }};
  RunCommand(ID_FILE_PRINT);
  EXPECT_THAT(folder.Read("mail.pdf"), HasSubstr("/Subtype /Image"));
}

TEST_F(ItemListViewTest, SearchOpensEachMatchInTurnAndThenSaysThatThereIsNoMore) {
  // The word stands in the text of One and Three, but only in the subject of Curlew, which a
  // search in the text must pass over. Three has it in capitals, so case must not matter.
  Receive("One", {"A curlew called."});
  Receive("Curlew", {"Only its subject."});
  Receive("Three", {"Two CURLEWS."});
  Search("curlew", SearchDialog::kInText, SearchDialog::kSearchFirst);
  PressKey(VK_F3);
  ASSERT_THAT(ActiveDocument()->GetTitle(), HasSubstr("One"));

  Search("", 0, SearchDialog::kSearchNext);
  CloseReader();  // The dialog comes again when the reader closes.
  ASSERT_THAT(ActiveDocument()->GetTitle(), HasSubstr("Three"));
  EXPECT_THAT(alerts, IsEmpty());

  Search("", 0, SearchDialog::kSearchNext);
  CloseReader();
  EXPECT_THAT(alerts, testing::SizeIs(1));
  EXPECT_EQ(ActiveDocument(), &box());
}

}  // namespace
}  // namespace mailapp
