/*
 * Tests forwarding from the user's side: Read opens a letter, Press runs a button by its caption,
 * Shown gives the visible text and Post the outgoing messages. Where the encoding matters, the
 * posted message goes to Python's email package, so that a parser from outside the program judges
 * what recipients get. The cases cover quoting, merging, undo, copying, private header lines, and
 * posting with and without MIME.
 */
#include "mailapp/display/testing/part_test.h"
#include "mailapp/editor/model/object_factory.h"
#include "testkit/ask_python.h"

namespace mailapp {
namespace {

using message::ReadPurpose;
using testing::HasSubstr;

class Forwarding : public PartTest {
 protected:
  // What the recipients find in the attachment.
  std::string AttachedFile() {
    // The script prints each part that has a file name, with nothing in between and without CR, so
    // expected texts can use plain LF. Its decode() assumes UTF-8: a letter such as kLetter, with
    // the single byte E9, would make it fail.
    folder_.Write("posted", Post().at(0));
    return AskPython(
        "import email, sys\n"
        "message = email.message_from_binary_file(open(sys.argv[1], \"rb\"))\n"
        "for part in message.walk():\n"
        "  if part.get_filename():\n"
        "    print(part.get_payload(decode=True).decode().replace(\"\\r\", \"\"), end=\"\")",
        {folder_.Path("posted")});
  }
};

// Has a raw eight-bit byte without any MIME header to explain it, and a signature, which merging
// or showing keeps and quoting drops.
constexpr std::string_view kLetter = "From: Bob <bob@example.com>\nSubject: Lunch\n\nCaf\xE9 at one?\n-- \nBob\n";
const std::string kOpening = "[Message from Bob <bob@example.com>]";

TEST_F(Forwarding, QuotesOnlyOneAlternative) {
  Read(
      "From: Bob <bob@example.com>\nMIME-Version: 1.0\nContent-Type: multipart/alternative; boundary=b\n\n"
      "--b\n\nAt one?\n--b\nContent-Type: text/html\n\nAt <b>one</b>?\n--b--\n",
      ReadPurpose::kForwarding);
  // Both alternatives say the same, so quoting the HTML one as well would repeat the text.
  Press("Quote message");
  EXPECT_EQ(Shown(), "Bob writes\n>At one?\n");
}

TEST_F(Forwarding, MergesQuotationsWithTheirMarks) {
  const std::string letter =
      "MIME-Version: 1.0\nContent-Type: text/html\n\nNo.<blockquote>Sell the house</blockquote>\n";
  // The text can be merged straight from the data or after it was shown in the section; both ways
  // must give the same result. The letter is read anew each time, because merging replaces the
  // part.
  for (const char* before : {"Merge into text", "Show"}) {
    Read(letter, ReadPurpose::kForwarding);
    Press(before);
    // The comparison needs a std::string, since two char pointers would be compared by address.
    if (before == std::string("Show")) Press("Merge into text");
    EXPECT_EQ(Shown(), "No.\n>  Sell the house\n");
  }
}

TEST_F(Forwarding, ChangesTheMessageInStepsThatCanBeUndone) {
  Read(kLetter, ReadPurpose::kForwarding);
  std::vector<std::string> steps{Shown()};
  // Each row starts from the result of the one before. The quotation at the end therefore includes
  // the header lines, which "Header" has just put on display.
  for (const auto& [button, shown] : std::vector<std::pair<std::string, std::string>>{
           {"Treat as file", "[text/plain: Contains 1 message]"},
           {"Treat as forwarded", kOpening},
           {"Show", kOpening + "Caf\xE9 at one?\n-- \nBob\n[end of Message, Lunch]"},
           {"Header", kOpening + "From: Bob <bob@example.com>\nSubject: Lunch\n\nCaf\xE9 at one?\n-- \nBob\n"
                                 "[end of Message, Lunch]"},
           {"Quote message", "Bob writes\n>From: Bob <bob@example.com>\n>Subject: Lunch\n>\n>Caf\xE9 at one?\n"},
       }) {
    Press(button);
    EXPECT_EQ(Shown(), shown) << button;
    steps.push_back(shown);
  }
  // Five presses leave six entries, so the loop visits 4 down to 0: one Undo for each press, each
  // giving the text before it.
  for (std::size_t step = steps.size() - 1; step-- > 0;) {
    undo_->Undo();
    EXPECT_EQ(Shown(), steps[step]);
  }
  // Shows that no button took more than one undo step.
  EXPECT_FALSE(undo_->CanUndo());
  while (undo_->CanRedo()) undo_->Redo();
  EXPECT_EQ(Shown(), steps.back());
}

// Neither the blind recipients nor the name that the user logs in with at the provider.
TEST_F(Forwarding, TellsNobodyWhatOnlyTheUserMayKnow) {
  // The login name stands in three kinds of header lines, and Bcc runs over two lines, so its
  // continuation has to go as well. The body has a line that starts with "Bcc:" and must keep it,
  // as only the header is filtered.
  const std::string letter =
      "Received: by home.example with POP3 for <login@pop.example>; Tue, 15 Dec 1998 10:00:00 +0100\n"
      "Return-Path: <bob@example.com>\nDelivered-To: login@pop.example\nX-Original-To: login@pop.example\n"
      "From: Bob <bob@example.com>\nBcc: eve@example.com,\n carl@example.com\nResent-Bcc: dora@example.com\n"
      "Subject: Lunch\n\nAt one?\nFrom the door,\nBcc: as always\n";
  const std::string shown =
      "Return-Path: <bob@example.com>\nFrom: Bob <bob@example.com>\nSubject: Lunch\n\n"
      "At one?\nFrom the door,\nBcc: as always\n";
  for (const bool is_mime : {true, false}) {
    Read(letter, ReadPurpose::kForwarding);
    text_->SetMime(is_mime);
    // The expected text must appear in one piece, so a Bcc line left between From and Subject
    // would fail. A Received line in front of it wouldn't, hence the separate check for "login".
    EXPECT_THAT(Post().at(0), testing::AllOf(HasSubstr(shown), testing::Not(HasSubstr("login"))));
  }
  // The last pass of the loop had switched MIME off.
  text_->SetMime(true);
  Press("Treat as file");
  EXPECT_EQ(AttachedFile(), shown);

  // Copied from a list. Between several messages, a line "From " begins the next one, and others like it have a ">".
  const auto in_mailbox = [](std::string message) {
    return "From a@b\n" + message.insert(message.find("From the door"), ">") + "\n";
  };
  // In the mailbox, each of the two messages must be filtered on its own. The text that begins
  // with "#! rnews" is expected back unchanged.
  for (const auto& [copied, count, expected] :
       {std::tuple{letter, 1u, shown},
        {in_mailbox(letter) + in_mailbox(letter), 2u, in_mailbox(shown) + in_mailbox(shown)},
        {"#! rnews 99\n" + letter, 2u, "#! rnews 99\n" + letter}}) {
    std::string lines;
    // Message data has CR LF behind each line; AttachedFile removes the CR again before the
    // comparison.
    for (const char c : copied) lines += c == '\n' ? "\r\n" : std::string(1, c);
    NewText(true);
    text_->SetMime(true);
    text_->InsertObject(GetObjectFactory().MakeItems(*text_, {lines, count, 0}, true));
    EXPECT_EQ(AttachedFile(), expected);
  }
}

TEST_F(Forwarding, IsCopiedAsTextWithItsHeader) {
  Read(kLetter, ReadPurpose::kForwarding);
  const std::string header = "From: Bob <bob@example.com>\nSubject: Lunch\n\n";
  const auto copied = [&] {
    TextModel copy;
    Part(0).ExportText(copy);
    return copy.ExportText();
  };
  EXPECT_EQ(copied(), header + "Caf\xE9 at one?\n-- \nBob\n");
  // What the section exports shrinks as more of it is on display: first header and body, then the
  // header alone, and nothing once both stand in the text.
  Press("Show");  // From now on the text is copied with the body.
  EXPECT_EQ(copied(), header);
  Press("Header");
  EXPECT_EQ(copied(), "");
}

TEST_F(Forwarding, MergesAMessageWithItsAttachments) {
  Read(Multipart("mixed", {"\nHello\n", FilePartOf("image/gif", "a.gif", "GIF")}), ReadPurpose::kForwarding);
  // There is no objection as long as MIME is on; without it, the attachment inside calls for a
  // warning.
  EXPECT_FALSE(text_->AskObjects());
  text_->SetMime(false);
  EXPECT_THAT(text_->AskObjects().value_or(""), HasSubstr("should be posted using MIME"));

  text_->SetMime(true);
  Press("Show");
  // Inside the enclosed message the attachment's button is expected in parentheses. After the
  // merge the attachment is an object of the outer text, now the first one, and its button is
  // plain.
  EXPECT_THAT(Buttons(1), HasSubstr("(Properties...)"));
  Press("Merge into text");
  EXPECT_EQ(Shown(), "Hello\n[image/gif: a.gif]");
  EXPECT_THAT(Buttons(0), testing::StartsWith("Properties..."));
}

TEST_F(Forwarding, PostsAnEightBitMessageInSevenBits) {
  Read(kLetter, ReadPurpose::kForwarding);
  Press("Show");
  const std::string posted = Post().at(0);
  // No raw E9 byte may be left in the posted text, yet the decoded body below must contain it
  // again.
  EXPECT_EQ(posted.find('\xE9'), posted.npos);
  folder_.Write("posted", posted);
  // Python prints the body as a bytes literal, so the byte appears as the four characters \xe9.
  // The expected string is split after \x27 because the letters of "Caf" are hex digits and would
  // be read as part of that escape.
  EXPECT_EQ(AskPython("import email, sys\n"
                      "for m in email.message_from_file(open(sys.argv[1])).get_payload():\n"
                      "  inner = m.get_payload(0)\n"
                      "  print(m.get_content_type(), inner[\"Subject\"], inner.get_payload(decode=True))",
                      {folder_.Path("posted")}),
            "message/rfc822 Lunch b\x27"
            "Caf\\xe9 at one?\\n-- \\nBob\\n\x27\n");
}

TEST_F(Forwarding, KeepsLongLinesAndRawUtf8) {
  // Both long lines exceed the 998 characters that mail standards allow in a line. The letter
  // names no charset, so the posted one has to: the script decodes with the declared charset and
  // would fail without one.
  Read("From: Bob <bob@example.com>\nX-Trace: " + std::string(1200, 'x') + "\nSubject: Lunch\n\nCaf\xC3\xA9 " +
           std::string(1500, 'y') + "\n",
       ReadPurpose::kForwarding);
  folder_.Write("posted", Post().at(0));
  EXPECT_EQ(AskPython("import email, sys\n"
                      "for m in email.message_from_file(open(sys.argv[1])).get_payload():\n"
                      "  inner = m.get_payload(0)\n"
                      "  text = inner.get_payload(decode=True).decode(inner.get_content_charset())\n"
                      "  print(inner[\"Subject\"], text == \"Caf\\xe9 \" + 1500 * \"y\" + \"\\n\")",
                      {folder_.Path("posted")}),
            "Lunch True\n");
}

TEST_F(Forwarding, DecodesAnEnclosedMessageThatCameInBase64) {
  Read(Multipart("mixed", {"\nHello\n", FilePartOf("message/rfc822", "a.eml", "Subject: Lunch\r\n\r\nAt one?\r\n")}),
       ReadPurpose::kEditing);
  // MIME permits no base64 on message/rfc822. The empty line directly behind Content-Type also
  // shows that no encoding header follows it.
  EXPECT_THAT(Post().at(0), HasSubstr("Content-Type: message/rfc822\n\nSubject: Lunch\n\nAt one?\n"));
}

TEST_F(Forwarding, WithoutMimeIsReadBackAsAnEnclosedMessage) {
  Read(kLetter, ReadPurpose::kForwarding);
  text_->SetMime(false);
  // Stands outside the enclosed message and must still be there after the round trip.
  text_->InsertLine("Shall we?");
  Read(Post().at(0));
  EXPECT_THAT(Shown(),
              HasSubstr("from Bob <bob@example.com>]Caf\xE9 at one?\n-- \nBob\n[end of enclosed message, Lunch]"));
  EXPECT_THAT(Shown(), HasSubstr("Shall we?"));
}

TEST_F(Forwarding, UnchangedPostsTheMessageAsItIs) {
  Read(kLetter, ReadPurpose::kForwardingUnchanged);
  // None of the buttons that change the message is offered, only the one to look at it.
  EXPECT_EQ(Buttons(0), "Show");
  Press("Show");
  message::TextBlocks whole = Part(0).GetPostedPart()->StoredMessage();
  EXPECT_THAT(JoinedLines(whole), HasSubstr("Subject: "));
  // Showing the message must not affect what is posted: the body is complete, with its signature
  // and the original byte.
  EXPECT_THAT(JoinedLines(whole), testing::EndsWith("\n\nCaf\xE9 at one?\n-- \nBob\n"));
}

}  // namespace
}  // namespace mailapp
