/*
 * Drives the pager, the squelch dialogs and the directory with injected keys and clicks, while RED
 * sits at the windows and BLUE is the second player who confirms what arrived. The first two tests
 * need no window and check the squelch store and the wording of page results directly. The others
 * build a dialog on the fixture's main window, and many make actions overlap by holding the API
 * lock, silencing the service or posting their own work. They then wait with Settle, Shows or
 * Eventually before they compare. Expected message boxes must be taken from `boxes`, because the
 * fixture's destructor expects none to be left.
 */
#include <thread>

#include "games/client/api/api_lock.h"
#include "games/lobby/people/directory_dlg.h"
#include "games/lobby/people/page_status.h"
#include "games/lobby/people/pager_dlg.h"
#include "games/lobby/people/squelch_list.h"
#include "games/lobby/people/squelch_list_edit.h"
#include "games/lobby/testing/lobby_test.h"
#include "platform/window/input_clock.h"

namespace games::testing_support {
namespace {

using testing::ElementsAre;

TEST(SquelchBook, KeepsOneEntryForASenderAndOnlyThePermanentOnesForLong) {
  const TestFolder folder;
  // The text mixes indented keys, CRLF line ends, words after a section's bracket and a last line
  // without a newline. The lookups below show that all of it is read. PEST has an empty value,
  // which still counts as an entry: squelched without an answer, unlike GREEN, who has none.
  folder.Write("Squelch.ini", "[RED]\r\n  BLUE=Busy, sorry\r\n[*All users*] note\r\n  PEST=");
  SquelchBook book(folder.Path("Squelch.ini"));
  book.SetOwner("RED");
  EXPECT_EQ(book.Find("Blue"), "Busy, sorry");
  EXPECT_EQ(book.Find("PEST"), "");
  EXPECT_EQ(book.Find("GREEN"), std::nullopt);

  // Put finds the permanent PEST under the lower-case name and removes it, so that afterwards PEST
  // has only this temporary entry for RED.
  book.Put({.sender = "pest", .answer = "Go away", .is_for_all_users = false});
  // An entry without a sender stands for everyone. It is temporary, yet it must be listed before
  // BLUE's permanent one.
  book.Put({});
  EXPECT_THAT(book.Entries(), ElementsAre(SquelchEntry{}, SquelchEntry{"BLUE", "Busy, sorry", true, false},
                                          SquelchEntry{"PEST", "Go away", false, false}));
  ASSERT_TRUE(book.Save());
  // Only permanent entries reach the file. PEST was the one key for all users, so that section is
  // gone too.
  EXPECT_EQ(folder.Read("Squelch.ini"), "[RED]\n  BLUE=Busy, sorry\n\n");
  // A new owner drops every temporary entry, even the one for all users, and BLUE's belongs to
  // RED's section. Nothing is left for GREEN to see.
  book.SetOwner("GREEN");
  EXPECT_TRUE(book.Entries().empty());
  book.Put({.sender = "PEST", .is_permanent = true});
  book.RemoveAll();
  ASSERT_TRUE(book.Save());
  EXPECT_EQ(folder.Read("Squelch.ini"), "[RED]\n  BLUE=Busy, sorry\n\n") << "RED's own entries aren't GREEN's";
}

TEST(PageStatus, SaysWhatBecameOfAPage) {
  EXPECT_EQ(PageStatus::Parse("0, 1, 2,-4,0").Text(true), "1 players offline 2 players unreachable ");
  EXPECT_EQ(PageStatus::Parse("0,0,1,0,0").Text(false), "Recipient is in a game");
  EXPECT_EQ(PageStatus::Parse("1,0,0,0,0").Text(false), "");
}

class People : public LobbyTest {};

TEST_F(People, ThePagerSendsAndAnswersForASquelchedSender) {
  cPagerDlg pager(&main_window);
  pager.Create();
  pager.Show("", true);
  testkit::WaitUntilIdle();
  // With no name given, typing starts in the recipient box; the tab leads to the message and Enter
  // sends the page.
  inject::TypeText("nobody\tHello\n");
  // Both conditions are needed: the refusal has been shown, and the request is over, so that the
  // focus checked below has come to rest.
  ASSERT_TRUE(Eventually([&] { return boxes.Any() && !pager.IsBusy(); }));
  EXPECT_THAT(boxes.Take(), ElementsAre("Sorry - this player does not exist"));
  EXPECT_TRUE(IsChild(pager, GetFocus()));  // A page must not end up in the chat behind it.
  pager.PagerMessage({"BLUE", "RED", pager_letter::kNickname, "Two\nlines"});
  // The refused "Hello" is still in the message box, so choosing BLUE is enough to send it. Row 1
  // is "|lines", the second line of his page, which shows no name and must lead to him all the
  // same.
  ClickRow(pager, cPagerDlg::kConversation, 1);
  Click(pager, cPagerDlg::kSend);
  ASSERT_TRUE(Shows(pager, cPagerDlg::kConversation, {"BLUE|Two", "|lines", "RED|Hello"}));
  EXPECT_EQ(blue->Await(ServerCode::RmessageEx).u.msgEx.text.View(), "Hello");
  KeepPicture("pager", pager);

  // These steps are queued before the command is sent, because SendMessage returns only after the
  // modal list has closed. Space presses Add, which has the focus; the next two steps fill in the
  // entry and save it with Enter, and the last closes the list with Escape.
  testkit::WhenIdle([this] {
    EXPECT_FALSE(Await<CSquelchList>().Find<CTSButton>(CSquelchList::kRemoveAll)->GetEnabled());
    inject::PressKey(VK_SPACE);
  });
  testkit::WhenIdle([] { inject::TypeText("blue"); });
  testkit::WhenIdle([this] {
    CSquelchListEdit& entry = Await<CSquelchListEdit>();
    entry.Find<CTSEditBox>(CSquelchListEdit::kAnswerBox)->SetText("Busy, sorry");
    entry.Find<CTSRadio>(CSquelchListEdit::kPermanent)->SetValue(true);
    KeepPicture("squelch_entry", entry);
    inject::PressKey(VK_RETURN);
  });
  testkit::WhenIdle([] {
    KeepPicture("squelch_list", GetActiveWindow());
    inject::PressKey(VK_ESCAPE);
  });
  pager.SendMessage(WM_COMMAND, cPagerDlg::kSquelch);
  // The name typed as "blue" is stored in capitals, and the entry holds for all users because that
  // choice was left as preset.
  EXPECT_EQ(CFolder::ReadText(UserFile("Squelch.ini")), "[*All users*]\n  BLUE=Busy, sorry\n\n");

  pager.Hide();
  // An automatic reply from a squelched sender gets no answer. Otherwise two players who squelch
  // each other would go on answering for ever.
  pager.PagerMessage({"BLUE", "RED", pager_letter::kNickname, "[Auto reply] Me too"});
  EXPECT_FALSE(pager.IsBusy());
  // The second page comes while the answer to the first is still on its way, so only one answer
  // may go out.
  for (const char* text : {"Are you there?", "And now?"})
    pager.PagerMessage({"BLUE", "RED", pager_letter::kNickname, text});
  Settle(pager);
  EXPECT_FALSE(pager.IsOnView());
  EXPECT_EQ(blue->Await(ServerCode::RmessageEx).u.msgEx.text.View(), "[Auto reply] Busy, sorry");
  // This page serves as a marker: if a second automatic answer had been sent, BLUE would receive
  // that before this "Hello".
  api().SendPagerMessage("RED", "BLUE", pager_letter::kNickname, "Hello");
  EXPECT_EQ(blue->Await(ServerCode::RmessageEx).u.msgEx.text.View(), "Hello") << "not a second automatic answer";
}

TEST_F(People, OnePageFollowsTheOther) {
  cPagerDlg pager(&main_window);
  pager.Create();
  pager.Show("BLUE", true);
  testkit::WaitUntilIdle();
  {
    // The lock plays the part of another request, so the first page has to wait and the second is
    // typed while the pager is busy. The end of the block lets both go, and they must appear in
    // the order typed.
    CTSApiLock another_request(&api(), nullptr);
    ASSERT_TRUE(another_request.Lock());
    inject::TypeText("First\n");
    ASSERT_TRUE(Eventually([&] { return pager.IsBusy(); }));
    testkit::WaitUntilIdle();
    inject::TypeText("Second page\n");
  }
  EXPECT_TRUE(Shows(pager, cPagerDlg::kConversation, {"RED|First", "RED|Second page"}));
}

// The line is slow, and the player has clicked on before anything is seen of it.
TEST_F(People, ThePagerClosesAndOpensWhileAPageIsOnItsWay) {
  cPagerDlg pager(&main_window);
  pager.Create();
  // Cancel only reports to the main window, so the test hides the pager in its place.
  main_window.on_report = [&](CTSDIALOG_ID id, LPARAM) {
    if (id == kIdPager) pager.Hide();
  };
  const auto text = [&](unsigned box) { return pager.Find<CTSEditBox>(box)->GetText(); };
  pager.Show("BLUE", true);
  testkit::WaitUntilIdle();
  // Until Wake is called the service gives no answer, which keeps "First" under way during the
  // steps below.
  service->Silence();
  inject::TypeText("First\n");
  // Each step is tried again until it returns true, which fixes the order: the page is under way
  // and its box empty, Cancel is clicked, the pager is hidden and opened for RED, "Second" is in
  // its box, and only then may the service answer.
  DoInSteps({
      [&] {
        if (!api().busy() || !text(cPagerDlg::kMessageBox).empty()) return false;
        testkit::Click(pager.GetDlgItem(cPagerDlg::kCancel), {skin::kGap, skin::kGap});
        return true;
      },
      [&] {
        if (pager.IsOnView()) return false;
        pager.Show("RED", true);
        inject::TypeText("Second");
        return true;
      },
      [&] { return text(cPagerDlg::kMessageBox) == "Second"; },
      [&] { return service->Wake(), true; },
  });
  Settle(pager);
  // The late success of "First" must neither clear nor replace what was typed since for RED.
  EXPECT_EQ(text(cPagerDlg::kRecipientBox), "RED");
  EXPECT_EQ(text(cPagerDlg::kMessageBox), "Second");
  EXPECT_EQ(blue->Await(ServerCode::RmessageEx).u.msgEx.text.View(), "First");
}

// So that what comes next is later by the clock.
void LetAMomentPass() {
  const DWORD now = input::EventTime();
  while (input::EventTime() == now) std::this_thread::yield();
}

TEST_F(People, WhatIsClickedWhileAPageIsOnItsWayIsWhatThePlayerSaw) {
  // The derived type only makes PostInBackground callable from here, so that the test can run its
  // own work as if a page were being sent.
  struct : cPagerDlg {
    using cPagerDlg::cPagerDlg, cPagerDlg::PostInBackground;
  } pager(&main_window);
  pager.Create();
  for (const char* sender : {"ANN", "BEN", "CAT", "DAN", "EVE", "FAY"})
    pager.PagerMessage({sender, "RED", pager_letter::kNickname, "Hello"});
  testkit::WaitUntilIdle();
  const auto& list = *pager.Find<CTSListBox>(cPagerDlg::kConversation);
  const auto first_speaker = [&] {
    return SplitFields(Rows(pager, cPagerDlg::kConversation)[list.GetTopIndex()], '|')[0];
  };
  const std::string seen = first_speaker();
  // The click is made while the pager is busy and is served later, when the new page has already
  // scrolled the list. It must choose the speaker who was in the top row at the moment of the
  // click, not the one who has moved there. The pause gives the click an earlier time than the
  // scrolling.
  pager.PostInBackground("Send", [&] {
    PressRow(list, list.GetTopIndex());
    LetAMomentPass();
    pager.PagerMessage({"RED", "", pager_letter::kNickname, "Hello to you"});
    EXPECT_NE(first_speaker(), seen) << "The list has scrolled.";
  });
  Settle(pager);
  AfxServeWaitingMessages();
  EXPECT_EQ(pager.Find<CTSEditBox>(cPagerDlg::kRecipientBox)->GetText(), seen);
}

// The service is slow to take an answer that the player doesn't even see.
TEST_F(People, ANameThatIsTypedWhileAPageIsOnItsWayDoesNotEndUpInTheNextPage) {
  cPagerDlg pager(&main_window);
  pager.Create();
  pager.Show("BLUE", true);
  testkit::WaitUntilIdle();
  {
    CTSApiLock another_request(&api(), nullptr);
    ASSERT_TRUE(another_request.Lock());
    inject::TypeText("First\n");
    ASSERT_TRUE(Eventually([&] { return pager.IsBusy(); }));
    testkit::WaitUntilIdle();
    // The double click selects the old name, so that "ZOE" replaces it. These keys come while
    // "First" waits, and must still reach the name box and then the message box.
    testkit::DoubleClick(pager.GetDlgItem(cPagerDlg::kRecipientBox), {skin::kGap, skin::kGap});
    inject::TypeText("ZOE\tSecond");
  }
  Settle(pager);
  AfxServeWaitingMessages();
  EXPECT_EQ(pager.Find<CTSEditBox>(cPagerDlg::kRecipientBox)->GetText(), "ZOE");
  EXPECT_EQ(pager.Find<CTSEditBox>(cPagerDlg::kMessageBox)->GetText(), "Second");
}

TEST_F(People, AHalfWrittenPageDoesNotGoToWhoeverIsPagedNext) {
  cPagerDlg pager(&main_window);
  pager.Create();
  for (const char* name : {"BLUE", "ZOE"}) {
    // Opening the pager for ZOE has to drop the text begun for BLUE, or "Hello BLUE" would still
    // be in the box when the second greeting is typed.
    pager.Show(name, true);
    testkit::WaitUntilIdle();
    inject::TypeText(std::string("Hello ") + name);
    testkit::WaitUntilIdle();
  }
  EXPECT_EQ(pager.Find<CTSEditBox>(cPagerDlg::kMessageBox)->GetText(), "Hello ZOE");
}

TEST_F(People, APageThatCannotBeSentDoesNotGoOutWithTheNextOne) {
  cPagerDlg pager(&main_window);
  pager.Create();
  pager.Show("", true);
  testkit::WaitUntilIdle();
  {
    CTSApiLock another_request(&api(), nullptr);
    ASSERT_TRUE(another_request.Lock());
    // NOBODY will be refused only after the lock is gone. By then a whole page for BLUE has been
    // typed, with its Enter. The refused page comes back into the boxes and the later keys are
    // dropped, so that "Secret" can't go to BLUE.
    inject::TypeText("NOBODY\tSecret\n");
    ASSERT_TRUE(Eventually([&] { return pager.IsBusy(); }));
    testkit::DoubleClick(pager.GetDlgItem(cPagerDlg::kRecipientBox), {skin::kGap, skin::kGap});
    inject::TypeText("BLUE\tHello\n");
  }
  Settle(pager);
  AfxServeWaitingMessages();
  EXPECT_THAT(boxes.Take(), ElementsAre("Sorry - this player does not exist"));
  EXPECT_EQ(pager.Find<CTSEditBox>(cPagerDlg::kRecipientBox)->GetText(), "NOBODY");
  EXPECT_EQ(pager.Find<CTSEditBox>(cPagerDlg::kMessageBox)->GetText(), "Secret");
}

struct OpenDirectory : CDirectoryDlg {
  using CDirectoryDlg::CDirectoryDlg, CDirectoryDlg::PostRequest;
};

TEST_F(People, AClickWhileTheListIsReadChoosesNobody) {
  auto& directory = *new OpenDirectory(&main_window);
  directory.Create();
  Settle(directory);
  auto& people = *directory.Find<CTSListBox>(CDirectoryDlg::kPeople);
  people.AddItem("ZOE");
  people.AddItem("BLUE");
  // The click is aimed at ZOE in row 0, but the row is deleted before the click is served and BLUE
  // moves up into it. The click must then choose nobody rather than BLUE.
  directory.PostRequest("Refresh", [&] {
    PressRow(people, 0);
    people.DeleteItem(0);
  });
  Settle(directory);
  AfxServeWaitingMessages();
  EXPECT_EQ(people.GetListIndex(), CTSListBox::kNone);
}

// What is typed next is for another window.
TEST_F(People, TheListCanBeClosedWhileItIsRead) {
  auto& directory = *new OpenDirectory(&main_window);
  directory.Create();
  Settle(directory);
  directory.PostRequest("Refresh", [&] {
    testkit::Click(directory.GetDlgItem(CDirectoryDlg::kClose), {skin::kGap, skin::kGap});
  });
  Settle(directory);
  AfxServeWaitingMessages();
  EXPECT_TRUE(Reported(kIdDirectory, 1));
}

TEST_F(People, APageLeavesTheKeyboardToWhoIsTyping) {
  auto& directory = *new CDirectoryDlg(&main_window);
  directory.Create();
  Settle(directory);
  cPagerDlg pager(&main_window);
  pager.Create();
  const auto type = [](std::string_view text) {
    inject::TypeText(text);
    testkit::WaitUntilIdle();
  };
  type("zo");
  SetForegroundWindow(directory);  // The tests' display gives the keyboard to a new window, unless another just got it.
  // The pager comes into view without taking the keyboard, so the "e" still completes "ZOE" in the
  // directory.
  pager.PagerMessage({"BLUE", "RED", pager_letter::kNickname, "Hello"});
  EXPECT_TRUE(pager.IsOnView() && pager.IsWindowVisible());
  type("e");
  EXPECT_EQ(directory.Find<CTSEditBox>(CDirectoryDlg::kNewFriend)->GetText(), "ZOE");

  pager.SetFocus();
  EXPECT_TRUE(IsChild(pager.GetDlgItem(cPagerDlg::kMessageBox), GetFocus())) << "ready for an answer";
  pager.Find<CTSEditBox>(cPagerDlg::kRecipientBox)->SetFocus();
  type("bl");
  // The arriving page must not write its sender into a name box in use: "bl" and "ue" have to join
  // up as "BLUE".
  pager.PagerMessage({"BLUE", "RED", pager_letter::kNickname, "Are you there?"});
  type("ue");
  EXPECT_EQ(pager.Find<CTSEditBox>(cPagerDlg::kRecipientBox)->GetText(), "BLUE");

  pager.Hide();
  // A list has the focus now and not an edit box, so the pager may take the keyboard.
  directory.Find<CTSListBox>(CDirectoryDlg::kPeople)->SetFocus();
  pager.PagerMessage({"BLUE", "RED", pager_letter::kNickname, "Hello again"});
  EXPECT_TRUE(IsChild(pager.GetDlgItem(cPagerDlg::kMessageBox), GetFocus())) << "nobody was typing";
}

TEST_F(People, EnterLeadsToTheNameThatAPageLacks) {
  cPagerDlg pager(&main_window);
  pager.Create();
  pager.PagerMessage({"ZOE", "RED", pager_letter::kNickname, "Hello"});
  testkit::WaitUntilIdle();
  // The page that arrived doesn't make ZOE the recipient. The first Enter therefore finds no name
  // and moves to the name box, and the second sends "Hi" to BLUE.
  inject::TypeText("Hi\nblue\n");
  EXPECT_TRUE(Shows(pager, cPagerDlg::kConversation, {"ZOE|Hello", "RED|Hi"}));
}

TEST_F(People, AHalfWrittenPageOutlivesTheConnection) {
  cPagerDlg pager(&main_window);
  pager.Create();
  // Begins a page to BLUE, ends the session, opens the pager for the given name and returns what
  // the two boxes hold.
  const auto text_after = [&](std::string_view name) {
    pager.Show("BLUE", true);
    testkit::WaitUntilIdle();
    inject::TypeText("See you");
    testkit::WaitUntilIdle();
    pager.EndSession();
    pager.Show(name, true);
    const std::string text = pager.Find<CTSEditBox>(cPagerDlg::kRecipientBox)->GetText() + ": " +
                             pager.Find<CTSEditBox>(cPagerDlg::kMessageBox)->GetText();
    pager.Hide();
    return text;
  };
  // Without a name the interrupted page comes back with its recipient; for ZOE it is dropped,
  // since it was meant for BLUE.
  EXPECT_EQ(text_after(""), "BLUE: See you");
  EXPECT_EQ(text_after("ZOE"), "ZOE: ");
  // No session has ended since the pager was last opened, so this text isn't brought back.
  pager.Find<CTSEditBox>(cPagerDlg::kMessageBox)->SetText("written since");
  pager.Show("", true);
  EXPECT_EQ(pager.Find<CTSEditBox>(cPagerDlg::kMessageBox)->GetText(), "");
}

TEST_F(People, TheDirectoryAddsRemovesAndTurnsPages) {
  auto& directory = *new CDirectoryDlg(&main_window);
  directory.Create();
  Settle(directory);
  inject::TypeText("zoe\nblue\n");
  ASSERT_TRUE(Eventually([&] { return Rows(directory, CDirectoryDlg::kPeople).size() == 2; }));
  EXPECT_THAT(Rows(directory, CDirectoryDlg::kPeople), ElementsAre(testing::EndsWith("|Online"), "ZOE|Absent|Offline"));
  KeepPicture("directory", directory);
  // Loading the settings again shows that the friends were saved as soon as they were added.
  ASSERT_TRUE(app.settings.Load());  // A game may begin without OK.
  EXPECT_THAT(app.settings.friends, ElementsAre("BLUE", "ZOE"));
  ClickRow(directory, CDirectoryDlg::kPeople, 0);
  std::string paged;
  main_window.on_show = [&](CTSDIALOG_ID id, LPARAM name) {
    if (id == kIdPager) paged = reinterpret_cast<const char*>(name);
  };
  Await<CIFPlayerDetails>().SendMessage(WM_COMMAND, CIFPlayerDetails::kPageButton);
  EXPECT_EQ(paged, "PBLUE");
  testkit::WaitUntilIdle();
  ClickRow(directory, CDirectoryDlg::kPeople, 0);
  Await<CIFPlayerDetails>().SendMessage(WM_COMMAND, CIFPlayerDetails::kFirstButton + kRemovePlayer);
  ASSERT_TRUE(Shows(directory, CDirectoryDlg::kPeople, {"ZOE|Absent|Offline"}));

  // 199 names and ZOE make 200 friends, and ZOE sorts last. Refresh is needed because the names
  // are added behind the dialog's back; two steps forward must then reach the last page, where
  // Forward is disabled.
  for (int number = 1; number < 200; ++number) app.settings.friends.SortInsert("A" + std::to_string(number));
  for (const unsigned button : {CDirectoryDlg::kRefresh, CDirectoryDlg::kForward, CDirectoryDlg::kForward})
    Click(directory, button);
  Settle(directory);
  EXPECT_EQ(Rows(directory, CDirectoryDlg::kPeople).back(), "ZOE|Absent|Offline");
  EXPECT_FALSE(directory.Find<CTSBitmapButton>(CDirectoryDlg::kForward)->GetEnabled());

  Click(directory, CDirectoryDlg::kOnlineOnly);
  EXPECT_TRUE(Eventually([&] { return Rows(directory, CDirectoryDlg::kPeople).size() == 2; }));
  Click(directory, CDirectoryDlg::kClose);
  EXPECT_TRUE(Reported(kIdDirectory, 1));
}

}  // namespace
}  // namespace games::testing_support
