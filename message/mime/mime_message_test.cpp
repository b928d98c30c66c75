/*
 * Feeds whole messages, written as string literals, to the reader and compares what a recording
 * display received with the expected text. Apart from one direct use of MimeMessage, the tests
 * build a ReadMessage from a message, often with a purpose and a callback that changes the stored
 * message or the document first; its members then hold the shown text, the parts and the outcome.
 * Attachments, boxes and enclosed messages appear there in brackets and their content in braces,
 * so that nesting can be compared as one string. Messages are written with LF, but decoded data
 * has CRLF, so the byte counts take two for a line end.
 */
#include "message/mime/mime_message.h"

#include <gtest/gtest.h>

#include "core/base/text.h"
#include "message/mime/testing/recorded_display.h"

namespace message {
namespace {

// Ends the last line with LF as well, so the final line of a message is complete and further text
// can be appended directly.
std::string Join(std::initializer_list<const char*> lines) {
  std::string text;
  for (const char* line : lines) text += std::string(line) + "\n";
  return text;
}

// The empty line at its end closes the header, so whatever a test appends is already the body.
// Boundary lines in that body read --XX, and the closing one --XX--.
const std::string kMixed =
    "From: Ann Example <ann@example.com>\nTo: bob@example.com\nSubject: Cat\nMIME-Version: 1.0\n"
    "Content-Type: multipart/mixed; boundary=\"XX\"\n\n";

// Covers how parts are found and nested, both by MIME boundaries and by separator lines within
// plain text. The second kind must be complete to count: without its end the same lines have to
// come out as text.
TEST(MimeMessage, ShowsTheTreeOfParts) {
  struct Case {
    const char* what;
    std::string message;
    std::string shown;
  };
  // The same line opens and closes a message within plain text, so cases that use it twice expect
  // an enclosed message and those with one expect text.
  const std::string separator = "-----------------------------(abcdefghij)-----------------------------\n";
  // The line end before a boundary belongs to the boundary. So "abc" and an empty line make 5
  // bytes in the unknown encoding (abc and one CRLF), and "Hello" has no line end of its own; the
  // one shown behind it is added because an attachment begins a new line. The 8 base64 characters
  // of the GIF give 6 bytes, and the path in its name is cut off. Preamble and epilogue are not
  // shown, unless no boundary opens a part: then the whole body is text.
  const Case cases[] = {
      {"text and attachment",
       kMixed + Join({"preamble", "--XX", "", "Hello", "--XX", "Content-Type: image/gif; name=\"../cat.gif\"",
                      "Content-Transfer-Encoding: base64", "", "R0lGODlh", "--XX--", "epilogue"}),
       "Hello\n[attachment image/gif \"cat.gif\" 6 bytes]"},
      {"two texts without line ends between them", kMixed + Join({"--XX", "", "one", "--XX", "", "two", "--XX--"}),
       "one\ntwo"},
      {"no boundary ever comes", kMixed + Join({"all of it", "is text"}), "all of it\nis text\n"},
      {"only the closing boundary comes", kMixed + Join({"all of it", "--XX--", "is text"}),
       "all of it\n--XX--\nis text\n"},
      {"an outer boundary ends the inner multipart",
       kMixed + Join({"--XX", "Content-Type: multipart/mixed; boundary=YY", "", "--YY", "", "inner", "--XX", "",
                      "outer", "--XX--"}),
       "inner\nouter"},
      {"a closing outer boundary ends both",
       kMixed + Join({"--XX", "Content-Type: multipart/mixed; boundary=YY", "", "--YY", "", "inner", "--XX--", "rest"}),
       "inner"},
      {"only blanks may follow a boundary", kMixed + Join({"--XX", "", "--XXL", "text", "--XX-- \t", "rest"}),
       "--XXL\ntext"},
      {"a header that breaks off at a boundary",
       kMixed + Join({"--XX", "Content-Type: text/plain", "--XX", "", "second", "--XX--"}), "second"},
      {"an enclosed message",
       kMixed + Join({"--XX", "Content-Type: message/rfc822", "", "From: Eve <eve@example.com>", "Subject: Lunch", "",
                      "Today?", "--XX--"}),
       "[enclosed message from Eve <eve@example.com>: {Today?\n}]"},
      {"a message that was sent on",
       Join({"Resent-From: ann@example.com", "Resent-To: bob@example.com", "From: eve@example.com",
             "To: ann@example.com", "Subject: x", "", "Hi"}),
       "[enclosed message from eve@example.com: {Hi\n}]"},
      {"a message within plain text",
       "From: ann@example.com\nSubject: x\n\nSee:\n" + separator + "\nFrom: eve@example.com\nSubject: y\n\nHi\n" +
           separator + "Bye\n",
       "See:\n[enclosed message from eve@example.com: {Hi\n}]Bye\n"},
      {"the same without its end is text",
       "From: ann@example.com\nSubject: x\n\n" + separator + "\nFrom: eve@example.com\n\nHi\n",
       separator + "\nFrom: eve@example.com\n\nHi\n"},
      {"a text whose characters make a right checksum behind a BinHex line",
       "From: ann@example.com\n\n(This file must be converted with BinHex 4.0)\n:\n"
       "- word5.\nword6.\nword7.\nword8.\n" +
           separator + "\nBye\n",
       "(This file must be converted with BinHex 4.0)\n:\n- word5.\nword6.\nword7.\nword8.\n" + separator + "\nBye\n"},
      {"a digest in plain text",
       "From: ann@example.com\nSubject: x\n\nContents\n" + std::string(70, '-') +
           "\n\nFrom: eve@example.com\nDate: Tue, 15 Dec 1998 10:00:00 +0100\n\none\n" + std::string(30, '-') +
           "\n\nFrom: joe@example.com\nDate: Tue, 15 Dec 1998 10:00:00 +0100\n\ntwo\n" + std::string(30, '-') +
           "\n\nEnd of digest\n",
       "Contents\n[ from eve@example.com: {one\n}][ from joe@example.com: {two\n}]\nEnd of digest\n"},
      {"one message makes no digest",
       "From: ann@example.com\nSubject: x\n\n" + std::string(70, '-') + "\nDate: Tue, 15 Dec 1998\n\none\n",
       std::string(70, '-') + "\nDate: Tue, 15 Dec 1998\n\none\n"},
      {"a part that lies elsewhere",
       kMixed + Join({"--XX", "Content-Type: message/external-body; access-type=Anon-FTP; site=ftp.example.com", "",
                      "Content-Type: image/gif", "", "phantom", "--XX--"}),
       "[external body]"},
      {"an unknown encoding",
       kMixed + Join({"--XX", "Content-Type: text/plain", "Content-Transfer-Encoding: x-odd", "", "abc", "", "--XX--"}),
       "[attachment text/plain \"Unrecognised encoding: \"x-odd\"\" 5 bytes]"},
  };
  for (const Case& c : cases) {
    const ReadMessage read(c.message);
    EXPECT_TRUE(read.succeeded) << c.what;
    EXPECT_EQ(read.shown, c.shown) << c.what;
    // The count has to be back at zero after reading, also where the reader went back and read a
    // text again.
    EXPECT_EQ(read.document.busy, 0) << c.what;
  }
}

// An enclosed message can be read on its own from the range of lines noted while the whole message
// was read. The first reading supplies that range, and the two others use it in place of the full
// message.
TEST(MimeMessage, ReadsAnEnclosedMessageByItsLines) {
  const std::string message =
      kMixed + Join({"--XX", "Content-Type: message/rfc822", "", "From: eve@example.com", "Cc: joe@example.com",
                     "Subject: Lunch", "", "Today?", "--XX", "", "after", "--XX--"});
  const ReadMessage whole(message);
  // The range is taken by index below, so the test must not go on without it.
  ASSERT_EQ(whole.parts.enclosed.size(), 1u);
  // These are the people of the enclosed header; Ann and Bob from the outer one are not among
  // them.
  EXPECT_EQ(whole.document.people, (Mailboxes{{"", "joe@example.com"}, {"", "eve@example.com"}}));
  // The callback sets the range before reading starts. What is shown is the enclosed text alone,
  // without brackets, since that message is now the outermost one.
  const ReadMessage part(message, ReadPurpose::kReading,
                         [&](StoredMessage& stored, auto&) { stored.range = whole.parts.enclosed[0]; });
  EXPECT_EQ(part.shown, "Today?\n");
  const ReadMessage forwarded(message, ReadPurpose::kForwarding,
                              [&](StoredMessage& stored, auto&) { stored.range = whole.parts.enclosed[0]; });
  ASSERT_EQ(forwarded.parts.forwarded.size(), 1u);
  // Forwarding keeps the header lines and gives them CRLF. The last line has its line end too,
  // because the range ends the message here and no boundary claims it.
  EXPECT_EQ(ReadAll(*forwarded.parts.forwarded[0].data),
            "From: eve@example.com\r\nCc: joe@example.com\r\nSubject: Lunch\r\n\r\nToday?\r\n");
}

// Nesting beyond the limit must neither fail nor lose anything: the rest becomes one attachment,
// and the user is told once.
TEST(MimeMessage, StopsAtTwentyLevels) {
  std::string message = "From: ann@example.com\nMIME-Version: 1.0\n";
  // Each round opens a multipart and its first part, whose header is the Content-Type of the next
  // round. The x behind the number keeps B1x from being the beginning of B10x. The empty line
  // added at the end closes the header of the innermost part.
  for (int i = 0; i < 30; ++i)
    message += "Content-Type: multipart/mixed; boundary=B" + std::to_string(i) + "x\n\n--B" + std::to_string(i) + "x\n";
  const ReadMessage read(message + "\ninnermost\n");
  EXPECT_TRUE(read.succeeded);
  ASSERT_EQ(read.parts.attachments.size(), 1u);
  // The innermost text lies below the limit, so finding it in the attachment shows that the unread
  // levels were kept.
  EXPECT_NE(ReadAll(*read.parts.attachments[0].data).find("innermost"), std::string::npos);
  EXPECT_EQ(read.prompts.shown.size(), 1u);

  // Own boundary lines within each other.
  message = "From: ann@example.com\nSubject: x\n\n";
  // The number differs from round to round, so no separator ever closes an earlier one. It stays
  // at ten digits, from 1000000000 to 1000004999, and so keeps the length of the name in the
  // separator used above.
  for (int i = 0; i < 5000; ++i)
    message += "-----------------------------(" + std::to_string(1000000000 + i) +
               ")-----------------------------\n\nSubject: y\n\n";
  // What is shown is left open; the test asks that 5000 unclosed separators are read to the end
  // successfully.
  EXPECT_TRUE(ReadMessage(message).succeeded);
}

// Attachments come out byte for byte, with what went wrong said in their caption.
TEST(MimeMessage, DecodesAttachments) {
  struct Case {
    const char* what;
    // The header lines go into the header of the part and so must end in LF; the last LF of the
    // body belongs to the closing boundary.
    std::string header, body;
    // An empty warning stands for an empty caption.
    std::string data, warning;
  };
  // The # gives a length of 3, and the four characters behind it decode to "Cat". The line with
  // the backquote has length 0 and ends the data.
  const std::string uuencoded = "begin 644 cat.txt\n#0V%T\n`\nend\n";
  // In "a=3Db" the =3D becomes an equals sign, while the = at the end of "abc=" joins the next,
  // empty line, so that no line end remains. The expected base64 data has an explicit length
  // because it begins with a zero byte. The wrong digest differs in its first four characters but
  // still decodes to 16 bytes; AAAA gives 3, which cannot be an MD5 digest and is ignored. An
  // undeclared uuencoded file has to begin within the first 7 lines and may not have much behind
  // it.
  const Case cases[] = {
      {"base64", "Content-Transfer-Encoding: base64\n", "AAEC\n/w==\n", std::string("\0\1\2\xff", 4), ""},
      {"quoted-printable with a line end", "Content-Transfer-Encoding: quoted-printable\n", "a=3Db\n\n", "a=b\r\n", ""},
      {"quoted-printable without", "Content-Transfer-Encoding: quoted-printable\n", "abc=\n\n", "abc", ""},
      {"plain", "", "a\n\nb\n", "a\r\n\r\nb", ""},
      {"a good digest", "Content-Transfer-Encoding: base64\nContent-MD5: kAFQmDzST7DWlj99KOF/cg==\n", "YWJj\n", "abc",
       ""},
      {"a wrong digest", "Content-Transfer-Encoding: base64\nContent-MD5: AAAAmDzST7DWlj99KOF/cg==\n", "YWJj\n", "abc",
       "Checksum error: data may not be usable"},
      {"a digest of another length is ignored", "Content-Transfer-Encoding: base64\nContent-MD5: AAAA\n", "YWJj\n",
       "abc", ""},
      {"uuencoded", "", uuencoded, "Cat", ""},
      {"uuencoded from the 7th line", "", "1\n2\n3\n4\n5\n6\n" + uuencoded, "Cat", ""},
      {"uuencoded from the 8th line is no such file", "", "1\n2\n3\n4\n5\n6\n7\n" + uuencoded,
       "1\r\n2\r\n3\r\n4\r\n5\r\n6\r\n7\r\nbegin 644 cat.txt\r\n#0V%T\r\n`\r\nend", ""},
      {"unless that was said", "Content-Transfer-Encoding: x-uuencode\n", "1\n2\n3\n4\n5\n6\n7\n8\n" + uuencoded, "Cat",
       ""},
      {"with more behind it, nothing is lost", "", uuencoded + "1\n2\n3\n4\n5\n6\n7\n",
       "begin 644 cat.txt\r\n#0V%T\r\n`\r\nend\r\n1\r\n2\r\n3\r\n4\r\n5\r\n6\r\n7", ""},
      {"said to be uuencoded, but isn't", "Content-Transfer-Encoding: x-uuencode\n", "abc\n", "abc",
       "UUencoded section: failed to decode anything: contains undecoded data"},
  };
  for (const Case& c : cases) {
    const ReadMessage read(kMixed + "--XX\nContent-Type: application/x-data\n" + c.header + "\n" + c.body + "--XX--\n");
    // The loop reads the first attachment, so a case without one must stop the test here.
    ASSERT_EQ(read.parts.attachments.size(), 1u) << c.what;
    EXPECT_EQ(ReadAll(*read.parts.attachments[0].data), c.data) << c.what;
    EXPECT_EQ(read.parts.attachments[0].caption, c.warning.empty() ? "" : " **" + c.warning) << c.what;
  }
}

TEST(MimeMessage, ShowsTexts) {
  // There is no empty line at its end, so a case can add further header lines or close the header
  // itself.
  const std::string header = "From: ann@example.com\nSubject: cat\n";
  // Stops behind "charset=", and each case that uses it goes on with the name of the set.
  const std::string mime = header + "MIME-Version: 1.0\nContent-Type: text/plain; charset=";
  struct Case {
    const char* what;
    std::string message;
    std::string shown;
  };
  // The two koi8-r cases lie on either side of the 5 per cent limit: one bad character among two
  // dozen leaves the box open, three out of three close it. The HTML cases do the same for the
  // share of HTML: 131 characters behind "Hi" replace their source, while 63 behind a line of 50
  // letters stay as they were written.
  const Case cases[] = {
      {"UTF-8", mime + "utf-8\n\nCaf\xC3\xA9\n", "Caf\xE9\n"},
      {"quoted-printable", mime + "iso-8859-1\nContent-Transfer-Encoding: quoted-printable\n\nCaf=E9 =\nau lait\n",
       "Caf\xE9 au lait\n"},
      {"an unknown character set", mime + "x-klingon\n\nabc\n", "[closed text/plain: {abc\n}]"},
      {"characters that it can't have", mime + "koi8-r\n\nCaf\xC5, and much more text\n",
       "[text/plain: {Caf\xC5, and much more text\n}]"},
      {"hardly any that it can have", mime + "koi8-r\n\n\xC5\xC6\xC7\n", "[closed text/plain: {\xC5\xC6\xC7\n}]"},
      {"a file in the text", header + "\nSee\nbegin 644 cat.txt\n#0V%T\n`\nend\nBye\n",
       "See\n[file \"cat.txt\" 3 bytes]Bye\n"},
      {"what only looked like one", header + "\nbegin 644 cat.txt\nnothing\n", "begin 644 cat.txt\nnothing\n"},
      {"a signed text",
       header + Join({"", "-----BEGIN PGP SIGNED MESSAGE-----", "", "- -dash", "-----BEGIN PGP SIGNATURE-----", "",
                      "iQA", "-----END PGP SIGNATURE-----", "after"}),
       "[PGP 1: {\n-dash\n[signature]}]after\n"},
      {"a block without an end", header + Join({"", "one", "-----BEGIN PGP MESSAGE-----", "two", "three"}),
       "one\n-----BEGIN PGP MESSAGE-----\ntwo\nthree\n"},
      {"HTML that doesn't say so", header + "\nHi\n<HTML><BODY>" + std::string(100, 'x') + "<BR>y</BODY></HTML>\n",
       "Hi\n[text/html: {" + std::string(100, 'x') + "\ny}]\n"},
      {"HTML quoted in a text", header + "\n" + std::string(50, 'a') + "\n<HTML>" + std::string(50, 'x') + "</HTML>\n",
       std::string(50, 'a') + "\n<HTML>" + std::string(50, 'x') + "</HTML>\n"},
  };
  for (const Case& c : cases) EXPECT_EQ(ReadMessage(c.message).shown, c.shown) << c.what;
}

TEST(MimeMessage, FindsTheSignature) {
  // "new -- " ends like a signature line but is not one, since the line has to consist of "-- "
  // alone. The quoted line below the signature belongs to it, as no unquoted text follows.
  const std::string message = "From: ann@example.com\nSubject: x\n\n> old\nnew -- \n-- \n> Ann\n";
  const ReadMessage read(message);
  EXPECT_EQ(read.document.signature, read.shown.find("-- \n> Ann"));
  // "> Ann" is missing here: within a signature a line with > does not count as quoted text.
  EXPECT_EQ(read.text.quoted, "> old\n");
  // Quoting leaves out the signature, including the line that opens it.
  EXPECT_EQ(ReadMessage(message, ReadPurpose::kQuoting).shown, "> old\nnew -- \n");
  // A stored number of signature lines needs no "-- " in the text. The last two lines are "two"
  // and "three", and "two" begins at 4, behind "one" and a line end that counts as one position.
  const auto noted = [](StoredMessage& stored, auto&) { stored.signature_lines = 2; };
  EXPECT_EQ(ReadMessage("From: a@example.com\n\none\ntwo\nthree\n", ReadPurpose::kReading, noted).document.signature,
            4u);
}

// Quoting puts a note in place of the image, on a line of its own, even though "Hello" ended
// without one.
TEST(MimeMessage, QuotesTextAlone) {
  const ReadMessage read(kMixed + Join({"--XX", "", "Hello", "--XX", "Content-Type: image/gif", "", "GIF", "--XX--"}),
                         ReadPurpose::kQuoting);
  EXPECT_EQ(read.shown, "Hello\n[ A MIME image / gif part was included here. ]\n");
}

TEST(MimeMessage, ShowsWhatThePurposeNeeds) {
  const std::string plain = "From: Ann <ann@example.com>\nSubject: x\n\nHi\n";
  // A Received header with a folded second line; the expected 47 bytes show that it is left out
  // when forwarding.
  const std::string fetched =
      "Received: from pop.example.net-110 by b with POP3\n id <1.ann@pop.example.net-110> for x;\n";
  const std::string report =
      "From: ann@example.com\nSubject: x\nContent-Type: multipart/report; report-type=delivery-status; boundary=XX\n\n"
      "--XX\n\nfailed\n--XX\nContent-Type: message/rfc822\n\nFrom: bob@example.com\n\nHi\n--XX--\n";
  // The enclosed message has 27 bytes: 23 for the From line, 2 for the empty line and 2 for "Hi",
  // whose line end belongs to the boundary.
  const std::string enclosing = kMixed + "--XX\nContent-Type: message/rfc822\n\nFrom: bob@example.com\n\nHi\n--XX--\n";
  struct Case {
    ReadPurpose purpose;
    std::string message, shown;
  };
  // The 47 bytes of the plain message are 29 for From, 12 for Subject, 2 for the empty line and 4
  // for "Hi", with CRLF counted throughout.
  for (const Case& c : {
           Case{ReadPurpose::kForwarding, plain, "[forwarded 47 bytes]"},
           Case{ReadPurpose::kForwarding, fetched + plain, "[forwarded 47 bytes]"},
           Case{
               ReadPurpose::kForwardingUnchanged, plain,
               "[attachment message/rfc822 \"Message from Ann <ann@example.com> being forwarded unchanged\" 47 bytes]"},
           Case{ReadPurpose::kReposting, plain,
                "[attachment message/rfc822 \"Reposted part message: \"x\"\" 47 bytes]"},
           Case{ReadPurpose::kCancelling, plain, ""},
           Case{ReadPurpose::kEditing, enclosing, "[forwarded 27 bytes]"},
           Case{ReadPurpose::kReading, report, "failed\n[returned message from bob@example.com: {Hi\n}]"},
           Case{ReadPurpose::kQuoting, enclosing, "Hi"},
       })
    EXPECT_EQ(ReadMessage(c.message, c.purpose).shown, c.shown) << int(c.purpose);
}

// When the message is already on screen, quoting takes its parts from there. "Hi" from the stored
// message therefore does not appear.
TEST(MimeMessage, CopiesWhatIsShownAlready) {
  struct Window : ShownMessage {
    // Hands out the parts in order; the empty result tells the reader that there are no more.
    std::optional<Part> NextPart() override {
      return next < parts.size() ? std::optional(parts[next++]) : std::nullopt;
    }
    const std::vector<Part> parts{{.kind = Part::kOther, .text = "two"},  // hidden sections
                                  {.kind = Part::kOther, .text = "letters"},
                                  {.kind = Part::kAttachment, .type = "image", .subtype = "gif"},
                                  {.kind = Part::kText, .text = "more"},
                                  {.kind = Part::kExternalBody}};
    std::size_t next = 0;
  } window;
  // The stored message holds a bare pointer to the window, which must outlive the reading.
  const ReadMessage read("From: a@example.com\n\nHi\n", ReadPurpose::kQuoting,
                         [&](StoredMessage& stored, auto&) { stored.shown = &window; });
  EXPECT_EQ(read.shown,
            "two\nletters\n[ A MIME image / gif part was included here. ]\n"
            "more\n[ A MIME message / external-body part was included here. ]\n");
}

// Only the note is left in place of an attachment that the user removed.
TEST(MimeMessage, KnowsRemovedAttachments) {
  // The header is already closed here, so the note is the first line of the body and not a header
  // field.
  const std::string header = "From: a@example.com\nMIME-Version: 1.0\nContent-Type: image/gif\n\n";
  const auto news = [](StoredMessage&, RecordedDocument& document) { document.is_news = true; };
  const std::string note = "Content-Description: attachment removed, header unchanged\n";
  EXPECT_EQ(ReadMessage(header + note + "gone\n", ReadPurpose::kReading, news).shown, "gone\n");
  // Without the note this is an ordinary attachment. Its 7 bytes are the empty line with 2 and
  // "GIF" with 5.
  EXPECT_EQ(ReadMessage(header + "\nGIF\n", ReadPurpose::kReading, news).shown, "[attachment image/gif 7 bytes]");
}

// A signature covers the exact bytes of the part, so its header is kept as well, and lines end in
// CRLF. The line end right before the boundary is not part of what was signed.
TEST(MimeMessage, KeepsWhatWasSigned) {
  const ReadMessage read(
      "From: ann@example.com\nMIME-Version: 1.0\nContent-Type: multipart/signed; boundary=XX; "
      "protocol=\"application/pgp-signature\"\n\n" +
      Join({"--XX", "Content-Type: text/plain", "", "Signed", "", "--XX", "Content-Type: application/pgp-signature", "",
            "-----BEGIN PGP SIGNATURE-----", "iQA", "-----END PGP SIGNATURE-----", "--XX--"}));
  ASSERT_EQ(read.parts.pgp_blocks.size(), 2u);
  EXPECT_EQ(ReadAll(*read.parts.pgp_blocks[0]->text), "Content-Type: text/plain\r\n\r\nSigned\r\n");
  EXPECT_EQ(read.shown, "[PGP 4: {Signed\n[PGP 2: {}]}]");
}

// Stopping is not a failure: reading still reports success, and the abort is noted separately. It
// is tried first with a refusal by the document, then with a cancelled progress display.
TEST(MimeMessage, StopsWhenAsked) {
  const std::string message = "From: ann@example.com\nSubject: x\n\n" + std::string(10000, '\n');
  ReadMessage refused(message, ReadPurpose::kReading,
                      [](auto&, RecordedDocument& document) { document.answer = MimeDocument::Answer::kRefused; });
  EXPECT_TRUE(refused.succeeded && refused.aborted);

  // Here the reader runs without ReadMessage and gets nothing but lines, so it must also manage
  // without a document or display.
  TextBlocks lines;
  for (int i = 0; i < 10000; ++i) lines.Append("abc");
  ScriptedPrompts prompts;
  // The 10000 lines leave reading enough to do for the cancelling to be noticed.
  prompts.cancel_after = 1;
  ChunkReader reader(lines);
  MimeMessage mime({.lines = reader});
  EXPECT_TRUE(mime.Read(prompts.ShowProgress("", "").get()));
  EXPECT_TRUE(mime.is_aborted());
}

TEST(MimeMessage, AsksForWideLines) {
  const std::string start =
      "From: a@example.com\nMIME-Version: 1.0\nContent-Type: text/plain\nContent-Transfer-Encoding: ";
  // The = at the end is a soft line break, so several of these lines make one long line.
  const std::string line = std::string(70, 'a') + "=\n";
  // Three times 70 characters and the b make one line of 211. The 71 characters behind "short" in
  // the next case do not ask for a wide window, nor does a long line that isn't quoted-printable.
  EXPECT_TRUE(ReadMessage(start + "quoted-printable\n\n" + line + line + line + "b\n").document.wide);
  EXPECT_FALSE(ReadMessage(start + "quoted-printable\n\nshort\n" + line + "b\n").document.wide);
  EXPECT_FALSE(ReadMessage(start + "7bit\n\n" + std::string(400, 'a') + "\n").document.wide);
}

}  // namespace
}  // namespace message
