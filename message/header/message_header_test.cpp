/*
 * Runs header lines through ParseHeaders and compares the fields it fills in, for mail and for
 * news. Most cases read leniently, without a title, and expect the good parts to survive next to
 * broken ones. The cases with a title check a header as one that is to be sent, with
 * ScriptedPrompts recording the complaints and giving the answers. Envelope lines of mailbox files
 * are tested at the end, apart from the class.
 */
#include "message/header/message_header.h"

#include <gtest/gtest.h>

#include "core/base/testing/scripted_prompts.h"
#include "core/kit/message_id.h"

namespace message {
namespace {

using Lines = std::vector<std::string>;

MessageHeader Parse(const Lines& lines, bool is_news = false) {
  MessageHeader header(is_news);
  // The result is ignored because many callers pass broken lines on purpose and look at what was
  // still read.
  header.ParseHeaders(lines);
  return header;
}

Lines AddressesOf(const Mailboxes& mailboxes) {
  Lines addresses;
  for (const NamedAddress& mailbox : mailboxes) addresses.push_back(mailbox.address);
  return addresses;
}

TEST(MessageHeader, ReadsAWholeMessage) {
  MessageHeader header;
  // Folded lines begin with a tab or spaces and belong to the field above. The header also has a
  // semicolon followed only by a comment, which must not end the parameters.
  EXPECT_TRUE(header.ParseHeaders(Lines{
      "Received: from mail.example.com (HELO x) by mx.example.org with ESMTP",
      "\tid <AA123@mail.example.com> for <bob@example.org>; Tue, 15 Dec 1998 13:45:10 +0100 (MET)",
      "Message-ID: <1@example.com>",
      "Date: Tue, 15 Dec 1998 13:44:00 +0100",
      "From: Ann Example <ann@example.com>, ben@example.com",
      "To: \"Bob, B.\" <bob@example.org>, friends: c@example.com, D <d@example.com>;",
      "Subject: Re: Re[2]: re^3: =?iso-8859-1?q?Caf=E9?=",
      "In-Reply-To: Your message of \"Mon\" <0@example.org>",
      "References: <a@b.c> <0@example.org>",
      "MIME-Version: 1.0",
      "Content-Type: multipart/mixed; charset=us-ascii; (note)",
      "  boundary=\"=_x;y\"",
      "Content-Disposition: attachment; filename*0=\"a b\"; filename*1=.txt",
      "X-Own: whatever",
  }));
  EXPECT_EQ(header.received_count, 1);
  // The stamp says 13:45:10 at +0100, which is 12:45:10 GMT.
  EXPECT_EQ(header.received_time, TimeValue::FromFields(1998, 12, 15, 12, 45, 10));
  EXPECT_EQ(header.DeliveryRecipients(), Lines{"<bob@example.org>"});
  // The Received line stands first, but its id isn't one of this program's, so the Message-ID is
  // primary.
  EXPECT_EQ(header.PrimaryId(), "<1@example.com>");
  EXPECT_EQ(header.date_zone, 3600);
  EXPECT_EQ(header.Author(), (NamedAddress{"Ann Example", "ann@example.com"}));
  EXPECT_EQ(AddressesOf(header.from), (Lines{"ann@example.com", "ben@example.com"}));
  // The group "friends" is dissolved into its members, and the comma in the quoted name separates
  // nothing.
  EXPECT_EQ(header.to, (Mailboxes{{"Bob, B.", "bob@example.org"}, {"", "c@example.com"}, {"D", "d@example.com"}}));
  // Three reply prefixes, "Re:", "Re[2]:" and "re^3:", are taken off, and the encoded word is
  // decoded to one byte per character.
  EXPECT_EQ(header.subject, "Caf\xE9");
  EXPECT_TRUE(header.has_reply_prefix);
  EXPECT_EQ(header.flags, MessageHeader::kIsMail | MessageHeader::kIsReply);
  // The quoted word before the id is passed over.
  EXPECT_EQ(header.in_reply_to, "<0@example.org>");
  EXPECT_EQ(header.references, (Lines{"<a@b.c>", "<0@example.org>"}));
  EXPECT_EQ(header.content.type + "/" + header.content.subtype, "multipart/mixed");
  // The quotes protect the semicolon in the boundary from being taken as a separator.
  EXPECT_EQ(header.content.type_parameters, (Parameters{{"charset", "us-ascii"}, {"boundary", "=_x;y"}}));
  // The numbered pieces are joined in order, "a b" and ".txt", under the plain name.
  EXPECT_EQ(header.content.disposition_parameters, (Parameters{{"filename", "a b.txt"}}));
  EXPECT_FALSE(header.is_suspect);
}

TEST(MessageHeader, TakesWhatIsGoodFromWhatIsBroken) {
  MessageHeader header;
  EXPECT_FALSE(header.ParseHeaders(Lines{
      "From: root@localhost (Charlie Root)",
      "To: one@example.com, nonsense, Two <two@example.com>, me@here, a b c@example.com; three@example.com",
      "To: four@example.com, x <bad@example.com, five@example.com",
      "Cc: undisclosed recipients:;",
      "Subject: first",
      "Subject: second",
      "Message-ID: <1998:12:15@example.com>",
      "Content-Type: text/html; name=a b.htm; type=text/plain; junk; boundary==_x; charset=x",
      "Received: from a by b with Foo Server id 1.2.3; Tue, 15 Dec 1998 12:45:10 GMT",
  }));
  // The address has an error, as its domain has no dot, yet the author is kept, with the name from
  // the comment.
  EXPECT_EQ(header.Author(), (NamedAddress{"Charlie Root", "root@localhost"}));
  // Entries without a usable address are dropped one by one. A semicolon separates like a comma,
  // and a second To line adds to the first. The unclosed bracket costs its own entry but not the
  // one after the comma.
  EXPECT_EQ(AddressesOf(header.to),
            (Lines{"one@example.com", "two@example.com", "three@example.com", "four@example.com", "five@example.com"}));
  // A group without members yields no recipients, and its name isn't taken for one.
  EXPECT_TRUE(header.cc.empty());
  // Unlike To, a repeated Subject doesn't add anything: the first one stays.
  EXPECT_EQ(header.subject, "first");
  EXPECT_EQ(header.message_id, "<1998:12:15@example.com>");
  // An unquoted value may hold spaces and slashes. "junk" has no value and is dropped, while in
  // "boundary==_x" only the first "=" separates, which leaves "=_x".
  EXPECT_EQ(header.content.type_parameters,
            (Parameters{{"name", "a b.htm"}, {"type", "text/plain"}, {"boundary", "=_x"}, {"charset", "x"}}));
  // The odd words after "with" must not keep the time behind the semicolon from being found.
  EXPECT_EQ(header.received_time, TimeValue::FromFields(1998, 12, 15, 12, 45, 10));
}

TEST(MessageHeader, KnowsWhatIsHardlyAHeader) {
  // Prose is suspect even if one line has a colon, and so is a header in which a line of spaces is
  // followed by more text. One stray line without a colon among known fields is tolerated.
  EXPECT_TRUE(Parse({"Dear Ann,", "how are you?", "Note: I am fine"}).is_suspect);
  EXPECT_TRUE(Parse({"Subject: x", "   ", "Dear Ann", "To: a@example.com"}).is_suspect);
  EXPECT_FALSE(Parse({"Subject: x", "From nobody", "To: a@example.com"}).is_suspect);
  EXPECT_TRUE(IsKnownHeaderLine(" subject : x"));
  EXPECT_TRUE(IsKnownHeaderLine("X-What: ever"));
  // A known name alone isn't enough: the line needs a colon and something after it. An unknown
  // name counts only in the "X-" form.
  for (const char* line : {"Subject:", "Dear: Ann", "Subject", ": x", ""})
    EXPECT_FALSE(IsKnownHeaderLine(line)) << line;
}

TEST(MessageHeader, KeepsTheFirstAndTheLatestReferences) {
  std::string line = "References:";
  for (int i = 1; i <= 25; ++i) line += " <" + std::to_string(i) + "@example.com>";
  const MessageHeader header = Parse({line});
  // Of 25 ids the first and the last 19 stay, which makes 20. The second one kept is therefore
  // number 25 - 19 + 1 = 7.
  ASSERT_EQ(header.references.size(), 20u);
  EXPECT_EQ(header.references[0], "<1@example.com>");
  EXPECT_EQ(header.references[1], "<7@example.com>");
  EXPECT_EQ(header.references[19], "<25@example.com>");
}

TEST(MessageHeader, ReadsArticles) {
  const MessageHeader header = Parse(
      {
          "Newsgroups: comp.lang.c++,news.test,COMP.lang.c++",
          "Followup-To: poster",
          "Distribution: world, uk",
          "Control: cancel <1@example.com>",
          "Lines: 12",
          "X-Newsreader: Larkmoor 1.0",
          "Expires: 1 Jan 2000 00:00 GMT",
      },
      true);
  // Group names are compared without regard to case, so the third entry repeats the first and is
  // dropped.
  EXPECT_EQ(header.newsgroups, (Lines{"comp.lang.c++", "news.test"}));
  EXPECT_EQ(header.distribution, (Lines{"world", "uk"}));
  EXPECT_EQ(header.cancelled_ids, Lines{"<1@example.com>"});
  EXPECT_TRUE(header.has_control);
  EXPECT_EQ(header.lines, 12u);
  // The flag for mail is missing because the header was made for news. "poster" sets a flag of its
  // own.
  EXPECT_EQ(header.flags, MessageHeader::kFollowupToPoster | MessageHeader::kHasExpires);
}

TEST(MessageHeader, KnowsOwnStamps) {
  // The id is made at run time by the program's own function, since the stamp has to be recognised
  // as one of ours.
  const std::string own = core::NewMessageId(3, "example.org");
  const MessageHeader header = Parse({
      "Received: by x with IMPORT; Wed, 16 Dec 1998 12:00:00 GMT",
      "Received: from old.example.com by x with SMTP id <1@old> for <z@example.com>; 15 Dec 1998 12:00:00 GMT",
      "Received: from new.example.com by x with SMTP id " + own + " for <a@example.org> <b@example.org>; 14 Dec 1998",
      "Message-ID: <2@example.com>",
  });
  // The import line on top doesn't give the time, nor does our own stamp of 14 December; it comes
  // from the line between them.
  EXPECT_EQ(header.received_time, TimeValue::FromFields(1998, 12, 15, 12, 0, 0));
  EXPECT_EQ(header.own_received.id, own);
  EXPECT_EQ(header.own_received.host, "new.example.com");
  EXPECT_EQ(header.DeliveryRecipients(), (Lines{"<a@example.org>", "<b@example.org>"}));
  // The recipients of the other relay are kept apart, and DeliveryRecipients prefers ours.
  EXPECT_EQ(header.foreign_recipients, Lines{"<z@example.com>"});
  // Our stamp stands above the Message-ID, so its id is the primary one.
  EXPECT_EQ(header.PrimaryId(), own);
}

TEST(MessageHeader, ReadsParts) {
  MessageHeader header = Parse({"Content-Type: Message/partial; id=\"a@b\"; number=2; total=70000"});
  // The id keeps its quotes and gets angle brackets around it, like a message id.
  EXPECT_EQ(header.partial_id, "<\"a@b\">");
  EXPECT_EQ(header.partial_number, 2);
  // 70000 doesn't fit into 16 bits. The total becomes 0, which means unknown, and not the
  // remainder 4464.
  EXPECT_EQ(header.partial_total, 0);
  header = Parse({"Content-Type: multipart/report; report-type=Delivery-Status"});
  // The report type is compared without regard to case.
  EXPECT_TRUE(header.IsDeliveryReport());
  EXPECT_FALSE(header.IsDispositionReport());
}

TEST(MessageHeader, NotifiesOnlyWhereItCameFrom) {
  const std::string wish = "Disposition-Notification-To: Ann <ann@example.com>";
  // The cases are: no return path, one that differs in the case of its domain, another person's,
  // and a request with two addresses.
  EXPECT_TRUE(Parse({wish}).NotifyMatchesReturnPath());
  EXPECT_TRUE(Parse({wish, "Return-Path: <ann@EXAMPLE.com>"}).NotifyMatchesReturnPath());
  EXPECT_FALSE(Parse({wish, "Return-Path: <bob@example.com>"}).NotifyMatchesReturnPath());
  EXPECT_FALSE(Parse({wish + ", bob@example.com"}).NotifyMatchesReturnPath());
}

// The store takes two messages with the same id for one.
TEST(MessageHeader, TellsMalformedIdsApart) {
  // Spaces inside an id are removed and missing brackets added, but a colon stays. An empty pair
  // of brackets counts as no id at all.
  for (const auto& [value, id] :
       {std::pair{"<a:b@c>", "<a:b@c>"}, {"<a b>", "<ab>"}, {"12@host", "<12@host>"}, {"", ""}, {"<>", ""}})
    EXPECT_EQ(Parse({std::string("Message-ID: ") + value}).PrimaryId(), id) << value;
}

// A message's thread is found by them, and those who answer can't mend them.
TEST(MessageHeader, TakesTheIdsOfOthersAsTheyAre) {
  // Ids are kept even without "@" or with two of them. Commas and words between ids are passed
  // over; an empty pair and an unclosed id are dropped.
  for (const auto& [value, ids] : {
           std::pair{"<a:b@c> <d@e>", Lines{"<a:b@c>", "<d@e>"}},
           {"<a> <b@c@d>", {"<a>", "<b@c@d>"}},
           {"<a@b>,<c@d>", {"<a@b>", "<c@d>"}},
           {"<a@b> J\xF6rg wrote <c@d>", {"<a@b>", "<c@d>"}},
           {"<a@ b> <> <c@", {"<a@b>"}},
       })
    for (const bool is_news : {false, true}) {
      const std::string text = value;
      const MessageHeader header = Parse({"References: " + text, "In-Reply-To: " + text}, is_news);
      EXPECT_EQ(header.references, ids) << text;
      // In-Reply-To holds a single id, so the first of several is taken.
      EXPECT_EQ(header.in_reply_to, ids[0]) << text;
    }
  ScriptedPrompts prompts;
  // The lines satisfy both kinds of header, with To for mail and Newsgroups for news, so that the
  // malformed references are the one thing that could be refused.
  const Lines answer{"From: a@example.com", "To: b@example.com", "Newsgroups: a.b", "Subject: x",
                     "References: <a:b> <c>"};
  for (const bool is_news : {false, true})
    EXPECT_TRUE(MessageHeader(is_news).ParseHeaders(answer, {.title = "Header edit"}));
}

TEST(MessageHeader, FindsParametersWithoutSemicolons) {
  const Parameters both{{"type", "text/html"}, {"boundary", "a b"}};
  // The separators are missing before the first parameter, or only between the two. Both spellings
  // must give the same list.
  for (const char* type : {"multipart/related type=\"text/html\" boundary=\"a b\"",
                           "multipart/related; type=\"text/html\" boundary=\"a b\""})
    EXPECT_EQ(Parse({std::string("Content-Type: ") + type}).content.type_parameters, both) << type;
}

TEST(MessageHeader, PrefersTheWholeFileName) {
  // The extended form wins over the plain one whichever comes first, and its percent escapes are
  // decoded from UTF-8 to a single byte.
  for (const char* names : {"filename=\"____.pdf\"; filename*=UTF-8''caf%C3%A9.pdf",
                            "filename*=UTF-8''caf%C3%A9.pdf; filename=\"____.pdf\""}) {
    const MessageHeader header = Parse({std::string("Content-Disposition: attachment; ") + names});
    EXPECT_EQ(*FindParameter(header.content.disposition_parameters, "filename"), "caf\xE9.pdf") << names;
  }
}

TEST(MessageHeader, KeepsThePathInAFileName) {
  // A backslash before a letter or digit is part of the path and stays. Before a quote, a
  // parenthesis or another backslash it is an escape and goes, so "\\" gives one backslash and
  // "\(" a bare parenthesis.
  for (const auto& [written, name] : {std::pair{R"("C:\Docs\2024\a \"b\".pdf")", R"(C:\Docs\2024\a "b".pdf)"},
                                      {R"("C:\\Docs\\a\(1\).pdf")", R"(C:\Docs\a(1).pdf)"}}) {
    const MessageHeader header = Parse({std::string("Content-Disposition: attachment; filename=") + written});
    EXPECT_EQ(*FindParameter(header.content.disposition_parameters, "filename"), name);
  }
}

TEST(MessageHeader, KnowsEncodedReplies) {
  // The first subject shows no "Re:" as written and still counts as a reply, so prefixes are
  // sought after decoding too. The second has one outside and one inside the encoded word, and
  // both go.
  for (const char* subject : {"=?utf-8?B?UmU6IGNhZsOp?=", "Re: =?iso-8859-1?Q?RE:_caf=E9?="}) {
    const MessageHeader header = Parse({std::string("Subject: ") + subject});
    EXPECT_EQ(header.subject, "caf\xE9");
    EXPECT_TRUE(header.has_reply_prefix && header.flags & MessageHeader::kIsReply);
  }
}

struct CheckCase {
  Lines lines;
  bool is_news;
  bool clean;        // when every doubt is passed over
  std::string says;  // the first message: name of the header, and the complaint
};

TEST(MessageHeader, ChecksWhatGoesOut) {
  const std::string from = "From: ann@example.com";
  // A doubt can be waved through, an error can't: a missing Subject is a doubt in mail but an
  // error in an article, unless that has References. A misspelt header name is a doubt as well.
  // For a line without a colon, the complaint names its first word.
  for (const CheckCase& check : {
           CheckCase{{from, "To: b@example.com", "Subject: x"}, false, true, ""},
           {{from, "To: b@example.com"}, false, true, "Error in Subject: Continue anyway?"},
           {{from, "Subject: x"}, false, false, "Error in To: This line is empty"},
           {{"To: b@example.com"}, false, false, "Error in From: This line is empty"},
           {{from, "To: b@example.com", "Subject: x", "Sujbect: x"}, false, true, "Error in Sujbect: Continue anyway?"},
           {{from, "To: b@example.com", "To: c@example.com", "Subject: x"},
            false,
            false,
            "Error in To: Duplicated header line"},
           {{"Newsgroups: a.b"}, true, false, "Error in From: This line is empty"},
           {{from, "Newsgroups: a.b"}, true, false, "Error in Subject: This line is empty"},
           {{from, "Newsgroups: a.b", "References: <a@b.c>"}, true, true, ""},
           {{from, "Newsgroups: a.b, c.d", "Subject: x"},
            true,
            false,
            "Error in Newsgroups: Cannot have whitespace \" \" here"},
           {{from, "Newsgroups: a.b,!c", "Subject: x"},
            true,
            false,
            "Error in Newsgroups: Cannot mix local and global newsgroups"},
           {{from, "Newsgroups: a.b,A.b", "Subject: x"}, true, false, "Error in Newsgroups: Repeated newsgroup A.b"},
           {{from, "Newsgroups: poster", "Subject: x"},
            true,
            false,
            "Error in Newsgroups: \"poster\" is not a newsgroup"},
           {{from, "Newsgroups: a.b", "Followup-To: poster,a.b", "Subject: x"},
            true,
            false,
            "Error in Followup-To: Cannot mix \"poster\" with newsgroups"},
           {{from, "Newsgroups: a.b", "no colon", "Subject: x"},
            true,
            false,
            "Error in no: : missing after header name"},
       }) {
    ScriptedPrompts prompts;
    // Both questions are answered with yes, so that a header whose only faults are doubts passes.
    prompts.answers = {kYes, kYes};
    MessageHeader header(check.is_news);
    EXPECT_EQ(header.ParseHeaders(check.lines, {.title = "Header edit"}), check.clean) << check.says;
    // The first line shown names the header, and the last is the complaint. Joined, they look like
    // "Error in To: Duplicated header line".
    const std::string said =
        prompts.shown.empty() ? "" : prompts.shown[0].lines.front() + ": " + prompts.shown[0].lines.back();
    // Only as much is compared as the case gives, so `says` may be just the start of a complaint.
    EXPECT_EQ(said.substr(0, check.says.size()), check.says);
  }
}

TEST(EnvelopeLine, ReadsMailboxFiles) {
  // The envelope line names no zone and is read as local time. Taking off the local offset makes
  // the expected value right on machines in other zones.
  const TimeValue time = TimeValue::FromFields(1998, 12, 15, 13, 45, 10) - LocalZoneOffset();
  for (const auto& [line, sender] : {
           // A domain without a dot is accepted here, and a route is kept in the sender. Two
           // spaces may stand before the date.
           std::pair{"From ann@example.com Tue Dec 15 13:45:10 1998", "<ann@example.com>"},
           {"From ann@localhost  Tue Dec 15 13:45:10 1998", "<ann@localhost>"},
           {"From <@a.b:ann@example.com> Tue Dec 15 13:45:10 1998", "<@a.b:ann@example.com>"},
           {"From - Tue Dec 15 13:45:10 1998", "<>"},
           {"From MAILER-DAEMON Tue Dec 15 13:45:10 1998", "<>"},
           {"From <> Tue Dec 15 13:45:10 1998", "<>"},
       }) {
    const EnvelopeLine read = ParseEnvelopeLine(line);
    EXPECT_EQ(read.sender, sender) << line;
    // The time is checked for the rows with "<>" too, since a discarded sender must not shift
    // where the date begins.
    EXPECT_EQ(read.time, time) << line;
  }
}

}  // namespace
}  // namespace message
