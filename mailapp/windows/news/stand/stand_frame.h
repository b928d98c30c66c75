// The window of a news stand. Its two views take turns, each with a status bar of its own.
#pragma once

#include "mailapp/shell/frame/frame_kid.h"
#include "mailapp/windows/news/stand/stand_bars.h"

namespace mailapp {

class ItemListView;

class StandFrame : public FrameKid {
 public:
  void SwitchView(ItemListView& view);
  void UpdateStatus();

  const MessageMap& Messages() override;

 private:
  NewsStand& stand() const;
  int OnCreate(CREATESTRUCT& window);
  void ShowContextMenu(HWND clicked, POINT screen) override;

  StandStatusBar list_bar_;
  GroupStatusBar group_bar_;
};

}  // namespace mailapp
