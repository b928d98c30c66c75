// The application with a news stand, for tests and benchmarks of the news windows.
#pragma once

#include <string>
#include <vector>

#include "core/app/idle_task.h"
#include "core/records/file_transaction.h"
#include "mailapp/shell/testing/application_fixture.h"
#include "mailapp/windows/news/articles/testing/test_group.h"
#include "mailapp/windows/news/group/group_view.h"
#include "mailapp/windows/news/open_news.h"
#include "mailapp/windows/news/stand/news_stand.h"
#include "platform/dialogs/dialog.h"

namespace mailapp {

class NewsFixture : public ApplicationFixture {
 protected:
  // The stand has alt.test and alt.other, and is the active window.
  void SetUp() override { ASSERT_TRUE(Start() && OpenStand()); }
  [[nodiscard]] bool OpenStand() {
    if (!AddTestGroup(base(), "alt.test") || !AddTestGroup(base(), "alt.other") || !OpenNewsStand("News")) return false;
    stand().AddGroups({"alt.test", "alt.other"});
    Settle();
    return true;
  }

  static store::NewsBase& base() { return *GetApp().installation().news; }
  static NewsStand& stand() { return *GetApp().Documents<NewsStand>().at(0); }
  static GroupView& view() { return stand().group_view(); }

  // As the online program does it. The stand has counted them when this returns.
  void File(const std::vector<TestArticle>& articles) {
    const store::Installation& files = GetApp().installation();
    core::FileTransaction transaction({files.news, files.news_spool});
    for (const TestArticle& article : articles) ASSERT_TRUE(FileTestArticle(*files.news_spool, article)) << article.id;
    ASSERT_TRUE(transaction.Commit());
    ShowNewsChanges({0});
    CountArticles();
  }
  void CountArticles() {
    while (core::RunIdleTasks(0)) continue;
    Settle();
  }

  // ---- The user of a dialog. These wait their turn, so call them before the command that opens it.
  static void InDialog(std::function<void(HWND)> action) {
    testkit::WhenIdle([=] { action(GetActiveWindow()); });
  }
  static void Press(unsigned button) {
    InDialog([=](HWND dialog) { PostMessage(GetDlgItem(dialog, button), BM_CLICK); });
  }
  static void Type(unsigned field, const std::string& text) {
    InDialog([=](HWND dialog) {
      SetFocus(GetDlgItem(dialog, field));
      SetDlgItemText(dialog, field, text);
    });
  }
};

}  // namespace mailapp
