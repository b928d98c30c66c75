/*
 * Builds the sample mail from a table and composes the provider's answers to mail that it is sent.
 * SampleMail puts an id and a date in front of each text of the table and fills in the picture
 * where a text asks for it. AnswerTo writes a reply from the headers and body of any message, with
 * sender and recipient swapped. Both take their dates from DateLine, which reads the clock at each
 * call, so the samples are as old as the table says at the moment they are made.
 */
#include "core/base/clock.h"
#include "core/base/text.h"
#include "platform/base/resources.h"
#include "samples/provider/message_text.h"
#include "samples/provider/pictures.h"
#include "samples/provider/sample_messages.h"

namespace samples {
namespace {

// One message of the table. The text holds the rest of the header, a blank line and the body. It
// must begin with a header line at once, because SampleMail puts two more in front of it: a blank
// line at the start would end the header there and push From, To and Subject into the body.
struct Sample {
  int hours_ago;
  std::string_view id;
  std::string_view text;  // "{photo}" stands for the picture in Base64.
};

// The rows go from the oldest to the newest, and SampleMail keeps their order without sorting, so
// a new row belongs where its age puts it. Blank lines count within the texts. In the digest, for
// instance, the one after each "--next" ends the empty header of that part, which makes the part a
// message by default; without it, From and Subject would be read as headers of the part itself. A
// boundary has to start its own line, as well.
constexpr Sample kMail[] = {
    {120, "welcome", R"(From: The Larkmoor post office <postmaster@provider.example>
To: Ann Example <ann@example.com>
Subject: Welcome to Larkmoor

Welcome!

You are Ann Example, and this is a sample. Its provider runs on your own
computer, so nothing that you do here leaves it.

Two programs are at work. This one, LARKMOOR, keeps your mail and news and
needs no connection. The other, duvariv, fetches and sends them.

Some first steps:

  Ctrl+Y   answers this message. Write a line, and Ctrl+T posts it. The
           provider replies within a few seconds.
  Ctrl+U   opens the next unread message. There is a picture, a recipe, a
           digest and a newsletter to look at.
  Ctrl+S   files a message, and Ctrl+D deletes it.
  Ctrl+E   starts a new message, and Ctrl+B opens the address book.
  F1       shows the guide.

A rule puts invoices into a mail box of their own, and the newsstand has
two newsgroups. Both wait as icons at the bottom of the window.

The README tells you how to use your own mail account.

-- 
The Larkmoor post office
)"},
    {118, "walk-1", R"(From: Ben Harlow <ben@example.org>
To: Ann Example <ann@example.com>, Cleo Marsh <cleo@example.net>
Subject: A walk on Saturday?

Hello you two,

The forecast is dry for once. Shall we do the ridge on Saturday? I would
start from the old mill at nine, which gets us to the inn for lunch.

Ben
)"},
    {115, "walk-2", R"(From: Cleo Marsh <cleo@example.net>
To: Ben Harlow <ben@example.org>
Cc: Ann Example <ann@example.com>
Subject: Re: A walk on Saturday?
In-Reply-To: <walk-1@example.org>
References: <walk-1@example.org>

Ben Harlow wrote:
> The forecast is dry for once. Shall we do the ridge on Saturday? I would
> start from the old mill at nine, which gets us to the inn for lunch.

Yes! But the first bus only reaches the mill at half past. Can we make it
a quarter to ten?

Cleo
)"},
    {112, "walk-3", R"(From: Ben Harlow <ben@example.org>
To: Cleo Marsh <cleo@example.net>
Cc: Ann Example <ann@example.com>
Subject: Re: A walk on Saturday?
In-Reply-To: <walk-2@example.org>
References: <walk-1@example.org> <walk-2@example.org>

Cleo Marsh wrote:
> Ben Harlow wrote:
>> I would start from the old mill at nine
> Yes! But the first bus only reaches the mill at half past. Can we make it
> a quarter to ten?

A quarter to ten it is. Ann, are you coming?

-- 
Ben Harlow, who has never once lost the path
)"},
    {101, "invoice-1041", R"(From: Fell & Dale Books <accounts@books.example>
To: ann@example.com
Subject: Your invoice 1041

Dear Ms Example,

Thank you for your order.

  1  Birds of Heath and Moor      18.50
  1  Sheet map 27, waterproof      9.95
     Postage                       3.20
                                  -----
     Paid by card                 31.65
)"},
    {97, "zoe", R"(From: =?utf-8?q?Zo=C3=AB_M=C3=BCller?= <zoe@example.org>
To: ann@example.com
Subject: =?utf-8?q?Gr=C3=BC=C3=9Fe_aus_K=C3=B6ln_=E2=80=93_don=E2=80=99t_be_jealous?=
MIME-Version: 1.0
Content-Type: text/plain; charset=utf-8
Content-Transfer-Encoding: 8bit

Liebe Ann,

I’ve found the café you told me about – the one with “the best crème brûlée
north of Paris”. You were right, and it was only 5 €…

Viele Grüße,
Zoë
)"},
    {90, "newsletter", R"(From: Moorland Trust <news@trust.example>
To: ann@example.com
Subject: The heather is out
MIME-Version: 1.0
Content-Type: multipart/alternative; boundary="choice"

--choice
Content-Type: text/plain

THE HEATHER IS OUT

For the next three weeks the whole north side is purple. Our guided walks:

* Tuesday: curlews and lapwings
* Thursday: the peat bog, boots essential
* Sunday: for families

Book at http://trust.example/walks
--choice
Content-Type: text/html; charset=utf-8

<html><body><h2>The heather is out</h2>
<p>For the next <b>three weeks</b> the whole north side is <i>purple</i>. Our guided walks:</p>
<ul><li>Tuesday: curlews and lapwings</li><li>Thursday: the peat bog &ndash; boots essential</li>
<li>Sunday: for families</li></ul>
<p><a href="http://trust.example/walks">Book a walk</a></p></body></html>
--choice--
)"},
    {82, "recipe", R"(From: Dora Finch <dora@example.net>
To: ann@example.com
Subject: That ginger cake
MIME-Version: 1.0
Content-Type: multipart/mixed; boundary="parts"

--parts
Content-Type: text/plain

Here is the recipe that you asked for. The secret is to leave the cake
alone for three days, which nobody has ever managed.

Dora
--parts
Content-Type: text/plain; name="ginger-cake.txt"
Content-Disposition: attachment; filename="ginger-cake.txt"

Ginger cake

200 g oatmeal, 100 g flour, 2 teaspoons ground ginger
200 g treacle, 100 g butter, 100 g brown sugar, 1 egg

Melt the butter with the treacle and sugar, stir in the rest, and bake
for an hour and a half at 140 degrees.
--parts--
)"},
    {76, "digest", R"(From: Allotment list <growers-request@lists.example>
To: ann@example.com
Subject: Growers' digest, number 52
MIME-Version: 1.0
Content-Type: multipart/digest; boundary="next"

--next

From: Edgar Pike <edgar@example.org>
Subject: Spare leeks

I have forty leek seedlings too many. They are by the water butt.
--next

From: Fay Osgood <fay@example.net>
Subject: Re: Spare leeks

> I have forty leek seedlings too many.

Thirty, now. Thank you!
--next

From: Gil Tranter <gil@example.org>
Subject: The gate

The last one out, please lock it. The sheep have learnt to push.
--next--
)"},
    {70, "links", R"(From: Cleo Marsh <cleo@example.net>
To: ann@example.com
Subject: Bus times and the inn

The timetable is at http://buses.example/route/27 and the inn has its menu
at <http://inn.example/lunch>. To book a table: mailto:tables@inn.example

People who watch birds up there write in news:rec.birds.moorland

Cleo
)"},
    {64, "receipt", R"(From: Harriet Vane-Croft <secretary@village.example>
To: ann@example.com
Subject: Village hall: meeting moved to Thursday
Disposition-Notification-To: secretary@village.example

Dear member,

Wednesday's meeting has moved to Thursday at half past seven. Your mail
program will ask whether to tell me that you have read this; it would
save me a round of telephone calls.

Harriet Vane-Croft, Secretary
)"},
    {55, "forward", R"(From: Ben Harlow <ben@example.org>
To: ann@example.com
Subject: Fwd: Footbridge closed
MIME-Version: 1.0
Content-Type: multipart/mixed; boundary="parts"

--parts
Content-Type: text/plain

This concerns our way back. We can cross at the stepping stones.
--parts
Content-Type: message/rfc822

From: Rights of Way <paths@county.example>
To: ben@example.org
Subject: Footbridge closed

The footbridge at Low Beck is closed for repairs until further notice.
--parts--
)"},
    {49, "invoice-1077", R"(From: Fell & Dale Books <accounts@books.example>
To: ann@example.com
Subject: Your invoice 1077

Dear Ms Example,

Thank you for your order.

  1  Bread without Hurry          14.00
     Postage                       3.20
                                  -----
     Paid by card                 17.20
)"},
    {44, "library", R"(From: County Library <loans@county.example>
To: ann@example.com
Subject: Your reservation is ready

"A History of Dry Stone Walls" is waiting for you at the counter. We will
keep it there for ten days.
)"},
    {37, "costs", R"(From: Edgar Pike <edgar@example.org>
To: ann@example.com
Subject: Seed order, who owes what
MIME-Version: 1.0
Content-Type: multipart/mixed; boundary="parts"

--parts
Content-Type: text/plain

The sums are in the attached table. No hurry.

Edgar
--parts
Content-Type: application/octet-stream; name="seeds.csv"
Content-Disposition: attachment; filename="seeds.csv"
Content-Transfer-Encoding: base64

TmFtZSxQYWNrZXRzLE93ZXMKQW5uLDQsNy42MApGYXksMiwzLjgwCkdpbCw2LDExLjQwCg==
--parts--
)"},
    {30, "choir", R"(From: Fay Osgood <fay@example.net>
To: ann@example.com
Subject: Choir: bring the blue book

We start on the carols next week, so bring the blue book, not the green.
And a pencil. He will ask about the pencil.

Fay
)"},
    {26, "ladder", R"(From: Gil Tranter <gil@example.org>
To: ann@example.com
Subject: Have you still got my ladder?

No accusation! I only ask because the gutter is growing a birch tree.

Gil
)"},
    {20, "mother", R"(From: Iris Example <iris@example.net>
To: ann@example.com
Subject: Sunday lunch

One o'clock, dear. Your brother is bringing the dog, so don't wear black.

Love,
Mum
)"},
    {9, "photo", R"(From: Ben Harlow <ben@example.org>
To: Ann Example <ann@example.com>
Subject: The moor at sunrise
MIME-Version: 1.0
Content-Type: multipart/mixed; boundary="parts"

--parts
Content-Type: text/plain

I drew this on the ridge at six this morning. The speck is a lark.

Ben
--parts
Content-Type: image/jpeg; name="moor.jpg"
Content-Transfer-Encoding: base64

{photo}--parts--
)"},
    {3, "scones", R"(From: Dora Finch <dora@example.net>
To: ann@example.com
Subject: Scones at four?

I have made far too many. Come round and help.

Dora
)"},
};

// Encodes the bytes piece by piece, one line for each piece. Every line ends with LF, the last one
// too, so that the boundary that follows "{photo}" directly in the table still starts a line of
// its own. No bytes give an empty string.
std::string Base64Lines(std::string_view bytes) {
  // MIME allows 76 characters in a line of Base64, and 57 bytes make just that: 57 / 3 * 4 = 76.
  // It must stay a multiple of 3, or there would be padding at the end of lines in the middle. So
  // 100 bytes become a line of 76 characters and one of 60, from the 43 bytes left, and only the
  // latter is padded.
  constexpr std::size_t kBytesPerLine = 57;
  std::string lines;
  for (std::size_t at = 0; at < bytes.size(); at += kBytesPerLine)
    lines += ToBase64(bytes.substr(at, kBytesPerLine)) + "\n";
  return lines;
}

}  // namespace

// Gives a whole header line with its LF, so that callers can append the next header directly. With
// 0 it gives the present time, as AnswerTo needs it.
std::string DateLine(int hours_ago) {
  // Each hour is stretched by these seconds, to 4027 in all. A message of 3 hours ago is thus
  // dated 12081 seconds back, or 3:21:21 hours, and one of 120 hours ago more than five and a half
  // days. The factor is the same for all, so the order of the messages doesn't change.
  constexpr int kHour = 3600, kSomeMinutes = 427;  // so that the times don't all end alike
  return "Date: " + (core::CurrentTime() + -hours_ago * (kHour + kSomeMinutes)).FormatRfc822() + "\n";
}

std::vector<std::string> SampleMail() {
  constexpr std::string_view kPhoto = "{photo}";
  std::vector<std::string> messages;
  for (const Sample& sample : kMail) {
    std::string text = "Message-ID: <" + std::string(sample.id) + "@example.org>\n" + DateLine(sample.hours_ago);
    text += sample.text;
    // Only the first mark is replaced, so a text can hold one picture. The picture is loaded just
    // for a text that has the mark.
    if (const std::size_t at = text.find(kPhoto); at != text.npos)
      text.replace(at, kPhoto.size(), Base64Lines(LoadPicture(picture::kMoorPhoto)));
    messages.push_back(std::move(text));
  }
  return messages;
}

// The message needs to be the text as the client sent it, without the envelope lines that are kept
// in the sent folder, since its headers and the number of its lines go into the answer. The
// recipient becomes the author, which is how anybody who is written to seems to reply.
std::string AnswerTo(std::string_view message, std::string_view sender, std::string_view recipient) {
  const std::string subject = HeaderValue(message, "Subject"), id = HeaderValue(message, "Message-ID");
  std::string answer = "From: " + std::string(recipient) + "\nTo: " + std::string(sender) + "\n" + DateLine(0);
  // A subject that is a reply already, in upper or lower case, keeps its prefix and gets no second
  // one: "Hi" becomes "Re: Hi", while "RE: Hi" stays as it is.
  answer += "Message-ID: " + NewSampleId() + "\nSubject: " + (core::StartsWithNoCase(subject, "Re:") ? "" : "Re: ") +
            subject + "\n";
  // These let a mail program file the answer under the message. References names that message
  // alone and not its forerunners. A message without an id gets neither header, as an empty one
  // would refer to nothing.
  if (!id.empty()) answer += "In-Reply-To: " + id + "\nReferences: " + id + "\n";
  // The header's last line has ended already, so this LF makes the blank line that parts it from
  // the body.
  return answer + "\nYour message has arrived, all " + std::to_string(SplitLines(BodyOf(message)).size()) +
         " lines of it.\n\nThis is the sample provider, which answers in everybody's name.\n";
}

}  // namespace samples
