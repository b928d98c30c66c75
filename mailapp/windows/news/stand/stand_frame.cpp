/*
 * Shows the view and status bar that fit the state of the stand, with shown_list() deciding the
 * bar, the counts and the context menu, so the stand must change that list before it calls
 * SwitchView.
 */
#include "mailapp/windows/news/stand/stand_frame.h"

#include "mailapp/shell/menus/context_menu.h"
#include "mailapp/windows/news/group/group_view.h"
#include "mailapp/windows/news/stand/news_stand.h"

namespace mailapp {

const MessageMap& StandFrame::Messages() {
  static const MessageMap map{FrameKid::Messages(), {On(WM_CREATE, &StandFrame::OnCreate)}};
  return map;
}

NewsStand& StandFrame::stand() const { return *static_cast<NewsStand*>(document()); }

int StandFrame::OnCreate(CREATESTRUCT& window) {
  // Returning -1 makes Windows give up creating the frame.
  if (FrameKid::OnCreate(window) == -1 || !list_bar_.Create(m_hWnd) || !group_bar_.Create(m_hWnd)) return -1;
  // A stand opens with its list of groups.
  group_bar_.ShowWindow(SW_HIDE);
  return 0;
}

void StandFrame::SwitchView(ItemListView& view) {
  const bool shows_group = stand().shown_list();
  list_bar_.ShowWindow(shows_group ? SW_HIDE : SW_SHOWNA);
  group_bar_.ShowWindow(shows_group ? SW_SHOWNA : SW_HIDE);
  CView* former = GetActiveView();
  view.ShowWindow(SW_SHOWNA);
  SetActiveView(&view);
  // Going from one group straight to another passes the view that is already active, and hiding it
  // would leave the frame empty.
  if (former && former != &view) former->ShowWindow(SW_HIDE);
  view.TakeSelection();
  RecalcLayout();
  UpdateStatus();
}

void StandFrame::UpdateStatus() {
  if (const ItemList* list = stand().shown_list())
    group_bar_.Update(*list, stand().group_view().has_changed());
  else
    list_bar_.Update(stand());
}

void StandFrame::ShowContextMenu(HWND clicked, POINT screen) {
  mailapp::ShowContextMenu(stand().shown_list() ? MenuContext::kGroupList : MenuContext::kStandList, clicked, screen);
}

}  // namespace mailapp
