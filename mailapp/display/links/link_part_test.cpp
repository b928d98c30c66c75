/*
 * Feeds short letters to the display and checks which links come out of them, which URLs a
 * selection yields and what the dialogs do with them. A dialog is modal, so a test queues its user
 * with InDialog first and only then calls what opens the dialog; unless the queued function makes
 * the dialog close, that call doesn't return. host_ and prompts_ record what the program was asked
 * to open and what it said.
 */
#include "mailapp/display/links/link_part.h"

#include "core/file/profile_file.h"
#include "mailapp/display/display_environment.h"
#include "mailapp/display/links/collect_urls.h"
#include "mailapp/display/links/offline_browsing_dialog.h"
#include "mailapp/display/links/url_settings.h"
#include "mailapp/display/testing/part_test.h"
#include "platform/controls/controls.h"
#include "testkit/windows.h"

namespace mailapp {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

class Links : public PartTest {
 protected:
  // These must equal the numbers in the dialogs' own enums. The last one belongs to the offline
  // browsing dialog, which counts up from 2680.
  enum : unsigned { kUrls = 2662, kLaunch = 2668, kOnlyIfConnected = 2684 };

  Links() { GetDisplayEnvironment() = {.settings = &settings_, .user_folder = folder_.path() + "/"}; }
  // The environment points to settings_, so it is cleared before the member is destroyed.
  ~Links() override { GetDisplayEnvironment() = {}; }

  void ReadBody(const std::string& body) { Read("Subject: Links\n\n" + body); }
  // The active window is asked for when the function runs, because the dialog doesn't exist yet
  // when it is queued.
  void InDialog(std::function<void(HWND)> user) {
    testkit::WhenIdle([user] { user(GetActiveWindow()); });
  }

  core::ProfileFile settings_{folder_.Path("settings")};
};

TEST_F(Links, EndWhereTheirUrlEnds) {
  // In plain text a closing bracket or full stop at the end isn't part of the URL. Within
  // "<URL:...>" the URL goes on over a line end, without the indentation, and keeps its full stop;
  // an empty line ends it even there.
  for (const auto& [body, url] : {
           std::pair{"see (http://a.b/c). Then", "http://a.b/c"},
           std::pair{"see http://a.b/c.\n", "http://a.b/c"},
           std::pair{"http://a.b/c\nd", "http://a.b/c"},
           std::pair{"<URL:http://a.b/c\n  d.>", "http://a.b/cd."},
           std::pair{"<URL:http://a.b/c\n\nd>", "http://a.b/c"},
           std::pair{"<URL:host.example:80/x>", "host.example:80/x"},
           std::pair{"http://a.b/go?to=http://c.d/e f", "http://a.b/go?to=http://c.d/e"},
       }) {
    ReadBody(body);
    EXPECT_EQ(dynamic_cast<LinkPart&>(Part(0)).GetUrl(), url) << body;
  }
}

TEST_F(Links, AreFoundWhereverTheLinesOfBase64CutThem) {
  // A full MIME line of 76 base64 characters holds 57 bytes. The URL has 13 characters and starts
  // at byte 41 to 60, so such a cut falls behind it, at every place within it and before it.
  for (std::size_t before = 40; before < 60; ++before) {
    const std::string start(before, '-');
    Read("MIME-Version: 1.0\nContent-Type: text/plain\nContent-Transfer-Encoding: base64\n\n" +
         Base64Lines(start + " https://a.b/c"));
    // The angle brackets show that the scheme and its colon alone are the link; this is why other
    // tests press "http:".
    EXPECT_EQ(Shown(), start + " <https:>//a.b/c");
  }
}

TEST_F(Links, AreJoinedAcrossTheLinesOfASelection) {
  ReadBody("http://a.b/c\n  d, ftp://e.f/g\nhttp://h.i/j\n\nnot this\n");
  // The indented line continues the first URL. A line that begins with a scheme starts a new one,
  // and text behind an empty line belongs to none.
  EXPECT_THAT(CollectUrls(*text_, kWholeText).urls, ElementsAre("http://a.b/cd", "ftp://e.f/g", "http://h.i/j"));

  Read("Content-Type: text/html\nMIME-Version: 1.0\n\n<a href=\"http://a.b/c.\">one</a> <a href=\"#top\">two</a>");
  // The quotes of an href say where it ends, so its full stop stays. A link to a place within the
  // page isn't collected.
  EXPECT_THAT(CollectUrls(*text_, kWholeText).urls, ElementsAre("http://a.b/c."));
}

TEST_F(Links, OfSeveralWordsCanBeWrapped) {
  const std::string address = "http://a.b/" + std::string(100, 'c');
  Read("Content-Type: text/html\nMIME-Version: 1.0\n\n<a href=\"http://a.b/\">Read our  report</a><br><a href=\"" +
       address + "\">" + address + "</a>");
  const auto links = text_->objects();
  // The three words of the first link and the 111 characters of the second, in pieces of at most
  // 29, make at least 3 + 4 = 7 parts.
  ASSERT_GT(links.size(), 6u);
  for (const auto& link : links) EXPECT_LT(link->GetText().text.size(), 30u);
  EXPECT_THAT(text_->ExportText(kWholeText), HasSubstr("Read our report\n" + address));
  // Although each link is shown in several parts, its URL is collected once.
  EXPECT_THAT(CollectUrls(*text_, kWholeText).urls, ElementsAre("http://a.b/", address));
}

TEST_F(Links, OpenMailAndNewsInTheProgram) {
  // These are opened without the Save URL dialog, so no user is queued. The subject loses its
  // leading blank, and its double blank becomes one.
  ReadBody("mailto:ann@box?subject=%20Hi%20%20you news:comp.lang.c news://server/alt.test news:comp.lang.*\n");
  Press("mailto:");
  EXPECT_THAT(host_.mails, ElementsAre(NewMail{.to = "ann@box", .subject = "Hi you"}));
  // Link 0 is the mail address. The third news link has a star instead of one group's name, so it
  // leads to the prompt and not to a call.
  for (std::size_t link = 1; link <= 3; ++link) Press("news:", link);
  EXPECT_THAT(host_.calls, ElementsAre("open comp.lang.c", "open alt.test"));
  EXPECT_EQ(prompts_.shown.at(0).lines.at(0), "Can't subscribe to multiple newsgroups");
}

// Each of these begins a link, and all of them are one.
TEST_F(Links, WithoutBlanksBetweenThemAreRequestedOnce) {
  std::string row;
  for (int i = 0; i < 500; ++i) row += "http://a/";
  ReadBody(row + "\n");
  InDialog([&](HWND dialog) {
    // The field holds the whole row of 500 * 9 = 4500 characters as one URL.
    EXPECT_EQ(GetWindowText(GetDlgItem(dialog, kUrls)), row);
    SendMessage(dialog, WM_COMMAND, IDCANCEL);
  });
  RequestUrls(Context(), *text_, {});
}

TEST_F(Links, AreStoredWithTheirOrigin) {
  host_.origin = {.subject = "Links", .date = "today", .sender = "Ann", .header_lines = {"From: ann@box"}};
  ReadBody("http://a.b/c http://a.b/c mailto:bob@box ftp://d.e/f\n");
  InDialog([](HWND dialog) { SendMessage(dialog, WM_COMMAND, IDOK); });
  RequestUrls(Context(), *text_, {});
  // The mail address isn't stored. It is opened as a new mail once the dialog has closed.
  EXPECT_EQ(host_.mails.size(), 1u);

  ASSERT_TRUE(RunInFolder("w3m -dump -cols 200 -o display_link_number=1 linkfile.htm"));
  const std::string page = folder_.Read("log");
  EXPECT_THAT(page, HasSubstr("Found in message \"Links\" from Ann, dated today"));
  // The first link answers the sender. Its subject is empty behind "Re: " because header_lines has
  // no Subject line; the origin's own subject goes into the sentence above. The URL that the
  // letter holds twice is listed once.
  EXPECT_THAT(page, HasSubstr("[1] mailto:ann@box?Subject=Re:%20\n[2] http://a.b/c\n[3] ftp://d.e/f\n"));
}

TEST_F(Links, KeepTheDialogOpenUntilTheyAreStored) {
  folder_.Write("linkfile.htm", "my own page");
  ReadBody("http://a.b/c\n");
  InDialog([&](HWND dialog) {
    // The first two are refused as invalid. The third is fine, but a page that the program didn't
    // write is in the way, so it brings a prompt as well and the dialog stays.
    for (const char* url : {"javascript:alert(1)", "no colon", "http://a.b/c"}) {
      SetWindowText(GetDlgItem(dialog, kUrls), url);
      SendMessage(dialog, WM_COMMAND, IDOK);
    }
    EXPECT_EQ(prompts_.shown.size(), 3u);
    // Asking for the active window again shows that the dialog is still there. This time the
    // prompt is answered with its first button, and the page is replaced.
    InDialog([&](HWND still) {
      prompts_.answers = {core::kFirstOwn};
      SendMessage(still, WM_COMMAND, IDOK);
    });
  });
  Press("http:");
  EXPECT_THAT(folder_.Read("linkfile.htm"), HasSubstr("href=\"http://a.b/c\""));
}

// Some desktops run what a file says when they are asked to open it, even if it isn't marked as a program.
TEST_F(Links, WarnOfFilesThatMayBeRun) {
  folder_.Write("x.desktop", "");
  folder_.Write(".desktop", "");
  // Neither the name nor the first line tells what this file is; the entry starts behind a byte
  // order mark and a remark.
  folder_.Write("page", "\xEF\xBB\xBF# A page\n[Desktop Entry]\nExec=id\n");
  folder_.Write("a.b;c", "#!/bin/sh\n");
  folder_.Write("notes.txt", "Dear Ann\n");
  ReadBody("http://a.b/c\n");
  // A program that does nothing makes launching harmless here. The tests have no connection, so it
  // must be allowed offline, and use_always keeps the desktop's opener out.
  UrlSettings{.program = "/bin/true", .only_if_connected = false, .use_always = true}.Store(settings_);
  // The same file can be named in many ways: with or without a scheme, with escapes, or with a
  // query or fragment behind it. A file that doesn't exist brings no warning.
  for (const auto& [url, warns] : {
           std::pair{"file://" + folder_.Path("x.desktop"), true},
           std::pair{folder_.Path("x.desktop"), true},
           std::pair{"FILE://localhost" + folder_.Path("x%2Edesktop#top"), true},
           std::pair{"file://" + folder_.Path(".desktop"), true},
           std::pair{"file://" + folder_.Path("x\\056desktop"), true},  // which some openers take for "x.desktop"
           std::pair{"file://" + folder_.Path("x.%25sdesktop"), true},
           std::pair{"file:" + folder_.Path("page"), true},
           std::pair{"file://" + folder_.Path("a.b;c?d"), true},
           std::pair{"file://" + folder_.Path("notes.txt"), false},
           std::pair{"file://" + folder_.Path("gone"), false},
       }) {
    prompts_.shown.clear();
    InDialog([&](HWND dialog) {
      SetWindowText(GetDlgItem(dialog, kUrls), url);
      SendMessage(dialog, WM_COMMAND, kLaunch);
      // The bool counts as 0 or 1 prompts. Without a warning the launch itself closes the dialog.
      EXPECT_EQ(prompts_.shown.size(), warns) << url;
      if (warns) SendMessage(dialog, WM_COMMAND, IDCANCEL);  // It is still open.
    });
    Press("http:");
  }
}

TEST_F(Links, AreLaunchedOfflineOnlyWhenTheUserAllowsIt) {
  ReadBody("http://a.b/c\n");
  const auto can_launch = [&] {
    bool is_enabled = false;
    InDialog([&](HWND dialog) {
      is_enabled = IsWindowEnabled(GetDlgItem(dialog, kLaunch));
      SendMessage(dialog, WM_COMMAND, IDCANCEL);
    });
    Press("http:");
    return is_enabled;
  };
  // By default URLs are fetched only when connected, and an environment without is_online counts
  // as offline.
  EXPECT_FALSE(can_launch());
  InDialog([](HWND dialog) {
    // The box is ticked by default, so one click clears it.
    SendMessage(GetDlgItem(dialog, kOnlyIfConnected), BM_CLICK);
    SendMessage(dialog, WM_COMMAND, IDOK);
  });
  ShowOfflineBrowsingDialog(0);
  EXPECT_TRUE(can_launch());
}

}  // namespace
}  // namespace mailapp
