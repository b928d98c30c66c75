/*
 * Feeds whole articles to a DecodeJob and checks the files in out/, the event lines of the log and
 * the alerts shown. Run does one complete job and can be called repeatedly in a test: out/ keeps
 * its files, but the log starts anew. Cut and some tests call uuenview, uuencode and sum, so these
 * tools must be installed. The user's replies are set in prompts_ before a Run.
 */
#include "message/decode/decode_job.h"

#include <gtest/gtest.h>

#include <set>

#include "core/base/testing/scripted_prompts.h"
#include "core/file/path_names.h"
#include "message/decode/testing/samples.h"

namespace message {
namespace {

struct Posted {
  std::string subject;
  std::string text;
};

class DecodeJobTest : public testing::Test {
 protected:
  // Decodes the articles into out/ and answers what the log says about files, without blanks at the line's start.
  std::string Run(const std::vector<Posted>& articles) {
    marked_.clear();
    const std::string out = folder_.Path("out");
    std::filesystem::create_directory(out);
    // DecodeLog appends to an existing file, so events of an earlier Run would be returned again.
    std::filesystem::remove(out + "/decode.log");
    const auto progress = prompts_.ShowProgress("Decoding", "");
    DecodeLog log(out);
    DecodeJob job(out, log, *progress, [this](DecodeJob::Article article) { marked_.insert(article); });
    for (std::size_t i = 0; i < articles.size(); ++i) {
      // The index serves as the article's number, so marked_ holds positions in `articles`.
      job.BeginArticle(articles[i].subject, DecodeJob::Article(i));
      for (const std::string& line : SplitLines(articles[i].text)) job.FeedLine(line);
      job.EndArticle();
    }
    job.Finish();
    log.Finish();

    std::string events;
    // Event lines have four blanks and then a letter; lines with counts have a digit there, which
    // sorts before 'A'. The length less 5 drops the four blanks and the carriage return at the
    // end.
    for (const std::string& line : SplitLines(folder_.Read("out/decode.log")))
      if (line.starts_with("    ") && line[4] >= 'A') events += line.substr(4, line.size() - 5) + "\n";
    return events;
  }

  // Part by part, as uuenview cuts it.
  std::vector<Posted> Cut(const std::string& name, const std::string& bytes, const std::string& subject) {
    folder_.Write(name, bytes);
    // Pieces of an earlier call are removed, or the loop below could pick them up. A piece has 300
    // lines of 45 bytes, 13,500 bytes in all, so 50,000 bytes make four pieces and 60,000 make
    // five.
    OutputOf(folder_, "rm -f *.0??; uuenview -u -300 -o " + name + " 2>/dev/null");
    std::vector<Posted> parts;
    const std::string stem = name.substr(0, name.rfind('.'));
    // Works for up to nine pieces, since the number has one digit after ".00".
    for (int i = 1; std::filesystem::exists(folder_.Path(stem + ".00" + std::to_string(i))); ++i)
      parts.push_back({{}, folder_.Read(stem + ".00" + std::to_string(i))});
    // The subjects need the total, which is known only now.
    for (std::size_t i = 0; i < parts.size(); ++i)
      parts[i].subject = subject + " (" + std::to_string(i + 1) + "/" + std::to_string(parts.size()) + ")";
    return parts;
  }

  TestFolder folder_;
  ScriptedPrompts prompts_;
  std::set<DecodeJob::Article> marked_;
};

TEST_F(DecodeJobTest, JoinsPartsInAnyOrder) {
  const std::string cat = RandomBytes(50'000), dog = RandomBytes(60'000, 2);
  auto parts = Cut("cat.bin", cat, "cat.bin");
  ASSERT_EQ(parts.size(), 4u) << "package uudeview";
  const auto others = Cut("dog.bin", dog, "dog.bin");
  // The cat's third part comes twice while the file still waits, and its second part again after
  // the file was written. So both ways of noticing a duplicate are used: by the file itself, and
  // through the job's written files.
  std::vector<Posted> articles{{"Re: cats", "I like them\nvery much\n"},
                               parts[2],
                               others[1],
                               parts[0],
                               others[0],
                               parts[2],
                               parts[3],
                               parts[1],
                               parts[1]};
  articles.insert(articles.end(), others.begin() + 2, others.end());
  EXPECT_EQ(Run(articles),
            "Duplicate part discarded; part 3 of file \"cat.bin\".\n"
            "File \"cat.bin\" successfully decoded.\n"
            "Duplicate part discarded; part 2 of file \"cat.bin\".\n"
            "File \"dog.bin\" successfully decoded.\n");
  // Comparing inside EXPECT_TRUE keeps a failure from printing thousands of binary bytes.
  EXPECT_TRUE(folder_.Read("out/cat.bin") == cat);
  EXPECT_TRUE(folder_.Read("out/dog.bin") == dog);
  EXPECT_FALSE(marked_.contains(0));
  EXPECT_TRUE(marked_.contains(1));
  ASSERT_EQ(prompts_.shown.size(), 1u);
  EXPECT_EQ(prompts_.shown[0].lines[1], " 2 files were successfully decoded");
  EXPECT_EQ(prompts_.shown[0].lines.back(), folder_.Path("out/decode.log"));  // A path of its own can be shortened.
}

TEST_F(DecodeJobTest, TheLogCountsEachMessageOnceAndNamesWhatWasWritten) {
  // The data line decodes to "Cat": '#' is 35 - 32 = 3 bytes, and the other four characters give
  // 16, 54, 5 and 52, which are joined as 6 bits each to 67, 97 and 116. The line with the
  // backquote has length 0 and ends the data.
  const std::string file = "begin 644 a.txt\n#0V%T\n`\nend\n";
  // The second a.txt meets the one just written. The user declines to overwrite it and chooses
  // b.txt, so two articles yield three files, and the log must still count two articles.
  prompts_.answers = {kNo};
  prompts_.files = {folder_.Path("out/b.txt")};
  EXPECT_EQ(Run({{"one", "begin 644 c.txt\n#0V%T\n`\nend\n\n" + file}, {"two", file}}),
            "File \"c.txt\" successfully decoded.\nFile \"a.txt\" successfully decoded.\n"
            "File \"b.txt\" successfully decoded.\n");
  EXPECT_NE(folder_.Read("out/decode.log").find("    2 articles or messages contained successfully decoded parts."),
            std::string::npos);
}

TEST_F(DecodeJobTest, WritesWhatItHasOfIncompleteFiles) {
  const std::string cat = RandomBytes(50'000);
  const auto parts = Cut("cat.bin", cat, "cat.bin"), others = Cut("dog.bin", cat, "dog.bin");
  // Both files have their first part, so the job doesn't merge them. They are reported with the
  // latest first.
  EXPECT_EQ(Run({parts[0], parts[1], parts[3], others[0], others[2]}),
            "File \"dog.bin\" has parts missing.\nFile \"cat.bin\" has parts missing.\n");
  // Part 3 is missing, so only the 27,000 bytes before the gap are written, though part 4 was
  // there.
  EXPECT_EQ(folder_.Read("out/cat.bin"), cat.substr(0, 300 * 45 * 2));
  // Without the first part there is no "begin" line and so no name; the log gives the subject
  // instead.
  EXPECT_EQ(Run({others[1]}), "File has parts missing, first subject line <dog.bin (2/4)>.\n");
}

TEST_F(DecodeJobTest, FindsPartsByTheirHeaderLines) {
  const std::string bytes = RandomBytes(120);
  folder_.Write("my file", bytes);
  const Lines lines = SplitLines(OutputOf(folder_, "uuencode 'my file' 'my file'"));
  // 120 bytes make data lines of 45, 45 and 30 bytes. The first article gets "begin" and one of
  // them, the second the other two.
  const std::string first = lines[0] + "\n" + lines[1] + "\n", rest = lines[2] + "\n" + lines[3] + "\n`\nend\n";
  for (const auto& [one, two] : {
           std::pair{"[ Section: 1/2  File: my file ]", "[ Section: 2/2  File: my file ]"},
           {"section 1 of uuencode 4.13 of file my file by R.", "section 2 of uuencode 4.13 of file my file by R."},
           {"Archive-name: pictures/part01", "Archive-name: pictures/part02"},
           {"my file part 1/2", "my file part 2/2"},
           {"[Section: 1/2 my file UULite 1.0]", "[Section: 2/2 my file UULite 1.0]"},
           {"section 1/2 file my", "section 2/2 file my"},
       }) {
    // A file left from the previous round would raise the question about overwriting.
    std::filesystem::remove(folder_.Path("out/my file"));
    // The subjects have nothing in common, so BeginArticle can't find the waiting file by them.
    // The inner parentheses make a std::string first; `one` is a plain pointer, to which a literal
    // can't be added.
    EXPECT_EQ(Run({{"one", one + ("\n\n" + first)}, {"other", "text\n"}, {"two", two + ("\n\n" + rest)}}),
              "File \"my file\" successfully decoded.\n")
        << one;
    EXPECT_TRUE(folder_.Read("out/my file") == bytes) << one;
  }
}

TEST_F(DecodeJobTest, ChecksSumsAndSizes) {
  const std::string file = "begin 644 a.txt\n#0V%T\n`\nend\n";
  // The checksum covers the encoded text from "begin" to "end" with its line ends, 28 bytes here,
  // and not the decoded ones. In the format, %% stands for one percent sign.
  const std::string section = OutputOf(folder_, "printf 'begin 644 a.txt\\n#0V%%T\\n`\\nend\\n' | sum -r | cut -c1-5");
  const std::string sum = section.substr(0, 5);
  EXPECT_EQ(Run({{"a", file + "sum -r/size " + sum + "/" + std::to_string(file.size()) + " section\n"}}),
            "File \"a.txt\" successfully decoded.\n");
  // a.txt exists from the first Run, so the second one needs an answer. All four values are wrong
  // then, yet the file is written and reported as suspect.
  prompts_.answers = {kYes};
  EXPECT_EQ(Run({{"a", file + "sum -r/size 1/2 section\nsum -r/size 3/4 entire input file\n"}}),
            "Part checksum error; part 1 of file \"a.txt\".\nPart size error; part 1 of file \"a.txt\".\n"
            "File checksum error; file \"a.txt\".\nFile size error; file \"a.txt\".\n"
            "File \"a.txt\" decoded; suspect integrity.\n");
}

TEST_F(DecodeJobTest, AsksForNamesAndBeforeOverwriting) {
  const auto post = [this](const std::string& name, const std::string& data) {
    folder_.Write("data", data);
    return std::vector<Posted>{{"Re: cat.jpg (1/1)", OutputOf(folder_, "uuencode data '" + name + "'")}};
  };
  const std::string gif = "GIF89a" + RandomBytes(200);
  std::filesystem::create_directory(folder_.Path("out"));
  folder_.Write("out/old.txt", "old");

  // No file name is scripted after the refusal, so this file is given up and the old one stays.
  prompts_.answers = {kNo};
  EXPECT_EQ(Run(post("old.txt", "new")), "Decode cancelled; File \"old.txt\".\n");
  EXPECT_EQ(folder_.Read("out/old.txt"), "old");
  prompts_.answers = {kYes};
  Run(post("old.txt", "new"));
  EXPECT_EQ(folder_.Read("out/old.txt"), "new");

  prompts_.answers = {kYes};
  Run(post("../../pic", gif));
  // The directories are dropped from the name, and the ending comes from the data, which begin
  // like a GIF.
  EXPECT_EQ(folder_.Read("out/pic.gif"), gif);
  prompts_.answers = {kNo};
  // A name that the user chose is taken as it is, without an added ending.
  prompts_.files = {folder_.Path("out/mine")};
  Run(post("pic", gif));
  EXPECT_EQ(folder_.Read("out/mine"), gif);
  prompts_.answers = {kYes};
  Run(post("..", gif));  // nothing usable: the subject has a name
  EXPECT_EQ(folder_.Read("out/cat.gif"), gif);
}

// Shells, editors and sessions run hidden files when they start.
TEST_F(DecodeJobTest, WritesNoHiddenFileUnasked) {
  for (const char* name : {".profile", ".tmux.conf", ".xsessionrc.", ".xsessionrc..", ".bashrc.*.", "?.a", "a/..b.c",
                           ".a ", ". ", "..", ".*.*"}) {
    // Attachments' names were cleaned once before they come here.
    for (const std::string& written : {std::string(name), MakeSafeFileName(name).name}) {
      prompts_.answers = {kYes};
      // This makes sure that a file was written; without one, the loop below would prove nothing.
      EXPECT_EQ(Run({{"", "begin 644 " + written + "\n#0V%T\n`\nend\n"}}).find("cancelled"), std::string::npos);
      for (const auto& file : std::filesystem::directory_iterator(folder_.Path("out")))
        EXPECT_FALSE(file.path().filename().string().starts_with('.')) << written;
      // The next name must not meet a file of this round.
      std::filesystem::remove_all(folder_.Path("out"));
    }
  }
}

TEST_F(DecodeJobTest, AsksNothingMoreAfterARefusal) {
  std::string text;
  for (int i = 0; i < 5; ++i) text += "begin 644 .a\n#0V%T\n`\nend\n\n";
  prompts_.answers = {kCancel};
  // The first question is answered with Cancel, so neither the other four files nor the begun .b
  // may raise another.
  EXPECT_EQ(Run({{"", text}, {"", "begin 644 .b\n#0V%T\n"}}), "Decode cancelled; File \".a\".\n");
  EXPECT_EQ(prompts_.shown.size(), 2u);  // with the summary
  EXPECT_NE(folder_.Read("out/decode.log").find("DECODING CANCELLED"), std::string::npos);
}

TEST_F(DecodeJobTest, StopsWhenTheUserCancels) {
  // The job asks about a cancel at its first line, so even this short article yields nothing.
  prompts_.cancel_after = 0;
  EXPECT_EQ(Run({{"a", "begin 644 a.txt\n#0V%T\n`\nend\n"}}), "");
  EXPECT_NE(folder_.Read("out/decode.log").find("DECODING CANCELLED"), std::string::npos);
}

}  // namespace
}  // namespace message
