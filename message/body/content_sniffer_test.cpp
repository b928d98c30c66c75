/*
 * Checks what ContentSniffer concludes from a part's bytes, file name and line ends, and which
 * media types it then allows. The larger tests are tables: each row builds an input, makes one
 * sniffer from it and compares its answers. Short inputs go in as strings, the long texts through
 * a PartData. The wording of media types is tested at the end, without a sniffer.
 */
#include "message/body/content_sniffer.h"

#include <gtest/gtest.h>

#include "message/body/media_types.h"

namespace message {
namespace {

std::string Filled(std::string start, std::size_t size = 200) {
  // The filler 0xF0 brings a signature to the wanted size. At 200 bytes a GIF is recognized under
  // the name x.dat; at 127 only the name x.gif still leads to it.
  start.resize(size, '\xF0');
  return start;
}

TEST(ContentSniffer, KnowsKinds) {
  using namespace std::string_literals;
  // The s suffix keeps the NUL bytes inside the JPEG and TIFF signatures; without it a string
  // would end at the first one. Contents win over the name, as MZ in x.gif shows, but the name
  // settles what D0 CF leaves open: Excel for budget.xlsheet, KindOfficeOther for notes.txt.
  for (const auto& [bytes, name, kind, subtype, extension] : {
           std::tuple{Filled("GIF"), "x.dat", KindGif, "gif", "GIF"},
           {Filled("GIF", 127), "x.gif", KindGif, "gif", "GIF"},
           {Filled("GIF", 127), "x", KindUnknown, "octet-stream", ""},
           {Filled("MZ"), "x.gif", KindExecutable, "octet-stream", ""},
           {Filled("\xFF\xD8\xFF\xE0\0\x10JFIF"s), "photo.jpg", KindJpeg, "jpeg", "JPG"},
           {Filled("\xFF\xD8\xFF\xE0\0\x10JFIF"s), "photo", KindJpeg, "jpeg", "JPEG"},
           {Filled("MM\0\x2A"s), "x", KindTiff, "tiff", "TIFF"},
           {Filled("II\0\x2A"s), "x", KindUnknown, "octet-stream", ""},
           {Filled("\xD0\xCF"), "budget.xlsheet", KindExcel, "vnd.ms-excel", "XLS"},
           {Filled("\xD0\xCF"), "notes.txt", KindOfficeOther, "octet-stream", ""},
           {Filled("PK"), "files", KindZip, "zip", "ZIP"},
           {Filled("PK"), "report.docx", KindZip, "octet-stream", ""},
           {Filled("x"), "sound.wav", KindWave, "basic", "WAV"},
           {Filled("x"), "letter.doc", KindUnknown, "octet-stream", ""},
           {Filled("\x78\x9F\x3E\x22"), "winmail.dat", KindTnef, "vnd.ms-tnef", ""},
       }) {
    const ContentSniffer sniffer(bytes, name);
    EXPECT_EQ(sniffer.kind(), kind) << name;
    EXPECT_EQ(sniffer.subtype(), subtype) << name;
    EXPECT_EQ(sniffer.extension(), extension) << name;
  }
}

TEST(ContentSniffer, KnowsTexts) {
  std::string lines, binary;
  for (int i = 0; i < 1000; ++i) {
    lines += "some words to read\r\n";  // one of the line ends lies in two blocks of the data
    // Multiples of 7 run through all 256 byte values, zero and control bytes included.
    binary += char(i * 7);
  }
  std::string bare = lines;
  std::erase(bare, '\r');
  for (const auto& [bytes, type, ends, text, bare_ends] : {
           std::tuple{lines, "text", ContentSniffer::kCrLf, true, false},
           {bare, "text", ContentSniffer::kLf, true, true},
           {bare + "\xC3\x84\xC3\x9F \xE2\x80\x93 \xE2\x80\x9C\n", "text", ContentSniffer::kLf, true, true},  // UTF-8
           {bare + "\x93 \x96 \x80\n", "text", ContentSniffer::kLf, true, true},  // Windows-1252
           {"%PDF-1.4\n" + bare, "application", ContentSniffer::kLf, true, true},
           {binary, "application", ContentSniffer::kNoLines, false, false},
           {std::string(), "application", ContentSniffer::kNoLines, false, false},
       }) {
    PartData data;
    // The 20000 bytes of lines and 19000 of bare exceed what PartData keeps without blocks and the
    // 1000 of binary don't, so both ways of storing are sniffed.
    data.Append(bytes);
    const ContentSniffer sniffer(&data, "x.dat");
    EXPECT_EQ(sniffer.type(), type);
    EXPECT_EQ(sniffer.statistics().line_ends, ends) << type;
    EXPECT_EQ(sniffer.IsText(), text);
    EXPECT_EQ(sniffer.HasBareLineEnds(), bare_ends);
    EXPECT_EQ(sniffer.PrefersQuotedPrintable(), text);
  }
  EXPECT_TRUE(ContentSniffer("abc", "x").IsText());
}

TEST(ContentSniffer, FiltersTypes) {
  const ContentSniffer gif(Filled("GIF"), "x.gif", "image", "gif"), unknown(Filled("x"), "notes.dat");
  EXPECT_FALSE(gif.IsAcceptable("image", "jpeg"));
  EXPECT_TRUE(gif.IsAcceptable("Application", "octet-stream"));
  EXPECT_FALSE(unknown.IsAcceptable("image", "gif"));
  EXPECT_TRUE(unknown.IsAcceptable("image", "x-bmp"));

  std::vector<std::string> types = ListMediaTypes(MediaKind::kDiscrete), subtypes;
  // Of the six discrete types, audio, model and video are struck out for a GIF.
  gif.FilterTypes(types);
  EXPECT_EQ(types, (std::vector<std::string>{"application", "image", "text"}));
  EXPECT_TRUE(ListMediaSubtypes("IMAGE", &subtypes, MediaKind::kDiscrete));
  EXPECT_EQ(subtypes.size(), 8u);
  EXPECT_EQ(gif.FilterSubtypes("image", subtypes), "");
  EXPECT_EQ(subtypes, std::vector<std::string>{"gif"});
  EXPECT_FALSE(ListMediaSubtypes("image", nullptr, MediaKind::kComposite));
}

TEST(MediaTypes, HaveNames) {
  EXPECT_EQ(DescribeMediaType("Text", "x-vcard"), "\"x-vcard\" text");
  EXPECT_EQ(DescribeMediaType("application", "zip"), "application/zip");
}

}  // namespace
}  // namespace message
