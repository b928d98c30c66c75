/*
 * Reads multipart messages and compares what is shown with the expected text, in which parts
 * appear in brackets. Buttons are pressed by caption, and what a part asks of its host is read
 * from host_.calls. Within a test the steps build on each other, since each press changes the text
 * that the next one works on.
 */
#include "mailapp/display/testing/part_test.h"

namespace mailapp {
namespace {

using message::ReadPurpose;
using testing::ElementsAre;
using testing::HasSubstr;
using Multiparts = PartTest;

// The empty first line ends a part header without fields, which makes the part plain text by
// default.
const std::string kPlain = "\nplain\n", kHtml = "Content-Type: text/html\n\n<b>html</b>";

std::string Letter(const std::string& name) {
  return "From: " + name + " <" + name + "@example.com>\nSubject: Hello\n\nby " + name + "\n";
}

TEST_F(Multiparts, ShowTheBestAlternative) {
  const std::string script = kHtml + "<script>x()</script>", gif = FilePartOf("image/gif", "a.gif", "GIF"),
                    pdf = FilePartOf("application/pdf", "a.pdf", "%PDF");
  // The bracket before each expected text is the end of the choice's heading, so the alternative
  // has to follow it directly. The script makes HTML lose something, which matters only when a
  // plain text with content came before it.
  for (const auto& [parts, shown] : std::vector<std::pair<std::vector<std::string>, std::string>>{
           {{kPlain, kHtml}, "]html"},
           {{kPlain, script}, "]plain"},
           {{kHtml, kPlain}, "]plain"},
           {{kPlain, gif}, "]plain"},
           {{"\n \n\n", script}, "]html"},
           {{kPlain, "Content-Type: text/html\n\n<table><tr><td>row</table>"}, "]row"},
           {{"\n\n", "Content-Type: text/html\n\n<p>&nbsp;</p>", "Content-Type: text/calendar\n\nBEGIN:VCALENDAR\n"},
            "]BEGIN:VCALENDAR"},
           {{gif, pdf}, "][application/pdf: a.pdf]"},
       }) {
    Read(Multipart("alternative", parts));
    EXPECT_THAT(Shown(), HasSubstr(shown));
  }
  // This still looks at the last row, whose GIF and PDF aren't texts and so get no buttons of
  // their own.
  EXPECT_EQ(Buttons(0), "Select...");
}

TEST_F(Multiparts, SwitchBetweenAlternatives) {
  Read(Multipart("alternative", {kPlain, kHtml}));
  const std::string html = Shown();
  const std::vector<ButtonInfo> buttons = Part(0).GetButtons();
  ASSERT_EQ(buttons.size(), 2u);
  // The HTML came last and lost nothing, so it is the one shown and its button is disabled.
  EXPECT_FALSE(buttons[1].enabled);
  Press(buttons[0].caption);
  EXPECT_EQ(Shown(), "[Alternatives: 1 of 2: " + buttons[0].caption + "]plain\n[End: Alternatives]");
  Press(buttons[1].caption);
  EXPECT_EQ(Shown(), html);
}

TEST_F(Multiparts, AreQuotedWithoutTheChoiceAndTheSignature) {
  Read(Multipart("alternative", {kHtml, "\nplain\n-- \nAnn\n"}), ReadPurpose::kQuoting);
  EXPECT_EQ(Shown(), "plain\n");

  // The inner HTML has no line end of its own. The break before "more" shows that the
  // alternative's last line is ended when it is moved into a quotation.
  const std::string texts =
      "Content-Type: multipart/alternative; boundary=in\n\n--in\n" + kPlain + "--in\n" + kHtml + "\n--in--\n";
  Read(Multipart("mixed", {texts, "\nmore"}), ReadPurpose::kQuoting);
  EXPECT_EQ(Shown(), "html\nmore");
}

TEST_F(Multiparts, HaveCaptionsWhenParallel) {
  Read(Multipart("parallel", {"Content-Description: left\n" + kPlain, kPlain}));
  EXPECT_EQ(Shown(), "[Shown together: left]plain\n[Shown together]plain\n[End: Shown together]");
}

TEST_F(Multiparts, NumberTheEntriesOfADigest) {
  // The extra line break leaves each part's header empty, and a part of a digest is then a message
  // by default.
  Read(Multipart("digest", {"\n" + Letter("a"), "\n" + Letter("b"), "\n" + Letter("c")}));
  const std::string first = "[Digest message (1/3) from a <a@example.com>]",
                    second = "[Digest message (2/3) from b <b@example.com>]",
                    third = "[Digest message (3/3) from c <c@example.com>]";
  const std::string whole = first + "by a\n" + second + "by b\n" + third + "by c\n[end of digest]";
  EXPECT_EQ(Shown(), whole);
  EXPECT_EQ(Buttons(0), "Header, Reply..., Forward..., Export..., Hide, Next part, (Previous)");
  EXPECT_THAT(Buttons(2), HasSubstr("(Next part), Previous"));

  // The end of the digest belongs to the last entry, so it disappears with that entry's text.
  Press("Hide", 2);
  Press("Hide", 1);
  EXPECT_EQ(Shown(), first + "by a\n" + second + third);
  Press("Show");
  Press("Show");
  EXPECT_EQ(Shown(), whole);

  Press("Reply...", 1);
  // The call doesn't mention closing, as the window stays open for a digest's entries.
  EXPECT_THAT(host_.calls, ElementsAre("reply to b@example.com 14-19"));
}

TEST_F(Multiparts, FrameAnEnclosedMessage) {
  Read(Multipart("mixed", {"Content-Type: message/rfc822\n\n" + Letter("a"), kPlain}));
  const std::string opening = "[enclosed message from a <a@example.com>]",
                    rest = "by a\n[end of enclosed message, Hello]plain\n";
  EXPECT_EQ(Shown(), opening + rest);
  Press("Header");
  EXPECT_EQ(Shown(), opening + "From: a <a@example.com>\nSubject: Hello\n\n" + rest);
  // The header lines are still open after hiding and showing the message, so the next press on the
  // button removes them.
  Press("Hide");
  Press("Show");
  Press("Header");
  EXPECT_EQ(Shown(), opening + rest);
  Press("Forward...");
  EXPECT_THAT(host_.calls, ElementsAre("forward 8-13 and close"));
}

}  // namespace
}  // namespace mailapp
