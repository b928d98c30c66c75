#include "message/html/html_reader.h"

#include <gtest/gtest.h>

#include <random>

#include "message/body/charset_converter.h"
#include "message/html/url.h"

namespace message {
namespace {

// Each run as "[format text]", plain text without the brackets; "/" for the end of a line.
std::string Read(std::string_view html) {
  HtmlReader reader("x://h/a/", "b");
  reader.ReadText(html);
  std::string text;
  for (const HtmlRun& run : reader.runs()) {
    if (run.format.kind() == TextFormat::kLineEnd) {
      text += '/';
      continue;
    }
    std::string format;
    if (run.format.flags & TextFormat::kBold) format += 'b';
    if (run.format.flags & TextFormat::kItalic) format += 'i';
    if (run.format.flags & TextFormat::kUnderline) format += 'u';
    if (run.format.flags & TextFormat::kFixedPitch) format += 'f';
    if (run.format.flags & TextFormat::kStartsItem) format += '*';
    if (run.format.quote_depth()) format += '>';
    if (run.format.size != 3) format += std::to_string(run.format.size);
    if (run.format.level) format += "@" + std::to_string(run.format.level);
    if (run.format.item != 0xFFFF) format += "#" + std::to_string(run.format.item);
    if (!run.link.empty()) format += "=" + std::string(run.link);
    text += format.empty() ? run.text : "[" + format + " " + run.text + "]";
  }
  return text;
}

TEST(HtmlReader, ReadsTexts) {
  for (const auto& [html, text] : {
           std::pair{"a<B>b</B>c", "a[b b]c"},
           {"x  \r\n\t y", "x y"},
           {"<pre>x  y\tz\r\n\r\nq</pre>", "[f x  y    z]//[f q]/"},
           {"&lt;&amp;&#65;&copy; &notin; &zzz; AT&T &frac12 &#8217; &#10;",
            "<&A\xA9 \xACin; &zzz; AT&T \xBD \x92 &#10;"},
           {"<P>one<P>two", "/one//two//"},
           {"<p align=right>end", "/[@251 end]//"},
           {"<OL><LI>a<LI>b<UL><LI>c</UL>d</OL>e", "[*@1#1 a]/[*@1#2 b]/[*@2#0 c]/[@1#2 d]/e"},
           {"<FONT SIZE=+2>x</FONT></FONT></OL>y", "[5 x]/y"},
           {"<BASEFONT SIZE=+2>x<h1 align=center>y</h1>", "[2 x]//[b7@252 y]//"},
           {"<title>no</title><head><title>t</title></head><body>x", "nox"},
           {"a <A HREF=\"../c?d=1&amp;e\">link</A> b", "a [=x://h/c?d=1&e link] b"},
           {"<a href='y:&#x2F;&#47;z?a&copy=b&#61;&#x&#9;'>link</a>", "[=y://z?a&copy=b=&#x&#9; link]"},
           {"<a name=x>y</a>", "y"},
           {"<img src='i.gif'><img src=i.gif alt=\"a picture\">",
            "[=x://h/a/i.gif x://h/a/i.gif][=x://h/a/i.gif a picture]"},
           {"<a href=z><img src=i.gif alt=i> t</a>", "[=x://h/a/z i t]"},
           {"a<!-- <b> -->c<!-- d", "ac<!-- d"},
           {"a<STYLE type=x>p > b {}</style >b<script>1 < 2</Script>c<style>d", "abcd"},
           {"&apos;&rarr;&zwnj;&#8203;&thinsp;&minus;&rarr", "'\x7F -&rarr"},
           {"soft&shy;hy&#173;phen", "softhyphen"},
           {"a<BR/>b<br >c<Br>", "a/b/c/"},
           {"1 < 2", "1 < 2"},
           {"a <b and c>d < e and f > g", "a [b d < e and f > g]"},
           {"<a title=\"x > y\" href='z'>link</a><i title=\"x>y<b>z</b></i>", "[=x://h/a/z link][i y][bi z]"},
           {"<i title=\"x>y\"<b>z", "[i y\"][bi z]"},
           {"a<img src=i.gif alt=\"\">b", "ab"},
           {"x<b y", "x<b y"},
           {"<blockquote>q</blockquote><i>i<u>u", "[>@1 q]/[i i][iu u]"},
           {"<table><tr><td>a</td>\n\t<td>b", "a b"},
       })
    EXPECT_EQ(Read(html), text) << html;
}

TEST(HtmlReader, ConvertsParts) {
  PartData data;
  data.Append("<script>caf\xC3\xA9 \xE2\x80\x99 \xE2\x82\xAC");
  HtmlReader reader;
  EXPECT_EQ(reader.ReadPart(data, CharsetConverter::kUtf8), 0u);
  EXPECT_EQ(reader.NextRun(true)->text, "caf\xE9 \x92 \x80");
  EXPECT_EQ(reader.NextRun(false), nullptr);
  EXPECT_TRUE(reader.FeaturesSeen().any && reader.FeaturesSeen().script);
  EXPECT_EQ(HtmlEntityName('\xE9'), "eacute");
}

TEST(Urls, Resolve) {
  for (const auto& [url, resolved] : {
           std::pair{"../c", "x://h/a/c"},
           {"#f", "x://h/a/b/d;p?q#f"},
           {"y:z", "y:z"},
           {"", "x://h/a/b/d;p?q"},
           {"?y", "x://h/a/b/d;p?y"},
           {";x", "x://h/a/b/d;x"},
           {"//g", "x://g"},
           {"/g", "x://h/g"},
           {"./g/.", "x://h/a/b/g/"},
           {"..", "x://h/a/"},
           {"../../../g", "x://h/../g"},
           {"g/./h/../i", "x://h/a/b/g/i"},
       })
    EXPECT_EQ(ResolveUrl(url, "x://h/a/b/d;p?q"), resolved) << url;
}

}  // namespace
}  // namespace message
