/*
 * Checks the pieces needed to join a message that came in parts: finding the counter in a subject,
 * merging the headers, and merging recipient lists. The headers are given as lines, folded ones
 * included, and the merged result is compared line by line, since the order matters as much as the
 * content.
 */
#include "message/header/merge_headers.h"

#include <gtest/gtest.h>

#include "message/header/part_counter.h"
#include "message/header/recipients.h"

namespace message {
namespace {

using Lines = std::vector<std::string>;

TEST(PartCounter, FindsTheLastOne) {
  // The key is the subject with the counter taken out and the total added in brackets, so parts of
  // one set share it. When several numbers could serve, the last pair wins: "1 / 2 OF 3" gives 2
  // of 3.
  for (const auto& [subject, key, number, total] : {
           std::tuple{"file.zip [2/5]", "file.zip [5]", 2, 5},
           {"report part 3 of 4", "report part [4]", 3, 4},
           {"(01/12) plan.zip 1999", "() plan.zip 1999[12]", 1, 12},
           {"Pictures 3/14", "Pictures [14]", 3, 14},
           {"1 / 2 OF 3", "1 / [3]", 2, 3},
       }) {
    const auto counter = ParsePartCounter(subject);
    ASSERT_TRUE(counter) << subject;
    EXPECT_EQ(counter->key, key);
    EXPECT_EQ(counter->number, number);
    EXPECT_EQ(counter->total, total);
  }
  // Dates with three numbers are no counters, nor are pairs that lack a side, have a number above
  // the total, or are too large.
  for (const char* subject :
       {"", "scan 1/2/99", "Notes 12/31/1999", "part 20000/5", "1/99999999999", "/5", "of 5", "3of"})
    EXPECT_FALSE(ParsePartCounter(subject)) << subject;
}

TEST(MergeHeaders, TakesEachFieldFromItsHeader) {
  const Lines outer{"Received: by a",
                    " with b",
                    "Subject: outer (1/2)",
                    "From: ann@example.com",
                    "Message-ID: <outer@example.com>",
                    "Content-Type: message/partial;",
                    " id=x"};
  const Lines enclosed{"Subject: whole", "From: other@example.com", "Content-Type: text/plain", "Encrypted: no"};
  Lines merged = MergeEnclosedHeader(outer, enclosed);
  // Three outer lines remain without the subject, id and type. The enclosed header adds its
  // subject, type and "Encrypted", and the missing version and id are made up: 3 + 3 + 2 = 8.
  ASSERT_EQ(merged.size(), 8u);
  EXPECT_TRUE(merged.back().starts_with("Message-ID: <"));
  EXPECT_TRUE(merged.back().ends_with("@message.id.missing>"));
  merged.pop_back();
  EXPECT_EQ(merged, (Lines{"Received: by a", " with b", "From: ann@example.com", "Subject: whole",
                           "Content-Type: text/plain", "Encrypted: no", "MIME-Version: 1.0"}));

  // The first line is a fetch line and is left out of the trace, so the second becomes the front
  // one.
  const Lines fetched{"Received: from pop-110 by a with POP3 id <7.login-4711@pop-110>", "Received: by b"};
  merged = MergeFragmentHeaders({}, {}, std::vector{FragmentHeader{fetched, 1}});
  EXPECT_EQ(merged.front(), "X-Received-part-1: by b");

  const FragmentHeader last[] = {{outer, 2}};
  merged = MergeFragmentHeaders(outer, Lines{"MIME-Version: 1.0", "Message-ID: <whole@example.com>"}, last);
  // With no subject in the enclosed header, the outer one returns to its old place after two
  // lines, ahead of the trace.
  EXPECT_EQ(merged, (Lines{"Received: by a", " with b", "Subject: outer (1/2)", "From: ann@example.com",
                           "X-Received-part-2: by a", " with b", "X-Message-ID-part-2: <outer@example.com>",
                           "MIME-Version: 1.0", "Message-ID: <whole@example.com>"}));
}

TEST(MergeRecipients, AddsEveryoneOnce) {
  Mailboxes recipients{{"Ann", "ann@example.com"}};
  const Mailboxes source{{"", "ANN@example.com"},
                         {"Bob", "bob@example.com"},
                         {"", "me@example.com"},
                         {"", "bob@example.com"},
                         {"", "list@example.org"}};
  EXPECT_TRUE(MergeRecipients(recipients, source, {{"", "List@example.org"}},
                              [](const AddressParts& address) { return address.local_part == "me"; }));
  EXPECT_EQ(recipients, (Mailboxes{{"Ann", "ann@example.com"}, {"Bob", "bob@example.com"}}));
  // Without the exclusion list and the filter, the two addresses held back before come in: 2 + 2 =
  // 4.
  EXPECT_FALSE(MergeRecipients(recipients, source, {}));
  EXPECT_EQ(recipients.size(), 4u);
}

}  // namespace
}  // namespace message
