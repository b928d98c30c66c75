/*
 * Tests the pages from the archive to the window: reading the shipped archive and its pages,
 * decoding pictures and text, breaking lines, and following links in a real window. The archive
 * tests need the shipped file in a folder beside the test program, while the others make their own
 * input.
 */
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <sstream>

#include "outside/pages/archive.h"
#include "outside/pages/page_view.h"
#include "outside/skin/dialog.h"
#include "testkit/windows.h"

namespace pages {
namespace {

std::string ShippedArchive() {
  return std::filesystem::read_symlink("/proc/self/exe").replace_filename("tessaril/tessaril.ff");
}

TEST(Archive, RefusesWhatIsCutShortOrNoArchive) {
  std::ostringstream whole;
  whole << std::ifstream(ShippedArchive()).rdbuf();
  // The whole archive has to be read first, so that the refusals below can only come from the cut.
  ASSERT_TRUE(Archive::Read(whole.view()));
  for (const size_t length : {0, 100, 512, 600, 20000}) EXPECT_FALSE(Archive::Read(whole.view().substr(0, length)));
  EXPECT_FALSE(Archive::Read(std::string(2048, 'x')));
  EXPECT_FALSE(Archive::Open("/nowhere/tessaril.ff"));
}

TEST(ShippedPages, HaveNoBrokenLinkAndAreAllTranslated) {
  const auto archive = Archive::Open(ShippedArchive());
  ASSERT_TRUE(archive);
  const std::string local = "file:///", dutch = "nl/";
  for (const auto& [name, html] : archive->entries()) {
    if (!name.ends_with(".htm")) continue;
    // A Dutch page goes by its plain name: nl/a.htm and a.htm both look for the same pair, so a
    // page that lacks its partner is found from either side.
    const std::string plain = name.substr(name.starts_with(dutch) ? dutch.size() : 0);
    EXPECT_TRUE(archive->Find(plain) && archive->Find(dutch + plain)) << name;
    const Page page(local + plain, html);
    EXPECT_NE(page.title(), "") << name;
    for (const auto& run : page.runs())
      EXPECT_TRUE(run.link.empty() || archive->Find(page.Resolve(run.link).substr(local.size())))
          << name << " links to " << run.link.view();
  }
}

TEST(Page, TakesDrawingsOnlyFromItsOwnFiles) {
  const std::string drawing = R"(<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 30 20"/>)";
  EXPECT_EQ(PagePicture::Read("file:///a.svg", drawing)->size(), (SIZE{30, 20}));
  EXPECT_FALSE(PagePicture::Read("http://far.example/a.svg", drawing));
  EXPECT_FALSE(PagePicture::Read("file:///a.png", "damaged"));
}

TEST(Page, ReadsUtf8AndTheScreensOwnCharacters) {
  // The same text in the screen's single bytes and in UTF-8 with its mark in front; both end as
  // single bytes.
  for (const char* html : {"<title>Caf\xE9</title>\x80", "\xEF\xBB\xBF<title>Caf\xC3\xA9</title>\xE2\x82\xAC"}) {
    const Page page("", html);
    EXPECT_EQ(page.title(), "Caf\xE9");
    EXPECT_EQ(page.runs().at(0).text, "\x80");
  }
}

TEST(PageLayout, KeepsEveryWordWithinTheWidthAndEndsSheetsBetweenLines) {
  const Page page("file:///a.htm", "<ul><li>one two three <a href=x>" + std::string(200, 'w') + "</a></ul>");
  const PageLayout layout(page, CClientDC(0), 120);
  ASSERT_EQ(layout.links().size(), 1u);
  const RECT first = layout.links()[0].first_line;
  EXPECT_LE(first.right, 120);
  // The long word is cut over several lines, and a point on the last one still belongs to the same
  // link.
  EXPECT_EQ(layout.LinkAt({first.left + 1, layout.height() - 8}), 0);
  const int end = layout.End(0, 100);
  // The sheet ends in the leading between two lines, where there is no box and so no link.
  EXPECT_TRUE(end <= 100 && end > 100 - skin::kRowHeight && layout.LinkAt({first.left + 1, end}) != 0);
}

TEST(PageLayout, TheCommaAfterALinkStaysWithIt) {
  const Page page("file:///a.htm", "one two <a href=x>three</a>, four");
  const CClientDC dc(0);
  const RECT wide = PageLayout(page, dc, 1000).links().at(0).first_line;
  // This width holds the linked word but not its comma, so the whole word has to move to the start
  // of a new line.
  const RECT narrow = PageLayout(page, dc, wide.right).links().at(0).first_line;
  EXPECT_EQ(narrow.left, 0);
}

struct Browser : skin::Dialog {
  struct View : PageView {
    void OnLink(const std::string& address) override { followed = address; }
    std::string followed;
  } view;
  skin::Form Layout() override { return skin::PlainWindow({300, 160}, {view}); }
};

TEST(PageView, FollowsLinksByMouseAndByKeys) {
  Browser browser;
  ASSERT_TRUE(browser.CreateHidden(skin::Dialog::Placement::kMainWindow));
  browser.ShowWindow(SW_SHOW);
  std::string html = "<a href='../top.htm'>first link</a>";
  for (int i = 0; i < 40; ++i) html += "<p>text";
  browser.view.SetPage(Page("file:///help/a.htm", html + "<p><a href='last.htm'>last</a>"));
  testkit::Click(browser.view, {skin::kMargin + 4, skin::kGap + 6});
  testkit::WaitUntilIdle();
  EXPECT_EQ(browser.view.followed, "file:///top.htm");

  // The click left the first of two links chosen, so one step right reaches the last, far below
  // the view.
  for (const int key : {VK_RIGHT, VK_RETURN}) browser.view.SendMessage(WM_KEYDOWN, WPARAM(key));
  EXPECT_EQ(browser.view.followed, "file:///help/last.htm");
  EXPECT_GT(browser.view.GetScrollPosition(), 0);
}

}  // namespace
}  // namespace pages
