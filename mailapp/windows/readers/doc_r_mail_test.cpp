/*
 * Puts mail reader windows through commands, key presses and changes made behind their backs, and
 * then checks the stored message, the trays, the shown text and the alerts. A test receives a
 * message, opens it with Read and looks at it again through Fresh, since its own MessageItem dates
 * from before the command. Questions take their replies from answers, and what the user is told
 * gathers in alerts. Settle stands between a change made from outside and the checks on what the
 * windows did about it. The tests on attachments and sections also follow the rewritten copy that
 * takes the place of the originals.
 */
#include "mailapp/windows/readers/doc_r_mail.h"

#include "mailapp/admin/users/accounts.h"
#include "mailapp/display/files/file_part.h"
#include "mailapp/display/part_commands.h"
#include "mailapp/shell/frame/frame_off.h"
#include "mailapp/windows/boxes/open_trays.h"
#include "mailapp/windows/readers/testing/text_fixture.h"
#include "mailapp/windows/trays/mail_tray_view.h"
#include "mailapp/windows/trays/tray_moves.h"
#include "platform/frame/status_bar.h"
#include "store/admin/admin_file.h"
#include "store/delivery/local_delivery.h"
#include "uikit/bars/button_bar.h"

namespace mailapp {
namespace {

using items::MessageItem;
using store::Tray;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;
using testing::StartsWith;

constexpr unsigned kSenderBar = 59404, kRecipientsBar = 59405, kMdnCombo = 2546;

// Adds to the text fixture what a mail reader needs besides its text: the bars around it, messages
// with further header lines, and the contents of the user's in-tray.
class MailReaderTest : public TextFixture {
 protected:
  std::string Pane(unsigned bar, int pane) const {
    return CWnd::FromHandle<CStatusBar>(Control(bar))->GetPaneText(pane);
  }
  // Goes through the child windows of the main frame from the top, and the first button bar it
  // meets decides. This relies on FromHandle giving null for a window of another class. Without a
  // button bar the result is false, the same as for a hidden one.
  static bool HasMainButtons() {
    for (HWND child = GetApp().frame().GetTopWindow(); child; child = GetWindow(child, GW_HWNDNEXT))
      if (const auto* bar = CWnd::FromHandle<uikit::ButtonBar>(child)) return bar->shown();
    return false;
  }
  // The further lines go behind those of HeaderOf, so the line numbers of the body grow with them.
  // Tests that name source lines by fixed numbers depend on that.
  MessageItem ReceiveWith(const Lines& more, const Lines& body = {"Hello"}, const std::string& subject = "Plans") {
    Lines header = HeaderOf(subject);
    header.insert(header.end(), more.begin(), more.end());
    return ReceiveMessage(header, body);
  }
  // Lists the messages in order of arrival, which the test on sections relies on when it takes
  // sections[1] as the middle one. An entry that can't be read is left out, so a count may be
  // lower than the number of keys.
  std::vector<MessageItem> InTray() {
    items::OfflineMailBase& mail = GetApp().mail();
    std::vector<MessageItem> found;
    for (store::TrayKey key(Tray::kInTray, box().box_id());
         key.Next(mail.base(), store::TrayOrder::kArrival) == store::Found::kFound;)
      if (MessageItem item(mail); mail.ReadItem(key.message(), key.recipient(), item) == store::Found::kFound)
        found.push_back(item);
    return found;
  }
  // A text part followed by a file of one base64 line. Tests look for that line, AAECAwQF, to tell
  // whether the data of the file is shown or still stored.
  MessageItem ReceiveAttachment() {
    return ReceiveWith({"MIME-Version: 1.0", "Content-Type: multipart/mixed; boundary=b"},
                       {"--b", "", "See this.", "--b", "Content-Type: application/octet-stream; name=map.bin",
                        "Content-Transfer-Encoding: base64", "", "AAECAwQF", "--b--"});
  }
};

TEST_F(MailReaderTest, TakesTheNewFontOfItsMailBoxAtOnce) {
  DocRMail* reader = Read(Receive("First", {"One"}));
  ASSERT_TRUE(reader);
  // Taken as a number before the change, to have something to compare with once the view measures
  // its new font.
  const int line_height = reader->view()->MeasureFont()->tmHeight;
  // A font height may be given as a negative number, for the characters without their leading.
  // Doubling enlarges the font with either sign, while adding to it would shrink a negative one.
  box().identity().screen_font.lfHeight *= 2;
  box().SaveIdentity();
  ReloadAllIdentities();
  EXPECT_GT(reader->view()->MeasureFont()->tmHeight, line_height);
}

// One reader serves both messages: the document stays the same while title, text and bars change.
// The second message has a Cc and the first has none, so the bar with the recipients has to appear
// on the way.
TEST_F(MailReaderTest, ShowsOneMessageAfterAnother) {
  const MessageItem first = Receive("First", {"One"});
  const MessageItem second = ReceiveWith({"Cc: ben@example.org"}, {"Two"}, "Second");
  DocRMail* reader = Read(first);
  ASSERT_TRUE(reader);
  EXPECT_EQ(Shown(), "One\n");
  EXPECT_EQ(Pane(kSenderBar, 1), "Cleo Sample <cleo@example.org>");
  EXPECT_FALSE(IsWindowVisible(Control(kRecipientsBar)));
  RunCommand(command::kDisplayHeader);
  // Showing a message does not mark it as read. Going on from it does, as the same check after the
  // next command tells.
  EXPECT_FALSE(Fresh(first).IsRead());

  // The header was switched on for the first message and stays on for the second, so the text now
  // contains its Subject line. Switching it off again leaves just the body.
  RunCommand(command::kNextUnread);
  EXPECT_EQ(ActiveDocument(), reader);
  EXPECT_EQ(reader->GetTitle(), "Second");
  EXPECT_THAT(Shown(), HasSubstr("Subject: Second"));
  EXPECT_TRUE(IsWindowVisible(Control(kRecipientsBar)));
  EXPECT_TRUE(Fresh(first).IsRead());
  RunCommand(command::kDisplayHeader);
  EXPECT_EQ(Shown(), "Two\n");

  // No unread message is left after the second one, so the command closes the reader, and the
  // message it leaves is marked as read as well.
  RunCommand(command::kNextUnread);
  EXPECT_EQ(Count<DocRMail>(), 0u);
  EXPECT_TRUE(Fresh(second).IsRead());
}

// The second message has an empty subject. The caption is read from the frame window itself,
// because that is where "First" would remain if an empty title were not replaced.
TEST_F(MailReaderTest, AMessageWithoutASubjectDoesNotHaveTheLastOnesTitle) {
  const MessageItem first = Receive("First");
  Receive("");
  ASSERT_TRUE(Read(first));
  RunCommand(command::kNextUnread);
  EXPECT_EQ(GetWindowText(*ActiveDocument()->frame()), "(no subject)");
}

// The mail box remembers a reader of its own in kept_reader(). A reader that was opened from the
// waste basket must not be taken for it, neither when it opens nor when the box moves on to its
// next unread message.
TEST_F(MailReaderTest, AListLeavesTheReadersOfOtherListsAlone) {
  const MessageItem deleted = Receive("Deleted");
  RunCommand(command::kDeleteMessage);
  // Opening and closing a reader first gives the box something to forget. If it held on to the
  // address, a later document at the same place would pass for its own reader.
  Read(Receive("First"))->frame()->SendMessage(WM_CLOSE);
  auto& basket = dynamic_cast<DocTray&>(*FindDocument("Waste basket"));
  // It may well lie where the closed one did.
  DocOff* reader = OpenInReader(basket, Fresh(deleted));
  ASSERT_TRUE(reader);
  EXPECT_EQ(box().kept_reader(), nullptr);
  box().frame()->ActivateChild();
  // Sent while the mail box is in front. It has nothing unread to offer, so there is one alert,
  // and the reader from the waste basket is still open afterwards.
  RunCommand(command::kNextUnread);
  EXPECT_THAT(alerts, ElementsAre(HasSubstr("read")));
  EXPECT_EQ(Count<DocRMail>(), 1u);
}

// The reader is used again for the second message while it shows a print preview. It has to put
// its own view back first, or the new text would be loaded behind the preview and the sender's bar
// would stay hidden.
TEST_F(MailReaderTest, LeavesThePreviewForAnotherMessage) {
  const MessageItem second = Receive("Second", {"Two"});
  DocRMail* reader = Read(Receive("First"));
  RunCommand(ID_FILE_PRINT_PREVIEW);
  ASSERT_NE(reader->frame()->GetActiveView(), reader->view());
  ASSERT_EQ(Read(second), reader);
  EXPECT_EQ(reader->frame()->GetActiveView(), reader->view());
  EXPECT_EQ(Shown(), "Two\n");
  EXPECT_TRUE(IsWindowVisible(Control(kSenderBar)));
}

// The preview hides the main buttons, but they belong to the frame that all windows share. They
// must therefore come and go with the active window: shown for the mail box, hidden when the
// preview is chosen again, and shown once it is closed.
TEST_F(MailReaderTest, APreviewHasNoMainButtonsWhenItsWindowIsChosenAgain) {
  DocRMail* reader = Read(Receive("First"));
  ASSERT_TRUE(HasMainButtons());
  RunCommand(ID_FILE_PRINT_PREVIEW);
  box().frame()->ActivateChild();
  EXPECT_TRUE(HasMainButtons());
  reader->frame()->ActivateChild();
  EXPECT_FALSE(HasMainButtons());
  reader->frame()->SendMessage(WM_CLOSE);
  EXPECT_TRUE(HasMainButtons());
}

// Header and raw text are two separate settings. With both on, the Subject line and the undecoded
// base64 line have to be in the text together, while the normal display hides the latter.
TEST_F(MailReaderTest, ShowsTheRawTextBelowTheHeader) {
  ASSERT_TRUE(Read(ReceiveAttachment()));
  EXPECT_THAT(Shown(), Not(HasSubstr("AAECAwQF")));
  RunCommand(command::kDisplayHeader);
  RunCommand(command::kDisplayRawText);
  EXPECT_THAT(Shown(), HasSubstr("Subject: Plans"));
  EXPECT_THAT(Shown(), HasSubstr("AAECAwQF"));
}

// Each command takes the message away from the reader, which then closes. Filing marks it as read
// and the other three leave it unread; marking it unread closes the reader too, although the
// message stays in the in-tray.
TEST_F(MailReaderTest, ClosesWhenItsMessageLeaves) {
  for (const auto& [id, tray, is_read] : {std::tuple{command::kFileMessage, Tray::kFiled, true},
                                          {command::kDeleteMessage, Tray::kWasteBasket, false},
                                          {command::kMoveToPending, Tray::kPending, false},
                                          {command::kMarkUnread, Tray::kInTray, false}}) {
    const MessageItem item = Receive("Plans");
    ASSERT_TRUE(Read(item));
    RunCommand(id);
    EXPECT_EQ(Count<DocRMail>(), 0u) << id;
    EXPECT_EQ(Fresh(item).tray(), tray) << id;
    EXPECT_EQ(Fresh(item).IsRead(), is_read) << id;
  }
  const MessageItem item = Receive("Plans");
  ASSERT_TRUE(Read(item));
  // A new arrival changes the tray as well, but the message that is shown is still there, so the
  // reader must stay open.
  Receive("Another");
  EXPECT_EQ(Count<DocRMail>(), 1u);
  // Moves the message without any command to the reader, which has to notice by itself that it has
  // gone and close without an alert.
  MoveItems({item}, {.from = {Tray::kInTray, box().box_id()}, .to = {Tray::kWasteBasket}});
  Settle();
  EXPECT_EQ(Count<DocRMail>(), 0u);
  EXPECT_THAT(alerts, IsEmpty());
}

TEST_F(MailReaderTest, AnswersARequestForAReceiptAsChosen) {
  struct Case {
    MdnAction setting;
    const char *asked_by, *choice;
    // Compared with the whole out-tray, which is not emptied between the cases. The one case that
    // sends something therefore has to come last.
    std::size_t sent;
    bool stays_pending;
  };
  for (const Case& test : {Case{MdnAction::kDefer, "cleo@example.org", nullptr, 0, false},
                           {MdnAction::kSend, "stranger@example.net", nullptr, 0, false},
                           {MdnAction::kSend, "cleo@example.org", "Decide about receipt later", 0, true},
                           {MdnAction::kSend, "cleo@example.org", nullptr, 1, false}}) {
    box().identity().mdn_action = test.setting;
    const MessageItem item =
        ReceiveWith({"Return-Path: <cleo@example.org>", std::string("Disposition-Notification-To: ") + test.asked_by});
    ASSERT_TRUE(Read(item));
    // A case without a choice leaves the box as the setting has filled it in, so the default is
    // tested too.
    if (auto* combo = CWnd::FromHandle<CComboBox>(Control(kMdnCombo)); test.choice)
      combo->SetCurSel(combo->FindStringExact(-1, test.choice));
    RunCommand(command::kDisplayRawText);  // The choice outlasts it.
    SendMessage(*ActiveDocument()->frame(), WM_CLOSE, 0, 0);
    EXPECT_EQ(ItemsIn(Tray::kOutTray).size(), test.sent) << test.asked_by;
    EXPECT_EQ(Fresh(item).IsReceiptPending(), test.stays_pending) << test.asked_by;
  }
  // The notification names what became of the message, and "displayed" is the word for one that
  // was shown to the user.
  EXPECT_THAT(LastPosted(), HasSubstr("displayed"));
}

// Whether a receipt goes out depends on where the message is taken while the reader shows it.
// Pending and the waste basket send nothing and leave it unread; filing marks it as read and sends
// one. Filed comes last because the out-tray is counted as a whole: 0, 0 and then 1.
TEST_F(MailReaderTest, AnswersARequestForAReceiptAlsoWhenAnotherWindowFilesTheMessage) {
  box().identity().mdn_action = MdnAction::kSend;
  for (const auto& [tray, sent] : {std::pair{Tray::kPending, 0u}, {Tray::kWasteBasket, 0u}, {Tray::kFiled, 1u}}) {
    const MessageItem item =
        ReceiveWith({"Return-Path: <cleo@example.org>", "Disposition-Notification-To: cleo@example.org"});
    ASSERT_TRUE(Read(item));
    MoveItems({item}, {.from = {Tray::kInTray, box().box_id()}, .to = {tray, box().box_id()}});
    Settle();
    EXPECT_EQ(Count<DocRMail>(), 0u);
    EXPECT_EQ(ItemsIn(Tray::kOutTray).size(), sent) << int(tray);
    EXPECT_EQ(Fresh(item).IsRead(), sent > 0) << int(tray);
  }
}

TEST_F(MailReaderTest, OnlyARejectionThatIsSentTakesThePlaceOfTheReceipt) {
  const MessageItem item =
      ReceiveWith({"Return-Path: <cleo@example.org>", "Disposition-Notification-To: cleo@example.org"});
  ASSERT_TRUE(Read(item));
  // One answer for each of the two commands. The first rejection is cancelled and must leave the
  // request pending. The second goes out, and closing the reader must then add nothing: a
  // rejection and a receipt together would make two items in the out-tray.
  answers = {IDCANCEL, IDNO};
  RunCommand(command::kRejectMessage);
  EXPECT_TRUE(Fresh(item).IsReceiptPending());
  RunCommand(command::kRejectMessage);
  SendMessage(*ActiveDocument()->frame(), WM_CLOSE, 0, 0);
  EXPECT_EQ(ItemsIn(Tray::kOutTray).size(), 1u);
}

// Marked attachments are removed when the message leaves the reader, whether by its own command or
// by another window. The message is not changed in place: a copy without the file goes where the
// message was sent, and the original ends in the waste basket.
TEST_F(MailReaderTest, RemovesMarkedAttachmentsWhenItCloses) {
  for (const bool by_another_window : {false, true}) {
    const MessageItem item = ReceiveAttachment();
    store::MailBase& base = GetApp().mail().base();
    ASSERT_TRUE(base.SetMirrored({item.message}, true));
    DocRMail* reader = Read(item);
    const std::string source = SourceOf(item);
    // Counts the line breaks before the text, which gives the number of its line in the source,
    // starting at 0.
    const auto line_of = [&](const char* text) {
      return std::size_t(std::count(source.data(), strstr(source.data(), text), '\n'));
    };
    // Both lines are included in the range. It runs from the Content-Type of the file to its
    // single line of data and leaves the boundaries around the part alone.
    ASSERT_TRUE(reader->AddAttachmentRemoval(
        {.first_line = line_of("Content-Type: app"), .last_line = line_of("AAEC"), .summary = "a map"}));
    if (by_another_window) {
      MoveItems({item}, {.from = {Tray::kInTray, box().box_id()}, .to = {Tray::kPending, box().box_id()}});
      Settle();
    } else {
      RunCommand(command::kMoveToPending);
    }

    EXPECT_EQ(Fresh(item).tray(), Tray::kWasteBasket);
    // Going back from the end gives the latest arrival. In the second round the copy from the
    // first round is still in Pending, so a search from the front would find the wrong one.
    store::TrayKey key(Tray::kPending, box().box_id());
    key.MoveToEnd();
    ASSERT_EQ(key.Prev(base, store::TrayOrder::kArrival), store::Found::kFound);
    MessageItem rewritten(GetApp().mail());
    ASSERT_EQ(GetApp().mail().ReadItem(key.message(), key.recipient(), rewritten), store::Found::kFound);
    EXPECT_THAT(SourceOf(rewritten), HasSubstr("a map"));
    EXPECT_THAT(SourceOf(rewritten), Not(HasSubstr("AAECAwQF")));
    EXPECT_TRUE(base.CheckServerCopy(item.message)->is_wanted) << "It goes from the server with what is left of it.";
    EXPECT_EQ(Count<DocRMail>(), 0u);
    EXPECT_THAT(alerts, IsEmpty());
  }
}

// Switching the raw text on and off builds the display anew, and the attachment looks unmarked
// again. The mark must be gone too: the message itself arrives in Pending, where a removal would
// have sent it to the waste basket.
TEST_F(MailReaderTest, RemovesNoAttachmentThatLooksUnmarkedAgain) {
  const MessageItem item = ReceiveAttachment();
  DocRMail* reader = Read(item);
  ASSERT_TRUE(reader->AddAttachmentRemoval({.first_line = 12, .last_line = 15, .summary = "a map"}));
  RunCommand(command::kDisplayRawText);
  RunCommand(command::kDisplayRawText);
  RunCommand(command::kMoveToPending);
  EXPECT_EQ(Fresh(item).tray(), Tray::kPending);
}

// Going on from the first message stores a copy of it without the file, which adds an entry to the
// list just while the list moves on. The selection has to be on "Next" and not on that copy.
TEST_F(MailReaderTest, TheListKeepsToTheNextMessageWhenAnAttachmentIsRemovedFromTheLast) {
  DocRMail* reader = Read(ReceiveAttachment());
  const MessageItem next = Receive("Next");
  ASSERT_TRUE(reader->AddAttachmentRemoval({.first_line = 12, .last_line = 15, .summary = "a map"}));
  RunCommand(command::kNextUnread);
  EXPECT_EQ(ActiveDocument()->GetTitle(), "Next");
  // These are "Next" and the rewritten copy. If the original had stayed as well, there would be
  // three.
  EXPECT_EQ(InTray().size(), 2u);
  EXPECT_EQ(MailTrayView::ActiveOf(box())->CurrentItem()->message, next.message);
}

TEST_F(MailReaderTest, JoinsTheSectionsThatHaveArrived) {
  // A full line of uuencoded data: M stands for 45 bytes, which take 60 characters. Lines of the
  // right length let the sections pass for parts of one file.
  const std::string full_line = "M" + std::string(60, '!');
  const MessageItem first = Receive("map.bin [1/3]", {"begin 644 map.bin", full_line, full_line, full_line});
  const MessageItem second = Receive("map.bin [2/3]", {full_line, full_line});
  // Opened from the second section, so the first has to be found by going back. The third never
  // arrives, and the two at hand are joined without it.
  DocRMail* reader = Read(Fresh(second));
  ASSERT_TRUE(reader);
  EXPECT_EQ(reader->GetTitle(), "[Reassembled] map.bin");
  EXPECT_FALSE(IsEnabled(command::kForwardAsIs));
  // A command on the joined text applies to both stored sections. The file has no end without the
  // third section, which is what the alert reports.
  RunCommand(command::kFileMessage);
  for (const MessageItem& section : {first, second}) {
    EXPECT_EQ(Fresh(section).tray(), Tray::kFiled);
    EXPECT_TRUE(Fresh(section).IsRead());
  }
  EXPECT_THAT(alerts, ElementsAre(HasSubstr("1 file was not complete")));
}

// Two messages claim to be section 2 of 3. Deleting the joined text that was opened from the
// forged one must take that message alone, or a stranger could have the user throw away the
// sections of somebody else.
TEST_F(MailReaderTest, DeletingAStrangersSectionLeavesTheTrueOnes) {
  const std::string full_line = "M" + std::string(60, '!');
  const MessageItem first = Receive("map.bin [1/3]", {"begin 644 map.bin", full_line, full_line, full_line});
  const MessageItem second = Receive("map.bin [2/3]", {full_line, full_line});
  const MessageItem forged = Receive("map.bin [2/3]", {full_line, full_line, full_line});
  DocRMail* reader = Read(Fresh(forged));
  ASSERT_TRUE(reader);
  EXPECT_EQ(reader->GetTitle(), "[Reassembled] map.bin");
  RunCommand(command::kDeleteMessage);
  EXPECT_EQ(Fresh(forged).tray(), Tray::kWasteBasket);
  for (const MessageItem& section : {first, second}) EXPECT_EQ(Fresh(section).tray(), Tray::kInTray);
}

// A counter in the subject is not enough to join messages. There is no encoded file in these, so
// the second is shown alone and keeps "[2/3]" in its title.
TEST_F(MailReaderTest, ShowsATextWithACounterByItself) {
  Receive("Tale [1/3]", {"Once"});
  const MessageItem second = Receive("Tale [2/3]", {"upon"});
  DocRMail* reader = Read(Fresh(second));
  ASSERT_TRUE(reader);
  EXPECT_EQ(reader->GetTitle(), "Tale [2/3]");
  EXPECT_EQ(Shown(), "upon\n");
  EXPECT_THAT(alerts, IsEmpty());
}

TEST_F(MailReaderTest, RemovesAFileThatCameInSections) {
  // Both kinds of line hold 45 bytes. As 60 is a multiple of 4, each base64 line is complete in
  // itself and the data can be cut between any two of them.
  const std::string uu_line = "M" + std::string(60, '!'), base64_line(60, 'A');
  // Makes the header lines for three sections of one message. They share the id and the total and
  // differ in the number.
  const auto fragments = [](const std::string& id) {
    std::vector<Lines> headers;
    for (const char* number : {"1", "2", "3"})
      headers.push_back(
          {"MIME-Version: 1.0", "Content-Type: message/partial; id=" + id + "; total=3; number=" + number});
    return headers;
  };
  // The start of the file part up to its first line of data. The rest of the data follows in the
  // second and third sections.
  const Lines file{"Content-Type: application/octet-stream; name=map.bin", "Content-Transfer-Encoding: base64", "",
                   base64_line};
  const auto with_file = [&](Lines lines) {
    lines.insert(lines.end(), file.begin(), file.end());
    return lines;
  };
  const std::string mime_part = "[ A MIME application / octet-stream part was included here. ]",
                    note = "\n[ original filename, \"map.bin\" ]";
  // Headers and bodies have one entry for each section and must be equally long, since one index
  // runs through both. What the reader shows after the removal is in left.
  struct Case {
    std::string subject;
    std::vector<Lines> headers, bodies;
    std::string left;
  };
  // The file comes as uuencoded lines within a text, as the whole message, and as one part of
  // several. The last text ends without a line break because in a multipart the break before a
  // boundary belongs to the boundary.
  for (const Case& test : {Case{"map.bin",
                                {{}, {}, {}},
                                {{"Hello", "begin 644 map.bin", uu_line, uu_line, uu_line, uu_line, uu_line},
                                 {uu_line, uu_line, uu_line, uu_line, uu_line},
                                 {uu_line, uu_line, uu_line, uu_line, uu_line, "`", "end", "Bye"}},
                                "Hello\n\n[ A UUEncoded file (map.bin) was included here. ]" + note + "\n\nBye\n"},
                           {"whole",
                            fragments("whole"),
                            {with_file({"Subject: whole", "MIME-Version: 1.0"}), {base64_line}, {base64_line}},
                            mime_part + note + "\n"},
                           {"mixed",
                            fragments("mixed"),
                            {with_file({"Subject: mixed", "MIME-Version: 1.0",
                                        "Content-Type: multipart/mixed; boundary=b", "", "--b", "", "Hello", "--b"}),
                             {base64_line},
                             {base64_line, "--b", "", "Bye", "--b--"}},
                            "Hello\n\n" + mime_part + note + "\n\nBye"}}) {
    // What arrives is joined in the store once it is complete. Sections that were stored in another way stay apart.
    for (std::size_t i = 0; i < test.bodies.size(); ++i) {
      Lines lines = HeaderOf(test.subject + " [" + std::to_string(i + 1) + "/3]");
      lines.insert(lines.end(), test.headers[i].begin(), test.headers[i].end());
      message::MessageHeader header;
      header.ParseHeaders(lines);
      message::TextBlocks body;
      for (const std::string& line : test.bodies[i]) body.Append(line);
      store::LocalDelivery delivery(GetApp().installation(), header, lines);
      // The delivery gets a pointer to the body, which must therefore live until AddMessage has
      // run.
      delivery.filing().text = {.header = lines, .has_empty_line = true, .body = &body};
      ASSERT_TRUE(delivery.Deliver("<cleo@example.org>", {"<ann@example.com>"}));
      ASSERT_TRUE(GetApp().installation().mail_spool->AddMessage(delivery.filing()));
    }
    // The sections went straight into the store, past the trays, so these have to be told.
    NotifyAllTrays();
    Settle();
    const std::vector<MessageItem> sections = InTray();
    ASSERT_EQ(sections.size(), 3u);
    // Opens the middle section, so that its neighbours have to be found on both sides.
    DocRMail* reader = Read(sections[1]);
    ASSERT_TRUE(reader) << test.subject;
    EXPECT_THAT(reader->GetTitle(), StartsWith("[Reassembled]"));
    FilePart* part = nullptr;
    for (const auto& object : reader->text().objects())
      if (!part) part = dynamic_cast<FilePart*>(object.get());
    ASSERT_TRUE(part);
    const PartContext context = PartContext::Of(*reader->view());
    part->RunCommand(part_command::kRemove, context);
    part->RunCommand(part_command::kRemoveNow, context);
    Settle();
    EXPECT_EQ(Shown(), test.left);
    // All three sections give way to a single message, whose subject has lost the counter.
    for (const MessageItem& section : sections) EXPECT_EQ(Fresh(section).tray(), Tray::kWasteBasket) << test.subject;
    ASSERT_EQ(InTray().size(), 1u);
    EXPECT_EQ(InTray()[0].GetSubject(), test.subject);
    // Empties the in-tray for the next case, which expects to find exactly its own three sections
    // there.
    MoveItems(InTray(), {.from = {Tray::kInTray, box().box_id()}, .to = {Tray::kWasteBasket}});
    EXPECT_THAT(alerts, IsEmpty());
  }
}

// Section 2 of 3 without the others. The alert is also a question: with no answer waiting the
// message is not opened, and with IDOK it is shown as it is.
TEST_F(MailReaderTest, WarnsOfALonePart) {
  const MessageItem item =
      ReceiveWith({"MIME-Version: 1.0", "Content-Type: message/partial; id=\"a@b\"; number=2; total=3"});
  EXPECT_FALSE(Read(item));
  EXPECT_THAT(alerts, ElementsAre(StartsWith("Reader: This is a portion of a larger message")));
  answers = {IDOK};
  EXPECT_TRUE(Read(item));
}

TEST_F(MailReaderTest, AnswersAnEnclosedMessage) {
  const MessageItem item = ReceiveWith({"MIME-Version: 1.0", "Content-Type: message/rfc822"},
                                       {"From: eve@example.net", "Subject: Inner", "", "The inner text"});
  const std::string source = SourceOf(item);
  const auto begin = std::size_t(std::count(source.data(), strstr(source.data(), "From: eve"), '\n'));
  answers = {IDYES};  // A copy goes to the forwarder.
  // The enclosed message has four lines, so the range ends with the line after its last one. The
  // ranges for removing attachments, in contrast, include their last line.
  Read(item)->ReplyToEnclosed({{begin, begin + 4}}, {}, PartHost::Then::kClose);
  Settle();
  ASSERT_TRUE(writer());
  EXPECT_EQ(Count<DocRMail>(), 0u);
  EXPECT_THAT(Shown(), HasSubstr(">The inner text"));
  EXPECT_EQ(writer()->header().subject, "Re: Inner");
  EXPECT_THAT(writer()->header().to, ElementsAre("eve@example.net"));
  EXPECT_THAT(writer()->header().cc, ElementsAre(HasSubstr("cleo@example.org")));
}

// Posts a real message first, to have an id that can be found. An unknown id brings an alert, the
// right one opens the message, and reposting it opens a writer with the recipient of the original.
TEST_F(MailReaderTest, FindsAndRepostsTheMessageThatAReportIsAbout) {
  ASSERT_TRUE(OpenNewMail(box(), {.to = {"dora@example.org"}, .subject = "Lost", .body = {"Hello"}}));
  writer()->PostOrAbandon(PostAction::kPostUnasked);
  const std::string id = ItemsIn(Tray::kOutTray).at(0).GetMessageId().value();
  DocRMail* report = Read(Receive("Returned mail"));
  report->FindOriginal("<unknown@example.org>", PartHost::Then::kStayOpen);
  EXPECT_THAT(alerts, ElementsAre("Reader: Failed to find original message"));
  report->FindOriginal(id, PartHost::Then::kStayOpen);
  EXPECT_EQ(ActiveDocument()->GetTitle(), "Lost");
  report->RepostEnclosed(id, {}, PartHost::Then::kClose);
  ASSERT_TRUE(writer());
  EXPECT_THAT(writer()->header().to, ElementsAre("dora@example.org"));
  EXPECT_THAT(ItemsIn(Tray::kOutTray), IsEmpty());  // or she would get it twice
}

// Whoever forges a report can enclose what he likes, also in sections of which one never comes.
TEST_F(MailReaderTest, ShowsEverybodyWhomAnEnclosedMessageGoesTo) {
  const std::string blanks(250, '\xA0');
  for (const bool in_sections : {false, true}) {
    std::vector<std::string> header = HeaderOf("Returned mail");
    // Takes out the To line of the fixture, so that the one added next is the only one.
    std::erase_if(header, [](const std::string& line) { return line.starts_with("To:"); });
    header.push_back("To: bank@example.org, \"ann@example.org" + blanks + "\" <eve@example.net>");
    const auto receive_section = [&](const std::string& number) {
      std::vector<std::string> section = header;
      section.push_back("MIME-Version: 1.0");
      section.push_back("Content-Type: message/partial; id=report; total=3; number=" + number);
      return ReceiveMessage(section, {"Hello"});
    };
    if (in_sections) receive_section("2");
    const MessageItem report = in_sections ? receive_section("1") : ReceiveMessage(header, {"Hello"});
    // No stored message has this id, so the recipients come from the header of the report itself.
    Read(report)->RepostEnclosed("<unknown@example.org>", {}, PartHost::Then::kStayOpen);
    ASSERT_TRUE(writer());
    EXPECT_TRUE(writer()->IsRulerLocked()) << "The form with the whole header isn't open.";
    EXPECT_THAT(writer()->header().to, ElementsAre("bank@example.org", "eve@example.net"));
    writer()->PostClose();
    Settle();
  }
}

// The same kind of name in a Reply-To. The reply must carry the bare address, as the name would
// show the bank and hide where the letter goes.
TEST_F(MailReaderTest, RepliesToAnAddressThatIsSeen) {
  const std::string blanks(250, '\xA0');
  std::vector<std::string> header = HeaderOf("Your account");
  header.push_back("Reply-To: \"bank@example.org" + blanks + "\" <eve@example.net>");
  Read(ReceiveMessage(header, {"Hello"}));
  RunCommand(command::kReplyByEmail);
  ASSERT_TRUE(writer());
  EXPECT_THAT(writer()->header().to, ElementsAre("eve@example.net"));
}

TEST_F(MailReaderTest, StoresTheAccessThatIsChosen) {
  const MessageItem item = Receive("Plans");
  ASSERT_TRUE(Read(item));
  // Alt+A goes to the choice of access, Home to its first entry, and Return takes it. The kind
  // becomes public while the seat stays as it was.
  PressKey('A', inject::kAlt);
  PressKey(VK_HOME);
  PressKey(VK_RETURN);
  EXPECT_EQ(Fresh(item).access_kind, MessageItem::kPublic);
  EXPECT_EQ(Fresh(item).access_seat, item.access_seat);
}

// Somebody else has just taken the user out of the workgroup. In this program that is noticed a minute later.
TEST_F(MailReaderTest, NobodyPublishesALetterOfAWorkgroupThatHeHasLeft) {
  store::AdminEntry parents = MakeWorkgroup("parents");
  MessageItem item = Receive("Presents", {"A bicycle"});
  ASSERT_TRUE(item.SetAccess(parents.number, MessageItem::kPrivate));
  ASSERT_TRUE(Read(item));
  parents.ids.clear();
  // Written to the store while the reader is already open. The choice must be checked against this
  // entry and not against what was known when the message was opened, so the letter stays private.
  ASSERT_TRUE(GetApp().installation().admin->WriteWorkgroup(parents));
  PressKey('A', inject::kAlt);
  PressKey(VK_HOME);
  PressKey(VK_RETURN);
  EXPECT_EQ(Fresh(item).access_kind, MessageItem::kPrivate);
}

// Ben lets everybody read his letters. One is filed, the other lies in his mail box.
TEST_F(MailReaderTest, WhoMayOnlyReadALetterCannotChangeIt) {
  store::AdminEntry ben;
  ben.number = 2;
  ben.name = "ben";
  ASSERT_TRUE(StoreUser(ben, {}));
  store::MailBase& base = GetApp().mail().base();
  const std::uint32_t his_box = base.GetSeatBoxes(ben.number).value().front().id;
  // A filed letter and one in his in-tray follow different rules: the command to mark as unread is
  // open to others for the filed one alone.
  for (const store::ItemState state : {store::ItemState::kFiled, store::ItemState::kInTray}) {
    const MessageItem item = ReceiveAttachment();
    // Marked as read beforehand, so that the comparison at the end would notice if a mere reader
    // changed it.
    ASSERT_TRUE(item.box && MessageItem(item).SetRead(true, true));
    ASSERT_EQ(
        base.MoveItem(item.message, item.recipient, {store::ItemState::kInTray, state, ben.number, item.box, his_box}),
        store::MailBase::MoveResult::kMoved);
    // Hands the letter to Ben and makes it public, which is what allows this user to open it at
    // all.
    ASSERT_EQ(base.SetItemDelivery(item.message, item.recipient, ben.number, MessageItem::kPublic),
              store::Found::kFound);

    auto* reader = dynamic_cast<DocRMail*>(OpenInReader(*OpenMailroomView(), Fresh(item)));
    ASSERT_TRUE(reader);
    Settle();
    EXPECT_FALSE(IsEnabled(command::kChangeTags));
    EXPECT_EQ(IsEnabled(command::kMarkUnread), state == store::ItemState::kFiled);
    // Tries the last entry in the choice of access. Nothing may come of it, as the comparison of
    // seat and kind below shows.
    PressKey('A', inject::kAlt);
    PressKey(VK_END);
    PressKey(VK_RETURN);
    // Removing an attachment and deleting are both refused with an alert, in this order. The
    // alerts are cleared afterwards because the second round expects the same two.
    EXPECT_FALSE(reader->AddAttachmentRemoval({.first_line = 12, .last_line = 15, .summary = "a map"}));
    RunCommand(command::kDeleteMessage);
    EXPECT_THAT(alerts, ElementsAre(StartsWith("Remove Attachment"), StartsWith("Failed to delete")));
    alerts.clear();
    const MessageItem now = Fresh(item);
    EXPECT_EQ(std::tuple(now.tray(), now.access_seat, now.access_kind, now.IsRead()),
              std::tuple(state == store::ItemState::kFiled ? Tray::kFiled : Tray::kInTray, ben.number,
                         MessageItem::kPublic, true));
    reader->frame()->SendMessage(WM_CLOSE);
  }
}

}  // namespace
}  // namespace mailapp
