/*
 * Checks the text that goes into sent messages: header lines made from edited fields, their
 * folding and encoding, the saved form of unsent messages, the last pass before sending, and two
 * kinds of report. Many tests compare complete lines in their order, so a changed blank or a
 * swapped header is a failure. Some feed the written lines back to the parser, or the saved texts
 * back to the fields, to show that nothing got lost. The tests share two small helpers, but no
 * state.
 */
#include "message/header/header_fields.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "message/header/encoded_words.h"
#include "message/header/header_lines.h"
#include "message/header/header_writer.h"
#include "message/header/reports.h"

namespace message {
namespace {

using Lines = std::vector<std::string>;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

// Sender and Reply-To equal From here. The writer leaves such copies out, so a test that wants one
// of them in the output must change it first.
HeaderFields Message() {
  HeaderFields fields;
  fields.from = fields.reply_to = fields.sender = "Ann <ann@example.com>";
  fields.to = {"bob@example.com"};
  // A lone E9 byte is é in ISO 8859-1 and not valid UTF-8, which is why the expected lines name
  // that charset.
  fields.subject = "Re: Caf\xE9";
  return fields;
}

TEST(HeaderFields, WritesMail) {
  HeaderFields fields = Message();
  fields.sender = "ann@Example.com";
  fields.references = " <1@example.com> <2@example.com>";
  fields.summary = {"", "one", "two \xE9"};
  fields.content.type = "text";
  fields.content.subtype = "plain";
  fields.content.type_parameters = {{"charset", "iso-8859-1"}};
  // The line break turns into two blanks. Written as it is, the text behind it would start a Bcc
  // header of its own.
  fields.others = {"X-Own: a\r\nBcc: x@example.com"};
  fields.user_agent = "X-Mailer: Larkmoor";
  EXPECT_THAT(
      fields.WriteHeaderLines({}),
      ElementsAre("To: bob@example.com", "From: Ann <ann@example.com>", "Sender: ann@Example.com",
                  "Subject: Re: =?iso-8859-1?q?Caf=E9?=", "References: <1@example.com> <2@example.com>", "Summary: one",
                  " =?iso-8859-1?q?two_=E9?=", "MIME-Version: 1.0", "Content-Type: text/plain; charset=iso-8859-1",
                  "X-Own: a  Bcc: x@example.com", "X-Mailer: Larkmoor"));
}

TEST(HeaderFields, WritesArticles) {
  HeaderFields fields(true);
  fields.subject = "Caf\xE9";
  fields.newsgroups = "a.b, c.d";
  fields.followup_to = " Poster";
  EXPECT_THAT(fields.WriteHeaderLines({.mime = true}),
              ElementsAre("Newsgroups: a.b,c.d", "Subject: =?iso-8859-1?q?Caf=E9?=", "Followup-To: poster",
                          "MIME-Version: 1.0"));
}

TEST(HeaderFields, SendsOnWhatOthersWrote) {
  HeaderFields fields = Message();
  fields.message_id = "<1@example.com>";
  fields.content.type = "text";
  fields.forward_header = {"From: carl@example.com", "Subject: old"};
  // The message's own id and addresses take "Resent-" names and come first; the forwarded lines
  // follow as they are. Its own subject and content type are not written.
  EXPECT_THAT(fields.WriteHeaderLines({.resend = true, .mime = true}),
              ElementsAre("Resent-Message-ID: <1@example.com>", "Resent-To: bob@example.com",
                          "Resent-From: Ann <ann@example.com>", "From: carl@example.com", "Subject: old"));
}

TEST(HeaderFields, FoldsLongLists) {
  HeaderFields fields;
  for (int i = 0; i < 40; ++i)
    fields.to.push_back("Person " + std::to_string(i) + " <p" + std::to_string(i) + "@example.com>");
  const Lines lines = fields.WriteHeaderLines({});
  EXPECT_GT(lines.size(), 10u);
  for (const std::string& line : lines) {
    EXPECT_LE(line.size(), 77u);
    // Comparing addresses tells the first and the last line from the others, so the loop variable
    // must stay a reference.
    EXPECT_EQ(line.ends_with(','), &line != &lines.back());
    EXPECT_EQ(line.starts_with(' '), &line != &lines.front());
  }
  MessageHeader read;
  EXPECT_TRUE(read.ParseHeaders(lines));
  EXPECT_EQ(read.to.size(), 40u);
}

// As somebody pastes them into one field.
TEST(HeaderFields, FoldsManyAddressesInOneEntry) {
  HeaderFields fields;
  // The commas inside the quotes and the parentheses separate nothing, so this begins with two
  // addresses, and 40 more make the 42 counted below.
  std::string& entry = fields.to.emplace_back("\"Ann, from home\" <a@example.com>,b@example.com (Bob, at work)");
  for (int i = 0; i < 40; ++i) entry += ", person" + std::to_string(i) + "@example.com";
  const Lines lines = fields.WriteHeaderLines({});
  EXPECT_EQ(lines[0], "To: \"Ann, from home\" <a@example.com>, b@example.com (Bob, at work),");
  for (const std::string& line : lines) EXPECT_LE(line.size(), 77u);
  MessageHeader read;
  EXPECT_TRUE(read.ParseHeaders(lines));
  EXPECT_EQ(read.to.size(), 42u);
}

TEST(HeaderFields, AreSavedAndLoaded) {
  HeaderFields fields = Message();
  // An empty text ends a list in the saved form, so the empty line is left out when saving.
  fields.summary = {"one", "", "two"};
  fields.content.disposition = "attachment";
  // A parameter is split over two lists, and the one without a value is missing from both, so
  // names and values keep matching by position.
  fields.content.disposition_parameters = {{"empty", ""}, {"filename", "a.txt"}, {"size", "3"}};
  const Lines saved = fields.SaveFields();
  EXPECT_THAT(saved, ElementsAre("content_disposition", "attachment", "from", "Ann <ann@example.com>", "reply_to",
                                 "Ann <ann@example.com>", "sender", "Ann <ann@example.com>", "subject", "Re: Caf\xE9",
                                 "content_disposition_attribute", "filename", "size", "", "content_disposition_value",
                                 "a.txt", "3", "", "summary", "one", "two", "", "to", "bob@example.com", ""));
  HeaderFields loaded;
  loaded.LoadFields(saved);
  EXPECT_EQ(loaded.SaveFields(), saved);
  // Each beginning of the saved texts is loaded, also those that stop between a key and its value.
  // No result is compared: loading just has to come through.
  for (std::size_t length = 0; length < saved.size(); ++length)  // a damaged draft
    loaded.LoadFields({saved.begin(), saved.begin() + length});
}

TEST(HeaderFields, ANewIdRemembersTheOldOne) {
  HeaderFields fields;
  fields.NewMessageId(1, "example.com");
  EXPECT_EQ(fields.references, "");
  const std::string first = fields.message_id;
  fields.NewMessageId(1, "example.com");
  EXPECT_EQ(fields.references, " " + first);
  EXPECT_EQ(fields.parsed.PrimaryId(), fields.message_id);
  EXPECT_NE(fields.message_id, first);
}

TEST(EncodeEightBitLines, EncodesOnlyWhatIsNeeded) {
  // The cases: a raw Latin-1 byte, UTF-8 text that fits Latin-1, UTF-8 text that doesn't, a folded
  // address list, a Cc value that is no address, a folded trace line, plain text, and a comment
  // behind an address.
  const Lines lines{"Subject: Caf\xE9",
                    "Comments: Café",
                    "From: Łódź <l@example.com>",
                    "To: \xC5"
                    "ke <a@example.com>, Bob",
                    " <b@example.com>",
                    "Cc: \xC5"
                    "ke at home",
                    "Received: by \xE9;",
                    " now",
                    "Keywords: plain",
                    "Sender: s@example.com (\xE9)"};
  // The list that is rewritten loses its fold, while the trace line that is left alone keeps its
  // own. The comment behind the sender's address becomes the encoded name before it.
  EXPECT_THAT(
      EncodeEightBitLines(lines),
      ElementsAre("Subject: =?iso-8859-1?q?Caf=E9?=", "Comments: =?iso-8859-1?q?Caf=E9?=", "From: Łódź <l@example.com>",
                  "To: =?iso-8859-1?q?=C5ke?= <a@example.com>, Bob <b@example.com>",
                  "Cc: \xC5"
                  "ke at home",
                  "Received: by \xE9;", " now", "Keywords: plain", "Sender: =?iso-8859-1?q?=E9?= <s@example.com>"));
}

Lines Prepared(Lines lines, bool is_article = false) {
  PrepareForSending(lines, is_article);
  return lines;
}

TEST(PrepareForSending, HidesBlindRecipients) {
  // One visible recipient is enough for Bcc to go, with both continuation lines. "junk" has no
  // colon, hence no name, and goes too.
  EXPECT_THAT(Prepared({"To: a", "Bcc: b,", " c,", " d", "From: e", "Return-Path: <f>", "junk"}),
              ElementsAre("To: a", "From: e"));
  EXPECT_THAT(Prepared({"Bcc: b", "From: e"}), ElementsAre("Bcc:", "From: e"));
  // With resent lines present, only the "Resent-" recipients count: "To: c" doesn't give the
  // message a visible recipient, so the blind line stays, emptied.
  EXPECT_THAT(Prepared({"Resent-From: a", "resent-bcc: b", "To: c", "Bcc: d"}),
              ElementsAre("Resent-From: a", "Resent-Bcc:", "To: c"));
  EXPECT_THAT(Prepared({"Subject: s", "From: e"}), ElementsAre("Subject: s", "Bcc:", "From: e"));
  EXPECT_THAT(Prepared({"From: e"}, true), ElementsAre("From: e"));
}

TEST(PrepareForSending, TellsNobodyTheLoginOfAMailbox) {
  // The folds matter: "with LMTP" stands behind a tab on a line of its own and is found only in
  // the unfolded text. Resent-To gives the message a visible recipient; otherwise an empty Bcc
  // line would be expected too.
  EXPECT_THAT(Prepared({"Received: (duplicate) id <1.a@b>", " ; today",
                        "Received: from pop-110 by here with POP3 id <x>", " for <login-4711@pop-110>; today",
                        "X-Received-part-2: from pop-110 by here with POP3 id <y>", "Delivered-To: login-4711@pop",
                        "Received: from mx", "\tby pop", "\twith LMTP", "\tid z", "\tfor <login-4711@pop>; today",
                        "Received: from a by pop with ESMTP; today", "Resent-To: b", "From: e"}),
              ElementsAre("Received: from a by pop with ESMTP; today", "Resent-To: b", "From: e"));
}

TEST(DeliveryReport, TellsPeopleAndPrograms) {
  MessageHeader reported;
  reported.own_received.host = "client.example.com";
  reported.return_receipt = {{"Carl", "carl@example.com"}};
  DeliveryReportRequest request;
  request.reporter = "postmaster";
  request.host = "mail.example.com";
  request.recipient = "<ann@example.com>";
  request.reported = &reported;
  request.attach_message = true;
  // One recipient failed, one got the message, and one is handled already and gives no cause for a
  // report.
  request.recipients.resize(3);
  request.recipients[0].address = "<bob@example.com>";
  request.recipients[0].last_attempt = TranscriptEntry{"mx.example.com", "", "550 no\r\n550 such user", TimeValue(0)};
  request.recipients[0].transcript = {{"", "RCPT TO:<bob@example.com>", "550 no", TimeValue(0)}};
  request.recipients[1].outcome = ReportedRecipient::kDelivered;
  request.recipients[1].address = "<dora@example.com>";
  request.recipients[2].is_handled = true;

  const auto report = BuildDeliveryReport(request);
  ASSERT_TRUE(report);
  EXPECT_TRUE(report->attach_message);
  EXPECT_TRUE(report->fields.parsed.IsDeliveryReport());
  EXPECT_THAT(report->lines, Contains("Subject: Delivery Status Notification"));  // Filters know it by that.
  EXPECT_THAT(report->lines, Contains("To: <ann@example.com>"));
  EXPECT_THAT(report->lines, Contains("bob@example.com"));
  EXPECT_THAT(report->lines, Contains("  >>> RCPT TO:<bob@example.com>"));
  EXPECT_THAT(report->lines, Contains(StartsWith("  Talking to news server on ")));
  EXPECT_THAT(report->lines, Contains("Final-Recipient: rfc822; bob@example.com"));
  // The line break in the server's reply must not split the field, so it becomes two blanks.
  EXPECT_THAT(report->lines, Contains("Diagnostic-Code: smtp; 550 no  550 such user"));
  EXPECT_THAT(report->lines, Contains("Received-From-MTA: smtp; client.example.com"));
  EXPECT_THAT(report->lines, Not(Contains("dora@example.com")));
  EXPECT_EQ(report->lines[report->lines.size() - 2], "Content-Type: message/rfc822");

  request.receipt_allowed = true;
  const auto receipt = BuildDeliveryReport(request);
  EXPECT_THAT(receipt->lines, Contains("To: Carl <carl@example.com>"));
  EXPECT_THAT(receipt->lines, Contains("dora@example.com"));
  request.receipt_allowed = false;
  // Without the failure, what is left is a delivery that may not be told and a handled recipient,
  // so there is no report at all.
  request.recipients.erase(request.recipients.begin());
  EXPECT_FALSE(BuildDeliveryReport(request));
}

TEST(DispositionReport, TellsWhatTheUserDid) {
  MessageHeader reported;
  reported.ParseHeaders(Lines{"Subject: Plan", "Date: Tue, 15 Dec 1998 13:45:10 +0100", "Message-ID: <1@example.com>",
                              "Disposition-Notification-To: Ann <ann@example.com>"});
  DispositionReportRequest request;
  request.reporter = "Bob <bob@example.com>";
  request.recipient = "bob@example.com";
  request.domain = "example.com";
  request.reported = &reported;
  request.disposition = kManualAction | kDisplayed | kError | kWarning;
  const Report report = BuildDispositionReport(request);
  EXPECT_TRUE(report.fields.parsed.IsDispositionReport());
  EXPECT_THAT(report.lines, Contains("Subject: Message Disposition Notification"));
  EXPECT_THAT(report.lines, Contains("To: Ann <ann@example.com>"));
  EXPECT_THAT(report.lines, Contains("The message sent on Tue, 15 Dec 1998 13:45:10 +0100 to bob@example.com "));
  EXPECT_THAT(report.lines, Contains("Original-Message-ID: <1@example.com>"));
  EXPECT_THAT(report.lines, Contains("Disposition: manual-action/MDN-sent-automatically; displayed/error, warning"));

  // No bytes that the recipient's program has to guess at.
  reported.subject = "Caf\xE9";
  const Lines lines = BuildDispositionReport(request).lines;
  EXPECT_TRUE(std::ranges::none_of(lines, HasEightBit));
  EXPECT_THAT(lines, Contains("Content-Type: text/plain; charset=utf-8"));
  EXPECT_THAT(lines, Contains(HasSubstr("\"Caf=C3=A9\"")));
}

}  // namespace
}  // namespace message
