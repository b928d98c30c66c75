/*
 * Posts texts with PostingConverter and checks what a recipient gets. Written makes a text from a
 * short notation, Attachment stands for a file, and Post makes the calls in the order they need
 * and puts header and body together. The results are compared byte by byte, read by Python's email
 * package, or read back by the program's own message readers. Questions to the user are answered
 * from prompts_.answers, which a test fills beforehand.
 */
#include "message/posting/posting_converter.h"

#include <gtest/gtest.h>

#include "core/base/testing/scripted_prompts.h"
#include "message/body/base64_encoder.h"
#include "message/body/chunk_reader.h"
#include "message/decode/testing/samples.h"
#include "message/header/header_lines.h"
#include "message/mime/sectioned_message_reader.h"
#include "message/mime/testing/recorded_display.h"

namespace message {
namespace {

using Element = WrittenText::Element;

// "\n" is the end of a paragraph, "\t" a tab, "|" a wrapped line, "~" the signature's beginning.
WrittenText Written(std::string_view text) {
  WrittenText written;
  std::string run;
  bool in_signature = false;
  // The added '\0' ends the last run of characters, so that text without a final "\n" isn't lost.
  // "Hi\n" gives a kText element and a kParagraphEnd.
  for (char c : std::string(text) + '\0') {
    const auto kind = c == '\n'   ? Element::kParagraphEnd
                      : c == '\t' ? Element::kTab
                      : c == '|'  ? Element::kWrap
                      : c == '~'  ? Element::kSignature
                                  : Element::kText;
    if (kind == Element::kText && c != '\0') {
      run += c;
      continue;
    }
    if (!run.empty())
      written.elements.push_back({.kind = Element::kText, .text = std::exchange(run, {}), .is_flush = in_signature});
    // Set after the pending run is stored, so text before "~" isn't flush and text after it is.
    in_signature |= kind == Element::kSignature;
    if (c != '\0') written.elements.push_back({.kind = kind});
  }
  return written;
}

class Attachment : public PostedPart {
 public:
  explicit Attachment(std::string bytes) : bytes_(std::move(bytes)) {}
  // Base64 makes 4 characters of 3 bytes, so 150,000 bytes are estimated at 200,000. Line ends
  // within the base64 text aren't counted.
  PostedSize Size() const override { return {bytes_.size() * 4 / 3, 1}; }
  std::size_t Write(PostingConverter& posting, std::vector<TextBlocks>& pieces,
                    const LineWriter::Limits& limits) override {
    ContentFields part;
    part.type = "application";
    part.subtype = "octet-stream";
    part.transfer_encoding = "base64";
    Base64Encoder out;
    out.Begin(pieces, limits);
    // Goes through the same writer as the data, after Begin, so that boundary and part header
    // count towards the section limit as well.
    posting.WritePartHeader(out, part);
    out.Write(bytes_);
    return out.End();
  }

 private:
  std::string bytes_;
};

std::string Joined(TextBlocks& text) {
  std::string joined;
  ChunkReader reader(text);
  for (std::string_view line; reader.Next(line) == ChunkReader::kLine;) joined += std::string(line) + "\r\n";
  return joined;
}

class PostingTest : public testing::Test {
 protected:
  struct Posted {
    std::vector<std::string> messages;  // whole, as they are sent
    std::size_t signature_lines = 0;
  };
  // Takes a text through the whole sequence. `eight_bit` stands in for the text engine's scan: the
  // converter doesn't search the text for such characters, so a test with "\xE9" in its text has
  // to pass true.
  Posted Post(const WrittenText& text, const PostingConverter::Settings& settings, bool eight_bit = false) {
    HeaderFields fields(settings.is_news);
    fields.subject = "Lunch";
    PostingConverter posting(text, fields, settings);
    // Accepted in advance, so nothing is asked about characters, but the scan is still stored.
    posting.CheckCharacters({.has_eight_bit = eight_bit}, true);
    // May ask about the length. A test with a long text must script an answer other than
    // cancelling, as the estimate is used below without a check.
    const auto estimate = posting.CheckSize(false);
    // Without a stop test Build can't be cancelled, so there is a result.
    auto sections = posting.Build({});
    Posted posted;
    for (std::size_t i = 0; i < sections->size(); ++i) {
      // Has to precede WriteHeaderLines, which writes the content type from the same fields.
      posting.SetSectionContentType(i + 1, sections->size());
      std::string message;
      for (const std::string& line : fields.WriteHeaderLines({.mime = estimate->needs_mime})) message += line + "\r\n";
      posted.messages.push_back(message + "\r\n" + Joined((*sections)[i]));
    }
    posted.signature_lines = posting.signature_lines();
    return posted;
  }
  // Cuts at the first empty line. In the first section of a split MIME message, what remains
  // begins with the header of the inner message.
  static std::string BodyOf(const std::string& message) { return message.substr(message.find("\r\n\r\n") + 4); }

  // How another mailer reads it: the type of each part, and the text or size of each leaf.
  std::string Read(const std::string& message) {
    // Gives a multipart as type(part part) and a leaf as type:'text' or, for an attachment,
    // type:size. The attachment's bytes are left in the file "attachment" for a closer look. If
    // the message has defects, the script stops before it prints, and the comparison fails.
    folder_.Write("message", message);
    folder_.Write("read.py",
                  "import email, sys\n"
                  "def show(part):\n"
                  "    if part.is_multipart(): return part.get_content_type() + '(' + ' '.join(map(show, "
                  "part.get_payload())) + ')'\n"
                  "    data = part.get_payload(decode=True)\n"
                  "    if part.get_content_maintype() == 'application': open('attachment', 'wb').write(data)\n"
                  "    return part.get_content_type() + ':' + (str(len(data)) if part.get_content_maintype() == "
                  "'application' else ascii(data.decode(part.get_content_charset('ascii')).strip()))\n"
                  "message = email.message_from_bytes(open('message', 'rb').read())\n"
                  "assert not message.defects, message.defects\n"
                  "print(show(message), end='')\n");
    return OutputOf(folder_, "/usr/bin/python3 read.py");
  }

  TestFolder folder_;
  // With no answers left a question counts as cancelled, which AsksAboutWhatMayNotPass makes use
  // of.
  ScriptedPrompts prompts_;
};

TEST_F(PostingTest, WritesWhatOtherMailersRead) {
  // kMixed opens the parenthesis that kFile closes, so the expected text goes between them.
  constexpr auto kMixed = "multipart/mixed(", kFile = " application/octet-stream:5000)";
  Attachment file(RandomBytes(5000));
  WrittenText plain = Written("Caf\xE9 <now>?\n"), with_file = plain;
  with_file.elements.push_back({.kind = Element::kPart, .text = {}, .part = &file});
  // Enriched text doubles "<", since a single one would start a formatting command. Python shows
  // that source as it is.
  const std::string text = "text/plain:'Caf\\xe9 <now>?'", enriched = "text/enriched:'Caf\\xe9 <<now>?'";
  const std::string both = "multipart/alternative(" + enriched + " " + text + ")";

  EXPECT_EQ(Read(Post(plain, {}, true).messages[0]), text);
  EXPECT_EQ(Read(Post(plain, {.is_mime = true}, true).messages[0]), text);
  EXPECT_EQ(Read(Post(plain, {.is_mime = true, .format = PostingConverter::kEnriched}, true).messages[0]), enriched);
  EXPECT_EQ(Read(Post(plain, {.is_mime = true, .format = PostingConverter::kBoth}, true).messages[0]), both);
  EXPECT_EQ(Read(Post(with_file, {.is_mime = true}, true).messages[0]), kMixed + text + kFile);
  // Whoever shows one of the two texts still has the attachment.
  EXPECT_EQ(Read(Post(with_file, {.is_mime = true, .format = PostingConverter::kBoth}, true).messages[0]),
            kMixed + both + kFile);
  // 7-bit plain text needs no MIME fields, even if MIME is switched on.
  EXPECT_EQ(Post(Written("Hi\n"), {.is_mime = true}).messages[0].find("Content-"), std::string::npos);
}

TEST_F(PostingTest, CutsLongMessagesIntoSections) {
  std::string text;
  // With line ends these are 85,890 bytes, more than one article of 59,500 and less than two.
  for (int i = 0; i < 3000; ++i) text += "line " + std::to_string(i) + " of a long article\n";
  // One answer for each of the two posts below, both for several sections.
  prompts_.answers = {kFirstOwn, kFirstOwn};
  const Posted plain = Post(Written(text), {.is_news = true});
  ASSERT_EQ(plain.messages.size(), 2u);
  std::string joined;
  for (const std::string& message : plain.messages) {
    // Leaves 500 bytes for the header above a full section.
    EXPECT_LT(message.size(), 60'000u);
    joined += BodyOf(message);
  }
  std::string expected;
  for (const std::string& line : SplitLines(text)) expected += line + "\r\n";
  EXPECT_TRUE(joined == expected);

  // Of a MIME message the sections' bodies, joined, are the message.
  const std::string bytes = RandomBytes(150'000);
  // 7 bytes of text and an estimated 200,000 of base64 make 3.2 mails of 62,464 bytes, hence 4
  // both in the question and in the result.
  Attachment file(bytes);
  WrittenText with_file = Written("Look:\n");
  with_file.elements.push_back({.kind = Element::kPart, .text = {}, .part = &file});
  const Posted partial = Post(with_file, {.is_mime = true, .author = 1, .domain = "example.com"});
  ASSERT_EQ(partial.messages.size(), 4u);
  EXPECT_NE(partial.messages[1].find("Content-Type: message/partial; number=2; total=4;"), std::string::npos);
  // Few programs can join them, so Enter sends one message.
  EXPECT_NE(prompts_.shown[1].lines[0].find("into about 4 messages"), std::string::npos);
  EXPECT_TRUE(prompts_.shown[1].second_is_default);
  EXPECT_FALSE(prompts_.shown[0].second_is_default);
  std::string whole;
  // The first body starts with the inner header, so the bodies in a row are a complete message
  // that Read can parse.
  for (const std::string& message : partial.messages) whole += BodyOf(message);
  EXPECT_EQ(Read(whole), "multipart/mixed(text/plain:'Look:' application/octet-stream:150000)");
  EXPECT_TRUE(folder_.Read("attachment") == bytes);
}

TEST_F(PostingTest, SectionsBecomeOneMessageAgain) {
  const std::string bytes = RandomBytes(150'000);
  Attachment file(bytes);
  WrittenText text = Written("Look \xE9:\n");
  text.elements.push_back({.kind = Element::kPart, .text = {}, .part = &file});
  prompts_.answers = {kFirstOwn};
  const Posted posted = Post(text, {.is_mime = true, .author = 1, .domain = "example.com"}, true);
  ASSERT_EQ(posted.messages.size(), 4u);

  const auto load = [&](std::uint32_t id) -> std::optional<SectionedMessageReader::Item> {
    auto stored = std::make_unique<TextBlocks>();
    for (std::string line : SplitLines(posted.messages[id])) {
      // SplitLines cuts at "\n", which leaves the "\r" that Post wrote at the end of the line.
      line.pop_back();
      stored->Append(line);
    }
    return SectionedMessageReader::Item{.text = std::move(stored)};
  };
  RecordedText shown;
  RecordedParts parts;
  RecordedDocument document(ReadPurpose::kReading);
  // The sections are handed over out of order, so the reader has to sort them by their numbers.
  SectionedMessageReader reader(load, {2, 0, 3, 1}, {&shown, &parts, &document});
  EXPECT_TRUE(reader.Run());
  EXPECT_EQ(reader.read_ids().size(), 4u);
  EXPECT_EQ(shown.Shown(), "Look \xE9:\n[attachment application/octet-stream 150000 bytes]");
  EXPECT_TRUE(ReadAll(*parts.attachments.at(0).data) == bytes);
}

// A stranger's message is read, answered, kept as a draft, opened again, sent, and read by who gets it.
TEST_F(PostingTest, AnswersArriveAsTheyWereWritten) {
  // The encoded subject contains a line break followed by "Bcc:". Decoded and sent again, it must
  // stay part of the subject and not become a header line. The name of the sender contains a comma
  // and has to survive as one mailbox.
  const ReadMessage received(
      "From: =?utf-8?b?TcO8bGxlciwgSsO2cmc=?= <joerg@example.com>\n"
      "To: ann@example.com\n"
      "Subject: =?iso-8859-1?q?Caf=E9=0D=0ABcc:_eve@example.com?=\n"
      "Message-ID: <2@example.com>\n"
      "References: <1@example.com>\n"
      "Content-Type: text/plain; charset=utf-8\n"
      "Content-Transfer-Encoding: quoted-printable\n"
      "\n"
      "At the caf=C3=A9?\n"
      "--=20\n"
      "J=C3=B6rg\n",
      ReadPurpose::kQuoting);
  // Reading for a quotation leaves out the signature below "-- ".
  ASSERT_EQ(received.shown, "At the caf\xE9?\n");
  MessageHeader original;
  ChunkReader stored(const_cast<TextBlocks&>(received.lines));
  std::vector<std::string> lines;
  ASSERT_TRUE(stored.ReadHeaderLines(lines));
  original.ParseHeaders(lines);

  HeaderFields draft;
  draft.from = "Ann <ann@example.com>";
  draft.to = {FormatMailbox(original.Author())};
  draft.bcc = {"boss@example.com"};
  draft.subject = "Re: " + original.subject;
  draft.references = "<1@example.com> <2@example.com>";
  // Just for the round trip through SaveFields and LoadFields. SetSectionContentType replaces the
  // content fields before the message is sent.
  draft.content.type_parameters = {{"name", "a b.txt"}, {"charset", "x"}};
  HeaderFields fields;
  fields.LoadFields(draft.SaveFields());
  EXPECT_EQ(fields.SaveFields(), draft.SaveFields());

  const std::string bytes = RandomBytes(3000);
  Attachment file(bytes);
  // Lines that are easily damaged on the way: one beginning with "From ", one with "=", which is
  // the escape character of quoted-printable, and a single ".", which ends a message in SMTP.
  WrittenText text = Written("> At the caf\xE9?\nFrom 10 = ten <o'clock>\n.\n");
  text.elements.push_back({.kind = Element::kPart, .text = {}, .part = &file});
  PostingConverter posting(text, fields, {.is_mime = true, .author = 1, .domain = "example.com"});
  posting.CheckCharacters({.has_eight_bit = true}, true);
  ASSERT_TRUE(posting.CheckSize(false)->needs_mime);
  auto sections = posting.Build({});
  ASSERT_EQ(sections->size(), 1u);
  posting.SetSectionContentType(1, 1);
  lines = fields.WriteHeaderLines({.mime = true});
  PrepareForSending(lines, false);
  std::string sent;
  for (const std::string& line : lines) sent += line + "\r\n";
  // The recipient of the blind copy was in the draft, but must not appear in the header that is
  // sent.
  EXPECT_EQ(sent.find("boss"), std::string::npos);

  const ReadMessage read(sent + "\r\n" + Joined((*sections)[0]));
  EXPECT_EQ(read.shown,
            "> At the caf\xE9?\nFrom 10 = ten <o'clock>\n.\n[attachment application/octet-stream 3000 bytes]");
  EXPECT_TRUE(ReadAll(*read.parts.attachments.at(0).data) == bytes);
  MessageHeader header;
  EXPECT_TRUE(header.ParseHeaders(lines));
  EXPECT_EQ(header.to, (Mailboxes{{"M\xFCller, J\xF6rg", "joerg@example.com"}}));
  EXPECT_TRUE(header.bcc.empty());
  // The two characters of the line break have become two spaces.
  EXPECT_EQ(header.subject, "Caf\xE9  Bcc: eve@example.com");
  EXPECT_EQ(header.references, (std::vector<std::string>{"<1@example.com>", "<2@example.com>"}));
}

TEST_F(PostingTest, LaysOutPlainText) {
  WrittenText text = Written("One two |three\n\n\tx\nlast\n~-- \nAnn\n");
  text.first_indent = 2;
  text.left_indent = 4;
  const Posted posted = Post(text, {});
  // A paragraph begins at 2 and its wrapped line at 4, and the space before the wrap is dropped.
  // The tab leads to column 8, an empty paragraph gets no spaces, and the signature starts at the
  // margin.
  EXPECT_EQ(BodyOf(posted.messages[0]), "  One two\r\n    three\r\n\r\n        x\r\n  last\r\n-- \r\nAnn\r\n");
  EXPECT_EQ(posted.signature_lines, 2u);
  // The count must be the same if the text goes through the quoted-printable encoder.
  EXPECT_EQ(Post(Written("Caf\xE9\n~-- \nAnn\n"), {.is_mime = true}, true).signature_lines, 2u);
}

TEST_F(PostingTest, FoldsEnrichedText) {
  const PostingConverter::Settings enriched{.is_mime = true, .format = PostingConverter::kEnriched};
  const std::string word(100, 'w'), angles = std::string(79, 'x') + "<<<";
  // In enriched text a single line break reads as a space, and n in a row as n - 1. So the 100
  // letters are folded after 80 with two breaks, and two paragraph ends become three.
  EXPECT_EQ(BodyOf(Post(Written(word + "\nend\n\n"), enriched).messages[0]),
            std::string(80, 'w') + "\r\n\r\n" + std::string(20, 'w') + "\r\n\r\nend\r\n\r\n\r\n");
  // A doubled "<" isn't torn apart: after 79 letters the pair would reach 81, so all three pairs
  // go to the next line.
  EXPECT_EQ(BodyOf(Post(Written(angles), enriched).messages[0]), std::string(79, 'x') + "\r\n\r\n<<<<<<\r\n");
}

TEST_F(PostingTest, AsksAboutWhatMayNotPass) {
  // 60,002 bytes with the line end: too long for an article, but not for a mail. Divided by 1024
  // and cut off, that is the 58k in the question.
  const WrittenText text = Written(std::string(60'000, 'x') + "\n");
  HeaderFields fields;
  PostingConverter mail(text, fields, {}), news(text, fields, {.is_news = true});
  EXPECT_TRUE(mail.CheckSize(false));
  EXPECT_TRUE(prompts_.shown.empty());
  EXPECT_FALSE(news.CheckSize(false));  // cancelled
  ASSERT_EQ(prompts_.shown.size(), 1u);
  EXPECT_NE(prompts_.shown[0].lines[0].find("The article to be posted is very long (58k)"), std::string::npos);

  // The transfer stays k7Bit and there is no long line, so a check that isn't accepted asks just
  // one question. The two answers serve the first two calls, and the third, already accepted,
  // needs none.
  const PostingConverter::Scan scan{
      .has_eight_bit = true, .odd_character = '\xE9', .odd_place = PostingConverter::Range{3, 4}};
  prompts_.answers = {kYes, kNo};
  EXPECT_EQ(mail.CheckCharacters(scan, false).answer, PostingConverter::kGoOn);
  const auto checked = mail.CheckCharacters(scan, false);
  EXPECT_EQ(checked.answer, PostingConverter::kShowRange);
  EXPECT_EQ(checked.range.begin, 3u);
  EXPECT_EQ(mail.CheckCharacters(scan, true).answer, PostingConverter::kGoOn);
}

}  // namespace
}  // namespace message
