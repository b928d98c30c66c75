/*
 * Checks the summary lines, the title of joined messages and the recognition of quoted lines. Each
 * test runs a table of cases: header lines go through the real parser and one field of the summary
 * is compared, while quote cases feed their lines in order to one tracker.
 */
#include "mailapp/windows/readers/header_summary.h"

#include <gtest/gtest.h>

#include "mailapp/windows/readers/quote_tracker.h"

namespace mailapp {
namespace {

using Lines = std::vector<std::string>;

HeaderSummary Summarize(const Lines& lines, bool is_news = false) {
  message::MessageHeader header(is_news);
  header.ParseHeaders(lines);
  return SummarizeHeader(header, [](const std::string& address) { return address == "ann@example.com"; });
}

// Besides omissions, the cases cover resent headers, control characters and the clipping limit, on
// both sides: 127 characters stay whole, 128 are cut. A case whose first line starts with "News"
// is parsed as an article.
TEST(HeaderSummary, LeavesOutWhatSaysNothingNew) {
  struct Case {
    Lines lines;
    std::string HeaderSummary::*field;
    std::string expected;
  };
  const std::string from = "From: Dora <dora@example.org>";
  for (const Case& test : {
           Case{{"To: ann@example.com"}, &HeaderSummary::to, ""},
           {{"To: ann@example.com", "Cc: ben@example.com"}, &HeaderSummary::to, "ann@example.com"},
           {{"To: Ben <ben@example.com>"}, &HeaderSummary::to, "Ben <ben@example.com>"},
           {{from, "Reply-To: dora@example.org"}, &HeaderSummary::reply_to, ""},
           {{from, "Reply-To: dora@example.org, x@example.org"},
            &HeaderSummary::reply_to,
            "dora@example.org, x@example.org"},
           {{"From: \"Ben <ben@example.com>" + std::string(200, '\xA0') + "\" <eve@example.net>"},
            &HeaderSummary::from,
            "Ben <ben@example.com> <eve@example.net>"},
           {{from, "Resent-From: eve@example.net"}, &HeaderSummary::from, "eve@example.net"},
           {{"To: x@example.org", "Resent-To: ann@example.com"}, &HeaderSummary::to, ""},
           {{from}, &HeaderSummary::organization, "(none)"},
           {{"Subject: RE: =?iso-8859-1?q?Caf=E9=09au?="}, &HeaderSummary::subject, "Re: Caf\xE9 au"},
           {{"Newsgroups: misc.a"}, &HeaderSummary::newsgroups, ""},
           {{"Newsgroups: misc.a, misc.b"}, &HeaderSummary::newsgroups, "misc.a,misc.b"},
           {{"Newsgroups: misc.a", "Followup-To: misc.a"}, &HeaderSummary::followup_to, ""},
           {{"Newsgroups: misc.a", "Followup-To: poster"}, &HeaderSummary::followup_to, "poster"},
           {{"Subject: " + std::string(127, 'x')}, &HeaderSummary::subject, std::string(127, 'x')},
           {{"Subject: " + std::string(128, 'x')}, &HeaderSummary::subject, std::string(124, 'x') + "..."},
       })
    EXPECT_EQ(Summarize(test.lines, test.lines[0].starts_with("News")).*test.field, test.expected) << test.lines.back();
}

// The last title has brackets but no counter, so they must survive.
TEST(HeaderSummary, AJoinedTitleHasNoCounter) {
  EXPECT_EQ(ReassembledTitle("plan.zip [2/5]"), "[Reassembled] plan.zip");
  EXPECT_EQ(ReassembledTitle("plan.zip (1 of 3)"), "[Reassembled] plan.zip");
  EXPECT_EQ(ReassembledTitle("[maps] plan"), "[Reassembled] [maps] plan");
}

// A mark may give way to another until it is settled. Two lines with a colon still let "| c"
// through, but after five of them "> f" is refused. The usual mark ">" needs only one line: ": b"
// right after it no longer counts.
TEST(QuoteTracker, FollowsTheAuthorsMark) {
  struct Case {
    const char* what;
    bool refers;
    Lines lines;
    std::string quoted;  // A letter for each line.
  };
  // Starts with a bar like a quoted line but must not count as one, while the lines around it do.
  const std::string box = "|" + std::string(38, '.') + "|  ";
  for (const Case& test : {
           Case{"a first article", false, {": a", "  > b", "c"}, "-q-"},
           {"a short run gives way", true, {": a", "", ": b", "| c", "d"}, "q-qq-"},
           {"five lines settle it", true, {": a", ": b", ": c", ": d", ": e", "> f", ": g"}, "qqqqq-q"},
           {"the usual mark settles it at once", true, {"> a", ": b"}, "q-"},
           {"a table", true, {"| a", box, "| b |"}, "q-q"},
           {"a rule", true, {std::string(60, '='), "= a"}, "-q"},
           {"too deep", false, {std::string(9, ' ') + "> a"}, "-"},
       }) {
    // A new tracker for each case, because what it has seen so far decides about the next line.
    QuoteTracker tracker(test.refers);
    std::string quoted;
    for (const std::string& line : test.lines) quoted += tracker.IsQuoteLine(line) ? 'q' : '-';
    EXPECT_EQ(quoted, test.quoted) << test.what;
  }
}

}  // namespace
}  // namespace mailapp
