// The two status bars of a news stand.
#pragma once

#include "mailapp/commands.h"
#include "uikit/bars/progress_status_bar.h"

namespace mailapp {

class ItemList;
class NewsStand;

// Below the list of groups: the totals of its two columns, and the buttons that change it.
class StandStatusBar : public uikit::ProgressStatusBar {
 public:
  [[nodiscard]] bool Create(HWND frame);
  void Update(const NewsStand& stand);
  void OnUpdateCmdUI(CFrameWnd*, bool) override {}

 private:
  void DrawPane(HDC dc, const Pane& pane, const RECT& place) override;

  uikit::HotSpot alter_{command::kAlterNewsstand}, add_{command::kAddNewsgroups}, remove_{command::kRemoveNewsgroup};
  uikit::HotSpot move_up_{command::kMoveGroupUp}, move_down_{command::kMoveGroupDown};
};

// Below the articles of a group: its counts, and the button that sorts it anew.
class GroupStatusBar : public uikit::ProgressStatusBar {
 public:
  [[nodiscard]] bool Create(HWND frame);
  void Update(const ItemList& list, bool has_changed);
  void OnUpdateCmdUI(CFrameWnd*, bool) override {}

 private:
  uikit::HotSpot refresh_{command::kRefreshGroup};
};

}  // namespace mailapp
