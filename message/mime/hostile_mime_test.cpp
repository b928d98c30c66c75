// Whatever a message holds, reading it ends soon, touches no foreign memory, and shows something.
#include <gtest/gtest.h>

#include <fstream>
#include <random>

#include "message/mime/testing/recorded_display.h"
#include "testkit/ask_python.h"
#include "testkit/memory_use.h"
#include "testkit/processor_time.h"

namespace message {
namespace {

// The mutation test goes through these in turn, 300 messages for each.
constexpr ReadPurpose kPurposes[] = {ReadPurpose::kContents, ReadPurpose::kReading, ReadPurpose::kQuoting,
                                     ReadPurpose::kEditing, ReadPurpose::kForwarding};

const std::string kSeparator = "-----------------------------(abcdefghij)-----------------------------";

// What the reader reacts to; mutations put these into the samples.
const std::vector<std::string> kPieces = {
    kSeparator + "\n\nFrom: eve@example.com\n",
    kSeparator,
    std::string(70, '-') + "\n\nFrom: a@example.com\n",
    std::string(30, '-'),
    "begin 644 x\n#0V%T\n`\nend\n",
    "(This file must be converted with BinHex 4.0)\n:",
    "-----BEGIN PGP SIGNED MESSAGE-----\n\n- -x",
    "-----BEGIN PGP SIGNATURE-----",
    "-----END PGP SIGNATURE-----",
    "<HTML><b>x</HTML>",
    "Content-Type: multipart/mixed; boundary=\"BOUNDARY\"\n\n--BOUNDARY\n",
    "Content-Type: multipart/signed; protocol=\"application/pgp-signature\"; boundary=B\n\n--B\n",
    "Content-Type: message/rfc822\n\nResent-To: a@example.com\n",
    "Content-Transfer-Encoding: base64\nContent-MD5: AAAA\n\n",
    "Content-Type: text/enriched; charset=utf-8\n\n<param>",
    "-- ",
    "\n\n",
};

std::vector<std::string> Samples() {
  std::vector<std::string> samples;
  for (const auto& path : SampleMessages()) {
    std::ifstream file(path, std::ios::binary);
    samples.emplace_back(std::istreambuf_iterator<char>(file), std::istreambuf_iterator<char>());
  }
  return samples;
}

// Changes samples at random and reads the result. The seed is fixed, so the same samples give the
// same messages in each run, and a failure can be repeated.
TEST(HostileMime, SurvivesMutatedMessages) {
  const std::vector<std::string> samples = Samples();
  std::mt19937 random(1);
  // The remainder of a division by 0 is undefined, so an empty range gives 0.
  const auto below = [&](std::size_t limit) { return limit ? random() % limit : 0; };
  for (int i = 0; i < 1500; ++i) {
    std::string message = samples[below(samples.size())];
    for (std::size_t count = 1 + below(8); count > 0; --count) {
      const std::size_t at = below(message.size());
      // The start of the line that holds `at`: in "ab\ncd", 4 gives 3. Pieces are inserted there
      // because many of them mean something only at the start of a line.
      const std::size_t line = message.rfind('\n', at) == message.npos ? 0 : message.rfind('\n', at) + 1;
      const std::string other = samples[below(samples.size())];
      switch (below(6)) {
        case 0:
          message[at] = char(random());
          break;
        case 1:
          message.erase(at, below(200));
          break;
        case 2:
          message.insert(line, kPieces[below(kPieces.size())] + "\n");
          break;
        case 3:
          // Repeats up to 499 characters of the message itself, which can double boundaries and
          // headers.
          message.insert(line, message.substr(below(message.size()), below(500)));
          break;
        case 4:
          message.insert(line, other.substr(below(other.size()), 300));
          break;
        default:
          // Cuts off the rest, so that parts and encoded files end without their last lines.
          message.resize(at + 1);
      }
    }
    const ReadMessage read(message, kPurposes[std::size_t(i) % std::size(kPurposes)]);
    ASSERT_TRUE(read.succeeded) << message;
    // Whatever was begun in the document must have ended again, even for a broken message.
    ASSERT_EQ(read.document.busy, 0) << message;
  }
}

// Every word is in the text or in a view, whatever stands between them.
TEST(HostileMime, LosesNothingOfAText) {
  std::mt19937 random(1);
  std::size_t views = 0;
  for (int i = 0; i < 1500; ++i) {
    std::string message = "From: ann@example.com\nSubject: x\n\n";
    std::vector<std::string> words;
    for (std::size_t count = 3 + random() % 15; count > 0; --count) {
      // The full stop keeps "word1." from being found in "word10.".
      words.push_back("word" + std::to_string(words.size()) + ".");
      message += (random() % 3 ? "" : "- ") + words.back() + "\n";
      // Takes from the first ten pieces, which hold no Content fields. A new piece among them
      // would push another one out of this choice, so the order of kPieces matters.
      if (random() % 2) message += kPieces[random() % 10] + "\n";
    }
    const ReadMessage read(message);
    // A word may have gone into the text or into the lines of an enclosed header, so all of these
    // are searched together.
    std::string all = read.shown + read.text.Data();
    for (const HeaderInfo& header : read.parts.headers)
      for (const std::string& line : header.lines) all += line;
    for (const std::string& word : words) ASSERT_NE(all.find(word), all.npos) << word << "\n" << message << "\n" << all;
    views += read.parts.headers.size() + read.parts.files.size() + read.parts.pgp_blocks.size();
  }
  // Without this, the test would also pass if the pieces were no longer recognized and everything
  // stayed plain text.
  EXPECT_GT(views, 1000u);
}

// Messages that grow by repeating one piece. "$" in it stands for a number.
struct Repeated {
  std::string start, piece, end = {};

  // Adds whole pieces until the size is reached, so the result can be longer by part of a piece
  // and by `end`. With "$" replaced by the count, "To: $@example.com" gives a different address
  // each time.
  std::string OfSize(std::size_t size) const {
    std::string message = "From: ann@example.com\nMIME-Version: 1.0\n" + start;
    for (int i = 0; message.size() < size; ++i)
      for (const char c : piece) message += c == '$' ? std::to_string(i) : std::string(1, c);
    return message + end;
  }
};

// Covers long header fields within an enclosed message, many small files, deeply nested or
// unclosed HTML, and each of kPieces followed by a header line.
std::vector<Repeated> RepeatedPieces() {
  const std::string enclosed = "Content-Type: multipart/mixed; boundary=B\n\n--B\nContent-Type: message/rfc822\n\n";
  const std::string html = "Content-Type: text/html\n\n";
  std::vector<Repeated> messages{
      {enclosed + "References: ", "<a ", "\n\nHi\n--B--\n"},
      {enclosed + "To: ", "a@b,", "\n\nHi\n--B--\n"},
      {enclosed + "Content-Type: text/plain", "; x$*99=1", "\n\nHi\n--B--\n"},
      {"\n", "begin 644 a\n#0V%T\n`\nend\n"},
      {"\n", "\n"},
      {html, "<ul><li>x"},
      {html, "<blockquote>x"},
      {html, "<p style=display:none><!--"},
      {html + "<base href='http://" + std::string(2000, 'a') + "/'>", "<a href=b>x</a>"},
  };
  for (const std::string& piece : kPieces) messages.push_back({"\n", piece + "\nTo: $@example.com\n\n"});
  return messages;
}

// A step that goes over the whole message again for each piece would make the time grow with the
// square of the size. Reading and quoting are both measured.
TEST(HostileMime, TakesTimeInLineWithItsSize) {
  for (const Repeated& message : RepeatedPieces()) {
    const double growth = testkit::GrowthOfTime(5'000, [&](std::size_t size) {
      for (ReadPurpose purpose : {ReadPurpose::kReading, ReadPurpose::kQuoting})
        EXPECT_TRUE(ReadMessage(message.OfSize(size), purpose).succeeded) << message.piece;
    });
    EXPECT_LT(growth, testkit::kMostGrowth) << message.start << message.piece;
  }
}

// Every line that is joined to the next one is a place to go back to.
TEST(HostileMime, LongBoundariesCostNothingForEachLine) {
  // Each boundary has about size / 34 characters and stands in the message twice, so the 17 levels
  // fill about `size` characters, and the short lines fill as many again. At 80,000 that makes
  // 2,352 times "b" in each. If a line cost time for the length of the open boundaries, the growth
  // would be far above the limit.
  constexpr int kLevels = 17;
  const double growth = testkit::GrowthOfTime(80'000, [](std::size_t size) {
    std::string message = "From: ann@example.com\nMIME-Version: 1.0\n";
    for (int level = 0; level < kLevels; ++level) {
      // The number in front makes the boundaries differ from their first characters on, so that
      // none is the start of another.
      const std::string boundary = std::to_string(level) + std::string(size / kLevels / 2, 'b');
      message += "Content-Type: multipart/mixed; boundary=" + boundary + "\n\n--" + boundary + "\n";
    }
    message += "Content-Transfer-Encoding: quoted-printable\n\n";
    while (message.size() < 2 * size) message += "a=\n";
    EXPECT_TRUE(ReadMessage{message}.succeeded);
  });
  EXPECT_LT(growth, testkit::kMostGrowth);
}

// A million of them would take gigabytes in the window.
TEST(HostileMime, WhatFollowsThousandsOfPartsIsOne) {
  for (const Repeated& message :
       {Repeated{"Content-Type: multipart/digest; boundary=B\n\n", "--B\n\nTo: $@example.com\n\nHi\n",
                 "The end\n--B--\n"},
        Repeated{"\n", "begin 644 a\n#0V%T\n`\nend\n", "The end\n"},
        // A digest in plain text, with a blank in the lines between its entries.
        Repeated{"\n" + std::string(70, '-') + "\n", " \nFrom: $@example.com\n\nHi\n" + std::string(30, '-') + "\n",
                 " \nTo: b@example.com\n\nThe end\n"},
        // Another one, whose second entry has them.
        Repeated{"\n" + std::string(70, '-') + "\n\nFrom: a@example.com\n\nHi\n" + std::string(30, '-') +
                     "\n\nFrom: b@example.com\nContent-Type: multipart/mixed; boundary=B\n\n",
                 "--B\nContent-Type: message/rfc822\n\nTo: $@example.com\n\n", "The end\n--B--\n"}}) {
    // Allows 60 characters for each part. An entry of the first digest takes about 30, so that
    // message has roughly twice as many entries as the limit.
    const ReadMessage read(message.OfSize(60 * MimeMessage::kMostParts));
    const RecordedParts& parts = read.parts;
    // Headers and files count towards the same limit.
    EXPECT_NEAR(parts.headers.size() + parts.files.size(), MimeMessage::kMostParts, 1);
    // What follows the limit can come as text or as an attachment, but its last words must be
    // there.
    const std::string rest = parts.attachments.empty() ? read.shown : ReadAll(*parts.attachments.at(0).data);
    EXPECT_NE(rest.find("The end"), rest.npos);
  }
}

TEST(HostileMime, TakesMemoryInLineWithItsSize) {
  // Half a megabyte of message may take 100 megabytes, which is 200 times its size.
  constexpr std::size_t kSize = 1 << 19, kMost = 100 << 20;
  for (const Repeated& message : RepeatedPieces()) {
    // The message is built inside the measured function, so its own text counts as well.
    const std::size_t used = testkit::MemoryFor([&] { ReadMessage{message.OfSize(kSize)}; });
    EXPECT_LT(used, kMost) << message.start << message.piece;
  }
}

}  // namespace
}  // namespace message
