/*
 * Tests how mail boxes, trays and lists follow changes made by the user, by other programs and
 * across restarts. Mail either comes with a full notice through Receive, or is just stored, so
 * that a test decides when the program hears of it. The tests then compare row counts, alerts and
 * settings, with the user's part played by keys and queued answers. Answers are used up in order,
 * so a test must queue them in the order of the questions it expects.
 */
#include "core/app/inter_app.h"
#include "core/app/window_messages.h"
#include "items/store_outgoing.h"
#include "mailapp/shell/frame/frame_off.h"
#include "mailapp/shell/testing/application_fixture.h"
#include "mailapp/windows/boxes/doc_mail_fil.h"
#include "mailapp/windows/boxes/open_trays.h"
#include "mailapp/windows/readers/doc_r_mail.h"
#include "mailapp/windows/readers/open_reader.h"
#include "mailapp/windows/trays/mail_tray_view.h"
#include "mailapp/windows/trays/rejections.h"
#include "mailapp/windows/trays/tray_list_model.h"
#include "mailapp/windows/writers/open_writer.h"
#include "uikit/dialogs/alerts.h"

namespace mailapp {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

class BoxesTest : public ApplicationFixture {
 protected:
  static int Rows(const DocOff& tray, std::size_t pane = 0) {
    return static_cast<MailTrayView*>(tray.GetViews().at(pane))->row_count();
  }
  // Stores the message without telling the windows, then posts the notice between programs to the
  // frame, so the box learns of it as it would from another process.
  void ArrivesFromOutside(const std::string& subject) {
    StoreMessage(HeaderOf(subject), {"Hello"});
    GetApp().frame().PostMessage(RegisterWindowMessage(core::kInterAppMessage), core::kMessageFiled, box().box_id());
    Settle();
  }
  // Puts a message to two people into the out tray.
  items::MessageItem Post(const std::string& subject) {
    items::ReplyBuilder header(GetApp().installation(), core::GetUserRights(), false);
    header.SetSender({.full_name = "Ann", .email_name = "ann", .domain = "example.com"});
    header.subject = subject;
    header.to = {"dora@example.org", "eve@example.net"};
    message::TextBlocks body;
    body.Append("Hello");
    const auto stored = items::StoreOutgoing(GetApp().installation(), {.header = header, .body = body}).value();
    items::MessageItem item(GetApp().mail());
    EXPECT_EQ(GetApp().mail().ReadItem(stored.message, stored.recipient, item), store::Found::kFound);
    // Queues the message just when storing it hasn't already put it into the out tray.
    EXPECT_TRUE(item.tray() == TrayKind::kOutTray || QueueOutgoing({stored.message}));
    NotifyAllTrays();
    return item;
  }
  DocOff& Show(std::string_view title) {
    FindDocument(title)->BringToFront();
    Settle();
    return *FindDocument(title);
  }
};

TEST_F(BoxesTest, MailFromTheOnlineProgramAppearsOrMakesTheIconFlash) {
  ArrivesFromOutside("One");
  EXPECT_EQ(Rows(box()), 1);
  // The document outlives this close: it is asked for its state below and found again by its
  // title.
  box().frame()->SendMessage(WM_CLOSE);
  EXPECT_FALSE(box().WantsAttention());
  ArrivesFromOutside("Two");
  EXPECT_TRUE(box().WantsAttention());
  EXPECT_EQ(Rows(Show("mailbox")), 2);
  // Bringing the window to the front is enough to end the call for attention.
  EXPECT_FALSE(box().WantsAttention());
  EXPECT_EQ(Rows(Show("Mailroom view")), 2);
}

TEST_F(BoxesTest, AChangeOfTheUsersOwnDoesNotHideMailThatCameMeanwhile) {
  box().SelectItem(Receive("One"), true);
  // Nothing announces this message, so the program doesn't know of it when the user's own command
  // changes the base. If that command's refresh took the new state as already seen, the count
  // below would stay at 1.
  StoreMessage(HeaderOf("Two"), {"Hello"});
  PressKey('R', MK_CONTROL);
  GetApp().frame().QueueMailNotice();
  Settle();
  EXPECT_EQ(Rows(box()), 2);
}

TEST_F(BoxesTest, AUserWhoIsSelectingIsAskedOnceForEachChange) {
  box().SelectItem(Receive("One"), true);
  Receive("Two");
  // Extends the selection to two rows. With a single row selected the changes would show without a
  // question.
  PressKey(VK_DOWN, MK_SHIFT);
  // The No is for "Three" and the Yes for "Four".
  answers = {IDNO, IDYES};
  ArrivesFromOutside("Three");
  EXPECT_THAT(alerts, ElementsAre(HasSubstr("The mail in this mailbox has changed")));
  EXPECT_EQ(Rows(box()), 2);
  // This notice brings no new mail, so the refused change must not lead to a second question.
  GetApp().frame().QueueMailNotice();
  Settle();
  EXPECT_THAT(alerts, testing::SizeIs(1));
  ArrivesFromOutside("Four");
  EXPECT_THAT(alerts, testing::SizeIs(2));
  // The Yes shows everything held back so far: the two rows from before, "Three" and "Four".
  EXPECT_EQ(Rows(box()), 4);
}

TEST_F(BoxesTest, WhoWritesAMessageIsNotAskedAboutTheSelectionBehindIt) {
  box().SelectItem(Receive("One"), true);
  Receive("Two");
  PressKey(VK_DOWN, MK_SHIFT);
  PressKey('E', MK_CONTROL);
  // The selection of two rows is still there, but the box is no longer in use, so its changes wait
  // without a question.
  ArrivesFromOutside("Three");
  EXPECT_THAT(alerts, IsEmpty());
  answers = {IDYES};
  box().BringToFront();
  // Since nobody was asked while the writer was in front, the question comes now, though no more
  // mail has arrived.
  GetApp().frame().QueueMailNotice();
  Settle();
  EXPECT_THAT(alerts, testing::SizeIs(1));
  EXPECT_EQ(Rows(box()), 3);
}

TEST_F(BoxesTest, TheChangesThatAUserPutOffShowAfterTheSelection) {
  box().SelectItem(Receive("One"), true);
  Receive("Two");
  PressKey(VK_DOWN, MK_SHIFT);
  answers = {IDNO};
  ArrivesFromOutside("Three");
  // Goes back to a single selected row, which lifts the reason for holding the change back. The
  // notice that follows brings no new mail, so the third row can come only from the change that
  // was put off.
  PressKey(VK_HOME);
  GetApp().frame().QueueMailNotice();
  Settle();
  EXPECT_EQ(Rows(box()), 3);
}

TEST_F(BoxesTest, MovesShowInBothPanesAndInTheWasteBasket) {
  const items::MessageItem first = Receive("One"), second = Receive("Two");
  box().SelectItem(first, true);
  PressKey('L', MK_CONTROL);
  // One message has been filed and the other is still pending. The box's record and the two panes
  // must agree on that.
  EXPECT_EQ(std::pair(box().record().items, box().record().pending), std::pair(1u, 1u));
  EXPECT_EQ(std::pair(Rows(box(), 0), Rows(box(), 1)), std::pair(1, 1));

  auto& waste = static_cast<DocTray&>(*FindDocument("Waste basket"));
  // The handle is kept to compare with: the icon must change when a message comes in and be the
  // same one again when the basket is empty.
  const HICON empty = waste.FrameIcon();
  box().SelectItem(second, true);
  PressKey('D', MK_CONTROL);
  EXPECT_NE(waste.FrameIcon(), empty);
  EXPECT_EQ(Rows(Show("Waste basket")), 1);
  PressKey('Y', inject::kAlt);
  EXPECT_EQ(Rows(waste), 0);
  EXPECT_EQ(waste.FrameIcon(), empty);
  // Messages without the mirrored flag are thrown away without a question.
  EXPECT_THAT(alerts, IsEmpty());
}

TEST_F(BoxesTest, MirroredMessagesLeaveTheWasteBasketOnlyWhenTheUserInsists) {
  const items::MessageItem item = Receive("Mirrored");
  store::StoredRecord record;
  ASSERT_EQ(GetApp().mail().base().FindItem(item.message, item.recipient, record), store::Found::kFound);
  // Received mail isn't mirrored here, so the flag is set in the stored record itself. The
  // ItemRecord writes into the record's bytes, which SaveItem then puts back.
  store::ItemRecord(record.bytes).second_flags() |= store::ItemRecord::kMirrored;
  ASSERT_TRUE(GetApp().mail().base().SaveItem(record));
  box().SelectItem(item, true);
  PressKey('D', MK_CONTROL);
  ASSERT_TRUE(Restart());  // It doesn't hold up the exit.

  const DocOff& waste = Show("Waste basket");
  // The plain key must do nothing; with Alt, the same key empties the basket in the test before.
  PressKey('Y');  // typed for another window
  EXPECT_EQ(Rows(waste), 1);
  // Each of the two commands uses two answers. The first pair ends in the choice that keeps the
  // message, the second in the one that removes it.
  answers = {IDOK, uikit::kAlertSecond, IDOK, uikit::kAlertFirst};
  RunCommand(command::kEmptyWasteBasket);
  EXPECT_THAT(alerts.back(), HasSubstr("contains 1 message that is also kept on example.org"));
  EXPECT_EQ(Rows(waste), 1);
  RunCommand(command::kEmptyWasteBasket);
  EXPECT_EQ(Rows(waste), 0);
}

TEST_F(BoxesTest, APostedMessageLeavesTheOutTrayOnlyForAWriter) {
  // The subject "Plan [2/3]" marks the message as the second of three parts, and the other two
  // don't exist.
  const items::MessageItem part = Post("Plan [2/3]"), whole = Post("Plans");
  DocTray& out_tray = *OutTrayDoc();
  // Each message goes to two people, yet the count is 2 and not 4: it counts messages, not
  // recipients.
  EXPECT_EQ(out_tray.WaitingCount(), 2u);

  answers = {uikit::kAlertFirst};  // Cancel
  out_tray.ReEdit(part);
  EXPECT_THAT(alerts, ElementsAre(HasSubstr("some parts are no longer available")));
  EXPECT_EQ(out_tray.WaitingCount(), 2u);

  // A whole message needs no question. It leaves the tray and comes up in a writer, so one is
  // still waiting.
  out_tray.ReEdit(whole);
  EXPECT_EQ(out_tray.WaitingCount(), 1u);
  EXPECT_EQ(ActiveDocument()->frame()->kind(), kMailWriterWindow);
}

TEST_F(BoxesTest, ImportReportsItsCountsAndKnowsDuplicates) {
  std::string mailbox;
  for (const char* subject : {"One", "Two"}) {
    // A line that begins with "From " opens each message in a mailbox file, and an empty line
    // parts its header from its body.
    mailbox += "From cleo@example.org Tue Dec 15 10:00:00 1998\n";
    for (const std::string& line : HeaderOf(subject)) mailbox += line + "\n";
    mailbox += "\nHello\n\n";
  }
  folder.Write("Old.mbox", mailbox);
  const auto choose = [&](FileDialogState& state) {
    EXPECT_EQ(state.folder, folder.path() + "/");
    state.path = folder.Path("Old.mbox");
    return DialogEvent::kAccepted;
  };
  // One entry for each of the three imports. The callback also checks that the dialog starts in
  // the home folder.
  dialogs.file = {choose, choose, choose};
  RunCommand(command::kImport);
  EXPECT_EQ(Rows(box()), 2);
  Show("Out tray");
  // Imports the same file again, this time from the out tray. The headers were written once, so
  // both messages are already known.
  RunCommand(command::kImportMail);
  // Without a "From " line at its start, the file must be turned down and nothing counted.
  folder.Write("Old.mbox", "Subject: A letter that was saved alone\n\nHello\n");
  RunCommand(command::kImportMail);
  EXPECT_THAT(alerts, ElementsAre(AllOf(HasSubstr("2 messages added"), HasSubstr("0 duplicate")),
                                  AllOf(HasSubstr("0 messages added"), HasSubstr("2 duplicate")),
                                  HasSubstr("This is no mailbox file")));
}

TEST_F(BoxesTest, AShutListStaysAwayButTheLastMailroomViewCannotBeShut) {
  Show("Mailroom view");
  // There is just one Mailroom view so far, so its command is grey. A second one is opened next
  // and can be shut.
  EXPECT_FALSE(IsEnabled(command::kShut));
  const std::string name = OpenMailroomView()->name();
  Settle();
  PressKey('U');
  // With its settings gone, the next session has nothing to reopen the view from.
  EXPECT_FALSE(GetApp().settings().FindSection(kMailListSection, name));
  ASSERT_TRUE(Restart());
  EXPECT_EQ(GetApp().Documents<DocMailLst>().size(), 1u);
}

TEST_F(BoxesTest, ARenamedOrDestroyedBoxStaysAway) {
  DocStand* work = OpenMailBox("Work");
  // The base is renamed first and the window afterwards. In between, a reader and a writer open,
  // so there are windows around that save their placement later.
  ASSERT_TRUE(GetApp().mail().base().RenameBox(static_cast<DocMailBox*>(work)->box_id(), "Office"));
  const items::MessageItem item = Receive("One");
  ASSERT_TRUE(OpenInReader(box(), item, {.new_window = true}));
  ASSERT_TRUE(OpenNewMail(*work, {}));
  work->Rename("Office");
  EXPECT_FALSE(GetApp().settings().FindSection(kMailBoxSection, "Work"));
  // Saving the active window's placement must not bring back the section under the old name.
  ActiveDocument()->frame()->SendMessage(wm::kSavePlacement);
  EXPECT_FALSE(GetApp().settings().FindSection(kMailBoxSection, "Work"));
  work->Shut();
  Settle();
  // The same after the box is shut: what is saved now must not make a section for it again.
  ActiveDocument()->frame()->SendMessage(wm::kSavePlacement);
  EXPECT_FALSE(GetApp().settings().FindSection(kMailBoxSection, "Office"));
}

TEST_F(BoxesTest, EveryListAndReaderKnowsTheTagsThatADragHasSet) {
  const std::uint32_t spain = GetApp().mail().base().WriteNamedEntry("spain", GetApp().seat(), {})->id;
  const std::vector<items::MessageItem> items{Receive("One"), Receive("Two")};
  // The reader opens before the tag is set, so it holds a copy of the message that has to be
  // brought up to date.
  const auto* reader = static_cast<DocRMail*>(OpenInReader(box(), items.front()));
  ASSERT_TRUE(reader);
  ASSERT_TRUE(MoveItems(items, {.owner = GetApp().main_window(), .moves = false, .add_tags = {spain}}));
  Settle();
  EXPECT_THAT(reader->item().tags, ElementsAre(spain));
  // The cast gives both elements the type DocOff*, without which the braces have no common type to
  // deduce.
  for (const DocOff* list : {static_cast<DocOff*>(&box()), &Show("Mailroom view")})
    EXPECT_THAT(static_cast<MailTrayView*>(list->GetViews().at(0))->model().RowItem(1)->tags, ElementsAre(spain));
}

TEST_F(BoxesTest, ATagListFollowsItsTagsAlsoInTheNextSession) {
  const auto tag = GetApp().mail().base().WriteNamedEntry("travel", GetApp().seat(), {});
  ASSERT_TRUE(tag);
  items::MessageItem tagged = Receive("Tickets");
  Receive("Other");
  // The list opens while no message has the tag, so its row can come only from the change below.
  const DocTray* list = OpenTagList({tag->id});
  // A copy of the title, because the restart destroys the document but the list must be found
  // again.
  const std::string title = list->GetTitle();
  EXPECT_THAT(title, testing::MatchesRegex("Tag list: .*travel"));
  ASSERT_TRUE(tagged.SetTags({tag->id}, {}, true));
  Settle();
  EXPECT_EQ(Rows(*list), 1);
  ASSERT_TRUE(Restart());
  EXPECT_EQ(Rows(Show(title)), 1);
}

TEST_F(BoxesTest, TraysFollowTheDatesOfTheDefaultBoxUnlessTheyHaveTheirOwn) {
  uikit::DateDisplay own, common;
  own.show_day = true;
  common.month_text = true;
  OutTrayDoc()->SetDateDisplays(own, {});
  box().SetDateDisplays(common, common);
  // The expected sent dates combine both: the day from the tray's own display and the month as
  // text from the default box. The arrival dates have nothing of their own and equal the common
  // ones.
  own.month_text = true;
  // The first pass checks the running session and the second what was read back after the restart.
  for (int session = 0; session < 2; session++) {
    EXPECT_EQ(OutTrayDoc()->sent_dates(), own);
    EXPECT_EQ(OutTrayDoc()->arrival_dates(), common);
    ASSERT_TRUE(Restart());
  }
}

}  // namespace
}  // namespace mailapp
