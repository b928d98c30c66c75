// Bodies from strangers: whatever stands in them, every reader ends soon and touches no foreign memory.
#include <gtest/gtest.h>

#include <random>

#include "message/body/binhex_decoder.h"
#include "message/body/charset_converter.h"
#include "message/body/content_sniffer.h"
#include "message/body/decode_table.h"
#include "message/body/pgp_armour.h"
#include "message/body/regexp.h"
#include "message/html/html_reader.h"
#include "message/html/url.h"
#include "testkit/processor_time.h"

namespace message {
namespace {

// Starting from nearly proper input lets the changed texts get further into a reader than random
// bytes would. The line M1234567890 claims 45 bytes, which need 60 characters, but brings only 10.
constexpr std::string_view kSamples[] = {
    "(This file must be converted with BinHex 4.0)\n:#dP8!'Gd)!!!!!!!!!!!!!!!!!\x90\n$f0b\n:\n:\n",
    "QUJDREVGR0hJSktMTU5PUFFSU1RVVldYWVo=\nQUJD\n",
    "caf=E9 = =3D=\n=\n =4\n",
    "begin 644 x\n#0V%T\n`\nend\nM"
    "1234567890\n",
    "-----BEGIN PGP SIGNED MESSAGE-----\n- - -----BEGIN PGP MESSAGE-----\n-- \n- -x\n-----BEGIN PGP SIGNATURE-----\nx\n"
    "-----END PGP SIGNATURE-----\n",
    "<html><body bgcolor=#ffffff><h1 align=center>x</h1><ol><li>a<ul><li>b</ul></font><font size=-99999999999>\t&#65;"
    "&#99999999999;&amp;<a href='//h/../.;a?b#c'>d</a><img src=x><pre>\t\n\n</pre></ol></ol></blockquote>",
    "+AOk-\xC3\xA9\xE2\x82\xAC\xF0\x9F\x98\x80+AAAAAAA",
    "^(a|[^b-d]+)*x?\\w$",
};

// Runs one text through the readers and drops the results, since the callers care only about
// crashes, bad memory accesses and time. The lines are views into text, which has to stay
// unchanged meanwhile.
void ReadEverything(const std::string& text) {
  std::vector<std::string_view> lines;
  for (std::string_view left = text; !left.empty();) {
    const std::size_t end = std::min(left.find('\n'), left.size());
    lines.push_back(left.substr(0, end));
    left.remove_prefix(std::min(end + 1, left.size()));
  }
  TransferDecoder plain;
  QPDecoder quoted;
  Base64Decoder base64;
  BinHexDecoder binhex;
  DecodeTable uuencode, xxencode, own;
  xxencode.UseXxencode();
  // The text serves as its own alphabet, so this table may be short, repeat characters or lack the
  // blank.
  own.Adopt(text);
  PgpBlockTracker tracker;
  PgpBlock captured;
  captured.kind = PgpBlock::kCapture;
  std::string bytes;
  std::size_t number = 0;
  for (std::string_view line : lines) {
    for (TransferDecoder* decoder : std::initializer_list<TransferDecoder*>{&plain, &quoted, &base64, &binhex})
      decoder->Decode(line, bytes);
    for (DecodeTable* table : {&uuencode, &xxencode, &own}) table->DecodeDataLine(line, bytes);
    if (tracker.TrackLine(line, ++number).answer == PgpBlockTracker::kEnd) tracker.PopBlock();
    // This block gets all lines, whether or not the tracker saw a PGP block begin.
    captured.AddLine(line);
  }

  PartData data;
  data.Append(text);
  ContentSniffer(&data, text.substr(0, 20)).IsText();
  for (int charset : {0, 3, 20, 45, 70, 71, 200, 255}) {
    HtmlReader reader(text.substr(0, 10), text);
    reader.ReadPart(data, charset);
  }
  for (const char* charset : {"utf-7", "utf-8", "cp850"}) CharsetConverter().Convert(text, charset);
  CharsetConverter::CharsetCode(text);
  // The pattern is cut to 100 bytes while the text keeps its length, so for long texts only the
  // input of the match grows.
  RegExp(text.substr(0, 100), true).Match(text);  // The user writes the pattern.
  ResolveUrl(text, text);
}

TEST(HostileBodies, DoNoHarm) {
  // The fixed seed gives the same random numbers in each run, so a failure can be repeated with
  // the same build.
  std::mt19937 random(7);
  for (int i = 0; i < 1500; ++i) {
    std::string text(kSamples[random() % std::size(kSamples)]);
    // Between 0 and 7 changes are made, so some samples go through intact.
    for (unsigned changes = random() % 8; changes > 0; --changes) {
      // The position may be the very end: insert, erase and substr accept an index equal to the
      // size and throw beyond it.
      const std::size_t at = random() % (text.size() + 1);
      switch (random() % 4) {
        case 0:
          text.insert(at, 1, char(random()));
          break;
        case 1:
          text.erase(at, random() % 10);
          break;
        case 2:
          text.insert(at, text.substr(random() % (text.size() + 1), random() % 60));
          break;
        case 3:
          text.insert(at, kSamples[random() % std::size(kSamples)].substr(0, random() % 50));
          break;
      }
    }
    ReadEverything(text);
  }
}

// Long rows of one thing, on which careless readers take time that grows with the square of the length.
TEST(HostileBodies, EndSoon) {
  for (const char* piece :
       {"<", "<b>", "<ol>", "<font>x", "&", "&#1", "- ", "\n", "=", ":", "+", "\xC3", "a/../", "(", "[", " "}) {
    // The time covers building the text, which grows in proportion to its size, and all the
    // readers together, so a failure names the piece but not the reader.
    const double growth = testkit::GrowthOfTime(4'000, [&](std::size_t size) {
      std::string text;
      while (text.size() < size) text += piece;
      ReadEverything(text);
    });
    EXPECT_LT(growth, testkit::kMostGrowth) << piece;
  }
}

}  // namespace
}  // namespace message
