/*
 * Feeds short HTML texts to HtmlReader and compares the runs with strings written by hand. The
 * tables of HTML cases go through Read, which takes a new reader for each text, so no state passes
 * between cases, and prints format, link, text and line ends in one compact notation. The
 * remaining tests call the reader directly, for its running time, for a part in a character set
 * and for a second text, or resolve addresses without a reader.
 */
#include "message/html/html_reader.h"

#include <gtest/gtest.h>

#include <random>

#include "message/body/charset_converter.h"
#include "message/html/url.h"
#include "testkit/processor_time.h"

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
    // The size is a bare digit behind the letters: "[b7@252 y]" is bold, size 7 and level 252,
    // which is kCentre.
    if (run.format.size != 3) format += std::to_string(run.format.size);
    if (run.format.level) format += "@" + std::to_string(run.format.level);
    // A bullet has the number 0 and prints as "#0", since only 0xFFFF means no item.
    if (run.format.item != 0xFFFF) format += "#" + std::to_string(run.format.item);
    if (!run.link.empty()) format += "=" + std::string(run.link);
    // Neighbouring plain runs print as one text, and a "/" can also come from the text itself.
    text += format.empty() ? run.text : "[" + format + " " + run.text + "]";
  }
  return text;
}

// The expected bytes are the screen's characters: \x92 is what &#8217; becomes, and \x7F is the
// mark for an arrow, which the screen lacks. Some entities, such as &frac12, are read without a
// semicolon, others, such as &rarr, aren't. List numbers stop at 65534, as 0xFFFF stands for no
// item.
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
           {"<ol><li>a</ol>b<ol start=2><li>c<li>d</ol>", "[*@1#1 a]/b/[*@1#2 c]/[*@1#3 d]/"},
           {"<ol start=-1><li>a</ol><ol start=4294967295><li>b<li>c</ol>", "[*@1#1 a]/[*@1#65534 b]/[*@1#65534 c]/"},
           {"<FONT SIZE=+2>x</FONT></FONT></OL>y", "[5 x]/y"},
           {"<BASEFONT SIZE=+2>x<h1 align=center>y</h1>", "[2 x]//[b7@252 y]//"},
           {"<title>no</title><head><title>t</title></head><body>x", "nox"},
           {"a <A HREF=\"../c?d=1&amp;e\">link</A> b", "a [=x://h/c?d=1&e link] b"},
           {"<a href='y:&#x2F;&#47;z?a&copy=b&#61;&#x&#9;'>link</a>", "[=y://z?a&copy=b=&#x&#9; link]"},
           {"<a name=x>y</a>", "y"},
           {"<img src='i.gif'><img src=i.gif alt=\"a picture\">",
            "[=x://h/a/i.gif x://h/a/i.gif] [=x://h/a/i.gif a picture]"},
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

// Blocks in short cells don't break a row: "Tea", "2" and "5.00" share a line, and the right
// alignment of the last isn't kept. A second paragraph, a <br> between two texts or a list item
// does break it.
TEST(HtmlReader, KeepsRowsTogether) {
  const std::string word = "word ",
                    row = "<tr><td><p>Tea</p></td><td><div>2</div></td><td><p align=right>5.00</td></tr>";
  std::string paragraph;
  // 25 times 5 characters make 125, too many for a cell in a row of one line.
  for (int i = 0; i < 25; ++i) paragraph += word;
  for (const auto& [html, text] : std::vector<std::pair<std::string, std::string>>{
           {"<p>Prices</p><table>" + row + row + "</table><p>Bye", "/Prices//Tea 2 5.00/Tea 2 5.00//Bye//"},
           {"<table><tr><td><table><tr><td><p>Yes</table><td><table><tr><td><p>No</table></table>", "/Yes No//"},
           {"<table><tr><td>Mon<td>Ann<td><tr><td>Tue<td><br><td>Ann</table>Sum", "Mon Ann /Tue   Ann/Sum"},
           {"<table><tr><td><p>Dear Ann,</p><td width=9><tr><td><p>Hello</table>", "/Dear Ann, //Hello//"},
           {"<table><tr><td><p>" + paragraph + "</p></td><td><p>x</p></td></tr></table>", "/" + paragraph + "//x//"},
           {"<table><tr><td><p>a</p><p>b</p></td><td><p>c</p></td></tr></table>", "/a//b//c//"},
           {"<table><tr><td>a<br>b<br></td><td><h5>c</h5></td></tr></table>", "a/b//[b c]/"},
           {"<table><tr><td>List<td><ul><li>a</ul></table>", "List /[*@1#0 a]/"},
       })
    EXPECT_EQ(Read(html), text) << html;
}

// Two picture links side by side get a blank between their names, as a run of the second link.
// Without a </head>, the <p> ends the head.
TEST(HtmlReader, KeepsApartWhatIsApart) {
  for (const auto& [html, text] : {
           std::pair{"<a name=x>Pay <b>20%</b> <i>now</i></a>", "Pay [b 20%] [i now]"},
           {"Total:<a href=z> 5</a>", "Total:[=x://h/a/z  5]"},
           {"Ann<hr>From: Bob", "Ann/From: Bob"},
           {"<dl><dt>Seat</dt><dd>12A</dd></dl>x<section>y</section><address>z</address>", "Seat/12A/x/y/z/"},
           {"<span style='color:red; DISPLAY: block'>a</span>b <span>c</span>d", "a/b cd"},
           {"<a href=y><img alt=Yes></a><a href=n><img alt='No,\nthanks'></a>!",
            "[=x://h/a/y Yes][=x://h/a/n  ][=x://h/a/n No, thanks]!"},
           {"<base href='y://z/'></base><a href=a>b</a>", "[=y://z/a b]"},
           {"<html><head><title>t</title><p>Dear Ann", "/Dear Ann//"},
           {"<body>a<head><style>b</style><div>c</div>", "a/c/"},
       })
    EXPECT_EQ(Read(html), text) << html;
}

// Nested tags give one pair of marks, which may span lines; the closing mark comes before the line
// end. An element that holds only a blank gets none.
TEST(HtmlReader, MarksWhatIsStruckOut) {
  for (const auto& [html, text] : {
           std::pair{"Coat <s>100</s> 50", "Coat ~~100~~ 50"},
           {"Coat <span style='text-decoration: line-through'>100</span> <del> </del>50", "Coat ~~100~~ 50"},
           {"<p><del>a<strike>b</strike><br>c<br></del>d", "/~~ab/c~~/d//"},
           {"<span style='text-decoration:line-through'></s></span>a<s>b</s>", "a~~b~~"},
       })
    EXPECT_EQ(Read(html), text) << html;
}

// Without an alt text, the name is the last part of the picture's path; the "/1" in the query
// doesn't count. A picture with its data in the address gives way to the link's address, and text
// in the link makes a name needless.
TEST(HtmlReader, ALinkThatIsAPictureHasAName) {
  for (const auto& [html, text] : {
           std::pair{"<a href=z><img src='i/pay-now.png?x=/1'></a>!", "[=x://h/a/z pay-now.png]!"},
           {"<a href=z><img src='cid:pay.png@01DA'></a>", "[=x://h/a/z pay.png]"},
           {"<a href=z><img src='data:image/png;base64,AA'></a>", "[=x://h/a/z x://h/a/z]"},
           {"<a href=z><img src=i.gif>Pay</a>", "[=x://h/a/z Pay]"},
           {"<a href=z><img src=i.gif width=1><img src=i.gif alt=''></a>", ""},
       })
    EXPECT_EQ(Read(html), text) << html;
}

// Paragraphs of this class follow each other without an empty line, but the one with a margin in
// its style is set off above and below. The \xA0 counts as text, so its paragraph keeps a line.
TEST(HtmlReader, OutlooksLinesStandAsItShowsThem) {
  const std::string line = "<p class=MsoNormal>", end = "<o:p></o:p></p>\r\n";
  EXPECT_EQ(Read("<div>" + line + "Hi Ann," + end + line + "<o:p>&nbsp;</o:p></p>" + line + "See you" + end +
                 "<p class=MsoNormal style='margin-bottom:12.0pt'>Ben" + end + "<p>PS</p></div>"),
            "Hi Ann,/\xA0/See you//Ben//PS//");
}

// A nested <div> is counted, but the </div> in the comment isn't, so only "d" is left. A hidden
// <p> or <td> without a closing tag ends where the next one begins.
TEST(HtmlReader, LeavesOutWhatTheSenderHides) {
  for (const auto& [html, text] : {
           std::pair{"<div style='margin:0;display:none !important'>a<div>b</div><!-- </div> -->c</div>d", "d"},
           {"a<p style=display:none>b<p>c", "a//c//"},
           {"<table><tr><td style='display:none'>a<td>b</table><table><tr><td>c</table>", "b/c/"},
           {"<table><tr style='display:none'><td>a</table>b", "b"},
           {"<span style='display:none'>a<b style='display:none'>b</b>c", "ac"},  // It has no end.
           {"<img width=1 height=1 src=i.gif><img style='height:2px' src=i.gif><img src='data:image/png;base64,AA'>",
            ""},
           {"<img src=\"cid:image001.png@01DA\">", "[=cid:image001.png@01DA image001.png]"},
       })
    EXPECT_EQ(Read(html), text) << html;
}

// The end of an element is looked for once.
TEST(HtmlReader, TakesTimeInLineWithTheText) {
  std::string html;
  // A round adds 41 characters. Searching the rest of the 4.1 million anew for each of the 100,000
  // elements would take about 200 billion steps.
  for (int i = 0; i < 100'000; ++i) html += "<div style=display:none><table><td><!-- <";
  HtmlReader reader;
  EXPECT_LT(testkit::ProcessorSeconds([&] { reader.ReadText(html); }), 10);
}

TEST(HtmlReader, ConvertsParts) {
  PartData data;
  // This script has no closing tag, so its content is expected as text, yet it counts as a script.
  data.Append("<script>caf\xC3\xA9 \xE2\x80\x99 \xE2\x82\xAC");
  HtmlReader reader;
  EXPECT_EQ(reader.ReadPart(data, CharsetConverter::kUtf8), 0u);
  EXPECT_EQ(reader.NextRun(true)->text, "caf\xE9 \x92 \x80");
  EXPECT_EQ(reader.NextRun(false), nullptr);
  EXPECT_TRUE(reader.FeaturesSeen().any && reader.FeaturesSeen().script);
  // The second text must clear the features of the first, and a script tag that holds data isn't
  // counted.
  reader.ReadText("<script type=application/ld+json>{}</script>a");
  EXPECT_FALSE(reader.FeaturesSeen().any || reader.FeaturesSeen().script);
  EXPECT_EQ(HtmlEntityName('\xE9'), "eacute");
}

// The base has the location "h", the path "a/b/d", the parameters "p" and the query "q".
// "../../../g" climbs past both folders, and the ".." left over stays.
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
