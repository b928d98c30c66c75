/*
 * Compares header texts with the exact strings expected for them: encoded words in both
 * directions, parameters in sections or with a character set, and quoted names. Eight-bit
 * characters stand as Windows-1252 bytes, so "\xE9" is "é" and "\x80" the euro sign. Several cases
 * go through encoding and decoding, to show that nothing is lost on the way.
 */
#include "message/header/encoded_words.h"

#include <gtest/gtest.h>

#include "message/header/parameters.h"
#include "message/header/quoting.h"

namespace message {
namespace {

TEST(EncodedWords, EncodeWhatIsNotAscii) {
  EXPECT_EQ(EncodeWords("plain = text_"), "plain = text_");
  EXPECT_EQ(EncodeWords("Re: Caf\xE9"), "Re: =?iso-8859-1?q?Caf=E9?=");
  // A blank becomes "_", so a real "_" has to be written as "=5F", just as "=" and "?" need their
  // codes.
  EXPECT_EQ(EncodeWords("a=b_c? \xE9"), "=?iso-8859-1?q?a=3Db=5Fc=3F_=E9?=");
  EXPECT_EQ(EncodePhrase("Lars, \xC5"), "=?iso-8859-1?q?Lars=2C_=C5?=");
}

TEST(EncodedWords, LongTextsComeBackWhole) {
  std::string text;
  for (int i = 0; i < 40; ++i) text += "caf\xE9 _=? ";
  const std::string encoded = EncodeWords("Re: " + text);
  // Starts behind "Re: ", which isn't encoded. The 360 characters after it need many words, and
  // RFC 2047 allows 75 characters for each.
  std::size_t begin = 4;
  while (begin < encoded.size()) {
    const std::size_t end = std::min(encoded.find(' ', begin), encoded.size());
    EXPECT_LE(end - begin, 75u);
    begin = end + 1;
  }
  EXPECT_EQ(DecodeWords(encoded), "Re: " + text);
}

// Blanks and line ends between two encoded words vanish, but those before plain text stay. In the
// "Zu" case the "ü" is cut: C3 ends a q word, and BC begins the base64 word "vGNr", which is BC 63
// 6B. In the last case C3 and "x" make no character, so the first word stays as written.
TEST(EncodedWords, DecodeWhatOthersWrite) {
  for (const auto& [written, text] : {
           std::pair{"=?ISO-8859-1?Q?a?= \r\n =?iso-8859-1?b?Yg==?=  c", "ab  c"},
           {"=?US-ASCII*en?Q?Keith_Moore?= <x>", "Keith Moore <x>"},
           {"=?utf-8?Q?Caf=C3=A9?=", "Caf\xE9"},
           {"=?iso-8859-1?q?Don=92t?=", "Don\x92t"},  // as we write it, too
           {"a =?iso-8859-1?x?a?= b", "a =?iso-8859-1?x?a?= b"},
           {"=?iso-8859-1?q?open", "=?iso-8859-1?q?open"},
           {"=?a?b =?iso-8859-1?q?c?=", "=?a?b c"},
           {"=?nowhere?q?a=E9?= =?iso-8859-1?q?b?=", "=?nowhere?q?a=E9?=b"},
           {"Zu=?utf-8?q?r=C3?= =?UTF-8?b?vGNr?= =?utf-8?q?_=C3=A9?=",
            "Zur\xFC"
            "ck \xE9"},
           {"=?utf-8?q?r=C3?= =?utf-8?q?x?=", "=?utf-8?q?r=C3?=x"},
       })
    EXPECT_EQ(DecodeWords(written), text) << written;
  EXPECT_EQ(DecodeWords("=?nowhere?q?a=E9?=", Unconvertible::kTakeBytes), "a\xE9");
}

TEST(EncodedWords, PassOnOnlyWhatStaysWithinTheName) {
  // The blank goes into the first word as "_", because one between two encoded words would be
  // dropped by the reader.
  EXPECT_EQ(EncodePhrase("\xE9 =?nowhere?q?a=E9?="), "=?iso-8859-1?q?=E9_?= =?nowhere?q?a=E9?=");
  // These words hold specials, so they are encoded once more as plain text instead of being passed
  // on.
  const std::string name = "\xE9 =?nowhere?q?<eve@example.org>,\"?= =?nowhere?q?\"?=";
  EXPECT_EQ(EncodePhrase(name).find_first_of("<>@,\""), std::string::npos) << EncodePhrase(name);
  EXPECT_EQ(DecodeWords(EncodePhrase(name)), name);
}

// A subject goes back out in the reply: it must not bring headers of its own.
TEST(EncodedWords, NeverHoldLineEnds) {
  EXPECT_EQ(DecodeWords("=?iso-8859-1?q?a=0D=0ABcc:_x=00?=\nb"), "a  Bcc: x  b");
  // The length is given because the text would otherwise end before its "\0".
  EXPECT_EQ(EncodeWords(std::string_view("a\r\nBcc: x\0", 10)), "a  Bcc: x ");
}

// Only sections with a star at the end have their percent codes decoded, so "%C3 b" stays as it
// is, and so does a "%" without digits. "x*123" has no section 0 and keeps its whole name.
TEST(Parameters, JoinSectionsInAnyOrder) {
  const Parameters parameters = AssembleParameters({{"name*1", "%C3 b"},
                                                    {"size", "3"},
                                                    {"NAME*0*", "iso-8859-1'en'a%E9%"},
                                                    {"x*123", "a"},
                                                    {"title*", "utf-8''%C3%A9%0a"},
                                                    {"plain", "=?iso-8859-1?q?=E9?="},
                                                    {"name*2*", "%20c"}});
  EXPECT_EQ(
      parameters,
      (Parameters{{"name", "a\xE9%%C3 b c"}, {"size", "3"}, {"x*123", "a"}, {"title", "\xE9 "}, {"plain", "\xE9"}}));
}

// The same kind of name is written in two ways: as a quoted encoded word in Content-Type, and with
// percent codes and a character set in Content-Disposition. The euro sign isn't in iso-8859-1, so
// that name goes out as utf-8.
TEST(Parameters, AreQuotedOrEncoded) {
  EXPECT_EQ(FormatTypeParameter({"boundary", "a=b"}), "boundary=\"a=b\"");
  EXPECT_EQ(FormatTypeParameter({"boundary", "a'b"}), "boundary=\"a'b\"");  // Python finds no parts without quotes.
  EXPECT_EQ(FormatTypeParameter({"charset", "us-ascii"}), "charset=us-ascii");
  EXPECT_EQ(FormatTypeParameter({"name", "caf\xE9 1.txt"}), "name=\"=?iso-8859-1?q?caf=E9_1=2Etxt?=\"");
  EXPECT_EQ(FormatDispositionParameter({"filename", "my \"file\".txt"}), "filename=\"my \\\"file\\\".txt\"");
  EXPECT_EQ(FormatDispositionParameter({"filename", "caf\xE9\t'1'.txt"}),
            "filename*=iso-8859-1'en-gb'caf%E9%09%271%27.txt");
  EXPECT_EQ(FormatDispositionParameter({"filename", "5 \x80\x7F.txt"}), "filename*=utf-8'en-gb'5%20%E2%82%AC%3F.txt");
}

TEST(Quoting, Names) {
  EXPECT_EQ(QuotePhrase("John Smith"), "John Smith");
  EXPECT_EQ(QuotePhrase("Smith, J."), "\"Smith, J.\"");
  EXPECT_EQ(QuotePhrase("a\"b\\"), "\"a\\\"b\\\\\"");
  // Nested quotes go as well, and a run of blanks becomes one.
  EXPECT_EQ(StripQuotes(" \" \"Ann  \t Example\"\""), "Ann Example");
}

}  // namespace
}  // namespace message
