// Mail as programs write it today: UTF-8, typographic characters, tables, and addresses that bend the rules.
#include <gmock/gmock.h>

#include "message/body/decode_table.h"
#include "message/header/encoded_words.h"
#include "message/header/header_fields.h"
#include "message/html/html_reader.h"
#include "message/mime/testing/recorded_display.h"
#include "message/posting/posting_converter.h"
#include "platform/base/host_text.h"
#include "testkit/processor_time.h"

namespace message {
namespace {

using Texts = std::vector<std::string>;
using testing::HasSubstr;

// Each line in `more` must bring its own line end, as the empty line before the body follows
// directly. The body gets a final line end, which is why many expected texts end in one.
std::string Mail(const std::string& type, const std::string& body, const std::string& more = "") {
  return "From: ann@example.com\nMIME-Version: 1.0\nContent-Type: " + type + "\n" + more + "\n" + body + "\n";
}

// In UTF-8, with a box for the mark.
std::string Readable(std::string_view screen_text) {
  std::string text;
  // Converting one character at a time works because Windows-1252 has one byte for each.
  for (char c : screen_text) text += c == kMissingCharacter ? "□" : Utf8FromWindows1252({&c, 1});
  return text;
}

std::string OnScreen(std::string_view text) {
  std::string converted;
  // Fails the test if the text has a character that Windows-1252 lacks, so it suits only texts
  // that the screen can show in full.
  EXPECT_TRUE(Windows1252FromUtf8(text, &converted));
  return converted;
}

TEST(TodaysMail, TextsShowWhatTheScreenHasAndMarkTheRest) {
  const std::string base64 = "Content-Transfer-Encoding: base64\n",
                    quoted = "Content-Transfer-Encoding: quoted-printable\n";
  // Each pair is a whole mail and its text on screen. Without a charset, valid UTF-8 is read as
  // such and a lone 0xEB as Windows-1252. Bytes 0x93 and 0x94 count as quotation marks even under
  // iso-8859-1. An emoji with its modifier gives one box, not two. Base64 goes on after padding in
  // mid-text but ends at a plain footer, and a CR LF split between two of its lines is still one
  // line end. A "begin" line starts a file only if a mode such as 644 follows, even if a soft line
  // break splits its name.
  for (const auto& [mail, shown] : {
           std::pair{Mail("text/plain; charset=utf-8", "Grüße – Zoë, 5 €"), "Grüße – Zoë, 5 €\n"},
           {Mail("text/plain; charset=utf-8", "\xEF\xBB\xBFŁódź 👋🏽❤️ café\u202F!"), "□ód□ □□ café !\n"},
           {Mail("text/plain; charset=iso-8859-2", "Dvo\xF8\xE1k"), "Dvo□ák\n"},
           {Mail("text/plain; charset=iso-8859-1", "\x93Hello\x94"), "“Hello”\n"},
           {Mail("text/plain; charset=windows-1252", "\x93Hello\x94"), "“Hello”\n"},
           {Mail("text/plain", "5 € für Zoë"), "5 € für Zoë\n"},
           {Mail("text/plain", "Zo\xEB"), "Zoë\n"},
           {Mail("text/html", "5 € für Zoë"), "[text/html: {5 € für Zoë }]"},
           {Mail("text/plain", "total = 150=21", quoted), "total = 150!\n"},
           {Mail("text/plain", "Zmlyc3Q=\nc2Vjb25k", base64), "firstsecond"},
           {Mail("text/plain", "Zmlyc3Q=\n-- \nThe list's footer", base64), "first"},
           {Mail("text/plain", "b25lCnR3bwo=", base64), "one\ntwo\n"},
           {Mail("text/plain; charset='utf-8'", "Zoë", "Content-Transfer-Encoding: 8bits\n"), "Zoë\n"},
           {Mail("multipart/mixed; boundary=b",
                 "--b\nContent-Type: text/plain\nNo empty line\n--b\nContent-Type: text/plain\n\nBye\n--b--"),
            "No empty line\nBye"},
           {Mail("text/plain", "b24N\nCnR3bw==", base64), "on\ntwo"},
           {Mail("text/plain; charset=utf-8", "begin 644 café.txt\n#0V%T\n`\nend"), "[file \"café.txt\" 3 bytes]"},
           {Mail("text/plain", "Caf=E9\nbegin 644 a=\n.txt\n#0V%T\n`\nend\nau =\nlait", quoted),
            "Café\n[file \"a.txt\" 3 bytes]au lait\n"},
           {Mail("text/plain; charset=utf-8", "begin with=3Dthis=\n=20one", quoted), "begin with=this one\n"},
       })
    EXPECT_EQ(Readable(ReadMessage(mail).shown), shown) << mail;
}

TEST(TodaysMail, LinesThatFlowAreJoined) {
  // With delsp=yes the blank at a line's end is removed before joining, so "To st " and "op it"
  // give "To stop it". Of the two blanks after "see" one remains, and the blank that begins the
  // next line goes.
  const std::string type = "text/plain; charset=utf-8; format=flowed; delsp=yes",
                    text = "To st \nop it, see  \n http://a.example/?b \nc\n>> You  \n>> say \n> no\n-- \nAnn";
  // "say " ends in a blank too, but the next line is quoted less deeply, so they stay apart. The
  // signature line "-- " also keeps its blank and its own line.
  const std::string shown = "To stop it, see http://a.example/?bc\n>> You say\n> no\n-- \nAnn\n";
  EXPECT_EQ(ReadMessage(Mail(type, text)).shown, shown);
  // The line end is inside the encoded bytes, so joining has to come after decoding.
  EXPECT_EQ(ReadMessage(Mail(type, "VG8gc3QgCm9wIGl0Lg==", "Content-Transfer-Encoding: base64\n")).shown,
            "To stop it.");
  // Without delsp=yes nothing is joined or removed.
  EXPECT_EQ(ReadMessage(Mail("text/plain; format=flowed", text)).shown, text + "\n");
  // The line before a file ends in a blank, but joining it to the "begin" line would hide the
  // file.
  EXPECT_EQ(ReadMessage(Mail(type, "a file \nbegin 644 a.txt\n#0V%T\n`\nend\nb")).shown,
            "a file\n[file \"a.txt\" 3 bytes]b\n");
}

// Whoever signs above a quotation may answer below it.
TEST(TodaysMail, AReplyQuotesWhatStandsBelowASignature) {
  const std::string answers = "Yes!\n-- \nCleo\n\n> When?\nAt nine.\n";
  // Only a signature with nothing below it is left out of the quotation. In the second case the
  // last one goes, while the first stays because an answer follows it.
  for (const auto& [text, quoted] : {std::pair{answers, answers},
                                     {answers + "-- \nCleo\n", answers},
                                     {std::string("Yes!\n-- \nCleo\n"), std::string("Yes!\n")}})
    EXPECT_EQ(ReadMessage(Mail("text/plain", text.substr(0, text.size() - 1)), ReadPurpose::kQuoting).shown, quoted);
  EXPECT_THAT(
      ReadMessage(Mail("text/html", "Yes!<br>-- <br>Cleo<blockquote>When?</blockquote>At nine."), ReadPurpose::kQuoting)
          .shown,
      HasSubstr("At nine."));
}

TEST(TodaysMail, HtmlKeepsApartWhatWasApart) {
  for (const auto& [html, shown] : {
           // Cells are kept apart by exactly one blank, even where "3 " brings its own and another
           // stands between the tags. Each row ends its line, also before the text behind the
           // table.
           std::pair{"100<br/>200<br />300", "100\n200\n300"},
           {"<table><tr><td>2</td><td>15.00</td></tr><tr><th>3 </th> <td>9</td></tr></table>Sum", "2 15.00\n3 9\nSum"},
           {"Don&#8217;t &#x2013; &euro;5 &#8594; &hellip;", "Don’t – €5 □ …"},
       }) {
    HtmlReader reader;
    reader.ReadText(html);
    RecordedText text;
    for (const HtmlRun& run : reader.runs()) text.AddRun(run);
    EXPECT_EQ(Readable(text.Shown()), shown);
  }
  // In KOI8-R these two bytes are Cyrillic letters, which the screen lacks, hence the boxes. The
  // literal is split because "e" is a hexadecimal digit and would be taken into the escape before
  // it.
  EXPECT_THAT(Readable(ReadMessage(Mail("text/html; charset=koi8-r",
                                        "Gr\xFC\xDF"
                                        "e"),
                                   ReadPurpose::kQuoting)
                           .shown),
              HasSubstr("Gr□□e"));
}

TEST(TodaysMail, AHugeLinkIsReadOnceAndShared) {
  std::string html = "<a href=\"";
  for (int i = 0; i < 800'000; ++i) html += "&amp;";
  html += "\">";
  // Each "<b>" starts another run inside the same link. A copy of the 800,000 characters for each
  // of the thousand runs would take some 800 MB.
  for (int i = 0; i < 1000; ++i) html += "x<b>";
  HtmlReader reader;
  EXPECT_LT(testkit::ProcessorSeconds([&] { reader.ReadText(html); }), 10);
  // Equal addresses, not just equal texts, show that the first and last run share one link.
  EXPECT_EQ(reader.runs().front().link.view().data(), reader.runs().back().link.view().data());
}

TEST(TodaysMail, SavedTextsKeepTheirBytes) {
  const ReadMessage read(Mail("text/csv; charset=utf-8", "YTvigqwKYjvFgQ==",
                              "Content-Transfer-Encoding: base64\nContent-Disposition: attachment; filename=a.csv\n"));
  ASSERT_EQ(read.parts.box_results.size(), 1u);
  // The saved bytes still hold the "Ł" that the screen can only show as a box, so they cannot have
  // been made from the converted text.
  EXPECT_EQ(ReadAll(*read.parts.box_results[0].bytes), "a;€\nb;Ł");
  EXPECT_THAT(Readable(read.shown), HasSubstr("a;€\nb;□"));
}

TEST(TodaysMail, AMultipartMayNameAnEncodingThatOnlyItsPartsHave) {
  // The part itself is plain text. Decoding the whole body by the outer header would damage the
  // boundary lines, and the last value is not even a transfer encoding.
  for (const std::string encoding : {"base64", "quoted-printable", "iso-8859-1"})
    EXPECT_EQ(ReadMessage(Mail("multipart/mixed; boundary=b", "--b\n\nHello\n--b--",
                               "Content-Transfer-Encoding: " + encoding + "\n"))
                  .shown,
              "Hello")
        << encoding;
}

TEST(TodaysMail, DamagedPartsRaiseOneAlert) {
  // The asterisk is outside the base64 alphabet, so each of the three parts is damaged. All of
  // them must still become attachments, with a single prompt between them.
  const std::string part = "--b\nContent-Type: image/gif\nContent-Transfer-Encoding: base64\n\nQU*D\n";
  const ReadMessage read(Mail("multipart/mixed; boundary=b", part + part + part + "--b--"));
  EXPECT_EQ(read.parts.attachments.size(), 3u);
  EXPECT_EQ(read.prompts.shown.size(), 1u);
}

// Rotating 0xFFFF leaves it unchanged; adding 0x56 gives 0x10056 - 1 = 0x10055, of which 16 bits
// keep 0x55.
TEST(TodaysMail, TheSumWrapsAround) { EXPECT_EQ(BsdSum("V", 0xFFFF), 'V' - 1); }

TEST(TodaysMail, TheAddressInAngleBracketsHoldsUnchanged) {
  for (const auto& [written, address] : {
           std::pair{"Shop [Sales] <shop@example.org>", "shop@example.org"},
           {"boss@example.org <other@example.net>", "other@example.net"},
           {"first..last@example.org", "first..last@example.org"},
           {"Ann <first..last.@example.org>", "first..last.@example.org"},
           {"John Smith Jr. <john@example.org>", "john@example.org"},
           {"=?utf-8?q?Shop_>_Sales?= <shop@example.org>", "shop@example.org"},
           {"=?utf-8?q?I_<3_you?= <ann@example.org>", "ann@example.org"},
       }) {
    MessageHeader header;
    // The address stands between two others in To, so a comma, bracket or decoded "<" in its name
    // that was misread would change the count of three.
    header.ParseHeaders(
        Texts{std::string("From: ") + written, std::string("To: a@example.com, ") + written + ", b@example.com"});
    EXPECT_EQ(header.Author().address, address);
    ASSERT_EQ(header.to.size(), 3u) << written;
    EXPECT_EQ(header.to[1].address, address);

    // Sends the author back out as a reply's recipient and reads it again: names with brackets or
    // dots must be quoted or encoded so that the address survives. The count of 1 also shows that
    // parsing replaces the earlier recipients.
    HeaderFields reply;
    reply.to = {FormatMailbox(header.Author())};
    header.ParseHeaders(reply.WriteHeaderLines({}));
    ASSERT_EQ(header.to.size(), 1u) << written;
    EXPECT_EQ(header.to[0].address, address);
  }
  MessageHeader header;
  // A bare comma in the name must not split the author in two, and an address needs no angle
  // brackets behind a quoted name.
  for (const char* from : {"From: Example, Ann <ann@example.com>", "From: \"Ann\" ann@example.com"}) {
    header.ParseHeaders(Texts{from});
    EXPECT_EQ(header.Author().address, "ann@example.com");
  }
}

// Base64 often ends with "=", which looks like the start of another encoded word.
TEST(TodaysMail, RecipientsWithEncodedNamesStayApart) {
  MessageHeader header;
  // The second recipient begins with an empty encoded word, which must add nothing to the name.
  // The backslash keeps the two question marks and the equals sign from forming a trigraph.
  header.ParseHeaders(
      Texts{"To: =?utf-8?B?Sm9zw6k=?= <jose@example.org>, =?utf-8?q?\?= =?utf-8?q?Zo=C3=AB?= "
            "<zoe@example.org>, =?utf-8?B?QW5u?= <ann@example.org>"});
  EXPECT_EQ(header.to, (Mailboxes{{OnScreen("José"), "jose@example.org"},
                                  {OnScreen("Zoë"), "zoe@example.org"},
                                  {"Ann", "ann@example.org"}}));
}

TEST(TodaysMail, HeadersMayHoldRawUtf8) {
  // The names come in three forms: quoted with a comma inside, as a comment behind the address,
  // and as an encoded word within quotation marks. The subject mixes raw UTF-8 with an encoded
  // word.
  const ReadMessage read(
      "From: Zoë Grüße <zoe@example.org>\nTo: \"Müller, Jörg\" <joerg@example.org>, ann@example.org (Änn), "
      "\"=?utf-8?q?M=C3=BCller=2C_J=C3=B6rg?=\" <joerg@example.net>\n"
      "Subject: Re: Café – 5 € =?utf-8?q?=C3=A0?= Łódź\nMIME-Version: 1.0\n"
      "Content-Type: image/gif; name=\"Übersicht.gif\"\nContent-Disposition: attachment; filename=\"Übersicht.gif\"\n"
      "Content-Description: Größe\n\nGIF89a\n");
  ASSERT_EQ(read.parts.attachments.size(), 1u);
  EXPECT_EQ(Readable(read.parts.attachments[0].file_name), "Übersicht.gif");
  EXPECT_EQ(Readable(read.parts.attachments[0].caption), "Größe");
  MessageHeader header;
  header.ParseHeaders(read.document.header_lines);
  // The reply prefix is not part of the parsed subject; has_reply_prefix holds it.
  EXPECT_EQ(Readable(header.subject), "Café – 5 € à □ód□");
  EXPECT_EQ(Readable(header.Author().name), "Zoë Grüße");
  EXPECT_EQ(Readable(header.to.at(0).name), "Müller, Jörg");
  EXPECT_EQ(Readable(header.to.at(1).name), "Änn");
  EXPECT_EQ(Readable(header.to.at(2).name), "Müller, Jörg");

  // Header lines may also be in Windows-1252 already. These bytes are not valid UTF-8 and must
  // come through unchanged.
  header.ParseHeaders(Texts{"Subject: " + OnScreen("Café – déjà"), "From: " + OnScreen("Zoë") + " <zoe@example.org>"});
  EXPECT_EQ(Readable(header.subject + header.Author().name), "Café – déjàZoë");
}

TEST(TodaysMail, SubjectsSurviveAReply) {
  EXPECT_EQ(Readable(DecodeWords("=?utf-8?q?Don=E2=80=99t_=E2=86=92?=")), "Don’t □");
  std::string accents, words = "Words";
  // Both subjects are far too long for one line: one has to be split into several encoded words
  // without breaking a character, the other folded at its blanks.
  for (int i = 0; i < 300; ++i) accents += "é", words += " and more";
  const std::string foreign = "=?koi8-r?b?8NLJ18XU?=";
  for (const auto& [subject, read_back] : {
           // Each pair is a subject as the program holds it and as it reads back after writing.
           // The mark for a missing character goes out as a question mark.
           std::pair{OnScreen(accents), accents},
           {words, words},
           {OnScreen("Re: 5 € – “café” ") + kMissingCharacter, "Re: 5 € – “café” ?"},
           {OnScreen("Zoë: ") + foreign, "Zoë: " + foreign},
       }) {
    HeaderFields fields;
    fields.subject = subject;
    const Texts lines = fields.WriteHeaderLines({});
    // What is written must be pure ASCII, in lines of at most 90 characters.
    for (const std::string& line : lines) EXPECT_TRUE(line.size() <= 90 && !HasEightBit(line)) << line;
    MessageHeader header;
    header.ParseHeaders(lines);
    EXPECT_EQ((header.has_reply_prefix ? "Re: " : "") + Readable(header.subject), read_back);
  }
  // A word in a charset that was left undecoded is passed on as it stands; encoding it again would
  // hide it from readers who know that charset.
  EXPECT_THAT(EncodeWords(OnScreen("Zoë: ") + foreign), testing::EndsWith(foreign));
}

TEST(TodaysMail, AQuotedEuroSignGoesOutAsUtf8) {
  WrittenText text;
  // The euro sign has a place in Windows-1252 but not in iso-8859-1, so the charset chosen for the
  // text decides whether it arrives.
  text.elements = {{WrittenText::Element::kText, OnScreen("> 5 € ") + kMissingCharacter},
                   {WrittenText::Element::kParagraphEnd}};
  HeaderFields fields;
  PostingConverter posting(text, fields, {.is_mime = true});
  posting.CheckCharacters({.has_eight_bit = true}, true);
  auto sections = posting.Build({});
  posting.SetSectionContentType(1, 1);
  EXPECT_EQ(fields.content.type_parameters.at(0).value, "utf-8");
  ChunkReader reader(sections->front());
  std::string_view line;
  ASSERT_EQ(reader.Next(line), ChunkReader::kLine);
  // The euro sign takes three bytes in UTF-8, each written as "=" and two digits, while the
  // missing character becomes a plain question mark.
  EXPECT_EQ(line, "> 5 =E2=82=AC ?");
}

}  // namespace
}  // namespace message
