// Texts from strangers: whatever stands in them, decoding ends soon, touches no foreign memory and loses no text.
#include <gtest/gtest.h>

#include "core/base/testing/scripted_prompts.h"
#include "message/decode/attachment_decoder.h"
#include "message/decode/decode_job.h"
#include "message/decode/testing/samples.h"

namespace message {
namespace {

// Each is a piece of a post in another format. The fifth sits at the limits: 99999 is the highest
// part number that ParsePieceHeader takes, and 4294967295 is the largest 32-bit size.
constexpr std::string_view kSamples[] = {
    "section 1 of uuencode 4.13 of file a b.txt by R.\n\nbegin 644 a b.txt\n#0V%T\n`\nend\nsum -r/size 16/4 section\n",
    "Archive-name: cat/part02\n\n#0V%T\n#0V%T\n#0V%T\n#0V%T\n\n`\nend\nsum -r/size 16/4 entire input file\n",
    "table\n !\"#$%&'()*+,-./0123456789:;<=>?\n@abcdefghijklmnopqrstuvwxyz[\\]^_\nbegin 644 a\n#0v%t\n \nend\n",
    "(This file must be converted with BinHex 4.0)\n\n:#dP8!'Gd)!!!!!!!!!!!!!!!!!\n$f0b\n:\n",
    "[Section: 99999/99999 x UULite 1.0]\n[ Original File Size: 4294967295 ]\nM1234\n",
    "cat part 1/2\n1abcd\n1abcd\n1abcd\n1abcd\n+\nend\n",
};

TEST(HostileDecode, SurvivesMutations) {
  TestFolder folder;
  ScriptedPrompts prompts;
  const auto progress = prompts.ShowProgress("", "");
  DecodeLog log(folder.path());
  // One job lives through all rounds, so what a broken article leaves behind meets the next ones.
  // The AttachmentDecoder below starts anew in each round.
  DecodeJob job(folder.path(), log, *progress, [](DecodeJob::Article) {});
  // The fixed seed gives the same texts in each run, so a failure can be repeated.
  std::mt19937 random(3);
  for (int round = 0; round < 1500; ++round) {
    std::string text;
    for (int i = 0; i < 3; ++i) text += kSamples[random() % std::size(kSamples)];
    for (int i = 0; i < 8; ++i) {
      const std::size_t at = random() % text.size();
      switch (random() % 4) {
        case 0:
          text[at] = char(random());
          break;
        case 1:
          text.erase(at, random() % 20);
          break;
        case 2:
          text.insert(at, text, random() % text.size(), random() % 40);
          break;
        default:
          text.insert(at, "\n");
      }
    }
    // The number can be 0, which NormalizeSubject turns into part -1.
    const std::string subject = "cat (" + std::to_string(random() % 4) + "/3)";
    const Lines lines = SplitLines(text);

    AttachmentDecoder decoder(subject);
    std::size_t files = 0;
    for (const std::string& line : lines) {
      for (int tries = 0;; ++tries) {
        const auto kind = decoder.TakeLine(line);
        if (kind == AttachmentDecoder::kText || kind == AttachmentDecoder::kHidden) break;
        // A line that isn't used up is offered again. A fourth such answer in a row fails the test
        // instead of looping without end.
        ASSERT_LT(tries, 3) << text;
        // The 1 counts the file itself, so a flood of empty files would break the limit below as
        // well.
        if (kind == AttachmentDecoder::kEnded) files += decoder.TakeFile().data->size() + 1;
      }
    }
    if (decoder.End() == AttachmentDecoder::kEnded) decoder.TakeFile();
    ASSERT_LE(files, text.size() + lines.size());

    job.BeginArticle(subject, 1);
    for (const std::string& line : lines) job.FeedLine(line);
    job.EndArticle();
  }
  job.Finish();
}

}  // namespace
}  // namespace message
