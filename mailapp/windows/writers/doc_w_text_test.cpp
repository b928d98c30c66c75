/*
 * Drives writers through their windows with typed keys, commands and prepared answers, and checks
 * what is shown, posted, filed and saved. A test puts its answers in place before it runs the
 * command, because the questions come up inside that command, and afterwards compares the texts
 * collected in alerts. Where the moment of the question matters, while_asked holds a check that
 * runs as the question stands. Restart stands for the end of one session and the start of the
 * next, so writers and pointers from before it are gone.
 */
#include "mailapp/windows/writers/doc_w_text.h"

#include <filesystem>
#include <fstream>
#include <random>

#include "core/base/text.h"
#include "mailapp/admin/users/accounts.h"
#include "mailapp/editor/model/object_factory.h"
#include "mailapp/editor/spelling/testing/user_spelling.h"
#include "mailapp/editor/spelling/windows/spell_dialog.h"
#include "mailapp/editor/spelling/windows/view_spelling.h"
#include "mailapp/shell/frame/find_replace_dialog.h"
#include "mailapp/shell/frame/frame_off.h"
#include "mailapp/windows/boxes/open_trays.h"
#include "mailapp/windows/readers/testing/text_fixture.h"
#include "mailapp/windows/writers/doc_w_mail.h"
#include "mailapp/windows/writers/header/mail_header_bar.h"
#include "mailapp/windows/writers/header/mail_header_form.h"
#include "mailapp/windows/writers/header/news_header_bar.h"
#include "mailapp/windows/writers/unsent_edits.h"
#include "platform/dialogs/find_replace.h"
#include "platform/frame/standard_commands.h"
#include "store/admin/admin_file.h"
#include "store/records/address_book.h"
#include "testkit/full_disk.h"
#include "testkit/processor_time.h"

namespace mailapp {
namespace {

using items::MessageItem;
using store::Tray;
using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;
using testing::StartsWith;
using uikit::kAlertFirst;
using uikit::kAlertSecond;
using uikit::kAlertThird;

class WriterTest : public TextFixture {
 protected:
  // As a user does it: the focus begins in the To line, and Tab leads on.
  void WriteNewMail(const std::string& text = "Hello") {
    RunCommand(command::kStartNewEmail);
    // A failed ASSERT leaves only this helper. The test that called it goes on, so later lines may
    // fail as a consequence.
    ASSERT_TRUE(writer());
    TypeText("dora@example.org");
    PressKey(VK_TAB);
    TypeText("Plans");
    PressKey(VK_TAB);
    TypeText(text);
  }
  // The alerts are cleared first, so a comparison afterwards sees those of this posting alone. An
  // empty list is for a posting that is stopped before it asks for a decision.
  void Post(std::deque<int> given) {
    alerts.clear();
    answers = std::move(given);
    RunCommand(command::kPost);
  }
  std::string MakeFile(const std::string& name, const std::string& contents) {
    // Binary mode writes the bytes as they are given. The temporary stream closes at the end of
    // the statement, so the file is complete when its path is returned.
    std::ofstream(folder.Path(name), std::ios::binary) << contents;
    return folder.Path(name);
  }
  std::string TextOf(unsigned control) const { return GetWindowText(Control(control)); }
  void InsertWhatFillsTheDisk() {
    // The fixed seed gives the same bytes in each run. Random ones don't shrink if something packs
    // them, so the 1.2 million bytes really need their room.
    std::mt19937 random(1);
    std::string noise(1'200'000, '\0');
    for (char& byte : noise) byte = char(random());
    writer()->view()->InsertFile(MakeFile("noise.bin", noise));
    Settle();
  }
  // Walks the saved edits from record 0 until the store answers 0. With records 3 and 7 the steps
  // are 0, 3, 7, 0, and the count is 2. A store that can't be read makes value() throw and the
  // test fail.
  static std::size_t SavedEdits() {
    std::size_t count = 0;
    for (std::uint32_t record = 0; (record = GetApp().mail().NextSeatText(record).value());) ++count;
    return count;
  }
  // The online program has sent it to this recipient.
  static void Reach(const MessageItem& sent, std::size_t recipient) {
    const auto reach = [&](store::Envelope& envelope) {
      // The bit is added to the status, so setting it again for the same recipient changes
      // nothing. AMessageIsSentUntilItsWriterIsOpenAndSaved needs that.
      envelope.recipients.at(recipient).status |= store::Envelope::kDone;
    };
    EXPECT_EQ(
        GetApp().mail().base().UpdateOutgoing(sent.message, sent.recipient, store::MailBase::Hold::kRelease, reach),
        store::Found::kFound);
  }
  // Takes the first writer in the list and brings it to the front, so that keys and commands reach
  // it after a restart or when another one was in use. Without a writer, at() throws.
  DocWText& OnlyWriter() {
    DocWText& found = *GetApp().Documents<DocWText>().at(0);
    found.BringToFront();
    Settle();
    return found;
  }
};

TEST_F(WriterTest, AnswersAndFilesAMessage) {
  const MessageItem item = Receive("Lunch", {"Shall we?", "-- ", "Cleo"});
  ASSERT_TRUE(Read(item));
  PressKey('Y', MK_CONTROL);
  ASSERT_TRUE(writer());
  EXPECT_EQ(Count<DocRMail>(), 0u);
  EXPECT_EQ(TextOf(WriterBar::kSubjectLabel), "S&ubject: Re: ");
  EXPECT_THAT(Shown(), StartsWith("In message <1@example.org>, Cleo Sample <cleo@example.org> writes\n>Shall we?\n"));

  // The answer No stops the posting, and the same writer stays open for the next lines to type
  // into.
  Post({IDNO});
  EXPECT_THAT(alerts, ElementsAre(HasSubstr("You have not added anything to this message.")));
  TypeText("Gladly. ");
  // Yes confirms the posting. The second answer belongs to the question that FinishPosting leads
  // to, and files the original, as this was the last writer about it.
  Post({IDYES, kAlertFirst});
  EXPECT_EQ(Count<DocWText>(), 0u);
  EXPECT_EQ(Fresh(item).tray(), Tray::kFiled);
  EXPECT_THAT(LastPosted(), AllOf(HasSubstr("Subject: Re: Lunch\n"), HasSubstr("In-Reply-To: <1@example.org>\n"),
                                  HasSubstr("To: Cleo Sample <cleo@example.org>\n"), HasSubstr("?\nGladly."),
                                  HasSubstr("\n>Shall we?\n"), testing::EndsWith("\n-- \nAnn Example\n")));
}

TEST_F(WriterTest, ShowsNamesThatTheHeaderEncodes) {
  // The two bytes C3 AB are UTF-8 for the letter that Latin-1 writes as the one byte EB. The bar
  // shows that byte, and the posted header encodes it again as iso-8859-1.
  ASSERT_TRUE(Reply(box(), ReceiveMessage({"From: =?utf-8?q?Zo=C3=AB?= <zoe@example.org>", "Subject: Hi"}, {"Hello"})));
  EXPECT_EQ(TextOf(MailHeaderBar::kTo), "Zo\xEB <zoe@example.org>");
  Post({IDYES, IDYES});
  EXPECT_THAT(LastPosted(), HasSubstr("To: =?iso-8859-1?q?Zo=EB?= <zoe@example.org>\n"));
}

TEST_F(WriterTest, PostsToTheNamesOfALink) {
  // A cc that is named but empty adds nobody, so the header form stays closed. The second link
  // names somebody there, and the form opens.
  ASSERT_TRUE(StartMailTo("dora@example.org?cc=&subject=Hi"));
  EXPECT_FALSE(Control(command::kHeaderFormOk));
  Post({IDYES, IDYES});
  ASSERT_TRUE(StartMailTo("dora@example.org?cc=Zo%EB%20%3Czoe@example.org%3E&subject=Hi&body=Hello"));
  EXPECT_TRUE(Control(command::kHeaderFormOk)) << "the writer sees who else gets it";
  Post({IDYES, IDYES});
  EXPECT_THAT(LastPosted(), HasSubstr("Cc: =?iso-8859-1?q?Zo=EB?= <zoe@example.org>\n"));
}

TEST_F(WriterTest, WhatIsTypedAfterALinkChangesNoRecipient) {
  ASSERT_TRUE(StartMailTo("dora@example.org?cc=zoe@example.org"));
  Settle();
  TypeText("Hi");
  PressKey(VK_TAB);
  // The header form is open because of the cc. This word is typed after the Tab and must reach
  // neither the Cc list nor the start of the text. After Return the keys go to the text.
  TypeText("Hello");
  PressKey(VK_RETURN);
  TypeText("Dora");
  EXPECT_EQ(writer()->ReadHeader().subject, "Hi");
  EXPECT_THAT(writer()->ReadHeader().GetCc(), ElementsAre("zoe@example.org"));
  EXPECT_THAT(Shown(), StartsWith("Dora"));
}

TEST_F(WriterTest, AltAndALetterLeadFromTheBarToTheFormAndBack) {
  ASSERT_TRUE(StartMailTo("dora@example.org?cc=zoe@example.org"));
  Settle();
  // Alt+T leads to the To line in the bar and Alt+B to the Bcc line in the form. Each key is left
  // to settle, because the next one goes to whatever has the focus by then.
  for (const char field : {'T', 'B'}) {
    PressKey(field, inject::kAlt);
    Settle();
  }
  TypeText("ann@example.org");
  EXPECT_THAT(writer()->ReadHeader().GetTo(), ElementsAre("dora@example.org"));
  EXPECT_THAT(writer()->ReadHeader().GetBcc(), ElementsAre("ann@example.org"));
}

TEST_F(WriterTest, TakesAPastedColumnOfAddresses) {
  // Line ends turn into commas, the blank line and the doubled comma leave no empty entry, and the
  // indented line is joined to the name before it. The same paste is tried in the To line of the
  // bar and in the Cc line of the form.
  inject::SetClipboard("<ann@example.org>\r\n\r\n<eve@example.org>, Ben\r\n <ben@example.org>,\r\n");
  RunCommand(command::kStartNewEmail);
  PressKey('V', MK_CONTROL);
  Press(command::kEditHeader);
  PressKey('V', MK_CONTROL);
  for (const Lines& recipients : {writer()->ReadHeader().GetTo(), writer()->ReadHeader().GetCc()})
    EXPECT_THAT(recipients, ElementsAre("<ann@example.org>, <eve@example.org>, Ben <ben@example.org>"));
}

TEST_F(WriterTest, ShowsWhereALetterToALongAddressGoes) {
  // The address has 18 + 200 + 13 = 231 characters, far more than the line can show. Its last part
  // tells where the letter really goes, so that is the part that must be in view.
  const std::string address = "dora@bank.example." + std::string(200, 'a') + ".evil.example";
  const auto expect_end_in_view = [&](unsigned field) {
    const HWND line = Control(field);
    // The low word is read as a signed number. A position left of the edge would otherwise appear
    // as a large positive one.
    const int end = short(LOWORD(SendMessage(line, EM_POSFROMCHAR, address.size())));
    EXPECT_GT(end, 0);
    EXPECT_LE(end, GetClientRect(line).right);
  };
  ASSERT_TRUE(StartMailTo(address));
  expect_end_in_view(MailHeaderBar::kTo);
  // With two recipients another control shows them, so it is tested separately.
  ASSERT_TRUE(StartMailTo(address + ",eve@example.net"));
  expect_end_in_view(MailHeaderBar::kToList);
}

TEST_F(WriterTest, ShiftTabIsTypedLikeTab) {
  WriteNewMail("1.");
  // In the text Shift+Tab types a tab like Tab alone, and doesn't move the focus back to the
  // subject.
  PressKey(VK_TAB, MK_SHIFT);
  TypeText("Boots");
  EXPECT_THAT(Shown(), StartsWith("1.\tBoots"));
}

TEST_F(WriterTest, TheSpellingDialogWaitsWhileTheSubjectIsEdited) {
  WriteNewMail("Helo there");
  RunCommand(command::kCheckSpelling);
  ASSERT_TRUE(SpellDialog::Current());
  const HWND change = SpellDialog::Current()->GetDlgItem(SpellDialog::kChange);
  EXPECT_TRUE(IsWindowEnabled(change));
  // The dialog's button acts on the word in the text, so it is disabled while the keyboard belongs
  // to the subject.
  SetFocus(Control(WriterBar::kSubject));
  Settle();
  EXPECT_FALSE(IsWindowEnabled(change));
}

TEST_F(WriterTest, SelectsAllOnlyInTheFieldThatHasTheFocus) {
  WriteNewMail("Hello");
  SetFocus(Control(WriterBar::kSubject));
  // The command reaches the subject because that has the focus. The typed word then replaces the
  // old subject, and the text keeps its own.
  RunCommand(ID_EDIT_SELECT_ALL);
  TypeText("Boots");
  EXPECT_EQ(GetWindowText(Control(WriterBar::kSubject)), "Boots");
  EXPECT_THAT(Shown(), StartsWith("Hello"));
}

// "Subscribe" would be the better English.
TEST_F(WriterTest, ARequestIsCheckedForSpellingOnlyOnceItWasChanged) {
  const MailDraft request{.to = {"walks-request@example.org"}, .subject = "subscribe", .body = {"subscribe"}};
  ASSERT_TRUE(OpenSubscribeMessage(box(), request));
  // PostOrAbandon leaves out the spelling check for a request whose text is unchanged, so the
  // confirmation is the one question to answer.
  Post({IDYES});
  EXPECT_THAT(LastPosted(), HasSubstr("\nsubscribe"));

  ASSERT_TRUE(OpenSubscribeMessage(box(), request));
  // Now the text counts as changed and the spelling check applies. Posting stops at the dialog, so
  // no answer is prepared.
  TypeText("please ");
  Post({});
  EXPECT_TRUE(SpellDialog::Current());
}

TEST_F(WriterTest, TheSpellingDialogBringsBackTheTextBehindTheHeaderForm) {
  WriteNewMail("Helo there");
  RunCommand(command::kCheckSpelling);
  ASSERT_TRUE(SpellDialog::Current());
  // The form takes the place of the text. Activating the speller must show the text again, but
  // leave the speller itself active.
  Press(command::kEditHeader);
  EXPECT_FALSE(writer()->view()->IsWindowVisible());
  SetActiveWindow(*SpellDialog::Current());
  Settle();
  EXPECT_TRUE(writer()->view()->IsWindowVisible());
  EXPECT_EQ(GetActiveWindow(), SpellDialog::Current()->m_hWnd);
}

TEST_F(WriterTest, TheHeaderFormsButtonsStayOnALowDesk) {
  constexpr int kLow = 470;
  const RECT place = GetApp().frame().GetWindowRect();
  // The frame is made only 470 pixels high before the letter is opened, so the form has to fit
  // into what is left. Its OK button must end above the lower edge of the client area.
  GetApp().frame().SetWindowPos(0, place.left, place.top, Width(place), kLow, SWP_NOZORDER);
  Settle();
  WriteNewMail();
  Press(command::kEditHeader);
  const HWND ok = Control(command::kHeaderFormOk);
  ASSERT_TRUE(ok);
  EXPECT_LE(GetWindowRect(ok).bottom, GetWindowRect(GetApp().frame().GetClient().m_hWnd).bottom);
}

TEST_F(WriterTest, QuotesFormattedTextLikePlainText) {
  const MessageItem item =
      ReceiveMessage({"From: cleo@example.org", "Subject: Lunch", "MIME-Version: 1.0", "Content-Type: text/html"},
                     {"Shall <b>we</b>?<br>At one."});
  ASSERT_TRUE(Reply(box(), item));
  Settle();
  TypeText("Gladly.");
  Post({IDYES, kAlertFirst});
  EXPECT_THAT(LastPosted(), AllOf(HasSubstr("\n>Shall we?\n>At one."), HasSubstr("\nGladly.")));
}

TEST_F(WriterTest, QuotesASelection) {
  DocRMail* reader = Read(Receive("Lunch", {"One", "Two", "Three"}));
  // In "One", "Two", "Three" with a line end after each, "Two" takes the offsets 4 to 6. The range
  // excludes its end, hence 7.
  reader->view()->SelectRange({4, 7});
  answers = {kAlertFirst};
  RunCommand(command::kReplyByEmail);
  EXPECT_THAT(Shown(), AllOf(HasSubstr(">Two"), Not(HasSubstr("One")), Not(HasSubstr("Three"))));
}

TEST_F(WriterTest, OnlyTheLastOfTwoRepliesFiles) {
  const MessageItem item = Receive("Lunch");
  ASSERT_TRUE(Reply(box(), item) && Reply(box(), item));
  // The other writer about the same original is still open, so FinishPosting doesn't offer to file
  // it and one alert is all there is. The second posting finds no such writer and asks, and the
  // third answer puts the original into the waste basket.
  Post({IDYES});
  EXPECT_EQ(alerts.size(), 1u);
  OnlyWriter();
  Post({IDYES, kAlertThird});
  EXPECT_EQ(Fresh(item).tray(), Tray::kWasteBasket);
}

TEST_F(WriterTest, ClosesOnlyByPostingOrAbandoning) {
  // The columns hold the answer to the closing question, then the numbers of open writers, posted
  // letters and letters in the waste basket. The rows build on each other: after Cancel the same
  // writer is used again, and the 1 in the last column of the third row is the letter abandoned in
  // the second.
  for (const auto& [answer, open, posted, wasted] :
       {std::tuple{int{IDCANCEL}, 1u, 0u, 0u}, {kAlertThird, 0, 0, 1}, {kAlertSecond, 0, 1, 1}}) {
    if (!writer()) WriteNewMail();
    SetWindowText(Control(MailHeaderBar::kTo), "dora@example.org, eve@example.net");
    // With a saved edit in the store, the later count also shows that posting and abandoning drop
    // it, while Cancel keeps it.
    ASSERT_TRUE(writer()->SaveEdit());
    alerts.clear();
    answers = {answer};
    // CanCloseFrame refuses this close whatever the answer is, and posts a message for the two
    // answers that end the letter. The outcome can be seen only after Settle.
    PostMessage(*writer()->frame(), WM_CLOSE, 0, 0);
    Settle();
    EXPECT_THAT(alerts, ElementsAre(HasSubstr("dora@example.org, eve@example.net")));
    EXPECT_EQ(Count<DocWText>(), open);
    EXPECT_EQ(SavedEdits(), open);
    EXPECT_EQ(ItemsIn(Tray::kOutTray).size(), posted);
    EXPECT_EQ(ItemsIn(Tray::kWasteBasket).size(), wasted);
  }
}

TEST_F(WriterTest, KeepsWhatWasTypedIntoARefusedHeaderForm) {
  WriteNewMail();
  PressKey('D', inject::kAlt);
  EXPECT_FALSE(IsEnabled(command::kDisplayRuler));
  TypeText("ben@");
  // An address without a domain is refused with an alert. The form stays open and keeps what was
  // typed, so the user can correct it.
  Press(command::kHeaderFormOk);
  EXPECT_THAT(alerts, ElementsAre(StartsWith("Header edit")));
  EXPECT_EQ(TextOf(MailHeaderForm::kCc), "ben@");
  SetWindowText(Control(MailHeaderForm::kCc), "ben@example.org");
  SetWindowText(Control(MailHeaderForm::kFrom), "boss@example.com");
  Press(MailHeaderForm::kWantsReceipt);
  SetFocus(Control(MailHeaderForm::kFrom));
  // Return in a line of the form accepts it as OK does. The label then counts one recipient in To
  // and one in Cc.
  PressKey(VK_RETURN);
  EXPECT_EQ(TextOf(MailHeaderBar::kToLabel), "&To: (1+1)");

  Press(command::kEditHeader);
  SetWindowText(Control(MailHeaderForm::kOthers), "X-Dropped: yes");
  // Escape closes the form and discards this edit, so the extra header line must not appear in the
  // posting. What was accepted before stays.
  PressKey(VK_ESCAPE);
  EXPECT_FALSE(Control(MailHeaderForm::kOthers));
  Post({IDYES});
  EXPECT_THAT(LastPosted(),
              AllOf(HasSubstr("To: dora@example.org\n"), HasSubstr("Cc: ben@example.org\n"),
                    HasSubstr("Disposition-Notification-To: boss@example.com\n"), Not(HasSubstr("X-Dropped"))));
}

TEST_F(WriterTest, GoesOnInTheSameFieldAfterAnotherProgramOrAMessageBox) {
  WriteNewMail();
  const auto go_and_return = [this](unsigned field) {
    SetFocus(Control(field));
    // MessageBox doesn't return until it is closed, so the key press that closes it has to be
    // arranged beforehand.
    testkit::WhenIdle([] { inject::PressKey(VK_RETURN); });
    MessageBox(GetApp().frame(), "A question", "", MB_OK);
    Settle();
    EXPECT_EQ(GetFocus(), Control(field));
    // No active window stands for a user who has gone to another program. On the return to the
    // frame the focus must be in the same field again.
    SetActiveWindow(0);
    SetActiveWindow(GetApp().frame());
    Settle();
    EXPECT_EQ(GetFocus(), Control(field));
  };
  go_and_return(WriterBar::kSubject);
  Press(command::kEditHeader);
  // The subject is tried a second time because the header form is open now, and the focus could
  // wrongly go there.
  go_and_return(WriterBar::kSubject);
  go_and_return(MailHeaderForm::kReplyTo);
}

TEST_F(WriterTest, AnAddressThatWasMissingIsTypedIntoItsLine) {
  WriteNewMail();
  SetWindowText(Control(MailHeaderBar::kTo), "");
  // CheckBeforePosting objects, and Post moves the focus to the empty line. What is typed next
  // must therefore land in To and not at the start of the text.
  Post({IDOK});
  EXPECT_THAT(alerts, ElementsAre(HasSubstr("This line is empty")));
  TypeText("eve@example.net");
  EXPECT_EQ(TextOf(MailHeaderBar::kTo), "eve@example.net");
  EXPECT_THAT(Shown(), StartsWith("Hello\n"));
}

TEST_F(WriterTest, TakesAddressesFromTheAddressBook) {
  WriteNewMail();
  auto& mail = static_cast<DocWMail&>(*writer());
  // The second answer adds to the recipients already there, the first one replaces them.
  answers = {kAlertSecond, kAlertFirst};
  mail.AddAddresses(
      {.to = {"a@example.org", "b@example.org"}, .cc = {"c@example.org, d@example.org"}, .in_three_lists = true});
  // One old recipient and two new ones make 3. The single Cc string names two people, so 2 follows
  // the plus sign. After the replacement one recipient is left, and the label shows no number.
  EXPECT_EQ(TextOf(MailHeaderBar::kToLabel), "&To: (3+2)");
  mail.AddAddresses({.to = {"e@example.org"}, .in_three_lists = true});
  EXPECT_EQ(TextOf(MailHeaderBar::kToLabel), "&To:");
  EXPECT_THAT(mail.ReadHeader().to, ElementsAre("e@example.org"));
}

TEST_F(WriterTest, AnswersThousandsInLineWithTheirNumber) {
  // The same steps run with different numbers of addresses, and the growth of the time is compared
  // with a limit. Work that grew with the square of the number would exceed it.
  const double growth = testkit::GrowthOfTime(500, [&](std::size_t count) {
    Lines header = HeaderOf("Lunch");
    header.push_back("Reply-To: a0@example.org");
    // The leading space continues the Reply-To line, so thousands of addresses form one header
    // field.
    for (std::size_t i = 1; i < count; ++i) header.push_back(" ,a" + std::to_string(i) + "@example.org");
    ASSERT_TRUE(Reply(box(), ReceiveMessage(header, {"Hello"})));
    EXPECT_EQ(TextOf(MailHeaderBar::kToLabel), "&To: (" + std::to_string(count) + ")");
  });
  EXPECT_LT(growth, testkit::kMostGrowth);
}

TEST_F(WriterTest, MimeFollowsTheRecipientsUntilTheUserChooses) {
  Lines header = HeaderOf("Lunch");
  header.push_back("MIME-Version: 1.0");
  ASSERT_TRUE(Reply(box(), ReceiveMessage(header, {"Hello"})));
  const auto sends_mime_to = [&](const char* address) {
    SetWindowText(Control(MailHeaderBar::kTo), address);
    writer()->CheckMime();
    return writer()->SendsMime();
  };
  // The sender of the original used MIME, so the reply does too. It stops for another recipient
  // and starts again for the first one, whose address is compared without regard to upper and
  // lower case.
  EXPECT_TRUE(writer()->SendsMime());
  EXPECT_FALSE(sends_mime_to("dora@example.org"));
  EXPECT_TRUE(sends_mime_to("CLEO@example.org"));
  // The box was ticked, so this press clears it. From then on the choice is the user's, and the
  // address that switched MIME on before no longer does.
  Press(MailHeaderBar::kMime);
  EXPECT_FALSE(sends_mime_to("cleo@example.org"));

  // The forwarded text itself is encoded here, so MIME is needed whoever gets it.
  header.push_back("Content-Transfer-Encoding: quoted-printable");
  ASSERT_TRUE(Forward(box(), ReceiveMessage(header, {"Caf=E9"}), Forwarding::kQuoted));
  EXPECT_TRUE(sends_mime_to("dora@example.org"));  // who could not read it without MIME
}

TEST_F(WriterTest, FilesAndAccentsTickMimeUntilTheUserChooses) {
  const std::string file = MakeFile("map.bin", "\x81");
  WriteNewMail("Hello");
  EXPECT_FALSE(writer()->SendsMime());
  // The byte A3 is the pound sign in Latin-1. It isn't ASCII, so MIME is ticked while typing.
  TypeText(" for \xA3");
  EXPECT_TRUE(writer()->SendsMime());
  EXPECT_TRUE(IsDlgButtonChecked(GetParent(Control(MailHeaderBar::kMime)), MailHeaderBar::kMime));
  Press(MailHeaderBar::kMime);
  // The user has just cleared the box, and another such character must not tick it again.
  TypeText(" or \xA3");
  EXPECT_FALSE(writer()->SendsMime());
  Press(MailHeaderBar::kMime);
  Post({IDYES});
  EXPECT_THAT(alerts, ElementsAre(HasSubstr("Are you sure")));
  EXPECT_THAT(LastPosted(), HasSubstr("Hello for =A3 or =A3"));

  // A file is enough to tick MIME, without a special character in the text.
  ASSERT_TRUE(OpenNewMail(box(), {.to = {"dora@example.org"}, .file = file}));
  Settle();
  EXPECT_TRUE(writer()->SendsMime());
}

// Nobody can post it, but it must be possible to get rid of it.
TEST_F(WriterTest, AbandonsALetterToTooManyPeople) {
  std::vector<std::string> people;
  for (int i = 0; i < 1300; ++i) people.push_back("person" + std::to_string(i) + "@example.org");
  ASSERT_TRUE(OpenNewMail(box(), {.to = people, .subject = "Plans", .body = {"Look"}}));
  // The posting is refused with an alert that names the number, and the writer stays open.
  Post({});
  EXPECT_THAT(alerts, ElementsAre(HasSubstr("1300")));
  // Abandoning runs the header check silently, so the number of recipients doesn't stop it. The
  // question here is the one from OnAbandon.
  answers = {IDYES};
  RunCommand(command::kAbandon);
  EXPECT_EQ(Count<DocWText>(), 0u);
  EXPECT_EQ(SavedEdits(), 0u);
  ASSERT_EQ(ItemsIn(Tray::kWasteBasket).size(), 1u);
  // The discarded letter can be opened again, and none of the 1300 recipients has been lost.
  ASSERT_TRUE(OpenInWriter(box(), {.item = ItemsIn(Tray::kWasteBasket)[0]}));
  EXPECT_EQ(writer()->ReadHeader().to.size(), people.size());
}

TEST_F(WriterTest, ChangesAndSavesItsSignature) {
  WriteNewMail();
  // Prepares the file dialog to return this path when it opens. It has to be called before the
  // command that opens the dialog.
  const auto choose = [&](const std::string& path) {
    dialogs.file = {[path](FileDialogState& state) {
      state.path = path;
      return DialogEvent::kAccepted;
    }};
  };
  // The file has two dashes without the space behind them. The letter shows the separator with the
  // space, and the saved file has it too, with CR LF at its line ends.
  choose(MakeFile("work.sig", "--\nAnn at work\n"));
  RunCommand(command::kChangeSignature);
  EXPECT_THAT(Shown(), AllOf(HasSubstr("-- \nAnn at work"), Not(HasSubstr("Ann Example"))));
  choose(folder.Path("saved.sig"));
  RunCommand(command::kSaveSignatureAs);
  std::ifstream saved(folder.Path("saved.sig"), std::ios::binary);
  EXPECT_EQ(std::string(std::istreambuf_iterator(saved), {}), "-- \r\nAnn at work\r\n");
}

// The window of the speller brings the letter to the front that it checks, unless that is an icon.
TEST_F(WriterTest, AfterTheSpellerTypingGoesIntoTheLetterInFront) {
  WriteNewMail("Mine ");
  DocWText& other = *writer();
  WriteNewMail("A zorp ");
  DocWText& checked = *writer();
  ASSERT_NE(&other, &checked);
  // The unknown word in the second letter opens the speller, and the posting waits until that is
  // closed.
  RunCommand(command::kPost);
  ASSERT_TRUE(SpellDialog::Current());
  SetActiveWindow(GetApp().frame());
  // As an icon the checked letter isn't brought up when the speller becomes active, so the other
  // one keeps the front.
  checked.frame()->ShowFrame(SW_MINIMIZE);
  SetActiveWindow(*SpellDialog::Current());
  Settle();
  EXPECT_TRUE(other.IsInFront());

  SetActiveWindow(GetApp().frame());
  // The checked letter is opened again and then covered by the other one. This time the speller
  // must bring it up.
  checked.BringToFront();
  other.BringToFront();
  other.view()->SetFocus();
  Settle();
  SetActiveWindow(*SpellDialog::Current());
  Settle();
  // Closing the speller lets the waiting posting go on to its confirmation, so the answer must be
  // ready by then. No leaves the letter open and in front, and the typing that follows must go
  // into it.
  answers = {IDNO};
  SpellDialog::Current()->SendMessage(WM_CLOSE);
  Settle();
  SetActiveWindow(GetApp().frame());
  Settle();
  EXPECT_TRUE(checked.IsInFront());
  TypeText("yes");
  EXPECT_THAT(checked.text().GetString({0, checked.text().size()}), HasSubstr("yes"));
}

// Its header form comes back when the spelling is done, and must not take what is meant for another letter.
TEST_F(WriterTest, ALetterThatWasLeftBesideTheSpellerShowsBeforeItsPostIsAskedAbout) {
  WriteNewMail("Mine ");
  DocWText& other = *writer();
  // The letter is left in two ways, as an icon and behind another window. In both it must be in
  // front by the time the question appears.
  for (const bool is_icon : {true, false}) {
    SCOPED_TRACE(is_icon);
    WriteNewMail("A zorp ");
    DocWText& letter = *writer();
    Press(command::kEditHeader);
    RunCommand(command::kPost);
    ASSERT_TRUE(SpellDialog::Current());
    SetActiveWindow(GetApp().frame());
    if (is_icon)
      letter.frame()->ShowFrame(SW_MINIMIZE);
    else
      other.BringToFront();
    Settle();
    alerts.clear();
    answers = {IDNO};
    // Checked during the question, as afterwards it would be too late to see which letter the user
    // had in view.
    while_asked = [&] { EXPECT_TRUE(letter.IsInFront()); };
    SpellDialog::Current()->SendMessage(WM_CLOSE);
    Settle();
    // The check refers to the letter of this round and must not run in the next one.
    while_asked = {};
    EXPECT_THAT(alerts, testing::SizeIs(1));
    SetActiveWindow(GetApp().frame());
    Settle();
    // The form was open before the posting, so it covers the text again. The focus must be on
    // something visible inside this letter, or keys would go nowhere or into hidden text.
    EXPECT_FALSE(IsWindowVisible(*letter.view()));
    EXPECT_TRUE(IsChild(*letter.frame(), GetFocus()) && IsWindowVisible(GetFocus()));
    Press(command::kHeaderFormOk);
    EXPECT_EQ(GetFocus(), letter.view()->m_hWnd);
    letter.frame()->ShowFrame(SW_MINIMIZE);
    Settle();
  }
}

TEST_F(WriterTest, AnIconOpensBeforeItsPostOrItsEndIsAskedAbout) {
  WriteNewMail();
  DocWText& letter = *writer();
  for (const unsigned command : {command::kPost, command::kAbandon}) {
    letter.frame()->ShowFrame(SW_MINIMIZE);
    Settle();
    while (ActiveDocument() != &letter) PressKey(VK_F6, MK_CONTROL);
    // Ctrl+F6 has made the icon the active document without opening it. Opening it is left to the
    // command that follows.
    ASSERT_TRUE(letter.IsFrameMinimized());
    alerts.clear();
    while_asked = [&] { EXPECT_TRUE(letter.IsInFront()); };
    // No keeps the letter, so the second round can use it for the other command.
    answers = {IDNO};
    RunCommand(command);
    while_asked = {};
    EXPECT_THAT(alerts, testing::SizeIs(1));
  }
}

// Its header may have the keyboard, or its header form, and the text may never have had it.
TEST_F(WriterTest, ReplaceAllChangesTheLetterInFront) {
  // Each way opens a second letter with the same word and leaves one of the two in front with the
  // dialog open. The keyboard was last in the subject, in the header form, or, in the third way,
  // not yet in the new letter's text.
  const std::function<void()> ways_to_front[] = {
      [&] {
        DocWText& left_in_subject = *writer();
        SetFocus(Control(WriterBar::kSubject));
        Settle();
        WriteNewMail("Anna");
        RunCommand(ID_EDIT_REPLACE);
        SetActiveWindow(GetApp().main_window());
        left_in_subject.BringToFront();
      },
      [&] {
        DocWText& left_in_form = *writer();
        Press(command::kEditHeader);
        WriteNewMail("Anna");
        RunCommand(ID_EDIT_REPLACE);
        SetActiveWindow(GetApp().main_window());
        left_in_form.BringToFront();
      },
      [&] {
        RunCommand(ID_EDIT_REPLACE);
        SetActiveWindow(GetApp().main_window());
        ASSERT_TRUE(OpenNewMail(box(), {.subject = "Plans", .body = {"Anna"}}));
      }};
  for (const std::function<void()>& bring_to_front : ways_to_front) {
    // The difference of the addresses is the index of the way, 0 to 2, and names it when a check
    // fails.
    SCOPED_TRACE(&bring_to_front - ways_to_front);
    WriteNewMail("Anna");
    bring_to_front();
    Settle();
    const HWND dialog = GetApp().frame().find_dialog()->window();
    SetWindowText(GetDlgItem(dialog, FIND_TEXT), "Anna");
    SetWindowText(GetDlgItem(dialog, REPLACE_TEXT), "Berta");
    SetActiveWindow(dialog);
    SendMessage(GetDlgItem(dialog, FIND_REPLACE_ALL), BM_CLICK);
    Settle();
    // Both letters began with the same word, so a replacement in the wrong one shows as well as
    // one that is missing.
    for (const DocWText* letter : GetApp().Documents<DocWText>())
      EXPECT_THAT(letter->text().ExportText(), StartsWith(letter->IsInFront() ? "Berta" : "Anna"));
    // Abandoning this way skips the question that OnAbandon asks. The next round must begin
    // without writers, as it checks every one that is open.
    while (writer()) {
      writer()->PostOrAbandon(PostAction::kAbandon);
      Settle();
    }
  }
}

// ---- Stored messages

TEST_F(WriterTest, ForwardsAsAPartOrAsItIs) {
  const MessageItem item = Receive("Lunch", {"Shall we?"});
  ASSERT_TRUE(Forward(box(), item, Forwarding::kUnaltered));
  EXPECT_TRUE(writer()->text().settings().read_only);
  SetWindowText(Control(MailHeaderBar::kTo), "dora@example.org");
  // The unchanged forwarding must survive the restart. LoadComposeState keeps this type, and the
  // Resent-To line and the old Message-ID below show that it did.
  ASSERT_TRUE(Restart());
  OnlyWriter();
  Post({IDYES, kAlertSecond});
  EXPECT_THAT(LastPosted(), AllOf(HasSubstr("Resent-To: dora@example.org\n"),
                                  HasSubstr("Message-ID: <1@example.org>\n"), testing::EndsWith("\n\nShall we?\n")));

  MessageItem again(GetApp().mail());
  ASSERT_EQ(GetApp().mail().ReadItem(item.message, item.recipient, again), store::Found::kFound);
  ASSERT_TRUE(Forward(box(), again, Forwarding::kQuoted, true));
  SetWindowText(Control(MailHeaderBar::kTo), "dora@example.org");
  Post({IDYES});
  EXPECT_THAT(LastPosted(),
              AllOf(HasSubstr("Forwarded message follows"), HasSubstr("Shall we?"), Not(HasSubstr("Resent-"))));
  EXPECT_EQ(Fresh(again).tray(), Tray::kFiled);
}

TEST_F(WriterTest, WhatWasSentOnKeepsItsAuthorsWords) {
  ASSERT_TRUE(Forward(box(), Receive("Lunch", {"Shall we?"}), Forwarding::kUnaltered));
  SetWindowText(Control(MailHeaderBar::kTo), "dora@example.org");
  Post({IDYES});
  const MessageItem sent = ItemsIn(Tray::kOutTray).at(0);
  // The one recipient now counts as served, so the message isn't waiting for anybody when it is
  // opened again.
  Reach(sent, 0);  // Then only the message itself is left.

  answers = {kAlertFirst};
  MessageItem left = Fresh(sent);
  ASSERT_TRUE(OpenInWriter(box(), {.item = left}));
  Settle();
  // Opening it again must not turn the forwarded letter into one that can be edited. It goes out
  // with the author's Message-ID once more.
  EXPECT_TRUE(writer()->text().settings().read_only);
  SetWindowText(Control(MailHeaderBar::kTo), "fay@example.org");
  Post({IDYES});
  EXPECT_THAT(LastPosted(), AllOf(HasSubstr("Resent-To: fay@example.org\n"), HasSubstr("Message-ID: <1@example.org>\n"),
                                  testing::EndsWith("\n\nShall we?\n")));
}

// Its recipients could do nothing with it.
TEST_F(WriterTest, AsksBeforeOneSectionIsForwardedWithoutTheOthers) {
  const MessageItem section = ReceiveMessage({"From: ben@example.org", "To: ann@example.com", "Subject: Map [1/2]",
                                              "Content-Type: message/partial; id=map; number=1; total=2"},
                                             {"Subject: Map", "", "one"});
  for (const Forwarding how : {Forwarding::kQuoted, Forwarding::kUnaltered})
    for (const int answer : {IDCANCEL, IDOK}) {
      // Both kinds of forwarding ask the same question for section 1 of 2. Cancel makes Forward
      // return false, and OK lets it go on.
      alerts.clear();
      answers = {answer};
      EXPECT_EQ(Forward(box(), section, how), answer == IDOK);
      EXPECT_THAT(alerts, ElementsAre(HasSubstr("This is a portion of a larger message")));
    }
}

TEST_F(WriterTest, WarnsBeforeAForwardedMessageIsSentInACodeThatNothingExplains) {
  WriteNewMail();
  // A choice of the user's, so the later check before posting doesn't switch MIME on because of
  // the inserted message.
  static_cast<DocWMail*>(writer())->ChooseMime(false);
  const std::string copied = "Subject: Lunch\r\nContent-Transfer-Encoding: quoted-printable\r\n\r\nCaf=E9\r\n";
  writer()->text().InsertObject(GetObjectFactory().MakeItems(writer()->text(), {copied, 1, 0}, false));
  // Post looks at the inserted objects before it runs the posting, so the MIME notice comes first.
  // OK closes it, and No then stops the posting.
  Post({IDOK, IDNO});
  EXPECT_THAT(alerts, ElementsAre(HasSubstr("should be posted using MIME"), HasSubstr("Are you sure")));
}

TEST_F(WriterTest, EditsAPostedMessageAsItWasWritten) {
  ASSERT_TRUE(OpenNewMail(box(), {.to = {"dora@example.org"},
                                  .bcc = {"eve@example.net"},
                                  .subject = "Plans",
                                  .body = {"Look"},
                                  .file = MakeFile("map.bin", std::string(200'000, '\x81'))}));
  const std::string written = Shown();
  Post({kAlertFirst, IDYES});
  const std::vector<MessageItem> sections = ItemsIn(Tray::kOutTray);
  ASSERT_EQ(sections.size(), 5u);
  EXPECT_EQ(sections[0].GetSubject(), "Plans [1/5]");

  // The third of five sections stands for the whole letter here. Taking it back must remove all
  // five from the out tray and bring back one text, the subject without its section number, and
  // the blind copy.
  OutTrayDoc()->ReEdit(sections[2]);
  Settle();
  ASSERT_TRUE(writer());
  EXPECT_THAT(ItemsIn(Tray::kOutTray), IsEmpty());
  EXPECT_EQ(SavedEdits(), 1u);
  EXPECT_EQ(Shown(), written);
  EXPECT_EQ(writer()->ReadHeader().subject, "Plans");
  EXPECT_THAT(writer()->header().bcc, ElementsAre("eve@example.net"));
}

TEST_F(WriterTest, EditsNoPagesOfAnotherLetterAlong) {
  // Two letters of the same length and with the same subject are posted, three sections each.
  for (const char* recipient : {"dora@example.org", "bank@example.org"}) {
    const Lines pages(2400, "For " + std::string(recipient) + " alone, and for nobody else in the world");
    ASSERT_TRUE(OpenNewMail(box(), {.to = {recipient}, .subject = "Plan", .body = pages}));
    Post({kAlertFirst, IDYES});
  }
  const std::vector<MessageItem> sections = ItemsIn(Tray::kOutTray);
  ASSERT_EQ(sections.size(), 6u);
  // This deletes the last section of the first letter and the first two of the second. What
  // remains are parts 1 and 2 of one letter and part 3 of the other, which by subject and number
  // would fit together. Opening the last must not take in the first two.
  for (const int deleted : {2, 3, 4}) {
    const MessageItem& section = sections[std::size_t(deleted)];
    ASSERT_EQ(GetApp().mail().MoveItem({section.message, section.recipient, Tray::kOutTray, GetApp().seat()},
                                       {Tray::kWasteBasket}),
              items::OfflineMailBase::MoveResult::kMoved);
  }
  MessageItem left = sections[5];
  ASSERT_TRUE(OpenInWriter(box(), {.item = left}));
  Settle();
  EXPECT_THAT(Shown(), AllOf(HasSubstr("bank@example.org"), Not(HasSubstr("dora@example.org"))));
}

TEST_F(WriterTest, ForwardsWhatAnotherUserHasSentInTheUsersOwnName) {
  ASSERT_TRUE(OpenNewMail(
      box(), {.to = {"dora@example.org"}, .bcc = {"eve@example.net"}, .subject = "Plans", .body = {"Look"}}));
  Post({IDYES});
  MessageItem sent = ItemsIn(Tray::kOutTray).at(0);
  ASSERT_EQ(GetApp().mail().FindStoredCopy(sent.message), store::Found::kFound);
  // Raises the seat number so that the message seems to be another user's. Its stored copy exists,
  // but mustn't be opened as the user's own letter: the recipients start empty, and the blind copy
  // doesn't appear in the forwarded text.
  ++sent.seat;
  ASSERT_TRUE(OpenInWriter(box(), {.item = sent}));
  Settle();
  EXPECT_THAT(writer()->ReadHeader().to, IsEmpty());
  SetWindowText(Control(MailHeaderBar::kTo), "fay@example.org");
  Post({IDYES});
  EXPECT_THAT(LastPosted(), AllOf(HasSubstr("To: fay@example.org\n"), HasSubstr("Forwarded message follows"),
                                  HasSubstr("Look"), Not(HasSubstr("eve@example.net"))));
}

TEST_F(WriterTest, AsksWhatBecomesOfAMessageThatHadReachedSomebody) {
  ASSERT_TRUE(
      OpenNewMail(box(), {.to = {"dora@example.org", "eve@example.net"}, .subject = "Plans", .body = {"Look"}}));
  Post({IDYES});
  const MessageItem sent = ItemsIn(Tray::kOutTray).at(0);
  Reach(sent, 0);

  answers = {kAlertSecond};  // Only those who haven't got it.
  OutTrayDoc()->ReEdit(Fresh(sent));
  Settle();
  ASSERT_TRUE(writer());
  // Yes confirms the posting. The second answer is for the question about the old message, which
  // then goes to the waste basket.
  Post({IDYES, kAlertSecond});
  EXPECT_THAT(alerts, ElementsAre(testing::_, HasSubstr("reposted successfully")));
  EXPECT_EQ(Fresh(sent).tray(), Tray::kWasteBasket);
}

// The program may end while the question stands, and the online program goes on sending.
TEST_F(WriterTest, AMessageIsSentUntilItsWriterIsOpenAndSaved) {
  ASSERT_TRUE(OpenNewMail(
      box(), {.to = {"dora@example.org", "eve@example.net", "fay@example.org"}, .subject = "Plans", .body = {"Look"}}));
  Post({IDYES});
  const MessageItem sent = ItemsIn(Tray::kOutTray).at(0);
  Reach(sent, 0);
  alerts.clear();
  answers = {kAlertSecond, kAlertSecond};
  // Runs in both questions. While one stands the message is still in the out tray and nothing is
  // saved, so an end of the program would lose nothing. The second recipient is served during the
  // first question, so the count goes from 1 to 2 of 3 and the user is asked again. Serving the
  // same one again changes no count, and the asking ends.
  while_asked = [&] {
    EXPECT_EQ(ItemsIn(Tray::kOutTray).size(), 1u);
    EXPECT_EQ(SavedEdits(), 0u);
    Reach(sent, 1);
  };
  OutTrayDoc()->ReEdit(Fresh(sent));
  Settle();
  while_asked = {};
  EXPECT_THAT(alerts, ElementsAre(HasSubstr("1 of 3"), HasSubstr("2 of 3")));
  EXPECT_THAT(ItemsIn(Tray::kOutTray), IsEmpty());
  EXPECT_EQ(SavedEdits(), 1u);
  EXPECT_THAT(OnlyWriter().ReadHeader().to, ElementsAre("fay@example.org"));
}

// Its recipients would get the old one, too.
TEST_F(WriterTest, AWaitingMessageIsTakenBackWhereverItIsEditedAgain) {
  // The waiting message is opened once from the list and once with the forward command in a
  // reader. Either way it must leave the out tray.
  for (const bool is_read : {false, true}) {
    ASSERT_TRUE(OpenNewMail(box(), {.to = {"dora@example.org"}, .subject = "Plans", .body = {"Look"}}));
    Post({IDYES});
    const MessageItem sent = ItemsIn(Tray::kOutTray).at(0);
    DocTray& list = *OpenMailroomView();
    if (is_read) {
      ASSERT_TRUE(OpenInReader(list, sent));
      Settle();
      RunCommand(command::kForwardMessage);
    } else {
      list.ReEdit(sent);
    }
    Settle();
    EXPECT_THAT(ItemsIn(Tray::kOutTray), IsEmpty());
    // Abandoned directly, without the question, so that the next round starts with no writer.
    OnlyWriter().PostOrAbandon(PostAction::kAbandon);
    Settle();
  }
}

TEST_F(WriterTest, AMessageIsStillSentIfItsWriterCannotBeSaved) {
  ASSERT_TRUE(OpenNewMail(box(), {.to = {"dora@example.org"}, .subject = "Plans", .body = {"Look"}}));
  Post({IDYES});
  const MessageItem sent = ItemsIn(Tray::kOutTray).at(0);
  alerts.clear();
  // The alert about the full disk may come up only once the new writer is gone. An open one could
  // be saved later, and the message would then exist twice.
  while_asked = [] { EXPECT_EQ(Count<DocWText>(), 0u) << "It would be saved at the end of the session."; };
  {
    // The disk counts as full only inside this block, so the checks below run under normal
    // conditions.
    const FullDisk full(0);
    OutTrayDoc()->ReEdit(sent);
    Settle();
  }
  while_asked = {};
  EXPECT_THAT(alerts, ElementsAre(HasSubstr("disk is full")));
  EXPECT_EQ(Count<DocWText>(), 0u);
  EXPECT_EQ(ItemsIn(Tray::kOutTray).size(), 1u);
  EXPECT_EQ(SavedEdits(), 0u);
}

TEST_F(WriterTest, WhoHasGotOnlySomeSectionsGetsAllOfThemAgain) {
  for (const bool has_all : {false, true}) {
    ASSERT_TRUE(OpenNewMail(box(), {.to = {"dora@example.org", "eve@example.net"},
                                    .subject = "Plans",
                                    .file = MakeFile("map.bin", std::string(200'000, '\x81'))}));
    Post({kAlertFirst, IDYES});
    const std::vector<MessageItem> sections = ItemsIn(Tray::kOutTray);
    ASSERT_EQ(sections.size(), 5u);
    // In the second round the first recipient has all five sections, in the first round just one
    // of them.
    for (const MessageItem& section : sections)
      if (has_all || section.message == sections[0].message) Reach(section, 0);
    alerts.clear();
    answers = {kAlertSecond};
    OutTrayDoc()->ReEdit(Fresh(sections[0]));
    Settle();
    // Somebody with one section of five can't put the letter together and still counts as not
    // served. So there is no question in that round and both recipients stay. With all five
    // received the user is asked, and the answer leaves one.
    EXPECT_EQ(alerts.size(), has_all ? 1u : 0u);
    EXPECT_EQ(OnlyWriter().ReadHeader().to.size(), has_all ? 1u : 2u);
    EXPECT_THAT(ItemsIn(Tray::kOutTray), IsEmpty());
    writer()->PostOrAbandon(PostAction::kAbandon);
    Settle();
  }
}

TEST_F(WriterTest, ForwardsAnArticleOfTheUsersOwnByMail) {
  ASSERT_TRUE(OpenNewArticle(box(), "sample.talk"));
  SetWindowText(Control(WriterBar::kSubject), "Plans");
  Post({kAlertSecond, IDYES});
  const MessageItem article = ItemsIn(Tray::kOutTray).at(0);
  // The article is forwarded once while it waits and once after it was filed. A mail about it is a
  // new message, so the article stays in its tray both times.
  for (const Tray tray : {Tray::kOutTray, Tray::kFiled}) {
    if (tray != Tray::kOutTray) {
      ASSERT_EQ(GetApp().mail().MoveItem({article.message, article.recipient, Tray::kOutTray, GetApp().seat()},
                                         {.tray = tray}),
                store::MailBase::MoveResult::kMoved);
    }
    // The article was moved directly in the store, so the lists have to be told before it is
    // opened from one.
    NotifyAllTrays();
    ASSERT_TRUE(OpenInReader(static_cast<DocTray&>(*FindDocument("Mailroom view")), Fresh(article)));
    Settle();
    PressKey('W', MK_CONTROL);
    ASSERT_TRUE(writer());
    EXPECT_FALSE(writer()->is_news());
    EXPECT_EQ(Fresh(article).tray(), tray);
    writer()->PostOrAbandon(PostAction::kAbandon);
    Settle();
  }
}

TEST_F(WriterTest, PostsWhatOtherProgramsRead) {
  std::string bytes;
  // As 7 and 256 have no common factor, the first 256 bytes already contain each possible value
  // once, control characters and line ends among them.
  for (int at = 0; at < 5000; ++at) bytes += char(at * 7);
  const std::string file = MakeFile("map.bin", bytes), posted = folder.Path("posted");
  const std::string by_python =
      "python3 -c 'import email, sys; message = email.message_from_binary_file(sys.stdin.buffer); "
      "part = [part for part in message.walk() if part.get_filename()][0]; "
      "sys.stdout.buffer.write(part.get_payload(decode=True))'";
  // The MIME posting is read by Python's mail parser and the plain one by uudecode, so the
  // encoding isn't judged by the program's own decoder. Both tools must be installed.
  for (const auto& [is_mime, decoder] : {std::pair{true, by_python}, {false, "uudecode -o -"}}) {
    ASSERT_TRUE(
        OpenNewMail(box(), {.to = {"dora@example.org"}, .subject = "Map", .body = {"See this."}, .file = file}));
    static_cast<DocWMail*>(writer())->ChooseMime(is_mime);
    Post({IDYES, IDYES});
    MakeFile("posted", LastPosted());
    // The pipeline returns the result of cmp, which is 0 if the decoded bytes equal the file.
    EXPECT_EQ(std::system((decoder + " <" + posted + " | cmp - " + file).c_str()), 0) << decoder;
  }
}

TEST_F(WriterTest, PostsAndCancelsAnArticle) {
  ASSERT_TRUE(OpenNewArticle(box(), "misc.test"));
  Settle();
  TypeText("Test");
  PressKey(VK_TAB);
  PressKey(VK_TAB);
  TypeText("Hello");
  Post({kAlertSecond, IDYES});  // The group is unknown.
  EXPECT_THAT(LastPosted(),
              AllOf(HasSubstr("Newsgroups: misc.test\n"), HasSubstr("Subject: Test\n"), HasSubstr("Lines: ")));

  MessageItem foreign = Receive("Not mine");
  alerts.clear();
  // Somebody else's article is refused with an alert, and no writer opens.
  EXPECT_FALSE(CancelArticle(box(), {.item = foreign}));
  EXPECT_THAT(alerts, ElementsAre("Cancel article: You may only cancel your own articles"));
  MessageItem own = ItemsIn(Tray::kOutTray).at(0);
  ASSERT_TRUE(CancelArticle(box(), {.item = own}));
  // The header of a cancel message has to match the article, so neither the form nor the subject
  // can be edited.
  EXPECT_FALSE(IsEnabled(command::kEditHeader));
  EXPECT_TRUE(GetWindowStyle(Control(WriterBar::kSubject)) & ES_READONLY);
  Post({kAlertSecond, IDYES});
  EXPECT_THAT(LastPosted(), HasSubstr("Control: cancel " + own.GetMessageId().value()));
}

// A stranger's name, given up once it was seen, must not stand there the next time that somebody is looked up.
TEST_F(WriterTest, OnlyWhomOneWritesToComesIntoTheAddressBook) {
  for (const auto& [action, to] :
       {std::pair(PostAction::kAbandon, "eve@example.net"), std::pair(PostAction::kPostUnasked, "cleo@example.net")}) {
    ASSERT_TRUE(OpenNewMail(box(), {.to = {to}, .subject = "Plans", .body = {"Hello"}}));
    writer()->PostOrAbandon(action);
    Settle();
    message::MessageHeader header;
    header.ParseHeaders(std::vector{std::string("To: ") + to});
    // This lookup must not add anybody itself, or it would find the person it has just learned.
    const auto known = GetApp().installation().addresses->ExpandRecipients(header, store::AddressBook::Learn::kNobody);
    EXPECT_EQ(known.value().size(), action == PostAction::kPostUnasked ? 1u : 0u) << to;
  }
}

// ---- Unsent edits

TEST(AutoSaveRules, WaitTheLongerTheLessThereIsToLose) {
  // The columns are idle time, number of changes, waiting time and whether a save is due. With 300
  // changes it is due almost at once, even while somebody types, but 200 still wait for a pause.
  // After a pause 100 changes go at 600, 50 still wait at 29'000, and a single one goes by 31'000.
  // Without changes nothing is due.
  for (const auto& [idle, changes, waiting, is_due] : {std::tuple{10u, 300u, 100u, true},
                                                       {10, 200, 60'000, false},
                                                       {600, 100, 600, true},
                                                       {600, 50, 29'000, false},
                                                       {600, 1, 31'000, true},
                                                       {99'000, 0, 99'000, false}})
    EXPECT_EQ(IsSaveDue(idle, changes, waiting), is_due) << idle << " " << changes << " " << waiting;
}

// They go on reading mail, and never pause for long.
TEST_F(WriterTest, SavesWhatTheUserHasLeftStanding) {
  const DWORD now = GetTickCount();
  AutoSave saver;
  WriteNewMail();
  // The time is passed in, so the test needn't wait. After six seconds the few changes are not yet
  // due. At 45 seconds both letters are, though the user has left one of them for the other.
  saver.Run(600, now + 6'000);
  EXPECT_EQ(SavedEdits(), 0u);
  WriteNewMail("Another");
  saver.Run(600, now + 45'000);
  EXPECT_EQ(SavedEdits(), 2u);
  SetWindowText(Control(MailHeaderBar::kTo), "eve@example.net");
  // The new change has waited about a second since the last save, so it stays unsaved until the
  // later run. The number of saved edits remains 2, because SaveEdit reuses the record.
  saver.Run(600, now + 46'000);
  EXPECT_NE(writer()->UnsavedChanges(), 0u);
  saver.Run(600, now + 100'000);
  EXPECT_EQ(writer()->UnsavedChanges(), 0u);
  EXPECT_EQ(SavedEdits(), 2u);
}

TEST_F(WriterTest, IsSavedWhileADialogIsOpen) {
  WriteNewMail(std::string(100, 'x'));
  // The dialog blocks RunCommand, so the waiting happens inside its message loop. Escape is sent
  // only after something was saved; without automatic saving the test wouldn't end.
  testkit::WhenIdle([&] {
    while (SavedEdits() == 0) testkit::WaitUntilIdle();
    inject::PressKey(VK_ESCAPE);
  });
  RunCommand(ID_APP_ABOUT);
  EXPECT_EQ(writer()->UnsavedChanges(), 0u);
}

TEST_F(WriterTest, ComesBackInTheNextSession) {
  const MessageItem item = Receive("Lunch", {"Shall we?"});
  ASSERT_TRUE(Reply(box(), item));
  Settle();
  TypeText("Gladly. ");
  writer()->view()->InsertFile(MakeFile("map.bin", "\x01\x02\x03"));
  Press(command::kEditHeader);
  // Nobody has pressed OK, and the address must be kept all the same.
  TypeText("ben@example.org");  // The form is still open.
  const std::string written = Shown();
  ASSERT_TRUE(OpenNewArticle(box(), "misc.a"));
  SetWindowText(Control(NewsHeaderBar::kNewsgroups), "misc.b");

  // The second restart restores a letter that was itself saved by a restored writer, so anything
  // lost in one pass shows.
  ASSERT_TRUE(Restart() && Restart());
  EXPECT_THAT(alerts, IsEmpty());
  const std::vector<DocWText*> writers = GetApp().Documents<DocWText>();
  ASSERT_EQ(writers.size(), 2u);
  EXPECT_EQ(writers[1]->ReadHeader().newsgroups, "misc.b");
  OnlyWriter();
  EXPECT_EQ(Shown(), written);
  // The second answer is for the question about filing the original, which can be asked only if
  // the link to that message was restored.
  Post({IDYES, kAlertFirst});
  EXPECT_THAT(alerts.back(), HasSubstr("Your reply has been posted successfully."));
  EXPECT_THAT(LastPosted(),
              AllOf(HasSubstr("Subject: Re: Lunch\n"), HasSubstr("Cc: ben@example.org\n"), HasSubstr("map.bin")));
  // The article is still unsent, so its record stays. The posted reply has dropped its own.
  EXPECT_EQ(SavedEdits(), 1u);
}

TEST_F(WriterTest, ALetterThatWaitedGoesOutUnderTodaysAddress) {
  WriteNewMail();
  ASSERT_TRUE(Restart());
  store::AdminEntry ann;
  ASSERT_EQ(GetApp().installation().admin->ReadEntry(1, ann), store::Found::kFound);
  // The letter was saved with the old address, and nobody has edited its From field. It therefore
  // counts as coming from the settings and follows them.
  ann.name = "annie";
  ASSERT_TRUE(StoreUser(ann, {}));
  OnlyWriter();
  // One more pass through the store, to see that the new address is saved and not replaced by the
  // old one.
  ASSERT_TRUE(Restart());
  OnlyWriter();
  Post({IDYES});
  EXPECT_THAT(LastPosted(), HasSubstr("From: Ann Example <annie@example.com>\n"));
}

TEST_F(WriterTest, ALetterOfAWorkgroupFollowsItsWriterOutOfIt) {
  store::AdminEntry parents;
  parents.number = store::kFirstWorkgroup;
  parents.name = "parents";
  const auto store_members = [&](const store::Seats& members) {
    parents.ids = members;
    ASSERT_TRUE(GetApp().installation().admin->WriteWorkgroup(parents));
    RefreshSeatTables();
  };
  // User 1 is the only member, and the workgroup is the default owner, so the new letter belongs
  // to it. After the list is emptied the open letter must pass to the user, and the combo box must
  // show that.
  store_members({1});
  box().identity().default_owner = parents.number;
  WriteNewMail();
  EXPECT_EQ(writer()->ownership().owner, parents.number);
  store_members({});
  EXPECT_EQ(writer()->ownership().owner, 1);
  EXPECT_EQ(TextOf(OwnerTagsBar::kOwnerCombo), "ann");
  Post({IDYES});
  EXPECT_EQ(Count<DocWText>(), 0u);
}

// Somebody else removes the workgroup, and this program hears of it a minute later.
TEST_F(WriterTest, ALetterIsNotPostedForAWorkgroupThatIsGone) {
  const store::AdminEntry parents = MakeWorkgroup("parents");
  box().identity().default_owner = parents.number;
  WriteNewMail();
  ASSERT_EQ(writer()->ownership().owner, parents.number);
  // The seat tables are not refreshed here, so the writer still holds the deleted workgroup as its
  // owner. The posting has to find that out itself and gives the message to user 1.
  ASSERT_TRUE(GetApp().installation().admin->DeleteEntry(parents.number));
  Post({IDYES});
  EXPECT_EQ(ItemsIn(Tray::kOutTray).at(0).access_seat, 1);
}

// The editor asks in the midst of a key press, and goes on with its text once the question has gone.
TEST_F(WriterTest, OutlivesAQuestionThatTheSessionsEndCloses) {
  ASSERT_TRUE(Reply(box(), Receive("Lunch", {"Shall we?"})));
  // These keys put the caret inside a line that the reply has quoted, where typing makes the
  // editor ask.
  PressKey(VK_HOME, MK_CONTROL);
  PressKey(VK_DOWN);
  PressKey(VK_END);
  PressKey(VK_LEFT);
  // Without an answerer the alert really opens and waits. The idle function then runs inside its
  // message loop, while the key press is still being handled.
  uikit::SetAlertAnswerer(nullptr);
  bool is_asked = false;
  testkit::WhenIdle([&] {
    FrameOff& frame = GetApp().frame();
    // A disabled frame shows that a modal question is standing, so the test can't pass without
    // one.
    is_asked = !frame.IsWindowEnabled();
    frame.SendMessage(WM_QUERYENDSESSION);
    frame.SendMessage(WM_ENDSESSION, true);
    PostQuitMessage(0);
  });
  TypeText("x");
  EXPECT_TRUE(is_asked);
  EXPECT_EQ(SavedEdits(), 1u);
}

// Nobody answers the question after "Post" before the session ends.
TEST_F(WriterTest, IsSavedWithAllOthersThoughPostingAsksSomething) {
  WriteNewMail("First");
  WriteNewMail("Second");
  TypeText(" letter");
  uikit::SetAlertAnswerer(nullptr);
  bool is_asked = false;
  testkit::WhenIdle([&] {
    FrameOff& frame = GetApp().frame();
    is_asked = !frame.IsWindowEnabled();
    // The quit message is posted before the session messages here, so the question is already on
    // its way out when the letters are to be saved.
    PostQuitMessage(0);
    frame.SendMessage(WM_QUERYENDSESSION);
    frame.SendMessage(WM_ENDSESSION, true);
  });
  // PostOrAbandon saves the letter before it asks, because UnsavedChanges gives 0 during the
  // posting. The last word typed must therefore be there after the restart.
  RunCommand(command::kPost);
  EXPECT_TRUE(is_asked);
  ASSERT_TRUE(Restart());
  Lines kept;
  for (DocWText* open : GetApp().Documents<DocWText>()) kept.push_back(open->text().ExportText());
  EXPECT_THAT(kept, testing::UnorderedElementsAre(StartsWith("First"), StartsWith("Second letter")));
  EXPECT_THAT(ItemsIn(Tray::kOutTray), IsEmpty());
}

TEST_F(WriterTest, GetsWhatWasTypedWhileTheLastOneWasPutAway) {
  WriteNewMail();
  answers = {IDYES};
  // The command is only posted, and the keys are queued behind it before it runs. They must wait
  // until the old letter has gone and then open and fill the new one.
  PostMessage(GetApp().main_window(), WM_COMMAND, command::kAbandon);
  inject::PressKey('E', MK_CONTROL);
  inject::TypeText("eve@example.org");
  Settle();
  ASSERT_TRUE(writer());
  EXPECT_THAT(writer()->ReadHeader().GetTo(), ElementsAre("eve@example.org"));
}

TEST_F(WriterTest, SavesTheOthersWhenOneDoesNotFitOnTheDisk) {
  WriteNewMail();
  InsertWhatFillsTheDisk();
  WriteNewMail("short");
  const FullDisk full;
  // The large letter can't be stored, but the short one still fits. A failure with one writer must
  // not end the run for the others.
  AutoSave().Run(600, GetTickCount() + 31'000);
  EXPECT_EQ(SavedEdits(), 1u);
}

TEST_F(WriterTest, StaysOpenWhileTheDiskIsFull) {
  WriteNewMail();
  // Leaves an older edit in the store. The attempts that fail later must not remove it.
  ASSERT_TRUE(writer()->SaveEdit());
  InsertWhatFillsTheDisk();
  const std::string written = Shown();
  {
    const FullDisk full;
    AutoSave saver;
    const DWORD later = GetTickCount() + 31'000;
    // A pause of 600 is too short to disturb the user, so this failure shows no alert. The longer
    // pauses below report it once between them.
    saver.Run(600, later);
    EXPECT_THAT(alerts, IsEmpty()) << "while somebody types";
    for (const DWORD pause : {later + 2'000, later + 4'000, later + 6'000}) saver.Run(2'000, pause);
    EXPECT_EQ(alerts.size(), 1u) << "not at every pause";
    ASSERT_FALSE(Exit());
    EXPECT_THAT(alerts.back(), HasSubstr("\"Plans\" could not be saved"));
    EXPECT_EQ(SavedEdits(), 1u);
    // The edit can't be saved, so PostOrAbandon gives up before it makes the text read-only. The
    // letter stays open and can be edited.
    Post({});
    EXPECT_THAT(alerts.back(), HasSubstr("Failed to post."));
    ASSERT_TRUE(writer());
    EXPECT_FALSE(writer()->text().settings().read_only);
  }
  // There is room again, so the restart can save the letter with all that it contains.
  ASSERT_TRUE(Restart());
  OnlyWriter();
  EXPECT_EQ(Shown(), written);
  EXPECT_THAT(ItemsIn(Tray::kOutTray), IsEmpty());
}

TEST_F(WriterTest, KeepsTheSpellingChoicesOfItsBoxAndItsOwn) {
  box().identity().spelling.ignore_upper = true;
  box().SaveIdentity();
  // The choice made for the box has to come back from its stored settings, before the letter makes
  // choices of its own.
  ASSERT_TRUE(Restart());
  WriteNewMail("A ZORP, zorp, blorp, mcmxc, glorp and Duvariv ");
  TextSpellChecker& checker = ViewSpelling::Of(*writer()->view())->checker();
  // The offsets 8 to 12 cover the second "zorp" alone. The word in capitals is passed over by the
  // setting of the box, "blorp" by the list of ignored words and the Roman numeral by the letter's
  // own option.
  checker.Ignore({8, 12});
  checker.IgnoreAll("blorp");
  checker.options().ignore_roman = true;

  ASSERT_TRUE(Restart());
  // Round brackets mark the one place that was ignored and square ones a word still found wrong.
  // The four choices came back by different ways, so a lost one shows as another mark.
  EXPECT_THAT(WithMarks(OnlyWriter().text()), StartsWith("A ZORP, (zorp), blorp, mcmxc, [glorp] and Duvariv "));
}

TEST_F(WriterTest, KeepsAnEditThatCannotBeRestored) {
  message::TextBlocks damaged;
  damaged.Append("no compose stream");
  // Record 0 asks for a new record. The text in it isn't a compose stream, so no writer can be
  // built from it.
  ASSERT_TRUE(GetApp().mail().StoreSeatText(0, damaged));
  ASSERT_TRUE(Restart());
  EXPECT_THAT(alerts, ElementsAre("Restore edit: Failed to restore article or message", HasSubstr("1: Found unsent")));
  EXPECT_EQ(SavedEdits(), 1u);
  // An edit that can't be read is kept until the user decides. The second answer deletes it.
  answers = {IDOK, kAlertSecond};
  ASSERT_TRUE(Restart());
  EXPECT_EQ(SavedEdits(), 0u);
}

TEST_F(WriterTest, OutlivesItsTray) {
  DocTray* list = OpenMailroomView();
  ASSERT_TRUE(list);
  const MessageItem item = Receive("Lunch");
  ASSERT_TRUE(OpenInReader(*list, item) && Reply(*list, item));
  // Closing the tray takes its reader along. The reply stays open and gets the mail box as its
  // origin, from which it can still be posted.
  list->Shut();
  Settle();
  EXPECT_EQ(Count<DocRMail>(), 0u);
  EXPECT_EQ(&OnlyWriter().origin(), &box());
  Post({IDYES});
  EXPECT_THAT(LastPosted(), HasSubstr("Re: Lunch"));
}

// Every message of Python's test data, odd and broken ones among them, goes through all windows.
TEST_F(WriterTest, CopesWithStrangeMessages) {
  const std::filesystem::path data = "/usr/lib/python3.11/test/test_email/data";
  // The data belongs to a separate package, so without it the test is skipped and doesn't fail.
  if (!exists(data)) GTEST_SKIP() << "libpython3.11-testsuite is not installed";
  for (const auto& file : std::filesystem::directory_iterator(data)) {
    if (!file.path().filename().string().starts_with("msg_")) continue;
    SCOPED_TRACE(file.path());
    std::ifstream stream(file.path(), std::ios::binary);
    Lines header, body;
    bool in_header = true;
    for (std::string line; std::getline(stream, line);) {
      if (line.ends_with('\r')) line.pop_back();
      // The first empty line ends the header and is dropped, while later ones belong to the body.
      // The Message-ID is left out of the header.
      if (in_header && line.empty())
        in_header = false;
      else if (!in_header || !core::StartsWithNoCase(line, "Message-ID"))
        (in_header ? header : body).push_back(line);
    }
    const MessageItem item = ReceiveMessage(header, body);
    // Odd messages may raise questions, and how many depends on the message, so a few answers are
    // kept ready.
    answers.assign(4, IDOK);
    ASSERT_TRUE(Read(item));
    answers.assign(4, kAlertFirst);
    EXPECT_TRUE(Reply(box(), item));
    EXPECT_TRUE(Forward(box(), item, Forwarding::kQuoted));
    EXPECT_TRUE(CopyMessage(box(), item));
    Lines written;
    for (DocWText* open : GetApp().Documents<DocWText>()) written.push_back(open->text().ExportText());

    // Stores, closes and reopens the writers without a whole restart for each message. Their texts
    // must come back unchanged and in the same order, as the lists are compared item by item.
    ASSERT_TRUE(StoreWriters());
    CloseStoredWriters();
    ReopenWriters();
    Lines restored;
    for (DocWText* open : GetApp().Documents<DocWText>()) {
      restored.push_back(open->text().ExportText());
      open->PostOrAbandon(PostAction::kAbandon);
    }
    Settle();
    EXPECT_EQ(restored, written);
    ASSERT_EQ(Count<DocWText>(), 0u);
  }
}

}  // namespace
}  // namespace mailapp
