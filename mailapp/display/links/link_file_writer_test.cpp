/*
 * Stores blocks of links through a LinkFileWriter in a test folder and compares the page and the
 * removal files that result. The tests cover growth, escaping, numbering, tidying and the question
 * about a foreign file. Most save several times in a row, because each Update has to cope with the
 * page that the one before, or the user, left behind.
 */
#include "mailapp/display/links/link_file_writer.h"

#include <gmock/gmock.h>

#include "core/base/testing/scripted_prompts.h"
#include "core/file/path_names.h"
#include "testkit/test_folder.h"

namespace mailapp {
namespace {

using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;
using testing::Not;

class LinkFile : public testing::Test {
 protected:
  std::string Page() const { return folder_.Read("linkfile.htm"); }
  std::vector<std::string> RemovalFiles() const { return core::FindFileNames(folder_.Path("qxlinks/*")); }
  bool Save(std::vector<std::string> urls) { return writer_.Update({.urls = std::move(urls)}); }
  std::size_t Count(const std::string& piece) const {
    const std::string page = Page();
    std::size_t count = 0;
    // Moves on by one character after each find, so overlapping matches would count as well.
    for (std::size_t at = 0; (at = page.find(piece, at)) != page.npos; ++at) ++count;
    return count;
  }

  core::ScriptedPrompts prompts_;
  TestFolder folder_;
  // Must stay below folder_, whose path it is built from. The writer expects the slash at the end.
  LinkFileWriter writer_{folder_.path() + "/"};
};

TEST_F(LinkFile, GrowsByOneBlockEachTime) {
  ASSERT_TRUE(Save({"http://a.example/"}));
  EXPECT_THAT(Page(), HasSubstr("value=\"Delete link\""));
  ASSERT_TRUE(Save({"http://b.example/", "http://c.example/"}));
  ASSERT_TRUE(Save({"http://d.example/"}));

  EXPECT_THAT(Page(), HasSubstr("\n<!-- LARKMOORSTOREDLINK(3) -->"));
  // One, two and one links make four. Only the second block has more than one, so just one button
  // has the plural caption, while the list and the page are opened and closed once.
  EXPECT_EQ(Count("href=\"http://"), 4u);
  EXPECT_EQ(Count("value=\"Delete links\""), 1u);
  EXPECT_EQ(Count("<ul>"), 1u);
  EXPECT_EQ(Count("</html>"), 1u);
  EXPECT_THAT(Page(), EndsWith("<!-- ENDLINK -->\r\n\r\n</ul>\r\n</body>\r\n</html>\r\n"));
  EXPECT_THAT(Page(), HasSubstr("file://" + folder_.Path("qxlinks/L2.qlf")));
  EXPECT_EQ(folder_.Read("qxlinks/L2.qlf"), "removelink \"" + folder_.Path("linkfile.htm") + "\", (2)\r\n");
}

TEST_F(LinkFile, EscapesWhatCameFromTheMessage) {
  ASSERT_TRUE(writer_.Update({.prompt = {"a < b & c"},
                              .urls = {"http://a.example/?x=1&y=\"><script>"},
                              .reply_text = "Ann <ann@a>",
                              .reply_addresses = {{"Ann", "ann@a"}, {"", "bob@b"}},
                              .reply_subject = "Re: Q&A? \xFC",
                              .message_id = "<1@a>"}));
  EXPECT_THAT(Page(), HasSubstr("a &lt; b &amp; c\r\n<br>"));
  EXPECT_THAT(Page(), HasSubstr("href=\"http://a.example/?x=1&amp;y=&quot;&gt;&lt;script&gt;\""));
  // Two layers of escaping: the "&" within the subject becomes %26 for the URL, and those between
  // the fields become &amp; for HTML. The byte FC, a Latin-1 "ü", comes out as UTF-8, %c3%bc.
  EXPECT_THAT(Page(), HasSubstr("href=\"mailto:Ann%20%3cann@a%3e?To=bob@b&amp;Subject=Re:%20Q%26A%3f%20%c3%bc"
                                "&amp;In-Reply-To=%3c1@a%3e\">\r\n        mailto:Ann &lt;ann@a&gt;"));
}

TEST_F(LinkFile, KeepsOneRemovalFileForEachBlock) {
  ASSERT_TRUE(Save({"http://a.example/"}));
  // Now block 1 lacks its file and L9 belongs to no block. The next save has to put both right.
  std::filesystem::rename(folder_.Path("qxlinks/L1.qlf"), folder_.Path("qxlinks/L9.qlf"));
  ASSERT_TRUE(Save({"http://b.example/"}));
  EXPECT_THAT(RemovalFiles(), ElementsAre("L1.qlf", "L2.qlf"));
}

TEST_F(LinkFile, BeginsAgainWhenTheUserDeletedAllBlocks) {
  ASSERT_TRUE(Save({"http://a.example/"}));
  // Leaves the header with a note before it, but neither blocks nor footer. The header must be
  // recognised and not written again, and the numbers start from 1.
  folder_.Write("linkfile.htm", "my note\r\n" + Page().substr(0, Page().find("<!-- LARKMOORSTOREDLINK")));
  ASSERT_TRUE(Save({"http://b.example/"}));
  EXPECT_TRUE(Page().starts_with("my note"));
  EXPECT_EQ(Count("STOREDLINK(1)"), 1u);
  EXPECT_EQ(Count("<ul>"), 1u);
}

TEST_F(LinkFile, TouchesNothingWhenAForeignFileIsToStay) {
  ASSERT_TRUE(Save({"http://a.example/"}));
  folder_.Write("linkfile.htm", "my own page");
  // The first save is answered with keeping the file, the second with overwriting it.
  prompts_.answers = {core::kSecondOwn, core::kFirstOwn};

  EXPECT_FALSE(Save({"http://b.example/"}));
  EXPECT_EQ(Page(), "my own page");
  // The refusal must come before anything is written: there is no L2.qlf.
  EXPECT_THAT(RemovalFiles(), ElementsAre("L1.qlf"));

  EXPECT_TRUE(Save({"http://b.example/"}));
  EXPECT_THAT(Page(), Not(HasSubstr("my own page")));
}

}  // namespace
}  // namespace mailapp
