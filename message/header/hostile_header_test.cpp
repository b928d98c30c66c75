// Headers from strangers: whatever stands in them, every reader ends soon and touches no foreign memory.
#include <gtest/gtest.h>

#include <random>

#include "core/base/testing/scripted_prompts.h"
#include "core/text/header_dates.h"
#include "message/body/chunk_reader.h"
#include "message/header/address_checker.h"
#include "message/header/header_fields.h"
#include "message/header/header_lines.h"
#include "message/header/header_writer.h"
#include "message/header/merge_headers.h"
#include "message/header/part_counter.h"
#include "testkit/memory_use.h"
#include "testkit/processor_time.h"

namespace message {
namespace {

using Lines = std::vector<std::string>;

// The starting point for the changes below: mostly well-formed lines, so that a few random changes
// still reach the readers of values. The line that starts with a tab continues Content-Type, and
// the empty last line ends the header.
const Lines kHeader{
    "Received: from a.example.com (HELO x) by b with ESMTP id <1@a.b> for <c@example.com> <d@e.f>; 1 Jan 99 EST",
    "Message-ID: <1$a.b@example.com>",
    "Date: Tue, 15 Dec 1998 13:45:10 +0100",
    "From: \"A \\\" B\" <@relay,@x:a@example.com>, group: c@example.com (C (D)), e@[1.2];",
    "To: =?iso-8859-1?Q?=E9_.x?= =?utf-8?b?w6k=?= <b@example.com>; c@example.com",
    "Resent-To: a!b%c@example.com",
    "Subject: Re[2]: re: part 1/3 of 12 (2/5)",
    "References: <a@b> <c@d.e> text <f@g>",
    "In-Reply-To: Your message of \"Mon\" <a@b>",
    "Newsgroups: a.b,c.d,!local,poster",
    "Followup-To: poster",
    "Control: cancel <a@b.c>",
    "Article-Names: a.b:12 c.d:3",
    "MIME-Version: 1.0",
    "Content-Type: message/partial; id=\"a b\"; number=1; total=2; x*0*=us-ascii'en'a%20; x*1=b; boundary==_a",
    "\t; name=\"=?x?q?a?=\"",
    "Content-Disposition: attachment; filename*=iso-8859-1'en'%E9",
    "Return-Path: <a@b.c>",
    "Lines: 12",
    "",
};

// Parses the header four times, as mail and as news, with and without a title, and feeds the
// results to the writers. Apart from the line checks, results are ignored: what counts is that
// each call returns. A failed ASSERT_EQ leaves only this function, so the test goes on with its
// next step.
void ReadEverything(const Lines& lines) {
  for (bool is_news : {false, true}) {
    for (const char* title : {"", "Check"}) {
      MessageHeader header(is_news);
      header.ParseHeaders(lines, {.title = title});
      header.AttributionFields("x");
      header.NotifyMatchesReturnPath();
      HeaderFields fields(is_news);
      fields.content = header.content;
      fields.subject = header.subject;
      fields.others = lines;
      for (const NamedAddress& mailbox : header.to) fields.to.push_back(FormatMailbox(mailbox));
      // The length 3 is needed because the zero character would otherwise end the set of forbidden
      // characters.
      for (const std::string& line : fields.WriteHeaderLines({.mime = true}))
        ASSERT_EQ(line.find_first_of(std::string_view("\r\n\0", 3)), line.npos) << line;
      fields.LoadFields(lines);
    }
  }
  for (const std::string& line : EncodeEightBitLines(lines))
    ASSERT_EQ(line.find_first_of(std::string_view("\r\n\0", 3)), line.npos) << line;
  MergeEnclosedHeader(lines, lines);
  Lines sent = lines;
  PrepareForSending(sent, false);
  // Each line goes in whole, with its header name, so these readers mostly meet text of the wrong
  // kind.
  for (const std::string& line : lines) {
    NamedAddress mailbox;
    std::string domain;
    AddressChecker("Check").CheckAddress(line, "Address", domain);
    ParseMailbox(line, mailbox);
    CountMailboxes(line);
    ParseEnvelopeLine(line);
    ParseEnvelopeAddress(line);
    ParsePartCounter(line);
    ParseDateText(line);
    ParseZoneText(line);
  }
}

TEST(HostileHeaders, RandomChanges) {
  ScriptedPrompts prompts;
  // The fixed seed repeats the same changes in each run, so a failure can be reproduced.
  std::mt19937 random(1);
  auto below = [&](std::size_t limit) { return random() % limit; };
  // The length counts the zero character and what follows it, which a plain literal would lose.
  // The literal is split after \xE9 because the 0 and a would otherwise be read as further hex
  // digits.
  static constexpr std::string_view kNasty(
      "\"()<>[]@,;:\\.=?*%'!/ \t\r\n\0\xE9"
      "0a",
      28);
  for (int round = 0; round < 1000; ++round) {
    Lines lines = kHeader;
    for (std::size_t changes = 1 + below(20); changes; --changes) {
      std::string& line = lines[below(lines.size())];
      // May equal the size of the line, which insert, erase and resize accept; only the
      // overwriting case has to check for it.
      const std::size_t at = below(line.size() + 1);
      switch (below(5)) {
        case 0:
          line.insert(at, 1, kNasty[below(kNasty.size())]);
          break;
        case 1:
          line.erase(at, 1 + below(4));
          break;
        case 2:
          line.resize(at);
          break;
        case 3:
          if (at < line.size()) line[at] = char(random());
          break;
        default:
          // substr makes a copy, so a line can also be inserted into itself. The limit stops lines
          // from doubling with each change: 20 changes add at most 4000 characters.
          line.insert(at, lines[below(lines.size())].substr(0, 200));
      }
    }
    ReadEverything(lines);
    prompts.shown.clear();

    ChunkList chunks;
    for (const std::string& line : lines) chunks.AppendChunk(line);
    ChunkReader reader(chunks);
    std::string_view line;
    while (reader.Next(line, true) == ChunkReader::kLine) {
    }
  }
}

// Nothing may take more than in proportion to its length: these would run for minutes.
TEST(HostileHeaders, HugeLines) {
  // Many of these open something that never closes. If each of 2000 "=?" in 4000 characters
  // searched to the end, that would take about 4 million steps, and four times as many at twice
  // the length.
  for (const char* repeated : {"(",   "\"",     "[",   "<",    "@",      ",",       ";",      ":",     "\\",
                               "=?",  "a,",     "a ",  "a.",   "a;",     "<a@b.c>", ".?",     "<a",    "=?a?q?b?= ",
                               "(a)", "a*0=b;", "a/1", "1/1/", "\"a\" ", "a:;,",    "a@b.c,", " of 1", "\xE9"}) {
    const double growth = testkit::GrowthOfTime(4'000, [&](std::size_t size) {
      std::string value;
      while (value.size() < size) value += repeated;
      Lines lines;
      // The value follows each header, so that the different readers all meet it; the empty last
      // line becomes the value alone.
      for (const std::string& line : kHeader) lines.push_back(line + value);
      MessageHeader header;
      header.ParseHeaders(lines);
      HeaderFields fields;
      fields.references = value;
      fields.to = {value, value + "@example.com"};
      fields.WriteHeaderLines({});
      EncodeEightBitLines(lines);
      CountMailboxes(value);
      ParsePartCounter(value);
    });
    EXPECT_LT(growth, testkit::kMostGrowth) << repeated;
  }
}

// A header within a message has no limit that a server would check.
TEST(HostileHeaders, TakeNoGigabytes) {
  for (const auto& [start, repeated] : {std::pair{"To: ", "a@b,"},
                                        {"Content-Type: text/plain", "; x1*99=1"},
                                        {"Content-Disposition: inline", "; x=1"},
                                        {"Received: by a for", " <a@b>"},
                                        {"Newsgroups: ", "a,"}}) {
    // 8 MiB of "a@b," holds about two million addresses. Kept at 256 bytes each, those of a single
    // line would take 512 MiB, twice the limit below.
    std::string line = start;
    while (line.size() < (8 << 20)) line += repeated;
    // Three equal lines include the cost of a repeated header. They are built outside the measured
    // call, which may take about ten times their 24 MiB.
    const Lines lines(3, line);
    MessageHeader header;
    EXPECT_LT(testkit::MemoryFor([&] { header.ParseHeaders(lines); }), 256u << 20) << start;
  }
}

}  // namespace
}  // namespace message
